#pragma once
#include <vector>

#include "VyrAs.h"
#include "VyrEdgeCurve.h"
#include "VyrTopRibGeoNuplet.h"

// The same place on another curve of one edge curve, or on that edge curve itself. Unset when they have nothing to do
// with each other.
inline VyrCrvParam ConvertTrackParam(const VyrCrvParam& at, const VyrCurve* from, const VyrCurve* to) {
  if (!to || from == to) return at;
  VyrCrvParam converted;
  if (const auto* const curve = VyrAs<const VyrEdgeCurve>(to)) converted = curve->ConvertParam(at, to);
  const auto* const curve = VyrAs<const VyrEdgeCurve>(from);
  return converted.IsUnset() && curve ? curve->ConvertParam(at, to) : converted;
}

// The solution to which this one is chained on a side of its nuplet.
inline VyrTopRibGeoNuplet* GetNeighbour(VyrTopRibGeoNuplet& solution, int side) {
  int backSide = 0;
  return solution.GetCommonTrackOrientation() == side ? solution.GetEndLink(backSide) : solution.GetStartLink(backSide);
}

// Where a solution closes, a point has two places on its track: the first and the last one. True when these are the
// places that were found on the curve; then the one at which a nuplet has this side comes first.
bool PutEndFirst(VyrTopRibGeoNuplet& solution, int side, int support, const VyrCurve& curve,
                 std::vector<VyrCrvParam>& found, double tolerance);
