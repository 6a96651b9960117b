/*
 * Keeps the initial solutions of a rib, one of which may be in use, and finds out whether the
 * others are redundant because a rib holds them already. CheckAndCleanInits gathers the unused
 * lists, runs InitialSolutionAnalysis on the owner and on other ribs not yet checked, and can free
 * what is redundant. Check marks persist between calls until ResetCheckStatus or CleanUp clears
 * them. Solutions are counted from 0 and lists from 1; a usedSolution_ of -1 means that none is in
 * use.
 */
#include "VyrRibMultiInitManager.h"

#include <algorithm>

#include "NupletSorting.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"

namespace {

bool HasClones(const VyrListPtrVyrTopRibNuplet& list) {
  return std::any_of(list.begin(), list.end(),
                     [](const VyrTopRibNuplet* nuplet) { return nuplet && nuplet->GetCloneNuplet(); });
}

}  // namespace

// Takes the data out of solutions. The owner is kept out of the other ribs because it is analysed
// separately.
VyrRibMultiInitManager::VyrRibMultiInitManager(VyrTopRib* owner, const VyrRawCollPV* ribs, int usedSolution,
                                               std::unique_ptr<VyrRawCollint> firsts,
                                               std::unique_ptr<VyrRawCollint> lasts, VyrArrayOfNupletsLists& solutions)
    : owner_(owner),
      usedSolution_(usedSolution),
      firsts_(std::move(firsts)),
      lasts_(std::move(lasts)),
      solutions_(std::make_shared<VyrArrayOfNupletsLists>()) {
  solutions_->StealData(solutions);
  for (int i = 1; ribs && i <= ribs->Size(); ++i) {
    auto* const rib = static_cast<VyrTopRib*>((*ribs)[i]);
    if (rib != owner) AppendNewRib(rib);
  }
}

VyrRibMultiInitManager::~VyrRibMultiInitManager() {
  if (doNotClean_) {
    solutions_->Clean(false, 0);
  } else {
    CleanUp();
  }
}

void VyrRibMultiInitManager::AppendNewRib(VyrTopRib* rib) {
  otherRibs_.Append(rib);
  // Runs parallel to otherRibs_; 0 marks a rib still to be analysed.
  checkedRibs_.Append(0);
}

bool VyrRibMultiInitManager::CheckAndCleanInits(bool cleanAlways, bool destroyRedundant) {
  // All but the one that was used, with the same nuplets.
  VyrArrayOfNupletsLists checked;
  VyrRawCollint firsts, lasts;
  const int count = solutions_->GetNbLists();
  const bool hasPositions = firsts_ && lasts_;
  if (count) checked.AppendSize(count);
  for (int i = 1; i <= count; ++i) {
    if (i == usedSolution_ + 1) continue;
    // Without a used solution the analysis finds the initial nuplets itself.
    if (usedSolution_ >= 0 && VyrIsMissing({firsts_.get(), lasts_.get()})) return false;
    checked.AppendNupletsLists(*solutions_, i, 1, false);
    if (!hasPositions) continue;
    firsts.Append((*firsts_)[i]);
    lasts.Append((*lasts_)[i]);
  }

  bool areAllRedundant = true;
  if (checked.GetNbLists()) {
    if (useConfusedNuplets_) checkOnlyUsefulPart_ = true;
    VyrRawCollint redundant;
    const auto analyse = [&](VyrTopRib* rib) {
      InitialSolutionAnalysis(rib, checked, hasPositions ? &firsts : nullptr, hasPositions ? &lasts : nullptr,
                              redundant, nullptr, checkOnlyUsefulPart_, useConfusedNuplets_);
      redundant.RemoveDuplicates();
    };
    if (owner_ && !ownerAnalysed_) {
      analyse(owner_);
      ownerAnalysed_ = true;
    }
    // A list is redundant as soon as one rib holds it, so the other ribs are asked only while some
    // list is left.
    if (redundant.Size() < checked.GetNbLists()) {
      for (int i = 1; i <= otherRibs_.Size(); ++i) {
        if (checkedRibs_[i]) continue;
        analyse(otherRibs_[i]);
        checkedRibs_[i] = 1;
      }
    }
    areAllRedundant = redundant.Size() == checked.GetNbLists();
    if (destroyRedundant) DestroyRedundantInits(redundant, checked);
  }
  // With no list to check, areAllRedundant is still true and the cleaning runs as well.
  if ((areAllRedundant || cleanAlways) && !doNotClean_) CleanUp();
  return areAllRedundant;
}

void VyrRibMultiInitManager::DestroyRedundantInits(const VyrRawCollint& redundant, VyrArrayOfNupletsLists& checked) {
  const auto forget = [&](int index) {
    // Indices refer to checked, which lacks the used solution. With solution 1 of 3 in use, index
    // 0 gives position 1 and index 1 gives position 3.
    const int position = index + (usedSolution_ >= 0 && index >= usedSolution_ ? 2 : 1);
    // Both arrays point to the same nuplets, so deleted ones must vanish from here too.
    solutions_->GetList(position).RemoveAll();
    if (firsts_ && lasts_) (*firsts_)[position] = (*lasts_)[position] = 0;
  };
  for (const int index : redundant) {
    // A list already emptied as a clone of an earlier one is passed over.
    if (index < 0 || index >= checked.GetNbLists() || checked.GetNbNupletsInList(index + 1) == 0) continue;
    if (HasClones(checked.GetList(index + 1))) {
      VyrRawCollint removed;
      // Must come before the originals are deleted, because it resets their links to the clones.
      RemoveCloneInits(checked, index, true, &removed);
      for (const int clone : removed) forget(clone);
    }
    for (const VyrTopRibNuplet* nuplet : checked.GetList(index + 1)) delete nuplet;
    checked.GetList(index + 1).RemoveAll();
    forget(index);
  }
}

void VyrRibMultiInitManager::CleanUp() {
  owner_ = nullptr;
  ownerAnalysed_ = false;
  otherRibs_.RemoveAll();
  checkedRibs_.RemoveAll();
  firsts_.reset();
  lasts_.reset();
  // Still needs usedSolution_, which is therefore reset last.
  solutions_->CleanNuplets(usedSolution_ + 1, false);
  solutions_->Clean(false, 0);
  usedSolution_ = -1;
}

// Deletes the nuplets in lists that hold clones of this one, but only drops the list's own
// nuplets.
void VyrRibMultiInitManager::EmptyInitialList(int solution) {
  VyrListPtrVyrTopRibNuplet& list = solutions_->GetList(solution + 1);
  if (HasClones(list)) RemoveCloneInits(*solutions_, solution, true);
  list.RemoveAll();
}

VyrListPtrVyrTopRibNuplet* VyrRibMultiInitManager::GetListOfInits(int solution, int* first, int* last) {
  if (VyrIsMissing({owner_})) return nullptr;
  const bool isRecent = VyrIsAtLevel(owner_->GetMacroTool()->GetSoftwareConfiguration(),
                                     VyrKroVersionLevel_ReflectLineUseConfusedNupletForRibbon);
  // Below that level solution 0 is refused.
  if (solution < (isRecent ? 0 : 1) || solution >= solutions_->GetNbLists()) return nullptr;
  // Without stored positions the caller's variables stay as they were.
  if (first && firsts_) *first = (*firsts_)[solution + 1];
  if (last && lasts_) *last = (*lasts_)[solution + 1];
  return solutions_->GetListPtr(solution + 1);
}

int VyrRibMultiInitManager::GetNextNonRedundantSolution() {
  if (VyrIsMissing({owner_})) return 0;
  for (int i = 0; i < solutions_->GetNbLists(); ++i) {
    if (i != usedSolution_ && solutions_->GetNbNupletsInList(i + 1)) return i;
  }
  const bool isRecent = VyrIsAtLevel(owner_->GetMacroTool()->GetSoftwareConfiguration(),
                                     VyrKroVersionLevel_ReflectLineUseConfusedNupletForRibbon);
  // Below that level 0 also stands for nothing left, and GetListOfInits refuses it there.
  return isRecent ? -1 : 0;
}

// A null rib resets the owner and all other ribs.
void VyrRibMultiInitManager::ResetCheckStatus(VyrTopRib* rib) {
  if (!rib || rib == owner_) ownerAnalysed_ = false;
  for (int i = 1; i <= otherRibs_.Size(); ++i) {
    if (!rib || rib == otherRibs_[i]) checkedRibs_[i] = 0;
  }
}

void VyrRibMultiInitManager::SetLastSolNupletOnRibbon(VyrTopRib* rib, int solution) {
  if (VyrIsMissing({rib})) return;
  solutions_->GetList(solution + 1).RemoveAll();
  // The rib receives the shared pointer, so it refers to the same lists as this manager.
  rib->SetInitLastSolNuplet(2, solutions_);
}

void VyrRibMultiInitManager::SetNupletsToCheck(int usedSolution, std::unique_ptr<VyrRawCollint> firsts,
                                               std::unique_ptr<VyrRawCollint> lasts,
                                               VyrArrayOfNupletsLists& solutions) {
  usedSolution_ = usedSolution;
  firsts_ = std::move(firsts);
  lasts_ = std::move(lasts);
  solutions_->Clean(false, 0);
  solutions_->StealData(solutions);
  // Earlier checks concerned the old lists, so every rib has to be analysed again.
  ResetCheckStatus();
}
