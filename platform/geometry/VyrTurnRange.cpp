#include "VyrTurnRange.h"

#include <algorithm>

VyrTurnRange::VyrTurnRange(double low, double high, double turn)
    : low_(low - std::max(turn - (high - low), 0.0) / 2), turn_(turn) {}

void VyrTurnRange::Grow(double presentLow, double presentHigh, double& low, double& high) {
  const double room = turn_ - (presentHigh - presentLow), more = (presentLow - low) + (high - presentHigh);
  if (more > room) {
    const double share = std::max(room, 0.0) / more;
    low = presentLow - (presentLow - low) * share;
    high = presentHigh + (high - presentHigh) * share;
  }
  if (low < low_ || high > low_ + turn_) *this = VyrTurnRange(low, high, turn_);
}
