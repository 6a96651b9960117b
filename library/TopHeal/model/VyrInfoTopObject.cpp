/*
 * Ties a topological type to a cell in small records, one class each for edges, vertices and
 * faces, where the derived class fixes the type.
 */
#include "VyrInfoTopObject.h"

#include "VyrKronull.h"

VyrInfoTopObject::VyrInfoTopObject(VyrTopOpType type, VyrCell* cell) : type_(type), cell_(cell) {
  // A null cell is reported only after it has been stored.
  if (!cell) VyrKronull();
}

VyrInfoTopObject::~VyrInfoTopObject() = default;

VyrInfoTopEdge::VyrInfoTopEdge(VyrCell* cell) : VyrInfoTopObject(VyrTopOpEdgeType, cell) {}

VyrInfoTopEdge::~VyrInfoTopEdge() = default;

VyrInfoTopVertex::VyrInfoTopVertex(VyrCell* cell) : VyrInfoTopObject(VyrTopOpVertexType, cell) {}

VyrInfoTopVertex::~VyrInfoTopVertex() = default;

VyrInfoTopFace::VyrInfoTopFace(VyrCell* cell) : VyrInfoTopObject(VyrTopOpFaceType, cell) {}

VyrInfoTopFace::~VyrInfoTopFace() = default;
