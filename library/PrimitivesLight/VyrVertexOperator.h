/*
 * Passes the request for a vertex on to the operator behind Forward(), and names version 1.2 for
 * the replay of a record.
 */
#pragma once
#include "VyrGeoToTopFront.h"
#include "VyrQuillonLightFactory.h"
#include "VyrTopVertex.h"
#include "VyrVertexOperatorExt.h"

// The maker of vertices behind VyrCreateTopVertex. It always leaves a record.
class VyrVertexOperator : public VyrGeoToTopFront<VyrTopVertex, VyrVertexOperatorExt, VyrOperatorId_VyrTopVertex> {
public:
  VYR_META_CLASS(VyrVertexOperator, VyrTopVertex)
  using VyrGeoToTopFront::VyrGeoToTopFront;

  VyrExtKroReplay* IsRecordable(short& major, short& minor) override {
    major = 1, minor = 2;
    // Each call makes a new object, so a caller must not expect to get the same one twice.
    return new VyrQuillonLightFactory;
  }
  VyrVertex* GetVertex() const override { return Forward().GetVertex(); }
};
