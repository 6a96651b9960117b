#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveComputation.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrKroSpecialAccess.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrSubstitution.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// Merging and removing of cells, and simpler curves for edges.

namespace {

// Puts an edge on a curve that holds a member of its present one. Its ends keep their places; false when none of these
// members goes so far.
bool MoveToCurve(VyrEdge* edge, VyrEdgeCurve* curve) {
  short orientation = 1;
  VyrEdgeCurve* const former = edge->GetCurve(&orientation);
  if (former == curve) return true;
  VyrPointOnEdgeCurve* points[2] = {nullptr, nullptr};
  edge->GetEndPoints(points[0], points[1]);
  if (!points[0] || !points[1]) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  // A member of both tells the relative sense and carries the places over.
  VyrCurve* common = nullptr;
  VyrCrvParam ends[2];
  for (int i = 1; !common && i <= former->GetNbCurves(); ++i) {
    VyrCurve* const member = former->GetCurve(i);
    const bool holdsBoth = curve->IsContaining(member) && points[0]->GetCrvParamOn(member, ends[0]) &&
                           points[1]->GetCrvParamOn(member, ends[1]);
    if (holdsBoth) common = member;
  }
  if (!common) return false;
  for (const int end : {0, 1}) {
    points[end] = edge->GetFactory()->CreatePointOnEdgeCurve(curve, common, ends[end]);
  }
  edge->SetCurve(curve, orientation * former->GetOrientation(common) * curve->GetOrientation(common), points[0],
                 points[1]);
  return true;
}

void PutOnCurve(VyrEdge* edge, VyrEdgeCurve* curve) {
  if (!MoveToCurve(edge, curve)) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
}

// One curve that holds the representations of both edges; null when they are too far apart.
VyrEdgeCurve* MakeCommonCurve(VyrEdge* a, VyrEdge* b, bool reversed) {
  VyrEdgeCurve *const first = a->GetCurve(), *const second = b->GetCurve();
  if (second->IsContaining(first)) return second;
  if (first->IsContaining(second)) return first;
  VyrCrvParam startA, endA, startB, endB;
  a->GetEndParams(startA, endA);
  b->GetEndParams(startB, endB);
  if (reversed) std::swap(startB, endB);
  const std::unique_ptr<VyrEdgeCurveComputation> tie(
      VyrCreateEdgeCurveComputation(a->GetFactory(), nullptr, second, first));
  tie->SetLimits(startB, endB, startA, endA);
  const double resolution = a->GetTolerance().GetResolution();
  // Ends that are one vertex already may stand apart as far as that vertex allows.
  VyrVertex *endsA[2], *endsB[2];
  a->GetVertices(endsA[0], endsA[1]);
  b->GetVertices(endsB[0], endsB[1]);
  if (reversed) std::swap(endsB[0], endsB[1]);
  double apart = 0;
  if (endsA[0] == endsB[0]) apart = first->EvalPoint(startA).DistanceTo(second->EvalPoint(startB));
  if (endsA[1] == endsB[1]) apart = std::max(apart, first->EvalPoint(endA).DistanceTo(second->EvalPoint(endB)));
  // What begins on one side of a gap is just as far from the other side as the gap is wide.
  const double widest = std::max({first->GetGap(), second->GetGap(), apart});
  tie->SetTolerance(std::max(resolution, widest + resolution / 10));
  tie->Run();
  return tie->GetEdgeCurve();
}

// Of an edge curve that goes farther than some of the members.
VyrEdgeCurve* TieCommonPart(const VyrEdgeCurve& curve, const VyrListPtrVyrCurve& members) {
  std::vector<VyrCrvLimits> limits;
  std::vector<short> senses;
  const short first = curve.GetOrientation(members[1]);
  for (VyrCurve* const member : members) {
    limits.push_back(curve.ConvertLimits(curve.GetLimits(), member));
    if (member != members[1]) limits.back().SetToIntersection(member->GetMaxLimits());
    senses.push_back(curve.GetOrientation(member) * first);
  }
  return curve.GetFactory()->CreateEdgeCurve(members, limits.data(), senses.data(), curve.GetGap());
}

// What lies on a vertex lies on no edge that ends there.
void DropLinksBesideEnds(VyrVertex* vertex) {
  if (!vertex->HasLyingLinks()) return;
  VyrListPtrVyrCell supports;
  VyrTopologicalOperator::GetAllCellSupports(vertex, supports);
  for (VyrCell* const edge : supports) {
    const auto isItsEnd = [&](const VyrCell* other) { return other->GetDimension() == 0 && other->IsBounding(edge); };
    if (edge->GetDimension() != 1 || std::ranges::none_of(supports, isItsEnd)) continue;
    while (vertex->GetLyingLinks().Find(edge)) vertex->GetLyingLinks().Remove(edge);
  }
}

}  // namespace

// ---- Merging

VyrVertex* VyrTopologicalOperator::MergeVertices(VyrVertex* kept, VyrVertex* merged, int, VyrBody*,
                                                 VyrListPtrVyrTopology*) {
  if (!kept || !merged || kept == merged) return kept;
  if (VyrPoint* const points = merged->GetPoint()) {
    const VyrRef<VyrPoint> held(points);
    for (int i = 1; i <= points->GetNbPoints(); ++i) kept->JoinPoint(points->GetPoint(i));
  }
  VyrSubstitution(nullptr, GetJournal()).ReplaceVertex(merged, kept);
  DropLinksBesideEnds(kept);
  merged->GetFactory()->Remove(merged);
  return kept;
}

void VyrTopologicalOperator::MergeEdges(VyrEdge* kept, VyrEdge* merged, int reversed, VyrBody*,
                                        VyrListPtrVyrTopology*) {
  if (!kept || !merged || kept == merged) return;
  if (!kept->GetCurve() || !merged->GetCurve()) return VyrKronull();
  if (kept->GetCurve() != merged->GetCurve()) {
    VyrEdgeCurve* const common = MakeCommonCurve(kept, merged, reversed != 0);
    if (!common) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
    PutOnCurve(kept, common);
    // The common curve knows that of a frozen edge, which stays as it is.
    if (!merged->IsFrozen()) PutOnCurve(merged, common);
    return;
  }
  VyrVertex *ends[2], *others[2];
  kept->GetVertices(ends[0], ends[1]);
  merged->GetVertices(others[0], others[1]);
  if (reversed) std::swap(others[0], others[1]);
  for (const int end : {0, 1}) MergeVertices(ends[end], others[end]);
  VyrEdgeChain chain;
  chain.edges.Append(kept);
  chain.senses.Append(reversed ? -1 : 1);
  VyrSubstitution(nullptr, GetJournal()).ReplaceEdge(merged, chain);
}

void VyrTopologicalOperator::SimplifyECrvs(const VyrListPtrVyrEdge& edges, VyrBody* body, int) {
  // The curves that faces of the body still need, for each edge curve.
  std::vector<VyrEdgeCurve*> curves;
  std::unordered_map<VyrEdgeCurve*, VyrListPtrVyrEdge> users;
  std::unordered_map<VyrEdgeCurve*, VyrListPtrVyrCurve> needed;
  for (VyrEdge* const edge : edges) {
    VyrEdgeCurve* const curve = edge ? edge->GetCurve() : nullptr;
    if (!curve || edge->IsFrozen()) continue;
    if (!users.contains(curve)) curves.push_back(curve);
    users[curve].Append(edge);
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(body, faces);
    for (VyrCell* const face : faces) {
      for (const short side : {1, -1}) {
        VyrPCurve* const pcurve = edge->GetPCurve(static_cast<VyrFace*>(face), side);
        if (pcurve) needed[curve].AppendIfAbsent(pcurve);
      }
    }
  }
  for (VyrEdgeCurve* const curve : curves) {
    VyrListPtrVyrCurve& members = needed[curve];
    // Without a face the reference curve is all that an edge needs.
    if (!members.Size()) members.Append(curve->GetReferenceCurve());
    if (members.Size() == curve->GetNbCurves()) continue;
    VyrEdgeCurve* simple = VyrSimCurve::CreateFromTied(*curve, members);
    if (!simple) simple = TieCommonPart(*curve, members);
    if (!simple) continue;
    // An edge that goes farther than what is needed keeps its curve.
    int moved = 0;
    for (VyrEdge* const edge : users[curve]) moved += MoveToCurve(edge, simple) ? 1 : 0;
    if (moved == users[curve].Size()) curve->GetFactory()->GiveUp(curve);
    if (!moved) curve->GetFactory()->GiveUp(simple);
  }
}

// ---- Removing

// Takes a cell out of the model with what only it uses, and reports what went.
void VyrTopologicalOperator::RemoveUnused(VyrCell* cell) {
  VyrListPtrVyrCell cells;
  cell->GetAllCells(cells);
  std::vector<VyrRef<VyrCell>> held(cells.begin(), cells.end());
  cell->GetFactory()->Remove(cell);
  if (!GetJournal()) return;
  VyrListPtrVyrGeometry gone;
  for (VyrCell* const one : cells) {
    const int dimension = one->GetDimension();
    const bool isReported = (dimension == 1 && reportsEdges_) || (dimension == 2 && reportsFaces_);
    if (one->IsDeleted() && isReported) gone.Append(one);
  }
  GetJournal()->ReportDeletion(gone);
}

void VyrTopologicalOperator::DestroyVertex(VyrVertex* vertex) {
  if (!vertex || vertex->IsDeleted()) return;
  if (vertex->HasLyingLinks()) vertex->GetLyingLinks().RemoveAll();
  VyrListPtrVyrCell edges;
  vertex->GetBoundedCells(nullptr, edges);
  for (VyrCell* const edge : edges) {
    if (!edge->IsFrozen()) edge->RemoveBoundingCell(vertex);
  }
  if (!vertex->IsUsed() && !vertex->IsProtected()) RemoveUnused(vertex);
}

void VyrTopologicalOperator::DestroyEdge(VyrEdge* edge, int mode, VyrFace* only, bool keepVertices, bool) {
  if (!edge || edge->IsDeleted()) return;
  if (mode != 0 && edge->GetHolders().Size() > 0) return;
  if (edge->HasLyingLinks()) edge->GetLyingLinks().RemoveAll();
  VyrListPtrVyrDomain domains;
  for (const VyrUse& use : edge->GetHolders()) {
    if (use.holder->GetRole() == VyrTopology::kDomain && (!only || use.holder->IsIn(only))) {
      domains.AppendIfAbsent(static_cast<VyrDomain*>(use.holder));
    }
  }
  for (VyrDomain* const domain : domains) domain->RemoveCell(edge);
  if (edge->IsUsed() || edge->IsProtected()) return;
  if (keepVertices) {
    VyrVertex* ends[2];
    edge->GetVertices(ends[0], ends[1]);
    for (VyrVertex* const end : ends) {
      if (end) edge->RemoveBoundingCell(end);
    }
  }
  RemoveUnused(edge);
}

void VyrTopologicalOperator::RemoveCell(VyrCell* cell) {
  if (!cell || cell->IsDeleted()) return;
  RemoveUnused(cell);
}

void VyrTopologicalOperator::RemoveBody(VyrBody* body) {
  if (body && !body->IsDeleted()) body->GetFactory()->Remove(body, 1, GetJournal());
}
