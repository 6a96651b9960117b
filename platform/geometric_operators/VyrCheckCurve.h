#pragma once
#include <memory>

#include "VyrCrvLimits.h"
#include "VyrGeoOperator.h"

// Looks for flaws of a curve, mostly an edge curve: gathered curves that lie apart, jumps, places where a curve turns
// back or stops. Nothing is reported on a sound curve.
class VyrCheckCurve : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrCheckCurve, VyrGeoOperator)
  VyrCheckCurve(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve);
  ~VyrCheckCurve() override;
  void SetLimits(const VyrCrvLimits& limits);
  // In either order.
  void SetEdgeCurveLimits(VyrPointOnEdgeCurve* a, VyrPointOnEdgeCurve* b);
  // No warnings.
  void SetOnlyErrors();
  // False: the distance between the gathered curves is not looked at.
  void SetCheckEdgeGap(bool on);
  int Run() override;
  int GetNumberOfErrors();
  int GetNumberOfWarnings();
  // Appends the errors, which stay the checker's, and answers their number. Number 17 of VyrGeoObIntError: the curve
  // turns back or stops.
  int GetCheckResult(VyrListPtr<VyrError>& errors);

  void setOnlyTangentDiagnostic();
  // Non-zero when the two surfaces that carry the edge curve touch tangentially along it. Runs by itself.
  int GetTangentDiagnostic(int& flag, VyrSurface*& s1, VyrSurface*& s2);

private:
  struct Data;
  std::unique_ptr<Data> data_;
};

VyrCheckCurve* VyrCreateCheckCurve(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve);
