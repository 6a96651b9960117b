#include "VyrExtrapolWireOnShellAtVtxBorderOpr.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrVertex.h"

namespace {

// The end of a joined edge, where a vertex in the gap lies beside that.
VyrVertex* FindCornerBeside(const VyrVertex* vertex, const VyrEdge* joined) {
  if (!vertex || !joined) return nullptr;
  VyrVertex* ends[2];
  joined->GetVertices(ends[0], ends[1]);
  for (VyrVertex* const end : ends) {
    const bool isBeside =
        end && end->GetMathPoint().DistanceTo(vertex->GetMathPoint()) <= 2 * joined->GetCurve()->GetGap();
    if (isBeside) return end;
  }
  return nullptr;
}

}  // namespace

std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr> VyrExtrapolWireOnShellAtVtxBorderOpr::CreateNextOperator() {
  if (!IsStuck()) {
    if (GetEndShellVertex()) return GoOnFromVertex(GetEndShellVertex());
    if (!GetEndShellEdge()) {
      auto next = GetResultEdges().Size() ? NewOperatorAtEndVertex() : nullptr;
      if (next) next->ComputeStartConditionsInFace(this);
      return next;
    }
    if (auto next = GoOn(GetEndShellEdge())) return next;
  }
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
  return next->GetFace() ? std::move(next) : nullptr;
}

std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr> VyrExtrapolWireOnShellAtVtxBorderOpr::GoOnFromVertex(
    VyrVertex* shellVertex) {
  if (!shellVertex) return nullptr;
  auto next = NewOperatorAtEndVertex();
  next->ComputeStartConditionsAround(this, shellVertex);
  if (!next->GetFace()) return nullptr;
  next->startsAtShellVertex_ = true;
  return next;
}
