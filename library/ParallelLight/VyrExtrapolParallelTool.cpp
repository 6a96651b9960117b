#include "VyrExtrapolParallelTool.h"

#include "VyrExtTopOperator.h"

VyrExtrapolParallelTool::VyrExtrapolParallelTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                 VyrDistanceTool* distanceTool, VyrBody* support)
    : factory_(factory), distanceTool_(distanceTool), support_(support) {
  if (!topData) return;
  topData_ = *topData;
  VyrExtTopOperator::PropagateJournalMustBeCreatedByTopOperator(topData, &topData_);
}

void VyrExtrapolParallelTool::SetReport(VyrKroJournalList* journal) {
  if (!topData_.GetJournal()) topData_.SetJournal(journal);
}
