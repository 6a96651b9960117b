#pragma once
#include "VyrCrvParam.h"
#include "VyrIntersectionSurSur.h"
#include "VyrSkillValue.h"

// Follows the intersection of two surfaces from given places. Without inits it finds all branches, as its base does.
// Both surfaces may be one object, as along a free border; the answer is then the guide itself, once for each side.
class VyrIntersectionSurSurWithInits : public VyrIntersectionSurSur {
public:
  VYR_META_CLASS(VyrIntersectionSurSurWithInits, VyrIntersectionSurSur)
  VyrIntersectionSurSurWithInits(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                                 VyrSurface* s2);

  // Init i is the pair at position i, counted from 0; its two points may lie apart. The sets stay the caller's. The
  // signs fix the direction in which the curve leaves init 0.
  void SetStartingPoints(VyrSetOfSurParams* on1, VyrSetOfSurParams* on2, const int* signs = nullptr,
                         const double* tolerances = nullptr, bool betweenInits = true);
  void SetConvergeInit(bool on);
  // The curve is not cut at inits that it passes.
  void SetNonCutting(bool on);
  void SetCheckSurfsOverlap(bool on);
  // The surfaces touch along the curve: one contact curve from init 0 to the last one is wanted.
  void SetOnlyTangentComputation(bool on);
  // In tangent mode the curve follows these p-curves from one init to the other; one call for each piece of a chain.
  void UseGuidePCurves(VyrPCurve* g1, VyrPCurve* g2, const VyrCrvLimits& limits1, const VyrCrvLimits& limits2,
                       int orientationProduct, double tolerance, int initAtStart, int initAtEnd,
                       const double* unused = nullptr, int option = -1);

  // Numbers of the inits on the present curve, in the order of its parameter.
  const VyrRawCollint* GetExitNumero();
  // Parameter of an init on the present curve.
  VyrCrvParam GetExitPoint(int initNumber);
  // Of the two candidate directions at a tangent point, writes those that carry a curve and answers their number.
  int ComputeMyUniqueTangentVector(VyrMathDirection* directions);
};

VyrIntersectionSurSurWithInits* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                      VyrSurface* s1, VyrSurface* s2,
                                                      VyrSkillValue skill = VyrSkillAdvanced);
