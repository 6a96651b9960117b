/*
 * Joins faces whose corners are a little out of place, with edges, gaps or whole sheets about as
 * small as the tolerance. MakeFlatFace takes the corners in the plane and, as a second argument,
 * the height. Exact counts are expected where they can be told; elsewhere the tests ask for one
 * domain and work out vertices - edges + faces, which is 1 for a connected flat sheet without
 * holes and 1 less for each hole. The option for small edges decides in several tests whether the
 * short remains of a merge are kept.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "JoinTest.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCylinder.h"
#include "VyrDomainsOf.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrLoop.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"

// Sheets, edges and holes about as small as the tolerance of their join.

namespace {

class JoinSlivers : public JoinTest {};

}  // namespace

// Joints of two rows that lie as near to each other as the tolerance, with corners that meet only roughly.
TEST_F(JoinSlivers, NearJointsLeaveNoHoles) {
  int moves = 0;
  double play = 0;
  // Each call moves its corner by another amount, up to the play in x and in y, so corners that
  // should meet do so only roughly. The sines make the amounts look random and yet the same in
  // each run.
  const auto getCorner = [&](double x, double y) {
    // The first declarator is finished before the second begins, so dy is worked out with the
    // number that dx has just raised.
    const double dx = play * std::sin(7.3 * ++moves), dy = play * std::sin(5.1 * moves);
    return VyrSurParam(x + dx, y + dy);
  };
  for (const int wall : {0, 31, 36, 56, 102, 103, 107, 112, 132, 527, 57}) {
    SCOPED_TRACE(wall);
    // A wall takes 4 sheets * 4 corners = 16 moves. Starting at 16 * wall gives each wall the
    // corners it would have if all walls from 0 on were built in turn, so one can be added or left
    // out without changing the others.
    moves = 16 * wall;
    play = wall == 57 ? 0.05 : 0.03;
    // The joint of the upper row is 0.04 to 0.154 beside that of the lower one, on both sides of
    // the tolerance of 0.1. Wall 31, for instance, gets 10.04 + 0.062 = 10.102.
    const double joints[2] = {10, 10.04 + 0.002 * (wall % 60)};
    VyrListPtrVyrBody sheets;
    for (int row = 0; row < 2; ++row) {
      const double x[] = {0, joints[row], 20}, low = 10 * row, high = low + 10;
      for (int i = 0; i < 2; ++i) {
        sheets.Append(MakeFlatFace(
            {getCorner(x[i], low), getCorner(x[i + 1], low), getCorner(x[i + 1], high), getCorner(x[i], high)}));
      }
    }
    const VyrBody* const joined = Join(sheets, 0.1);
    ASSERT_TRUE(joined);
    EXPECT_EQ(joined->GetNbDomains(), 1);
    // One domain alone would not reveal a hole, but the sum would drop from 1 to 0.
    EXPECT_EQ(joined->GetNbCells(0) - joined->GetNbCells(1) + joined->GetNbCells(2), 1);
  }
}

// The short side of the scrap lies within the tolerance of a long edge askew to it, and nearer to one as short.
TEST_F(JoinSlivers, AShortEdgeMeetsTheOneThatRunsAlongIt) {
  // The short side of the last sheet, from (0.7709, 0.0027) to (0.7353, 0.0304), has its partner
  // in the fourth sheet, from (0.7599, 0) to (0.7243, 0.0277). They are equally long and about
  // 0.013 apart, well within 0.036.
  const VyrBody* const joined =
      Join({MakeFlatFace({{0.7606, -0.0059}, {5.1473, -3.4199}, {6.1767, -0.0059}}, -0.0058),
            MakeFlatFace({{0.0012, -0.0033}, {0.0012, -4.0033}, {5.1478, -3.4173}, {0.7611, -0.0033}}, 0.0039),
            MakeFlatFace({{0.7201, 0.0288}, {6.1673, 0.2375}, {3.9958, 5.0011}, {-4.5775, 4.1518}}, 0.0022),
            MakeFlatFace({{0.7599, 0.0000}, {6.1760, 0.0000}, {6.1715, 0.2364}, {0.7243, 0.0277}}),
            MakeFlatFace({{-0.0004, -0.0032}, {0.7239, 0.0245}, {-4.5737, 4.1475}}, 0.0002),
            MakeFlatFace({{0.0110, 0.0027}, {0.7709, 0.0027}, {0.7353, 0.0304}}, -0.0065)},
           0.036);
  ASSERT_TRUE(joined);
  // The sheets bring 21 edges and 14 remain. As 9 - 14 + 6 = 1, there is no hole between them.
  EXPECT_EQ(Count(joined), (Counts{1, 6, 14, 9}));
}

// Joints beside the ends of a thin sheet: what lies between them is wider than the tolerance, the holes there are not.
TEST_F(JoinSlivers, SmallHolesBesideAThinSheetClose) {
  // The second sheet is the thin one: about 0.051 wide at its lower end and 0.063 at its upper
  // end, against a tolerance of 0.05. Its long sides must therefore not fall together.
  const VyrBody* const joined =
      Join({MakeFlatFace({{-0.0073, -0.0001}, {9.9807, -0.0105}, {9.9774, 9.9932}, {-0.0091, 10.0064}}, 0.0015),
            MakeFlatFace({{9.9788, -0.0078}, {10.0297, -0.0065}, {10.0546, 9.9855}, {9.9917, 10.0009}}, -0.0021),
            MakeFlatFace({{10.0462, -0.0049}, {20.0071, -0.0025}, {19.9879, 9.9951}, {10.0414, 10.0044}}, 0.0027),
            MakeFlatFace({{-0.0132, 9.9871}, {10.0319, 10.0126}, {10.0145, 19.995}, {-0.0122, 20.0105}}, 0.001),
            MakeFlatFace({{10.0385, 10.0012}, {20.0029, 9.9891}, {19.9897, 19.9957}, {10.0145, 19.9995}}, 0.0045)},
           0.05);
  ASSERT_TRUE(joined);
  EXPECT_EQ(joined->GetNbDomains(), 1);
  EXPECT_EQ(joined->GetNbCells(0) - joined->GetNbCells(1) + joined->GetNbCells(2), 1);
}

// What the merges leave of their ends is hardly longer than the resolution, and runs askew.
TEST_F(JoinSlivers, SliversAsWideAsTheTolerance) {
  // Used by two rows that differ only in whether small edges are kept. The two slivers are about
  // 0.015 wide and 0.003 apart, and the third sheet runs across their upper ends.
  const VyrListPtrVyrBody twoBelow{
      MakeFlatFace({{18.9402, -0.0002}, {18.9553, 0.0024}, {18.9555, 10.0001}, {18.9402, 10.0025}}, 0.0025),
      MakeFlatFace({{18.9582, 0.0004}, {18.9734, 0.0027}, {18.9713, 9.9984}, {18.9579, 10.0027}}),
      MakeFlatFace({{18.8886, 9.998}, {25.1761, 9.9996}, {25.1764, 20.0015}, {18.8866, 20.0026}}, -0.0018)};
  const struct {
    const char* name;
    bool keepsSmallEdges;
    // Number of holes the result may have. Only the row whose short rests are kept has one: they
    // close off the slot between the slivers.
    int holes;
    VyrListPtrVyrBody sheets;
  } rows[] = {
      {"beside a sheet",
       true,
       0,
       {MakeFlatFace({{22.5746, 0.0026}, {26.4638, 0.0001}, {26.4649, 10.0003}, {22.5735, 9.9994}}, 0.0026),
        MakeFlatFace({{26.4639, -0.0009}, {26.4758, -0.0008}, {26.4798, 9.9992}, {26.4626, 10.0016}}, 0.0025)}},
      {"two below a sheet", false, 0, twoBelow},
      {"two below a sheet, whose kept rests bound a slot", true, 1, twoBelow},
      {"two beside a sheet",
       false,
       0,
       {MakeFlatFace({{27.5457, 19.9974}, {35.5394, 19.9975}, {35.5415, 29.9971}, {27.5441, 29.9982}}, -0.003),
        MakeFlatFace({{35.5376, 20.0018}, {35.5485, 20.0017}, {35.5485, 29.9973}, {35.5408, 30.0003}}, 0.0018),
        MakeFlatFace({{35.5506, 20.0027}, {35.5543, 19.9973}, {35.5555, 30.0018}, {35.5457, 29.9977}}, -0.003)}},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    const VyrBody* const joined =
        Join(row.sheets, 0.01, [&row](VyrHybAssemble& join) { join.SetKeepSmallEdges(row.keepsSmallEdges); });
    ASSERT_TRUE(joined);
    EXPECT_EQ(joined->GetNbDomains(), 1);
    // No sheet may vanish, though some are hardly wider than the tolerance of 0.01.
    EXPECT_EQ(joined->GetNbCells(2), row.sheets.Size());
    EXPECT_EQ(joined->GetNbCells(0) - joined->GetNbCells(1) + joined->GetNbCells(2), 1 - row.holes);
  }
}

// Short ends merge with edges that run askew to them, and pinch off pieces of border that make neither face nor hole.
TEST_F(JoinSlivers, KeptEndsOfSliversLeaveSoundCorners) {
  const struct {
    const char* name;
    // Written out, because it is not always the number of sheets: in the last two rows four sheets
    // give 5 faces, where one is enclosed by another, and 3, where a sliver is lost.
    int faces;
    VyrListPtrVyrBody sheets;
  } rows[] = {
      {"skew end on a long side",
       3,
       {MakeFlatFace({{23.3179, 9.9989}, {25.3529, 10.0000}, {25.3548, 19.9983}, {23.3204, 19.9981}}, -0.0007),
        MakeFlatFace({{24.5427, 20.0019}, {30.1241, 20.0011}, {30.1239, 29.9981}, {24.5443, 30.0010}}, 0.0021),
        MakeFlatFace({{25.3507, 10.0006}, {25.3617, 9.9976}, {25.3590, 20.0021}, {25.3560, 19.9978}}, 0.0029)}},
      {"skew end that reaches beyond the feet of the other",
       2,
       {MakeFlatFace({{4.8431, -0.0015}, {14.5320, -0.0007}, {14.5310, 10.0013}, {4.8459, 9.9993}}, 0.0026),
        MakeFlatFace({{14.5325, 0.0010}, {14.5372, 0.0010}, {14.5342, 10.0026}, {14.5292, 9.9985}}, 0.0018)}},
      {"short end across a corner",
       2,
       {MakeFlatFace({{-0.0022, 9.9981}, {0.0089, 10.0025}, {0.0097, 20.0003}, {0.0008, 19.9976}}, 0.0018),
        MakeFlatFace({{0.0005, -0.0001}, {9.7683, 0.0028}, {9.7714, 10.0006}, {0.0025, 10.0025}}, 0.0020)}},
      {"scrap of a straight border",
       3,
       {MakeFlatFace({{0.0000, 10.0017}, {8.7288, 10.0027}, {8.7240, 20.0014}, {0.0026, 20.0000}}, -0.0012),
        MakeFlatFace({{0.0061, 20.0007}, {9.1504, 19.9998}, {9.1505, 30.0026}, {0.0111, 29.9984}}, 0.0005),
        MakeFlatFace({{-0.0026, 20.0008}, {0.0087, 20.0019}, {0.0093, 30.0020}, {-0.0005, 29.9998}}, 0.0009)}},
      {"scrap inside its face, beside one that encloses a face of its own",
       5,
       {MakeFlatFace({{0.0094, 10.0012}, {5.1607, 10.0024}, {5.1653, 19.9976}, {0.0086, 20.0015}}, -0.0012),
        MakeFlatFace({{0.0006, -0.0001}, {9.3568, -0.0023}, {9.3561, 9.9978}, {0.0006, 10.0010}}, -0.0015),
        MakeFlatFace({{0.0002, 19.9986}, {0.0151, 20.0000}, {0.0177, 30.0006}, {-0.0018, 29.9972}}, -0.0024),
        MakeFlatFace({{-0.0015, 9.9999}, {0.0058, 9.9981}, {0.0082, 20.0012}, {0.0021, 20.0009}}, -0.0005)}},
      {"sliver of which only a scrap is left",
       3,
       {MakeFlatFace({{14.3402, 10.0019}, {14.3513, 9.9982}, {14.3488, 20.0026}, {14.3395, 20.0028}}, 0.0026),
        MakeFlatFace({{14.3490, 10.0015}, {14.3637, 10.0026}, {14.3639, 19.9990}, {14.3522, 19.9973}}, 0.0011),
        MakeFlatFace({{14.3642, 9.9981}, {14.3805, 10.0017}, {14.3817, 20.0029}, {14.3651, 19.9974}}, -0.0005),
        MakeFlatFace({{14.3589, 9.9982}, {14.3647, 9.9970}, {14.3638, 19.9973}, {14.3587, 19.9999}}, -0.0022)}},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    const VyrBody* const joined = Join(row.sheets, 0.01, [](VyrHybAssemble& join) { join.SetKeepSmallEdges(true); });
    ASSERT_TRUE(joined);
    EXPECT_EQ(joined->GetNbDomains(), 1);
    EXPECT_EQ(joined->GetNbCells(2), row.faces);
  }
}

// A notch whose mouth is narrower than the tolerance becomes a hole. All that reads the face relies on the order of its
// loops.
TEST_F(JoinSlivers, AFaceBeginsWithItsOuterLoopWhereANotchCloses) {
  // The mouth of the notch lies between x = 10 and x = 10.02, a fifth of the tolerance of 0.1. The
  // second sheet runs along it 0.01 below and closes it.
  const VyrBody* const joined =
      Join({MakeFlatFace({{10, 0}, {6, 8}, {14, 8}, {10.02, 0}, {20, 0}, {20, 20}, {0, 20}, {0, 0}}),
            MakeFlatFace({{0, -10}, {20, -10}, {20, -0.01}, {0, -0.01}})},
           0.1);
  ASSERT_TRUE(joined);
  std::vector<int> locations;
  for (const VyrFace* const face : VyrCellsOf<VyrFace>(joined)) {
    for (const VyrLoop* const loop : VyrDomainsOf(face)) locations.push_back(loop->GetLocation());
  }
  // The face with the notch comes first, with its outer loop (1) before the hole (-1); the last 1
  // is the only loop of the second sheet.
  EXPECT_EQ(locations, (std::vector{1, -1, 1}));
}

TEST_F(JoinSlivers, SliversJoinAlikeInAnyOrder) {
  const struct {
    const char* name;
    bool keepsSmallEdges;
    VyrListPtrVyrBody sheets;
  } rows[] = {
      {"on a sheet",
       true,
       {MakeFlatFace({{0.0014, 0.0012}, {0.0041, 0.0026}, {0.0029, 10.0003}, {-0.0014, 10.0021}}, 0.0028),
        MakeFlatFace({{0.0012, -0.0013}, {7.0287, 0.0029}, {7.0291, 9.9977}, {0.0015, 10.0007}}, -0.0013)}},
      {"two that overlap",
       false,
       {MakeFlatFace({{-0.0010, 0.0024}, {0.0090, 0.0027}, {0.0046, 9.9970}, {0.0011, 9.9978}}, 0.0003),
        MakeFlatFace({{0.0048, -0.0013}, {0.0079, 0.0025}, {0.0119, 9.9977}, {0.0038, 10.0003}}, 0.0014)}},
      {"two beside a sheet",
       false,
       {MakeFlatFace({{-0.0001, 0.0014}, {0.0060, -0.0028}, {0.0047, 10.0023}, {-0.0007, 9.9977}}, -0.0021),
        MakeFlatFace({{0.0034, 0.0015}, {0.0169, 0.0026}, {0.0165, 10.0029}, {0.0036, 10.0000}}, 0.0009),
        MakeFlatFace({{0.0172, -0.0017}, {5.9076, -0.0021}, {5.9088, 9.9988}, {0.0156, 10.0000}}, -0.0022)}},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    // Returns the counts alone, as the bodies themselves may differ in the order of their cells.
    const auto join = [&](const VyrListPtrVyrBody& sheets) {
      return Count(Join(sheets, 0.01, [&](VyrHybAssemble& own) { own.SetKeepSmallEdges(row.keepsSmallEdges); }));
    };
    VyrListPtrVyrBody reversed;
    // Lists count from 1, so the loop runs from Size() down to 1.
    for (int i = row.sheets.Size(); i > 0; --i) reversed.Append(row.sheets[i]);
    EXPECT_EQ(join(row.sheets), join(reversed));
  }
}

// The sliver lies folded on its neighbour, so their short common edges change between convex and concave.
TEST_F(JoinSlivers, ShortEdgesAreNotCutIntoPiecesWithoutLength) {
  // The y value moves the axis of the cylinder, so the sheets lie on cylinders of equal radius
  // that are up to about 0.005 apart. They nearly coincide, but are not the same surface.
  const auto makeFace = [&](const std::vector<VyrSurParam>& corners, double y) {
    const VyrMathAxis axis({0, y, 0}, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1));
    VyrCylinder* const cylinder = factory_->CreateCylinder(axis, 15, 0, Vyr2PI, 0, 50);
    PatchBody parts(*factory_);
    parts.AddFace(cylinder, {parts.MakePolygon(cylinder, corners)});
    return Keep(parts.MakeShell());
  };
  const struct {
    const char* name;
    VyrListPtrVyrBody sheets;
  } rows[] = {
      {"no length at all",
       {makeFace({{20.5096, 2.9973}, {28.5618, 3.0018}, {28.5657, 13.0010}, {20.5099, 13.0002}}, -0.0028),
        makeFace({{20.5044, 2.9971}, {20.5106, 3.0008}, {20.5112, 13.0002}, {20.5074, 12.9985}}, -0.0022)}},
      {"no length on one of the two faces",
       {makeFace({{2.9976, 22.9990}, {3.0082, 22.9975}, {3.0083, 32.9988}, {2.9982, 32.9974}}, 0.0021),
        makeFace({{2.9991, 12.9988}, {7.4272, 12.9970}, {7.4324, 23.0005}, {3.0003, 23.0013}}, 0.0002),
        makeFace({{3.0190, 22.9998}, {8.7252, 23.0029}, {8.7231, 32.9989}, {3.0149, 33.0001}}, -0.0025)}},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    const VyrBody* const joined = Join(row.sheets, 0.01, [](VyrHybAssemble& join) { join.SetKeepSmallEdges(true); });
    ASSERT_TRUE(joined);
    // A face lost among the short edges would show here, even if the join returned a body.
    EXPECT_EQ(joined->GetNbCells(2), row.sheets.Size());
  }
}

// A floor in two parts with a wall that leans on both: one part of the wall reaches through the other's floor where the
// joint leaves it at a small angle.
TEST_F(JoinSlivers, LeaningWallsOverAGapAreNoCrossing) {
  // The first vector is the direction of the joint, 0.35 radians (about 20 degrees) from the x
  // axis. The second is square to it, since 12 * sin * cos cancels out, and leans towards negative
  // y as it climbs to 8.
  const VyrMathVector along(std::cos(0.35), std::sin(0.35), 0), up(12 * std::sin(0.35), -12 * std::cos(0.35), 8);
  // One wall and its floor start here and the others at the origin. The offset is about 0.0036
  // long, within the tolerance of 0.01.
  const VyrMathPoint foot(0, -0.003, -0.002);
  const auto at = [](const VyrMathPoint& from, const VyrMathVector& way) {
    return VyrSurParam(from.GetX() + way.GetX(), from.GetY() + way.GetY());
  };
  const VyrBody* const joined =
      Join({Keep(MakeSheet(*factory_, foot, along * 10, up)), Keep(MakeSheet(*factory_, VyrMathO, along * -10, up)),
            MakeFlatFace({at(foot, {}), at(foot, {10, 0, 0}), at(foot, along * 10)}, foot.GetZ()),
            MakeFlatFace({{0, 0}, at(VyrMathO, along * -10), {0, -10}, {10, 0}})},
           0.01);
  // Four joints bring the 15 edges down to 11: wall to wall, floor to floor, and each wall to its
  // own floor. A crossing of a wall with the other floor would add edges.
  EXPECT_EQ(Count(joined), (Counts{1, 4, 11, 8}));
}

// All edges that it shares are shorter than the tolerance; its free ones stay.
TEST_F(JoinSlivers, AScrapInACornerStaysWithItsNeighbours) {
  const VyrBody* const joined = Join({MakeFlatFace({{0.01, 0}, {10, 0}, {10, 10}, {0.01, 10}}),
                                      MakeFlatFace({{0, 0.01}, {0.01, 0.01}, {0.01, 10}, {0, 10}}),
                                      MakeFlatFace({{0, 0}, {0.01, 0}, {0.01, 0.01}, {0, 0.01}})},
                                     0.015);
  ASSERT_TRUE(joined);
  // The long side of the first sheet is cut at y = 0.01, which makes 13 edges. Three of them are
  // shared, so 10 remain, and the 12 corners fall together in 8 points.
  EXPECT_EQ(Count(joined), (Counts{1, 3, 10, 8}));
}

// Tongues narrower than the tolerance, one that ends on a sheet and one that leads from a sheet to another.
TEST_F(JoinSlivers, TonguesStayWhereNothingElseMeetsBesideThem) {
  const auto makeRectangle = [this](double x, double y, double width, double height) {
    return MakeFlatFace({{x, y}, {x + width, y}, {x + width, y + height}, {x, y + height}});
  };
  VyrBody* const sheet = makeRectangle(-10, -5, 20, 5);
  VyrBody* const tongue = makeRectangle(0, 0, 0.02, 10);
  for (const bool isSolid : {false, true}) {
    const Options options = [&](VyrHybAssemble& join) { join.SetVolumeCreationMode(isSolid); };
    // The tongue is 0.02 wide and the tolerance is 0.03, so its two long sides are near enough to
    // merge with each other. That would make the face vanish, so the number of faces must equal
    // the number of sheets.
    EXPECT_EQ(Join({sheet, tongue}, 0.03, options)->GetNbCells(2), 2);
    // Both ends of the tongue now lie on a sheet, the upper one at y = 10. The first two sheets
    // are joined again here, so the join before must have left them usable.
    EXPECT_EQ(Join({sheet, tongue, makeRectangle(-10, 10, 20, 5)}, 0.03, options)->GetNbCells(2), 3);
  }
}

// Sides far shorter than the tolerance, all alike in both sheets.
TEST_F(JoinSlivers, FinelyPartedJointsKeepTheirEdges) {
  // Must be even: the lower sheet runs through the points backwards, and only then does i % 2 give
  // the same height at kSides - i.
  constexpr int kSides = 50;
  std::vector<VyrSurParam> above{{10, 0}, {10, 10}, {0, 10}, {0, 0}}, below{{0, 0}, {0, -10}, {10, -10}, {10, 0}};
  // 49 points from x = 4.02 to x = 4.98 divide the joint into 50 edges: 48 of them about 0.02
  // long, and a long one at either end.
  for (int i = 1; i < kSides; ++i) {
    above.push_back({4 + 0.02 * i, i % 2 * 0.002});
    below.push_back({4 + 0.02 * (kSides - i), i % 2 * 0.002});
  }
  // Each sheet has 3 sides away from the joint, and the 50 edges of the joint count once: 6 + 50 =
  // 56.
  EXPECT_EQ(Join({MakeFlatFace(above), MakeFlatFace(below)}, 0.03)->GetNbCells(1), 6 + kSides);
}
