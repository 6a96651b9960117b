#include "VyrCommonArea.h"

#include <algorithm>
#include <cmath>

#include "VyrMathConstants.h"
#include "VyrTouchGrowth.h"

// Flat surfaces stay within the resolution for long where they only touch or cross at a saddle. Farther out they part,
// as the difference of their curvatures tells.
bool VyrCommonArea::HoldsAt(const VyrTraceNode& at) const {
  if (!HoldsAround(at, size_ / 20)) return false;
  const double radius = size_ / 4;
  VyrTouchGrowth growth;
  const bool mayPart =
      VyrGetTouchGrowth(a_, b_, at.x, growth) && std::abs(growth.curvature[0]) * radius * radius > 4 * resolution_;
  return !mayPart || CompareAround(at, radius).value_or(true);
}

// Whether the surfaces are together all round a place, as far as both reach there. Small ones have to be together
// farther round, since a few resolutions off nothing parts from anything.
bool VyrCommonArea::HoldsAround(const VyrTraceNode& at, double radius) const {
  constexpr double kTelling = 50;  // resolutions
  for (double reach = std::max(radius, std::min(size_ / 4, kTelling * resolution_));;
       reach = std::max(radius, reach / 2)) {
    if (const std::optional<bool> isSame = CompareAround(at, reach)) return *isSame;
    if (reach <= radius) return false;
  }
}

// Nothing where too little of both lies at that distance.
std::optional<bool> VyrCommonArea::CompareAround(const VyrTraceNode& at, double distance) const {
  const VyrGeoRange &a = a_.GetRange(), &b = b_.GetRange();
  int together = 0;
  for (int i = 0; i < 8; ++i) {
    const double angle = i * VyrPIBY4;
    double x[4] = {at.x[0] + distance * std::cos(angle), at.x[1] + distance * std::sin(angle), at.x[2], at.x[3]};
    if (x[0] < a.low[0] || x[0] > a.high[0] || x[1] < a.low[1] || x[1] > a.high[1]) continue;
    const double low[4] = {x[0], x[1], b.low[0], b.low[1]}, high[4] = {x[0], x[1], b.high[0], b.high[1]};
    const VyrRefinement refined = VyrRefine(meeting_, x, low, high);
    if (refined.residual <= resolution_) {
      ++together;
    } else if (x[2] > b.low[0] && x[2] < b.high[0] && x[3] > b.low[1] && x[3] < b.high[1]) {
      return false;
    }
  }
  return together >= 3 ? std::optional(true) : std::nullopt;
}
