/*
 * Shortens a rib by taking nuplets out of its list, while the parallel connexion list, the bounds
 * startOfRib_ and endOfRib_ and the exported range are kept in step. RemoveFrom and ExtractFrom
 * first empty the places beyond an index, then let EndAt drop those places and open the rib.
 * RemoveUnusedNuplets trims one or both ends this way, and ExtrapolWithExtraNuplets inserts
 * nuplets that were kept as extras.
 */
#include <algorithm>

#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibNupletConnexion.h"
#include "VyrTopRibTool.h"

// Cutting a rib at one of its nuplets. What lies beyond is deleted, kept with the new end nuplet, or handed over.

namespace {

void FreeEnd(VyrTopRibNuplet& nuplet, int side) {
  for (int i = 1; i <= nuplet.GetDimension(); ++i) nuplet.SetContactType(side, VyrSupContact::kEmpty, i);
}

}  // namespace

bool VyrTopRib::RemoveNuplet(int index, bool reopen) {
  if (!index) return false;
  VyrTopRibNuplet* const nuplet = GetNuplet(index);
  CleanPrevNuplet(nuplet);
  // The exported part ends at the neighbour inside it.
  if (firstExportedNuplet_ == nuplet && lastExportedNuplet_ == nuplet) RazExportedPart();
  // The neighbours are read while the index still fits the list; after the removal, index + 1
  // would be one too far.
  if (firstExportedNuplet_ == nuplet) firstExportedNuplet_ = nupletList_[index + 1];
  if (lastExportedNuplet_ == nuplet) lastExportedNuplet_ = nupletList_[index - 1];
  delete nuplet;
  nupletList_.RemovePosition(index);
  delete connexionList_[index];
  connexionList_.RemovePosition(index);
  // Bounds of 2 and 5 become 2 and 4 when nuplet 2 goes: the start stays, as the next nuplet moves
  // into its place. When the only nuplet of the rib goes, the end falls below the start and both
  // become 0.
  if (index <= endOfRib_) --endOfRib_;
  if (index < startOfRib_) --startOfRib_;
  if (endOfRib_ < startOfRib_) startOfRib_ = endOfRib_ = 0;
  if (reopen) ribType_ = kOpen;
  return true;
}

void VyrTopRib::CleanPrevNuplet(VyrTopRibNuplet* nuplet) {
  for (const VyrTopRibNuplet* const other : nupletList_) {
    if (!other) continue;
    VyrTopRibTool* const tool = other->GetTool();
    if (!tool) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
    if (tool->GetPrevNuplet() == nuplet) tool->SetPrevNuplet(nullptr);
  }
}

void VyrTopRib::RemoveFrom(int& index, int direction, bool keepAsExtra) {
  const int step = direction == -1 ? -1 : 1;
  if (index == (step == 1 ? GetSize() : 1)) return;
  const ExportedRange exported{LastExported(-1), LastExported(1)};
  VyrTopRibNuplet* const end = GetNuplet(index);
  for (int i = index + step; i >= 1 && i <= GetSize(); i += step) {
    // The place is emptied first, so that CleanPrevNuplet skips it and does not look into the tool
    // of the nuplet about to go.
    VyrTopRibNuplet* const nuplet = std::exchange(nupletList_[i], nullptr);
    if (!nuplet) continue;
    if (i >= exported.first && i <= exported.last) nuplet->ClearOutputs();
    if (keepAsExtra && nuplet->GetTrack(1)) {
      end->SetExtraNuplet(step, nuplet);
    } else {
      CleanPrevNuplet(nuplet);
      delete nuplet;
    }
  }
  EndAt(index, step, exported);
}

// The nuplets are handed over in list order, with two positions in that list. These are -1 when
// nothing lies beyond the index, 0 when no extracted nuplet was within the rib bounds, and
// otherwise mark the part that was.
void VyrTopRib::ExtractFrom(int& index, int direction, int& first, int& last, VyrListPtrVyrTopRibNuplet& extracted) {
  extracted.RemoveAll();
  first = last = -1;
  const int step = direction == -1 ? -1 : 1;
  if (index == (step == 1 ? GetSize() : 1)) return;
  const ExportedRange exported{LastExported(-1), LastExported(1)};
  const int low = step == 1 ? index + 1 : 1, high = step == 1 ? GetSize() : index - 1;
  for (int i = low; i <= high; ++i) {
    // Entry i joins i - 1 and i; the first one of a closed rib joins its ends.
    if (connexionList_[i]) throw QuillonInternalError(QuillonFault::Inconsistent);
  }
  for (int i = low; i <= high; ++i) extracted.Append(std::exchange(nupletList_[i], nullptr));
  // Here low is 1, so position high in the new list is the nuplet that stood next to the cut.
  if (step == -1 && extracted[high]) FreeEnd(*extracted[high], 1);
  first = last = 0;
  if (startOfRib_ <= high && endOfRib_ >= low) {
    // With index 3, six nuplets and a rib from 2 to 5, a cut towards the end has low 4 and high 6,
    // which gives 1 and 2.
    first = std::max(startOfRib_, low) - low + 1;
    last = std::min(endOfRib_, high) - low + 1;
  }
  EndAt(index, step, exported);
}

// What lay beyond the index is gone: its places go too, and all that is told of them.
void VyrTopRib::EndAt(int& index, int direction, ExportedRange exported) {
  const int low = direction == 1 ? index + 1 : 1, high = direction == 1 ? GetSize() : index - 1;
  for (int i = high; i >= low; --i) {
    nupletList_.RemovePosition(i);
    delete connexionList_[i];
    connexionList_.RemovePosition(i);
  }
  const bool hasExported = exported.first && exported.last;
  if (direction == 1) {
    if (startOfRib_ > index) {
      startOfRib_ = endOfRib_ = 0;
    } else {
      endOfRib_ = std::min(endOfRib_, index);
    }
    if (hasExported && index < exported.first) {
      RazExportedPart();
    } else if (hasExported && index < exported.last) {
      lastExportedNuplet_ = nupletList_[index];
    }
  } else {
    // The entry itself stays, as an empty one, so that connexions and nuplets still match by
    // index.
    delete std::exchange(connexionList_[1], nullptr);  // with the nuplet that stood before
    if (startOfRib_ && endOfRib_) {
      // A cut at 3 turns a rib from 2 to 5 into one from 1 to 3, as the nuplet at 3 is now the
      // first. A rib that ended at 2 gets 0 for both bounds and is empty.
      endOfRib_ = std::max(endOfRib_ - index + 1, 0);
      startOfRib_ = endOfRib_ ? std::max(startOfRib_ - index + 1, 1) : 0;
    }
    if (hasExported && index > exported.last) {
      RazExportedPart();
    } else if (hasExported && index > exported.first) {
      firstExportedNuplet_ = nupletList_[1];
    }
    index = 1;
  }
  if (const int exit = macroTool_->GetNumRibOfExit(this)) SetExit(direction, nullptr, exit);
  FreeEnd(*GetNuplet(index), direction);
  if (ribType_ != kClosed) return;
  // A closed rib was joined across the ends of its list, so the cut frees the far end as well.
  if (VyrTopRibNuplet* const other = GetLastNupletInList(-direction)) FreeEnd(*other, -direction);
  ribType_ = kOpen;
}

void VyrTopRib::RemoveUnusedNuplets(int direction, bool removeExtrapolationRibbons, bool forceCleanExtra) {
  const auto isAtLevel = [this](int level) { return VyrIsAtLevel(GetSoftwareConfiguration(), level); };
  for (const int side : {1, -1}) {
    if (direction != 0 && direction != side) continue;
    int end = GetEndNupletIndex(side);
    if (!end) {
      // No nuplet belongs to the rib, so the whole list is unused. The pass for side 1 clears it;
      // a call for -1 alone leaves it as it is.
      if (side == 1 && GetSize()) RemoveAllNuplets();
      continue;
    }
    VyrTopRibNuplet* const nuplet = GetNuplet(end);
    for (int i = 1; removeExtrapolationRibbons && i <= nuplet->GetDimension(); ++i) {
      if (nuplet->GetExtrapolationEdgeRibbon(side, i)) nuplet->RemoveExtrapolationEdgeRibbon(side, i, true);
    }
    if (ribType_ == kClosed && isAtLevel(VyrKroVersionLevel_Fillet_R18SP6)) continue;
    SplitTrackOnNuplet(side, end, false, false, nullptr);
    RemoveFrom(end, side, true);
  }
  if (direction == 0 && (forceCleanExtra || !isAtLevel(VyrKroVersionLevel_Fillet_UseExtraNupletInExtrapolation))) {
    CleanExtraNuplets();
  }
  for (const int side : {-1, 1}) {
    if (direction != -side) RemoveLastSolNuplet(side);
  }
}

int VyrTopRib::ExtrapolWithExtraNuplets(int direction, bool onlyFirst) {
  int end = 0;
  VyrTopRibNuplet* nuplet = GetEndNuplet(direction, &end);
  VyrListPtrVyrTopRibNuplet extras;
  // Each nuplet taken out is asked for the next one, so the extras are followed as a chain until
  // it ends, or for one link with onlyFirst.
  while ((nuplet = nuplet->ExtractExtraNuplet(direction))) {
    extras.Append(nuplet);
    if (onlyFirst) break;
  }
  const int count = extras.Size();
  if (!count) return 0;
  VyrTopRibNupletConnexion* connexion = nullptr;
  int first = 1, last = count;
  InsertAt(end, direction, connexion, extras, first, last, false, nullptr);
  return count;
}

void VyrTopRib::CleanExtraNuplets() {
  for (int i = startOfRib_; startOfRib_ && i <= endOfRib_; ++i) GetNuplet(i)->RemoveExtraNuplets();
}
