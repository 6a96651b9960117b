#include "VyrCanonicalDistanceMinFaceVertex.h"

#include "VyrCylinder.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrMathLine.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrVertex.h"

VyrCanonicalDistanceMinFaceVertex::VyrCanonicalDistanceMinFaceVertex(VyrGeoFactory* factory,
                                                                     VyrSoftwareConfiguration* configuration,
                                                                     VyrFace* face, VyrVertex* vertex,
                                                                     const VyrMathPoint* initialPoint,
                                                                     bool refusesContinuum)
    : VyrCanonicalDistanceMinCellCell(factory, configuration, initialPoint, refusesContinuum),
      face_(factory, configuration, face),
      vertex_(factory, configuration, vertex) {}

VyrCanonicalDistanceMinCellCell::PointOnCellData* VyrCanonicalDistanceMinFaceVertex::GetPointData(
    VyrDistanceSide side) {
  if (side == VyrDistanceSide1) return &face_;
  return &vertex_;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinFaceVertex::Compute(std::vector<Candidate>& candidates) {
  if (vertex_.GetCell()->IsInfinite()) return Rejected;
  const VyrMathPoint point = vertex_.GetPoint();
  const double tolerance = GetLengthTolerance();
  Candidate candidate{{point, point}, 0};
  if (const auto* const cylinder = face_.GetSurfaceAs<VyrCylinder>()) {
    const VyrMathAxis& axis = cylinder->GetAxis();
    const VyrMathPoint foot = VyrMathLine(axis.GetOrigin(), axis.GetThirdDirection()).Project(point);
    if (foot.DistanceTo(point) < tolerance) {
      candidate = {{foot + axis.GetFirstDirection() * cylinder->GetRadius(), point}, 1};
    }
  } else if (const auto* const sphere = face_.GetSurfaceAs<VyrSphere>()) {
    if (sphere->GetCentre().DistanceTo(point) < tolerance) {
      candidate = {{sphere->GetCentre() + VyrMathVector(0, 0, sphere->GetRadius()), point}, 2};
    }
  } else if (!face_.GetSurfaceAs<VyrPlane>()) {
    return NotHandled;
  }
  if (candidate.dimension > 0) {
    if (refusesContinuum_) return ContinuumRefused;
  } else if (const Status status = ProjectVertexOnSurface(candidate); status != Solved) {
    return status;
  }
  candidates.push_back(candidate);
  return Solved;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinFaceVertex::ProjectVertexOnSurface(
    Candidate& candidate) {
  bool isAmbiguous = false;
  if (!face_.FindFoot(candidate.points[1], candidate.points[0], &isAmbiguous)) return GeometryMissing;
  candidate.dimension = isAmbiguous;
  return Solved;
}
