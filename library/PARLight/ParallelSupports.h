#pragma once

// Supports of a nuplet of a parallel.
inline constexpr int kWire = 1, kShell = 2;

// Type of the connect tool that makes parallels.
inline constexpr int kParallelConnectTool = 12;

// Up to this type a distance tool takes the side from the face beneath the guide; later ones know the faces themselves.
inline constexpr short kLastTypeOnShell = 4;
