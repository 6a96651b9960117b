/*
 * Keeps an ordered list of candidate supports, which it owns and deletes, and hands them out one
 * after the other. Positions count from 1, and currentPosition_ holds the one last taken, 0 before
 * the first. HasNewSupport names the next position, GetSupportCandidate takes it, and
 * ResetLastAsNew steps back by one. Taking a candidate can change its type and insert further
 * candidates right behind it.
 */
#include "VyrTopRibSupCand.h"

#include "VyrAs.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"

namespace {

VyrTopRibSupport* CopyOf(const VyrTopRibSupport* support) {
  return new VyrTopRibSupport(support, support->GetSolType());
}
}  // namespace

VyrTopRibSupCand::VyrTopRibSupCand() = default;

// The list holds plain pointers, so they must be deleted here; workingSupport_ frees itself.
VyrTopRibSupCand::~VyrTopRibSupCand() {
  Clear();
}

// ---- Filling

bool VyrTopRibSupCand::Add(VyrTopRibSupport* support, bool allowDuplicate, bool copy) {
  // A null entry in the list is refused as well, because the loop below dereferences each
  // candidate.
  if (!support || candidates_.Locate(nullptr)) return VyrKronull(), false;
  for (const VyrTopRibSupport* const candidate : candidates_) {
    if (allowDuplicate || !candidate->IsEqualTo(support)) continue;
    // Without copy the support belongs to this object from the call on, so a duplicate is deleted
    // and the caller must not use it again.
    if (!copy) delete support;
    return copy;
  }
  candidates_.Append(copy ? CopyOf(support) : support);
  return true;
}

// Looser than Add in that null entries are skipped, and it compares by equivalence instead of
// equality. With three candidates, position 2 inserts, while 0 or 4 appends.
bool VyrTopRibSupCand::AddIfNew(VyrTopRibSupport* support, bool copy, int position) {
  if (VyrIsMissing({support})) return false;
  for (const VyrTopRibSupport* const candidate : candidates_) {
    if (!candidate || !candidate->IsEquivalentTo(support, false)) continue;
    if (!copy) delete support;
    return false;
  }
  VyrTopRibSupport* const added = copy ? CopyOf(support) : support;
  if (position >= 1 && position <= candidates_.Size()) {
    candidates_.Insert(position, added);
  } else {
    candidates_.Append(added);
  }
  return true;
}

int VyrTopRibSupCand::AddIfNew(VyrListPtrVyrTopRibSupport& supports, bool copy) {
  int added = 0;
  for (VyrTopRibSupport*& support : supports) {
    if (AddIfNew(support, copy)) ++added;
    // The support has been either stored or deleted, so the caller's list must not keep the
    // pointer.
    if (!copy) support = nullptr;
  }
  return added;
}

void VyrTopRibSupCand::InsertSupportCandidate(int position, VyrTopRibSupport* support) {
  if (position >= 1 && position <= candidates_.Size()) candidates_.Insert(position, support);
}

void VyrTopRibSupCand::SetSupportCandidate(int position, VyrTopRibSupport* support) {
  if (position >= 1 && position <= candidates_.Size()) candidates_[position] = support;
}

void VyrTopRibSupCand::Remove(int position) {
  delete candidates_[position];
  candidates_.RemovePosition(position);
}

bool VyrTopRibSupCand::RemoveIfOld(int position) {
  const VyrTopRibSupport* const support = candidates_[position];
  for (const VyrTopRibSupport* const other : candidates_) {
    if (!support || !other || other == support || !other->IsEquivalentTo(support, false)) continue;
    // The equivalent candidate stays and this one goes. The loop has to end here, since the list
    // has changed and support points to a deleted object.
    Remove(position);
    return true;
  }
  return false;
}

void VyrTopRibSupCand::ClearSupportCandidates(int first, int last) {
  if (first < 1 || last > candidates_.Size()) return;
  // Going from last to first keeps the positions still to be removed from shifting. On an empty
  // list Clear passes 1 and 0, and nothing runs.
  for (int position = last; position >= first; --position) Remove(position);
}

void VyrTopRibSupCand::Clear() {
  ClearSupportCandidates(1, candidates_.Size());
  currentPosition_ = 0;
  UnLock();
}

// ---- Taking

VyrTopRibSupport* VyrTopRibSupCand::GetSupportCandidate(int position, int support, VyrTopRibNuplet* nuplet,
                                                        int direction) {
  // The position moves even if the call below returns null, so HasNewSupport goes on to the next
  // candidate.
  currentPosition_ = position;
  return GetSupportCandidateOnly(position, support, nuplet, direction);
}

VyrTopRibSupport* VyrTopRibSupCand::GetSupportCandidateOnly(int position, int support, VyrTopRibNuplet* nuplet,
                                                            int direction) {
  VyrTopRibSupport* candidate = candidates_[position];
  if (position < 1 || position > candidates_.Size()) {
    if (!nuplet) return nullptr;
    // Outside the list the nuplet's own support serves as candidate, as a copy, so that type
    // changes below do not reach the nuplet. The copy is reused, and the next such call overwrites
    // it.
    if (!workingSupport_) workingSupport_ = std::make_unique<VyrTopRibSupport>();
    *workingSupport_ = *nuplet->GetSupp(support);
    candidate = workingSupport_.get();
  }
  if (!nuplet || !candidate || !(candidate->GetSolType() & VyrTopRibSupport::kOutside) || candidate->GetOldSuppCell()) {
    return candidate;
  }
  if (nuplet->GetSupp(support)->GetSolType() & VyrTopRibSupport::kOutside) {
    candidate->SetSolType(VyrTopRibSupport::kOutside);
    return candidate;
  }

  // The rib leaves the support here: it goes on beyond the border, which only a face has.
  if (!VyrAs<VyrFace>(candidate->GetSuppCell())) return candidate;
  VyrTopRibMacroTool* const macroTool = nuplet->GetMacroTool();
  if (!macroTool) return nullptr;
  VyrSupContact contact;
  nuplet->GetSupContact(direction, VyrTopRibPropagationNormal, support, &contact);
  VyrListPtrVyrTopRibSupport others;
  macroTool->SwitchToLoopExtension(candidate, others, support, contact.GetLinkCell(), nullptr, nullptr);
  // The candidate itself must not stay among the others, or it would be inserted a second time or
  // deleted.
  others.Remove(candidate);
  const bool areAllowed = others.Size() == 0 || macroTool->ComplementairesFix_2();
  for (VyrTopRibSupport* const other : others) {
    if (areAllowed && position >= 1 && position <= candidates_.Size()) {
      // Each one goes directly behind the candidate, so A and B end up as candidate, B, A and are
      // the next to be offered.
      candidates_.Insert(position + 1, other);
    } else {
      delete other;
    }
  }
  if (!areAllowed) return VyrKronull(), nullptr;
  candidate->SetSolType(VyrTopRibSupport::kInside);
  return candidate;
}

// With three candidates, a current position of 1 gives 2, and 3 gives 0 for none left.
int VyrTopRibSupCand::HasNewSupport() const {
  return currentPosition_ < candidates_.Size() ? currentPosition_ + 1 : 0;
}

void VyrTopRibSupCand::ResetLastAsNew() {
  if (currentPosition_ == 0 || candidates_.Size() == 0) throw QuillonInternalError(QuillonFault::Inconsistent);
  --currentPosition_;
}
