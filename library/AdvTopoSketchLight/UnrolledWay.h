#pragma once
#include "VyrForward.h"
#include "VyrMathVector.h"

// The straight way between the ends of a wire that lies on a shell, as if the faces along the wire were laid out flat:
// what a geodesic beside the wire is on shells that unroll, and nearly so on others. Where they are bent too much for
// that, it is the wire itself, without a direction.
struct UnrolledWay {
  VyrMathVector direction;  // of unit length, in the face where the wire starts
  double length = 0;        // infinite for a wire that lies elsewhere
};
UnrolledWay UnrollAlong(VyrBody* shell, const VyrWire& wire);
