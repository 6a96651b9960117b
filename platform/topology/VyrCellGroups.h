#pragma once
#include <memory>
#include <vector>

#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrTagTable.h"

class VyrFaceTree;

// Connected sets of cells of one dimension: faces join through an edge, edges through a vertex, volumes through a face,
// and a vertex stands alone. Cells are named by their place in the given list, from 1; one named again joins the first.
// Of many faces that come from one frozen shell the neighbours are known: the model is read where they are new.
class VyrCellGroups {
public:
  // A barrier, a border cell, joins nothing.
  explicit VyrCellGroups(const VyrListPtrVyrCell& cells, const VyrListPtrVyrCell& barriers = {});

  // Groups in the order of their first cells, each in the order of the list.
  int Size() const { return static_cast<int>(groups_.size()); }
  const std::vector<int>& operator[](int group) const { return groups_[group]; }
  bool IsNamedAgain(int cell) const { return first_[cell] != cell; }
  // -1 for a cell that is not in the list.
  int FindGroup(const VyrCell* cell) const { return groupOf_[FindPlace(cell)]; }

  // Gives the faces of a group senses that make it a coherent shell, at their places in `senses`. Senses 1 and -1 that
  // stand there are obeyed, others are free. Two uses at an edge set a condition, three or more none; but what nothing
  // else ties together is fitted there to the face beside it. Throws an input error for a group that cannot be
  // oriented. Where four or more at an edge cannot be told apart, they keep how they looked before, if that is given:
  // one number for all that had senses together, negative for the opposite one.
  void Orient(int group, VyrRawCollint& senses, const VyrRawCollint& looks = {}) const;
  // Two faces that are left of more at one of these edges may look opposite ways there. What hangs together without the
  // edges then turns as a whole.
  void TurnAcross(const VyrListPtrVyrCell& edges, VyrRawCollint& senses) const;
  // The same for faces that were taken out of shells with the senses that they have there: at all edges where more met.
  static void TurnWhereMoreMet(const VyrListPtrVyrCell& faces, VyrRawCollint& senses);

  // Calls back with each use that a cell makes of its border: the border cell and its side, 2 inside a face.
  template <class Visit>
  static void WalkBorder(const VyrCell* cell, Visit visit);

private:
  class Fitting;

  void FindKnownFaces();
  // The place at which a cell was named first, 0 for others.
  int FindPlace(const VyrCell* cell) const;

  VyrListPtrVyrCell cells_, barriers_;
  std::shared_ptr<const VyrFaceTree> known_;  // most cells are faces of its shell; null when nothing is known
  std::vector<int> knownPlaces_;              // of its faces
  VyrObjectTable<int> places_;                // of all others
  std::vector<int> first_;                    // place at which the same cell was named first, 0 for null
  std::vector<int> groupOf_, rank_;           // of a cell, and its place there
  std::vector<std::vector<int>> groups_;
};

template <class Visit>
void VyrCellGroups::WalkBorder(const VyrCell* cell, Visit visit) {
  for (const VyrUse& use : cell->GetUses()) {
    if (use.held->GetRole() == VyrTopology::kCell) {
      visit(static_cast<VyrCell*>(use.held), use.sense);
      continue;
    }
    const bool isInside = static_cast<const VyrDomain*>(use.held)->GetLocation() == 2;
    for (const VyrUse& inner : use.held->GetUses())
      visit(static_cast<VyrCell*>(inner.held), isInside ? 2 : inner.sense);
  }
}
