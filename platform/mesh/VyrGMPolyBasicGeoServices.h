#pragma once
#include "VyrForward.h"

class VyrGMPolyBasicGeoServices {
public:
  // True when one of the faces carries the vertex: `found` is its position in the list, with the parameter on its
  // surface, and, for a place on a border, the edge with the parameter there.
  static bool LocateVertexOnPolyFaces(VyrSoftwareConfiguration* configuration, VyrVertex* vertex,
                                      const VyrListPtrVyrFace& faces, double tolerance, VyrSurParam& param, int& found,
                                      VyrCrvParam& edgeParam, VyrEdge*& edge);
};
