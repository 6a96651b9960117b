/*
 * Decides how a rib ends: closed on itself, running into one of its own or another rib's nuplets,
 * or at an exit. CheckIfClosed first rules out ribs that cannot close, then tries the continuity
 * between the last nuplet and the possible starts, and on request connects the two. Its answer is
 * kept in ribType_, which CutIfClosed relies on and CheckIfSigma resets. Indexes and exit numbers
 * start at 1, and 0 means none.
 */
#include <algorithm>
#include <cmath>

#include "NupletComparisons.h"
#include "NupletContacts.h"
#include "NupletContinuity.h"
#include "VyrBoxedBlendUtilities.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibTool.h"
#include "VyrVertex.h"

// Where a rib ends: in itself, in another rib, or at an exit.

namespace {

// Lets a continuity check accept the confused part around a nuplet as well as the nuplet. The
// IsSigmaConfig methods pass kNuplet alone and are stricter.
constexpr int kAround = VyrTopRib::kConfusedPart | VyrTopRib::kNuplet;

bool IsOutside(const VyrTopRibNuplet& nuplet, int support) {
  return nuplet.GetSolTypeOnSupport(support) & VyrTopRibSupport::kOutside;
}

// On every support the contact ends where the given one does.
bool ReachesContacts(const std::vector<VyrSupContact>& contacts, const VyrSupContact* exits) {
  for (size_t i = 0; i < contacts.size(); ++i) {
    if (contacts[i].GetEndVertex() != exits[i].GetEndVertex()) return false;
  }
  return true;
}

// Middle between two ends, which must be known on one support. False when their curves differ.
bool GetMiddle(VyrTopRibNuplet& first, VyrTopRibNuplet& last, int& support, VyrCrvParam& middle) {
  VyrCrvParam start, end;
  int endSupport = 0;
  first.GetEndParam(-1, start, &support);
  last.GetEndParam(1, end, &endSupport);
  // Parameters on different supports cannot be compared, so this is treated as an internal error
  // and not as a mere "no".
  if (support != endSupport) throw QuillonInternalError(QuillonFault::BadState);
  if (start.GetCurve() != end.GetCurve()) return false;
  middle.SetParam(0.5, start, end);
  return true;
}

// Whether the rib from one nuplet to the other is too short to be closed over the gap between its ends.
bool IsSmallerThanGap(const VyrTopRib& rib, int from, int to) {
  VyrTopRibNuplet& first = *rib.GetNuplet(from);
  VyrTopRibNuplet& last = *rib.GetNuplet(to);
  const auto eval = [](VyrTopRibNuplet& nuplet, int side, int support, VyrMathPoint& point) {
    VyrMathVector normal;
    return nuplet.EvalOnNuplet(side, support, 1, point, normal, nullptr, nullptr);
  };
  for (int s = 1; s <= first.GetDimension(); ++s) {
    VyrMathPoint start, end;
    // A support on which some point cannot be evaluated has no say. If that goes for all of them,
    // the rib counts as too short.
    bool isKnown = eval(first, -1, s, start) && eval(last, 1, s, end);
    const double gap = start.DistanceTo(end);
    double length = 0;
    for (int i = from; isKnown && i <= to && length <= 2 * gap; ++i) {
      isKnown = eval(*rib.GetNuplet(i), -1, s, start) && eval(*rib.GetNuplet(i), 1, s, end);
      if (isKnown) length += start.DistanceTo(end);
    }
    if (isKnown && length > 2 * gap) return false;
  }
  return true;
}

// Supports that the rib leaves at its ends, which need not agree there.
struct LeftSupports {
  explicit LeftSupports(VyrTopRib& rib) {
    for (int s = 1; s <= rib.GetMacroTool()->GetNbSupports(); ++s) {
      if (rib.TrackIsBeingOutPropagated(-1, rib.GetStartOfRib(), s)) atStart.Append(s);
      if (rib.TrackIsBeingOutPropagated(1, rib.GetEndOfRib(), s)) atEnd.Append(s);
    }
    all = atStart;
    all.Append(atEnd);
    // MeetFurtherOn takes the size of this list as the number of different supports, so one left
    // at both ends must appear once.
    all.RemoveDuplicates();
  }
  VyrRawCollint atStart, atEnd, all;
};

// A piece of one solution that does not run round. A single nuplet does so where the solution goes on in a gap.
bool IsOnePiece(VyrTopRibNuplet& first, VyrTopRibNuplet& last, bool goesOnInGap) {
  VyrTopRibGeoNuplet* const solution = first.ReadGeoNuplet();
  return (&first == &last && !goesOnInGap) || (solution && solution == last.ReadGeoNuplet() && !solution->IsClosed());
}

// Seen in one direction the other end is no continuation. It may still be one when the rib cannot go on anywhere else.
bool IsOtherEndRefused(VyrTopRib& rib, VyrTopRibPropagation propagation, int direction, const LeftSupports& left) {
  VyrTopRibNuplet &first = *rib.GetEndNuplet(-1), &last = *rib.GetEndNuplet(1);
  VyrTopRibNuplet &own = direction == 1 ? first : last, &other = direction == 1 ? last : first;
  VyrRawCollint excepted(left.all);
  if (own.IsSolOk(other, false, VyrTopRibPropagationNormal, &excepted)) return false;
  const auto goesOn = [&](int way) {
    return rib.HasCandidate(way, VyrTopRibPropagationNormal, way == 1 ? &last : &first);
  };
  // Coarse propagation refuses only if the rib can go on in this direction. Kinds other than
  // coarse and normal never refuse.
  if (propagation == VyrTopRibPropagationCoarse ? !goesOn(direction) : propagation != VyrTopRibPropagationNormal) {
    return false;
  }
  const VyrSoftwareConfiguration* const configuration = rib.GetSoftwareConfiguration();
  const bool isSameSolution = first.ReadGeoNuplet() == last.ReadGeoNuplet();
  // Before the first level the refusal stands as it is. After it, and for two different solutions
  // only at the newest level, it stands only while at least one end has a candidate.
  return !VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_ClosedRibbon_Fixes) ||
         (!isSameSolution && !VyrIsAtLevel(configuration, VyrNewestKroLevel)) || goesOn(-1) || goesOn(1);
}

// The nuplets in which a rib meets itself, and what joins them. No end: it does not.
struct Closure {
  int start = 0, end = 0;
  VyrNewConnexion connexion;
};

// Where one end alone leaves a support, both may meet one nuplet further. The ends of the rib move there.
void MeetFurtherOn(VyrTopRib& rib, VyrTopRibPropagation propagation, const LeftSupports& left, Closure& closure) {
  // Exactly one support may be concerned, and it must be left at one end only. With one support in
  // total, equal sizes mean that both ends leave it.
  if (left.all.Size() != 1 || left.atStart.Size() == left.atEnd.Size()) return;
  // Both ends move by one in the same direction. If the end leaves the support, a start of 3 and
  // an end of 9 become 2 and 8; if the start does, 4 and 10.
  const int step = left.atEnd.Size() ? -1 : 1;
  const int start = closure.start + step, end = rib.GetEndOfRib() + step;
  if (std::min(start, end) < 1 || std::max(start, end) > rib.GetSize()) return;
  VyrTopRibNuplet* const beyond = rib.GetNuplet(step == -1 ? start : end);
  VyrTopRibNuplet* const before = rib.GetNuplet(step == -1 ? closure.start : rib.GetEndOfRib());
  // The nuplet taken in must carry on the solution of the one it follows, and must be in on all
  // rolling supports but the one left.
  if (!beyond->ReadGeoNuplet() || before->GetGeoNuplet() != beyond->ReadGeoNuplet() ||
      !beyond->IsNupletInOnAllOtherRollingSupports(left.all[1])) {
    return;
  }
  VyrNewConnexion shifted;
  const int found = rib.AdvCheckContinuity(end, 1, kAround, rib.GetNuplet(start), shifted.Renew(), nullptr, propagation,
                                           false, false);
  if (!found) return;
  // The closure is touched only after the new meeting point has been confirmed. Until then the
  // caller keeps the one it had.
  shifted.MoveTo(closure.connexion.Renew());
  rib.SetStartOfRib(start);
  rib.SetEndOfRib(end, 1);
  closure.start = start;
  closure.end = found;
}

}  // namespace

// Returns whether the rib meets itself. kOpen means not yet decided; the other two types are
// answered at once from ribType_. Without connect a closure is reported but not stored as kClosed,
// although the ends of the rib may have been moved by MeetFurtherOn.
bool VyrTopRib::CheckIfClosed(VyrTopRibPropagation propagation, bool connect, bool skipSolutionTests) {
  // A coarse propagation may close what a finer one refused, so an earlier "not closed" is
  // examined again.
  if (ribType_ == kNotClosed && propagation == VyrTopRibPropagationCoarse) ribType_ = kOpen;
  if (!startOfRib_ || !endOfRib_) {
    ribType_ = kOpen;
    return false;
  }
  if (ribType_ != kOpen) return ribType_ == kClosed;

  VyrTopRibNuplet* const last = GetNuplet(endOfRib_);
  // The confused part can reach beyond the ends of the rib. It shows whether a single nuplet goes
  // on in a gap, and how far before the start a meeting is to be sought.
  int confused, lowest, furthest;
  GetConfusedPart(1, endOfRib_, confused, furthest);
  GetConfusedPart(-1, startOfRib_, confused, lowest);
  if (IsOnePiece(*GetNuplet(startOfRib_), *last, lowest < startOfRib_ || furthest > endOfRib_)) {
    ribType_ = kNotClosed;
    return false;
  }
  const LeftSupports left(*this);
  if (!skipSolutionTests &&
      (IsOtherEndRefused(*this, propagation, -1, left) || IsOtherEndRefused(*this, propagation, 1, left))) {
    ribType_ = kNotClosed;
    return false;
  }

  // The gap between the ends is known from what may come next there: nuplets keep that once it was sought. With a guide
  // its corners would count as gaps, too; a centre has none.
  const auto seekNext = [&](int direction, VyrTopRibNuplet* nuplet) {
    int edges = 0;
    // Counts the tracks that are not mere vertices.
    for (int s = 1; s <= nuplet->GetDimension(); ++s) edges += !nuplet->IsVertexTrack(s);
    if (nuplet->IsSingleTrack() || edges == 1) GetSupportCandidates(direction, propagation, nuplet, false);
  };
  seekNext(1, last);
  // Fixed before the loop, since MeetFurtherOn may change startOfRib_ during it.
  const int highest = startOfRib_;
  for (int i = lowest; i <= highest; ++i) {
    VyrTopRibNuplet* const start = GetNuplet(i);
    seekNext(-1, start);
    Closure closure;
    closure.start = i;
    // From this level on, two nuplets that still need propagation between them are not tested, and
    // closure.end stays 0.
    if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Rib_InhibitPrematureClosingConnection) ||
        !CheckIfNupletsNeedPropagationForConnection(last, 1, start, -1, propagation)) {
      closure.end = AdvCheckContinuity(endOfRib_, 1, kAround, start, closure.connexion.Renew(), nullptr, propagation,
                                       false, false);
    }
    if (closure.end) MeetFurtherOn(*this, propagation, left, closure);
    // The rib may meet its start further on, in a nuplet that lies along a border, and is then longer.
    VyrTopRibNupletConnexion* const connexion = closure.connexion.Get();
    // Both the whole rib and the part between the meeting nuplets must be too short; a long enough
    // part still closes.
    const bool isTooShort =
        closure.end && RibbonIsSmallerThanGap() && IsSmallerThanGap(*this, closure.start, closure.end);
    // A connexion that has a geometry of its own does not count as closing either.
    if (closure.end && !isTooShort && !(connexion && connexion->HasDefGeo())) {
      if (connect) {
        ribType_ = kClosed;
        ConnectThisRib(this, closure.end, 1, this, closure.start, -1, connexion);
      }
      return true;
    }
    // Holds for this start only. A later one may still close the rib and set kClosed.
    ribType_ = kNotClosed;
  }
  return false;
}

bool VyrTopRib::CheckIfEnded(int /*direction*/, VyrTopRibPropagation propagation, int& /*index*/, bool /*flag1*/,
                             bool /*flag2*/) {
  // The only end looked for is the rib closing on itself, and it is connected at once. The index
  // is left as it was.
  return CheckIfClosed(propagation, true, false);
}

bool VyrTopRib::RibbonIsSmallerThanGap() {
  return IsSmallerThanGap(*this, startOfRib_, endOfRib_);
}

// Looks for an end that runs into the middle of its own rib. Only nuplets on the same support near
// that end are tried, and the answer is false unless the direction is 1 or -1.
bool VyrTopRib::CheckIfSigma(int direction, VyrTopRibPropagation propagation) {
  if (!VyrComplementairesFixed(GetSoftwareConfiguration()) || (direction != 1 && direction != -1)) return false;
  const int end = GetEndNupletIndex(direction);
  for (int s = 1; s <= macroTool_->GetNbSupports(); ++s) {
    // The nuplets that follow on the same support, seen from the end.
    int furthest = end;
    SameSupport(-direction, end, s, furthest, true);
    // The rib stays on this support right to its other end, so there is no inner nuplet to single
    // out.
    if (furthest == GetEndNupletIndex(-direction)) continue;
    // The end itself is left out: with direction 1, end 8 and furthest 5, nuplets 5 to 7 are
    // tried; with direction -1, end 1 and furthest 4, it is 2 to 4.
    const int from = direction == 1 ? furthest : end + 1;
    const int to = direction == 1 ? end - 1 : furthest;
    for (int j = from; j <= to; ++j) {
      VyrNewConnexion connexion;
      if (AdvCheckContinuity(end, direction, kAround, GetNuplet(j), connexion.Renew(), nullptr, propagation, false,
                             false)) {
        // Makes the next CheckIfClosed examine the rib again instead of repeating its stored
        // answer.
        ribType_ = kOpen;
        return true;
      }
    }
  }
  return false;
}

bool VyrTopRib::IsSigmaConfig(int direction, VyrListPtrVyrTopRib* otherRibs) {
  // Takes the end of the list, which may lie beyond the end of the rib. A direction of 0 counts as
  // backwards.
  const int index = direction < 1 ? 1 : GetSize();
  const VyrTopRibNuplet* const end = GetNuplet(index);
  VyrListPtrVyrTopRib ribs{this};
  if (otherRibs) ribs.Append(*otherRibs);
  for (const VyrTopRib* rib : ribs) {
    for (int i = 1; i <= rib->GetSize(); ++i) {
      VyrTopRibNuplet* const nuplet = rib->GetNuplet(i);
      VyrNewConnexion connexion;
      if (nuplet != end && AdvCheckContinuity(index, direction, kNuplet, nuplet, connexion.Renew(), nullptr,
                                              VyrTopRibPropagationUnlocked, false, false)) {
        return true;
      }
    }
  }
  return false;
}

bool VyrTopRib::IsSigmaConfigVsNuplet(int direction, VyrTopRibNuplet* nuplet) {
  int from = startOfRib_, to = endOfRib_;
  // Leaves out the nuplet at the far end, unless it is the only one: for a rib from 1 to 4,
  // direction 1 tests 2 to 4 and direction -1 tests 1 to 3.
  if (GetSize() > 1) direction > 0 ? ++from : --to;
  for (int i = from; i <= to; ++i) {
    VyrNewConnexion connexion;
    if (GetNuplet(i) != nuplet && AdvCheckContinuity(i, -direction, kNuplet, nuplet, connexion.Renew(), nullptr,
                                                     VyrTopRibPropagationUnlocked, false, false)) {
      return true;
    }
  }
  return false;
}

bool VyrTopRib::CheckIfNupletBetweenInitExit(VyrTopRibNuplet* nuplet) {
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Rib_Relim_SpecSurSurWithInits)) return false;
  if (VyrIsMissing({nuplet})) return false;
  const VyrTopRibGeoNuplet* const solution = nuplet->ReadGeoNuplet();
  // These indexes start at 0, so a negative one means that none was used.
  return solution && solution->GetIndexOfUsedInit() >= 0 && solution->GetIndexOfUsedExit() >= 0;
}

// Gives the number of the first exit whose vertices the nuplet reaches on every support, or 0.
int VyrTopRib::CheckIfNupletReachedExit(VyrTopRibNuplet* nuplet, int direction) {
  if (VyrIsMissing({nuplet, macroTool_})) return 0;
  std::vector<VyrSupContact> contacts(macroTool_->GetNbSupports());
  for (int s = 1; s <= macroTool_->GetNbSupports(); ++s) contacts[s - 1] = GetContact(*nuplet, direction, s);
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Rib_MultiSol_ReachExit)) {
    for (int exit = 1; exit <= macroTool_->GetNbExitContact(); ++exit) {
      if (ReachesContacts(contacts, macroTool_->GetExitContact(exit))) return exit;
    }
    return 0;
  }
  // From this level on the exits come from the nuplet's own tool, which may differ between
  // nuplets, and no longer from the macro tool.
  VyrTopRibTool& tool = *nuplet->GetTool();
  for (int exit = 1; exit <= tool.GetNbExitContact(); ++exit) {
    // The contacts are a temporary that lives until the comparison is done, so the pointer must
    // not be kept.
    if (ReachesContacts(contacts, GetToolContacts(*nuplet, tool, exit, direction).data())) return exit;
  }
  return 0;
}

bool VyrTopRib::CheckIfNupletStartsFromInit(VyrTopRibNuplet* nuplet, int direction) {
  if (VyrIsMissing({nuplet})) return false;
  // Number 0 asks for the initial contacts; exits are counted from 1.
  const std::vector<VyrSupContact> initial = GetToolContacts(*nuplet, *nuplet->GetTool(), 0, direction);
  for (int s = 1; s <= nuplet->GetDimension(); ++s) {
    // The start lies behind the nuplet, hence the opposite direction. The initial vertex may be
    // the end of the contact or the link on which it ends.
    const VyrSupContact contact = GetContact(*nuplet, -direction, s);
    const VyrVertex* const vertex = initial[s - 1].GetEndVertex();
    if (contact.GetEndVertex() != vertex && contact.GetLinkCell() != vertex) return false;
  }
  return true;
}

// Opens a closed rib by cutting it once, and moves last to the nuplet where the cut is. It acts
// only on the full range of the rib. A nuplet outside all rolling supports is preferred, then the
// middle of the rib, then the nuplet end closest to that middle.
void VyrTopRib::CutIfClosed(int first, int& last, int split) {
  if (ribType_ != kClosed || first != startOfRib_ || last != endOfRib_) return;
  const VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const int nbRolling = macroTool_->GetNbRollingSupp();
  int outside = 0;  // the first nuplet that lies outside all its rolling supports
  int marked = 0;   // the last one looked at that lies outside the first of them
  for (int i = first; i <= last && !outside; ++i) {
    const VyrTopRibNuplet& nuplet = *GetNuplet(i);
    int k = 1;
    while (k <= nbRolling && IsOutside(nuplet, macroTool_->GetPosRolling(k))) ++k;
    // k has counted how many supports in a row, from the first, the nuplet lies outside. With two
    // supports, outside and inside stop it at 2 and set marked; outside on both gives 3 and sets
    // outside as well, which ends the search.
    if (k > 1) marked = i;
    if (k > nbRolling) outside = i;
  }

  const auto cutInside = [&](int index, VyrCrvParam& param, int support) {
    int before = 0, after = 0;
    return Split(index, param, support, before, after, true, nullptr, false);
  };
  const auto cutAfter = [&](int index) {
    SplitTrackOnNuplet(1, index, true, false, nullptr);
    last = index;
  };
  const bool isAtEnd = outside && outside == endOfRib_ && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R20SP4);
  // Cuts within the marked nuplet if none lies outside everywhere, or if the one that does is the
  // last. A cut after the last nuplet would fall where the rib is joined.
  if (marked && (isAtEnd || !outside) && split && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R19SP6)) {
    int support = 0;
    VyrCrvParam middle;
    VyrTopRibNuplet& nuplet = *GetNuplet(marked);
    if (GetMiddle(nuplet, nuplet, support, middle) && cutInside(marked, middle, support)) {
      last = marked;
      return;
    }
  }
  if (outside) return cutAfter(outside);

  int support = 0;
  VyrCrvParam middle;
  const bool hasMiddle = GetMiddle(*GetNuplet(first), *GetNuplet(last), support, middle);
  // Which nuplet holds the middle is not known, so each is tried until one can be split there.
  for (int i = first; hasMiddle && split && i < last; ++i) {
    if (!cutInside(i, middle, support)) continue;
    last = i;
    return;
  }
  // Cuts in front of the marked nuplet. That needs a nuplet before it, hence the test against 1.
  if (marked > 1 && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R19SP6)) return cutAfter(marked - 1);
  // Without a common curve the nuplets are halved by number: 1 to 6 is cut after 3.
  if (!hasMiddle) return cutAfter((first + last) / 2);
  int nearest = first;
  double best = -1;
  for (int i = first; i < last; ++i) {
    VyrCrvParam end;
    if (!GetNuplet(i)->GetEndParam(1, support, end)) continue;
    const double distance = std::abs(end.GetParam() - middle.GetParam());
    // A negative best means that no end has been measured yet. For a middle at 5 and ends at 2,
    // 4.5 and 8, the second nuplet wins. On a tie the earlier one stays, and if no end is known
    // the cut comes after the first.
    if (best < 0 || distance < best) best = distance, nearest = i;
  }
  cutAfter(nearest);
}

void VyrTopRib::SetExit(int direction, VyrTopRibMacroTool* macroTool, int exitNumber) {
  if (direction != 1 && direction != -1) throw QuillonInternalError(QuillonFault::BadState);
  // A null macro tool stands for the rib's own; with a different one nothing is done.
  if (!macroTool_ || (macroTool && macroTool != macroTool_)) return;
  // Earlier entries of the rib for this exit go first, so that a repeated call replaces them.
  macroTool_->ClearExitNupletsFromRibbon(exitNumber);
  // Of the exported part only one end is open to others.
  int from = LastExported(-1), to = LastExported(1);
  const auto isInRib = [&](int i) { return i >= startOfRib_ && i <= endOfRib_; };
  // If the exported part does not lie wholly in the rib, there is nothing to shield and each
  // nuplet becomes an exit.
  const bool takesAll = macroTool_->ShouldConsiderInternalExits() || !isInRib(from) || !isInRib(to);
  const int open = direction == 1 ? from : to;
  for (int i = startOfRib_; i >= 1 && i <= endOfRib_; ++i) {
    // For a rib from 1 to 8 with 3 to 6 exported, direction 1 registers 1, 2, 3, 7 and 8, and
    // direction -1 registers 1, 2, 6, 7 and 8.
    if (takesAll || i < from || i > to || i == open) macroTool_->SetExitNuplet(GetNuplet(i), exitNumber, this);
  }
}
