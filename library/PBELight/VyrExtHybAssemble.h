#pragma once
#include <memory>
#include <vector>

#include "VyrExtHybOperatorImp.h"
#include "VyrHybAssembleOptions.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrString.h"

class VyrHybAssemble;
class VyrHybMergeFilters;
class VyrPolyJoinOper;
class VyrRecordReader;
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
  // All options, for a later run that may start from this one's result.
  void WriteOptions(VyrKroStream& stream);
  bool HasOptionsOf(VyrKroStream& earlierRun);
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
  bool IsAtLevel(int level) const;
  const VyrListPtrVyrBody& GetInputBodies() const { return inputs_; }

  // Body of the merged edges. Throws when they were switched off before the run.
  virtual VyrBody* GetAllMergedEdges();
  virtual void SetBorderMode(int on);
  virtual int GetBorderMode() { return options_.borderMode; }
  virtual void SetFirstPassMode(int on);
  virtual int GetFirstPassMode() { return options_.firstPassMode; }
  virtual void SetQuickMode(int on);
  virtual int GetQuickMode() { return options_.quickMode; }

  VyrHybAssembleOptions& GetOptions() { return options_; }

  // ---- Options of all joins
  void SetSimplifyMode(int on);
  int GetSimplifyMode() const { return options_.simplifyMode; }
  // 2 simplifies older models also where the join has rebuilt no face.
  void SetSimplifyModeForNoChange(int mode);
  int GetSimplifyModeForNoChange() const { return options_.simplifyModeForNoChange ? 2 : options_.simplifyMode; }
  void SetKeepSmallEdges(int on);
  int GetKeepSmallEdgesMode() const { return options_.keepSmallEdges; }
  void SetAllAngleErrorInOneShot(int on);
  int GetAllAngleErrorInOneShotMode() const { return allAngleErrorInOneShot_; }
  void SetAngleMode(int on);
  int GetAngleMode() const { return options_.angleMode; }
  void SetAngleValue(double degrees);
  double GetAngleValue() const { return options_.angleValue; }
  void SetSuppressMode(int on);
  int GetSuppressMode() const { return options_.suppressMode; }
  // Hands the body of suppressed cells over: the second call gives null.
  VyrBody* GetSuppressBody();
  void SetCellsToMerge(const VyrListPtrVyrCell& cells);
  const VyrListPtrVyrCell& GetCellsToMerge() const { return cellsToMerge_; }
  int GetCellsToMergeMode() const { return cellsToMergeMode_; }
  void SetMatchingCells(const VyrListPtrVyrCell* cells);
  void SetMatchingCells(const VyrListPtrVyrCell& cells) { SetMatchingCells(&cells); }
  const std::vector<VyrListPtrVyrCell>& GetListOfListOfCellsToMatch() const { return cellsToMatch_; }
  int GetCellsToMatchMode() const { return !cellsToMatch_.empty(); }
  void SetVolumeCreationMode(unsigned char on) { options_.volumeCreationMode = on; }
  unsigned char GetVolumeCreationMode() const { return options_.volumeCreationMode; }
  void SetReturnSeparateBodies(unsigned char on);
  unsigned char GetReturnSeparateBodies() const { return options_.returnSeparateBodies; }
  void SetIsCVMFullReportingRequired(unsigned char on) { SetAllCellsReport(on == 1); }
  unsigned char GetIsCVMFullReportingRequired() const { return GetAllCellsReport() != 0; }
  void SetIsFullAutorized(unsigned char on) { options_.isFullAuthorised = on; }
  unsigned char GetIsFullAutorized() const { return options_.isFullAuthorised; }

  // ---- Options of the new join: -1 unset, 0 off, 1 on
  void SetKeepElemTillDelete(short on);
  short GetKeepElemTillDelete() const { return GetRaw(options_.keepElemTillDelete); }
  void SetDoRegularization(short on);
  short GetDoRegularization() const { return GetRaw(options_.doRegularization); }
  void SetMergeEdgesFromSameShell(short on);
  short GetMergeEdgesFromSameShell() const { return GetRaw(options_.mergeEdgesFromSameShell); }
  void SetUseEdgeCurveForMerge(short on);
  short GetUseEdgeCurveForMerge() const { return GetRaw(options_.useEdgeCurveForMerge); }
  void SetCleanBorderMode(short on);
  short GetCleanBorderMode() const { return GetRaw(options_.cleanBorderMode); }
  void SetMergeInternalEdges(short on) { options_.mergeInternalEdges = Choose(on); }
  short GetMergeInternalEdges() const { return GetRaw(options_.mergeInternalEdges); }
  void SetNonManifoldAllowed_InternalValue(short on) { options_.nonManifoldAllowed = on; }
  short GetNonManifoldAllowed_InternalValue() const { return options_.nonManifoldAllowed; }
  void SetCoincidenceDetection(short on) { options_.coincidenceDetection = Choose(on); }
  short GetCoincidenceDetection() const { return GetRaw(options_.coincidenceDetection); }
  VyrHybMergeFilters* GetCoincidenceDetectionMergeFilter() const { return coincidenceFilter_.get(); }
  // Takes the filter over.
  void SetCoincidenceDetectionMergeFilter(VyrHybMergeFilters* filter);

  // ---- Options of the classic join
  void SetTolForWarningOnSharedCells(double tolerance) { options_.tolForWarningOnSharedCells = tolerance; }
  double GetTolForWarningOnSharedCells() const { return options_.tolForWarningOnSharedCells; }
  short GetFirstPassIsRunningStatus() const { return options_.firstPassIsRunning; }
  void SetFirstPassIsRunningStatus(short on) { options_.firstPassIsRunning = on; }

  // ---- On by default; an environment variable that holds 0 turns the default off.
  void SetCorrectTargetJournals(unsigned char on) { options_.correctTargetJournals = on != 0; }
  bool GetCorrectTargetJournals();
  void SetMakeConvexity(unsigned char on) { options_.makeConvexity = on != 0; }
  bool GetMakeConvexity();
  void SetAllMergedEdgesRequired(unsigned char on) { options_.allMergedEdgesRequired = on != 0; }
  bool GetAllMergedEdgesRequired();

  void IncreaseNbDiscardedCells() { ++nbDiscardedCells_; }
  void IncreaseNbDisassembledEdges() { ++nbDisassembledEdges_; }
  int GetNbDisassembledEdges() const { return nbDisassembledEdges_; }

  // Progress of the run in percent, and a place where the host may end it.
  void Advance(int progress);
  // The face goes into the body of suppressed cells.
  void StoreSuppressedFaces(VyrFace* face);
  bool IsLocalJoinActive() const { return GetCellsToMergeMode() && GetCellsToMerge().Size(); }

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
  // A join of shells leaves the wires and free vertices of its inputs as they are: they go over into the result.
  void AddLowerDomains(VyrBody& result) const;
  // Gives the result bodies and their journals to the front. Several at once are a fault unless they are expected. At
  // older levels there is one, and the oldest finish it when it is asked for.
  void HandOverResults(bool severalAreExpected);
  void CorrectTargetJournals();
  // One body for each domain, when asked for.
  void EventuallySeparateBodies();
  // One journal for each result body.
  void MultiplyInternalJournal();

  int progress_ = 0;
  VyrListPtrVyrBody inputs_;
  VyrBody* suppressBody_ = nullptr;
  VyrListPtrVyrBody targetBodies_;
  VyrListPtrVyrKroJournalList targetJournals_;  // one reference each

private:
  // The public form of an option: -1 while it is not chosen.
  static short GetRaw(std::optional<bool> option) { return option ? *option : -1; }
  static std::optional<bool> Choose(short value) {
    return value == -1 ? std::nullopt : std::optional<bool>(value != 0);
  }
  void SetOption(bool VyrHybAssembleOptions::*option, int on, const char* setter);
  // Refused after the run; the value goes to the trace of the inputs.
  void BeginSetter(const char* setter, double value);
  void HandOverTargetBody();
  void SetForNewJoin(std::optional<bool>& option, short value, const char* setter);
  bool ReadOptions(VyrRecordReader& record);
  void DumpInputBodies();
  void DumpOptions(VyrKroOutput& out);
  void DumpScenario(VyrKroOutput& out);

  const StitchingType type_;
  VyrHybAssembleOptions options_;
  int allAngleErrorInOneShot_ = 0;
  int cellsToMergeMode_ = 0;
  VyrListPtrVyrCell cellsToMerge_;
  std::vector<VyrListPtrVyrCell> cellsToMatch_;
  std::unique_ptr<VyrHybMergeFilters> coincidenceFilter_;
  std::unique_ptr<AssembleReplayData> replayData_;
  int nbDiscardedCells_ = 0;
  int nbDisassembledEdges_ = 0;
};
