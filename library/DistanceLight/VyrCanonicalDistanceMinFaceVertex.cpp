/*
 * Finds the point of a face nearest to a vertex when the surface is a plane, cylinder or sphere.
 * Normally FindFoot supplies it, but a vertex on the axis of a cylinder or at the centre of a
 * sphere has endlessly many nearest points, so one is built from the surface itself or the
 * continuum is refused. The face point comes first in the pair and the vertex second.
 */
#include "VyrCanonicalDistanceMinFaceVertex.h"

#include "VyrCylinder.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrMathLine.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrVertex.h"

VyrCanonicalDistanceMinFaceVertex::VyrCanonicalDistanceMinFaceVertex(VyrGeoFactory* factory, VyrFace* face,
                                                                     VyrVertex* vertex,
                                                                     const VyrMathPoint* initialPoint,
                                                                     bool refusesContinuum)
    : VyrCanonicalDistanceMinCellCell(factory, initialPoint, refusesContinuum),
      face_(factory, face),
      vertex_(factory, vertex) {}

VyrCanonicalDistanceMinCellCell::PointOnCellData* VyrCanonicalDistanceMinFaceVertex::GetPointData(
    VyrDistanceSide side) {
  if (side == VyrDistanceSide1) return &face_;
  return &vertex_;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinFaceVertex::Compute(std::vector<Candidate>& candidates) {
  if (vertex_.GetCell()->IsInfinite()) return Rejected;
  const VyrMathPoint point = vertex_.GetPoint();
  const double tolerance = GetLengthTolerance();
  // A point that is equally near to the cylinder all round, or to all of the sphere.
  std::optional<VyrMathPoint> anyFoot;
  if (const auto* const cylinder = face_.GetSurfaceAs<VyrCylinder>()) {
    const VyrMathAxis& axis = cylinder->GetAxis();
    const VyrMathPoint foot = VyrMathLine(axis.GetOrigin(), axis.GetThirdDirection()).Project(point);
    // On the axis all directions are equally good; the first direction of the axis settles which
    // one is used.
    if (foot.DistanceTo(point) < tolerance) anyFoot = foot + axis.GetFirstDirection() * cylinder->GetRadius();
  } else if (const auto* const sphere = face_.GetSurfaceAs<VyrSphere>()) {
    const VyrMathPoint centre = sphere->GetCentre();
    // The nearest point is chosen straight along z from the centre, one radius away.
    if (centre.DistanceTo(point) < tolerance) anyFoot = centre + VyrMathVector(0, 0, sphere->GetRadius());
  } else if (!face_.GetSurfaceAs<VyrPlane>()) {
    // A plane passes this chain with anyFoot unset, so it is not refused as a continuum.
    return NotHandled;
  }
  if (anyFoot && refusesContinuum_) return ContinuumRefused;
  // The vertex's own point is only a starting value here: without anyFoot, FindFoot has to supply
  // the foot before it is used.
  VyrMathPoint foot = anyFoot.value_or(point);
  if (!anyFoot && !face_.FindFoot(point, foot)) return GeometryMissing;
  candidates.push_back({{foot, point}});
  return Solved;
}
