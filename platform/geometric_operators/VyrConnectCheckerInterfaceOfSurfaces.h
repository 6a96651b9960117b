#pragma once
#include <memory>

#include "VyrGeoOperator.h"
#include "VyrSurLimits.h"

// Splits the gap between two faces along an edge into a part in the tangent plane and a part along the normal.
class VyrConnectCheckerInterfaceOfSurfaces : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrConnectCheckerInterfaceOfSurfaces, VyrGeoOperator)
  VyrConnectCheckerInterfaceOfSurfaces(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                       VyrEdgeCurve* curve, VyrSurface* s1, VyrSurface* s2, const VyrSurLimits& l1,
                                       const VyrSurLimits& l2, VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end,
                                       VyrPCurve* p1, VyrPCurve* p2, short side1, short side2, bool smooth);
  ~VyrConnectCheckerInterfaceOfSurfaces() override;
  // Dense enough to find the largest gap; asked before the run.
  void SetOptimalSamplingMode();
  int Run() override;
  // Gaps along the surfaces, signed across the edge. 0: over all, for a smooth edge; 1 or 2: one p-curve, for a sharp
  // one.
  double GetMaxTgtGap(int pcurve = 0);
  double GetMinTgtGap(int pcurve = 0);
  // Largest gap along the normal.
  double GetMaxNoGap(int pcurve = 0);
  // Distance between the faces' own end points at either end.
  void GetSnapping(double& start, double& end);

private:
  struct Data;
  std::unique_ptr<Data> data_;
};

VyrConnectCheckerInterfaceOfSurfaces* VyrCreateConnectChecker(
    VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrEdgeCurve* curve, VyrSurface* s1,
    VyrSurface* s2, const VyrSurLimits& l1, const VyrSurLimits& l2, VyrPointOnEdgeCurve* start,
    VyrPointOnEdgeCurve* end, VyrPCurve* p1, VyrPCurve* p2, short side1, short side2, bool smooth);
