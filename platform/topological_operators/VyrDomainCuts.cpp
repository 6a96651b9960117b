#include "VyrDomainCuts.h"

#include "VyrCell.h"

namespace {

const VyrKroAttrId& GetCutsId() {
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
  packs_.clear();
  packOf_.Clear();
}

VyrDomainCuts::Pack* VyrDomainCuts::FindPack(const VyrCell* cell) {
  return packOf_.Get(cell->GetTag());
}

VyrDomainCuts::Pack& VyrDomainCuts::AddPack(const VyrListPtrVyrCell& cells) {
  Pack& pack = *packs_.emplace_back(std::make_unique<Pack>());
  pack.cells = cells;
  for (const VyrCell* const cell : cells) packOf_[cell->GetTag()] = &pack;
  return pack;
}
