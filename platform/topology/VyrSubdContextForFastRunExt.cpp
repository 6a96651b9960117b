/*
 * Rules out a fast run over an old journal with parentless creations, and gathers what a replay
 * test needs. An environment variable names the test and so switches its generation on. The dump
 * pairs a model file of six bodies with their persistent tags and the status at that moment.
 */
#include "VyrSubdContextForFastRunExt.h"

#include "VyrBody.h"
#include "VyrCX_NKro.h"
#include "VyrEnvironment.h"
#include "VyrFiles.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"

void VyrSubdContextForFastRunExt::CheckNoOrphanCreationInOldJournal() {
  VyrKroJournalList* const journal = GetOldJournal(1);
  if (!journal) return;
  const auto items = VyrRef<VyrKroJournalList>::Adopt(journal->Duplicate());
  for (VyrKroJournal* entry = nullptr; (entry = items->Next(entry));) {
    VyrListPtrVyrGeometry parents;
    entry->GetItem()->GetFirstObjs(parents);
    // Nulls go first, so a creation that lists only null parents counts as one without origin.
    if (entry->GetType() == VyrKroJournal::Creation && parents.RemoveNulls() >= 0 && parents.Size() == 0) {
      SetFastRunStatusImpossible("Creation without origin in the old journal");
    }
  }
}

// ---- Tests that repeat a run

void VyrSubdContextForFastRunExt::EventuallySaveForYrk() {
  if (!VyrKroDebugAvailable()) return;
  const char* const name = VyrMathDebug::_stringGetEnv("FastRun_ReplayTest");
  if (name && *name) GenerateReplayTest(name);
}

bool VyrSubdContextForFastRunExt::DumpForReplayTest(const char* operatorName, const VyrString& testName,
                                                    const VyrBody* result, VyrFastRunDump& dump) {
  const VyrListPtrVyrBody *const before = GetOldInputList(), *const now = GetNewInputList();
  const VyrBody* const oldResult = GetOldResult(1);
  if (!before || !now || before->Size() != 2 || now->Size() != 2 || !oldResult || !result) return false;
  // Positions count from 1: old inputs 1 and 2, new inputs 3 and 4, then the old and the new
  // result.
  VyrListPtrVyrGeometry bodies{(*before)[1], (*before)[2], (*now)[1], (*now)[2]};
  bodies.Append(const_cast<VyrBody*>(oldResult));
  bodies.Append(const_cast<VyrBody*>(result));
  if (bodies.Locate(nullptr)) return false;
  dump.directory = VyrGetTempDirectory();
  dump.testName = testName;
  dump.modelFile = VyrString(operatorName) + "_" + testName + VyrCX_NKro::kFileExtension;
  const VyrString path = VyrMakePath(dump.directory, dump.modelFile);
  std::FILE* file = nullptr;
  // Tries whether the path can be written, since the outcome of Write is not looked at. On failure
  // the dump already has its directory and names.
  if (VyrFOpen(path.c_str(), "w", file) < 0) return false;
  VyrFClose(file);
  VyrCX_NKro::Write(bodies, path.c_str(), testName.c_str());
  // For i = 1 this reads bodies 2 and 4, the second input before and now.
  for (const int i : {0, 1}) {
    dump.oldInputs[i] = bodies[i + 1]->GetPersistentTag();
    dump.newInputs[i] = bodies[i + 3]->GetPersistentTag();
  }
  dump.status = GetStatus() == VyrFastRunPossible ? "FAST_RUN_POSSIBLE" : "FAST_RUN_IMPOSSIBLE";
  dump.oldResult = oldResult->GetPersistentTag();
  dump.newResult = result->GetPersistentTag();
  return true;
}
