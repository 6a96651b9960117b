#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"

// Base of the coupling along an edge curve whose curves lie apart.
class VyrCouplingRibbon : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrCouplingRibbon, VyrKroVirtual)
  // Index 1 and 2 the supports, 0 the result.
  void SetLimits(VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end, int index);
  void SetPosageMode(bool on);
  virtual int Run() = 0;
  // Only when a coupling exists may its results be read.
  bool GetCoupling();
  // Curve along which the parallel crosses the gap, and its ends.
  VyrEdgeCurve* GetEdgeCurve(VyrPointOnEdgeCurve*& a, VyrPointOnEdgeCurve*& b);
};
