#pragma once
#include <string>
#include <utility>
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
// The rectangle from one corner to the other of a bonnet over [0, length] x [0, width], which rises by 0.12 at its
// border. Panels beside one another go on smoothly; the lower corner's z lifts all.
VyrNurbsSurface* MakeBonnetPanel(VyrGeoFactory& factory, double length, double width, const VyrMathPoint& from,
                                 const VyrMathPoint& to);
// A meridian turned about an axis, as other systems write cylinders, cones, balls and rings: its poles are distances
// from the axis and heights, of one line or of arcs of a quarter turn.
VyrNurbsSurface* MakeTurnedSpline(VyrGeoFactory& factory, const VyrMathAxis& axis,
                                  const std::vector<std::pair<double, double>>& meridian);
// Rational sphere patch: the eighth between the three axes, closed in one point.
VyrNurbsSurface* MakeRationalOctant(VyrGeoFactory& factory, double radius);
