/*
 * Keeps an ordered list of nuplets that it owns, numbered from 1, in which startOfRib_ and
 * endOfRib_ mark the rib proper and slots beyond them hold extras. SetList fills an empty rib and
 * ExtractNuplets hands the nuplets out, so TransferNupletsTo can move them without copying;
 * DuplicateContents clones them instead. The exported part is known by pointers to its first and
 * last nuplet, turned into indices when needed, so it stays right when indices shift. Setting a
 * bound to a new value opens a closed rib, so ribType_ has to be restored after the bounds.
 */
#include "VyrTopRib.h"

#include <algorithm>

#include "RibDebugDisplay.h"
#include "RibWireUtilities.h"
#include "VyrBody.h"
#include "VyrCleanUp.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroOutput.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibNupletConnexion.h"
#include "VyrTopRibTool.h"

namespace {

// The directions 1 and -1 become the bits 2 and 1, so one mask can hold both ways as 3. Another
// value throws instead of touching a wrong bit.
unsigned GetDirectionBit(int direction) {
  if (direction != 1 && direction != -1) throw QuillonInternalError(QuillonFault::BadState);
  return direction == 1 ? 2 : 1;
}

VyrTopRibNuplet* Clone(VyrTopRibNuplet* nuplet) {
  VyrTopRibTool* const tool = nuplet->GetTool();
  if (!tool) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  return tool->CloneNuplet(nuplet);
}

// Null when the ends of two neighbours agree on the support.
const char* FindEndFault(const VyrTopRibNuplet& before, const VyrTopRibNuplet& after, int support) {
  unsigned char endIsBounding = false, startIsBounding = false;
  const VyrVertex* const end = before.GetEndVertex(1, support, &endIsBounding);
  const VyrVertex* const start = after.GetEndVertex(-1, support, &startIsBounding);
  if (end != start) return "Adjacent nuplets have different end vertices.";
  if (!endIsBounding != !startIsBounding) {
    return "Adjacent nuplets have incompatible (Bounding Vertex versus Cutting Vertex) end vertices.";
  }
  // The two flags agree at this point, so testing one is enough. At a bounding vertex the track
  // may change; at a cutting vertex both nuplets must lie on the same one.
  if (!endIsBounding && before.GetTrack(support) != after.GetTrack(support)) {
    return "Adjacent nuplets have different track edges while having a Cutting Vertex.";
  }
  return nullptr;
}

}  // namespace

VyrTopRib::VyrTopRib() = default;

VyrTopRib::~VyrTopRib() {
  VyrCleanUp([this] { ClearExportedNuplets(); });
  RazExportedPart();
  RemoveAllNuplets();
  if (debugGeometry_.Size()) ClearDebugGeometry(debugGeometry_);
}

// ---- Access

void VyrTopRib::SetStartOfRib(int index) {
  // A repeated value leaves ribType_ alone; a new one opens the rib, since a closed rib joins
  // exactly the two nuplets at its bounds.
  if (startOfRib_ == index) return;
  startOfRib_ = index;
  ribType_ = kOpen;
}

void VyrTopRib::SetEndOfRib(int index, int direction) {
  if (direction != 1) return SetStartOfRib(index);
  if (endOfRib_ == index) return;
  endOfRib_ = index;
  ribType_ = kOpen;
}

int VyrTopRib::GetNupletIndex(const VyrTopRibNuplet* nuplet) const {
  return nupletList_.Locate(nuplet);
}

VyrTopRibNuplet* VyrTopRib::GetNuplet(int index) const {
  if (index < 1 || index > GetSize()) throw QuillonInternalError(QuillonFault::BadNuplet);
  if (!nupletList_[index]) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  return nupletList_[index];
}

VyrTopRibNuplet* VyrTopRib::GetEndNuplet(int direction, int* index) const {
  const int end = GetEndNupletIndex(direction);
  if (index) *index = end;
  return GetNuplet(end);
}

// Reads the list without the checks of GetNuplet, so a null slot comes back as null, where
// GetEndNuplet throws.
VyrTopRibNuplet* VyrTopRib::GetLastNupletInList(int direction, int* index) const {
  const int end = GetEndNupletIndex(direction);
  if (index) *index = end;
  return nupletList_[end];
}

// For a rib from 2 to 5 in a list of 7, the nuplet after 5 is 2 when the rib is closed. When it is
// open the answer is 6, or 0 if insideRibOnly is set; stepping past the list gives 0 as well.
int VyrTopRib::GetAdjacentNupletIndex(int direction, int index, bool insideRibOnly) const {
  const int next = direction == 1 ? index + 1 : index - 1;
  if (direction == 1 ? next <= endOfRib_ : next >= startOfRib_) return next;
  if (ribType_ == kClosed) return direction == 1 ? startOfRib_ : endOfRib_;
  return insideRibOnly || next < 1 || next > GetSize() ? 0 : next;
}

VyrTopRibMacroTool* VyrTopRib::GetMacroTool() const {
  VyrIsMissing({macroTool_});
  return macroTool_;
}

void VyrTopRib::SetMacroTool(VyrTopRibMacroTool* macroTool) {
  macroTool_ = macroTool;
  SetMasterOperator(macroTool);
}

VyrSoftwareConfiguration* VyrTopRib::GetSoftwareConfiguration() const {
  const VyrTopRibMacroTool* const macroTool = GetMacroTool();
  return macroTool ? macroTool->GetSoftwareConfiguration() : nullptr;
}

VyrBody* VyrTopRib::GetCreationBody() const {
  const VyrTopRibMacroTool* const macroTool = GetMacroTool();
  return macroTool ? macroTool->GetCreationBody() : nullptr;
}

VyrGeoFactory* VyrTopRib::GetFactory() const {
  const VyrBody* const body = GetCreationBody();
  return VyrIsMissing({body}) ? nullptr : body->GetFactory();
}

bool VyrTopRib::HasToPropag(int direction, unsigned char* flagged) const {
  const unsigned bit = GetDirectionBit(direction);
  if (flagged) *flagged = (flaggedDirections_ & bit) != 0;
  return (directionsToPropagate_ & bit) != 0;
}

void VyrTopRib::SetDirection(int direction, bool flag) {
  const unsigned bit = GetDirectionBit(direction);
  // A false flag does not erase an earlier one. Flagged directions stay a subset of those to
  // propagate, since flagging a direction also sets it and UnsetDirection clears both.
  directionsToPropagate_ |= bit;
  if (flag) flaggedDirections_ |= bit;
}

void VyrTopRib::UnsetDirection(int direction) {
  const unsigned bit = GetDirectionBit(direction);
  directionsToPropagate_ &= ~bit;
  flaggedDirections_ &= ~bit;
}

WireUtilities* VyrTopRib::GetWireUtilites() const {
  VyrIsMissing({wireUtilities_.get()});
  return wireUtilities_.get();
}

void VyrTopRib::RemoveWireUtilities() {
  wireUtilities_.reset();
}

void VyrTopRib::GetNonExtrapolableVertices(VyrListPtrVyrVertex& vertices) {
  vertices.RemoveAll();
}

// ---- Hooks that only some ribs have

VyrTopRib* VyrTopRib::CloneRib(int, int) {
  VyrKronull();
  return nullptr;
}

VyrTopRib* VyrTopRib::CloneRib() {
  VyrKronull();
  return nullptr;
}

void VyrTopRib::SetCompletedNuplet(VyrTopRibNuplet*, int) {
  throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
}

VyrRlmNuplet* VyrTopRib::GetCompletedNuplet(int) {
  throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
}

// ---- The list of nuplets

void VyrTopRib::SetList(VyrListPtrVyrTopRibNuplet& list, int start, int end, int orientation) {
  if (GetSize() || (orientation != 1 && orientation != -1)) throw QuillonInternalError(QuillonFault::AlreadyFilled);
  const int count = list.Size();
  // With orientation -1 the list is stored backwards and the bounds are mirrored: in a list of 5,
  // a rib from 1 to 3 becomes 5 - 3 + 1 = 3 to 5 - 1 + 1 = 5.
  startOfRib_ = orientation == 1 ? start : count - end + 1;
  endOfRib_ = orientation == 1 ? end : count - start + 1;
  // What may fail comes first: until then the nuplets belong to the caller.
  if (VyrKroActivateDebug* const debug = GetTopRibDebug(1)) {
    VyrTopRib* shown = this;
    for (VyrTopRibNuplet* const nuplet : list) {
      if (nuplet) nuplet->ShowTrack(nullptr, debug, nullptr, std::exchange(shown, nullptr));
    }
    VyrKroActivateDebug::CheckPoint("SetList Tracks");
  }
  connexionList_.Size(connexionList_.Size() + count);
  nupletList_.Append(list);
  if (orientation == -1) nupletList_.Reverse();
}

void VyrTopRib::ClearExportedNuplets() {
  RemoveWireUtilities();  // they hold the tracks
  // LastExported gives 0 when an end is missing, and 0 is no valid index in a list counted from 1.
  if (GetSize() == 0 || !firstExportedNuplet_ || !lastExportedNuplet_) return;
  for (int i = LastExported(-1); i <= LastExported(1); ++i) {
    if (nupletList_[i]) nupletList_[i]->ClearOutputs();
  }
}

void VyrTopRib::RemoveAllNuplets() {
  // Must come before the deletion: it calls ClearOutputs on the exported nuplets and finds them
  // through the list.
  ClearExportedNuplets();
  for (const VyrTopRibNuplet* const nuplet : nupletList_) delete nuplet;
  nupletList_.RemoveAll();
  RemoveLastSolNuplet(-1);
  RemoveLastSolNuplet(1);
  startOfRib_ = endOfRib_ = 0;
  RazExportedPart();
  if (macroTool_) {
    if (const int number = macroTool_->GetNumRibOfExit(this)) macroTool_->ClearExitNupletsFromRibbon(number);
  }
  for (const VyrTopRibNupletConnexion* const connexion : connexionList_) delete connexion;
  connexionList_.RemoveAll();
  ribType_ = kOpen;
  CleanPrecomputedNupletLists();
}

// The nuplets are added behind what the caller's list already holds, and from then on the caller
// has to delete them or pass them on.
void VyrTopRib::ExtractNuplets(VyrListPtrVyrTopRibNuplet& nuplets) {
  nuplets.Append(nupletList_);
  nupletList_.RemoveAll();
  // What is told of junctions and exported ends would be taken for that of the next nuplets.
  for (const VyrTopRibNupletConnexion* const connexion : connexionList_) delete connexion;
  connexionList_.RemoveAll();
  RazExportedPart();
  SetStartOfRib(0);
  SetEndOfRib(0, 1);
}

bool VyrTopRib::TransferNupletsTo(int direction, VyrTopRib* target) {
  if ((direction != 1 && direction != -1) || VyrIsMissing({target})) return false;
  const int start = startOfRib_, end = endOfRib_;
  VyrListPtrVyrTopRibNuplet nuplets;
  ExtractNuplets(nuplets);
  if (!target->GetSize()) {
    target->SetList(nuplets, start, end, 1);
  } else {
    int position = target->GetEndNupletIndex(direction);
    int first = direction == 1 ? start : end;
    int last = direction == 1 ? nuplets.Size() : 1;
    const int targetEnd = position;
    VyrTopRibNupletConnexion* connexion = nullptr;
    target->InsertAt(position, direction, connexion, nuplets, first, last, false, nullptr);
    // With the target ending at 4 and a rib from 2 to 5 added forwards, four nuplets follow and
    // the new end is 4 + 1 + 5 - 2 = 8.
    target->SetEndOfRib(direction == 1 ? targetEnd + 1 + end - start : start, direction);
    // Extras on the side of the junction have no place any more.
    for (const VyrTopRibNuplet* const nuplet : nuplets) {
      // Neither rib holds these after the extraction, so they would leak.
      if (nuplet && !target->GetNupletIndex(nuplet)) delete nuplet;
    }
  }
  for (const int way : {-1, 1}) {
    if (HasToPropag(way)) target->SetDirection(way, true);
  }
  return true;
}

void VyrTopRib::DuplicateContents(VyrTopRib* source) {
  if (VyrIsMissing({source}) || VyrIsMissing({source->GetMacroTool()})) return;
  SetMacroTool(source->GetMacroTool());
  VyrListPtrVyrTopRibNuplet clones;
  for (int i = 1; i <= source->GetSize(); ++i) clones.Append(Clone(source->GetNuplet(i)));
  SetList(clones, 0, 0, 1);
  SetStartOfRib(source->startOfRib_);
  SetEndOfRib(source->endOfRib_, 1);
  // This comes after the bounds, whose setters would reset it to open. The exported part is not
  // copied by this overload.
  ribType_ = source->ribType_;
  freeRib_ = freeRib_ || source->freeRib_;
  directionsToPropagate_ |= source->directionsToPropagate_;
  flaggedDirections_ |= source->flaggedDirections_;
  multiSolutionSelection_ = source->multiSolutionSelection_;
}

void VyrTopRib::DuplicateContents(VyrTopRib* source, int from, int to) {
  if (VyrIsMissing({source}) || VyrIsMissing({source->GetMacroTool()})) return;
  SetMacroTool(source->GetMacroTool());
  VyrListPtrVyrTopRibNuplet clones;
  for (int i = from; i <= to; ++i) clones.Append(Clone(source->GetNuplet(i)));
  SetList(clones, 0, 0, 1);
  SetStartOfRib(1);
  SetEndOfRib(to - from + 1, 1);
  // The type is kept only if the copy spans the full list, as a part of a closed rib does not
  // close.
  ribType_ = from == 1 && to == source->GetSize() ? source->ribType_ : kOpen;
  const int firstExported = source->LastExported(-1), lastExported = source->LastExported(1);
  if (firstExported && lastExported && firstExported <= to && lastExported >= from) {
    // The exported bounds are clipped to the copied range and renumbered: copying 3 to 6 from a
    // rib exported on 5 to 9 gives 6 - 3 + 1 = 4 as last and 5 - 3 + 1 = 3 as first. Each call
    // passes 0 for the end it leaves alone.
    UpdateExportedPart(1, 0, std::min(to, lastExported) - from + 1, false);
    UpdateExportedPart(-1, std::max(from, firstExported) - from + 1, 0, false);
  }
  multiSolutionSelection_ = source->multiSolutionSelection_;
}

void VyrTopRib::NotifyCellChange(VyrCell* newCell, VyrCell* oldCell) {
  NotifyCellChange(nupletList_, newCell, oldCell);
}

void VyrTopRib::NotifyCellChange(VyrListPtrVyrTopRibNuplet& nuplets, VyrCell* newCell, VyrCell* oldCell) {
  for (int i = nuplets.Size(); i > 0; --i) {
    if (nuplets[i]) nuplets[i]->NotifyCellChange(newCell, oldCell);
  }
}

// ---- The exported part

int VyrTopRib::LastExported(int direction) const {
  if (!firstExportedNuplet_ || !lastExportedNuplet_) return 0;
  return GetNupletIndex(direction == 1 ? lastExportedNuplet_ : firstExportedNuplet_);
}

bool VyrTopRib::PartToExport(int direction, int& from, int& to) const {
  if (direction == 1) {
    // In a rib from 1 to 8 with 3 to 5 exported, direction 1 gives 6 to 8 and -1 gives 1 to 2.
    // Once nuplet 8 is exported too, from becomes 9, past to, and the result is false.
    from = lastExportedNuplet_ ? GetNupletIndex(lastExportedNuplet_) + 1 : endOfRib_;
    to = endOfRib_;
  } else {
    from = startOfRib_;
    to = firstExportedNuplet_ ? GetNupletIndex(firstExportedNuplet_) - 1 : endOfRib_;
  }
  return from <= to;
}

void VyrTopRib::UpdateExportedPart(int direction, int start, int end, bool split) {
  // The slot is read again after the split and removal, since the nuplet at index may no longer be
  // the one noted before.
  const auto cut = [&](int side, int index, VyrTopRibNuplet*& exported) {
    SplitTrackOnNuplet(side, index, false, false, nullptr);
    RemoveFrom(index, side, true);
    exported = nupletList_[index];
  };
  // The first call sets both ends, whatever its direction.
  if (end && (direction == 1 || !lastExportedNuplet_)) {
    // Without split the part only grows: with 3 to 5 exported, an end of 7 moves the last to 7 and
    // an end of 4 leaves it at 5. With split, the nuplet at the given end becomes the last.
    if (!lastExportedNuplet_ || end > LastExported(1)) lastExportedNuplet_ = nupletList_[end];
    if (split) cut(1, end, lastExportedNuplet_);
  }
  if (start && (direction == -1 || !firstExportedNuplet_)) {
    if (!firstExportedNuplet_ || start < LastExported(-1)) firstExportedNuplet_ = nupletList_[start];
    if (split) cut(-1, start, firstExportedNuplet_);
  }
}

// ---- Checks

void VyrTopRib::Check() {
  for (int i = startOfRib_; i <= endOfRib_ && endOfRib_ > 0; ++i) {
    VyrTopRibNuplet* const nuplet = GetNuplet(i);
    nuplet->Check();
    // The last nuplet has no next one inside the bounds, so it gets its own check but no
    // comparison.
    if (i == endOfRib_) break;
    const VyrTopRibNuplet* const next = GetNuplet(i + 1);
    for (int support = 1; support <= nuplet->GetDimension(); ++support) {
      const char* const fault = FindEndFault(*nuplet, *next, support);
      if (!fault) continue;
      VyrKroOutput::GetOut() << "VyrTopRib::Check failed between Nuplet " << i << " and next one on support " << support
                             << '\n';
      CheckKO(fault);
    }
  }
}

void VyrTopRib::Dump(VyrKroOutput& out) {
  out << "Start Dumping Rib " << this << " StartNuplet=" << startOfRib_ << " EndNuplet=" << endOfRib_ << '\n';
  // Goes over the list itself, extras and null slots included, as GetNuplet would throw on a null
  // one.
  for (int i = 1; i <= GetSize(); ++i) {
    out << "-Dumping nuplet " << nupletList_[i] << " number " << i << '\n';
    if (nupletList_[i]) nupletList_[i]->Dump(out);
  }
}
