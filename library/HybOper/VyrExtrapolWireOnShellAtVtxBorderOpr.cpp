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

std::unique_ptr<VyrExtrapolWireOnShellAtVtxBorderOpr> VyrExtrapolWireOnShellAtVtxBorderOpr::GoOn(VyrEdge* over,
                                                                                                 VyrFace* face) {
  auto next = NewOperatorAtEndVertex();
  next->ComputeStartConditionsFromPrev(this, over, face);
  return next->GetFace() ? std::move(next) : nullptr;
}

// A vertex does not tell which face takes the wire over: the first one does on which an edge can be laid.
std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr> VyrExtrapolWireOnShellAtVtxBorderOpr::GoOnFromVertex(
    VyrVertex* shellVertex) {
  if (!shellVertex) return nullptr;
  VyrListPtrVyrCell edges;
  shellVertex->GetBoundedCells(shellBody_, edges);
  for (VyrCell* const edge : edges) {
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(shellBody_, faces);
    for (VyrCell* const face : faces) {
      auto next = GoOn(static_cast<VyrEdge*>(edge), static_cast<VyrFace*>(face));
      VyrEdge* const trial = next && !next->StopsAtBorder() ? next->LayEdge() : nullptr;
      if (!trial) continue;
      factory_->Remove(trial);
      next->startsAtShellVertex_ = true;
      return next;
    }
  }
  return nullptr;
}
