#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"

// Further makers of a factory, for curves that join others. Every factory derives from this class. Makers answer null
// when the curve cannot be made.
class VyrGeoFactoryProtected : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrGeoFactoryProtected, VyrKroVirtual)
  // Never null for a factory.
  static VyrGeoFactoryProtected* GetFactoryProtectedInterface(VyrGeoFactory* factory);

  // Edge curve over one curve, p-curve or edge curve, which stays that very object in it.
  VyrSimCurve* CreateSimCurve(VyrCurve* curve, const VyrCrvLimits* limits = nullptr);
  // Over several curves that trace the same points at the same time; -1 runs backwards. The first is the reference.
  // Curves that run apart are joined all the same; the distance is kept as the curve's gap.
  VyrSimCurve* CreateSimCurve(const VyrListPtrVyrCurve& curves, const VyrRawCollint& orientations,
                              double tolerance = 0.0);
  // Over the common range of two curves along one place. The first gives parametrisation and direction. `params` are
  // the parameter pairs of a confusion; without them the correspondence is computed.
  VyrMergedCurve* CreateMergedCurve(VyrCurve* first, const VyrCrvLimits& firstLimits, VyrCurve* second,
                                    const VyrCrvLimits& secondLimits, VyrMathSetOfPointsND* params = nullptr,
                                    double gap = 0.0);
  VyrMergedCurve* CreateMergedCurve(VyrCurve* first, VyrCurve* second);

  // New empty mesh, in the factory until removed.
  VyrCldPolygon* CreateCldPolygon();

  // 6 for factories of the same scale and tolerances; any other answer refuses the pair.
  int Compare(const VyrGeoFactory* other) const;

protected:
  VyrGeoFactoryProtected() = default;
};
