/*
 * Keeps on a domain, as an attribute, the cells that part it and the packs into which its faces
 * fall. FindPacks groups the faces by the barriers, then hands each pack the barriers beside its
 * faces. FindPack only looks into that result, so it answers null before the first search and
 * again after RemoveBarrier.
 */
#include "VyrDomainCuts.h"

#include "VyrCell.h"

namespace {

const VyrKroAttrId& GetCutsId() {
  // Never deleted, so the id stays valid even while static objects are destroyed at exit.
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

void VyrDomainCuts::AddBarrier(VyrCell* cell) {
  if (known_.insert(cell).second) barriers_.Append(cell);
}

void VyrDomainCuts::RemoveBarrier(VyrCell* cell) {
  if (!known_.erase(cell)) return;
  barriers_.Remove(cell);
  // Packs are indexed by group number, so both go together: old groups would lead FindPack into an
  // empty vector.
  packs_.clear();
  groups_.reset();
}

VyrDomainCuts::Pack* VyrDomainCuts::FindPack(const VyrCell* cell) {
  const int group = groups_ ? groups_->FindGroup(cell) : -1;
  return group < 0 ? nullptr : &packs_[group];
}

void VyrDomainCuts::FindPacks(const VyrListPtrVyrCell& faces) {
  groups_ = std::make_unique<VyrCellGroups>(faces, barriers_);
  packs_ = std::vector<Pack>(groups_->Size());
  for (int group = 0; group < groups_->Size(); ++group) {
    packs_[group].cells = VyrListPtrVyrCell(static_cast<int>((*groups_)[group].size()));
    for (const int i : (*groups_)[group]) {
      if (!groups_->IsNamedAgain(i)) packs_[group].cells.Append(faces[i]);
    }
  }
  for (VyrCell* const barrier : barriers_) {
    VyrListPtrVyrCell beside;
    barrier->GetBoundedCells(nullptr, beside);
    for (const VyrCell* const face : beside) {
      Pack* const pack = FindPack(face);
      // Lists count from 1, so the entry at the count is the last one. A barrier between two faces
      // of one pack is met twice in a row and goes in once.
      const int count = pack ? pack->barriers.Size() : 0;
      if (pack && (count == 0 || pack->barriers[count] != barrier)) pack->barriers.Append(barrier);
    }
  }
}
