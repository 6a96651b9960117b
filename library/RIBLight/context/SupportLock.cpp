/*
 * Locks geometries through a single formol, made at the first lock.
 */
#include "SupportLock.h"

#include "VyrIsMissing.h"

void SupportLock::Lock(VyrGeometry* geometry) {
  if (VyrIsMissing({geometry})) return;
  if (!formol_) formol_ = std::make_unique<VyrKroFormol>(1);
  formol_->Lock(geometry);
}
