#pragma once
#include "VyrMathVector.h"
#include "VyrMathVector2D.h"
#include "VyrSurParam.h"

class VyrCone;

// A cone laid out flat about its apex, where straight ways over it are straight. At the apex itself U still tells a
// ruling, and vectors lie in the plane that touches the cone along that.
class VyrFlatCone {
public:
  explicit VyrFlatCone(const VyrCone& cone);

  // Where a vector at the place leads, and what another vector there has become on the way.
  VyrSurParam GoAlong(const VyrSurParam& from, const VyrMathVector& way) const;
  VyrMathVector Carry(const VyrMathVector& vector, const VyrSurParam& from, const VyrSurParam& to) const;
  // The same for a place and a way told by parameters, the way as their change for each unit of length. False when it
  // ends right in the apex.
  bool GoAlong(double length, VyrMathPoint2D& at, VyrMathVector2D& way) const;

private:
  // Along the ruling, away from the apex, and round the cone.
  struct Frame {
    VyrMathVector out, round;
  };
  Frame GetFrame(const VyrSurParam& at) const;

  const VyrCone& cone_;
  double turn_;  // as laid out, for each unit of U
  double apex_;  // where V reaches it
};
