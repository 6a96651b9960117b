/*
 * Sheets and wires are joined into bodies, and the result is judged mostly by its numbers of
 * shells, faces, edges and vertices. A shared edge is counted once, so these numbers show which
 * borders were merged and which gaps stayed open. The inputs go through gaps below and above the
 * tolerance, partial overlaps, round surfaces, sheets that branch and random divisions. Other
 * tests cover the journal, the options, the refusal of foreign bodies and the rule that a join
 * runs once. Options are handed over in a callback, as they have to be set before the run.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <memory>
#include <random>
#include <vector>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "JoinTest.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrKroContainer.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrShell.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTorus.h"
#include "VyrVertex.h"
#include "WavySheets.h"

namespace {

class ShellJoin : public JoinTest {
protected:
  // Three sheets start at one corner and three at the opposite one. Taken as u x v, the normals of
  // four point into the box, and those of the sides at z = size and x = size point out, so the
  // senses do not agree beforehand.
  VyrListPtrVyrBody MakeBoxSides(double size) {
    const VyrMathPoint o(0, 0, 0), far(size, size, size);
    const VyrMathVector x(size, 0, 0), y(0, size, 0), z(0, 0, size);
    return KeepAll({MakeSheet(*factory_, o, x, y), MakeSheet(*factory_, o, z, x), MakeSheet(*factory_, o, y, z),
                    MakeSheet(*factory_, far, -x, -y), MakeSheet(*factory_, far, -x, -z),
                    MakeSheet(*factory_, far, -y, -z)});
  }
};

TEST_F(ShellJoin, SidesOfABoxCloseInAnyOrderAndSense) {
  VyrListPtrVyrBody sides = MakeBoxSides(10);
  for (int turn = 0; turn < 3; ++turn) {
    // Each turn moves two sides to the end, so the join begins with a different side every time;
    // the third turn restores the first order.
    std::rotate(sides.begin(), sides.begin() + 2, sides.end());
    const VyrBody* const box = Join(sides);
    ASSERT_TRUE(box);
    // The order is shells, faces, edges, vertices. Six separate sides have 24 edges and 24
    // corners; in pairs the edges make 12, in threes the corners make 8.
    EXPECT_EQ(Count(box), (Counts{1, 6, 12, 8}));
    EXPECT_TRUE(static_cast<const VyrShell*>(box->GetDomain(1))->IsClosed());
  }
}

TEST_F(ShellJoin, TwoSheetsShareTheirEdge) {
  VyrBody* const left = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const right = Keep(MakeSheet(*factory_, {10, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  const VyrBody* const joined = Join({left, right});
  ASSERT_TRUE(joined);
  // Of 8 edges two become one, and of 8 vertices two pairs do, which leaves 7 and 6.
  EXPECT_EQ(Count(joined), (Counts{1, 2, 7, 6}));
  // The join must not change its input: the left sheet still has four edges of its own.
  EXPECT_EQ(Count(left), (Counts{1, 1, 4, 4}));
}

TEST_F(ShellJoin, GapsWithinTheToleranceClose) {
  for (const double gap : {0.0, 0.005, 0.05}) {
    VyrListPtrVyrBody sheets = MakeGridOfSheets(*factory_, 3, 10, gap);
    for (VyrBody* sheet : sheets) Keep(sheet);
    const VyrBody* const joined = Join(sheets, 0.01);
    ASSERT_TRUE(joined);
    const bool closes = gap < 0.01;
    // Closed, a grid of 3 by 3 has 2 * 3 * 4 = 24 edges and 4 * 4 = 16 vertices. Open, each of the
    // nine sheets keeps its own four of both.
    EXPECT_EQ(Count(joined), closes ? (Counts{1, 9, 24, 16}) : (Counts{9, 9, 36, 36})) << "gap " << gap;
  }
}

// Joined edges and vertices lie on one side of the gap or the other: always on the same one.
TEST_F(ShellJoin, NeitherOrderNorMovesChangeTheSidesOfGaps) {
  constexpr int kSide = 3;
  // Builds the same row of wires or grid of sheets, turned and moved as a whole and joined in the
  // order that the seed gives. It returns where the edges lie, measured in the axes of the grid
  // itself, so that the lists of different calls can be compared directly.
  const auto join = [&](bool areWires, double turn, const VyrMathVector& move, unsigned order) {
    const VyrMathVector x(std::cos(turn), std::sin(turn), 0), y(-std::sin(turn), std::cos(turn), 0);
    std::vector<VyrBody*> inputs;
    for (int i = 0; i < (areWires ? kSide : kSide * kSide); ++i) {
      // The stray depends on the number of the piece and not on the shuffled order, so the gaps
      // are the same in each call. Two pieces differ by at most 0.04 along either axis, less than
      // 0.06 in all, which the tolerance of 0.1 closes.
      const auto stray = [i](int n) { return 0.02 * std::sin(5.3 * i + n); };
      const VyrMathPoint corner =
          VyrMathO + x * (10 * (i % kSide) + stray(1)) + y * (10 * (i / kSide) + stray(2)) + move;
      inputs.push_back(Keep(areWires ? MakePolyline(*factory_, {corner, corner + x * 10})
                                     : MakeSheet(*factory_, corner, x * 10, y * 10)));
    }
    std::ranges::shuffle(inputs, std::mt19937(order));
    VyrListPtrVyrBody list;
    for (VyrBody* const input : inputs) list.Append(input);
    std::vector<std::array<long, 2>> places;
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(Join(list, 0.1))) {
      VyrCrvParam middle;
      middle.SetParam(0.5, edge->GetLimits());
      // The middle of the curve is needed besides the vertex, as the two may be taken from
      // different sides of a gap. A vertex enters once for each edge that starts there, so an edge
      // that runs the other way would show too.
      for (const VyrMathPoint& at : {edge->GetStartVertex()->GetMathPoint(), edge->GetCurve()->EvalPoint(middle)}) {
        // Taking off the move and projecting on the turned axes undoes the placement.
        const VyrMathVector way = at - VyrMathO - move;
        // Whole numbers of 1e-6 swallow the rounding errors that turning and moving bring in.
        places.push_back({std::lround(way * x * 1e6), std::lround(way * y * 1e6)});
      }
    }
    // The order of the edges in the result may follow that of the inputs, so it must not count.
    std::ranges::sort(places);
    return places;
  };
  for (const bool areWires : {false, true}) {
    const auto first = join(areWires, 0, {}, 1);
    for (const unsigned order : {2, 3, 4}) EXPECT_EQ(join(areWires, 0, {}, order), first);
    EXPECT_EQ(join(areWires, 0.7, {50, -20, 0}, 5), first);
  }
}

TEST_F(ShellJoin, BodiesOfAnotherFactoryAreRefused) {
  VyrGeoFactory* const other = VyrCreateKroContainer();
  VyrTopData data(configuration_.get());
  const VyrMathPoint start(10, 0, 0), end(20, 0, 0);
  // In each pair the second body lies against the first at x = 10 and would join with it; only its
  // factory differs.
  const VyrListPtrVyrBody pairs[] = {
      {Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0})), MakeSheet(*other, start, {10, 0, 0}, {0, 10, 0})},
      {Keep(MakePolyline(*factory_, {VyrMathO, start})), MakePolyline(*other, {start, end})}};
  for (VyrListPtrVyrBody bodies : pairs) {
    // The refusal has to come at creation, before there is anything to run.
    EXPECT_THROW(VyrCreateTopAssemble(factory_, &data, &bodies), VyrTopOpIntError);
    EXPECT_THROW(VyrCreateNewTopAssemble(factory_, &data, &bodies), VyrTopOpIntError);
    EXPECT_THROW(VyrCreateTopAssembleForRegularize(factory_, &data, &bodies), VyrTopOpIntError);
  }
  // The bodies made in this factory were not given to Keep, and the factory is closed here by
  // hand.
  CloseFactoryOfBodies(other);
}

TEST_F(ShellJoin, JournalFollowsFacesAndBorders) {
  VyrBody* const left = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const right = Keep(MakeSheet(*factory_, {10, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  const VyrBody* const joined = Join({left, right});
  ASSERT_TRUE(joined);
  for (const VyrBody* sheet : {left, right}) {
    VyrListPtrVyrCell faces;
    sheet->GetAllCells(faces, 2);
    VyrListPtrVyrGeometry images;
    // FindLasts follows an input cell to what became of it: one face in the joined body for each
    // sheet.
    journal_->FindLasts(faces[1], images);
    ASSERT_EQ(images.Size(), 1);
    EXPECT_TRUE(static_cast<VyrCell*>(images[1])->IsIn(joined));
    // Each sheet has an edge that went into the seam.
    int seams = 0;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(sheet)) {
      VyrListPtrVyrGeometry made;
      journal_->FindLasts(edge, made, 4);
      for (const VyrGeometry* const seam : made) {
        EXPECT_EQ(static_cast<const VyrCell*>(seam)->GetNbBoundedCells(joined), 2);
        ++seams;
      }
    }
    // The other three edges of the sheet must yield nothing from the query above, as each cell it
    // returns is counted and has to bound two faces.
    EXPECT_EQ(seams, 1);
  }
}

TEST_F(ShellJoin, AClosedShellBecomesAVolumeWhenAsked) {
  const VyrListPtrVyrBody sides = MakeBoxSides(10);
  const auto join = MakeJoin(sides, 0.001, [](VyrHybAssemble& it) { it.SetVolumeCreationMode(1); });
  const VyrBody* const solid = RunJoin(*join, sides);
  ASSERT_TRUE(solid);
  EXPECT_EQ(solid->GetDimension(), 3);
  EXPECT_EQ(join->BasicCheckJournal(0, nullptr), 0) << "it comes from the sides";
  // The volume adds no cells of lower dimension: the numbers are those of the closed shell.
  EXPECT_EQ(Count(solid), (Counts{1, 6, 12, 8}));
}

TEST_F(ShellJoin, CoplanarSheetsBecomeOneFaceWhenAsked) {
  VyrBody* const left = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const right = Keep(MakeSheet(*factory_, {10, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  const VyrBody* const joined = Join({left, right}, 0.001, [](VyrHybAssemble& join) { join.SetSimplifyMode(1); });
  ASSERT_TRUE(joined);
  // The seam is gone and not merely shared; without the option two faces would remain.
  EXPECT_EQ(joined->GetNbCells(2), 1);
}

// Two of the sheets meet in a vertex alone, and reach a little through each other there.
TEST_F(ShellJoin, GapsAtACornerAreNoCrossing) {
  const VyrMathVector y(0, 10, 0), z(0, 0, 10);
  // The first sheet meets the second along x = 10, y = 10, and the second meets the third along z
  // = 10. The first and third have only the corner (10, 10, 10) in common, where they overshoot by
  // 0.004 and 0.0006. This must count as a gap and not as an intersection: two merged edges leave
  // 12 - 2 = 10.
  const VyrBody* const joined =
      Join({Keep(MakeSheet(*factory_, {0, 10, 0}, {10.0006, 0, 0}, {0, 0, 10.004})),
            Keep(MakeSheet(*factory_, {10, 0, 0}, y, z)), Keep(MakeSheet(*factory_, {10, 0, 10}, {0, 10.0006, 0}, z))},
           0.01);
  EXPECT_EQ(Count(joined), (Counts{1, 3, 10, 8}));
}

// Sheets of one corner pass each other on a part of their common edge, within the gap that the join closes.
TEST_F(ShellJoin, SheetsMayReachPastEachOtherWithinTheGap) {
  const VyrBody* const joined =
      Join({Keep(MakeSheet(*factory_, {-0.02, 0, 0.02}, {0.01, 10, -0.01}, {10, -0.03, 0.03})),
            Keep(MakeSheet(*factory_, {0, 0.01, 0.02}, {10, 0.01, 0.03}, {0, 0.02, 10})),
            Keep(MakeSheet(*factory_, {0, -0.02, -0.01}, {0.03, 0.02, 10}, {-0.01, 10, 0.01}))},
           0.1);
  ASSERT_TRUE(joined);
  // Three pairs of edges merge, 12 - 3 = 9. The common corner takes three vertices into one and
  // the far ends of the seams three pairs, 12 - 2 - 3 = 7.
  EXPECT_EQ(Count(joined), (Counts{1, 3, 9, 7}));
}

TEST_F(ShellJoin, SheetsJoinWhereTheyRunTogether) {
  const auto sheet = [this](double x, double y, double width, double height, double z = 0) {
    return Keep(MakeSheet(*factory_, {x, y, z}, {width, 0, 0}, {0, height, 0}));
  };
  const struct {
    const char* name;
    VyrListPtrVyrBody sheets;
    // For partly common edges both are cut first: the corners at x = 4 and x = 10 split the
    // opposite edges, which makes 5 + 5, and one shared piece leaves 9. The sliver is thinner than
    // the tolerance and still stays a face. Sheets that touch in a corner share the vertex but
    // remain two shells, and equal sheets share their four edges yet keep two faces.
    Counts joined;
  } rows[] = {
      {"far apart", {sheet(0, 0, 10, 10), sheet(0, 0, 10, 10, 5)}, {2, 2, 8, 8}},
      {"gap just above the tolerance", {sheet(0, 0, 10, 10), sheet(10.0105, 0, 10, 10)}, {2, 2, 8, 8}},
      {"gap just below the tolerance", {sheet(0, 0, 10, 10), sheet(10.0095, 0, 10, 10)}, {1, 2, 7, 6}},
      {"common part of two edges", {sheet(0, 0, 10, 10), sheet(4, -10.005, 10, 10)}, {1, 2, 9, 8}},
      {"an edge opposite two short ones",
       {sheet(0, 0, 20, 10), sheet(0, -10.004, 10, 10), sheet(10.003, -10.004, 10, 10)},
       {1, 3, 10, 8}},
      {"a sliver between two",
       {sheet(0, 0, 10, 10), sheet(0, -0.004, 10, 0.004), sheet(0, -10.004, 10, 10)},
       {1, 3, 10, 8}},
      {"corner to corner", {sheet(0, 0, 10, 10), sheet(10, 10, 10, 10)}, {2, 2, 8, 7}},
      {"one on the other", {sheet(0, 0, 10, 10), sheet(0, 0, 10, 10)}, {1, 2, 4, 4}},
      {"a panel of wavy patches", KeepAll(MakeWavySheets(*factory_, 4, 10, 0.005)), {1, 16, 40, 25}},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    // Cutting edges where the faces turn from convex to concave would add edges and vertices,
    // above all between the wavy patches, and upset the numbers.
    const VyrBody* const joined = Join(row.sheets, 0.01, [](VyrHybAssemble& join) { join.SetConvexitySplitter(0); });
    ASSERT_TRUE(joined);
    EXPECT_EQ(Count(joined), row.joined);
  }
}

// A sheet cut again and again at random, with gaps between the parts, flat or rolled round a cylinder.
TEST_F(ShellJoin, AnyDivisionOfASheetJoinsAgain) {
  struct Part {
    double x, y, width, height;
    double GetArea() const { return width * height; }
  };
  std::mt19937 random(3);
  // Draws from the plain sequence of the generator, which the C++ standard fixes, whereas the
  // distributions of the standard library may differ between implementations.
  const auto pick = [&random](double low, double high) {
    return low + (high - low) * static_cast<double>(random()) / static_cast<double>(std::mt19937::max());
  };
  for (int turn = 0; turn < 40; ++turn) {
    SCOPED_TRACE(turn);
    std::vector<Part> parts{{0, 0, 100, 100}};
    // The number of parts goes from 2 to 15 with the turn. Cutting the largest each time, across
    // its longer side and at a quarter to three quarters of it, keeps slivers out.
    while (static_cast<int>(parts.size()) < 2 + turn % 14) {
      const auto largest = std::ranges::max_element(parts, {}, &Part::GetArea);
      Part rest = *largest;
      const bool isUpright = rest.width > rest.height;
      // The references choose the axis, so that one piece of code cuts either way. A part of 100
      // by 100 is cut in height: with cut = 40 the old part keeps 40, and rest starts at 40 with
      // 60.
      double &start = isUpright ? rest.x : rest.y, &size = isUpright ? rest.width : rest.height;
      const double cut = pick(0.25, 0.75) * size;
      (isUpright ? largest->width : largest->height) = cut;
      start += cut, size -= cut;
      // This comes last because it may move the contents of the vector, after which largest must
      // no longer be used.
      parts.push_back(rest);
    }
    VyrListPtrVyrBody sheets;
    for (const Part& part : parts) {
      // Each part strays by up to 0.003 along each axis, so two neighbours are at most about
      // 0.0052 apart, within the tolerance of 0.01.
      const VyrMathPoint origin(pick(0, 0.003), pick(0, 0.003), pick(0, 0.003));
      if (turn % 2) {
        const VyrMathAxis axis(origin, VyrMathVector(0, 0, 1), VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0));
        // Dividing by the radius of 50 turns lengths into angles, so the parts keep their size
        // when rolled. The whole width of 100 spans 2 radians, and the sheet does not meet itself.
        sheets.Append(MakeSurfaceBody(
            *factory_,
            factory_->CreateCylinder(axis, 50, part.x / 50, (part.x + part.width) / 50, part.y, part.y + part.height)));
      } else {
        sheets.Append(
            MakeSheet(*factory_, origin + VyrMathVector(part.x, part.y, 0), {part.width, 0, 0}, {0, part.height, 0}));
      }
    }
    const auto join = MakeJoin(KeepAll(sheets), 0.01, [](VyrHybAssemble& it) { it.SetConvexitySplitter(0); });
    join->Run();
    const Counts joined = Count(Keep(join->GetResult()));
    EXPECT_EQ(joined.shells, 1);
    EXPECT_EQ(joined.faces, sheets.Size());
    // Vertices - edges + faces is 1 for a sheet in one piece without holes, however it is divided:
    // two sheets side by side give 6 - 7 + 2. An open gap leaves extra edges and lowers the sum.
    EXPECT_EQ(joined.vertices - joined.edges + joined.faces, 1) << "a gap stayed open: " << joined;
  }
}

TEST_F(ShellJoin, PatchesOfRoundSurfacesClose) {
  const VyrMathAxis axis;
  const struct {
    const char* name;
    VyrSurface* surface;
    int countU, countV;
    // On the cylinder 3 edges round at each of 3 heights and 3 * 2 along it make 15. The torus
    // closes both ways, so its 9 patches have 9 edges in either direction and 9 vertices.
    Counts joined;
  } rows[] = {
      {"cylinder", factory_->CreateCylinder(axis, 10, 0, Vyr2PI, 0, 20), 3, 2, {1, 6, 15, 9}},
      {"torus", factory_->CreateTorus(axis, 20, 5, 0, Vyr2PI, 0, Vyr2PI), 3, 3, {1, 9, 18, 9}},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    VyrListPtrVyrBody patches;
    const VyrSurLimits limits = row.surface->GetLimits();
    for (int i = 0; i < row.countU; ++i) {
      for (int j = 0; j < row.countV; ++j) {
        // Gives a corner of the patch as a fraction of the limits. The last patch ends at a full
        // turn, the same place as 0 with another parameter, and must still join with the first.
        const auto at = [&](int di, int dj) {
          return limits.GetParam((i + di) / double(row.countU), (j + dj) / double(row.countV));
        };
        PatchBody patch(*factory_);
        patch.AddFace(row.surface, {patch.MakePolygon(row.surface, {at(0, 0), at(1, 0), at(1, 1), at(0, 1)})});
        patches.Append(Keep(patch.MakeShell()));
      }
    }
    const VyrBody* const joined = Join(patches);
    ASSERT_TRUE(joined);
    EXPECT_EQ(Count(joined), row.joined);
  }
}

TEST_F(ShellJoin, HalvesOfABallCloseOverAGap) {
  const double radius = 5, volume = 4 * VyrPI * radius * radius * radius / 3, area = 4 * VyrPI * radius * radius;
  // Off the plane between them, and along it so that one pole passes the other.
  for (const VyrMathVector& gap : {VyrMathVector(0, 0.01, 0), VyrMathVector(0.001, -0.01, -0.004)}) {
    VyrListPtrVyrBody halves = TakeApart(Keep(MakeSphere(*factory_, VyrMathAxis(), radius)));
    halves[2] = Keep(MakeMoved(halves[2], VyrMathTransformation({}, gap)));
    const VyrBody* const ball = Join(halves, 0.1);
    ASSERT_TRUE(ball);
    // Two faces, two half circles between them and the two poles where these end.
    EXPECT_EQ(Count(ball), (Counts{1, 2, 2, 2}));
    // A shift of one half changes the volume by no more than about the area times the shift, here
    // 314 * 0.01 against a volume of 524. The sign depends on the sense of the shell, hence the
    // absolute value.
    EXPECT_NEAR(std::abs(MeasureVolume(ball)), volume, area * gap.Norm());
  }
}

TEST_F(ShellJoin, RunsOnce) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
  VyrTopData data(configuration_.get(), journal_.get());
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data, &sheets));
  EXPECT_THROW(join->GetResult(), VyrError) << "there is no result before the run";
  join->Run();
  EXPECT_THROW(join->Run(), VyrError);
  EXPECT_THROW(join->SetSimplifyMode(1), VyrError) << "options are fixed by the run";
  EXPECT_TRUE(Keep(join->GetResult()));
}

// A twisted sheet falls from the common edge at one end and rises at the other. Between them the faces are tangent
// within half a degree.
TEST_F(ShellJoin, EdgesAreCutWhereTheirFacesTurnFromConvexToConcave) {
  VyrBody* const flat = Keep(MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0}));
  VyrBody* const twisted =
      Keep(MakeSurfaceBody(*factory_, factory_->CreateNurbsSurface(1, {0, 20}, {2, 2}, 1, {0, 10}, {2, 2},
                                                                   {{0, 0, 0}, {20, 0, 0}, {0, 10, -5}, {20, 10, 5}})));
  // The slope of the twisted sheet across the common edge is (x - 10) / 20. It reaches half a
  // degree at 20 * tan(0.5 degrees) = 0.175 to either side of x = 10.
  const double half = 20 * std::tan(0.5 / VyrRadianToDegree);
  for (const VyrListPtrVyrBody& sheets : {VyrListPtrVyrBody{flat, twisted}, {twisted, flat}}) {
    VyrBody* const joined = Join(sheets);
    ASSERT_TRUE(joined);
    // Two cuts, at about 9.825 and 10.175, divide the seam in three: 7 + 2 edges and 6 + 2
    // vertices.
    EXPECT_EQ(Count(joined), (Counts{1, 2, 9, 8}));
    for (const double x : {10 - half, 10 + half}) {
      EXPECT_NEAR(CellAt<VyrVertex>(joined, {x, 0, 0})->GetMathPoint().DistanceTo({x, 0, 0}), 0, 1e-3);
    }
  }
}

TEST_F(ShellJoin, ThreeSheetsMeetAtOneEdge) {
  VyrBody* const left = Keep(MakeSheet(*factory_, {0, 0, 0}, {-10, 0, 0}, {0, 10, 0}));
  VyrBody* const right = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const up = Keep(MakeSheet(*factory_, {0, 0, 0}, {0, 0, 10}, {0, 10, 0}));
  const VyrBody* const joined = Join({left, right, up});
  ASSERT_TRUE(joined);
  // One edge serves three faces, so 12 edges lose two and 12 vertices lose four.
  EXPECT_EQ(Count(joined), (Counts{1, 3, 10, 8}));
}

TEST_F(ShellJoin, MergesCanBeWatched) {
  setenv("VyrDevelopmentStage", "TRUE", 1);
  setenv("HybAssVisu", "1", 1);
  VyrBody* const left = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const right = Keep(MakeSheet(*factory_, {10, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // Both streams are captured before the join, as the merge reports on each of them.
  testing::internal::CaptureStdout();
  testing::internal::CaptureStderr();
  const VyrBody* const joined = Join({left, right});
  // Both variables go before the checks, so that a failed assertion cannot leave them set for
  // later tests.
  unsetenv("HybAssVisu");
  unsetenv("VyrDevelopmentStage");
  EXPECT_NE(testing::internal::GetCapturedStdout().find(" CreateVisuHEdge : "), std::string::npos);
  EXPECT_NE(testing::internal::GetCapturedStderr().find("NewEdge"), std::string::npos);
  ASSERT_TRUE(joined);
  // Watching must not alter the outcome: these are the numbers of two sheets joined without it.
  EXPECT_EQ(Count(joined), (Counts{1, 2, 7, 6}));
}

}  // namespace
