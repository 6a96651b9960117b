#include "VyrContactCheck.h"

#include <algorithm>
#include <array>
#include <stdexcept>
#include <utility>

#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrVertex.h"

namespace {
bool IsAsked() {
  static const bool isAsked = VyrMathDebug::_integerGetEnv("VyrContactCheck") != 0;
  return isAsked;
}
}  // namespace

void VyrContactCheck::Require(Promise last) const {
  if (!IsAsked()) return;
  const std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  const VyrBoxTree nodeTree = MakeNodeTree();
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    const Piece& piece = pieces_[i];
    if (piece.isDropped) continue;
    const std::pair<Promise, bool> kept[] = {
        {kAreFound, EndsAtStandingNodes(piece) && !IsThereTwice(i, around)},
        {kAreCut, piece.nodes[0] != piece.nodes[1] && !PassesNode(piece, nodeTree)},
        {kAreLinked, piece.from < piece.to},
        {kAreLaid, EndsOnItsEdges(piece)},
    };
    for (const auto& [promise, isKept] : kept) {
      if (promise > last || isKept) continue;
      throw std::logic_error("contacts: after phase " + std::to_string(last) + " piece " + std::to_string(i) +
                             " breaks promise " + std::to_string(promise));
    }
  }
}

VyrBoxTree VyrContactCheck::MakeNodeTree() const {
  std::vector<VyrMathBox> boxes;
  for (int node = 0; node < nodes_.Size(); ++node) boxes.emplace_back(nodes_[node].point, nodes_[node].point);
  return VyrBoxTree(boxes);
}

bool VyrContactCheck::EndsAtStandingNodes(const Piece& piece) const {
  return std::ranges::all_of(piece.nodes, [&](int node) { return nodes_[node].main < 0; });
}

bool VyrContactCheck::IsThereTwice(int number, const std::vector<VyrFewList<int>>& around) const {
  const Piece& piece = pieces_[number];
  return std::ranges::any_of(around[piece.nodes[0]], [&](int i) {
    return i > number && std::ranges::is_permutation(pieces_[i].nodes, piece.nodes) &&
           piece.Passes(pieces_[i].GetMiddle(), resolution_);
  });
}

bool VyrContactCheck::PassesNode(const Piece& piece, const VyrBoxTree& nodeTree) const {
  VyrMathBox box;
  const VyrCrvLimits limits({piece.from, piece.curve}, {piece.to, piece.curve});
  piece.curve->GetBoundingBox(box, &limits);
  return std::ranges::any_of(nodeTree.Find(box, resolution_), [&](int node) {
    const VyrMathPoint& point = nodes_[node].point;
    if (nodes_[node].main >= 0 || std::ranges::count(piece.nodes, node) || !piece.Passes(point, resolution_ / 2))
      return false;
    return std::ranges::all_of(piece.nodes,
                               [&](int end) { return piece.GetEnd(end).DistanceTo(point) > 2 * resolution_; });
  });
}

bool VyrContactCheck::EndsOnItsEdges(const Piece& piece) const {
  const auto endsOn = [&](int node, int k, const VyrCell* edge) {
    const auto isOn = [&](const VyrContactSide& side) {
      const VyrCell* const cell = side.GetCell();
      return cell && (cell == edge || cell->IsBounding(edge));
    };
    return isOn(nodes_[node].sides[k]) || std::ranges::any_of(nodes_[node].passes, isOn);
  };
  return std::ranges::all_of(std::array{0, 1}, [&](int k) {
    std::vector<VyrCell*> edges = piece.along[k];
    if (piece.supports[k]->GetDimension() == 1) edges.push_back(piece.supports[k]);
    return std::ranges::all_of(
        edges, [&](const VyrCell* edge) { return endsOn(piece.nodes[0], k, edge) && endsOn(piece.nodes[1], k, edge); });
  });
}
