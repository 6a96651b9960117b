/*
 * Walks two trees of boxes together, the nearest pair of nodes first, and hands each pair of
 * elements it reaches to Evaluate. The bound is read anew at each step, so a lower bound set
 * during the walk cuts off pairs that are already queued. It ends when the queue is empty, when
 * ShouldContinue says no, when the bound is passed or when Evaluate fails.
 */
#include "VyrDistanceBoxPairTraversal.h"

#include <queue>
#include <vector>

#include "VyrDistanceElementsInVoxelTree.h"
#include "VyrStatus.h"

namespace {

struct NodePair {
  VyrDistanceTraversalNode *a, *b;
  double squaredDistance;
  int number;

  // The nearest comes first, of equal ones the last made: that goes down to elements soonest.
  bool operator<(const NodePair& other) const {
    return squaredDistance != other.squaredDistance ? squaredDistance > other.squaredDistance : number < other.number;
  }
};

std::vector<VyrDistanceTraversalNode*> GetChildren(VyrDistanceTraversalNode* node) {
  std::vector<VyrDistanceTraversalNode*> children;
  node->Expand(children);
  // A leaf stands in for its own children, so that it can be paired with the children of a deeper
  // node. An empty list would drop the pair.
  if (children.empty()) children.push_back(node);
  return children;
}

}  // namespace

int VyrDistanceBoxPairTraversal::Traverse() {
  VyrDistanceElementsInVoxelTree *const containerA = GetContainerA(), *const containerB = GetContainerB();
  VyrDistanceTraversalNode* const rootA = containerA ? containerA->GetRootNode() : nullptr;
  VyrDistanceTraversalNode* const rootB = containerB ? containerB->GetRootNode() : nullptr;
  if (!rootA || !rootB) return E_FAIL;

  std::priority_queue<NodePair> pairs;
  int count = 0;
  const auto add = [&](VyrDistanceTraversalNode* a, VyrDistanceTraversalNode* b) {
    const double squaredDistance = a->GetSquaredDistance(*b);
    if (squaredDistance < GetSquaredBound()) pairs.push({a, b, squaredDistance, ++count});
  };
  add(rootA, rootB);
  int status = S_OK;
  while (!pairs.empty() && ShouldContinue()) {
    const NodePair nearest = pairs.top();
    pairs.pop();
    // The bound may have shrunk since this pair was queued. All pairs left are at least as far, so
    // none of them needs a look.
    if (nearest.squaredDistance > GetSquaredBound()) break;
    VyrDistanceBoxElement *const a = nearest.a->GetElement(), *const b = nearest.b->GetElement();
    if (a && b) {
      status = Evaluate(a, b);
      // A negative status ends the walk and goes back to the caller.
      if (status < 0) break;
      continue;
    }
    const std::vector<VyrDistanceTraversalNode*> childrenB = GetChildren(nearest.b);
    for (VyrDistanceTraversalNode* const childA : GetChildren(nearest.a)) {
      for (VyrDistanceTraversalNode* const childB : childrenB) add(childA, childB);
    }
  }
  return status;
}
