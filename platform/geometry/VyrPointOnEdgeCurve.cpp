#include "VyrPointOnEdgeCurve.h"

#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrMathPoint.h"

VyrPointOnEdgeCurve::VyrPointOnEdgeCurve(VyrGeoFactory* factory, VyrEdgeCurve* edgeCurve, int count,
                                         VyrCurve* const* curves, const VyrCrvParam* params)
    : VyrPointOnCurve(factory, edgeCurve, VyrCrvParam()) {
  for (int i = 0; i < count; ++i) {
    pairs_.push_back({curves[i], params[i]});
    AddUse(curves[i]);
  }
}

VyrEdgeCurve* VyrPointOnEdgeCurve::GetEdgeCurve() const {
  return static_cast<VyrEdgeCurve*>(GetCurve());
}

VyrCrvParam VyrPointOnEdgeCurve::GetParam() const {
  VyrCrvParam param;
  GetCrvParamOn(GetCurve(), param);
  return param;
}

void VyrPointOnEdgeCurve::GetPair(int index, VyrCurve*& curve, VyrCrvParam& param) const {
  const bool isInside = index >= 0 && index < GetNbPairs();
  curve = isInside ? pairs_[index].curve : nullptr;
  param = isInside ? pairs_[index].param : VyrCrvParam();
}

void VyrPointOnEdgeCurve::SetParam(VyrCurve* curve, const VyrCrvParam& param) {
  if (!curve || param.IsUnset() || !param.IsOnCurve(curve)) throw VyrKroInputError("PointOnEdgeCurveInPair");
  for (Pair& pair : pairs_) {
    if (pair.curve != curve) continue;
    pair.param = param;
    return;
  }
  AddUse(curve);
  pairs_.push_back({curve, param});
}

void VyrPointOnEdgeCurve::SetPairs(const VyrListPtr<VyrCurve>& curves, const VyrRawColl<VyrCrvParam>& params,
                                   VyrEdgeCurve* edgeCurve) {
  if (!edgeCurve || curves.Size() == 0 || curves.Size() != params.Size()) {
    throw VyrKroInputError("PointOnEdgeCurveInPairs");
  }
  std::vector<Pair> pairs;
  for (int i = 1; i <= curves.Size(); ++i) {
    if (!curves[i] || params[i].IsUnset() || !params[i].IsOnCurve(curves[i])) {
      throw VyrKroInputError("PointOnEdgeCurveInPair");
    }
    pairs.push_back({curves[i], params[i]});
  }
  for (const Pair& pair : pairs) AddUse(pair.curve);
  for (const Pair& pair : pairs_) EndUse(pair.curve);
  pairs_ = std::move(pairs);
  VyrCurve* const newCurve = edgeCurve;
  ReplaceUse(curve_, newCurve);
}

VyrMathPoint VyrPointOnEdgeCurve::GetMathPoint() const {
  return pairs_.front().curve->EvalPoint(pairs_.front().param);
}

bool VyrPointOnEdgeCurve::GetCrvParamOn(const VyrCurve* curve, VyrCrvParam& param) const {
  if (!curve) return false;
  for (const Pair& pair : pairs_) {
    if (pair.curve == curve || pair.param.IsOnCurve(curve)) {
      param = pair.param;
      return true;
    }
  }
  for (const Pair& pair : pairs_) {
    const VyrCrvParam converted = GetEdgeCurve()->ConvertParam(pair.param, curve);
    if (converted.IsUnset()) continue;
    param = converted;
    return true;
  }
  return false;
}

void VyrPointOnEdgeCurve::GetChildren(VyrListPtrVyrGeometry& children, int mask) const {
  VyrPointOnCurve::GetChildren(children, mask);
  for (const Pair& pair : pairs_) children.Append(pair.curve);
}
