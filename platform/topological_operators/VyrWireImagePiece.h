#pragma once
#include <vector>

#include "VyrContactNodes.h"
#include "VyrForward.h"

// Image of a part of one edge of a wire: on a face, or along an edge of the faces, from node to node.
struct VyrWireImagePiece {
  int step;         // the edge's number on the wire
  double from, to;  // on the source, as the wire runs
  VyrFace* face;
  VyrEdge* along;  // the border edge that it follows
  VyrPCurve* pcurve;
  VyrEdgeCurve* curve;
  double start, end;  // on its curve, as the wire runs
  int nodes[2];
  double distance;
  std::vector<VyrWayInFace> others{};  // further faces in which it lies, such as those on which another one ends

  VyrMathPoint GetPoint(double ratio) const;
  double GetLength() const;
};
