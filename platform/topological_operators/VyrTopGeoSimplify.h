#pragma once
#include "VyrTopOperator.h"

// The body with simpler geometry of the same shape within the resolution. With nothing to simplify the result is sound
// all the same.
class VyrTopGeoSimplify : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopGeoSimplify, VyrTopOperator)
  VyrTopGeoSimplify(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);

  virtual int Operation1(void*);
  virtual int Operation2();
  int RunOperator() override;
};

VyrTopGeoSimplify* VyrCreateTopGeoSimplify(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);
