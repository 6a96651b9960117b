#pragma once
#include "VyrCloneManager.h"

// Copies a body so that named cells come out new and may be changed, while the rest is shared. A surface with an image
// replaces the old one under every face of the copy.
class VyrSimplifyManager : public VyrCloneManager {
public:
  VYR_META_CLASS(VyrSimplifyManager, VyrCloneManager)
  explicit VyrSimplifyManager(VyrSoftwareConfiguration* configuration = nullptr);

  // (1, 1) asks for a sound result, (0, 1) for one that later steps may heal.
  void SetResultStatus(int sound, int body);
  // One item for each changed cell, old first, image last.
  void WriteReport(VyrKroJournalList* journal, int type = 23, int mode = 1);

private:
  int sound_ = 1;
};
