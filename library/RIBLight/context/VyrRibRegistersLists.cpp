// What a ribbon operator keeps for all its ribs: loop extensions, grown surfaces, skin faces, domains, the parting.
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

// ------------------------------------------------------------------------------------------------ Loop extensions

int VyrRibRegisters::CreateLoopExtension(VyrFace* face, VyrLoop* loop, bool noMulti, VyrSurLimits& limits) {
  auto extension = std::make_unique<VyrLoopExtension>();
  extension->SetMasterOperator(this);
  extension->SetRibTopOp(this);
  const bool heedsLimits = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Rib_SupportExtrapol_Stability);
  extension->SetLoopExtData(body_, face, loop, configuration_.get(), noMulti, heedsLimits ? &limits : nullptr);
  extension->AddRefOnLoop();
  loopExtensions_.push_back(std::move(extension));
  const VyrLoopExtension& added = *loopExtensions_.back();
  if (!complementaryShell_) return GetNumberOfLoopExtensions();

  bool isOfParting = complementaryShellMode_ == 1 && parting_ && parting_->IsPartingFace(face);
  for (int i = 1; i <= added.GetNbComplFaces() && complementaryShellMode_ == 1 && parting_; ++i) {
    isOfParting = isOfParting || parting_->IsPartingFace(added.GetComplFace(i)->GetComplementaryFace());
  }
  if (!isOfParting) AddToComplementaryShell(added);
  return GetNumberOfLoopExtensions();
}

void VyrRibRegisters::AddToComplementaryShell(const VyrLoopExtension& extension) {
  for (int i = 1; i <= extension.GetNbComplFaces(); ++i) {
    complementaryShell_->AddCell(extension.GetComplFace(i)->GetComplementaryFace(), 1);
  }
}

VyrLoopExtension* VyrRibRegisters::GetLoopExtension(int i) const {
  if (i < 1 || i > GetNumberOfLoopExtensions()) throw QuillonInternalError(0x20002);
  return loopExtensions_[i - 1].get();
}

int VyrRibRegisters::LocateLoopExtension(VyrFace* face, VyrLoopExtension*& found) const {
  for (int i = 1; i <= GetNumberOfLoopExtensions(); ++i) {
    found = loopExtensions_[i - 1].get();
    for (int k = 1; found && k <= found->GetNbComplFaces(); ++k) {
      if (found->GetComplFace(k)->GetComplementaryFace() == face) return i;
    }
  }
  found = nullptr;
  return 0;
}

int VyrRibRegisters::LocateLoopExtension(VyrFace* face, VyrLoop* loop) const {
  for (int i = 1; i <= GetNumberOfLoopExtensions(); ++i) {
    VyrLoopExtension* const extension = loopExtensions_[i - 1].get();
    if (!extension) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
    if (extension->GetInitialFace() == face && extension->GetInitialLoop() == loop) return i;
  }
  return 0;
}

int VyrRibRegisters::LocateLoopExtension(const VyrLoopExtension* extension) const {
  for (int i = 1; i <= GetNumberOfLoopExtensions(); ++i) {
    if (loopExtensions_[i - 1].get() == extension) return i;
  }
  return 0;
}

int VyrRibRegisters::RemoveLoopExtension(VyrLoopExtension*& extension) {
  if (VyrIsMissing({extension})) return 0;
  const int position = LocateLoopExtension(extension);
  if (!position) throw QuillonInternalError(0x20002);
  const int left = GiveBackUse(loopExtensions_[position - 1]);
  if (!left) extension = nullptr;
  return left;
}

// Faces that were not exported leave the complementary shell with their extension, and the last one takes the shell
// along.
int VyrRibRegisters::GiveBackUse(std::unique_ptr<VyrLoopExtension>& extension) {
  if (const int left = extension->ReleaseOnLoop()) return left;
  for (int i = 1; complementaryShell_ && i <= extension->GetNbComplFaces(); ++i) {
    VyrFace* const face = extension->GetComplFace(i)->GetComplementaryFace();
    if (!extension->HasComplFaceBeenExported(i) && complementaryShell_->GetPosition(face)) {
      complementaryShell_->RemoveCell(face);
    }
  }
  if (complementaryShell_ && !complementaryShell_->GetNbCells()) {
    VyrShell* const shell = std::exchange(complementaryShell_, nullptr);
    body_->RemoveDomain(shell);
    body_->GetFactory()->Remove(shell);
  }
  extension.reset();
  return 0;
}

void VyrRibRegisters::CleanLoopExtensions() {
  for (auto& extension : loopExtensions_) {
    if (extension) GiveBackUse(extension);
  }
}

// -------------------------------------------------------------------------------------------- Complementary shell

void VyrRibRegisters::CreateComplementaryShell() {
  if (parting_ && VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Relim_R23SP3)) return;
  if (complementaryShell_ || !body_) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  complementaryShell_ = body_->CreateShell(3);
  body_->AddDomain(complementaryShell_, 3);
  complementaryShellMode_ = 1;
}

void VyrRibRegisters::UpdateComplementaryShell() {
  if (complementaryShellMode_) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  if (complementaryShell_ || loopExtensions_.empty() || !body_) return;
  complementaryShell_ = body_->CreateShell(3);
  body_->AddDomain(complementaryShell_, 3);
  for (const auto& extension : loopExtensions_) {
    if (extension) AddToComplementaryShell(*extension);
  }
  if (!VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_DestroyEdge_UpdateTouch)) return;
  VyrTopData data(configuration_.get());
  VyrTopologicalOperator(body_->GetFactory(), &data, body_).RecalculateTouched(complementaryShell_);
}

void VyrRibRegisters::EmptyComplementaryShell() {
  if (!complementaryShellMode_ || !complementaryShell_ || !body_) return;
  complementaryShell_->RemoveAllCells();
  body_->RemoveDomain(complementaryShell_);
}

// ------------------------------------------------------------------------------------------ Extrapolated surfaces

int VyrRibRegisters::AddExtrSurfAndLimits(VyrSurface* surface, VyrSurLimits& oldLimits) {
  if (VyrIsMissing({surface})) return 0;
  if (GetOldMaxLim(surface) || oldLimits.IsContaining(surface->GetLimits())) return 0;
  extrapolatedSurfaces_.push_back({surface, oldLimits});
  return 1;
}

VyrSurface* VyrRibRegisters::GetExtrSurf(int i) const {
  if (i < 1 || i > GetExtrSurfSize()) throw QuillonInternalError(0x20002);
  return extrapolatedSurfaces_[i - 1].surface;
}

VyrSurLimits* VyrRibRegisters::GetOldMaxLim(int i) {
  if (i < 1 || i > GetExtrSurfSize()) throw QuillonInternalError(0x20002);
  return &extrapolatedSurfaces_[i - 1].oldLimits;
}

VyrSurLimits* VyrRibRegisters::GetOldMaxLim(VyrSurface* surface) {
  if (!surface) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  for (ExtrapolatedSurface& entry : extrapolatedSurfaces_) {
    if (entry.surface == surface) return &entry.oldLimits;
  }
  return nullptr;
}

int VyrRibRegisters::IsCandToDesextrapol(VyrSurface* surface) const {
  if (!surface) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  for (const ExtrapolatedSurface& entry : extrapolatedSurfaces_) {
    if (entry.surface == surface) return entry.candidate;
  }
  return 0;
}

void VyrRibRegisters::GetCandSurfsAndLimits(VyrRawCollPV& surfaces, VyrRawCollPV& limits) {
  surfaces.RemoveAll();
  limits.RemoveAll();
  for (ExtrapolatedSurface& entry : extrapolatedSurfaces_) {
    if (!entry.candidate) continue;
    surfaces.Append(entry.surface);
    limits.Append(&entry.oldLimits);
  }
}

void VyrRibRegisters::AddLyingOnCompl2Surface(VyrSurface* surface) {
  if (!VyrIsMissing({surface})) surfacesLyingOnCompl2_.AppendIfAbsent(surface);
}

// ------------------------------------------------------------------------------------ Where ribs may be extrapolated

namespace {
template <class T>
void AddEachOnce(std::unique_ptr<VyrListPtr<T>>& list, const VyrListPtr<T>* added) {
  if (VyrIsMissing({added})) return;
  if (!list) list = std::make_unique<VyrListPtr<T>>();
  list->Append(*added);
  list->RemoveDuplicates();
  list->RemoveNulls();
}
}  // namespace

void VyrRibRegisters::AddNonExtrVertices(VyrListPtrVyrVertex* vertices) {
  AddEachOnce(nonExtrVertices_, vertices);
}

void VyrRibRegisters::AddFacesToAvoidForExtrRib(VyrListPtrVyrFace* faces) {
  AddEachOnce(facesToAvoidForExtrRib_, faces);
}

void VyrRibRegisters::RemoveFaceToAvoidForExtrRib(VyrFace* face) {
  if (!VyrIsMissing({face}) && facesToAvoidForExtrRib_) facesToAvoidForExtrRib_->Remove(face);
}

void VyrRibRegisters::SetCommonEdgeForExtrRib(VyrEdge* edge, VyrTopRib* rib) {
  if (!edge != !rib) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  commonEdgeForExtrRib_ = edge;
  ribOfCommonEdge_ = rib;
}

VyrEdge* VyrRibRegisters::GetCommonEdgeForExtrRib(const VyrTopRib* rib) const {
  return rib == ribOfCommonEdge_ ? commonEdgeForExtrRib_ : nullptr;
}

void VyrRibRegisters::LockSupportsInFormol(VyrGeometry* geometry) {
  if (VyrIsMissing({geometry})) return;
  if (!supportLock_) supportLock_ = std::make_unique<VyrKroFormol>(1);
  supportLock_->Lock(geometry);
}

void VyrRibRegisters::DeleteFormol() {
  supportLock_.reset();
}

// ----------------------------------------------------------------------------------------------------- Skin faces

void VyrRibRegisters::AddSkinFace(VyrFace* face, short orientation, short side) {
  if (!face) return;
  if (side != 1 && side != -1) throw QuillonInternalError(0x20002);
  SkinSide& skin = skinSides_[side == 1 ? 0 : 1];
  if (skin.faces.AppendIfAbsent(face)) skin.orientations.Append(orientation);
}

void VyrRibRegisters::GetStoredSkinFaces(VyrListPtrVyrFace& faces, VyrRawCollint& orientations, short side) const {
  if (side != 1 && side != -1) throw QuillonInternalError(0x20002);
  const SkinSide& skin = skinSides_[side == 1 ? 0 : 1];
  faces = skin.faces;
  orientations = skin.orientations;
}

// -------------------------------------------------------------------------------------------------------- Domains

void VyrRibRegisters::AddDomainsToKeep() {
  if (VyrIsMissing({body_})) return;
  for (int i = body_->GetNbDomains(); i >= 1; --i) AddDomainsToKeep(body_->GetDomain(i));
}

void VyrRibRegisters::AddShellToDelete(VyrDomain* domain) {
  if (!domain || std::count(shellsToDelete_.begin(), shellsToDelete_.end(), VyrRef<VyrDomain>(domain))) return;
  shellsToDelete_.emplace_back(domain);
}

void VyrRibRegisters::ForgetShellToDelete(VyrRef<VyrDomain>& shell) {
  if (shell && parting_ && parting_->GetInitialShell() == shell.get()) parting_->UnsetInitialShellIsInternal();
  shell = nullptr;
}

void VyrRibRegisters::RemoveShellToDelete(VyrDomain* domain) {
  for (VyrRef<VyrDomain>& shell : shellsToDelete_) {
    if (domain && shell.get() == domain) shell = nullptr;
  }
  if (domain && parting_ && parting_->GetInitialShell() == domain) parting_->UnsetInitialShellIsInternal();
}

VyrDomain* VyrRibRegisters::GetDomToDelete(int i) const {
  if (i >= 1 && i <= GetNumberOfDomsToDelete()) return shellsToDelete_[i - 1].get();
  VyrKronull();
  return nullptr;
}

void VyrRibRegisters::UpdateDomainsToDelete() {
  for (VyrRef<VyrDomain>& shell : shellsToDelete_) {
    if (shell && domainsToKeep_.Locate(shell.get())) ForgetShellToDelete(shell);
  }
  std::erase_if(shellsToDelete_, [](const VyrRef<VyrDomain>& shell) { return !shell; });
}

// -------------------------------------------------------------------------------------------------------- Parting

void VyrRibRegisters::SetPartingElement(VyrParting* parting) {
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
    if (cell->GetDimension() == 2) faces.Append(static_cast<VyrFace*>(cell));
  }
  if (!faces.Size()) return VyrKronull();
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
      multiOperationContext_ && VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_MultiParting);
  const bool hasNewJournal = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_NewJournalForFilletWithLimiting);
  VyrBody* const body = parting_->GetBodyOfInitialShell();
  for (VyrRibInit* init : ribInits_) {
    if (isShared) init->UpdateParting(parting_);
    if (withJournal) {
      try {
        init->Update(body, nullptr, journal, nullptr, hasNewJournal ? journal_ : nullptr);
      } catch (const VyrError&) {
        throw VyrTopOpIntError(28, "TopOpIntRibbonInitialization");
      }
    }
    init->Update(body, parting_->GetInitialShell(), journal_, nullptr, nullptr);
  }
}
