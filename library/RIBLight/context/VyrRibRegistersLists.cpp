// What a ribbon operator keeps for all its ribs: skin faces, domains, the parting.
#include "VyrBody.h"
#include "VyrComplFace.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroFormol.h"
#include "VyrLoopExtension.h"
#include "VyrParting.h"
#include "VyrRibInit.h"
#include "VyrRibRegisters.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopRib.h"
#include "VyrTopologicalOperator.h"

void VyrRibRegisters::AddLyingOnCompl2Surface(VyrSurface* surface) {
  if (!VyrIsMissing({surface})) surfacesLyingOnCompl2_.AppendIfAbsent(surface);
}

// ---- Skin faces

void VyrRibRegisters::AddSkinFace(VyrFace* face, short orientation, short side) {
  // A null face is dropped before the side is looked at, so a wrong side raises an error only
  // together with a real face.
  if (!face) return;
  if (side != 1 && side != -1) throw QuillonInternalError(QuillonFault::Inconsistent);
  SkinSide& skin = skinSides_[side == 1 ? 0 : 1];
  // The two lists run in parallel: the orientation at a position belongs to the face at the same
  // position. A face that is already known therefore adds no orientation, and the one given first
  // stays in force.
  if (skin.faces.AppendIfAbsent(face)) skin.orientations.Append(orientation);
}

void VyrRibRegisters::GetStoredSkinFaces(VyrListPtrVyrFace& faces, VyrRawCollint& orientations, short side) const {
  if (side != 1 && side != -1) throw QuillonInternalError(QuillonFault::Inconsistent);
  const SkinSide& skin = skinSides_[side == 1 ? 0 : 1];
  faces = skin.faces;
  orientations = skin.orientations;
}

// ---- Domains

void VyrRibRegisters::AddDomainsToKeep() {
  if (VyrIsMissing({body_})) return;
  for (int i = body_->GetNbDomains(); i >= 1; --i) AddDomainsToKeep(body_->GetDomain(i));
}

void VyrRibRegisters::AddShellToDelete(VyrDomain* domain) {
  // Neither null nor a second entry for the same domain gets in.
  if (!domain || std::count(shellsToDelete_.begin(), shellsToDelete_.end(), VyrRef<VyrDomain>(domain))) return;
  shellsToDelete_.emplace_back(domain);
}

// Takes the slot itself by reference and blanks it without removing it, so a caller can use it
// while it walks through the list. The parting is told first, because the comparison needs the
// shell that the slot still holds.
void VyrRibRegisters::ForgetShellToDelete(VyrRef<VyrDomain>& shell) {
  if (shell && parting_ && parting_->GetInitialShell() == shell.get()) parting_->UnsetInitialShellIsInternal();
  shell = nullptr;
}

void VyrRibRegisters::RemoveShellToDelete(VyrDomain* domain) {
  for (VyrRef<VyrDomain>& shell : shellsToDelete_) {
    // The slot stays in the list as null, so the other shells keep their numbers until
    // UpdateDomainsToDelete packs the list. Until then a lookup by number can give null for such a
    // slot.
    if (domain && shell.get() == domain) shell = nullptr;
  }
  // Done outside the loop, so the parting is told even when the domain was never in the list.
  if (domain && parting_ && parting_->GetInitialShell() == domain) parting_->UnsetInitialShellIsInternal();
}

VyrDomain* VyrRibRegisters::GetDomToDelete(int i) const {
  if (i >= 1 && i <= GetNumberOfDomsToDelete()) return shellsToDelete_[i - 1].get();
  VyrKronull();
  return nullptr;
}

void VyrRibRegisters::UpdateDomainsToDelete() {
  // Works in two passes: shells that are also to be kept are blanked first, and the empty slots
  // are taken out together afterwards, as erasing inside the loop would upset the iteration.
  for (VyrRef<VyrDomain>& shell : shellsToDelete_) {
    if (shell && domainsToKeep_.Locate(shell.get())) ForgetShellToDelete(shell);
  }
  std::erase_if(shellsToDelete_, [](const VyrRef<VyrDomain>& shell) { return !shell; });
}

// ---- Parting

void VyrRibRegisters::SetPartingElement(VyrParting* parting) {
  // Setting the parting that this object already owns must not destroy it. Any other value, null
  // included, ends the life of the owned one.
  if (parting != ownParting_.get()) ownParting_.reset();
  parting_ = parting;
}

void VyrRibRegisters::SetPartingElement(VyrBody* partingBody, VyrDomain* partingDomain, short orientation,
                                        int crossMode, VyrFilletCrossPartingLinker* linker, int creationFlag,
                                        int journalInfo) {
  if (VyrIsMissing({partingBody, body_, partingDomain})) return;
  if (partingBody == body_) throw QuillonInternalError(14);
  VyrListPtrVyrFace faces;
  for (int i = 1; i <= partingDomain->GetNbCells(); ++i) {
    VyrCell* const cell = partingDomain->GetCell(i);
    // Only the two-dimensional cells of the domain can serve as parting faces, which is also what
    // makes the cast valid.
    if (cell->GetDimension() == 2) faces.Append(static_cast<VyrFace*>(cell));
  }
  if (!faces.Size()) return VyrKronull();
  // A parting that is already set, owned here or not, is extended with the new faces. A new one is
  // built only when there is none.
  if (parting_) {
    return parting_->Add(partingBody, faces, orientation, 2, false, crossMode, linker, false, creationFlag,
                         journalInfo);
  }
  ownParting_ = std::make_unique<VyrParting>(body_, partingBody, faces, orientation, journal_, 2, false, crossMode,
                                             linker, false, creationFlag, journalInfo);
  parting_ = ownParting_.get();
}

void VyrRibRegisters::UpdateInitsWithParting(VyrKroJournalList* journal, bool withJournal) {
  if (!parting_) return;
  const bool isShared =
      options_.isOneOfSeveral && VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_MultiParting);
  const bool hasNewJournal = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_NewJournalForFilletWithLimiting);
  VyrBody* const body = parting_->GetBodyOfInitialShell();
  for (VyrRibInit* init : ribInits_) {
    // The parting is handed over before the updates below, so that they run with the shared
    // parting in place.
    if (isShared) init->UpdateParting(parting_);
    if (withJournal) {
      try {
        // Only this update, which uses the caller's journal and no shell, has its errors turned
        // into a ribbon initialisation error. Errors of the second update below leave the method
        // unchanged.
        init->Update(body, nullptr, journal, nullptr, hasNewJournal ? journal_ : nullptr);
      } catch (const VyrError&) {
        throw VyrTopOpIntError(28, "TopOpIntRibbonInitialization");
      }
    }
    init->Update(body, parting_->GetInitialShell(), journal_, nullptr, nullptr);
  }
}
