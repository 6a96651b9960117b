/*
 * Runs the parallel and keeps its result and tools. RunOperator picks the exact or the polyhedral
 * run by how the inputs are defined; the polyhedral run hands wire, support and tools to the
 * extension and takes over its body on status 0. That body belongs to this operator until
 * GetResult hands it out, which resultTaken_ records; up to then DropResult removes it from the
 * factory. Tools are used through plain pointers, and owning pointers beside them hold the ones
 * made here.
 */
#include "VyrTopParallelImp.h"

#include "CreateExtrapolParallelTool.h"
#include "VyrBody.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrErrors.h"
#include "VyrExtTopParallel.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrSimplifyParallelTool.h"
#include "VyrTopDistanceTool.h"

VyrTopParallelImp::VyrTopParallelImp(VyrGeoFactory* factory, VyrTopData* topData)
    : VyrTopParallelFreeze(factory, topData) {}

VyrTopParallelImp::~VyrTopParallelImp() {
  DropResult();
}

// ---- Run

int VyrTopParallelImp::RunOperator() {
  const VyrLaw* const law = distanceTool_ ? distanceTool_->GetGivenLaw() : nullptr;
  if (law && law->IsDeleted()) throw VyrTopOpIntError("TopOpIntInvalidInput");
  switch (RequireExtensible()->GetInputsDefinitionType()) {
    case VyrTopInputExact:
      return RunExactOperator();
    case VyrTopInputPolyhedral:
    case VyrTopInputMixed:
      return RunPolyOperator();
    default:
      return 1;
  }
}

int VyrTopParallelImp::RunPolyOperator() {
  auto* const extension = static_cast<VyrExtTopParallel*>(RequireExtensible());
  SetExtensionInputs(extension);
  const int status = extension->RunPolyOperator();
  if (!status) SetResultFromExtension(extension);
  return status;
}

void VyrTopParallelImp::SetExtensionInputs(VyrExtTopParallel* extension) {
  extension->SetInputs(wire_, support_, distanceTool_, extrapolationTool_);
}

void VyrTopParallelImp::SetResultFromExtension(VyrExtTopParallel* extension) {
  VyrBody* const result = extension->GetResult();
  if (result != result_) resultTaken_ = false;  // a second run answers the same body
  result_ = result;
}

// ---- Result

void VyrTopParallelImp::DropResult() {
  SetResult(nullptr);
  // A body already handed out belongs to the caller, so it is only forgotten here.
  if (result_ && !resultTaken_) GetFactory()->Remove(result_);
  result_ = nullptr;
  resultTaken_ = false;
}

void VyrTopParallelImp::ReportCopies() {
  if (!GetJournal() || !result_) return;
  for (VyrBody* const input : {wire_, support_}) {
    GetJournal()->ReportCopy(VyrKroJournal::CopyOfOtherBody, input, result_);
  }
}

VyrBody* VyrTopParallelImp::GetResult() {
  if (result_ && !resultTaken_) {
    // A body without domains counts as no result: DropResult removes it and clears result_, which
    // is why result_ is tested again below. All this happens on the first call only, as
    // resultTaken_ is set afterwards.
    if (!result_->GetNbDomains()) DropResult();
    SetResult(result_);
    VyrExtTopOperator* const extension = RequireExtensible();
    if (result_ && GetFreezeMode() == VyrBodyFreezeOn &&
        VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_WarningOn_Mode_WarningAdvancedInOperator)) {
      extension->AdvancedCheckAndAppendWarning(1, result_);
    }
  }
  resultTaken_ = true;
  return VyrTopParallelFreeze::GetResult();
}

VyrBody* VyrTopParallelImp::GetResult(VyrKroJournalList* journal) {
  VyrTopParallelFreeze::GetResult(journal);
  return GetResult();
}

// ---- Tools

void VyrTopParallelImp::GetSide(short& side) {
  if (distanceTool_) side = distanceTool_->GetSide();
}

int VyrTopParallelImp::SetSimplifyTool(VyrSimplifyParallelTool* tool) {
  // The content moves into an object owned here, while the given tool itself stays with the
  // caller. A null tool clears the one held before.
  VyrSimplifyParallelTool* kept = nullptr;
  if (tool) tool->Transfer(kept);
  simplifyTool_.reset(kept);
  return 0;
}

void VyrTopParallelImp::TakeDistanceTool(VyrDistanceTool* tool) {
  if (!tool) return;
  // Deletes the tool owned before, so the argument must be a new one.
  ownDistanceTool_.reset(tool);
  distanceTool_ = tool;
}

void VyrTopParallelImp::DuplicateDistanceTool() {
  if (!distanceTool_) return;
  if (VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool_)) {
    VyrTopDistanceTool* copy = nullptr;
    tool->DuplicateTool(copy);
    TakeDistanceTool(copy);
    return;
  }
  // The plain tools do not know what the operator asks.
  constexpr short kEuclidean = 1, kGeodesic = 2;
  // Type, side and law are read before TakeDistanceTool, which may delete the tool they come from.
  // A tool of another type stays in use as it is.
  const short type = distanceTool_->GetType(), side = distanceTool_->GetSide();
  VyrLaw* const law = distanceTool_->GetGivenLaw();
  if (type == kEuclidean) TakeDistanceTool(VyrCreateTopEuclidianDistanceTool(GetFactory(), GetTopData(), side, law));
  if (type == kGeodesic) TakeDistanceTool(MakeTopGeodesicDistanceTool(GetFactory(), GetTopData(), side, law));
}

void VyrTopParallelImp::RenewExtrapolationTool(int kind) {
  VyrTopData data(*GetTopData());
  try {
    std::unique_ptr<VyrExtrapolParallelTool> tool(
        CreateExtrapolParallelTool(GetFactory(), &data, distanceTool_, support_, kind));
    if (!tool) return;
    // The plain pointer is set before the move, which empties tool. If no tool is made or the
    // making throws, the former one stays in use.
    extrapolationTool_ = tool.get();
    ownExtrapolationTool_ = std::move(tool);
  } catch (const VyrError&) {
    // The given tool serves as well.
  }
}
