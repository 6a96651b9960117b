#pragma once
#include "VyrForward.h"

class VyrCrvParam;
class VyrSurParam;

// What a new edge may be given for its border; all of it is optional.
struct VyrEdgeBorder {
  const VyrCrvParam* start = nullptr;  // without them the ends of the curve
  const VyrCrvParam* end = nullptr;
  VyrFace* face = nullptr;  // on which the edge lies, with its curve there
  VyrPCurve* pcurve = nullptr;
  VyrVertex* startVertex = nullptr;  // to reuse; both are set afterwards
  VyrVertex* endVertex = nullptr;
};

// The rectangle of a new face and the edges to reuse for its sides, which run round in this order: v low, u high, v
// high, u low. All sides are set afterwards.
struct VyrFaceRectangle {
  enum Side { kBottom, kRight, kTop, kLeft };
  const VyrSurParam* low = nullptr;  // without them the surface's limits
  const VyrSurParam* high = nullptr;
  VyrEdge* sides[4] = {nullptr, nullptr, nullptr, nullptr};
  bool shareSeams = false;    // given right and top edges get a further p-curve for this face
  bool partialEdges = false;  // any of the sides may be given, not only none or all
};

// Gives a new edge its two vertices.
void CreateBorder(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrEdgeBorder& border);
// Gives a new face one loop of four edges with merged corners.
void CreateBorder(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrFace* face, VyrFaceRectangle& border);
// Either of them, by the cell's dimension.
void CreateBorder(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrCell* cell, void* low, void* high,
                  VyrFace* face, VyrVertex** startVertex, VyrVertex** endVertex, VyrPCurve* pcurve, VyrEdge** leftEdge,
                  VyrEdge** rightEdge, VyrEdge** bottomEdge, VyrEdge** topEdge, bool shareSeams, bool partialEdges);
