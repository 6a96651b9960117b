/*
 * Places a point by a curve and a parameter, and translates that parameter when another curve or a
 * surface asks for it. Edge curves do the translation between the curves they hold, and a surface
 * is reached through a pcurve lying on it. A failed query leaves the caller's parameter as it was.
 */
#include "VyrPointOnCurve.h"

#include "VyrEdgeCurve.h"
#include "VyrPCurve.h"

VyrPointOnCurve::VyrPointOnCurve(VyrGeoFactory* factory, VyrCurve* curve, const VyrCrvParam& at)
    : VyrPoint(factory), curve_(curve), param_(at) {
  AddUse(curve_);
}

VyrCrvParam VyrPointOnCurve::GetParam() const {
  VyrCrvParam param;
  // The result stays unset when the stored parameter cannot be converted.
  GetCrvParamOn(curve_, param);
  return param;
}

VyrMathPoint VyrPointOnCurve::GetMathPoint() const {
  return curve_->EvalPoint(param_);
}

bool VyrPointOnCurve::GetCrvParamOn(const VyrCurve* curve, VyrCrvParam& param) const {
  if (!curve) return false;
  VyrCrvParam found = param_;
  // The same curve can still need a conversion, when the stored parameter no longer counts as
  // lying on it.
  if (curve != curve_ || !param_.IsOnCurve(curve)) {
    // Either of the two may be an edge curve that holds the other one.
    const auto* edgeCurve = dynamic_cast<const VyrEdgeCurve*>(curve_);
    if (!edgeCurve) edgeCurve = dynamic_cast<const VyrEdgeCurve*>(curve);
    found = edgeCurve ? edgeCurve->ConvertParam(param_, curve) : VyrCrvParam();
  }
  if (found.IsUnset()) return false;
  param = found;
  return true;
}

bool VyrPointOnCurve::GetSurParamOn(const VyrSurface* surface, VyrSurParam& param) const {
  if (!surface) return false;
  const auto* edgeCurve = dynamic_cast<const VyrEdgeCurve*>(curve_);
  // Without an edge curve, the point's own curve must be the pcurve.
  const auto* pcurve = edgeCurve ? edgeCurve->GetPCurve(surface) : dynamic_cast<const VyrPCurve*>(curve_);
  VyrCrvParam at;
  if (!pcurve || pcurve->GetSurface() != surface || !GetCrvParamOn(pcurve, at)) return false;
  param = pcurve->EvalSurParam(at);
  return true;
}

void VyrPointOnCurve::GetChildren(VyrListPtrVyrGeometry& children, int) const {
  children.Append(curve_);
}
