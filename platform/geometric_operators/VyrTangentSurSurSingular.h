#pragma once
#include "VyrGeoOperator.h"
#include "VyrSurParam.h"

// Directions in which the intersection of two surfaces leaves a point where they touch: none for an isolated contact,
// one for a contact line, two where branches cross.
class VyrTangentSurSurSingular : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrTangentSurSurSingular, VyrGeoOperator)
  VyrTangentSurSurSingular(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                           const VyrSurParam& at1, VyrSurface* s2, const VyrSurParam& at2);

  void SetAngularTolerance(double angle);
  // Off: two directions within the angular tolerance count as one.
  void KeepDuplicates(bool on);
  int Run() override;
  int GetNumberOfTangents();
  // The i-th direction is a Su + b Sv of the first surface.
  void GetTangent(int i, double& a, double& b);
};

VyrTangentSurSurSingular* VyrCreateTangentSurSurSingular(VyrGeoFactory* factory,
                                                         VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                                                         const VyrSurParam& at1, VyrSurface* s2,
                                                         const VyrSurParam& at2);
