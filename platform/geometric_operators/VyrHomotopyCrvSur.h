#pragma once
#include "VyrCrvParam.h"
#include "VyrGeoOperator.h"
#include "VyrSkillValue.h"

// Prolongs a curve in place until it meets a surface.
class VyrHomotopyCrvSur : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrHomotopyCrvSur, VyrGeoOperator)
  // Direction -1 prolongs at the low end, 1 at the high one.
  VyrHomotopyCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* surface,
                    VyrCurve* curve, const VyrCrvParam& from, int direction);
  int Run() override;
  // 0 done; a sum of 1 (surface not reached), 4 (the curve closed on itself) and 16 (it cannot be prolonged).
  int GetDiagnostic() const override { return diagnostic_; }
  void GetResultParam(VyrCrvParam& param) { param = result_; }
  // Where the curve closed.
  void GetClosureParams(VyrCrvParam& low, VyrCrvParam& high);

private:
  bool FindMeeting(double from, double to);

  VyrSurface* surface_;
  VyrCurve* curve_;
  VyrCrvParam from_, result_, closureLow_, closureHigh_;
  int direction_, diagnostic_ = 0;
};

VyrHomotopyCrvSur* VyrCreateHomotopyCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                           VyrSurface* surface, VyrCurve* curve, const VyrCrvParam& from, int direction,
                                           VyrSkillValue skill = VyrSkillAdvanced);
