/*
 * Judges whether a curve is fit for use and keeps what it finds as two lists, errors and warnings.
 * Run fills both: a plain curve is looked at directly, an edge curve through each of its single
 * curves and then for the gap between them. Setters only mark the result as stale, and the
 * counting methods call Run when it is, so settings may change in any order before a result is
 * asked for. The tangent diagnostic stands apart: it compares surface normals along an edge curve
 * and neither reads nor changes the lists.
 */
#include "VyrCheckCurve.h"

#include "VyrAs.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveIterator.h"
#include "VyrEdgeCurveQuality.h"
#include "VyrErrors.h"
#include "VyrFindGreatest.h"
#include "VyrIsMissing.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {
// kCorner goes only into the warnings; the other three are errors.
enum Flaw : int { kJump = 16, kTurnsBack = 17, kApart = 18, kCorner = 19 };
}

struct VyrCheckCurve::Data {
  VyrCurve* curve;
  VyrCrvLimits limits;
  // `done` means that both lists match the present settings: Run sets it, and whatever alters a
  // setting must clear it.
  bool onlyErrors = false, checksGap = true, done = false;
  std::vector<VyrGeoObIntError> errors, warnings;

  VyrEdgeCurve* GetEdgeCurve() const { return VyrAs<VyrEdgeCurve>(curve); }
  void Look(const VyrCurve& single, double low, double high);
  void LookAtBreak(const VyrCurve& single, double t);
  void LookAtGap(VyrEdgeCurve* edgeCurve);
};

// A curve that stops or turns back has no speed there, or the other direction behind a break.
void VyrCheckCurve::Data::Look(const VyrCurve& single, double low, double high) {
  std::vector<double> places{low};
  single.GetBreaks(low, high, places);
  // Place 0 is `low`, an end and not a break. `high` joins the places only after this loop for the
  // same reason: there is no curve to compare beyond an end.
  for (std::size_t i = 1; i < places.size(); ++i) LookAtBreak(single, places[i]);
  places.push_back(high);
  const auto getSpeed = [&](double t) {
    VyrCrvEvalLocal local;
    single.EvalAt(t, 1, local);
    return local.d1.Norm();
  };
  const double greatest = VyrFindGreatest(getSpeed, places);
  // The least speed is found as the greatest of the negated speed.
  const double least = -VyrFindGreatest([&](double t) { return -getSpeed(t); }, places);
  // Written as a negation so that a curve without any speed fails too: with both values 0, 0 > 0
  // is false and the error is added. A NaN ends up here as well.
  if (!(least > single.GetTolerance().GetThreshold() * greatest)) {
    errors.emplace_back(kTurnsBack, "GeoObCurveTurnsBack");
  }
}

void VyrCheckCurve::Data::LookAtBreak(const VyrCurve& single, double t) {
  const VyrTolerance& tolerance = single.GetTolerance();
  // The step grows with the parameter so that rounding doesn't swallow it: at t = 0 it is a
  // hundredth of the parametric tolerance, at t = 99 the whole of it.
  const double step = 1e-2 * tolerance.GetParametricTolerance() * (1 + std::abs(t));
  VyrCrvEvalLocal before, after;
  single.EvalAt(t - step, 1, before);
  single.EvalAt(t + step, 1, after);
  if (before.point.DistanceTo(after.point) > tolerance.GetResolution()) errors.emplace_back(kJump, "GeoObCurveJumps");
  const double angle = before.d1.GetAngleTo(after.d1);
  // Turning back is tested first, as such an angle would pass the corner test too. With a
  // sharpness angle of 0.1, an angle of 3.1 is an error, 1.0 a warning and 0.05 nothing. A break
  // that jumps can add a second entry here.
  if (angle > VyrPI - tolerance.GetSharpnessAngle()) {
    errors.emplace_back(kTurnsBack, "GeoObCurveTurnsBack");
  } else if (angle > tolerance.GetSharpnessAngle()) {
    warnings.emplace_back(kCorner, "GeoObCurveCorner");
  }
}

void VyrCheckCurve::Data::LookAtGap(VyrEdgeCurve* edgeCurve) {
  VyrPointOnEdgeCurve* const none = nullptr;
  // No end points are handed over; the stretch to measure comes from the limits set next.
  VyrEdgeCurveQuality quality(nullptr, nullptr, edgeCurve, none, none);
  quality.SetLimits(limits);
  if (quality.ComputeGlobalMaxGap() > edgeCurve->GetTolerance().GetResolution()) {
    errors.emplace_back(kApart, "GeoObCurvesApart");
  }
}

// The curve is dereferenced here for its limits, so it must not be null. Until limits are set, the
// whole curve is checked.
VyrCheckCurve::VyrCheckCurve(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve)
    : VyrGeoOperator(factory, configuration), data_(new Data{curve, curve->GetLimits(), false, true, false, {}, {}}) {}

VyrCheckCurve::~VyrCheckCurve() = default;

void VyrCheckCurve::SetLimits(const VyrCrvLimits& limits) {
  data_->limits = limits;
  data_->done = false;
}

void VyrCheckCurve::SetEdgeCurveLimits(VyrPointOnEdgeCurve* a, VyrPointOnEdgeCurve* b) {
  // If either point is missing the earlier limits stay, and so does a finished result.
  if (VyrIsMissing({a, b})) return;
  SetLimits(VyrCrvLimits(a->GetParam(), b->GetParam()));
}

void VyrCheckCurve::SetOnlyErrors() {
  data_->onlyErrors = true;
  data_->done = false;
}

void VyrCheckCurve::SetCheckEdgeGap(bool on) {
  data_->checksGap = on;
  data_->done = false;
}

// The return value is 0 whatever is found; findings are only in the lists. These are cleared
// first, so a repeated run doesn't count anything twice.
int VyrCheckCurve::Run() {
  data_->errors.clear();
  data_->warnings.clear();
  data_->done = true;
  VyrEdgeCurve* const edgeCurve = data_->GetEdgeCurve();
  const auto look = [&](const VyrCurve& single, const VyrCrvLimits& limits) {
    data_->Look(single, limits.GetLow().GetParam(), limits.GetHigh().GetParam());
  };
  if (!edgeCurve) {
    look(*data_->curve, data_->limits);
  } else {
    // The limits are in the parameters of the edge curve, so they are converted for each single
    // curve before its breaks and speeds are looked at.
    VyrEdgeCurveIterator curves(edgeCurve);
    while (VyrCurve* single = curves.Next()) look(*single, edgeCurve->ConvertLimits(data_->limits, single));
    if (data_->checksGap && edgeCurve->GetNbCurves() > 1) data_->LookAtGap(edgeCurve);
  }
  // Corners are still looked for and only dropped at the end, so this setting saves no time.
  if (data_->onlyErrors) data_->warnings.clear();
  return 0;
}

int VyrCheckCurve::GetNumberOfErrors() {
  if (!data_->done) Run();
  return static_cast<int>(data_->errors.size());
}

int VyrCheckCurve::GetNumberOfWarnings() {
  if (!data_->done) Run();
  return static_cast<int>(data_->warnings.size());
}

int VyrCheckCurve::GetCheckResult(VyrListPtr<VyrError>& errors) {
  const int count = GetNumberOfErrors();
  // The addresses are those of elements in `errors`, which the next Run clears.
  for (VyrError& error : data_->errors) errors.Append(&error);
  return count;
}

void VyrCheckCurve::setOnlyTangentDiagnostic() {}

// Returns 1, with both surfaces set, if the normals agree at each sampled place; otherwise 0, with
// `s1` and `s2` left untouched.
int VyrCheckCurve::GetTangentDiagnostic(int& flag, VyrSurface*& s1, VyrSurface*& s2) {
  flag = 0;
  VyrEdgeCurve* const edgeCurve = data_->GetEdgeCurve();
  const VyrPCurve* const first = edgeCurve ? edgeCurve->GetPCurve(nullptr) : nullptr;
  const VyrPCurve* second = first;
  // Walks on to the first curve that lies on another surface than the first one. It ends in null
  // if there is none, or if the curve is no edge curve.
  while (second && second->GetSurface() == first->GetSurface()) {
    second = edgeCurve->GetPCurve(nullptr, const_cast<VyrPCurve*>(second));
  }
  if (!second) return 0;
  const auto getNormal = [&](const VyrPCurve* pcurve, const VyrCrvParam& at) {
    VyrMathVector normal;
    pcurve->GetSurface()->EvalNormal(pcurve->EvalSurParam(edgeCurve->ConvertParam(at, pcurve)), normal);
    return normal;
  };
  constexpr int kPlaces = 10;
  // Eleven places, both ends included: 0, 0.1 and so on up to 1 of the limits. One sharp place is
  // enough to give up.
  for (int i = 0; i <= kPlaces; ++i) {
    VyrCrvParam at;
    at.SetParam(double(i) / kPlaces, data_->limits);
    const double angle = getNormal(first, at).GetAngleTo(getNormal(second, at));
    // Surfaces may meet smoothly with normals that point opposite ways, so the angle is folded:
    // 3.1 counts as about 0.04.
    if (std::min(angle, VyrPI - angle) > edgeCurve->GetTolerance().GetSharpnessAngle()) return 0;
  }
  s1 = first->GetSurface();
  s2 = second->GetSurface();
  return flag = 1;
}

VyrCheckCurve* VyrCreateCheckCurve(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve) {
  // Keeps a null curve away from the constructor; the caller must expect null in return.
  if (VyrIsMissing({curve})) return nullptr;
  return new VyrCheckCurve(factory, configuration, curve);
}
