/*
 * Creates the tool that fills the gap between two parallels according to the given kind, or
 * returns null for a kind without a case. The second overload takes the other sort of distance
 * tool, passes what lies behind it to the first one and then has the new tool hold the one it was
 * given.
 */
#include "CreateExtrapolParallelTool.h"

#include "VyrExtrapParCornerTool.h"
#include "VyrExtrapParTangencyTool.h"
#include "VyrExtrapThickWireStraightRelimitTool.h"
#include "VyrExtrapThickWireTool.h"
#include "VyrToolBehind.h"

VyrExtrapolParallelTool* CreateExtrapolParallelTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                    VyrDistanceTool* distanceTool, VyrBody* support, int kind) {
  switch (kind) {
    case VyrExtrapolCorner:
      return new VyrExtrapParCornerTool(factory, topData, distanceTool, support);
    case VyrExtrapolTangency:
      return new VyrExtrapParTangencyTool(factory, topData, distanceTool, support);
    case VyrExtrapolThickWireCorner:
      return new VyrExtrapThickWireTool(factory, topData, distanceTool, support);
    case VyrExtrapolThickWireStraight:
      return new VyrExtrapThickWireStraightRelimitTool(factory, topData, distanceTool, support);
    default:
      return nullptr;
  }
}

VyrExtrapolParallelTool* CreateExtrapolParallelTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                    VyrIKroDistanceTool* distanceTool, VyrBody* support, int kind) {
  VyrExtrapolParallelTool* const tool =
      CreateExtrapolParallelTool(factory, topData, VyrToolBehind<VyrDistanceTool>(distanceTool), support, kind);
  // A kind without a case gives null, which can hold nothing and goes back to the caller as it is.
  if (tool) tool->HoldDistanceTool(distanceTool);
  return tool;
}
