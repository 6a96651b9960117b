#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"

// Base of the coupling along an edge curve whose curves lie apart.
class VyrCouplingRibbon : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrCouplingRibbon, VyrKroVirtual)
  ~VyrCouplingRibbon() override;

  // Index 1 and 2 the supports, 0 the result.
  void SetLimits(VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end, int index);
  // There is no other mode than that with it off.
  void SetPosageMode(bool on);
  virtual int Run() = 0;
  // Only when a coupling exists may its results be read.
  bool GetCoupling() const { return start_ && end_; }
  // Curve along which the parallel crosses the gap, and its ends, which go with the coupling.
  VyrEdgeCurve* GetEdgeCurve(VyrPointOnEdgeCurve*& a, VyrPointOnEdgeCurve*& b) const;

protected:
  struct Stretch {
    VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  };

  VyrCouplingRibbon(VyrGeoFactory* factory, VyrEdgeCurve* edgeCurve) : factory_(factory), edgeCurve_(edgeCurve) {}
  const Stretch& GetLimits(int index) const { return limits_[index]; }
  // The curve's range between two points on it; all of it when they are missing or not on the curve.
  static VyrCrvLimits GetLimitsOn(VyrCurve& curve, const Stretch& stretch);
  // A null parameter for no such end.
  void SetEnds(VyrCurve* on1, const VyrCrvParam& start, VyrCurve* on2, const VyrCrvParam& end);
  const VyrEdgeCurve& GetRolling() const { return *edgeCurve_; }
  VyrPointOnEdgeCurve* GetStart() const { return start_; }
  VyrPointOnEdgeCurve* GetEnd() const { return end_; }

private:
  VyrCouplingRibbon(const VyrCouplingRibbon&) = delete;
  VyrCouplingRibbon& operator=(const VyrCouplingRibbon&) = delete;
  VyrPointOnEdgeCurve* MakePoint(VyrCurve* on, const VyrCrvParam& at) const;

  VyrGeoFactory* factory_;
  VyrEdgeCurve* edgeCurve_;
  Stretch limits_[3];
  VyrPointOnEdgeCurve *start_ = nullptr, *end_ = nullptr;
};
