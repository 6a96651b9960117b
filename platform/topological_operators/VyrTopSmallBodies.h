#pragma once
#include "VyrForward.h"

// Points, edges and the small bodies made of them.

// The first face that carries a vertex's point: `found` is its position in the list, 0 for none, and the parameter is
// the one there; the border edge with its parameter comes when the point is on it. Without a tolerance the resolution
// counts. The search begins behind the position `after`.
void VyrNewTopoSearchPointOnFaces(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrFace* faces,
                                  VyrVertex* vertex, VyrSurParam& param, int& found, VyrCrvParam& edgeParameter,
                                  VyrEdge*& edge, double* tolerance, int after = 0);
// New body whose first domain holds the pieces in wire order, joined at new vertices. Null on failure.
void VyrTopSplitEdge(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire, VyrEdge* edge, VyrSetOfCrvParams& params,
                     VyrBody*& result);
// Reduces an intersection edge to its curve on one surface.
void FilterAndReplaceGeometryOnEdge(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrEdge* edge,
                                    VyrSurface* surface);
VyrBody* VyrKroCreateTopPointXYZ(VyrGeoFactory* factory, VyrTopData* data, double x, double y, double z);
VyrBody* VyrKroCreateTopLineFromPoints(VyrGeoFactory* factory, VyrTopData* data, VyrBody* from, VyrBody* to);
// 1 when a closed shell's oriented normals look into the matter, and for an open shell.
short VyrTopOriShellVsVolume(VyrGeoFactory* factory, VyrShell* shell, VyrSoftwareConfiguration* configuration);
