/*
 * Finds the nearest pair among two lists of cells. SetCells wraps the cells of a side as elements
 * with boxes for the underlying pair search, and ComputePair passes a pair of them to
 * ComputeCellPair. Its answers are wrapped so that the search can compare them, and
 * VyrDistanceGetTessInits unwraps the best one for the caller.
 */
#include "VyrDistanceCellPairTess.h"

#include <utility>

#include "VyrCell.h"
#include "VyrDistanceDriverResult.h"
#include "VyrStatus.h"

namespace {

class CellPairResult : public VyrDistanceNearestPairSearch::Result {
public:
  explicit CellPairResult(std::unique_ptr<VyrDistanceDriverResult> found) : result(std::move(found)) {}
  double GetSquaredDistance() const override { return result->distance * result->distance; }
  bool IsBetterThan(const Result& other) const override {
    // The cast relies on ComputePair, which makes results of this class.
    return VyrDistanceCompareCandidates(*result, *static_cast<const CellPairResult&>(other).result);
  }

  std::unique_ptr<VyrDistanceDriverResult> result;
};

}  // namespace

bool VyrDistanceCellElement::GetBox(VyrMathBox& box) const {
  // The box is asked of the cell on first use and then kept. An empty one is asked for again at
  // each call, and the answer stays false while it is empty.
  if (box_.IsEmpty()) cell_->GetBoundingBox(box_);
  if (box_.IsEmpty()) return false;
  box = box_;
  return true;
}

double VyrDistanceCellElement::GetSquaredBoxSize() const {
  VyrMathBox box;
  // A negative value means not yet computed. A box of 1 by 2 by 2 gives 1 + 4 + 4 = 9, and a cell
  // without a box gives 0.
  if (squaredBoxSize_ < 0) squaredBoxSize_ = GetBox(box) ? box.GetSize().SquareNorm() : 0.0;
  return squaredBoxSize_;
}

VyrDistanceCellPairTess::~VyrDistanceCellPairTess() = default;

void VyrDistanceCellPairTess::SetCells(VyrDistanceSide side, const VyrListPtrVyrCell& cells) {
  ResetSide(side);
  for (VyrCell* const cell : cells) {
    VyrMathBox box;
    // A cell without a box still becomes an element, but adds nothing to the box of its side.
    if (elements_[side].emplace_back(cell).GetBox(box)) boxes_[side].AddInside(box);
  }
  // This comes last, when all elements and the box of the side are in place.
  PopulateSide(side);
}

void VyrDistanceCellPairTess::SwapSides() {
  VyrDistanceNearestPairSearch::SwapSides();
  // Elements and boxes must change sides together with the state of the base class, or its indices
  // would point to cells of the other body.
  std::swap(elements_[0], elements_[1]);
  std::swap(boxes_[0], boxes_[1]);
}

bool VyrDistanceCellPairTess::GetSideBox(VyrDistanceSide side, VyrMathBox& box) const {
  if (boxes_[side].IsEmpty()) return false;
  box = boxes_[side];
  return true;
}

VyrDistanceBoxElement* VyrDistanceCellPairTess::GetSideElement(VyrDistanceSide side, int index) {
  return index >= 0 && index < GetSideCount(side) ? &elements_[side][index] : nullptr;
}

int VyrDistanceCellPairTess::GetSideCount(VyrDistanceSide side) const {
  return static_cast<int>(elements_[side].size());
}

std::unique_ptr<VyrDistanceNearestPairSearch::Result> VyrDistanceCellPairTess::ComputePair(VyrDistanceBoxElement* a,
                                                                                           VyrDistanceBoxElement* b,
                                                                                           double squaredBound) {
  std::unique_ptr<VyrDistanceDriverResult> found =
      ComputeCellPair(static_cast<VyrDistanceCellElement&>(*a), static_cast<VyrDistanceCellElement&>(*b), squaredBound);
  return found ? std::make_unique<CellPairResult>(std::move(found)) : nullptr;
}

void VyrDistanceCellPairTess::ResetSide(VyrDistanceSide side) {
  VyrDistanceNearestPairSearch::ResetSide(side);
  elements_[side].clear();
  boxes_[side].SetEmpty();
}

int VyrDistanceGetTessInits(VyrDistanceCellPairTess& search, double squaredBound,
                            std::unique_ptr<VyrDistanceDriverResult>& result) {
  std::unique_ptr<VyrDistanceNearestPairSearch::Result> nearest;
  const int status = search.FindNearest(squaredBound, nearest);
  // The driver result is moved out, as its wrapper ends with this function. The result is null if
  // no pair was found.
  result = nearest ? std::move(static_cast<CellPairResult&>(*nearest).result) : nullptr;
  return status;
}
