/*
 * Keeps the ordered uses that a domain makes of its cells, each with a sense and perhaps a link,
 * and puts them in order when the domain is completed. Edits pass through BeginEdit before uses
 * are added, moved or let go; a sense of 2 stands for one that is not given and reads as 1.
 * Completed fits open faces to their neighbours through VyrCellGroups. For edges it tries the
 * cheapest way first: accept the order as it is, guess senses from neighbours, balance them over
 * all vertices with SenseChain, and only then reorder the uses into a trail.
 */
#include "VyrDomain.h"

#include "VyrBody.h"
#include "VyrCellGroups.h"
#include "VyrCurve.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrKronull.h"
#include "VyrPCurve.h"
#include "VyrVertex.h"

VyrDomain::VyrDomain(VyrGeoFactory* factory, int location)
    : VyrTopology(factory, kDomain), location_(static_cast<short>(location)) {}

void VyrDomain::SetLocation(int location) {
  // Setting the same location again is allowed on a frozen domain, since it returns before the
  // check.
  if (location == location_) return;
  RequireOpen();
  location_ = static_cast<short>(location);
  NoteChange();
}

int VyrDomain::GetNbCells() const {
  return GetUses().Size();
}

VyrCell* VyrDomain::GetCell(int i, short* orientation) const {
  // A position without a use gives null and leaves the orientation as the caller set it.
  const VyrUse* const use = GetUses().Get(i);
  if (!use) return nullptr;
  if (orientation) *orientation = use->sense == -1 ? -1 : 1;
  return static_cast<VyrCell*>(use->held);
}

int VyrDomain::GetPosition(const VyrCell* cell, short* orientation) const {
  const VyrUse* first = nullptr;
  int position = 0;
  for (const VyrUse* use : GetUsesOf(cell)) {
    const int next = GetUses().GetPosition(use);
    // A cell can be used more than once, and its uses come in no promised order, so the lowest
    // position wins. With uses at 5 and 2 the answer is 2, together with the sense found there; 0
    // means that the cell is not used.
    if (position != 0 && next > position) continue;
    position = next;
    first = use;
  }
  if (first && orientation) *orientation = first->sense == -1 ? -1 : 1;
  return position;
}

VyrUseList::Few VyrDomain::GetUsesOf(const VyrCell* cell) const {
  if (!cell) return {};
  // A removed domain is no holder any more, but still knows its cells.
  return IsDeleted() ? GetUses().Find(cell) : cell->GetHolders().Find(this);
}

VyrCell* VyrDomain::GetBoundedCell(const VyrBody* body) const {
  for (const VyrUse& use : GetHolders()) {
    // Bodies hold domains too and are passed over. Of several cells in the body the first holder
    // is given.
    if (use.holder->GetRole() == kCell && use.holder->IsIn(body)) {
      return static_cast<VyrCell*>(use.holder);
    }
  }
  return nullptr;
}

bool VyrDomain::IsClosed() const {
  return false;
}

void VyrDomain::GetExtremities(VyrVertex*& first, VyrVertex*& last, VyrMathVector*, VyrMathVector*) const {
  // Only a domain of dimension 0 has an answer here, its one vertex at both ends; others give
  // null. The vectors are not written.
  VyrCell* const only = GetDimension() == 0 ? GetCell(1) : nullptr;
  first = last = static_cast<VyrVertex*>(only);
}

// ---- Editing

// A face that still awaits its shape has the border with which it was made.
void VyrDomain::BeginEdit() {
  RequireOpen();
  if (GetSpaceDimension() != 2) return;
  for (const VyrUse& use : GetHolders()) use.holder->MakeWhole();
}

void VyrDomain::AddCell(VyrCell* cell, short orientation, int position, VyrGeometry* link) {
  // An unusable cell is passed over before the domain is touched, while one of another dimension
  // throws.
  if (!IsUsable(cell)) return;
  BeginEdit();
  if (cell->GetDimension() != GetDimension()) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  // At an edge the link must be a curve of type VyrPCurve, and the edge takes it as a member. In
  // other dimensions the link is handed on without this.
  if (link && IsUsable(link) && GetDimension() == 1) {
    if (!link->IsATypeOf(VyrPCurve::kTypeId)) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
    static_cast<VyrEdge*>(cell)->TakeMember(static_cast<VyrPCurve*>(link));
  }
  // Each orientation but 1 and -1 is stored as 2, to be settled by Completed.
  Hold(cell, orientation == 1 || orientation == -1 ? orientation : 2, position, link);
}

void VyrDomain::TakeCell(VyrCell* cell, VyrDomain& from, short orientation) {
  BeginEdit();
  from.BeginEdit();
  // A use cannot move between dimensions; AddCell then checks the cell against this domain.
  if (from.GetDimension() != GetDimension()) return AddCell(cell, orientation);
  // Most cells come in the order of their domain, but for a few that stay there. Sought by its holders, a cell of a
  // long history would need an index of them.
  constexpr int kFewStay = 16;
  for (int i = 1; i <= kFewStay; ++i) {
    VyrUse* const use = from.GetUses().Get(i);
    if (use && use->held == cell) return TakeOver(use, orientation);
  }
  const VyrUseList::Few uses = from.GetUsesOf(cell);
  // Only a single use can be moved without doubt. With none or several, the cell gets a new use
  // here and the other domain keeps what it has.
  uses.size() == 1 ? TakeOver(uses[0], orientation) : AddCell(cell, orientation);
}

void VyrDomain::SetLink(VyrUse* use, VyrGeometry* link) {
  RequireOpen();
  if (link) IsUsable(link);
  SetLinkOfUse(use, link);
}

void VyrDomain::RemoveCell(const VyrCell* cell, short side) {
  for (VyrUse* use : GetUsesOf(cell)) {
    // Side 2 removes all uses of the cell. Side 1 removes those with 1 and also those with 2, but
    // leaves one with -1.
    if (side != 2 && use->sense != side && use->sense != 2) continue;
    // Opened only once a use is to go, so asking for a cell that is not here changes nothing.
    BeginEdit();
    LetGo(use);
  }
}

void VyrDomain::RemoveCell(int position) {
  VyrUse* const use = GetUses().Get(position);
  if (!use) return;
  BeginEdit();
  LetGo(use);
}

void VyrDomain::RemoveAllCells() {
  if (GetNbCells() > 0) BeginEdit();
  for (VyrUse& use : GetUses()) LetGo(&use);
}

void VyrDomain::ReplaceCells(const std::unordered_map<const VyrCell*, VyrListPtrVyrCell>& by) {
  BeginEdit();
  struct Place {
    int position;
    const VyrListPtrVyrCell* cells;
  };
  std::vector<Place> places;
  for (const auto& [cell, cells] : by) {
    // Positions are noted before anything is added, and they refer to the list as it stands now.
    for (const VyrUse* const use : GetUsesOf(cell)) places.push_back({GetUses().GetPosition(use), &cells});
  }
  std::ranges::sort(places, {}, &Place::position);
  std::vector<VyrUse*> before, order, gone;
  before.reserve(GetNbCells());
  // A snapshot, because Hold below adds uses to the list itself.
  for (VyrUse& use : GetUses()) before.push_back(&use);
  order.reserve(before.size() + by.size());
  auto kept = before.begin();
  for (const Place& place : places) {
    const auto replaced = before.begin() + place.position - 1;
    // Copies the stretch between two replaced uses. With A, B, C and B replaced by X and Y, the
    // place is 2, so A is copied, X and Y follow, and C comes with the rest: A, X, Y, C.
    order.insert(order.end(), kept, replaced);
    // New cells take the sense of the one they replace and stand as given, also when that sense is
    // -1, so the caller has to list them in the direction of the domain. An empty list just
    // removes the cell.
    for (VyrCell* const cell : *place.cells) order.push_back(Hold(cell, (*replaced)->sense));
    gone.push_back(*replaced);
    kept = replaced + 1;
  }
  order.insert(order.end(), kept, before.end());
  // The old uses go after the new ones are held and before the order is set, so that the order
  // names exactly the uses that remain.
  for (VyrUse* const use : gone) LetGo(use);
  SetOrder(order);
}

void VyrDomain::Reverse() {
  if (GetNbCells() == 0) return;
  BeginEdit();
  // A sense of 2 counts as 1, as in GetCell, and so becomes -1.
  for (VyrUse& use : GetUses()) use.sense = use.sense == -1 ? 1 : -1;
  // Edges run one after another, so turning each would break the chain without turning the order:
  // A, B forwards becomes B, A backwards.
  if (GetDimension() == 1) ReverseOrder();
  NoteChange();
}

bool VyrDomain::IsCrossedBy(const VyrCell& cell) const {
  // A cell that an inner domain uses twice is not crossed by it.
  return location_ == 2 && GetUsesOf(&cell).size() == 1;
}

// ---- Completion

namespace {
VyrTrailStep GetStepOf(const VyrUse& use) {
  const auto& edge = static_cast<const VyrEdge&>(*use.held);
  return use.sense == -1 ? VyrTrailStep{edge.GetEndVertex(), edge.GetStartVertex()}
                         : VyrTrailStep{edge.GetStartVertex(), edge.GetEndVertex()};
}

// Gives senses to edges that have none and stand in any order: each vertex is left as often as it is reached, but for
// the two ends, so that one way leads through all of them.
class SenseChain {
public:
  // The senses not given are set back to 2 first, as SettleSenses has already guessed them. Only
  // these edges are listed at their vertices, so given senses are never turned; they enter through
  // the excess alone. Run needs at least one such edge, which Completed makes sure of.
  SenseChain(const VyrUseList& uses, const std::vector<VyrUse*>& notGiven)
      : notGiven_(notGiven), isFree_(static_cast<int>(notGiven.size()) == uses.Size()) {
    for (VyrUse* const use : notGiven) {
      use->sense = kWaiting;
      for (const VyrVertex* const end : {GetStepOf(*use).from, GetStepOf(*use).to}) places_[end].edges.push_back(use);
    }
    for (const VyrUse& use : uses) {
      if (use.sense == kWaiting) continue;
      --places_[GetStepOf(use).from].excess;
      ++places_[GetStepOf(use).to].excess;
    }
  }

  void Run() {
    for (const VyrUse* const use : notGiven_) Walk(GetStepOf(*use).from);
    for (const VyrUse* const use : notGiven_) {
      const VyrTrailStep step = GetStepOf(*use);
      for (const VyrVertex* const end : {step.from, step.to}) {
        // An excess of 1 or -1 may stay, as at the ends of an open way. Each turn brings a larger
        // one closer by 2, so 3 becomes 1.
        while (std::abs(places_[end].excess) > 1 && TurnNearestWay(end)) {
        }
      }
    }
    // Where nothing else tells, the first one keeps its own.
    if (!isFree_ || notGiven_.front()->sense == 1) return;
    // Turning all edges flips the sign of each excess but not its size, so the balance is kept.
    for (VyrUse* const use : notGiven_) use->sense *= -1;
  }

private:
  static constexpr short kWaiting = 2;
  struct Place {
    std::vector<VyrUse*> edges;
    std::size_t next = 0;  // of those edges
    int excess = 0;        // edges that end here, less those that begin
  };

  // Runs along waiting edges until a vertex has none left. Only the start and the end change their
  // excess, since a vertex passed through is reached and left once. From A over the edges A to B
  // and C to B, the first gets 1 and the second -1; A ends with one less and C with one more.
  void Walk(const VyrVertex* at) {
    --places_[at].excess;
    while (VyrUse* const use = TakeEdge(places_[at])) {
      const VyrTrailStep step = GetStepOf(*use);
      use->sense = step.from == at ? 1 : -1;
      at = step.from == at ? step.to : step.from;
    }
    ++places_[at].excess;
  }
  static VyrUse* TakeEdge(Place& place) {
    // The index only moves ahead, so each listed edge is looked at once, however often walks come
    // by.
    while (place.next < place.edges.size()) {
      if (VyrUse* const use = place.edges[place.next++]; use->sense == kWaiting) return use;
    }
    return nullptr;
  }

  // Between a vertex and the nearest one that has too many edges of the other kind. False when there is none.
  bool TurnNearestWay(const VyrVertex* vertex) {
    // With too many edges ending here the search goes against their direction, otherwise along it.
    // An edge that runs the wrong way leads back to the vertex itself, which is already reached,
    // and so is not followed.
    const int sign = places_[vertex].excess > 0 ? 1 : -1;
    std::unordered_map<const VyrVertex*, VyrUse*> reached{{vertex, nullptr}};
    std::vector<const VyrVertex*> found{vertex};
    for (std::size_t i = 0; i < found.size(); ++i) {
      const VyrVertex* at = found[i];
      if (places_[at].excess * sign < 0) {
        // Turning the whole way changes the excess by 2 at its two ends and leaves the vertices
        // between as they were: 2 and -2 both become 0.
        places_[vertex].excess -= 2 * sign;
        places_[at].excess += 2 * sign;
        while (VyrUse* const use = reached[at]) {
          // The next vertex is read before the edge is turned, since GetStepOf depends on the
          // sense. The null stored for the starting vertex ends the loop.
          at = sign > 0 ? GetStepOf(*use).to : GetStepOf(*use).from;
          use->sense *= -1;
        }
        return true;
      }
      for (VyrUse* const use : places_[at].edges) {
        const VyrTrailStep step = GetStepOf(*use);
        const VyrVertex* const next = sign > 0 ? step.from : step.to;
        if (reached.try_emplace(next, use).second) found.push_back(next);
      }
    }
    return false;
  }

  const std::vector<VyrUse*>& notGiven_;
  std::unordered_map<const VyrVertex*, Place> places_;
  const bool isFree_;
};

// All edges have a sense, and each begins where the one before it ends.
bool IsInOrder(const VyrUseList& uses, bool isClosed) {
  const VyrVertex *first = nullptr, *last = nullptr;
  for (const VyrUse& use : uses) {
    const VyrTrailStep step = GetStepOf(use);
    // A missing sense or vertex counts as out of order, so that Completed looks closer. An empty
    // list is in order.
    if (use.sense == 2 || !step.from || !step.to || (last && step.from != last)) return false;
    if (!first) first = step.from;
    last = step.to;
  }
  return !isClosed || first == last;
}

// Faces without a sense are fitted to their neighbours. Where no senses fit, the checkers tell.
void FitFaces(const VyrUseList& uses) {
  bool isAnyOpen = false;
  for (const VyrUse& use : uses) isAnyOpen |= use.sense == 2;
  if (!isAnyOpen) return;
  VyrListPtrVyrCell faces;
  VyrRawCollint senses;
  for (const VyrUse& use : uses) {
    faces.Append(static_cast<VyrCell*>(use.held));
    senses.Append(use.sense);
  }
  const VyrCellGroups groups(faces);
  for (int group = 0; group < groups.Size(); ++group) {
    try {
      // Given senses are obeyed and those of 2 are free. A group that cannot be oriented must not
      // keep the others from being fitted, so the error stops here.
      groups.Orient(group, senses);
    } catch (const VyrTopOpInError&) {
    }
  }
  int i = 0;
  for (VyrUse& use : uses) {
    const int sense = senses[++i];
    // Only open senses are written back. What is still undecided becomes 1.
    if (use.sense == 2) use.sense = sense == -1 ? -1 : 1;
  }
}
}  // namespace

void VyrDomain::Completed(int, const char*, VyrTopData*) {
  if (!IsFrozen() && GetDimension() == 2) FitFaces(GetUses());
  if (IsFrozen() || GetDimension() != 1 || IsInOrder(GetUses(), IsBorder())) return;
  // Noted before SettleSenses, which leaves no 2 by which these uses could be told from given
  // ones.
  std::vector<VyrUse*> notGiven;
  for (VyrUse& use : GetUses()) {
    if (use.sense == 2) notGiven.push_back(&use);
  }
  SettleSenses();
  std::vector<VyrTrailStep> steps;
  const auto readSteps = [&] {
    steps.clear();
    for (int i = 1; i <= GetNbCells(); ++i) steps.push_back(GetStep(i));
  };
  readSteps();
  // Without both vertices at each edge no trail can be followed; the settled senses then stay as
  // they are.
  if (std::any_of(steps.begin(), steps.end(), [](const VyrTrailStep& step) { return !step.from || !step.to; })) return;
  // The guess from neighbours can fail when the edges stand out of order. Only then are the open
  // senses worked out anew, independent of position.
  if (!VyrIsTrail(steps) && !notGiven.empty()) {
    SenseChain(GetUses(), notGiven).Run();
    readSteps();
  }
  if (!VyrIsTrail(steps)) {
    const std::vector<int> trail = VyrFindTrail(steps);
    std::vector<VyrUse*> order;
    // The trail counts from 0, the uses from 1. An empty trail means that there is none, which is
    // an error for a border only; others keep their order.
    for (int i : trail) order.push_back(GetUses().Get(i + 1));
    if (!order.empty()) SetOrder(order);
    if (order.empty() && IsBorder()) throw VyrSubdInternalError("TopOpIntLoopNotClosed");
  }
  // Read again from the uses, as the order may have changed. A trail can be open, but a border has
  // to end where it begins.
  if (IsBorder() && !steps.empty() && GetStep(1).from != GetStep(GetNbCells()).to) {
    throw VyrSubdInternalError("TopOpIntLoopNotClosed");
  }
}

bool VyrDomain::IsBorder() const {
  return GetSpaceDimension() == 2 && location_ != 2;
}

// The edge at a position as the domain runs through it.
VyrTrailStep VyrDomain::GetStep(int i) const {
  short sense = 1;
  const auto* const edge = static_cast<const VyrEdge*>(GetCell(i, &sense));
  // Positions before the first and after the last edge give two nulls, which SettleSenses relies
  // on for the neighbours at both ends.
  if (!edge) return {nullptr, nullptr};
  return sense == 1 ? VyrTrailStep{edge->GetStartVertex(), edge->GetEndVertex()}
                    : VyrTrailStep{edge->GetEndVertex(), edge->GetStartVertex()};
}

// An edge without a sense goes on from the one before it, the first one towards the next.
void VyrDomain::SettleSenses() {
  for (int i = 1; i <= GetNbCells(); ++i) {
    VyrUse* const use = GetUses().Get(i);
    if (use->sense != 2) continue;
    use->sense = 1;
    const VyrTrailStep step = GetStep(i);
    // Going from first to last, the edge before already has its sense. The one after may still be
    // open, so both of its ends are tried.
    const VyrTrailStep before = GetStep(i - 1), after = GetStep(i + 1);
    // After an edge that ends at B, an edge from A to B is turned to run from B to A. One that
    // already starts at B is left, and so is one that touches neither way.
    const bool joinsBefore = i > 1 && step.from != before.to && step.to == before.to;
    // The first edge has only the next one to go by: A to B before A to C is turned, so that it
    // ends at A.
    const bool joinsAfter = i == 1 && GetNbCells() > 1 && step.to != after.from && step.to != after.to &&
                            (step.from == after.from || step.from == after.to);
    if (joinsBefore || joinsAfter) use->sense = -1;
  }
}
