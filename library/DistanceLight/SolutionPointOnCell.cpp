/*
 * Computes the coordinates and the factory point of a place on first request and keeps them for
 * later calls.
 */
#include "SolutionPointOnCell.h"

#include "SolutionPointOnVertex.h"
#include "VyrGeoFactory.h"
#include "VyrPoint.h"

SolutionPointOnCell::~SolutionPointOnCell() {
  // The created point lives no longer than this object, so a pointer from GetPoint must not
  // outlive it.
  if (VyrGeoFactory* const home = point_ ? point_->GetFactory() : nullptr) home->Remove(point_);
}

const VyrMathPoint* SolutionPointOnCell::GetMathPoint() {
  if (!coordinates_) coordinates_ = ComputeMathPoint();
  return coordinates_ ? &*coordinates_ : nullptr;
}

VyrPoint* SolutionPointOnCell::GetPoint() {
  if (!point_) point_ = CreatePoint();
  return point_;
}

VyrRef<SolutionPointOnVertex> SolutionPointOnCell::GetCoincidentVertexPoint() {
  return nullptr;
}
