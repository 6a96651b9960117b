#pragma once
#include "VyrTopHealForward.h"

// What holds for all objects of one healing run. Each takes a copy when it is made.
struct VyrTopHealRun {
  VyrTopHealRun() = default;
  explicit VyrTopHealRun(const VyrTopHealContainer& container);

  short level = 0;  // of the software that the caller asks for
  double resolution = 0;
  double unit = 0;             // of length, at the factory's scale
  double lengthTolerance = 0;  // of the factory
  // Gaps up to these are left alone.
  double edgeGapTrigger = -100.0;
  double vertexGapTrigger = 0;
  double gapCreationTolerance = -1.0;  // in flexible mode; negative: not set
  bool reusesStoredGaps = false;       // those that the cells' records keep
  bool healsFreeBorders = false;
  bool keepsForeignPCurves = false;  // on border edges
  bool isFlexible = false;
  bool isSketcher3D = false;
  int simplificationMode = 0;
  short isoParametricLevel = 0;  // in flexible mode
  short errorMode = 0;
  short crtLevel = 0;  // 0: no faces vanish or fold
  short surfaceExtrapolationLevel = 0;
  bool isDebug = false;
};
