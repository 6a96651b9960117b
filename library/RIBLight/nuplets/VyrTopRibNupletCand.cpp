/*
 * Steps through combinations that take at most one candidate for each support of a nuplet, in one
 * direction. indices_ holds a position per support, counted from 1, with 0 for a support that
 * takes no part. Advance moves these positions through a series of modes, IsNewIndexValid refuses
 * some results, and FillCombination turns the accepted positions into copies of the candidates.
 * GetNextCandidate drives this and starts the series itself when no combination exists yet.
 * SaveIndex and ResetToPrevCandidate give one step back, which HasCandidate also uses to look
 * ahead.
 */
#include "VyrTopRibNupletCand.h"

#include <algorithm>
#include <string>

#include "RibDebugDisplay.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroDebug.h"
#include "VyrKroOutput.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"

VyrTopRibNupletCand::VyrTopRibNupletCand(int direction, VyrTopRibNuplet* nuplet)
    : direction_(direction), nuplet_(nuplet) {
  // Without a nuplet the object keeps no supports, so the loops below have nothing to visit and
  // HasCandidate answers false.
  if (VyrIsMissing({nuplet})) return;
  indices_.resize(nuplet->GetDimension(), 0);
  for (std::size_t i = 0; i < indices_.size(); ++i) supCands_.push_back(std::make_unique<VyrTopRibSupCand>());
  configuration_ = nuplet->GetSoftwareConfiguration();
}

VyrTopRibNupletCand::~VyrTopRibNupletCand() {
  ClearCombination();
}

// ---- Sets of the supports

VyrTopRibSupCand* VyrTopRibNupletCand::ReadSupCandidate(int k) const {
  // k counts from 0, while supports are counted from 1 elsewhere, so callers pass support - 1.
  if (k < 0 || k >= static_cast<int>(supCands_.size())) return VyrKronull(), nullptr;
  return supCands_[k].get();
}

int VyrTopRibNupletCand::GetNbSupportCandidates(int support) const {
  const VyrTopRibSupCand* const candidates = ReadSupCandidate(support - 1);
  return candidates ? candidates->GetNbSupportCandidates() : 0;
}

bool VyrTopRibNupletCand::GetSupportCandidate(int position, int support, VyrTopRibSupport*& candidate) {
  candidate = nullptr;
  if (support < 1 || support > static_cast<int>(supCands_.size()) || position > GetNbSupportCandidates(support)) {
    return false;
  }
  candidate = supCands_[support - 1]->GetSupportCandidateOnly(position, support, nuplet_, direction_);
  return true;
}

void VyrTopRibNupletCand::ClearSupCand(int support) {
  VyrTopRibSupCand* const candidates = ReadSupCandidate(support - 1);
  if (!candidates) return;
  candidates->Clear();
  // The copy belongs to this object and is deleted here. Its slot stays as null, and index 0 keeps
  // the support out until an advance moves it again.
  if (combination_.Size() > 0) {
    delete combination_[support];
    combination_[support] = nullptr;
  }
  indices_[support - 1] = 0;
}

bool VyrTopRibNupletCand::IsUpToDate(VyrTopRibPropagation propagation) const {
  return std::all_of(supCands_.begin(), supCands_.end(),
                     [propagation](const auto& candidates) { return candidates->IsUpToDate(propagation); });
}

// ---- Combinations

bool VyrTopRibNupletCand::GetNextCandidate(VyrTopRibSupport**& combination, bool save) {
  combination = nullptr;
  // An empty combination_ means that the series has not begun or was taken back to before its
  // start. The array handed out stays owned by this object and is rewritten by the next call, so a
  // caller that needs an entry for longer must copy it.
  if (combination_.Size() == 0) return GetFirstCandidate(combination, save);
  if (!NextIndex(save)) return false;
  FillCombination();
  combination = combination_.begin();
  return true;
}

bool VyrTopRibNupletCand::GetFirstCandidate(VyrTopRibSupport**& combination, bool save) {
  if (!HasCandidate() || !FirstIndex(save)) return false;
  combination_.Size(static_cast<int>(supCands_.size()));
  combination = combination_.begin();
  FillCombination();
  return true;
}

void VyrTopRibNupletCand::FillCombination() {
  for (int i = 1; i <= combination_.Size(); ++i) {
    const VyrTopRibSupport* const candidate =
        supCands_[i - 1]->GetSupportCandidate(indices_[i - 1], i, nuplet_, direction_);
    VyrTopRibSupport*& entry = combination_[i];
    // A support without a candidate has a null entry, so readers must test each one. An entry that
    // exists is overwritten in place, not allocated again.
    if (!candidate) {
      delete entry;
      entry = nullptr;
    } else if (entry) {
      *entry = *candidate;
    } else {
      entry = new VyrTopRibSupport(*candidate);
    }
  }
}

void VyrTopRibNupletCand::ClearCombination() {
  for (const VyrTopRibSupport* const support : combination_) delete support;
  combination_.RemoveAll();
}

bool VyrTopRibNupletCand::HasCandidate() {
  // Before the first combination, one candidate on any support is enough, even one that
  // IsNewIndexValid would refuse later.
  if (combination_.Size() == 0) {
    return std::any_of(supCands_.begin(), supCands_.end(),
                       [](const auto& candidates) { return candidates->GetNbSupportCandidates() > 0; });
  }
  if (mode_ == kNone) return false;
  // Looking ahead really advances: NextIndex(true) saves the state and ResetToPrevCandidate
  // restores it. The step back that was already saved is set aside meanwhile, because SaveIndex
  // would overwrite it.
  std::unique_ptr<Position> saved = std::move(saved_);
  const bool found = NextIndex(true);
  ResetToPrevCandidate();
  saved_ = std::move(saved);
  return found;
}

bool VyrTopRibNupletCand::IsNewIndexValid() {
  const VyrTopRibSupport* single = nullptr;
  int taken = 0;
  for (std::size_t i = 0; i < supCands_.size(); ++i) {
    if (indices_[i] < 1 || indices_[i] > supCands_[i]->GetNbSupportCandidates()) continue;
    single = supCands_[i]->ReadSupportCandidate(indices_[i]);
    ++taken;
  }
  // A candidate can be refused only when it stands alone. Indices (2, 0) ask the second candidate
  // of the first support, (2, 1) ask none, and (0, 0) pass.
  return taken != 1 || !single || !single->IsInvalidIfSingleNewCandidate();
}

bool VyrTopRibNupletCand::FirstIndex(bool save) {
  if (save) SaveIndex();
  bool isAnyFrozen = false, isAnyFree = false;
  for (std::size_t i = 0; i < supCands_.size(); ++i) {
    const bool isFrozen = supCands_[i]->IsFrozen();
    (isFrozen ? isAnyFrozen : isAnyFree) = true;
    // Frozen supports start at 0 and join in the modes that move all supports. With 2 and 3
    // candidates and nothing frozen, the series starts at (1, 1).
    indices_[i] = !isFrozen && supCands_[i]->GetNbSupportCandidates() > 0 ? 1 : 0;
  }
  mode_ = isAnyFrozen && isAnyFree ? kFreeTogether : kAllTogether;
  // The state is already saved above. Saving again would make a step back end at the refused first
  // position.
  return IsNewIndexValid() || NextIndex(false);
}

bool VyrTopRibNupletCand::NextIndex(bool save) {
  // Bounds how many refused positions one call skips; after 100 the answer is false even if others
  // would follow.
  constexpr int kMaxTries = 100;
  if (save) SaveIndex();
  for (int tries = 0; tries < kMaxTries; ++tries) {
    if (!Advance()) {
      if (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_LongPropagation_One)) return false;
      // At the end of the series each support is set on its last candidate, both in indices_ and
      // in its candidate set. HasCandidate undoes this through the saved positions.
      for (std::size_t i = 0; i < supCands_.size(); ++i) {
        indices_[i] = supCands_[i]->GetNbSupportCandidates();
        supCands_[i]->SetCurrentSupportPosition(indices_[i]);
      }
      return false;
    }
    if (IsNewIndexValid()) return true;
  }
  return false;
}

// Changes mode until one yields a position, each new mode starting from zeros. Two supports that
// are not frozen, with 2 and 3 candidates, give (1, 1), (2, 2), (2, 3) together, then (0, 1), (0,
// 2), (0, 3), (1, 0), (1, 2), (1, 3), (2, 0), (2, 1) by crossing.
bool VyrTopRibNupletCand::Advance() {
  for (;;) {
    switch (mode_) {
      case kNone:
        return false;
      case kFreeTogether:
        if (AdvanceTogether()) return true;
        // CountMoving runs before StartMode changes mode_, so it counts the free supports. With
        // fewer than two of them, crossing would yield nothing, as all moving indices would be
        // equal.
        StartMode(CountMoving() >= 2 ? kFreeCrossing : kAllTogether);
        break;
      case kFreeCrossing:
        if (AdvanceCrossing()) return true;
        StartMode(kAllTogether);
        break;
      case kAllTogether:
        if (AdvanceTogether()) return true;
        if (CountMoving() < 2) return false;
        StartMode(kAllCrossing);
        break;
      case kAllCrossing: {
        // A crossing that fails has already turned the indices on, so the position held on entry
        // is put back.
        const std::vector<int> last = indices_;
        if (AdvanceCrossing()) return true;
        indices_ = last;
        return false;
      }
    }
  }
}

void VyrTopRibNupletCand::StartMode(Mode mode) {
  mode_ = mode;
  std::fill(indices_.begin(), indices_.end(), 0);
}

bool VyrTopRibNupletCand::Moves(int support) const {
  return mode_ == kAllTogether || mode_ == kAllCrossing || !supCands_[support - 1]->IsFrozen();
}

int VyrTopRibNupletCand::CountMoving() const {
  int count = 0;
  for (int i = 1; i <= static_cast<int>(supCands_.size()); ++i) {
    if (Moves(i) && GetNbSupportCandidates(i) > 0) ++count;
  }
  return count;
}

bool VyrTopRibNupletCand::AdvanceTogether() {
  bool hasMoved = false;
  for (int i = 1; i <= static_cast<int>(supCands_.size()); ++i) {
    // A support on its last candidate waits there while the others go on: with 2 and 3 candidates,
    // (2, 2) becomes (2, 3).
    if (!Moves(i) || indices_[i - 1] >= GetNbSupportCandidates(i)) continue;
    ++indices_[i - 1];
    hasMoved = true;
  }
  return hasMoved;
}

bool VyrTopRibNupletCand::AdvanceCrossing() {
  while (TurnOdometer()) {
    if (IsNewCrossing()) return true;
  }
  return false;
}

// The last support turns fastest.
bool VyrTopRibNupletCand::TurnOdometer() {
  for (int i = static_cast<int>(supCands_.size()); i >= 1; --i) {
    if (!Moves(i)) continue;
    if (indices_[i - 1] < GetNbSupportCandidates(i)) {
      ++indices_[i - 1];
      return true;
    }
    // The first support has nothing to carry into, so it keeps its index when the odometer runs
    // out.
    if (i > 1) indices_[i - 1] = 0;
  }
  return false;
}

// Equal indices came before, when the supports moved together.
bool VyrTopRibNupletCand::IsNewCrossing() const {
  int first = -1;
  bool areEqual = true, areLast = true, isAnyFrozen = false, isAnyFrozenTaken = false;
  for (int i = 1; i <= static_cast<int>(supCands_.size()); ++i) {
    const int index = indices_[i - 1];
    if (supCands_[i - 1]->IsFrozen()) {
      isAnyFrozen = true;
      if (index != 0) isAnyFrozenTaken = true;
    }
    if (!Moves(i) || GetNbSupportCandidates(i) == 0) continue;
    if (first == -1) first = index;
    if (index != first) areEqual = false;
    if (index != GetNbSupportCandidates(i)) areLast = false;
  }
  if (areEqual) return false;
  // When all supports cross, the position with each on its last candidate was already the end of
  // the common advance. If some are frozen, positions that take none of them are left to the free
  // modes, which ran before.
  return mode_ == kFreeCrossing || (!areLast && (!isAnyFrozen || isAnyFrozenTaken));
}

// ---- Going back

void VyrTopRibNupletCand::SaveIndex() {
  // Replaces a position saved earlier, so there is one step back at most.
  saved_ = std::make_unique<Position>(Position{combination_.Size() > 0, mode_, indices_, {}});
  for (const auto& candidates : supCands_) saved_->current.push_back(candidates->GetCurrentSupportPosition());
}

bool VyrTopRibNupletCand::ResetToPrevCandidate() {
  if (!saved_) return false;
  const std::unique_ptr<Position> saved = std::move(saved_);
  // The step back leads to before the first combination, and the empty array makes
  // GetNextCandidate start over. Otherwise the entries stay as last filled; just the indices, the
  // mode and the current positions return.
  if (!saved->hasCombination) ClearCombination();
  indices_ = saved->indices;
  mode_ = saved->mode;
  for (std::size_t i = 0; i < supCands_.size(); ++i) supCands_[i]->SetCurrentSupportPosition(saved->current[i]);
  return true;
}

// ---- To look at

void VyrTopRibNupletCand::Show(VyrKroActivateDebug* debug, VyrBody* body) {
  // Changes neither indices_ nor mode_, so a display in the middle of a series does not disturb
  // its order.
  if (VyrIsMissing({nuplet_, body})) return;
  try {
    VyrGeoFactory* const factory = body->GetFactory();
    VyrKroOutput& out = VyrKroOutput::GetOut();
    VyrListPtrVyrGeometry shown;
    bool hasCandidates = false;
    ShowNuplet(factory, nuplet_, 0, 0, 0, 0, nullptr, &shown, nullptr);
    for (int i = 1; i <= static_cast<int>(supCands_.size()); ++i) {
      for (int position = 1; position <= GetNbSupportCandidates(i); ++position) {
        const VyrTopRibSupport* const support = supCands_[i - 1]->ReadSupportCandidate(position);
        VyrCell* const cell = support ? support->GetSuppCell() : nullptr;
        if (!cell) continue;
        hasCandidates = true;
        out << "Support " << i << " : Candidat " << cell->GetTag() << " (dim " << cell->GetDimension() << ") Direction "
            << direction_ << "\n";
        VyrKroDebug::Show(cell, VyrKroDebug::kShown, "Cand");
        if (const auto* const edge = VyrAs<VyrEdge>(cell)) {
          ShowLimits(factory, edge->GetCurve(), edge->GetLimits(), 0, 0, 0, "Cand", &shown, nullptr);
        }
      }
      if (GetNbSupportCandidates(i) == 0) out << "Support " << i << " : Aucun Candidat Dir " << direction_ << "\n";
    }
    if (debug) {
      const std::string name = (hasCandidates ? "Visu Cand Dir " : "Aucun Cand Dir ") + std::to_string(direction_);
      debug->BreakPoint(name.c_str());
    }
    ClearDebugGeometry(shown);
  } catch (const VyrError&) {
    // A display changes nothing, also when it fails.
  }
}
