/*
 * Compares every point of one vertex with those of the other and keeps the least distance, or -1
 * when there is nothing to compare.
 */
#include "VyrVertexPointsMinDistance.h"

#include "VyrMathPoint.h"
#include "VyrPoint.h"
#include "VyrVertex.h"

void VyrVertexPointsMinDistance(VyrVertex* first, VyrVertex* second, double& distance, int& samePoint) {
  distance = -1.0;
  samePoint = 0;
  const VyrPoint* const points = first ? first->GetPoint() : nullptr;
  const VyrPoint* const others = second ? second->GetPoint() : nullptr;
  if (!points || !others) return;
  for (int i = 1; i <= points->GetNbPoints(); ++i) {
    for (int j = 1; j <= others->GetNbPoints(); ++j) {
      const VyrPoint *const point = points->GetPoint(i), *const other = others->GetPoint(j);
      // Sharing the point object itself ends the search. Distinct points in one place give
      // distance 0 but leave samePoint at 0.
      if (point == other) {
        distance = 0.0;
        samePoint = 1;
        return;
      }
      const double now = point->GetMathPoint().DistanceTo(other->GetMathPoint());
      if (distance < 0 || now < distance) distance = now;
    }
  }
}
