/*
 * Gives box elements default answers and keeps a list that owns its elements and grows one box
 * around them.
 */
#include "VyrDistanceTessElement.h"

double VyrDistanceBoxElement::GetSquaredDistanceToBox(const VyrMathBox& box) const {
  VyrMathBox own;
  // Without a box the answer is zero, the lowest bound, so distance cannot rule the element out.
  return GetBox(own) ? own.SquareDistanceTo(box) : 0.0;
}

bool VyrDistanceTessElement::IsPointProjectable(const VyrMathPoint&, const VyrTolerance&, double, double) const {
  return true;
}

void VyrDistanceElementList::Add(std::unique_ptr<VyrDistanceTessElement> element) {
  VyrMathBox box;
  if (element->GetBox(box)) box_.AddInside(box);
  elements_.push_back(std::move(element));
}

VyrDistanceTessElement* VyrDistanceElementList::GetElement(int index) const {
  return index >= 0 && index < GetCount() ? elements_[index].get() : nullptr;
}

bool VyrDistanceElementList::GetBox(VyrMathBox& box) const {
  if (box_.IsEmpty()) return false;
  box = box_;
  return true;
}
