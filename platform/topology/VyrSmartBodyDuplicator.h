#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"
#include "VyrRef.h"
#include "VyrTagTable.h"
#include "VyrTopData.h"

// Copies a body, or the touched part of it, into an existing body and answers images. Touched cells and all that they
// bound become new, changeable cells; the rest is shared. Domains are always new, in the same order and with the same
// order of cells. Source and receiver may be one body: what may be changed there then stays, and only the touched cells
// that it shares, or that are frozen, are replaced.
class VyrSmartBodyDuplicator : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrSmartBodyDuplicator, VyrKroVirtual)
  VyrSmartBodyDuplicator(VyrGeoFactory* factory, const VyrTopData* data, VyrBody* from, VyrBody* into);

  // A further original for the same receiver, before the next run.
  void AddInitialBody(VyrBody* from);
  // The copies are marked like their originals, and what was to cut the originals will cut them too.
  void TransferTouch(int on) { transferTouch_ = on; }
  // Every cell gets a copy.
  void SetFullDuplication(int on) { full_ = on; }
  // Cells that no touch reaches stay the same objects, also with full duplication.
  void SetOptimizedInCaseOfNoTouch(int on) { keepUntouched_ = on; }
  // Cells that only lie on others are not copied.
  void SetNoDuplicationOfLyingCells(int on) { leaveLyingCells_ = on; }
  // Reports each copied cell when the data have a journal. Another run treats only bodies added since, each body once.
  // An error leaves the receiver as it was.
  void Run();

  // The copy, or the object itself when it is shared; null only for what is not in the copied bodies.
  VyrCell* GetImage(VyrCell* cell) const;
  VyrDomain* GetImage(VyrDomain* domain) const;
  // Appends the cells of the copied bodies that have a copy of their own.
  void GetCopiedCells(VyrListPtrVyrCell& cells) const { cells.Append(copied_); }

private:
  class Copying;

  VyrGeoFactory* factory_;
  VyrTopData data_;
  VyrListPtrVyrBody waiting_;
  VyrBody* into_;
  int transferTouch_ = 0, full_ = 0, keepUntouched_ = 0, leaveLyingCells_ = 0;
  bool hasRun_ = false;
  VyrTagMap<VyrTopology*> images_;
  VyrListPtrVyrCell copied_;
  VyrTagSet done_;                       // bodies that stand in the receiver
  std::vector<VyrRef<VyrBody>> shared_;  // those whose cells are their own images when they have no record
};
