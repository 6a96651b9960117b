#pragma once

// How two faces meet along an edge.
class VyrTopSharpness {
public:
  short sharpness = 0;    // 1 sharp, 2 smooth, 0 undetermined
  short convexity = 0;    // 1 convex, -1 concave, 0 none
  short orientation = 0;  // 1 or -1: whether the second face goes on with the side of the first
};
