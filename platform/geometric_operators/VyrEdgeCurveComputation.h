#pragma once
#include "VyrCrvLimits.h"
#include "VyrGeoOperator.h"

// Ties two curves that run together in space, also when they are parametrised differently, into an edge curve.
class VyrEdgeCurveComputation : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrEdgeCurveComputation, VyrGeoOperator)
  VyrEdgeCurveComputation(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* c1, VyrCurve* c2);
  // Start meets start. With four parameters the curves may run opposite ways.
  void SetLimits(const VyrCrvLimits& limits1, const VyrCrvLimits& limits2);
  void SetLimits(const VyrCrvParam& start1, const VyrCrvParam& end1, const VyrCrvParam& start2,
                 const VyrCrvParam& end2);
  void SetTolerance(double tolerance);
  int Run() override;
  // Null when the curves are too far apart: run again with a larger tolerance.
  VyrEdgeCurve* GetEdgeCurve();

private:
  VyrCurve *c1_, *c2_;
  VyrCrvParam start1_, end1_, start2_, end2_;
  double tolerance_;
  bool done_ = false;
  VyrEdgeCurve* result_ = nullptr;
};

VyrEdgeCurveComputation* VyrCreateEdgeCurveComputation(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                       VyrCurve* c1, VyrCurve* c2);
