#include "VyrDomain.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrErrors.h"
#include "VyrKronull.h"
#include "VyrVertex.h"

VyrDomain::VyrDomain(VyrGeoFactory* factory, int location)
    : VyrTopology(factory, kDomain), location_(static_cast<short>(location)) {}

void VyrDomain::SetLocation(int location) {
  if (location == location_) return;
  RequireOpen();
  location_ = static_cast<short>(location);
}

int VyrDomain::GetNbCells() const {
  return GetUses().Size();
}

VyrCell* VyrDomain::GetCell(int i, short* orientation) const {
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
    if (position != 0 && next > position) continue;
    position = next;
    first = use;
  }
  if (first && orientation) *orientation = first->sense == -1 ? -1 : 1;
  return position;
}

std::vector<VyrUse*> VyrDomain::GetUsesOf(const VyrCell* cell) const {
  std::vector<VyrUse*> uses;
  if (!cell) return uses;
  // A removed domain is no holder any more, but still knows its cells.
  for (VyrUse& use : IsDeleted() ? GetUses() : cell->GetHolders()) {
    if (use.holder == this && use.held == cell) uses.push_back(&use);
  }
  return uses;
}

VyrCell* VyrDomain::GetBoundedCell(const VyrBody* body) const {
  for (const VyrUse& use : GetHolders()) {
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
  VyrCell* const only = GetDimension() == 0 ? GetCell(1) : nullptr;
  first = last = static_cast<VyrVertex*>(only);
}

// ---- Editing

void VyrDomain::AddCell(VyrCell* cell, short orientation, int position, VyrGeometry* link) {
  if (!IsUsable(cell)) return;
  RequireOpen();
  if (cell->GetDimension() != GetDimension()) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  Hold(cell, orientation == 1 || orientation == -1 ? orientation : 2, position, link);
}

void VyrDomain::RemoveCell(const VyrCell* cell) {
  for (VyrUse* use : GetUsesOf(cell)) {
    RequireOpen();
    LetGo(use);
  }
}

void VyrDomain::RemoveCell(int position) {
  VyrUse* const use = GetUses().Get(position);
  if (!use) return;
  RequireOpen();
  LetGo(use);
}

void VyrDomain::RemoveAllCells() {
  if (GetNbCells() > 0) RequireOpen();
  for (VyrUse& use : GetUses()) LetGo(&use);
}
