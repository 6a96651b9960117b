#include "VyrExtrapolWireOnShellAtVtxBorderOpr.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrVertex.h"

std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr> VyrExtrapolWireOnShellAtVtxBorderOpr::CreateNextOperator() {
  if (IsStuck()) return startsAtShellVertex_ ? nullptr : GoOnFromVertex(RetrieveVertexUnderVertex(GetEndVertex()));
  if (GetEndShellVertex()) return GoOnFromVertex(GetEndShellVertex());
  return GetEndShellEdge() ? GoOn(GetEndShellEdge()) : nullptr;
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
