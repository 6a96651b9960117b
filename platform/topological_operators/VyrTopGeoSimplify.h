#pragma once
#include "VyrTopOperator.h"

// Gives faces on NURBS surfaces that are planes or cylinders within the resolution the simpler surface. Nothing moves,
// and what needs no change is shared with the body, which stays as it is.
class VyrTopGeoSimplify : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopGeoSimplify, VyrTopOperator)
  VyrTopGeoSimplify(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;

private:
  VyrBody* body_;
};

// Null when an argument is missing.
VyrTopGeoSimplify* VyrCreateTopGeoSimplify(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);
