/*
 * Gives the plain answers of a distance tool that knows neither sides nor support faces.
 */
#include "VyrEnhancedDistanceTool.h"

VyrEnhancedDistanceTool::VyrEnhancedDistanceTool(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory,
                                                 VyrLaw* law)
    : VyrDistanceToolProtected(factory, law), configuration_(configuration) {}

int VyrEnhancedDistanceTool::ValidateInitSide(VyrCurve*, VyrCrvParam&, VyrSurface*, VyrSurParam&, double, double*,
                                              double*) {
  // Undecided, as IsOnSide also says for a side of 0; Compute keeps only branches answered with 1.
  return -1;
}

void VyrEnhancedDistanceTool::FindSupportFaces(VyrEdge*, VyrListPtrVyrCell& faces, VyrRawCollint& orientations) {
  faces.RemoveAll();
  orientations.RemoveAll();
}
