/*
 * Proves after each phase that the contacts keep what that phase and those before it promise, and
 * throws a logic error naming the first piece that does not. It works only when an environment
 * variable asks for it, and can then also print all nodes and pieces. Require gathers the pieces
 * around nodes and a box tree of the nodes once, and the single tests share them. Nothing in the
 * contacts is changed.
 */
#include "VyrContactCheck.h"

#include <algorithm>
#include <array>
#include <iostream>
#include <sstream>
#include <stdexcept>
#include <utility>

#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrVertex.h"

namespace {
int GetLevel() {
  // Read once, at the first call, so a later change of the variable has no effect. 0 turns the
  // checks off, and above 1 the contacts are also printed.
  static const int level = VyrMathDebug::_integerGetEnv("VyrContactCheck");
  return level;
}

constexpr const char* kPhases[] = {"found", "cut", "linked", "laid"};
// Indexed by the promise, as kPhases is, so the order of both must be that of the enumeration.
constexpr const char* kBroken[] = {"ends at a node that has become another one, or is there twice", "passes a node",
                                   "runs backwards", "ends beside an edge along which it runs"};

std::ostream& operator<<(std::ostream& out, const VyrMathPoint& point) {
  return out << '(' << point.GetX() << ' ' << point.GetY() << ' ' << point.GetZ() << ')';
}

// The kind of a cell and its number in the factory.
std::ostream& operator<<(std::ostream& out, const VyrCell* cell) {
  constexpr const char* kKinds[] = {"vertex", "edge", "face", "volume"};
  return cell ? out << kKinds[cell->GetDimension()] << ' ' << cell->GetPersistentTag() : out << "nothing";
}

std::ostream& operator<<(std::ostream& out, const VyrContactPiece& piece) {
  out << piece.GetEnd(piece.nodes[0]) << " to " << piece.GetEnd(piece.nodes[1]) << " between nodes " << piece.nodes[0]
      << " and " << piece.nodes[1];
  for (const int k : {0, 1}) {
    out << (k ? " and " : ", in ") << piece.supports[k];
    for (const VyrCell* const edge : piece.along[k]) out << " along " << edge;
  }
  return out;
}
}  // namespace

void VyrContactCheck::Require(Promise last) const {
  if (!GetLevel()) return;
  if (GetLevel() > 1) Show(last);
  const std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  const VyrBoxTree nodeTree = MakeNodeTree();
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    const Piece& piece = pieces_[i];
    if (piece.isDropped) continue;
    // All four are worked out whatever the phase, but only those up to the last one can throw.
    // After kAreCut a piece that runs backwards is passed over, while one with a merged end node
    // is reported, though that promise is of an earlier phase.
    const std::pair<Promise, bool> kept[] = {
        {kAreFound, EndsAtStandingNodes(piece) && !IsThereTwice(i, around)},
        {kAreCut, piece.nodes[0] != piece.nodes[1] && !PassesNode(piece, nodeTree)},
        {kAreLinked, piece.from < piece.to},
        {kAreLaid, EndsOnItsEdges(piece)},
    };
    for (const auto& [promise, isKept] : kept) {
      if (promise > last || isKept) continue;
      std::ostringstream text;
      text << "contacts: once pieces are " << kPhases[last] << ", number " << i << ' ' << kBroken[promise] << ": "
           << piece;
      throw std::logic_error(text.str());
    }
  }
}

void VyrContactCheck::Show(Promise promise) const {
  std::ostream& out = std::cerr;
  out << "Contacts, pieces are " << kPhases[promise] << '\n';
  for (int node = 0; node < nodes_.Size(); ++node) {
    const VyrContactNode& shown = nodes_[node];
    // A node whose main is 0 or more has become that other node, so it is left out.
    if (shown.main >= 0) continue;
    out << "  node " << node << ' ' << shown.point << " on " << shown.sides[0].GetCell() << " and "
        << shown.sides[1].GetCell() << '\n';
  }
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    if (!pieces_[i].isDropped) out << "  piece " << i << ' ' << pieces_[i] << '\n';
  }
}

VyrBoxTree VyrContactCheck::MakeNodeTree() const {
  std::vector<VyrMathBox> boxes;
  // Merged nodes get a box too, so that the place in the tree stays the number of the node.
  // PassesNode passes them over afterwards.
  for (int node = 0; node < nodes_.Size(); ++node) boxes.emplace_back(nodes_[node].point, nodes_[node].point);
  return VyrBoxTree(boxes);
}

bool VyrContactCheck::EndsAtStandingNodes(const Piece& piece) const {
  return std::ranges::all_of(piece.nodes, [&](int node) { return nodes_[node].main < 0; });
}

bool VyrContactCheck::IsThereTwice(int number, const std::vector<VyrFewList<int>>& around) const {
  const Piece& piece = pieces_[number];
  // A twin has both nodes in common, so looking around the first one is enough. Only higher
  // numbers count, which reports a pair once, by its lower piece. The nodes may be in either
  // order, but the middle of the other must lie on this piece: two different arcs between the same
  // nodes are no twins.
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
    // A node is passed only if it lies within half a resolution of the piece and more than two
    // from both ends. With a resolution of 0.001, one 0.0004 beside the curve and 0.003 from the
    // ends counts, but not one 0.0015 from an end.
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
      // A cell that bounds the edge, such as its end vertex, is on it as well.
      return cell && (cell == edge || cell->IsBounding(edge));
    };
    return isOn(nodes_[node].sides[k]) || std::ranges::any_of(nodes_[node].passes, isOn);
  };
  return std::ranges::all_of(std::array{0, 1}, [&](int k) {
    std::vector<VyrCell*> edges = piece.along[k];
    // A support of dimension 1 is an edge itself, so the piece has to end on it like on those it
    // runs along. The list is a copy because of this addition.
    if (piece.supports[k]->GetDimension() == 1) edges.push_back(piece.supports[k]);
    return std::ranges::all_of(
        edges, [&](const VyrCell* edge) { return endsOn(piece.nodes[0], k, edge) && endsOn(piece.nodes[1], k, edge); });
  });
}
