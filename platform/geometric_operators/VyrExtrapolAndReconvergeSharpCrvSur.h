#pragma once
#include "VyrGeoOperator.h"
#include "VyrMathLine.h"
#include "VyrSurParam.h"

// Where a line meets a surface, from a start parameter. The surface is extended in place when needed, by at most the
// length given; a line that meets it already changes nothing.
class VyrExtrapolAndReconvergeSharpCrvSur : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrExtrapolAndReconvergeSharpCrvSur, VyrGeoOperator)
  VyrExtrapolAndReconvergeSharpCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      VyrSurface* surface, const VyrSurParam& start, const VyrMathLine& line,
                                      double length);
  // Before the run: no extension where the surface has no normal.
  void AvoidExtrapolatationOnSingularity() { avoidsSingularity_ = true; }
  int Run() override;
  bool GetReconvergedSurParam(VyrSurParam& param);
  // True exactly when the maximum limits grew.
  bool SurfaceHasBeenExtrapolated();

private:
  VyrSurface* surface_;
  VyrSurParam start_, found_;
  VyrMathLine line_;
  double length_;
  bool avoidsSingularity_ = false, done_ = false, meets_ = false, extended_ = false;
};

VyrExtrapolAndReconvergeSharpCrvSur* VyrCreateExtrapolAndReconvergeSharpCrvSur(VyrGeoFactory* factory,
                                                                               VyrSoftwareConfiguration* configuration,
                                                                               VyrSurface* surface,
                                                                               const VyrSurParam& start,
                                                                               const VyrMathLine& line, double length);
