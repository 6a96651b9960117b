/*
 * Measures how far the second body deviates from the first. Run checks the bodies and tessellates
 * the second one, then ComputeDeviation drops a perpendicular from its mesh vertices onto the
 * first body and refines the farthest pair. The mesh must exist before ComputeDeviation reads it.
 */
#include "VyrDeviationPerBodyBodyR17Driver.h"

#include "VyrBody.h"
#include "VyrDistanceR17Trace.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrNewtonConvergeDistanceMax.h"
#include "VyrPerpendicularFeet.h"
#include "VyrWithReason.h"

int VyrDeviationPerBodyBodyR17Driver::Run() {
  if (VyrIsMissing({GetFactory(), bodies_[0], bodies_[1]}) || !ownTopData_) return 1;
  for (const VyrBody* const body : bodies_) {
    if (body->GetDimension() != 2 || !body->IsHomogeneous() || !body->IsManifold()) {
      throw VyrWithReason(VyrTopOpIntError(14, "TopOpIntNotImplemented"),
                          "deviations are those of shells whose edges have two faces at most");
    }
  }
  // Only the second body is tessellated, so only this one has to be finite.
  if (bodies_[1]->IsInfinite()) return 1;
  const VyrDistanceR17Trace trace;
  TessellateBody2();
  trace.PrintTimes("Tessellate              computation");
  return ComputeDeviation() ? 0 : 1;
}

bool VyrDeviationPerBodyBodyR17Driver::ComputeDeviation() {
  const VyrPerpendicularFeet feet(bodies_[0]);
  std::vector<int> vertices;
  meshes_[1].GetVertexIndices(vertices);
  VyrPerpendicularFoot farthest;
  VyrMathPoint from;
  for (const int vertex : vertices) {
    VyrMathPoint point;
    if (!meshes_[1].GetVertexPoint(vertex, point)) continue;
    const VyrPerpendicularFoot foot = feet.Find(point);
    // Vertices without a foot do not count, and at equal distances the earlier one stays: of 2, 5,
    // 5 and 3 the first 5 is kept.
    if (!foot.face || (farthest.face && foot.distance <= farthest.distance)) continue;
    farthest = foot;
    from = point;
  }
  if (!farthest.face) return false;

  // The farthest mesh vertex is only a start, since the greatest distance may lie between
  // vertices.
  VyrNewtonConvergeDistanceMax refinement(bodies_[0], bodies_[1], farthest.point, from, GetFactory(), &*ownTopData_);
  refinement.Run();
  VyrMathPoint points[2];
  refinement.GetMathPoints(points[0], points[1]);
  refinement.GetSupportCells(cells_[0], cells_[1]);
  distance_ = refinement.GetDistance();
  hasPoints_ = true;
  SetResultPoint1(points[0]);
  SetResultPoint2(points[1]);
  // Distance and points are already stored; a support cell missing on either side still makes Run
  // return 1.
  return cells_[0] && cells_[1];
}
