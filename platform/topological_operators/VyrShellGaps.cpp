/*
 * Decides whether a short way between two places only crosses the gaps of joined edges, and
 * measures the widest gap at the place of a vertex. Both rest on the gap that an edge's curve
 * reports.
 */
#include "VyrShellGaps.h"

#include <algorithm>
#include <cmath>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrVertex.h"

bool VyrIsAcrossGaps(const VyrListPtrVyrEdge& gaps, const VyrMathPoint& from, const VyrMathPoint& to, bool isFlat) {
  constexpr int kProbes = 4;
  // In gaps: what is as near to either face as the gap is wide belongs to it.
  constexpr double kReach = 2;
  const double length = from.DistanceTo(to);
  // Five places are tried, at 0, 1/4, 1/2, 3/4 and 1, and each may lie in the gap of another edge.
  // With a gap of 0.01 a way that is not flat may be 0.2 long, and each place must lie within 0.02
  // of the curve. Without edges the answer is false.
  for (int i = 0; i <= kProbes; ++i) {
    const VyrMathPoint place = from + (to - from) * (double(i) / kProbes);
    const bool isInOne = std::ranges::any_of(gaps, [&](const VyrEdge* edge) {
      const VyrEdgeCurve* const curve = edge->GetCurve();
      return (isFlat || length <= kVyrLongestWayAcross * curve->GetGap()) &&
             curve->EvalPoint(VyrFindFootOn(*edge, place)).DistanceTo(place) <= kReach * curve->GetGap();
    });
    if (!isInOne) return false;
  }
  return true;
}

double VyrGetGapUnder(VyrVertex* vertex, VyrBody* shell) {
  VyrListPtrVyrCell cells;
  vertex->GetLyingOnCells(shell, cells);
  double gap = 0;
  // A vertex found below stands for the cells that it bounds. Faces fail the cast to an edge and
  // add nothing.
  for (VyrCell* const cell : cells) {
    VyrListPtrVyrCell edges{cell};
    if (VyrAs<VyrVertex>(cell)) cell->GetBoundedCells(shell, edges);
    for (VyrCell* const around : edges) {
      const auto* const edge = VyrAs<VyrEdge>(around);
      if (edge && edge->GetCurve()) gap = std::max(gap, edge->GetCurve()->GetGap());
    }
  }
  return gap;
}
