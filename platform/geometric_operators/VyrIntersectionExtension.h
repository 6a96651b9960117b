#pragma once
#include "VyrForward.h"

// Lengthens an intersection curve in place by tracing on where its two surfaces meet. Its parameters keep their places.
// False when the intersection ends before the wanted limits; the curve then stays as it was.
bool VyrExtendIntersection(VyrIntersectionCurve* curve, const VyrCrvLimits& wanted);
