#pragma once
#include <map>
#include <memory>
#include <tuple>

#include "VyrForward.h"
#include "VyrKroVirtual.h"
#include "VyrMathAxis.h"
#include "VyrMathDirection.h"
#include "VyrMathPoint.h"
#include "VyrMathTransformation.h"
#include "VyrRawColl.h"

struct VyrTraceNode;

// Geometry of a sweep along a line or about an axis, one product cell at a time. Lines and circles give planes,
// cylinders, cones, spheres and tori; anything else an extrusion or revolution surface. Surfaces are asked for first,
// then curves, then points. The edges on one center curve share the surface of a profile edge, whose seam is where that
// curve starts.
class VyrPGMExtruder : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrPGMExtruder, VyrKroVirtual)

  // Edge x edge gives a surface, edge x vertex an edge curve, vertex x vertex a macro point, face x vertex the moved
  // surface. Limits only for edges, else null. The caller owns the result; throws when it cannot be made.
  VyrPGMExtruded* Extrude(VyrGeometry* profile, const VyrCrvLimits* profileLimits, VyrGeometry* center,
                          const VyrCrvLimits* centerLimits, VyrListPtr<VyrPGMExtruded>& neighbours,
                          VyrListPtrVyrGeometry& shared, VyrRawCollint& orientations, int continuity);
  // Sweep direction at a point of a profile surface, in the sense of the center curve.
  void GetDeriv(const VyrSurface* surface, const VyrSurParam& at, const VyrCurve* center,
                VyrMathDirection& direction) const;

  // Surfaces that a lateral face may reuse; given at the start of every run.
  void SetExistingSurfaces(VyrListPtrVyrSurface* surfaces);
  // Context that a sweep along a line or a circle does not need.
  void SetProfileBody(VyrBody*) {}
  void SetCenterBody(VyrBody*) {}
  void SetCenterCurves(VyrListPtrVyrCurve&, VyrRawCollint&) {}
  // A line or a circle has no corner: nothing is added.
  void GetDiscontinuityVerticesOnCenter(VyrRawCollPV&, VyrRawCollPV&, VyrListPtr<VyrCrvLimits>&) const {}

protected:
  // A place on the center: the curve is null for a center that is a mere point.
  struct CenterPlace {
    VyrMathPoint point;
    const VyrCurve* curve;
    double param;
  };

  explicit VyrPGMExtruder(VyrGeoFactory* factory) : factory_(factory) {}

  // The motion of the profile there.
  virtual VyrMathTransformation GetMotion(const CenterPlace& at) const = 0;
  // The turn of the profile there; 0 for a translation.
  virtual double GetAngle(const CenterPlace& at) const = 0;
  // Way of a swept point for each unit of the center curve's parameter.
  virtual VyrMathVector GetSpeed(const VyrMathPoint& swept, const CenterPlace& at) const = 0;
  // The surface of the profile within its limits, over the whole center curve.
  virtual VyrSurface* MakeSurface(VyrCurve* profile, const VyrCurve& center) const = 0;
  // The way of one point over a part of the center curve; null when it stands still.
  virtual VyrCurve* MakeTrack(const VyrMathPoint& point, const VyrCurve& center, const VyrCrvLimits& limits) const = 0;

  VyrGeoFactory* const factory_;

private:
  // One product that is being made.
  struct Task;

  VyrSurface* GetSurface(VyrCurve* profile, const VyrCrvLimits& limits, VyrCurve* center);
  VyrSurface* Flatten(VyrSurface* surface) const;
  void MakeFace(Task& task);
  void MoveFace(Task& task);
  void MakeEdge(Task& task);
  void MakeEdgeBesideNoFace(Task& task);
  void MakeVertex(Task& task);
  // The link ties what is swept into the edge to what is swept into the face.
  VyrPCurve* MakePCurve(const Task& task, const VyrPGMExtruded& face, const VyrGeometry* link) const;
  // The place of a swept point on the surface of the face, `t` along the profile and `s` along the center, with the way
  // of the point along one of them. It follows the node before it over seams and poles.
  void EvalNode(const VyrPGMExtruded& face, const VyrSurface& surface, double t, double s, bool isAlongProfile,
                const VyrTraceNode* before, VyrTraceNode& node) const;
  // Parameters of a point on a surface.
  void Locate(const VyrSurface& surface, const VyrMathPoint& point, double* uv) const;

  VyrListPtrVyrSurface existing_;
  // By the tags of the curves, so that the order of work never depends on addresses, and by the limits of the profile.
  std::map<std::tuple<unsigned, unsigned, double, double>, VyrSurface*> surfaces_;
};

// Translations: at a point C of the center line the profile is moved by C - origin.
VyrPGMExtruder* VyrPGMCreateExtruderByLine(VyrGeoFactory* factory, const VyrMathPoint& origin,
                                           VyrSoftwareConfiguration* configuration);
// Rotations about the axis; the angles come from the limits of the center arc.
VyrPGMExtruder* VyrPGMCreateExtruderByCircle(VyrGeoFactory* factory, const VyrMathAxis& axis,
                                             VyrSoftwareConfiguration* configuration);
