/*
 * Joins sheets into shells at the level 8000 and below and checks the outcome, partly against the
 * newest level. The tests build bodies, join them through the fixture or with VyrCreateTopAssemble
 * directly, and compare counts of domains, faces, edges and vertices, areas and faults. Others
 * look at the errors and warnings, the faces left out and what the journal says of the old cells.
 * The level comes from a software configuration that must be set before a join is made. Results
 * and inputs are handed to the fixture with Keep, and a join's result is fetched after its run.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <random>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "JoinTest.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrHybAssembleShell.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTorus.h"

namespace {

// The last level at which models are joined in the old way, and one before it had its last changes.
constexpr short kOldLevel = 8000, kOlderLevel = 7999;

// Adds to the common fixture a join at a chosen level and a way to cut a surface into separate
// sheets.
class ClassicJoin : public JoinTest {
protected:
  // Replaces the fixture's configuration, so the level stays in force for joins the same test
  // makes later with MakeJoin. It returns null if the join has no result, which callers check
  // before they use it. Errors thrown by the run pass through to the test.
  VyrBody* Join(short level, const VyrListPtrVyrBody& sheets, double tolerance = 0.01, const Options& setOptions = {}) {
    configuration_ = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration(level));
    const std::unique_ptr<VyrHybAssemble> join = MakeJoin(sheets, tolerance, setOptions);
    // The kind of the extension object shows which implementation was picked. This guards the
    // comparisons below, which would mean little if both levels ran the same join.
    EXPECT_EQ(dynamic_cast<VyrHybAssembleShell*>(join->GetExtensible()) != nullptr, level <= kOldLevel);
    join->Run();
    VyrBody* const result = join->GetResult();
    return result ? Keep(result) : nullptr;
  }

  // The surface in equal patches, each a body of its own.
  VyrListPtrVyrBody MakePatches(VyrSurface* surface, int countU, int countV) {
    VyrListPtrVyrBody patches;
    const VyrSurLimits limits = surface->GetLimits();
    for (int i = 0; i < countU; ++i) {
      for (int j = 0; j < countV; ++j) {
        // Corners come from whole numbers divided by the count, so neighbours get exactly the same
        // values: the end of patch 0 and the start of patch 1 out of three are both 1 / 3.
        const auto at = [&](int di, int dj) {
          return limits.GetParam((i + di) / double(countU), (j + dj) / double(countV));
        };
        PatchBody patch(*factory_);
        patch.AddFace(surface, {patch.MakePolygon(surface, {at(0, 0), at(1, 0), at(1, 1), at(0, 1)})});
        patches.Append(patch.MakeShell());
      }
    }
    return patches;
  }
};

TEST_F(ClassicJoin, WiresAmongTheSheetsStay) {
  const VyrListPtrVyrBody bodies = KeepAll({MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}),
                                            MakePolyline(*factory_, {{5, 5, 1}, {5, 5, 6}, {9, 5, 6}}),
                                            MakeSheet(*factory_, {10.005, 0, 0}, {10, 0, 0}, {0, 10, 0})});
  // The sheets are 0.005 apart, below the tolerance of 0.01, and form a shell with 7 edges and 6
  // vertices. The polyline adds a second domain with 2 edges and 3 vertices.
  const Counts all{2, 2, 7 + 2, 6 + 3};
  EXPECT_EQ(Count(Join(kOldLevel, bodies)), all);
  configuration_->SetLevel(VyrNewestKroLevel);
  // The fixture's own Join hides the one of its base class. The base version is called by name, as
  // it takes no level and goes by the one just set.
  EXPECT_EQ(Count(JoinTest::Join(bodies, 0.01)), all);
}

// Both joins make the same shells of the same sheets.
TEST_F(ClassicJoin, AgreesWithTheNewJoin) {
  const VyrMathPoint o(0, 0, 0), far(10, 10, 10);
  const VyrMathVector x(10, 0, 0), y(0, 10, 0), z(0, 0, 10);
  VyrGeoFactory& factory = *factory_;
  // The second axis is turned about z by some 53 degrees (cosine 0.6), so that the joints of the
  // two tubes below do not line up and their circles have to be cut at each other's vertices.
  const VyrMathAxis axis, turned(VyrMathO, {0.6, 0.8, 0}, {-0.8, 0.6, 0});
  // The sheets of the box do not face one way: x cross y points into it at o, while -x cross -y
  // points out of it at far. The slipped sheets are off by 0.0016 along or across their edges,
  // which is below the tolerance of 0.01.
  const struct {
    const char* name;
    VyrListPtrVyrBody sheets;
  } rows[] = {
      {"two sheets", {MakeSheet(factory, o, x, y), MakeSheet(factory, {10, 0, 0}, x, y)}},
      {"turned over", {MakeSheet(factory, o, x, y), MakeSheet(factory, {10, 0, 0}, y, x)}},
      {"box",
       {MakeSheet(factory, o, x, y), MakeSheet(factory, o, z, x), MakeSheet(factory, o, y, z),
        MakeSheet(factory, far, -x, -y), MakeSheet(factory, far, -x, -z), MakeSheet(factory, far, -y, -z)}},
      {"grid with gaps", MakeGridOfSheets(factory, 4, 10, 0.004)},
      {"slipped along their edges",
       {MakeSheet(factory, {-10, -9.9992, 0}, x, y), MakeSheet(factory, {0, -10.0008, 0}, x, y),
        MakeSheet(factory, {-10, -0.0008, 0}, x, y)}},
      {"apart", {MakeSheet(factory, o, x, y), MakeSheet(factory, {0, 0, 5}, x, y)}},
      {"long edge beside two short ones",
       {MakeSheet(factory, {0, 10, 0}, {20, 0, 0}, y), MakeSheet(factory, o, x, y),
        MakeSheet(factory, {10, 0, 0}, x, y)}},
      {"a corner apart", {MakeSheet(factory, o, x, y), MakeSheet(factory, {10, 5, 0}, x, y)}},
      {"sharp corners",
       {MakeSheet(factory, o, x, {5, 5, 0}), MakeSheet(factory, o, -x, {5, 5, 0}), MakeSheet(factory, o, x, -y)}},
      {"cylinder", MakePatches(factory.CreateCylinder(axis, 10, 0, Vyr2PI, 0, 20), 3, 2)},
      {"tubes turned against each other",
       {MakeSurfaceBody(factory, factory.CreateCylinder(axis, 10, 0, Vyr2PI, 0, 20), 2),
        MakeSurfaceBody(factory, factory.CreateCylinder(turned, 10, 0, Vyr2PI, 20, 30), 3)}},
      {"torus", MakePatches(factory.CreateTorus(axis, 20, 5, 0, Vyr2PI, 0, Vyr2PI), 3, 3)},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    // The rows are built without Keep, so each sheet is handed over here, before the first join.
    for (VyrBody* sheet : row.sheets) Keep(sheet);
    // The same sheets go into three joins, so none of them may change its input.
    VyrBody* const expected = Join(VyrNewestKroLevel, row.sheets);
    for (const short level : {kOldLevel, kOlderLevel}) {
      VyrBody* const joined = Join(level, row.sheets);
      ASSERT_TRUE(expected && joined);
      EXPECT_EQ(Count(joined), Count(expected));
      EXPECT_EQ(FindFaults(joined), "");
      EXPECT_NEAR(MeasureArea(joined), MeasureArea(expected), 0.1);
    }
  }
}

// A piece of the skin z = 9 x(x - 1)^2 + 6 xy - 5 y^3 (in hundreds), each pole a little off.
VyrBody* MakePanel(VyrGeoFactory& factory, double x0, double x1, double y0, double y1, std::mt19937& random) {
  // Poles are computed exactly for the given range and only then disturbed. Two neighbours can
  // differ by up to 0.008 in each coordinate, or about 0.0139 in space, and the tolerance used
  // with them has to be above that.
  constexpr double kSize = 100;
  std::uniform_real_distribution<double> error(-0.004, 0.004);
  // Pole i of the cubic t^power over the range [a, b].
  const auto getPole = [](int i, int power, double a, double b) {
    // The pole is the polar form of t^power, taken at i times b and 3 - i times a. For t^2 over
    // [0, 1] this gives 0, 0, 1/3 and 1.
    const double t[3] = {i > 0 ? b : a, i > 1 ? b : a, i > 2 ? b : a};
    const double values[4] = {1, (t[0] + t[1] + t[2]) / 3, (t[0] * t[1] + t[0] * t[2] + t[1] * t[2]) / 3,
                              t[0] * t[1] * t[2]};
    return values[power];
  };
  std::vector<VyrMathPoint> poles;
  for (int j = 0; j < 4; ++j) {
    for (int i = 0; i < 4; ++i) {
      const auto x = [&](int power) { return getPole(i, power, x0 / kSize, x1 / kSize); };
      const auto y = [&](int power) { return getPole(j, power, y0 / kSize, y1 / kSize); };
      // The product x(x - 1)^2 is multiplied out to x^3 - 2x^2 + x, since poles can be added up
      // power by power but not multiplied. In the pole, x and y are scaled by 100 and z by 10.
      const double z = 9 * (x(3) - 2 * x(2) + x(1)) + 6 * x(1) * y(1) - 5 * y(3);
      poles.emplace_back(kSize * x(1) + error(random), kSize * y(1) + error(random), kSize * 0.1 * z + error(random));
    }
  }
  // Both knot ranges begin at 0 and are as long as the panel is wide, so the parameters run at the
  // speed of x and y, but for the errors.
  return MakeSurfaceBody(factory, factory.CreateNurbsSurface(3, {0, x1 - x0}, {4, 4}, 3, {0, y1 - y0}, {4, 4}, poles));
}

// The rows of a car door are parted at other places each, so that edges meet two others across.
TEST_F(ClassicJoin, PanelsWithErrorsBelowTheToleranceClose) {
  // The fixed seed gives the same cuts, errors and order in each run.
  std::mt19937 random(11);
  std::uniform_real_distribution<double> shift(-8, 8);
  VyrListPtrVyrBody panels;
  for (int row = 0; row < 5; ++row) {
    double from = 0;
    for (int i = 1; i <= 5; ++i) {
      // Inner cuts move by up to 8 about 30, 60, 90 and 120, so a panel is at least 14 wide. The
      // last one is not moved, so the rows end together at 150.
      const double to = i * 30 + (i < 5 ? shift(random) : 0);
      panels.Append(Keep(MakePanel(*factory_, from, to, row * 25, row * 25 + 25, random)));
      from = to;
    }
  }
  // The order of the sheets must not matter, so neighbours are not handed over one after the
  // other.
  std::shuffle(panels.begin(), panels.end(), random);
  for (const short level : {VyrNewestKroLevel, kOldLevel}) {
    VyrBody* const door = Join(level, panels, 0.02);
    ASSERT_TRUE(door);
    // Each of the 4 lines between rows has 8 inner cuts and 2 ends, so 10 vertices and 9 edges;
    // the bottom and the top have 6 and 5. That makes 40 + 12 = 52 vertices and, with 30 edges up
    // the rows, 36 + 10 + 30 = 76 edges.
    EXPECT_EQ(Count(door), (Counts{1, 25, 76, 52}));
    EXPECT_EQ(FindFaults(door), "");
  }
}

// Turned a little, some sheets part at one end by more than the tolerance. What is left of their edges there comes
// close to a sheet across the corner.
TEST_F(ClassicJoin, SheetsThatPartAtACornerJoinElsewhere) {
  // Each row holds a corner and the two sides of a sheet. The first sheet's far corner is at
  // (9.97, 10.0077, 0.0303) and the fourth one's near corner at (9.9812, 9.9725, -0.0051). They
  // are about 0.051 apart, more than the tolerance of 0.04.
  const VyrMathVector rows[][3] = {
      {{-0.0156, -0.0067, 0.0235}, {10, 0.0144, 0.0192}, {-0.0144, 10, -0.0124}},
      {{-0.0303, 10.0002, 0.0375}, {10, -0.0233, -0.0116}, {0.0233, 10, -0.0266}},
      {{10.0089, 0.0075, 0.0133}, {10, 0.0267, -0.0123}, {-0.0267, 10, 0.0107}},
      {{9.9812, 9.9725, -0.0051}, {10, 0.0005, -0.0148}, {-0.0005, 10, -0.0141}},
      {{20.0209, -0.0233, 0.0168}, {10, 0.0008, -0.0045}, {-0.0008, 10, -0.0132}},
  };
  VyrListPtrVyrBody sheets;
  for (const auto& [corner, u, v] : rows) sheets.Append(Keep(MakeSheet(*factory_, VyrMathO + corner, u, v)));
  const VyrBody* const joined = Join(kOldLevel, sheets, 0.04);
  ASSERT_TRUE(joined);
  // Edges and vertices are not counted, since the sheets need not be closed at the corner. One
  // domain with all five faces and their full area is what counts.
  EXPECT_EQ(joined->GetNbDomains(), 1);
  EXPECT_EQ(joined->GetNbCells(2), 5);
  EXPECT_NEAR(MeasureArea(joined), 500, 1);
}

TEST_F(ClassicJoin, ThreeSheetsAtOneEdgeStayTwoShells) {
  VyrListPtrVyrBody sheets;
  for (const VyrMathVector& out : {VyrMathVector(-10, 0, 0), VyrMathVector(10, 0, 0), VyrMathVector(0, 0, 10)}) {
    sheets.Append(Keep(MakeSheet(*factory_, {0, 0, 0}, out, {0, 10, 0})));
  }
  const VyrBody* const joined = Join(kOldLevel, sheets);
  ASSERT_TRUE(joined);
  // The joined pair has 7 edges and 6 vertices. The third sheet keeps 4 edges of its own, one of
  // them in the place of the common edge, but adds only 2 vertices, because it shares those at the
  // ends of that edge.
  EXPECT_EQ(Count(joined), (Counts{2, 3, 11, 8})) << "an edge has two faces here";
}

// A disc in a plate with a hole: the border of the disc is one closed edge.
TEST_F(ClassicJoin, ClosedBordersJoin) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0)));
  PatchBody patch(*factory_);
  // The only loop of this face is one full circle, so its edge begins and ends at the same vertex.
  patch.AddFace(plane, {{{factory_->CreatePCircle(plane, VyrSurParam(10, 10, plane), 3, 0, Vyr2PI)}}});
  VyrBody* const disc = Keep(patch.MakeShell());
  VyrBody* const joined = Join(kOldLevel, {disc, Keep(MakeHoledSheet(*factory_, 20, 20, 3))});
  ASSERT_TRUE(joined);
  EXPECT_EQ(joined->GetNbDomains(), 1);
  EXPECT_EQ(joined->GetNbCells(2), 2);
  EXPECT_EQ(FindFaults(joined), "");
  // The disc fills the hole, so the area is that of the whole plate, 20 * 20.
  EXPECT_NEAR(MeasureArea(joined), 400, 1e-3);
}

// Faces that close on themselves: their borders are single edges, and seams that they pass twice.
TEST_F(ClassicJoin, FacesWithSeamsJoin) {
  VyrGeoFactory& factory = *factory_;
  const VyrMathAxis axis, turned(VyrMathO, {0.6, 0.8, 0}, {-0.8, 0.6, 0});
  const auto make = [&](VyrSurface* surface, int count = 1) { return Keep(MakeSurfaceBody(factory, surface, count)); };
  constexpr double kRadius = 10, kSphere = 4 * VyrPI * kRadius * kRadius;
  // This body goes into two of the rows and so into two joins, which must leave it as it was.
  VyrBody* const cap = make(factory.CreateSphere(axis, kRadius, 0, Vyr2PI, 0, VyrPI / 2));
  // The counts fit the shapes: vertices less edges plus faces is 2 for the closed spheres (2 - 1 +
  // 1 and 6 - 8 + 4), 0 for the torus (1 - 2 + 1) and 1 for the capped tube, which stays open
  // below (7 - 8 + 2). The half sphere and the tube of height 10 have 200 pi of area each,
  // together as much as the whole sphere.
  const struct {
    const char* name;
    VyrListPtrVyrBody bodies;
    Counts counts;
    double area;
  } rows[] = {
      {"sphere", {make(factory.CreateSphere(axis, kRadius, 0, Vyr2PI, -VyrPI / 2, VyrPI / 2))}, {1, 1, 1, 2}, kSphere},
      {"torus", {make(factory.CreateTorus(axis, 20, 5, 0, Vyr2PI, 0, Vyr2PI))}, {1, 1, 2, 1}, 400 * VyrPI * VyrPI},
      {"cap on a tube",
       {cap, make(factory.CreateCylinder(turned, kRadius, 0, Vyr2PI, -kRadius, 0))},
       {1, 2, 8, 7},
       kSphere},
      {"cap on three pieces",
       {cap, make(factory.CreateSphere(axis, kRadius, 0, Vyr2PI, -VyrPI / 2, 0), 3)},
       {1, 4, 8, 6},
       kSphere},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    VyrBody* const joined = Join(kOldLevel, row.bodies);
    ASSERT_TRUE(joined);
    EXPECT_EQ(Count(joined), row.counts);
    EXPECT_EQ(FindFaults(joined), "");
    EXPECT_NEAR(MeasureArea(joined), row.area, 1e-3);
  }
}

// The border turns back on itself between x = 14 and x = 17.
TEST_F(ClassicJoin, FacesThatLieOnThemselvesAreRefusedOrLeftOut) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0)));
  std::vector<VyrSurParam> corners;
  // From (20, 5) the border goes left to (14, 5) and then back right to (17, 5), so it covers the
  // stretch between them twice.
  for (const auto& [x, y] : {std::pair(10, 0), {20, 0}, {20, 5}, {14, 5}, {17, 5}, {17, 10}, {10, 10}}) {
    corners.emplace_back(x, y, plane);
  }
  PatchBody patch(*factory_);
  patch.AddFace(plane, {patch.MakePolygon(plane, corners)});
  VyrListPtrVyrBody bodies{sheet, Keep(patch.MakeShell())};
  // Without the suppress mode the whole join has to fail, and its error has to name the face and
  // the places where it meets itself.
  try {
    Join(kOldLevel, bodies);
    ADD_FAILURE() << "the sheets were joined";
  } catch (const VyrTopOpInError& error) {
    EXPECT_STREQ(error.GetMsgId(), "TopOpIntHybOpInvalidAutoIntersectFace_ERR_7555");
    VyrListPtrVyrKroDiagnosis diagnoses;
    error.GetDiagnosisList(diagnoses, 1);
    ASSERT_EQ(diagnoses.Size(), 1);
    VyrListPtrVyrBody faces, places;
    diagnoses[1]->GetLocation(faces, places);
    // The lists are indexed below, so their sizes are asserted first.
    ASSERT_TRUE(faces.Size() == 1 && places.Size() == 1);
    EXPECT_EQ(Keep(faces[1])->GetNbCells(2), 1);
    EXPECT_GT(Keep(places[1])->GetNbCells(0), 0);
  }
  // The same bodies once more, now with faulty faces left out instead of refused. The
  // configuration is declared before the data that gets a bare pointer to it, and so is destroyed
  // after it.
  const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration(kOldLevel));
  VyrTopData data(configuration.get());
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data, &bodies));
  join->SetTolerance(0.01);
  join->SetSuppressMode(1);
  join->Run();
  // What remains is the plain sheet with its 4 edges and 4 vertices; the other face turns up in
  // the body of what was left out.
  EXPECT_EQ(Count(Keep(join->GetResult())), (Counts{1, 1, 4, 4}));
  EXPECT_EQ(Keep(join->GetSuppressBody())->GetNbCells(2), 1);
}

// Where their edges come together, one of them would turn over.
TEST_F(ClassicJoin, SliversThatFoldAreRefusedOrLeftOut) {
  // These pieces are over 6 long but at most 0.0288 wide, and the third is only 0.0079 wide, less
  // than the tolerance of 0.01. Moving edges together by that much can therefore turn a piece
  // over.
  const VyrListPtrVyrBody slivers =
      KeepAll({MakeFlatFace({{0.002, -0.0014}, {0.0188, -0.0014}, {0.0188, 9.4544}, {0.002, 9.4544}}),
               MakeFlatFace({{0.0144, 0.003}, {0.0432, 0.003}, {0.0353, 6.8706}}, 0.0009),
               MakeFlatFace({{0.0432, 0.0007}, {0.0432, 9.4565}, {0.0353, 6.8682}}, -0.0033),
               MakeFlatFace({{0.0422, 9.4536}, {0.0134, 9.4536}, {0.0343, 6.8653}}, 0.0032),
               MakeFlatFace({{0.0372, 6.8642}, {0.0163, 9.4525}, {0.0163, -0.0034}}, -0.0019)});
  // The level is set on the fixture's configuration and holds for both joins below, the one that
  // throws and the one that leaves faces out.
  configuration_->SetLevel(kOldLevel);
  try {
    MakeJoin(slivers, 0.01)->Run();
    ADD_FAILURE() << "the slivers were joined";
  } catch (const VyrTopOpInError& error) {
    EXPECT_STREQ(error.GetMsgId(), "TopOpIntHybOpInvalidAutoIntersectFace_ERR_7555");
    VyrListPtrVyrKroDiagnosis diagnoses;
    error.GetDiagnosisList(diagnoses, 1);
    VyrListPtrVyrBody faces, places;
    diagnoses[1]->GetLocation(faces, places);
    EXPECT_EQ(Keep(faces[1])->GetNbCells(2), 1);
  }
  const auto join = MakeJoin(slivers, 0.01, [](VyrHybAssemble& it) { it.SetSuppressMode(1); });
  join->Run();
  VyrBody *const joined = Keep(join->GetResult()), *const leftOut = Keep(join->GetSuppressBody());
  EXPECT_EQ(FindFaults(joined), "");
  // Which slivers are left out is not laid down, only that each face ends up in one of the two
  // bodies and none is lost.
  EXPECT_EQ(joined->GetNbCells(2) + leftOut->GetNbCells(2), slivers.Size());
}

// The sliver joins the sheet at first and falls away at the tolerance: the sheet has its border back.
TEST_F(ClassicJoin, EdgesBesideASliverAreFollowed) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0)));
  PatchBody patch(*factory_);
  // A triangle that is 0.005 wide at its foot and runs to a point at the top, so it is narrower
  // than the tolerance all along.
  patch.AddFace(plane, {patch.MakePolygon(plane, {{10, 0, plane}, {10.005, 0, plane}, {10, 10, plane}})});
  const VyrBody* const joined = Join(kOldLevel, {sheet, Keep(patch.MakeShell())});
  ASSERT_TRUE(joined);
  EXPECT_EQ(Count(joined), (Counts{1, 1, 4, 4}));
  VyrListPtrVyrCell edges;
  sheet->GetAllCells(edges, 1);
  // The edge beside the sliver was first an inner edge and then a border again. The journal has to
  // lead from each of the sheet's edges to exactly one edge of the result, just as if there had
  // been no sliver.
  for (VyrCell* edge : edges) {
    VyrListPtrVyrGeometry images;
    journal_->FindLasts(edge, images);
    ASSERT_EQ(images.Size(), 1);
    EXPECT_TRUE(static_cast<VyrCell*>(images[1])->IsIn(joined));
  }
}

TEST_F(ClassicJoin, TheJournalFollowsFacesAndFreeEdges) {
  VyrBody* const left = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const right = Keep(MakeSheet(*factory_, {10, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  const VyrBody* const joined = Join(kOldLevel, {left, right});
  ASSERT_TRUE(joined);
  for (VyrBody* const sheet : {left, right}) {
    VyrListPtrVyrKroJournal copies;
    // Steps between the sheet and the result may not show up as reports of their own.
    journal_->SearchReportsAbout(sheet, copies);
    EXPECT_EQ(copies.Size(), 1) << "only the result is named";
    VyrListPtrVyrCell cells;
    sheet->GetAllCells(cells);
    int inner = 0;
    for (VyrCell* cell : cells) {
      // Vertices are passed over: the test makes no claim about them.
      if (cell->GetDimension() == 0) continue;
      VyrListPtrVyrGeometry images;
      journal_->FindLasts(cell, images);
      // An edge without an image is allowed here and counted, while a face without one fails the
      // check below. The count afterwards makes sure that it was one edge for each sheet.
      if (cell->GetDimension() == 1 && !images.Size()) {
        ++inner;
        continue;
      }
      ASSERT_EQ(images.Size(), 1);
      EXPECT_TRUE(static_cast<VyrCell*>(images[1])->IsIn(joined));
    }
    EXPECT_EQ(inner, 1) << "only the common edge is no border any more";
  }
}

TEST_F(ClassicJoin, OptionsChangeTheResult) {
  const VyrMathVector x(10, 0, 0), y(0, 10, 0), z(0, 0, 10);
  VyrListPtrVyrBody flat{Keep(MakeSheet(*factory_, {0, 0, 0}, x, y)), Keep(MakeSheet(*factory_, {10, 0, 0}, x, y))};
  const VyrBody* const simple =
      Join(kOldLevel, flat, 0.01, [](VyrHybAssemble& simplifying) { simplifying.SetSimplifyMode(1); });
  ASSERT_TRUE(simple);
  EXPECT_EQ(simple->GetNbCells(2), 1) << "coplanar faces become one";

  // A join made by hand, because the helper gives back only the result and the merged edges are
  // needed too.
  const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration(kOldLevel));
  VyrTopData data(configuration.get());
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data, &flat));
  join->Run();
  EXPECT_EQ(Keep(join->GetAllMergedEdges())->GetNbDomains(), 1);
  // A join runs once only. The refused second run must leave the first result in place, since it
  // is fetched afterwards.
  EXPECT_THROW(join->Run(), VyrError);
  Keep(join->GetResult());

  // Sheets at a right angle, where at most 40 degrees are allowed.
  VyrListPtrVyrBody bent{flat[1], Keep(MakeSheet(*factory_, {10, 0, 0}, z, y))};
  try {
    // The limit takes both calls: one switches the check on, the other sets its value.
    Join(kOldLevel, bent, 0.01, [](VyrHybAssemble& strict) {
      strict.SetAngleMode(1);
      strict.SetAngleValue(40);
    });
    ADD_FAILURE() << "the sheets were joined";
  } catch (const VyrTopOpInError& error) {
    EXPECT_STREQ(error.GetMsgId(), "TopOpIntHybOpInvalidAngleBetweenFaces_ERR_7558");
    VyrListPtrVyrKroDiagnosis diagnoses;
    error.GetDiagnosisList(diagnoses, 1);
    ASSERT_EQ(diagnoses.Size(), 1);
    VyrListPtrVyrBody places, none;
    diagnoses[1]->GetLocation(places, none);
    for (VyrBody* place : places) Keep(place);
  }
}

// A flat sheet and one that rises at one end of the common edge and falls at the other. Where it passes the flat one
// the two are tangent.
TEST_F(ClassicJoin, MergedEdgesAreCutWhereARidgeBecomesAValley) {
  // The second sheet has z = y * (5 - x) / 10. Its slope across the common edge is therefore 0.5
  // at x = 0, nothing at x = 5 and -0.5 at x = 10.
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, -10, 0}, {10, 0, 0}, {0, 10, 0}))};
  sheets.Append(Keep(
      MakeSurfaceBody(*factory_, factory_->CreateNurbsSurface(1, {0, 10}, {2, 2}, 1, {0, 10}, {2, 2},
                                                              {{0, 0, 0}, {10, 0, 0}, {0, 10, 5}, {10, 10, -5}}))));
  // At the level 8000 the common edge comes in three pieces, while at 7999 it stays whole.
  for (const auto& [level, pieces] : {std::pair(kOldLevel, 3), {kOlderLevel, 1}}) {
    const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration(level));
    VyrTopData data(configuration.get());
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data, &sheets));
    join->SetTolerance(0.01);
    join->Run();
    // Each sheet has three free edges, which makes 6; the pieces of the common edge are added to
    // them.
    EXPECT_EQ(Keep(join->GetResult())->GetNbCells(1), 6 + pieces);
    VyrBody* const merged = join->GetAllMergedEdges();
    ASSERT_TRUE(merged);
    EXPECT_EQ(Keep(merged)->GetNbDomains(), pieces);
  }
}

// Two sheets of one body, each taken for a body of its own. Cells on both sides of a gap are shared in name only.
TEST_F(ClassicJoin, SharedCellsAreWarnedOf) {
  constexpr double kGap = 0.005;
  // A tolerance of 0.002 is below the gap, so cells shared across it are warned of; 0.01 covers
  // the gap and nothing is said. With y = 0 the sheets share an edge, with y = 10 only a corner,
  // and each case has its own message. The row with x = 0 stands for one face used twice.
  const struct {
    const char* key;
    double x, y, tolerance;
  } rows[] = {{"TopOpInJoinSharedCells_ERR_6613", 10 + kGap, 0, 0.002},
              {"TopOpInJoinSharedCells_ERR_6615", 10 + kGap, 10, 0.002},
              {nullptr, 10 + kGap, 0, 0.01},
              {nullptr, 10 + kGap, 10, 0.01},
              {"TopOpInJoinSharedFaces_ERR_6614", 0, 0, 0.01}};
  for (const short level : {kOldLevel, VyrNewestKroLevel})
    for (const auto& row : rows) {
      SCOPED_TRACE(std::string(row.key ? row.key : "none") + " at level " + std::to_string(level));
      VyrListPtrVyrBody bodies;
      VyrBody* const first = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
      VyrBody* whole = first;
      if (row.x)
        whole = Join(kOldLevel, {first, Keep(MakeSheet(*factory_, {row.x, row.y, 0}, {10, 0, 0}, {0, 10, 0}))});
      VyrListPtrVyrCell faces;
      whole->GetAllCells(faces, 2);
      // With a single sheet the same face is listed twice, so that two bodies will hold it.
      if (faces.Size() == 1) faces.Append(faces[1]);
      for (VyrCell* face : faces) {
        VyrBody* const body = Keep(factory_->CreateBody());
        VyrShell* const shell = body->CreateShell();
        // The face itself goes into the new shell and not a copy, so its edges and vertices are
        // still those of the neighbouring sheet.
        shell->AddCell(face);
        body->AddDomain(shell);
        bodies.Append(body);
      }
      const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration(level));
      VyrTopData data(configuration.get());
      const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data, &bodies));
      join->SetWarningMode(VyrKroWarningOn);
      join->SetTolerance(row.tolerance);
      join->Run();
      Keep(join->GetResult());
      VyrListPtrVyrKroDiagnosis diagnoses;
      // The caller owns the warning, and there may be none. The list of diagnoses then stays
      // empty, which is what the rows without a key expect.
      const std::unique_ptr<VyrTopOpInError> warning(join->GetWarning());
      if (warning) warning->GetDiagnosisList(diagnoses, 1);
      ASSERT_EQ(diagnoses.Size(), row.key ? 1 : 0);
      if (!row.key) continue;
      EXPECT_STREQ(diagnoses[1]->GetMsgId(), row.key);
      VyrListPtrVyrBody places, none;
      diagnoses[1]->GetLocation(places, none);
      EXPECT_EQ(Keep(places[1])->GetNbDomains(), 1);
    }
}

}  // namespace
