#pragma once
#include <string>
#include <vector>

#include "VyrForward.h"

// One surface of every kind, in general position and of the size of a hand, for tests and benchmarks.
struct SurfaceSample {
  std::string name;
  VyrSurface* surface;
};
std::vector<SurfaceSample> MakeSurfaceSamples(VyrGeoFactory& factory);

// Cubic surface over [0, size] x [0, size] that waves with that height; n by n spans.
VyrNurbsSurface* MakeWavySurface(VyrGeoFactory& factory, int spans = 4, double size = 100, double height = 5);
// Rational sphere patch: the eighth between the three axes, closed in one point.
VyrNurbsSurface* MakeRationalOctant(VyrGeoFactory& factory, double radius);
