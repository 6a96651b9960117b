/*
 * Finds where edges and faces meet other than at the cells they share. The border visit compares
 * the uses of one face in pairs by their p-curves, while VyrFindContact lets a contact finder fill
 * a short-lived body and then sorts its domains. Both drop points at shared vertices, whose reach
 * Covers measures. A crossing of an edge with itself is sought apart, by intersecting the halves
 * of its curve and then going into each half.
 */
#include "VyrCellCrossings.h"

#include <cmath>
#include <memory>

#include "VyrBody.h"
#include "VyrContactFinder.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCrvCrv.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPoint.h"
#include "VyrTolerance.h"
#include "VyrTopCutting.h"
#include "VyrVertex.h"

namespace {

// Around a vertex everything is one place as far as its points lie apart.
bool Covers(const VyrCell* cell, const VyrMathPoint& place, double tolerance) {
  // The farthest of the vertex's points sets the reach: with one 0.003 from the middle and a
  // tolerance of 0.002, places nearer than 0.005 are covered.
  const VyrPoint* const points = static_cast<const VyrVertex*>(cell)->GetPoint();
  const VyrMathPoint middle = points->GetMathPoint();
  double reach = 0;
  for (int i = 1; i <= points->GetNbPoints(); ++i) {
    reach = std::max(reach, points->GetPoint(i)->GetMathPoint().DistanceTo(middle));
  }
  return place.DistanceTo(middle) < reach + tolerance;
}

// How two uses of a face's border meet away from a vertex that both edges share.
std::optional<VyrCheckDiagnosis::Contact> FindBorderContact(const VyrBorderUse& a, const VyrBorderUse& b) {
  // Two uses of one edge are no pair; how an edge meets itself is left to VyrFindSelfCrossing.
  if (a.edge == b.edge) return std::nullopt;
  VyrListPtrVyrCell common;
  a.edge->GetCommonCells(b.edge, common, 0);
  const std::unique_ptr<VyrIntersectionPCrvPCrv> crossing(
      VyrCreateIntersection(a.edge->GetFactory(), nullptr, a.pcurve, {a.start, a.end}, b.pcurve, {b.start, b.end}));
  crossing->Run();
  // A common stretch is answered before any point is looked at, even if it begins at a shared
  // vertex.
  if (crossing->GetNumberOfCurves()) return VyrCheckDiagnosis::kCommonStretch;
  const double tolerance = 2 * std::max({a.edge->GetTolerance().GetResolution(), a.edge->GetCurve()->GetGap(),
                                         b.edge->GetCurve()->GetGap()});
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrMathPoint point = crossing->GetMathPoint(1);
    const auto isAtVertex = [&](const VyrCell* vertex) { return Covers(vertex, point, tolerance); };
    // Edges that share no vertex leave the list empty, so none_of holds and their first point
    // already counts.
    if (std::none_of(common.begin(), common.end(), isAtVertex)) return VyrCheckDiagnosis::kCrossing;
  }
  return std::nullopt;
}

bool LiesOn(VyrVertex* vertex, const VyrListPtrVyrCell& cells) {
  VyrListPtrVyrCell supports;
  vertex->GetLyingOnCells(nullptr, supports);
  return std::any_of(supports.begin(), supports.end(), [&](const VyrCell* support) {
    return std::any_of(cells.begin(), cells.end(), [&](const VyrCell* cell) { return support->IsIn(cell); });
  });
}

// How far the tangent turns on the way; a crossing with itself takes half a turn at least.
double MeasureTurn(const VyrCurve* curve, double from, double to) {
  constexpr int kSteps = 16;
  double turn = 0;
  VyrMathVector last;
  for (int i = 0; i <= kSteps; ++i) {
    VyrMathVector tangent = curve->EvalFirstDerivative({from + (to - from) * i / kSteps, curve});
    // A tangent of no length has no direction; the next step is then measured from the last one
    // that had.
    if (tangent.Normalize() == 0) continue;
    // The arc tangent of sine and cosine stays exact for small angles. A full circle adds 16 steps
    // of an eighth of pi, together two pi.
    if (i > 0) turn += std::atan2((last ^ tangent).Norm(), last * tangent);
    last = tangent;
  }
  return turn;
}

std::optional<VyrMathPoint> FindSelfCrossing(VyrCurve* curve, double from, double to, int depth) {
  // Pieces that turn too little are given up without an intersection. The limit is a little below
  // half a turn because the sampled sum can fall short of the true one. Depth 6 tries pieces down
  // to 1/32 of the range.
  if (depth == 0 || MeasureTurn(curve, from, to) < 0.9 * VyrPI) return std::nullopt;
  const double middle = 0.5 * (from + to);
  const std::unique_ptr<VyrIntersectionCrvCrv> crossing(
      VyrCreateIntersection(curve->GetFactory(), nullptr, curve, curve));
  crossing->SetLimits({{from, curve}, {middle, curve}}, 1);
  crossing->SetLimits({{middle, curve}, {to, curve}}, 2);
  crossing->Run();
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrCrvParam first = crossing->GetCurveParam(1), second = crossing->GetCurveParam(2);
    // The halves share the middle; a closed curve also its ends.
    const double apart = second.GetParam() - first.GetParam();
    // On a range from 0 to 10, pairs closer than 0.01 are the shared middle and pairs farther
    // apart than 9.99 the joined ends; neither is a crossing.
    if (apart > 1e-3 * (to - from) && apart < (1 - 1e-3) * (to - from)) return curve->EvalPoint(first);
  }
  // Crossings between the halves are ruled out here, so what is left lies wholly inside one of
  // them.
  if (const auto found = FindSelfCrossing(curve, from, middle, depth - 1)) return found;
  return FindSelfCrossing(curve, middle, to, depth - 1);
}

}  // namespace

bool VyrVisitBorderCrossings(VyrFace* face,
                             const std::function<bool(VyrEdge*, VyrEdge*, VyrCheckDiagnosis::Contact)>& visit) {
  const VyrFaceBorder& border = VyrFaceBorder::Get(face);
  const std::vector<VyrBorderUse>& uses = border.GetUses();
  for (int i = 0; i < static_cast<int>(uses.size()); ++i) {
    VyrMathBox box;
    VyrEdge* const edge = uses[i].edge;
    if (!edge || !edge->GetBoundingBox(box)) continue;
    if (VyrFindSelfCrossing(edge) && visit(edge, edge, VyrCheckDiagnosis::kSelfCrossing)) return true;
    for (const int near : border.FindUsesNear(box, 0)) {
      // Skips the use itself and those before it, so that no pair of uses is visited twice.
      if (near <= i || !uses[near].edge) continue;
      const auto contact = FindBorderContact(uses[i], uses[near]);
      if (contact && visit(edge, uses[near].edge, *contact)) return true;
    }
  }
  return false;
}

std::optional<VyrCheckDiagnosis::Contact> VyrFindContact(VyrCell* a, VyrCell* b, VyrBody* places) {
  // The found body leaves its factory through this deleter on every way out, also when nothing was
  // found.
  const auto remove = [](VyrBody* body) { body->GetFactory()->Remove(body); };
  const std::unique_ptr<VyrBody, decltype(remove)> found(a->GetFactory()->CreateBody(), remove);
  VyrContactFinder finder(found.get(), nullptr);
  finder.SetOperand(0, a);
  finder.SetOperand(1, b);
  finder.SetIgnoreSharedVertices();
  if (!finder.FillBody()) return std::nullopt;
  VyrListPtrVyrCell common;
  a->GetCommonCells(b, common);
  std::optional<VyrCheckDiagnosis::Contact> contact;
  VyrTopCutting::DesactivateCutting(found.get());
  for (int i = 1; VyrDomain* const domain = found->GetDomain(i); ++i) {
    VyrCell* const cell = domain->GetCell(1);
    if (cell->GetDimension() == 0) {
      auto* const vertex = static_cast<VyrVertex*>(cell);
      const auto isAtCommon = [&](const VyrCell* shared) {
        return shared->GetDimension() == 0 &&
               Covers(shared, vertex->GetMathPoint(), 2 * a->GetTolerance().GetResolution());
      };
      // Only points are excused by shared cells; a curve that was found counts wherever it runs.
      if (LiesOn(vertex, common) || std::any_of(common.begin(), common.end(), isAtCommon)) continue;
    }
    const bool isStretch = cell->GetDimension() == 1 && a->GetDimension() == 1;
    // A stretch replaces a crossing found before it, but not the other way round: point, stretch,
    // point gives a stretch. Faces that meet along a curve count as crossing, since only edges can
    // have a stretch.
    if (!contact || isStretch) contact = isStretch ? VyrCheckDiagnosis::kCommonStretch : VyrCheckDiagnosis::kCrossing;
    if (places) places->AddDomain(domain);
  }
  return contact;
}

std::optional<VyrMathPoint> VyrFindSelfCrossing(const VyrEdge* edge) {
  VyrCrvParam from, to;
  edge->GetEndParams(from, to);
  // The ends are put in rising order because the search compares distances with the length of the
  // range, which must be positive.
  const auto [low, high] = std::minmax({from.GetParam(), to.GetParam()});
  return FindSelfCrossing(edge->GetCurve(), low, high, 6);
}
