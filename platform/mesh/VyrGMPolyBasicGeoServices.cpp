/*
 * Asks the topological search which of the faces carries a vertex, and turns the position it finds
 * into a yes or no.
 */
#include "VyrGMPolyBasicGeoServices.h"

#include "VyrTopData.h"
#include "VyrTopSmallBodies.h"
#include "VyrVertex.h"

bool VyrGMPolyBasicGeoServices::LocateVertexOnPolyFaces(VyrSoftwareConfiguration* configuration, VyrVertex* vertex,
                                                        const VyrListPtrVyrFace& faces, double tolerance,
                                                        VyrSurParam& param, int& found, VyrCrvParam& edgeParam,
                                                        VyrEdge*& edge) {
  // Reset before the check for a vertex, so that these two are defined even when there is none.
  found = 0;
  edge = nullptr;
  if (!vertex) return false;
  VyrTopData data(configuration);
  VyrNewTopoSearchPointOnFaces(vertex->GetFactory(), &data, &faces, vertex, param, found, edgeParam, edge, &tolerance);
  return found != 0;
}
