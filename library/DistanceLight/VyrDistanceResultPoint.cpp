/*
 * Holds a point and whether it must be removed from its factory when it is replaced.
 */
#include "VyrDistanceResultPoint.h"

#include <utility>

#include "VyrCartesianPoint.h"
#include "VyrGeoFactory.h"

VyrDistanceResultPoint::VyrDistanceResultPoint(VyrDistanceResultPoint&& other) noexcept
    : factory_(other.factory_), point_(other.point_), isOwned_(std::exchange(other.isOwned_, false)) {}

VyrDistanceResultPoint& VyrDistanceResultPoint::operator=(VyrDistanceResultPoint&& other) noexcept {
  if (this == &other) return *this;
  // Set marks the point as owned, so the flag is saved first and put back afterwards.
  const bool isOwned = std::exchange(other.isOwned_, false);
  Set(other.Get());
  isOwned_ = isOwned;
  return *this;
}

VyrDistanceResultPoint::~VyrDistanceResultPoint() {
  Clear();
}

VyrPoint* VyrDistanceResultPoint::Take() {
  // The point stays readable here, but removing it is now up to the caller.
  isOwned_ = false;
  return Get();
}

void VyrDistanceResultPoint::Set(VyrPoint* point) {
  // Setting the same point again must not remove it.
  if (point_ && isOwned_ && Get() != point) {
    // It may have come from another factory than the points that are made here.
    if (VyrGeoFactory* const home = point_->GetFactory()) home->Remove(Get());
  }
  point_ = point;
  isOwned_ = true;
}

void VyrDistanceResultPoint::Set(const VyrMathPoint& coordinates) {
  Set(factory_ ? factory_->CreateCartesianPoint(coordinates) : nullptr);
}
