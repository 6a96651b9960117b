#pragma once
#include "VyrForward.h"

// Services for runs that change bodies directly.
class VyrGMBaseInfra {
public:
  // Shows the cells in the diagnosis, each through a new body that holds it alone. 0 when they were attached; on
  // failure nothing is left behind. The last two arguments are not used.
  static int SetLocationToError(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory,
                                VyrKroDiagnosis* diagnosis, const VyrListPtrVyrCell& cells, void* = nullptr,
                                void* = nullptr);
};
