/*
 * Runs the polyhedral operator in place of the exact one where the inputs allow it: a constant
 * distance, and either a directional tool or an infinite planar support. SetInputs stores plain
 * pointers that have to stay valid until the run. The run takes distance, side and corner type
 * from the tools, and hands the delegate's result to the top operator.
 */
#include "VyrExtTopParallel.h"

#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGMPolyDirectionalParallelTopOper.h"
#include "VyrGeoFactory.h"
#include "VyrTopBodyTools.h"
#include "VyrTopDirectionalDistanceTool.h"
#include "VyrTopTools.h"

void VyrExtTopParallel::SetInputs(VyrBody* wire, VyrBody* support, VyrDistanceTool* distanceTool,
                                  VyrExtrapolParallelTool* extrapolationTool) {
  wire_ = wire;
  support_ = support;
  distanceTool_ = distanceTool;
  extrapolationTool_ = extrapolationTool;
}

unsigned char VyrExtTopParallel::Is_PolyInputs_Allowed() {
  return VyrTopDirectionalDistanceTool::CastToDirectionalDistanceTool(distanceTool_) ||
         VyrTopBodyTools::GetInfinitePlanarBodySurface(support_);
}

unsigned char VyrExtTopParallel::Is_MixedPolyExactInputs_Allowed() {
  // A directional tool is not enough here: a polyhedral wire needs the planar support.
  return VyrTopTools::IsAKroPolyhedralTopology(wire_) && VyrTopBodyTools::GetInfinitePlanarBodySurface(support_);
}

int VyrExtTopParallel::RunPolyOperator() {
  // -1 stands for not yet run, so a second call returns the stored status and does no work.
  if (status_ != -1) return status_;
  // Set before the checks, so that each early return below reports 1.
  status_ = 1;
  if (!wire_ || !support_ || !distanceTool_ || !extrapolationTool_) return status_;
  const auto* const directional = VyrTopDirectionalDistanceTool::CastToDirectionalDistanceTool(distanceTool_);
  const VyrCompositeLaw* const law = distanceTool_->GetLaw();
  if (!law || (!directional && !VyrTopBodyTools::GetInfinitePlanarBodySurface(support_))) return status_;
  double least, greatest;
  law->GetExtrema(least, greatest);
  // A law counts as constant when its extremes differ by less than the resolution; their mean is
  // then the offset, so 5 and 5 give 5.
  if (greatest - least >= GetFactory()->GetResolution()) return status_;

  const auto journal = GetTopData()->GetJournal()
                           ? VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()))
                           : nullptr;
  // Declared after the journal and before the operator, so the operator goes first and the journal
  // last.
  VyrTopData data(GetSoftwareConfiguration(), journal.get());
  VyrMathDirection direction;
  if (directional) directional->GetDirection(direction);
  const std::unique_ptr<VyrGMPolyDirectionalParallelTopOper> op(VyrCreatePolyDirectionalParallelTopOper(
      GetFactory(), &data, wire_, support_, directional ? &direction : nullptr));
  if (!op) return status_;
  op->SetOffsetValue((least + greatest) / 2);
  op->SetParallelSide(distanceTool_->GetSide());
  op->SetRoundedMode(extrapolationTool_->GetExtrapInfo() == VyrExtrapolCorner);
  op->EnablePlanarModeling();
  // The settings have to reach the delegate before it runs; a status other than 0 skips the run
  // and the transfer and is returned.
  int status = GetTopOperator()->TransferGenericSettingsToDelegateBeforeRun(op.get());
  if (!status) status = op->Run();
  if (!status) {
    // The reference is the receiver's when it takes the journal.
    VyrKroJournalList* given = journal.get();
    if (given) given->AddRef();
    status = GetTopOperator()->TransferResultDataFromDelegateAfterRun(op.get(), given);
    // The pointer is tested again after the call: the extra reference is given back here when it
    // is still set.
    if (given) given->Release();
  }
  return status_ = status;
}
