/*
 * Holds one solution: the traced nodes, the geometry made from them on the surface, and a table
 * that pairs guide parameters with track parameters. The constructor builds the last two from the
 * nodes through MakeTrack. ReportParam converts parameters either way through the table, while
 * DeformEnd changes the nodes and then builds the track again. In a node, x[0] is the guide's
 * parameter, and x[1] and x[2] are u and v.
 */
#include "VyrConnectSolution.h"

#include <algorithm>
#include <cmath>

#include "VyrCleanUp.h"
#include "VyrCurve.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroSpecialAccess.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrResultCurves.h"
#include "VyrSurface.h"

VyrConnectSolution::VyrConnectSolution(VyrGeoFactory* factory, VyrGeometry* guide, VyrSurface* surface,
                                       std::vector<VyrTraceNode> nodes, bool isTwisted)
    : factory_(factory), guide_(guide), surface_(surface), nodes_(std::move(nodes)), isTwisted_(isTwisted) {
  MakeTrack();
}

VyrConnectSolution::~VyrConnectSolution() {
  VyrCleanUp([this] { DropTrack(); });
}

// A track that is already deleted is left alone, and one that others still use merely loses this
// object's count.
void VyrConnectSolution::DropTrack() {
  VyrGeometry* const track = GetTrack(1);
  track_ = nullptr;
  point_ = nullptr;
  if (!track || track->IsDeleted()) return;
  VyrKroSpecialAccess::DecUseCount(track);
  if (track->IsUsed()) return;
  if (auto* const curve = dynamic_cast<VyrEdgeCurve*>(track)) return VyrRemoveScratch(factory_, curve);
  factory_->Remove(track, 0);
}

void VyrConnectSolution::MakeTrack() {
  const VyrTraceNode& first = nodes_.front();
  const double resolution = surface_->GetTolerance().GetResolution();
  // When all nodes lie within the resolution of the first there is no length for a curve, so a
  // point on the surface stands for the track.
  if (std::all_of(nodes_.begin(), nodes_.end(),
                  [&](const VyrTraceNode& node) { return node.point.DistanceTo(first.point) < resolution; })) {
    point_ = factory_->CreatePointOnSurface(surface_, {first.x[1], first.x[2], surface_});
    VyrKroSpecialAccess::IncUseCount(point_);
    return;
  }
  const VyrTrack track = VyrGetTrack(nodes_, surface_, 1);
  pairs_.clear();
  pairs_.reserve(nodes_.size());  // once the track is there, nothing fails any more
  VyrPCurve* const curve = VyrMakePCurve(factory_, surface_, track);
  if (!curve) throw VyrGeometricObjectsInternalError("GeoObIntTrack_ERR_103");
  track_ = factory_->CreateEdgeCurve({curve});
  VyrKroSpecialAccess::IncUseCount(track_);
  const double low = curve->GetLimits().GetLow().GetParam(), high = curve->GetLimits().GetHigh().GetParam();
  // Maps the track's places onto the curve's limits: with places from 0 to 10 and limits from 0 to
  // 1, scale is 0.1 and a place at 4 gets w = 0.4.
  const double scale = (high - low) / (track.places.back().t - track.places.front().t);
  guideEnd_.reset();
  for (std::size_t i = 0; i < nodes_.size(); ++i) {
    const double w = low + scale * (track.places[i].t - track.places.front().t), t = nodes_[i].x[0];
    // The pairs must rise strictly in both t and w, because ReportParam searches them and divides
    // by their differences. A node that does not advance is skipped, but the last one removes
    // earlier pairs in its way: after t = 0, 3, 5, a last node at 4 drops the 5.
    const auto isBehind = [&] { return !pairs_.empty() && (t <= pairs_.back().t || w <= pairs_.back().w); };
    // The ends match exactly, also where the track stands still.
    while (i + 1 == nodes_.size() && pairs_.size() > 1 && isBehind()) pairs_.pop_back();
    if (isBehind()) continue;
    const double change = nodes_[i].dx[0];
    // The slope is dw/dt by the chain rule, or 0 where the guide's parameter hardly moves and the
    // quotient would blow up.
    pairs_.push_back({t, w, change > VyrMathh2 ? scale * track.places[i].speed / change : 0});
  }
}

VyrGeometry* VyrConnectSolution::GetGeometry(int support) const {
  return support == 0 ? guide_ : surface_;
}

VyrGeometry* VyrConnectSolution::GetTrack(int support) const {
  if (support == 0) return guide_;
  return track_ ? static_cast<VyrGeometry*>(track_) : point_;
}

void VyrConnectSolution::GetEndParams(int support, VyrCrvParam& start, VyrCrvParam& end) const {
  if (support == 0) {
    const auto* const guide = dynamic_cast<const VyrCurve*>(guide_);
    start = guide ? VyrCrvParam(nodes_.front().x[0], guide->GetParamOwner()) : VyrCrvParam();
    end = guide ? VyrCrvParam(nodes_.back().x[0], guide->GetParamOwner()) : VyrCrvParam();
  } else {
    start = track_ ? track_->GetLimits().GetLow() : VyrCrvParam();
    end = track_ ? track_->GetLimits().GetHigh() : VyrCrvParam();
  }
}

void VyrConnectSolution::ReportParam(int from, const VyrCrvParam& param, int to, VyrCrvParam& out) const {
  const auto* const guide = dynamic_cast<const VyrCurve*>(guide_);
  if (!guide || pairs_.size() < 2) throw VyrKroInputError("GeoOpInputNoGuide_ERR_112");
  if (from == to) {
    out = param;
    return;
  }
  // Between two pairs the track's parameter is a cubic of the guide's, which rises.
  const double value = param.GetParam();
  const bool isForward = from == 0;
  // Searching without the first and last pairs keeps both next - 1 and next inside the table, so a
  // value beyond it falls to the first or last span. This needs the two pairs checked above.
  const auto next = std::upper_bound(pairs_.begin() + 1, pairs_.end() - 1, value,
                                     [&](double v, const Pair& pair) { return v < (isForward ? pair.t : pair.w); });
  const Pair &a = *(next - 1), &b = *next;
  const double length = b.t - a.t, chord = (b.w - a.w) / length;
  // Slopes between 0 and three times the chord's keep the cubic from turning back: with a chord of
  // 2, a slope of 9 is cut to 6. The bisection below relies on that.
  const double slopeA = std::clamp(a.slope, 0.0, 3 * chord), slopeB = std::clamp(b.slope, 0.0, 3 * chord);
  const auto eval = [&](double ratio) {
    const double s = 1 - ratio;
    return a.w * s * s * (1 + 2 * ratio) + b.w * ratio * ratio * (3 - 2 * ratio) +
           length * ratio * s * (s * slopeA - ratio * slopeB);
  };
  if (isForward) {
    out = VyrCrvParam(eval(std::clamp((value - a.t) / length, 0.0, 1.0)), track_->GetParamOwner());
    return;
  }
  const bool isEnd = value == pairs_.back().w;
  // The guide's parameter for the track's end is kept after the first search, until MakeTrack
  // resets it.
  if (isEnd && guideEnd_) {
    out = VyrCrvParam(*guideEnd_, guide->GetParamOwner());
    return;
  }
  // A value at or below a.w skips the bisection and yields a.t.
  double low = 0, high = value <= a.w ? 0 : 1;
  for (int halving = 0; halving < 60 && low < high; ++halving) {
    const double middle = (low + high) / 2;
    (eval(middle) < value ? low : high) = middle;
  }
  const double onGuide = a.t + length * low;
  if (isEnd) guideEnd_ = onGuide;
  out = VyrCrvParam(onGuide, guide->GetParamOwner());
}

void VyrConnectSolution::DeformEnd(const VyrCrvParam&, const VyrSurParam& newEnd, const VyrMathVector2D* tangent,
                                   int side) {
  // The nodes are reversed so that the end to move is the front one, and reversed back before the
  // track is made.
  if (side > 0) VyrReverse(nodes_);
  const double move[2] = {newEnd.GetU() - nodes_.front().x[1], newEnd.GetV() - nodes_.front().x[2]};
  std::vector<double> lengths{0};
  for (std::size_t i = 1; i < nodes_.size(); ++i) {
    lengths.push_back(lengths.back() + VyrGetSpanLength(nodes_[i - 1], nodes_[i]));
  }
  double turn[2] = {0, 0};
  if (tangent) {
    // The wanted direction, with the speed that the track has.
    const double speed = std::hypot(nodes_[0].dx[1], nodes_[0].dx[2]), size = tangent->Norm();
    const double sense = side > 0 ? -1 : 1;
    if (size > 0) {
      turn[0] = sense * tangent->GetX() * speed / size - nodes_[0].dx[1];
      turn[1] = sense * tangent->GetY() * speed / size - nodes_[0].dx[2];
    }
  }
  // A cubic that carries the change at the end and dies out smoothly at the other one.
  const double whole = lengths.back();
  for (std::size_t i = 0; i < nodes_.size(); ++i) {
    // The weight s * s * (1 + 2 * r) falls from 1 to 0 and is flat at both ends; at r = 0.5 it is
    // 0.5, so the middle moves half as far. The turn term moves neither end and changes the slope
    // at the front alone.
    const double r = lengths[i] / whole, s = 1 - r;
    for (int k = 0; k < 2; ++k) {
      nodes_[i].x[1 + k] += move[k] * s * s * (1 + 2 * r) + turn[k] * whole * r * s * s;
      nodes_[i].dx[1 + k] += -move[k] * 6 * r * s / whole + turn[k] * s * (s - 2 * r);
    }
    nodes_[i].point = surface_->EvalPoint({nodes_[i].x[1], nodes_[i].x[2], surface_});
  }
  if (side > 0) VyrReverse(nodes_);
  // The old track goes first, because MakeTrack overwrites the pointers through which its use
  // count is given back.
  DropTrack();
  MakeTrack();
}
