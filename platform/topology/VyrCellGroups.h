#pragma once
#include <functional>
#include <vector>

#include "VyrCell.h"
#include "VyrDomain.h"

// Connected sets of cells of one dimension: faces join through an edge, edges through a vertex, volumes through a face,
// and a vertex stands alone. Cells are named by their place in the given list, from 1; one named again joins the first.
class VyrCellGroups {
public:
  // A border cell for which the barrier answers true joins nothing.
  using Barrier = std::function<bool(const VyrCell*)>;
  explicit VyrCellGroups(const VyrListPtrVyrCell& cells, const Barrier& barrier = {});

  // Groups in the order of their first cells, each in the order of the list.
  int Size() const { return static_cast<int>(groups_.size()); }
  const std::vector<int>& operator[](int group) const { return groups_[group]; }
  bool IsNamedAgain(int cell) const { return first_[cell] != cell; }

  // Gives the faces of a group senses that make it a coherent shell, at their places in `senses`. Senses 1 and -1 that
  // stand there are obeyed, others are free. Two uses at an edge set a condition, three or more none; but what nothing
  // else ties together is fitted there to the face beside it. Throws an input error for a group that cannot be
  // oriented.
  void Orient(int group, VyrRawCollint& senses) const;

  // Calls back with each use that a cell makes of its border: the border cell and its side, 2 inside a face.
  template <class Visit>
  static void WalkBorder(const VyrCell* cell, Visit visit);

private:
  // One use that a cell makes of a border cell, in a list of all uses of that one.
  struct Use {
    int cell, border;
    int next;  // -1 for the last
    short side;
  };
  struct Border {
    const VyrCell* cell;
    int first = -1, last = -1, count = 0;
  };
  std::vector<Use> SortAround(const Border& edge) const;

  VyrListPtrVyrCell cells_;
  std::vector<int> first_;  // place at which the same cell was named first, 0 for null
  std::vector<int> rank_;   // place of a cell in its group
  // The model is read once: what follows asks these.
  std::vector<Use> uses_;       // cell after cell
  std::vector<int> firstUses_;  // of each cell; the next cell's end them
  std::vector<Border> borders_;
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
