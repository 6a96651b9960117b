#pragma once
#include <iosfwd>

#include "VyrForward.h"

// Parameter (u, v) on a surface: two numbers that hold over the whole surface, and the address of the surface, which is
// compared and never followed. A plain value without destruction.
class VyrSurParam {
public:
  VyrSurParam() = default;
  VyrSurParam(double u, double v, const VyrSurface* surface = nullptr) : u_(u), v_(v), surface_(surface) {}

  double GetU() const { return u_; }
  double GetV() const { return v_; }
  void SetU(double u) { u_ = u; }
  void SetV(double v) { v_ = v; }
  void GetParams(double& u, double& v) const { u = u_, v = v_; }
  void SetParams(double u, double v) { u_ = u, v_ = v; }
  // a + ratio * (b - a) in each direction, exact at 0 and 1. Nothing is unwrapped at a seam.
  void SetParam(double ratioU, double ratioV, const VyrSurParam& a, const VyrSurParam& b);

  // The surface that it belongs to, null when none was told.
  const VyrSurface* GetReference() const { return surface_; }
  // Distance in the parameter plane.
  double DistanceTo(const VyrSurParam& other) const;

private:
  double u_ = 0, v_ = 0;
  const VyrSurface* surface_ = nullptr;
};

std::ostream& operator<<(std::ostream& stream, const VyrSurParam& param);
