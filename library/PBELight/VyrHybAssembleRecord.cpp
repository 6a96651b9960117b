/*
 * Stores the options of a join in a stream, reads them back from records of older versions and
 * sets them on a new operator. Writing uses the current version alone, while reading picks the
 * fields by the version found at the start; a field that the version lacks keeps its default from
 * the header. Reading must succeed before the options are applied, since applying uses the version
 * and counts it left behind. Cells are not in the option fields: only their counts are, and these
 * divide the separate list of consulted cells.
 */
#include "VyrHybAssembleRecord.h"

#include "VyrAssembleReplayData.h"
#include "VyrCell.h"
#include "VyrHybAssemble.h"
#include "VyrHybMergeFilters.h"
#include "VyrKroStream.h"
#include "VyrKronull.h"

// Constructor and destructor are defined here because the header only forward-declares
// VyrHybMergeFilters, and the unique_ptr member needs the complete type to delete it.
VyrHybAssembleRecord::VyrHybAssembleRecord() = default;
VyrHybAssembleRecord::~VyrHybAssembleRecord() = default;

// The order and width of the fields are the format: each write here needs its read at the same
// place in Read. A new field goes at the end, under a new version, or existing records no longer
// line up.
void VyrHybAssembleRecord::Write(VyrKroStream& stream, VyrExtHybAssemble& join) {
  stream.WriteShort(AssembleReplayData::kVersion, "iVersion");
  stream.WriteDouble(join.GetTolerance(), "ToleranceConfusion");
  stream.WriteBoolean(join.GetBorderMode() != 0, "BorderMode");
  stream.WriteBoolean(join.GetFirstPassMode() != 0, "FirstPassMode");
  stream.WriteBoolean(join.GetSimplifyMode() != 0, "SimplifyMode");
  // A constant that keeps the slot filled; Read takes it into a variable it never uses.
  // MergeAnalysisMode below is handled alike.
  stream.WriteBoolean(true, "BuildBodyMode");
  stream.WriteBoolean(join.GetSuppressMode() != 0, "SuppressMode");
  stream.WriteBoolean(join.GetAngleMode() != 0, "AngleMode");
  stream.WriteDouble(join.GetAngleValue(), "AngleValue");
  stream.WriteBoolean(join.GetQuickMode() != 0, "QuickMode");
  stream.WriteBoolean(true, "MergeAnalysisMode");
  stream.WriteLong(join.GetKeepSmallEdgesMode(), "SmallEdgeMode");
  stream.WriteBoolean(join.GetCellsToMergeMode() != 0, "CellsToMergeMode");
  stream.WriteLong(join.GetCellsToMerge().Size(), "NbCellsToMerge");
  stream.WriteBoolean(join.GetIsFullAutorized() != 0, "IsWithFull");
  stream.WriteBoolean(join.GetIsCVMFullReportingRequired() != 0, "CompleteReporting");
  stream.WriteBoolean(join.GetVolumeCreationMode() != 0, "VolumeCreationMode");
  stream.WriteBoolean(join.GetCellsToMatchMode() != 0, "CellsToMatchMode");
  const auto& groups = join.GetListOfListOfCellsToMatch();
  stream.WriteLong(static_cast<int>(groups.size()), "NbListOfCellsToMatch");
  // One size for each group, so that ApplyCells can cut the flat list of cells into the same
  // groups again.
  for (const VyrListPtrVyrCell& group : groups) stream.WriteLong(group.Size());
  stream.WriteBoolean(join.GetReturnSeparateBodies() != 0, "ReturnSeparateBodies");
  stream.WriteShort(join.GetNonManifoldAllowed_InternalValue());
  stream.WriteShort(join.GetMergeEdgesFromSameShell());
  stream.WriteShort(join.GetUseEdgeCurveForMerge());
  stream.WriteShort(join.GetFirstPassIsRunningStatus());
  stream.WriteDouble(join.GetTolForWarningOnSharedCells());
  stream.WriteShort(join.GetKeepElemTillDelete());
  stream.WriteShort(join.GetDoRegularization());
  stream.WriteShort(join.GetCleanBorderMode());
  stream.WriteShort(join.GetMergeInternalEdges());
  stream.WriteShort(join.GetRawMakeConvexity(), "MakeConvexity");
  stream.WriteShort(join.GetRawCorrectTargetJournals(), "CorrectTargetJournals");
  stream.WriteShort(join.GetRawAllMergedEdgesRequired(), "AllMergedEdgesRequired");
  stream.WriteShort(join.GetCoincidenceDetection());
  if (join.GetCoincidenceDetection() == 1) {
    if (const VyrHybMergeFilters* filter = join.GetCoincidenceDetectionMergeFilter()) {
      filter->Write(stream);
    } else {
      VyrKronull();
    }
  }
  // Only the state 2 counts as chosen and becomes true; ApplyToNewJoin turns true back into 2.
  stream.WriteBoolean(join.GetSimplifyModeForNoChange() == 2, "SimplifyModeForNoChange");
}

bool VyrHybAssembleRecord::Read(VyrKroStream& stream, double scale, double resolution) {
  stream.ReadShort(version_, "iVersion");
  // Nothing after the version can be placed when its layout is unknown, so zero, negative and
  // newer versions end the reading here.
  if (version_ <= 0 || version_ > AssembleReplayData::kVersion) return false;
  // Tells whether the record's version has a field. A record of version 9, for example, has
  // ReturnSeparateBodies (6) but no MergeEdgesFromSameShell (13), and its small edge mode is still
  // a boolean.
  const auto since = [this](short version) { return version_ >= version; };
  bool unused = false;

  stream.ReadDouble(tolerance_, "ToleranceConfusion");
  // Scaled at once, because the merge filters loaded further down are given the tolerance in the
  // new scale.
  tolerance_ *= scale;
  stream.ReadBoolean(borderMode_, "BorderMode");
  stream.ReadBoolean(firstPassMode_, "FirstPassMode");
  stream.ReadBoolean(simplifyMode_, "SimplifyMode");
  stream.ReadBoolean(unused, "BuildBodyMode");
  stream.ReadBoolean(suppressMode_, "SuppressMode");
  stream.ReadBoolean(angleMode_, "AngleMode");
  stream.ReadDouble(angleValue_, "AngleValue");
  stream.ReadBoolean(quickMode_, "QuickMode");
  stream.ReadBoolean(unused, "MergeAnalysisMode");
  if (since(10)) {
    stream.ReadLong(keepSmallEdges_, "SmallEdgeMode");
  } else {
    // Before version 10 this was a yes or no, which becomes 1 or 0 in the present integer mode.
    bool keep = false;
    stream.ReadBoolean(keep, "SmallEdgeMode");
    keepSmallEdges_ = keep;
  }
  stream.ReadBoolean(hasCellsToMerge_, "CellsToMergeMode");
  if (since(5)) stream.ReadLong(nbCellsToMerge_, "NbCellsToMerge");
  // Versions 2 to 15 hold this value. It is read only to bring the stream to the next field.
  if (since(2) && !since(16)) stream.ReadBoolean(unused, "IsWithNewOp");
  if (since(3)) stream.ReadBoolean(fullAuthorised_, "IsWithFull");
  if (since(3)) stream.ReadBoolean(completeReporting_, "CompleteReporting");
  if (since(4)) stream.ReadBoolean(volumeCreation_, "VolumeCreationMode");
  if (since(5) && !ReadCells(stream)) return false;
  if (since(6)) stream.ReadBoolean(separateBodies_, "ReturnSeparateBodies");
  if (since(7)) stream.ReadShort(nonManifoldAllowed_);
  // Version 8 alone has this field, hence the equality instead of a lower bound.
  if (version_ == 8) stream.ReadBoolean(failsafe_, "FailsafeMode");
  if (since(13)) stream.ReadShort(mergeEdgesFromSameShell_);
  if (since(14)) stream.ReadShort(useEdgeCurveForMerge_);
  if (since(16)) stream.ReadShort(firstPassIsRunning_);
  if (since(16) && stream.ReadDouble(tolForWarningOnSharedCells_)) tolForWarningOnSharedCells_ *= scale;
  if (since(16)) stream.ReadShort(keepElemTillDelete_);
  if (since(17)) stream.ReadShort(doRegularization_);
  if (since(18)) stream.ReadShort(cleanBorderMode_);
  if (since(19)) stream.ReadShort(mergeInternalEdges_);
  if (since(20)) stream.ReadShort(makeConvexity_, "MakeConvexity");
  if (since(20)) stream.ReadShort(correctTargetJournals_, "CorrectTargetJournals");
  if (since(21)) stream.ReadShort(allMergedEdgesRequired_, "AllMergedEdgesRequired");
  if (since(22)) stream.ReadShort(coincidenceDetection_);
  // The filter has no version test of its own: below version 22 the state stays -1, so nothing is
  // loaded. It lies between the state and the last boolean and must be read there.
  if (coincidenceDetection_ == 1) coincidenceFilter_ = VyrHybMergeFilters::Load(stream, resolution, tolerance_);
  if (since(23)) stream.ReadBoolean(simplifyForNoChange_, "SimplifyModeForNoChange");
  return true;
}

bool VyrHybAssembleRecord::ReadCells(VyrKroStream& stream) {
  int nbGroups = 0;
  stream.ReadBoolean(hasCellsToMatch_, "CellsToMatchMode");
  stream.ReadLong(nbGroups, "NbListOfCellsToMatch");
  // Each group takes at least one more value, its size, so a count above the values left cannot be
  // true. Testing this before the assignment keeps a damaged count from asking for a huge vector.
  if (nbCellsToMerge_ < 0 || nbGroups < 0 || nbGroups > stream.GetNbValuesLeft()) return false;
  groupSizes_.assign(nbGroups, 0);
  for (int& size : groupSizes_) {
    if (!stream.ReadLong(size) || size < 0) return false;
  }
  return true;
}

// Call it once for each record, as the merge filter is handed on and not kept. When it answers
// false, the options set before the cells remain on the operator.
bool VyrHybAssembleRecord::Apply(VyrHybAssemble& front, VyrExtHybAssemble& join,
                                 const VyrListPtrVyrGeometry& consulted) {
  if (fullAuthorised_) join.SetIsFullAutorized(1);
  if (completeReporting_) join.SetAllCellsReport(1);
  if (volumeCreation_) join.SetVolumeCreationMode(1);
  front.SetTolerance(tolerance_);
  front.SetBorderMode(borderMode_);
  front.SetFirstPassMode(firstPassMode_);
  front.SetSimplifyMode(simplifyMode_);
  front.SetSuppressMode(suppressMode_);
  front.SetAngleMode(angleMode_);
  front.SetAngleValue(angleValue_);
  front.SetQuickMode(quickMode_);
  front.SetKeepSmallEdges(keepSmallEdges_);
  if (!ApplyCells(front, consulted)) return false;
  if (separateBodies_) front.SetReturnSeparateBodies(1);
  // -1 means that no choice was recorded, and the operator then keeps its own value.
  if (nonManifoldAllowed_ != -1) join.SetNonManifoldAllowed_InternalValue(nonManifoldAllowed_);
  if (failsafe_) front.SetFailsafeMode(1);
  if (join.GetType() == ShellStitching) {
    join.SetFirstPassIsRunningStatus(firstPassIsRunning_);
    join.SetTolForWarningOnSharedCells(tolForWarningOnSharedCells_);
  }
  if (join.GetType() == NewShellStitching) ApplyToNewJoin(join);
  return true;
}

// The cells to merge come first, then those to match, group after group. Old records hold cells to merge alone.
bool VyrHybAssembleRecord::ApplyCells(VyrHybAssemble& front, const VyrListPtrVyrGeometry& consulted) const {
  if (!hasCellsToMerge_ && !hasCellsToMatch_) return true;
  int next = 1;
  // Moves the next cells from the 1-based list; the position is shared by all calls. With 5
  // consulted cells, 2 to merge and groups of 2 and 1, the position goes from 1 to 3, 5 and 6. A
  // further group of 1 would fail, as 5 - 6 + 1 leaves 0.
  const auto take = [&](int count, VyrListPtrVyrCell& cells) {
    if (count > consulted.Size() - next + 1) return false;
    for (; count > 0; --count, ++next) {
      // A null entry passes and keeps its place in the list; an object that is not a cell makes
      // the whole call fail.
      if (consulted[next] && !consulted[next]->IsATypeOf(VyrCell::kTypeId)) return false;
      cells.Append(static_cast<VyrCell*>(consulted[next]));
    }
    return true;
  };
  VyrListPtrVyrCell toMerge;
  // Records before version 5 have no count, so all consulted cells are taken. The cells are taken
  // even if the merge mode is off, because the groups start behind them.
  if (!take(version_ >= 5 ? nbCellsToMerge_ : consulted.Size(), toMerge)) return false;
  if (hasCellsToMerge_) front.SetCellsToMerge(toMerge);
  for (const int size : groupSizes_) {
    VyrListPtrVyrCell group;
    if (!take(size, group)) return false;
    front.SetMatchingCells(group);
  }
  return true;
}

void VyrHybAssembleRecord::ApplyToNewJoin(VyrExtHybAssemble& join) {
  if (mergeEdgesFromSameShell_ != -1) join.SetMergeEdgesFromSameShell(mergeEdgesFromSameShell_);
  if (useEdgeCurveForMerge_ != -1) join.SetUseEdgeCurveForMerge(useEdgeCurveForMerge_);
  if (keepElemTillDelete_ != -1) join.SetKeepElemTillDelete(keepElemTillDelete_);
  if (doRegularization_ != -1) join.SetDoRegularization(doRegularization_);
  if (cleanBorderMode_ != -1) join.SetCleanBorderMode(cleanBorderMode_);
  if (mergeInternalEdges_ != -1) join.SetMergeInternalEdges(mergeInternalEdges_);
  if (coincidenceDetection_ != -1) {
    join.SetCoincidenceDetection(coincidenceDetection_);
    // Ownership leaves the record here. The pointer is null unless the recorded state was 1.
    join.SetCoincidenceDetectionMergeFilter(coincidenceFilter_.release());
  }
  // Only 0 and 1 are explicit choices; any other state leaves the option unset, so that the join
  // decides by itself.
  const auto isChosen = [](short state) { return state == 0 || state == 1; };
  if (isChosen(makeConvexity_)) join.SetMakeConvexity(makeConvexity_ == 1);
  if (isChosen(correctTargetJournals_)) join.SetCorrectTargetJournals(correctTargetJournals_ == 1);
  if (isChosen(allMergedEdgesRequired_)) join.SetAllMergedEdgesRequired(allMergedEdgesRequired_ == 1);
  if (simplifyForNoChange_) join.SetSimplifyModeForNoChange(2);
}
