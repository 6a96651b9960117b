/*
 * Keeps the barrier cells of a domain in an attribute attached to it, and sorts the faces of a
 * shell into packs that these barriers part from each other. AddBarrier and RemoveBarrier edit the
 * barriers; FindPacks then builds groups_ and packs_, which share one numbering, so FindPack can
 * turn a face into its pack. IsPartedOff builds on that lookup, so it needs a FindPacks run after
 * the last change of barriers.
 */
#include "VyrDomainCuts.h"

#include <algorithm>

#include "VyrFaceTree.h"
#include "VyrLyingLinks.h"
#include "VyrShell.h"
#include "VyrTouchMarks.h"

namespace {

const VyrKroAttrId& GetCutsId() {
  // Made on the first call and never deleted, so the reference stays valid until the program ends.
  static const VyrKroAttrId* const id = [] {
    auto* const made = new VyrKroAttrId;
    VyrKroAttributeDef* definition = nullptr;
    made->SecureInit("VyrDomainCuts", nullptr, &VyrKroAttribute::GetId(), 0, nullptr, 0, definition);
    return made;
  }();
  return *id;
}

}  // namespace

const VyrKroAttrId& VyrDomainCuts::GetAttrId() const {
  return GetCutsId();
}

// Null when the domain has no cuts and `create` is false. With `create`, even a domain passed as
// const gets a new attribute.
VyrDomainCuts* VyrDomainCuts::Get(const VyrTopology* domain, bool create) {
  auto* cuts = static_cast<VyrDomainCuts*>(domain->GetAttribute(GetCutsId()));
  if (!cuts && create) {
    cuts = new VyrDomainCuts;
    const_cast<VyrTopology*>(domain)->PutAttribute(cuts);
  }
  return cuts;
}

void VyrDomainCuts::Forget(VyrTopology* domain) {
  if (VyrDomainCuts* const cuts = Get(domain)) domain->RemoveAttribute(cuts);
}

VyrListPtrVyrCell VyrDomainCuts::GetIdleEdges(const VyrShell& shell) {
  VyrListPtrVyrCell idle;
  const VyrTouchMarks* const marks = VyrTouchMarks::Get(shell.GetFactory());
  if (!marks) return idle;
  for (VyrCell* const carrier : marks->GetCarriersIn(&shell)) {
    VyrListPtrVyrCell guests;
    carrier->GetLyingLinks().GetGuests(guests);
    for (VyrCell* const guest : guests) {
      if (guest->GetDimension() != 1) continue;
      const VyrLyingLink* const link = guest->GetLyingLinks().Find(carrier);
      // An edge may lie on several carriers, yet is listed once.
      if (link && link->active) idle.AppendIfAbsent(guest);
    }
  }
  return idle;
}

bool VyrDomainCuts::IsReached(const VyrShell& shell) {
  const VyrDomainCuts* const cuts = Get(&shell);
  const auto isEdge = [](const VyrCell* cell) { return cell->GetDimension() == 1; };
  return (cuts && std::ranges::any_of(cuts->barriers_, isEdge)) || GetIdleEdges(shell).Size() > 0;
}

void VyrDomainCuts::AddBarrier(VyrCell* cell) {
  // known_ mirrors barriers_, so a cell added twice is listed once.
  if (!known_.insert(cell).second) return;
  barriers_.Append(cell);
  singleCuts_.reset();
}

void VyrDomainCuts::RemoveBarrier(VyrCell* cell) {
  if (!known_.erase(cell)) return;
  barriers_.Remove(cell);
  singleCuts_.reset();
  // The packs may still list the removed cell. groups_ goes with them, since its numbers index
  // packs_.
  packs_.clear();
  groups_.reset();
}

// `pack` must be an element of packs_ itself, as it is compared by address. An edge with two faces
// in the pack counts 2 and does not part it; with one face on each side of two packs it counts 1.
// Without any barrier edge the answer is false.
bool VyrDomainCuts::IsPartedOff(const Pack& pack) {
  const auto isInPack = [&](const VyrCell* face) { return FindPack(face) == &pack; };
  bool hasBorder = false;
  for (const VyrCell* const barrier : pack.barriers) {
    if (barrier->GetDimension() != 1) continue;
    VyrListPtrVyrCell beside;
    barrier->GetBoundedCells(nullptr, beside);
    if (std::ranges::count_if(beside, isInPack) > 1) return false;
    hasBorder = true;
  }
  return hasBorder;
}

bool VyrDomainCuts::IsClosed(const VyrShell& beside) {
  // The answers are kept by shell address and hold only until the geometry changes.
  if (lookedAt_ != VyrGeometry::GetLastChange()) areClosed_.clear();
  lookedAt_ = VyrGeometry::GetLastChange();
  const auto [known, isNew] = areClosed_.try_emplace(&beside);
  if (isNew) known->second = VyrFaceTree::GetFreeBorder(beside).Size() == 0;
  return known->second;
}

VyrDomainCuts::Pack* VyrDomainCuts::FindPack(const VyrCell* cell) {
  const int group = groups_ ? groups_->FindGroup(cell) : -1;
  return group < 0 ? nullptr : &packs_[group];
}

// Edges from the cut on along which a closed skin touches itself. The cut may come to them on one of both walls only,
// so that these are no neighbours there.
VyrListPtrVyrCell VyrDomainCuts::FindTouchesAtCut(const VyrShell& shell) const {
  VyrListPtrVyrCell touches, corners, around, beside;
  const auto touchesAt = [&](const VyrCell* edge) {
    beside.RemoveAll();
    edge->GetBoundedCells(nullptr, beside);
    // Where a closed skin merely passes through an edge, two of its faces meet there; where it
    // touches itself, four.
    return std::ranges::count_if(beside, [&](const VyrCell* face) { return face->IsIn(&shell); }) > 3;
  };
  for (VyrCell* const barrier : barriers_) barrier->GetAllCells(corners, 0);
  std::unordered_set<const VyrCell*> known;
  // The list grows inside the loop, so the size is read anew each time: the walk follows touching
  // edges from corner to corner, and `known` ends it.
  for (int i = 1; i <= corners.Size(); ++i) {
    if (!known.insert(corners[i]).second) continue;
    around.RemoveAll();
    corners[i]->GetBoundedCells(nullptr, around);
    for (VyrCell* const edge : around) {
      if (edge->GetDimension() != 1 || IsBarrier(edge) || !known.insert(edge).second || !touchesAt(edge)) continue;
      touches.Append(edge);
      edge->GetAllCells(corners, 0);
    }
  }
  return touches.Size() && !VyrFaceTree::GetFreeBorder(shell).Size() ? touches : VyrListPtrVyrCell();
}

void VyrDomainCuts::FindPacks(const VyrShell& shell) {
  const VyrListPtrVyrCell touches = FindTouchesAtCut(shell);
  MakePacks(shell, touches);
  // What only touches part has no side of its own: it goes with what it hangs on.
  const auto isReached = [](const Pack& pack) { return pack.barriers.Size() > 0; };
  // MakePacks records only barriers in a pack, not touches, so one pack bounded by touches alone
  // makes the whole shell be grouped again without them.
  if (touches.Size() && !std::ranges::all_of(packs_, isReached)) MakePacks(shell, {});
}

void VyrDomainCuts::MakePacks(const VyrShell& shell, const VyrListPtrVyrCell& touches) {
  VyrListPtrVyrCell faces(shell.GetNbCells()), parting = barriers_;
  for (const VyrUse& use : shell.GetUses()) faces.Append(static_cast<VyrCell*>(use.held));
  parting.Append(touches);
  groups_ = std::make_unique<VyrCellGroups>(faces, parting);
  packs_ = std::vector<Pack>(groups_->Size());
  for (int group = 0; group < groups_->Size(); ++group) {
    packs_[group].cells = VyrListPtrVyrCell(static_cast<int>((*groups_)[group].size()));
    for (const int i : (*groups_)[group]) {
      // The groups hold positions in `faces`, counted from 1; a face named at several positions
      // enters the cells once.
      if (!groups_->IsNamedAgain(i)) packs_[group].cells.Append(faces[i]);
    }
  }
  VyrListPtrVyrCell beside;
  for (VyrCell* const barrier : barriers_) {
    if (barrier->GetDimension() != 1) continue;  // corners part no faces
    beside.RemoveAll();
    barrier->GetBoundedCells(nullptr, beside);
    for (const VyrCell* const face : beside) {
      Pack* const pack = FindPack(face);
      const int count = pack ? pack->barriers.Size() : 0;
      // Comparing with the last entry is enough, because barriers are handled one after another:
      // if both faces beside an edge are in one pack, the second finds the edge just appended.
      if (pack && (count == 0 || pack->barriers[count] != barrier)) pack->barriers.Append(barrier);
    }
  }
}
