#pragma once
#include <unordered_set>
#include <vector>

#include "VyrMatterLocator.h"
#include "VyrShell.h"
#include "VyrTopOperator.h"

// Makes a new body of shells from the faces of a body: connected faces make one shell, whatever shells or solids held
// them. It shares the faces with that body, which stays as it is. When anything is named to be kept, only that stays. A
// face that is named itself goes before the shells that hold it. No result when no face stays.
class VyrRecomposeShells : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrRecomposeShells, VyrTopOperator)
  VyrRecomposeShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);

  // Each call adds to what was named before. Faces name the shells that hold them.
  void SetShellsToKeep(VyrListPtrVyrFace& faces) { NameShells(faces, kept_); }
  void SetShellsToKeep(VyrListPtrVyrShell& shells) { kept_.insert(shells.begin(), shells.end()); }
  void SetShellsToRemove(VyrListPtrVyrFace& faces) { NameShells(faces, removed_); }
  void SetShellsToRemove(VyrListPtrVyrShell& shells) { removed_.insert(shells.begin(), shells.end()); }
  // The cells are faces.
  void SetCellsToKeep(VyrListPtrVyrCell& cells) { NameFaces(cells, kept_); }
  void SetCellsToRemove(VyrListPtrVyrCell& cells) { NameFaces(cells, removed_); }
  // New shells inside a closed one go.
  void RemoveInternalShells() { removesInternal_ = true; }
  // 1 with a shell to be kept and one to be removed that hold the same face, which may be one shell; then a run throws.
  // Else 0 and null.
  int GetConflictingShells(VyrShell*& first, VyrShell*& second) const;

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;

private:
  using Names = std::unordered_set<const VyrTopology*>;
  struct Use {
    VyrShell* shell;
    short sense;
  };
  struct Face {
    VyrCell* cell;
    std::vector<Use> uses;
  };
  // The shell for which a name counts; null when there is none.
  static VyrShell* FindNamed(const Face& face, const Names& names);
  void NameShells(const VyrListPtrVyrFace& faces, Names& names) const;
  static void NameFaces(const VyrListPtrVyrCell& cells, Names& names);
  std::vector<Face> GetFaces() const;
  // The new shells with their senses, each fitted to the old shell of its first face.
  std::vector<std::vector<VyrMatterLocator::Skin>> Connect(const std::vector<Face>& faces) const;
  void Report(const VyrBody* result);

  VyrBody* body_;
  Names kept_, removed_;
  bool removesInternal_ = false;
};

VyrRecomposeShells* VyrCreateRecomposeShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);
