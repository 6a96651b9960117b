#pragma once
#include <vector>

#include "VyrKroVirtual.h"

// General tree of untyped nodes with a current place. The nodes are not owned.
class VyrFrFNodeIterator : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrFrFNodeIterator, VyrKroVirtual)
  // The size is a hint.
  explicit VyrFrFNodeIterator(void* root = nullptr, int size = 10);

  // Under the current node; the first one becomes the root. The new node becomes the current one, so that a line grows
  // by adding.
  void AddNode(void* node);
  void RemoveAllNodes() { nodes_.clear(), current_ = 0; }

  // Null in an empty tree.
  void* GetCurrent() const { return nodes_.empty() ? nullptr : nodes_[current_].object; }
  int GetNbChildren() const { return nodes_.empty() ? 0 : static_cast<int>(nodes_[current_].children.size()); }
  void GoToRoot() { current_ = 0; }
  // Children count from 1, in the order of adding. There is no step out of the tree.
  void GoToChild(int i);
  void GoToParent();

  // All nodes once, parents first, cut after each leaf.
  std::vector<std::vector<void*>> GetBranches() const;

private:
  struct Node {
    void* object;
    int parent;
    std::vector<int> children;
  };
  std::vector<Node> nodes_;
  int current_ = 0;
};
