#pragma once
#include "VyrForward.h"
#include "VyrTopSharpness.h"

// Edges that faces share, and whether the faces meet smoothly there.

// 1 when an edge between two of the faces carries an imprint.
short AreCommonEdgesBetweenFacesImprint(VyrGeoFactory* factory, VyrListPtrVyrFace& faces);
// 1 when no edge between two of the faces is sharp at the angle, 2.3 degrees without one.
short AreCommonEdgesBetweenFacesSmooth(VyrTopData* data, VyrListPtrVyrFace& faces, double* angle);
// The same by the edges' global sharpness.
unsigned char CommonEdgesBetweenFacesAreSmooth(const VyrTopData& data, const VyrListPtrVyrFace& faces, VyrBody* body);
// Edges of both outer loops.
void GetCommonEdgesBetweenExtLoops(VyrFace* face1, VyrFace* face2, VyrListPtrVyrEdge& edges);
// Appends the edges of the first faces that bound one of the second.
void GetCommonEdgesBetweenListOfFaces(VyrDomain* domain, VyrBody* body, const VyrListPtrVyrFace& faces1,
                                      const VyrListPtrVyrFace& faces2, VyrListPtrVyrEdge& edges);
void GetFreeBrdrEdges(VyrDomain* domain, VyrListPtrVyrEdge& edges);
// Between a face and its neighbour across the edge; a free border is sharp.
VyrTopSharpness GetGlobalSharpness(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face, VyrBody* body,
                                   VyrShell* shell);
void GetGlobalSharpness(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face1, VyrFace* face2,
                        VyrTopSharpness& sharpness, short* convexity, VyrShell* shell);
unsigned char IsSmoothEdge(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face, VyrBody* body,
                           VyrShell* shell);
