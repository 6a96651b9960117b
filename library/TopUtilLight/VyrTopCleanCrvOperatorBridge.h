#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"

// The operator that cleans curves belongs to another library, which offers its maker by name. Its operations are known
// there alone; here it is made, handed on and deleted.
class VyrTopCleanCrvOperatorBridge : public VyrKroVirtual {
public:
  // Null while no loaded library offers the operator. The caller owns it.
  static VyrTopCleanCrvOperatorBridge* Create(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body);
};
