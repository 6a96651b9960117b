#pragma once
#include "VyrForward.h"

// Lengthens an intersection curve and its p-curves in place, by tracing on where its two surfaces meet. Their
// parameters keep their places. False when the intersection ends before the wanted limits; the curve may have grown on
// the way.
bool VyrExtendIntersection(VyrIntersectionCurve* curve, const VyrCrvLimits& wanted);
