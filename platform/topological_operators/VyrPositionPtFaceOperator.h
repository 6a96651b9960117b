/*
 * Holds one face, start parameters and the last position, so that one operator can serve for
 * several places in the same face. A run comes first, then GetPosition reads what is stored.
 */
#pragma once
#include "VyrGeoOperator.h"
#include "VyrSurParam.h"

// Position of parameters against one face: -1 inside, 2 on the border, 1 outside.
class VyrPositionPtFaceOperator : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrPositionPtFaceOperator, VyrGeoOperator)
  VyrPositionPtFaceOperator(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrSurParam& param,
                            VyrFace* face);
  // Goes through the other overload with the parameters given at construction.
  int Run() override { return Run(param_); }
  int Run(const VyrSurParam& param);
  short GetPosition() { return position_; }

private:
  VyrSurParam param_;
  // A bare pointer that owns nothing: the face must outlive the operator's use of it.
  VyrFace* face_;
  // Before a run this reads as outside.
  short position_ = 1;
};

VyrPositionPtFaceOperator* VyrCreatePositionPtFaceOperator(VyrGeoFactory* factory,
                                                           VyrSoftwareConfiguration* configuration,
                                                           const VyrSurParam& param, VyrFace* face);
