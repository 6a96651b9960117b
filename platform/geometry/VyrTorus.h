#pragma once
#include "VyrCanonicalSurface.h"

// U is the angle times the major radius, V the angle times the minor one, 0 on the outer equator.
class VyrTorus : public VyrCanonicalSurface {
public:
  VYR_META_CLASS(VyrTorus, VyrCanonicalSurface)
  VyrTorus(VyrGeoFactory* factory, const VyrMathAxis& axis, double major, double minor, double uStart, double uEnd,
           double vStart, double vEnd);
  int GetTypeId() const override { return 0x6054005; }

  double GetMajorRadius() const { return uScale_; }
  double GetMinorRadius() const { return vScale_; }

  VyrMathCurve* CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  void EvalMeridian(double v, int order, Meridian& result) const override;
  Foot FindFoot(double radius, double height, double& v) const override;
  void GetMeridianRange(double a, double b, double lowV, double highV, double& low, double& high) const override;
  bool IsSameShape(const VyrSurface& other, const VyrMathTransformation& move,
                   VyrMathTransformation2D& paramMap) const override;
};
