/*
 * Keeps one point and one volume, and an answer that GetPosition reads without computing anything.
 * The answer belongs to a run, so Run has to come before it is asked for.
 */
#pragma once
#include "VyrGeoOperator.h"
#include "VyrMathPoint.h"
#include "VyrRef.h"

// Position of a point against the matter of a volume: -1 inside, 0 on the skin, 1 outside. Cavities are outside.
class VyrPositionPtVolOperator : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrPositionPtVolOperator, VyrGeoOperator)
  VyrPositionPtVolOperator(VyrGeoFactory* factory, VyrTopData* data, const VyrMathPoint& point, VyrVolume* volume);
  ~VyrPositionPtVolOperator() override;
  int Run() override;
  int GetPosition() { return position_; }

private:
  // Constant like the volume below: another point or volume needs another operator, and this one
  // cannot be assigned to.
  const VyrMathPoint point_;
  const VyrRef<VyrVolume> volume_;
  // The start value equals the answer for outside, so 1 alone does not tell whether a run has
  // taken place.
  int position_ = 1;
};

VyrPositionPtVolOperator* VyrCreatePositionPtVolOperator(VyrGeoFactory* factory, VyrTopData* data,
                                                         const VyrMathPoint& point, VyrVolume* volume);
VyrPositionPtVolOperator* VyrCreatePositionPtVolOperator(VyrGeoFactory* factory, const VyrMathPoint& point,
                                                         VyrVolume* volume);
