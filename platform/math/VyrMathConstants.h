#pragma once
#include <limits>
#include <numbers>

// Angles are snapped to these very values and compared for equality later: never compute them a second way.
inline constexpr double VyrPI = std::numbers::pi;
inline constexpr double Vyr2PI = 2 * VyrPI;
inline constexpr double VyrPIBY2 = VyrPI / 2;
inline constexpr double VyrPIBY4 = VyrPI / 4;
inline constexpr double VyrINVSQRT2 = 0.70710678118654752440;
inline constexpr double VyrRadianToDegree = 57.295779513082320877;

// No bound, no distance, no limit. A finite number: it is squared, cubed and multiplied by tolerances.
inline constexpr double VyrMathInfinite = 1e30;
inline constexpr double VyrdoubleMax = std::numeric_limits<double>::max();

// Step of numerical derivatives, and the room for rounding beside it.
inline constexpr double VyrMathh1 = 1e-5;
inline constexpr double VyrMathh2 = 1e-6;
