/*
 * Owns the loop extensions of one body and keeps their complementary faces in a common shell.
 * Positions count from 1 and stay valid, because a released extension leaves an empty slot instead
 * of moving the later ones. The shell comes about in one of two ways: CreateShell makes it
 * beforehand and Create fills it, or UpdateShell makes it afterwards from the extensions present.
 * An extension lives until its last reference is released, and its unexported faces then leave the
 * shell.
 */
#include "LoopExtensionList.h"

#include <utility>

#include "VyrBody.h"
#include "VyrComplFace.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLoopExtension.h"
#include "VyrParting.h"
#include "VyrRibRegisters.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"

LoopExtensionList::LoopExtensionList(VyrRibRegisters& registers, VyrBody* body, VyrSoftwareConfiguration* configuration)
    : registers_(registers), body_(body), configuration_(configuration) {}

// Defined here, where VyrLoopExtension is a complete type, as unique_ptr needs for deleting it.
LoopExtensionList::~LoopExtensionList() = default;

int LoopExtensionList::Create(VyrFace* face, VyrLoop* loop, bool noMulti, VyrSurLimits& limits,
                              const VyrParting* parting) {
  auto extension = std::make_unique<VyrLoopExtension>();
  extension->SetMasterOperator(&registers_);
  extension->SetRibTopOp(&registers_);
  // Below this level the caller's limits are ignored and the extension uses the surface's own box.
  const bool heedsLimits = VyrIsAtLevel(configuration_, VyrKroVersionLevel_Rib_SupportExtrapol_Stability);
  extension->SetLoopExtData(body_, face, loop, configuration_, noMulti, heedsLimits ? &limits : nullptr);
  // This reference is the one that Release gives back.
  extension->AddRefOnLoop();
  extensions_.push_back(std::move(extension));
  const VyrLoopExtension& added = *extensions_.back();
  // Without a shell the faces wait for UpdateShell.
  if (!shell_) return GetSize();

  // One parting face, be it the initial face or a complementary one, keeps the whole extension out
  // of a shell that was made beforehand.
  bool isOfParting = isShellFirst_ && parting && parting->IsPartingFace(face);
  for (int i = 1; i <= added.GetNbComplFaces() && isShellFirst_ && parting; ++i) {
    isOfParting = isOfParting || parting->IsPartingFace(added.GetComplFace(i)->GetComplementaryFace());
  }
  if (!isOfParting) AddToShell(added);
  return GetSize();
}

void LoopExtensionList::AddToShell(const VyrLoopExtension& extension) {
  for (int i = 1; i <= extension.GetNbComplFaces(); ++i) {
    shell_->AddCell(extension.GetComplFace(i)->GetComplementaryFace(), 1);
  }
}

// The result is null for a position whose extension has been released.
VyrLoopExtension* LoopExtensionList::Get(int i) const {
  if (i < 1 || i > GetSize()) throw QuillonInternalError(QuillonFault::Inconsistent);
  return extensions_[i - 1].get();
}

int LoopExtensionList::Locate(const VyrFace* face, VyrLoopExtension*& found) const {
  for (int i = 1; i <= GetSize(); ++i) {
    found = extensions_[i - 1].get();
    // Empty slots are passed over here, whereas the search by face and loop throws when it meets
    // one.
    for (int k = 1; found && k <= found->GetNbComplFaces(); ++k) {
      if (found->GetComplFace(k)->GetComplementaryFace() == face) return i;
    }
  }
  found = nullptr;
  return 0;
}

int LoopExtensionList::Locate(const VyrFace* face, const VyrLoop* loop) const {
  for (int i = 1; i <= GetSize(); ++i) {
    VyrLoopExtension* const extension = extensions_[i - 1].get();
    if (!extension) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
    if (extension->GetInitialFace() == face && extension->GetInitialLoop() == loop) return i;
  }
  return 0;
}

int LoopExtensionList::Locate(const VyrLoopExtension* extension) const {
  for (int i = 1; i <= GetSize(); ++i) {
    // A null argument would match an empty slot; Release rules it out beforehand.
    if (extensions_[i - 1].get() == extension) return i;
  }
  return 0;
}

int LoopExtensionList::Release(VyrLoopExtension*& extension) {
  if (VyrIsMissing({extension})) return 0;
  const int position = Locate(extension);
  if (!position) throw QuillonInternalError(QuillonFault::Inconsistent);
  const int left = Release(extensions_[position - 1]);
  // The caller's pointer is cleared just when the last reference is gone, since the object no
  // longer exists then.
  if (!left) extension = nullptr;
  return left;
}

// Faces that were not exported leave the shell with their extension.
int LoopExtensionList::Release(std::unique_ptr<VyrLoopExtension>& extension) {
  if (const int left = extension->ReleaseOnLoop()) return left;
  // The faces are reached through the extension, so they must leave the shell before it is
  // destroyed.
  for (int i = 1; shell_ && i <= extension->GetNbComplFaces(); ++i) {
    VyrFace* const face = extension->GetComplFace(i)->GetComplementaryFace();
    // The position is checked because faces of a parting extension may never have been added.
    if (!extension->HasComplFaceBeenExported(i) && shell_->GetPosition(face)) shell_->RemoveCell(face);
  }
  // Exported faces stay in the shell and so keep it alive.
  if (shell_ && !shell_->GetNbCells()) RemoveShell();
  extension.reset();
  return 0;
}

void LoopExtensionList::ReleaseAll() {
  for (auto& extension : extensions_) {
    // This gives up one reference per extension; one that is still referenced elsewhere remains in
    // its slot.
    if (extension) Release(extension);
  }
}

// ---- Shell

void LoopExtensionList::CreateShell(const VyrParting* parting) {
  // With a parting, newer levels make no shell here, which leaves UpdateShell free to build it
  // later.
  if (parting && VyrIsAtLevel(configuration_, VyrKroVersionLevel_Relim_R23SP3)) return;
  if (shell_ || !body_) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  shell_ = body_->CreateShell(3);
  body_->AddDomain(shell_, 3);
  isShellFirst_ = true;
}

void LoopExtensionList::UpdateShell() {
  // The two ways exclude each other, as Create has already placed the faces when the shell came
  // first.
  if (isShellFirst_) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  if (shell_ || extensions_.empty() || !body_) return;
  shell_ = body_->CreateShell(3);
  body_->AddDomain(shell_, 3);
  for (const auto& extension : extensions_) {
    if (extension) AddToShell(*extension);
  }
  if (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_DestroyEdge_UpdateTouch)) return;
  VyrTopData data(configuration_);
  VyrTopologicalOperator(body_->GetFactory(), &data, body_).RecalculateTouched(shell_);
}

void LoopExtensionList::EmptyShell() {
  if (!isShellFirst_ || !shell_ || !body_) return;
  // The shell object survives and shell_ still points to it; RemoveShell is what destroys it.
  shell_->RemoveAllCells();
  body_->RemoveDomain(shell_);
}

void LoopExtensionList::RemoveShell() {
  // The member is cleared first, so no pointer to the destroyed shell remains; without a body it
  // is left untouched.
  VyrShell* const shell = body_ ? std::exchange(shell_, nullptr) : nullptr;
  if (!shell) return;
  // The body must drop the shell before the factory deletes it.
  body_->RemoveDomain(shell);
  body_->GetFactory()->Remove(shell);
}
