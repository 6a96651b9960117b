#pragma once
#include <memory>
#include <vector>

#include "VyrForward.h"
#include "VyrPolyAABBTreeNode.h"

// Box tree as its builder made it. Owns all nodes, but not their attributes: those go with DeleteAttributes, called
// before the tree is deleted.
class VyrPolyAABBTree {
public:
  VyrPolyAABBTree(VyrPolyAABBTreeNode* root, const VyrListPtr<VyrPolyAABBTreeNode>& nodes);
  VyrPolyAABBTreeNode* GetRoot() const { return root_; }
  void DeleteAttributes();

private:
  VyrPolyAABBTreeNode* root_;
  std::vector<std::unique_ptr<VyrPolyAABBTreeNode>> nodes_;
};
