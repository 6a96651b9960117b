#pragma once
#include <vector>

#include "VyrCrvLimits.h"
#include "VyrErrors.h"
#include "VyrForward.h"
#include "VyrMathPoint.h"
#include "VyrWithReason.h"

// Part of a curve, and 1 or -1 for the sense in which it is run: what edges are made from.
struct VyrCurvePart {
  VyrCurve* curve;
  VyrCrvLimits limits;
  short sense = 1;

  VyrMathPoint GetEnd(bool last) const;
};

// For a curve that is null.
[[noreturn]] inline void VyrThrowMissingCurve() {
  throw VyrWithReason(VyrTopOpInError("TopOpInNull"),
                      "a curve is missing: a line without length, a circle without radius or with angles in degrees "
                      "is null");
}

// Parts from arrays of n entries. Null limits mean the curves' own, null orientations all 1.
template <class Curve>
std::vector<VyrCurvePart> VyrMakeCurveParts(int n, Curve* const* curves, const VyrCrvLimits* limits = nullptr,
                                            const short* orientations = nullptr) {
  std::vector<VyrCurvePart> parts;
  for (int i = 0; i < n; ++i) {
    if (!curves || !curves[i]) VyrThrowMissingCurve();
    const short sense = orientations && orientations[i] < 0 ? -1 : 1;
    parts.push_back({curves[i], limits ? limits[i] : curves[i]->GetLimits(), sense});
  }
  return parts;
}

// Makes each part fit for one edge: one that closes on itself becomes two, cut at the given place when that lies inside
// it, else in its middle. A part that leaves its curve or is no longer than the tolerance throws.
void VyrSettleCurveParts(std::vector<VyrCurvePart>& parts, double tolerance, const VyrCrvParam& cut = {});

void VyrWriteCurveParts(VyrKroStream& stream, const std::vector<VyrCurvePart>& parts);

// An edge along the part, with its two vertices. An edge curve is used as it stands, any other is wrapped.
VyrEdge* VyrMakeEdge(VyrBody* into, const VyrCurvePart& part, VyrVertex* start, VyrVertex* end);
