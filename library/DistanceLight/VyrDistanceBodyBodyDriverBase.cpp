/*
 * Holds what distance drivers have in common: the two bodies, and the distance, points and cells
 * found. The distance starts at the tolerance's infinite value, so a driver that finds nothing
 * reports that. SetResult takes over a finished result and TransferResult packs the stored one for
 * the caller. Run and RunOnBodies fail here unless a driver overrides them.
 */
#include "VyrDistanceBodyBodyDriverBase.h"

#include "VyrGeoFactory.h"
#include "VyrStatus.h"

namespace {

const VyrTolerance& GetTolerance(const VyrGeoFactory* factory) {
  return factory ? factory->GetTolerance() : VyrGetDefaultTolerance();
}

}  // namespace

VyrDistanceBodyBodyDriverBase::VyrDistanceBodyBodyDriverBase(VyrGeoFactory* factory, VyrTopData* topData,
                                                             VyrBody* body1, VyrBody* body2)
    : VyrTopOperator(factory, topData),
      bodies_{body1, body2},
      distance_(GetTolerance(factory).GetInfinite()),
      points_{VyrDistanceResultPoint(factory), VyrDistanceResultPoint(factory)} {
  if (topData) ownTopData_.emplace(topData->GetSoftwareConfiguration());
}

VyrDistanceBodyBodyDriverBase::~VyrDistanceBodyBodyDriverBase() = default;

int VyrDistanceBodyBodyDriverBase::Run() {
  return 1;
}

int VyrDistanceBodyBodyDriverBase::RunOnBodies(VyrBody*, VyrBody*, std::unique_ptr<VyrDistanceDriverResult>&) {
  return E_FAIL;
}

void VyrDistanceBodyBodyDriverBase::TransferResult(std::unique_ptr<VyrDistanceDriverResult>& result) {
  VyrGeoFactory* const factory = GetFactory();
  // Take hands the points over to the result, so this is meant as the last step of a run.
  result = std::make_unique<VyrDistanceDriverResult>(distance_, cells_[0], cells_[1], hasPoints_, points_[0].Take(),
                                                     points_[1].Take(), &GetTolerance(factory), factory, true, true);
}

void VyrDistanceBodyBodyDriverBase::SetResult(VyrDistanceDriverResult& result) {
  hasPoints_ = result.hasPoints;
  distance_ = result.distance;
  for (int side : {0, 1}) {
    points_[side] = std::move(result.points[side]);
    cells_[side] = result.cells[side];
  }
}
