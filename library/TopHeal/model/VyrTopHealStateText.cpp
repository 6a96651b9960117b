#include "VyrTopHealStateText.h"

const char* VyrTopHealGetStateText(VyrTopHealState state) {
  switch (state) {
    case VyrTopHealScar:
      return "VyrTopHealScar";
    case VyrTopHealFree:
      return "VyrTopHealFree";
    case VyrTopHealFrozen:
      return "VyrTopHealFrozen";
    case VyrTopHealNtrl:
      return "VyrTopHealNtrl";
    default:
      return " ******* Fatal! Type indefini!";
  }
}
