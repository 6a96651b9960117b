#pragma once
#include "VyrForward.h"
#include "VyrIsAtLevel.h"
#include "VyrParallelOptions.h"

class VyrExtrapolParallelTool;
class VyrSimplifyParallelTool;

// What one exact run of the parallel is asked for. All steps read it, and none changes it. It owns nothing.
struct ParallelTask {
  // Gets the warnings, and tells how bodies are frozen.
  VyrTopOperator* op = nullptr;
  VyrParallelOptions options;
  VyrSoftwareConfiguration* configuration = nullptr;
  VyrGeoFactory* factory = nullptr;
  double resolution = 0.0;
  // As the caller gave them.
  VyrBody *wire = nullptr, *support = nullptr;
  VyrDistanceTool* distanceTool = nullptr;
  // It measures in space, but only what ways along the shell reach is wanted: that is one plane.
  bool isAlongPlane = false;
  // Fills the corners, and so tells round ones from sharp ones.
  VyrExtrapolParallelTool* extrapolationTool = nullptr;
  // Null where nothing is to be simplified.
  VyrSimplifyParallelTool* simplifyTool = nullptr;

  VyrCompositeLaw* law = nullptr;
  double leastDistance = 0.0, greatestDistance = 0.0;
  // Of the wire, 1 left and -1 right: a negative distance lies on the other side than the tool tells.
  short side = 1;

  bool Varies() const { return greatestDistance - leastDistance > resolution; }
  bool IsAtLevel(int level) const { return VyrIsAtLevel(configuration, level); }
  // A parallel of an older model stays when it comes too near by no more than this. 0 in new models.
  double GetLeeway() const;
  // Hosts may ask for the same in older models: by TarsenGI01 in the environment.
  bool IsForcedOrAtLevel(int level) const;
};
