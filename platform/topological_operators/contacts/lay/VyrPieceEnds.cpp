/*
 * Completes what pieces and their end nodes know about the edges and faces they touch.
 * EndOnAllEdgesAlong adds a pass to an end node for an edge that its piece follows but the node
 * doesn't name yet. PartUpToBorders looks for pieces that stop inside a face with no other to
 * carry on, and tries to give them a way in that face up to its border. It acts on operands with
 * gaps, while LayAlongBothSidesOfTip is used on those without.
 */
#include "VyrPieceEnds.h"

#include <algorithm>
#include <map>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFewList.h"
#include "VyrPCurve.h"
#include "VyrVertex.h"

void VyrPieceEnds::LayAlongBothSidesOfTip(Piece& piece, int k) const {
  if (piece.supports[k]->GetDimension() != 1) return;
  const auto& edge = static_cast<const VyrEdge&>(*piece.supports[k]);
  for (const int end : piece.nodes) {
    const VyrVertex* const tip = nodes_[end].sides[k].vertex;
    if (!tip || !tip->IsBounding(&edge)) continue;
    // At a tip two edges of one face may lie so close that the piece stays on both. The second is
    // then noted in along, which EndOnAllEdgesAlong reads right after.
    for (VyrEdge* const other : operands_.GetEdgesAround(k, *tip)) {
      if (other != &edge && VyrHaveCommonFace(edge, *other) && piece.StaysOnEdge(*other, resolution_))
        piece.along[k].push_back(other);
    }
  }
}

void VyrPieceEnds::EndOnAllEdgesAlong() {
  const auto endOn = [&](const Piece& piece, int k, VyrCell* cell) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    const auto isOn = [&](const VyrContactSide& side) {
      // A vertex stands for the edges it bounds, so a node there needs no pass for them.
      return side.vertex ? side.vertex->IsBounding(edge) : side.edge == edge;
    };
    for (const int end : piece.nodes) {
      VyrContactNode& node = nodes_[end];
      if (!isOn(node.sides[k]) && std::ranges::none_of(node.passes, isOn))
        node.passes.push_back(operands_.MakeSide(edge, VyrGetFootOn(*edge, node.point)));
    }
  };
  for (Piece& piece : pieces_) {
    if (piece.isDropped) continue;
    for (const int k : {0, 1}) {
      if (!operands_.HasGaps()) LayAlongBothSidesOfTip(piece, k);
      if (piece.supports[k]->GetDimension() == 1) endOn(piece, k, piece.supports[k]);
      for (VyrCell* const edge : piece.along[k]) endOn(piece, k, edge);
    }
  }
}

std::vector<std::pair<VyrFace*, int>> VyrPieceEnds::FindEndsInFaces(int k) const {
  struct Place {
    VyrFace* face = nullptr;
    int pieces = 0;
  };
  // Two pieces that meet in a face at node 4 give a count of 2 and lead on through it, while a
  // count of 1 is an end. Sorting by tag keeps the order free of where faces lie in memory.
  std::map<std::pair<unsigned, int>, Place> places;  // by the tag of the face and the node
  const auto add = [&](VyrFace* face, const Piece& piece) {
    for (const int node : piece.nodes) {
      Place& place = places[{face->GetTag(), node}];
      place.face = face;
      ++place.pieces;
    }
  };
  for (const Piece& piece : pieces_) {
    VyrCell* const support = piece.supports[k];
    if (piece.isDropped) continue;
    if (support->GetDimension() == 2) add(static_cast<VyrFace*>(support), piece);
    for (const VyrWayInFace& way : piece.others[k]) {
      if (way.face != support && !support->IsBounding(way.face)) add(way.face, piece);
    }
  }
  std::vector<std::pair<VyrFace*, int>> ends;
  for (const auto& [key, place] : places) {
    if (place.pieces == 1 && !IsOnBorder(key.second, k, *place.face)) ends.emplace_back(place.face, key.second);
  }
  return ends;
}

bool VyrPieceEnds::IsOnBorder(int node, int k, const VyrFace& face) const {
  const auto isOn = [&](const VyrContactSide& side) {
    const VyrCell* const cell = side.GetCell();
    return cell && cell->IsBounding(&face);
  };
  return isOn(nodes_[node].sides[k]) || std::ranges::any_of(nodes_[node].passes, isOn);
}

std::optional<VyrWayInFace> VyrPieceEnds::FindWayToBorder(const Piece& piece, int k, VyrFace* face, int node) const {
  const double gap = VyrGetGapOf(piece.supports[1 - k]);
  const int border = piece.nodes[piece.nodes[0] == node ? 1 : 0];
  if (piece.supports[k] == face || gap <= resolution_ || !IsOnBorder(border, k, *face)) return std::nullopt;
  auto* const joint = static_cast<VyrEdge*>(piece.supports[1 - k]);
  VyrCrvParam from = VyrFindFootOn(*joint, piece.GetEnd(node)), to = VyrFindFootOn(*joint, piece.GetEnd(border));
  // The piece may run against the joint, but the limits for the tie have to rise.
  if (from.GetParam() > to.GetParam()) std::swap(from, to);
  const std::vector<Tied> all = TieToSurface(joint, face, {from, to}, gap);
  // With no tied curve there is no way, and with several it would be unclear which to take.
  if (all.size() != 1) return std::nullopt;
  const Tied& tied = all.front();
  return VyrWayInFace{face, tied.pcurve, tied.curve->ConvertLimits(tied.limits, tied.pcurve)};
}

void VyrPieceEnds::PartUpToBorders() {
  if (!operands_.HasGaps()) return;
  const std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  for (const int k : {0, 1}) {
    for (const auto& [face, node] : FindEndsInFaces(k)) {
      for (const int i : around[node]) {
        const std::optional<VyrWayInFace> way = FindWayToBorder(pieces_[i], k, face, node);
        if (!way) continue;
        // One way is enough to carry the end to the border, so the other pieces at the node are
        // left as they are.
        pieces_[i].others[k].push_back(*way);
        break;
      }
    }
  }
}
