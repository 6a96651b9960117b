/*
 * Cuts polyhedral bodies with each other and compares area, volume, face count and closedness of
 * the result with elementary geometry. A test builds two bodies, creates a split or trim with a
 * side for each body that is to be cut, runs it and measures the result. Side 1 keeps what lies
 * where the other body's normals point, and -1 the opposite. With faces turned outwards 1 thus
 * means outside, and with faces turned inwards it means inside. Many cases place faces within
 * thousandths of each other, where rounding could decide a side wrongly.
 */
#include "BodyMeasures.h"
#include "Cutting.h"
#include "FactoryGuard.h"
#include "PolyhedralCutTest.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCreatePolyBody.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrPolyCutOper.h"
#include "VyrTessSettings.h"
#include "VyrVertex.h"

namespace {
bool IsClosed(const VyrBody* body) {
  VyrListPtrVyrCell edges;
  body->GetAllCells(edges, 1);
  // An even count is asked for instead of two, because solids that touch along an edge share it
  // among four faces. A body without edges passes as well, so volumes are tested beside it.
  return std::ranges::all_of(edges, [&](const VyrCell* edge) { return edge->GetNbBoundedCells(body) % 2 == 0; });
}
}  // namespace

TEST_F(PolyhedralCut, SplitKeepsTheSideOfTheNormal) {
  VyrBody* sheet = MakePolySheet(VyrMathO, {10, 0, 0}, {0, 10, 0});
  // Looks along x.
  VyrBody* wall = MakePolySheet({4, -5, -5}, {0, 20, 0}, {0, 0, 20});
  for (const int side : {1, -1}) {
    const std::unique_ptr<VyrPolyCutOper> split(VyrCreatePolySplitShellTopOper(&factory_, &data_, sheet, wall, side));
    split->Run();
    VyrBody* result = split->GetResult();
    ASSERT_NE(result, nullptr);
    VyrMathBox box;
    VyrMathPoint low, high;
    ASSERT_TRUE(result->GetBoundingBox(box) && box.GetExtremities(low, high));
    // The wall's normal is the cross product of its vectors and points along +x, so side 1 keeps x
    // from 4 to 10, an area of 60, and -1 keeps the other 40.
    EXPECT_NEAR(low.GetX(), side == 1 ? 4 : 0, 1e-3);
    EXPECT_NEAR(high.GetX(), side == 1 ? 10 : 4, 1e-3);
    EXPECT_NEAR(MeasureArea(result), side == 1 ? 60 : 40, 1e-2);
    // The operation must leave its input alone, since both passes cut the same sheet.
    EXPECT_NEAR(MeasureArea(sheet), 100, 1e-9);
  }
}

TEST_F(PolyhedralCut, TrimJoinsTheKeptSides) {
  VyrBody* floor = MakePolySheet(VyrMathO, {10, 0, 0}, {0, 10, 0});
  VyrBody* wall = MakePolySheet({4, 0, -5}, {0, 10, 0}, {0, 0, 15});
  const std::unique_ptr<VyrPolyCutOper> trim(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, floor, wall, 1, 1));
  trim->Run();
  VyrBody* result = trim->GetResult();
  ASSERT_NE(result, nullptr);
  EXPECT_EQ(result->GetNbDomains(), 1);
  // The floor keeps x from 4 to 10, an area of 60. The wall reaches from z = -5 to 10 and keeps
  // the part above the floor, 10 * 10 = 100. A single domain shows that both pieces share their
  // edge.
  EXPECT_NEAR(MeasureArea(result), 60 + 100, 1e-2);
}

TEST_F(PolyhedralCut, ASheetThatTouchesAnEdgeOfABoxStaysWholeOutside) {
  VyrBody* box = MakePoly(MakeFreeShells(MakeBox(factory_, VyrMathO, 10, 10, 10)));
  // The sheet lies in x + z = 20 and meets the box just in its edge at x = z = 10. Its normal
  // points away from the box, so -1 keeps all 600 of the box's area.
  VyrBody* sheet = MakePolySheet({20, -10, 0}, {0, 30, 0}, {-20, 0, 20});
  for (const int kept : {1, -1}) {
    const std::unique_ptr<VyrPolyCutOper> trim(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, box, sheet, -1, kept));
    trim->Run();
    // The sheet measures 30 by 20 * sqrt(2). Touching must not cut it, so it stays as a whole or
    // goes as a whole.
    EXPECT_NEAR(MeasureArea(trim->GetResult()), kept == 1 ? 600 : 600 + 600 * std::sqrt(2), 1e-6);
  }
}

TEST_F(PolyhedralCut, FlushFacesMeetAsPolygons) {
  // A square plate whose caps are triangles round their middles.
  const auto makePlate = [&](double x, double y) {
    constexpr int kSteps = 20, kCorners = 4 * kSteps;
    // Points 0 to 79 run round the bottom, 80 to 159 lie above them, and 160 and 161 are the
    // middles of the caps. Steps of 0.5 along the sides give 80 walls and 160 cap triangles, the
    // 240 faces expected of the untouched first plate below.
    std::vector<VyrMathPoint> points;
    for (const double z : {0, 2}) {
      for (int i = 0; i < kCorners; ++i) {
        const double along = 10.0 * (i % kSteps) / kSteps;
        const double places[4][2] = {{along, 0}, {10, along}, {10 - along, 10}, {0, 10 - along}};
        points.emplace_back(x + places[i / kSteps][0], y + places[i / kSteps][1], z);
      }
    }
    for (const double z : {0, 2}) points.emplace_back(x + 5, y + 5, z);
    std::vector<std::vector<int>> faces;
    for (int i = 0; i < kCorners; ++i) {
      const int next = (i + 1) % kCorners;
      faces.push_back({i, next, kCorners + next, kCorners + i});
      faces.push_back({2 * kCorners, next, i});
      faces.push_back({2 * kCorners + 1, kCorners + i, kCorners + next});
    }
    return factory_.CreatePolyBody(points, faces);
  };
  VyrBody *const first = makePlate(0, 0), *const second = makePlate(4.3, 5.2);
  const std::unique_ptr<VyrPolyCutOper> trim(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, first, second, 1, 1));
  trim->Run();
  // The plates overlap by 10 - 4.3 = 5.7 along x and 10 - 5.2 = 4.8 along y. Both are 2 high, so
  // the common volume is counted once.
  EXPECT_NEAR(std::abs(MeasureVolume(trim->GetResult())), 2 * (200 - 5.7 * 4.8), 1e-6);
  VyrListPtrVyrCell faces;
  trim->GetResult()->GetAllCells(faces, 2);
  const auto isOnTop = [](const VyrCell* face) {
    VyrMathBox box;
    VyrMathPoint low, high;
    // Walls start at z = 0, so a lowest point above 1.9 singles out faces lying in the upper caps.
    return face->GetBoundingBox(box) && box.GetExtremities(low, high) && low.GetZ() > 1.9;
  };
  EXPECT_EQ(std::ranges::count_if(faces, isOnTop), 3) << "the common piece, and what each plate has alone";
  EXPECT_EQ(first->GetNbCells(2), 240);

  // By faces: what was named on a cap is found there, and keeps nothing of the common piece.
  const auto findFace = [](const VyrBody* body, const VyrMathPoint& near) {
    VyrListPtrVyrCell all;
    body->GetAllCells(all, 2);
    // The result is dereferenced at once, so the body must have at least one face.
    return *std::ranges::min_element(
        all, {}, [&](const VyrCell* face) { return face->GetRepresentativePoint().DistanceTo(near); });
  };
  // One place names a wall of the first plate and the other its upper cap outside the overlap, and
  // both choices must give the same result.
  for (const VyrMathPoint& named : {VyrMathPoint(0, 5, 1), VyrMathPoint(5, 1.7, 2)}) {
    const std::unique_ptr<VyrPolyCutOper> chosen(
        VyrCreatePolyTrimShellsTopOper(&factory_, &data_, first, second, 2, 2));
    chosen->SetSelectedCells({}, {findFace(first, named), findFace(second, {14.3, 10, 1})});
    chosen->Run();
    // A plate has an area of 2 * 100 + 40 * 2 = 280. Taken from it are its share of the common
    // caps, 2 * 5.7 * 4.8, and the walls inside the other plate, 2 high and 5.7 + 4.8 long. The
    // common piece is missing from both plates, which is why it is subtracted twice overall.
    EXPECT_NEAR(MeasureArea(chosen->GetResult()), 2 * (280 - 2 * 5.7 * 4.8 - 2 * (5.7 + 4.8)), 1e-6);
  }
}

TEST_F(PolyhedralCut, ExactBallsHaveAsManyFacetsAsTheirShapeNeeds) {
  VyrBody* const sheet = MakePolySheet({-100, -100, 0}, {200, 0, 0}, {0, 200, 0});
  // The ball is handed over as an exact surface, not through MakePoly, so the operation has to
  // choose the facets by itself.
  VyrBody* const ball = MakeSphere(factory_, VyrMathAxis(), 50);
  const std::unique_ptr<VyrPolyCutOper> trim(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, sheet, ball, -1, -1));
  trim->Run();
  const double disc = VyrPI * 50 * 50;
  // The sheet loses the disc and the ball adds half its surface, 2 * pi * 50 * 50. The tolerance
  // is about 16, room for flat facets in place of the curved surface.
  EXPECT_NEAR(MeasureArea(trim->GetResult()), 200 * 200 - disc + 2 * disc, 2e-3 * disc);
  EXPECT_LT(trim->GetResult()->GetNbCells(2), 20'000) << "at a sag of the resolution half a million";
}

TEST_F(PolyhedralCut, NarrowCommonFacesHaveASide) {
  const auto makePrism = [&](const std::vector<VyrMathPoint>& base) {
    const int count = static_cast<int>(base.size());
    std::vector<VyrMathPoint> points(base);
    std::vector<std::vector<int>> faces(2);
    for (int i = 0; i < count; ++i) {
      const int next = (i + 1) % count;
      points.push_back(base[i] + VyrMathVector(0, 0, 100));
      // The bottom lists the base backwards and the top forwards, so a base given
      // counter-clockwise has its faces turned outwards, as sides 1, 1 need for joining.
      faces[0].push_back(count - 1 - i);
      faces[1].push_back(count + i);
      faces.push_back({i, next, count + next, count + i});
    }
    return factory_.CreatePolyBody(points, faces);
  };
  // The tip of a prism of the same height leans a little into a box.
  for (const double depth : {0.1, 0.01, 0.005, 0.003}) {
    SCOPED_TRACE(depth);
    // The turn by 0.3 keeps the walls off the coordinate axes, so that no coordinate is equal by
    // luck.
    const auto at = [](double x, double y) {
      return VyrMathPoint(x * std::cos(0.3) - y * std::sin(0.3), x * std::sin(0.3) + y * std::cos(0.3), 0);
    };
    VyrBody* const box = makePrism({at(0, 0), at(100, 0), at(100, 100), at(0, 100)});
    // The tip is a triangle 20 wide at its back and 50 + depth long. Where it enters the box it is
    // 20 * 0.1 / 50.1 = 0.04 wide at depth 0.1, and about 0.001 at 0.003. Equal heights make the
    // caps flush, so these narrow triangles are common faces.
    VyrBody* const tip = makePrism({at(-50, 10), at(depth, 50), at(-50, 30)});
    const std::unique_ptr<VyrPolyCutOper> trim(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, box, tip, 1, 1));
    trim->Run();
    EXPECT_TRUE(IsClosed(trim->GetResult()));
    // The tip's volume is 20 * (50 + depth) / 2 * 100. The common part is not subtracted, because
    // even at depth 0.1 it is just 0.2 and the tolerance is 1.
    EXPECT_NEAR(std::abs(MeasureVolume(trim->GetResult())), 1e6 + 1000 * (50 + depth), 1);
  }
}

TEST_F(PolyhedralCut, CutsBesideACornerLeaveNoSlivers) {
  // One face of the pyramid is narrow and leans, so that a cut just below the tip passes it in a short slanting piece.
  const std::vector<VyrMathPoint> points{{0, 0, 10}, {10, 0, 0}, {11, 0.5, 0}, {-4, 9, 0}, {-6, -8, 0}};
  // The narrow face stands on the side from (10, 0, 0) to (11, 0.5, 0), which is 1.118 long. At
  // 0.007 below the tip this has shrunk to 0.00078, at 0.012 to 0.00134. The faces are turned
  // inwards, so side 1 of the box means the part of it inside the pyramid.
  VyrBody* const pyramid = factory_.CreatePolyBody(points, {{1, 2, 3, 4}, {0, 2, 1}, {0, 3, 2}, {0, 4, 3}, {0, 1, 4}});
  // The piece is shorter than the resolution, or only the narrow face is thinner than that.
  for (const double depth : {0.007, 0.012}) {
    VyrBody* const box = MakePoly(MakeBox(factory_, {-5, -7, 10 - depth}, 10, 10, 10));
    for (const bool keepsTip : {true, false}) {
      SCOPED_TRACE(testing::Message() << depth << " below the tip, " << (keepsTip ? "the tip" : "the rest"));
      const std::unique_ptr<VyrPolyCutOper> trim(
          VyrCreatePolyTrimShellsTopOper(&factory_, &data_, pyramid, box, keepsTip ? 1 : -1, 1));
      trim->Run();
      EXPECT_EQ(FindFaults(trim->GetResult()), "");
      // The tip keeps three sides and the cut, as its narrow face is too thin to remain. The rest
      // has four sides, the base and the cut.
      EXPECT_EQ(trim->GetResult()->GetNbCells(2), keepsTip ? 4 : 6);
      EXPECT_NEAR(MeasureVolume(trim->GetResult()), keepsTip ? 0 : MeasureVolume(pyramid), 1e-3);
    }
  }
}

TEST_F(PolyhedralCut, GoesOnWhereAnEdgeTouchesAFace) {
  // A pillar stands beside a wall and touches it with one edge, which the wall does not share.
  VyrBody* const body = factory_.CreatePolyBody({{0, 0, 0},
                                                 {2, 0, 0},
                                                 {2, 9, 0},
                                                 {0, 9, 0},
                                                 {0, 0, 9},
                                                 {2, 0, 9},
                                                 {2, 9, 9},
                                                 {0, 9, 9},
                                                 {2, 5, 1},
                                                 {4, 4, 1},
                                                 {6, 5, 1},
                                                 {4, 6, 1},
                                                 {2, 5, 8},
                                                 {4, 4, 8},
                                                 {6, 5, 8},
                                                 {4, 6, 8}},
                                                {{0, 1, 2, 3},
                                                 {7, 6, 5, 4},
                                                 {1, 0, 4, 5},
                                                 {2, 1, 5, 6},
                                                 {3, 2, 6, 7},
                                                 {0, 3, 7, 4},
                                                 {8, 9, 10, 11},
                                                 {15, 14, 13, 12},
                                                 {9, 8, 12, 13},
                                                 {10, 9, 13, 14},
                                                 {11, 10, 14, 15},
                                                 {8, 11, 15, 12}});
  // The level crosses both solids at z = 3, so the section consists of two outlines that touch in
  // the point (2, 5, 3).
  VyrBody* const level = MakePolySheet({-5, -5, 3}, {20, 0, 0}, {0, 20, 0});
  for (const int side : {1, -1}) {
    const std::unique_ptr<VyrPolyCutOper> trim(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, body, level, side, 1));
    trim->Run();
    // The wall has a section of 2 * 9 = 18 and reaches z = 9, the pillar one of 4 * 2 / 2 = 4 and
    // reaches from 1 to 8. Above the level that makes 6 and 5 of height, below it 3 and 2.
    EXPECT_NEAR(MeasureVolume(trim->GetResult()), side == 1 ? 18 * 6 + 4 * 5 : 18 * 3 + 4 * 2, 1e-6);
  }
}

// A box goes into the notch of a cube and on beyond its open side. In the plane of that side their walls meet along two
// edges of the notch, of which one has a vertex on its way.
TEST_F(PolyhedralCut, WallsInOnePlaneMeetAlongABentBorder) {
  const auto makeBox = [&](const VyrMathPoint& low, const VyrMathPoint& high) {
    // Corner numbers are 4 * x + 2 * y + z with 0 for low and 1 for high, and the triangle lists
    // below depend on this nesting of the loops.
    std::vector<VyrMathPoint> corners;
    for (const double x : {low.GetX(), high.GetX()}) {
      for (const double y : {low.GetY(), high.GetY()}) {
        for (const double z : {low.GetZ(), high.GetZ()}) corners.emplace_back(x, y, z);
      }
    }
    return factory_.CreatePolyBody(corners, {{1, 0, 4},
                                             {2, 4, 0},
                                             {1, 3, 0},
                                             {3, 1, 5},
                                             {3, 2, 0},
                                             {3, 7, 2},
                                             {5, 4, 6},
                                             {5, 1, 4},
                                             {6, 4, 2},
                                             {7, 6, 2},
                                             {7, 3, 5},
                                             {7, 5, 6}});
  };
  const auto trim = [&](VyrBody* first, VyrBody* second, int sideOfSecond) {
    const std::unique_ptr<VyrPolyCutOper> op(
        VyrCreatePolyTrimShellsTopOper(&factory_, &data_, first, second, 1, sideOfSecond));
    op->Run();
    // The operation ends here, while its result goes on to serve as input of the next trim.
    return op->GetResult();
  };
  VyrBody* const cube = makeBox({-20, -20, -20}, {20, 20, 20});
  // First outside second and second inside first subtracts the second box. Inside the cube it
  // covers 10 * 20 * 30, and the notch is open at x = -20 and at two more sides.
  VyrBody* const notched = trim(cube, makeBox({-30, 0, -20}, {-10, 40, 10}), -1);
  ASSERT_NEAR(std::abs(MeasureVolume(notched)), 64000 - 10 * 20 * 30, 1e-6);
  VyrBody* const both = trim(notched, makeBox({-20, 0, -30}, {0, 60, 10}), 1);
  // The new box has 20 * 60 * 40 = 48000. Within the cube's outline it covers 20 * 20 * 30 =
  // 12000, of which the notch already took 6000, so 6000 are common and the union has 100000.
  EXPECT_NEAR(std::abs(MeasureVolume(both)), 58000 + 20 * 60 * 40 - 10 * 20 * 30, 1e-6);
  EXPECT_TRUE(IsClosed(both));
}

TEST_F(PolyhedralCut, NearlyCoincidentBodiesAreClosedOrRefused) {
  const auto makeBall = [&](double x) {
    const VyrMathAxis axis({x, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
    // The value 3, against the fixture's 0.1, gives large facets, so that shifting the ball by
    // thousandths leaves wide pairs of nearly equal triangles.
    const VyrTessSettings settings(3, VyrMathInfinite, VyrPIBY4);
    return VyrCreatePolyBody(&factory_, &data_, MakeSphere(factory_, axis, 100), settings);
  };
  VyrBody* const ball = makeBall(0);
  for (const double aside : {0.002, 0.01}) {
    SCOPED_TRACE(aside);
    VyrBody* const other = makeBall(aside);
    const std::unique_ptr<VyrPolyCutOper> trim(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, ball, other, 1, 1));
    // Either outcome passes, but not a result with gaps. A refusal must carry this message and
    // name an edge as its place, and exceptions of other types escape the helper and fail the
    // test.
    if (VyrBody* const place = RunAndGetPlaceOfError(*trim, "TopOpInHybOpInvalidPosition_ERR_6605")) {
      EXPECT_EQ(place->GetDimension(), 1);
    } else {
      EXPECT_TRUE(IsClosed(trim->GetResult()));
    }
  }
}

// Its triangles are narrower there than the resolution, and one corner of the cut stands for many places on their
// edges.
TEST_F(PolyhedralCut, AConeIsPartedBesideItsApex) {
  constexpr int kSides = 192;
  const struct { double radius, aside; } cases[] = {{10, 0.02}, {10, 0.05}, {1, -0.005}};
  // A triangle beside the apex is 2 * pi / 192 = 0.033 times as wide as its distance from the
  // axis. Where the cutting plane passes nearest the apex this makes 0.00065 for 0.02 aside, and
  // 0.00016 for 0.005.
  for (const auto& [radius, aside] : cases) {
    std::vector<VyrMathPoint> points{{0, 0, 0}, {0, 0, 10}};
    std::vector<std::vector<int>> triangles;
    for (int i = 0; i < kSides; ++i) {
      // The offset of 0.3 keeps corners of the ring off x = 0, so the cut does not run through
      // them by symmetry.
      const double angle = Vyr2PI * (i + 0.3) / kSides;
      const int next = 2 + (i + 1) % kSides;
      points.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0);
      triangles.insert(triangles.end(), {{0, 2 + i, next}, {1, next, 2 + i}});
    }
    VyrBody* const cone = factory_.CreatePolyBody(points, triangles);
    VyrBody* const plane =
        MakeSurfaceBody(factory_, factory_.CreatePlane(VyrMathPlane({aside, 0, 0}, {0, 1, 0}, {0, 0, 1})));
    VyrBody* const sheet = MakeSheet(factory_, {aside, -20, -20}, {0, 40, 0}, {0, 0, 40});
    // The unbounded plane and a sheet in the same place must part the cone alike.
    for (VyrBody* const by : {plane, sheet}) {
      SCOPED_TRACE(testing::Message() << (by == plane ? "plane " : "sheet ") << aside);
      double shares = 0;
      for (const int side : {1, -1}) {
        const std::unique_ptr<VyrPolyCutOper> split(VyrCreatePolySplitShellTopOper(&factory_, &data_, cone, by, side));
        split->Run();
        const double share = MeasureArea(split->GetResult()) / MeasureArea(cone);
        // The strip between axis and cut takes about 2 * 10 * 0.05 / (pi * 100) = 0.003 of the
        // area from one half, which the tolerance of 0.005 covers.
        EXPECT_NEAR(share, 0.5, 0.005) << side;
        shares += share;
      }
      // Together the halves must give the whole cone: a triangle lost, or kept on both sides,
      // would show here even where 0.005 hides it.
      EXPECT_NEAR(shares, 1, 1e-4);
    }
  }
}

// Two boxes, the second one a little aside and turned a little.
TEST_F(PolyhedralCut, SidesThatAreToldWrongAreFoundByWhatClosesTheBody) {
  const auto makeBox = [&](double aside, double turn) {
    std::vector<VyrMathPoint> corners;
    for (int i = 0; i < 8; ++i) {
      // The bits of i choose high or low for x, y and z, and the face lists rely on this
      // numbering.
      const double x = i & 1 ? 20 : 0, y = i & 2 ? 20 : 0, z = i & 4 ? 20 : 0;
      corners.emplace_back(x - turn * y, y + turn * x + aside, z);
    }
    return factory_.CreatePolyBody(
        corners, {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}});
  };
  // The turn moves corners by up to 20 * 1e-4 = 0.002 and the shift adds 0.001 along y, so
  // opposite walls cross each other at very flat angles.
  VyrBody *const box = makeBox(0, 0), *const other = makeBox(0.001, 1e-4);
  for (const int side : {1, -1}) {
    const std::unique_ptr<VyrPolyCutOper> trim(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, box, other, side, -1));
    trim->Run();
    EXPECT_TRUE(IsClosed(trim->GetResult())) << side;
    // Side 1 subtracts the other box and leaves next to nothing, side -1 keeps what is common,
    // nearly the whole 20 * 20 * 20 = 8000.
    EXPECT_NEAR(std::abs(MeasureVolume(trim->GetResult())), side == 1 ? 0 : 8000, 2) << side;
  }
}

// Faces lie some thousandths apart, so that sections run close to edges and the cut alone tells some sides wrong.
TEST_F(PolyhedralCut, BoxesThatNearlyLieInEachOtherKeepTheirVolumes) {
  const auto makeBox = [&](const VyrMathVector& turn, const VyrMathVector& aside) {
    std::vector<VyrMathPoint> corners;
    for (int i = 0; i < 8; ++i) {
      const VyrMathVector corner(i & 1 ? 50 : 10, i & 2 ? 20 : 0, i & 4 ? 40 : 0);
      // For angles this small the cross product with turn stands in for a rotation, and the error
      // is of second order.
      corners.push_back(VyrMathO + corner + (turn ^ corner) + aside);
    }
    return factory_.CreatePolyBody(
        corners, {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}});
  };
  // The box measures 40 * 20 * 40 = 32000. A shift of 20 along x leaves half of it common, while
  // shifts of thousandths leave practically all.
  VyrBody* const box = makeBox({}, {});
  const struct {
    VyrMathVector turn, aside;
    double common;
  } cases[] = {{{3.3e-5, 4.2e-5, 4.6e-5}, {20, 0, 0}, 16000},
               {{8.45e-5, -4.29e-5, -8.51e-5}, {20.00069, 0.000353, -0.00162}, 16000},
               {{4.54e-5, -4.25e-5, -7.44e-5}, {0.0038, 0.00395, 0.00383}, 32000},
               {{-2.28e-5, -7.12e-5, -3.13e-5}, {0.00171, -0.0019, 0.00102}, 32000},
               {{-4.2e-6, 9.55e-6, 5.89e-5}, {0.000748, 0.000312, 0.0022}, 32000},
               {{-7.96e-6, 1.04e-5, 6.98e-6}, {-0.000292, 7.55e-5, -0.000329}, 32000}};
  for (const auto& [turn, aside, common] : cases) {
    VyrBody* const other = makeBox(turn, aside);
    for (const int side1 : {1, -1}) {
      for (const int side2 : {1, -1}) {
        SCOPED_TRACE(testing::Message() << aside.GetX() << ": " << side1 << ", " << side2);
        const std::unique_ptr<VyrPolyCutOper> trim(
            VyrCreatePolyTrimShellsTopOper(&factory_, &data_, box, other, side1, side2));
        // An exception here ends the test, since the next lines need a result.
        ASSERT_NO_THROW(trim->Run());
        EXPECT_TRUE(IsClosed(trim->GetResult()));
        // Different sides subtract one box from the other, 1 twice joins them, and -1 twice keeps
        // the common part. With 16000 in common that makes 16000, 48000 and 16000. The sense of
        // the result may be reversed, hence the absolute value.
        const double volume = side1 != side2 ? 32000 - common : side1 == 1 ? 64000 - common : common;
        EXPECT_NEAR(std::abs(MeasureVolume(trim->GetResult())), volume, 20);
      }
    }
  }
}

// From a scanner: no coordinate is off by the resolution, but the corner is.
TEST_F(PolyhedralCut, ABoxJoinsANeighbourWhoseCornerIsALittleOff) {
  const auto makeBox = [&](double x, const VyrMathVector& off) {
    std::vector<VyrMathPoint> points;
    // The masks yield 0 or 10 for x and y and 0 or 5 for z, since 4 * 1.25 = 5, so a box has a
    // volume of 500. Its faces are turned inwards, which makes -1 the outside.
    for (int i = 0; i < 8; ++i) points.emplace_back(x + (i & 1) * 10, (i & 2) * 5, (i & 4) * 1.25);
    // Point 5 is the upper corner at (x + 10, 0, 5), on the wall shared with the neighbour.
    points[5] = points[5] + off;
    return factory_.CreatePolyBody(points, {{0, 1, 2},
                                            {1, 3, 2},
                                            {4, 6, 5},
                                            {5, 6, 7},
                                            {0, 4, 1},
                                            {1, 4, 5},
                                            {2, 3, 6},
                                            {3, 7, 6},
                                            {0, 2, 4},
                                            {2, 6, 4},
                                            {1, 5, 7},
                                            {1, 7, 3}});
  };
  VyrBody* const right = makeBox(10, {});
  for (const double y : {-1, 1}) {
    for (const double z : {-1, 1}) {
      SCOPED_TRACE(testing::Message() << y << " " << z);
      // The corner moves by sqrt(0.74^2 + 0.7^2 + 0.7^2) = 1.24 thousandths, so comparing
      // coordinates one by one and comparing distances can disagree about whether it is the
      // neighbour's corner.
      VyrBody* const left = makeBox(0, VyrMathVector(-0.00074, 0.0007 * y, 0.0007 * z));
      const std::unique_ptr<VyrPolyCutOper> trim(
          VyrCreatePolyTrimShellsTopOper(&factory_, &data_, left, right, -1, -1));
      trim->Run();
      EXPECT_EQ(FindFaults(trim->GetResult()), "");
      EXPECT_TRUE(IsClosed(trim->GetResult()));
      // Joined, the boxes have twice 500. The common wall must vanish in spite of the corner that
      // is off.
      EXPECT_NEAR(std::abs(MeasureVolume(trim->GetResult())), 1000, 0.1);
    }
  }
}

// The edges of the cut are so flat that some tell no side, or the wrong one.
TEST_F(PolyhedralCut, SheetsThatNearlyLieInAFacePartTheBody) {
  std::vector<VyrMathPoint> corners;
  for (int i = 0; i < 8; ++i) corners.emplace_back(i & 1 ? 40 : 0, i & 2 ? 20 : 0, i & 4 ? 10 : 0);
  VyrBody* const box = factory_.CreatePolyBody(
      corners, {{0, 1, 3, 2}, {4, 6, 7, 5}, {0, 4, 5, 1}, {2, 3, 7, 6}, {0, 2, 6, 4}, {1, 5, 7, 3}});
  const struct {
    double height, slopeX, slopeY;
  } cases[] = {{9.99836, 5.86e-5, 3.13e-5}, {10.00027, -4.52e-5, 9.72e-5}, {9.9997, -8.21e-5, 3.7e-6}};
  // The first sheet has z = 9.9975 above the corner (0, 0) of the box and 10.0004 above (40, 20),
  // so it crosses the top at 10 in a very flat line. The others differ in height and slope, and
  // all of them stay within some thousandths of the top.
  for (const auto& [height, slopeX, slopeY] : cases) {
    SCOPED_TRACE(height);
    const VyrMathVector x(300, 0, 300 * slopeX), y(0, 300, 300 * slopeY);
    // The sheet is 300 wide and (10, 10, height) lies 11 / 30 along it, so it covers x and y from
    // -100 to 200 and its border stays clear of the box.
    VyrBody* const sheet = MakePolySheet(VyrMathPoint(10, 10, height) - x * (11 / 30.) - y * (11 / 30.), x, y);
    for (const int side : {1, -1}) {
      const std::unique_ptr<VyrPolyCutOper> trim(
          VyrCreatePolyTrimShellsTopOper(&factory_, &data_, box, sheet, side, 1));
      trim->Run();
      EXPECT_TRUE(IsClosed(trim->GetResult())) << side;
      // Next to nothing of the box lies above the sheet and nearly all 40 * 20 * 10 = 8000 below.
      // The faces are turned inwards, so side 1 for the sheet keeps its piece inside the box as
      // the lid.
      EXPECT_NEAR(std::abs(MeasureVolume(trim->GetResult())), side == 1 ? 0 : 8000, 2) << side;
    }
  }
}

// The tip of a long triangle nearly lies in another one: the cut leaves less than the resolution of it on both sides.
TEST_F(PolyhedralCut, ATipThatGrazesATriangleLeavesNothingThere) {
  VyrBody* const small = factory_.CreatePolyBody(
      {{0, 2.03763, 1.63062}, {0.801548, 2.82632, 1.48775}, {0.518984, 2.11338, 1.69688}}, {{0, 1, 2}}, 2);
  // The second point is the tip, near the middle of the small triangle, while the other two lie
  // some 20 away and close together.
  VyrBody* const tip = factory_.CreatePolyBody(
      {{16.3124, 15.4171, 4.34742}, {0.61578, 2.53375, 1.53831}, {16.38, 15.3446, 4.2978}}, {{0, 1, 2}}, 2);
  for (const int side : {1, -1}) {
    const std::unique_ptr<VyrPolyCutOper> trim(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, small, tip, 1, side));
    trim->Run();
    EXPECT_EQ(FindFaults(trim->GetResult()), "");
    // Whichever side of the tip is asked for, both triangles remain as one face each, and no
    // sliver may appear as a third.
    EXPECT_EQ(trim->GetResult()->GetNbCells(2), 2);
  }
}

// Their corner is narrower than the resolution where it is cut, and the cut runs along it for some resolutions.
TEST_F(PolyhedralCut, TrianglesWhoseCornerIsCutAslantAreSound) {
  // The two triangles have just point 1 in common, at the narrow end of both, and the cut passes
  // close to it.
  VyrBody* const fan = factory_.CreatePolyBody({{2.9324146, 0.0934540591, 1.25847998},
                                                {2.63292736, 0.142895503, 1.04470345},
                                                {2.93685729, 0.134117967, 1.26406108},
                                                {2.65408976, 0.17529686, 1.0762886},
                                                {2.89399191, 0.17385106, 1.22801571}},
                                               {{0, 1, 2}, {1, 3, 4}}, 2);
  VyrBody* const sheet = factory_.CreatePolyBody({{-6.86226524, 6.77585786, 7.98239236},
                                                  {12.1704448, 7.57931023, 7.11303116},
                                                  {12.1704448, -6.42526414, -5.82981516},
                                                  {-6.86226524, -7.22871651, -4.96045397}},
                                                 {{0, 1, 2, 3}}, 2);
  for (const int side : {1, -1}) {
    const std::unique_ptr<VyrPolyCutOper> trim(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, fan, sheet, side, 1));
    trim->Run();
    // Where the narrow corner falls is left open, so soundness is tested without an expected area
    // or face count.
    EXPECT_EQ(FindFaults(trim->GetResult()), "");
  }
}

// The top is two triangles, and the last hole lies across the edge between them.
TEST_F(PolyhedralCut, AFaceWithManyHolesIsCutAcrossItsEdge) {
  const auto makeBlock = [&](const VyrMathPoint& corner, const VyrMathVector& size) {
    std::vector<VyrMathPoint> corners;
    for (int i = 0; i < 8; ++i) {
      corners.push_back(corner +
                        VyrMathVector(i & 1 ? size.GetX() : 0, i & 2 ? size.GetY() : 0, i & 4 ? size.GetZ() : 0));
    }
    return factory_.CreatePolyBody(
        corners, {{0, 2, 3, 1}, {4, 5, 7}, {4, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}});
  };
  VyrBody* plate = makeBlock(VyrMathO, {100, 100, 5});
  // Five pins stand in a row within one triangle of the top. The last covers x from 60 to 70 and y
  // from 61 to 71, so the diagonal x = y between the triangles runs through it. The pins reach
  // from z = -1 to 6, past both faces of the plate.
  for (const auto& [x, y] : {std::pair{20, 5}, {35, 5}, {50, 5}, {65, 5}, {80, 5}, {60, 61}}) {
    VyrBody* const pin = makeBlock(VyrMathPoint(x, y, -1), {10, 10, 7});
    const std::unique_ptr<VyrPolyCutOper> trim(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, plate, pin, 1, -1));
    trim->Run();
    // The result becomes the next plate, so later pins meet faces that already have holes.
    plate = trim->GetResult();
  }
  EXPECT_TRUE(IsClosed(plate));
  // Six holes of 10 * 10 take 600 from the area of 10000, over a thickness of 5.
  EXPECT_NEAR(std::abs(MeasureVolume(plate)), 5 * (10000 - 600), 1e-3);
}

// Three sheets meet at an edge, where the cut leaves two, whichever gave the others their sense.
TEST_F(PolyhedralCut, WhatIsLeftAtAnEdgeHasOneSense) {
  const std::vector<VyrMathPoint> points = {{0, 0, 0},  {0, 10, 0},  {0, 0, -10}, {0, 10, -10},
                                            {10, 0, 0}, {10, 10, 0}, {-10, 0, 0}, {-10, 10, 0}};
  // All three lists run along the common edge from point 1 to point 0. Faces that agree in sense
  // must pass a shared edge in opposite directions, so the two level sheets contradict each other:
  // one normal points up, the other down.
  std::vector<std::vector<int>> sheets = {{2, 3, 1, 0}, {4, 5, 1, 0}, {6, 7, 1, 0}};
  VyrBody* const level = MakePoly(MakeSheet(factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  for (int i = 0; i < 3; ++i) {
    SCOPED_TRACE(i);
    const std::unique_ptr<VyrPolyCutOper> split(
        VyrCreatePolySplitShellTopOper(&factory_, &data_, factory_.CreatePolyBody(points, sheets), level, 1));
    split->Run();
    EXPECT_EQ(FindFaults(split->GetResult()), "");
    // The level sheets lie in the cutting plane and stay with 100 each, while the hanging one is
    // below it and goes.
    EXPECT_NEAR(MeasureArea(split->GetResult()), 200, 1e-6);
    // Another sheet comes first in the next pass, in case the first one decides the sense of the
    // others.
    std::ranges::rotate(sheets, sheets.begin() + 1);
  }
}
