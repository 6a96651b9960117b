#pragma once
#include "VyrSoftwareConfiguration.h"

// Tells whether the process runs a test scenario.
class VyrKroIsUnderYrk {
public:
  static int IsUnderYrk(int = 0, int = 0, void* = nullptr, void* = nullptr) {
    char name[256];
    return GetTestScenarioName(name, sizeof name);
  }
};
