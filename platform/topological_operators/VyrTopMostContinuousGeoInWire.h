#pragma once
#include "VyrTopOperator.h"

// Copies wires so that they run on without breaks. Edges of joined bodies have several curves with a gap between them,
// and neighbours need not begin on the same one: they get one curve each, in the middle of the gap, and all edges meet
// in their vertices. Each wire keeps the number, the order and the senses of its edges. The journal reports edges and
// vertices modified.
class VyrTopMostContinuousGeoInWire : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopMostContinuousGeoInWire, VyrTopOperator)
  VyrTopMostContinuousGeoInWire(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wires);

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;

private:
  VyrBody* wires_;
};

// A new curve in space in the middle of those of an edge curve. It runs as that one does, from end to end.
VyrCurve* VyrMakeMiddleCurve(const VyrEdgeCurve& curve);

// Null when an argument is missing.
VyrTopMostContinuousGeoInWire* VyrPGMCreateTopMostContinuousGeoInWireOperator(VyrGeoFactory* factory, VyrTopData* data,
                                                                              VyrBody* wires);
