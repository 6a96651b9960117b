/*
 * Turns a kernel's result into a driver result: the plain distance, the cells, and a point for
 * each side where one can be had. Cloned points come first, and a side that lacks one gets it from
 * its place.
 */
#include "VyrDistanceMinKernelResult.h"

#include <cmath>

#include "VyrDistanceDriverResult.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrPointOnCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrScratch.h"

std::unique_ptr<VyrDistanceDriverResult> VyrDistanceMinKernelResult::MakeDriverResult(VyrGeoFactory* factory) const {
  VyrScratch<VyrPoint> copies[2] = {{factory, ClonePoint1(factory)}, {factory, ClonePoint2(factory)}};
  auto result = std::make_unique<VyrDistanceDriverResult>(std::sqrt(squaredDistance), cells[0], cells[1], hasParameters,
                                                          copies[0].Get(), copies[1].Get(), &factory->GetTolerance(),
                                                          factory, onBoundary[0], onBoundary[1]);
  // Done after the driver result exists, so the copies are still with their holders if building it
  // throws.
  for (VyrScratch<VyrPoint>& copy : copies) copy.Keep();
  for (int side : {0, 1}) {
    VyrDistanceResultPoint& point = result->points[side];
    if (point.Get()) continue;
    if (const auto* const at = std::get_if<VyrMathPoint>(&places[side])) {
      point.Set(*at);
    } else if (const auto* const onCurve = std::get_if<VyrCrvParam>(&places[side])) {
      auto* const edge = static_cast<VyrEdge*>(cells[side]);
      // Without valid parameters no point is made on a curve, nor on a surface below; the side
      // then stays without one.
      if (hasParameters) point.Set(factory->CreatePointOnCurve(edge->GetCurve(), *onCurve));
    } else if (hasParameters) {
      auto* const face = static_cast<VyrFace*>(cells[side]);
      point.Set(factory->CreatePointOnSurface(face->GetSurface(), std::get<VyrSurParam>(places[side])));
    }
  }
  result->SetSolution(solution.get());
  return result;
}
