#pragma once
#include <functional>
#include <vector>

#include "VyrForward.h"
#include "VyrRef.h"
#include "VyrSoftwareConfiguration.h"

// Short-lived tool that rewrites one journal against a result body; it owns neither. A null body is safe: no cell
// belongs to it. Input cells are the cells of all given bodies; when none was given, every object that no item made is
// one.
class VyrTopJournalTools {
public:
  VyrTopJournalTools(VyrKroJournalList* journal, VyrBody* result, VyrSoftwareConfiguration* configuration = nullptr);

  void AddInputBodies(const VyrListPtrVyrBody& bodies);
  void AddInputBody(VyrBody* body);
  // Its untouched cells are themselves in the result: the body that is cut.
  void AddInputCopyBody(VyrBody* body);
  // Its untouched cells are not: cutter, support, operands of an intersection.
  void AddInputNoCopyBody(VyrBody* body);

  // ---- Rewriting
  // Afterwards first objects are input cells and last ones cells of the result. Objects of bodies that were not given
  // stay among the first ones.
  void ReplaceOperandes();
  // From then on ReplaceOperandes leaves the last objects as they are.
  void ActivateOldJournal() { replacesOnlyFirsts_ = true; }
  // Drops new objects outside the result, and copies of bodies that are gone. Tells on demand which cells of the copied
  // inputs it has taken over, and which are lost.
  struct Rest {
    bool reportsKept = false, reportsLost = false;
  };
  void CorrectOutputs(const Rest& rest);
  // Tells the fate of cells of the copied inputs about which the journal says nothing yet. Where the result has copies
  // of them, the caller gives these, and null for a lost cell; seams then name their copies as well. Answers whether
  // other items name such a cell, too: a compact journal is then no longer compact.
  using GetImage = std::function<VyrCell*(VyrCell*)>;
  bool ReportRest(const GetImage& getImage = nullptr, bool reportsKept = true, bool reportsLost = true);
  // Leaves in each journal what concerns its own body, in terms of input cells.
  void CorrectMultiOutputs(const VyrListPtrVyrBody& bodies, const VyrListPtrVyrKroJournal& journals, int allCells,
                           int unused);
  // Joins chains into one step and drops items that say nothing about the result.
  void TrimJournal(int unused1, int unused2);
  // Creations of result cells that lie on cells of the copied inputs become modifications of those cells.
  void ConvertCreationToModify();
  // Adds items for the inner edges that a cut imprinted on faces.
  void ImprintNewInternalEdges(void* unused = nullptr);
  // Every linked cell modified into its clone, so that later journals chain on.
  void FillJournalForCloneManager(int unused1, CellHashTableAssocList* links, int unused2, VyrSimplifyManager* manager,
                                  VyrKroJournalList* journal);

  // ---- Questions
  // The cell, or what it has become by the journal, lies in the body.
  int IsInBody(VyrCell* cell, VyrBody* body) const;
  // All edges of the result's faces and edges of which the journal tells.
  VyrCellHashTable GetChangedEdges() const;
  // Items of all nested journals in order.
  static void GetAllItemsWithoutTass(VyrKroJournalList* journal, VyrListPtr<VyrKroJournal>& items);
  // The items change journal; the first is empty afterwards.
  static void MoveItemJournal(VyrKroJournalList* from, VyrKroJournalList* to);

private:
  class Rewriting;

  VyrKroJournalList* journal_;
  VyrBody* result_;
  VyrRef<VyrSoftwareConfiguration> configuration_;
  VyrListPtrVyrBody inputs_, copied_;
  bool replacesOnlyFirsts_ = false;
};
