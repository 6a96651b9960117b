#pragma once

// Supports of a nuplet of a parallel.
inline constexpr int kWire = 1, kShell = 2;
