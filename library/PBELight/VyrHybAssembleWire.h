#pragma once
#include "VyrExtHybAssemble.h"

// The join of wires.
class VyrHybAssembleWire : public VyrExtHybAssemble {
public:
  VYR_META_CLASS(VyrHybAssembleWire, VyrExtHybAssemble)
  VyrHybAssembleWire(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies);

  const VyrString* GetOperatorId() override;
  int RunOperator() override;
};
