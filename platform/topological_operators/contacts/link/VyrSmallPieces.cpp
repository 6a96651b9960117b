#include "VyrSmallPieces.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrLyingLinks.h"
#include "VyrUnitedSets.h"
#include "VyrVertex.h"

namespace {
// On one operand, also with what crosses an edge beside its end there.
bool AreOneCorner(const VyrContactSide& a, const VyrContactSide& b) {
  if (a.vertex && b.vertex) return a.vertex == b.vertex;
  return (a.vertex && b.edge && a.vertex->IsBounding(b.edge)) || (b.vertex && a.edge && b.vertex->IsBounding(a.edge));
}

// On edges so close to each other that nothing is between them.
bool AreBesideEachOther(const VyrContactNode& a, const VyrContactNode& b, int k, double resolution) {
  const VyrEdge *const first = a.sides[k].edge, *const second = b.sides[k].edge;
  return first && second && first != second && VyrGetDistanceFrom(*second, a.point) < resolution &&
         VyrGetDistanceFrom(*first, b.point) < resolution;
}

// One on an edge, and one in a face that ends there, hardly clear of it: where one edge of the other operand passes. A
// corner of that is a place of its own, whichever of its edges is known there.
bool IsBesideEdge(const VyrContactNode& onEdge, const VyrContactNode& inFace, int k, double resolution) {
  const VyrEdge* const passing = onEdge.sides[1 - k].edge;
  if (!passing || passing != inFace.sides[1 - k].edge || inFace.sides[1 - k].vertex) return false;
  const VyrContactSide &a = onEdge.sides[k], &b = inFace.sides[k];
  if (!a.edge || b.edge || b.vertex || !b.face || !a.edge->IsBounding(b.face)) return false;
  return VyrGetDistanceFrom(*a.edge, inFace.point) < kVyrAlongEdge * resolution;
}

}  // namespace

void VyrSmallPieces::DropShort() {
  const std::vector<int> degrees = pieces_.CountAtNodes();
  for (Piece& piece : pieces_) {
    const int start = nodes_.GetMain(piece.nodes[0]), end = nodes_.GetMain(piece.nodes[1]);
    // What ends freely has gone there and back between two edges that nearly meet.
    const bool isSpur = degrees[piece.nodes[0]] == 1 || degrees[piece.nodes[1]] == 1;
    if (start == end || !StaysInOnePlace(piece, start, end, isSpur)) continue;
    nodes_.Unite(start, end);
    piece.isDropped = true;
  }
  // What is settled may have gone as a whole: then its ends are open.
  pieces_.Settle();
  UniteEndsBesideNodes(pieces_.CountAtNodes());
  pieces_.Settle();
}

bool VyrSmallPieces::StaysInOnePlace(const Piece& piece, int start, int end, bool isSpur) const {
  const VyrContactNode &first = nodes_[start], &last = nodes_[end];
  const auto isAnySide = [&](const auto& isMeant) {
    return isMeant(first.sides[0], last.sides[0]) || isMeant(first.sides[1], last.sides[1]);
  };
  if (first.IsOnOtherCornerThan(last) && piece.GetLength() > resolution_) return false;
  if (piece.GetLength() > resolution_ && operands_.LieAcrossFace(first, last)) return false;
  // Of joined sheets that overlap the cut goes on in the other one there.
  if (operands_.HasGaps() && piece.GetLength() < nodes_.GetRoomInGap(operands_.GetWidestGap()) &&
      operands_.LieAcrossTip(first, last)) {
    return true;
  }
  const double reach = VyrContactNodes::kReach * resolution_;
  const bool isAtCorner = isAnySide(AreOneCorner);
  double length = piece.GetLength();
  // What ends before its nodes or past them may be shorter than it seems.
  VyrMathVector way = piece.GetEnd(piece.nodes[1]) - piece.GetEnd(piece.nodes[0]);
  way.Normalize();
  const auto getAway = [&](int node) { return std::abs((piece.GetEnd(node) - nodes_[node].point) * way); };
  const double away = isAtCorner ? getAway(piece.nodes[0]) + getAway(piece.nodes[1]) : 0;
  // Ends that have both come to one vertex cannot be told apart there, though they lie on either side of it.
  const bool isOnOneVertex = isAnySide(
      [](const VyrContactSide& a, const VyrContactSide& b) { return a.vertex != nullptr && a.vertex == b.vertex; });
  double shortest = isOnOneVertex ? 2 * reach : isSpur ? reach : std::min(reach, kVyrOnePlace * resolution_ + away);
  // Along an edge it is as long as on that. What is no longer than the gap of a joined one leads to no other place.
  for (const VyrCell* const support : piece.supports) {
    const double gap = VyrGetGapOf(support);
    const bool isJoined = gap > VyrContactOperands::kTightGap * resolution_;
    if (support->GetDimension() != 1 || (!isJoined && length > 2 * reach)) continue;
    const auto& edge = static_cast<const VyrEdge&>(*support);
    if (isJoined) shortest = std::max(shortest, isAtCorner ? nodes_.GetRoomInGap(gap) : gap + reach);
    length = std::min(length, VyrGetFootOn(edge, first.point).DistanceTo(VyrGetFootOn(edge, last.point)));
  }
  if (length < shortest) return true;
  return length < reach && std::ranges::any_of(std::array{0, 1}, [&](int k) {
           return AreBesideEachOther(first, last, k, resolution_) || IsBesideEdge(first, last, k, resolution_) ||
                  IsBesideEdge(last, first, k, resolution_);
         });
}

// In the corners of both faces the search may miss a short piece.
void VyrSmallPieces::UniteEndsBesideNodes(const std::vector<int>& degrees) {
  const auto isEnd = [&](int node) { return degrees[node] == 1; };
  std::vector<int> otherEnds(degrees.size(), -1);  // of the one piece that ends at a node
  for (const Piece& piece : pieces_) {
    if (piece.isDropped) continue;
    for (const int end : {0, 1}) otherEnds[piece.nodes[end]] = piece.nodes[1 - end];
  }
  for (int node = 0; node < static_cast<int>(degrees.size()); ++node) {
    if (nodes_[node].main >= 0 || !isEnd(node)) continue;
    // What leads from one to the other has told that they are two places.
    int other = nodes_.FindBeside(node, [&](int next) { return isEnd(next) && otherEnds[node] != next; });
    // What ends in a corner may go on from beside it.
    const bool isInCorner = nodes_[node].sides[0].vertex || nodes_[node].sides[1].vertex;
    const auto leadsOn = [&](int next) { return degrees[next] > 1 && otherEnds[node] != next; };
    if (other < 0 && isInCorner) other = nodes_.FindBeside(node, leadsOn);
    // And beside the tip of a sheet it may end on the border behind that.
    const auto isBorder = [&](int next) {
      return degrees[next] == 0 && operands_.IsOnFreeBorder(nodes_[next]) &&
             !nodes_[node].IsOnOtherCornerThan(nodes_[next]) &&
             !operands_.LieAcrossFace(nodes_[node], nodes_[next], VyrContactNodes::kReach);
    };
    if (other < 0 && operands_.HasGaps() && !operands_.IsOnFreeBorder(nodes_[node]))
      other = nodes_.FindAcrossTip(node, isBorder);
    if (other >= 0) nodes_.Unite(node, other);
  }
}

bool VyrSmallPieces::PartsBridge(const Piece& piece) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    const VyrCell* const support = piece.supports[k];
    const auto isOnBorder = [&](int node) {
      return nodes_[node].sides[k].vertex && operands_.IsOnFreeBorder(k, nodes_[node]);
    };
    return support->GetDimension() == 1 && std::ranges::all_of(piece.nodes, isOnBorder) &&
           nodes_[piece.nodes[0]].sides[k].vertex != nodes_[piece.nodes[1]].sides[k].vertex &&
           operands_.GetFacesBeside(k, static_cast<const VyrEdge*>(support)).Size() > 1;
  });
}

void VyrSmallPieces::DropCrumbs() {
  if (!operands_[0].faces.Size() || !operands_[1].faces.Size()) return;
  VyrUnitedSets connected(nodes_.Size());
  for (const Piece& piece : pieces_) {
    if (!piece.isDropped) connected.Unite(piece.nodes[1], piece.nodes[0]);
  }
  std::vector<bool> isLarge(nodes_.Size(), false);
  const double reach = VyrContactNodes::kReach * resolution_;
  for (const Piece& piece : pieces_) {
    if (piece.isDropped) continue;
    const int head = connected.Find(piece.nodes[0]);
    if (operands_.LieAcrossFace(nodes_[piece.nodes[0]], nodes_[piece.nodes[1]]) || PartsBridge(piece))
      isLarge[head] = true;
    for (const double at : {piece.from, 0.5 * (piece.from + piece.to), piece.to}) {
      if (piece.curve->EvalPoint({at, piece.curve}).DistanceTo(nodes_[head].point) > reach) isLarge[head] = true;
    }
  }
  for (Piece& piece : pieces_) {
    if (!isLarge[connected.Find(piece.nodes[0])]) piece.isDropped = true;
  }
}
