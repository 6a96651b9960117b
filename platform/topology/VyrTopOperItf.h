#pragma once
#include "VyrForward.h"

// Services of higher libraries that lower ones reach through this interface. What is not overridden answers neutrally.
class VyrTopOperItf {
public:
  virtual ~VyrTopOperItf() = default;
  virtual VyrTopSplitShellByWires* CreateSplitShellByWiresBasicExtrapol(VyrGeoFactory*, VyrTopData*, VyrListPtrVyrBody*,
                                                                        VyrBody*) {
    return nullptr;
  }
  virtual bool IsAThinFace(VyrCell*, VyrGeoFactory*, VyrSoftwareConfiguration*, double) { return false; }
  virtual bool AreFacesCoincident(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrCell*, VyrCell*, double) {
    return false;
  }
};
