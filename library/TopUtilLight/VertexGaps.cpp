/*
 * Measures how far the places of a vertex lie apart, and tidies up edges and points around
 * operations on shells. For the gap, GetPlaces tries one source of places after another, and the
 * greatest distance among them and the reference is the result. SimplifyFatEdge filters the edges
 * of a shell through MayBeSimplified and simplifies the chosen ones in one call at the end. The
 * functions share no state; required arguments that are missing are reported and end the call
 * early.
 */
#include "VertexGaps.h"

#include <cstdlib>

#include "CellSupports.h"
#include "TopoUtilitiesForLight.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrIntersectionCurve.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrMacroPoint.h"
#include "VyrMathPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

// Older levels know no place of a vertex that ends no edge of the body.
void GetPlaces(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrBody* body, VyrShell* shell,
               bool isRecent, VyrRawColl<VyrMathPoint>& places) {
  if (body && shell) ComputeMathPointsOnVertexAndShell(configuration, vertex, shell, body, places);
  // Each source is tried only when the one before it gave nothing: first the shell, then the
  // border edges in the body, then the macro point of the vertex.
  if (places.Size()) return;
  VyrListPtrVyrPointOnEdgeCurve points;
  if (body && vertex->IsIn(body)) {
    VyrListPtrVyrEdge edges;
    GetBorderEdgesOnVertex(configuration, vertex, body, edges, 0);
    for (const VyrEdge* edge : edges) {
      if (VyrPointOnEdgeCurve* point = vertex->GetPointOnEdge(edge)) points.Append(point);
    }
  }
  if (!points.Size() && (isRecent || !body)) GetPOECsInMacroPointOfVertex(vertex, points);
  for (const VyrPointOnEdgeCurve* point : points) places.Append(point->GetMathPoint());
}

bool MayBeSimplified(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrEdge* edge, bool freeBordersOfKind,
                     const VyrListPtrVyrEdge* excluded) {
  const VyrVertex *start = edge->GetStartVertex(), *end = edge->GetEndVertex();
  if (VyrIsMissing({start, end})) return false;
  const bool isOpen = !edge->IsFrozen() && !start->IsFrozen() && !end->IsFrozen();
  if (!isOpen || !edge->IsIn(body)) return false;
  int faces = 0, supports = 0;
  // Edges that are no free border pass at once. The two counts are filled by the call but not
  // needed here.
  if (!IsFreeBorderEdge(body, configuration, edge, faces, supports)) return true;
  // In this mode the curve alone decides, and the excluded list is not looked at. Otherwise a null
  // list excludes nothing.
  if (freeBordersOfKind) return edge->GetCurve() && edge->GetCurve()->IsATypeOf(VyrIntersectionCurve::kTypeId);
  return !excluded || !excluded->Locate(edge);
}

}  // namespace

void ComputeGapOnVertex(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrMathPoint& reference,
                        VyrBody* body, double& gap, VyrShell* shell) {
  gap = 0.0;
  if (VyrIsMissing({vertex})) return;
  const bool isRecent = VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_InitVertexGapEval_Enhancement1);
  const bool knowsForeignShells =
      isRecent || VyrIsAtLevel(configuration, VyrKroVersionLevel_Relim_Compl_DiffDomains_DuplicConfSupp);
  // Without the shell, the search for places starts at the later sources.
  if (knowsForeignShells && body && !vertex->IsIn(body)) shell = nullptr;
  VyrRawColl<VyrMathPoint> places;
  GetPlaces(configuration, vertex, body, shell, isRecent, places);
  // Squares are compared and one root is taken at the end. With places at 3 and 0 on a line and
  // the reference at 5, the pair gives 9 and the reference 4 and 25, so the gap is 5; older levels
  // leave out the 25 and arrive at 3. Without places the gap is 0.
  double square = 0.0;
  for (int i = 1; i <= places.Size(); ++i) {
    for (int j = i + 1; j <= places.Size(); ++j) square = std::max(square, places[i].SquareDistanceTo(places[j]));
    // Older levels passed over the last place.
    if (isRecent || i < places.Size()) square = std::max(square, places[i].SquareDistanceTo(reference));
  }
  gap = std::sqrt(square);
}

void SimplifyFatEdge(VyrSoftwareConfiguration* configuration, VyrShell* shell, VyrBody* body,
                     unsigned char freeBordersOfKind, VyrListPtrVyrEdge* excluded, unsigned char releaseCutting) {
  if (VyrIsMissing({configuration, shell, body})) return;
  VyrTopData data(configuration);
  VyrTopologicalOperator op(body->GetFactory(), &data, body);
  VyrListPtrVyrCell edges;
  VyrListPtrVyrEdge toSimplify;
  shell->GetAllCells(edges, 1);
  for (VyrCell* cell : edges) {
    auto* edge = static_cast<VyrEdge*>(cell);
    if (!MayBeSimplified(configuration, body, edge, freeBordersOfKind, excluded)) continue;
    VyrListPtrVyrCell bounded, supports;
    edge->GetBoundedCells(body, bounded);
    VyrTopologicalOperator::GetAllCellSupports(edge, supports, 0);
    // An edge with supports is taken only when these may be released, and each support is released
    // first, by the call for its dimension. An edge without supports is taken only when it bounds
    // nothing in the body.
    if (supports.Size() && releaseCutting) {
      for (VyrCell* support : supports) {
        if (support->GetDimension() == 2) op.UnsetCutting(static_cast<VyrFace*>(support), edge);
        if (support->GetDimension() == 1) op.UnsetCutting(static_cast<VyrEdge*>(support), edge, nullptr);
      }
      toSimplify.Append(edge);
    } else if (!supports.Size() && !bounded.Size()) {
      toSimplify.Append(edge);
    }
  }
  op.SimplifyECrvs(toSimplify, body, 0);
}

unsigned char XShellsAndClean(VyrShell* shell1, VyrShell* shell2, VyrBody* body1, VyrBody* body2,
                              VyrTopologicalOperator& op, unsigned char recompute) {
  if (VyrIsMissing({shell1, shell2, body1, body2})) return 0;
  int strings = 0;
  VyrEdge** edges = nullptr;
  int *counts = nullptr, *closed = nullptr;
  VyrVertex **starts = nullptr, **ends = nullptr;
  VyrBody* common =
      op.IntersectShells(shell1, shell2, body1, body2, 0, 1, strings, edges, counts, closed, starts, ends);
  if (common) {
    int number = 0;
    // The edges of all strings lie one after another in a single array, so its length is the sum
    // of the counts: strings of 2 and 3 edges make 5.
    for (int i = 0; i < strings; ++i) number += counts[i];
    for (int i = 0; i < number; ++i) {
      if (edges[i]) op.DestroyEdge(edges[i], 1);
    }
    op.RemoveBody(common);
  }
  // The arrays belong to this function after the call. Those that were never filled are still
  // null, which free accepts.
  std::free(edges);
  std::free(counts);
  std::free(closed);
  std::free(starts);
  std::free(ends);
  if (recompute) {
    op.RecalculateTouched(shell1);
    op.RecalculateTouched(shell2);
  }
  return strings > 0;
}

void TransfertPoecAndPosBeforeMergingVertices(VyrVertex* kept, VyrVertex* merged, VyrCell* cell) {
  // A missing merged vertex ends up as a missing point, so the one check below covers both.
  VyrPoint* from = merged ? merged->GetPoint() : nullptr;
  const VyrGeometry* geometry = cell ? cell->GetGeometry() : nullptr;
  if (VyrIsMissing({kept, from, geometry})) return;
  if (!from->IsATypeOf(VyrMacroPoint::kTypeId)) return;
  VyrPoint* point = static_cast<VyrMacroPoint*>(from)->GetPointOn(geometry);
  if (!point) return;
  // The kept vertex takes the point before the merged one gives it up, so the point is at no time
  // without a vertex.
  kept->JoinPoint(point);
  merged->WithdrawPoint(point, VyrAs<VyrEdge>(cell));
}
