#pragma once
#include <array>

#include "VyrFlatNet.h"
#include "VyrGeometry.h"

// Makes the points, curves and planes of a new polyhedral body, each when its cell is first asked for it: an operation
// on a large body asks few of them. They count as made with the body, and belong to their cells. Until then the cells
// rest on this, and it goes with the last of them that waits.
class VyrFlatShapes : public VyrGeometry {
public:
  VYR_META_CLASS(VyrFlatShapes, VyrGeometry)
  // The cells of each dimension have been made one after the other in the order of the net, from these tags on.
  VyrFlatShapes(VyrGeoFactory* factory, VyrFlatNet net, const std::array<unsigned int, 3>& firstCells);
  int GetTypeId() const override { return 0; }
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;

  // Where tags wait for the shape of a cell.
  unsigned int GetFirstTagFor(const VyrCell& cell) const;
  struct Segment {
    VyrEdgeCurve* curve;
    VyrPointOnEdgeCurve* ends[2];
  };
  Segment MakeSegment(VyrGeoFactory& factory, const VyrEdge& edge);
  VyrPlane* NeedPlane(const VyrFace& face);
  // From the ends of the edges there. Without any it is a free point.
  VyrMacroPoint* MakePoint(VyrGeoFactory& factory, const VyrVertex& vertex, const VyrListPtrVyrPoint& ends) const;
  // Where that point is.
  VyrMathPoint GetPlace(const VyrVertex& vertex) const;

private:
  VyrPlane* NeedPlane(int piece);
  int GetNumber(const VyrCell& cell) const;

  const VyrFlatNet net_;
  std::vector<VyrMathPoint> places_;  // of the vertices: the ends of the first edges there
  std::vector<VyrPlane*> planes_;     // made so far, in the places of their first pieces
  const std::array<unsigned int, 3> firstCells_;
  const unsigned int firstPlane_, firstPoint_, firstCurve_;
};
