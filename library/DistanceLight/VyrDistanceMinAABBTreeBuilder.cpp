/*
 * Builds a binary tree of boxes from the bottom up, joining those whose common box is small.
 * Leaves come in through AddLeaf, Build joins them through BuildPart, and large sets are first
 * halved in space. Until Build hands them to the tree, the nodes belong to nodes_ and the
 * destructor deletes their attributes as well; afterwards the builder is empty.
 */
#include "VyrDistanceMinAABBTreeBuilder.h"

#include <algorithm>
#include <span>

#include "VyrMathConstants.h"

namespace {

// So many nodes are paired each with each; of more the two halves are built first.
constexpr std::size_t kMostPaired = 64;

struct Partner {
  VyrPolyAABBTreeNode *node, *partner;
  double volume;
};

Partner FindPartner(std::span<VyrPolyAABBTreeNode* const> nodes, VyrPolyAABBTreeNode* node) {
  Partner best{node, nullptr, VyrdoubleMax};
  for (VyrPolyAABBTreeNode* const other : nodes) {
    if (other == node) continue;
    const double volume = node->UnionVolume(*other);
    // The first other node is taken whatever its volume, so partner is null only if the node
    // stands alone.
    if (!best.partner || volume < best.volume) best.partner = other, best.volume = volume;
  }
  return best;
}

// Puts the half with the lower centres first, along the side on which they spread most.
void Halve(std::span<VyrPolyAABBTreeNode*> nodes) {
  // Twice the real centre, which is enough for comparing.
  const auto centre = [](const VyrPolyAABBTreeNode* node, int axis) {
    return node->GetBox().low[axis] + node->GetBox().high[axis];
  };
  int widest = 0;
  // Below any spread, so an axis is chosen even if the centres coincide.
  float width = -1;
  for (int axis : {0, 1, 2}) {
    const auto [low, high] = std::minmax_element(nodes.begin(), nodes.end(),
                                                 [&](auto* a, auto* b) { return centre(a, axis) < centre(b, axis); });
    const float spread = centre(*high, axis) - centre(*low, axis);
    if (spread > width) width = spread, widest = axis;
  }
  std::stable_sort(nodes.begin(), nodes.end(), [&](auto* a, auto* b) { return centre(a, widest) < centre(b, widest); });
}

}  // namespace

void VyrDistanceBoxTreeDeleter::operator()(VyrPolyAABBTree* tree) const {
  // Has to come first, as it is called on the tree that the next line deletes.
  tree->DeleteAttributes();
  delete tree;
}

VyrDistanceMinAABBTreeBuilder::VyrDistanceMinAABBTreeBuilder() = default;

VyrDistanceMinAABBTreeBuilder::~VyrDistanceMinAABBTreeBuilder() {
  for (const auto& node : nodes_) delete node->GetAttribute();
}

// Join uses this for parents too, so nodes_ holds inner nodes as well as leaves. Returned pointers
// stay valid while the vector grows, because each node is allocated on its own.
VyrPolyAABBTreeNode* VyrDistanceMinAABBTreeBuilder::AddLeaf(const VyrMathBox& box) {
  nodes_.push_back(std::make_unique<VyrPolyAABBTreeNode>(box));
  return nodes_.back().get();
}

VyrPolyAABBTreeNode* VyrDistanceMinAABBTreeBuilder::Join(VyrPolyAABBTreeNode* first, VyrPolyAABBTreeNode* second) {
  VyrMathBox box = first->GetBox();
  box.AddInside(second->GetBox());
  VyrPolyAABBTreeNode* const parent = AddLeaf(box);
  parent->SetChild(0, first);
  parent->SetChild(1, second);
  first->SetParent(parent);
  second->SetParent(parent);
  return parent;
}

// Needs at least one node. For 200 nodes, two halvings give four parts of 50, each paired on its
// own and then joined, which limits the quadratic search for partners.
VyrPolyAABBTreeNode* VyrDistanceMinAABBTreeBuilder::BuildPart(std::span<VyrPolyAABBTreeNode*> nodes) {
  if (nodes.size() > kMostPaired) {
    Halve(nodes);
    const std::size_t half = nodes.size() / 2;
    VyrPolyAABBTreeNode* const first = BuildPart(nodes.first(half));
    return Join(first, BuildPart(nodes.subspan(half)));
  }
  std::vector<VyrPolyAABBTreeNode*> level(nodes.begin(), nodes.end());
  while (level.size() > 1) {
    std::vector<Partner> partners;
    for (VyrPolyAABBTreeNode* const node : level) partners.push_back(FindPartner(level, node));
    std::stable_sort(partners.begin(), partners.end(),
                     [](const Partner& a, const Partner& b) { return a.volume < b.volume; });
    std::vector<VyrPolyAABBTreeNode*> next;
    for (const Partner& pair : partners) {
      // A node may be the partner of several others, so a pair is skipped once either one has been
      // joined in this round. The first pair is still free, so each round shortens the level and
      // the loop ends. With three nodes where A and B fit best, the next level is AB and C.
      if (!pair.node->GetParent() && !pair.partner->GetParent()) next.push_back(Join(pair.node, pair.partner));
    }
    for (VyrPolyAABBTreeNode* const node : level) {
      if (!node->GetParent()) next.push_back(node);
    }
    level = std::move(next);
  }
  return level.front();
}

VyrDistanceBoxTree VyrDistanceMinAABBTreeBuilder::Build() {
  if (nodes_.empty()) return nullptr;
  std::vector<VyrPolyAABBTreeNode*> leaves;
  // The leaves are copied out first because Join appends to nodes_ during the build.
  for (const auto& node : nodes_) leaves.push_back(node.get());
  VyrPolyAABBTreeNode* const root = BuildPart(leaves);
  VyrListPtr<VyrPolyAABBTreeNode> all;
  for (const auto& node : nodes_) all.Append(node.get());
  VyrDistanceBoxTree tree(new VyrPolyAABBTree(root, all));
  // Released only after the tree exists, so that the builder still owns the nodes if creating it
  // throws.
  for (auto& node : nodes_) node.release();  // the tree deletes them
  nodes_.clear();
  return tree;
}
