// How images of wires that are projected square to the faces pass the edges between these.
#include <algorithm>
#include <cmath>

#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrWireImages.h"

VyrListPtrVyrEdge VyrWireImages::FindJointsNear(const Piece& piece, int end) const {
  VyrListPtrVyrEdge joints = FindGapsNear(piece, end);
  const VyrContactSide& there = nodes_[piece.nodes[end]].sides[1];
  if (direction_ || layDown_ || !(there.vertex || there.edge)) return joints;
  VyrListPtrVyrCell edges;
  piece.face->GetAllCells(edges, 1);
  for (VyrCell* const cell : edges) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    if (there.vertex ? there.vertex->IsBounding(edge) : edge == there.edge) joints.AppendIfAbsent(edge);
  }
  return joints;
}

bool VyrWireImages::MeetAtJoints(const Piece& piece, const Piece& next, const VyrListPtrVyrEdge& joints) const {
  const VyrMathDirection* const direction = direction_ ? &*direction_ : nullptr;
  // The image of another piece may be asked for, too: round a corner both have to lie beside either joint.
  const auto isBeside = [&](const Piece& ending, int end, const VyrEdge& joint, const Piece& image, int imageEnd) {
    const VyrMathPoint source = GetSourcePoint(ending.step, end == 0 ? ending.from : ending.to);
    const std::optional<VyrPlaceInGap> place = VyrFindPlaceInGap(joint, source, direction);
    return place && VyrIsBesidePlaceInGap(joint, *place, source, *image.face, GetPoint(image, imageEnd));
  };
  return std::ranges::any_of(joints, [&](const VyrEdge* from) {
    return isBeside(piece, 1, *from, piece, 1) && std::ranges::any_of(joints, [&](const VyrEdge* to) {
             if (to == from) return isBeside(next, 0, *to, next, 0);
             VyrListPtrVyrCell corners;
             from->GetCommonCells(to, corners, 0);
             return corners.Size() && isBeside(next, 0, *to, next, 0) && isBeside(piece, 1, *from, next, 0) &&
                    isBeside(next, 0, *to, piece, 1);
           });
  });
}

bool VyrWireImages::IsSeenBeside(const Piece& piece, const VyrListPtrVyrEdge& joints,
                                 const std::function<bool(const Piece&)>& mayBe) const {
  if (!joints.Size() || !ComesDownInGaps(piece.step, piece.from, piece.to, joints)) return false;
  const auto [low, high] = std::minmax(piece.from, piece.to);
  std::vector<std::pair<double, double>> seen;
  for (const Piece& other : pieces_) {
    const auto [otherLow, otherHigh] = std::minmax(other.from, other.to);
    const double from = std::max(low, otherLow), to = std::min(high, otherHigh);
    if (other.step != piece.step || other.face == piece.face || from >= to || !mayBe(other)) continue;
    if (AreBesideJoint(piece, other, 0.5 * (from + to), joints)) seen.emplace_back(from, to);
  }
  return IsCovered(piece, std::move(seen), joints);
}

bool VyrWireImages::AreBesideJoint(const Piece& piece, const Piece& other, double onSource,
                                   const VyrListPtrVyrEdge& joints) const {
  const VyrMathPoint source = GetSourcePoint(piece.step, onSource),
                     image = GetPoint(piece, (onSource - piece.from) / (piece.to - piece.from));
  const auto [start, end] = std::minmax(other.start, other.end);
  const VyrCrvParam foot(VyrFindNearest(*other.curve, image, start, end), other.curve);
  return std::ranges::any_of(joints, [&](const VyrEdge* joint) {
    const std::optional<VyrPlaceInGap> place = VyrFindPlaceInGap(*joint, source, nullptr);
    return place && VyrIsBesidePlaceInGap(*joint, *place, source, *piece.face, image) &&
           VyrIsBesidePlaceInGap(*joint, *place, source, *other.face, other.curve->EvalPoint(foot));
  });
}

VyrListPtrVyrEdge VyrWireImages::FindJointsUnder(const Piece& piece) const {
  if (direction_ || layDown_) return {};
  return tree_->FindGapsUnder(GetSourcePoint(piece.step, 0.5 * (piece.from + piece.to)), nullptr, maxDistance_);
}

void VyrWireImages::DropEndsSeenTwice() {
  const auto goesOn = [&](std::vector<Piece>::iterator piece) {
    const auto follows = [&](const Piece& next) {
      return next.nodes[0] == piece->nodes[1] && (isClosed_ || IsInOrder(*piece, next));
    };
    // Mostly the next one does.
    return std::any_of(piece, pieces_.end(), follows) || std::any_of(pieces_.begin(), piece, follows);
  };
  const auto isGoneOn = [&](const Piece& piece) {
    return std::ranges::any_of(pieces_, [&](const Piece& before) { return before.nodes[1] == piece.nodes[0]; });
  };
  for (std::size_t i = pieces_.size(); i-- > 0;) {
    const Piece& piece = pieces_[i];
    if (goesOn(pieces_.begin() + static_cast<std::ptrdiff_t>(i))) continue;
    const bool isAlone = !isGoneOn(piece);
    const bool isSeenTwice =
        IsSeenBeside(piece, FindJointsUnder(piece), [&](const Piece& other) { return isAlone || isGoneOn(other); });
    if (isSeenTwice) pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(i));
  }
}

bool VyrWireImages::LeadOver(Piece& piece, Piece& next, std::vector<Piece>& between) {
  const Step& step = steps_[piece.step];
  if (direction_ || layDown_ || piece.step != next.step || (next.from - piece.to) * (step.end - step.start) >= 0)
    return false;
  return Leave(piece, 1, next, between) || Leave(next, 0, piece, between);
}

// Draws a straight line on the face from beside the end of the piece to where the other one begins.
bool VyrWireImages::Leave(Piece& piece, int end, Piece& other, std::vector<Piece>& between) {
  const int node = other.nodes[1 - end];
  const VyrContactSide there = nodes_[node].sides[1];
  if (piece.along || !there.edge || there.onEdge.IsUnset() || !there.edge->IsBounding(piece.face)) return false;
  const VyrMathPoint place = GetPoint(other, 1 - end);
  const auto [low, high] = std::minmax(piece.start, piece.end);
  const VyrCrvParam foot(VyrFindNearest(*piece.curve, place, low, high), piece.curve);
  // As gently as there is room for.
  constexpr double kSlope = 4;
  const double aside = piece.curve->EvalPoint(foot).DistanceTo(place), far = end == 1 ? piece.start : piece.end;
  const double speed = piece.curve->EvalFirstDerivative(foot).Norm(), room = far - foot.GetParam();
  const double way = std::min(kSlope * aside / speed, 0.5 * std::abs(room));
  const VyrCrvParam leaves(foot.GetParam() + std::copysign(way, room), piece.curve);
  if (way * speed <= resolution_) return false;

  VyrSurface* const surface = piece.face->GetSurface();
  const VyrSurParam from = piece.pcurve->EvalSurParam(piece.curve->ConvertParam(leaves, piece.pcurve));
  // A face that is rolled up has the edge on both sides.
  const VyrEdgeCurve* const border = there.edge->GetCurve();
  VyrSurParam to;
  double apart = VyrMathInfinite;
  for (VyrPCurve* side = border->GetPCurve(surface); side; side = border->GetPCurve(surface, side)) {
    const VyrSurParam at = side->EvalSurParam(border->ConvertParam(there.onEdge, side));
    const double distance = std::hypot(at.GetU() - from.GetU(), at.GetV() - from.GetV());
    if (distance < apart) apart = distance, to = at;
  }
  VyrPCurve* const line = end == 1 ? into_->GetFactory()->CreatePLine(surface, from, to)
                                   : into_->GetFactory()->CreatePLine(surface, to, from);
  VyrEdgeCurve* const curve = into_->GetFactory()->CreateEdgeCurve({line});
  projections_.push_back({line, curve, {}});

  Piece bridge = piece;
  bridge.pcurve = line;
  bridge.curve = curve;
  const VyrCrvLimits limits = curve->GetLimits();
  bridge.start = limits.GetLow().GetParam();
  bridge.end = limits.GetHigh().GetParam();
  // All follow one another on the wire now.
  const double ratio = (leaves.GetParam() - piece.start) / (piece.end - piece.start);
  const double onSource = std::lerp(piece.from, piece.to, ratio);
  double& reached = end == 1 ? other.from : other.to;
  const double beyond = end == 1 ? other.to : other.from;
  if ((reached - onSource) * (beyond - onSource) <= 0) reached = std::lerp(onSource, beyond, 0.1);
  (end == 1 ? piece.to : piece.from) = onSource;
  (end == 1 ? piece.end : piece.start) = leaves.GetParam();
  piece.nodes[end] = AddNode(piece.step, onSource, piece.face, {}, from);
  bridge.from = end == 1 ? onSource : reached;
  bridge.to = end == 1 ? reached : onSource;
  bridge.nodes[1 - end] = piece.nodes[end];
  bridge.nodes[end] = node;
  between.push_back(bridge);
  return true;
}
