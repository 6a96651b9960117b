#pragma once
#include <vector>

#include "VyrMathVector2D.h"

// Parallel of a polyline in the plane. It never comes nearer to the polyline than the distance, so it may be in several
// pieces or empty.
struct VyrPolylineOffset {
  struct Segment {
    VyrMathPoint2D start, end;
    int source;  // segment of the polyline, from 0, that it runs along or, at a corner, that ends there
  };
  // Segments follow one another; a closed piece ends where it starts.
  using Piece = std::vector<Segment>;

  // To the left for a positive distance. Rounded corners leave their arcs by no more than the deviation.
  static std::vector<Piece> Compute(const std::vector<VyrMathPoint2D>& points, bool isClosed, double distance,
                                    bool isRounded, double deviation);
};
