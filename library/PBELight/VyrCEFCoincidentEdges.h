#pragma once
#include "VyrCrvLimits.h"
#include "VyrTopCoincidentEdges.h"

VYR_CLASS(VyrCEFCoincidentEdges);

// Two edges of different bodies that run together, seen from one face of each, with the curve that ties them. It owns
// nothing: the curve and the wire that shows the common part belong to whoever asked for the record.
class VyrCEFCoincidentEdges : public VyrTopCoincidentEdges {
public:
  struct Side {
    VyrEdge* edge;
    VyrPCurve* pcurve;
    VyrCrvLimits limits;
    VyrFace* face;
    VyrBody* body;
    // Position from 1 among the inputs of the search, and the input that the body was made from.
    int index = 0;
    VyrListPtrVyrBody inputs = {};
  };
  VyrCEFCoincidentEdges(const Side& first, const Side& second, VyrEdgeCurve* edgeCurve);

  const Side& GetSide(int side) const { return sides_[side - 1]; }
  VyrEdgeCurve* GetEdgeCurve() const { return edgeCurve_; }
  unsigned int GetId() const { return id_; }
  void SetInput(int side, int index, VyrBody* input);

  // The two answers are there when they were asked for with the operations below.
  VyrBody* GetWireBody() override { return wireBody_; }
  int GetRelativeOrientation() override { return relativeOrientation_; }
  void GetBodies(VyrListPtrVyrBody& bodies) override;

  // Made once; the caller's.
  VyrBody* BuildWireBody(VyrGeoFactory* factory);
  // 2 when the faces go on in each other with the same side up, 1 when one is turned, 3 when it cannot be told.
  int ComputeRelativeOrientation();
  // By the smaller position of the two inputs, then by the larger one: -1, 0 or 1.
  static int CompareByIndexes(const VyrCEFCoincidentEdges* a, const VyrCEFCoincidentEdges* b);

private:
  Side sides_[2];
  VyrEdgeCurve* edgeCurve_;
  VyrBody* wireBody_ = nullptr;
  int relativeOrientation_ = 0;
  unsigned int id_;
};
