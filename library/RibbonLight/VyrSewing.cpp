/*
 * Sews the cells of one domain into the support domain of a body and takes out the faces they make
 * superfluous. The setters collect edges, faces and complements; Run then splits the faces to be
 * cut, spreads the removal from the pieces marked to go, moves the skin into the support and
 * simplifies the seam. The lists in sorted_ carry the outcome of the splitting to the removal,
 * while aside_ names the loop extension faces that stay out of the support as the removal spreads.
 * The domains are changed in place, and failures leave Run as thrown errors.
 */
#include "VyrSewing.h"

#include <cstdlib>
#include <span>

#include "SaveForDebug.h"
#include "SewingTrace.h"
#include "SkinErrors.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroRunScope.h"
#include "VyrLoop.h"
#include "VyrRibTopOp.h"
#include "VyrSewingCompl.h"
#include "VyrSewingOpt.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"

VyrSewing::VyrSewing(VyrDomain* domainToSew, VyrDomain* supportDomain, VyrBody* finalBody, VyrBody* initialBody,
                     VyrSoftwareConfiguration* configuration, VyrKroJournalList* journal)
    : domainToSew_(domainToSew),
      supportDomain_(supportDomain),
      finalBody_(finalBody),
      initialBody_(initialBody),
      configuration_(configuration),
      journal_(journal) {
  // Without a final body op_ stays null, so Run tests finalBody_ before it dereferences op_.
  if (VyrIsMissing({finalBody})) return;
  VyrTopData data(configuration);
  op_ = std::make_unique<VyrTopologicalOperator>(finalBody->GetFactory(), &data, finalBody);
}

VyrSewing::~VyrSewing() {
  try {
    // An error that left a destructor would end the program, so a VyrError from Clean stops here.
    if (finalBody_) Clean();
  } catch (const VyrError&) {
    // The body keeps what could not be taken out.
  }
}

VyrShell* VyrSewing::GetSupportShell() const {
  // Null when the support is not a shell, as well as when there is no support.
  return dynamic_cast<VyrShell*>(supportDomain_);
}

// ---- Input

void VyrSewing::SetOptions(VyrSewingOpt* options) {
  // Options count as given once a non-null pointer is stored; a later call then throws and keeps
  // the first ones.
  if (options_) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  VyrIsMissing({options});
  options_ = options;
}

void VyrSewing::SetDrftInitFaces(VyrListPtrVyrFace* faces) {
  if (VyrIsMissing({faces})) return;
  // A missing list has already returned above, so only a second real list throws.
  if (draftInitFaces_) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  draftInitFaces_ = faces;
}

void VyrSewing::SetFacesToRemove(VyrListPtrVyrFace* faces) {
  if (faces) facesToRemove_ = *faces;
}

void VyrSewing::SetSkinEdgesToSimplify(VyrListPtrVyrEdge* edges) {
  if (!VyrIsMissing({edges})) seam_.SetSkinEdges(*edges);
}

void VyrSewing::SetRlmBodyEdgesToSimplify(VyrListPtrVyrEdge* edges) {
  if (!VyrIsMissing({edges})) seam_.SetOtherEdges(*edges);
}

void VyrSewing::SetSplittingEdgesOnCoveredFaces(VyrListPtrVyrEdge* edges) {
  if (!VyrIsMissing({edges})) splittingEdgesOnCoveredFaces_ = *edges;
}

void VyrSewing::SetComplement(VyrDomain* domain) {
  complementDomain_ = domain;
  // Set for a null domain too, which tells "given as none" from "not given".
  complementDomainGiven_ = true;
}

void VyrSewing::SetComplement(VyrSewingCompl* complement, int merge) {
  if (VyrIsMissing({complement})) return;
  if (merge) {
    complement_.Add(*complement);
  } else {
    complement_.Use(*complement);
  }
  VyrListPtrVyrEdge edges;
  complement->GetExtrEdgeNoSimplif(edges);
  // Whether merged or not, the complement's edges from GetExtrEdgeNoSimplif are excluded here,
  // before Run calls scar_.Clean.
  scar_.Exclude(edges);
}

void VyrSewing::SetAdditionalSplittingEdges(VyrListPtrVyrEdge* edges, VyrRawCollint* sides) {
  // Side i belongs to edge i, so 3 edges with 2 sides are refused before anything is inserted.
  // Both inserts below use the same position to keep the pairs together.
  if (!edges || !sides || edges->Size() != sides->Size()) throw QuillonInternalError(QuillonFault::BadState);
  for (int i = 1; i <= edges->Size(); ++i) {
    splitting_.edges.Insert(i, (*edges)[i]);
    splitting_.sides.Insert(i, (*sides)[i]);
  }
}

// ---- Run

void VyrSewing::Run(int side, VyrRibTopOp* ribbonOperator) {
  const VyrKroRunScope run;
  TraceSewing("Entree dans run de VyrSewing");
  TraceJournal(journal_);
  TraceSewing("Body initial            = ", initialBody_);
  TraceSewing("Body final              = ", finalBody_);
  TraceSewing("Domaine support         = ", supportDomain_);
  TraceSewing("Domaine a coudre        = ", domainToSew_);
  TraceSewing("Domaine complementaires = ", complementDomain_);
  // Nothing is sewn and nothing is thrown when one of these is missing. The complementary domain
  // is optional and therefore not tested.
  if (VyrIsMissing({finalBody_, domainToSew_, supportDomain_})) return;
  for (VyrDomain* const domain : {supportDomain_, domainToSew_, complementDomain_}) {
    if (domain && IsSewingTraced()) TraceCuttings(*op_, *domain);
  }
  // TransferSkin needs this sign later to orient the sewn cells.
  sewingSign_ = side;
  UpdateComplement();
  CopyCutCells(ribbonOperator);
  TraceJournal(journal_);
  FindFacesToSplit();
  // IsFoldedBack reads these edges again after faces have been split and removed, so they are put
  // into heldEdges_ before the first cut.
  for (VyrEdge* const edge : splitting_.edges) heldEdges_.emplace_back(edge);
  SplitAllFaces();
  SetLoopExtensionsAside();
  RemoveFaces();
  TraceJournal(journal_);

  // Asked between the removal and the transfer. A volume whose support has no cells left has lost
  // its whole boundary, and once the skin is added the cell count could no longer show it.
  const bool isVolume = supportDomain_->GetBoundedCell(finalBody_) != nullptr;
  if (!supportDomain_->GetNbCells() && isVolume) throw VyrTopOpInError("TopOpInFilletTooLargeImpact_ERR_6100");
  VyrListPtrVyrCell transferred;
  TransferSkin(transferred);
  // Sheet metal drops the check when the second level applies as well: with both levels, true &&
  // !(true && true) gives false, and IsFoldedBack is then not called.
  const bool isChecked = VyrIsAtLevel(configuration_, VyrKroVersionLevel_Sewing_FlatBodyCheck) &&
                         !(modes_.isSheetMetal && VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_R20SP2));
  const bool isFlat =
      isChecked && IsFoldedBack(configuration_, ribTopOp_, finalBody_, GetSupportShell(), splitting_.edges);
  if (ribbonOperator) ribbonOperator->CleanLoopExtensions();
  Clean();
  scar_.Clean(*op_, finalBody_, edgesJournal_);
  SimplifySeam(transferred);
  RemoveDanglingFaces();
  TraceSewing("Sortie du run de VyrSewing");
  // Found before the cleaning but thrown last, so the clean-up and the seam are done when the
  // caller gets the error.
  if (isFlat) throw VyrTopOpInError("TopOpInTrimSewFaceToReplaceInResult_ERR_6179");
}

void VyrSewing::SplitAllFaces() {
  // Before the first cut: edges that cross contradict each other on the faces beside, too.
  for (const auto [face, edges] : cuttingEdges_) {
    // Entries count from 1, so 0 stands for a face without a complement.
    const int entry = complement_ ? complement_->LocateComplementaryFace(face) : 0;
    if (_CheckSplittingEdges) RefuseCrossings(*op_, face, GetCuts(face, entry, 1).edges);
  }
  try {
    SplitInTurn();
  } catch (const VyrError&) {
    // A faulty piece tells more than what comes of it.
    if (!sorted_.faulty.Size()) throw;
  }
  if (!sorted_.faulty.Size()) return;
  // Reached with or without a caught exception, as long as faulty pieces were collected; it then
  // replaces the caught one. The temporary owns the error object and frees it however Raise ends.
  std::unique_ptr<VyrError>(MakeDiagError(6173, finalBody_->GetFactory(), sorted_.faulty))->Raise();
}

void VyrSewing::SplitInTurn() {
  TraceSewing("Decoupe des faces complementaires");
  SplitComplementaryFaces();
  TraceSewing("Decoupe des faces");
  const bool leavesExtended = VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_RibbonsReorderDeadlock);
  for (int i = 1; i <= facesToSplit_.Size(); ++i) {
    VyrFace* const face = facesToSplit_[i];
    VyrListPtrVyrFace kept;
    // At this level a face that aside_ reports as grown stays whole unless it has cutting edges of
    // its own. Its kept list is then empty, but seam_ and aside_ are told all the same.
    if (!(leavesExtended && aside_.IsGrown(face) && !cuttingEdges_.Find(face))) {
      SplitFace(face, kept, sorted_.toRemove, nullptr);
    }
    seam_.FollowSplit(face, kept);
    aside_.FollowSplit(face, kept);
  }
}

// ---- Removal

void VyrSewing::SetLoopExtensionsAside() {
  aside_.Update();
  const VyrListPtrVyrFace& grown = aside_.GetGrown().faces;
  // KeepInWorkDomain creates its shell even for an empty list, hence the size test. Grown faces
  // enter the work domain before they leave the support, so they stay in a domain of the final
  // body.
  if (grown.Size()) KeepInWorkDomain(grown);
  RemoveFromSupport(grown);
  RemoveFromSupport(aside_.GetPieces().faces);
}

// Counterpart of SetLoopExtensionsAside: each face returns to the support with the side recorded
// at the same position. It is added there before the work domain lets go of it; for a face the
// work domain does not hold, that last step does nothing.
void VyrSewing::PutLoopExtensionsBack() {
  for (const FacesSetAside::Sided* const sided : {&aside_.GetGrown(), &aside_.GetPieces()}) {
    for (int i = 1; i <= sided->faces.Size(); ++i) {
      AddToSupport({sided->faces[i]}, static_cast<short>(sided->sides[i]));
      TakeFromWorkDomain(sided->faces[i]);
    }
    seam_.AddFaces(sided->faces);
  }
}

void VyrSewing::RemoveFaces() {
  TraceSewing("Propagation des faces a supprimer ");
  // With neither list filled, the splitting has decided nothing and there is no face to start the
  // spreading from.
  if (!sorted_.toRemove.Size() && !sorted_.kept.Size() &&
      VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopRibSewing_ErrorForOnlyUnknownFaces)) {
    throw VyrTopOpInError("TopOpIntTopRibSewing_ERR_6146");
  }
  VyrListPtrVyrFace reached;
  if (hole_.face) {
    // What stood around it goes, and nothing beyond.
    hole_.face->RemoveDomain(hole_.face->GetDomain(hole_.loop), 1);
  } else {
    SpreadRemoval(reached);
  }
  // Added after the spreading, so the given faces go by themselves and do not pull their
  // neighbours along.
  if (modes_.removesGivenFaces && facesToRemove_) {
    for (VyrFace* const face : *facesToRemove_) {
      if (face) sorted_.toRemove.AppendIfAbsent(face);
    }
  }
  // The spreading has to run while these faces are out of the support. They must be back before
  // the removal, or one that is sorted to go would not be found there.
  PutLoopExtensionsBack();
  TraceSewing("Retrait volume des faces a supprimer");
  for (const VyrListPtrVyrFace* const faces : {&sorted_.toRemove, &reached}) {
    RemoveFromSupport(*faces);
    removedFaces_.Append(*faces);
  }
  Journal(VyrKroJournal::Deletion, reached, {});
  Journal(VyrKroJournal::Deletion, sorted_.toRemove, {});
}

// To all faces that hang together with those that go, without an edge that cuts between them.
void VyrSewing::SpreadRemoval(VyrListPtrVyrFace& reached) {
  VyrCellHashTable sorted, kept, visited;
  sorted.Insert(sorted_.toRemove);
  kept.Insert(sorted_.kept);
  for (VyrFace* const start : sorted_.toRemove) {
    // A start that an earlier region contained needs no propagation of its own.
    if (VyrIsMissing({start}) || visited.Contains(start)) continue;
    TraceSewing("   Face qui sera a enlever ", start);
    int count = 0;
    // The operator hands over an array to be released with free. The smart pointer does so even
    // when RaiseUndecided throws in the loop.
    const std::unique_ptr<VyrFace*[], decltype(&std::free)> pack(
        op_->PropagatePositionVsDisconnector(start, count, GetSupportShell()), &std::free);
    for (VyrFace* const face : std::span(pack.get(), count)) {
      // The insertion comes first so that faces already sorted are marked too. With A and B to
      // remove and B and C in the region of A, B is only marked, C is added to reached, and B is
      // later skipped as a start.
      if (!visited.Insert(face) || sorted.Contains(face)) continue;
      // Reaching a face that must stay means that no cutting edge separates the two sides, so the
      // removal cannot be decided.
      if (kept.Contains(face)) RaiseUndecided(face, reached);
      TraceSewing("   Ajout par propag de la face = ", face);
      reached.Append(face);
    }
    visited.Insert(start);
  }
}

void VyrSewing::RaiseUndecided(VyrFace* face, const VyrListPtrVyrFace& reached) {
  if (VyrCX_NKro::GetDebug("Sewing_Propagation")) {
    SaveForDebug("SewingProgationDelete", {face});
    SaveForDebug("SewingProgationKeep", sorted_.kept);
    SaveForDebug("SewingProgationRemove", reached);
  }
  if (IsSewingTraced()) {
    VyrKroOutput::GetOut() << "VyrSewing : Erreur grave : La face " << static_cast<int>(face->GetTag())
                           << " doit etre gardee mais est trouvee a detruire par la propagation\n";
  }
  // Discarded complementary faces are struck off first, so that the error does not name them.
  sorted_.undecided.Remove(discardedComplementaryFaces_);
  const std::unique_ptr<VyrError> error(MakeDiagError(6104, finalBody_->GetFactory(), sorted_.undecided));
  error->Raise();
}

// ---- Transfer

void VyrSewing::TransferSkin(VyrListPtrVyrCell& transferred) {
  TraceSewing("Transfert des faces a coudre vers le domaine");
  // With several volumes in the body, a skin cell that already lies in the support is refused as
  // non-manifold before it is added a second time.
  const bool isShared = VyrIsAtLevel(configuration_, VyrKroVersionLevel_Sewing_R26SP1) &&
                        IsOneOfSeveralVolumes(*finalBody_, *supportDomain_);
  while (domainToSew_->GetNbCells()) {
    short orientation = 1;
    VyrCell* const cell = domainToSew_->GetCell(1, &orientation);
    // Position 1 is taken until the domain is empty. The orientation has to be read before this
    // removal.
    domainToSew_->RemoveCell(1);
    if (isShared && supportDomain_->GetPosition(cell)) throw VyrTopOpInError("TopOpInNonManifold");
    // The cell is turned against the sewing side: sign 1 with orientation 1 gives -1, sign -1 with
    // orientation 1 gives 1.
    supportDomain_->AddCell(cell, static_cast<short>(-sewingSign_ * orientation));
    TraceSewing("   Ajout volume de la face a coudre = ", cell);
    transferred.Append(cell);
  }
}

void VyrSewing::AddToSupport(const VyrListPtrVyrFace& faces, short orientation) {
  if (VyrIsMissing({supportDomain_})) return;
  for (VyrFace* const face : faces) {
    const bool isThere = supportDomain_->GetPosition(face) != 0;
    TraceSewing(isThere ? "Face deja dans volume" : "Ajout de la face", face);
    // A face already present keeps the orientation it has; the one passed in is ignored.
    if (!isThere) supportDomain_->AddCell(face, orientation);
  }
}

void VyrSewing::RemoveFromSupport(const VyrListPtrVyrFace& faces) {
  for (VyrFace* const face : faces) {
    const bool isThere = supportDomain_->GetPosition(face) != 0;
    TraceSewing(isThere ? "Retrait de la face" : "Cette face n'est pas dedans", face);
    // Absent faces are passed over, so callers may hand in faces that were taken out before.
    if (isThere) supportDomain_->RemoveCell(face);
  }
}

void VyrSewing::KeepInWorkDomain(const VyrListPtrVyrFace& faces) {
  // The shell is created on first use and belongs to the final body from then on.
  if (!workDomain_) finalBody_->AddDomain(workDomain_ = finalBody_->CreateShell());
  for (VyrFace* const face : faces) {
    if (!workDomain_->GetPosition(face)) workDomain_->AddCell(face);
  }
}

void VyrSewing::TakeFromWorkDomain(VyrFace* face) {
  if (!workDomain_ || !workDomain_->GetPosition(face)) return;
  workDomain_->RemoveCell(face);
  // The face is in use again and must not stay listed as removed.
  removedFaces_.Remove(face);
}
