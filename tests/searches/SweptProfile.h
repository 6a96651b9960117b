#pragma once
#include <vector>

#include "Search.h"
#include "VyrForward.h"
#include "VyrMathAxis.h"

// A flat profile of lines and arcs beside an axis, which it may touch or lie on, to be moved along a line or turned.
class SweptProfile {
public:
  // In the plane of an axis: x tells how far from it, y where along it.
  struct Corner {
    double x, y;
    double bulge = 0;  // height of the arc to the next corner over its chord, as a part of that; above 0 to the right
  };
  struct Measures {
    double length = 0, area = 0;       // of the profile
    double ofSides = 0, ofInside = 0;  // their first moments about the axis
  };

  explicit SweptProfile(Dice& dice);

  // Half of them stand upright.
  static VyrMathAxis PickAxis(Dice& dice);
  // Counter-clockwise: up along the outer side, then down along the inner one.
  const std::vector<Corner>& GetCorners() const { return corners_; }
  Measures Measure() const;
  VyrBody* Make(VyrGeoFactory& factory, const VyrMathAxis& axis) const;

private:
  std::vector<Corner> corners_;
};
