#include "VyrSewing.h"

#include <cstdlib>
#include <span>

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
#include "VyrTopologicalOperator.h"

VyrSewing::VyrSewing(VyrDomain* domainToSew, VyrDomain* supportDomain, VyrBody* finalBody, VyrBody* initialBody,
                     VyrSoftwareConfiguration* configuration, VyrKroJournalList* journal)
    : domainToSew_(domainToSew),
      supportDomain_(supportDomain),
      finalBody_(finalBody),
      initialBody_(initialBody),
      configuration_(configuration),
      topData_(configuration),
      journal_(journal) {
  if (VyrIsMissing({finalBody})) return;
  op_ = std::make_unique<VyrTopologicalOperator>(finalBody->GetFactory(), &topData_, finalBody);
}

VyrSewing::~VyrSewing() {
  try {
    if (finalBody_) Clean();
  } catch (const VyrError&) {
    // The body keeps what could not be taken out.
  }
}

VyrShell* VyrSewing::GetSupportShell() const {
  return dynamic_cast<VyrShell*>(supportDomain_);
}

// --------------------------------------------------------------------------------------------------------- Input

void VyrSewing::SetOptions(VyrSewingOpt* options) {
  if (options_) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  VyrIsMissing({options});
  options_ = options;
}

void VyrSewing::SetDrftInitFaces(VyrListPtrVyrFace* faces) {
  if (VyrIsMissing({faces})) return;
  if (draftInitFaces_) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  draftInitFaces_ = faces;
}

void VyrSewing::SetFacesToRemove(VyrListPtrVyrFace* faces) {
  if (faces) facesToRemove_ = *faces;
}

void VyrSewing::SetSkinEdgesToSimplify(VyrListPtrVyrEdge* edges) {
  if (!VyrIsMissing({edges})) skinEdgesToSimplify_ = *edges;
}

void VyrSewing::SetRlmBodyEdgesToSimplify(VyrListPtrVyrEdge* edges) {
  if (!VyrIsMissing({edges})) rlmBodyEdgesToSimplify_ = *edges;
}

void VyrSewing::SetSplittingEdgesOnCoveredFaces(VyrListPtrVyrEdge* edges) {
  if (!VyrIsMissing({edges})) splittingEdgesOnCoveredFaces_ = *edges;
}

void VyrSewing::SetComplement(VyrDomain* domain) {
  complementDomain_ = domain;
  complementDomainGiven_ = true;
}

void VyrSewing::SetComplement(VyrSewingCompl* complement, int merge) {
  if (VyrIsMissing({complement})) return;
  if (!merge) {
    if (complement_) throw QuillonInternalError(0x20006);
    complement_ = complement;
  } else {
    // What was given stays as it is.
    if (!ownComplement_) {
      ownComplement_ = std::make_unique<VyrSewingCompl>();
      VyrSewingCompl* const given = std::exchange(complement_, ownComplement_.get());
      if (given) CopyEntries(*given);
    }
    CopyEntries(*complement);
  }
  VyrListPtrVyrEdge edges;
  complement->GetExtrEdgeNoSimplif(edges);
  extrapolationEdgesNoSimplif_.Append(edges);
}

void VyrSewing::CopyEntries(const VyrSewingCompl& from) {
  VyrSewingCompl& into = *ownComplement_;
  for (int k = 1; k <= from.GetNbCompl(); ++k) {
    const int known = into.LocateComplementaryFace(from.GetComplementaryFace(k));
    if (known) {
      if (into.GetInitialFace(known) != from.GetInitialFace(k)) throw QuillonInternalError(0x20006);
      into.AddCuttingEdges(known, from.GetCuttingEdges(k));
      into.AddRefSides(known, from.GetRefSides(k));
      continue;
    }
    Cuts& cuts = copiedCuts_.emplace_back(Cuts{*from.GetCuttingEdges(k), *from.GetRefSides(k)});
    into.AddInitialFace(from.GetInitialFace(k));
    into.AddComplementaryFace(from.GetComplementaryFace(k));
    into.AddComplementaryLoop(from.GetComplementaryLoop(k));
    into.AddCuttingEdges(&cuts.edges);
    into.AddRefSides(&cuts.sides);
    into.AddIniComplLink(from.GetIniComplLink(k));
    into.AddNbComplFacesInLoopExtension(from.GetNbComplFacesInLoopExtension(k));
  }
}

void VyrSewing::SetAdditionalSplittingEdges(VyrListPtrVyrEdge* edges, VyrRawCollint* sides) {
  if (!edges || !sides || edges->Size() != sides->Size()) throw QuillonInternalError(0x20006);
  for (int i = 1; i <= edges->Size(); ++i) {
    splittingEdges_.Insert(i, (*edges)[i]);
    additionalSplittingSides_.Insert(i, (*sides)[i]);
  }
}

// ----------------------------------------------------------------------------------------------------------- Run

void VyrSewing::Run(int side, VyrRibTopOp* ribbonOperator) {
  const VyrKroRunScope run;
  TraceSewing("Entree dans run de VyrSewing");
  TraceSewing("Body initial            = ", initialBody_);
  TraceSewing("Body final              = ", finalBody_);
  TraceSewing("Domaine support         = ", supportDomain_);
  TraceSewing("Domaine a coudre        = ", domainToSew_);
  TraceSewing("Domaine complementaires = ", complementDomain_);
  if (VyrIsMissing({finalBody_, domainToSew_, supportDomain_})) return;
  for (VyrDomain* const domain : {supportDomain_, domainToSew_, complementDomain_}) {
    if (domain && IsSewingTraced()) TraceCuttings(*op_, *domain);
  }
  sewingSign_ = side;
  UpdateComplement();
  DupliSmartMAJ(ribbonOperator);
  FindListPOfFace();
  for (VyrEdge* const edge : splittingEdges_) heldEdges_.emplace_back(edge);
  SplitAllFaces();
  SetLoopExtensionsAside();
  RemoveFaces();

  const bool isVolume = supportDomain_->GetBoundedCell(finalBody_) != nullptr;
  if (!supportDomain_->GetNbCells() && isVolume) throw VyrTopOpInError("TopOpInFilletTooLargeImpact_ERR_6100");
  VyrListPtrVyrCell transferred;
  TransferSkin(transferred);
  const bool isChecked =
      VyrIsAtLevel(configuration_, VyrKroVersionLevel_Sewing_FlatBodyCheck) &&
      !(unplugChecksForSheetMetal_ && VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_R20SP2));
  const bool isFlat =
      isChecked && IsFoldedBack(configuration_, ribTopOp_, finalBody_, GetSupportShell(), splittingEdges_);
  if (ribbonOperator) ribbonOperator->CleanLoopExtensions();
  Clean();
  CleanEdges(edgesToCleanAfterDisconnect_, false);
  for (const VyrRef<VyrEdge>& edge : splitFatEdges_) {
    if (edge->GetBody()) edgesToCleanAndDisconnect_.Append(edge.get());
  }
  CleanEdges(edgesToCleanAndDisconnect_, true);
  SimplifySeam(transferred);
  RemoveDanglingFaces();
  TraceSewing("Sortie du run de VyrSewing");
  if (isFlat) throw VyrTopOpInError("TopOpInTrimSewFaceToReplaceInResult_ERR_6179");
}

void VyrSewing::SplitAllFaces() {
  // Before the first cut: edges that cross contradict each other on the faces beside, too.
  for (const auto [face, edges] : cuttingEdges_) {
    const int entry = complement_ ? complement_->LocateComplementaryFace(face) : 0;
    if (_CheckSplittingEdges) RefuseCrossings(*op_, face, GetCuts(face, entry, 1).edges);
  }
  try {
    SplitInTurn();
  } catch (const VyrError&) {
    // A faulty piece tells more than what comes of it.
    if (!faultyFaces_.Size()) throw;
  }
  if (!faultyFaces_.Size()) return;
  std::unique_ptr<VyrError>(MakeDiagError(6173, finalBody_->GetFactory(), faultyFaces_))->Raise();
}

void VyrSewing::SplitInTurn() {
  TraceSewing("Decoupe des faces complementaires");
  SplitComplementaryFaces();
  TraceSewing("Decoupe des faces");
  const bool leavesExtended = VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_RibbonsReorderDeadlock);
  for (int i = 1; i <= facesToSplit_.Size(); ++i) {
    VyrFace* const face = facesToSplit_[i];
    const int extended = loopExtensionInitialFaces_.faces.Locate(face);
    VyrListPtrVyrFace kept;
    if (!(extended && leavesExtended && !cuttingEdges_.Find(face)))
      SplitFace(face, kept, facesSortedToRemove_, nullptr);
    if (facesToSimplifyAfterSplit_.Locate(face)) facesToSimplify_.Append(kept);
    if (!extended || !kept.Size()) continue;
    const int side = loopExtensionInitialFaces_.sides[extended];
    loopExtensionInitialFaces_.faces.RemovePosition(extended);
    loopExtensionInitialFaces_.sides.RemovePosition(extended);
    for (VyrFace* const piece : kept) loopExtensionInitialFaces_.Append(piece, side);
  }
}

// ------------------------------------------------------------------------------------------------------- Removal

void VyrSewing::SetLoopExtensionsAside() {
  SidedFaces aside;
  for (int i = 1; i <= loopExtensionInitialFaces_.faces.Size(); ++i) {
    VyrFace* const face = loopExtensionInitialFaces_.faces[i];
    const VyrListPtrVyrFace* const replaced = innerLoopFaces_.Find(face);
    for (VyrFace* const present : replaced ? *replaced : VyrListPtrVyrFace{face}) {
      if (!aside.faces.Locate(present)) aside.Append(present, loopExtensionInitialFaces_.sides[i]);
    }
  }
  loopExtensionInitialFaces_ = aside;
  if (aside.faces.Size()) StoreFacesInWorkDom(aside.faces);
  EnleveFaces(aside.faces);
  EnleveFaces(loopExtensionPieces_.faces);
}

void VyrSewing::PutLoopExtensionsBack() {
  for (SidedFaces* const sided : {&loopExtensionInitialFaces_, &loopExtensionPieces_}) {
    for (int i = 1; i <= sided->faces.Size(); ++i) {
      AjouteFaces({sided->faces[i]}, static_cast<short>(sided->sides[i]));
      RemoveFacesInWorkDom(sided->faces[i]);
    }
    facesToSimplify_.Append(sided->faces);
  }
}

void VyrSewing::RemoveFaces() {
  TraceSewing("Propagation des faces a supprimer ");
  if (!facesSortedToRemove_.Size() && !facesToKeep_.Size() &&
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
  if (addG1ConfCase_ && facesToRemove_) {
    for (VyrFace* const face : *facesToRemove_) {
      if (face) facesSortedToRemove_.AppendIfAbsent(face);
    }
  }
  PutLoopExtensionsBack();
  TraceSewing("Retrait volume des faces a supprimer");
  for (const VyrListPtrVyrFace* const faces : {&facesSortedToRemove_, &reached}) {
    EnleveFaces(*faces);
    removedFaces_.Append(*faces);
  }
  Journal(VyrKroJournal::Deletion, reached, {});
  Journal(VyrKroJournal::Deletion, facesSortedToRemove_, {});
}

// To all faces that hang together with those that go, without an edge that cuts between them.
void VyrSewing::SpreadRemoval(VyrListPtrVyrFace& reached) {
  VyrCellHashTable sorted, kept, visited;
  sorted.Insert(facesSortedToRemove_);
  kept.Insert(facesToKeep_);
  for (VyrFace* const start : facesSortedToRemove_) {
    if (VyrIsMissing({start}) || visited.Contains(start)) continue;
    TraceSewing("   Face qui sera a enlever ", start);
    int count = 0;
    const std::unique_ptr<VyrFace*[], decltype(&std::free)> pack(
        op_->PropagatePositionVsDisconnector(start, count, GetSupportShell()), &std::free);
    for (VyrFace* const face : std::span(pack.get(), count)) {
      if (!visited.Insert(face) || sorted.Contains(face)) continue;
      if (kept.Contains(face)) RaiseUndecided(face);
      TraceSewing("   Ajout par propag de la face = ", face);
      reached.Append(face);
    }
    visited.Insert(start);
  }
}

void VyrSewing::RaiseUndecided(VyrFace* face) {
  if (IsSewingTraced()) {
    VyrKroOutput::GetOut() << "VyrSewing : Erreur grave : La face " << static_cast<int>(face->GetTag())
                           << " doit etre gardee mais est trouvee a detruire par la propagation\n";
  }
  undecidedFaces_.Remove(discardedComplementaryFaces_);
  const std::unique_ptr<VyrError> error(MakeDiagError(6104, finalBody_->GetFactory(), undecidedFaces_));
  error->Raise();
}

// ------------------------------------------------------------------------------------------------------ Transfer

void VyrSewing::TransferSkin(VyrListPtrVyrCell& transferred) {
  TraceSewing("Transfert des faces a coudre vers le domaine");
  const bool isShared = VyrIsAtLevel(configuration_, VyrKroVersionLevel_Sewing_R26SP1) &&
                        IsOneOfSeveralVolumes(*finalBody_, *supportDomain_);
  while (domainToSew_->GetNbCells()) {
    short orientation = 1;
    VyrCell* const cell = domainToSew_->GetCell(1, &orientation);
    domainToSew_->RemoveCell(1);
    if (isShared && supportDomain_->GetPosition(cell)) throw VyrTopOpInError("TopOpInNonManifold");
    supportDomain_->AddCell(cell, static_cast<short>(-sewingSign_ * orientation));
    TraceSewing("   Ajout volume de la face a coudre = ", cell);
    transferred.Append(cell);
  }
}

void VyrSewing::AjouteFaces(const VyrListPtrVyrFace& faces, short orientation) {
  if (VyrIsMissing({supportDomain_})) return;
  for (VyrFace* const face : faces) {
    const bool isThere = supportDomain_->GetPosition(face) != 0;
    TraceSewing(isThere ? "Face deja dans volume" : "Ajout de la face", face);
    if (!isThere) supportDomain_->AddCell(face, orientation);
  }
}

void VyrSewing::EnleveFaces(const VyrListPtrVyrFace& faces) {
  for (VyrFace* const face : faces) {
    const bool isThere = supportDomain_->GetPosition(face) != 0;
    TraceSewing(isThere ? "Retrait de la face" : "Cette face n'est pas dedans", face);
    if (isThere) supportDomain_->RemoveCell(face);
  }
}

void VyrSewing::StoreFacesInWorkDom(const VyrListPtrVyrFace& faces) {
  if (!workDomain_) finalBody_->AddDomain(workDomain_ = finalBody_->CreateShell());
  for (VyrFace* const face : faces) {
    if (!workDomain_->GetPosition(face)) workDomain_->AddCell(face);
  }
}

void VyrSewing::RemoveFacesInWorkDom(VyrFace* face) {
  if (!workDomain_ || !workDomain_->GetPosition(face)) return;
  workDomain_->RemoveCell(face);
  removedFaces_.Remove(face);
}
