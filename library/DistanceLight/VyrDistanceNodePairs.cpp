/*
 * Walks two box trees together to find the nearest pair of cells, using lower bounds on the
 * distance to leave out whole branches. FindNearestCells first collects the leaf pairs, sorts them
 * by promise and then measures them, while ExploreNodePairs measures as it descends. Both share
 * Search, which holds the shrinking squared bound, the best result and any failure. Measuring also
 * leaves distances on the leaves of the first tree, and these sharpen the lower bounds of later
 * pairs.
 */
#include "VyrDistanceNodePairs.h"

#include <algorithm>
#include <cmath>

#include "VyrCell.h"
#include "VyrDistanceMinAABBTreeBuilder.h"
#include "VyrStatus.h"

namespace {

struct Candidate {
  VyrPolyAABBTreeNodePair pair;
  // A squared distance: between the centers for overlapping pairs, between the boxes or from a
  // stored measurement for separated ones.
  double key;
};

struct Candidates {
  std::vector<Candidate> overlapping, separated;
};

VyrDistanceMinAABBTreeNodeAttribute* GetAttribute(const VyrPolyAABBTreeNode& node) {
  return static_cast<VyrDistanceMinAABBTreeNodeAttribute*>(node.GetAttribute());
}

bool IsLeaf(const VyrPolyAABBTreeNode& node) {
  return !node.GetChild(0) && !node.GetChild(1);
}

VyrMathBox GetBox(const VyrPolyAABBTreeNode& node) {
  const auto* const leaf = GetAttribute(node);
  // A node with an attribute uses the box of its cell; other nodes use their own box.
  return leaf ? leaf->cellBox : VyrMathBox(node.GetBox());
}

// The leaf was measured against something: what lies near that cannot be much nearer to the leaf.
double GetBoundOf(const VyrPolyAABBTreeNode& measured, const VyrPolyAABBTreeNode& other) {
  const auto* const known = GetAttribute(measured);
  if (!known || known->distance < 0) return -1.0;
  const VyrMathBox box = GetBox(other);
  // This is the triangle inequality with plain, not squared, lengths. A leaf measured at 10 from a
  // box that lies 2 from the other box, with box sizes of 1 and 0, is at least 10 - 2 - 1 - 0 = 7
  // away. A negative outcome says nothing and is ignored by GetNodePairDistance.
  return known->distance - std::sqrt(known->box.SquareDistanceTo(box)) - box.GetSize().Norm() -
         known->box.GetSize().Norm();
}

// Calls `visit` for the children of both nodes in pairs; a leaf stands for its child.
template <class Visit>
void VisitChildren(VyrPolyAABBTreeNode* a, VyrPolyAABBTreeNode* b, Visit visit) {
  // A leaf takes part only at index 0, so no pair is visited twice. Two leaves would yield the
  // same pair again, so callers must deal with that case before they recurse.
  for (int i : {0, 1}) {
    VyrPolyAABBTreeNode* const childA = IsLeaf(*a) ? (i == 0 ? a : nullptr) : a->GetChild(i);
    if (!childA) continue;
    for (int j : {0, 1}) {
      VyrPolyAABBTreeNode* const childB = IsLeaf(*b) ? (j == 0 ? b : nullptr) : b->GetChild(j);
      if (childB) visit(childA, childB);
    }
  }
}

void Collect(VyrPolyAABBTreeNode* a, VyrPolyAABBTreeNode* b, double bound, Candidates& candidates) {
  const double distance = GetNodePairDistance(*a, *b, VyrNodePairLowerBound);
  // Everything below the two nodes lies inside their boxes, so a branch that is beyond the bound
  // can be dropped whole.
  if (VyrDistanceIsBeyond(distance, bound)) return;
  if (!IsLeaf(*a) || !IsLeaf(*b)) {
    VisitChildren(a, b, [&](auto* childA, auto* childB) { Collect(childA, childB, bound, candidates); });
  } else if (distance > 0) {
    candidates.separated.push_back({{a, b}, distance});
  } else {
    // Overlapping boxes all have distance 0, so their centers are compared to put them in some
    // useful order.
    candidates.overlapping.push_back({{a, b}, GetNodePairDistance(*a, *b, VyrNodePairCenters)});
  }
}

void AppendInOrder(std::vector<Candidate>& candidates, std::vector<VyrPolyAABBTreeNodePair>& pairs) {
  // The stable sort keeps pairs with equal keys in the order of the walk, which keeps the choice
  // among ties repeatable.
  std::stable_sort(candidates.begin(), candidates.end(),
                   [](const Candidate& a, const Candidate& b) { return a.key < b.key; });
  for (const Candidate& candidate : candidates) pairs.push_back(candidate.pair);
}

// The best answer of a search so far.
class Search {
public:
  // Both limits are squared distances. The measure is held by reference and must outlive the
  // search.
  Search(double bound, double stopThreshold, const VyrDistanceCellMeasure& measure)
      : bound_(bound), stopThreshold_(stopThreshold), measure_(measure) {}

  double GetBound() const { return bound_; }
  bool IsOver() const { return isOver_; }

  void Measure(const VyrPolyAABBTreeNode& a, const VyrPolyAABBTreeNode& b) {
    auto* const first = GetAttribute(a);
    const auto* const second = GetAttribute(b);
    if (!first || !second || !first->cell || !second->cell) return Fail(E_FAIL);
    std::unique_ptr<VyrDistanceMinKernelResult> found;
    const int status = measure_(first->cell, second->cell, bound_, found);
    if (status < 0) return Fail(status);
    if (!found) return;
    // The distance from a larger cell to a vertex is stored on the leaf of the larger cell, for
    // GetBoundOf. This happens before the comparison with the bound, because the distance is
    // useful even when the pair does not win. A later vertex overwrites it.
    if (first->cell->GetDimension() > 0 && second->cell->GetDimension() == 0) {
      first->distance = std::sqrt(found->squaredDistance);
      first->box = second->cellBox;
    }
    // Only a strictly smaller distance replaces the best one, so the first of several equal pairs
    // stays.
    if (found->squaredDistance >= bound_) return;
    bound_ = found->squaredDistance;
    isOver_ = bound_ < stopThreshold_;
    best_ = std::move(found);
  }

  int TakeResult(std::unique_ptr<VyrDistanceMinKernelResult>& result) {
    // A failure outweighs a result found earlier. Without a success the caller's result is left as
    // it was.
    if (failure_ < 0) return failure_;
    if (!best_) return S_FALSE;
    result = std::move(best_);
    return S_OK;
  }

private:
  void Fail(int status) { failure_ = status, isOver_ = true; }

  double bound_;
  double stopThreshold_;
  const VyrDistanceCellMeasure& measure_;
  bool isOver_ = false;
  int failure_ = 0;
  std::unique_ptr<VyrDistanceMinKernelResult> best_;
};

void Explore(VyrPolyAABBTreeNode* a, VyrPolyAABBTreeNode* b, Search& search) {
  // A pair whose lower bound equals the current bound is still explored here, whereas
  // VyrDistanceIsBeyond would drop it.
  if (search.IsOver() || search.GetBound() < GetNodePairDistance(*a, *b, VyrNodePairLowerBound)) return;
  if (IsLeaf(*a) && IsLeaf(*b)) return search.Measure(*a, *b);
  VisitChildren(a, b, [&](auto* childA, auto* childB) { Explore(childA, childB, search); });
}

}  // namespace

bool VyrDistanceIsBeyond(double distance, double bound) {
  constexpr double kRounding = 1e-12;
  // Distance 0 is never beyond, not even with a bound of 0, so overlapping pairs are kept.
  // Otherwise a pair that can at best equal the bound is dropped, with a small margin for
  // rounding: for a bound of 4 from just under 4 on.
  return distance > 0 && distance >= bound * (1 - kRounding);
}

double GetAttributeDistanceBound(const VyrPolyAABBTreeNode& a, const VyrPolyAABBTreeNode& b) {
  return std::max({GetBoundOf(a, b), GetBoundOf(b, a), -1.0});
}

double GetNodePairDistance(const VyrPolyAABBTreeNode& a, const VyrPolyAABBTreeNode& b, VyrNodePairDistanceMode mode) {
  const VyrMathBox boxA = GetBox(a), boxB = GetBox(b);
  if (mode == VyrNodePairCenters) return boxA.GetCenter().SquareDistanceTo(boxB.GetCenter());
  const double gap = boxA.SquareDistanceTo(boxB), known = GetAttributeDistanceBound(a, b);
  // The stored bound is a plain length and the gap is squared, so the bound is squared first. With
  // a gap of 4 and a known bound of 7 the result is 49.
  return known >= 0 ? std::max(gap, known * known) : gap;
}

void GetCandidateNodePairs(VyrPolyAABBTreeNode* root1, VyrPolyAABBTreeNode* root2,
                           std::vector<VyrPolyAABBTreeNodePair>& pairs, double bound) {
  if (!root1 || !root2) return;
  Candidates candidates;
  Collect(root1, root2, bound, candidates);
  // Overlapping pairs go first because they are likely to lower the bound early, which then rules
  // out many separated pairs.
  AppendInOrder(candidates.overlapping, pairs);
  AppendInOrder(candidates.separated, pairs);
}

int FindNearestCells(VyrPolyAABBTreeNode* root1, VyrPolyAABBTreeNode* root2, double bound, double stopThreshold,
                     const VyrDistanceCellMeasure& measure, std::unique_ptr<VyrDistanceMinKernelResult>& result) {
  std::vector<VyrPolyAABBTreeNodePair> pairs;
  GetCandidateNodePairs(root1, root2, pairs, bound);
  Search search(bound, stopThreshold, measure);
  for (const VyrPolyAABBTreeNodePair& pair : pairs) {
    if (search.IsOver()) break;
    // Earlier pairs have lowered the bound.
    const double distance = GetNodePairDistance(*pair.first, *pair.second, VyrNodePairLowerBound);
    // The lower bound is computed anew too, because Measure may have stored distances on the
    // leaves since the pairs were collected.
    if (!VyrDistanceIsBeyond(distance, search.GetBound())) search.Measure(*pair.first, *pair.second);
  }
  return search.TakeResult(result);
}

int ExploreNodePairs(VyrPolyAABBTreeNode* node1, VyrPolyAABBTreeNode* node2, double bound, double stopThreshold,
                     const VyrDistanceCellMeasure& measure, std::unique_ptr<VyrDistanceMinKernelResult>& result) {
  if (!node1 || !node2) return S_FALSE;
  Search search(bound, stopThreshold, measure);
  Explore(node1, node2, search);
  return search.TakeResult(result);
}
