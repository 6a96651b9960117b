/*
 * Asks an input that knows its own feet for those of a point, and brings them by whole turns into
 * the range of that input.
 */
#include "VyrShapeFeet.h"

namespace {

// False for a place beyond the range, unless any place would do.
bool PutIntoRange(const VyrGeoView& input, const VyrShapeFoot& foot, bool takesAny, double* at) {
  for (int k = 0; k < input.GetDimension(); ++k) {
    const double low = input.GetRange().low[k], high = input.GetRange().high[k], slack = 1e-10 * (1 + std::abs(high));
    at[k] = foot.at[k];
    // With low 0, a turn of 6.28 and a foot at -1 the floor is -1 and the foot moves to 5.28. The
    // slack keeps a foot just under the low end from jumping a whole turn.
    if (foot.turn[k] > 0) at[k] -= foot.turn[k] * std::floor((at[k] - low + slack) / foot.turn[k]);
    const bool isIn = at[k] >= low - slack && at[k] <= high + slack;
    if (!isIn && !(takesAny && foot.isRound[k])) return false;
    at[k] = std::clamp(at[k], low, high);
  }
  return true;
}

}  // namespace

bool VyrFindFeetInRange(const VyrGeoView& input, const VyrMathPoint& point, std::vector<VyrFootInRange>& feet) {
  const auto* const shape = dynamic_cast<const VyrShapeFeet*>(&input);
  if (!shape) return false;
  const std::vector<VyrShapeFoot> all = shape->FindFeet(point);
  // Clamped feet of a round input count only if no foot lies in the range itself.
  for (const bool takesAny : {false, true}) {
    for (const VyrShapeFoot& foot : all) {
      VyrFootInRange found;
      found.isRound = foot.isRound[0] || foot.isRound[1];
      if (PutIntoRange(input, foot, takesAny, found.at)) feet.push_back(found);
    }
    if (!feet.empty()) break;
  }
  return true;
}
