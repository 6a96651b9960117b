/*
 * Makes a lone vertex pass for a loop: the vertex is its first cell, and its face is the cell it
 * bounds in the given body.
 */
#include "VyrVertexInFace.h"

#include "VyrBody.h"
#include "VyrFace.h"
#include "VyrVertex.h"

VyrVertexInFace::VyrVertexInFace(VyrGeoFactory* factory) : VyrLoop(factory, 2) {}

bool VyrVertexInFace::IsATypeOf(int typeId) const {
  return typeId == VyrLoop::kTypeId || VyrLoop::IsATypeOf(typeId);
}

VyrVertex* VyrVertexInFace::GetVertex() const {
  return static_cast<VyrVertex*>(GetCell(1));
}
VyrFace* VyrVertexInFace::GetFace(const VyrBody* body) const {
  return static_cast<VyrFace*>(GetBoundedCell(body));
}
