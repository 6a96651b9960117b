#pragma once
#include "VyrFewList.h"
#include "VyrPoint.h"

// Geometry of a vertex: one point for each curve or surface that it lies on. Members keep their own positions, the
// first one tells where the vertex is, and their spread is the vertex's gap. A point may belong to several macro
// points.
class VyrMacroPoint : public VyrPoint {
public:
  VYR_META_CLASS(VyrMacroPoint, VyrPoint)
  explicit VyrMacroPoint(VyrGeoFactory* factory, const VyrListPtrVyrPoint& points = {});
  // Of the points that make up another one in the same factory.
  explicit VyrMacroPoint(const VyrPoint& point);
  static constexpr int kTypeId = 0x4200003;
  int GetTypeId() const override { return kTypeId; }

  // Nothing moves; a point already there changes nothing.
  void AddPoint(VyrPoint* point);
  // The point itself and the others stay.
  void RemovePoint(VyrPoint* point);
  bool IsContaining(const VyrPoint* point) const;
  // Member on that curve, edge curve or surface, the next one after `previous`. Points made on it come first, then
  // those whose curve belongs to it. Null when there is none.
  VyrPoint* GetPointOn(const VyrGeometry* support, VyrPoint* previous = nullptr) const;

  // Throws when there is no member.
  VyrMathPoint GetMathPoint() const override;
  int GetNbPoints() const override { return static_cast<int>(points_.size()); }
  VyrPoint* GetPoint(int index) const override {
    return index >= 1 && index <= GetNbPoints() ? points_[index - 1] : nullptr;
  }
  bool GetCrvParamOn(const VyrCurve* curve, VyrCrvParam& param) const override;
  bool GetSurParamOn(const VyrSurface* surface, VyrSurParam& param) const override;
  bool GetBoundingBox(VyrMathBox& box) const override;
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

private:
  VyrFewList<VyrPoint*, 4> points_;  // as many as edges meet, mostly
};
