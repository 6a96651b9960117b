/*
 * Declares the plane surface, which keeps its whole shape in one mathematical plane and answers
 * evaluation, projection and comparison from it. Its limits start at their widest, so growing them
 * has nothing to compute.
 */
#pragma once
#include "VyrMathPlane.h"
#include "VyrSurface.h"

// Plane; parameters are lengths along its two directions. Not a canonical surface by type.
class VyrPlane : public VyrSurface {
public:
  VYR_META_CLASS(VyrPlane, VyrSurface)
  // Reaches beyond every point of the model.
  VyrPlane(VyrGeoFactory* factory, const VyrMathPlane& plane);
  static constexpr int kTypeId = 0x6090004;
  int GetTypeId() const override { return kTypeId; }

  // This and the two getters below return references into the surface, so they must not outlive
  // it.
  const VyrMathPlane& GetMathPlane() const { return plane_; }
  const VyrMathPoint& GetOrigin() const { return plane_.GetOrigin(); }
  const VyrMathDirection& GetNormal() const { return plane_.GetNormal(); }

  void EvalAt(double u, double v, int order, VyrSurDerivatives& result) const override;
  int GetParam(const VyrMathPoint& point, VyrSurParam& param) const override;
  VyrMathCurve* CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  // The wanted limits are ignored: the answer is the maximum whatever is asked for.
  VyrSurLimits Grow(const VyrSurLimits&) override { return GetMaxLimits(); }
  void AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const override;
  bool IsSameShape(const VyrSurface& other, const VyrMathTransformation& move,
                   VyrMathTransformation2D* paramMap) const override;

private:
  VyrMathPlane plane_;
};
