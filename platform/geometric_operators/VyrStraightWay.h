#pragma once
#include <array>

class VyrSurface;

// The geodesics of spheres and cones in closed form: great circles, and straight lines of the cone laid out flat. They
// stay exact however near they pass a pole or an apex, where the parameters change faster than any step can follow.
class VyrStraightWay {
public:
  // U, V and their change for each unit of length.
  using State = std::array<double, 4>;

  explicit VyrStraightWay(const VyrSurface& surface);
  // False for any other surface.
  bool IsKnown() const { return kind_ != kOther; }
  // So far on, less than half round a sphere. False when that ends exactly in a pole or an apex.
  bool GoOn(const State& from, double length, State& to) const;

private:
  bool GoOnSphere(const State& from, double length, State& to) const;
  bool GoOnCone(const State& from, double length, State& to) const;

  enum { kOther, kSphere, kCone } kind_ = kOther;
  double radius_ = 0;
  double apex_ = 0, turn_ = 0;  // V there, and the angle of the cone laid out flat for each unit of U
};
