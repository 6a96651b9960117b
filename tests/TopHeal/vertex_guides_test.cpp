// Where the edges around a vertex are to end when the faces do not meet in one point.
#include <array>
#include <random>

#include "CellsTest.h"
#include "JoinTest.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrCheckerBody.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrEdge.h"
#include "VyrHybTrim.h"
#include "VyrMath3x3Matrix.h"
#include "VyrMathPlane.h"
#include "VyrMathTransformation.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPoint.h"
#include "VyrRevolBasic.h"
#include "VyrShell.h"
#include "VyrSphere.h"
#include "VyrTopData.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealOperator.h"
#include "VyrTopHealVertex.h"
#include "VyrVertex.h"

namespace {
class VertexGuides : public JoinTest {
protected:
  using Polygon = std::vector<VyrMathPoint>;
  // Planar sheets, joined although they are up to a tenth apart.
  VyrBody* JoinPolygons(const std::vector<Polygon>& polygons) {
    VyrListPtrVyrBody sheets;
    for (const Polygon& corners : polygons) {
      VyrPlane* const plane = factory_->CreatePlane(corners[0], corners[1], corners[2]);
      std::vector<VyrSurParam> params(corners.size());
      for (size_t i = 0; i < corners.size(); ++i) plane->GetParam(corners[i], params[i]);
      PatchBody patch(*factory_);
      patch.AddFace(plane, {patch.MakePolygon(plane, params)});
      sheets.Append(patch.MakeShell());
    }
    return Keep(Join(KeepAll(sheets), 0.1));
  }

  // The vertex nearest to the place, to be healed.
  VyrTopHealVertex* Prepare(VyrBody* body, const VyrMathPoint& near) {
    context_.SetSoftwareLevel(GetKroLevel(configuration_.get(), ""));
    context_.SetSmoothOnly(false);
    container_ = std::make_unique<VyrTopHealContainer>(factory_, &data_, body, ShellOf(body), true, &context_);
    context_.SetContainer(container_.get());
    VyrTopHealVertex* const healed = container_->CreateHealVertex(CellAt<VyrVertex>(body, near), VyrTopHealScar);
    healed->CreateObjectForPropagation();
    healed->EnsureRadialOrder();
    healed->GenerateSmoothSectors();
    return healed;
  }

  VyrTopHealVertex* Solve(VyrBody* body, const VyrMathPoint& near) {
    VyrTopHealVertex* const healed = Prepare(body, near);
    healed->ComputeGuides();
    return healed;
  }

  // By the operator, as a host does it.
  VyrBody* Heal(VyrBody* body, double largestGap = 1e-6) {
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, body, ShellOf(body)));
    healing->SetGlobalHealing(1);
    healing->Run();
    VyrBody* const healed = healing->GetResult();
    if (!healed) return nullptr;
    for (VyrEdge* const edge : CellsOf<VyrEdge>(healed)) EXPECT_LT(edge->GetCurve()->GetGap(), largestGap);
    const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data_, healed, nullptr));
    checker->SetExhaustiveCheck(1);
    checker->Run();
    EXPECT_TRUE(checker->GetLogicalResult());
    return Keep(healed);
  }

  // One point for each edge that has a guide.
  std::vector<VyrMathPoint> GetGuides(VyrTopHealVertex* vertex) {
    std::vector<VyrMathPoint> points;
    VyrListPtrVyrTopHealEdge edges;
    vertex->GetEdges(edges);
    for (VyrTopHealEdge* const edge : edges) {
      VyrTopHealEndRecord* record = nullptr;
      edge->GetEndSurParams(vertex, record);
      if (!record) continue;
      points.push_back(record->surfaces[0]->EvalPoint(record->params[0]));
      EXPECT_NEAR(points.back().DistanceTo(record->surfaces[1]->EvalPoint(record->params[1])), 0, 1e-9);
    }
    return points;
  }

  // How far the ends of edges lie apart that meet in a corner.
  static double GetWidest(const VyrBody* body) {
    double widest = 0;
    for (const VyrVertex* const vertex : CellsOf<VyrVertex>(body)) {
      const VyrPoint& ends = *vertex->GetPoint();
      for (int i = 1; i <= ends.GetNbPoints(); ++i) {
        const VyrMathPoint end = ends.GetPoint(i)->GetMathPoint();
        for (int k = 1; k < i; ++k) widest = std::max(widest, end.DistanceTo(ends.GetPoint(k)->GetMathPoint()));
      }
    }
    return widest;
  }

  VyrTopData data_{configuration_.get()};
  VyrTopHealContext context_;
  std::unique_ptr<VyrTopHealContainer> container_;
};

TEST_F(VertexGuides, EdgesOfAPyramidEndBetweenTheCornersOfItsFaces) {
  const double gap = 0.01 * std::sqrt(2.0);  // the front is moved out by 0.01 and meets the axis that much higher
  const VyrMathPoint apex(0, 0, 10), a(10, -10), b(10, 10), c(-10, 10), d(-10, -10);
  const VyrMathVector out(0, 0, gap);
  VyrBody* const body = JoinPolygons({{apex, a, b}, {apex, b, c}, {apex, c, d}, {apex + out, d + out, a + out}});
  ASSERT_TRUE(body);
  VyrTopHealVertex* const vertex = Solve(body, apex);
  EXPECT_TRUE(vertex->IsScar());
  EXPECT_NEAR(vertex->GetGap(), gap * std::sqrt(2.0 / 3), 1e-9);  // square to the edges that were joined
  const double q = gap / 4;
  const Polygon expected = {{-q, -q, 10 + q}, {q, -q, 10 + q}, {-q, -3 * q, 10 + q}, {q, -3 * q, 10 + q}};
  const Polygon guides = GetGuides(vertex);
  ASSERT_EQ(guides.size(), 4u);
  for (const VyrMathPoint& point : expected) {
    const auto isThere = [&](const VyrMathPoint& guide) { return guide.DistanceTo(point) < 1e-6; };
    EXPECT_TRUE(std::any_of(guides.begin(), guides.end(), isThere)) << point.GetX() << " " << point.GetY();
  }
}

TEST_F(VertexGuides, AHealedPyramidHasOneApex) {
  const double gap = 0.01 * std::sqrt(2.0);
  const VyrMathPoint apex(0, 0, 10), a(10, -10), b(10, 10), c(-10, 10), d(-10, -10);
  const VyrMathVector out(0, 0, gap);
  VyrBody* const healed =
      Heal(JoinPolygons({{apex, a, b}, {apex, b, c}, {apex, c, d}, {apex + out, d + out, a + out}, {a, d, c, b}}));
  ASSERT_TRUE(healed);
  VyrVertex* const vertex = CellAt<VyrVertex>(healed, apex);
  int nbEdges = 0;
  for (VyrEdge* const edge : CellsOf<VyrEdge>(healed)) nbEdges += vertex->IsBounding(edge);
  EXPECT_EQ(nbEdges, 4);
  // Where three of the four sides meet each time.
  const double half = gap / 2;
  for (const VyrMathPoint& corner :
       {apex, VyrMathPoint(0, -gap, 10), VyrMathPoint(half, -half, 10 + half), VyrMathPoint(-half, -half, 10 + half)}) {
    for (int i = 1; i <= vertex->GetPoint()->GetNbPoints(); ++i) {
      EXPECT_LT(vertex->GetPoint()->GetPoint(i)->GetMathPoint().DistanceTo(corner), gap);
    }
  }
}

// Edges that do not quite meet in a corner enclose a bit beyond it, where faces that share only the corner seem to
// cross.
TEST_F(VertexGuides, FacesOfAHealedBipyramidDoNotCross) {
  for (const unsigned seed : {4, 5}) {
    std::mt19937 random(seed);
    const auto shift = [&] { return 0.08 * (random() / 4294967296.0 - 0.5); };
    std::vector<Polygon> sides;
    for (int i = 0; i < 12; ++i) {
      const double start = i / 2 * VyrPI / 3, end = start + VyrPI / 3;
      const VyrMathVector move(shift(), shift(), shift());
      const VyrMathPoint first(10 * std::cos(start), 10 * std::sin(start), 0),
          second(10 * std::cos(end), 10 * std::sin(end), 0);
      const Polygon side = i % 2 ? Polygon{second, first, {0, 0, -8}} : Polygon{first, second, {0, 0, 8}};
      sides.push_back({side[0] + move, side[1] + move, side[2] + move});
    }
    VyrBody* const healed = Heal(JoinPolygons(sides));
    ASSERT_TRUE(healed);
    EXPECT_EQ(CellsOf<VyrEdge>(healed).Size(), 18);
  }
}

// It cuts the flat sides some way from the edges at which they are joined.
TEST_F(VertexGuides, TheBaseOfAJoinedPyramidMayLieInsideIt) {
  const Polygon rim{{-5, -5, 0}, {5, -5, 0}, {5, 5, 0}, {-5, 5, 0}};
  std::vector<Polygon> faces{{{-5, 5, 0.05}, {5, 5, 0.05}, {5, -5, 0.05}, {-5, -5, 0.05}}};
  for (int i = 0; i < 4; ++i) faces.push_back({rim[i], rim[(i + 1) % 4], {0, 0, 2}});
  EXPECT_EQ(CellsOf<VyrEdge>(JoinPolygons(faces)).Size(), 8);
}

TEST_F(VertexGuides, EdgesEndWhereTheFacesMeet) {
  // A lid at 10.01 on walls that end at 10.
  const Polygon lid = {{0, 0, 10.01}, {10, 0, 10.01}, {10, 10, 10.01}, {0, 10, 10.01}};
  const Polygon wall = {{10, 0, 0}, {10, 10, 0}, {10, 10, 10}, {10, 0, 10}};
  const Polygon back = {{10, 10, 0}, {0, 10, 0}, {0, 10, 10}, {10, 10, 10}};
  struct Case {
    const char* name;
    std::vector<Polygon> polygons;
    VyrMathPoint vertex;
    size_t nbGuides;
  };
  const Case cases[] = {
      {"corner of three faces", {lid, wall, back}, {10, 10, 10}, 3},
      {"end of an edge on free borders", {lid, wall}, {10, 0, 10}, 3},
      {"place on an edge",
       {{lid[0], lid[1], {10, 5, 10.01}, lid[2], lid[3]}, {wall[0], wall[1], wall[2], {10, 5, 10}, wall[3]}},
       {10, 5, 10},
       2},
      {"wall in two parts",
       {lid, {{10, 0, 0}, {10, 5, 0}, {10, 5, 10}, {10, 0, 10}}, {{10, 5, 0}, {10, 10, 0}, {10, 10, 10}, {10, 5, 10}}},
       {10, 5, 10},
       2},
      {"lid in two parts", {{lid[0], lid[1], lid[2]}, {lid[0], lid[2], lid[3]}, wall, back}, {10, 10, 10}, 4},
  };
  context_.SetHealFreeBorders(true);
  for (const Case& tested : cases) {
    SCOPED_TRACE(tested.name);
    VyrBody* const body = JoinPolygons(tested.polygons);
    ASSERT_TRUE(body);
    VyrTopHealVertex* const vertex = Solve(body, tested.vertex);
    EXPECT_TRUE(vertex->IsScar());
    const VyrMathPoint expected = tested.vertex + VyrMathVector(0, 0, 0.01);
    const Polygon guides = GetGuides(vertex);
    EXPECT_EQ(guides.size(), tested.nbGuides);
    for (const VyrMathPoint& guide : guides) EXPECT_LT(guide.DistanceTo(expected), 1e-6) << guide.GetZ();
    container_.reset();
    VyrBody* const healed = Heal(body);
    ASSERT_TRUE(healed);
    EXPECT_LT(CellAt<VyrVertex>(healed, expected)->GetMathPoint().DistanceTo(expected), 1e-6);
  }
}

// Sheets of 10 by 10 beside the y-axis, two in a row, which rise behind a fold. A step of 0.02 moves a flat one by 0.2.
// Where it would go forward on one half and back on the other, its halves would not meet any more; nor would folds that
// cross, or one that ends at another that stays.
TEST_F(VertexGuides, AFlatFoldIsClosedWhereItsHalvesStillMeet) {
  constexpr double kStep = 0.02;
  struct Case {
    const char* name;
    std::vector<std::array<double, 2>> steps;  // of each row
    double fold, rise, across;                 // the slopes behind the fold and to the right
    double expected;
  };
  const Case cases[] = {{"alike", {{0, 0}, {kStep, kStep}}, 0, 0.1, 0, -0.2},
                        {"by turns", {{0, kStep}, {kStep, 0}}, 0, 0.1, 0, 0},
                        {"crossing", {{0, kStep}, {kStep, 0}}, 0, 0.1, 0.1, 0},
                        {"crossing, less flat", {{0, kStep}, {kStep, 0}}, 0, 0.5, 0.5, 0},
                        {"beside one that stays", {{0, kStep}, {0, 0}, {kStep, kStep}}, 10, 0.1, 0.1, 10}};
  for (const Case& it : cases) {
    SCOPED_TRACE(it.name);
    std::vector<Polygon> sheets;
    for (size_t row = 0; row < it.steps.size(); ++row) {
      for (const int column : {0, 1}) {
        const double x = 10.0 * column - 10, y = 10.0 * static_cast<double>(row) - 10;
        Polygon corners{{x, y}, {x + 10, y}, {x + 10, y + 10}, {x, y + 10}};
        for (VyrMathPoint& at : corners) {
          const double rise = it.across * std::max(at.GetX(), 0.) + it.rise * std::max(at.GetY() - it.fold, 0.);
          at += VyrMathVector(0, 0, it.steps[row][column] + rise);
        }
        sheets.push_back(corners);
      }
    }
    VyrBody* const healed = Heal(JoinPolygons(sheets), it.expected < 0 ? 1e-6 : kStep + 1e-6);
    const VyrVertex* const middle = CellAt<VyrVertex>(healed, {0, it.fold, 0});
    EXPECT_NEAR(middle->GetMathPoint().GetY(), it.expected, 1e-3);
    for (int i = 1; i <= middle->GetPoint()->GetNbPoints(); ++i) {
      EXPECT_LT(middle->GetPoint()->GetPoint(i)->GetMathPoint().DistanceTo(middle->GetMathPoint()), kStep + 1e-6);
    }
  }
}

// Walls of a step lean towards each other by 3 degrees, so that they meet 0.08 beside their edge. Where one lid has
// slipped, too, the corner there may move as far, but not the one at the other lid.
TEST_F(VertexGuides, AFlatFoldDrawsNoCornerApart) {
  constexpr double kStep = 0.004, kSlip = 0.016, kLean = 0.5;
  const Polygon profile{{0, 0, 0}, {10, 0, 0}, {10, 0, 10}, {10 - kLean, 0, 20}, {0, 0, 20}};
  std::vector<Polygon> faces{profile, {profile.rbegin(), profile.rend()}};
  for (VyrMathPoint& corner : faces[1]) corner += VyrMathVector(0, 10 + kSlip, 0);
  for (size_t i = 0; i < profile.size(); ++i) {
    const VyrMathVector along(0, 10, 0), step(i == 2 ? kStep : 0, 0, 0);
    const VyrMathPoint from = profile[i] + step, to = profile[(i + 1) % profile.size()] + step;
    faces.push_back({from, from + along, to + along, to});
  }
  VyrBody* const healed = Heal(JoinPolygons(faces), kSlip);
  ASSERT_TRUE(healed);
  EXPECT_LT(GetWidest(healed), 1.1 * kSlip);
}

// One roof of 25 degrees, half of which stands 0.02 higher, over one floor: both parts of the fold are closed.
TEST_F(VertexGuides, AFoldIsClosedOnBothSidesOfAStep) {
  constexpr double kStep = 0.02, kRise = 4.663;
  const VyrMathVector up(0, 0, kStep);
  VyrBody* const joined = JoinPolygons({{{-10, -10, 0}, {10, -10, 0}, {10, 0, 0}, {0, 0, 0}, {-10, 0, 0}},
                                        {{-10, 0, 0}, {0, 0, 0}, {0, 10, kRise}, {-10, 10, kRise}},
                                        {VyrMathPoint(0, 0, 0) + up, VyrMathPoint(10, 0, 0) + up,
                                         VyrMathPoint(10, 10, kRise) + up, VyrMathPoint(0, 10, kRise) + up}});
  VyrBody* const healed = Heal(joined, kStep + 1e-6);
  ASSERT_TRUE(healed);
  for (const double x : {-5.0, 5.0}) EXPECT_LT(CellAt<VyrEdge>(healed, {x, 0, 0})->GetCurve()->GetGap(), 1e-6) << x;
  EXPECT_LT(GetWidest(healed), 3 * kStep);
}

// The halves of the roof lie 0.0007 above and below the fold, less than the resolution: the floor would meet them 0.002
// beside it, each half on its own side.
TEST_F(VertexGuides, AFoldWithoutAGapStaysBesideAStep) {
  constexpr double kRise = 3.6397;
  const VyrMathVector up(0, 0, 0.0007);
  VyrBody* const healed = Heal(JoinPolygons({{{-10, -10, 0}, {10, -10, 0}, {10, 0, 0}, {0, 0, 0}, {-10, 0, 0}},
                                             {VyrMathPoint(-10, 0, 0) - up, VyrMathPoint(0, 0, 0) - up,
                                              VyrMathPoint(0, 10, kRise) - up, VyrMathPoint(-10, 10, kRise) - up},
                                             {VyrMathPoint(0, 0, 0) + up, VyrMathPoint(10, 0, 0) + up,
                                              VyrMathPoint(10, 10, kRise) + up, VyrMathPoint(0, 10, kRise) + up}}),
                               0.0015);
  ASSERT_TRUE(healed);
  for (const VyrVertex* const vertex : CellsOf<VyrVertex>(healed)) {
    const double y = vertex->GetMathPoint().GetY();
    EXPECT_FALSE(std::abs(y) > 0.001 && std::abs(y) < 5) << y;
  }
  EXPECT_LT(GetWidest(healed), 0.0015);
}

// Walls that turn by 5 degrees, one of them 0.008 aside, meet 0.09 beside their corner: floor and lid meet each by
// itself there.
TEST_F(VertexGuides, RimsAreClosedBesideASlightKink) {
  constexpr double kSlip = 0.008;
  const Polygon floor{{0, 0, 0}, {0, 10, 0}, {20, 10, 0}, {20, 0.875, 0}, {10, 0, 0}};
  std::vector<Polygon> faces{floor, {floor.rbegin(), floor.rend()}};
  for (VyrMathPoint& corner : faces[1]) corner += VyrMathVector(0, 0, 10);
  for (std::size_t i = 0; i < floor.size(); ++i) {
    const VyrMathVector up(0, 0, 10), aside(0, i == 4 ? -kSlip : 0, 0);
    const VyrMathPoint from = floor[i] + aside, to = floor[(i + 1) % floor.size()] + aside;
    faces.push_back({to, from, from + up, to + up});
  }
  VyrBody* const healed = Heal(JoinPolygons(faces), kSlip + 1e-6);
  ASSERT_TRUE(healed);
  for (const double z : {0.0, 10.0}) {
    for (const VyrMathPoint& middle : {VyrMathPoint(5, 0, z), VyrMathPoint(15, 0.4375, z)}) {
      EXPECT_LT(CellAt<VyrEdge>(healed, middle)->GetCurve()->GetGap(), 1e-6) << middle.GetX() << " " << z;
    }
  }
  EXPECT_LT(GetWidest(healed), 1.1 * kSlip);
}

// A half-turned body whose walls lean towards each other by 5 degrees. Once they have slipped, the edge between them
// keeps its gap. So must those in which the walls end: they would meet 0.09 beside its end.
TEST_F(VertexGuides, EdgesStayAtTheEndOfOneThatCannotBeHealed) {
  PatchBody profile(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 0, 1}));
  profile.AddFace(
      plane,
      {profile.MakePolygon(plane, {{0, 0, plane}, {10, 0, plane}, {10, 10, plane}, {9.2, 20, plane}, {0, 20, plane}})});
  VyrRevolBasic turn(factory_, &data_, Keep(profile.MakeShell()), VyrMathAxis(), 0, VyrPI, 0);
  turn.SetSurfacicResult(0);
  turn.Run();
  VyrBody* const body = Keep(MakeFreeShells(Keep(turn.GetResult())));
  for (const int way : {9, 59}) {
    SCOPED_TRACE(way);
    VyrBody* const joined = Keep(Join(TakeApartAndSlip(body, 0.004, way), 0.1));
    VyrBody* const healed = Heal(joined, 0.012);
    ASSERT_TRUE(healed);
    EXPECT_LT(GetWidest(healed), 1.5 * GetWidest(joined));
  }
}

// Some sides of a pyramid of six, one of them lifted by 0.01. Three of them have one point in common; the edges of four
// end beside each other.
TEST_F(VertexGuides, AnOpenPyramidIsClosedWhereItsSidesMeet) {
  for (const int nbSides : {3, 4}) {
    SCOPED_TRACE(nbSides);
    std::vector<Polygon> sides;
    for (int i = 0; i < nbSides; ++i) {
      const double start = i * VyrPI / 3, end = start + VyrPI / 3;
      const VyrMathVector lift(0, 0, i == nbSides - 1 ? 0.01 : 0);
      sides.push_back({VyrMathPoint(10 * std::cos(start), 10 * std::sin(start), 0) + lift,
                       VyrMathPoint(10 * std::cos(end), 10 * std::sin(end), 0) + lift, VyrMathPoint(0, 0, 8) + lift});
    }
    VyrBody* const joined = JoinPolygons(sides);
    const std::unique_ptr<VyrTopHealOperator> healing(
        VyrCreateTopHealOperator(factory_, &data_, joined, ShellOf(joined)));
    healing->SetGlobalHealing(1);
    healing->SetFrsLevel(1);
    healing->Run();
    VyrBody* const healed = Keep(healing->GetResult());
    ASSERT_TRUE(healed);
    for (VyrEdge* const edge : CellsOf<VyrEdge>(healed)) EXPECT_LT(edge->GetCurve()->GetGap(), 1e-6);
    EXPECT_LT(GetWidest(healed), nbSides == 3 ? 1e-6 : 0.02);
  }
}

// It stands on one half of a floor and turns away from its edge, beginning at the corner where the halves meet, which
// has no gap.
TEST_F(VertexGuides, AWallThatTurnsAwayFromACornerIsHealed) {
  const Polygon halves[] = {{{0, -10, 0}, {10, -10, 0}, {10, 0, 0}, {0, 0, 0}},
                            {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}};
  VyrBody* const healed =
      Heal(JoinPolygons({halves[0], halves[1], {{0, 0, 0}, {0.01, -10, 0}, {0.01, -10, 10}, {0, 0, 10}}}));
  ASSERT_TRUE(healed);
  EXPECT_LT(CellAt<VyrVertex>(healed, VyrMathO)->GetMathPoint().DistanceTo(VyrMathO), 1e-6);
  EXPECT_LT(CellAt<VyrVertex>(healed, {0.01, -10, 0})->GetMathPoint().DistanceTo({0.01, -10, 0}), 1e-5);
}

// Between the halves of a floor a slit runs up to a wall that stands 0.008 aside. Its borders have to stay, and so does
// the corner where it ends.
TEST_F(VertexGuides, ASlitBesideAGapStaysAsItIs) {
  constexpr double kRadius = 625;  // 0.02 deep in the middle
  PatchBody half(*factory_);
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const auto line = [&](double u0, double v0, double u1, double v1) {
    return PatchBody::Side{factory_->CreatePLine(floor, {u0, v0, floor}, {u1, v1, floor})};
  };
  const double turn = std::asin(5 / kRadius);
  const VyrSurParam centre(5, std::sqrt(kRadius * kRadius - 25), floor);
  half.AddFace(floor, {{line(0, -10, 10, -10),
                        line(10, -10, 10, 0),
                        {factory_->CreatePCircle(floor, centre, kRadius, -VyrPIBY2 + turn, -VyrPIBY2 - turn)},
                        line(0, 0, 0, -10)}});
  PatchBody rest(*factory_);
  rest.AddFace(floor, {rest.MakePolygon(floor, {{0, 0}, {10, 0}, {10, 10}, {0, 10}})});
  const VyrListPtrVyrBody floors = KeepAll({half.MakeShell(), rest.MakeShell()});
  VyrPlane* const upright = factory_->CreatePlane({0.008, 0, 0}, {0.008, 1, 0}, {0.008, 0, 1});
  for (const bool isWallCut : {false, true}) {
    SCOPED_TRACE(isWallCut);
    PatchBody wall(*factory_);
    if (isWallCut) {
      for (const double y : {-10, 0}) {
        wall.AddFace(upright, {wall.MakePolygon(upright, {{y, 0}, {y + 10, 0}, {y + 10, 10}, {y, 10}})});
      }
    } else {
      wall.AddFace(upright, {wall.MakePolygon(upright, {{-10, 0}, {0, 0}, {10, 0}, {10, 10}, {-10, 10}})});
    }
    VyrListPtrVyrBody sheets = floors;
    sheets.Append(Keep(wall.MakeShell()));
    VyrBody* const joined = Keep(Join(sheets, 0.01));
    const int nbEdges = isWallCut ? 13 : 11;
    ASSERT_EQ(CellsOf<VyrEdge>(joined).Size(), nbEdges);
    const std::unique_ptr<VyrTopHealOperator> healing(
        VyrCreateTopHealOperator(factory_, &data_, joined, ShellOf(joined)));
    healing->SetGlobalHealing(1);
    healing->SetFrsLevel(1);
    healing->Run();
    VyrBody* const healed = Keep(healing->GetResult());
    ASSERT_TRUE(healed);
    EXPECT_EQ(CellsOf<VyrEdge>(healed).Size(), nbEdges);
    EXPECT_LT(GetWidest(healed), 0.009);
  }
}

// The three faces of a corner meet without the edge that has to stay; else it would hold its neighbours, and they
// theirs.
TEST_F(VertexGuides, AnEdgeFrozenDuringTheRunLeavesACornerFree) {
  VyrTopHealVertex* const vertex = Prepare(Keep(MakeBox(*factory_, VyrMathO, 10, 20, 30)), {10, 20, 30});
  VyrListPtrVyrTopHealEdge edges;
  vertex->GetEdges(edges);
  container_->FreezeEdgeAndList(edges[2]);
  vertex->ComputeGuides();
  EXPECT_TRUE(vertex->IsScar());
  for (const int i : {1, 3}) {
    VyrTopHealEndRecord* guide = nullptr;
    edges[i]->GetEndSurParams(vertex, guide);
    ASSERT_TRUE(guide);
    EXPECT_LT(guide->surfaces[0]->EvalPoint(guide->params[0]).DistanceTo({10, 20, 30}), 1e-9);
  }
}

// On the seam of a closed surface one point has two parameters, and each face has its own.
TEST_F(VertexGuides, AGivenPointOnASeamIsSeenFromTheRightSide) {
  context_.SetFlexibleMode(true);
  VyrBody* const body = Keep(MakeCylinder(*factory_, VyrMathAxis(), 5, 10));
  for (const VyrMathPoint& place : {VyrMathPoint(5, 0, 10), VyrMathPoint(-5, 0, 10)}) {
    VyrTopHealVertex* const vertex = Prepare(body, place);
    vertex->SetInputTargetPoint(place);
    vertex->ComputeGuides();
    VyrListPtrVyrTopHealEdge edges;
    vertex->GetEdges(edges);
    ASSERT_EQ(edges.Size(), 3);
    for (VyrTopHealEdge* const edge : edges) {
      VyrTopHealEndRecord* record = nullptr;
      edge->GetEndSurParams(vertex, record);
      ASSERT_TRUE(record);
      VyrSurParam first, second;
      edge->GetParamOnFaceAt(vertex, edge->GetFace1(), first);
      edge->GetParamOnFaceAt(vertex, edge->GetFace2(), second);
      EXPECT_NEAR(record->params[0].DistanceTo(first), 0, 1e-6);
      EXPECT_NEAR(record->params[1].DistanceTo(second), 0, 1e-6);
    }
  }
}

// At a pole, an apex or a seam a smooth edge may find no place for its end: the vertex then stays as it is.
TEST_F(VertexGuides, RoundBodiesAreNoWorseAfterHealing) {
  const VyrMathAxis axis;
  for (const VyrMathVector& way : {VyrMathVector(0.002, -0.004, 0.003), VyrMathVector(0.01, 0.002, 0.01)}) {
    for (VyrBody* const body :
         {MakeCylinder(*factory_, axis, 5, 10), MakeCone(*factory_, axis, 5, 10), MakeSphere(*factory_, axis, 5)}) {
      VyrListPtrVyrBody sheets = TakeApart(Keep(body));
      sheets[1] = Keep(MakeMoved(sheets[1], VyrMathTransformation({}, way)));
      VyrBody* const joined = Keep(Join(sheets, 0.1));
      double gap = 0;
      for (VyrEdge* const edge : CellsOf<VyrEdge>(joined)) gap = std::max(gap, edge->GetCurve()->GetGap());
      EXPECT_GT(gap, 0.002);
      EXPECT_TRUE(Heal(joined, gap + 1e-6));
    }
  }
}

// A notch in the larger part of a ball ends at its pole.
TEST_F(VertexGuides, AFaceThatComesToAVertexTwiceIsHealed) {
  PatchBody thirds(*factory_);
  thirds.AddPatches(factory_->CreateSphere(VyrMathAxis(), 10), 3, 1);
  const std::unique_ptr<VyrHybTrim> notch(VyrCreateTopTrimShell(
      factory_, &data_, Keep(MakeFreeShells(thirds.MakeSolid())),
      Keep(MakeFreeShells(MakeBox(*factory_, {-20, 0, -5}, 20, 20, 40))), NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  notch->SetSimplifyMode(1);
  notch->Run();
  VyrListPtrVyrBody sheets = TakeApart(Keep(notch->GetResult()));
  ASSERT_EQ(sheets.Size(), 5);
  for (int i = 1; i <= sheets.Size(); ++i) {
    const VyrMathVector way(0.003 * std::cos(i), 0.003 * std::sin(i), 0.003 * std::cos(2 * i));
    sheets[i] = Keep(MakeMoved(sheets[i], VyrMathTransformation({}, way)));
  }
  EXPECT_TRUE(Heal(Keep(Join(sheets, 0.1)), 0.01));
}
}  // namespace
