#pragma once
#include "VyrGeoSolutions.h"
#include "VyrSurLimits.h"

// Intersection curves of two surfaces, every branch once: closed loops too, cut only where branches cross. Isolated
// contacts are its places. Each curve comes as an edge curve with one p-curve on each surface.
class VyrIntersectionSurSur : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrIntersectionSurSur, VyrGeoSolutions)

  // Keeps the curves inside both rectangles. Without it the surfaces' own limits hold.
  void HoldDomain(const VyrSurLimits& on1, const VyrSurLimits& on2);
  int Run() override;
  // The present curve, made in the factory when first asked for; the caller removes what it does not use.
  VyrEdgeCurve* GetEdgeCurve();

protected:
  VyrIntersectionSurSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                        VyrSurface* s2);
};
