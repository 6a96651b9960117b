#include "VyrImagesOnPlane.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VyrCrvLimits.h"
#include "VyrCurve.h"
#include "VyrGeoViews.h"
#include "VyrPieceTree.h"
#include "VyrPlane.h"
#include "VyrResultCurves.h"

namespace {

using Image = VyrCurveProjector::Image;

// The image of a straight line on a plane is one. Empty where it would be hardly longer than a point, for a direction
// that hardly leaves the plane, and where the bound may end it, or in a lay-down a side: there a search has to tell.
std::optional<VyrCurveImages> FindLineOnPlane(const VyrCurve& line, const VyrCrvLimits& lineLimits,
                                              const VyrPlane& plane, const VyrSurLimits& limits,
                                              const VyrMathDirection* direction, double bound, double resolution,
                                              bool isLayDown) {
  constexpr double kFlat = 1e-3, kShort = 10;  // in resolutions
  const VyrMathPlane& flat = plane.GetMathPlane();
  const VyrMathVector normal = flat.GetNormal(), way = direction ? *direction : normal;
  const double slope = way * normal;
  if (std::abs(slope) < kFlat) return std::nullopt;
  const double params[2] = {lineLimits.GetLow().GetParam(), lineLimits.GetHigh().GetParam()};
  double places[2][2], distances[2];
  VyrMathPoint ends[2];
  for (const int i : {0, 1}) {
    const VyrMathPoint point = line.EvalPoint({params[i], line.GetParamOwner()});
    const double ahead = (flat.GetOrigin() - point) * normal / slope;
    ends[i] = point + way * ahead;
    distances[i] = std::abs(ahead);
    flat.Project(ends[i], places[i][0], places[i][1]);
  }
  const VyrMathVector along = ends[1] - ends[0];
  const double length = along.Norm();
  if (!(length > kShort * resolution) || std::max(distances[0], distances[1]) >= 0.99 * bound) return std::nullopt;

  VyrGeoRange range;
  limits.GetExtremities(range.low[0], range.low[1], range.high[0], range.high[1]);
  // Beyond a side by no more than the resolution it still counts, but it ends at a side that it crosses.
  auto [from, to] = VyrFindPartInside(places[0], places[1], range, resolution);
  if (from > 0 || to < 1) {
    if (isLayDown) return std::nullopt;
    const auto [innerFrom, innerTo] = VyrFindPartInside(places[0], places[1], range, resolution / 1000);
    if (innerFrom < innerTo) from = innerFrom, to = innerTo;
    // An end that is moved onto the side turns the line.
    const auto [sideFrom, sideTo] = VyrFindPartInside(places[0], places[1], range, 0);
    if (std::abs(sideFrom - from) * length < resolution) from = sideFrom;
    if (std::abs(sideTo - to) * length < resolution) to = sideTo;
  }
  VyrCurveImages found;
  if ((to - from) * length < resolution) return found;
  Image& image = found.images.emplace_back();
  for (const double ratio : {from, to}) {
    VyrTraceNode& node = image.nodes.emplace_back();
    node.x[0] = std::lerp(params[0], params[1], ratio);
    node.dx[0] = (params[1] - params[0]) / length;
    for (int k = 0; k < 2; ++k) {
      node.x[1 + k] = std::clamp(std::lerp(places[0][k], places[1][k], ratio), range.low[k], range.high[k]);
      node.dx[1 + k] = (places[1][k] - places[0][k]) / length;
    }
    node.point = ends[0] + along * ratio;
    node.tangent = along / length;
    image.distance = std::max(image.distance, std::lerp(distances[0], distances[1], ratio));
  }
  return found;
}

// A smooth curve whose image lies well inside the plane's limits.
class ShadowOnPlane {
public:
  ShadowOnPlane(std::shared_ptr<const VyrGeoView> curve, const VyrPlane& plane, const VyrGeoRange& range,
                const VyrMathDirection* direction, double bound, double resolution)
      : curve_(std::move(curve)),
        plane_(plane.GetMathPlane()),
        range_(range),
        way_(direction ? VyrMathVector(*direction) : VyrMathVector(plane_.GetNormal())),
        slope_(way_ * plane_.GetNormal()),
        bound_(bound),
        resolution_(resolution) {}

  // The ends of pieces on which the image bends by little; none where a piece may leave the limits or the bound, or
  // runs towards the plane.
  std::vector<VyrTraceNode> FindNodes() {
    constexpr double kFlat = 1e-3;
    if (std::abs(slope_) < kFlat || !curve_->GetCorners(0).empty()) return {};
    VyrPieceTree tree(curve_);
    std::vector<int> open{VyrPieceTree::kWhole};
    std::vector<VyrTraceNode> nodes{GetNode(curve_->GetRange().low[0])};
    while (!open.empty()) {
      const int at = open.back();
      open.pop_back();
      if (at != VyrPieceTree::kWhole && IsSettled(tree[at])) {  // two places tell no circle
        nodes.push_back(GetNode(tree[at].range.high[0]));
      } else if (NeedsSearch(tree[at]) || !tree.Split(at)) {
        return {};
      } else {
        open.push_back(tree[at].secondHalf);
        open.push_back(tree[at].firstHalf);
      }
    }
    return nodes;
  }

  VyrTraceNode GetNode(double parameter) const {
    VyrGeoJet jet;
    curve_->Eval(&parameter, 1, jet);
    const VyrMathVector along = jet.d[0] - way_ * (jet.d[0] * plane_.GetNormal() / slope_);
    const double speed = along.Norm();
    VyrTraceNode node;
    node.point = jet.point + way_ * GetAhead(jet.point);
    node.tangent = along / speed;
    node.x[0] = parameter;
    plane_.Project(node.point, node.x[1], node.x[2]);
    node.dx[0] = 1 / speed;
    node.dx[1] = node.tangent * plane_.GetFirstDirection();
    node.dx[2] = node.tangent * plane_.GetSecondDirection();
    return node;
  }

  double GetDistance(const VyrTraceNode& node) const { return std::abs(GetAhead(curve_->EvalPoint(node.x))); }

private:
  // From a point to the plane, along the way.
  double GetAhead(const VyrMathPoint& point) const {
    return (plane_.GetOrigin() - point) * plane_.GetNormal() / slope_;
  }

  bool IsSettled(const VyrPiece& piece) const {
    constexpr double kTurn = 0.3;
    if (!piece.smooth || piece.turn > kTurn || IsSteep(piece)) return false;
    const VyrTraceNode middle = GetNode(piece.range.Middle(0));
    // No place of the piece is farther from its middle, on the plane and towards it.
    const double reach = (piece.range.Size(0) / 2 * piece.middle.d[0].Norm() + piece.spread) / std::abs(slope_);
    for (const int k : {0, 1}) {
      if (middle.x[1 + k] - reach < range_.low[k] || middle.x[1 + k] + reach > range_.high[k]) return false;
    }
    return GetDistance(middle) + reach < bound_ || StaysNear(piece);
  }

  // A smooth piece that hardly turns has no peak between these places.
  bool StaysNear(const VyrPiece& piece) const {
    return std::ranges::all_of(std::array{0.0, 0.25, 0.5, 0.75, 1.0}, [&](double ratio) {
      const double at = std::lerp(piece.range.low[0], piece.range.high[0], ratio);
      return std::abs(GetAhead(curve_->EvalPoint(&at))) < bound_ / 2;
    });
  }

  // Whether the curve runs nearly towards the plane.
  bool IsSteep(const VyrPiece& piece) const {
    constexpr double kSteepest = 0.5;  // sine
    const VyrMathVector& along = piece.middle.d[0];
    return (along ^ way_).Norm() < kSteepest * along.Norm();
  }

  // No halves of the piece will be settled both, or only as short ones.
  bool NeedsSearch(const VyrPiece& piece) const {
    constexpr double kShort = 10;  // in resolutions
    if (piece.GetDiagonal() < kShort * resolution_ || (piece.smooth && IsSteep(piece))) return true;
    const VyrTraceNode middle = GetNode(piece.range.Middle(0));
    return GetDistance(middle) >= bound_ || middle.x[1] <= range_.low[0] || middle.x[1] >= range_.high[0] ||
           middle.x[2] <= range_.low[1] || middle.x[2] >= range_.high[1];
  }

  const std::shared_ptr<const VyrGeoView> curve_;
  const VyrMathPlane plane_;
  const VyrGeoRange range_;
  const VyrMathVector way_;
  const double slope_, bound_, resolution_;
};

}  // namespace

std::optional<VyrCurveImages> VyrFindImagesOnPlane(VyrCurve* curve, const VyrCrvLimits& curveLimits,
                                                   const VyrPlane* plane, const VyrSurLimits& planeLimits,
                                                   const VyrMathDirection* direction, double bound, double resolution,
                                                   bool isLayDown) {
  if (curve->IsStraight()) {
    return FindLineOnPlane(*curve, curveLimits, *plane, planeLimits, direction, bound, resolution, isLayDown);
  }
  constexpr double kShort = 10;  // in resolutions
  VyrGeoRange range;
  planeLimits.GetExtremities(range.low[0], range.low[1], range.high[0], range.high[1]);
  ShadowOnPlane shadow(VyrMakeView(curve, &curveLimits), *plane, range, direction, bound, resolution);
  Image image{shadow.FindNodes()};
  if (image.nodes.empty()) return std::nullopt;
  VyrAddNodes(image.nodes, {plane}, 1, resolution / 20,
              [&](const VyrTraceNode& a, const VyrTraceNode& b, double ratio, VyrTraceNode& between) {
                VyrInterpolate(a, b, ratio, between);
                between = shadow.GetNode(between.x[0]);
                return true;
              });
  double length = 0;
  for (std::size_t i = 0; i < image.nodes.size(); ++i) {
    if (i > 0) length += image.nodes[i].point.DistanceTo(image.nodes[i - 1].point);
    image.distance = std::max(image.distance, shadow.GetDistance(image.nodes[i]));
  }
  if (length < kShort * resolution) return std::nullopt;
  VyrCurveImages found;
  found.images.push_back(std::move(image));
  return found;
}
