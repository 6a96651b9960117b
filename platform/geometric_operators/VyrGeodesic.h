#pragma once
#include "VyrGeoOperator.h"
#include "VyrMathVector.h"
#include "VyrSkillValue.h"
#include "VyrSurLimits.h"
#include "VyrSurParam.h"

// Geodesic of one surface from a parameter and a direction. It stops exactly on its length or on the border of the
// limits; a seam inside them is crossed as one curve.
class VyrGeodesic : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrGeodesic, VyrGeoOperator)
  VyrGeodesic(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* surface,
              const VyrSurParam& start, const VyrMathVector& direction, double length, double tolerance);
  void SetLimits(const VyrSurLimits& limits);
  void SetSafeLastStep(int on);
  int Run() override;
  void GetPCurves(VyrListPtr<VyrPCurve>& curves);
  // First code 1: doubtful precision, else 0.
  const VyrRawCollint& GetResultCodes();
};

// The direction is one in space; tolerance -1 is the default one.
VyrGeodesic* CreateGeodesicPointDir(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                    VyrSurface* surface, const VyrSurParam& start, const VyrMathVector& direction,
                                    double length, double tolerance, VyrSkillValue skill = VyrSkillAdvanced);
