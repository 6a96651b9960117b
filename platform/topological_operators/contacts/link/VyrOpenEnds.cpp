/*
 * Closes chains of pieces that stop short of one another inside a gap. FindPairs matches open
 * ends, nearest first, and AreInOneGap decides which may belong together. CutPastEnds then trims a
 * piece that overshoots the end of its partner, while Link simply unites the nodes. Both work on
 * pairs found beforehand, so the pairs have to be found again once the pieces are settled.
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
#include "VyrJointSides.h"
#include "VyrVertex.h"

std::vector<VyrOpenEnds::Pair> VyrOpenEnds::FindPairs() const {
  struct End {
    int node, piece;
  };
  const std::vector<int> degrees = pieces_.CountAtNodes();
  std::vector<End> ends;
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    for (const int node : pieces_[i].nodes) {
      // An end is open if nothing else comes to its node. On a free border a piece may rightly
      // stop.
      if (!pieces_[i].isDropped && degrees[node] == 1 && !operands_.IsOnFreeBorder(nodes_[node]))
        ends.push_back({node, i});
    }
  }
  constexpr double kFlattest = VyrContactOperands::kFlattestCrossing;
  std::vector<VyrMathBox> boxes;
  for (const End& end : ends) boxes.emplace_back(nodes_[end.node].point, nodes_[end.node].point);
  const VyrBoxTree tree(boxes);
  std::vector<std::pair<double, Pair>> pairs;
  for (const auto& [i, j] : tree.FindPairs(tree, nodes_.GetReachAcross(operands_.GetWidestGap()) / kFlattest)) {
    const End &end = ends[i], &other = ends[j];
    // The tree gives each pair in both orders and each end with itself; i < j leaves one of them.
    if (i >= j || !AreInOneGap(end.node, other.node)) continue;
    const double apart = nodes_[end.node].point.DistanceTo(nodes_[other.node].point);
    // Along what is as tight as the resolution a way of any length is one.
    if (!operands_.HasGaps() && apart > nodes_.GetReachAcross(operands_.GetWidestGap())) continue;
    pairs.push_back({apart, {{end.node, other.node}, {end.piece, other.piece}}});
  }
  std::ranges::stable_sort(pairs, {}, &std::pair<double, Pair>::first);
  std::vector<Pair> nearest;
  std::set<int> taken;  // only looked up
  // Greedy from the shortest way on, each node in one pair at most. With ends at 0, 1 and 1.5 the
  // last two are paired, and the first waits for another round.
  for (const auto& [apart, pair] : pairs) {
    if (taken.contains(pair.nodes[0]) || taken.contains(pair.nodes[1])) continue;
    taken.insert({pair.nodes[0], pair.nodes[1]});
    nearest.push_back(pair);
  }
  return nearest;
}

// Both operands need a side that the two nodes share. Their gaps add up, 0.3 and 0.2 to 0.5, as
// the ends may be off across both; a shared face adds nothing. Each node must then be near enough
// to the shared edge or vertex.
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
      // A copy, since the original is dropped and the trimmed part is appended as a piece of its
      // own.
      Piece part = pieces_[pair.pieces[k]];
      const VyrMathPoint place = pieces_[pair.pieces[1 - k]].GetEnd(next);
      const std::optional<double> at = part.FindBeside(place);
      if (!at) continue;
      const VyrMathPoint foot = part.curve->EvalPoint({*at, part.curve});
      // A foot at its own end leaves nothing to trim, and one too far from the partner is no
      // continuation of it.
      if (foot.DistanceTo(part.GetEnd(node)) < resolution_ ||
          foot.DistanceTo(place) > nodes_.GetRoomInGap(operands_.GetWidestGap())) {
        continue;
      }
      (part.nodes[0] == node ? part.from : part.to) = *at;
      // Comes after the new limit is set, as the old node tells which end that is.
      std::ranges::replace(part.nodes, node, next);
      pieces_[pair.pieces[k]].isDropped = true;
      pieces_.AppendPart(part, pair.pieces[k]);
      hasCut = true;
      // The two now share a node, so the partner must not be trimmed as well.
      break;
    }
  }
  return hasCut;
}

void VyrOpenEnds::Link() {
  // A piece that is too short for what it leads over then goes, and leaves another end.
  for (std::vector<Pair> pairs = FindPairs(); !pairs.empty(); pairs = FindPairs()) {
    for (const Pair& pair : pairs) nodes_.UniteFar(pair.nodes[0], pair.nodes[1]);
    pieces_.Settle();
  }
}

void VyrOpenEnds::DropTouchesBeforeCrossings() {
  if (!operands_.HasGaps()) return;
  const VyrJointSides sides(contacts_);
  // Goes piece by piece: one that is dropped no longer counts as a cut for those after it. The
  // pieces are not settled here.
  for (Piece& piece : pieces_) piece.isDropped = piece.isDropped || sides.TouchesBeforeCrossing(piece);
}
