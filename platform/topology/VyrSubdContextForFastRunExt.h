#pragma once
#include "VyrContextForFastRunExt.h"
#include "VyrString.h"

// What a test needs to repeat a fast run: the folder of its files, and the bodies by their tags in the model file.
struct VyrFastRunDump {
  VyrString directory, testName, modelFile;
  unsigned int oldInputs[2], newInputs[2];
  VyrString status;
  unsigned int oldResult, newResult;
};

// Context of the cutting operators.
class VyrSubdContextForFastRunExt : public VyrContextForFastRunExt {
public:
  VYR_META_CLASS(VyrSubdContextForFastRunExt, VyrContextForFastRunExt)

  // Refuses when the old journal holds a creation without origin.
  void CheckNoOrphanCreationInOldJournal();

  // ---- Questions to the subclass
  virtual bool CheckForbiddenOptions() { return true; }
  virtual void TransferFastRunAttributeToResult() {}

  // ---- Tests that repeat a run
  // After a run. The debug switch "FastRun_ReplayTest" asks for a test and names it.
  void EventuallySaveForYrk();
  // In the folder of temporary files.
  virtual void GenerateReplayTest(const VyrString&) {}

protected:
  // Writes the bodies of both runs into a new model file. False, and nothing is written, when one of them is not known
  // or the file cannot be made.
  bool DumpForReplayTest(const char* operatorName, const VyrString& testName, const VyrBody* result,
                         VyrFastRunDump& dump);
};
