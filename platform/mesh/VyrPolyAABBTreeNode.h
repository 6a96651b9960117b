#pragma once
#include "VyrPolyAABBTreeNodeAttribute.h"
#include "VyrPolyBoxf.h"

// Node of a box tree: a plain record. Without children it is a leaf. Owns nothing.
class VyrPolyAABBTreeNode {
public:
  explicit VyrPolyAABBTreeNode(const VyrMathBox& box) : box_(box) {}

  const VyrPolyBoxf& GetBox() const { return box_; }
  // Volume of the box around both, by which nodes are paired. Each side counts at least a thousandth of the longest
  // one, so that the cells of a flat body do not all tie.
  double UnionVolume(const VyrPolyAABBTreeNode& other) const;

  VyrPolyAABBTreeNode* GetParent() const { return parent_; }
  void SetParent(VyrPolyAABBTreeNode* parent) { parent_ = parent; }
  // 0 or 1; either may be null.
  VyrPolyAABBTreeNode* GetChild(int i) const { return children_[i != 0]; }
  void SetChild(int i, VyrPolyAABBTreeNode* child) { children_[i != 0] = child; }
  VyrPolyAABBTreeNodeAttribute* GetAttribute() const { return attribute_; }
  void SetAttribute(VyrPolyAABBTreeNodeAttribute* attribute) { attribute_ = attribute; }

private:
  VyrPolyBoxf box_;
  VyrPolyAABBTreeNode* parent_ = nullptr;
  VyrPolyAABBTreeNode* children_[2] = {nullptr, nullptr};
  VyrPolyAABBTreeNodeAttribute* attribute_ = nullptr;
};

// Plain pair of borrowed nodes.
class VyrPolyAABBTreeNodePair {
public:
  VyrPolyAABBTreeNodePair(VyrPolyAABBTreeNode* a, VyrPolyAABBTreeNode* b) : first(a), second(b) {}
  VyrPolyAABBTreeNode *first, *second;
};
