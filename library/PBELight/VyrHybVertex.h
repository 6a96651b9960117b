#pragma once
#include <optional>
#include <vector>

#include "VyrHybCell.h"
#include "VyrMathPoint.h"

class VyrHybEdge;

// Place where edges meet. Its macro point gathers the points that the join decided to be one; a vertex that absorbs
// another takes over its points and its edges.
class VyrHybVertex : public VyrHybCell {
public:
  VYR_META_CLASS(VyrHybVertex, VyrHybCell)
  // Without a vertex it starts on the given point, which may be null.
  VyrHybVertex(VyrHybAssembleShell* owner, VyrVertex* vertex, VyrPoint* point = nullptr);
  ~VyrHybVertex() override;

  void Discard(short notify) override;
  void DetachAttribute() override;
  void Dump() override;
  int GetType() const override { return 0; }
  int GetAttributeKey() const override { return GetKey(); }
  // Makes the vertex of the result and binds it to that edge's cell.
  virtual void BuildResultCell(VyrHybEdge* edge);

  // Of a cell, or of the point of a vertex.
  static VyrHybVertex* GetHybVertex(const VyrGeometry* object);
  static int GetKey();

  const std::vector<VyrHybEdge*>& GetEdges() const { return edges_; }
  void AddEdge(VyrHybEdge* edge);
  // True when none is left.
  bool RemoveEdge(VyrHybEdge* edge);
  void AddPoint(VyrPoint* point);

  const VyrMathPoint& GetCoordinates();
  // The vertex's point on the curve of an edge that ends here, null when it has none.
  VyrPoint* GetPointOnEdgeCurve(const VyrHybEdge* edge, VyrMathPoint* coordinates = nullptr) const;
  VyrPoint* FindPointOn(const VyrEdgeCurve* curve) const;
  bool GetParamOnPCurve(const VyrHybEdge* edge, const VyrPCurve* pcurve, VyrCrvParam& param) const;

  // None of the points of one lies nearer to one of the other.
  bool IsApartFrom(const VyrHybVertex& other, double distance) const;
  // Within the tolerance, or within ten when the edges come closer than the vertices.
  bool IsCloseTo(VyrHybVertex* other, double tolerance);
  // Absorbs the other one: 0 not done, 1 done, 2 done and edges between the two are gone. Unless forced the two must be
  // close, and an edge between them that is long enough forbids it.
  int MergeVertices(VyrHybVertex* other, short force);
  // Next free edge along the border, and the vertex from which it leaves.
  VyrHybEdge* FollowBorder(VyrHybEdge* start, VyrHybVertex*& from);

private:
  bool IsKept(VyrHybEdge* edge, short force) const;
  void ReportDeletion(const VyrHybEdge* edge) const;
  void RemoveMacroPoint();

  std::vector<VyrHybEdge*> edges_;
  VyrRef<VyrMacroPoint> macroPoint_;
  VyrMacroPoint* initialPoint_ = nullptr;
  std::optional<VyrMathPoint> coordinates_;
};
