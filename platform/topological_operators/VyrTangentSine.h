#pragma once

// Below this sine a direction lies in a tangent plane, and two faces touch.
inline constexpr double kVyrTangentSine = 1e-4;
