/*
 * Keeps a box tree of elements for each of two sides and the best pair found so far, while derived
 * classes supply the elements, the traversal and the measuring. Both sides must be populated
 * before FindNearest is called. The squared bound shrinks with each better pair that Evaluate
 * accepts.
 */
#include "VyrDistanceNearestPairSearch.h"

#include <utility>

#include "VyrDistanceElementsInVoxelTree.h"
#include "VyrStatus.h"

// Asks the search for the elements of one side.
class VyrDistanceNearestPairSearch::SideElements : public VyrDistanceElementSource {
public:
  // The tree is the first member and so is built before side_ and search_ are set; its constructor
  // must not ask this source for elements.
  SideElements(VyrDistanceNearestPairSearch* search, VyrDistanceSide side) : tree(this), side_(side), search_(search) {}
  void SetSide(VyrDistanceSide side) { side_ = side; }

  int GetCount() const override { return search_->GetSideCount(side_); }
  VyrDistanceBoxElement* GetElement(int index) const override { return search_->GetSideElement(side_, index); }
  bool GetBox(VyrMathBox& box) const override { return search_->GetSideBox(side_, box); }

  VyrDistanceElementsInVoxelTree tree;

private:
  VyrDistanceSide side_;
  VyrDistanceNearestPairSearch* search_;
};

VyrDistanceNearestPairSearch::VyrDistanceNearestPairSearch(VyrGeoFactory* factory, double squaredThreshold)
    : squaredThreshold_(squaredThreshold), factory_(factory) {
  for (const VyrDistanceSide side : {VyrDistanceSide1, VyrDistanceSide2}) {
    sides_[side] = std::make_unique<SideElements>(this, side);
  }
}

// Defined here, where SideElements is complete, so that its owners in sides_ can delete it.
VyrDistanceNearestPairSearch::~VyrDistanceNearestPairSearch() = default;

int VyrDistanceNearestPairSearch::FindNearest(double squaredBound, std::unique_ptr<Result>& result) {
  result = nullptr;
  if (GetSideCount(VyrDistanceSide1) == 0 || GetSideCount(VyrDistanceSide2) == 0) return S_FALSE;
  if (!IsSideReady(VyrDistanceSide1) || !IsSideReady(VyrDistanceSide2)) return E_FAIL;
  squaredBound_ = squaredBound;
  best_ = nullptr;
  const int status = Traverse();
  // The best pair is handed over even if the traversal failed. S_OK with a null result means that
  // no pair came under the bound.
  result = std::move(best_);
  return status < 0 ? status : S_OK;
}

int VyrDistanceNearestPairSearch::Evaluate(VyrDistanceBoxElement* a, VyrDistanceBoxElement* b) {
  std::unique_ptr<Result> found = ComputePair(a, b, squaredBound_);
  // The first pair must be strictly under the bound; after that IsBetterThan decides. With a bound
  // of 25, a pair at 16 is kept and the next ComputePair gets 16.
  if (found && (best_ ? found->IsBetterThan(*best_) : found->GetSquaredDistance() < squaredBound_)) {
    best_ = std::move(found);
    squaredBound_ = best_->GetSquaredDistance();
  }
  return best_ ? S_OK : S_FALSE;
}

bool VyrDistanceNearestPairSearch::IsSideReady(VyrDistanceSide side) {
  return sides_[side]->tree.GetCount() > 0;
}

bool VyrDistanceNearestPairSearch::PopulateSide(VyrDistanceSide side) {
  return sides_[side]->tree.Populate();
}

VyrDistanceElementsInVoxelTree* VyrDistanceNearestPairSearch::GetSide(VyrDistanceSide side) {
  return &sides_[side]->tree;
}

void VyrDistanceNearestPairSearch::SwapSides() {
  // The trees move with their contents, and each source is then told its new side. The derived
  // class must exchange its own elements as well, or tree and source would disagree.
  std::swap(sides_[0], sides_[1]);
  sides_[0]->SetSide(VyrDistanceSide1);
  sides_[1]->SetSide(VyrDistanceSide2);
}

void VyrDistanceNearestPairSearch::ResetSide(VyrDistanceSide side) {
  sides_[side]->tree.Clear();
}
