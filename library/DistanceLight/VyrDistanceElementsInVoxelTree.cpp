/*
 * Sorts elements into a binary tree of boxes for traversals that compare distances. Populate
 * collects one record per element, GetRootNode wraps them all in a first node, and each node
 * splits its share in two when it is first expanded. The nodes hold views into one shared array of
 * records and reorder it in place, so the records must not change while nodes are in use.
 */
#include "VyrDistanceElementsInVoxelTree.h"

#include <algorithm>
#include <span>

namespace {

using Records = std::span<VyrDistanceElementRecord>;

double GetMiddle(const VyrDistanceElementRecord& record, int axis) {
  double middle[3];
  record.box.GetCenter().GetCoord(middle);
  return middle[axis];
}

// Puts the half with the lower middles first, along the axis on which they spread most.
void Halve(Records records) {
  VyrMathBox middles;
  for (const VyrDistanceElementRecord& record : records) middles.AddInside(record.box.GetCenter());
  double spread[3];
  middles.GetSize().GetCoord(spread);
  const int axis = static_cast<int>(std::max_element(spread, spread + 3) - spread);
  // Only the split point matters, so a full sort is not needed. The index breaks ties between
  // equal middles, which keeps the split well defined.
  std::nth_element(records.begin(), records.begin() + records.size() / 2, records.end(),
                   [axis](const auto& a, const auto& b) {
                     return std::pair(GetMiddle(a, axis), a.index) < std::pair(GetMiddle(b, axis), b.index);
                   });
}

// Covers a run of records with the box around all of them. It owns its children, and callers
// receive plain pointers to them.
class Node : public VyrDistanceTraversalNode {
public:
  explicit Node(Records records) : records_(records) {
    for (const VyrDistanceElementRecord& record : records) box_.AddInside(record.box);
  }

  void GetBox(VyrMathBox& box) const override { box = box_; }
  VyrDistanceBoxElement* GetElement() const override {
    return records_.size() == 1 ? records_.front().element : nullptr;
  }
  void Expand(std::vector<VyrDistanceTraversalNode*>& children) override {
    // A single record is a leaf and adds no children. Larger runs split into two parts that are
    // never empty: five records give two and three.
    if (records_.size() == 1) return;
    if (!children_[0]) {
      // Reordering stays within this node's own run, so the runs of its siblings are not
      // disturbed.
      Halve(records_);
      const std::size_t half = records_.size() / 2;
      children_[0] = std::make_unique<Node>(records_.first(half));
      children_[1] = std::make_unique<Node>(records_.subspan(half));
    }
    for (const auto& child : children_) children.push_back(child.get());
  }

private:
  Records records_;
  VyrMathBox box_;
  std::unique_ptr<Node> children_[2];
};

}  // namespace

double VyrDistanceTraversalNode::GetSquaredDistance(const VyrDistanceTraversalNode& other) const {
  const VyrDistanceBoxElement *const own = GetElement(), *const others = other.GetElement();
  VyrMathBox box, otherBox;
  GetBox(box);
  other.GetBox(otherBox);
  // With a single element on just one side, that element measures against the other box itself.
  // This can be sharper than comparing boxes, as for a plane.
  if (own && !others) return own->GetSquaredDistanceToBox(otherBox);
  return others && !own ? others->GetSquaredDistanceToBox(box) : box.SquareDistanceTo(otherBox);
}

VyrDistanceElementsInVoxelTree::VyrDistanceElementsInVoxelTree(const VyrDistanceElementSource* source)
    : source_(source) {}

VyrDistanceElementsInVoxelTree::~VyrDistanceElementsInVoxelTree() = default;

bool VyrDistanceElementsInVoxelTree::Populate() {
  Clear();
  for (int i = 0; i < source_->GetCount(); ++i) {
    VyrDistanceBoxElement* const element = source_->GetElement(i);
    VyrMathBox box;
    if (!element || !element->GetBox(box)) {
      // One missing element or box empties the tree again, so no partial set can be searched.
      Clear();
      return false;
    }
    records_.push_back({element, i, box});
  }
  return true;
}

VyrDistanceTraversalNode* VyrDistanceElementsInVoxelTree::GetRootNode() {
  // Built on the first request; without records the result is null.
  if (!root_ && !records_.empty()) root_ = std::make_unique<Node>(records_);
  return root_.get();
}

void VyrDistanceElementsInVoxelTree::Clear() {
  // The nodes go first because they hold views into the records.
  root_ = nullptr;
  records_.clear();
}
