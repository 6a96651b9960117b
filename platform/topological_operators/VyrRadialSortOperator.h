#pragma once
#include <vector>

#include "VyrGeoOperator.h"

// Orders edges around their common vertex on a surface, in cyclic order from any start. Without a surface the order of
// appending is kept.
class VyrRadialSortOperator : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrRadialSortOperator, VyrGeoOperator)
  VyrRadialSortOperator(VyrSoftwareConfiguration* configuration, VyrSurface* surface);
  ~VyrRadialSortOperator() override;

  // Side 1 when the vertex is the edge's first, -1 its second, 2 find out. An edge may come twice, for both ends.
  void AppendEdge(VyrEdge* edge, int side, int& index);
  // 1 counter-clockwise against the surface normal, -1 clockwise.
  void SetCCW(short sense);
  // Orders edges that leave in one direction by how they curve away.
  void SetCheckTangency();
  int Run() override;
  int GetNbEdges() const;
  void GetList(VyrRawCollint& order) const;
  void DumpObj(VyrKroOutput& output) const;

private:
  struct Entry {
    VyrEdge* edge;
    int end;
  };
  VyrSurface* surface_;
  std::vector<Entry> entries_;
  std::vector<int> order_;
  bool isClockwise_ = false, byCurvature_ = false;
};
