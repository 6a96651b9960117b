#pragma once
#include <unordered_map>

#include "VyrTopOperator.h"

// The gap of a cell is the largest distance in space between its representations: the curves of an edge, the places
// that a vertex has on the curves that end there.
class VyrTopComputeGap : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopComputeGap, VyrTopOperator)
  VyrTopComputeGap(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);

  // The factory's resolution at first.
  void SetTolerance(double tolerance) { tolerance_ = tolerance; }
  // 1: chosen cells only.
  void SetMode(int mode) { onlyChosen_ = mode == 1; }
  void SetCells(const VyrListPtrVyrCell& cells) { chosen_ = cells; }
  int RunOperator() override;

  // 0 for a cell that was not measured.
  double GetGap(VyrCell* cell) const;
  double GetMaxEdgeGap() const { return GetMaxGap(1); }
  double GetMaxVertexGap() const { return GetMaxGap(0); }
  // Those above the tolerance.
  void GetFaultyEdges(VyrListPtrVyrEdge& edges) const;
  void GetFaultyVertices(VyrListPtrVyrVertex& vertices) const;

private:
  double GetMaxGap(int dimension) const;

  VyrBody* body_;
  double tolerance_;
  bool onlyChosen_ = false;
  VyrListPtrVyrCell chosen_, measured_;
  std::unordered_map<const VyrCell*, double> gaps_;
};

VyrTopComputeGap* VyrCreateComputeGap(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);
