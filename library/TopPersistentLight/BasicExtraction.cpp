/*
 * Takes chosen cells out of a persistent body, each with the sense in which it is to be used. The
 * constructor does the sorting: by dimension it picks a way to group the cells and fills
 * orientations_ and groups_, which both runs then only read. Run puts all groups into one
 * extraction, while RunDomainByDomain extracts group by group and joins the bodies. The cells and
 * priority domains are held by reference, so the caller's lists must outlive the object.
 */
#include "BasicExtraction.h"

#include "VyrAssocTable.h"
#include "VyrBody.h"
#include "VyrBoundedDomainIterator.h"
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrErrors.h"
#include "VyrPersistentCellInfra.h"
#include "VyrTopLightUtil.h"
#include "VyrqmoPersistentContext.h"

BasicExtraction::BasicExtraction(VyrqmoPersistentContext& context, VyrPersistentBody* input,
                                 const VyrListPtrVyrCell& cells, const VyrListPtrVyrDomain& priorityDomains)
    : context_(context),
      input_(input),
      body_(context.GetPersistentCellInfra().GetBodyFromPersistentBody(input)),
      cells_(cells),
      priorityDomains_(priorityDomains) {
  orientations_.Size(cells.Size());
  std::fill(orientations_.begin(), orientations_.end(), kFree);
  // Lists count from 1, and the first cell speaks for all: the list must not be empty or mix
  // dimensions.
  const int dimension = cells[1]->GetDimension();
  dimension == 2 ? SortFaces() : dimension == 0 ? SortVertices() : SortByDomains(dimension);
}

// ---- Groups

void BasicExtraction::SortFaces() {
  VyrAssocTable<Group, VyrDomain> groups;
  VyrHashTable<VyrDomain> withOwnFaces, withCommonFaces;
  VyrBoundedDomainIterator uses(nullptr, body_);
  for (int i = 1; i <= cells_.Size(); ++i) {
    uses.Reset(cells_[i]);
    VyrListPtrVyrDomain shells;
    short sense = kFree;
    while (VyrDomain* const shell = uses.Next(&sense)) {
      if (!shells.AppendIfAbsent(shell)) continue;  // both sides of the face
      // Only the first shell met sets the orientation. A face used with 1 in one shell and -1 in
      // the next gets 1 here, while the group of each shell keeps its own sense.
      if (shells.Size() == 1) orientations_[i] = sense;
      groups[shell].cells.Append(cells_[i]);
      groups[shell].senses.Append(sense);
    }
    (shells.Size() == 1 ? withOwnFaces : withCommonFaces).Insert(shells);
  }

  for (const auto& [shell, group] : groups) {
    // A shell that uses all the cells settles every sense alone, so the other groups are dropped.
    // Where priority domains are given, only one of them may do this.
    const bool mayStandAlone = !priorityDomains_.Size() || priorityDomains_.Locate(shell);
    if (mayStandAlone && group.cells.Size() == cells_.Size()) {
      groups_ = {group};
      return;
    }
  }
  // A shell keeps the place where it first came in, so the order of the inserts is the ranking.
  // With S3 a priority shell, S2 having own and common faces and S1 only common ones, the order is
  // S3, S2, S1.
  VyrHashTable<VyrDomain> order;
  order.Insert(priorityDomains_);
  for (VyrDomain* const shell : withOwnFaces) {
    if (withCommonFaces.Contains(shell)) order.Insert(shell);
  }
  VyrListPtrVyrDomain all;
  body_->GetAllDomains(all, 2, 2);
  order.Insert(all);
  for (const VyrDomain* const shell : order) {
    // Shells that use none of the chosen faces have no group and are passed over.
    if (const Group* const group = groups.Find(shell)) groups_.push_back(*group);
  }
}

void BasicExtraction::SortVertices() {
  Group group;
  for (VyrCell* const vertex : cells_) {
    // Vertices outside the body are left out, and senses stays empty because a vertex has none.
    if (vertex->IsIn(body_)) group.cells.Append(vertex);
  }
  groups_ = {group};
}

void BasicExtraction::SortByDomains(int dimension) {
  struct Place {
    const VyrDomain* domain = nullptr;
    short sense = kFree;
  };
  VyrAssocTable<Place, VyrCell> places;
  // The first place entered for a cell stays, so the order of the search below decides.
  const auto enter = [&](VyrCell* cell, const Place& place) {
    if (!places.Find(cell)) places.Insert(cell, place);
  };
  // Edges are sought in domains of dimension 2 and then 1, volumes only in those of dimension 3.
  // An edge of a shell is thus entered with kFree, and the sense in a wire counts only for edges
  // that no shell holds.
  for (int holding = dimension == 1 ? 2 : 3; holding >= dimension; --holding) {
    VyrListPtrVyrDomain domains;
    body_->GetAllDomains(domains, holding, holding);
    for (const VyrDomain* const domain : domains) {
      if (holding == dimension) {
        short sense = 1;
        for (int i = 1; VyrCell* const cell = domain->GetCell(i, &sense); ++i) enter(cell, {domain, sense});
      } else {
        VyrListPtrVyrCell inside;
        domain->GetAllCells(inside, dimension);
        for (VyrCell* const cell : inside) enter(cell, {domain});
      }
    }
  }

  const VyrDomain* common = nullptr;
  for (int i = 1; i <= cells_.Size(); ++i) {
    const Place* const place = places.Find(cells_[i]);
    if (!place) throw VyrqmoCreateInternalOperatorError();
    orientations_[i] = place->sense;
    // Stays set only while all cells share one domain. Places in D1, D2, D1 leave null: the second
    // cell clears it, and null matches no later domain.
    common = i == 1 || common == place->domain ? place->domain : nullptr;
  }
  Group group{cells_, orientations_};
  // Senses from different domains have no relation to each other, so edges are left free and
  // volumes all get 1. orientations_ keeps what was found.
  if (!common) std::fill(group.senses.begin(), group.senses.end(), dimension == 1 ? kFree : 1);
  groups_ = {group};
}

// ---- Runs

VyrPersistentBody* BasicExtraction::Extract(VyrPersistentBody* from, const Group& group) const {
  return context_.GetPersistentCellInfra().CreateExtractPersistentBody(from, group.cells, &group.senses, false);
}

VyrPersistentBody* BasicExtraction::Run() const {
  Group all;
  for (const Group& group : groups_) {
    // A face shared by two shells comes twice in the list, first with the sense from the shell
    // that ranks higher.
    all.cells.Append(group.cells);
    all.senses.Append(group.senses);
  }
  return Extract(input_, all);
}

// Bodies of a run, which leave the model with it.
class BasicExtraction::Parts {
public:
  explicit Parts(VyrqmoPersistentContext& context) : context_(context) {}
  ~Parts() { context_.MyRemoveBodyWithCheck(bodies_); }
  Parts(const Parts&) = delete;
  Parts& operator=(const Parts&) = delete;

  const VyrListPtrVyrPersistentBody& Get() const { return bodies_; }
  void Add(VyrPersistentBody* body) {
    if (body) bodies_.Append(body);
  }
  void Swap(Parts& other) { std::swap(bodies_, other.bodies_); }
  // The only one, which stays.
  VyrPersistentBody* Release() {
    // Emptying the list keeps the destructor from removing the body that is handed out.
    VyrPersistentBody* const body = bodies_[1];
    bodies_.RemoveAll();
    return body;
  }

private:
  VyrqmoPersistentContext& context_;
  VyrListPtrVyrPersistentBody bodies_;
};

int BasicExtraction::RunDomainByDomain(VyrPersistentBody*& result) const {
  for (const VyrCell* const cell : cells_) {
    // A foreign cell ends the run before any body has been created.
    if (cell->IsIn(body_)) continue;
    context_.GetPersistentCellInfra().SetLastError(VyrTopOpInError(34, "TopOpInBoundaryImmersedCell"), cells_);
    return 1;
  }
  Parts parts(context_);
  for (const Group& group : groups_) parts.Add(Extract(input_, group));
  const int dimension = cells_[1]->GetDimension();
  if (dimension == 1) FollowPriorityWires(parts);
  // A single part is itself the result and must be released. Otherwise the join makes a new body,
  // and the parts are removed when this method returns.
  if (parts.Get().Size() == 1) {
    result = parts.Release();
  } else if (dimension == 2) {
    result = VyrTopLightUtil::CallAssembleShell(parts.Get(), context_, false, nullptr, 0, false);
  } else {
    result = VyrTopLightUtil::CreatePersistentBodyByMergingPersistentBodyList(parts.Get(), context_, false, nullptr);
  }
  return result ? 0 : 1;
}

void BasicExtraction::FollowPriorityWires(Parts& parts) const {
  VyrAssocTable<short, VyrCell> wanted;
  const auto walk = [](const VyrDomain* wire, auto visit) {
    short sense = 1;
    for (int i = 1; VyrCell* const edge = wire->GetCell(i, &sense); ++i) visit(edge, sense);
  };
  for (const VyrDomain* const wire : priorityDomains_) {
    if (wire->GetDimension() == 1) walk(wire, [&](VyrCell* edge, short sense) { wanted.Insert(edge, sense); });
  }
  if (!wanted.Size()) return;

  // Edges are always sorted into one group, so the first part holds all the extracted wires.
  VyrPersistentBody* const chained = parts.Get()[1];
  VyrListPtrVyrDomain wires;
  context_.GetPersistentCellInfra().GetBodyFromPersistentBody(chained)->GetAllDomains(wires, 1, 1);
  std::vector<Group> turned;
  bool turnsAny = false;
  for (const VyrDomain* const wire : wires) {
    Group group;
    short turn = 0;
    walk(wire, [&](VyrCell* edge, short sense) {
      const short* const its = wanted.Find(edge);
      // The first edge that a priority wire also has decides for the whole wire: 1 there and -1
      // here give -1, so every sense is turned. A turn of 0 means that no edge is shared, and the
      // wire stays as it is.
      if (its && !turn) turn = *its * sense;
      group.cells.Append(edge);
      group.senses.Append(sense);
    });
    if (turn == -1) {
      for (int& sense : group.senses) sense = -sense;
      turnsAny = true;
    }
    turned.push_back(group);
  }
  if (!turnsAny) return;
  // Once one wire turns, all are extracted again from the chained body, which must still exist at
  // that point. After the swap, revised holds the former part and removes it at the end of the
  // scope.
  Parts revised(context_);
  for (const Group& group : turned) revised.Add(Extract(chained, group));
  parts.Swap(revised);
}
