#pragma once
#include <array>
#include <functional>
#include <memory>

#include "VyrExtHybOperator.h"
#include "VyrKroJournalList.h"
#include "VyrRef.h"
#include "VyrString.h"

// Base of all hybrid extensions. It holds the result under construction, the builder that edits it and the operator's
// own journal, freezes the options once the run is done, and hands the result over with its journal. Whatever is not
// handed over leaves the factory with the extension. The journals of the caller are never deleted here.
class VyrExtHybOperatorImp : public VyrExtHybOperator {
public:
  VYR_META_CLASS(VyrExtHybOperatorImp, VyrExtHybOperator)
  VyrExtHybOperatorImp(VyrGeoFactory* factory, VyrTopData* topData, VyrTopOperator* front = nullptr);
  ~VyrExtHybOperatorImp() override;

  void GetParametersForDynFilteringOfAnomalies(VyrAnomalyParameters* anomalies) override;
  VyrBody* GetResult() override;
  VyrBody* GetResult(VyrKroJournalList* journal) override { return GetTheResult(journal); }
  void Dump(VyrKroOutput&) override {}
  void WriteInput(VyrKroStream&) override {}
  void RequireDefinitionOfInputAndOutputObjects() override {}
  short GetFreezeMode() override { return static_cast<short>(VyrExtTopOperator::GetFreezeMode()); }
  void SetFreezeMode(short mode) override;
  void SetTolerance(double tolerance) override;
  double GetTolerance() override { return tolerance_; }

  virtual int Run() = 0;
  VyrExtKroReplay* IsRecordable(short& major, short& minor) override;
  virtual void WriteNonBodyInputs(VyrKroStream& stream);
  virtual void ReadNonBodyInputs(VyrKroStream& stream);
  virtual void SetInputBody(VyrBody* body, int i);
  virtual VyrBody* GetInputBody(int i);
  virtual VyrBody* GetTheResult(VyrKroJournalList* output);
  virtual void SetInputsToReportChecker() {}
  virtual void FinalizeOutput(VyrBody* body);
  // Rewrites the journal from input cells to result cells.
  virtual void RattrapJournal(VyrKroJournalList* journal, VyrBody* body, VyrListPtrVyrBody& inputs);

  // ---- Options. Those of the first two lines are refused after the run.
  short GetCheckReport() const { return checkReport_; }
  void SetCheckReport(short on);
  short GetAllCellsReport() const { return allCellsReport_; }
  void SetAllCellsReport(short on) { allCellsReport_ = on != 0; }
  short IsRunDone() const { return runDone_; }
  void SetRunDone(short done) { runDone_ = done; }
  // Answers 1, as a run does that cannot give a result; who asks for one is told why.
  int Refuse(const char* reason) {
    whyNoResult_ = reason;
    return 1;
  }
  void SetNoRattrapJournalInGetResult() { noRattrapJournal_ = true; }
  bool NoRattrapJournalInGetResult() const { return noRattrapJournal_; }
  void SetNoFinalizeOutputInGetResult() { noFinalizeOutput_ = true; }
  bool NoFinalizeOutputInGetResult() const { return noFinalizeOutput_; }

  // ---- Journals. The internal one is the operator's, the external one the caller's.
  VyrKroJournalList* GetInternalReport() const { return internalReport_.get(); }
  void SetInternalReport(VyrKroJournalList* journal) { internalReport_ = journal; }
  VyrKroJournalList* GetExternalReport() const { return externalReport_; }
  // The internal report when there is one, else the external one.
  VyrKroJournalList* GetReport() const { return internalReport_ ? internalReport_.get() : externalReport_; }
  void SetExternalReportIfUnset();
  // A journal that receives the operator's report beside the output journal.
  void SetUserReport(VyrKroJournalList* journal);
  VyrTopCheckJournal* GetReportChecker() const { return reportChecker_.get(); }

  // ---- Bodies. A removed one leaves its factory.
  VyrTopBooleanOperator* GetTopoOperator() const { return topoOperator_.get(); }
  VyrBody* GetTargetBody() const { return targetBody_; }
  void SetTargetBody(VyrBody* body, int remove);
  void RemoveTargetBody();
  VyrBody* GetWorkingBodyOp() const { return workingBody_; }
  void SetWorkingBodyOp(VyrBody* body, int remove);
  void RemoveWorkingBodyOp();

  // ---- Debug switches, read once for each object (the input dump once for the process).
  short IsDumpInputActive();
  short IsDumpActive();
  short IsDumpLongActive();
  short IsDumpReportActive();
  short IsCheckJournalActive();
  short IsHybCheckActive();
  short IsHybTimeActive();
  static short IsRunningInYrk();

  // ---- End of a run
  void EventuallyCallRattrapJournal();
  // A step of another operator's run waits until its journal is asked for, unless it was given one or checks are on. A
  // host may change or remove the result before it asks.
  void EventuallyCallRattrapJournal_One(VyrBody* body, VyrKroJournalList* journal);
  void EventuallyCheckTheReport();
  // Removes bodies without a domain and finishes the others. An entry becomes null with its body.
  void FinalTreatmentOnResults(VyrListPtrVyrBody& bodies, const VyrListPtrVyrKroJournalList& journals);
  void FinalTreatmentMonoResult(VyrBody*& body, VyrKroJournalList* journal);
  void FinalTreatmentOnTargetBody();
  void DeclareTargetBodyAsResult();

  // ---- Reports of the algorithms. An item is written when the cell lies in the given body and bounds fewer than two
  // of its cells; without a body always.
  int IsCellToReport(VyrCell* cell, VyrBody* body);
  void HybOpeReport(int type, VyrCell* first, VyrCell* last, VyrKroJournalInfo* info, VyrBody* body);
  void ReportCreationOnElem(VyrCell* parent, VyrCell* cell, VyrBody* body);
  void ReportDeletionOnElem(VyrCell* cell, VyrBody* body);
  void ReportKeepOnElem(VyrCell* cell, VyrBody* body);
  void ReportCreationOnDomain(VyrDomain* domain, VyrBody* body);
  void ReportDeletionOnDomain(VyrDomain* domain, VyrBody* body);
  void ReportKeepOnDomain(VyrDomain* domain, VyrBody* body);
  void ReportCreationOnDomainBoundary(VyrDomain* domain, VyrBody* body);
  void ReportDeletionOnDomainBoundary(VyrDomain* domain, VyrBody* body);
  void ReportKeepOnDomainBoundary(VyrDomain* domain, VyrBody* body);

  // ---- Topology for the algorithms
  // Merges the first vertex into the second, or into the first end of the edge that lies at its place; answers the
  // vertex that stays, null when none does.
  VyrVertex* TryToMergeVertices(VyrVertex* vertex, VyrCell* cell);
  VyrVertex* MakeIsolateVertex(VyrBody* body, VyrPoint* point);
  VyrEdge* MakeIsolateEdge(VyrBody* body, VyrCurve* curve, const VyrCrvLimits* limits);

protected:
  // All that a caller has set here, for an operator that works in this one's place.
  void TakeOptionsOf(const VyrExtHybOperatorImp& other);
  void FinishJournals() override;
  // Throws the error of options changed after the run.
  void RefuseAfterRun() const;
  // Marks the run done and gives the result to the front with its journal, which is brought into terms of input and
  // result cells unless that is done. Older levels finish the result when it is asked for.
  void FinishRun(bool journalIsDone = false);
  // Another operator does the whole run: it gets the front's modes, the front its result with the journal. `make` gets
  // the data and answers null when there is no such operator; `finish` reads what it has found. Not 0 when the run
  // gives nothing; it is done in any case.
  int RunDelegate(const std::function<std::unique_ptr<VyrTopOperator>(VyrTopData&)>& make, bool needsJournal = false,
                  const std::function<void()>& finish = {});
  // Runs on polyhedral bodies left this option out at older levels.
  bool CountsForPolyhedral(bool option) const;
  // For options that the operators of polyhedral bodies do not know: these are ordinary ones with a mark, which the
  // results get, too.
  int RunAsExact();

private:
  enum Switch { kInputDump, kDump, kLongDump, kReportDump, kReportCheck, kExtraChecks, kTime, kNbSwitches };
  short ReadSwitch(Switch which);

  void MakeReportChecker(VyrTopData& data, VyrBody* body);
  void FinishJournal(VyrBody* body, VyrKroJournalList* journal);
  bool MayCheckJournals();
  VyrBody* HandOver(VyrKroJournalList* output);
  // Without a journal only the other title is written, if any.
  void DumpReport(const char* title, VyrKroJournalList* journal, const char* titleWithout = nullptr);
  void Report(int type, VyrCell* first, VyrCell* last, VyrKroJournalInfo* info);
  void ReportOnDomain(int type, VyrDomain* domain, VyrBody* body);
  void ReportOnCell(int type, VyrCell* cell, VyrBody* body);
  void ComputeBoundaryOnJournal(int type, VyrDomain* domain, VyrBody* body);
  void ReportWireEnds(int type, VyrDomain* wire, VyrBody* body);
  void ReportShellBorder(int type, VyrDomain* shell, VyrBody* body);

  std::unique_ptr<VyrTopBooleanOperator> topoOperator_;
  VyrBody* targetBody_ = nullptr;
  VyrKroJournalList* externalReport_ = nullptr;
  VyrRef<VyrKroJournalList> internalReport_;
  std::unique_ptr<VyrTopCheckJournal> reportChecker_;
  double tolerance_ = 0.0;
  short runDone_ = 0;
  const char* whyNoResult_ = "no run has come to its end";
  short checkReport_ = 1;
  short allCellsReport_ = 0;
  std::array<short, kNbSwitches> switches_;
  VyrBody* workingBody_ = nullptr;
  bool noRattrapJournal_ = false;
  bool noFinalizeOutput_ = false;
  VyrKroJournalList* userReport_ = nullptr;
  bool resultTaken_ = false;
  bool isStep_;  // made while another operator runs
  bool marksPolyhedral_ = false;
  struct {
    VyrRef<VyrBody> result;
    VyrRef<VyrKroJournalList> journal;
  } unfinished_;
};
