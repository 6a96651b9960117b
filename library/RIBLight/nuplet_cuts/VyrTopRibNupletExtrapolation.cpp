/*
 * Stores, for each side and support, a small rib that prolongs the track end and the cell that the
 * prolonged end touches. Both arrays stay empty until the first write and share the index from
 * GetEntry. The two are linked: while a rib is held, the touched cell is read from the rib's
 * start, and SetExtrapolationEdgeRibbon notes that cell so that it outlives the rib. A rib leaves
 * either by being stolen, which hands it to the caller, or by removal, which destroys it.
 */
#include "VyrAs.h"
#include "VyrBoxedBlendUtilities.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// Ends of tracks that are prolonged beyond their support: by a small rib along the support edge, or up to a cell.

namespace {
// Two entries per support, side -1 first: support 3 gives 4 for side -1 and 5 for side 1. The
// support index is not checked here, so callers do that before they use the entry.
int GetEntry(int side, int support) {
  if (side != 1 && side != -1) throw QuillonInternalError(QuillonFault::BadDirection);
  return 2 * (support - 1) + (side == 1);
}

// What the small rib touches where it began.
VyrCell* GetStartLink(VyrTopRib& ribbon, int direction, int support) {
  VyrTopRibNuplet* const start = ribbon.GetEndNuplet(-direction);
  if (VyrIsMissing({start})) return nullptr;
  return start->GetContactLinkCell(-direction, support, VyrTopRibPropagationNormal);
}
}  // namespace

// ---- Small ribs along support edges

void VyrTopRibNuplet::SetExtrapolationEdgeRibbon(int side, int support, VyrTopRib* ribbon, int direction,
                                                 short orientation) {
  const int entry = GetEntry(side, support);
  CheckSupportIndex(support);
  // Direction and orientation are checked just for a real rib, since removal passes 0 and 2.
  if (ribbon && (std::abs(direction) != 1 || std::abs(orientation) != 1))
    throw QuillonInternalError(QuillonFault::Inconsistent);
  if (extrapolEdgeRibbons_.empty()) extrapolEdgeRibbons_.resize(2 * GetDimension());
  ExtrapolEdgeRibbon& own = extrapolEdgeRibbons_[entry];

  // The cell that it reaches is noted before it comes, or before it goes.
  const bool hasCellOfRibbon = !extrapolContacts_.empty() && extrapolContacts_[entry].flag;
  // On removal the rib still held is asked. On arrival the new one is asked, unless the entry is
  // already flagged, in which case the noted cell stays.
  VyrTopRib* const reaching = !ribbon ? own.ribbon.get() : hasCellOfRibbon ? nullptr : ribbon;
  if (reaching) {
    // This must precede the writes below, which replace both the held rib and its direction. The
    // call may resize the contact array but not the rib array, so the reference to the entry stays
    // valid.
    VyrCell* const link = GetStartLink(*reaching, ribbon ? direction : own.direction, support);
    SetExtrapolationContactCell(side, support, link, true, nullptr, false);
  }
  // The former rib is let go, not destroyed: RemoveExtrapolationEdgeRibbon still holds its pointer
  // and destroys it after this call. A plain reset would destroy it twice.
  own.ribbon.release();
  own.ribbon.reset(ribbon);
  own.direction = direction;
  own.orientation = orientation;
  if (ribbon && GetAsRlmNuplet()) ribbon->SetCompletedNuplet(this, side);
}

VyrTopRib* VyrTopRibNuplet::GetExtrapolationEdgeRibbon(int side, int support, int* direction,
                                                       short* orientation) const {
  const int entry = GetEntry(side, support);
  CheckSupportIndex(support);
  // Without an array the outputs keep the caller's values; with one they are written even when the
  // entry holds no rib.
  if (extrapolEdgeRibbons_.empty()) return nullptr;
  const ExtrapolEdgeRibbon& own = extrapolEdgeRibbons_[entry];
  if (direction) *direction = own.direction;
  if (orientation) *orientation = own.orientation;
  return own.ribbon.get();
}

// The caller owns the rib from here on. Unlike removal, this notes no touched cell, and the entry
// keeps its direction and orientation.
VyrTopRib* VyrTopRibNuplet::StealExtrapolationEdgeRibbon(int side, int support, int* direction, short* orientation) {
  VyrTopRib* const ribbon = GetExtrapolationEdgeRibbon(side, support, direction, orientation);
  if (!ribbon) return nullptr;
  if (GetAsRlmNuplet()) ribbon->SetCompletedNuplet(nullptr, side);
  return extrapolEdgeRibbons_[GetEntry(side, support)].ribbon.release();
}

// False means that the rib was kept because its extrapolation is done; having no rib to remove
// counts as success.
bool VyrTopRibNuplet::RemoveExtrapolationEdgeRibbon(int side, int support, bool keepWhenDone) {
  const OwnedRibbon::pointer ribbon = GetExtrapolationEdgeRibbon(side, support);
  if (!ribbon) return true;
  if (keepWhenDone && QueryEdgeExtrapolationDone(side, support, nullptr, 0, 0)) return false;
  SetExtrapolationEdgeRibbon(side, support, nullptr, 0, 2);
  // Destroyed on return, after the entry has been cleared and the touched cell has been read from
  // the living rib.
  const OwnedRibbon gone(ribbon);
  return true;
}

VyrTopRibNuplet* VyrTopRibNuplet::GetLastExtrapolationEdgeNuplet(int side, int support, int* index) const {
  int direction = 0;
  VyrTopRib* const ribbon = GetExtrapolationEdgeRibbon(side, support, &direction);
  if (!ribbon) return nullptr;
  const int last = ribbon->GetEndNupletIndex(direction);
  if (index) *index = last;
  return ribbon->GetNuplet(last);
}

bool VyrTopRibNuplet::QueryEdgeExtrapolationDone(int side, int support, VyrTopRibNuplet* other, int otherSide,
                                                 int withNeighbours) {
  if (!other) {
    // Without another nuplet, the last one of the held rib is taken, and the rib's direction
    // replaces the side that was passed in.
    if (!GetExtrapolationEdgeRibbon(side, support, &otherSide)) return false;
    other = GetLastExtrapolationEdgeNuplet(side, support);
    if (!other) return false;
  }
  VyrVertex* const own = GetEndVertex(side, 1);
  VyrVertex* const reached = other->GetEndVertex(otherSide, 1);
  // Two missing ends are equal as well; returning the pointer turns that case into false.
  if (own == reached) return own;
  if (!withNeighbours || !own || !reached) return false;
  // One of the ends lies on the other one or on its track.
  const auto liesOn = [](const VyrVertex* vertex, const VyrCell* track, const VyrVertex* end) {
    VyrListPtrVyrCell carriers;
    VyrTopologicalOperator::GetAllCellSupports(vertex, carriers);
    return (track && carriers.Locate(track)) || carriers.Locate(end);
  };
  // A vertex knows what it lies on but not what lies on it, so the question is put from both ends.
  return liesOn(own, other->GetTrack(1), reached) || liesOn(reached, GetTrack(1), own);
}

void VyrTopRibNuplet::RemoveExtrapolationEdgeRibbonNew(VyrComplFace*) {
  VyrKronull();
}

// ---- Cells that prolonged ends touch

namespace {
// The cell, or the one end of an edge that lies on the support; null when nothing does.
VyrCell* GetCellOnSupport(VyrCell* cell, const VyrTopRibSupport& support, VyrSoftwareConfiguration* configuration) {
  const VyrCell* const supportCell = support.GetSuppCell();
  if (VyrIsMissing({supportCell})) return nullptr;
  const VyrFace* const oldFace = support.GetOldSuppCell();
  const VyrCell* const bounded = oldFace && VyrComplementairesFixed(configuration) ? oldFace : supportCell;
  if (cell->IsBounding(bounded)) return cell;
  const auto* const edge = VyrAs<VyrEdge>(cell);
  if (!edge) return nullptr;
  VyrVertex *start = nullptr, *end = nullptr;
  edge->GetVertices(start, end);
  if (!start || !end) VyrTopRibObject::ThrowInternalError();
  const bool isStartThere = start->IsBounding(supportCell), isEndThere = end->IsBounding(supportCell);
  // Exactly one end must be on the support. With both there, the touching vertex would be
  // ambiguous, so that counts as nothing, like neither.
  return isStartThere == isEndThere ? nullptr : isStartThere ? start : end;
}
}  // namespace

// A null cell clears the stored one but still writes the flag. A deleted cell, or one that does
// not touch the support, leaves the whole record as it was.
void VyrTopRibNuplet::SetExtrapolationContactCell(int side, int support, VyrCell* cell, bool flag,
                                                  const VyrCrvParam* param, bool setParam) {
  const int entry = GetEntry(side, support);
  const VyrTopRibSupport* const supp = GetSupp(support);
  if (cell) {
    if (cell->IsDeleted()) return;
    cell = GetCellOnSupport(cell, *supp, GetSoftwareConfiguration());
    if (!cell) return;
  }
  if (extrapolContacts_.empty()) extrapolContacts_.resize(2 * GetDimension());
  ExtrapolContact& own = extrapolContacts_[entry];
  own.cell = cell;
  own.flag = flag;
  // Without setParam the earlier parameter survives, as when a rib's cell is noted; with it, a
  // null parameter erases the stored one.
  if (setParam) own.param = param ? std::optional(*param) : std::nullopt;
}

VyrCell* VyrTopRibNuplet::GetExtrapolationContactCell(int side, int support, unsigned char* flag) {
  const int entry = GetEntry(side, support);
  const VyrTopRibSupport* const supp = GetSupp(support);
  const bool isSet = !extrapolContacts_.empty();
  if (flag && isSet) *flag = extrapolContacts_[entry].flag;
  int direction = 0;
  if (VyrTopRib* const ribbon = GetExtrapolationEdgeRibbon(side, support, &direction)) {
    VyrCell* const link = GetStartLink(*ribbon, direction, support);
    // While a rib is held its answer is final: a link that does not bound the support gives null,
    // with no return to the stored cell.
    return link && link->IsBounding(supp->GetSuppCell()) ? link : nullptr;
  }
  VyrCell* const cell = isSet ? extrapolContacts_[entry].cell.get() : nullptr;
  // The cell may have been deleted since it was stored.
  return cell && !cell->IsDeleted() ? cell : nullptr;
}

void VyrTopRibNuplet::GetCrvParamOnExtrapolationContactCell(int side, int support, VyrCrvParam& param,
                                                            unsigned char& found) const {
  const int entry = GetEntry(side, support);
  CheckSupportIndex(support);
  // Neither output is touched when no parameter is stored, so the caller has to set found to false
  // beforehand.
  if (extrapolContacts_.empty() || !extrapolContacts_[entry].param) return;
  param = *extrapolContacts_[entry].param;
  found = true;
}
