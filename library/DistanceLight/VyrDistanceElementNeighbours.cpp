// Whether the exact place nearest to a point can lie at an element, as seen from the elements beside it.
#include <algorithm>

#include "VyrDistanceBarElements.h"
#include "VyrDistanceCellTess.h"
#include "VyrDistanceElementAccessor.h"
#include "VyrDistancePointElements.h"
#include "VyrIsAtLevel.h"
#include "VyrIsBetweenLevels.h"
#include "VyrLoadTimeSwitches.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrStatus.h"
#include "VyrTolerance.h"

namespace {

// How far a way from a border may lean. Older models only allow for the turn of one tessellation.
double GetAngleLimit(const VyrDistanceElementAccessor& accessor, double angle) {
  VyrSoftwareConfiguration* const configuration = accessor.GetConfiguration();
  // Passing either check is enough to use the caller's angle. Otherwise the largest angle of the
  // tessellation takes its place.
  const bool isCorrected =
      VyrIsBetweenLevels(configuration, VyrKroVersionLevel_KroR419FD07HF11, VyrKroVersionLevel_KroR419FD07HF20);
  return isCorrected || VyrIsAtLevel(configuration, VyrKroVersionLevel_Distance_BB_InitTolerance)
             ? angle
             : accessor.GetMaxAngle();
}

// Along the normal to either side, within the limit.
bool LeansAlong(const VyrMathVector& way, const VyrMathVector& normal, double limit) {
  // Both directions of the normal count, so the winding of a triangle does not matter. With a
  // limit of 0.2, angles below 0.2 or above about 2.94 pass.
  const double angle = way.GetAngleTo(normal);
  return angle < limit || angle > VyrPI - limit;
}

}  // namespace

// Looks at the vertices before and after this one on the edge. A neighbour that exists is tested
// by how far the point leans towards it; a missing one marks an end of the tessellation, where the
// lean outwards is tested instead.
bool EdgePoint::IsPointProjectable(const VyrMathPoint& point, const VyrTolerance& tolerance, double sag,
                                   double angle) const {
  VyrDistanceCellTess* const tessellation = accessor_->GetTessellation();
  const VyrMathPoint& own = GetGeometry();
  VyrMathPoint neighbours[2];
  // The index checks come first, so no vertex before the first or after the last is asked for.
  const bool isThere[2] = {
      vertex_ > 0 && tessellation->GetVertexPoint(vertex_ - 1, neighbours[0]) == S_OK,
      vertex_ + 1 < tessellation->GetVertexCount() && tessellation->GetVertexPoint(vertex_ + 1, neighbours[1]) == S_OK};
  if (!isThere[0] && !isThere[1]) return true;
  const VyrMathVector way = point - own;
  for (int side : {0, 1}) {
    // At an end the direction is taken from the other neighbour, which is known to exist after the
    // return above.
    const VyrMathPoint& neighbour = neighbours[isThere[side] ? side : 1 - side];
    const VyrMathDirection inwards(neighbour - own);
    if (isThere[side]) {
      const double along = way * inwards;
      // A point that does not lean towards this neighbour by at least the resolution leaves the
      // vertex possible on this side.
      if (along < tolerance.GetResolution()) continue;
      // Compares squares: the foot on the line to the neighbour falls short of it when the length,
      // with a small allowance, exceeds the way along. Such a foot keeps the vertex possible if
      // the switch is not zero; a foot beyond the neighbour rules it out in either case.
      const bool endsBefore = own.SquareDistanceTo(neighbour) + tolerance.GetSquareResolution() > along * along;
      if (!endsBefore || VyrGetLoadTimeSwitches().isProjectable == 0) return false;
    } else if (way.Norm() > sag && way.GetAngleTo(inwards) >= GetAngleLimit(*accessor_, angle) + VyrPIBY2) {
      return false;
    }
  }
  return true;
}

// Returns true whenever the bar cannot be ruled out, which includes a foot outside the bar and
// vertices or triangles that cannot be read. Each triangle at the bar can then veto the point.
bool FaceBar::IsPointProjectable(const VyrMathPoint& point, const VyrTolerance& tolerance, double sag,
                                 double angle) const {
  double param;
  VyrMathPoint foot;
  bool isInside;
  if (!ProjectPoint(point, tolerance.GetResolution(), param, foot, isInside) || !isInside) return true;
  int own[3];
  if (accessor_->GetTriangleVertices(triangle_, own) != S_OK) return true;
  // The corners of the bar are positions within its triangle; they become vertex numbers here
  // because the edge is looked up by vertex.
  const int start = own[corners_[0]], end = own[corners_[1]];
  VyrRawCollint triangles;
  if (accessor_->GetTrianglesOfEdge(start, end, triangles) != S_OK) return true;
  const VyrMathVector way = point - foot;
  for (const int triangle : triangles) {
    int vertices[3];
    VyrMathPoint points[3];
    if (accessor_->GetTriangleVertices(triangle, vertices) != S_OK ||
        accessor_->GetTrianglePoints(triangle, points) != S_OK) {
      continue;
    }
    const auto isOpposite = [&](int vertex) { return vertex != start && vertex != end; };
    const int apex = static_cast<int>(std::find_if(vertices, vertices + 3, isOpposite) - vertices);
    // A triangle that repeats a vertex of the edge has no third corner, and so no side to test.
    if (apex == 3) continue;
    const VyrMathPoint& a = points[(apex + 1) % 3];
    const VyrMathVector side = points[(apex + 2) % 3] - a;
    const VyrMathVector normal = side ^ (points[apex] - a);
    // The normal crossed with the side points within the triangle from the edge towards the apex.
    // For an edge from (0,0,0) to (1,0,0) and the apex (0,1,0) it is (0,1,0). A way that leans in
    // that direction leads over the triangle, where a nearer place exists.
    if (way * VyrMathDirection(normal ^ side) >= tolerance.GetResolution()) return false;
    // An edge between two triangles needs no further test, and within the sag the direction of the
    // way says too little.
    if (triangles.Size() == 2 || way.Norm() <= sag) continue;
    if (!LeansAlong(way, normal, GetAngleLimit(*accessor_, angle))) return false;
  }
  return true;
}

// The vertex is ruled out at once if the point leans towards a neighbour. What the triangles
// around it say is gathered over the whole loop and judged at the end.
bool FacePoint::IsPointProjectable(const VyrMathPoint& point, const VyrTolerance& tolerance, double sag,
                                   double angle) const {
  VyrRawCollint neighbours;
  if (accessor_->GetNeighbours(vertex_, neighbours) != S_OK) return true;
  const VyrMathPoint& own = GetGeometry();
  const VyrMathVector way = point - own;
  bool isOnBorder = false, isAlongNormal = false;
  for (const int neighbour : neighbours) {
    VyrMathPoint other;
    if (accessor_->GetVertexPoint(neighbour, other) != S_OK) continue;
    if (way * VyrMathDirection(other - own) >= tolerance.GetResolution()) return false;
    VyrRawCollint triangles;
    // Within the sag both flags stay false, so a near point that leans towards no neighbour is
    // accepted.
    if (way.Norm() <= sag || accessor_->GetTrianglesOfEdge(vertex_, neighbour, triangles) != S_OK) continue;
    isOnBorder = isOnBorder || (triangles.Size() == 1 && accessor_->IsBorderEdge(vertex_, neighbour));
    for (const int triangle : triangles) {
      VyrMathPoint points[3];
      if (isAlongNormal || accessor_->GetTrianglePoints(triangle, points) != S_OK) continue;
      const VyrMathVector normal = (points[1] - points[0]) ^ (points[2] - points[0]);
      // One fitting triangle is enough, and later ones are then skipped.
      isAlongNormal = LeansAlong(way, normal, GetAngleLimit(*accessor_, angle));
    }
  }
  // Round the tip of a cone the normals point everywhere.
  return !isOnBorder || isAlongNormal;
}
