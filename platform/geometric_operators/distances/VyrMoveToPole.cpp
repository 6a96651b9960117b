#include "VyrMoveToPole.h"

#include "VyrMathConstants.h"
#include "VyrSurface.h"

int VyrMoveToPole(const VyrSurface& surface, double reach, double* at) {
  for (const int round : {0, 1}) {
    const int across = 1 - round;
    double place[2] = {at[0], at[1]};
    VyrSurDerivatives local;
    const auto getRound = [&] { return round == 0 ? local(1, 0) : local(0, 1); };
    const auto getAcross = [&] { return round == 0 ? local(0, 1) : local(1, 0); };
    // Read here: where the speed round hardly changes, the search ends far off the surface, which tells no speed there.
    surface.EvalAt(place[0], place[1], 1, local);
    const double speed = getAcross().Norm();
    // The speed round the pole grows with the distance from it.
    for (int turn = 0; turn < 3; ++turn) {
      surface.EvalAt(place[0], place[1], 2, local);
      const double growth = local(1, 1).SquareNorm();
      if (growth > 0) place[across] -= getRound() * local(1, 1) / growth;
    }
    surface.EvalAt(place[0], place[1], 1, local);
    const bool isNear = speed * std::abs(place[across] - at[across]) <= reach;
    if (!isNear || getRound().Norm() > VyrMathh2 * speed) continue;
    at[across] = place[across];
    return round;
  }
  return -1;
}
