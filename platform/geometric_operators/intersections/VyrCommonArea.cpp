#include "VyrCommonArea.h"

#include <algorithm>
#include <cmath>

#include "VyrMathConstants.h"
#include "VyrTouchGrowth.h"

// Flat surfaces stay within the resolution for long where they only touch or cross at a saddle. Farther out they part,
// as the difference of their curvatures tells.
bool VyrCommonArea::HoldsAt(const VyrTraceNode& at) const {
  const double near = size_ / 20, far = size_ / 4;
  return HoldsAround(at, near) && (!MayPart(at, far) || CompareAround(at, far).value_or(true));
}

// Where another branch crosses a curve of contact the difference of the curvatures changes its sign: there is none at
// the place itself, but beside it.
bool VyrCommonArea::MayPart(const VyrTraceNode& at, double radius) const {
  const double beside = size_ / 20;
  const double ways[][2] = {{0, 0}, {beside, 0}, {-beside, 0}, {0, beside}, {0, -beside}};
  return std::ranges::any_of(ways, [&](const double(&way)[2]) {
    double x[4];
    VyrTouchGrowth growth;
    const std::optional<double> gap = MeasureBeside(at, way[0], way[1], x);
    return gap && *gap <= resolution_ && VyrGetTouchGrowth(a_, b_, x, growth) &&
           std::abs(growth.curvature[0]) * radius * radius > 4 * resolution_;
  });
}

// Whether the surfaces are together all round a place, as far as both reach there. Small ones have to be together
// farther round, since a few resolutions off nothing parts from anything.
bool VyrCommonArea::HoldsAround(const VyrTraceNode& at, double radius) const {
  return CompareAround(at, std::max(radius, std::min(size_ / 4, kTelling * resolution_))).value_or(false);
}

// The gap at a place of the first surface and its parameters on both; nothing beyond the range.
std::optional<double> VyrCommonArea::MeasureBeside(const VyrTraceNode& at, double u, double v, double* x) const {
  const VyrGeoRange &a = a_.GetRange(), &b = b_.GetRange();
  x[0] = at.x[0] + u, x[1] = at.x[1] + v, x[2] = at.x[2], x[3] = at.x[3];
  if (x[0] < a.low[0] || x[0] > a.high[0] || x[1] < a.low[1] || x[1] > a.high[1]) return std::nullopt;
  const double low[4] = {x[0], x[1], b.low[0], b.low[1]}, high[4] = {x[0], x[1], b.high[0], b.high[1]};
  return VyrRefine(meeting_, x, low, high).residual;
}

// Each way out counts as far as both surfaces reach: they may have no more than a narrow strip in common, as long ones
// do that slid along each other. Nothing where too few ways lead into both.
std::optional<bool> VyrCommonArea::CompareAround(const VyrTraceNode& at, double distance) const {
  const VyrGeoRange& b = b_.GetRange();
  int together = 0;
  for (int i = 0; i < 8; ++i) {
    const double angle = i * VyrPIBY4;
    for (double way = distance; way >= std::min(distance, kTelling * resolution_); way /= 2) {
      double x[4];
      const std::optional<double> gap = MeasureBeside(at, way * std::cos(angle), way * std::sin(angle), x);
      if (!gap) continue;
      if (*gap <= resolution_) {
        ++together;
        break;
      }
      if (x[2] > b.low[0] && x[2] < b.high[0] && x[3] > b.low[1] && x[3] < b.high[1]) return false;
    }
  }
  return together >= 3 ? std::optional(true) : std::nullopt;
}
