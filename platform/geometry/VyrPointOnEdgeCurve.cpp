#include "VyrPointOnEdgeCurve.h"

#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoInput.h"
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

void VyrPointOnEdgeCurve::GetPair(int index, VyrCurve*& curve, VyrCrvParam& param) const {
  const bool isInside = index >= 0 && index < GetNbPairs();
  curve = isInside ? pairs_[index].curve : nullptr;
  param = isInside ? pairs_[index].param : VyrCrvParam();
}

// A parameter given on another curve of the edge curve is meant on this one.
VyrPointOnEdgeCurve::Pair VyrPointOnEdgeCurve::MakePair(const VyrEdgeCurve& edgeCurve, VyrCurve* curve,
                                                        const VyrCrvParam& param) {
  if (!VyrIsIn(edgeCurve.GetFactory(), curve)) throw VyrKroInputError("PointOnEdgeCurveInCurve");
  const VyrCrvParam own = param.IsOnCurve(curve) ? param : edgeCurve.ConvertParam(param, curve);
  if (own.IsUnset() || !VyrIsFinite(own.GetParam())) throw VyrKroInputError("PointOnEdgeCurveInPair");
  return {curve, own};
}

void VyrPointOnEdgeCurve::SetParam(VyrCurve* curve, const VyrCrvParam& param) {
  const Pair made = MakePair(*GetEdgeCurve(), curve, param);
  const auto known = std::find_if(pairs_.begin(), pairs_.end(), [&](const Pair& pair) { return pair.curve == curve; });
  if (known != pairs_.end()) {
    *known = made;
    NoteChange();
  } else {
    AddUse(curve);
    pairs_.push_back(made);
  }
}

void VyrPointOnEdgeCurve::SetPairs(const VyrListPtr<VyrCurve>& curves, const VyrRawColl<VyrCrvParam>& params,
                                   VyrEdgeCurve* edgeCurve) {
  if (!VyrIsIn(GetFactory(), edgeCurve)) throw VyrKroInputError("PointOnEdgeCurveInCurve");
  if (curves.Size() != params.Size()) throw VyrKroInputError("PointOnEdgeCurveInPairs");
  std::vector<Pair> pairs;
  for (int i = 1; i <= curves.Size(); ++i) pairs.push_back(MakePair(*edgeCurve, curves[i], params[i]));
  const auto isPlace = [&](const Pair& pair) { return !edgeCurve->ConvertParam(pair.param, edgeCurve).IsUnset(); };
  if (std::none_of(pairs.begin(), pairs.end(), isPlace)) throw VyrKroInputError("PointOnEdgeCurveInPairs");
  for (const Pair& pair : pairs) AddUse(pair.curve);
  for (const Pair& pair : pairs_) EndUse(pair.curve);
  pairs_ = std::move(pairs);
  ReplaceUse(curve_, static_cast<VyrCurve*>(edgeCurve));
}

VyrMathPoint VyrPointOnEdgeCurve::GetMathPoint() const {
  return pairs_.front().curve->EvalPoint(pairs_.front().param);
}

bool VyrPointOnEdgeCurve::GetCrvParamOn(const VyrCurve* curve, VyrCrvParam& param) const {
  if (!curve) return false;
  for (const Pair& pair : pairs_) {
    if (pair.param.IsOnCurve(curve)) {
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
  // The curve of a face's border, which the edge curve does not know, may have been rebuilt too.
  const auto* const border = dynamic_cast<const VyrEdgeCurve*>(curve);
  for (const Pair& pair : pairs_) {
    const VyrCrvParam converted =
        border && pair.curve == curve ? border->ConvertParam(pair.param, curve) : VyrCrvParam();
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
