/*
 * Finds the faces a vertex lies on, with its surface parameters there. The single search looks at
 * the first face alone to choose between the polyhedral search and the topological one; the
 * repeated search uses the topological one throughout. Faces are numbered from 1, which leaves 0
 * to mean that nothing was found.
 */
#include "VyrSearchPointOnFaces.h"

#include "VyrCrvParam.h"
#include "VyrFace.h"
#include "VyrGMPolyBasicGeoServices.h"
#include "VyrGeoFactory.h"
#include "VyrSurParam.h"
#include "VyrTopData.h"
#include "VyrTopSmallBodies.h"
#include "VyrTopTools.h"

void VyrSearchPointOnFaces(VyrGeoFactory* factory, VyrTopData* topData, const VyrListPtrVyrFace* faces,
                           VyrVertex* vertex, VyrSurParam& param, int& found, VyrCrvParam& edgeParameter,
                           VyrEdge*& edge, double* tolerance) {
  if (!faces || !faces->Size() || !VyrTopTools::IsAKroPolyhedralTopology((*faces)[1])) {
    VyrNewTopoSearchPointOnFaces(factory, topData, faces, vertex, param, found, edgeParameter, edge, tolerance);
    return;
  }
  const double reach = tolerance ? *tolerance : factory ? factory->GetResolution() : 0.0;
  int position = 0;
  // On a miss, found keeps the value it came in with, so a caller that tests it must set it
  // beforehand.
  if (VyrGMPolyBasicGeoServices::LocateVertexOnPolyFaces(topData ? topData->GetSoftwareConfiguration() : nullptr,
                                                         vertex, *faces, reach, param, position, edgeParameter, edge))
    found = position;
}

std::vector<VyrPlaceOnFace> VyrSearchPlacesOnFaces(VyrGeoFactory* factory, VyrTopData* topData,
                                                   const VyrListPtrVyrFace& faces, VyrVertex* vertex) {
  std::vector<VyrPlaceOnFace> places;
  VyrSurParam at;
  VyrCrvParam onEdge;
  VyrEdge* edge = nullptr;
  for (int found = 0;;) {
    // The previous hit goes back in as the last argument, so the search moves on from it until it
    // sets found to 0.
    VyrNewTopoSearchPointOnFaces(factory, topData, &faces, vertex, at, found, onEdge, edge, nullptr, found);
    if (!found) return places;
    places.push_back({faces[found], at});
  }
}
