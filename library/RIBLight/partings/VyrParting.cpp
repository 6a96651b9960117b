// How a parting is made, set up in the initial body, changed and taken away again.
#include "VyrParting.h"

#include <memory>

#include "EdgeSets.h"
#include "JournalUtilities.h"
#include "RibTopology.h"
#include "Unmerging.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrLimitingInfoForEdge.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopPropagationEdge.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrVolume.h"

namespace {
// The plane of a parting that is one unbounded plane face.
VyrSurface* FindPlane(const VyrListPtrVyrFace& faces) {
  // The first face may be read only if it is the sole one and not null; all other cases end in
  // null.
  const VyrSurface* const surface = faces.Size() == 1 && faces[1] ? faces[1]->GetSurface() : nullptr;
  VyrSurface* const basic = surface ? surface->GetBasicSurface() : nullptr;
  // A bounded plane face does not count, even though its surface is a plane.
  return basic && basic->IsATypeOf(VyrPlane::kTypeId) && faces[1]->IsInfinite() ? basic : nullptr;
}

// False as soon as one of the lists is empty.
bool ShareEdge(const VyrListPtrVyrEdge& edges, const VyrListPtrVyrEdge& others) {
  return std::any_of(edges.begin(), edges.end(), [&](const VyrEdge* edge) { return others.Locate(edge) != 0; });
}

// A failed clean-up must not stop the rest of it.
template <class Step>
void Try(Step step) {
  // Only VyrError is held back; other exceptions still reach the caller.
  try {
    step();
  } catch (const VyrError&) {
    // What could not be cleaned stays in the body.
  }
}
}  // namespace

// ---- Making

VyrParting::VyrParting(VyrBody* initialBody, VyrBody* partingBody, VyrListPtrVyrFace& faces, short orientation,
                       VyrKroJournalList* journal, int journalMode, bool partingUntil, int crossMode,
                       VyrFilletCrossPartingLinker* linker, bool updateForBV, int creationFlag, int journalInfo)
    : initialBody_(initialBody), linker_(linker), journal_(journal) {
  if (!faces.Size()) VyrKronull();
  VyrIsMissing({initialBody, partingBody});
  // Body and faces are stored twice, because the working ones are replaced later while the given
  // body must stay known for matching limiting infos. updateForBV stays empty if it was not asked
  // for, which differs from false: ChangeUpdateForBV turns only a value that exists.
  partings_.push_back({partingBody, faces, partingBody, faces, nullptr, orientation, crossMode, -1, partingUntil,
                       FindPlane(faces), journalMode, creationFlag, journalInfo,
                       updateForBV ? std::optional(false) : std::nullopt});
  VyrKroOutput::GetOut() << "VyrParting : iPartingOri = " << orientation << "\n";
}

void VyrParting::Add(VyrBody* partingBody, VyrListPtrVyrFace& faces, short orientation, int journalMode,
                     bool partingUntil, int crossMode, VyrFilletCrossPartingLinker* linker, bool updateForBV,
                     int creationFlag, int journalInfo) {
  if (!partingBody || !faces.Size()) throw QuillonInternalError(QuillonFault::Inconsistent);
  partings_.push_back({partingBody, faces, partingBody, faces, nullptr, orientation, crossMode, -1, partingUntil,
                       FindPlane(faces), journalMode, creationFlag, journalInfo,
                       updateForBV ? std::optional(false) : std::nullopt});
  // The linker is shared by all partings, so the one given last holds.
  linker_ = linker;
  // The count and the face table were made without the new parting and have to be built anew.
  nbCuttingPartings_ = -1;
  partingFaces_.RemoveAll();
  VyrKroOutput::GetOut() << "VyrParting : iOrientation = " << orientation << "\n";
}

// An exception that leaves a destructor ends the program, so it is held back here. After an
// explicit CleanUp the initial body is null and nothing is done twice.
VyrParting::~VyrParting() {
  try {
    CleanUp();
  } catch (const VyrError&) {
    // Nobody is left who could do anything about it.
  }
}

// Partings are numbered from 1. Any other number gives null here, whereas Get throws.
const VyrParting::Element* VyrParting::Find(int parting) const {
  return parting >= 1 && parting <= GetNbPartings() ? &partings_[parting - 1] : nullptr;
}

VyrParting::Element& VyrParting::Get(int parting) {
  Element* const element = Find(parting);
  if (!element) throw QuillonInternalError(QuillonFault::Inconsistent);
  return *element;
}

// ---- Set-up

void VyrParting::SetSoftwareConfiguration(VyrSoftwareConfiguration* configuration) {
  configuration_ = configuration;
}

// May be called once only; a second call finds initialShell_ set and throws. The shells of all
// partings are brought into the initial body first, then the initial shell, and only then can they
// be separated from each other.
void VyrParting::SetInitialData(VyrBody* body, VyrShell* shell, bool internal) {
  if (!body || !shell || initialShell_) throw QuillonInternalError(QuillonFault::Inconsistent);
  for (int i = 1; i <= GetNbPartings(); ++i) SetInitialData(i, body, shell);
  if (body == initialBody_ && shell->CanBeChangedIn(body)) {
    // The shell is used as it stands. initialShellIsInternal_ is not set, so CleanUp will not
    // remove it.
    initialShell_ = shell;
  } else {
    // Copying appends domains, so the count taken before tells the new ones from the old.
    const int domains = initialBody_->GetNbDomains();
    initialShell_ = CopyShell(body, shell);
    initialShellIsInternal_ = internal;
    const VyrCell* const volume = initialShell_->GetBoundedCell(initialBody_);
    const auto holdsShell = [&](const VyrDomain* domain) {
      return domain == initialShell_ || (volume && volume->IsIn(domain));
    };
    // Of the copied domains only those stay that are the shell or hold the volume it bounds.
    if (internal) RemoveDomainsAfter(domains, holdsShell);
  }
  try {
    for (Element& parting : partings_) {
      // Partings of this mode are left out of the separation.
      if (parting.crossMode == 2) continue;
      SeparateShells(initialBody_, initialShell_, journal_, configuration_.get(), parting.shell);
    }
  } catch (const VyrError& error) {
    // An error the filter does not accept goes on unchanged; the others reach the caller as one
    // common error of the operator.
    if (!FilteredFlush(error)) throw;
    throw VyrTopOpInError("TopOpInPartingCannotBeUsed_ERR_6105");
  }
}

void VyrParting::SetInitialData(int parting, VyrBody*, VyrShell*) {
  Element& element = Get(parting);
  // Each parting gets its shell once; a second shell would leave the first one without an owner.
  if (element.shell) throw QuillonInternalError(QuillonFault::Inconsistent);
  // The first face stands for all: its shell becomes the shell of the parting.
  VyrShell* const shell = VyrTopTools::GetShell(element.body, element.faces[1]);
  if (!shell) throw QuillonInternalError(QuillonFault::Inconsistent);
  if (element.body == initialBody_ && shell->CanBeChangedIn(initialBody_)) {
    element.shell = shell;
  } else {
    const int domains = initialBody_->GetNbDomains();
    element.shell = CopyShell(element.body, shell);
    // CleanUp removes shells of partings only if this is set.
    shellsDuplicated_ = true;
    // Nothing else of that body: neither other shells nor the solid inside this one.
    element.shell->SetLocation(3);
    // A shell that bounds a solid gets a domain of its own. Without it the removal below would
    // find no domain equal to the shell and would take the shell away along with the solid.
    if (element.shell->GetBoundedCell(initialBody_)) initialBody_->AddDomain(element.shell, 3);
    RemoveDomainsAfter(domains, [&](const VyrDomain* domain) { return domain == element.shell; });
  }
  // From now on the parting lives in the initial body. givenBody still names the body it came
  // from.
  element.body = initialBody_;
}

// The duplicator works on the whole body, not just on the shell, which is why callers remove the
// surplus domains afterwards.
VyrShell* VyrParting::CopyShell(VyrBody* body, VyrShell* shell) {
  VyrTopData data(configuration_.get(), journal_);
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(initialBody_->CreateSmartDuplicator(body, &data));
  if (!duplicator) throw QuillonInternalError(QuillonFault::Inconsistent);
  duplicator->TransferTouch(1);
  duplicator->Run();
  return static_cast<VyrShell*>(duplicator->GetImage(shell));
}

template <class IsKept>
void VyrParting::RemoveDomainsAfter(int count, IsKept isKept) {
  // Goes backwards, since removing a domain shifts the numbers of those after it. With count 4 and
  // 6 domains, number 6 is looked at first, then 5, and 1 to 4 are never touched.
  for (int i = initialBody_->GetNbDomains(); i > count; --i) {
    VyrDomain* const domain = initialBody_->GetDomain(i);
    if (!isKept(domain)) initialBody_->RemoveDomain(domain, 1);
  }
}

void VyrParting::SetRibTopOp(VyrRibRegisters* registers) {
  if (!registers) ThrowInternalError();
  registers_ = registers;
}

void VyrParting::SetPrivateJournal(VyrKroJournalList* journal, bool own) {
  journal_ = journal;
  // Adopting takes over the reference of the caller. A journal that is not owned is only pointed
  // to and must outlive its use here.
  ownJournal_ = own ? VyrRef<VyrKroJournalList>::Adopt(journal) : VyrRef<VyrKroJournalList>();
}

void VyrParting::ChangeUpdateForBV(int parting) {
  Element* const element = Find(parting);
  if (element && element->updateForBV) element->updateForBV = !*element->updateForBV;
}

void VyrParting::UpdateWithNewBody(VyrBody* oldBody, VyrBody* newBody) {
  if (initialBody_ == oldBody) {
    initialBody_ = newBody;
    // The shell is no longer taken for an internal copy, so CleanUp leaves it in the new body.
    initialShellIsInternal_ = false;
  }
  for (Element& parting : partings_) {
    if (parting.body == oldBody) parting.body = newBody;
    // The given body must follow too, or limiting infos that name the new body would find no
    // parting.
    if (parting.givenBody == oldBody) parting.givenBody = newBody;
  }
}

// Entries are set to null and not taken out, so positions in the lists stay. Code that walks the
// pieces has to expect null, as SetOrientation and RemovePiece do.
void VyrParting::UpdateWithRemovedShell(VyrShell* shell) {
  for (Element& parting : partings_) {
    if (parting.shell == shell) parting.shell = nullptr;
  }
  for (VyrListPtrVyrShell* const pieces : {&pieces1_, &pieces2_}) {
    for (VyrShell*& piece : *pieces) {
      if (piece == shell) piece = nullptr;
    }
  }
}

// ---- Limiting infos

void VyrParting::AddLimitingInfoForEdge(VyrRawCollPV& infos) {
  for (void* const entry : infos) {
    auto* const info = static_cast<VyrLimitingInfoForEdge*>(entry);
    if (!info) continue;
    // Kept even if no parting matches below.
    limitingInfos_.Append(info);
    // Takes the first parting made from the body of the info; the search ends when Find returns
    // null past the last one. The shell handed over is null unless SetInitialData ran before.
    int parting = 1;
    while (Find(parting) && Find(parting)->givenBody != info->GetBody()) ++parting;
    if (const Element* const element = Find(parting)) {
      info->SetPartingShell(element->shell, parting);
    } else {
      VyrKronull();
    }
  }
}

void VyrParting::SetWithRibbonEdges(VyrTopPropagationEdge* edge) {
  if (VyrIsMissing({edge})) return;
  for (VyrLimitingInfoForEdge* const info : limitingInfos_) {
    // An info that has its ribbon edges is passed over, so the first matching propagation edge
    // wins and calling again adds nothing.
    if (!info->GetNumberOfRibbonEdges() && ShareEdge(info->GetSpecEdges(), edge->GetEdges())) {
      info->SetRibbonEdges(edge->GetEdges());
    }
  }
}

void VyrParting::UpdateLimitingInfoForEdge(VyrKroJournalList* journal) {
  for (VyrLimitingInfoForEdge* const info : limitingInfos_) {
    VyrListPtrVyrEdge specEdges = info->GetSpecEdges(), ribbonEdges = info->GetRibbonEdges();
    UpdateEdgesListWithJournal(&specEdges, journal, false);
    info->ReplaceSpecEdges(specEdges);
    // Several old edges may have become one and the same edge, which would then be listed more
    // than once.
    info->RemoveDuplicatesOfSpecEdges();
    UpdateEdgesListWithJournal(&ribbonEdges, journal, false);
    info->ReplaceRibbonEdges(ribbonEdges);
    info->RemoveDuplicatesOfRibbonEdges();
  }
}

// ---- Changes

void VyrParting::SetOrientation(int parting, short orientation) {
  Element& element = Get(parting);
  // Giving an orientation for the first time, while the old one is 0, only stores it. A true
  // change also has to swap the sides.
  const bool turns = element.orientation && element.orientation != orientation;
  element.orientation = orientation;
  if (!turns) return;
  // The shells are gathered before the lists change. If they were moved at once, a shell put into
  // the second list would be found there again and moved back.
  VyrListPtrVyrShell moved[2];
  VyrListPtrVyrShell* const pieces[] = {&pieces1_, &pieces2_};
  for (int i = 0; i < 2; ++i) {
    for (VyrShell* const shell : *pieces[i]) {
      for (int k = 1; shell && k <= shell->GetNbCells(); ++k) {
        const PartingFace* const record = partingFaces_.Find(static_cast<VyrFace*>(shell->GetCell(k)));
        // Only shells with a face on this very parting change lists; those cut by other partings
        // stay where they are.
        if (record && record->parting == parting && (record->type & kOn)) moved[i].AppendIfAbsent(shell);
      }
    }
  }
  for (int i = 0; i < 2; ++i) {
    pieces[i]->Remove(moved[i]);
    pieces[i]->Append(moved[1 - i]);
  }
  for (auto [face, record] : partingFaces_) {
    // Flips both side bits at once: kOn with kSide1 becomes kOn with kSide2 and the other way
    // round.
    if (record.parting == parting && (record.type & kOn)) record.type ^= kSide1 | kSide2;
  }
}

// Gives the parting faces copies of their own in the initial body, reports them and puts them in
// place of the old faces. The faces are listed beforehand, so the tables may change during the
// loop.
void VyrParting::SmartDuplicatePartingFaces(int* mask, VyrListPtrVyrFace* excluded, VyrKroJournalList* journal) {
  if (!journal) journal = journal_;
  VyrListPtrVyrFace faces;
  GetPartingFaces(mask ? *mask : 7, faces);
  for (VyrFace* const face : faces) {
    if (excluded && excluded->Locate(face)) continue;
    if (journal) {
      VyrListPtrVyrGeometry lasts;
      journal->FindLasts(face, lasts);
      const auto isAnother = [&](const VyrGeometry* last) { return last->GetDimension() == 2 && last != face; };
      // The journal already leads from this face to another one, so it has been replaced before
      // and a second copy would be one too many.
      if (std::any_of(lasts.begin(), lasts.end(), isAnother)) continue;
    }
    if (!face->IsIn(initialBody_)) continue;
    int parting = 0;
    VyrShell* const shell = GetPartingShell(face, parting);
    const Element* const element = Find(parting);
    if (VyrIsMissing({shell, element})) continue;
    if (element->crossMode == 2 && IsInMapMode() && (GetPartingFaceType(face) & kSide1)) continue;
    VyrFace* const copy = face->SmartDuplicate(initialBody_, shell);
    // The duplicator may hand back the face itself; then there is nothing to report or replace.
    if (copy == face) continue;
    if (journal) {
      // In journal mode 2 the copy is reported as newly created, in the others as a change of the
      // old face.
      const auto type = element->journalMode == 2 ? VyrKroJournal::Creation : VyrKroJournal::Modification;
      journal->Report(type, VyrListPtrVyrGeometry{face}, VyrListPtrVyrGeometry{copy});
    }
    ReplaceFace(parting, face, copy);
  }
}

// Before the cut the faces are kept in the list of the parting, afterwards in the face table. The
// old face must be found in whichever holds, or this throws.
void VyrParting::ReplaceFace(int parting, VyrFace* oldFace, VyrFace* newFace) {
  Element& element = Get(parting);
  if (element.cutState == 0 || !partingFaces_.Size()) {
    const int position = element.faces.Locate(oldFace);
    if (!position) throw QuillonInternalError(QuillonFault::Inconsistent);
    element.faces[position] = newFace;
    return;
  }
  const PartingFace* const record = partingFaces_.Find(oldFace);
  if (!record) throw QuillonInternalError(QuillonFault::Inconsistent);
  // The record is copied before its entry is removed, since the pointer refers into the table.
  PartingFace moved = *record;
  moved.face = newFace;
  partingFaces_.Remove(oldFace);
  partingFaces_.Insert(newFace, moved);
}

// ---- Clean-up

void VyrParting::CleanUp() {
  // Makes a second call harmless, and covers an object that has lost its initial body.
  if (!initialBody_) return;
  // The scar goes first, while the configuration and the initial body that its removal needs are
  // still set.
  RemoveScar();
  partingFaces_.RemoveAll();
  cuttingEdges_.RemoveAll();
  for (VyrListPtrVyrShell* const pieces : {&pieces1_, &pieces2_}) {
    for (VyrShell* const shell : *pieces) RemovePiece(shell);
    pieces->RemoveAll();
  }
  for (Element& parting : partings_) {
    if (!shellsDuplicated_ || !parting.shell) continue;
    // Traces of the cuts have to be removed while the shell still exists in the body.
    if (configuration_) CleanCuts(parting.shell);
    parting.body->RemoveDomain(parting.shell, 1);
    parting.shell = nullptr;
  }
  if (initialShellIsInternal_ && initialShell_) RemoveInitialShell();
  initialBody_ = nullptr;
  initialShell_ = nullptr;
  edgeJournal_ = nullptr;
  registers_ = nullptr;
  linker_ = nullptr;
  // A journal that is not owned stays set; an owned one is forgotten before the next line gives up
  // its reference.
  if (ownJournal_) journal_ = nullptr;
  ownJournal_ = {};
  configuration_ = {};
  partings_.clear();
  withdrawnEdges_.RemoveAll();
  closedWires_.RemoveAll();
}

// Neighbouring edges share their vertices, so these go last.
void VyrParting::RemoveScar() {
  // Without a configuration no operator can be set up; the edges then stay in the body and only
  // the list is emptied.
  if (configuration_) {
    VyrTopData data(configuration_.get());
    VyrTopologicalOperator op(initialBody_->GetFactory(), &data, initialBody_);
    // The references keep the vertices reachable after the edges that led to them are destroyed.
    std::vector<VyrRef<VyrVertex>> vertices;
    for (const VyrRef<VyrEdge>& edge : scar_) {
      // An edge may have been deleted meanwhile by other operations and must not be destroyed
      // twice.
      if (edge->IsDeleted() || !edge->GetFactory()) continue;
      if (edge->GetStartVertex() && edge->GetEndVertex()) {
        vertices.emplace_back(edge->GetStartVertex());
        vertices.emplace_back(edge->GetEndVertex());
        Try([&] { op.CleanDisconnectInfo(edge.get(), 1, 1); });
      }
      // A step of its own, so the edge is destroyed even if cleaning it failed.
      Try([&] { op.DestroyEdge(edge.get(), 1, nullptr, false, true); });
    }
    for (const VyrRef<VyrVertex>& vertex : vertices) {
      // Edges of the initial shell that were split there keep it.
      VyrListPtrVyrCell edges;
      if (!vertex->IsDeleted()) vertex->GetBoundedCells(nullptr, edges);
      if (!edges.Size()) Try([&] { op.DestroyVertex(vertex.get()); });
    }
  }
  scar_.clear();
}

void VyrParting::RemovePiece(VyrShell* shell) {
  // Null entries come from UpdateWithRemovedShell.
  if (!shell || shell->IsDeleted()) return;
  // A shell in this state has its touched mark worked out anew before it is taken out.
  if (shell->IsTouched(initialBody_) == 2) {
    VyrTopData data(configuration_.get());
    VyrTopologicalOperator(initialBody_->GetFactory(), &data, initialBody_).RecalculateTouched(shell);
  }
  initialBody_->RemoveDomain(shell, 1);
}

void VyrParting::RemoveInitialShell() {
  if (configuration_) CleanCuts(initialShell_);
  const VyrCell* const volume = initialShell_->GetBoundedCell(initialBody_);
  // An open shell bounds no volume and is a domain by itself.
  if (!volume) return initialBody_->RemoveDomain(initialShell_, 1);
  // With a volume, every domain that holds it goes. The loop runs backwards because removal shifts
  // the numbers.
  for (int i = initialBody_->GetNbDomains(); i >= 1; --i) {
    VyrDomain* const domain = initialBody_->GetDomain(i);
    if (volume->IsIn(domain)) initialBody_->RemoveDomain(domain, 1);
  }
}

void VyrParting::CleanCuts(VyrShell* shell) {
  VyrTopData data(configuration_.get());
  VyrTopologicalOperator op(initialBody_->GetFactory(), &data, initialBody_);
  // Links are cleaned along only from this level on, so older configurations keep their results.
  const bool withLinks = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_TopOp_CleanDisconnectInfoOption);
  Try([&] { op.CleanDisconnectInfo(shell, 0, withLinks); });
}
