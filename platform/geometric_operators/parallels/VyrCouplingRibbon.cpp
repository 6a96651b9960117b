/*
 * Holds what couplings along an edge share: the limits given by the caller and the two end points
 * of the result. The points are made through the factory and belong to this object, which removes
 * them when SetEnds replaces them or the object goes.
 */
#include "VyrCouplingRibbon.h"

#include "VyrCrvLimits.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrPointOnEdgeCurve.h"

VyrCouplingRibbon::~VyrCouplingRibbon() {
  SetEnds(nullptr, {}, nullptr, {});
}

void VyrCouplingRibbon::SetLimits(VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end, int index) {
  if (index < 0 || index > 2) throw VyrKroInputError("GeoOpInputNumber_ERR_105");
  limits_[index] = {start, end};
}

void VyrCouplingRibbon::SetPosageMode(bool on) {
  if (on) VyrThrowNotImplemented();
}

// Both points are written even when the returned edge is null. They stay owned here, so they last
// only until the next SetEnds.
VyrEdgeCurve* VyrCouplingRibbon::GetEdgeCurve(VyrPointOnEdgeCurve*& a, VyrPointOnEdgeCurve*& b) const {
  a = start_;
  b = end_;
  return GetCoupling() ? edgeCurve_ : nullptr;
}

VyrCrvLimits VyrCouplingRibbon::GetLimitsOn(VyrCurve& curve, const Stretch& stretch) {
  VyrCrvParam start, end;
  // A missing point, one not on this curve, or two equal parameters give the whole curve.
  const bool known = stretch.start && stretch.end && stretch.start->GetCrvParamOn(&curve, start) &&
                     stretch.end->GetCrvParamOn(&curve, end) && !(start == end);
  return known ? VyrCrvLimits(start, end) : curve.GetLimits();
}

void VyrCouplingRibbon::SetEnds(VyrCurve* on1, const VyrCrvParam& start, VyrCurve* on2, const VyrCrvParam& end) {
  for (VyrPointOnEdgeCurve* const old : {start_, end_}) {
    if (old) factory_->Remove(old, 0);
  }
  start_ = MakePoint(on1, start);
  end_ = MakePoint(on2, end);
}

VyrPointOnEdgeCurve* VyrCouplingRibbon::MakePoint(VyrCurve* on, const VyrCrvParam& at) const {
  return at.IsUnset() ? nullptr : factory_->CreatePointOnEdgeCurve(edgeCurve_, on, at);
}
