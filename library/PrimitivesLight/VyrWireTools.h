#pragma once
#include "VyrTopOperator.h"

class VyrTopologicalOperator;

// Extends an open wire at one of its end vertices by an edge on a curve. With an edge given, an end edge of the wire,
// the new one starts at the inner vertex of that edge and takes its place. The result is a new, frozen body.
class VyrWireTools : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrWireTools, VyrTopOperator)
  VyrWireTools(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire, VyrVertex* vertex, VyrCurve* curve,
               VyrEdge* replaced);

  // A missing wire, vertex or curve is reported, and there is no result.
  int RunOperator() override;
  // In the result: where the new edge joins the wire, and its other end.
  VyrVertex* GetNewVertex() const { return newVertex_; }
  VyrVertex* GetOtherVertex() const { return otherVertex_; }

private:
  // Where the new edge goes, seen from the old wire.
  struct Place {
    bool isAtStart;
    int position;       // of the new edge
    VyrEdge* endEdge;   // the edge beside it, or the one that it replaces
    VyrVertex* farEnd;  // the end of the wire that moves away
  };
  Place FindPlace() const;
  // 1 when the curve ends at the vertex, -1 when it starts there.
  short FindCurveEnd() const;
  void Extend(VyrBody* result);
  void Report(VyrBody* result, const Place& place, VyrCell* made, bool isProper);

  VyrBody* wireBody_;
  VyrVertex* vertex_;
  VyrCurve* curve_;
  VyrEdge* replaced_;
  VyrVertex *newVertex_, *otherVertex_ = nullptr;
};
