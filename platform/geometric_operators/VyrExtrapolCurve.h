#pragma once
#include "VyrCrvParam.h"
#include "VyrGeoOperator.h"

// Lengthens a curve in place with the curvature that it has at its end: the same object, its limits grown, old
// parameters keep their points. An error leaves the curve as it was.
class VyrExtrapolCurve : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrExtrapolCurve, VyrGeoOperator)
  // The new end lies beyond `from` by at least the length, as a parameter difference and as a way in space; direction
  // -1 low end, 1 high end.
  VyrExtrapolCurve(VyrGeoFactory* factory, VyrCurve* curve, const VyrCrvParam& from, double length, int direction,
                   VyrSoftwareConfiguration* configuration);
  int Run() override;
  // Where the curve cannot grow so far it grows as far as it can: a circle up to its own start. False when it stays as
  // it was.
  bool RunAsFarAsItGoes();
  // The curve that was given.
  VyrCurve* GetCurve() const { return curve_; }

private:
  VyrCurve* curve_;
  VyrCrvParam from_;
  double length_;
  int direction_;
};
