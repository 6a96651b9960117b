#pragma once
#include <memory>

#include "VyrCrvLimits.h"
#include "VyrGeoSolutions.h"
#include "VyrMathDirection.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrSkillValue.h"
#include "VyrSurLimits.h"
#include "VyrTracer.h"

// Images of a curve on a surface, square to it or along a direction. One continuous image is one stretch, with a
// p-curve that runs in the sense of the source; a curve on a seam has two, one for each side.
class VyrProjectionCrvSur : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrProjectionCrvSur, VyrGeoSolutions)
  // Without a direction the projection is square to the surface.
  VyrProjectionCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve,
                      const VyrCrvLimits& curveLimits, VyrSurface* surface, const VyrSurLimits& surfaceLimits,
                      const VyrMathDirection* direction = nullptr);

  // 1: only a curve that lies on the surface within the tolerance has an image.
  void SetLayDownMode(int mode);
  VyrPCurve* GetPCurve(int which = 1) override;
  // Pairs (parameter on the source, parameter on the p-curve) of the present stretch, rising; the operator's own.
  VyrMathSetOfPointsND* GetCurveMap();
  // Largest distance between source and image on one of the p-curves within limits of the p-curve.
  double GetDistanceOf(VyrPCurve* solution, const VyrCrvLimits& limits);
  // For a place: 1 when the whole curve shrinks to that point.
  int GetPointFlag();

protected:
  void Solve() override;

private:
  struct Image {
    std::vector<VyrTraceNode> nodes;
    // The p-curves made of it, compared by address alone, and their range.
    std::vector<const VyrPCurve*> made;
    double low, high;
  };

  void FillMap(const Image& image);
  double MeasureAt(const VyrGeoView& source, VyrPCurve* solution, double at, double low, double high,
                   double guess) const;

  std::unique_ptr<VyrMathDirection> direction_;
  bool isLaidDown_ = false, isWholeCurve_ = false;
  std::vector<Image> images_;
  VyrMathSetOfPointsND map_{2};
};

VyrProjectionCrvSur* VyrCreateProjection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         VyrCurve* curve, const VyrCrvLimits& curveLimits, VyrSurface* surface,
                                         const VyrSurLimits& surfaceLimits, const VyrMathDirection* direction = nullptr,
                                         VyrSkillValue skill = VyrSkillAdvanced);
VyrProjectionCrvSur* CreateProjection(VyrGeoFactory* factory, VyrCurve* curve, const VyrCrvLimits& curveLimits,
                                      VyrSurface* surface, const VyrSurLimits& surfaceLimits,
                                      const VyrMathDirection* direction = nullptr,
                                      VyrSkillValue skill = VyrSkillAdvanced);
