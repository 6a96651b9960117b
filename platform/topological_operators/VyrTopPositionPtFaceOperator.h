#pragma once
#include <vector>

#include "VyrSurParam.h"
#include "VyrTopOperator.h"

// Position of several parameters against one face: -1 inside, 2 on the border, 1 outside.
class VyrTopPositionPtFaceOperator : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopPositionPtFaceOperator, VyrTopOperator)
  VyrTopPositionPtFaceOperator(VyrGeoFactory* factory, VyrTopData* data, int count, VyrSurParam* const params,
                               VyrFace* face);
  // Copied.
  virtual void SetPoints(int count, VyrSurParam* params);
  // A distance in space.
  virtual void SetTolerance(double tolerance);
  virtual int GetNbPositions();
  // The operator's own; null before a run.
  virtual const short* GetPositions();
  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;

private:
  VyrFace* face_;
  std::vector<VyrSurParam> params_;
  double tolerance_ = -1;
  std::vector<short> positions_;
};

VyrTopPositionPtFaceOperator* VyrCreateTopPositionPtFaceOperator(VyrGeoFactory* factory, VyrTopData* data, int count,
                                                                 VyrSurParam* const params, VyrFace* face);
