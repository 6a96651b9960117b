#pragma once

// Tolerances of one factory, all derived from three numbers; lengths in millimetres, angles in radians. Always
//   small length < length tolerance < resolution < model size < infinite.
// An unusable set is refused by the constructor, so that each one that exists is consistent.
class VyrTolerance {
public:
  // Throws a VyrMathInputError for numbers that are not positive and finite, or that upset the order above.
  VyrTolerance(double resolution = 0.001, double scale = 1.0, int scaleCategory = 3);

  // Below it two points are one.
  double GetResolution() const { return resolution_; }
  double GetSquareResolution() const { return resolution_ * resolution_; }
  // Below it two lengths or coordinates are equal.
  double GetLengthTolerance() const { return resolution_ / 100; }
  double GetSquareLengthTolerance() const { return GetLengthTolerance() * GetLengthTolerance(); }
  // A shorter vector has no direction.
  double GetSmallLength() const { return 1e-8; }
  double GetSquareSmallLength() const { return GetSmallLength() * GetSmallLength(); }
  // Half edge of the model space.
  double GetModelSize() const { return 1e6 * scale_; }
  // End of unbounded geometry; marks a distance that is not set.
  double GetInfinite() const { return 10 * GetModelSize(); }

  // Two directions run the same way.
  double GetAngularTolerance() const { return 1e-4; }
  // Two angles of a sweep are equal, at the far end of the model too.
  double GetAngularEpsilon() const { return resolution_ / GetModelSize(); }
  // Above it an edge is sharp: half a degree.
  double GetSharpnessAngle() const { return 0.0087266463; }

  // On the parameters of curves, surfaces and laws.
  double GetParametricTolerance() const { return 1e-6; }
  // On ratios, cosines and relative positions near 0 or 1.
  double GetThreshold() const { return 1e-6; }
  // Times the larger of two values (plus one) they count as equal.
  double GetRelativePrecision() const { return 1e-12; }

  double GetScale() const { return scale_; }
  int GetScaleCategory() const { return scaleCategory_; }
  int GetErrorCount() const;

private:
  double resolution_, scale_;
  int scaleCategory_;
};

// The set with the default arguments, where there is no factory; ready before main.
const VyrTolerance& VyrGetDefaultTolerance();

// Reports an inconsistent set and returns; the caller reads on.
void VyrToleranceError(const VyrTolerance& set);

// Marks a tolerance that is written into the code.
constexpr double VyrHardTol(double value) {
  return value;
}
