// What a sewing looks up before it cuts: the faces that the skin's border meets, and complementary faces.
#include "BoundingOfDomain.h"
#include "FaceBorders.h"
#include "JournalUtilities.h"
#include "RibValidity.h"
#include "SewingTrace.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrComplFace.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrLoopExtension.h"
#include "VyrRibTopOp.h"
#include "VyrSewing.h"
#include "VyrSewingCompl.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {
// Put into splitting_.sides, this makes GetCuts pass over the edge, unless the face to split is a
// complementary one.
constexpr int kForComplementaryFaces = 2;

VyrListPtrVyrEdge GetBorderOf(VyrDomain* domain) {
  BoundingOfDomain border(domain);
  border.Run();
  VyrListPtrVyrCell cells;
  border.GetCells(cells);
  VyrListPtrVyrEdge edges;
  for (VyrCell* const cell : cells) {
    // The bounding may hold other cells than edges; only those of dimension 1 can be cast to
    // edges.
    if (cell->GetDimension() == 1) edges.Append(static_cast<VyrEdge*>(cell));
  }
  return edges;
}

[[noreturn]] void ThrowRibbonError() {
  throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
}
}  // namespace

// Puts each complementary face into a shell of its own in the final body and checks its entry: an
// initial face and at least one cutting edge are required, and no cutting edge may be null or
// deleted. SplitFace later moves the face from this shell into the support.
void VyrSewing::UpdateComplement() {
  const int count = complement_ ? complement_->GetNbCompl() : 0;
  // The shell is made once, and not at all when there is no entry.
  if (count && !complementDomain_) finalBody_->AddDomain(complementDomain_ = finalBody_->CreateShell());
  for (int k = 1; k <= count; ++k) {
    VyrFace* const face = complement_->GetComplementaryFace(k);
    const VyrListPtrVyrEdge* const edges = complement_->GetCuttingEdges(k);
    if (!complement_->GetInitialFace(k) || !edges || !edges->Size()) {
      TraceSewing("Aucune coupante de selection sur la complementaire ", face);
      throw QuillonInternalError(QuillonFault::BadState);
    }
    TraceSewing("info compl : compl: ", face);
    if (!complementDomain_->GetPosition(face)) complementDomain_->AddCell(face);
    for (const VyrEdge* const edge : *edges) {
      if (!edge) ThrowRibbonError();
      if (edge->IsDeleted()) throw QuillonInternalError(QuillonFault::BadState);
    }
  }
}

// Sorts the cutting edges of the complementary faces for FindFacesToSplit: cuts.edges gets each of
// them, cuts.onEdges those that lie on another edge. An edge on another edge can also cut the
// faces beside that edge, which is why it is told apart.
void VyrSewing::MarkComplementaryCuts(ComplementaryCuts& cuts) {
  for (int k = 1; complement_ && k <= complement_->GetNbCompl(); ++k) {
    const VyrListPtrVyrEdge& edges = *complement_->GetCuttingEdges(k);
    for (VyrEdge* const edge : edges) {
      cuts.edges.Insert(edge);
      VyrListPtrVyrCell supports;
      VyrTopologicalOperator::GetAllCellSupports(edge, supports);
      const auto isEdge = [](const VyrCell* cell) { return cell->GetDimension() == 1; };
      if (std::any_of(supports.begin(), supports.end(), isEdge)) cuts.onEdges.AppendIfAbsent(edge);
    }
    // An assignment, not an append: what was noted for this face before is replaced.
    cuttingEdges_[complement_->GetComplementaryFace(k)] = edges;
  }
}

// Runs the duplicator on the body, enters the copies in the journals and moves the pointers of the
// sewing over to them. The last loop relies on this order, as it walks supportDomain_ and must
// meet the present faces there.
void VyrSewing::CopyCutCells(VyrRibTopOp* ribbonOperator) {
  ribTopOp_ = ribbonOperator;
  const bool hasComplement = complement_ && complement_->GetNbCompl();
  if (ribbonOperator && ribbonOperator->GetAsDraft() && !hasComplement &&
      VyrIsAtLevel(configuration_, VyrKroVersionLevel_Sewing_R29SP2)) {
    hole_ = FindHoleClosedBy(configuration_, finalBody_, GetSupportShell(), GetBorderOf(domainToSew_), draftInitFaces_);
    // Touched before the duplicator runs on the body, as the other cells to cut are.
    if (hole_.face) hole_.face->Touch(finalBody_);
  }
  TraceSewing("Duplicata");
  const auto copies = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_));
  // The duplicator reports into a journal of its own, so that its entries can be filtered before
  // they are passed on.
  VyrTopData data(configuration_, copies.get());
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(finalBody_->CreateSmartDuplicator(finalBody_, &data));
  duplicator->TransferTouch(1);
  if (ribbonOperator && ribbonOperator->UseFullDuplication()) duplicator->SetFullDuplication(1);
  duplicator->Run();
  VyrRawCollint edgesOnly{VyrEdge::kTypeId};
  // A separate journal of edges gets the entries about edges only. When both journals are the same
  // one, TakeEntries alone brings the entries in and they are not entered twice.
  if (edgesJournal_ != journal_) FilterAndInsertJournal(copies.get(), edgesJournal_, &edgesOnly);
  if (journal_) journal_->TakeEntries(*copies);
  FollowCopies(*duplicator);
  for (VyrFace* const face : VyrCellsOf<VyrFace>(supportDomain_)) {
    if (face->IsTouched(finalBody_) == 2) facesToSplit_.Append(face);
  }
}

// Replaces each pointer that the sewing holds by its image in the duplicator; an object without an
// image stays as it is, and null stays null. cuttingEdges_ and facesToSplit_ are not followed
// here, so an entry made earlier would still name the old face.
void VyrSewing::FollowCopies(VyrSmartBodyDuplicator& duplicator) {
  const auto getPresent = [&]<class T>(T* object) {
    T* const image = object ? static_cast<T*>(duplicator.GetImage(object)) : nullptr;
    return image ? image : object;
  };
  const auto getPresentCell = [&]<class T>(T* cell) {
    return static_cast<T*>(getPresent(static_cast<VyrCell*>(cell)));
  };
  supportDomain_ = getPresent(supportDomain_);
  domainToSew_ = getPresent(domainToSew_);
  complementDomain_ = getPresent(complementDomain_);
  hole_.face = getPresentCell(hole_.face);
  const auto follow = [&](auto& cells) {
    // The elements are taken by reference, so the lists are changed in place and keep their order.
    // Positions shared with a parallel list such as splitting_.sides therefore stay right.
    for (auto*& cell : cells) cell = getPresentCell(cell);
  };
  follow(splitting_.edges);
  scar_.FollowEdges(follow);
  seam_.FollowEdges(follow);
  if (splittingEdgesOnCoveredFaces_) follow(*splittingEdgesOnCoveredFaces_);
  if (facesToRemove_) follow(*facesToRemove_);
  for (int k = 1; complement_ && k <= complement_->GetNbCompl(); ++k) {
    VyrFace* const old = complement_->GetInitialFace(k);
    VyrFace* const face = getPresentCell(old);
    // The complementary loop is one of the domains at stake, so an image with another number of
    // domains than its original is refused.
    if (face->GetNbDomains() != old->GetNbDomains()) throw QuillonInternalError(QuillonFault::NoLink);
    complement_->SetInitialFace(k, face);
    complement_->SetComplementaryFace(k, getPresentCell(complement_->GetComplementaryFace(k)));
    // Writes into the list that the record points at, not into a copy of it.
    for (VyrEdge*& edge : *complement_->GetCuttingEdges(k)) edge = getPresentCell(edge);
    complement_->SetComplementaryLoop(k, getPresent(complement_->GetComplementaryLoop(k)));
  }
}

// ---- Splitting edges

VyrListPtrVyrFace VyrSewing::GetSupportFacesOf(VyrEdge* edge) const {
  // At most two faces are asked for. A place that is not filled stays null and is dropped, and a
  // face that lies on both sides of the edge is answered once.
  VyrFace* faces[2] = {nullptr, nullptr};
  VyrTopTools::GetBnddFacesOnShell(edge, GetSupportShell(), finalBody_, faces, 2);
  VyrListPtrVyrFace found{faces[0], faces[1]};
  found.RemoveNulls();
  found.RemoveDuplicates();
  return found;
}

// Collects the edges that cut, the skin's border first, and notes for each the faces that it cuts.
// Edges that cut neither a support face nor a complementary one are dropped from the list.
void VyrSewing::FindFacesToSplit() {
  TraceSewing("Creation de la liste des faces");
  splitting_.edges.Append(GetBorderOf(domainToSew_));
  if (VyrFatEdgeFixed(configuration_, 1) || modes_.align) {
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(domainToSew_)) scar_.Take(edge, finalBody_);
  }
  ComplementaryCuts cuts;
  AddComplementaryCuts(cuts);
  // The position moves on only when the edge stays. With edges a, b, c and b dropped at 2, c comes
  // to 2 and is looked at next.
  for (int i = 1; i <= splitting_.edges.Size();) {
    VyrEdge* const edge = splitting_.edges[i];
    if (!edge) ThrowRibbonError();
    TraceSewing("eme edge coupante : ", edge);
    // Such an edge cuts complementary faces alone, so it stays in the list although no support
    // face is looked up for it. One that lies on another edge still goes through AddFacesCutBy.
    const bool cutsElsewhere = cuts.edges.Contains(edge) && !cuts.onEdges.Locate(edge);
    if (cutsElsewhere || AddFacesCutBy(edge)) {
      ++i;
      continue;
    }
    splitting_.edges.RemovePosition(i);
    // Both lists lose the same position; otherwise the sides behind it would belong to the wrong
    // edges.
    splitting_.sides.RemovePosition(i);
  }
}

// An edge that cuts one complementary face cuts no support, unless it lies there too.
void VyrSewing::AddComplementaryCuts(ComplementaryCuts& cuts) {
  MarkComplementaryCuts(cuts);
  for (int k = 1; complement_ && k <= complement_->GetNbCompl(); ++k) {
    VyrFace* const own = complement_->GetComplementaryFace(k);
    for (VyrEdge* const edge : *complement_->GetCuttingEdges(k)) {
      scar_.Take(edge, finalBody_);
      // An edge of the skin's border is in the list already. It gets no mark, so its side is still
      // worked out for support faces.
      if (splitting_.edges.Locate(edge)) continue;
      VyrListPtrVyrCell supports;
      VyrTopologicalOperator::GetAllCellSupports(edge, supports);
      // True for an edge that lies on this complementary face and on another one as well. It stays
      // out of the splitting edges and reaches the faces through their own entries.
      const bool isBetween = supports.Locate(own) && std::any_of(supports.begin(), supports.end(), [&](VyrCell* cell) {
                               return cell != own && cell->GetDimension() == 2 &&
                                      complement_->LocateComplementaryFace(static_cast<VyrFace*>(cell));
                             });
      if (isBetween) continue;
      // Without this, FindFacesToSplit would keep the edge unseen; now it stays only if
      // AddFacesCutBy finds a face for it.
      cuts.edges.Remove(edge);
      splitting_.edges.Insert(1, edge);
      // Edge and mark both go to the front, so that equal positions belong together. The list of
      // sides may be shorter than that of edges, and edges beyond its end have no given side.
      splitting_.sides.Insert(1, kForComplementaryFaces);
    }
  }
}

// Notes the edge for each support face that it lies in, and for the faces on both sides of each
// edge that it lies on. False means that it cuts nothing here, and the caller then drops it.
bool VyrSewing::AddFacesCutBy(VyrEdge* edge) {
  bool isUseful = false;
  VyrListPtrVyrCell supports;
  VyrTopologicalOperator::GetAllCellSupports(edge, supports);
  for (VyrCell* const support : supports) {
    if (support->GetDimension() == 2 && supportDomain_->GetPosition(support)) {
      AddCuttingEdgeOf(edge, static_cast<VyrFace*>(support), false);
      isUseful = true;
    }
    if (support->GetDimension() != 1) continue;
    for (VyrFace* const face : GetSupportFacesOf(static_cast<VyrEdge*>(support))) {
      VyrListPtrVyrCell known;
      op_->DumpCutting(face, support, known);
      // Faces whose border is not cut yet wait for those that cut it.
      const bool waits = !known.Locate(edge) && VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_R16SP6);
      // Moves the face to the end of the list, and only if it was in the list. A face that was not
      // to be split does not get there by waiting.
      if (waits && facesToSplit_.Remove(face)) facesToSplit_.Append(face);
      AddCuttingEdgeOf(edge, face, false);
      isUseful = true;
    }
  }
  return isUseful;
}

// ---- Complementary faces

bool VyrSewing::AddComplementaryPieces(VyrListPtrVyrFace& pieces, int k) {
  // Called right after SplitFace with the pieces of one complementary face. Either the pieces go
  // to the support beside the initial face (false), or one new face replaces them and the initial
  // face (true). The caller uses the answer to decide where the removed pieces go.
  VyrFace* const initialFace = complement_->GetInitialFace(k);
  auto* const loop = static_cast<VyrLoop*>(complement_->GetComplementaryLoop(k));
  const VyrListPtrVyrEdge& cuts = *complement_->GetCuttingEdges(k);
  if (!initialFace || !loop || !complementSides_.Size() || !cuts[1]) throw QuillonInternalError(QuillonFault::BadState);
  // MoveIntoSupport appended this side during the SplitFace just before, so the last one belongs
  // to this entry.
  const auto side = static_cast<short>(complementSides_[complementSides_.Size()]);

  // A piece whose loop lies the other way round than the shared one surrounds the initial face.
  struct Different {
    VyrFace* piece;
    VyrDomain* loop;
    bool viaGivenEdge;
  };
  std::vector<Different> different;
  for (VyrFace* const piece : pieces) {
    unsigned char viaGivenEdge = 0;
    VyrDomain* const own = GetDomainOfBorderCell(finalBody_, loop, cuts[1], piece, &viaGivenEdge);
    if (own && own->GetLocation() != loop->GetLocation()) different.push_back({piece, own, viaGivenEdge != 0});
  }
  if (different.empty()) {
    // No piece surrounds the initial face, so no new face is made. The initial face, which the
    // caller had taken off the list of faces to split, comes back at its end and is handed to the
    // support with the side it had before.
    VyrListPtrVyrFace faces(pieces);
    faces.Append(initialFace);
    facesToSplit_.Append(initialFace);
    TakeFromWorkDomain(initialFace);
    AddToSupport(faces, side);
    return false;
  }
  const Different* chosen = &different.back();
  if (different.size() > 1) {
    const auto isFlagged = [](const Different& one) { return one.viaGivenEdge; };
    // Several candidates are told apart by the flag alone, and only when there is a single cutting
    // edge. Flags 0, 1, 0 choose the second piece; 1, 1 or 0, 0 leave the choice open and end in
    // an error.
    if (cuts.Size() != 1 || std::count_if(different.begin(), different.end(), isFlagged) != 1) {
      throw QuillonInternalError(QuillonFault::BadState);
    }
    chosen = &*std::find_if(different.begin(), different.end(), isFlagged);
  }
  VyrFace* const face = ExtendInitialFace(pieces, k, chosen->piece, chosen->loop);
  if (VyrIsMissing({face})) return false;
  AddToSupport({face}, side);
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_Rib_Relim_ActivateNonCompulsoryPropag) &&
      !VyrIsAtLevel(configuration_, VyrKroVersionLevel_Rib_Relim_DeactivateComplFaceCheck)) {
    std::unique_ptr<VyrTopOpInError> error;
    if (!CheckFaceValidity(configuration_, finalBody_, face, 1, &error)) {
      // An error that the check has worked out goes first; the general one is thrown only when
      // there is none or when Raise returns.
      if (error) error->Raise();
      throw VyrTopOpIntError(26, "TopOpIntRibbonRelimitation");
    }
  }
  return true;
}

// One face in the place of the initial face and the pieces around it.
VyrFace* VyrSewing::ExtendInitialFace(const VyrListPtrVyrFace& pieces, int k, VyrFace* piece, VyrDomain* loop) {
  // Builds the face through a loop extension of the chosen piece, then hands over what hung on the
  // initial face: other entries of the record, cuttings, journal and place in the domains. The
  // initial face leaves the support last, since the steps before still read from it.
  VyrFace* const initialFace = complement_->GetInitialFace(k);
  VyrRawCollPV oldLoops, newLoops;
  VyrLoopExtension extension;
  extension.SetLoopExtData(finalBody_, piece, static_cast<VyrLoop*>(loop), configuration_, false, nullptr, initialFace,
                           static_cast<VyrLoop*>(complement_->GetComplementaryLoop(k)), &oldLoops, &newLoops);
  if (extension.GetNbComplFaces() != 1) throw QuillonInternalError(QuillonFault::BadState);
  VyrFace* const face = extension.ExportComplementaryFace(1);
  if (!face) return nullptr;
  bool isFresh = true;
  // Other entries on the same initial face must now name the new one. oldLoops and newLoops run in
  // parallel: if the loop of entry 3 is second among the old ones, it becomes the second new one.
  // When entry 3 has its turn, it extends the face that entry 1 has made.
  for (int j = 1; j <= complement_->GetNbCompl(); ++j) {
    const int at = oldLoops.Locate(complement_->GetComplementaryLoop(j));
    if (j == k || complement_->GetInitialFace(j) != initialFace || !at) continue;
    complement_->SetInitialFace(j, face);
    complement_->SetComplementaryLoop(j, static_cast<VyrDomain*>(newLoops[at]));
    // Another entry will work on this face again, so it is not yet given to the seam.
    isFresh = false;
  }
  for (VyrFace* const other : pieces) {
    if (other != piece) extension.GetComplFace(1)->CopyFace(other, true);
  }
  const VyrListPtrVyrEdge* const edges = cuttingEdges_.Find(initialFace);
  if (edges) {
    // A copy is passed, because ReportCutting writes to cuttingEdges_, where the found list lives.
    ReportCutting(initialFace, face, VyrListPtrVyrEdge(*edges), true);
    cuttingEdges_.Remove(initialFace);
    facesToSplit_.Append(face);
    // A face that is still to be split counts for the seam through its pieces; one without
    // cuttings is added directly.
    if (isFresh) seam_.AddFaceToSplit(face);
  } else if (isFresh) {
    seam_.AddFaces({face});
  }
  VyrEdge* const cut = (*complement_->GetCuttingEdges(k))[1];
  // The loop of the new face that holds the first cutting edge is the one along which the
  // neighbours must be cut, so its edges become cutting edges as well.
  if (VyrLoop* const border = TopologicalBasic::GetDomainOfBorderCell(finalBody_, cut, face)) {
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(border)) AddCuttingEdge(edge);
  }
  Journal(VyrKroJournal::Modification, {initialFace}, {face});
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_Sewing_AjouteFacesComplWithInnerLoop)) {
    aside_.AddSuccessor(initialFace, face);
  }
  if (workDomain_ && workDomain_->GetPosition(initialFace)) workDomain_->RemoveCell(initialFace);
  RemoveFromSupport({initialFace});
  return face;
}
