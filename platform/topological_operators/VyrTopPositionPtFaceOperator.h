#pragma once
#include "VyrTopOperator.h"

// Position of several parameters against one face: -1 inside, 2 on the border, 1 outside.
class VyrTopPositionPtFaceOperator : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopPositionPtFaceOperator, VyrTopOperator)
  VyrTopPositionPtFaceOperator(VyrGeoFactory* factory, VyrTopData* data, int count, VyrSurParam* const params,
                               VyrFace* face);
  virtual void SetPoints(int count, VyrSurParam* params);
  virtual void SetTolerance(double tolerance);
  virtual int GetNbPositions();
  virtual const short* GetPositions();
  int RunOperator() override;
};

VyrTopPositionPtFaceOperator* VyrCreateTopPositionPtFaceOperator(VyrGeoFactory* factory, VyrTopData* data, int count,
                                                                 VyrSurParam* const params, VyrFace* face);
