/*
 * Sets up the coupling of a guide with a rolling edge, one side for each of two curves, and runs
 * it. The limits, the parallel's data and the choice between two given points all come before the
 * run. The caller gets null if that choice fails or the run yields no coupling.
 */
#include "GapCoupling.h"

#include "FaceSupports.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrPCurve.h"
#include "VyrParallelConnectTool.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"

namespace {
// Holds the points made for the limits and removes them from the factory on every way out of Run,
// early returns included. A copy would remove the same points twice, so copying is ruled out.
struct ScratchPoints {
  explicit ScratchPoints(VyrGeoFactory* itsFactory) : factory(itsFactory) {}
  ~ScratchPoints() {
    for (VyrPointOnEdgeCurve* const point : points) factory->Remove(point, 0);
  }
  ScratchPoints(const ScratchPoints&) = delete;
  ScratchPoints& operator=(const ScratchPoints&) = delete;

  VyrGeoFactory* factory;
  VyrListPtrVyrPointOnEdgeCurve points;
};
}  // namespace

std::unique_ptr<VyrCouplingParallel> GapCoupling::Run() const {
  VyrGeoFactory* const factory = rolling.GetFactory();
  const auto& [first, second] = sides;
  VyrEdgeCurve *const guide = first.guide->GetCurve(), *const next = second.guide->GetCurve();
  auto coupling = std::make_unique<VyrCouplingParallel>(factory, nullptr, guide, first.onGuide, next, second.onGuide,
                                                        rolling.GetCurve(), first.onEdge, first.edge, second.onEdge,
                                                        second.edge, 1, isStart);
  // Only where the guide passes from one curve to another does each side hand over its own end
  // points and sense, the first side first.
  if (guide != next) {
    for (const Side& side : sides) {
      VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
      side.guide->GetEndPoints(start, end);
      coupling->SetInputLimitsInfo(start, end, side.guide->GetGeometryOrientation());
    }
  }
  coupling->SetPosageMode(false);
  // The tool knows the distance and the side.
  coupling->SetParallelInfo(nullptr, nullptr, nullptr, 0, guide, 1, first.guide->GetLimits(), support.GetSurface(), 1,
                            {}, &tool, nullptr);
  ScratchPoints limits(factory);
  SetLimitsInCouplingParallel(factory, guide, next, rolling.GetCurve(), coupling.get(), &limits.points);
  double towards = 0;
  // Two points in between are optional; without the first one the run goes ahead undecided.
  if (between[0] && !coupling->DecideGoodPOEC(between[0], between[1], towards, isStart)) return nullptr;
  coupling->Run();
  if (!coupling->GetCoupling()) return nullptr;
  return coupling;
}
