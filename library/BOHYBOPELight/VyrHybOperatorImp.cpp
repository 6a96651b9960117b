/*
 * Implements the protocol common to the hybrid fronts by handing options, results, recording and
 * dumps to a VyrExtHybOperatorImp. Run prepares the report and then enters the base class;
 * RunOperator and RunByInputs are two ways to start the algorithm, and a derived front chooses by
 * overriding RunOperator, as VyrHybAssemble does.
 */
#include "VyrHybOperatorImp.h"

#include "VyrExtHybOperatorImp.h"
#include "VyrIsAtLevel.h"
#include "VyrKroVersionLevels.h"
#include "VyrSoftwareConfiguration.h"

int VyrHybOperatorImp::Run() {
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_TopOperator_UseLocalJournalInMasterJournal)) {
    // Has to come before the base Run, so that the report is in place when the algorithm starts.
    Forward(&VyrExtHybOperatorImp::SetExternalReportIfUnset);
  }
  return VyrTopOperator::Run();
}

int VyrHybOperatorImp::RunOperator() {
  return Forward(&VyrExtHybOperatorImp::RunOperator);
}

int VyrHybOperatorImp::RunByInputs() {
  // The qualified name bypasses virtual dispatch. A plain RunOperator() would, in VyrHybAssemble,
  // call its override, which calls RunByInputs again, without end.
  if (GetExtensible()) return VyrTopOperator::RunOperator();
  VyrKronull();
  return 0;
}

const VyrString* VyrHybOperatorImp::GetOperatorId() {
  return Forward(&VyrExtHybOperatorImp::GetOperatorId);
}

VyrBody* VyrHybOperatorImp::GetResult(VyrKroJournalList* journal) {
  return Forward(&VyrExtHybOperatorImp::GetTheResult, journal);
}
VyrBody* VyrHybOperatorImp::GetResult() {
  // The cast picks the overload without arguments; the journal variant needs none, as it goes to
  // GetTheResult.
  return Forward(static_cast<VyrBody* (VyrExtHybOperatorImp::*)()>(&VyrExtHybOperatorImp::GetResult));
}

VyrExtKroReplay* VyrHybOperatorImp::IsRecordable(short& major, short& minor) {
  return Forward(&VyrExtHybOperatorImp::IsRecordable, major, minor);
}
void VyrHybOperatorImp::WriteInput(VyrKroStream& stream) {
  Forward(&VyrExtHybOperatorImp::WriteInputExt, stream);
}
void VyrHybOperatorImp::Dump(VyrKroOutput& out) {
  Forward(&VyrExtHybOperatorImp::DumpExt, out);
}
void VyrHybOperatorImp::RequireDefinitionOfInputAndOutputObjects() {
  Forward(&VyrExtHybOperatorImp::RequireDefinitionOfInputAndOutputObjects);
}

short VyrHybOperatorImp::GetFreezeMode() {
  return Forward(&VyrExtHybOperatorImp::GetFreezeMode);
}
void VyrHybOperatorImp::SetFreezeMode(short mode) {
  Forward(&VyrExtHybOperatorImp::SetFreezeMode, mode);
}
double VyrHybOperatorImp::GetTolerance() {
  return Forward(&VyrExtHybOperatorImp::GetTolerance);
}
void VyrHybOperatorImp::SetTolerance(double tolerance) {
  Forward(&VyrExtHybOperatorImp::SetTolerance, tolerance);
}
short VyrHybOperatorImp::GetCheckReport() {
  return Forward(&VyrExtHybOperatorImp::GetCheckReport);
}
void VyrHybOperatorImp::SetCheckReport(short on) {
  Forward(&VyrExtHybOperatorImp::SetCheckReport, on);
}
// Names the member through VyrExtHybOperator, while the other calls here use VyrExtHybOperatorImp.
double VyrHybOperatorImp::GetDistance(VyrDomain* domain) {
  return Forward(&VyrExtHybOperator::GetDistance, domain);
}
