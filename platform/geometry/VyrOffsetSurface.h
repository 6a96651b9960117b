#pragma once
#include "VyrSurface.h"

// Every point of a reference surface moved along its normal. Parameters are those of the reference surface, which grows
// with this one.
class VyrOffsetSurface : public VyrSurface {
public:
  VYR_META_CLASS(VyrOffsetSurface, VyrSurface)
  VyrOffsetSurface(VyrGeoFactory* factory, VyrSurface* reference, double offset);
  static constexpr int kTypeId = 0x6040004;
  int GetTypeId() const override { return kTypeId; }

  // Signed, along the reference surface's normal.
  double GetOffset() const { return offset_; }
  VyrSurface* GetReferenceSurface() const { return reference_; }
  // What any surface is offset from, through all steps, and by how much in all: the surface itself and 0 for others.
  static const VyrSurface* GetOrigin(const VyrSurface* surface, double& offset);

  void EvalAt(double u, double v, int order, VyrSurDerivatives& result) const override;
  bool EvalNormal(const VyrSurParam& at, VyrMathVector& normal) const override;
  double GetPeriod(int direction) const override { return reference_->GetPeriod(direction); }
  void GetBreaks(int direction, double low, double high, std::vector<double>& breaks) const override;
  bool GetNbArcs(int& arcsU, int& arcsV) const override { return reference_->GetNbArcs(arcsU, arcsV); }
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  VyrSurLimits Grow(const VyrSurLimits& wanted) override;
  void AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const override;
  bool IsSameShape(const VyrSurface& other, const VyrMathTransformation& move,
                   VyrMathTransformation2D* paramMap) const override;

private:
  VyrSurParam GetPlaceBeside(double u, double v) const;
  void EvalPole(double u, double v, int order, VyrSurDerivatives& result) const;

  VyrSurface* reference_;
  double offset_;
};
