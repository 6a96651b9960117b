/*
 * Swaps the cell of a pair and keeps the attribute that leads back to it.
 */
#include "VyrSweepBRepCell.h"

#include "VyrGeoFactory.h"
#include "VyrSweepBRep.h"

VyrSweepBRepCell::VyrSweepBRepCell(VyrSweepSpecCell* center, VyrSweepSpecCell* profile, VyrSweepBRep* owner)
    : owner_(owner), center_(center), profile_(profile) {}

void VyrSweepBRepCell::SetBCell(VyrCell* cell) {
  const VyrRef<VyrCell> former = std::exchange(cell_, VyrRef<VyrCell>(cell));
  if (former) former->RemoveAttribute(owner_->GetKey());
  // The same cell set again stays in the factory; its attribute is put back below.
  if (former && former != cell_ && isToRemove_ && former->GetFactory()) former->GetFactory()->Remove(former.get());
  isToRemove_ = false;
  const VyrSweepBRepCell* const self = this;
  if (cell) cell->PutAttribute(owner_->GetKey(), sizeof(self), &self);
}
