#pragma once
#include <unordered_set>

#include "VyrCloneManager.h"
#include "VyrHashTable.h"

// Copies a body so that named cells come out new and may be changed, while the rest is shared. A surface with an image
// replaces the old one under every face of the copy, whose border cells then are new as well; their curves stay, with
// the p-curves on the old surface, until somebody makes others.
class VyrSimplifyManager : public VyrCloneManager {
public:
  VYR_META_CLASS(VyrSimplifyManager, VyrCloneManager)
  explicit VyrSimplifyManager(VyrSoftwareConfiguration* configuration = nullptr);

  // (1, 1) asks for a sound result, (0, 1) for one that later steps may heal.
  void SetResultStatus(int sound, int) { sound_ = sound; }
  // 0 on success, 1 when a sound result was asked for and a new cell is not.
  int Run() override;
  // One item for each changed cell, old first, image last.
  void WriteReport(VyrKroJournalList* journal, int type = 23, int mode = 1);

private:
  using Objects = std::unordered_set<const VyrGeometry*>;
  bool HasNewSurface(const VyrCell& cell) const;
  void ChooseCells(const VyrBody& body, const Objects& added);
  void KeepPlaceOf(const VyrCell& cell, const Objects& added);

  int sound_ = 1;
  VyrCellHashTable changed_;  // cells of the originals that get an image of their own
};
