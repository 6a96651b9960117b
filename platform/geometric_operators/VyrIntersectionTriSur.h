#pragma once
#include "VyrGeoSolutions.h"
#include "VyrSkillValue.h"

// All isolated points common to three surfaces, without a start. A point on the seam of a closed surface counts once
// for each side of the seam.
class VyrIntersectionTriSur : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrIntersectionTriSur, VyrGeoSolutions)
  VyrIntersectionTriSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1, VyrSurface* s2,
                        VyrSurface* s3);

private:
  void Solve() override;
  void CutBy(int third, int a, int b, VyrEdgeCurve* section);
  void AddPlace(double* x);
};

VyrIntersectionTriSur* VyrCreateIntersectionTriSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                   VyrSurface* s1, VyrSurface* s2, VyrSurface* s3,
                                                   VyrSkillValue skill = VyrSkillAdvanced);
