/*
 * Finds the element that carries the way on after one has laid its edges: around a vertex of the
 * shell, on within the face, or over an edge to a neighbouring face. If that fails, a corner near
 * the end is tried, and null ends the chain.
 */
#include "VyrExtrapolWireOnShellAtVtxBorderOpr.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {

// The end of an edge, where a vertex on it, or in its gap, lies beside that.
VyrVertex* FindCornerBeside(const VyrVertex* vertex, const VyrEdge* edge) {
  if (!vertex || !edge) return nullptr;
  constexpr double kBeside = 10;  // in resolutions
  // With no gap and a resolution of 0.001 the reach is 0.01; a gap of 0.002 makes it 0.014.
  const double reach = 2 * edge->GetCurve()->GetGap() + kBeside * edge->GetTolerance().GetResolution();
  VyrVertex* ends[2];
  edge->GetVertices(ends[0], ends[1]);
  for (VyrVertex* const end : ends) {
    if (end && end->GetMathPoint().DistanceTo(vertex->GetMathPoint()) <= reach) return end;
  }
  return nullptr;
}

}  // namespace

std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr> VyrExtrapolWireOnShellAtVtxBorderOpr::CreateNextOperator() {
  // A stuck element skips the usual ways and goes straight to the corner below.
  if (!IsStuck()) {
    if (GetEndShellVertex()) return GoOnFromVertex(GetEndShellVertex());
    if (!GetEndShellEdge()) {
      // The way ended inside the face. Without any edge laid there is nothing to go on from.
      auto next = GetResultEdges().Size() ? NewOperatorAtEndVertex() : nullptr;
      if (next) next->ComputeStartConditionsInFace(this);
      return next;
    }
    if (auto next = GoOn(GetEndShellEdge())) return next;
  }
  // An element that itself began around a vertex does not try a corner again, which could turn on
  // the spot.
  if (startsAtShellVertex_) return nullptr;
  VyrVertex* const below = RetrieveVertexUnderVertex(GetEndVertex());
  return GoOnFromVertex(below ? below : FindCornerBeside(GetEndVertex(), GetEndShellEdge()));
}

std::unique_ptr<VyrExtrapolWireOnShellAtVtxBorderOpr> VyrExtrapolWireOnShellAtVtxBorderOpr::NewOperatorAtEndVertex() {
  return std::make_unique<VyrExtrapolWireOnShellAtVtxBorderOpr>(GetEndVertex(), shell_, factory_, workingBody_,
                                                                shellBody_, journal_, context_);
}

std::unique_ptr<VyrExtrapolWireOnShellAtVtxBorderOpr> VyrExtrapolWireOnShellAtVtxBorderOpr::GoOn(VyrEdge* over) {
  auto next = NewOperatorAtEndVertex();
  next->ComputeStartConditionsFromPrev(this, over);
  // The start conditions leave the face empty if no way was found; null lets the caller try the
  // corner.
  return next->GetFace() ? std::move(next) : nullptr;
}

std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr> VyrExtrapolWireOnShellAtVtxBorderOpr::GoOnFromVertex(
    VyrVertex* shellVertex) {
  if (!shellVertex) return nullptr;
  auto next = NewOperatorAtEndVertex();
  next->ComputeStartConditionsAround(this, shellVertex);
  if (!next->GetFace()) return nullptr;
  // Read by the new element's own CreateNextOperator.
  next->startsAtShellVertex_ = true;
  return next;
}
