#include "VyrEdgePassage.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VyrContactOperands.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeOnSurface.h"
#include "VyrExactBranches.h"
#include "VyrExactSections.h"
#include "VyrFace.h"
#include "VyrLevelRun.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrStaysNear.h"
#include "VyrSurface.h"
#include "VyrTangentSine.h"
#include "VyrTolerance.h"

namespace {
constexpr int kSteps = kVyrLevelSteps;
// Above this sine the curvatures tell whether an edge crosses clearly.
constexpr double kFlat = 0.005;
constexpr double kRoundingOfSine = 1e-12;
// Shares of the resolution: an edge is about to leave the surface, and is clear of it.
constexpr double kLeaving = 0.8, kClear = 1.5;

// Balls do so along a circle, however flat the angle is.
bool CrossExactly(const VyrCanonicalShape& a, const VyrCanonicalShape& b, double resolution) {
  const bool areBalls = a.kind == VyrCanonicalShape::Sphere && b.kind == VyrCanonicalShape::Sphere;
  return areBalls ? !VyrFindExactSections(a, b, resolution).curves.empty() : VyrFindLongEllipse(a, b).has_value();
}

// How deep an edge dips into a surface that it only touches, in resolutions. A face beside it may cut the surface
// exactly, on both sides of the lowest line: then the edge crosses it there, too.
double FindDepthOfTouch(const VyrListPtrVyrFace& beside, const VyrSurface& surface, double resolution) {
  constexpr double kRounding = 1e-5;
  const VyrCanonicalShape shape = VyrGetCanonicalShape(&surface);
  const auto crosses = [&](const VyrFace* face) {
    return CrossExactly(VyrGetCanonicalShape(face->GetSurface()), shape, resolution);
  };
  return std::ranges::any_of(beside, crosses) ? kRounding : kVyrTouching;
}

// All of a face, as far as its border and a place inside tell: two copies of a round side may cross far off.
bool LiesOn(const VyrFace& face, const VyrSurface& surface, double resolution) {
  VyrSurParam inside, foot;
  if (!VyrAreRoundCopies(*face.GetSurface(), surface, resolution) || !face.GetInnerParam(inside)) return false;
  const VyrMathPoint point = face.GetSurface()->EvalPoint(inside);
  surface.GetParam(point, foot);
  return surface.EvalPoint(foot).DistanceTo(point) < resolution && VyrStaysNear(face, surface, resolution);
}
}  // namespace

VyrEdgePassage::VyrEdgePassage(const VyrEdge* edge, const VyrListPtrVyrFace& beside, const VyrSurface* surface)
    : edge_(edge),
      curve_(edge->GetCurve()),
      beside_(beside),
      surface_(surface),
      resolution_(edge->GetTolerance().GetResolution()) {
  const VyrCrvLimits limits = edge->GetLimits();
  ends_[0] = limits.GetLow().GetParam();
  ends_[1] = limits.GetHigh().GetParam();
}

VyrEdgePassage::Sample VyrEdgePassage::Measure(double at) const {
  VyrCrvEvalLocal local;
  curve_->EvalAt(at, 1, local);
  PutBetweenFaces(local);
  VyrSurParam foot;
  VyrMathVector normal;
  // A foot close to a seam is put on it, where the normal no longer follows the edge.
  constexpr int kOnSeam = 2;
  if (surface_->GetParam(local.point, foot) == kOnSeam) {
    foot = VyrStepOnSurface(surface_, foot, local.point - surface_->EvalPoint(foot));
  }
  surface_->EvalNormal(foot, normal);
  const VyrMathVector way = local.point - surface_->EvalPoint(foot);
  return {at, local.point, normal, way * normal, local.d1 * normal, local.d1.Norm(), way.Norm()};
}

// A curve sways about its true way, which two faces tell exactly: where an edge hardly leaves a surface this decides
// the place.
void VyrEdgePassage::PutBetweenFaces(VyrCrvEvalLocal& local) const {
  if (beside_.Size() != 2) return;
  VyrMathVector normals[2];
  double heights[2];
  for (const int k : {0, 1}) {
    const VyrSurface* const surface = beside_[k + 1]->GetSurface();
    VyrSurParam at;
    if (surface->GetParam(local.point, at) == 0) return;
    if (!beside_[k + 1]->EvalNormal(at, normals[k])) return;
    heights[k] = (surface->EvalPoint(at) - local.point) * normals[k];
  }
  VyrMathVector way = normals[0] ^ normals[1];
  constexpr double kClearAngle = 0.1;
  const double sine = way.Normalize();
  if (sine < kClearAngle) return;
  local.d1 = way * (way * local.d1);
  const VyrMathVector aside = ((normals[1] ^ way) * heights[0] + (way ^ normals[0]) * heights[1]) / sine;
  if (aside.Norm() < resolution_) local.point += aside;
}

bool VyrEdgePassage::CrossesClearly(double at, const VyrSurParam& onSurface) const {
  VyrCrvEvalLocal c;
  curve_->EvalAt(at, 2, c);
  VyrMathVector normal;
  if (!surface_->EvalNormal(onSurface, normal)) return true;
  const double speed = c.d1.Norm(), sine = speed > 0 ? std::abs(c.d1 * normal) / speed : 0;
  if (sine < kFlat) return false;
  // An edge that bends back to the surface gets sine * sine / (2 * curvature) away from it: next to nothing on a small
  // body, however steep it is.
  VyrSurDerivatives s;
  surface_->EvalAt(onSurface.GetU(), onSurface.GetV(), 2, s);
  const double u = s(1, 0).Norm(), v = s(0, 1).Norm();
  const double curvature = std::abs(c.d2 * normal) / c.d1.SquareNorm() + std::abs(s(2, 0) * normal) / (u * u) +
                           std::abs(s(1, 1) * normal) / (u * v) + std::abs(s(0, 2) * normal) / (v * v);
  constexpr double kReserve = 2;
  return sine * sine > 2 * curvature * kReserve * resolution_;
}

double VyrEdgePassage::FindEndOfStretch(double at, int sense) const {
  constexpr int kHalvings = 20;
  double far = ends_[sense > 0];
  for (double step = std::abs(far - at) / (1 << kHalvings); at != far; step *= 2) {
    const double next = sense * (far - at) > step ? at + sense * step : far;
    if (Measure(next).distance > resolution_) {
      far = next;
      break;
    }
    at = next;
  }
  for (int i = 0; i < kHalvings && at != far && Measure(at).distance < kLeaving * resolution_; ++i) {
    const double middle = 0.5 * (at + far);
    (Measure(middle).distance > resolution_ ? far : at) = middle;
  }
  return at;
}

double VyrEdgePassage::GetWayAside(const VyrFace& face, const Sample& sample) const {
  VyrSurParam at;
  VyrMathVector own;
  face.GetSurface()->GetParam(sample.point, at);
  if (!face.EvalNormal(at, own)) return -1;
  const double sine = (own ^ sample.normal).Norm();
  return sine > kVyrTangentSine ? std::abs(sample.height) / sine : -1;
}

VyrEdgePassage::Way VyrEdgePassage::FindWay(double from, double to) const {
  if (!beside_.Size()) return kLies;
  from = FindEndOfStretch(from, -1);
  to = FindEndOfStretch(to, 1);
  // For each face how far from the edge it meets the surface, or nothing when it touches all along.
  std::vector<double> aside(beside_.Size(), -1.0);
  std::vector<double> heights;
  bool leaves = false;
  for (int i = 0; i <= kSteps; ++i) {
    const Sample sample = Measure(std::lerp(from, to, double(i) / kSteps));
    const double height = std::abs(sample.height);
    heights.push_back(sample.height);
    if (i % kSteps == 0 && height > kLeaving * resolution_) leaves = true;
    for (int k = 0; k < beside_.Size(); ++k) aside[k] = std::max(aside[k], GetWayAside(*beside_[k + 1], sample));
  }
  const auto [nearest, farthest] = std::minmax_element(aside.begin(), aside.end());
  const bool isPassing =
      *nearest > 2 * resolution_ || (*nearest >= 0 && leaves && !VyrRunsLevel(std::move(heights), resolution_));
  if (isPassing) {
    const bool hasFaceThere =
        std::ranges::any_of(beside_, [&](const VyrFace* face) { return LiesOn(*face, *surface_, resolution_); });
    return hasFaceThere ? kLies : kPasses;
  }
  return *farthest > 2 * resolution_ ? kIsCrossed : kLies;
}

VyrEdgePassage::Sample VyrEdgePassage::FindZero(Sample low, Sample high, double Sample::*value) const {
  for (int turn = 0; turn < 50 && low.point.DistanceTo(high.point) > resolution_ / 1000; ++turn) {
    const Sample middle = Measure(0.5 * (low.at + high.at));
    (middle.*value * low.*value > 0 ? low : high) = middle;
  }
  return high;
}

double VyrEdgePassage::GetDepthBeyond(const Sample& end, const Sample& before) {
  const double height = std::abs(end.height), step = std::copysign(1.0, end.height) * (end.at - before.at);
  const double rise = end.slope * step, bend = (end.slope - before.slope) * step;
  if (rise <= 0) return height;
  return bend < 0 ? height - rise * rise / (2 * bend) : VyrMathInfinite;
}

std::vector<double> VyrEdgePassage::FindPlaces(double from, double to) const {
  std::vector<double> places;
  const double touching = FindDepthOfTouch(beside_, *surface_, resolution_) * resolution_;
  const auto add = [&](const Sample& sample) {
    if (sample.distance <= resolution_) places.push_back(sample.at);
  };
  std::vector<Sample> samples;
  for (int i = 0; i <= kSteps; ++i) samples.push_back(Measure(std::lerp(from, to, double(i) / kSteps)));
  const Sample &first = samples.front(), &end = samples.back();
  // Between two turns the height changes its sign once at most.
  Sample turn = first;
  // At a flat angle a face meets the surface clear of the edge, and crosses that twice, however little it dips in.
  const auto isMetAside = [&](const Sample& sample) {
    return std::ranges::any_of(beside_, [&](const VyrFace* face) { return GetWayAside(*face, sample) > resolution_; });
  };
  const auto reach = [&](Sample next, double depth) {
    if (depth < touching && !isMetAside(next)) next.height = 0;
    if (turn.height * next.height < 0) add(FindZero(turn, next, &Sample::height));
    turn = next;
  };
  reach(first, GetDepthBeyond(first, samples[1]));
  if (from <= ends_[0]) add(first);
  const auto isLevel = [](const Sample& sample) { return std::abs(sample.slope) <= kRoundingOfSine * sample.speed; };
  for (int i = 1; i <= kSteps; ++i) {
    const Sample &last = samples[i - 1], &next = samples[i];
    if (isLevel(last) || (!isLevel(next) && last.slope * next.slope >= 0)) continue;
    const Sample level = isLevel(next) ? next : FindZero(last, next, &Sample::slope);
    reach(level, std::abs(level.height));
    if (turn.height * last.slope <= 0) add(turn);
  }
  reach(end, GetDepthBeyond(end, samples[kSteps - 1]));
  if (to >= ends_[1]) add(end);
  return places;
}

std::vector<double> VyrEdgePassage::FindPlacesAround(double at) const {
  const Sample middle = Measure(at);
  // A curve may stand still at its end.
  const double rise = std::max(std::abs(middle.slope), 2 * kFlat * middle.speed);
  const double first = rise > 0 ? kClear * resolution_ / rise : resolution_;
  double range[2];
  bool isPlain = true;  // the height follows the slope out of the resolution
  for (const int end : {0, 1}) {
    const double sense = end == 0 ? -1 : 1;
    for (double step = first;; step *= 2) {
      range[end] = std::clamp(at + sense * step, ends_[0], ends_[1]);
      const Sample there = Measure(range[end]);
      if (there.slope * middle.slope <= 0 || there.distance <= resolution_) isPlain = false;
      if (there.distance > resolution_ || range[end] == ends_[end]) break;
    }
  }
  const std::vector<double> places = isPlain ? std::vector<double>() : FindPlaces(range[0], range[1]);
  return places.empty() ? std::vector{at} : places;
}

bool VyrEdgePassage::PassesBetweenFaces(double at) const {
  double heights[2];
  for (const int k : {0, 1}) {
    const VyrPCurve* const border = edge_->GetPCurve(beside_[k + 1]);
    const VyrMathPoint point = border->EvalPoint(curve_->ConvertParam({at, curve_}, border));
    VyrSurParam foot;
    VyrMathVector normal;
    surface_->GetParam(point, foot);
    surface_->EvalNormal(foot, normal);
    heights[k] = (point - surface_->EvalPoint(foot)) * normal;
  }
  return heights[0] * heights[1] < 0;
}

std::vector<std::pair<double, double>> VyrEdgePassage::FindWaysBetweenFaces(double from, double to) const {
  if (beside_.Size() != 2 || curve_->GetGap() < VyrContactOperands::kTightGap * resolution_) return {};
  const auto findChange = [&](double low, double high) {
    constexpr int kHalvings = 40;
    const bool isBetween = PassesBetweenFaces(low);
    for (int i = 0; i < kHalvings; ++i) {
      const double middle = 0.5 * (low + high);
      (PassesBetweenFaces(middle) == isBetween ? low : high) = middle;
    }
    return high;
  };
  std::vector<std::pair<double, double>> ways;
  std::optional<double> start;
  double last = from;
  for (int i = 0; i <= kSteps; ++i) {
    const double next = std::lerp(from, to, double(i) / kSteps);
    if (PassesBetweenFaces(next) != start.has_value()) {
      const double change = i == 0 ? from : findChange(last, next);
      if (start) ways.emplace_back(*start, change);
      start = start ? std::nullopt : std::optional(change);
    }
    last = next;
  }
  if (start) ways.emplace_back(*start, to);
  return ways;
}
