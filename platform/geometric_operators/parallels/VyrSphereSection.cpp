#include "VyrSphereSection.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>

#include "VyrExactBranches.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrMathConstants.h"
#include "VyrResultCurves.h"
#include "VyrSphere.h"
#include "VyrSurSurSearch.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

using Nodes = std::vector<VyrTraceNode>;

// The range with room beside it: a search in the range itself takes for a touch what stays close to one of its sides.
VyrGeoRange Widen(const VyrSurface& surface, const VyrGeoView& view) {
  constexpr double kMargin = 100;  // in resolutions
  VyrGeoRange range = view.GetRange(), most;
  surface.GetMaxLimits().GetExtremities(most.low[0], most.low[1], most.high[0], most.high[1]);
  for (int i = 0; i < 2; ++i) {
    if (view.IsWholeTurn(i)) continue;
    double margin = kMargin * surface.GetTolerance().GetResolution();
    if (view.GetPeriod(i) > 0) {
      margin = std::min(margin, (view.GetPeriod(i) - range.Size(i)) / 4);
      range.low[i] -= margin, range.high[i] += margin;
    } else {
      range.low[i] = std::min(range.low[i], std::max(range.low[i] - margin, most.low[i]));
      range.high[i] = std::max(range.high[i], std::min(range.high[i] + margin, most.high[i]));
    }
  }
  return range;
}

// Cuts traced curves at the sides of a range.
class SideCutter {
public:
  SideCutter(const VyrGeoView& view, const VyrBetween& between, double resolution)
      : view_(view), between_(between), resolution_(resolution), room_(resolution / 1000) {}

  std::vector<Nodes> Cut(Nodes nodes, bool isClosed) const {
    AddPlacesAtSides(nodes);
    // Between two nodes it lies on one side of each limit.
    std::vector<Nodes> parts;
    bool goesOn = false;
    for (std::size_t i = 1; i < nodes.size(); ++i) {
      const bool isInside = IsInside(nodes[i - 1]) && IsInside(nodes[i]);
      if (isInside && !goesOn) parts.push_back({nodes[i - 1]});
      if (isInside) parts.back().push_back(nodes[i]);
      goesOn = isInside;
    }
    if (isClosed && goesOn && parts.size() > 1 && IsInside(nodes[0]) && IsInside(nodes[1])) GoOnOverStart(parts);
    for (Nodes& part : parts) VyrJoinCrowded(part, resolution_);
    std::erase_if(parts,
                  [this](const Nodes& part) { return VyrGetLength(part) < 2 * resolution_ || OnlyTouchesSide(part); });
    return parts;
  }

private:
  bool IsInside(const VyrTraceNode& node) const {
    const VyrGeoRange& range = view_.GetRange();
    for (int i = 0; i < 2; ++i) {
      if (view_.IsWholeTurn(i)) continue;
      if (node.x[i] < range.low[i] - room_ || node.x[i] > range.high[i] + room_) return false;
    }
    return true;
  }

  // Nodes where the curve crosses a side, and where it turns back: between two nodes it may come over a side and leave.
  void AddPlacesAtSides(Nodes& nodes) const {
    for (int i = 0; i < 2; ++i) {
      if (view_.IsWholeTurn(i)) continue;
      AddWhereZero(nodes, [i](const VyrTraceNode& node) { return node.dx[i]; });
      for (const double side : {view_.GetRange().low[i], view_.GetRange().high[i]}) {
        for (VyrTraceNode* const node : AddWhereZero(nodes, [&](const VyrTraceNode& at) { return at.x[i] - side; })) {
          node->x[i] = side;
        }
      }
    }
  }

  template <class Value>
  std::vector<VyrTraceNode*> AddWhereZero(Nodes& nodes, const Value& getValue) const {
    constexpr int kHalvings = 40;
    Nodes all;
    std::vector<std::size_t> added;
    for (const VyrTraceNode& to : nodes) {
      if (!all.empty() && getValue(all.back()) * getValue(to) < 0) {
        const VyrTraceNode from = all.back();
        std::optional<VyrTraceNode> found;
        VyrTraceNode middle;
        double low = 0, high = 1;
        for (int i = 0; i < kHalvings && between_(from, to, (low + high) / 2, middle); ++i) {
          found = middle;
          (getValue(middle) * getValue(from) > 0 ? low : high) = (low + high) / 2;
        }
        if (found) {
          added.push_back(all.size());
          all.push_back(*found);
        }
      }
      all.push_back(to);
    }
    nodes = std::move(all);
    std::vector<VyrTraceNode*> places;
    for (const std::size_t i : added) places.push_back(&nodes[i]);
    return places;
  }

  // A curve that touches a side from beyond it bends away at both ends; one that runs along the side does not.
  bool OnlyTouchesSide(const Nodes& part) const {
    const double length = VyrGetLength(part);
    for (int i = 0; i < 2; ++i) {
      if (view_.IsWholeTurn(i) || std::abs(part.front().dx[i] - part.back().dx[i]) * length < room_) continue;
      for (const double side : {view_.GetRange().low[i], view_.GetRange().high[i]}) {
        const auto isThere = [&](const VyrTraceNode& node) { return std::abs(node.x[i] - side) <= room_; };
        if (std::ranges::all_of(part, isThere)) return true;
      }
    }
    return false;
  }

  // A closed curve begins anywhere: its last part goes on in the first one.
  static void GoOnOverStart(std::vector<Nodes>& parts) {
    Nodes& last = parts.back();
    const VyrTraceNode end = last.back(), start = parts.front().front();
    for (VyrTraceNode node : parts.front() | std::views::drop(1)) {
      for (int k = 0; k < 2; ++k) node.x[k] += end.x[k] - start.x[k];
      last.push_back(node);
    }
    parts.erase(parts.begin());
  }

  const VyrGeoView& view_;
  const VyrBetween& between_;
  double resolution_;
  double room_;  // what lies no farther beyond a side counts as on it
};

// Where a closed curve begins, it is parted. Near a side a short part would seem to lie on that.
void BeginFarFromSides(const VyrGeoView& view, Nodes& nodes) {
  for (int i = 0; i < 2; ++i) {
    if (std::abs(nodes.front().x[i] - nodes.back().x[i]) > VyrMathh2) return;  // open, or it runs round the surface
  }
  const auto getRoom = [&](const VyrTraceNode& node) {
    double room = VyrMathInfinite;
    for (int i = 0; i < 2; ++i) {
      if (view.IsWholeTurn(i)) continue;
      room = std::min({room, node.x[i] - view.GetRange().low[i], view.GetRange().high[i] - node.x[i]});
    }
    return room;
  };
  nodes.pop_back();
  std::ranges::rotate(nodes, std::ranges::max_element(nodes, {}, getRoom));
  nodes.push_back(nodes.front());
}

}  // namespace

std::vector<Nodes> VyrFindSphereSection(VyrSurface* surface, const VyrSurLimits& limits, VyrSphere* sphere) {
  const double resolution = surface->GetTolerance().GetResolution();
  const std::shared_ptr<const VyrGeoView> onSurface = VyrMakeView(surface, &limits), onSphere = VyrMakeView(sphere);
  std::vector<Nodes> curves;
  VyrExactMeeting meeting = VyrFindExactMeeting(surface, *onSurface, sphere, *onSphere, resolution / 1000);
  if (meeting.answer != VyrExactSections::Unknown) {
    for (VyrSurSurBranch& branch : meeting.branches) curves.push_back(std::move(branch.nodes));
    for (Nodes& curve : curves) BeginFarFromSides(*onSurface, curve);
    return curves;
  }
  VyrPieceTree a(VyrMakeView(surface, Widen(*surface, *onSurface))), b(onSphere);
  VyrSurSurSearch search(a, b, resolution);
  search.Run();
  for (VyrSurSurBranch branch : search.GetBranches()) {
    const VyrBetween between = [&](const VyrTraceNode& from, const VyrTraceNode& to, double ratio, VyrTraceNode& node) {
      return search.FindBetween(branch, from, to, ratio, node);
    };
    VyrAddNodes(branch.nodes, {surface, sphere}, 0, resolution / 20, between);
    for (Nodes& part : SideCutter(*onSurface, between, resolution).Cut(branch.nodes, branch.closed)) {
      BeginFarFromSides(*onSurface, part);
      curves.push_back(std::move(part));
    }
  }
  return curves;
}
