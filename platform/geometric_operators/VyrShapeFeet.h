#pragma once
#include <optional>
#include <vector>

#include "VyrGeoView.h"

// Parameters of a shape at which the way to a point is square to it. Limits do not count: the place may lie beyond
// them.
struct VyrShapeFoot {
  double at[2] = {0, 0};
  // Whole turns lead to the same place; 0 where nothing closes.
  double turn[2] = {0, 0};
  // The point stands in the centre: all places in that direction are as far from it.
  bool isRound[2] = {false, false};
};

// What views of planes, round surfaces and circles offer besides: all feet of a point in closed form.
class VyrShapeFeet {
public:
  virtual std::vector<VyrShapeFoot> FindFeet(const VyrMathPoint& point) const = 0;
  // How far along a line through the point it crosses the shape, or comes nearest to it for a while. Limits do not
  // count here, either. Nothing for shapes that know no closed form.
  virtual std::optional<std::vector<double>> FindOnLine(const VyrMathPoint&, const VyrMathVector&) const {
    return std::nullopt;
  }

protected:
  ~VyrShapeFeet() = default;
};

// The feet in the range of an input. Where the point stands in the centre, and the exact ones lie beyond the range, the
// places in the range that are as near as they. False when the input has no closed form.
struct VyrFootInRange {
  double at[2] = {0, 0};
  bool isRound = false;
};
bool VyrFindFeetInRange(const VyrGeoView& input, const VyrMathPoint& point, std::vector<VyrFootInRange>& feet);
