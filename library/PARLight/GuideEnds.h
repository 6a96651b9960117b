#pragma once
#include <optional>

#include "VyrForward.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"

// Where a guide ends at the corner, and how it goes there.
struct GuideEnd {
  // Side 0 is the end of the first guide, side 1 the start of the second.
  GuideEnd(const VyrBody* guide, int side);

  VyrWire* wire;
  VyrVertex* vertex = nullptr;
  VyrMathPoint place;
  VyrMathVector tangent;
  bool isFound = false;
};

// Where both guides would meet if they went straight on over the gap between them; nothing when they run side by side.
std::optional<VyrMathPoint> FindCorner(const GuideEnd (&ends)[2]);
