/*
 * Keeps a stretch one turn long around a range and centres it anew when growth leaves it.
 */
#include "VyrTurnRange.h"

#include <algorithm>

// Spare room is halved: 2 to 4 with turn 6 leaves 4, so the stretch is 0 to 6.
VyrTurnRange::VyrTurnRange(double low, double high, double turn)
    : low_(low - std::max(turn - (high - low), 0.0) / 2), turn_(turn) {}

void VyrTurnRange::Grow(double presentLow, double presentHigh, double& low, double& high) {
  const double room = std::max(turn_ - (presentHigh - presentLow), 0.0);
  const double more = (presentLow - low) + (high - presentHigh);
  if (more > room) {
    const double share = room / more;
    low = presentLow - (presentLow - low) * share;
    high = presentHigh + (high - presentHigh) * share;
  }
  if (low < low_ || high > low_ + turn_) *this = VyrTurnRange(low, high, turn_);
}
