#pragma once
#include <vector>

#include "VyrGeoOperator.h"
#include "VyrMathVector2D.h"
#include "VyrSurParam.h"

// Directions in which the intersection of two surfaces leaves a point where they touch: none for an isolated contact,
// one for a contact line, two where branches cross.
class VyrTangentSurSurSingular : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrTangentSurSurSingular, VyrGeoOperator)
  VyrTangentSurSurSingular(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                           const VyrSurParam& at1, VyrSurface* s2, const VyrSurParam& at2);

  // Two directions that differ by less are those of one contact line.
  void SetAngularTolerance(double angle);
  // On: both directions are answered all the same.
  void KeepDuplicates(bool on);
  int Run() override;
  int GetNumberOfTangents();
  // The i-th direction is a Su + b Sv of the first surface.
  void GetTangent(int i, double& a, double& b);

private:
  VyrSurface *s1_, *s2_;
  VyrSurParam at1_, at2_;
  double angle_;
  bool keepsDuplicates_ = false, done_ = false;
  std::vector<VyrMathVector2D> tangents_;
};

VyrTangentSurSurSingular* VyrCreateTangentSurSurSingular(VyrGeoFactory* factory,
                                                         VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                                                         const VyrSurParam& at1, VyrSurface* s2,
                                                         const VyrSurParam& at2);
