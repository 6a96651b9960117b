#include "VyrTopCleanCrvOperatorBridge.h"

#include "VyrEntryPoint.h"

VyrTopCleanCrvOperatorBridge* VyrTopCleanCrvOperatorBridge::Create(VyrGeoFactory* factory, VyrTopData* topData,
                                                                   VyrBody* body) {
  using Maker = VyrTopCleanCrvOperatorBridge*(VyrGeoFactory*, VyrTopData*, VyrBody*);
  // Asked afresh each time: the other library may come and go.
  Maker* make = VyrGetFunctionAddress<Maker>(nullptr, "VyrAdvTopCleanCrvOperatorCreate");
  return make ? make(factory, topData, body) : nullptr;
}
