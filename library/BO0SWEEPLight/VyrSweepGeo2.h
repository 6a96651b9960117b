#pragma once
#include <memory>

#include "VyrForward.h"

class VyrSweepGeo2Def;
VYR_CLASS(VyrSweepGeo2);

// Geometry of one pair of a sweep. Asked before it was made, it throws an input error.
class VyrSweepGeo2 {
public:
  VyrSweepGeo2();
  ~VyrSweepGeo2();

  // Limits count for edges only. The neighbours are the pairs that this one bounds, each with the geometry that the
  // input cells share and its orientation. The center is not smooth at its corners.
  void Init(VyrGeometry* profile, const VyrCrvLimits& profileLimits, VyrGeometry* center,
            const VyrCrvLimits& centerLimits, VyrListPtrVyrSweepGeo2& neighbours, VyrListPtrVyrGeometry& shared,
            VyrRawCollint& orientations, bool isSmooth, VyrSweepGeo2Def* definition);
  VyrGeometry* GetResult() const;
  // On a neighbour: a p-curve, null when there is none, or a point on edge curve.
  VyrGeometry* GetResult(const VyrSweepGeo2* neighbour) const;
  // The geometry runs against that of the two input cells.
  bool IsOrientationChanged() const;
  void GetCuttingParams(VyrSetOfCrvParams*& params, VyrRawCollint** sides) const;
  VyrPGMExtruded* GetExtruded() const { return extruded_.get(); }

private:
  VyrPGMExtruded& Require() const;

  std::unique_ptr<VyrPGMExtruded> extruded_;
};
