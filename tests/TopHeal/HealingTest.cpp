#include <gtest/gtest.h>

#include <numbers>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "JoinTest.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrAs.h"
#include "VyrCheckerBody.h"
#include "VyrCreatePolyBody.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrCreateTopProject.h"
#include "VyrCylinder.h"
#include "VyrGeoFactory.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrLoop.h"
#include "VyrMacroPoint.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPrismBasic.h"
#include "VyrRevolBasic.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSphere.h"
#include "VyrSubstitution.h"
#include "VyrTessSettings.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealOperator.h"

namespace {

double GetLargestGap(const VyrBody* body) {
  double gap = 0;
  for (const VyrEdge* const edge : CellsOf<VyrEdge>(body)) gap = std::max(gap, edge->GetCurve()->GetGap());
  return gap;
}

// Bodies joined over a gap, healed as a host heals them. Each result must pass the body checker.
class HealingTest : public JoinTest {
protected:
  VyrBody* Heal(VyrBody* body, int* nbToldGaps = nullptr) {
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, body, ShellOf(body)));
    healing->SetGlobalHealing(1);
    healing->Run();
    if (nbToldGaps) *nbToldGaps = healing->GetNbResidualGapEdges();
    return Check(healing->GetResult());
  }

  VyrBody* Check(VyrBody* body) {
    if (!body) return nullptr;
    const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data_, body, nullptr));
    checker->SetExhaustiveCheck(1);
    checker->Run();
    EXPECT_TRUE(checker->GetLogicalResult());
    return Keep(body);
  }

  // The face leaves the first stretch of a joined edge, from that end on, to its neighbour.
  void EndLater(VyrBody* body, VyrFace* face, VyrEdge* joined, VyrVertex* end, double later) {
    VyrEdgeCurve* const curve = joined->GetCurve();
    VyrCrvParam at;
    ASSERT_TRUE(end->GetParamOnEdge(joined, at));
    const double way = at == joined->GetLimits().GetLow() ? later : -later;
    VyrPointOnEdgeCurve* const point = factory_->CreatePointOnEdgeCurve(curve, curve, {at.GetParam() + way, curve});
    VyrVertex* const next = body->CreateVertex(factory_->CreateMacroPoint({point}));
    const VyrEdgeChain pieces = VyrSubstitution(body).SplitEdge(joined, {{next, point}});
    VyrLoop* const loop = face->GetDomain(1);
    loop->RemoveCell(pieces.edges[end->IsBounding(pieces.edges[1]) ? 1 : 2]);
    for (int i = 1; i <= loop->GetNbCells(); ++i) {
      auto* const edge = static_cast<VyrEdge*>(loop->GetCell(i));
      if (edge->GetStartVertex() == end) edge->SetVertex(next, 1);
      if (edge->GetEndVertex() == end) edge->SetVertex(next, -1);
    }
  }

  // The first body with the highest face of the second in the place of its own.
  VyrBody* JoinUnderTop(VyrBody* body, VyrBody* other) {
    VyrListPtrVyrBody sheets = TakeApart(Keep(body));
    const VyrListPtrVyrBody others = TakeApart(Keep(other));
    sheets[FindHighest(sheets)] = others[FindHighest(others)];
    return Join(sheets, 0.1);
  }

  // Faces on one cylinder, and 0.01 above them a lid whose border has so many arcs.
  VyrBody* JoinTubeUnderLid(int nbWalls, int nbArcs) {
    VyrCylinder* const wall = factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, 0, 10);
    PatchBody lid(*factory_);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, 10.01}, {1, 0, 0}, {0, 1, 0}));
    PatchBody::Loop border;
    for (int i = 0; i < nbArcs; ++i) {
      border.push_back(
          {factory_->CreatePCircle(plane, {0, 0, plane}, 5, i * Vyr2PI / nbArcs, (i + 1) * Vyr2PI / nbArcs)});
    }
    lid.AddFace(plane, {border});
    VyrBody* const joined = Join({Keep(MakeSurfaceBody(*factory_, wall, nbWalls)), Keep(lid.MakeShell())}, 0.1);
    EXPECT_NEAR(GetLargestGap(joined), 0.01, 1e-6);
    return joined;
  }

  static int FindHighest(const VyrListPtrVyrBody& sheets) {
    int highest = 1;
    for (int i = 2; i <= sheets.Size(); ++i) {
      if (GetMiddleHeight(sheets[i]) > GetMiddleHeight(sheets[highest])) highest = i;
    }
    return highest;
  }

  static double GetMiddleHeight(const VyrBody* sheet) {
    VyrMathBox extent;
    sheet->GetBoundingBox(extent);
    return extent.GetCenter().GetZ();
  }

  VyrTopData data_{configuration_.get()};
};

// A box of 10 x 10 with a half cylinder on two sides: at each corner a smooth edge meets two sharp ones.
VyrBody* MakeRoundedBox(VyrGeoFactory& factory, double height) {
  PatchBody parts(factory);
  for (const int side : {1, -1}) {
    VyrPlane* const cap =
        factory.CreatePlane(VyrMathPlane({0, 0, side > 0 ? height : 0}, {1, 0, 0}, {0, double(side), 0}));
    const auto at = [&](double u, double v) { return VyrSurParam(u, v, cap); };
    parts.AddFace(cap, {{{factory.CreatePLine(cap, at(0, -5), at(10, -5))},
                         {factory.CreatePCircle(cap, at(10, 0), 5, -VyrPIBY2, VyrPIBY2)},
                         {factory.CreatePLine(cap, at(10, 5), at(0, 5))},
                         {factory.CreatePCircle(cap, at(0, 0), 5, VyrPIBY2, 3 * VyrPIBY2)}}});
    const double start = side > 0 ? 0 : 10;
    VyrPlane* const wall = factory.CreatePlane(VyrMathPlane({start, -5.0 * side, 0}, {double(side), 0, 0}, {0, 0, 1}));
    parts.AddFace(wall, {parts.MakePolygon(wall, {{0, 0}, {10, 0}, {10, height}, {0, height}})});
    const VyrMathAxis axis({10 - start, 0, 0}, {0, -double(side), 0}, {double(side), 0, 0}, {0, 0, 1});
    parts.AddPatches(factory.CreateCylinder(axis, 5, 0, VyrPI, 0, height), 1, 1);
  }
  return parts.MakeSolid();
}

// A solid joined over a gap of 0.01 under its top, on any axis.
struct RaisedTop {
  const char* name;
  std::function<VyrBody*(VyrGeoFactory&, double height)> make;
  double volume;
};

class RaisedTopTest : public HealingTest, public testing::WithParamInterface<RaisedTop> {};

TEST_P(RaisedTopTest, IsClosed) {
  VyrBody* const joined = JoinUnderTop(GetParam().make(*factory_, 10), GetParam().make(*factory_, 10.01));
  ASSERT_NEAR(GetLargestGap(joined), 0.01, 1e-6);
  VyrBody* const healed = Heal(joined);
  ASSERT_TRUE(healed);
  EXPECT_LT(GetLargestGap(healed), 1e-6);
  // The sheets may have been joined inside out.
  EXPECT_NEAR(std::abs(MeasureVolume(healed)), GetParam().volume, 1e-3);
}

INSTANTIATE_TEST_SUITE_P(Solids, RaisedTopTest,
                         testing::Values(RaisedTop{"Box",
                                                   [](VyrGeoFactory& factory, double height) {
                                                     return MakeBox(factory, {0, 0, 0}, 10, 20, height);
                                                   },
                                                   2002},
                                         RaisedTop{"Cylinder",
                                                   [](VyrGeoFactory& factory, double height) {
                                                     return MakeCylinder(factory, VyrMathAxis(), 5, height);
                                                   },
                                                   250.25 * std::numbers::pi},
                                         RaisedTop{"RoundedBox", MakeRoundedBox,
                                                   10.01 * (100 + 25 * std::numbers::pi)}),
                         [](const auto& test) { return test.param.name; });

// A half cylinder is turned by a hundredth: it no longer touches the walls beside it, but meets them far off. Where the
// curves on a cap then do not meet either, they stay as they were.
TEST_F(HealingTest, ARoundEndTurnedAwayFromItsWallsRefusesNothing) {
  VyrListPtrVyrBody sheets = TakeApart(Keep(MakeRoundedBox(*factory_, 3)));
  const VyrMathLine upright(VyrMathPoint(12.5, 0, 0), VyrMathDirection(0, 0, 1));
  const VyrMathTransformation moves[] = {{0.01, upright}, {{}, {0, 0.04, 0}}};
  for (int i = 1; i <= sheets.Size(); ++i) {
    VyrMathBox extent;
    sheets[i]->GetBoundingBox(extent);
    if (extent.GetCenter().GetX() < 12) continue;
    for (const VyrMathTransformation& move : moves) {
      sheets[i] = Keep(MakeMoved(sheets[i], move));
    }
  }
  EXPECT_TRUE(Heal(Join(sheets, 0.1)));
}

// One half of the side is turned by a hundredth: the halves hardly meet any more and keep their gap, but the caps
// close.
TEST_F(HealingTest, CapsCloseOverHalvesThatHardlyMeet) {
  VyrListPtrVyrBody sheets = TakeApart(Keep(MakeCylinder(*factory_, VyrMathAxis(), 5, 10)));
  const auto isHalf = [](const VyrBody* sheet) {
    VyrMathBox extent;
    sheet->GetBoundingBox(extent);
    return extent.GetCenter().GetY() > 2;
  };
  VyrBody*& half = *std::find_if(sheets.begin(), sheets.end(), isHalf);
  half =
      Keep(MakeMoved(half, VyrMathTransformation(0.01, VyrMathLine(VyrMathPoint(0, 5, 0), VyrMathDirection(0, 0, 1)))));
  const VyrBody* const healed = Heal(Join(sheets, 0.1));
  int nbOpen = 0;
  for (const VyrEdge* const edge : CellsOf<VyrEdge>(healed)) nbOpen += edge->GetCurve()->GetGap() > 0.001;
  EXPECT_EQ(nbOpen, 2);
}

// The cap leans by a thousandth: its border becomes an ellipse.
TEST_F(HealingTest, ClosesCylinderUnderTiltedCap) {
  VyrBody* const cap = MakeCylinder(*factory_, VyrMathAxis::FromNormal({0, 0, 0}, {0.001, 0, 1}), 5, 10.01);
  VyrBody* const joined = JoinUnderTop(MakeCylinder(*factory_, VyrMathAxis(), 5, 10), cap);
  ASSERT_GT(GetLargestGap(joined), 0.01);
  VyrBody* const healed = Heal(joined);
  ASSERT_TRUE(healed);
  EXPECT_LT(GetLargestGap(healed), 1e-5);
  EXPECT_NEAR(std::abs(MeasureVolume(healed)), 25 * std::numbers::pi * 10.01 * std::hypot(1, 0.001), 1e-3);
}

// The lid lies aside: on two sides it has to grow to reach its walls.
TEST_F(HealingTest, ClosesASplineLidThatLiesAside) {
  VyrPrismBasic push(factory_, &data_, Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_))), {0, 0, 1}, 0, 20);
  push.SetSurfacicResult(0);
  push.Run();
  VyrListPtrVyrBody sheets = TakeApart(Keep(push.GetResult()));
  VyrBody*& lid = sheets[FindHighest(sheets)];
  lid = Keep(MakeMoved(lid, VyrMathTransformation({}, {0.03, -0.02, 0.01})));
  VyrBody* const joined = Join(sheets, 0.1);
  ASSERT_GT(GetLargestGap(joined), 0.01);
  EXPECT_LT(GetLargestGap(Heal(joined)), 1e-3);
}

// Between corners that nearly fit, walls bend out past the border of a free-form floor, which has to grow there. Older
// models keep that gap.
TEST_F(HealingTest, AFloorReachesWallsThatBendOutwards) {
  const auto makeSheet = [&](int degree, const std::vector<VyrMathPoint>& poles) {
    const double length = poles[0].DistanceTo(poles[degree]), width = poles[0].DistanceTo(poles[degree + 1]);
    const VyrRawCollint along{degree + 1, degree + 1}, across{2, 2};
    return Keep(MakeSurfaceBody(
        *factory_, factory_->CreateNurbsSurface(degree, {0, length}, along, 1, {0, width}, across, poles)));
  };
  constexpr double kShort = 0.002, kOut = 0.08;
  VyrListPtrVyrBody sheets{makeSheet(1, {{0, kShort, 0}, {40, kShort, 0}, {0, 20 - kShort, 0}, {40, 20 - kShort, 0}})};
  for (const double y : {0.0, 20.0}) {
    const double out = y > 0 ? y + kOut : y - kOut;
    sheets.Append(makeSheet(2, {{0, y, 0}, {20, out, 0}, {40, y, 0}, {0, y, 10}, {20, out, 10}, {40, y, 10}}));
  }
  for (const double x : {0.0, 40.0}) sheets.Append(makeSheet(1, {{x, 0, 0}, {x, 20, 0}, {x, 0, 10}, {x, 20, 10}}));
  VyrBody* const joined = Join(sheets, 0.1);
  ASSERT_GT(GetLargestGap(joined), 0.01);
  EXPECT_LT(GetLargestGap(Heal(joined)), 1e-3);
  configuration_->SetLevel(20000);
  EXPECT_GT(GetLargestGap(Heal(joined)), 0.01);
}

// A rod with a waist, the inner side of a torus, and a flat that meets it at 11 degrees: where the flat lies 0.01 off,
// its border goes ten times as far. At 0.02 the waist no longer reaches through the flat: there the two sides of the
// flat keep a gap, and the rest heals.
class FlatOfARod : public HealingTest, public testing::WithParamInterface<std::pair<double, int>> {};

TEST_P(FlatOfARod, IsHealedWhereItCanBe) {
  const double tilt = 2.4 / 35, flat = 4.9;
  const auto [shift, nbOpen] = GetParam();
  const VyrMathAxis axis({}, {std::cos(tilt), 0, -std::sin(tilt)}, {0, 1, 0}, {std::sin(tilt), 0, std::cos(tilt)});
  VyrBody* const torus = Keep(MakeFreeShells(MakeTorus(*factory_, axis, 35, 30)));
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {-6, -6, -5}, 6 + flat, 12, 10)));
  const std::unique_ptr<VyrHybTrim> trim(
      VyrCreateTopTrimShell(factory_, &data_, box, torus, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  trim->Run();
  VyrListPtrVyrBody parts;
  for (VyrBody* const sheet : TakeApart(Keep(trim->GetResult()))) {
    VyrMathBox extent;
    sheet->GetBoundingBox(extent);
    const bool isFlat = std::abs(extent.GetCenter().GetX() - flat) < 1e-3;
    parts.Append(Keep(MakeMoved(sheet, VyrMathTransformation({}, {isFlat ? shift : 0, 0, 0}))));
  }
  VyrBody* const joined = Join(parts, 0.1);
  ASSERT_NEAR(GetLargestGap(joined), shift, 1e-5);
  int nbTold = 0;
  const VyrBody* const healed = Heal(joined, &nbTold);
  EXPECT_EQ(nbTold, nbOpen);
  const auto edges = CellsOf<VyrEdge>(healed);
  const auto isOpen = [](const VyrEdge* edge) { return edge->GetCurve()->GetGap() > 1e-4; };
  EXPECT_EQ(std::count_if(edges.begin(), edges.end(), isOpen), nbOpen);
  EXPECT_LT(GetLargestGap(healed), shift);
}

INSTANTIATE_TEST_SUITE_P(, FlatOfARod, testing::Values(std::pair(0.01, 0), std::pair(0.02, 2)));

TEST_F(HealingTest, HealsNamedCellsOnly) {
  VyrBody* const joined =
      JoinUnderTop(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30), MakeBox(*factory_, {0, 0, 0}, 10, 20, 30.01));
  const std::unique_ptr<VyrTopHealOperator> healing(
      VyrCreateTopHealOperator(factory_, &data_, joined, ShellOf(joined)));
  for (VyrEdge* const edge : CellsOf<VyrEdge>(joined)) {
    if (edge->GetCurve()->GetGap() > 0.001) healing->AddScarEdge(edge);
  }
  for (VyrVertex* const vertex : CellsOf<VyrVertex>(joined)) {
    if (vertex->GetMathPoint().GetZ() > 15) healing->AddScarVertex(vertex);
  }
  healing->Run();
  EXPECT_NEAR(std::abs(MeasureVolume(Check(healing->GetResult()))), 6002, 1e-6);
  unsigned char tellsAll = 0;
  VyrListPtrVyrEdge edges, images;
  healing->GetModifiedEdges(tellsAll, edges, &images);
  EXPECT_TRUE(tellsAll);
  for (int i = 1; i <= images.Size(); ++i) EXPECT_TRUE(images[i]->IsIn(joined) && edges[i]->IsIn(healing->GetResult()));
  for (VyrEdge* const edge : CellsOf<VyrEdge>(joined)) {
    EXPECT_TRUE(edge->GetCurve()->GetGap() < 0.001 || images.Locate(edge));
  }
}

// A smooth edge keeps the gap between its faces, but gets the line where they run side by side. In an older model, too,
// where the caller names it.
TEST_F(HealingTest, DrawsTangentLineAcrossGap) {
  VyrListPtrVyrBody sheets = TakeApart(Keep(MakeBend(*factory_)));
  for (int i = 1; i <= sheets.Size(); ++i) {
    if (GetMiddleHeight(sheets[i]) < 0.1) sheets[i] = Keep(MakeSheet(*factory_, {0, 0, 0.01}, {10, 0, 0}, {0, 8, 0}));
  }
  VyrBody* const joined = Join(sheets, 0.1);
  ASSERT_NEAR(GetLargestGap(joined), 0.01, 1e-6);
  for (const bool isNamed : {false, true}) {
    if (isNamed) configuration_->SetLevel(7000);
    const std::unique_ptr<VyrTopHealOperator> healing(
        VyrCreateTopHealOperator(factory_, &data_, joined, ShellOf(joined)));
    isNamed ? healing->AddScarEdge(CellAt<VyrEdge>(joined, {10, 4, 0})) : healing->SetGlobalHealing(1);
    healing->Run();
    const VyrEdge* const edge = CellAt<VyrEdge>(Check(healing->GetResult()), {10, 4, 0});
    EXPECT_NEAR(edge->GetLength(), 8, 1e-6);
    EXPECT_NEAR(edge->GetCurve()->GetGap(), 0.01, 1e-6);
    EXPECT_NEAR(edge->GetStartVertex()->GetMathPoint().GetX(), 10, 1e-6);
  }
}

// Four panels of a bonnet, a little apart and at different heights: they run level everywhere, but for rounding. Their
// surfaces reach up to the healed joints.
TEST_F(HealingTest, JointsOfPanelsThatGoOnStayStraight) {
  constexpr double kLength = 1140, kWidth = 1360, kX = 342, kY = 680;
  for (const double gap : {0.009, 0.001}) {
    SCOPED_TRACE(gap);
    VyrListPtrVyrBody panels;
    for (const bool isRight : {false, true}) {
      for (const bool isUpper : {false, true}) {
        const VyrMathPoint from(isRight ? kX + gap / 2 : 0, isUpper ? kY + gap / 2 : 0, isRight == isUpper ? 0 : gap);
        const VyrMathPoint to(isRight ? kLength : kX - gap / 2, isUpper ? kWidth : kY - gap / 2, 0);
        panels.Append(Keep(MakeSurfaceBody(*factory_, MakeBonnetPanel(*factory_, kLength, kWidth, from, to))));
      }
    }
    VyrBody* const healed = Heal(Join(panels, 0.1));
    ASSERT_TRUE(healed);
    int joints = 0;
    for (const VyrEdge* const edge : CellsOf<VyrEdge>(healed)) {
      const VyrEdgeCurve* const curve = edge->GetCurve();
      if (curve->GetNbCurves() < 2) continue;
      ++joints;
      for (int i = 0; i <= 50; ++i) {
        VyrCrvParam at;
        at.SetParam(i / 50.0, edge->GetLimits());
        const VyrMathPoint place = curve->EvalPoint(at);
        EXPECT_LT(std::min(std::abs(place.GetX() - kX), std::abs(place.GetY() - kY)), gap) << edge->GetTag();
        for (VyrPCurve* on = curve->GetPCurve(nullptr); on; on = curve->GetPCurve(nullptr, on)) {
          const VyrSurParam there = on->EvalSurParam(curve->ConvertParam(at, on));
          EXPECT_TRUE(on->GetSurface()->GetLimits().IsContaining(there, 1e-4)) << edge->GetTag();
        }
      }
    }
    EXPECT_EQ(joints, 4);
  }
}

// The round end moves out; its smooth edges are the lines in which it touches the walls.
TEST_F(HealingTest, ARoundEndStaysTangentToItsWalls) {
  VyrBody* const solid = Keep(MakeRoundedBox(*factory_, 10));
  VyrFace* const end = CellAt<VyrFace>(solid, {15, 0, 5});
  ASSERT_TRUE(end);
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, solid, ShellOf(solid)));
  VyrTopHealOpeImp& options = *healing->GetImplementation();
  options.SetFlexibleMode();
  options.SetIsoParametricLevel(1);
  VyrListPtrVyrSurLimits limits;
  VyrRawCollint orientations;
  limits.Append(nullptr);
  orientations.Append(1);
  VyrSurface* const moved = Keep(factory_->CreateCylinder(VyrMathAxis({12, 0, 0}), 5, 0, 2 * std::numbers::pi, 0, 10));
  options.SetNewSurfsOfFaces({end}, {moved}, limits, orientations);
  for (const double y : {-5.0, 5.0}) options.SetCanonicalTangentEdge(CellAt<VyrEdge>(solid, {10, y, 5}));
  healing->Run();
  VyrBody* const changed = Check(healing->GetResult());
  ASSERT_TRUE(changed);
  EXPECT_NEAR(MeasureVolume(changed), 1200 + 250 * std::numbers::pi, 1e-3);
}

VyrBody* MakeTestBox(VyrGeoFactory& factory) {
  return MakeBox(factory, {0, 0, 0}, 10, 20, 30);
}
VyrBody* MakeTestCylinder(VyrGeoFactory& factory) {
  return MakeCylinder(factory, VyrMathAxis(), 5, 10);
}
VyrBody* MakeTestCone(VyrGeoFactory& factory) {
  return MakeCone(factory, VyrMathAxis(), 5, 10);
}
// With an apex of five sharp edges, not above the middle.
VyrBody* MakeTestPyramid(VyrGeoFactory& factory) {
  PatchBody parts(factory);
  const auto add = [&](const std::vector<VyrMathPoint>& corners) {
    VyrPlane* const plane = factory.CreatePlane(corners[0], corners[1], corners[2]);
    std::vector<VyrSurParam> params(corners.size());
    for (std::size_t i = 0; i < corners.size(); ++i) plane->GetParam(corners[i], params[i]);
    parts.AddFace(plane, {parts.MakePolygon(plane, params)});
  };
  const VyrMathPoint apex(3, -1, 8);
  std::vector<VyrMathPoint> base;
  for (int i = 0; i < 5; ++i) base.emplace_back(10 * std::cos(0.4 * i * VyrPI), 10 * std::sin(0.4 * i * VyrPI), 0);
  for (int i = 0; i < 5; ++i) add({base[i], base[(i + 1) % 5], apex});
  std::reverse(base.begin(), base.end());
  add(base);
  return parts.MakeSolid();
}

// Every face lies a little aside, each another way: on round bodies the edges may have to cross the seam.
struct LooseFaces {
  const char* name;
  VyrBody* (*make)(VyrGeoFactory&);
};

class LooseFacesTest : public HealingTest, public testing::WithParamInterface<LooseFaces> {};

TEST_P(LooseFacesTest, KeepGapsAlongTheNormalsOnly) {
  VyrBody* const solid = Keep(GetParam().make(*factory_));
  VyrListPtrVyrBody sheets = TakeApart(solid);
  for (int i = 1; i <= sheets.Size(); ++i) {
    const VyrMathVector way = VyrMathVector(std::sin(2.0 * i), std::cos(3.0 * i), std::sin(5.0 * i)) * 0.01;
    sheets[i] = Keep(MakeMoved(sheets[i], VyrMathTransformation({}, way)));
  }
  VyrBody* const joined = Join(sheets, 0.1);
  ASSERT_GT(GetLargestGap(joined), 0.01);
  const std::unique_ptr<VyrTopHealOperator> healing(
      VyrCreateTopHealOperator(factory_, &data_, joined, ShellOf(joined)));
  healing->SetGlobalHealing(1);
  healing->Run();
  VyrBody* const healed = Check(healing->GetResult());
  ASSERT_TRUE(healed);
  EXPECT_NEAR(std::abs(MeasureVolume(healed)), MeasureVolume(solid), 0.01 * MeasureArea(solid));
  VyrListPtrVyrEdge edges;
  VyrRawColldouble gaps, normalGaps;
  healing->GetResidualGapEdges(edges, nullptr, &gaps, &normalGaps);
  for (int i = 1; i <= edges.Size(); ++i) EXPECT_NEAR(gaps[i], normalGaps[i], 1e-4);
}

INSTANTIATE_TEST_SUITE_P(Solids, LooseFacesTest,
                         testing::Values(LooseFaces{"Cylinder", MakeTestCylinder},
                                         LooseFaces{"Pyramid", MakeTestPyramid}),
                         [](const auto& test) { return test.param.name; });

// Halves of a round body that ends in a pole or an apex: their edges run into it, and beside them no gap is left across
// the surfaces.
TEST_F(HealingTest, SmoothEdgesEndInPoles) {
  for (const bool isCone : {true, false}) {
    SCOPED_TRACE(isCone ? "cone" : "sphere");
    VyrBody* const solid = Keep(isCone ? MakeTestCone(*factory_) : MakeSphere(*factory_, VyrMathAxis(), 5));
    VyrListPtrVyrBody sheets = TakeApart(solid);
    sheets[1] = Keep(MakeMoved(sheets[1], VyrMathTransformation({}, {0.01, -0.004, 0.005})));
    VyrBody* const healed = Heal(Join(sheets, 0.1));
    ASSERT_TRUE(healed);
    int count = 0;
    for (const VyrEdge* const edge : CellsOf<VyrEdge>(healed)) {
      const VyrEdgeCurve* const curve = edge->GetCurve();
      VyrCrvParam start, end, middle;
      edge->GetEndParams(start, end);
      middle.SetParam(0.5, start, end);
      VyrMathPoint places[2];
      VyrMathVector normal;
      for (const int i : {0, 1}) {
        auto* const pcurve = dynamic_cast<VyrPCurve*>(curve->GetCurve(i + 1));
        const VyrSurParam at = pcurve->EvalSurParam(curve->ConvertParam(middle, pcurve));
        places[i] = pcurve->GetSurface()->EvalPoint(at);
        pcurve->GetSurface()->EvalNormal(at, normal);
      }
      VyrMathVector aside = normal ^ curve->EvalFirstDerivative(middle);
      aside.Normalize();
      EXPECT_LT(std::abs((places[1] - places[0]) * aside), 1e-4);
      ++count;
    }
    EXPECT_EQ(count, isCone ? 4 : 2);
  }
}

// Part of a ball whose flat side runs through its poles and moves out by 0.02: the ball's faces reach round one pole or
// both then, and are meshed, healed and cut like others.
TEST_F(HealingTest, RoundFacesGrowOverTheirPoles) {
  const auto trim = [&](VyrBody* body, const VyrMathPoint& corner, VyrHybSelectionMode side) {
    VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, corner, 40, 40, 40)));
    const std::unique_ptr<VyrHybTrim> cut(VyrCreateTopTrimShell(factory_, &data_, body, box, side, NO_EXTRAPOLATION));
    cut->Run();
    return Check(cut->GetResult());
  };
  const auto mesh = [&](VyrBody* body) {
    const VyrTessSettings settings(0.05, VyrMathInfinite, VyrPIBY4);
    return std::abs(MeasureVolume(Keep(VyrCreatePolyBody(factory_, &data_, body, settings))));
  };
  const struct {
    VyrMathPoint corner;  // of the box that cuts the ball
    VyrMathVector move, normal;
    double area, volume;
  } cases[] = {{{-20, 0, -20}, {0.01, -0.02, 0.015}, {0, 1, 0}, 100 * VyrPI, 2000 * VyrPI / 3},
               {{0, -20, -20}, {-0.02, 0.01, 0.005}, {1, 0, 0}, 100 * VyrPI, 2000 * VyrPI / 3},
               {{0, -20, 0}, {-0.02, 0.01, 0.005}, {1, 0, 0}, 50 * VyrPI, 1000 * VyrPI / 3}};
  for (const auto& [corner, move, normal, area, volume] : cases) {
    SCOPED_TRACE(testing::PrintToString(corner.GetX()) + " " + testing::PrintToString(corner.GetZ()));
    VyrListPtrVyrBody sheets =
        TakeApart(trim(Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(), 10))), corner, POSITIVE_POSITIVE_SIDE));
    for (VyrBody*& sheet : sheets) {
      const auto* const plane = VyrAs<VyrPlane>(CellsOf<VyrFace>(sheet)[1]->GetSurface());
      if (!plane || std::abs(plane->GetNormal() * normal) < 0.9) continue;
      sheet = Keep(MakeMoved(sheet, VyrMathTransformation({}, move)));
    }
    VyrBody* const joined = Join(sheets, 0.05);
    EXPECT_NEAR(mesh(joined), volume, 0.01 * volume);
    VyrBody* const healed = Heal(joined);
    ASSERT_TRUE(healed);
    const double grown = volume + 0.02 * area;
    EXPECT_NEAR(std::abs(MeasureVolume(healed)), grown, 1e-3 * grown);
    EXPECT_NEAR(mesh(healed), grown, 0.01 * grown);
    double parts = 0;
    const bool looksOut = MeasureVolume(healed) > 0;
    for (const VyrHybSelectionMode side : {looksOut ? POSITIVE_POSITIVE_SIDE : POSITIVE_NEGATIVE_SIDE,
                                           looksOut ? NEGATIVE_POSITIVE_SIDE : NEGATIVE_NEGATIVE_SIDE}) {
      parts += std::abs(MeasureVolume(trim(healed, VyrMathPoint(-20, -20, -20) + normal * 23, side)));
    }
    EXPECT_NEAR(parts, grown, 1e-3 * grown);
  }
}

// The surface of this half of a ball ends right behind its flat side, and has to close where that moves behind the
// poles.
TEST_F(HealingTest, SurfacesCloseBehindTheirPoles) {
  constexpr double kRadius = 10, kRoom = 0.03, kQuarter = kRadius * VyrPIBY2;
  PatchBody parts(*factory_);
  VyrSurface* const sphere = factory_->CreateSphere(VyrMathAxis(), kRadius, -VyrPIBY2 - kRoom, VyrPIBY2 + kRoom);
  parts.AddFace(
      sphere,
      {parts.MakePolygon(
          sphere, {{-kQuarter, -kQuarter}, {kQuarter, -kQuarter}, {kQuarter, kQuarter}, {-kQuarter, kQuarter}})});
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {0, 0, 1}, {0, 1, 0}));
  parts.AddFace(plane, {{{factory_->CreatePCircle(plane, {0, 0, plane}, kRadius, 0, VyrPI)},
                         {factory_->CreatePCircle(plane, {0, 0, plane}, kRadius, VyrPI, Vyr2PI)}}});
  VyrBody* const half = Keep(parts.MakeSolid());
  for (const VyrMathVector& move : {VyrMathVector(-0.0024, -0.0014, 0.0011), VyrMathVector(-0.0017, -0.0036, 0.003),
                                    VyrMathVector(-0.000855, -0.000808, -0.002582)}) {
    VyrListPtrVyrBody sheets = TakeApart(half);
    sheets[2] = Keep(MakeMoved(sheets[2], VyrMathTransformation({}, move)));
    int told = 0;
    VyrBody* const healed = Heal(Join(sheets, 0.05), &told);
    EXPECT_EQ(told, 0);
    VyrBody* const mesh =
        Keep(VyrCreatePolyBody(factory_, &data_, healed, VyrTessSettings(0.05, VyrMathInfinite, VyrPIBY4)));
    EXPECT_NEAR(MeasureVolume(mesh) / MeasureVolume(healed), 1, 0.02);
    EXPECT_TRUE(ShellOf(mesh)->IsClosed());
  }
}

// A wedge in a pin whose wall it touches along an edge: where the sides have slipped, the walls around that edge don't
// meet in a point any more. Borders that would cross there keep their gaps, and these are told.
TEST_F(HealingTest, BordersThatWouldCrossKeepTheirGaps) {
  const auto trim = [&](VyrBody* body, VyrBody* tool, VyrHybSelectionMode side) {
    const std::unique_ptr<VyrHybTrim> cut(
        VyrCreateTopTrimShell(factory_, &data_, Keep(body), Keep(tool), side, NO_EXTRAPOLATION));
    cut->Run();
    return cut->GetResult();
  };
  int nbToldGaps = 0;
  for (const VyrHybSelectionMode side : {POSITIVE_POSITIVE_SIDE, NEGATIVE_POSITIVE_SIDE}) {
    VyrBody* const pin = MakeCylinder(*factory_, VyrMathAxis::FromNormal({-15, 0, 0}, {1, 0, 0}), 10, 30);
    VyrBody* const part =
        trim(MakeFreeShells(pin), MakeFreeShells(MakeBox(*factory_, {-5, 0, 0}, 5, 10, 10)), POSITIVE_POSITIVE_SIDE);
    VyrBody* const wedge = Keep(trim(part, MakeSheet(*factory_, {-15, -20, -20}, {30, 0, 60}, {0, 60, 0}), side));
    const double volume = std::abs(MeasureVolume(wedge));
    for (const double way : {1.0, 2.0, 3.0, 4.0, 5.0}) {
      int told = 0;
      VyrBody* const healed = Heal(Join(TakeApartAndSlip(wedge, 0.004, way), 0.02), &told);
      EXPECT_NEAR(std::abs(MeasureVolume(healed)), volume, 0.01 * volume);
      const auto hasGap = [](const VyrEdge* edge) { return edge->GetCurve()->GetGap() > 0.0015; };
      EXPECT_GE(told, std::ranges::count_if(CellsOf<VyrEdge>(healed), hasGap));
      nbToldGaps += told;
    }
  }
  EXPECT_GT(nbToldGaps, 0);
}

// Holes that touch the side of a plate: the borders of the plate leave such a place the same way, beside each other.
TEST_F(HealingTest, HealsHolesThatTouchTheSide) {
  VyrBody* plate = Keep(MakeFreeShells(MakeBox(*factory_, {-10, -10, 0}, 100, 20, 5)));
  for (const double x : {0.0, 12.0}) {
    VyrBody* const pin = MakeCylinder(*factory_, VyrMathAxis::FromNormal({x, 5, -5}, {0, 0, 1}), 5, 15);
    const std::unique_ptr<VyrHybTrim> cut(VyrCreateTopTrimShell(factory_, &data_, plate, Keep(MakeFreeShells(pin)),
                                                                NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    cut->Run();
    plate = Keep(cut->GetResult());
  }
  for (const double way : {1.0, 2.0}) {
    const VyrBody* const healed = Heal(Join(TakeApartAndSlip(plate, 0.004, way), 0.02));
    ASSERT_TRUE(healed);
    EXPECT_NEAR(std::abs(MeasureVolume(healed)), 100 * 20 * 5 - 2 * VyrPI * 5 * 5 * 5, 10);
  }
}

// Its rims may lie on different turns of the wall. Only the smooth edges between the halves keep their gaps. Older
// models keep others, too, but no rim takes the other way round the bore.
TEST_F(HealingTest, ClosesTheRimsOfABoreWhereverItsSeamIs) {
  VyrBody* const plate = Keep(MakeFreeShells(MakeBox(*factory_, {-10, -10, 0}, 20, 20, 5)));
  for (const double seam : {2.0, 4.0, 6.0}) {
    const VyrMathVector out(std::cos(seam), std::sin(seam), 0);
    VyrRevolBasic drill(factory_, &data_, Keep(MakeSheet(*factory_, {0, 0, -5}, out * 2, {0, 0, 15})), VyrMathAxis(), 0,
                        Vyr2PI, 0);
    drill.SetSurfacicResult(0);
    drill.Run();
    const std::unique_ptr<VyrHybTrim> cut(VyrCreateTopTrimShell(factory_, &data_, plate, Keep(drill.GetResult()),
                                                                NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    cut->Run();
    VyrBody* const part = Keep(cut->GetResult());
    int nbGaps = 0;
    Heal(Join(TakeApartAndSlip(part, 0.004, 1), 0.02), &nbGaps);
    EXPECT_EQ(nbGaps, 2) << seam;
    VyrBody* const slipped = Join(TakeApartAndSlip(part, 0.004, 2), 0.02);
    configuration_->SetLevel(20000);
    EXPECT_NEAR(MeasureArea(Heal(slipped)), MeasureArea(slipped), 1) << seam;
    configuration_->SetLevel(VyrNewestKroLevel);
  }
}

// The halves of a bore have slipped. One arc of its rim kept its gap once, and does so where a model is built again.
TEST_F(HealingTest, ABoreOfAnOlderModelIsHealedAsItWas) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 20, 20, 8)));
  VyrBody* const pin =
      Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({10, 10, -5}, {0, 0, 1}), 4, 20)));
  const std::unique_ptr<VyrHybTrim> cut(
      VyrCreateTopTrimShell(factory_, &data_, block, pin, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  cut->Run();
  VyrBody* const joined = Join(TakeApartAndSlip(Keep(cut->GetResult()), 0.008, 1, 2), 0.08);
  for (const auto& [level, nbOpen] : {std::pair(VyrNewestKroLevel, 2), {short{13000}, 3}}) {
    configuration_->SetLevel(level);
    int nbTold = 0;
    Heal(joined, &nbTold);
    EXPECT_EQ(nbTold, nbOpen) << level;
  }
}

// A flat of a cone meets it at a small angle. Where the halves of the cone have slipped, its border keeps a gap, but
// the rim at the other end of their seam does not, unless the model is older.
TEST_F(HealingTest, ClosesTheRimBeyondAFlatOfACone) {
  VyrBody* part = Keep(MakeFreeShells(MakeCone(*factory_, VyrMathAxis(), 10, 30)));
  for (const VyrMathPoint& corner : {VyrMathPoint(7, -20, -5), VyrMathPoint(-20, -20, 15)}) {
    VyrBody* const cutter = Keep(MakeFreeShells(MakeBox(*factory_, corner, 40, 40, 40)));
    const std::unique_ptr<VyrHybTrim> cut(
        VyrCreateTopTrimShell(factory_, &data_, part, cutter, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    cut->Run();
    part = Keep(cut->GetResult());
  }
  for (const double way : {2, 3, 4}) {
    const VyrBody* const healed = Heal(Join(TakeApartAndSlip(part, 0.004, way), 0.02));
    for (const VyrEdge* const edge : CellsOf<VyrEdge>(healed)) {
      VyrMathBox extent;
      edge->GetBoundingBox(extent);
      if (extent.GetCenter().GetZ() > 14.9) {
        EXPECT_LT(edge->GetGap(), 1e-3) << way;
      }
    }
  }
  VyrBody* const slipped = Join(TakeApartAndSlip(part, 0.004, 3), 0.02);
  configuration_->SetLevel(20000);
  int nbGaps = 0;
  EXPECT_NEAR(MeasureArea(Heal(slipped, &nbGaps)), MeasureArea(slipped), 1);
  EXPECT_EQ(nbGaps, 8);
}

// Half a ball of patches, cut between their seams: healed, borders end a few resolutions beside the poles, and are
// meshed.
TEST_F(HealingTest, BordersBesideAPoleAreMeshed) {
  const VyrMathAxis axis(VyrMathO, VyrMathVector(1, 0, 1), VyrMathVector(1, 0, -1), {0, 1, 0});
  for (const double lower : {0.0005, 0.0024, 0.004, -0.0024}) {
    VyrSurface* const sphere = factory_->CreateSphere(axis, 5, 0, Vyr2PI, -VyrPIBY2, VyrPIBY2);
    VyrBody* const ball = Keep(MakeSurfaceBody(*factory_, sphere, 4, 2));
    VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {-20, -20, -40}, 40, 40, 40)));
    const std::unique_ptr<VyrHybTrim> cut(
        VyrCreateTopTrimShell(factory_, &data_, ball, box, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    cut->Run();
    VyrListPtrVyrBody sheets = TakeApart(Keep(cut->GetResult()));
    for (VyrBody*& sheet : sheets) {
      if (!VyrAs<VyrPlane>(CellsOf<VyrFace>(sheet)[1]->GetSurface())) continue;
      sheet = Keep(MakeMoved(sheet, VyrMathTransformation({}, {0.002, 0.001, -lower})));
    }
    VyrBody* const healed = Heal(Join(sheets, 0.02));
    ASSERT_TRUE(healed);
    VyrBody* const mesh =
        Keep(VyrCreatePolyBody(factory_, &data_, healed, VyrTessSettings(0.05, VyrMathInfinite, VyrPIBY4)));
    EXPECT_NEAR(MeasureVolume(mesh) / MeasureVolume(healed), 1, 0.02) << lower;
  }
}

// Steps in a smooth face stay, and are told also when corners are left alone.
TEST_F(HealingTest, TellsTheStepsOfABall) {
  VyrListPtrVyrBody halves = TakeApart(Keep(MakeSphere(*factory_, VyrMathAxis(), 5)));
  halves[1] = Keep(MakeMoved(halves[1], VyrMathTransformation({}, {0.01, 0, 0})));
  VyrBody* const joined = Join(halves, 0.05);
  const std::pair<const char*, std::function<void(VyrTopHealOperator&)>> cases[] = {
      {"all", [](VyrTopHealOperator&) {}},
      {"edges only", [](VyrTopHealOperator& it) { it.SetHealEdgesOnly(); }},
      {"wide corners left alone", [](VyrTopHealOperator& it) {
         it.SetSharpAndSmoothMode(), it.SetVertexGapTriggerValue(0.05), it.SetGenHealMode();
       }}};
  for (const auto& [name, set] : cases) {
    const std::unique_ptr<VyrTopHealOperator> healing(
        VyrCreateTopHealOperator(factory_, &data_, joined, ShellOf(joined)));
    healing->SetGlobalHealing(1);
    set(*healing);
    healing->Run();
    EXPECT_GT(GetLargestGap(Check(healing->GetResult())), 0.005);
    EXPECT_EQ(healing->GetNbResidualGapEdges(), 2) << name;
  }
}

// Halves of a cone's side 0.0009 apart, their apexes 0.002: the edges end where they lie side by side.
TEST_F(HealingTest, HalvesOfAConeKeepTheirEndsAtTheApex) {
  VyrListPtrVyrBody sheets = TakeApart(Keep(MakeCone(*factory_, VyrMathAxis(), 5, 10)));
  sheets[1] = Keep(MakeMoved(sheets[1], VyrMathTransformation({}, {0, 0, 0.002})));
  VyrBody* const joined = Join(sheets, 0.05);
  const std::unique_ptr<VyrTopHealOperator> healing(
      VyrCreateTopHealOperator(factory_, &data_, joined, ShellOf(joined)));
  healing->SetSharpAndSmoothMode();
  healing->SetGlobalHealing(1);
  healing->Run();
  EXPECT_LT(GetLargestGap(Check(healing->GetResult())), 0.001);
  EXPECT_EQ(healing->GetNbResidualGapEdges(), 0);
}

// A flat cone whose base lies 0.0009 beneath it: its halves part at lines that end within the resolution of that, but
// meet it only 0.009 farther out.
TEST_F(HealingTest, LinesOfAFlatConeGoOnToItsBase) {
  VyrListPtrVyrBody sheets = TakeApart(Keep(MakeCone(*factory_, VyrMathAxis(), 5, 0.5)));
  for (VyrBody*& sheet : sheets) {
    if (GetMiddleHeight(sheet) > 0.1) continue;
    sheet = Keep(MakeMoved(sheet, VyrMathTransformation({}, {0.0008, 0, -0.0009})));
  }
  VyrBody* const joined = Join(sheets, 0.01);
  const std::unique_ptr<VyrTopHealOperator> healing(
      VyrCreateTopologicalHealing(factory_, &data_, joined, ShellOf(joined)));
  healing->SetGlobalHealing(1);
  healing->Run();
  for (const VyrEdge* const edge : CellsOf<VyrEdge>(Check(healing->GetResult()))) {
    VyrCrvParam start, end;
    edge->GetEndParams(start, end);
    EXPECT_LT(edge->GetCurve()->EvalPoint(start).DistanceTo(edge->GetStartVertex()->GetMathPoint()), 1e-4);
    EXPECT_LT(edge->GetCurve()->EvalPoint(end).DistanceTo(edge->GetEndVertex()->GetMathPoint()), 1e-4);
  }
}

// A vertex is not taken for the pole that lies 0.04 beside it.
TEST_F(HealingTest, ShortEdgesBesideAPoleStay) {
  VyrBody* const solid = Keep(MakeSphere(*factory_, VyrMathAxis(), 0.1));
  VyrBody* const body = Keep(factory_->CreateBody());
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(body->CreateSmartDuplicator(solid, &data_));
  duplicator->SetFullDuplication(1);
  duplicator->Run();
  DivideEdge(body, CellsOf<VyrEdge>(body)[1], 3);
  body->Completed();
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, body, ShellOf(body)));
  for (VyrVertex* const vertex : CellsOf<VyrVertex>(body)) healing->AddScarVertex(vertex);
  healing->Run();
  VyrBody* const healed = Check(healing->GetResult());
  ASSERT_TRUE(healed);
  for (const VyrEdge* const edge : CellsOf<VyrEdge>(healed)) EXPECT_GT(edge->GetLength(), 0.03);
}

// The floor has a slit, an edge that it has on both sides. What ends where the slit begins keeps its gap, and is told.
TEST_F(HealingTest, ABodyWithASlitIsHealedBesideIt) {
  VyrListPtrVyrBody sheets = TakeApart(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30)));
  for (VyrBody*& sheet : sheets) {
    const double height = GetMiddleHeight(sheet);
    if (height < 1) sheet = MakeFlatFace({{0, 0}, {4, 0}, {4, 5}, {4, 0}, {10, 0}, {10, 20}, {0, 20}}, -0.01);
    if (height > 29) sheet = MakeFlatFace({{0, 0}, {10, 0}, {10, 20}, {0, 20}}, 30.01);
  }
  int nbTold = 0;
  const VyrBody* const healed = Heal(Join(sheets, 0.1), &nbTold);
  const VyrListPtr<VyrEdge> edges = CellsOf<VyrEdge>(healed);
  EXPECT_EQ(edges.Size(), 14);
  EXPECT_EQ(std::ranges::count_if(edges, [](const VyrEdge* edge) { return edge->GetCurve()->GetGap() > 1e-4; }), 2);
  EXPECT_EQ(nbTold, 2);
}

// Two boxes that touch along an edge, or in a corner. The floor of the lower one lies 0.01 beneath its walls.
TEST_F(HealingTest, ABodyThatTouchesItselfIsHealedElsewhere) {
  for (const double aside : {0.0, 10.0}) {
    VyrListPtrVyrBody sheets = TakeApart(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
    sheets.Append(TakeApart(Keep(MakeBox(*factory_, {10, aside, 10}, 10, 10, 10))));
    for (VyrBody*& sheet : sheets) {
      if (GetMiddleHeight(sheet) < 1) sheet = MakeFlatFace({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, -0.01);
    }
    VyrBody* const joined = Join(sheets, 0.05, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
    ASSERT_GT(GetLargestGap(joined), 0.009);
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, joined));
    healing->SetGlobalHealing(1);
    healing->Run();
    const VyrBody* const healed = Check(healing->GetResult());
    EXPECT_LT(GetLargestGap(healed), 1e-6) << aside;
    EXPECT_NEAR(MeasureVolume(healed), 2001, 1e-3);
  }
}

// A lid is round, not flat, where its border goes on straight at each of three vertices.
TEST_F(HealingTest, ARoundLidOfThreeArcsClosesInDataFromOtherSystems) {
  VyrBody* const joined = JoinTubeUnderLid(3, 3);
  const std::unique_ptr<VyrTopHealOperator> healing(
      VyrCreateTopologicalHealing(factory_, &data_, joined, ShellOf(joined)));
  healing->SetGlobalHealing(1);
  healing->Run();
  EXPECT_LT(GetLargestGap(Check(healing->GetResult())), 1e-6);
}

// The halves of a tube share a surface. In the middle of each only the arcs of the rim end.
TEST_F(HealingTest, ARimOfShortArcsIsClosedInOlderModelsToo) {
  VyrBody* const joined = JoinTubeUnderLid(2, 4);
  for (const short level : {VyrNewestKroLevel, short{13000}}) {
    configuration_->SetLevel(level);
    EXPECT_LT(GetLargestGap(Heal(joined)), 1e-6) << level;
  }
}

// Three faces round a corner that stays open on the fourth side. The middle one leans, so that the corner has no gap.
TEST_F(HealingTest, AnOpenCornerWithoutGapLetsItsEdgesHeal) {
  const VyrMathPoint corner;
  const VyrMathVector a(10, 0, 0), b(0, 10, 3), c(-10, 0, 5), d(0, -10, 8), lean(0, 0, 0.01);
  VyrBody* const joined =
      Join({Keep(MakeSheet(*factory_, corner, a, b)), Keep(MakeSheet(*factory_, corner, b + lean, c + lean)),
            Keep(MakeSheet(*factory_, corner, c, d))},
           0.1);
  ASSERT_GT(GetLargestGap(joined), 0.005);
  EXPECT_LT(GetLargestGap(Heal(joined)), 1e-6);
}

// Two bent panels a gap apart, cut across their seam. One of them ends a little later along it, so that the other one
// has a border edge there, shorter than the gap is wide: it must not turn round when its ends move, for the borders
// beside it would cross.
TEST_F(HealingTest, ABorderEdgeShorterThanTheGapKeepsItsWay) {
  struct {
    VyrMathVector move, bend;  // of the second panel
  } const panels[] = {{{0.003, -0.0025, 0.0085}, {0.001, -0.0065, -0.004}},
                      {{0.0035, -0.008, 0.008}, {0.0045, 0.0035, 0}}};
  for (const auto& [move, bend] : panels) {
    const auto makePanel = [this](double y, const VyrMathVector& ends, const VyrMathVector& middle) {
      std::vector<VyrMathPoint> poles;
      for (const double side : {y, y + 25, y + 50}) {
        for (const VyrMathPoint& pole : {VyrMathPoint(0, side, 0) + ends, VyrMathPoint(50, side, 10) + middle,
                                         VyrMathPoint(100, side, 0) + ends}) {
          poles.push_back(pole);
        }
      }
      return Keep(
          MakeSurfaceBody(*factory_, factory_->CreateNurbsSurface(2, {0, 100}, {3, 3}, 2, {0, 50}, {3, 3}, poles)));
    };
    VyrBody* const joined = Join({makePanel(-50, {}, {}), makePanel(0, move, move + bend)}, 0.04);
    VyrBody* const line = Keep(MakePolyline(*factory_, {{60, -100, 50}, {60, 100, 50}}));
    VyrMathDirection down(0, 0, -1);
    const std::unique_ptr<VyrHybProject> projection(VyrCreateTopProject(factory_, &data_, line, joined, &down));
    projection->Run();
    const std::unique_ptr<VyrHybSplit> split(VyrCreateTopSplitShell(
        factory_, &data_, joined, Keep(projection->GetResult()), POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    split->SetFreezeMode(0);
    split->Run();
    VyrBody* const cut = Keep(split->GetResult());
    const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(cut);
    VyrEdge* const seam = *std::ranges::max_element(edges, {}, [](VyrEdge* edge) { return edge->GetGap(); });
    EndLater(cut, CellAt<VyrFace>(cut, {80, 25, 3.2}), seam, CellAt<VyrVertex>(cut, {60, 0, 4.8}), 0.0015);
    EXPECT_LT(GetLargestGap(Heal(cut)), 0.95 * GetLargestGap(cut));
  }
}

// Flexible runs tell how far the faces stood apart along the edges that they have drawn anew.
TEST_F(HealingTest, ANewLidClosesTheGapUnderTheOldOne) {
  VyrBody* const joined =
      JoinUnderTop(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30), MakeBox(*factory_, {0, 0, 0}, 10, 20, 30.01));
  const std::unique_ptr<VyrTopHealOperator> healing(
      VyrCreateTopHealOperator(factory_, &data_, joined, ShellOf(joined)));
  VyrTopHealOpeImp& options = *healing->GetImplementation();
  options.SetFlexibleMode();
  options.SetIsoParametricLevel(1);
  VyrListPtrVyrSurLimits limits;
  limits.Append(nullptr);
  VyrRawCollint orientations;
  orientations.Append(0);
  options.SetNewSurfsOfFaces({CellAt<VyrFace>(joined, {5, 10, 30.01})},
                             {factory_->CreatePlane({0, 0, 32}, {1, 0, 32}, {0, 1, 32})}, limits, orientations);
  healing->Run();
  EXPECT_NEAR(std::abs(MeasureVolume(Check(healing->GetResult()))), 6400, 1e-3);
  unsigned char flag = 0;
  VyrListPtrVyrEdge edges;
  VyrRawColldouble before, after;
  options.GetRecomputedEdges(flag, edges, nullptr, &before, &after);
  ASSERT_EQ(edges.Size(), 4);
  for (int i = 1; i <= 4; ++i) {
    EXPECT_NEAR(before[i], 0.01, 1e-6);
    EXPECT_LT(after[i], 1e-6);
  }
}

// The floor of an open shell has a round end. Its borders are stretched like their ends when a wall takes its corners
// with it.
TEST_F(HealingTest, FreeBordersFollowCornersThatMove) {
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const auto at = [&](double u, double v) { return VyrSurParam(u, v, floor); };
  PatchBody parts(*factory_);
  parts.AddFace(floor, {{{factory_->CreatePLine(floor, at(0, 0), at(10, 0))},
                         {factory_->CreatePLine(floor, at(10, 0), at(10, 8))},
                         {factory_->CreatePCircle(floor, at(5, 3), 5 * std::sqrt(2), VyrPIBY4, 3 * VyrPIBY4)},
                         {factory_->CreatePLine(floor, at(0, 8), at(0, 0))}}});
  VyrBody* const shell = Join({Keep(parts.MakeShell()), Keep(MakeSheet(*factory_, {10, 0, 0}, {0, 8, 0}, {0, 0, 10}))});
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, shell, ShellOf(shell)));
  VyrTopHealOpeImp& options = *healing->GetImplementation();
  options.SetFlexibleMode();
  VyrListPtrVyrSurLimits limits;
  VyrRawCollint orientations;
  limits.Append(nullptr);
  orientations.Append(0);
  options.SetNewSurfsOfFaces({CellAt<VyrFace>(shell, {10, 4, 5})},
                             {factory_->CreatePlane({12, 0, 0}, {12, 1, 0}, {12, 0, 1})}, limits, orientations);
  for (const VyrMathPoint& corner :
       {VyrMathPoint(10, 0, 0), VyrMathPoint(10, 8, 0), VyrMathPoint(10, 0, 10), VyrMathPoint(10, 8, 10)}) {
    options.SetTransfoPoint(CellAt<VyrVertex>(shell, corner), corner + VyrMathVector(2, 0, 0));
  }
  healing->Run();
  const double roundEnd = 25 * (VyrPIBY2 - 1);
  EXPECT_NEAR(MeasureArea(Check(healing->GetResult())), 12 * 8 + 8 * 10 + 1.2 * 1.2 * roundEnd, 1e-3);
}

// The faces around one with a new surface follow it, whichever way the surface looks.
struct NewPlane {
  const char* name;
  std::function<VyrBody*(VyrGeoFactory&)> make;
  VyrMathPoint face;  // its middle
  double height;
  short side;  // of the new plane's normal
  double volume;
  int nbKept;  // faces that stay the same cells: none beside a surface that must be larger, for that is a copy then
};

class NewPlaneTest : public HealingTest, public testing::WithParamInterface<NewPlane> {};

TEST_P(NewPlaneTest, TakesNeighboursAlong) {
  const NewPlane& it = GetParam();
  VyrBody* const solid = Keep(it.make(*factory_));
  const VyrMathPoint origin(0, 0, it.height);
  VyrSurface* const plane =
      factory_->CreatePlane(origin, origin + VyrMathVector(it.side, 0, 0), origin + VyrMathVector(0, 1, 0));
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, solid, ShellOf(solid)));
  VyrTopHealOpeImp& options = *healing->GetImplementation();
  options.SetFlexibleMode();
  options.SetIsoParametricLevel(1);
  VyrListPtrVyrSurLimits limits;
  VyrRawCollint orientations;
  limits.Append(nullptr);
  orientations.Append(0);
  options.SetNewSurfsOfFaces({CellAt<VyrFace>(solid, it.face)}, {plane}, limits, orientations);
  healing->Run();
  VyrBody* const changed = Check(healing->GetResult());
  ASSERT_TRUE(changed);
  EXPECT_NEAR(MeasureVolume(changed), it.volume, 1e-5 * it.volume);
  int nbKept = 0;
  for (const VyrFace* const face : CellsOf<VyrFace>(solid)) nbKept += face->IsIn(changed);
  EXPECT_EQ(nbKept, it.nbKept);
}

INSTANTIATE_TEST_SUITE_P(
    Solids, NewPlaneTest,
    testing::Values(NewPlane{"Box", MakeTestBox, {5, 10, 30}, 32, 1, 6400, 1},
                    NewPlane{"BoxTurned", MakeTestBox, {5, 10, 30}, 20, -1, 4000, 1},
                    NewPlane{"Cylinder", MakeTestCylinder, {0, 0, 10}, 12, 1, 300 * std::numbers::pi, 0},
                    NewPlane{"CylinderTurned", MakeTestCylinder, {0, 0, 10}, 12, -1, 300 * std::numbers::pi, 0},
                    NewPlane{"Cone", MakeTestCone, {0, 0, 0}, -1, 1, 5.5 * 5.5 * 11 / 3 * std::numbers::pi, 0}),
    [](const auto& test) { return test.param.name; });

}  // namespace
