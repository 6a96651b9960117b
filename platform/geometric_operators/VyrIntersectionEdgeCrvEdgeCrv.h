#pragma once
#include "VyrIntersectionCrvCrv.h"

// Common points and stretches of two edge curves between two points on each.
class VyrIntersectionEdgeCrvEdgeCrv : public VyrIntersectionCrvCrv {
public:
  VYR_META_CLASS(VyrIntersectionEdgeCrvEdgeCrv, VyrIntersectionCrvCrv)
  VyrIntersectionEdgeCrvEdgeCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrEdgeCurve* a,
                                VyrPointOnEdgeCurve* a1, VyrPointOnEdgeCurve* a2, VyrEdgeCurve* b,
                                VyrPointOnEdgeCurve* b1, VyrPointOnEdgeCurve* b2);
  // The present place on either curve: a new point in the factory, the caller's.
  VyrPointOnEdgeCurve* GetPointOnEdgeCurve(int which);
  // On the present stretch: the pair where the curves are closest, and the first pair. New points, null without a
  // stretch.
  void GetBestConfusionPoint(VyrPointOnEdgeCurve*& a, VyrPointOnEdgeCurve*& b);
  void GetFirstConfusionPoint(VyrPointOnEdgeCurve*& a, VyrPointOnEdgeCurve*& b);

private:
  VyrPointOnEdgeCurve* MakePoint(const Place& place, int which);
};
