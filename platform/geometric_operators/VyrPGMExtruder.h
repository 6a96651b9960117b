#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"
#include "VyrMathAxis.h"
#include "VyrMathDirection.h"
#include "VyrMathPoint.h"
#include "VyrRawColl.h"

// Geometry of a sweep along a line or about an axis, one product cell at a time. Lines and circles give planes,
// cylinders, cones, spheres and tori; anything else an extrusion or revolution surface. Surfaces are asked for first,
// then curves, then points.
class VyrPGMExtruder : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrPGMExtruder, VyrKroVirtual)

  // Edge x edge gives a surface, edge x vertex an edge curve, vertex x vertex a macro point, face x vertex the moved
  // surface. Limits only for edges, else null. The caller owns the result; throws when it cannot be made.
  virtual VyrPGMExtruded* Extrude(VyrGeometry* profile, const VyrCrvLimits* profileLimits, VyrGeometry* center,
                                  const VyrCrvLimits* centerLimits, VyrListPtr<VyrPGMExtruded>& neighbours,
                                  VyrListPtrVyrGeometry& shared, VyrRawCollint& orientations, int continuity) = 0;
  // Sweep direction at a point of a profile surface, in the sense of the center curve.
  virtual void GetDeriv(const VyrSurface* surface, const VyrSurParam& at, const VyrCurve* center,
                        VyrMathDirection& direction) = 0;

  // Surfaces that a lateral face may reuse; given at the start of every run.
  void SetExistingSurfaces(VyrListPtrVyrSurface* surfaces);
  void SetProfileBody(VyrBody* body);
  void SetCenterBody(VyrBody* body);
  void SetCenterCurves(VyrListPtrVyrCurve& curves, VyrRawCollint& orientations);
  // A line or a circle has no corner: nothing is added.
  void GetDiscontinuityVerticesOnCenter(VyrRawCollPV& vertices, VyrRawCollPV& edges, VyrListPtr<VyrCrvLimits>& limits);
};

// Translations: at a point C of the center line the profile is moved by C - origin.
VyrPGMExtruder* VyrPGMCreateExtruderByLine(VyrGeoFactory* factory, const VyrMathPoint& origin,
                                           VyrSoftwareConfiguration* configuration);
// Rotations about the axis; the angles come from the limits of the center arc.
VyrPGMExtruder* VyrPGMCreateExtruderByCircle(VyrGeoFactory* factory, const VyrMathAxis& axis,
                                             VyrSoftwareConfiguration* configuration);
