#pragma once
#include <algorithm>
#include <cmath>
#include <vector>

#include "VyrGeoRange.h"
#include "VyrMathBox.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"

// Place of an input with its exact derivatives: d along each parameter, dd in the order uu, uv, vv. A curve fills the
// first of each, a point none.
struct VyrGeoJet {
  VyrMathPoint point;
  VyrMathVector d[2];
  VyrMathVector dd[3];
};

// What the engines see of an input: a function of 0, 1 or 2 parameters (a point, a curve, a surface) into space, with
// the range in which solutions count. It follows wrappers down to the geometry, but its parameters are those of the
// object that was given. A view reads its input when it is made: after an extension a new one is needed.
class VyrGeoView {
public:
  virtual ~VyrGeoView() = default;

  int GetDimension() const { return dimension_; }
  const VyrGeoRange& GetRange() const { return range_; }
  // Length of one turn in a direction that closes smoothly, 0 in any other.
  double GetPeriod(int direction) const { return period_[direction]; }
  // The range is a whole turn: its two ends are one place and no border.
  bool IsWholeTurn(int direction) const {
    return period_[direction] > 0 && range_.Size(direction) >= period_[direction] * (1 - 1e-12);
  }
  // Rising parameters strictly inside the range at which a first or second derivative jumps; and those of them where
  // already the first one does.
  const std::vector<double>& GetBreaks(int direction) const { return breaks_[direction]; }
  const std::vector<double>& GetCorners(int direction) const { return corners_[direction]; }
  // A curve that runs straight on at one speed.
  bool IsStraight() const { return isStraight_; }

  // Order 0 fills the point, 1 the first derivatives too, 2 all. Goes on beyond the range.
  virtual void Eval(const double* at, int order, VyrGeoJet& jet) const = 0;
  // For a range without a break inside.
  virtual VyrGeoBounds GetBounds(const VyrGeoRange& range) const = 0;
  // A box that surely holds the part, breaks or not. False when only smaller parts have one.
  virtual bool GetBox(const VyrGeoRange&, VyrMathBox&) const { return false; }

  VyrMathPoint EvalPoint(const double* at) const {
    VyrGeoJet jet;
    Eval(at, 0, jet);
    return jet.point;
  }

  // Brings a place into the range that is off it by rounding, or by whole turns in a closed direction.
  void MoveIntoRange(double* at) const {
    for (int k = 0; k < dimension_; ++k) {
      const double low = range_.low[k], high = range_.high[k];
      if (IsWholeTurn(k) && (at[k] < low || at[k] > high)) at[k] -= period_[k] * std::floor((at[k] - low) / period_[k]);
      at[k] = std::clamp(at[k], low, high);
    }
  }

protected:
  explicit VyrGeoView(int dimension) : dimension_(dimension) {}

  int dimension_;
  VyrGeoRange range_;
  double period_[2] = {0, 0};
  std::vector<double> breaks_[2], corners_[2];
  bool isStraight_ = false;
};
