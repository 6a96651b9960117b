#pragma once
#include "VyrDistanceMinCrvCrv.h"

// The same search with its parameters by number.
class VyrDistanceMinCrvCrvCx2 : public VyrDistanceMinCrvCrv {
public:
  VYR_META_CLASS(VyrDistanceMinCrvCrvCx2, VyrDistanceMinCrvCrv)
  using VyrDistanceMinCrvCrv::VyrDistanceMinCrvCrv;
  void GetCurve1Param(VyrCrvParam& param) { param = GetCurveParam(1); }
  void GetCurve2Param(VyrCrvParam& param) { param = GetCurveParam(2); }
};
