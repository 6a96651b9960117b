#include <array>
#include <set>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "FactoryGuard.h"
#include "PolyhedralCutTest.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrGeoFactory.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrMathVector2D.h"
#include "VyrPolyCutOper.h"

namespace {
// Two boxes of one height in one shell, the second one moved aslant.
VyrBody* MakeTwoBoxes(VyrGeoFactory& factory, double moved) {
  std::vector<VyrMathPoint> points;
  std::vector<std::vector<int>> faces;
  for (const double at : {0.0, moved}) {
    const int n = static_cast<int>(points.size());
    for (int i = 0; i < 8; ++i) points.emplace_back(at + (i & 1) * 10, at + (i & 2) * 5, (i & 4) * 2.5);
    for (const auto& [a, b, c, d] : std::vector<std::array<int, 4>>{
             {0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}}) {
      faces.push_back({n + d, n + c, n + b, n + a});
    }
  }
  return factory.CreatePolyBody(points, faces);
}
}  // namespace

TEST_F(PolyhedralCut, ABodyThatCrossesItselfShowsWhere) {
  VyrBody* const boxes = MakeTwoBoxes(factory_, 7);
  VyrBody* const cutter = MakePoly(MakeBox(factory_, {5, 5, 2}, 10, 10, 3));
  const FactoryGuard guard(&factory_);
  const std::unique_ptr<VyrPolyCutOper> trim(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, boxes, cutter, 1, 1));
  VyrBody* const place = RunAndGetPlaceOfError(*trim, "TopOpInNonManifold");
  ASSERT_TRUE(place);
  EXPECT_EQ(place->GetNbDomains(), 4) << "two corners, below and above";
  factory_.Remove(place);
}

// Two edges without a common vertex stand in one place.
TEST_F(PolyhedralCut, GoesOnWhereABodyTouchesItselfAlongAnEdge) {
  VyrBody* const boxes = MakeTwoBoxes(factory_, 10);
  VyrBody* const cutter = MakePoly(MakeFreeShells(MakeBox(factory_, {5, 5, 2}, 10, 10, 3)));
  constexpr double kCommon = 2 * 5 * 5 * 3;
  const double expected[2][2] = {{2000 + 300 - kCommon, 2000 - kCommon}, {300 - kCommon, kCommon}};
  for (const int i : {0, 1}) {
    for (const int k : {0, 1}) {
      const std::unique_ptr<VyrPolyCutOper> trim(
          VyrCreatePolyTrimShellsTopOper(&factory_, &data_, boxes, cutter, i == 0 ? -1 : 1, k == 0 ? -1 : 1));
      trim->Run();
      EXPECT_NEAR(std::abs(MeasureVolume(trim->GetResult())), expected[i][k], 1e-6);
      EXPECT_EQ(FindFaults(trim->GetResult()), "");
    }
  }
}

// Cubes that hang together by faces and by edges. The plane comes to edges beside which nothing of one cube is cut.
TEST_F(PolyhedralCut, CubesThatOnlyTouchTheCutOnesGoWithThem) {
  const std::set<std::array<int, 3>> cubes{{0, 0, 2}, {0, 1, 1}, {1, 0, 2}, {1, 1, 1},
                                           {2, 0, 1}, {2, 1, 0}, {2, 1, 2}, {2, 2, 1}};
  std::vector<VyrMathPoint> points;
  for (int i = 0; i < 64; ++i) points.emplace_back(i % 4 * 10, i / 4 % 4 * 10, i / 16 * 10);
  constexpr int kSteps[] = {1, 4, 16};
  std::vector<std::vector<int>> faces;
  for (const auto& cube : cubes) {
    for (int side = 0; side < 6; ++side) {
      std::array<int, 3> next = cube;
      next[side / 2] += side % 2 ? 1 : -1;
      if (cubes.contains(next)) continue;
      const int corner = cube[0] + cube[1] * 4 + cube[2] * 16 + side % 2 * kSteps[side / 2];
      const int u = kSteps[(side / 2 + 1) % 3], v = kSteps[(side / 2 + 2) % 3];
      faces.push_back({corner, corner + (side % 2 ? v : u), corner + u + v, corner + (side % 2 ? u : v)});
    }
  }
  VyrBody* const body = factory_.CreatePolyBody(points, faces);
  VyrBody* const wall = MakePolySheet({5 + 20 - 30, 20 + 60, -120 - 60}, {-40, 0, 240}, {60, -120, 120});
  double halves = 0;
  for (const int side : {1, -1}) {
    const std::unique_ptr<VyrPolyCutOper> op(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, body, wall, side, 1));
    op->Run();
    for (int i = 1; const VyrDomain* const shell = op->GetResult()->GetDomain(i); ++i) EXPECT_TRUE(shell->IsClosed());
    halves += std::abs(MeasureVolume(op->GetResult()));
  }
  EXPECT_NEAR(halves, 8000, 1e-6);
}

// A boss stands at a wall and touches it along a line; a pipe touches both there.
TEST_F(PolyhedralCut, GoesOnWhereThreeRoundWallsTouch) {
  const auto make = [&](VyrBody* exact) { return MakePoly(MakeFreeShells(exact)); };
  const auto trim = [&](VyrBody* first, VyrBody* second, int side) {
    const std::unique_ptr<VyrPolyCutOper> op(
        VyrCreatePolyTrimShellsTopOper(&factory_, &data_, first, second, -1, side));
    op->Run();
    return op->GetResult();
  };
  VyrBody* body =
      trim(make(MakeBox(factory_, VyrMathO, 80, 60, 3)), make(MakeBox(factory_, {75, 0, 3}, 2, 60, 30)), -1);
  body = trim(body, make(MakeCylinder(factory_, {{72.25, 12, 3}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, 2.75, 15)), -1);
  VyrBody* const pipe = make(MakeCylinder(factory_, {{-1, 15, 10.5}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}}, 3, 82));
  VyrBody *const cut = trim(body, pipe, 1), *const united = trim(body, pipe, -1);
  EXPECT_EQ(FindFaults(cut), "");
  EXPECT_NEAR(MeasureVolume(united) - MeasureVolume(cut), MeasureVolume(pipe), 1e-3);
}

// The tip of a tetrahedron stands on the edge of a box. The plane along that edge has a corner there for one of them,
// and the middle of a side for the other.
TEST_F(PolyhedralCut, PartsABodyThatTouchesItselfInTheMiddleOfAnEdge) {
  std::vector<VyrMathPoint> points;
  for (int i = 0; i < 8; ++i) points.emplace_back(i & 1 ? 20 : 0, i & 2 ? 10 : 0, i & 4 ? 10 : 0);
  for (const VyrMathPoint& point : {VyrMathPoint(10, 10, 10), {8, 14, 13}, {12, 14, 13}, {10, 13, 15}}) {
    points.push_back(point);
  }
  VyrBody* const body = factory_.CreatePolyBody(points, {{1, 3, 2, 0},
                                                         {6, 7, 5, 4},
                                                         {4, 5, 1, 0},
                                                         {3, 7, 6, 2},
                                                         {2, 6, 4, 0},
                                                         {5, 7, 3, 1},
                                                         {10, 9, 8},
                                                         {11, 10, 8},
                                                         {9, 11, 8},
                                                         {10, 11, 9}});
  VyrBody* const wall = MakePolySheet({-5, -5, -5}, {30, 0, 0}, {0, 30, 30});
  double halves = 0;
  for (const int side : {1, -1}) {
    const std::unique_ptr<VyrPolyCutOper> op(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, body, wall, side, 1));
    op->Run();
    EXPECT_EQ(FindFaults(op->GetResult()), "");
    halves += std::abs(MeasureVolume(op->GetResult()));
  }
  EXPECT_NEAR(halves, std::abs(MeasureVolume(body)), 1e-6);
}

// The tip of a face is cut off where it is narrower than the resolution, by an edge that lies nearly along its sides.
TEST_F(PolyhedralCut, NarrowTipsEndWhereTheirSidesMeet) {
  const std::vector<VyrMathPoint> points{{0, 0, 0}, {100, 0, 0}, {100, 0.06, 0}, {50, -10, 20}};
  VyrBody* const body = factory_.CreatePolyBody(points, {{0, 1, 2}, {0, 3, 1}, {1, 3, 2}, {2, 3, 0}});
  VyrBody* const wall = MakePolySheet({1.5 - 10 * 2.4, -9, -20}, {10 * 4.8, 18, 0}, {0, 0, 60});
  double halves = 0;
  for (const int side : {1, -1}) {
    const std::unique_ptr<VyrPolyCutOper> op(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, body, wall, side, 1));
    op->Run();
    EXPECT_EQ(FindFaults(op->GetResult()), "");
    halves += MeasureVolume(op->GetResult());
  }
  EXPECT_NEAR(halves, MeasureVolume(body), 0.01);
}

// Both sides of a narrow face are cut in one place, halfway between its tip and a short side.
TEST_F(PolyhedralCut, NarrowFacesFallApartWhereBothSidesAreCutInOnePlace) {
  const std::vector<VyrMathPoint> points{{0.2336, 0.0116, 0}, {0.2332, 0.0044, 0}, {0.2327, -0.0075, 0},
                                         {0.2347, 0.0060, 0}, {-5, 0.01, 0},       {5, 0.01, 0}};
  VyrBody* const sheet = factory_.CreatePolyBody(points, {{0, 1, 2, 3}, {0, 4, 2, 1}, {0, 3, 2, 5}});
  VyrBody* const wall = MakePolySheet({-20, 0, -20}, {40, 0, 0}, {0, 0, 40});
  double halves = 0;
  for (const int side : {1, -1}) {
    const std::unique_ptr<VyrPolyCutOper> op(VyrCreatePolySplitShellTopOper(&factory_, &data_, sheet, wall, side));
    op->Run();
    halves += MeasureArea(op->GetResult());
  }
  EXPECT_NEAR(halves, MeasureArea(sheet), 1e-4);
}

// A drop on a plane, with a cone on it. The wall runs along its tip, has a bend there and goes on through the drop.
TEST_F(PolyhedralCut, ACutThatBendsInANarrowTipGoesOnFromThere) {
  constexpr int kCorners = 20;
  std::vector<VyrMathPoint> points{{0, 0, 0}, {100, -0.05, 0}};
  for (int i = 0; i < kCorners; ++i) {
    const double angle = VyrPI * (-5 + 10. * i / (kCorners - 1)) / 6;
    points.emplace_back(110 + 10 * std::cos(angle), 10 * std::sin(angle), 0);
  }
  points.emplace_back(100, 0.05, 0);
  const int count = static_cast<int>(points.size());
  points.emplace_back(110, 0, 20);
  std::vector<std::vector<int>> faces(1);
  for (int i = 0; i < count; ++i) {
    faces[0].push_back(i);
    faces.push_back({i, count, (i + 1) % count});
  }
  VyrBody* const drop = factory_.CreatePolyBody(points, faces);
  const double bend = -0.0004;  // less than the resolution beside the middle
  VyrBody* const wall = factory_.CreatePolyBody(
      {{-5, bend, -20}, {1, bend, -20}, {130, 0, -20}, {-5, bend, 40}, {1, bend, 40}, {130, 0, 40}},
      {{0, 1, 4, 3}, {1, 2, 5, 4}});
  double halves = 0;
  for (const int side : {1, -1}) {
    const std::unique_ptr<VyrPolyCutOper> op(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, drop, wall, side, 1));
    op->Run();
    EXPECT_EQ(FindFaults(op->GetResult()), "");
    halves += MeasureVolume(op->GetResult());
  }
  EXPECT_NEAR(halves, MeasureVolume(drop), 0.01);
}

// Close to the corner in which they meet, a row of faces is narrower than the resolution.
TEST_F(PolyhedralCut, NarrowTipsInARowLeaveEdgesOnTheirFaces) {
  constexpr int kFaces = 13;
  std::vector<VyrMathPoint> points{{0, 0, 0}, {-2, 0.3, 2}};
  std::vector<std::vector<int>> faces{{0, 2, 1}, {kFaces + 2, 0, 1}};
  for (int i = 0; i <= kFaces; ++i) points.emplace_back(-3.4, 0.6 / kFaces * i, 0);
  for (int i = 2; i < kFaces + 2; ++i) {
    faces.push_back({0, i + 1, i});
    faces.push_back({i, i + 1, 1});
  }
  VyrBody* const body = factory_.CreatePolyBody(points, faces);
  for (const double place : {0.015, 0.025, 0.035, 0.07}) {
    VyrBody* const wall = MakePolySheet({-place - 20, 20, -5}, {40, -40, 0}, {0, 0, 10});
    for (const int side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << place << ", " << side);
      const std::unique_ptr<VyrPolyCutOper> op(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, body, wall, side, 1));
      op->Run();
      VyrListPtrVyrCell edges;
      op->GetResult()->GetAllCells(edges, 1);
      for (const VyrCell* const edge : edges) EXPECT_LT(static_cast<const VyrEdge*>(edge)->GetGap(), 6e-3);
    }
  }
}

// An edge of the sheet meets one side of a narrow face, and the other side lies across that from the place.
TEST_F(PolyhedralCut, PlacesAcrossANarrowFaceAreOne) {
  VyrBody* const body = factory_.CreatePolyBody({{0, 0, -0.1}, {0, 0, 30}, {0.29, 0, 30}, {1, 5, 30}},
                                                {{0, 2, 1}, {0, 1, 3}, {0, 3, 2}, {1, 2, 3}});
  for (const double aside : {-0.0012, -0.0008, -0.0004, 0.0, 0.0004, 0.0008, 0.0012}) {
    for (const double turn : {1, -1}) {
      VyrBody* const wall = MakePolySheet({aside - 10 * turn, -10, 0}, {20 * turn, 0, 0}, {0, 20, 0});
      const std::unique_ptr<VyrPolyCutOper> op(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, body, wall, 1, 1));
      EXPECT_NO_THROW(op->Run()) << aside << ", " << turn;
    }
  }
}

// All its edges pass the sheet within two resolutions: what they cut out there is a place.
TEST_F(PolyhedralCut, ATipOnlyTouchesWhatItHardlyPasses) {
  for (const int count : {4, 5, 6}) {
    SCOPED_TRACE(count);
    std::vector<VyrMathPoint> points{{0, 0, 0}};
    std::vector<std::vector<int>> faces(1);
    for (int i = 0; i < count; ++i) {
      const double angle = Vyr2PI * i / count;
      points.emplace_back(0.6 * std::cos(angle), 0.6 * std::sin(angle), 10);
      faces[0].push_back(i + 1);
      faces.push_back({0, (i + 1) % count + 1, i + 1});
    }
    VyrBody* const pyramid = factory_.CreatePolyBody(points, faces);
    VyrBody* const level = MakePolySheet({-5, -5, 0.01}, {10, 0, 0}, {0, 10, 0});
    const std::unique_ptr<VyrPolyCutOper> trim(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, pyramid, level, 1, 1));
    try {
      trim->Run();
      ADD_FAILURE() << "cut";
    } catch (const VyrTopOpInError& error) {
      EXPECT_STREQ(error.GetMsgId(), "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550");
    }
  }
}

// Just behind the point all faces but one are without width, and what neighbours they leave to that one are its own
// sides; or some are hardly wider than the resolution, and three of them stay; or one corner of the section lies beside
// the way between the others, which passes it on a face that ends before.
TEST_F(PolyhedralCut, APointedTipLeavesNoFoldedFace) {
  struct Case {
    double level;
    bool isOnDiagonal;  // of the ground, which is two triangles then
    std::vector<VyrMathPoint> corners;
  };
  const Case cases[] = {
      {0.016, false, {{2.71, -0.16, 10}, {2.47, 0.49, 10}, {1.72, 0.44, 10}, {1.55, -0.16, 10}, {2.33, -0.56, 10}}},
      {0.02095, false, {{0.567, 0.227, 10}, {-0.082, 0.593, 10}, {-0.569, 0.154, 10}, {-0.03, -0.599, 10}}},
      {0.014, true, {{1.84, 0.18, 10}, {1.28, 0.6, 10}, {0.69, 0.165, 10}, {0.72, -0.25, 10}, {1.36, -0.59, 10}}},
      {0.0169,
       true,
       {{2.937, -0.074, 10},
        {2.584, 0.549, 10},
        {2.199, 0.583, 10},
        {1.747, 0.078, 10},
        {2.107, -0.552, 10},
        {2.63, -0.526, 10}}}};
  for (const auto& [level, isOnDiagonal, outline] : cases) {
    SCOPED_TRACE(level);
    std::vector<VyrMathPoint> points{{0, 0, 0}}, corners;
    std::vector<std::vector<int>> faces(1);
    const int count = static_cast<int>(outline.size());
    for (int i = 0; i < count; ++i) {
      points.push_back(outline[i]);
      faces[0].push_back(i + 1);
      faces.push_back({0, (i + 1) % count + 1, i + 1});
    }
    VyrBody* const pyramid = factory_.CreatePolyBody(points, faces);
    for (const double z : {-5.0, level}) {
      for (const auto& [x, y] : {std::pair{-5, -5}, {5, -5}, {5, 5}, {-5, 5}}) corners.emplace_back(x, y, z);
    }
    std::vector<std::vector<int>> sides{{3, 2, 1, 0}, {0, 1, 5, 4}, {1, 2, 6, 5},
                                        {2, 3, 7, 6}, {3, 0, 4, 7}, {4, 5, 6, 7}};
    if (isOnDiagonal) sides.back() = {4, 5, 6}, sides.push_back({4, 6, 7});
    VyrBody* const ground = factory_.CreatePolyBody(corners, sides);
    for (const auto& [side, other] : {std::pair{1, -1}, {-1, -1}, {1, 1}}) {
      const std::unique_ptr<VyrPolyCutOper> trim(
          VyrCreatePolyTrimShellsTopOper(&factory_, &data_, pyramid, ground, side, other));
      trim->Run();
      EXPECT_EQ(FindFaults(trim->GetResult()), "") << side << " " << other;
    }
  }
}

// The sheet lies on a corner of the border within the resolution, and leaves the triangles there farther away.
TEST_F(PolyhedralCut, AnExactSheetPartsTrianglesAtTheirBorder) {
  VyrBody* const scan = factory_.CreatePolyBody(
      {{0, 0, 0}, {0, -0.5, -0.115}, {-0.5, -0.5, -0.177}, {-0.5, 0, -0.038}, {-0.5, 0.5, 0.103}},
      {{2, 1, 0}, {2, 0, 3}, {3, 0, 4}});
  VyrBody* const level = MakeSheet(factory_, {-5, -5, -0.001}, {10, 0, 0}, {0, 10, 0});
  double whole = 0;
  for (const int side : {1, -1}) {
    const std::unique_ptr<VyrPolyCutOper> split(VyrCreatePolySplitShellTopOper(&factory_, &data_, scan, level, side));
    split->Run();
    whole += MeasureArea(split->GetResult());
  }
  EXPECT_NEAR(whole, MeasureArea(scan), 1e-3);
}

// Column and bores have sides of their own. Where the union of two of them has a corner beside a side of the third one,
// what lies between has to be cut off all the same.
TEST_F(PolyhedralCut, BoredPlatesAreStackedOnAColumn) {
  const auto makePrism = [&](const std::vector<VyrMathPoint>& base, double height) {
    const int count = static_cast<int>(base.size());
    std::vector<VyrMathPoint> points = base;
    std::vector<std::vector<int>> faces(2);
    for (const VyrMathPoint& point : base) points.push_back(point + VyrMathVector(0, 0, height));
    for (int i = 0; i < count; ++i) {
      const int next = (i + 1) % count;
      faces[0].insert(faces[0].begin(), i);
      faces[1].push_back(i + count);
      faces.push_back({i, next, next + count});
      faces.push_back({i, next + count, i + count});
    }
    return factory_.CreatePolyBody(points, faces);
  };
  const auto makeColumn = [&](int count, double turn) {
    constexpr double kRadius = 0.426584836;
    std::vector<VyrMathPoint> base;
    for (int i = 0; i < count; ++i) {
      const double angle = turn + Vyr2PI * i / count;
      base.emplace_back(kRadius * std::cos(angle), kRadius * std::sin(angle), 0);
    }
    return makePrism(base, 5);
  };
  const auto trim = [&](VyrBody* first, VyrBody* second, short otherSide) {
    const std::unique_ptr<VyrPolyCutOper> op(
        VyrCreatePolyTrimShellsTopOper(&factory_, &data_, first, second, 1, otherSide));
    op->Run();
    return op->GetResult();
  };
  const auto makePlate = [&](double z, double turn) {
    return trim(makePrism({{-3, -3, z}, {3, -3, z}, {3, 3, z}, {-3, 3, z}}, 1), makeColumn(22, turn), -1);
  };
  VyrBody* const all = trim(trim(makeColumn(14, 0.663408095), makePlate(1, 0), 1), makePlate(2, 5.90573258), 1);
  EXPECT_EQ(FindFaults(all), "");
  EXPECT_NEAR(std::abs(MeasureVolume(all)), 73.634, 0.001);
}

// A slit is hardly wider than the resolution: a corner of each side lies on the other side's way round it.
TEST_F(PolyhedralCut, ASlitIsPartedOnBothItsSides) {
  std::vector<VyrMathPoint> points;
  for (const double z : {0.0, 10.0}) {
    for (const auto& [x, y] : {std::pair{-5.0, -5.0}, {5.0, -5.0}, {5.0, 5.0}, {-5.0, 5.0}})
      points.emplace_back(x, y, z);
    for (const auto& [x, y] : {std::pair{0.0, 0.0}, {0.05, -1e-5}, {0.18, 0.0}, {0.166, 0.0014}}) {
      points.emplace_back(x, y, z);
    }
  }
  std::vector<std::vector<int>> faces;
  for (int i = 0; i < 4; ++i) {
    const int next = (i + 1) % 4;
    faces.push_back({next, i, i + 8, next + 8});
    faces.push_back({i + 4, next + 4, next + 12, i + 12});
    faces.push_back({i, next, next + 4, i + 4});
    faces.push_back({next + 8, i + 8, i + 12, next + 12});
  }
  VyrBody *const body = factory_.CreatePolyBody(points, faces), *const wall =
                                                                    MakePolySheet({-9, -9, 4}, {18, 0, 0}, {0, 18, 0});
  for (const auto& [side, height] : {std::pair{1, 6.0}, std::pair{-1, 4.0}}) {
    const std::unique_ptr<VyrPolyCutOper> op(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, body, wall, side, 1));
    op->Run();
    EXPECT_NEAR(MeasureVolume(op->GetResult()), MeasureVolume(body) * height / 10, 0.01) << side;
  }
}

TEST_F(PolyhedralCut, NarrowTrianglesAreCutAndPartedOnAllTheirSides) {
  struct Tool {
    const char* like;
    std::array<VyrMathPoint2D, 3> outline;
  };
  const Tool tools[] = {
      {"gap at a corner of a bore with fewer sides than its pin", {{{0, 0}, {0.05, 0}, {0.03, 0.0024}}}},
      {"narrower", {{{0, 0}, {0.05, 0}, {0.03, 0.0015}}}},
      {"shorter", {{{0, 0}, {0.01, 0}, {0.006, 0.0024}}}},
      {"corner of a pin in the wall of its bore", {{{-1, -4}, {1, -4}, {0, -2.9975}}}}};
  VyrBody* const box = MakePoly(MakeFreeShells(MakeBox(factory_, {-5, -3, 0}, 10, 10, 10)));
  VyrBody* const wall = MakePolySheet({-9, -9, 4}, {18, 0, 0}, {0, 18, 0});
  for (const Tool& tool : tools) {
    SCOPED_TRACE(tool.like);
    std::vector<VyrMathPoint> points;
    for (const int z : {0, 10}) {
      for (const VyrMathPoint2D& corner : tool.outline) points.emplace_back(corner.GetX(), corner.GetY(), z);
    }
    VyrBody* const prism =
        factory_.CreatePolyBody(points, {{0, 1, 2}, {5, 4, 3}, {1, 0, 3, 4}, {2, 1, 4, 5}, {0, 2, 5, 3}});
    const std::unique_ptr<VyrPolyCutOper> cut(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, box, prism, -1, 1));
    cut->Run();
    EXPECT_EQ(FindFaults(cut->GetResult()), "");
    EXPECT_TRUE(cut->GetResult()->GetDomain(1)->IsClosed());
    for (const auto& [side, height] : {std::pair{1, 6}, std::pair{-1, 4}}) {
      const std::unique_ptr<VyrPolyCutOper> half(
          VyrCreatePolyTrimShellsTopOper(&factory_, &data_, cut->GetResult(), wall, side, 1));
      half->Run();
      EXPECT_NEAR(MeasureVolume(half->GetResult()), 100 * height, 0.1);
    }
  }
}

// A corner of the other body meets all vertices that stand in one place.
TEST_F(PolyhedralCut, GoesOnWhereABodyTouchesItselfInACorner) {
  const auto makeBox = [&](const VyrMathPoint& corner, double depth = 10) {
    return MakePoly(MakeFreeShells(MakeBox(factory_, corner, 10, depth, 10)));
  };
  const auto trim = [&](VyrBody* first, VyrBody* second, int side) {
    const std::unique_ptr<VyrPolyCutOper> op(
        VyrCreatePolyTrimShellsTopOper(&factory_, &data_, first, second, -1, side));
    op->Run();
    return op->GetResult();
  };
  constexpr int kUnited = -1, kCut = 1;
  // A cube with two pockets that meet in its middle. One of them is filled again.
  VyrBody* holed = MakePoly(MakeFreeShells(MakeBox(factory_, VyrMathO, 20, 20, 20)));
  for (const VyrMathPoint& pocket : {VyrMathPoint(0, 0, 10), VyrMathPoint(10, 10, 0)}) {
    holed = trim(holed, makeBox(pocket), kCut);
  }
  EXPECT_NEAR(MeasureVolume(trim(holed, makeBox({10, 10, 0}), kUnited)), 7000, 1e-6);
  EXPECT_NEAR(MeasureVolume(trim(holed, makeBox({0, 10, 0}), kCut)), 5000, 1e-6);

  // Cubes round a corner, then one between them: no wall stays inside.
  VyrBody* cubes = makeBox({10, 0, 10}, 20);
  cubes = trim(cubes, makeBox({0, 20, 10}), kUnited);
  cubes = trim(cubes, makeBox({10, 10, 10}), kCut);
  cubes = trim(cubes, makeBox({0, 10, 0}), kUnited);
  cubes = trim(cubes, makeBox({10, 10, 0}), kUnited);
  EXPECT_NEAR(MeasureArea(cubes), 2200, 1e-6);
}

// A side of the pin is crossed so near to its end that a corner of the section takes the place of that: in the result,
// not in the pin.
TEST_F(PolyhedralCut, ATrimLeavesTheCornersOfItsInputs) {
  VyrBody* const box = MakePoly(MakeFreeShells(MakeBox(factory_, VyrMathO, 10, 10, 10)));
  const VyrMathAxis axis = VyrMathAxis::FromNormal({5, 0.001, -2}, {0, 0, 1});
  VyrBody* const pin = VyrCreatePolyBody(&factory_, &data_, MakeFreeShells(MakeCylinder(factory_, axis, 3, 5)),
                                         VyrTessSettings(0.02, VyrMathInfinite, VyrPI));
  const int count = pin->GetNbCells(0);
  const std::unique_ptr<VyrPolyCutOper> trim(VyrCreatePolyTrimShellsTopOper(&factory_, &data_, box, pin, -1, -1));
  trim->Run();
  EXPECT_EQ(pin->GetNbCells(0), count);
}
