#pragma once
#include "VyrGeoOperator.h"
#include "VyrInitialPoint3Sur.h"
#include "VyrMathPoint.h"
#include "VyrSkillValue.h"

// From three parameters whose points are a gap apart to the common point of three surfaces nearest to them. Does not
// throw on tangent or parallel surfaces: the diagnostic tells.
class VyrHomotopy3Sur : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrHomotopy3Sur, VyrGeoOperator)
  VyrHomotopy3Sur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1, VyrSurface* s2,
                  VyrSurface* s3, const VyrInitialPoint3Sur& start);
  int Run() override;
  // 0 converged, 1 points closer than the resolution but no exact common one, 2 no common point, or none on this side
  // of a sphere's pole.
  int GetDiagnostic() const override { return diagnostic_; }
  // From 1 to 3; readable after every diagnostic.
  VyrSurParam GetSurParam(int i);
  VyrMathPoint GetMathPoint(int i);

private:
  VyrSurface* surfaces_[3];
  VyrInitialPoint3Sur start_;
  VyrSurParam found_[3];
  int diagnostic_ = 0;
  bool done_ = false;
};

VyrHomotopy3Sur* CreateHomotopy3Sur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                                    int unused1, int unused2, VyrSurface* s2, int unused3, int unused4, VyrSurface* s3,
                                    int unused5, int unused6, VyrInitialPoint3Sur& start,
                                    VyrSkillValue skill = VyrSkillAdvanced);
