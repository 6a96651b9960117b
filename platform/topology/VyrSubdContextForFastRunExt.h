#pragma once
#include "VyrContextForFastRunExt.h"

// Context of the cutting operators. There is no engine that updates a cut: ComputeMultiPAD marks the context
// impossible, the operator runs in full and its result is right. What belongs to that engine throws an internal error.
class VyrSubdContextForFastRunExt : public VyrContextForFastRunExt {
public:
  VYR_META_CLASS(VyrSubdContextForFastRunExt, VyrContextForFastRunExt)
  void ComputeMultiPAD(int unused1, bool unused2) override;

  // ---- Work before the run
  // Refuses when the old journal holds a creation without origin.
  void CheckNoOrphanCreationInOldJournal();
  // Exchanges the two when the old run had them the other way round.
  void EventuallyReorderThe2Inputs(VyrBody*& first, VyrBody*& second);
  void EventuallySaveForYrk(int) {}
  // Puts the buffer filled by FillFastRunBuffer on the result as an attribute.
  void TransferFastRunAttribute(VyrBody* result);

  // ---- Questions by the trim
  static VyrSubdContextForFastRunExt* SafeGetContextFromParameters(int, int) { return nullptr; }
  bool FastJournalContainsSomething() { return false; }
  VyrCellHashTable* GetCellTable() { return nullptr; }
  // The trim tells its steps; without an engine there is nothing to do in them.
  void AddMeToBooleanEnvironment() {}
  void BeforeDuplication() {}
  void AfterDuplication() {}
  void SetOperatorJournal(VyrKroJournalList*) {}
  void AtPositioning() {}
  void DoSmartificationIfFastRunWasIncomplete(VyrSoftwareConfiguration*, VyrBody*&, VyrKroJournalList*) {}

  // ---- Questions to the subclass
  virtual bool CheckForbiddenOptions() { return true; }
  virtual void FillFastRunBuffer(VyrKroStream&) {}
  virtual void TransferFastRunAttributeToResult() {}
  virtual void SetToTouched() {}
  virtual void AfterSetToTouched() {}
  virtual void MakeFaceSubstitutions(VyrBody*) {}
  virtual void PositionSkins() {}
  virtual int GetOperandOrientation(int value, int operand);
  virtual void ComputeAnIntersection(VyrShell* first, VyrShell* second, VyrBody* result);
  virtual void RetrieveOperandShells(short, VyrListPtrVyrShell&) {}
  virtual VyrShell* DecideShellForLinking(VyrListPtrVyrShell& shells);
  virtual short DecidePosition(VyrShell*, VyrShell*, short proposal) { return proposal; }
  virtual void MarkSkinToKeepOrNot(VyrShell* skin, bool keep);
  virtual int GetShellOrientation(VyrShell* shell, bool invert);
  virtual void AddKeepRemoveCells(VyrListPtrVyrIKroObject&) {}
  virtual void GenerateReplayTest(const char*) {}

protected:
  bool answersForOperator_ = false;

  // Table of the first operand's shells.
  void CreateHTOperandShells();
  void CleanHTOperandShells();
  bool IsInHTFirstBodyShells(VyrShell* shell) const;
  VyrShell* DecideShellForLinking_FirstOneIsOK(VyrListPtrVyrShell& shells);
  // Saves the inputs as a debug model and gives names to print; false: nothing is written.
  bool DumpInputs(const char* operatorName, std::string& directory, std::string& testName, std::string& modelFile,
                  std::string& text, int (&numbers)[6]);

  [[noreturn]] void SetToTouchedOfOldOperandShells();
  [[noreturn]] void MakeFaceSubstitutionsAccordingToContext(VyrBody* body);
  [[noreturn]] void LinkSubstitutedFreeBordersToRegeneratedCuttings();
  [[noreturn]] void PositionSkinsAccordingToContext();
  [[noreturn]] void SetToRemoveForUnpositionedSkinsClashingOutsideScar();
  [[noreturn]] void ComputeAnIntersection(VyrShell* first, VyrShell* second, VyrBody* result, int mode);
  [[noreturn]] void MarkSkinToKeepOrNot_ShellWillDecide(VyrShell* skin, bool keep);

private:
  VyrListPtrVyrShell firstOperandShells_;
};
