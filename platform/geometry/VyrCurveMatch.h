#pragma once
#include "VyrForward.h"
#include "VyrParamMap.h"

// Which places of two curves that run along one another belong together.

// Stretch of a curve by plain numbers. Of a second curve `end` answers to the end of the first one, so it may lie below
// `start`.
struct VyrCurveStretch {
  const VyrCurve* curve;
  double start, end;
};

// Ties the ends of the stretches and, between them, each place of the first to its foot on the second. Linear where
// that comes within a hundredth of the resolution, else a table. `pairs` are places known before, a table's inner
// nodes.
VyrParamMap VyrMatchCurves(const VyrCurveStretch& first, const VyrCurveStretch& second, double resolution,
                           const VyrMathSetOfPointsND* pairs = nullptr);

// The map continued over a wider range of the first curve. Where it was known it stays as it is.
VyrParamMap VyrExtendMatch(const VyrParamMap& map, const VyrCurveStretch& known, const VyrCurve& second, double low,
                           double high, double resolution);

// Turns the second stretch so that it runs along the first one, and cuts both to their common part. False when there is
// none.
bool VyrFindCommonPart(VyrCurveStretch& first, VyrCurveStretch& second, double resolution);
// The same for stretches that already run along each other.
bool VyrCutToCommonPart(VyrCurveStretch& first, VyrCurveStretch& second, double resolution);
