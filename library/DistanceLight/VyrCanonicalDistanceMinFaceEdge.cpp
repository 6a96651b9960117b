/*
 * Finds candidate pairs of nearest points between a face and an edge in closed form, for planes,
 * cylinders and spheres against lines and circles. Compute tries the handlers in turn: the one
 * that knows both shapes adds its candidates and decides the status, while the others answer
 * NotHandled and leave the list alone. The handlers work on the unbounded surface and curve and
 * compare no candidate with another. In each pair the point on the face comes first and the point
 * on the edge second, matching the sides in GetPointData.
 */
#include "VyrCanonicalDistanceMinFaceEdge.h"

#include <algorithm>
#include <cmath>

#include "VyrCylinder.h"
#include "VyrDistanceUtilities.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrMathCircle.h"
#include "VyrMathLine.h"
#include "VyrPlane.h"
#include "VyrSphere.h"

namespace {

VyrMathLine GetAxisLine(const VyrCylinder& cylinder) {
  return {cylinder.GetAxis().GetOrigin(), cylinder.GetAxis().GetThirdDirection()};
}

}  // namespace

VyrCanonicalDistanceMinFaceEdge::VyrCanonicalDistanceMinFaceEdge(VyrGeoFactory* factory, VyrFace* face, VyrEdge* edge,
                                                                 const VyrMathPoint* initialPoint,
                                                                 bool refusesContinuum)
    : VyrCanonicalDistanceMinCellCell(factory, initialPoint, refusesContinuum),
      face_(factory, face),
      edge_(factory, edge) {}

VyrCanonicalDistanceMinCellCell::PointOnCellData* VyrCanonicalDistanceMinFaceEdge::GetPointData(VyrDistanceSide side) {
  if (side == VyrDistanceSide1) return &face_;
  return &edge_;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinFaceEdge::Compute(std::vector<Candidate>& candidates) {
  // This has to come before the handlers: RunPlaneLine gives an answer for every line beside a
  // plane, so a later test would not be reached for that pair.
  if (edge_.IsFarLine()) return Rejected;
  using Way = Status (VyrCanonicalDistanceMinFaceEdge::*)(std::vector<Candidate>&);
  for (const Way way :
       {&VyrCanonicalDistanceMinFaceEdge::RunPlaneLine, &VyrCanonicalDistanceMinFaceEdge::RunPlaneCircle,
        &VyrCanonicalDistanceMinFaceEdge::RunCylinderLine, &VyrCanonicalDistanceMinFaceEdge::RunCylinderCircle,
        &VyrCanonicalDistanceMinFaceEdge::RunSphereLine}) {
    // A refused continuum or a missing foot also ends the search here; only NotHandled lets the
    // next handler try.
    if (const Status status = (this->*way)(candidates); status != NotHandled) return status;
  }
  const double tolerance = GetLengthTolerance();
  // No closed form applied. The pair stays open as NotHandled only if each cell may face the other
  // within the tolerance; one failed test is enough to reject it.
  return face_.MayFace(edge_.GetCell(), tolerance) && edge_.MayFace(face_.GetCell(), tolerance) ? NotHandled : Rejected;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinFaceEdge::RunPlaneLine(
    std::vector<Candidate>& candidates) {
  const auto* const surface = face_.GetSurfaceAs<VyrPlane>();
  const VyrMathLine* const line = edge_.GetLine();
  if (!surface || !line) return NotHandled;
  const VyrMathPlane& plane = surface->GetMathPlane();
  double t, u, v;
  // A result of 1 means a single crossing point. The distance is zero there, so the same point
  // serves both sides.
  if (VyrDistanceUtilities::IntersectPlaneLine(plane, *line, GetLengthTolerance(), GetAngularTolerance(), t, u, v) ==
      1) {
    const VyrMathPoint common = plane.Eval(u, v);
    candidates.push_back({{common, common}});
    return Solved;
  }
  // Without a single crossing the line runs parallel to the plane or within it, so all its points
  // are equally near and no pair stands out.
  if (refusesContinuum_) return ContinuumRefused;
  // The reference point picks one of the equally near points, and the plane point is then taken
  // from that choice to keep the pair perpendicular to the plane.
  const VyrMathPoint onLine = line->Project(GetReferencePoint());
  candidates.push_back({{plane.Project(onLine), onLine}});
  return Solved;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinFaceEdge::RunPlaneCircle(
    std::vector<Candidate>& candidates) {
  const auto* const surface = face_.GetSurfaceAs<VyrPlane>();
  const VyrMathCircle* const circle = edge_.GetCircle();
  if (!surface || !circle) return NotHandled;
  const VyrMathPlane& plane = surface->GetMathPlane();
  const auto add = [&](const VyrMathPoint& onCircle) { candidates.push_back({{plane.Project(onCircle), onCircle}}); };
  VyrMathLine line;
  if (VyrDistanceUtilities::IntersectPlanes(circle->GetPlane(), plane, GetLengthTolerance(), GetAngularTolerance(),
                                            line) != 1) {
    // The planes do not meet in one line, so the circle is parallel to the face's plane and all
    // its points are equally far. The point at parameter 0 stands for them.
    add(circle->Eval(0));
    return Solved;
  }
  VyrMathPoint points[2], nearest;
  // A point of the circle is the farther from the plane the farther it is from the line where both
  // planes meet. Crossings of that line therefore have distance zero, and without one the circle
  // point nearest to the line is the answer. With planes at 30 degrees, radius 2 and a centre 5
  // from the line, that point is 3 from the line and 1.5 from the plane.
  const int count =
      VyrDistanceUtilities::IntersectCircleLine(*circle, line, GetLengthTolerance(), points, &nearest, nullptr);
  for (int i = 0; i < count; ++i) add(points[i]);
  if (count == 0) add(nearest);
  return Solved;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinFaceEdge::RunCylinderLine(
    std::vector<Candidate>& candidates) {
  const auto* const cylinder = face_.GetSurfaceAs<VyrCylinder>();
  const VyrMathLine* const line = edge_.GetLine();
  if (!cylinder || !line) return NotHandled;
  const VyrMathLine axis = GetAxisLine(*cylinder);
  VyrMathPoint onAxis, onLine;
  int status = 0;
  const double distance = VyrDistanceUtilities::LineLineDistance(axis, *line, GetLengthTolerance(),
                                                                 GetAngularTolerance(), onAxis, onLine, status);
  // Axis and line have no single common perpendicular when they are parallel. The nearest places
  // then fill a whole stretch, which is refused or left to the final test in Compute.
  if (status != 1) return refusesContinuum_ ? ContinuumRefused : NotHandled;
  std::vector<VyrMathPoint> places{onLine};
  // The line enters the cylinder. The margin of one tolerance leaves a line that barely touches
  // with the single place onLine, and keeps the value under the root positive.
  if (distance <= cylinder->GetRadius() - GetLengthTolerance()) {
    const double radius = cylinder->GetRadius();
    // Seen along the axis, half the chord is the root; dividing by the sine of the angle between
    // line and axis turns it into a length along the line. With radius 5, distance 3 and an angle
    // of 30 degrees, the half chord is 4 and the step is 4 / 0.5 = 8. The sine is not zero, as
    // parallel lines have left above.
    const VyrMathVector half =
        line->GetDirection() * (std::sqrt(radius * radius - distance * distance) /
                                VyrMathVector(line->GetDirection() ^ axis.GetDirection()).Norm());
    places = {onLine + half, onLine - half};
  }
  for (const VyrMathPoint& place : places) {
    VyrMathPoint foot;
    // A failure at the second place leaves the candidate of the first in the list, so the list
    // counts only together with the status Solved.
    if (!face_.FindFoot(place, foot)) return GeometryMissing;
    candidates.push_back({{foot, place}});
  }
  return Solved;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinFaceEdge::RunSphereLine(
    std::vector<Candidate>& candidates) {
  const auto* const sphere = face_.GetSurfaceAs<VyrSphere>();
  const VyrMathLine* const line = edge_.GetLine();
  if (!sphere || !line) return NotHandled;
  const double radius = sphere->GetRadius();
  const VyrMathPoint centre = sphere->GetCentre(), foot = line->Project(centre);
  const double distance = foot.DistanceTo(centre);
  // The line cuts the sphere at two points, half a chord to each side of the foot of the centre.
  // With radius 5 and distance 3 the half chord is 4. Both are common points, hence the same point
  // on both sides.
  if (distance <= radius - GetLengthTolerance()) {
    const VyrMathVector half = line->GetDirection() * std::sqrt(radius * radius - distance * distance);
    candidates.push_back({{foot + half, foot + half}});
    candidates.push_back({{foot - half, foot - half}});
  } else {
    // The line passes outside or just touches: the nearest sphere point lies on the ray from the
    // centre through the foot.
    candidates.push_back({{centre + VyrMathDirection(foot - centre) * radius, foot}});
  }
  return Solved;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinFaceEdge::RunCylinderCircle(
    std::vector<Candidate>& candidates) {
  const auto* const cylinder = face_.GetSurfaceAs<VyrCylinder>();
  const VyrMathCircle* const circle = edge_.GetCircle();
  if (!cylinder || !circle) return NotHandled;
  const VyrMathVector &along = cylinder->GetAxis().GetThirdDirection(), &normal = circle->GetPlane().GetNormal();
  // The circle lies in a plane across the axis, so the task shrinks to two circles in that plane.
  if (normal.IsParallel(along, GetAngularTolerance())) return RunCrossSection(*cylinder, *circle, candidates);
  // The plane of the circle runs along the axis and can be treated by its rulings. Any other tilt
  // has no closed form here and goes back to Compute.
  if (normal.IsOrthogonal(along, GetAngularTolerance())) return RunLengthwise(*cylinder, *circle, candidates);
  return NotHandled;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinFaceEdge::RunCrossSection(
    const VyrCylinder& cylinder, const VyrMathCircle& circle, std::vector<Candidate>& candidates) {
  const double tolerance = GetLengthTolerance(), outer = cylinder.GetRadius(), own = circle.GetRadius();
  const VyrMathLine axis = GetAxisLine(cylinder);
  // The foot on the axis is the centre of the cylinder's own circle in this plane. From here on
  // only the two radii and the distance of the centres matter.
  const VyrMathPoint centre = circle.GetCenter(), onAxis = axis.Project(centre);
  const double distance = centre.DistanceTo(onAxis);
  // With a common centre the gap is the same all round, so no pair stands out. Leaving here also
  // keeps the division by distance below from meeting zero.
  if (distance < tolerance) return refusesContinuum_ ? ContinuumRefused : NotHandled;
  VyrMathVector way = (centre - onAxis) / distance;
  // The circle lies outside: the nearest points face each other on the line of centres. With outer
  // 5, own 2 and distance 10 they are 5 and 8 from the axis, a gap of 3.
  if (distance > own + outer - tolerance) {
    candidates.push_back({{onAxis + way * outer, centre - way * own}});
  } else if (distance >= tolerance + std::abs(own - outer)) {
    // The circles cross. reach is how far the common chord lies from the axis, and the root is
    // half that chord. With both radii 5 and distance 6, reach is 36 / 12 = 3 and the half chord
    // 4.
    const double reach = (outer * outer - own * own + distance * distance) / (2 * distance);
    const VyrMathPoint middle = onAxis + way * reach;
    const VyrMathVector half = (way ^ axis.GetDirection()) * std::sqrt(outer * outer - reach * reach);
    candidates.push_back({{middle + half, middle + half}});
    candidates.push_back({{middle - half, middle - half}});
  } else {
    // One lies inside the other.
    if (outer < own) way = -way;
    // way now points to the side where the gap is smallest. With outer 5, own 2 and distance 1 the
    // points are 5 and 3 from the axis. With outer 2 and own 5 the direction is turned, giving 2
    // and 4 on the far side; the gap is 2 both times.
    candidates.push_back({{onAxis + way * outer, centre + way * own}});
  }
  return Solved;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinFaceEdge::RunLengthwise(
    const VyrCylinder& cylinder, const VyrMathCircle& circle, std::vector<Candidate>& candidates) {
  const double tolerance = GetLengthTolerance(), radius = cylinder.GetRadius();
  const VyrMathLine axis = GetAxisLine(cylinder);
  // Lies in the plane of the circle at right angles to the axis, so a step along it leads from one
  // ruling to the other.
  const VyrMathDirection across(circle.GetPlane().GetNormal() ^ axis.GetDirection());
  // The cylinder point lies on the ray from the axis through the circle point, which holds for
  // points inside and outside alike.
  const auto add = [&](const VyrMathPoint& onCircle) {
    const VyrMathPoint onAxis = axis.Project(onCircle);
    candidates.push_back({{onAxis + VyrMathDirection(onCircle - onAxis) * radius, onCircle}});
  };
  // The plane of the circle cuts the cylinder in two rulings, or is nearest to it along one line.
  const VyrMathPoint foot = circle.GetPlane().Project(axis.Project(circle.GetCenter()));
  // The height is the distance between the axis and the plane of the circle. With radius 5 and
  // height 3 the rulings lie 4 to each side of foot. From the height of one radius upwards half is
  // 0, and the one line through foot is the part of the plane nearest to the axis.
  const double height = foot.DistanceTo(axis.Project(foot));
  const double half = height < radius ? std::sqrt(radius * radius - height * height) : 0.0;
  for (const double side : {half, -half}) {
    VyrMathPoint points[2];
    const VyrMathLine ruling(foot + across * side, axis.GetDirection());
    const int count = VyrDistanceUtilities::IntersectCircleLine(circle, ruling, tolerance, points);
    for (int i = 0; i < count; ++i) add(points[i]);
    // Rulings closer together than the tolerance count as one; a second pass would add the same
    // points again.
    if (2 * half <= tolerance) break;
  }
  // Within the cylinder the places farthest from the axis are nearest to it.
  VyrMathPoint ends[2] = {circle.GetCenter() + across * circle.GetRadius(),
                          circle.GetCenter() - across * circle.GetRadius()};
  // Puts the end farther from the axis first, so that it also comes first among the candidates
  // added below.
  if (axis.DistanceTo(ends[0]) < axis.DistanceTo(ends[1])) std::swap(ends[0], ends[1]);
  for (const VyrMathPoint& end : ends) {
    // An end outside the cylinder is left out, because there the points farthest from the axis are
    // not the nearest to the surface.
    if (axis.DistanceTo(end) <= radius + tolerance) add(end);
  }
  // This test relies on the list being empty on entry. A circle that misses the rulings and has
  // both ends outside the cylinder adds nothing and stays NotHandled.
  return candidates.empty() ? NotHandled : Solved;
}
