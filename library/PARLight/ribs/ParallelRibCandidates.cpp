/*
 * Collects the cells onto which the supports of a nuplet may move next in a given direction.
 * GetSupportCandidates fills one list per support, mostly through the base class, and adds faces
 * and edges beside a gap for the rolling support. FindOtherCandidates widens the rolling list when
 * the base class finds nothing more, and FindMoreCandidates empties the lists and searches again
 * with confused solutions allowed. All of them work on the lists held by the nuplet, whose locks
 * decide whether a search is repeated.
 */
#include "ParallelNuplets.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrParallelRib.h"
#include "VyrPoint.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNupletCand.h"
#include "VyrTopRibTool.h"
#include "VyrVertex.h"

// The cells on which a parallel may go on. Where the shell has a gap it may also run along the edge that spans it.

namespace {

constexpr int kOnCutLink = 8;  // bit of a contact type, beside VyrSupContact::kOnLink

// The candidate is a copy of the present rolling support with only its cell replaced, so its other
// properties carry over.
void Offer(const VyrTopRibNuplet& nuplet, VyrCell* cell, VyrTopRibSupCand& candidates) {
  VyrTopRibSupport support(*nuplet.GetSupp(kRolling));
  support.SetSuppCell(cell);
  candidates.AddIfNew(&support, true);
}

// From an edge with a gap the parallel goes on over the faces beside it, or along the next such edge.
void OfferFacesBeside(VyrTopRibNuplet& nuplet, VyrEdge* edge, bool edgeToo, VyrTopRibSupCand& candidates) {
  // The coupled face, if there is one, is handed in as the known side so that the other side can
  // be told from it.
  VyrFace* known = nuplet.GetTool()->GetCoupledFace();
  VyrFace* other = nullptr;
  AsParallel(nuplet).GetOtherBoundingFace(edge, &known, other);
  // The order is that in which candidates are added: the face on the other side, the known face,
  // then the edge. Missing ones are skipped.
  for (VyrCell* const cell : std::initializer_list<VyrCell*>{other, known, edgeToo ? edge : nullptr}) {
    if (cell) Offer(nuplet, cell, candidates);
  }
}

// The other edges with a gap that the parallel reaches there: an edge itself, or those that meet in a corner.
VyrListPtrVyrEdge FindNextGaps(const VyrTopRibNuplet& nuplet, VyrCell* reached) {
  VyrListPtrVyrCell cells;
  if (VyrAs<VyrEdge>(reached)) cells.Append(reached);
  // Only cells of the rolling support's body count, so edges that meet the vertex in other bodies
  // are left out.
  if (VyrAs<VyrVertex>(reached)) reached->GetBoundedCells(nuplet.GetMacroTool()->GetSupportBody(kRolling), cells);
  VyrListPtrVyrEdge gaps;
  for (VyrCell* const cell : cells) {
    auto* const edge = VyrAs<VyrEdge>(cell);
    // The edge the parallel runs on now is left out, otherwise it would be offered as its own
    // successor. A gap within the resolution does not count as one.
    const VyrEdgeCurve* const curve = edge && edge != GetSupportCell(nuplet, kRolling) ? edge->GetCurve() : nullptr;
    if (curve && curve->GetGap() > nuplet.GetFactory()->GetResolution()) gaps.Append(edge);
  }
  return gaps;
}

// Any place of one vertex is a place of the other.
bool HaveCommonPlace(const VyrVertex& a, const VyrVertex& b, double tolerance) {
  const VyrPoint *const pointA = a.GetPoint(), *const pointB = b.GetPoint();
  if (VyrIsMissing({pointA, pointB})) return false;
  // A point may hold several places, numbered from 1, so each pair is compared until one is closer
  // than the tolerance.
  for (int i = 1; i <= pointA->GetNbPoints(); ++i) {
    for (int j = 1; j <= pointB->GetNbPoints(); ++j) {
      const VyrPoint *const placeA = pointA->GetPoint(i), *const placeB = pointB->GetPoint(j);
      if (placeA && placeB && placeA->GetMathPoint().DistanceTo(placeB->GetMathPoint()) < tolerance) return true;
    }
  }
  return false;
}

// The parallel runs into a border with nothing to go on to, and comes back to where it began: no solution at all.
bool IsClosedOnItself(VyrTopRibNuplet& nuplet, int direction) {
  if (!VyrAs<VyrEdge>(GetSupportCell(nuplet, kGuide))) return false;
  // The types are compared as a whole, not as bits: the guide ahead and the parallel behind must
  // have kOnLink and nothing else. On the other two sides there must be no link cell.
  if (GetContact(nuplet, -direction, kGuide).GetLinkCell() || GetContact(nuplet, direction, kRolling).GetLinkCell() ||
      GetContact(nuplet, direction, kGuide).GetContactType() != VyrSupContact::kOnLink ||
      GetContact(nuplet, -direction, kRolling).GetContactType() != VyrSupContact::kOnLink) {
    return false;
  }
  const auto* const track = VyrAs<VyrEdge>(nuplet.GetTrack(kRolling));
  const VyrGeoFactory* const factory = nuplet.GetFactory();
  if (!track || VyrIsMissing({factory, track->GetStartVertex(), track->GetEndVertex()})) return false;
  return HaveCommonPlace(*track->GetStartVertex(), *track->GetEndVertex(), factory->GetResolution());
}

}  // namespace

// Returns the nuplet's own list, which stays with the nuplet; null only for a null nuplet. A list
// that is up to date is returned without a new search.
VyrTopRibNupletCand* VyrParallelRib::GetSupportCandidates(int direction, VyrTopRibPropagation propagation,
                                                          VyrTopRibNuplet* nuplet, bool confusedToo) {
  if (VyrIsMissing({nuplet})) return nullptr;
  const auto isAtLevel = [this](int level) { return VyrIsAtLevel(GetSoftwareConfiguration(), level); };
  VyrTopRibNupletCand* const candidates = nuplet->GetNupletCand(direction);
  if (candidates->IsUpToDate(VyrTopRibPropagationNormal)) return candidates;

  for (int i = 1; i <= nuplet->GetDimension(); ++i) {
    VyrTopRibSupCand& onSupport = *nuplet->GetSupCand(direction, i);
    // In a transition the rolling support stays on its present cell. Below the Hermetisation level
    // the other supports do so as well.
    if (nuplet->IsTransition() && (i == kRolling || !isAtLevel(VyrKroVersionLevel_Parallel_Hermetisation))) {
      onSupport.AddIfNew(nuplet->GetSupp(i), true);
      onSupport.Lock(VyrTopRibPropagationNormal);
      continue;
    }
    VyrSupContact contact = GetContact(*nuplet, direction, i, propagation);
    auto* const link = VyrAs<VyrEdge>(contact.GetLinkCell());
    // The parallel runs on an edge and reaches a corner: the other edges with a gap that meet
    // there are offered before the ordinary search.
    if (i == kRolling && VyrAs<VyrVertex>(contact.GetLinkCell()) && VyrAs<VyrEdge>(GetSupportCell(*nuplet, i))) {
      for (VyrEdge* const gap : FindNextGaps(*nuplet, contact.GetLinkCell())) Offer(*nuplet, gap, onSupport);
    }
    if (i == kRolling && link && contact.GetContactType() & VyrSupContact::kOnLink &&
        VyrAs<VyrEdge>(GetSupportCell(*nuplet, kRolling)) && isAtLevel(VyrKroVersionLevel_Parallel_MissingSolTask)) {
      // The edge itself is offered only if the guide has a candidate of its own, which relies on
      // the guide's list being filled in an earlier pass of this loop.
      OfferFacesBeside(*nuplet, link, candidates->GetNbSupportCandidates(kGuide) > 0, onSupport);
    } else if (!onSupport.IsUpToDate(VyrTopRibPropagationNormal) && contact.GetContactType() &&
               (i != kRolling || isAtLevel(VyrKroVersionLevel_Parallel_SwitchOnDegenerate) ||
                GetSolution(*nuplet).GetTrackDimension(kParallelTrack) == 1)) {
      VyrTopRib::GetSupportCandidates(direction, propagation, nuplet, &contact, i, &onSupport, confusedToo);
    }
    onSupport.Lock(VyrTopRibPropagationNormal);
  }

  // The check works on a copy of the flag, and this copy decides whether the second search below
  // may run.
  unsigned char withConfused = confusedToo;
  ConfusedCandidateIsValidAsNext(withConfused);
  if (candidates->HasCandidate()) return candidates;
  if (withConfused && isAtLevel(VyrKroVersionLevel_Parallel_ConfusedNupletFix)) {
    const VyrSupContact onGuide = GetContact(*nuplet, direction, kGuide, propagation);
    const VyrCell* const guide = GetSupportCell(*nuplet, kGuide);
    const bool passesVertex =
        VyrAs<VyrVertex>(onGuide.GetLinkCell()) && onGuide.GetContactType() & VyrSupContact::kOnLink;
    // A second search with confused solutions is worth trying only if the rolling face has no
    // candidate yet and its solution is confused. The guide must be an edge or absent, and where
    // it passes a vertex it must have a candidate to go on to.
    if (VyrAs<VyrFace>(GetSupportCell(*nuplet, kRolling)) && !candidates->GetNbSupportCandidates(kRolling) &&
        nuplet->GetSolTypeOnSupport(kRolling) & VyrTopRibSupport::kConfused &&
        (!passesVertex || candidates->GetNbSupportCandidates(kGuide)) && (!guide || guide->GetDimension() == 1)) {
      // Only the rolling list is reopened; the guide's candidates are kept.
      nuplet->GetSupCand(direction, kRolling)->UnLock();
      return GetSupportCandidates(direction, propagation, nuplet, true);
    }
  }
  // The rib must keep at least one nuplet, so its last one is not removed. Remembering the nuplet
  // prevents the rib from being shortened twice for the same one.
  if (nuplet != lastInvalidTrackNuplet_ && GetStartOfRib() < GetEndOfRib() &&
      isAtLevel(VyrKroVersionLevel_Parallel_WrongGeoSolDetection) && IsClosedOnItself(*nuplet, direction)) {
    // The end moves back by one against the direction: from 5 to 4 for direction 1, from 2 to 3
    // for direction -1.
    SetEndOfRib(GetEndNupletIndex(direction) - direction, direction);
    VyrKroOutput::GetOut() << "KPWWK49: invalid track nuplet is removed\n";
    lastInvalidTrackNuplet_ = nuplet;
  }
  return candidates;
}

// Runs its own search only if the base class finds nothing. Returns true if at least one candidate
// was added to the rolling list.
bool VyrParallelRib::FindOtherCandidates(int direction, VyrTopRibPropagation propagation, int index) {
  if (VyrTopRib::FindOtherCandidates(direction, propagation, index)) return true;
  VyrTopRibNuplet* const nuplet = GetNuplet(index);
  VyrTopRibSupCand& candidates = *nuplet->GetSupCand(direction, kRolling);
  const int guideType = GetContact(*nuplet, direction, kGuide, propagation).GetContactType();
  VyrSupContact contact = GetContact(*nuplet, direction, kRolling, propagation);
  VyrCell* const cell = GetSupportCell(*nuplet, kRolling);
  int type = guideType, nbAdded = 0;

  // The guide goes on and the parallel ends inside its face: any edge of the face may lead on.
  if ((guideType & (VyrSupContact::kOnLink | kOnCutLink)) == VyrSupContact::kOnLink) {
    type = contact.GetContactType();
    VyrSupContact onEdge = contact;
    // The copy gets a type so that the search has a contact to work with; the original contact
    // keeps 0, which the tests below depend on.
    if (!type) onEdge.SetContactType(kOnCutLink);
    if (!(type & VyrSupContact::kOnLink) && VyrAs<VyrFace>(cell)) {
      VyrListPtrVyrCell edges;
      cell->GetAllCells(edges, 1);
      for (VyrCell* const edge : edges) {
        onEdge.SetLinkCell(edge);
        // The end vertex belongs to the original contact and not to the edge now being tried.
        onEdge.SetEndVertex(nullptr);
        VyrTopRibSupCand found;
        VyrTopRib::GetSupportCandidates(direction, propagation, nuplet, &onEdge, kRolling, &found, false);
        VyrListPtrVyrTopRibSupport supports(found.GetSupportCandidatesList());
        nbAdded += candidates.AddIfNew(supports, true);
      }
    }
  }
  // A type other than 0 ends the search here. If the step above ran and left 0, the next test
  // fails on the same contact, so edges with a gap are tried only when the guide has no contact
  // type at all. The nuplet's flag keeps them from being offered again in a later call.
  if (nbAdded || type || AsParallel(*nuplet).IsSupportCandidateAdded() ||
      !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_MissingSolTask)) {
    return nbAdded > 0;
  }

  // Else the parallel may run along an edge that has a gap.
  if (VyrIsMissing({GetFactory()}) || !(contact.GetContactType() & VyrSupContact::kOnLink)) return false;
  for (VyrEdge* const edge : FindNextGaps(*nuplet, contact.GetLinkCell())) {
    VyrFace* other = nullptr;
    // An edge without another face beside it leads nowhere and is skipped.
    if (!AsParallel(*nuplet).GetOtherBoundingFace(edge, nullptr, other)) continue;
    short orientation = 1;
    edge->GetCurve(&orientation);
    VyrTopRibSupport support(edge, orientation, 1, VyrTopRibSupport::kOnBorder);
    nbAdded += candidates.Add(&support, true, true);
    // Set inside the loop but tested before it, so several edges may still be added in this one
    // call.
    AsParallel(*nuplet).SetSupportCandidateAdded();
  }
  return nbAdded > 0;
}

// Returns true if the candidates were replaced by those of a search that accepts confused
// solutions. This happens only in direction 1 and for a nuplet that is itself confused.
bool VyrParallelRib::FindMoreCandidates(int direction, VyrTopRibPropagation propagation, int index,
                                        VyrArrayOfNupletsLists* lists) {
  if (direction != 1 || !lists ||
      !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_ConfusedSolutionPropagation)) {
    return false;
  }
  VyrTopRibNuplet* const nuplet = GetNuplet(index);
  if (!(GetSolTypeOfBoth(*nuplet) & VyrTopRibSupport::kConfused)) return false;
  const VyrTopRibNuplet* outside = nullptr;
  for (int i = 1; i <= lists->GetNbLists(); ++i) {
    // Only a list with a single nuplet counts, and that nuplet must be outside; if several fit,
    // the last one is taken.
    const VyrTopRibNuplet* const only = lists->GetNbNupletsInList(i) == 1 ? lists->GetNupletInList(i, 1) : nullptr;
    if (only && GetSolTypeOfBoth(*only) & VyrTopRibSupport::kOutside) outside = only;
  }
  // The outside nuplet must have the same rolling cell but another guide cell; otherwise the
  // present candidates stay.
  if (!outside || GetSupportCell(*nuplet, kGuide) == GetSupportCell(*outside, kGuide) ||
      GetSupportCell(*nuplet, kRolling) != GetSupportCell(*outside, kRolling)) {
    return false;
  }
  // The lists are emptied first, so no earlier candidate is left among the new ones. The call
  // names the base class and so passes by the search of this class.
  for (int i = 1; i <= nuplet->GetDimension(); ++i) nuplet->GetSupCand(direction, i)->Clear();
  VyrTopRib::GetSupportCandidates(direction, propagation, nuplet, true);
  return true;
}
