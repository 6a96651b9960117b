/*
 * Rounds exact boxes outwards to single precision, measures how well two nodes pair, and takes
 * over a finished set of nodes, whose attributes are freed by a separate call.
 */
#include "VyrPolyAABBTree.h"

namespace {
// The next single-precision number that is not on the inner side of the value.
float Below(double value) {
  const float rounded = static_cast<float>(value);
  // The cast rounds to nearest, so it may land above: 0.1 becomes about 0.1000000015 and steps
  // down to about 0.0999999940.
  return rounded > value ? std::nextafter(rounded, -std::numeric_limits<float>::infinity()) : rounded;
}
float Above(double value) {
  return -Below(-value);
}
}  // namespace

VyrPolyBoxf::VyrPolyBoxf(const VyrMathBox& box) {
  VyrMathPoint lowCorner, highCorner;
  // Without extremities the members keep their defaults, 1 above -1, which reads as empty.
  if (!box.GetExtremities(lowCorner, highCorner)) return;
  double lowest[3], highest[3];
  lowCorner.GetCoord(lowest);
  highCorner.GetCoord(highest);
  for (int i = 0; i < 3; ++i) low[i] = Below(lowest[i]), high[i] = Above(highest[i]);
}

VyrPolyBoxf::operator VyrMathBox() const {
  return IsEmpty() ? VyrMathBox() : VyrMathBox({low[0], low[1], low[2]}, {high[0], high[1], high[2]});
}

double VyrPolyAABBTreeNode::UnionVolume(const VyrPolyAABBTreeNode& other) const {
  VyrMathBox both = box_;
  both.AddInside(other.box_);
  const VyrMathVector size = both.GetSize();
  // A 10 by 10 by 0 union counts as 10 * 10 * 0.01 = 1, not 0.
  const double least = 1e-3 * std::max({size.GetX(), size.GetY(), size.GetZ()});
  return std::max(size.GetX(), least) * std::max(size.GetY(), least) * std::max(size.GetZ(), least);
}

VyrPolyAABBTree::VyrPolyAABBTree(VyrPolyAABBTreeNode* root, const VyrListPtr<VyrPolyAABBTreeNode>& nodes)
    : root_(root) {
  nodes_.reserve(nodes.Size());  // when this fails, the nodes are still the caller's
  // The reserved room means no reallocation can throw halfway through the handover.
  for (VyrPolyAABBTreeNode* node : nodes) nodes_.emplace_back(node);
}

void VyrPolyAABBTree::DeleteAttributes() {
  for (const auto& node : nodes_) {
    if (!node) continue;
    delete node->GetAttribute();
    // Cleared so that a second call deletes only null.
    node->SetAttribute(nullptr);
  }
}
