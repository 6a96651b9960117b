#pragma once
#include "VyrForward.h"

// First derivative along the curve's own sense; false when it vanishes. Tolerant: the next derivative that does not
// vanish then gives the direction.
bool TangentToCurve(VyrCurve* curve, const VyrCrvParam& at, VyrMathVector& tangent, bool tolerant = false);
