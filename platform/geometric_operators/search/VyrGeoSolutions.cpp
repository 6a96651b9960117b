/*
 * Holds the inputs of a geometric search, runs it only when an answer is wanted, and hands out the
 * results as single places or as stretches with a start and an end. Changing a limit, the
 * tolerance or the greatest distance clears done_; the queries then pass through RunIfNeeded, and
 * Run empties the old results, lets Solve work and sorts what came in. AddPlaces and AddStretches
 * translate the two sides of a search, a and b, into input numbers. The cursors place_ and
 * stretch_ select the result that the getters read, and Run puts both back before the first one.
 */
#include "VyrGeoSolutions.h"

#include "VyrAs.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeoViews.h"
#include "VyrHostedRun.h"
#include "VyrKronull.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPointOnCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrProjectionCrvSur.h"
#include "VyrSurface.h"

// The base class is built before the members, so GetResolution can already ask for the factory
// here. Without a factory the default tolerance is used.
VyrGeoSolutions::VyrGeoSolutions(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration)
    : VyrGeoOperator(factory, configuration), tolerance_(GetResolution()), maxDistance_(VyrMathInfinite) {}

void VyrGeoSolutions::AddInput(VyrCurve* curve, VyrEdgeCurve* pointsOn) {
  inputs_.emplace_back();
  ReplaceInput(static_cast<int>(inputs_.size()) - 1, curve);
  // A curve that is an edge curve itself has been entered by ReplaceInput and takes precedence;
  // the argument counts only for other curves.
  if (!inputs_.back().pointsOn) inputs_.back().pointsOn = pointsOn;
}

void VyrGeoSolutions::ReplaceInput(int number, VyrCurve* curve) {
  // Assigning an empty input also drops the limits and the piece tree of the former curve, so the
  // new one starts with its own limits.
  Input& input = inputs_[number] = {};
  input.curve = curve;
  input.pointsOn = VyrAs<VyrEdgeCurve>(curve);
  ForgetRun();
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
  // The number counts the curves only, from 1; FindInput turns it into an index and throws before
  // anything is changed.
  inputs_[FindInput(which, true)].curveLimits = limits;
  done_ = false;
  LimitsChanged();
}

void VyrGeoSolutions::SetLimits(const VyrSurLimits& limits, int which) {
  inputs_[FindInput(which, false)].surfaceLimits = limits;
  done_ = false;
  LimitsChanged();
}

void VyrGeoSolutions::SetTolerance(double tolerance) {
  tolerance_ = tolerance;
  done_ = false;
}

void VyrGeoSolutions::SetMaxDistance(double distance) {
  maxDistance_ = distance;
  done_ = false;
}

// Limits that were given reach at most to the largest ones, but for closed directions, where they may pass the seam.
void VyrGeoSolutions::ReadLimits(const Input& input, VyrGeoRange& limits, VyrGeoRange& most) {
  if (input.curve) {
    const VyrCrvLimits widest = input.curve->GetMaxLimits();
    most.low[0] = widest.GetLow().GetParam();
    most.high[0] = widest.GetHigh().GetParam();
    VyrCrvLimits given = input.curveLimits.IsEmpty() ? input.curve->GetLimits() : input.curveLimits;
    const auto* const edgeCurve = VyrAs<VyrEdgeCurve>(input.curve);
    // Limits given on another curve are first expressed in the parameters of the edge curve, since
    // the comparison with the widest limits below needs both in the same parameters.
    if (edgeCurve && !given.GetLow().IsOnCurve(edgeCurve)) given = edgeCurve->ConvertLimits(given, input.curve);
    limits.low[0] = given.GetLow().GetParam();
    limits.high[0] = given.GetHigh().GetParam();
    const bool isWithin = limits.low[0] >= most.low[0] && limits.high[0] <= most.high[0];
    // Only an open curve is cut back. With widest limits 0 to 10, given limits -2 to 12 become 0
    // to 10; when the points at 0 and 10 coincide within the resolution, -2 to 12 stays, as the
    // way across the seam is then meaningful.
    if (!isWithin && input.curve->EvalPoint(widest.GetLow()).DistanceTo(input.curve->EvalPoint(widest.GetHigh())) >
                         input.curve->GetTolerance().GetResolution()) {
      limits.low[0] = std::clamp(limits.low[0], most.low[0], most.high[0]);
      limits.high[0] = std::clamp(limits.high[0], most.low[0], most.high[0]);
    }
    return;
  }
  input.surface->GetMaxLimits().GetExtremities(most.low[0], most.low[1], most.high[0], most.high[1]);
  const VyrSurLimits& given = input.surfaceLimits.IsEmpty() ? input.surface->GetLimits() : input.surfaceLimits;
  given.GetExtremities(limits.low[0], limits.low[1], limits.high[0], limits.high[1]);
  for (int k = 0; k < 2; ++k) {
    // A direction with a period keeps its limits even beyond the widest ones; the other direction
    // is still clamped.
    if (input.surface->GetPeriod(k + 1) > 0) continue;
    limits.low[k] = std::clamp(limits.low[k], most.low[k], most.high[k]);
    limits.high[k] = std::clamp(limits.high[k], most.low[k], most.high[k]);
  }
}

// Returns the pieces of an input, kept between runs because halving them is work worth saving.
// They are built anew when the wanted limits or the widest limits differ from those the tree was
// made for. The input owns the tree, so the reference must not be kept across a change of limits.
VyrPieceTree& VyrGeoSolutions::GetTree(int number) {
  Input& input = inputs_[number];
  VyrGeoRange limits, most;
  ReadLimits(input, limits, most);
  if (!input.tree || input.treeLimits != limits || input.treeMost != most) {
    input.tree = std::make_shared<VyrPieceTree>(input.curve ? VyrMakeView(input.curve, limits)
                                                            : VyrMakeView(input.surface, limits));
    input.treeLimits = limits;
    input.treeMost = most;
  }
  return *input.tree;
}

// Translates a number that counts from 1 among inputs of one kind into an index over all inputs.
// With curve, surface, curve, the second curve gives index 2 and the first surface index 1. Zero,
// negative and too large numbers end in the exception.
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
  VyrHostedRun::Ask();
  places_.clear();
  stretches_.clear();
  place_ = stretch_ = -1;
  // While Solve runs, done_ is false: a query that calls RunIfNeeded from inside it would start
  // the run again. It also stays false when Solve throws, so the next query tries afresh instead
  // of reading half a result.
  done_ = false;
  Solve();
  Sort();
  done_ = true;
  return 0;
}

// The searches answer up to rounding, and in closed directions wherever the way led.
void VyrGeoSolutions::AddPlaces(const std::vector<VyrGeoPlace>& places, int inputA, int inputB) {
  // Only places from this index on are moved into the range below; the earlier ones have been
  // treated by their own call.
  const std::size_t count = places_.size();
  for (const VyrGeoPlace& found : places) places_.push_back(MakePlace(found, inputA, inputB));
  if (places.empty()) return;
  for (const int number : {inputA, inputB}) {
    // A negative number stands for a side that belongs to no input; MakePlace leaves that side out
    // as well.
    if (number < 0) continue;
    // What was found without pieces needs none here.
    const Input& input = inputs_[number];
    VyrGeoRange limits, most;
    if (input.curve && !input.tree) ReadLimits(input, limits, most);
    // A curve without a tree gets a view for this one purpose, which spares building its pieces.
    // Surfaces go through GetTree in either case.
    const auto own = input.curve && !input.tree ? VyrMakeView(input.curve, limits) : nullptr;
    const VyrGeoView& view = own ? *own : GetTree(number).GetView();
    for (std::size_t i = count; i < places_.size(); ++i) view.MoveIntoRange(places_[i].at[number]);
  }
}

// In contrast to places, the parameters of a stretch are stored as the search gave them and are
// not moved into the range.
void VyrGeoSolutions::AddStretches(const std::vector<VyrGeoStretch>& stretches, int inputA, int inputB) {
  for (const VyrGeoStretch& found : stretches) {
    stretches_.push_back({MakePlace(found.start, inputA, inputB), MakePlace(found.end, inputA, inputB), found.distance,
                          0, MakePlace(found.closest, inputA, inputB)});
  }
}

VyrGeoSolutions::Place VyrGeoSolutions::MakePlace(const VyrGeoPlace& found, int inputA, int inputB) {
  Place place;
  place.distance = found.distance;
  if (inputA >= 0) {
    // Both parameters are copied for curves too, where only the first has a meaning.
    std::copy(found.a, found.a + 2, place.at[inputA]);
    place.points[inputA] = found.onA;
  }
  if (inputB >= 0) {
    std::copy(found.b, found.b + 2, place.at[inputB]);
    place.points[inputB] = found.onB;
  }
  return place;
}

// Adds a copy of each place on the seam of a closed direction at the opposite end, so that it is
// reported with both parameters. The copy keeps its distance, its points and the parameters of the
// other input.
void VyrGeoSolutions::AddSeamImages(int input) {
  const VyrGeoView& view = GetTree(input).GetView();
  for (int k = 0; k < view.GetDimension(); ++k) {
    if (!view.IsWholeTurn(k)) continue;
    const double low = view.GetRange().low[k], high = view.GetRange().high[k];
    // The count is taken before copies are added, so a copy is not copied back in the same
    // direction. The next direction does see it: a place where both seams of a torus cross becomes
    // two, then four.
    for (std::size_t i = 0, count = places_.size(); i < count; ++i) {
      VyrGeoJet jet;
      view.Eval(places_[i].at[input], 1, jet);
      // Where a parameter does not move the point there is no seam: a pole is one place.
      const double room = std::min(tolerance_, GetResolution()) / (jet.d[k].Norm() + 1e-300);
      const double at = places_[i].at[input][k];
      if (room > 0.25 * view.GetPeriod(k) || (at - low > room && high - at > room)) continue;
      Place image = places_[i];
      image.at[input][k] = at - low < high - at ? high : low;
      places_.push_back(image);
    }
  }
}

// When the first input is a curve the results follow its parameter, otherwise they go from near to
// far with the parameters settling ties. Stretches are ordered by their start alone.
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

bool VyrGeoSolutions::NextPoint() {
  RunIfNeeded();
  // The cursor starts at -1, so the first call steps onto place 0. After the last place it stays
  // there and false is returned.
  if (place_ + 1 >= static_cast<int>(places_.size())) return false;
  ++place_;
  return true;
}

const VyrGeoSolutions::Place& VyrGeoSolutions::GetPlace() {
  RunIfNeeded();
  if (places_.empty()) throw VyrKroInputError("GeoOpInputNoSolution_ERR_106");
  // Reading without a call of NextPoint gives the first place, since -1 is raised to 0.
  return places_[std::max(place_, 0)];
}

double VyrGeoSolutions::GetDistance() {
  RunIfNeeded();
  // Without places the distance is infinite instead of an exception, also when there are
  // stretches.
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
  // Here the number runs over all inputs, not over those of one kind: with a curve and a surface,
  // the surface is 2 here but 1 in GetSurParam.
  if (which < 1 || which > static_cast<int>(inputs_.size())) throw VyrKroInputError("GeoOpInputNumber_ERR_105");
  return GetPlace().points[which - 1];
}

VyrPoint* VyrGeoSolutions::CreatePoint(int which) {
  if (which < 1 || which > static_cast<int>(inputs_.size())) throw VyrKroInputError("GeoOpInputNumber_ERR_105");
  if (!GetFactory()) return VyrKronull(), nullptr;
  const Input& input = inputs_[which - 1];
  const double* at = GetPlace().at[which - 1];
  if (input.surface) return GetFactory()->CreatePointOnSurface(input.surface, {at[0], at[1], input.surface});
  const VyrCrvParam param(at[0], input.curve);
  // The point is made on the edge curve, while its parameter still belongs to the input curve.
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
  start = {stretch.start.at[input][0], inputs_[input].curve};
  end = {stretch.end.at[input][0], inputs_[input].curve};
}

void VyrGeoSolutions::GetCurveParams(int which, VyrSurParam& start, VyrSurParam& end) {
  const int input = FindInput(which, false);
  const Stretch& stretch = GetStretch();
  start = {stretch.start.at[input][0], stretch.start.at[input][1], inputs_[input].surface};
  end = {stretch.end.at[input][0], stretch.end.at[input][1], inputs_[input].surface};
}

double VyrGeoSolutions::GetCurveDistance() {
  return GetStretch().distance;
}

// Makes the image of the current stretch on a surface by projecting the first curve input, cut to
// the stretch, onto it. Null when there are no stretches or the projection yields no curve;
// without a curve input FindInput throws.
VyrPCurve* VyrGeoSolutions::GetPCurve(int which) {
  const Input& on = inputs_[FindInput(which, false)];
  if (GetNumberOfCurves() == 0) return nullptr;
  VyrCrvParam start, end;
  GetCurveParams(1, start, end);
  const VyrSurLimits limits = on.surfaceLimits.IsEmpty() ? on.surface->GetLimits() : on.surfaceLimits;
  VyrProjectionCrvSur image(GetFactory(), GetSoftwareConfiguration(), inputs_[FindInput(1, true)].curve,
                            VyrCrvLimits(start, end), on.surface, limits);
  image.SetLayDownMode(1);
  // The curve may lie off the surface by the distance of the stretch, so the projection must allow
  // at least that much. With a tolerance of 0.001 and a distance of 0.02 it works with 0.02 plus
  // the resolution.
  image.SetTolerance(std::max(tolerance_, GetCurveDistance() + GetResolution()));
  return image.GetNumberOfCurves() > 0 ? image.GetPCurve() : nullptr;
}
