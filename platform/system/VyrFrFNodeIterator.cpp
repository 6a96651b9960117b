/*
 * Keeps the tree in one vector whose nodes name each other by index, so that links survive its
 * growth; the root is index 0 and its own parent.
 */
#include "VyrFrFNodeIterator.h"

VyrFrFNodeIterator::VyrFrFNodeIterator(void* root, int size) {
  nodes_.reserve(size > 0 ? size : 0);
  if (root) AddNode(root);
}

void VyrFrFNodeIterator::AddNode(void* node) {
  const int place = static_cast<int>(nodes_.size());
  nodes_.push_back({node, current_, {}});
  if (place > 0) nodes_[current_].children.push_back(place);
  current_ = place;
}

void VyrFrFNodeIterator::GoToChild(int i) {
  if (i >= 1 && i <= GetNbChildren()) current_ = nodes_[current_].children[i - 1];
}

void VyrFrFNodeIterator::GoToParent() {
  if (!nodes_.empty()) current_ = nodes_[current_].parent;
}

// Depth first with a stack; children go on it in reverse so that the first comes off first. Root A
// with children B and C, and D under B, gives {A, B, D} and {C}.
std::vector<std::vector<void*>> VyrFrFNodeIterator::GetBranches() const {
  std::vector<std::vector<void*>> branches;
  std::vector<int> waiting;
  if (!nodes_.empty()) waiting.push_back(0);
  bool isNewBranch = true;
  while (!waiting.empty()) {
    const Node& node = nodes_[waiting.back()];
    waiting.pop_back();
    if (isNewBranch) branches.emplace_back();
    branches.back().push_back(node.object);
    waiting.insert(waiting.end(), node.children.rbegin(), node.children.rend());
    isNewBranch = node.children.empty();
  }
  return branches;
}
