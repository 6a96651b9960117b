#pragma once

// Affine map of a parameter.
class VyrMathTransformation1D {
public:
  // Takes q1 to r1 and q2 to r2. Equal q throw a VyrMathInputError.
  VyrMathTransformation1D(double q1 = 0, double r1 = 0, double q2 = 1, double r2 = 1);
  double operator*(double parameter) const { return r1_ + (parameter - q1_) * slope_; }

private:
  double q1_, r1_, slope_;
};
