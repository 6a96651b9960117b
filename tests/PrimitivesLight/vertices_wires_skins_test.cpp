/*
 * Builds vertices, wires and skins from curves and surfaces of many kinds and compares their
 * lengths, areas and cell counts with values found independently. Lengths and areas are summed
 * from chords and triangles, or worked out by formula from the parameters. A rule behind many of
 * the expected counts is that closed shapes are divided, so that no edge closes on one vertex and
 * no loop uses an edge twice. The last tests cover input that must be refused and skins that go
 * into a given body.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "PrimitiveFactories.h"
#include "SurfaceSamples.h"
#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdgeOperator.h"
#include "VyrErrors.h"
#include "VyrExtKroReplay.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrKroRunScope.h"
#include "VyrLine.h"
#include "VyrLoop.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrMergedCurve.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrSimCurve.h"
#include "VyrSphere.h"
#include "VyrTopSkin.h"
#include "VyrTopVertex.h"
#include "VyrTopWireExtr.h"
#include "VyrTorus.h"

namespace {

class Primitives : public CellsTest {
protected:
  struct NamedCurve {
    std::string name;
    VyrCurve* curve;
    // An open curve gives 1 edge and a closed one 2, because an edge must not start and end at the
    // same vertex.
    int edges;
  };
  // One curve of every kind.
  std::vector<NamedCurve> MakeCurves() {
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({1, 2, 3}, VyrMathVector(1, 1, 2)));
    // Parameters round the cylinder are lengths: with a radius of 10 the full round is 20 pi,
    // which is where the ring below ends. The helix goes 30 round and 40 up, so it is 50 long.
    VyrSurface* const cylinder = factory_->CreateCylinder(VyrMathAxis(), 10, 0, Vyr2PI, 0, 100);
    // The line merged with this one runs the other way, from x = 25 to x = 5, so the two overlap
    // in that stretch.
    VyrCurve* const line = factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(30, 0, 0));
    return {
        {"line", factory_->CreateLine(VyrMathPoint(1, 2, 3), VyrMathPoint(4, 6, 15)), 1},
        {"arc", factory_->CreateCircle(VyrMathPlane(VyrMathO), 7, 0.3, 2), 1},
        {"circle", factory_->CreateCircle(VyrMathPlane(VyrMathO), 7), 2},
        {"nurbs", factory_->CreateNurbsCurve(2, {0, 4}, {3, 3}, {{0, 0, 0}, {1, 0, 0}, {2, 4, 0}}), 1},
        {"loop", factory_->CreateNurbsCurve(3, {0, 40}, {4, 4}, {{0, 0, 0}, {20, 0, 0}, {0, 20, 0}, {0, 0, 0}}), 2},
        {"helix", factory_->CreatePLine(cylinder, {0, 0, cylinder}, {30, 40, cylinder}), 1},
        {"ring", factory_->CreatePLine(cylinder, {0, 5, cylinder}, {20 * VyrPI, 5, cylinder}), 2},
        {"circle in a plane", factory_->CreatePCircle(plane, {2, 3, plane}, 4, 0, Vyr2PI), 2},
        {"nurbs in a plane",
         factory_->CreatePNurbsCurve(plane, 2, {0, 20}, {3, 3}, {{0, 0, plane}, {10, 0, plane}, {10, 9, plane}}), 1},
        {"edge curve", factory_->CreateSimCurve(factory_->CreateLine(VyrMathPoint(0, 1, 0), VyrMathPoint(9, 1, 0))), 1},
        {"merged curve",
         factory_->CreateMergedCurve(line, factory_->CreateLine(VyrMathPoint(25, 0, 0), VyrMathPoint(5, 0, 0))), 1}};
  }

  // No edge closes on one vertex, and no face uses an edge twice.
  static void ExpectOpenCells(const VyrBody* body) {
    for (const VyrEdge* edge : VyrCellsOf<VyrEdge>(body)) EXPECT_NE(edge->GetStartVertex(), edge->GetEndVertex());
    for (const VyrFace* face : VyrCellsOf<VyrFace>(body)) {
      // Domains count from 1, and GetDomain gives null past the last one, which ends the loop.
      for (int i = 1; const VyrLoop* loop = face->GetDomain(i); ++i) {
        for (int k = 1; k <= loop->GetNbCells(); ++k) EXPECT_EQ(loop->GetUsesOf(loop->GetCell(k)).size(), 1u);
      }
    }
  }
  VyrSurLimits Limits(const VyrSurface* surface, double lowU, double lowV, double highU, double highV) {
    VyrSurLimits limits;
    // The corners go in as low u, low v, high u, high v, the order used in the cases below.
    limits.SetExtremities(lowU, lowV, highU, highV, surface);
    return limits;
  }
};

// Adds up 4000 chords between points at even steps of the parameter. Chords are never longer than
// the curve, but for a full circle they fall short by about one part in ten million, far below the
// tolerance of 1e-5 that the sum is used with.
double MeasureChords(const VyrCurve* curve) {
  constexpr int kSteps = 4000;
  double sum = 0;
  VyrCrvParam at = curve->GetLimits().GetLow();
  for (int i = 1; i <= kSteps; ++i) {
    VyrCrvParam next;
    // The step is a fraction of the curve's limits, so the last point is exactly their high end
    // whatever range the curve has.
    next.SetParam(double(i) / kSteps, curve->GetLimits());
    sum += curve->EvalPoint(at).DistanceTo(curve->EvalPoint(next));
    at = next;
  }
  return sum;
}

// Triangles over an even grid.
double MeasureGrid(const VyrSurface* surface, const VyrSurLimits& limits) {
  // On a full cylinder, 400 steps make the flat triangles about one part in a hundred thousand too
  // small, which leaves room within the tolerance of 1e-4.
  constexpr int kSteps = 400;
  double sum = 0;
  const auto at = [&](int i, int j) {
    return surface->EvalPoint(limits.GetParam(double(i) / kSteps, double(j) / kSteps));
  };
  for (int i = 0; i < kSteps; ++i) {
    for (int j = 0; j < kSteps; ++j) {
      const VyrMathPoint a = at(i, j), c = at(i + 1, j + 1);
      // The cell is cut along the diagonal from a to c, and half the length of a cross product is
      // the area of a triangle. At a pole two corners fall together and that triangle adds
      // nothing.
      sum += 0.5 * (((at(i + 1, j) - a) ^ (c - a)).Norm() + ((c - a) ^ (at(i, j + 1) - a)).Norm());
    }
  }
  return sum;
}

}  // namespace

TEST_F(Primitives, EveryCurveCarriesAWire) {
  for (const auto& [name, curve, edges] : MakeCurves()) {
    SCOPED_TRACE(name);
    ASSERT_NE(curve, nullptr);
    VyrCurve* const curves[] = {curve};
    // The wire runs against its curve. That is why its first edge is expected to start at the high
    // end of the curve further down.
    short back = -1;
    VyrBody* const wire = Keep(VyrCreateWire(factory_, &data_, 1, const_cast<VyrCurve**>(curves), nullptr, &back));
    EXPECT_EQ(FindFaults(wire), "");
    ExpectOpenCells(wire);
    EXPECT_EQ(wire->GetNbCells(1), edges);
    const double length = MeasureChords(curve);
    EXPECT_NEAR(MeasureLength(wire), length, 1e-5 * length);
    const VyrEdge* const first = VyrCellsOf<VyrEdge>(wire)[1];
    // For a closed curve the high end is also the low one, so the check holds there as well.
    EXPECT_LT(first->GetStartVertex()->GetMathPoint().DistanceTo(curve->EvalPoint(curve->GetLimits().GetHigh())), 1e-6);
  }
}

TEST_F(Primitives, AWireGoesAsFarAsItsCurve) {
  const auto goOn = [&](VyrCurve* curve) {
    const std::unique_ptr<VyrTopWire> op(VyrCreateTopWire(factory_, &data_, 1, &curve, nullptr, nullptr));
    // Has to come before the run, which builds the wire.
    op->MakeWireInfinite();
    op->Run();
    return Keep(op->GetResult());
  };
  // The arc covers 0.3 to 2 of a circle of radius 7. Going on as far as the curve does gives the
  // full circle, 2 pi times 7.
  EXPECT_NEAR(MeasureLength(goOn(factory_->CreateCircle(VyrMathPlane(VyrMathO), 7, 0.3, 2))), 14 * VyrPI, 1e-6);
  EXPECT_TRUE(goOn(factory_->CreateLine(VyrMathPoint(1, 0, 0), VyrMathPoint(4, 0, 0)))->IsInfinite());
}

TEST_F(Primitives, EverySurfaceCarriesASkin) {
  for (const auto& [name, surface] : MakeSurfaceSamples(*factory_)) {
    SCOPED_TRACE(name);
    // The part reaches from 0.3 to 0.6 of the surface's limits in u and from 0.2 to 0.9 in v, so
    // it leaves out a margin on all four sides.
    const VyrSurLimits own = surface->GetLimits(), part(own.GetParam(0.3, 0.2), own.GetParam(0.6, 0.9));
    // Without limits the skin covers the whole surface, and the area to compare with is then
    // measured over the surface's own limits.
    for (const VyrSurLimits* limits : {static_cast<const VyrSurLimits*>(nullptr), &part}) {
      VyrBody* const skin = Keep(VyrCreateSkin(factory_, &data_, surface, limits));
      EXPECT_EQ(FindFaults(skin), "");
      ExpectOpenCells(skin);
      const double area = MeasureGrid(surface, limits ? *limits : own);
      EXPECT_NEAR(MeasureArea(skin), area, 1e-4 * area);
    }
  }
}

// The outer skin of a torus that passes through itself, whose v starts in its middle.
TEST_F(Primitives, LimitsMayLieAcrossTheSeam) {
  // A point of the torus is 3 + 5 cos(v) from the axis, counting v as an angle. That becomes 0
  // where the cosine is -3/5, about 2.214, and there the surface meets itself.
  const double major = 3, minor = 5, crossing = std::acos(-major / minor);
  VyrSurface* const spindle = factory_->CreateTorus(VyrMathAxis(), major, minor, 0, Vyr2PI, 0, Vyr2PI);
  for (const double half : {crossing, 0.5}) {
    // The parameter is a length, so the angle is multiplied by the minor radius. The low limit of
    // -v lies before 0, where the range of the surface starts, so the skin has to go across the
    // seam.
    const double v = half * minor;
    const VyrSurLimits limits = Limits(spindle, 0, -v, spindle->GetPeriod(1), v);
    VyrBody* const skin = Keep(VyrCreateSkin(factory_, &data_, spindle, &limits));
    EXPECT_EQ(FindFaults(skin), "");
    // This is the circle 2 pi (major + minor cos t) summed over the arc from -half to half. For
    // half = 0.5 it is 20 pi times (1.5 + 2.397), about 244.9.
    EXPECT_NEAR(MeasureArea(skin), 4 * VyrPI * minor * (major * half + minor * std::sin(half)), 1e-3);
  }
}

TEST_F(Primitives, ASideBelowTheResolutionIsAPole) {
  for (const double length : {0.8e-3, 1.5e-3}) {
    // The piece is 0.7 wide as an angle and stops just short of the pole. Its upper side is nearly
    // 5 times 0.7 times the angle that is left, which comes to length itself.
    VyrSurface* const tip = factory_->CreateSphere(VyrMathAxis(), 5, 0, 0.7, 0, VyrPIBY2 - length / (5 * 0.7));
    VyrBody* const skin = Keep(VyrCreateSkin(factory_, &data_, tip, nullptr));
    EXPECT_EQ(FindFaults(skin), "");
    // At 0.8e-3 the upper side shrinks to a point and three edges remain; at 1.5e-3 it is still an
    // edge of its own.
    EXPECT_EQ(skin->GetNbCells(1), length < 1e-3 ? 3 : 4);
  }
}

// Faces given by p-curves, and holes in closed surfaces, wherever the cuts of the surface would run.
TEST_F(Primitives, NoFaceGoesAllRound) {
  const double r = 5, round = Vyr2PI * r;
  VyrSurface* const tube = factory_->CreateCylinder(VyrMathAxis(), r, 0, Vyr2PI, 0, 20);
  VyrSurface* const ball = factory_->CreateSphere(VyrMathAxis(), r);
  VyrSurface* const ring = factory_->CreateTorus(VyrMathAxis(), 20, r, 0, Vyr2PI, 0, Vyr2PI);
  VyrSurface* const horn = factory_->CreateTorus(VyrMathAxis(), r, r, 0, Vyr2PI, 0, Vyr2PI);
  // The radius is 15 at v = 0 and shrinks by half of the way along the slope, as the sine of 30
  // degrees is 0.5, so it reaches 0 at v = -30.
  VyrSurface* const cone = factory_->CreateCone(VyrMathAxis(), 15, VyrPI / 6, 0, Vyr2PI, -30, 0);  // to its apex
  const double roundCone = cone->GetPeriod(1);
  const double roundRing = ring->GetPeriod(1);
  using Loop = std::vector<std::pair<double, double>>;
  // The first corner is repeated at the end, so that joining neighbouring points closes the loop.
  // The corners go counterclockwise in u and v.
  const auto box = [](double lowU, double lowV, double highU, double highV) {
    return Loop{{lowU, lowV}, {highU, lowV}, {highU, highV}, {lowU, highV}, {lowU, lowV}};
  };
  struct Case {
    const char* name;
    VyrSurface* surface;
    std::vector<Loop> loops;  // none first for the whole surface
    int faces;
    double area;
  };
  // On the ball v = 2 is the latitude 2 / 5 = 0.4, and the area above it is 2 pi r * r (1 - sin
  // 0.4), about 95.9. The patch of 6 by 4 keeps its flat area on the tube, which can be unrolled.
  const double whole = 20 * round, patch = 6 * 4, sphere = 2 * round * r, cap = round * r * (1 - std::sin(0.4));
  const double torus = 4 * VyrPI * VyrPI * 20 * r;
  // The first factor is the angle that 6 units of u cover round the ring. The second is (20 + 5
  // cos t) * 5 summed over t from -0.4 to 0.4, which gives 80 + 50 sin 0.4.
  const double patchOnRing = 6 * Vyr2PI / roundRing * (4 * 20 + 2 * r * r * std::sin(0.4));
  // A surface closed in one direction is expected in 2 faces and a torus, closed in both, in 4.
  // The holes are placed with regard to the tube's half round at about 15.7: 13 to 19 lies across
  // it, -3 to 3 across the seam, 1 to 7 and 18 to 24 across neither.
  const Case cases[] = {
      {"unrolled tube", tube, {box(0, 0, round, 20)}, 2, whole},
      {"clockwise", tube, {{{0, 0}, {0, 20}, {round, 20}, {round, 0}, {0, 0}}}, 2, whole},
      {"slanted seam", tube, {{{0, 0}, {round, 0}, {round + 9, 20}, {9, 20}, {0, 0}}}, 2, whole},
      {"two rings", tube, {{{0, 3}, {round, 3}}, {{0, 9}, {round, 9}}}, 2, 6 * round},
      {"two rings and a hole",
       tube,
       {{{0, 0}, {round, 0}}, {{0, 20}, {round, 20}}, box(5, 5, 11, 9)},
       2,
       whole - patch},
      {"cap", ball, {{{0, 2}, {round, 2}}}, 2, cap},
      {"tip of a cone", cone, {{{roundCone, -10}, {0, -10}}}, 2, VyrPI * 10 * 20},
      {"whole cone", cone, {{}}, 2, VyrPI * 15 * 30},
      {"torus without a hole", horn, {{}}, 4, 4 * VyrPI * VyrPI * r * r},
      {"unrolled torus", ring, {box(0, 0, roundRing, round)}, 4, torus},
      {"unrolled tube with a hole", tube, {box(0, 0, round, 20), box(13, 5, 19, 9)}, 2, whole - patch},
      {"tube with a hole", tube, {{}, box(1, 5, 7, 9)}, 2, whole - patch},
      {"hole across the middle", tube, {{}, box(13, 5, 19, 9)}, 2, whole - patch},
      {"hole across the seam", tube, {{}, box(-3, 5, 3, 9)}, 2, whole - patch},
      {"two holes", tube, {{}, box(-3, 5, 3, 9), box(13, 2, 19, 6)}, 2, whole - 2 * patch},
      {"hole beside the cuts", ball, {{}, box(18, -2, 24, 2)}, 2, sphere - 6 * r * 2 * std::sin(0.4)},
      {"holed ball", ball, {{}, box(13, -2, 19, 2)}, 2, sphere - 6 * r * 2 * std::sin(0.4)},
      {"holed torus", ring, {{}, box(-3, -2, 3, 2)}, 4, torus - patchOnRing},
  };
  for (const Case& it : cases) {
    SCOPED_TRACE(it.name);
    std::unique_ptr<VyrTopSkin> op;
    // The first loop makes the operator, with that loop as the border or, if it is empty, for the
    // whole surface. The loops after it become holes.
    for (const Loop& loop : it.loops) {
      std::vector<VyrPCurve*> lines;
      // Starting at 1 joins each point to the one before, so five points give four lines. An empty
      // loop gives none.
      for (std::size_t i = 1; i < loop.size(); ++i) {
        lines.push_back(factory_->CreatePLine(it.surface, {loop[i - 1].first, loop[i - 1].second, it.surface},
                                              {loop[i].first, loop[i].second, it.surface}));
      }
      const int count = static_cast<int>(lines.size());
      if (op) {
        op->SetInternalLoop(count, lines.data(), nullptr, nullptr);
      } else if (count) {
        op.reset(VyrCreateTopSkin(factory_, &data_, it.surface, count, lines.data(), nullptr, nullptr));
      } else {
        op.reset(VyrCreateTopSkin(factory_, &data_, it.surface, nullptr));
      }
    }
    // The run has to wait until the last hole is in.
    op->Run();
    VyrBody* const body = Keep(op->GetResult());
    EXPECT_EQ(FindFaults(body), "");
    ExpectOpenCells(body);
    EXPECT_EQ(body->GetNbCells(2), it.faces);
    EXPECT_NEAR(MeasureArea(body), it.area, 1e-6 * it.area);
  }
}

// Its long sides come nearer to each other than the resolution beside the short one, which cuts off their tip.
TEST_F(Primitives, SkinsHaveBluntTips) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const VyrSurParam corners[] = {
      {0, 0, plane}, {-0.253996, 0.169715, plane}, {-0.255081, 0.171198, plane}, {0.158227, 0, plane}};
  VyrPCurve* lines[4];
  // The index wraps round, so the fourth line returns to the first corner.
  for (const int i : {0, 1, 2, 3}) lines[i] = factory_->CreatePLine(plane, corners[i], corners[(i + 1) % 4]);
  const std::unique_ptr<VyrTopSkin> op(VyrCreateTopSkin(factory_, &data_, plane, 4, lines, nullptr, nullptr));
  op->Run();
  EXPECT_EQ(FindFaults(Keep(op->GetResult())), "");
}

TEST_F(Primitives, WhatMakesNoSenseIsRefused) {
  VyrCurve* const line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(10, 0, 0)));
  VyrCurve* const other = Keep(factory_->CreateLine(VyrMathPoint(20, 0, 0), VyrMathPoint(30, 0, 0)));
  VyrSurface* const ball = Keep(factory_->CreateSphere(VyrMathAxis(), 5));
  VyrSurface* const tube = Keep(factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, 0, 20));
  VyrSurface* const spindle = Keep(factory_->CreateTorus(VyrMathAxis(), 3, 5, 0, Vyr2PI, 0, Vyr2PI));
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO)));
  const double nan = std::nan("");
  // These helpers build nothing themselves; they return a function that the loop calls inside its
  // try block. The vectors are copied into it, and it is mutable because the array of curves is
  // passed on as changeable.
  const auto wire = [&](std::vector<VyrCurve*> curves, std::vector<VyrCrvLimits> limits) {
    return [=, this]() mutable {
      VyrCreateWire(factory_, &data_, static_cast<int>(curves.size()), curves.data(),
                    limits.empty() ? nullptr : limits.data(), nullptr);
    };
  };
  const auto part = [](VyrCurve* curve, double low, double high) {
    return VyrCrvLimits(VyrCrvParam(low, curve), VyrCrvParam(high, curve));
  };
  // The limits are copied into the function, so temporary ones from the table are still there when
  // it is called.
  const auto skin = [&](VyrSurface* surface, const VyrSurLimits& limits) {
    return [=, this] { VyrCreateSkin(factory_, &data_, surface, &limits); };
  };
  // Collects the tags of the p-curves made by the polygon cases. It is captured by reference, so
  // that these cases fill this one list and it can be looked at after the loop.
  std::vector<unsigned int> inputs;
  const auto polygon = [&](VyrSurface* surface, const std::vector<std::pair<double, double>>& corners) {
    return [=, this, &inputs] {
      std::vector<VyrPCurve*> lines;
      for (std::size_t i = 1; i < corners.size(); ++i) {
        lines.push_back(Keep(factory_->CreatePLine(surface, {corners[i - 1].first, corners[i - 1].second, surface},
                                                   {corners[i].first, corners[i].second, surface})));
      }
      for (const VyrPCurve* input : lines) inputs.push_back(input->GetTag());
      const int count = static_cast<int>(lines.size());
      const std::unique_ptr<VyrTopSkin> op(
          VyrCreateTopSkin(factory_, &data_, surface, count, lines.data(), nullptr, nullptr));
      // The run belongs to the case, as a bad border may be refused when the operator is made or
      // when it runs.
      op->Run();
    };
  };
  const auto holes = [&](double first, double second) {
    return [=, this] {
      std::vector<VyrPCurve*> rings;
      // Three circles about the same centre: the border of radius 5, then two holes. With 1 and 2
      // one hole lies inside the other, with 2 and 2 they coincide.
      for (const double radius : {5.0, first, second}) {
        rings.push_back(Keep(factory_->CreatePCircle(plane, {0, 0, plane}, radius, 0, Vyr2PI)));
      }
      const std::unique_ptr<VyrTopSkin> op(
          VyrCreateTopSkin(factory_, &data_, plane, 1, rings.data(), nullptr, nullptr));
      for (const int i : {1, 2}) op->AddInternalLoop(1, &rings[i], nullptr);
      op->Run();
    };
  };
  // Some of these are near to sound input. A single ring round the tube stays open at both ends,
  // while one on the ball can be closed by the pole. The line from (5, 0) to (3, 0) runs back over
  // the one before it. Parameters of another curve do not fit the line although 3 to 5 is a good
  // range.
  const std::pair<std::function<void()>, const char*> cases[] = {
      {holes(1, 2), "TopOpInBorderCrossesItself"},
      {holes(2, 2), "TopOpInBorderCrossesItself"},
      {polygon(plane, {{0, 0}, {10, 0}, {10, 10}}), "TopOpInOpenBorder"},
      {polygon(plane, {}), "TopOpInNull"},
      {polygon(ball, {{0, 0}, {0, 5}}), "TopOpInOpenBorder"},
      {polygon(tube, {{0, 5}, {10 * VyrPI, 5}}), "TopOpInOpenBorder"},
      {polygon(plane, {{0, 0}, {10, 10}, {10, 0}, {0, 15}, {0, 0}}), "TopOpInBorderCrossesItself"},
      {polygon(plane, {{0, 0}, {5, 0}, {3, 0}, {3, 4}, {0, 4}, {0, 0}}), "TopOpInBorderCrossesItself"},
      {[&] { VyrCreateVertex(factory_, &data_, nullptr); }, "TopOpInNull"},
      {[&] { VyrCreateVertex(nullptr, &data_, nullptr); }, "TopOpInNull"},
      {[&] { VyrCreateEdgeOperator(factory_, &data_, nullptr, {}); }, "TopOpInNull"},
      {[&] { VyrCreateSkin(factory_, &data_, nullptr, nullptr); }, "TopOpInNull"},
      {wire({}, {}), "TopOpInNull"},
      {wire({line, other}, {}), "TopOpInEdgesDoNotChain"},
      {wire({line}, {VyrCrvLimits()}), "TopOpInInvalidGeometry"},
      {wire({line}, {part(line, 3, 3)}), "TopOpInInvalidGeometry"},
      {wire({line}, {part(other, 3, 5)}), "TopOpInInvalidGeometry"},
      {skin(plane, VyrSurLimits()), "TopOpInInvalidGeometry"},
      {skin(plane, Limits(plane, 0, 0, 10, 0)), "TopOpInInvalidGeometry"},
      {skin(plane, Limits(plane, 0, 0, nan, 10)), "TopOpInInvalidGeometry"},
      {skin(ball, Limits(ball, 0, 0, 10, 20)), "TopOpInInvalidGeometry"},
      {skin(ball, Limits(ball, 0, 0, 40, 5)), "TopOpInInvalidGeometry"},
      {skin(spindle, spindle->GetLimits()), "TopOpInInvalidGeometry"},
  };
  for (const auto& [make, key] : cases) {
    try {
      make();
      ADD_FAILURE() << key << ", case " << &make - &cases[0].first;
    } catch (const VyrError& error) {
      EXPECT_STREQ(error.GetMsgId(), key);
    }
  }
  // A refused operator must not take its inputs with it: the p-curves still have to be found by
  // their tags.
  for (const unsigned int tag : inputs) EXPECT_NE(factory_->FindObjectFromTag(tag), nullptr);
  VyrGeoFactory* const elsewhere = VyrCreateKroContainer();
  // The curve lives in another container than the factory that is to build the wire. That gives a
  // null result, not an exception.
  VyrCurve* foreign = elsewhere->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(10, 0, 0));
  EXPECT_EQ(VyrCreateWire(factory_, &data_, 1, &foreign, nullptr, nullptr), nullptr);
  EXPECT_EQ(VyrCreateTopOldWire(factory_, &data_, 1, &foreign, nullptr, nullptr), nullptr);
  VyrCloseKroContainer(elsewhere);
}

TEST_F(Primitives, ATargetThatWentBeforeTheRunIsRefused) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 5}, {0, 1, 0}, {-1, 0, 0})));
  VyrMathBox box(VyrMathPoint(1, 2, 0), VyrMathPoint(4, 7, 9));
  VyrBody* const target = factory_->CreateBody();
  // The operator is made while the target still exists, so creation succeeds. The target goes
  // before the run, which has to find that out itself.
  const std::unique_ptr<VyrTopSkin> op(VyrCreateTopOldSkin(factory_, &data_, plane, box, target));
  factory_->Remove(target);
  for (int i = 0; i < 3; ++i) VyrKroRunScope anyOtherRun;
  EXPECT_EQ(GetErrorOf([&] { op->Run(); }), "TopOpIntInvalidInput");
}

TEST_F(Primitives, SkinsUnderABoxGoIntoATarget) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, 5}, {0, 1, 0}, {-1, 0, 0}));
  // The plane lies at z = 5, inside the box's height of 0 to 9. What the box covers of it is 3 in
  // x by 5 in y, an area of 15 with its middle at (2.5, 4.5, 5).
  VyrMathBox box(VyrMathPoint(1, 2, 0), VyrMathPoint(4, 7, 9));
  VyrBody* const target = Keep(factory_->CreateBody());
  const std::unique_ptr<VyrTopSkin> op(VyrCreateTopOldSkin(factory_, &data_, plane, box, target));
  op->Run();
  // With a target the result is the given body itself, not a new one.
  EXPECT_EQ(op->GetResult(), target);
  EXPECT_NEAR(MeasureArea(target), 15, 1e-9);
  EXPECT_EQ(CellAt<VyrFace>(target, {2.5, 4.5, 5}), op->GetShell()->GetCell(1));

  // Only skins of a whole surface or inside p-curves are recorded.
  short major = 0, minor = 0;
  EXPECT_EQ(op->IsRecordable(major, minor), nullptr);
  const std::unique_ptr<VyrTopSkin> whole(VyrCreateTopSkin(factory_, &data_, plane, nullptr));
  // Asking whether an operator is recordable hands out an object that the caller has to release,
  // so it is adopted here. The call also fills in major and minor.
  const auto replay = VyrRef<VyrExtKroReplay>::Adopt(whole->IsRecordable(major, minor));
  EXPECT_NE(replay, nullptr);
  EXPECT_TRUE(major == 1 && minor == 2);
}
