/*
 * Keeps the graph of bodies, domains and cells. A use is one link in it: it stands in the uses of
 * its holder and, while that holder is in the model, also among the holders of what it holds.
 * Hold, LetGo and TakeOver keep both lists in step, and LeaveModel undoes the upper one. Searches
 * climb through the holders; a removed holder is no longer listed there, so for it they go down
 * through its uses.
 */
#include "VyrTopology.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrCellWalk.h"
#include "VyrDomain.h"
#include "VyrErrors.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrKroSpecialAccess.h"
#include "VyrMathBox.h"
#include "VyrShell.h"
#include "VyrTolerance.h"
#include "VyrTouchMarks.h"

namespace {
// Slot of a use that its held object does not list any more, since the holder has left the model.
constexpr int kUnlisted = -1;

// Edges of exact faces get a link sooner or later.
VyrUse* MakeUse(VyrTopology* holder, VyrTopology* held, VyrGeometry* link, short sense) {
  // The smaller kind saves the room for a link. SetLinkOfUse exchanges it for the larger one if a
  // link comes later.
  if (held->IsPolyhedral() && !link) return new VyrUse{holder, held, sense};
  return new VyrLinkedUse{{holder, held, sense, true}, link};
}

void Delete(VyrUse* use) {
  // The flag tells which type was allocated, and the delete has to go through that same type.
  if (use->hasRoomForLink) {
    delete static_cast<VyrLinkedUse*>(use);
  } else {
    delete use;
  }
}

// What is held stands on a lower level than its holder.
int GetLevel(const VyrTopology& object) {
  constexpr int kBodyLevel = 9;
  if (object.GetRole() == VyrTopology::kBody) return kBodyLevel;
  // Domains stand between the cells of their own dimension and those of the next: a cell of
  // dimension 2 has level 4, a domain of dimension 2 level 5, a cell of dimension 3 level 6.
  // Bodies at 9 are above them all.
  return 2 * object.GetDimension() + (object.GetRole() == VyrTopology::kDomain);
}

// Appends an object and all in it that stands above a level. False when that takes more steps than there are left.
bool CollectAbove(const VyrTopology& top, int level, int& steps, std::vector<const VyrTopology*>& above) {
  above.push_back(&top);
  // What such an object holds is at the level or below it, so its uses need no look.
  if (GetLevel(top) <= level + 1) return true;
  for (const VyrUse& use : top.GetUses()) {
    if (--steps < 0) return false;
    if (GetLevel(*use.held) > level && !CollectAbove(*use.held, level, steps, above)) return false;
  }
  return true;
}

// A cell with a long history is held by many shells, few of them in one body: these are found from above. False when
// that takes more steps than there are holders.
template <class Visit>
[[gnu::noinline]] bool VisitFromAbove(const VyrTopology& object, const VyrTopology& top, const Visit& visit) {
  std::vector<const VyrTopology*> above;
  // This bounds the search from above by what a plain walk over the holders would cost. For a cell
  // with 500 holders it gives up after 500 uses, and the caller walks the holders instead.
  int steps = object.GetHolders().Size();
  if (!CollectAbove(top, GetLevel(object), steps, above)) return false;
  for (const VyrTopology* const holder : above) {
    for (const VyrUse* const use : object.GetHolders().Find(holder)) {
      // True although the visit was cut short: the answer tells that the search was carried
      // through, not what it found.
      if (!visit(*use)) return true;
    }
  }
  return true;
}

// Visits the uses through which an object may be in `top`, until the visit answers false.
template <class Visit>
void VisitUsesTowards(const VyrTopology& object, const VyrTopology& top, const Visit& visit) {
  const VyrUseList& holders = object.GetHolders();
  if (holders.IsLong() && VisitFromAbove(object, top, visit)) return;
  const bool isBody = top.GetRole() == VyrTopology::kBody;
  const int level = isBody ? 0 : GetLevel(top);
  for (const VyrUse& use : holders) {
    // Any holder may lead to a body. For another top, holders at its level or above cannot be
    // inside it: on the way to a face, level 4, an edge at level 2 is followed and a shell at
    // level 5 is not.
    const bool isBelow = isBody || use.holder == &top || GetLevel(*use.holder) < level;
    if (isBelow && !visit(use)) return;
  }
}

bool ClimbsTo(const VyrTopology& object, const VyrTopology& top) {
  bool isFound = false;
  VisitUsesTowards(object, top, [&](const VyrUse& use) {
    isFound = use.holder == &top || ClimbsTo(*use.holder, top);
    return !isFound;
  });
  return isFound;
}

// For a removed holder: nothing that is alive knows it any more.
bool HoldsBelow(const VyrTopology& holder, const VyrTopology* object) {
  for (const VyrUse& use : holder.GetUses()) {
    if (use.held == object || HoldsBelow(*use.held, object)) return true;
  }
  return false;
}

// Counts the ways from an object up to a holder, two at most. The side is the product of the senses on the first way.
int CountWays(const VyrTopology& from, const VyrTopology& top, short side, short& found) {
  int ways = 0;
  VisitUsesTowards(from, top, [&](const VyrUse& use) {
    // Only the sense of a cell is an orientation; for a domain the same field holds a location. An
    // edge used with -1 in a wire, in a face used with -1 in a shell, comes out as 1 for the
    // volume around it.
    const short onward = from.GetRole() == VyrTopology::kCell ? side * use.sense : side;
    if (use.holder == &top) {
      found = onward;
      ++ways;
    } else {
      ways += CountWays(*use.holder, top, onward, found);
    }
    // Two ways are enough to know that there is no single side.
    return ways <= 1;
  });
  return ways;
}

// The same from a removed holder down to the object.
int CountWaysDown(const VyrTopology& from, const VyrTopology* object, short side, short& found) {
  int ways = 0;
  for (const VyrUse& use : from.GetUses()) {
    // Going down, the sense belongs to the object held, so its role is the one to ask; the product
    // is the same as on the way up.
    const short onward = use.held->GetRole() == VyrTopology::kCell ? side * use.sense : side;
    if (use.held == object) {
      found = onward;
      ++ways;
    } else {
      ways += CountWaysDown(*use.held, object, onward, found);
    }
    if (ways > 1) break;
  }
  return ways;
}
}  // namespace

VyrTopology::VyrTopology(VyrGeoFactory* factory, Role role) : VyrGeometry(factory), role_(role) {}

VyrTopology::~VyrTopology() {
  // Only the uses go here. LeaveModel must have taken them out of the lists of the held objects
  // before, or those would keep dangling pointers.
  for (VyrUse& use : uses_) Delete(&use);
}

// ---- Uses

VyrUse* VyrTopology::Hold(VyrTopology* held, short sense, int position, VyrGeometry* link) {
  VyrUse* const use = MakeUse(this, held, link, sense);
  position == 0 ? uses_.Append(use) : uses_.Insert(use, position);
  // A removed holder must not be found from below, so its use is marked instead of listed, and
  // LetGo then knows not to look for it there.
  if (IsDeleted()) {
    use->slotInHeld = kUnlisted;
  } else {
    held->holders_.Append(use);
  }
  AddUse(held);
  AddUse(link);
  // Comes after the use has been added, since the judgement looks at the last use of this object.
  JudgeWith(*held);
  return use;
}

// What is put together of polyhedral parts alone is polyhedral. Edges may share their vertices with both kinds.
void VyrTopology::JudgeWith(const VyrTopology& held) {
  const auto judge = [&held](const auto& self, VyrTopology& whole, const VyrTopology& part) -> void {
    // Where the flag already agrees nothing changes further up either, which ends the climb.
    if (whole.polyhedral_ == part.polyhedral_) return;
    if (part.polyhedral_) {
      if (&part == &held && whole.uses_.Size() > 1) return;  // what stood here before has an exact part
      // An exact part needs no such search: one is enough to make the whole exact. For the other
      // direction all parts must be polyhedral, and the last one is tried first.
      if (!whole.uses_.Get(whole.uses_.Size())->held->polyhedral_) return;
      for (const VyrUse& other : whole.uses_) {
        if (!other.held->polyhedral_) return;
      }
    }
    whole.polyhedral_ = part.polyhedral_;
    for (const VyrUse& above : whole.holders_) self(self, *above.holder, whole);
  };
  if (role_ != kCell || held.role_ != kCell) judge(judge, *this, held);
}

void VyrTopology::LetGo(VyrUse* use) {
  uses_.Remove(use);
  if (use->slotInHeld != kUnlisted) use->held->holders_.Remove(use);
  EndUse(use->GetLink());
  // The held object and the link are read from the use, so the use itself is deleted last.
  EndUse(use->held);
  Delete(use);
}

void VyrTopology::TakeOver(VyrUse* use, short sense) {
  VyrTopology* const held = use->held;
  if (IsDeleted() || use->slotInHeld == kUnlisted || held->holders_.IsLong()) {  // these are found by their holders
    // The new hold comes before the old one is let go, so that the held object is never without a
    // use in between. LetGo deletes the old use, and pointers to it are void afterwards.
    Hold(held, sense, 0, use->GetLink());
    use->holder->LetGo(use);
    return;
  }
  // On this way the use itself moves from one holder to the other. The list in the held object and
  // the use counts stay as they are.
  use->holder->uses_.Remove(use);
  use->holder = this;
  use->sense = sense;
  uses_.Append(use);
  NoteChange();
  JudgeWith(*held);
}

void VyrTopology::SetLinkOfUse(VyrUse* use, VyrGeometry* link) {
  if (!use->hasRoomForLink) {
    // The larger use takes the place of the old one in both lists, which keeps the order. The
    // pointer that the caller passed is void afterwards.
    auto* const linked = new VyrLinkedUse{*use, nullptr};
    // The flag was copied from the smaller use; left false, it would make Delete go through the
    // wrong type.
    linked->hasRoomForLink = true;
    uses_.Replace(use, linked);
    if (use->slotInHeld != kUnlisted) use->held->holders_.Replace(use, linked);
    Delete(use);
    use = linked;
  }
  ReplaceUse(static_cast<VyrLinkedUse*>(use)->link, link);
}

void VyrTopology::SetOrder(const std::vector<VyrUse*>& order) {
  uses_.SetOrder(order);
  NoteChange();
}

// Where memory runs short on the way it is called again later.
void VyrTopology::LeaveModel() {
  if (VyrTouchMarks* marks = VyrTouchMarks::Get(GetFactory())) marks->Forget(this);
  for (VyrUse& use : uses_) {
    // Uses marked by an earlier, broken run are passed over, so a repeated call goes on where that
    // one stopped. The uses remain in uses_, which is what lets a removed object still be searched
    // downward.
    if (use.slotInHeld == kUnlisted) continue;
    use.held->holders_.Remove(&use);
    use.slotInHeld = kUnlisted;
  }
}

void VyrTopology::GetChildren(VyrListPtrVyrGeometry& children, int) const {
  for (const VyrUse& use : uses_) {
    children.Append(use.held);
    if (use.GetLink()) children.Append(use.GetLink());
  }
}

void VyrTopology::RequireOpen() const {
  if (!frozen_) return;
  VyrTopOpIntError error(15, "TopOpIntFrozenObject");
  error.SetNLSParameters(2, GetTypeName(), std::to_string(GetTag()).c_str());
  throw error;
}

// Ends in three ways: false for a missing object, true if this holder is itself removed, and an
// error if it is alive.
bool VyrTopology::IsUsableFromElsewhere(const VyrGeometry* object) const {
  if (VyrIsMissing({object})) return false;
  if (IsDeleted()) return true;
  VyrTopOpIntError error(51, "TopOpIntInvalidInput");
  error.SetNLSParameters(2, object->GetTypeName(), std::to_string(object->GetTag()).c_str());
  throw error;
}

// ---- Up and down

bool VyrTopology::IsIn(const VyrTopology* within) const {
  if (!within || within == this) return true;
  return within->IsDeleted() ? HoldsBelow(*within, this) : ClimbsTo(*this, *within);
}

void VyrTopology::GetBodies(VyrListPtrVyrBody& bodies) const {
  // Several ways may lead up to the same body, which is listed once.
  if (role_ == kBody) bodies.AppendIfAbsent(static_cast<VyrBody*>(const_cast<VyrTopology*>(this)));
  for (const VyrUse& use : holders_) use.holder->GetBodies(bodies);
}

bool VyrTopology::CanBeChangedIn(const VyrBody* body) const {
  if (frozen_) return false;
  VyrListPtrVyrBody bodies;
  GetBodies(bodies);
  // Without a body, one holder is allowed; with a body, none but that one. A face in two bodies
  // cannot be changed for either, while an object in no body can be changed in both cases.
  if (!body) return bodies.Size() <= 1;
  bodies.Remove(const_cast<VyrBody*>(body));
  return bodies.Size() == 0;
}

void VyrTopology::GetAllCells(VyrListPtrVyrCell& cells, int dimension) const {
  VyrWalkCells(*this, dimension, [&](VyrCell* cell) { cells.Append(cell); });
}

VyrCellHashTable* VyrTopology::CreateCellTable(int dimension) const {
  // The caller owns the table. Until it is released, an error during the walk frees it.
  auto table = std::make_unique<VyrCellHashTable>();
  VyrWalkCells(*this, dimension, [&](VyrCell* cell) { table->Insert(cell); });
  return table.release();
}

int VyrTopology::GetNbDomains() const {
  const bool isEdge = role_ == kCell && GetDimension() == 1;  // holds its vertices
  return role_ != kDomain && !isEdge ? uses_.Size() : 0;
}

VyrDomain* VyrTopology::GetDomain(int i, short* location) const {
  const VyrUse* const use = GetNbDomains() > 0 ? uses_.Get(i) : nullptr;
  if (!use) return nullptr;
  auto* const domain = static_cast<VyrDomain*>(use->held);
  // kOwnLocation means that the use follows the domain, so a later change of the domain's location
  // shows here; other values hold for this holder alone.
  if (location) *location = use->sense == kOwnLocation ? domain->GetLocation() : use->sense;
  return domain;
}

void VyrTopology::AddDomain(VyrDomain* domain, int location) {
  if (!IsUsable(domain)) return;
  if (role_ != kBody) RequireOpen();
  const bool fits = role_ == kBody || (role_ == kCell && GetDimension() == 2 && domain->GetSpaceDimension() == 2) ||
                    (role_ == kCell && GetDimension() == 3 && domain->GetTypeId() == VyrShell::kTypeId);
  if (!fits) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  VyrUse* present = nullptr;
  for (VyrUse& use : domain->GetHolders()) {
    if (use.holder == this) present = &use;
  }
  // The location may be written into the domain itself only if no other holder would see the
  // change. For a shared or frozen domain, a different location is kept in the use.
  const bool isFree = domain->GetHolders().Size() == (present ? 1 : 0) && !domain->IsFrozen();
  if (isFree && location != kOwnLocation) domain->SetLocation(location);
  if (!present) {
    if (uses_.Size() > 0) MakeWhole();  // a copy that awaits its shape gets its only border here
    present = Hold(domain, kOwnLocation);
  }
  if (location != kOwnLocation) present->sense = location == domain->GetLocation() ? kOwnLocation : location;
}

void VyrTopology::RemoveDomain(VyrDomain* domain, int mode) {
  if (VyrIsMissing({domain})) return;
  for (VyrUse& use : domain->GetHolders()) {
    if (use.holder != this) continue;
    if (role_ != kBody) RequireOpen();
    MakeWhole();
    LetGo(&use);
    if (mode == 1 && domain->GetFactory()) domain->GetFactory()->Remove(domain);
    // Letting go has changed the list under the loop and deleted the use, so the loop cannot go
    // on.
    return;
  }
}

int VyrTopology::Owns(const VyrCell* cell, short* side) const {
  if (!cell || cell == this) return 0;
  if (!side) return cell->IsIn(this);
  short found = 2;
  const int ways = IsDeleted() ? CountWaysDown(*this, cell, 1, found) : CountWays(*cell, *this, 1, found);
  // The side is 2 when there are several ways, as for an edge used twice in the same face. When
  // the cell is not found, the caller's value stays.
  if (ways > 0) *side = ways == 1 && std::abs(found) == 1 ? found : 2;
  return ways > 0;
}

void VyrTopology::SetProtected(bool on) {
  // A repeated call must not raise or lower the use count again.
  if (on == protected_) return;
  protected_ = on;
  if (on) {
    VyrKroSpecialAccess::IncUseCount(this);
  } else {
    VyrKroSpecialAccess::DecUseCount(this);
  }
}

void VyrTopology::Completed(int, const char*, VyrTopData*) {}

bool VyrTopology::GetBoundingBox(VyrMathBox& box) const {
  VyrMathBox all;
  for (const VyrUse& use : uses_) {
    VyrMathBox part;
    if (use.held->GetBoundingBox(part)) all.AddInside(part);
  }
  // Overwritten even when no part has a box; it is then empty and the answer is false.
  box = all;
  return !box.IsEmpty();
}

bool VyrTopology::IsInfinite() const {
  constexpr int kManyFaces = 64;
  const double size = GetTolerance().GetModelSize();
  const auto isInModel = [&](const VyrMathBox& box) {
    return VyrMathBox({-size, -size, -size}, {size, size, size}).IsContaining(box, -GetTolerance().GetResolution());
  };
  const VyrShell* const shell = VyrFaceTree::GetOnlyShell(*this);
  const bool isLarge = shell && shell->GetNbCells() >= kManyFaces;
  // The box of the face tree spares a large shell the full computation, but only if it lies in the
  // model. One that sticks out decides nothing, and the box below is asked.
  if (isLarge && isInModel(VyrFaceTree::Get(*shell)->GetTree().GetBox())) return false;
  VyrMathBox box;
  return GetBoundingBox(box) && !isInModel(box);
}
