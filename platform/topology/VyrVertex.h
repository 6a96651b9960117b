#pragma once
#include "VyrCell.h"

// Cell of dimension 0. Its macro point holds its own point on each edge curve and surface; these may lie apart by the
// vertex's gap.
class VyrVertex : public VyrCell {
public:
  VYR_META_CLASS(VyrVertex, VyrCell)
  static constexpr int kTypeId = 0x8010005;
  VyrVertex(VyrGeoFactory* factory, VyrBody* maker);

  int GetTypeId() const override { return kTypeId; }
  int GetDimension() const override { return 0; }
  bool GetBoundingBox(VyrMathBox& box) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

  // Both have one macro point until either changes, so points come into it and leave it only by the operations below.
  void LieAs(const VyrCell& original) override;
  VyrPoint* GetPoint() const;
  void SetPoint(VyrPoint* point);
  VyrMathPoint GetMathPoint() const;
  bool HasPoint(const VyrPoint* point) const;
  // The point joins the vertex's macro point, which is made when there is none; also on a frozen vertex.
  void JoinPoint(VyrPoint* point);
  // The same for the end of an edge there: a vertex that awaits its shape will ask the edges that it has then.
  void JoinEndPoint(VyrPoint* point) {
    if (!AwaitsShape()) JoinPoint(point);
  }
  // Takes it out again, unless it is the only one or the end of another edge there.
  void WithdrawPoint(VyrPoint* point, const VyrEdge* edge);
  // The vertex's own point on the edge's curve, also when it only lies on the edge; null when there is none. On an edge
  // closed on the vertex 1 and 2 give the start, -1 the end.
  VyrPointOnEdgeCurve* GetPointOnEdge(const VyrEdge* edge, short side = 2) const;
  // Which point is the edge's end; it may lie on a curve that the edge gets only afterwards.
  void SetPointOnEdge(VyrEdge* edge, VyrPointOnEdgeCurve* point, short side);
  bool GetParamOnEdge(const VyrEdge* edge, VyrCrvParam& param, short side = 2) const;
  // 1 at the edge's start, -1 at its end, 2 for both or none.
  short GetSide(const VyrEdge* edge) const;
  // 2 when b goes on tangentially from a, 1 when not, 0 when it cannot be told. `measured` is the angle between the two
  // directions that leave the vertex. `side` is 1 when one edge ends here and the other starts, else -1.
  int GetContinuity(VyrEdge* a, VyrEdge* b, double angle = 0.0087266463, double* measured = nullptr,
                    int* side = nullptr) const;
  // Null when the vertex is not in it. The caller deletes it.
  VyrVertexIterator* CreateRadialIterator(VyrTopology* within, VyrTopData* data);

protected:
  void TakeShape(VyrGeoFactory& factory, VyrFlatShapes& shapes) override;
};
