// The end of a sewing: cells that nothing separates any more are merged, and all that only the run needed goes.
#include "RibVersionSwitches.h"
#include "SewingTrace.h"
#include "TopoUtilitiesForLight.h"
#include "VyrBody.h"
#include "VyrBodyInputElementAttribute.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrRibTopOp.h"
#include "VyrSewing.h"
#include "VyrSewingCompl.h"
#include "VyrSewingOpt.h"
#include "VyrShell.h"
#include "VyrSimplifyOperator.h"
#include "VyrTopJournalSpy.h"
#include "VyrTopologicalOperator.h"

void VyrSewing::SimplifySeam(const VyrListPtrVyrCell& transferred) {
  // The sewing may have replaced these faces, so the journal is asked for their last descendants,
  // and those are taken out of the seam.
  if (_FacesNotToSimplify && journal_) {
    for (VyrFace* const face : *_FacesNotToSimplify) {
      VyrListPtrVyrGeometry lasts;
      journal_->FindLasts(face, lasts);
      seam_.RemoveFaces(lasts);
    }
  }
  if (!seam_.HasFaces() && !transferred.Size()) return;
  VyrCellHashTable cells;
  seam_.GetEdges(cells);
  // Runs while the table holds only the seam's own edges; the skin edges of the transferred cells
  // are asked for afterwards.
  if (modes_.splitsByConvexity && VyrIsAtLevel(configuration_, VyrKroVersionLevel_Sewing_CvSplitter)) {
    SplitEdgesForConvexityChange(&cells, scar_.GetEdges());
  }
  seam_.GetSkinEdges(transferred, cells);

  // Set before the simplification runs, so that the attribute already has the journal when cells
  // are merged.
  if (auto* const follower = VyrBodyInputElementAttribute::GetInputElementAttribute(finalBody_)) {
    follower->SetJournal(journal_);
  }
  VyrTopData data(configuration_, journal_);
  VyrSimplifyOperator simplify(finalBody_->GetFactory(), &data);
  simplify.SetBody(finalBody_, supportDomain_);
  simplify.SimplifyByCells(cells);
  if (edgesJournal_) simplify.SetEdgeReporting(edgesJournal_);
  try {
    simplify.Run();
  } catch (const VyrError&) {
    // Older models keep their seam as it is.
    if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_Sewing_R31SP1_JournalThrow)) throw;
  }
  TraceJournal(journal_);
}

void VyrSewing::RemoveDanglingFaces() {
  const bool isBlend =
      ribTopOp_ && ribTopOp_->GetAsBlendTopOp() && VyrIsAtLevel(configuration_, VyrKroVersionLevel_Relim_R24SP3);
  const bool isWanted = isBlend || (options_ && options_->GetAngleTypeForAddRemCase() > 1);
  // Without a journal there are no candidates, and a support that bounds a cell of the body is
  // left as it is.
  if (!isWanted || !journal_ || !supportDomain_->GetBoundedCell(finalBody_)) return;
  VyrListPtrVyrCell candidates, before, after;
  // Only faces that this journal shows as created or changed are candidates. Of the changed ones
  // the later state counts, and a face in both lists is examined once.
  VyrTopJournalSpy::GetCreatedCells(journal_, 2, candidates);
  VyrTopJournalSpy::GetModifiedCells(journal_, 2, before, after);
  candidates.Append(after);
  candidates.RemoveDuplicates();
  VyrListPtrVyrFace dangling;
  for (VyrCell* const cell : candidates) {
    if (!cell || !supportDomain_->GetPosition(cell)) continue;
    auto* const face = static_cast<VyrFace*>(cell);
    VyrListPtrVyrEdge edges;
    VyrRawCollint loops;
    int count = 0;
    GetPseudoLoop(face, edges, &loops, &count, nullptr);
    bool isHeld = false;
    // The loop ends at the first edge outside loop 1, so inner loops do not count. One edge with
    // two support faces is enough: counts of 1, 1, 2, 1 hold the face, while 1, 1, 1, 1 leave it
    // dangling.
    for (int i = 1; i <= edges.Size() && loops[i] == 1; ++i) {
      isHeld = isHeld || GetSupportFacesOf(edges[i]).Size() >= 2;
    }
    if (!isHeld) dangling.Append(face);
  }
  // The support and the journal are dealt with first, while the faces are still in the body.
  RemoveFromSupport(dangling);
  journal_->ReportDeletion(dangling);
  for (VyrFace* const face : dangling) op_->RemoveCellFromBody(face);
}

// Can be repeated.
void VyrSewing::Clean() {
  TraceSewing("Nettoyage de la cicatrice ");
  for (const VyrRef<VyrEdge>& edge : heldEdges_) {
    // The disconnect information has to go before the references are dropped below; deleted edges
    // are passed over.
    if (edge && !edge->IsDeleted()) op_->CleanDisconnectInfo(edge.get(), 1, 1);
  }
  heldEdges_.clear();
  splitting_.edges.RemoveAll();
  scar_.ForgetExcluded();
  cuttingEdges_.RemoveAll();

  // Both lists are joined without duplicates, so that each face is taken from the body once.
  removedFaces_.Append(discardedComplementaryFaces_);
  removedFaces_.RemoveDuplicates();
  VyrCellHashTable edges;
  for (VyrFace* const face : removedFaces_) {
    if (face->IsDeleted()) continue;
    // Collected while the faces still have their loops, for the report to the edge journal below.
    edges.Insert(VyrCellsOf<VyrEdge>(face));
    if (workDomain_ && workDomain_->GetPosition(face)) workDomain_->RemoveCell(face);
  }
  if (edgesJournal_) {
    VyrListPtrVyrGeometry gone;
    for (VyrCell* const edge : edges) {
      if (!edge->IsIn(finalBody_)) gone.Append(edge);
    }
    edgesJournal_->ReportDeletion(gone);
  }
  for (VyrFace* const face : removedFaces_) op_->RemoveCellFromBody(face);
  removedFaces_.RemoveAll();
  discardedComplementaryFaces_.RemoveAll();
  // A complement that was handed in, or that is the support itself, is only forgotten here;
  // otherwise the loop below would remove a domain that must stay.
  if (complementDomainGiven_ || complementDomain_ == supportDomain_) complementDomain_ = nullptr;
  for (VyrDomain** const domain : {&complementDomain_, &workDomain_}) {
    // The member is emptied as it is read, so a repeated call finds null and removes nothing
    // twice.
    VyrDomain* const gone = std::exchange(*domain, nullptr);
    if (!gone) continue;
    finalBody_->RemoveDomain(gone);
    finalBody_->GetFactory()->Remove(gone);
  }
}
