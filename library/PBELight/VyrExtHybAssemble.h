#pragma once
#include <memory>
#include <vector>

#include "VyrExtHybOperatorImp.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrString.h"

class VyrHybAssemble;
class VyrHybMergeFilters;
class VyrPolyJoinOper;
struct AssembleReplayData;

// The three joins, fixed for an extension's life.
enum StitchingType : int { WireStitching = 0, ShellStitching = 1, NewShellStitching = 2 };

// Base of the joins: input bodies, every option with its unset state, result bodies with their journals, and the record
// of it all. It runs no algorithm itself.
class VyrExtHybAssemble : public VyrExtHybOperatorImp {
public:
  VYR_META_CLASS(VyrExtHybAssemble, VyrExtHybOperatorImp)
  VyrExtHybAssemble(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* inputs, VyrHybAssemble* front,
                    unsigned char fullAuthorised, StitchingType type);
  ~VyrExtHybAssemble() override;

  // ---- Record, replay and test scenario
  VyrExtKroReplay* IsRecordableExt(short& major, short& minor) override;
  void DumpExt(VyrKroOutput& out) override;
  using VyrExtHybOperatorImp::DumpOutputExt;
  void DumpOutputExt(VyrKroOutput& out) override;
  void WriteInputExt(VyrKroStream& stream) override;
  void WriteTopOutputExt(VyrKroStream& stream) override;
  VyrTopCheckJournal* ReadTopOutputExt(VyrKroStream& stream) override;
  unsigned char ValidateTopOutputExt(VyrTopCheckJournal* recorded, VyrKroOutput& out) override;
  int CheckOutput(VyrKroOutput& out) override;
  AssembleReplayData* CreateReplayData(short version, StitchingType type);
  AssembleReplayData* GetReplayData() const;
  static VyrHybAssemble* Load(VyrKroStream& stream, short major, short minor, StitchingType type);

  void AdaptVoBOptions() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void GetAllResults(VyrBody**& bodies, VyrKroJournalList**& journals, int& count) override;
  void SetInputBody(VyrBody* body, int i) override;
  VyrBody* GetInputBody(int i) override;
  void SetInputsToReportChecker() override;
  int Run() override;

  StitchingType GetType() const { return type_; }
  // The run's level is that of a change or newer. Older models are joined as they were then.
  bool IsAtLevel(int level) const { return GetKroLevel(GetSoftwareConfiguration(), "") >= level; }
  const VyrListPtrVyrBody& GetInputBodies() const { return inputs_; }

  // Body of the merged edges. Throws when they were switched off before the run.
  virtual VyrBody* GetAllMergedEdges();
  virtual void SetBorderMode(int on);
  virtual int GetBorderMode() { return borderMode_; }
  virtual void SetFirstPassMode(int on);
  virtual int GetFirstPassMode() { return firstPassMode_; }
  virtual void SetQuickMode(int on);
  virtual int GetQuickMode() { return quickMode_; }

  // ---- Options of all joins
  void SetSimplifyMode(int on);
  int GetSimplifyMode() const { return simplifyMode_ == 1; }
  // 2 keeps the simplification for bodies that the join leaves as they were.
  void SetSimplifyModeForNoChange(int mode);
  int GetSimplifyModeForNoChange() const { return simplifyMode_; }
  void SetKeepSmallEdges(int on);
  int GetKeepSmallEdgesMode() const { return keepSmallEdges_; }
  void SetAllAngleErrorInOneShot(int on);
  int GetAllAngleErrorInOneShotMode() const { return allAngleErrorInOneShot_; }
  void SetAngleMode(int on);
  int GetAngleMode() const { return angleMode_; }
  void SetAngleValue(double degrees);
  double GetAngleValue() const { return angleValue_; }
  void SetSuppressMode(int on);
  int GetSuppressMode() const { return suppressMode_; }
  // Hands the body of suppressed cells over: the second call gives null.
  VyrBody* GetSuppressBody();
  void SetCellsToMerge(const VyrListPtrVyrCell& cells);
  const VyrListPtrVyrCell& GetCellsToMerge() const { return cellsToMerge_; }
  int GetCellsToMergeMode() const { return cellsToMergeMode_; }
  void SetMatchingCells(const VyrListPtrVyrCell* cells);
  void SetMatchingCells(const VyrListPtrVyrCell& cells) { SetMatchingCells(&cells); }
  const std::vector<VyrListPtrVyrCell>& GetListOfListOfCellsToMatch() const { return cellsToMatch_; }
  int GetCellsToMatchMode() const { return !cellsToMatch_.empty(); }
  void SetVolumeCreationMode(unsigned char on) { volumeCreationMode_ = on; }
  unsigned char GetVolumeCreationMode() const { return volumeCreationMode_; }
  void SetReturnSeparateBodies(unsigned char on);
  unsigned char GetReturnSeparateBodies() const { return returnSeparateBodies_; }
  void SetIsCVMFullReportingRequired(unsigned char on) { SetAllCellsReport(on == 1); }
  unsigned char GetIsCVMFullReportingRequired() const { return GetAllCellsReport() != 0; }
  void SetIsFullAutorized(unsigned char on) { fullAuthorised_ = on; }
  unsigned char GetIsFullAutorized() const { return fullAuthorised_; }

  // ---- Options of the new join: -1 unset, 0 off, 1 on
  void SetKeepElemTillDelete(short on);
  short GetKeepElemTillDelete() const { return keepElemTillDelete_; }
  void SetDoRegularization(short on);
  short GetDoRegularization() const { return doRegularization_; }
  void SetMergeEdgesFromSameShell(short on);
  short GetMergeEdgesFromSameShell() const { return mergeEdgesFromSameShell_; }
  void SetUseEdgeCurveForMerge(short on);
  short GetUseEdgeCurveForMerge() const { return useEdgeCurveForMerge_; }
  void SetCleanBorderMode(short on);
  short GetCleanBorderMode() const { return cleanBorderMode_; }
  void SetMergeInternalEdges(short on) { mergeInternalEdges_ = on; }
  short GetMergeInternalEdges() const { return mergeInternalEdges_; }
  void SetNonManifoldAllowed_InternalValue(short on) { nonManifoldAllowed_ = on; }
  short GetNonManifoldAllowed_InternalValue() const { return nonManifoldAllowed_; }
  void SetCoincidenceDetection(short on) { coincidenceDetection_ = on; }
  short GetCoincidenceDetection() const { return coincidenceDetection_; }
  VyrHybMergeFilters* GetCoincidenceDetectionMergeFilter() const { return coincidenceFilter_.get(); }
  // Takes the filter over.
  void SetCoincidenceDetectionMergeFilter(VyrHybMergeFilters* filter);

  // ---- Options of the classic join
  void SetTolForWarningOnSharedCells(double tolerance) { tolForWarningOnSharedCells_ = tolerance; }
  double GetTolForWarningOnSharedCells() const { return tolForWarningOnSharedCells_; }
  short GetFirstPassIsRunningStatus() const { return firstPassIsRunning_; }
  void SetFirstPassIsRunningStatus(short on) { firstPassIsRunning_ = on; }

  // ---- On by default; an environment variable that holds 0 turns the default off.
  void SetCorrectTargetJournals(unsigned char on) { correctTargetJournals_ = on != 0; }
  bool GetCorrectTargetJournals();
  void SetMakeConvexity(unsigned char on) { makeConvexity_ = on != 0; }
  bool GetMakeConvexity();
  void SetAllMergedEdgesRequired(unsigned char on) { allMergedEdgesRequired_ = on != 0; }
  bool GetAllMergedEdgesRequired();

  // As chosen: -1 while only the environment decides.
  short GetRawCorrectTargetJournals() const { return correctTargetJournals_; }
  short GetRawMakeConvexity() const { return makeConvexity_; }
  short GetRawAllMergedEdgesRequired() const { return allMergedEdgesRequired_; }

  void IncreaseNbDiscardedCells() { ++nbDiscardedCells_; }
  int GetNbDiscardedCells() const { return nbDiscardedCells_; }
  void IncreaseNbDisassembledEdges() { ++nbDisassembledEdges_; }
  int GetNbDisassembledEdges() const { return nbDisassembledEdges_; }

  // New bodies that show or hold cells, joined where they meet or each in a domain of its own.
  VyrBody* MakeBodyOfCells(const VyrListPtrVyrCell& cells);
  VyrBody* MakeBodyOfSeparateCells(const VyrListPtrVyrCell& cells);

protected:
  // While the join reads them, and after it, the inputs stay as they are.
  void FreezeInputs();
  // Lets the join of polyhedral bodies do the work; not 0 when it cannot.
  using PolyJoinMaker = VyrPolyJoinOper* (*)(VyrGeoFactory*, VyrTopData*, const VyrListPtrVyrBody&);
  int RunPolyJoin(PolyJoinMaker make);

  // ---- End of a run
  // Gives the result bodies and their journals to the front. Several at once are a fault unless they are expected. At
  // older levels there is one, and the oldest finish it when it is asked for.
  void HandOverResults(bool severalAreExpected);
  void CorrectTargetJournals();
  // One body for each domain, when asked for.
  void EventuallySeparateBodies();
  // One journal for each result body.
  void MultiplyInternalJournal();

  VyrListPtrVyrBody inputs_;
  VyrBody* suppressBody_ = nullptr;
  VyrListPtrVyrBody targetBodies_;
  VyrListPtrVyrKroJournalList targetJournals_;  // one reference each

private:
  void SetOption(int& option, int value, const char* setter, double given);
  void HandOverTargetBody();
  void SetForNewJoin(short& option, short value, const char* setter);
  void DumpInputBodies();
  void DumpOptions(VyrKroOutput& out);
  void DumpScenario(VyrKroOutput& out);

  int cellsToMergeMode_ = 0;
  VyrListPtrVyrCell cellsToMerge_;
  int borderMode_ = 1;
  int firstPassMode_ = 1;
  int quickMode_ = 0;
  int simplifyMode_ = 0;
  int keepSmallEdges_ = 0;
  int allAngleErrorInOneShot_ = 0;
  int angleMode_ = 0;
  double angleValue_ = 180.0;
  unsigned char fullAuthorised_;
  int suppressMode_ = 0;
  unsigned char volumeCreationMode_ = 0;
  std::vector<VyrListPtrVyrCell> cellsToMatch_;
  short firstPassIsRunning_ = 0;
  double tolForWarningOnSharedCells_ = -1.0;
  short keepElemTillDelete_ = -1;
  unsigned char returnSeparateBodies_ = 0;
  short nonManifoldAllowed_ = -1;
  short doRegularization_ = -1;
  std::unique_ptr<AssembleReplayData> replayData_;
  short mergeEdgesFromSameShell_ = -1;
  const StitchingType type_;
  short useEdgeCurveForMerge_ = -1;
  short cleanBorderMode_ = -1;
  short mergeInternalEdges_ = -1;
  short coincidenceDetection_ = -1;
  std::unique_ptr<VyrHybMergeFilters> coincidenceFilter_;
  int nbDiscardedCells_ = 0;
  int nbDisassembledEdges_ = 0;
  short correctTargetJournals_ = -1;
  short makeConvexity_ = -1;
  short allMergedEdgesRequired_ = -1;
};
