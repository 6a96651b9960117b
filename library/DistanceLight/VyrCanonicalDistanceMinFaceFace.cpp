/*
 * Finds candidate pairs of nearest points between two faces in closed form, for two planes and for
 * a plane with a sphere. Compute asks the two handlers in turn and passes on the first answer
 * other than NotHandled. A plane with a cylinder is recognised only to refuse its continuum, and
 * the remaining pairs are rejected unless each face may face the other. The first point of a pair
 * belongs to face1_ and the second to face2_, whichever of them is the plane.
 */
#include "VyrCanonicalDistanceMinFaceFace.h"

#include <cmath>

#include "VyrCylinder.h"
#include "VyrDistanceUtilities.h"
#include "VyrFace.h"
#include "VyrMathLine.h"
#include "VyrPlane.h"
#include "VyrSphere.h"

VyrCanonicalDistanceMinFaceFace::VyrCanonicalDistanceMinFaceFace(VyrGeoFactory* factory, VyrFace* face1, VyrFace* face2,
                                                                 const VyrMathPoint* initialPoint,
                                                                 bool refusesContinuum)
    : VyrCanonicalDistanceMinCellCell(factory, initialPoint, refusesContinuum),
      face1_(factory, face1),
      face2_(factory, face2) {}

VyrCanonicalDistanceMinCellCell::PointOnCellData* VyrCanonicalDistanceMinFaceFace::GetPointData(VyrDistanceSide side) {
  return side == VyrDistanceSide1 ? &face1_ : &face2_;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinFaceFace::Compute(std::vector<Candidate>& candidates) {
  Status status = RunPlanePlane(candidates);
  if (status == NotHandled) status = RunPlaneSphere(candidates);
  if (status != NotHandled) return status;
  const bool isPlaneWithCylinder = (face1_.GetSurfaceAs<VyrPlane>() && face2_.GetSurfaceAs<VyrCylinder>()) ||
                                   (face1_.GetSurfaceAs<VyrCylinder>() && face2_.GetSurfaceAs<VyrPlane>());
  // A plane meets an unbounded cylinder in a curve, or is nearest to it along a whole ruling, so
  // there is no single pair to offer.
  if (isPlaneWithCylinder && refusesContinuum_) return ContinuumRefused;
  const double tolerance = GetLengthTolerance();
  return face1_.MayFace(face2_.GetCell(), tolerance) && face2_.MayFace(face1_.GetCell(), tolerance) ? NotHandled
                                                                                                    : Rejected;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinFaceFace::RunPlanePlane(
    std::vector<Candidate>& candidates) {
  const auto *const first = face1_.GetSurfaceAs<VyrPlane>(), *const second = face2_.GetSurfaceAs<VyrPlane>();
  if (!first || !second) return NotHandled;
  // Two planes either share a line or plane, or are parallel. Each case has endlessly many nearest
  // pairs, so the refusal needs no intersection first.
  if (refusesContinuum_) return ContinuumRefused;
  const VyrMathPlane &plane1 = first->GetMathPlane(), &plane2 = second->GetMathPlane();
  VyrMathLine line;
  if (VyrDistanceUtilities::IntersectPlanes(plane1, plane2, GetLengthTolerance(), GetAngularTolerance(), line) == 1) {
    // The distance is zero all along the shared line; the reference point chooses the place on it.
    const VyrMathPoint common = line.Project(GetReferencePoint());
    candidates.push_back({{common, common}});
  } else {
    const VyrMathPoint foot = plane1.Project(GetReferencePoint());
    // The second point is projected from the first and not from the reference point, so that the
    // link stands perpendicular on the planes.
    candidates.push_back({{foot, plane2.Project(foot)}});
  }
  return Solved;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinFaceFace::RunPlaneSphere(
    std::vector<Candidate>& candidates) {
  const bool planeIsFirst = face1_.GetSurfaceAs<VyrPlane>() != nullptr;
  // When face1_ is no plane the roles are swapped. If face2_ is none either, the cast below gives
  // null and the pair is NotHandled.
  const PointOnFaceData &flat = planeIsFirst ? face1_ : face2_, &round = planeIsFirst ? face2_ : face1_;
  const auto* const planeSurface = flat.GetSurfaceAs<VyrPlane>();
  const auto* const sphere = round.GetSurfaceAs<VyrSphere>();
  if (!planeSurface || !sphere) return NotHandled;
  const VyrMathPlane& plane = planeSurface->GetMathPlane();
  const double radius = sphere->GetRadius();
  const VyrMathPoint centre = sphere->GetCentre(), foot = plane.Project(centre);
  const double height = foot.DistanceTo(centre);
  Candidate candidate{{foot, centre + VyrMathDirection(foot - centre) * radius}};
  if (height <= radius - GetLengthTolerance()) {
    // The plane cuts the sphere in a circle around foot, and one point of it stands for all. With
    // radius 5 and height 3 it lies 4 from foot, along a direction within the plane.
    const VyrMathPoint common = foot + plane.GetFirstDirection() * std::sqrt(radius * radius - height * height);
    candidate = {{common, common}};
  }
  // The candidate was built with the plane first; the swap brings it back to the order of the
  // faces.
  if (!planeIsFirst) std::swap(candidate.points[0], candidate.points[1]);
  candidates.push_back(candidate);
  return Solved;
}
