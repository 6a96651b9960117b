/*
 * Evaluates a piece by ratio between its ends; two chords through the middle approximate its
 * length, even when closed.
 */
#include "VyrWireImagePiece.h"

#include <cmath>

#include "VyrEdgeCurve.h"

VyrMathPoint VyrWireImagePiece::GetPoint(double ratio) const {
  return curve->EvalPoint({std::lerp(start, end, ratio), curve});
}

double VyrWireImagePiece::GetLength() const {
  const VyrMathPoint middle = GetPoint(0.5);
  return GetPoint(0).DistanceTo(middle) + middle.DistanceTo(GetPoint(1));
}
