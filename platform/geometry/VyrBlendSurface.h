#pragma once
#include "VyrBlendData.h"
#include "VyrSurface.h"

// Common part of fillet and chamfer surfaces: a cylinder, torus, plane or NURBS surface that remembers what it blends.
// It is evaluated through that shape and has its parameters, and limits of its own. What it remembers stays in the
// model as long as it.
class VyrBlendSurface : public VyrSurface {
public:
  VYR_META_CLASS(VyrBlendSurface, VyrSurface)

  // Side 0 or 1; null where it rolls on an edge.
  VyrSurface* GetSupportSurface(int side, int& code) const;
  // The support surface, or the edge curve that the side rolls on.
  VyrGeometry* GetSupportGeometry(int side) const { return side == 0 || side == 1 ? data_.supports[side] : nullptr; }

  void EvalAt(double u, double v, int order, VyrSurDerivatives& result) const override {
    shape_->EvalAt(u, v, order, result);
  }
  bool EvalNormal(const VyrSurParam& at, VyrMathVector& normal) const override {
    return shape_->EvalNormal(at, normal);
  }
  double GetPeriod(int direction) const override { return shape_->GetPeriod(direction); }
  void GetBreaks(int direction, double low, double high, std::vector<double>& breaks) const override {
    shape_->GetBreaks(direction, low, high, breaks);
  }
  bool GetNbArcs(int& arcsU, int& arcsV) const override { return shape_->GetNbArcs(arcsU, arcsV); }
  int GetParam(const VyrMathPoint& point, VyrSurParam& param) const override;
  VyrSurface* GetBasicSurface() const override;
  VyrMathCurve* CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const override {
    return shape_->CreateIsoCurve(at, kind);
  }
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;

protected:
  VyrBlendSurface(VyrGeoFactory* factory, VyrSurface* shape, const VyrBlendData& data);
  VyrSurLimits Grow(const VyrSurLimits& wanted) override;
  void AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const override;
  bool IsSameShape(const VyrSurface& other, const VyrMathTransformation& move,
                   VyrMathTransformation2D* paramMap) const override;
  // What it remembers, in terms of the images of a copy.
  VyrBlendData CopyData(VyrCloneManager& manager) const;

  VyrSurface* shape_;
  VyrBlendData data_;
};
