#pragma once
#include "VyrCurveTessellator.h"

// The same tool for callers with a configuration.
class VyrCurveTessellatorInternal : public VyrCurveTessellator {
public:
  VYR_META_CLASS(VyrCurveTessellatorInternal, VyrCurveTessellator)
  VyrCurveTessellatorInternal(VyrSoftwareConfiguration* configuration, double sag, double angle)
      : VyrCurveTessellator(configuration, sag, angle) {}
};
