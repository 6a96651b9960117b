/*
 * Keeps one place on an edge curve as several pairs of curve and parameter, and answers for other
 * curves by conversion. The first pair is split between a member here and the parameter of the
 * base class, the rest sit in a vector that exists only when needed. Readers gather the pairs into
 * one list; writers change such a list, adjust the uses of the curves themselves, and store it
 * back. The position always comes from the first pair.
 */
#include "VyrPointOnEdgeCurve.h"

#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoInput.h"
#include "VyrMathPoint.h"

// Needs at least one pair, because the first is read without looking at the count.
VyrPointOnEdgeCurve::VyrPointOnEdgeCurve(VyrGeoFactory* factory, VyrEdgeCurve* edgeCurve, int count,
                                         VyrCurve* const* curves, const VyrCrvParam* params)
    : VyrPointOnCurve(factory, edgeCurve, params[0]), first_(curves[0]) {
  if (count > 1) others_ = std::make_unique<std::vector<Pair>>();
  for (int i = 1; i < count; ++i) others_->push_back({curves[i], params[i]});
  for (int i = 0; i < count; ++i) AddUse(curves[i]);
}

VyrPointOnEdgeCurve::Pairs VyrPointOnEdgeCurve::GetPairs() const {
  Pairs pairs;
  if (first_) pairs.push_back({first_, param_});
  if (others_) {
    for (const Pair& pair : *others_) pairs.push_back(pair);
  }
  return pairs;
}

// Changes the stored pairs only. Whoever calls it must have added or ended the uses of the curves.
void VyrPointOnEdgeCurve::StorePairs(const Pairs& pairs) {
  first_ = pairs.empty() ? nullptr : pairs.front().curve;
  param_ = pairs.empty() ? VyrCrvParam() : pairs.front().param;
  others_ = pairs.size() < 2 ? nullptr : std::make_unique<std::vector<Pair>>(pairs.begin() + 1, pairs.end());
}

VyrEdgeCurve* VyrPointOnEdgeCurve::GetEdgeCurve() const {
  // The cast holds because the constructor and SetPairs put nothing but an edge curve there.
  return static_cast<VyrEdgeCurve*>(GetCurve());
}

void VyrPointOnEdgeCurve::GetPair(int index, VyrCurve*& curve, VyrCrvParam& param) const {
  // An index outside the pairs gives a null curve and an unset parameter.
  const bool isInside = index >= 0 && index < GetNbPairs();
  curve = isInside ? GetPairs()[index].curve : nullptr;
  param = isInside ? GetPairs()[index].param : VyrCrvParam();
}

// A parameter given on another curve of the edge curve is meant on this one.
VyrPointOnEdgeCurve::Pair VyrPointOnEdgeCurve::MakePair(const VyrEdgeCurve& edgeCurve, VyrCurve* curve,
                                                        const VyrCrvParam& param) {
  // The curve must belong to the same factory as the edge curve.
  if (!VyrIsIn(edgeCurve.GetFactory(), curve)) throw VyrKroInputError("PointOnEdgeCurveInCurve");
  const VyrCrvParam own = param.IsOnCurve(curve) ? param : edgeCurve.ConvertParam(param, curve);
  if (own.IsUnset() || !VyrIsFinite(own.GetParam())) throw VyrKroInputError("PointOnEdgeCurveInPair");
  return {curve, own};
}

void VyrPointOnEdgeCurve::SetParam(VyrCurve* curve, const VyrCrvParam& param) {
  const Pair made = MakePair(*GetEdgeCurve(), curve, param);
  Pairs pairs = GetPairs();
  // Looks for the curve by identity, so correcting a pair keeps its position in the list;
  // correcting the first one therefore moves the point.
  const auto known = std::find_if(pairs.begin(), pairs.end(), [&](const Pair& pair) { return pair.curve == curve; });
  if (known != pairs.end()) {
    *known = made;
    // The curve already has its use from this point, so only the change is noted.
    NoteChange();
  } else {
    AddUse(curve);
    pairs.push_back(made);
  }
  StorePairs(pairs);
}

void VyrPointOnEdgeCurve::SetPairs(const VyrListPtr<VyrCurve>& curves, const VyrRawColl<VyrCrvParam>& params,
                                   VyrEdgeCurve* edgeCurve) {
  if (!VyrIsIn(GetFactory(), edgeCurve)) throw VyrKroInputError("PointOnEdgeCurveInCurve");
  if (curves.Size() != params.Size()) throw VyrKroInputError("PointOnEdgeCurveInPairs");
  Pairs pairs;
  // All pairs are made and checked before anything is stored, so bad input throws with the point
  // unchanged.
  for (int i = 1; i <= curves.Size(); ++i) pairs.push_back(MakePair(*edgeCurve, curves[i], params[i]));
  // One pair at least must lead to a parameter on the edge curve itself. An empty list fails this
  // test as well, which keeps a first pair in place for GetMathPoint.
  const auto isPlace = [&](const Pair& pair) { return !edgeCurve->ConvertParam(pair.param, edgeCurve).IsUnset(); };
  if (std::none_of(pairs.begin(), pairs.end(), isPlace)) throw VyrKroInputError("PointOnEdgeCurveInPairs");
  // New uses are added before old ones end, so a curve in both lists is never without a use in
  // between. GetPairs still gives the old pairs until StorePairs runs.
  for (const Pair& pair : pairs) AddUse(pair.curve);
  for (const Pair& pair : GetPairs()) EndUse(pair.curve);
  StorePairs(pairs);
  ReplaceUse(curve_, static_cast<VyrCurve*>(edgeCurve));
}

VyrMathPoint VyrPointOnEdgeCurve::GetMathPoint() const {
  return first_->EvalPoint(param_);
}

bool VyrPointOnEdgeCurve::GetCrvParamOn(const VyrCurve* curve, VyrCrvParam& param) const {
  if (!curve) return false;
  // Tries the cheapest and most exact answer first: the first pair as stored, then any other pair
  // on this curve, and only then a conversion.
  if (first_ && param_.IsOnCurve(curve)) {
    param = param_;
    return true;
  }
  const Pairs pairs = GetPairs();
  for (const Pair& pair : pairs) {
    if (pair.param.IsOnCurve(curve)) {
      param = pair.param;
      return true;
    }
  }
  for (const Pair& pair : pairs) {
    // The first pair that converts wins, so the order of the pairs decides when several could
    // answer.
    const VyrCrvParam converted = GetEdgeCurve()->ConvertParam(pair.param, curve);
    if (converted.IsUnset()) continue;
    param = converted;
    return true;
  }
  // The curve of a face's border, which the edge curve does not know, may have been rebuilt too.
  const auto* const border = dynamic_cast<const VyrEdgeCurve*>(curve);
  for (const Pair& pair : pairs) {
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
  for (const Pair& pair : GetPairs()) children.Append(pair.curve);
}
