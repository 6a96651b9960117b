/*
 * Holds what the extrapolation of a parallel works with, including its own copy of the topological
 * data, and hands out the distance tool through an interface that is looked up once and then kept.
 */
#include "VyrExtrapolParallelTool.h"

#include "VyrDistanceTool.h"
#include "VyrExtTopOperator.h"
#include "VyrKroItfProtectedServices.h"

VyrExtrapolParallelTool::VyrExtrapolParallelTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                 VyrDistanceTool* distanceTool, VyrBody* support)
    : factory_(factory), distanceTool_(distanceTool), support_(support) {
  if (!topData) return;
  topData_ = *topData;
  VyrExtTopOperator::PropagateJournalMustBeCreatedByTopOperator(topData, &topData_);
}

void VyrExtrapolParallelTool::GetDistanceTool(VyrIKroDistanceTool*& tool) {
  if (!heldDistanceTool_) {
    heldDistanceTool_ = VyrRef<VyrIKroDistanceTool>::Adopt(static_cast<VyrIKroDistanceTool*>(
        VyrKroItfProtectedServices::QueryInterface(distanceTool_, IID_VyrIKroDistanceTool, VyrKroItfLeavesObject)));
  }
  // The caller gets a reference of its own, besides the one held here.
  if (heldDistanceTool_) heldDistanceTool_->AddRef();
  tool = heldDistanceTool_.get();
}

void VyrExtrapolParallelTool::SetReport(VyrKroJournalList* journal) {
  // A journal that is already there stays; the given one only fills the gap.
  if (!topData_.GetJournal()) topData_.SetJournal(journal);
}
