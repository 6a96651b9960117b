#pragma once

// How fine a tessellation is: largest chord deviation, edge length and turn of tangents or normals in radians.
// VyrMathInfinite means no limit. The step holds on planar faces too.
class VyrTessSettings {
public:
  // Throws a VyrMathInputError for a limit that is not positive.
  VyrTessSettings(double sag, double step, double maxAngle, int = 0, int = 2, int = 3, const char* = "");

  // A finer sag along the edges than inside the faces.
  void SetSag1D(double sag);
  double GetSag() const { return sag_; }
  double GetSag1D() const { return sag1D_; }
  double GetStep() const { return step_; }
  double GetMaxAngle() const { return maxAngle_; }
  // Range to which callers bring the angle: half a degree to 60 degrees.
  static double GetDefaultMaxAngleMin();
  static double GetDefaultMaxAngleMax();

private:
  double sag_, sag1D_, step_, maxAngle_;
};
