#pragma once
#include "VyrTopOperator.h"

// The gap of a cell is the largest distance in space between its representations.
class VyrTopComputeGap : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopComputeGap, VyrTopOperator)
  VyrTopComputeGap(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);

  void SetTolerance(double tolerance);
  // 1: chosen cells only.
  void SetMode(int mode);
  void SetCells(const VyrListPtrVyrCell& cells);
  int RunOperator() override;

  double GetGap(VyrCell* cell);
  double GetMaxEdgeGap();
  double GetMaxVertexGap();
  // Those above the tolerance.
  void GetFaultyEdges(VyrListPtrVyrEdge& edges);
  void GetFaultyVertices(VyrListPtrVyrVertex& vertices);
};

VyrTopComputeGap* VyrCreateComputeGap(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);
