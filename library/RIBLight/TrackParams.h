#pragma once
#include "VyrAs.h"
#include "VyrEdgeCurve.h"

// The same place on another curve of one edge curve, or on that edge curve itself. Unset when they have nothing to do
// with each other.
inline VyrCrvParam ConvertTrackParam(const VyrCrvParam& at, const VyrCurve* from, const VyrCurve* to) {
  if (!to || from == to) return at;
  VyrCrvParam converted;
  if (const auto* const curve = VyrAs<const VyrEdgeCurve>(to)) converted = curve->ConvertParam(at, to);
  const auto* const curve = VyrAs<const VyrEdgeCurve>(from);
  return converted.IsUnset() && curve ? curve->ConvertParam(at, to) : converted;
}
