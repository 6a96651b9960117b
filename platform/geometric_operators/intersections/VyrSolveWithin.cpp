#include "VyrSolveWithin.h"

#include <algorithm>
#include <cmath>

#include "VyrMathConstants.h"

namespace {

// The part within the limits of the line along which the equations are solved as the derivatives at x tell. The branch
// may bend by less than the room that is given beside them.
struct LineWithin {
  double start[4], along[4], from = 1, to = 0;  // nothing

  LineWithin(const VyrEquations& equations, const double* low, const double* high, const double* x) {
    constexpr double kBeside = 0.25;  // of the limits
    double values[3], derivatives[12], step[4];
    if (!equations.Eval(x, values, derivatives)) return;
    for (double& value : values) value = -value;
    if (VyrSolveLeast(3, 4, derivatives, values, step, 1e-10, along) < 3) return;
    from = -VyrMathInfinite, to = VyrMathInfinite;
    for (int i = 0; i < 4; ++i) {
      start[i] = x[i] + step[i];
      if (std::abs(along[i]) < VyrMathh2) continue;
      const double room = kBeside * (high[i] - low[i]);
      const auto [first, last] =
          std::minmax({(low[i] - room - start[i]) / along[i], (high[i] + room - start[i]) / along[i]});
      from = std::max(from, first);
      to = std::min(to, last);
    }
  }
};

}  // namespace

bool VyrSolveWithin(const VyrEquations& equations, const double* low, const double* high, double exactness, double bend,
                    double* x) {
  double residual = 0;
  const auto arrives = [&](double* from) {
    const VyrRefinement refined = VyrRefine(equations, from, low, high);
    residual = refined.residual;
    return refined.converged && refined.residual <= exactness;
  };
  double middle[4], next[4];
  std::copy(x, x + 4, middle);
  if (arrives(x)) return true;
  if (residual > bend) return false;
  for (const double* const place : {middle, x}) {
    const LineWithin line(equations, low, high, place);
    for (const double ratio : {0.0, 1.0, 0.5}) {
      if (line.from > line.to) break;
      for (int i = 0; i < 4; ++i) {
        next[i] = std::clamp(line.start[i] + std::lerp(line.from, line.to, ratio) * line.along[i], low[i], high[i]);
      }
      if (!arrives(next)) continue;
      std::copy(next, next + 4, x);
      return true;
    }
  }
  return false;
}
