#pragma once
#include <optional>
#include <unordered_set>
#include <vector>

#include "VyrCrvLimits.h"
#include "VyrHybCell.h"
#include "VyrHybVertex.h"

class VyrHybFace;

// Stretch of an edge curve between two vertices, with the faces that it bounds. Two edges whose curves run together
// merge over their common part: the new edge bounds the faces of both, and what is left of the old ones stays beside
// it.
class VyrHybEdge : public VyrHybCell {
public:
  VYR_META_CLASS(VyrHybEdge, VyrHybCell)
  enum Status { kUnknownEdge, kMerged, kBorderEdge, kDegeneratedEdge, kDegeneratedEdgeButKeep, kInactiveByLocalJoin };

  VyrHybEdge(VyrHybAssembleShell* owner, VyrEdge* edge);
  VyrHybEdge(VyrHybAssembleShell* owner, VyrEdgeCurve* curve, VyrHybVertex* vertex1, VyrHybVertex* vertex2,
             short orientation, VyrPoint* point1, VyrPoint* point2);
  // What a cut left of an edge, or an edge on a new curve. Its vertices merge when they are one place.
  VyrHybEdge(VyrHybAssembleShell* owner, VyrEdgeCurve* curve, VyrHybVertex* vertex1, VyrHybVertex* vertex2,
             short orientation, VyrHybEdge* old);
  ~VyrHybEdge() override;

  void Discard(short notify) override;
  void DetachAttribute() override;
  void Dump() override;
  short AddBody(VyrBody* body) override;
  int GetType() const override { return 1; }
  int GetAttributeKey() const override { return GetKey(); }
  static VyrHybEdge* GetHybEdge(const VyrCell* cell);
  static int GetKey();

  // ---- Status
  int GetEdgeStatus() const { return status_; }
  void SetEdgeStatus(int status) { status_ = status; }
  // Neither merged nor left out of a local join.
  bool IsActive() const { return status_ != kMerged && status_ != kInactiveByLocalJoin; }
  bool IsDegenerated() const { return status_ == kDegeneratedEdge || status_ == kDegeneratedEdgeButKeep; }
  bool IsMadeByMerge() const { return merged_; }
  void SetMadeByMerge() { merged_ = true; }
  bool IsLongerThanResolution() const;
  bool IsLongerThanTolerance(double tolerance) const;
  bool IsLongEnough() const;
  void SetDegenerateStatus();
  // Number of places in faces that descend from this edge.
  void CountDescendant(int step);
  // A second visit mark, for walks along borders.
  bool IsEdgeMarked() const { return edgeMark_ == currentEdgeMark; }
  void MarkEdge() { edgeMark_ = currentEdgeMark; }
  static void NewEdgeMark() { ++currentEdgeMark; }

  // ---- Vertices
  VyrHybVertex* GetVertex1() const { return vertices_[0]; }
  VyrHybVertex* GetVertex2() const { return vertices_[1]; }
  bool IsClosed() const { return vertices_[0] == vertices_[1]; }
  // Throws for a vertex that is no end.
  VyrHybVertex* OtherVertex(const VyrHybVertex* vertex) const;
  VyrHybVertex* HasCommonVertex(const VyrHybEdge* other) const;
  void VertexChanged(VyrHybVertex* old, VyrHybVertex* now);
  void VertexDeleted(const VyrHybVertex* vertex);

  // ---- Curve
  VyrEdgeCurve* GetEdgeCurve(short* orientation = nullptr) const;
  // The stored one; throws for a vertex that is no end.
  VyrPoint* GetPointOnEdgeCurve(const VyrHybVertex* vertex, VyrMathPoint* coordinates = nullptr) const;
  // The stored point of an end (1 or 2), else that of its vertex.
  VyrPoint* GetEndPoint(int end) const;
  void SetEndPoint(int end, VyrPoint* point) { points_[end - 1] = point; }
  // On the edge curve.
  bool GetEndParam(int end, VyrCrvParam& param) const;
  VyrCrvLimits GetLimits() const;
  const VyrMathBox* GetBox();

  // ---- Faces
  const std::vector<VyrHybFace*>& GetFaces() const { return faces_; }
  int GetNbFaces() const { return static_cast<int>(faces_.size()); }
  // From 1; null outside.
  VyrHybFace* GetFace(int i, VyrPCurve** pcurve = nullptr) const;
  VyrHybFace* NextFace(const VyrHybFace* face) const;
  bool BoundsFace(const VyrHybFace* face) const;
  // -1 for a missing edge.
  int HasCommonFace(const VyrHybEdge* other) const;
  VyrPCurve* GetPCurve(const VyrHybFace* face) const;
  void AddFace(VyrHybFace* face, VyrPCurve* pcurve);
  // 1 when none is left.
  int RemoveFace(VyrHybFace* face);
  // In degrees: 0 smooth, 180 folded.
  double GetAngleBetweenFaces();

  // ---- Merging
  // The curve of two edges over the stretch where they run together, with that stretch on each edge's own curve.
  struct Common {
    VyrEdgeCurve* curve = nullptr;
    VyrCrvLimits limits[2];
    explicit operator bool() const { return curve != nullptr; }
  };
  // Each pair is tried once.
  static Common Merge(VyrHybEdge* e0, VyrHybEdge* e1);
  static Common MakeMergedEdgeCurve(VyrHybEdge* e0, VyrHybEdge* e1, double tolerance = -1);
  // Edge curves that carry a gap already: they also merge when their p-curves on two faces run together.
  static Common MakeMergedEdgeCurveOnFaces(VyrHybEdge* e0, VyrHybEdge* e1);
  static VyrHybEdge* MergeWith(VyrHybEdge* e0, VyrHybEdge* e1, bool acceptDegenerate);
  static VyrHybEdge* MergeEdges(VyrHybEdge* e0, VyrHybEdge* e1, const Common& common, bool acceptDegenerate);

  // ---- Result
  VyrEdge* GetResultCell();
  VyrPointOnEdgeCurve* GetResultPoint(int end);

private:
  friend class VyrHybVertex;  // writes numbers
  class Meeting;

  void Init(VyrEdgeCurve* curve, VyrHybVertex* vertex1, VyrHybVertex* vertex2, short orientation, VyrPoint* point1,
            VyrPoint* point2);
  bool AreEndsApart(double distance) const { return !IsClosed() && vertices_[0]->IsApartFrom(*vertices_[1], distance); }
  double GetRoughLength() const;
  static void TestAngleCriteria(VyrHybFace* f1, VyrHybFace* f2, VyrHybEdge* e1, VyrHybEdge* e2, VyrEdgeCurve* curve);
  static void RejectAutoIntersectFace(VyrHybFace* face);
  // Of the edge along a curve that contains its own.
  short GetSenseIn(const VyrEdgeCurve* curve) const;

  static unsigned int currentEdgeMark;

  int status_ = kUnknownEdge;
  std::optional<VyrMathBox> box_;
  std::unordered_set<const VyrHybEdge*> tried_;
  bool merged_ = false;
  int ancestorCount_ = 0;
  VyrHybVertex* vertices_[2] = {nullptr, nullptr};
  std::vector<VyrHybFace*> faces_;
  std::vector<VyrPCurve*> pcurves_;
  VyrRef<VyrEdgeCurve> curve_;
  short orientation_ = 1;
  VyrPoint* points_[2] = {nullptr, nullptr};
  std::optional<double> angle_;
  unsigned int edgeMark_ = 0;
};
