#pragma once
#include "VyrCell.h"
#include "VyrTopSharpness.h"

// Cell of dimension 1: a piece of an edge curve between two vertices. Ends, parameters and tangents are given in the
// edge's own sense, not in that of its curve or wire.
class VyrEdge : public VyrCell {
public:
  VYR_META_CLASS(VyrEdge, VyrCell)
  static constexpr int kTypeId = 0x8011005;
  VyrEdge(VyrGeoFactory* factory, VyrBody* maker);

  int GetTypeId() const override { return kTypeId; }
  int GetDimension() const override { return 1; }
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;
  // Gives ends without a point on the curve the place of their vertex, and settles the orientation.
  void Completed(int check = 0, const char* label = "", VyrTopData* data = nullptr) override;
  // Ends on the curve and among the points of their vertices, limits as the orientation says.
  bool HasSoundEnds() const;
  bool GetBoundingBox(VyrMathBox& box) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

  void GetVertices(VyrVertex*& start, VyrVertex*& end) const;
  VyrVertex* GetStartVertex() const;
  VyrVertex* GetEndVertex() const;
  // Side 1 start, -1 end, else the first free end. The vertex there gives way; without a point the edge keeps its own,
  // which joins the new vertex's points.
  void SetVertex(VyrVertex* vertex, short side, VyrPointOnEdgeCurve* point = nullptr);
  void RemoveVertex(VyrVertex* vertex, short side = 2);
  void SetEndPoint(short side, VyrPointOnEdgeCurve* point);
  // Puts the edge's own points among those of its vertices.
  void GiveEndPoints() const;
  // The edge's own points on its curve; they stay when a vertex is replaced.
  void GetEndPoints(VyrPointOnEdgeCurve*& start, VyrPointOnEdgeCurve*& end) const;
  // On the edge's curve: the start is the greater one when the edge runs against it.
  void GetEndParams(VyrCrvParam& start, VyrCrvParam& end) const;
  VyrCrvLimits GetLimits() const;
  double GetLength() const;
  // Unit tangent; false where it vanishes.
  bool GetTangent(const VyrCrvParam& at, VyrMathVector& tangent) const;

  VyrEdgeCurve* GetCurve(short* orientation = nullptr) const;
  // Has a straight curve.
  bool IsStraight() const;
  // That of its curve.
  double GetGap() const;
  // Vertices and faces stay linked; without end points the present ones stay.
  void SetCurve(VyrEdgeCurve* curve, short orientation, VyrPointOnEdgeCurve* start = nullptr,
                VyrPointOnEdgeCurve* end = nullptr);
  void LieAs(const VyrCell& original) override;
  // A further representation of the edge, between two points, before any face uses it.
  void AddPCurve(VyrPCurve* pcurve, short orientation, VyrPointOnEdgeCurve* start = nullptr,
                 VyrPointOnEdgeCurve* end = nullptr);
  // Makes a curve along the edge a member of the edge's curve, unless it is one.
  void TakeMember(VyrCurve* curve);

  // 1 when the face lies to the left, seen from the tip of its oriented normal, -1 to the right, 2 for a seam or an
  // edge inside, 0 when it does not bound the face.
  short GetSideInFace(const VyrFace* face) const;
  // The sense is -1 when the p-curve runs against the edge; the parameters are those of the edge's ends on it.
  VyrPCurve* GetPCurve(const VyrFace* face, short side = 2, short* sense = nullptr, VyrCrvParam* start = nullptr,
                       VyrCrvParam* end = nullptr) const;
  // For its use in a loop of the face, which needs no search.
  VyrPCurve* GetPCurve(const VyrFace& face, const VyrUse& use, short* sense, VyrCrvParam* start,
                       VyrCrvParam* end) const;
  // Side -2 finds the use too, after the edge was turned on its curve. The points follow the curve's sense.
  void SetPCurve(VyrFace* face, VyrPCurve* pcurve, short side = 2, VyrPointOnEdgeCurve* first = nullptr,
                 VyrPointOnEdgeCurve* second = nullptr);
  // Angle between two faces at one place: 0 tangent, pi folded.
  double EvalSharpness(VyrTopData* data, const VyrCrvParam& at, VyrFace* first, VyrFace* second,
                       VyrTopSharpness* sharpness = nullptr, double tolerance = 0.0087266463) const;
  // Over the whole edge; a stored value is answered first.
  VyrTopSharpness GetSharpness(VyrTopData* data, VyrFace* first, VyrFace* second, VyrShell* shell = nullptr,
                               double tolerance = 0.0087266463) const;
  void SetStoredSharpness(const VyrTopSharpness& sharpness);
  VyrTopSharpness GetStoredSharpness() const { return {storedSharpness_, storedConvexity_, storedOrientation_}; }
  // By the stored value, so false without one. GetSharpness measures.
  bool IsSmooth() const;

protected:
  void LeaveModel() override;
  void TakeShape(VyrGeoFactory& factory, VyrFlatShapes& shapes) override;

private:
  const VyrUse* GetEnd(short side) const;
  bool ReadEndParam(short side, VyrCrvParam& param) const;
  void WithdrawEndPoint(const VyrUse& end) const;
  // The use in a loop of the face with that sense, else the first one.
  VyrUse* GetUseIn(const VyrFace* face, short side) const;
  VyrPCurve* FindPCurve(const VyrFace& face, short side) const;
  bool FindWayInto(const VyrFace& face, const VyrCrvParam& at, short side, VyrMathVector& into,
                   VyrMathVector& normal) const;
  bool HasFaceBeside(const VyrPCurve& pcurve, const VyrFace& face, short side) const;

  // In the byte that the cell leaves.
  signed char storedSharpness_ : 3 = 0, storedConvexity_ : 2 = 0, storedOrientation_ : 2 = 0;
  VyrPointOnEdgeCurve* endPoints_[2] = {nullptr, nullptr};
};
