/*
 * Keeps the inputs of an operator and serves the answers of its run. Setters only mark the run as
 * outdated; the getters go through RunIfNeeded, which calls Run when done_ is false. Run empties
 * the answers, lets the derived class fill them in Solve and puts them in order. Two cursors,
 * place_ and stretch_, then walk the two lists independently of each other.
 */
#include "VyrGeoSolutions.h"

#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKronull.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPointOnCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrSurface.h"

VyrGeoSolutions::VyrGeoSolutions(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration)
    : VyrGeoOperator(factory, configuration), tolerance_(GetResolution()), maxDistance_(VyrMathInfinite) {}

// The curve is dereferenced here, so it must not be null. The index of an input is also its slot
// in Place::at and Place::points, which have room for three.
void VyrGeoSolutions::AddInput(VyrCurve* curve, VyrEdgeCurve* pointsOn) {
  inputs_.emplace_back();
  inputs_.back().curve = curve;
  inputs_.back().pointsOn = pointsOn;
  // A curve of this type serves as its own pointsOn, whatever was passed, so CreatePoint makes the
  // point on the edge curve. The cast rests on this type test.
  if (curve->IsATypeOf(0x3400003)) inputs_.back().pointsOn = static_cast<VyrEdgeCurve*>(curve);
}

void VyrGeoSolutions::AddInput(VyrSurface* surface) {
  inputs_.emplace_back();
  inputs_.back().surface = surface;
}

double VyrGeoSolutions::GetResolution() const {
  return GetFactory() ? GetFactory()->GetResolution() : VyrGetDefaultTolerance().GetResolution();
}

// ---- Settings

void VyrGeoSolutions::SetLimits(const VyrCrvLimits& limits, int which) {
  // FindInput throws on a wrong number before anything is changed, so the old limits and the
  // finished run then stay valid.
  inputs_[FindInput(which, true)].curveLimits = limits;
  Change();
}

void VyrGeoSolutions::SetLimits(const VyrSurLimits& limits, int which) {
  inputs_[FindInput(which, false)].surfaceLimits = limits;
  Change();
}

// Unlike new limits, a new tolerance does not call LimitsChanged: what a derived class built on
// the limits is kept, and only the answers are computed again.
void VyrGeoSolutions::SetTolerance(double tolerance) {
  tolerance_ = tolerance;
  done_ = false;
}

void VyrGeoSolutions::SetMaxDistance(double distance) {
  maxDistance_ = distance;
  done_ = false;
}

void VyrGeoSolutions::Change() {
  done_ = false;
  LimitsChanged();
}

// Turns a number counted from 1 among inputs of one kind into an index over all of them. With
// curve, surface, curve, the second curve gives index 2. Zero or a negative number never counts
// down to 0 and ends in the throw.
int VyrGeoSolutions::FindInput(int which, bool isCurve) const {
  for (int i = 0; i < static_cast<int>(inputs_.size()); ++i) {
    if (isCurve ? inputs_[i].curve != nullptr : inputs_[i].surface != nullptr) {
      if (--which == 0) return i;
    }
  }
  throw VyrKroInputError("GeoOpInputNumber_ERR_105");
}

// ---- Running

int VyrGeoSolutions::Run() {
  places_.clear();
  stretches_.clear();
  place_ = stretch_ = -1;
  // Stays false until Solve and Sort are through, so after an exception the next getter runs
  // again. For the same reason Solve must not call a getter that uses RunIfNeeded: it would start
  // another run inside this one.
  done_ = false;
  Solve();
  Sort();
  done_ = true;
  return 0;
}

// With a curve as first input, a place at parameter 1 and distance 0.7 comes before one at
// parameter 5 and distance 0.2; without one, the nearer comes first and equal distances fall back
// on the first input's parameters. Stretches are compared by their start place, so by its distance
// and not by Stretch::distance.
void VyrGeoSolutions::Sort() {
  const bool alongCurve = !inputs_.empty() && inputs_[0].curve;
  const auto isBefore = [alongCurve](const Place& a, const Place& b) {
    if (!alongCurve && a.distance != b.distance) return a.distance < b.distance;
    return std::lexicographical_compare(a.at[0], a.at[0] + 2, b.at[0], b.at[0] + 2);
  };
  std::stable_sort(places_.begin(), places_.end(), isBefore);
  std::stable_sort(stretches_.begin(), stretches_.end(),
                   [&](const Stretch& a, const Stretch& b) { return isBefore(a.start, b.start); });
}

void VyrGeoSolutions::RunIfNeeded() {
  if (!done_) Run();
}

// ---- Places

bool VyrGeoSolutions::HasSolution() {
  RunIfNeeded();
  return !places_.empty() || !stretches_.empty();
}

int VyrGeoSolutions::GetNumberOfPoints() {
  RunIfNeeded();
  return static_cast<int>(places_.size());
}

void VyrGeoSolutions::BeginningPoint() {
  RunIfNeeded();
  place_ = -1;
}

// At the end the cursor stays on the last place, so the getters go on answering for it. With two
// places it goes from -1 to 0 to 1, and the third call returns false.
bool VyrGeoSolutions::NextPoint() {
  RunIfNeeded();
  if (place_ + 1 >= static_cast<int>(places_.size())) return false;
  ++place_;
  return true;
}

const VyrGeoSolutions::Place& VyrGeoSolutions::GetPlace() {
  RunIfNeeded();
  if (places_.empty()) throw VyrKroInputError("GeoOpInputNoSolution_ERR_106");
  // Before the first NextPoint the cursor is -1, which is raised to 0 here.
  return places_[std::max(place_, 0)];
}

// Looks at places only: a run that found nothing but stretches gives VyrMathInfinite too.
double VyrGeoSolutions::GetDistance() {
  RunIfNeeded();
  return places_.empty() ? VyrMathInfinite : GetPlace().distance;
}

VyrCrvParam VyrGeoSolutions::GetCurveParam(int which) {
  const int input = FindInput(which, true);
  return {GetPlace().at[input][0], inputs_[input].curve};
}

VyrSurParam VyrGeoSolutions::GetSurParam(int which) {
  const int input = FindInput(which, false);
  const Place& place = GetPlace();
  return {place.at[input][0], place.at[input][1], inputs_[input].surface};
}

VyrMathPoint VyrGeoSolutions::GetMathPoint(int which) {
  if (which < 1 || which > static_cast<int>(inputs_.size())) throw VyrKroInputError("GeoOpInputNumber_ERR_105");
  return GetPlace().points[which - 1];
}

// Here the number counts curves and surfaces together, so it is checked against all inputs and not
// passed to FindInput. Without a factory the result is null, and no run is started.
VyrPoint* VyrGeoSolutions::CreatePoint(int which) {
  if (which < 1 || which > static_cast<int>(inputs_.size())) throw VyrKroInputError("GeoOpInputNumber_ERR_105");
  if (!GetFactory()) return VyrKronull(), nullptr;
  const Input& input = inputs_[which - 1];
  const double* at = GetPlace().at[which - 1];
  if (input.surface) return GetFactory()->CreatePointOnSurface(input.surface, {at[0], at[1], input.surface});
  const VyrCrvParam param(at[0], input.curve);
  if (input.pointsOn) return GetFactory()->CreatePointOnEdgeCurve(input.pointsOn, input.curve, param);
  return GetFactory()->CreatePointOnCurve(input.curve, param);
}

// ---- Stretches

int VyrGeoSolutions::GetNumberOfCurves() {
  RunIfNeeded();
  return static_cast<int>(stretches_.size());
}

void VyrGeoSolutions::BeginningCurve() {
  RunIfNeeded();
  stretch_ = -1;
}

bool VyrGeoSolutions::NextCurve() {
  RunIfNeeded();
  if (stretch_ + 1 >= static_cast<int>(stretches_.size())) return false;
  ++stretch_;
  return true;
}

const VyrGeoSolutions::Stretch& VyrGeoSolutions::GetStretch() {
  RunIfNeeded();
  if (stretches_.empty()) throw VyrKroInputError("GeoOpInputNoSolution_ERR_106");
  return stretches_[std::max(stretch_, 0)];
}

void VyrGeoSolutions::GetCurveParams(int which, VyrCrvParam& start, VyrCrvParam& end) {
  const int input = FindInput(which, true);
  const Stretch& stretch = GetStretch();
  // Both ends are read from the same input's slot and are not swapped, which keeps start and end
  // matched between the inputs.
  start = {stretch.start.at[input][0], inputs_[input].curve};
  end = {stretch.end.at[input][0], inputs_[input].curve};
}

double VyrGeoSolutions::GetCurveDistance() {
  return GetStretch().distance;
}

VyrPCurve* VyrGeoSolutions::GetPCurve(int which) {
  FindInput(which, false);
  GetStretch();
  VyrThrowNotImplemented();
}
