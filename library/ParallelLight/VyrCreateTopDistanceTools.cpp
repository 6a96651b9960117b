/*
 * Hands out distance tools through their common base type. The two kinds built here come back as
 * null when the factory, the topological data or the law is missing, while the geodesic kind comes
 * from a function looked up by name at run time.
 */
#include "VyrCreateTopDistanceTools.h"

#include "VyrEntryPoint.h"
#include "VyrIsMissing.h"
#include "VyrLibraryName.h"
#include "VyrTopDirectionalDistanceTool.h"
#include "VyrTopEuclidianDistanceTool.h"

VyrDistanceTool* VyrCreateTopEuclidianDistanceTool(VyrGeoFactory* factory, VyrTopData* topData, short orientation,
                                                   VyrLaw* law) {
  if (VyrIsMissing({topData, factory, law})) return nullptr;
  return new VyrTopEuclidianDistanceTool(factory, topData, orientation, law);
}

VyrDistanceTool* VyrCreateTopDirectionalDistanceTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                     VyrMathDirection& direction, short orientation, VyrLaw* law) {
  if (VyrIsMissing({topData, factory, law})) return nullptr;
  return new VyrTopDirectionalDistanceTool(factory, topData, direction, orientation, law);
}

VyrDistanceTool* MakeTopGeodesicDistanceTool(VyrGeoFactory* factory, VyrTopData* topData, short orientation,
                                             VyrLaw* law) {
  using Maker = VyrDistanceTool*(VyrGeoFactory*, VyrTopData*, short, VyrLaw*);
  // Maker has to match the signature of the exported function, since the lookup goes by name; when
  // nothing is found the caller gets null.
  Maker* const make = VyrGetFunctionAddress<Maker>(kVyrLibraryName, "CreateTopGeodesicDistanceTool");
  return make ? make(factory, topData, orientation, law) : nullptr;
}
