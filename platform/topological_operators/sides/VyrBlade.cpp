/*
 * Sorts the faces around an edge by the angle at which they leave it, like blades around an axis.
 * Each blade keeps a direction into its face and one a quarter turn further. Where angles are too
 * close to tell, the faces are followed inwards until they part.
 */
#include "VyrBlade.h"

#include <algorithm>
#include <cmath>

#include "VyrEdgeOnSurface.h"
#include "VyrMathConstants.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrBlade::VyrBlade(int number, short edgeSide, const VyrSurface& on, const VyrSurParam& place,
                   const VyrMathVector& normal, const VyrMathVector& along)
    : face(number),
      side(edgeSide),
      angle(0),
      surface(&on),
      at(place),
      inwards((normal ^ along) * edgeSide),
      turn(along ^ inwards) {}

VyrMathPoint VyrBlade::StepInside(double length) const {
  return surface->EvalPoint(VyrStepOnSurface(surface, at, inwards * length));
}

double VyrBlade::MeasureParting(const VyrBlade& other, double step) const {
  // The offset at the edge itself is taken off, so that only the parting on the way inwards
  // counts.
  const VyrMathVector atEdge = other.StepInside(0) - StepInside(0);
  return (other.StepInside(step) - StepInside(step) - atEdge) * turn;
}

bool VyrBlade::RunsBeside(const VyrBlade& other, double reach, double gap) const {
  return std::abs(MeasureParting(other, reach)) <= gap;
}

bool VyrBlade::CurvesBefore(const VyrBlade& a, const VyrBlade& b, double reach) {
  const double resolution = a.surface->GetTolerance().GetResolution();
  double apart = 0;
  // Steps double until the parting exceeds the resolution, so the place nearest to the edge that
  // tells decides.
  for (double step = std::min(10 * resolution, reach); step <= reach; step *= 2) {
    apart = a.MeasureParting(b, step);
    if (std::abs(apart) > resolution) break;
  }
  // Of a face that is there twice the first one lies on the side of its normal, at whichever edge that is asked.
  constexpr double kRounding = 0.01;
  if (std::abs(apart) <= kRounding * resolution) return (a.face < b.face) == ((a.face < b.face ? a : b).side == -1);
  return apart > 0;
}

void VyrBlade::Sort(std::vector<VyrBlade>& blades, double reach) {
  if (blades.empty()) return;
  const VyrMathVector zero = blades.front().inwards, quarter = blades.front().turn;
  for (VyrBlade& blade : blades) {
    blade.angle = std::atan2(blade.inwards * quarter, blade.inwards * zero);
    // Just before a full turn is as good as just behind its start.
    if (blade.angle < -kSameAngle) blade.angle += Vyr2PI;
  }
  std::ranges::stable_sort(blades, {}, &VyrBlade::angle);
  for (std::size_t i = 1; i < blades.size(); ++i) {
    // Only neighbours of nearly equal angle may change places, so the order by angle stays.
    for (std::size_t k = i; k > 0 && blades[k].angle - blades[k - 1].angle < kSameAngle; --k) {
      if (!CurvesBefore(blades[k], blades[k - 1], reach)) break;
      std::swap(blades[k], blades[k - 1]);
    }
  }
}
