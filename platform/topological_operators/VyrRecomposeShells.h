#pragma once
#include "VyrTopOperator.h"

// New shells from the faces of a body, by what is kept and removed. A shell may be named by one of its faces.
class VyrRecomposeShells : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrRecomposeShells, VyrTopOperator)
  VyrRecomposeShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);

  void SetShellsToKeep(VyrListPtrVyrFace& faces);
  void SetShellsToKeep(VyrListPtrVyrShell& shells);
  void SetShellsToRemove(VyrListPtrVyrFace& faces);
  void SetShellsToRemove(VyrListPtrVyrShell& shells);
  void SetCellsToKeep(VyrListPtrVyrCell& cells);
  void SetCellsToRemove(VyrListPtrVyrCell& cells);
  void RemoveInternalShells();
  // Two shells between which the choice cannot be made; both null when there is no conflict.
  int GetConflictingShells(VyrShell*& first, VyrShell*& second) const;
  int RunOperator() override;
};

VyrRecomposeShells* VyrCreateRecomposeShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);
