/*
 * Creates operators that place a point against a volume; the run, the position and the creation
 * without data end in VyrThrowNotImplemented.
 */
#include "VyrPositionPtVolOperator.h"

#include "VyrErrors.h"

// The base gets a null configuration, and the data, the point and the volume are not used here.
VyrPositionPtVolOperator::VyrPositionPtVolOperator(VyrGeoFactory* factory, VyrTopData*, const VyrMathPoint&, VyrVolume*)
    : VyrGeoOperator(factory, nullptr) {}

VyrPositionPtVolOperator::~VyrPositionPtVolOperator() = default;

int VyrPositionPtVolOperator::Run() {
  VyrThrowNotImplemented();
}

int VyrPositionPtVolOperator::GetPosition() {
  VyrThrowNotImplemented();
}

// The caller gets a new operator that has not been run, and has to dispose of it.
VyrPositionPtVolOperator* VyrCreatePositionPtVolOperator(VyrGeoFactory* factory, VyrTopData* data,
                                                         const VyrMathPoint& point, VyrVolume* volume) {
  return new VyrPositionPtVolOperator(factory, data, point, volume);
}

VyrPositionPtVolOperator* VyrCreatePositionPtVolOperator(VyrGeoFactory*, const VyrMathPoint&, VyrVolume*) {
  VyrThrowNotImplemented();
}
