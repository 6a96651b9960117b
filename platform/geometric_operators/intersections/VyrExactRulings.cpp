#include "VyrExactRulings.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VyrExactBranches.h"
#include "VyrExactSections.h"
#include "VyrExtrusionSurface.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"

namespace {

// The part of a plane that lies opposite a box.
VyrGeoRange GetRangeOpposite(const VyrMathBox& box, const VyrMathAxis& plane) {
  VyrMathPoint low, high;
  box.GetExtremities(low, high);
  const VyrMathVector middle = plane.ToFrame(low + (high - low) * 0.5);
  const double reach = 1 + (high - low).Norm();
  VyrGeoRange range;
  range.low[0] = middle.GetX() - reach, range.high[0] = middle.GetX() + reach;
  range.low[1] = middle.GetY() - reach, range.high[1] = middle.GetY() + reach;
  return range;
}

// Cuts the range of a length to that in which a parameter that runs evenly with it stays between its limits.
void Cut(double start, double speed, double least, double most, double& low, double& high) {
  if (std::abs(speed) < kVyrParallel) {
    if (start < least || start > most) high = low;
    return;
  }
  const double one = (least - start) / speed, other = (most - start) / speed;
  low = std::max(low, std::min(one, other));
  high = std::min(high, std::max(one, other));
}

// A profile that turns back within the resolution of the plane is found in one place only. It touches the plane there
// as far as rounding goes, or crosses it on both sides of the turn.
class ShallowTurns {
public:
  ShallowTurns(const VyrGeoView& profile, const VyrMathAxis& plane, double resolution)
      : profile_(profile), plane_(plane), resolution_(resolution) {}

  std::vector<VyrGeoPlace> Resolve(const std::vector<VyrGeoPlace>& places) const {
    std::vector<VyrGeoPlace> all;
    const auto add = [&](const VyrGeoPlace& place) {
      const auto isKnown = [&](const VyrGeoPlace& known) {
        return known.onA.DistanceTo(place.onA) < kNear * resolution_;
      };
      if (std::ranges::none_of(all, isKnown)) all.push_back(place);
    };
    for (const VyrGeoPlace& place : places) {
      const std::optional<double> turn = Descend(place.a[0], &Sample::slope, &Sample::bend);
      const Sample there = turn ? Measure(*turn) : Sample{};
      if (!turn || std::abs(there.height) > resolution_ || !IsLevelUpTo(*turn, place.a[0])) {
        add(place);
      } else if (std::abs(there.height) < kVyrTouching * resolution_ || there.height * there.bend >= 0) {
        add(MakePlace(*turn));
      } else {
        const double half = std::sqrt(-2 * there.height / there.bend);
        for (const double side : {-half, half}) {
          const double near = std::clamp(*turn + side, profile_.GetRange().low[0], profile_.GetRange().high[0]);
          if (const auto at = Descend(near, &Sample::height, &Sample::slope)) {
            add(MakePlace(*at));
          } else if (std::abs(Measure(near).height) < kVyrTouching * resolution_) {
            add(MakePlace(near));  // the profile ends in the plane
          }
        }
      }
    }
    return all;
  }

private:
  struct Sample {
    double height, slope, bend, speed;
  };
  static constexpr double kNear = 0.1;

  Sample Measure(double at) const {
    VyrGeoJet jet;
    profile_.Eval(&at, 2, jet);
    const VyrMathVector& up = plane_.GetThirdDirection();
    return {(jet.point - plane_.GetOrigin()) * up, jet.d[0] * up, jet.dd[0] * up, jet.d[0].Norm()};
  }
  // Whether the profile stays within the resolution of the plane on the way to a turn in it. Others may lie anywhere.
  bool IsLevelUpTo(double turn, double from) const {
    constexpr double kMost = 4;  // the slope lessens evenly, from one side of the plane to the other at most
    return std::abs(Measure(from).slope * (turn - from)) < kMost * resolution_;
  }
  // To a place where the value is zero; none when that lies beyond the profile.
  std::optional<double> Descend(double at, double Sample::*value, double Sample::*change) const {
    constexpr int kSteps = 20;
    constexpr double kExact = 1e-4;
    const VyrGeoRange& range = profile_.GetRange();
    for (int i = 0; i < kSteps; ++i) {
      const Sample sample = Measure(at);
      if (sample.*change == 0) return std::nullopt;
      const double step = -(sample.*value) / (sample.*change);
      at += step;
      if (at < range.low[0] || at > range.high[0]) return std::nullopt;
      if (std::abs(step) * sample.speed < kExact * resolution_) return at;
    }
    return std::nullopt;
  }
  VyrGeoPlace MakePlace(double at) const {
    VyrGeoJet jet;
    profile_.Eval(&at, 0, jet);
    const VyrMathVector foot = plane_.ToFrame(jet.point);
    VyrGeoPlace place;
    place.a[0] = at;
    place.b[0] = foot.GetX(), place.b[1] = foot.GetY();
    place.onA = jet.point;
    return place;
  }

  const VyrGeoView& profile_;
  const VyrMathAxis& plane_;
  double resolution_;
};

}  // namespace

bool VyrFindRulings(VyrSurface* extruded, const VyrGeoRange& onExtruded, VyrSurface* plane, const VyrGeoRange& onPlane,
                    double resolution, std::vector<VyrSurSurBranch>& branches) {
  const auto* const extrusion = dynamic_cast<const VyrExtrusionSurface*>(extruded->GetBasicSurface());
  const VyrCanonicalShape shape = VyrGetCanonicalShape(plane);
  if (!extrusion || shape.kind != VyrCanonicalShape::Plane) return false;
  const VyrMathVector& direction = extrusion->GetDirection();
  if (std::abs(direction * shape.frame.GetThirdDirection()) > kVyrParallel) return false;

  const auto view = VyrMakeIsoView(VyrMakeView(extruded, onExtruded), 1, onExtruded.low[1]);
  VyrPieceTree profile(view);
  VyrPieceTree flat(VyrMakeView(plane, GetRangeOpposite(profile[VyrPieceTree::kWhole].box, shape.frame)));
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  VyrFindCommon(profile, flat, resolution, resolution, places, stretches);
  if (!stretches.empty()) return false;
  places = ShallowTurns(*view, shape.frame, resolution).Resolve(places);

  const double across[2] = {direction * shape.frame.GetFirstDirection(), direction * shape.frame.GetSecondDirection()};
  for (const VyrGeoPlace& place : places) {
    double low = 0, high = onExtruded.Size(1);
    for (int k = 0; k < 2; ++k) {
      Cut(place.b[k], across[k], onPlane.low[k] - resolution, onPlane.high[k] + resolution, low, high);
    }
    if (high - low <= resolution) continue;
    VyrSurSurBranch branch;
    for (const double way : {low, 0.5 * (low + high), high}) {
      VyrTraceNode& node = branch.nodes.emplace_back();
      node.point = place.onA + direction * way;
      node.tangent = direction;
      node.x[0] = place.a[0];
      node.x[1] = onExtruded.low[1] + way;
      node.dx[1] = 1;
      for (int k = 0; k < 2; ++k) {
        node.x[2 + k] = std::clamp(place.b[k] + across[k] * way, onPlane.low[k], onPlane.high[k]);
        node.dx[2 + k] = across[k];
      }
    }
    branches.push_back(std::move(branch));
  }
  return true;
}
