#pragma once
#include <utility>

#include "VyrCrvParam.h"
#include "VyrForward.h"
#include "VyrMathPoint.h"
#include "VyrSurParam.h"

// Where two cells or bodies are nearest, in the order in which they were given.
struct VyrNearestPlaces {
  struct Place {
    VyrMathPoint point;
    VyrCell* support = nullptr;  // the lowest cell that carries the point
    // Where the point lies on the curve or surface of the measured cell; neither for a vertex.
    VyrEdgeCurve* curve = nullptr;
    VyrCrvParam onCurve = {};
    VyrSurface* surface = nullptr;
    VyrSurParam onSurface = {};

    // A new point in the factory, the caller's.
    VyrPoint* CreatePoint(VyrGeoFactory& factory) const;
  };

  double distance = -1.0;  // nothing within the bound
  // Without a support where one lies inside the other: no single place is nearest there.
  Place places[2];

  bool IsFound() const { return distance >= 0.0; }
  void Exchange() { std::swap(places[0], places[1]); }
  // Keeps the nearer of the two.
  void Improve(const VyrNearestPlaces& other) {
    if (other.IsFound() && (!IsFound() || other.distance < distance)) *this = other;
  }
};
