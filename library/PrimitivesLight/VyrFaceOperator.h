#pragma once
#include "VyrFaceOperatorExt.h"
#include "VyrGeoToTopFront.h"

// Makes a face from the p-curves around it, or from a whole surface, in a shell. A closed surface takes several faces,
// of which this gives the first.
class VyrFaceOperator : public VyrGeoToTopFront<VyrGeoToTopOperator, VyrFaceOperatorExt, VyrOperatorId_FaceOperator> {
public:
  VYR_META_CLASS(VyrFaceOperator, VyrGeoToTopOperator)
  using VyrGeoToTopFront::VyrGeoToTopFront;

  void AddInternalLoop(int n, VyrPCurve** pcurves) { Forward().AddInternalLoop(n, pcurves); }
  // Null before the run.
  VyrFace* GetFace() const { return Forward().GetFace(); }
};
