#pragma once
#include "VyrEdgeOperatorExt.h"
#include "VyrGeoToTopFront.h"

// Makes an edge on a curve, in a wire. A closed curve takes two edges, of which this gives the first.
class VyrEdgeOperator : public VyrGeoToTopFront<VyrGeoToTopOperator, VyrEdgeOperatorExt, VyrOperatorId_EdgeOperator> {
public:
  VYR_META_CLASS(VyrEdgeOperator, VyrGeoToTopOperator)
  using VyrGeoToTopFront::VyrGeoToTopFront;

  // Null before the run.
  VyrEdge* GetEdge() const { return Forward().GetEdge(); }
};
