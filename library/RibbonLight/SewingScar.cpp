/*
 * Remembers edges along the seam and cleans their disconnection data at the end. Take and
 * TakePieces gather them while cells are cut, and each holds references to what it has gathered.
 * Clean looks up in the journal what the edges have become, merges free ones if asked to, and then
 * cleans those that are present.
 */
#include "SewingScar.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrTopRibObject.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {
// Both end vertices must exist and be touched as well as the edge.
bool IsTouchedThroughout(const VyrEdge& edge, const VyrBody* body) {
  const VyrVertex *const start = edge.GetStartVertex(), *const end = edge.GetEndVertex();
  return edge.IsTouched(body) && start && end && start->IsTouched(body) && end->IsTouched(body);
}

// What the edges have become, as far as it is still there.
VyrListPtrVyrEdge GetPresent(const VyrListPtrVyrEdge& edges, const VyrKroJournalList* journal, const VyrBody* within) {
  VyrListPtrVyrEdge present;
  for (VyrEdge* const edge : edges) {
    if (!edge) continue;
    VyrListPtrVyrGeometry lasts{edge};
    // With a journal, the edge is replaced by its last images, which may be several; without one,
    // it stands for itself.
    if (journal) lasts.RemoveAll(), journal->FindLasts(edge, lasts);
    for (VyrGeometry* const last : lasts) {
      VyrEdge* const image = VyrTopRibObject::ConvertToEdge(last);
      if (image && !image->IsDeleted() && image->GetBody() && (!within || image->IsIn(within))) present.Append(image);
    }
  }
  return present;
}
}  // namespace

void SewingScar::Take(VyrEdge* edge, const VyrBody* body) {
  if (VyrIsMissing({edge->GetStartVertex(), edge->GetEndVertex()}) || !IsTouchedThroughout(*edge, body)) return;
  // The order matters: an excluded edge must not get into the list, and an edge that is already
  // there is not held a second time.
  if (excluded_.Locate(edge) || !edges_.AppendIfAbsent(edge)) return;
  taken_.emplace_back(edge);
}

void SewingScar::TakePieces(const VyrListPtrVyrEdge& edges, const VyrBody* body) {
  for (VyrEdge* const edge : edges) {
    if (IsTouchedThroughout(*edge, body)) pieces_.emplace_back(edge);
  }
}

void SewingScar::Clean(VyrTopologicalOperator& op, VyrBody* body, VyrKroJournalList* edgesJournal) {
  for (VyrEdge* const edge : GetPresent(cleanedFirst_, edgesJournal, nullptr)) op.CleanDisconnectInfo(edge, 1, 1);
  for (const VyrRef<VyrEdge>& edge : pieces_) {
    // A piece that has left its body is no longer of use.
    if (edge->GetBody()) edges_.Append(edge.get());
  }
  const VyrListPtrVyrEdge present = GetPresent(edges_, edgesJournal, body);
  if (isMerging_) {
    VyrListPtrVyrEdge free;
    for (VyrEdge* const edge : present) {
      VyrListPtrVyrCell supports;
      VyrTopologicalOperator::GetAllCellSupports(edge, supports);
      // Free means that the edge bounds no cell of the body and lies on none.
      if (!edge->GetNbBoundedCells(body) && !supports.Size()) free.Append(edge);
    }
    if (free.Size()) op.SimplifyECrvs(free, body, 0);
    // Below this level, merging takes the place of the cleaning.
    if (!VyrIsAtLevel(op.GetSoftwareConfiguration(), VyrKroVersionLevel_Ribbon_UpdateCutting_MixedVertexEdgeCase)) {
      return;
    }
  }
  for (VyrEdge* const edge : present) op.CleanDisconnectInfo(edge, 1, 1);
}
