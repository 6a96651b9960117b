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
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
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
    int edges;
  };
  // One curve of every kind.
  std::vector<NamedCurve> MakeCurves() {
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({1, 2, 3}, VyrMathVector(1, 1, 2)));
    VyrSurface* const cylinder = factory_->CreateCylinder(VyrMathAxis(), 10, 0, Vyr2PI, 0, 100);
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
    for (const VyrEdge* edge : CellsOf<VyrEdge>(body)) EXPECT_NE(edge->GetStartVertex(), edge->GetEndVertex());
    for (const VyrFace* face : CellsOf<VyrFace>(body)) {
      for (int i = 1; const VyrLoop* loop = face->GetDomain(i); ++i) {
        for (int k = 1; k <= loop->GetNbCells(); ++k) EXPECT_EQ(loop->GetUsesOf(loop->GetCell(k)).size(), 1u);
      }
    }
  }
  VyrSurLimits Limits(const VyrSurface* surface, double lowU, double lowV, double highU, double highV) {
    VyrSurLimits limits;
    limits.SetExtremities(lowU, lowV, highU, highV, surface);
    return limits;
  }
};

double MeasureChords(const VyrCurve* curve) {
  constexpr int kSteps = 4000;
  double sum = 0;
  VyrCrvParam at = curve->GetLimits().GetLow();
  for (int i = 1; i <= kSteps; ++i) {
    VyrCrvParam next;
    next.SetParam(double(i) / kSteps, curve->GetLimits());
    sum += curve->EvalPoint(at).DistanceTo(curve->EvalPoint(next));
    at = next;
  }
  return sum;
}

// Triangles over an even grid.
double MeasureGrid(const VyrSurface* surface, const VyrSurLimits& limits) {
  constexpr int kSteps = 400;
  double sum = 0;
  const auto at = [&](int i, int j) {
    return surface->EvalPoint(limits.GetParam(double(i) / kSteps, double(j) / kSteps));
  };
  for (int i = 0; i < kSteps; ++i) {
    for (int j = 0; j < kSteps; ++j) {
      const VyrMathPoint a = at(i, j), c = at(i + 1, j + 1);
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
    short back = -1;
    VyrBody* const wire = Keep(VyrCreateWire(factory_, &data_, 1, const_cast<VyrCurve**>(curves), nullptr, &back));
    EXPECT_EQ(FindFaults(wire), "");
    ExpectOpenCells(wire);
    EXPECT_EQ(wire->GetNbCells(1), edges);
    const double length = MeasureChords(curve);
    EXPECT_NEAR(MeasureLength(wire), length, 1e-5 * length);
    const VyrEdge* const first = CellsOf<VyrEdge>(wire)[1];
    EXPECT_LT(first->GetStartVertex()->GetMathPoint().DistanceTo(curve->EvalPoint(curve->GetLimits().GetHigh())), 1e-6);
  }
}

TEST_F(Primitives, EverySurfaceCarriesASkin) {
  for (const auto& [name, surface] : MakeSurfaceSamples(*factory_)) {
    SCOPED_TRACE(name);
    const VyrSurLimits own = surface->GetLimits(), part(own.GetParam(0.3, 0.2), own.GetParam(0.6, 0.9));
    const bool isPlane = name == "plane";  // reaches through the whole model
    for (const VyrSurLimits* limits : {isPlane ? &part : nullptr, &part}) {
      VyrBody* const skin = Keep(VyrCreateSkin(factory_, &data_, surface, limits));
      EXPECT_EQ(FindFaults(skin), "");
      ExpectOpenCells(skin);
      const double area = MeasureGrid(surface, limits ? *limits : own);
      EXPECT_NEAR(MeasureArea(skin), area, 1e-4 * area);
    }
  }
}
