/*
 * Finds loose ends of contact pieces and joins them across the gaps of edges and vertices. Two
 * ends in one gap are joined either by cutting one piece back beside the other's end or by uniting
 * their nodes, round after round until no pair is left. A separate step looks at one face at a
 * time: where a single piece stops inside a face, a piece that leads on to the face's border is
 * given a way in that face. All steps share pieces_ and nodes_, and search for pairs or ends
 * afresh, since joining changes them.
 */
#include "VyrOpenEnds.h"

#include <algorithm>
#include <array>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFewList.h"
#include "VyrPCurve.h"
#include "VyrVertex.h"

// Matches greedily, nearest first, and puts a node into one pair at most. With A and B 1 apart and
// B and C 2 apart, A and B become a pair and C stays open until a later call.
std::vector<VyrOpenEnds::Pair> VyrOpenEnds::FindPairs() const {
  struct End {
    int node, piece;
  };
  const std::vector<int> degrees = pieces_.CountAtNodes();
  std::vector<End> ends;
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    for (const int node : pieces_[i].nodes) {
      if (!pieces_[i].isDropped && degrees[node] == 1 && !operands_.IsOnFreeBorder(nodes_[node]))
        ends.push_back({node, i});
    }
  }
  constexpr double kFlattest = VyrContactOperands::kFlattestCrossing;
  std::vector<VyrMathBox> boxes;
  for (const End& end : ends) boxes.emplace_back(nodes_[end.node].point, nodes_[end.node].point);
  const VyrBoxTree tree(boxes);
  std::vector<std::pair<double, Pair>> pairs;
  // The tree is searched against itself, so i < j keeps one of the two orders of a pair and no end
  // with itself.
  for (const auto& [i, j] : tree.FindPairs(tree, nodes_.GetReachAcross(operands_.GetWidestGap()) / kFlattest)) {
    const End &end = ends[i], &other = ends[j];
    if (i >= j || !AreInOneGap(end.node, other.node)) continue;
    const double apart = nodes_[end.node].point.DistanceTo(nodes_[other.node].point);
    // Along what is as tight as the resolution a way of any length is one.
    if (!operands_.HasGaps() && apart > nodes_.GetReachAcross(operands_.GetWidestGap())) continue;
    pairs.push_back({apart, {{end.node, other.node}, {end.piece, other.piece}}});
  }
  std::ranges::stable_sort(pairs, {}, &std::pair<double, Pair>::first);
  std::vector<Pair> nearest;
  std::set<int> taken;  // only looked up
  for (const auto& [apart, pair] : pairs) {
    if (taken.contains(pair.nodes[0]) || taken.contains(pair.nodes[1])) continue;
    taken.insert({pair.nodes[0], pair.nodes[1]});
    nearest.push_back(pair);
  }
  return nearest;
}

// Adds up the gaps of what both nodes share in each operand, and fails if one operand has no
// common side. Both nodes must then lie within reach of their feet on the shared edges or
// vertices; a side that is just a face sets no such limit.
bool VyrOpenEnds::AreInOneGap(int node, int other) const {
  double gap = 0;
  std::optional<VyrContactSide> common[2];
  for (const int k : {0, 1}) {
    common[k] = nodes_.FindCommonSide(node, other, k, operands_.GetWidestGap());
    if (!common[k]) return false;
    if (common[k]->edge) gap += VyrGetGapOf(common[k]->edge);
    if (common[k]->vertex) gap += operands_.GetGapAround(k, *common[k]->vertex);
  }
  if (gap <= VyrContactOperands::kTightGap * resolution_) return false;
  // Added only after the test above, so that the resolution widens the reach but cannot make a
  // tight contact pass for a gap.
  gap += resolution_;
  return std::ranges::all_of(std::array{node, other}, [&](int one) {
    const VyrMathPoint& point = nodes_[one].point;
    return std::ranges::all_of(common, [&](const auto& side) {
      if (!side->edge && !side->vertex) return true;
      const VyrMathPoint foot = side->edge ? VyrGetFootOn(*side->edge, point) : side->vertex->GetMathPoint();
      return foot.DistanceTo(point) < nodes_.GetReachAcross(gap) + nodes_[one].reach;
    });
  });
}

bool VyrOpenEnds::CutPastEnds() {
  bool hasCut = false;
  for (const Pair& pair : FindPairs()) {
    for (const int k : {0, 1}) {
      const int node = pair.nodes[k], next = pair.nodes[1 - k];
      // Works on a copy: the original is only marked as dropped, and the shortened part is
      // appended in its place.
      Piece part = pieces_[pair.pieces[k]];
      const VyrMathPoint place = pieces_[pair.pieces[1 - k]].GetEnd(next);
      const std::optional<double> at = part.FindBeside(place);
      if (!at) continue;
      const VyrMathPoint foot = part.curve->EvalPoint({*at, part.curve});
      // A foot at the present end would cut off nothing, and one too far from the other end would
      // not bridge the gap.
      if (foot.DistanceTo(part.GetEnd(node)) < resolution_ ||
          foot.DistanceTo(place) > nodes_.GetRoomInGap(operands_.GetWidestGap())) {
        continue;
      }
      (part.nodes[0] == node ? part.from : part.to) = *at;
      // Must follow the choice between from and to, which still needs the old node to tell the two
      // ends apart.
      std::ranges::replace(part.nodes, node, next);
      pieces_[pair.pieces[k]].isDropped = true;
      pieces_.AppendPart(part, pair.pieces[k]);
      hasCut = true;
      // The cut piece now ends in the other's node, so the pair is joined and the second piece
      // keeps its length.
      break;
    }
  }
  return hasCut;
}

void VyrOpenEnds::Link() {
  // A piece that is too short for what it leads over then goes, and leaves another end.
  for (std::vector<Pair> pairs = FindPairs(); !pairs.empty(); pairs = FindPairs()) {
    // No node is in two pairs of a round, so the whole round can be united before the pieces
    // settle and the search starts again.
    for (const Pair& pair : pairs) nodes_.UniteFar(pair.nodes[0], pair.nodes[1]);
    pieces_.Settle();
  }
}

// Counts for each face and node how many piece ends meet there; a count of one off the border is
// an open end. A piece closed in one node adds two, and so is no end.
std::vector<std::pair<VyrFace*, int>> VyrOpenEnds::FindEndsInFaces(int k) const {
  struct Place {
    VyrFace* face = nullptr;
    int pieces = 0;
  };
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
      // The support was counted already, and a piece on an edge of the face runs along its border,
      // not through its inside.
      if (way.face != support && !support->IsBounding(way.face)) add(way.face, piece);
    }
  }
  std::vector<std::pair<VyrFace*, int>> ends;
  for (const auto& [key, place] : places) {
    if (place.pieces == 1 && !IsOnBorder(key.second, k, *place.face)) ends.emplace_back(place.face, key.second);
  }
  return ends;
}

bool VyrOpenEnds::IsOnBorder(int node, int k, const VyrFace& face) const {
  const auto isOn = [&](const VyrContactSide& side) {
    const VyrCell* const cell = side.GetCell();
    return cell && cell->IsBounding(&face);
  };
  return isOn(nodes_[node].sides[k]) || std::ranges::any_of(nodes_[node].passes, isOn);
}

// Expects a node where the piece ends. The other end must be on the border of the face, and the
// edge of the other operand must be wider than the resolution, or there is no way.
std::optional<VyrWayInFace> VyrOpenEnds::FindWayToBorder(const Piece& piece, int k, VyrFace* face, int node) const {
  const double gap = VyrGetGapOf(piece.supports[1 - k]);
  const int border = piece.nodes[piece.nodes[0] == node ? 1 : 0];
  if (piece.supports[k] == face || gap <= resolution_ || !IsOnBorder(border, k, *face)) return std::nullopt;
  auto* const joint = static_cast<VyrEdge*>(piece.supports[1 - k]);
  VyrCrvParam from = VyrFindFootOn(*joint, piece.GetEnd(node)), to = VyrFindFootOn(*joint, piece.GetEnd(border));
  if (from.GetParam() > to.GetParam()) std::swap(from, to);
  const std::vector<Tied> all = TieToSurface(joint, face, {from, to}, gap);
  // Several stretches, or none, leave open which one leads to the border.
  if (all.size() != 1) return std::nullopt;
  const Tied& tied = all.front();
  return VyrWayInFace{face, tied.pcurve, tied.curve->ConvertLimits(tied.limits, tied.pcurve)};
}

void VyrOpenEnds::PartUpToBorders() {
  if (!operands_.HasGaps()) return;
  const std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  for (const int k : {0, 1}) {
    for (const auto& [face, node] : FindEndsInFaces(k)) {
      // The first piece that yields a way is enough, as the node then has a second piece in the
      // face.
      for (const int i : around[node]) {
        const std::optional<VyrWayInFace> way = FindWayToBorder(pieces_[i], k, face, node);
        if (!way) continue;
        pieces_[i].others[k].push_back(*way);
        break;
      }
    }
  }
}
