#pragma once
#include "VyrExtHybAssemble.h"

// The classic shell join, for models of older levels.
class VyrHybAssembleShell : public VyrExtHybAssemble {
public:
  VYR_META_CLASS(VyrHybAssembleShell, VyrExtHybAssemble)
  VyrHybAssembleShell(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies);

  const VyrString* GetOperatorId() override;
  int RunOperator() override;
};
