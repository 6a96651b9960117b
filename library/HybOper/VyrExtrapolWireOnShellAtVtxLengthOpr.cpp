/*
 * Extends a wire over a shell until a requested length is reached. Run lets the border operator
 * lay its edges and adds their lengths to a running total. CreateNextOperator then weighs that
 * total against the goal, and NewOperatorAtEndVertex passes it on to the operator that continues
 * from the end vertex.
 */
#include "VyrExtrapolWireOnShellAtVtxLengthOpr.h"

#include "VyrEdge.h"
#include "VyrKroOutput.h"

void VyrExtrapolWireOnShellAtVtxLengthOpr::Run() {
  VyrExtrapolWireOnShellAtVtxBorderOpr::Run();
  for (const VyrEdge* const edge : GetResultEdges()) localLengthAchieved_ += edge->GetLength();
  totalLengthAchieved_ += localLengthAchieved_;
}

// Away from the border, with 10 to achieve and 4 laid, the wire goes on over the shell edge at its
// end. With 10 laid, or without such an edge, null ends the chain.
std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr> VyrExtrapolWireOnShellAtVtxLengthOpr::CreateNextOperator() {
  const bool isShort = totalLengthAchieved_ < lengthToAchieve_;
  // The wire may end at a vertex of the shell, and the border leads from one to the next.
  if (totalLengthAchieved_ == 0 || (isShort && FollowsBorder())) {
    return VyrExtrapolWireOnShellAtVtxBorderOpr::CreateNextOperator();
  }
  return isShort && GetEndShellEdge() ? GoOn(GetEndShellEdge()) : nullptr;
}

std::unique_ptr<VyrExtrapolWireOnShellAtVtxBorderOpr> VyrExtrapolWireOnShellAtVtxLengthOpr::NewOperatorAtEndVertex() {
  auto next = std::make_unique<VyrExtrapolWireOnShellAtVtxLengthOpr>(GetEndVertex(), shell_, factory_, workingBody_,
                                                                     shellBody_, lengthToAchieve_, journal_, context_);
  // Without this the next operator would count from zero and lay too much.
  next->totalLengthAchieved_ = totalLengthAchieved_;
  return next;
}

void VyrExtrapolWireOnShellAtVtxLengthOpr::DumpObj(VyrKroOutput& out, short, short) const {
  out << "Total length to achieve      = " << lengthToAchieve_ << "\n"
      << "Total length achieved so far = " << totalLengthAchieved_ << "\n"
      << "Local length achieved        = " << localLengthAchieved_ << "\n";
}
