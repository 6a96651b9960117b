/*
 * Holds the edges a limiting specification was given for, the ribbon edges assigned to them and
 * the edges that were kept. The specification that is set, blend vertex or dead lock, decides the
 * type by which partings choose among these infos.
 */
#include "VyrLimitingInfoForEdge.h"

#include "VyrEdge.h"
#include "VyrIsMissing.h"
#include "VyrVertex.h"

VyrLimitingInfoForEdge::VyrLimitingInfoForEdge(VyrBody* body, const VyrListPtrVyrEdge& specEdges)
    : body_(body), specEdges_(specEdges) {
  if (!specEdges.Size()) VyrKronull();
  VyrIsMissing({body});
}

// With both specifications or neither the two negations are equal, which gives VyrLimitingOther.
VyrLimitingType VyrLimitingInfoForEdge::GetType() const {
  if (!blendVertexSpec_ == !deadLockSpec_) return VyrLimitingOther;
  return blendVertexSpec_ ? VyrLimitingBlendVertex : VyrLimitingDeadLock;
}

void VyrLimitingInfoForEdge::SetRibbonEdges(const VyrListPtrVyrEdge& edges) {
  if (!edges.Size()) VyrKronull();
  ribbonEdges_.Append(edges);
}

void VyrLimitingInfoForEdge::SetKeptEdges(const VyrListPtrVyrEdge& edges) {
  if (!edges.Size()) VyrKronull();
  keptEdges_.Append(edges);
  // The same edge may be handed in by several calls.
  keptEdges_.RemoveDuplicates();
}

void VyrLimitingInfoForEdge::SetSpecForBlendVertex(VyrBlendVertexSpec* spec) {
  VyrIsMissing({spec});
  blendVertexSpec_ = spec;
}

void VyrLimitingInfoForEdge::SetSpecForDeadLock(VyrDynEdgeFilletRibbon* spec) {
  VyrIsMissing({spec});
  deadLockSpec_ = spec;
}
