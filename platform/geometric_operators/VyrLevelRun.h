#pragma once
#include <vector>

// Where a curve stays within the resolution of a surface, or a surface of another one along a valley, the two run
// together, or they only pass each other: at a small angle, or in a touch of up to the sixth order.

// Into so many equal steps a stretch is parted to tell which.
constexpr int kVyrLevelSteps = 24;

// Whether the heights at the ends of these steps, with their signs, stay the same for longer than a touch would.
bool VyrRunsLevel(std::vector<double> heights, double resolution);
