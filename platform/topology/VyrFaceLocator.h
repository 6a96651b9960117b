#pragma once
#include "VyrCrvParam.h"
#include "VyrForward.h"

// Where a point lies in a face. On the border the cell there is given: a vertex before an edge.
struct VyrFacePlace {
  int position = 1;  // -1 inside, 0 on the border, 1 outside
  VyrVertex* vertex = nullptr;
  VyrEdge* edge = nullptr;  // the border edge, also beside a vertex
  short side = 0;           // its side in the face
  VyrCrvParam onEdge;       // on the edge's curve
};

// The parameter may be a period away. The tolerance is a distance in space; below 0 it is the resolution, or the gap of
// a border edge where that is larger.
VyrFacePlace VyrLocateInFace(const VyrFace* face, const VyrSurParam& at, double tolerance = -1.0);
// The same, but what lies within the gap of a border edge is on that edge only outside the face, and on its end only
// beyond that.
VyrFacePlace VyrLocateBesideGaps(const VyrFace* face, const VyrSurParam& at);
