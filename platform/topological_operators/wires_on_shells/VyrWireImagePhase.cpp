#include "VyrWireImagePhase.h"

#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

VyrWireImageParts::VyrWireImageParts(VyrBody* makesIn, VyrSoftwareConfiguration* setting, const VyrListPtrVyrFace& on)
    : into(makesIn),
      configuration(setting),
      resolution(makesIn->GetTolerance().GetResolution()),
      faces(on),
      nodes(resolution) {}

int VyrWireImagePhase::AddNode(int step, double onSource, VyrFace* face, const VyrFacePlace& place,
                               const VyrSurParam& at, bool isApart) {
  VyrContactSide source, carrier;
  VyrEdge* const edge = wire_[step].edge;
  source.edge = edge;
  source.onEdge = {onSource, edge->GetCurve()};
  VyrVertex* ends[2];
  edge->GetVertices(ends[0], ends[1]);
  // In the gap of a joined edge each edge of a wire has an end of its own.
  const auto getPlace = [edge](const VyrVertex* end) {
    const VyrPointOnEdgeCurve* const own = end->GetPointOnEdge(edge);
    return own ? own->GetMathPoint() : end->GetMathPoint();
  };
  for (VyrVertex* const end : ends) {
    if (end && getPlace(end).DistanceTo(wire_.GetPoint(step, onSource)) < resolution_) source.vertex = end;
  }
  carrier.vertex = place.vertex;
  carrier.edge = place.edge;
  carrier.onEdge = place.onEdge;
  carrier.face = face;
  carrier.onFace = at;
  // The faces of a joined edge may lie apart; both sides of the gap are one place.
  const bool isAtGap = place.edge && !place.onEdge.IsUnset() && place.edge->GetCurve()->GetGap() > resolution_;
  const VyrMathPoint point =
      isAtGap ? place.edge->GetCurve()->EvalPoint(place.onEdge) : face->GetSurface()->EvalPoint(at);
  // Also what lies beside the end of its edge: nothing would be left of that up to the corner.
  if (place.edge && !place.vertex) carrier.vertex = VyrFindEndAt(*place.edge, VyrGetFootOn(*place.edge, point));
  if (isApart) return nodes_.AddApart(point, source, carrier);
  // Around a joined corner edges that meet in one vertex come down apart.
  if (source.vertex && carrier.vertex) {
    for (const int node : nodes_.FindOn(1, carrier.vertex)) {
      if (nodes_[node].main < 0 && nodes_[node].sides[0].vertex == source.vertex) return node;
    }
  }
  return nodes_.Add(point, source, carrier);
}

void VyrWireImagePhase::Insert(const std::vector<Piece>& found) {
  pieces_.insert(pieces_.end(), found.begin(), found.end());
  std::ranges::stable_sort(pieces_, [this](const Piece& a, const Piece& b) { return wire_.IsInOrder(a, b); });
}

double VyrWireImagePhase::GetReach(const VyrListPtrVyrEdge& gaps) const {
  double widest = 0;
  for (const VyrEdge* const edge : gaps) widest = std::max(widest, edge->GetCurve()->GetGap());
  return nodes_.GetReachAcross(widest);
}

double VyrWireImagePhase::GetLongestWayOut(const VyrEdge& joint) const {
  return kVyrLongestWayAcross * 2 * (joint.GetCurve()->GetGap() + resolution_);
}

bool VyrWireImagePhase::OnlyCrosses(const VyrEdge& edge, const VyrMathPoint& from, const VyrMathPoint& to) const {
  const double length = from.DistanceTo(to), gap = edge.GetCurve()->GetGap();
  return gap > resolution_ && length <= std::max(2 * gap, VyrContactNodes::kReach * resolution_) &&
         (!layDown_ || length <= std::max(*layDown_, 2 * resolution_));
}

// What cuts off less of a face than the gap is wide would reach beyond that part, whose border then crosses itself.
// Wires that cut ask for it, and projected ones, which may do so later.
bool VyrWireImagePhase::IsLongerCut(const Piece& piece, const Piece& other) const {
  return (parts_.isForCut || !layDown_) && piece.GetLength() > other.GetLength();
}

bool VyrWireImagePhase::GoOnTo(Piece& piece, int end, const VyrMathPoint& place, const VyrListPtrVyrEdge& gaps) const {
  const double at = VyrFindNearest(*piece.curve, place, piece.curve->GetLimits());
  const VyrMathPoint there = piece.curve->EvalPoint({at, piece.curve});
  const double apart = there.DistanceTo(place);
  if (apart > resolution_ && (apart > GetReach(gaps) || !VyrIsAcrossGaps(gaps, there, place))) return false;
  if ((piece.end - piece.start) * (end == 0 ? piece.end - at : at - piece.start) <= 0) return false;
  // Something must be left of it.
  if (there.DistanceTo(piece.GetPoint(1 - end)) <= resolution_) return false;
  (end == 0 ? piece.start : piece.end) = at;
  return true;
}

bool VyrWireImagePhase::ComesDownInGaps(int step, double from, double to, const VyrListPtrVyrEdge& gaps) const {
  constexpr int kProbes = 4;
  for (int i = 0; i <= kProbes; ++i) {
    const VyrMathPoint point = wire_.GetPoint(step, std::lerp(from, to, double(i) / kProbes));
    const bool isInOne = std::ranges::any_of(
        gaps, [&](const VyrEdge* edge) { return VyrFindPlaceInGap(*edge, point, direction_).has_value(); });
    if (!isInOne) return false;
  }
  return true;
}

bool VyrWireImagePhase::IsOnFreeEdge(int node) const {
  const VyrContactSide& side = nodes_[node].sides[1];
  return side.edge && !side.vertex && faces_.CountSides(*side.edge) == 1;
}
