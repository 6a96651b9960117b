#pragma once
#include "VyrForward.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"

// What a taut string reaches that is unwound from the border of a plane face, as from the foot of a boss on a floor:
// the places as far from a corner, along the shell, that no straight way leads to. The arc begins straight ahead of the
// corner, which lies on the border, and ends on the border, where the whole string lies along it.
struct UnwoundArc {
  VyrFace* face;
  VyrMathPoint corner;
  VyrMathVector ahead;  // of length 1, along the border
  double length;

  // In a new body; reversed it comes from the border. Null where the border does not lead round something, or the face
  // does not hold the arc.
  VyrBody* Make(VyrBody* shell, VyrTopData& topData, bool isReversed) const;
};
