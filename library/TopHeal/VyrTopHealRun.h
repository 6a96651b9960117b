#pragma once
#include "VyrTopHealForward.h"
#include "VyrTopHealOptions.h"

// What holds for all objects of one healing run: the caller's options and modes, each by its own name, and the measures
// of the model. Each object takes a copy when it is made.
struct VyrTopHealRun : VyrTopHealOptions, VyrTopHealModes {
  VyrTopHealRun() = default;
  explicit VyrTopHealRun(const VyrTopHealContainer& container);

  // What VyrIsAtLevel answers for the run.
  bool IsAtLevel(int wanted) const { return level >= wanted; }

  short level = 0;  // at which the run works
  double resolution = 0;
  double unit = 0;                // of length, at the factory's scale
  double lengthTolerance = 0;     // of the factory
  bool reusesStoredGaps = false;  // those that the cells' records keep
  bool isDebug = false;
};
