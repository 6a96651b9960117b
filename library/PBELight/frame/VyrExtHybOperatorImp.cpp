/*
 * Carries a hybrid boolean operator from its options to its result, with a working body for the
 * builder, a target body for the outcome and an internal journal for both. After the run, newer
 * levels complete the journal, treat the target body and store both in the result tables through
 * FinishRun. Older levels do this work in HandOver, when the result is first asked for. On both
 * ways the journal is completed before it is checked, and the body is frozen after that. Once the
 * target body is handed out, its member is null, so the destructor leaves the result alone.
 */
#include "VyrExtHybOperatorImp.h"

#include <cmath>
#include <cstring>

#include "NewTopoProtectedUtilities.h"
#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrBorderCrossings.h"
#include "VyrCellsOf.h"
#include "VyrDevelopmentStage.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroIsUnderYrk.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroRunScope.h"
#include "VyrKroStream.h"
#include "VyrKronull.h"
#include "VyrLoadTimeSwitches.h"
#include "VyrObjectRegistry.h"
#include "VyrScratch.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCheckJournal.h"
#include "VyrTopCutting.h"
#include "VyrTopJournalTools.h"
#include "VyrTrace.h"
#include "VyrUnexpectedHybInput.h"
#include "VyrWithReason.h"

namespace {

// Differs from the 0 and 1 that a read stores, so a switch that was read as off is not read again.
constexpr short kNotRead = -1;

// The pointer comes by reference, so the caller's member is null afterwards and a second call does
// nothing.
void RemoveAndForget(VyrBody*& body) {
  if (body && body->GetFactory()) body->GetFactory()->Remove(body, 1);
  body = nullptr;
}

bool HasDomain(const VyrBody* body) {
  return body->GetNbDomains() > 0;
}

// Looks at the faces that the run has made, where they have new edges.
void RefuseCrossedBorders(const VyrBody* body) {
  if (!body || body->IsPolyhedral()) return;
  const unsigned int first = body->GetFactory()->GetRegistry().GetFirstTagOfRun();
  // An edge counts as new by the tag of its curve, not by its own. If the run starts at tag 500, a
  // face with tag 480 is passed over below, while a face with tag 510 is searched for crossings on
  // edges whose curve has tag 500 or more.
  const auto isNew = [first](const VyrEdge* edge) { return edge->GetCurve()->GetTag() >= first; };
  for (const VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
    if (face->GetTag() >= first && VyrFindNewBorderCrossing(face, isNew)) {
      throw VyrWithReason(
          VyrTopOpInError("TopOpInBorderCrossesItself"),
          "a face of the result would have a border that crosses itself: it may help to move one body by 0.001 to 0.1");
    }
  }
}

}  // namespace

// Whether this operator is a step of a larger run is settled here, from the scope that is current
// at construction. A step skips the border check and may put off its journal.
VyrExtHybOperatorImp::VyrExtHybOperatorImp(VyrGeoFactory* factory, VyrTopData* topData, VyrTopOperator* front)
    : VyrExtHybOperator(front), isStep_(VyrKroRunScope::GetCurrent() != 0) {
  switches_.fill(kNotRead);
  VyrExtTopOperator::SetFreezeMode(1);
  // Has to come before SetExternalReportIfUnset, which reads the journal out of the stored data.
  SetTopData(topData);
  SetFactory(factory);

  VyrTopData local(GetSoftwareConfiguration());
  internalReport_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  // From this level on, the external journal is picked up in SetUserReport instead.
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_TopOperator_UseLocalJournalInMasterJournal)) {
    SetExternalReportIfUnset();
  }
  // The builder is given the internal journal and not the caller's, which is filled only when a
  // result is handed over.
  local.SetJournal(internalReport_.get());
  if (factory) {
    tolerance_ = factory->GetResolution();
    VyrScratch<VyrBody> working(factory, factory->CreateBody()), target(factory, factory->CreateBody());
    topoOperator_ = std::make_unique<VyrTopBooleanOperator>(factory, &local, working.Get());
    // The members take the bodies over only once the builder exists. If making it throws, this
    // destructor does not run, and the scratch holders still have both bodies.
    workingBody_ = working.Keep();
    targetBody_ = target.Keep();
  } else {
    VyrKronull();
  }
}

VyrExtHybOperatorImp::~VyrExtHybOperatorImp() {
  // The builder holds the working body: it goes first.
  topoOperator_.reset();
  RemoveAndForget(workingBody_);
  // Null here when the target was handed out as the result.
  RemoveAndForget(targetBody_);
}

// ---- Options

void VyrExtHybOperatorImp::RefuseAfterRun() const {
  if (!runDone_) return;
  throw VyrWithReason(VyrTopOpIntError("TopOpIntHybOpInvalidRunManagement_ERR_7551"),
                      "the operator has run: make a new one");
}

void VyrExtHybOperatorImp::SetFreezeMode(short mode) {
  RefuseAfterRun();
  // Any value but 0 becomes 1, the value that FinalizeOutput tests for.
  VyrExtTopOperator::SetFreezeMode(mode != 0);
}

void VyrExtHybOperatorImp::SetTolerance(double tolerance) {
  RefuseAfterRun();
  // Tested first because std::max(NaN, resolution) would return NaN.
  if (std::isnan(tolerance)) throw VyrUnexpectedHybInput("the tolerance is not a number");
  const double resolution = GetFactory() ? GetFactory()->GetResolution() : 0.0;
  // The resolution is the lower bound: with a resolution of 0.001, a request for 0.0001 gives
  // 0.001 and one for 0.01 stays.
  tolerance_ = std::max(tolerance, resolution);
}

void VyrExtHybOperatorImp::SetCheckReport(short on) {
  RefuseAfterRun();
  checkReport_ = on != 0;
}

// Freeze mode, journals and bodies are not taken along. Since isStep_ is, this operator then
// treats borders and journals as the other one does.
void VyrExtHybOperatorImp::TakeOptionsOf(const VyrExtHybOperatorImp& other) {
  tolerance_ = other.tolerance_;
  checkReport_ = other.checkReport_;
  allCellsReport_ = other.allCellsReport_;
  noRattrapJournal_ = other.noRattrapJournal_;
  noFinalizeOutput_ = other.noFinalizeOutput_;
  isStep_ = other.isStep_;
}

void VyrExtHybOperatorImp::GetParametersForDynFilteringOfAnomalies(VyrAnomalyParameters* anomalies) {
  if (!anomalies) return;
  anomalies->Activate_ToleranceG0Parameter(1);
  anomalies->Set_ToleranceG0Parameter(tolerance_);
}

VyrExtKroReplay* VyrExtHybOperatorImp::IsRecordable(short& major, short& minor) {
  major = minor = -1;
  return nullptr;
}

void VyrExtHybOperatorImp::WriteNonBodyInputs(VyrKroStream& stream) {
  // Format version, which ReadNonBodyInputs compares with 1. The fields after it have no names, so
  // both methods must keep the same order and types.
  stream.WriteShort(1);
  stream.WriteShort(GetFreezeMode());
  stream.WriteDouble(tolerance_);
  stream.WriteShort(checkReport_);
  stream.WriteShort(allCellsReport_);
}

void VyrExtHybOperatorImp::ReadNonBodyInputs(VyrKroStream& stream) {
  short version = 0;
  stream.ReadShort(version);
  if (version != 1) VyrKronull();
  short freezeMode = GetFreezeMode();
  stream.ReadShort(freezeMode);
  // Goes through the setter, so reading after the run is refused and the mode is brought to 0 or
  // 1.
  SetFreezeMode(freezeMode);
  stream.ReadDouble(tolerance_);
  stream.ReadShort(checkReport_);
  stream.ReadShort(allCellsReport_);
}

void VyrExtHybOperatorImp::SetInputBody(VyrBody*, int) {
  VyrKronull();
}

VyrBody* VyrExtHybOperatorImp::GetInputBody(int) {
  VyrKronull();
  return nullptr;
}

// Lets another operator do the work in place of this one: make builds it, the front operator lends
// it the settings and then takes its results over. The first code other than 0 ends the sequence
// and is returned, and a missing delegate gives 1. finish runs only after a successful run, before
// the results are transferred.
int VyrExtHybOperatorImp::RunDelegate(const std::function<std::unique_ptr<VyrTopOperator>(VyrTopData&)>& make,
                                      bool needsJournal, const std::function<void()>& finish) {
  VyrTopOperator* const front = GetTopOperator();
  VyrSoftwareConfiguration* const configuration = front->GetSoftwareConfiguration();
  // Without a journal at the front and without need of one, the delegate works with a null
  // journal.
  VyrKroJournalList* journal = front->GetJournal() || needsJournal ? new VyrKroJournalList(configuration) : nullptr;
  // Covers each way out, exceptions included: the run counts as done and a journal that nobody
  // took is released. The pointer is held by reference to see whether it was set to null
  // meanwhile.
  struct RunEnds {
    VyrExtHybOperatorImp& run;
    VyrKroJournalList*& journal;  // null when it was taken over
    ~RunEnds() {
      if (journal) journal->Release();
      run.SetRunDone(1);
    }
  } runEnds{*this, journal};
  VyrTopData data(configuration, journal);
  // Declared after runEnds, so the delegate is destroyed before the journal can be released.
  const std::unique_ptr<VyrTopOperator> delegate = make(data);
  if (!delegate) return 1;
  int code = front->TransferGenericSettingsToDelegateBeforeRun(delegate.get());
  if (code == 0) code = delegate->Run();
  if (code == 0 && finish) finish();
  return code ? code : front->TransferResultDataFromDelegateAfterRun(delegate.get(), journal);
}

bool VyrExtHybOperatorImp::CountsForPolyhedral(bool option) const {
  return option && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Polyhedral_AllOptions);
}

int VyrExtHybOperatorImp::RunAsExact() {
  // Remembered for FinalTreatmentOnResults, which marks the bodies as polyhedral after the exact
  // run.
  marksPolyhedral_ = true;
  return RunOperator();
}

void VyrExtHybOperatorImp::FinishRun(bool journalIsDone) {
  SetRunDone(1);
  // Below this level the work stops here, and GetTheResult goes through HandOver later.
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_HybOperator_GetResultGetSlim)) return;
  // The journal comes first, while the target body and the internal journal are both in place: the
  // final treatment may remove an empty body, and the declaration clears both members.
  if (!journalIsDone) EventuallyCallRattrapJournal();
  FinalTreatmentOnTargetBody();
  DeclareTargetBodyAsResult();
}

// ---- Journals, bodies

void VyrExtHybOperatorImp::SetExternalReportIfUnset() {
  // The first journal found stays, whatever the later calls.
  if (!externalReport_) externalReport_ = GetTopData()->GetJournal();
}

void VyrExtHybOperatorImp::SetUserReport(VyrKroJournalList* journal) {
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_TrimShell_CorrectJournal)) VyrKronull();
  // Kept apart from the external journal: HandOver gives this one a copy of the report.
  userReport_ = journal;
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_TopOperator_UseLocalJournalInMasterJournal)) {
    SetExternalReportIfUnset();
  }
}

void VyrExtHybOperatorImp::SetTargetBody(VyrBody* body, int remove) {
  // Setting the same body again must not remove it, as the member would then point to a removed
  // body.
  if (remove && body != targetBody_) RemoveAndForget(targetBody_);
  targetBody_ = body;
}

void VyrExtHybOperatorImp::RemoveTargetBody() {
  RemoveAndForget(targetBody_);
}

void VyrExtHybOperatorImp::SetWorkingBodyOp(VyrBody* body, int remove) {
  // The old body is removed through the builder, which was made on it.
  if (remove && workingBody_ && body != workingBody_) topoOperator_->RemoveBody(workingBody_);
  workingBody_ = body;
}

void VyrExtHybOperatorImp::RemoveWorkingBodyOp() {
  RemoveAndForget(workingBody_);
}

// ---- Debug switches

short VyrExtHybOperatorImp::ReadSwitch(Switch which) {
  struct Names {
    const char *integer, *trace, *title;
  };
  // Rows are indexed by Switch, so their order has to follow that enum. A row without a trace name
  // answers to its integer variable only.
  static constexpr Names kNames[kNbSwitches] = {
      {"VyrHybInputDump", "HybDumpInp", "Dump des inputs"},
      {"VyrHybDump", "HybDump", "Dump des etapes"},
      {"VyrHybLongDump", "HybLongDump", "Long Dump des etapes"},
      {"VyrHybReportDump", "HybDumpReport", "Dump du journal"},
      {"VyrHybReportCheck", nullptr, nullptr},
      {"VyrHybCheck", "HybCheck", "Qqs Check lors de l'assemble"},
      {"VyrHybTime", "HybTime", "Calcul du temps CPU"},
  };
  short& value = switches_[which];
  if (value != kNotRead) return value;
  const Names& names = kNames[which];
  const bool available = VyrKroDebugAvailable();
  // Either source turns the switch on, but only where debugging is available. The answer is stored
  // in this operator, so a later change of the environment does not reach it.
  value = (available && VyrMathDebug::_integerGetEnv(names.integer) == 1) ||
          (available && names.trace && VyrTrace(names.trace, names.title).IsActive());
  return value;
}

short VyrExtHybOperatorImp::IsDumpInputActive() {
  // The first operator to ask settles this for the whole process, while the other switches are
  // kept per operator.
  static const short active = ReadSwitch(kInputDump);
  return active;
}
short VyrExtHybOperatorImp::IsDumpActive() {
  return ReadSwitch(kDump);
}
short VyrExtHybOperatorImp::IsDumpLongActive() {
  return ReadSwitch(kLongDump);
}
short VyrExtHybOperatorImp::IsDumpReportActive() {
  return ReadSwitch(kReportDump);
}
short VyrExtHybOperatorImp::IsCheckJournalActive() {
  return ReadSwitch(kReportCheck);
}
short VyrExtHybOperatorImp::IsHybCheckActive() {
  return ReadSwitch(kExtraChecks);
}
short VyrExtHybOperatorImp::IsHybTimeActive() {
  return ReadSwitch(kTime);
}

short VyrExtHybOperatorImp::IsRunningInYrk() {
  // Read once per process: a variable that contains NULL anywhere turns the answer off for good,
  // an unset one does not. The call to IsUnderYrk is repeated each time.
  static const bool isOff = [] {
    const char* checkUp = VyrGetEnv("VyrCX_CHECKUP");
    return checkUp && std::strstr(checkUp, "NULL");
  }();
  return !isOff && VyrKroIsUnderYrk::IsUnderYrk(0, 0, nullptr, nullptr) == 1;
}

// ---- Result

VyrBody* VyrExtHybOperatorImp::GetResult() {
  // The external journal goes along with the first result only, and not when there are several, so
  // repeated calls do not fill it twice.
  if (GetNbResults() >= 2 || resultTaken_) return GetTheResult(nullptr);
  VyrBody* result = GetTheResult(externalReport_);
  // Set after the call, so if that throws, the next attempt still passes the external journal.
  resultTaken_ = true;
  return result;
}

VyrBody* VyrExtHybOperatorImp::GetTheResult(VyrKroJournalList* output) {
  if (!runDone_) {
    throw VyrWithReason(VyrTopOpIntError("TopOpIntHybOpInvalidGetResultManagement_ERR_7552"), whyNoResult_);
  }
  // What another operator has made in this one's place is finished at every level.
  const bool isFinished =
      GetNbResults() || VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_HybOperator_GetResultGetSlim);
  if (isFinished) return GetResult_Compatibility(output);
  if (!targetBody_) return VyrExtTopMultiResult::GetResult();
  // Drops the checker when this call ends, by return or by exception.
  struct CheckerEnds {
    std::unique_ptr<VyrTopCheckJournal>& checker;
    ~CheckerEnds() { checker.reset(); }
  } checkerEnds{reportChecker_};
  return HandOver(output);
}

// Older levels finish the result only when it is asked for.
VyrBody* VyrExtHybOperatorImp::HandOver(VyrKroJournalList* output) {
  VyrKroJournalList* const report = GetReport();
  const VyrString* id = GetOperatorId();
  if (VyrIsMissing({id})) return nullptr;
  if (IsDumpLongActive()) {
    VyrKroOutput::GetOut() << " --- Dump Target Body au GetResult() de l'operateur : " << id->c_str() << "\n";
    if (topoOperator_) NewTopoProtectedUtilities::HomeMadeDump(targetBody_);
  }
  // An empty target means no result: the body is removed, null is recorded, and the output and
  // user journals stay as they were.
  if (!HasDomain(targetBody_)) {
    GetFactory()->Remove(targetBody_, 0);
    targetBody_ = nullptr;
    SetResult(nullptr);
    return nullptr;
  }

  VyrTopData data(GetSoftwareConfiguration(), report);
  MakeReportChecker(data, targetBody_);
  VyrListPtrVyrBody inputs;
  reportChecker_->GetInputBodies(inputs);
  DumpReport("         --- Report avant Rattrap Journal --- ", report);
  if (!noRattrapJournal_) {
    RattrapJournal(internalReport_.get(), targetBody_, inputs);
  } else if (report) {
    report->Tass();
  }
  DumpReport("         --- Report avant Check Journal --- ", report);
  // Comes after the journal was completed or compacted, so the check judges it in the form that is
  // handed on.
  EventuallyCheckTheReport();
  DumpReport("         --- _InternalReport apres Rattrap et Check Journal --- ", internalReport_.get(),
             "         --- _InternalReport == NULL --- ");
  DumpReport("         --- Output journal apres Rattrap et Check Journal --- ", output,
             "         --- Output journal == NULL --- ");

  // The output journal shares the report; the user's gets a copy, since it is compacted on its own.
  const VyrRef<VyrKroJournalList> kept(report);
  // A journal is not inserted into itself.
  if (output && output != internalReport_.get()) {
    output->InsertJournal(internalReport_.get());
    // The report may be this same journal; kept still holds it for the copy below.
    internalReport_ = nullptr;
    DumpReport("         --- Output journal apres InsertJournal de _InternalReport --- ", output);
  }
  if (userReport_ && userReport_ != report && report) {
    report->Duplicate(userReport_);
    userReport_->Tass();
  }
  // Freezing waits until the journals are done.
  if (!noFinalizeOutput_) FinalizeOutput(targetBody_);

  VyrBody* const result = targetBody_;
  // The caller has the body from here on, so the destructor must not find it.
  targetBody_ = nullptr;
  VyrListPtrVyrGeometry saved(inputs);
  saved.Append(result);
  SaveForDebug((*id + "_GetResult").c_str(), saved);
  SetResult(result);
  return result;
}

void VyrExtHybOperatorImp::DumpReport(const char* title, VyrKroJournalList* journal, const char* titleWithout) {
  // Without a second title a null journal prints nothing; with one, its absence is reported.
  if ((!journal && !titleWithout) || !IsDumpReportActive()) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  const VyrString* id = GetOperatorId();
  out << " ---> Check Journal operator : " << (id ? id->c_str() : "??") << "\n"
      << (journal ? title : titleWithout) << "\n";
  if (journal) journal->Dump(out);
}

void VyrExtHybOperatorImp::MakeReportChecker(VyrTopData& data, VyrBody* body) {
  reportChecker_ = std::make_unique<VyrTopCheckJournal>(GetTopOperator(), GetFactory(), &data, body);
  // The inputs have to be set before GetInputBodies is asked, as both callers do right after this.
  SetInputsToReportChecker();
  if (allCellsReport_) reportChecker_->SetJournalCheckOption(3, 1);
}

void VyrExtHybOperatorImp::RattrapJournal(VyrKroJournalList* journal, VyrBody* body, VyrListPtrVyrBody& inputs) {
  VyrTopJournalTools tools(journal, body, nullptr);
  tools.AddInputBodies(inputs);
  tools.ReplaceOperandes();
}

void VyrExtHybOperatorImp::EventuallyCallRattrapJournal() {
  EventuallyCallRattrapJournal_One(targetBody_, internalReport_.get());
}

void VyrExtHybOperatorImp::EventuallyCallRattrapJournal_One(VyrBody* body, VyrKroJournalList* journal) {
  // Work put off by an earlier call is dropped, even if this call then returns early.
  unfinished_ = {};
  if (!body || !HasDomain(body)) return;
  if (!GetTopOperator() || !GetFactory()) {
    VyrKronull();
    return;
  }
  // The journal is completed at once when somebody can see it: for an operator that is no step,
  // for an external journal, or when checks may run. A step with none of these only notes the
  // pair, and FinishJournals does the work if it is called.
  if (!isStep_ || externalReport_ || MayCheckJournals()) return FinishJournal(body, journal);
  // References are kept because DeclareTargetBodyAsResult clears both members later in the same
  // run.
  unfinished_ = {VyrRef<VyrBody>(body), VyrRef<VyrKroJournalList>(journal)};
}

void VyrExtHybOperatorImp::FinishJournals() {
  // Emptied before the work starts, so a second call does nothing, even after an exception.
  const auto unfinished = std::exchange(unfinished_, {});
  if (unfinished.result) FinishJournal(unfinished.result.get(), unfinished.journal.get());
}

void VyrExtHybOperatorImp::FinishJournal(VyrBody* body, VyrKroJournalList* journal) {
  struct CheckerEnds {
    std::unique_ptr<VyrTopCheckJournal>& checker;
    ~CheckerEnds() { checker.reset(); }
  } checkerEnds{reportChecker_};
  VyrTopData data(GetSoftwareConfiguration(), journal);
  MakeReportChecker(data, body);
  VyrListPtrVyrBody inputs;
  reportChecker_->GetInputBodies(inputs);
  if (!noRattrapJournal_) {
    RattrapJournal(journal, body, inputs);
  } else if (journal) {
    journal->Tass();
  }
  EventuallyCheckTheReport();
}

bool VyrExtHybOperatorImp::MayCheckJournals() {
  // Must stay at least as wide as the conditions in EventuallyCheckTheReport. A reason to check
  // that is added only there would be missed for steps, whose journal is put off.
  return VyrTopCheckJournal::CheckOn() || IsCheckJournalActive() || IsRunningInYrk();
}

void VyrExtHybOperatorImp::EventuallyCheckTheReport() {
  if (!reportChecker_) return;
  bool hasOpenInput = false;
  // Under Yrk alone, one input that is not frozen turns the check off, unless the load-time switch
  // asks for it. CheckOn or the debug switch still forces it.
  if (IsRunningInYrk() && !VyrGetLoadTimeSwitches().checkJournalForNonFrozenInputs) {
    VyrListPtrVyrBody inputs;
    reportChecker_->GetInputBodies(inputs);
    for (VyrBody* input : inputs) hasOpenInput = hasOpenInput || (input && !input->IsFrozen());
  }
  const bool isWanted = VyrTopCheckJournal::CheckOn() || IsCheckJournalActive() || (IsRunningInYrk() && !hasOpenInput);
  VyrListPtrVyrCell unexplained;
  // Check comes last, so it runs only if wanted and allowed; 0 means there is nothing to report.
  if (!isWanted || !checkReport_ || reportChecker_->Check(&unexplained) == 0) return;
  const VyrString* const id = GetOperatorId();
  VyrTopCheckJournal::Write(unexplained, id ? *id : "", VyrKroOutput::GetOut());
  // The unexplained cells are written out in any case; only the warning depends on the mode.
  if (GetWarningMode() != VyrKroWarningOn) return;
  // The body itself may be sound, and not everybody follows its cells: no error.
  AppendWarning(VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis("TopOpIntIncompleteJournal")).get());
}

void VyrExtHybOperatorImp::FinalizeOutput(VyrBody* body) {
  if (!body) return;
  VyrTopCutting::DesactivateCutting(body);
  SaveForDebug("FinalizeOutput_BeforeFreeze", {body});
  // Last step, after cutting is switched off and the debug copy is saved.
  if (GetFreezeMode() == 1) body->Freeze(GetTopOperator());
}

void VyrExtHybOperatorImp::FinalTreatmentOnResults(VyrListPtrVyrBody& bodies,
                                                   const VyrListPtrVyrKroJournalList& journals) {
  if (VyrIsMissing({GetFactory()})) return;
  if (bodies.Size() != journals.Size()) VyrKronull();
  // An empty body leaves null in its place instead of being taken out, so the positions still
  // match those of the journals.
  for (VyrBody*& body : bodies) {
    if (!body || HasDomain(body)) continue;
    GetFactory()->Remove(body, 0);
    body = nullptr;
  }
  // All bodies are looked at before the first is marked or frozen, so a refusal leaves none of
  // them half treated.
  if (!isStep_) {
    for (const VyrBody* body : bodies) RefuseCrossedBorders(body);
  }
  for (VyrBody* body : bodies) {
    // Comes after the border check, which passes over polyhedral bodies, and before the freeze in
    // FinalizeOutput.
    if (body && marksPolyhedral_) body->MarkPolyhedral();
    FinalizeOutput(body);
  }
}

void VyrExtHybOperatorImp::FinalTreatmentMonoResult(VyrBody*& body, VyrKroJournalList* journal) {
  VyrListPtrVyrBody bodies{body};
  FinalTreatmentOnResults(bodies, {journal});
  // The list holds a copy of the pointer, so a removed body has to be passed back to the caller's
  // variable.
  if (!bodies[1]) body = nullptr;
}

void VyrExtHybOperatorImp::FinalTreatmentOnTargetBody() {
  FinalTreatmentMonoResult(targetBody_, internalReport_.get());
}

void VyrExtHybOperatorImp::DeclareTargetBodyAsResult() {
  DumpReport("         --- _InternalReport --- ", internalReport_.get());
  // A null body with a filled journal is still declared, which keeps the journal's items; only
  // when both are empty are the tables dropped.
  if (!targetBody_ && !(internalReport_ && internalReport_->HasItems())) {
    DestroyMultiResultTables();
    return;
  }
  VyrKroJournalList* const journal = internalReport_.get();
  if (journal) journal->AddRef();  // the result tables take this reference over
  if (GetTopOperator()) GetTopOperator()->NoteMade(targetBody_);
  SetMonoResult(targetBody_, journal);
  // The result tables have the body now. Clearing the journal below gives up this operator's own
  // reference, while the one added above stays with the tables.
  targetBody_ = nullptr;
  internalReport_ = nullptr;
}
