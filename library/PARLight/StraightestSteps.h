#pragma once
#include <optional>
#include <vector>

#include "VyrMathVector2D.h"
#include "VyrSurface.h"

// Follows straightest lines over a bent surface, step by step. Where the derivatives of the surface jump, as at the
// knots of a spline, a step is made in parts: what leads over such a place as if it were smooth ends too far or too
// near.
class StraightestSteps {
public:
  // The lines keep to these parameters, or near them.
  StraightestSteps(const VyrSurface& surface, const VyrMathPoint2D& low, const VyrMathPoint2D& high);

  // A fraction of the least radius on the way. A way is the change of the parameters for each unit of length.
  double FindLength(const VyrMathPoint2D& at, const VyrMathVector2D& way) const;
  // Back with a negative length.
  void Go(VyrMathPoint2D& at, VyrMathVector2D& way, double length) const;

private:
  struct Place {
    double at[2], way[2];
  };
  // Of the surface, within which no derivative jumps.
  struct Part {
    double low[2], high[2];
  };
  struct Exit {
    int direction;
    double side, ratio;  // the parameter there, and how far on the way it lies, nearly
  };
  double FindLength(const Part& part, const Place& place) const;
  Part FindPart(const Place& from, double length) const;
  static std::optional<Exit> FindExit(const Part& part, const Place& from, const Place& to);
  double GoUpTo(const Exit& exit, const Part& part, Place& place, double length) const;
  Place GoWithin(const Part& part, const Place& from, double length) const;
  VyrSurDerivatives EvalWithin(const Part& part, const Place& place) const;
  Place EvalChange(const Part& part, const Place& place) const;

  const VyrSurface& surface_;
  std::vector<double> breaks_[2];
};
