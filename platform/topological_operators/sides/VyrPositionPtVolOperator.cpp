/*
 * Finds where a point lies relative to the matter of a volume. Creation answers null for a missing
 * volume; otherwise a run builds a locator for the volume and keeps its answer in position_.
 */
#include "VyrPositionPtVolOperator.h"

#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrMatterLocator.h"
#include "VyrTopData.h"
#include "VyrVolume.h"

// `data` may be null, as the shorter creator passes it; the configuration is then null too.
VyrPositionPtVolOperator::VyrPositionPtVolOperator(VyrGeoFactory* factory, VyrTopData* data, const VyrMathPoint& point,
                                                   VyrVolume* volume)
    : VyrGeoOperator(factory, data ? data->GetSoftwareConfiguration() : nullptr), point_(point), volume_(volume) {}

VyrPositionPtVolOperator::~VyrPositionPtVolOperator() = default;

int VyrPositionPtVolOperator::Run() {
  // Tested at each run, since the volume may be deleted after creation; the throw leaves position_
  // as it was.
  if (volume_->IsDeleted()) throw VyrTopOpIntError("TopOpIntInvalidInput");
  position_ = VyrMatterLocator(*volume_).Locate(point_);
  return 0;
}

VyrPositionPtVolOperator* VyrCreatePositionPtVolOperator(VyrGeoFactory* factory, VyrTopData* data,
                                                         const VyrMathPoint& point, VyrVolume* volume) {
  if (VyrIsMissing({volume})) return nullptr;
  return new VyrPositionPtVolOperator(factory, data, point, volume);
}

VyrPositionPtVolOperator* VyrCreatePositionPtVolOperator(VyrGeoFactory* factory, const VyrMathPoint& point,
                                                         VyrVolume* volume) {
  return VyrCreatePositionPtVolOperator(factory, nullptr, point, volume);
}
