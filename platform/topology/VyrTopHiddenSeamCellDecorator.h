#pragma once
#include "VyrForward.h"

// Records of artificial seams between two neighbours. No factory keeps them, so callers skip the step.
class VyrTopHiddenSeamCellDecorator {
public:
  static int IsActive(VyrGeoFactory*) { return 0; }
  static void SetHiddenSeamCell(VyrCell*, VyrCell*, VyrCell*, VyrSoftwareConfiguration*) {}
};
