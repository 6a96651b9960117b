/*
 * Decides which cells may carry a support past the end of a nuplet, and answers questions about
 * runs of neighbouring nuplets. IsValidAsNext filters one cell at a time, while
 * FindOtherCandidates enlarges the candidate sets that a nuplet already holds, first from the ends
 * of link edges and then from a degenerate neighbour. The questions about candidates go through
 * GetSupportCandidates, which may compute those sets, so asking can change a nuplet. Nuplets and
 * supports are counted from 1, and a direction of 1 or -1 is added to an index to reach the next
 * nuplet.
 */
#include "CellGaps.h"
#include "NupletLinks.h"
#include "RibCodes.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrTolerance.h"
#include "VyrTopRib.h"
#include "VyrTopRibIsNextRolling.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// Which cells may follow a support, and what is asked of candidates and of runs of nuplets.

namespace {

// A track that lies on an edge in confusion does not go on to a cell on which it lies already, nor to a face beside
// such an edge, unless it leaves its own face there: close to a corner a short track lies on the edge that it crosses.
bool LeavesTrack(VyrEdge* track, VyrCell* candidate, VyrCell* link, VyrBody* supportBody, bool facesBesideToo,
                 VyrEdge* edgeAsLink) {
  VyrListPtrVyrCell carriers;
  VyrTopologicalOperator::GetAllCellSupports(track, carriers);
  // An edge is judged by its own presence among the carriers alone; the side to keep and
  // edgeAsLink play no part for it.
  if (candidate->GetDimension() == 1) return !carriers.Locate(candidate);
  if (!facesBesideToo) return true;
  VyrListPtrVyrFace beside;
  for (VyrCell* const carrier : carriers) {
    VyrEdge* const edge = VyrAs<VyrEdge>(carrier);
    // The link edge is left out, and when edgeAsLink is given it is the one carrier edge that
    // counts.
    if (edge && edge != link && (!edgeAsLink || edge == edgeAsLink) && RunsAlong(*track, *edge))
      TopologicalBasic::GetBnddFaces(edge, supportBody, beside);
  }
  return !beside.Locate(VyrAs<VyrFace>(candidate));
}

}  // namespace

bool VyrTopRib::IsValidAsNext(int supportIndex, VyrTopRibSupport* support, VyrSupContact* contact, VyrCell* candidate,
                              VyrTopRibSupCand*, VyrEdge* edgeAsLink, unsigned char& confused, bool confusedToo) {
  // On missing input confused keeps the caller's value, so callers set it beforehand.
  if (VyrIsMissing({support, contact, candidate})) return false;
  confused = false;
  VyrCell* const base = contact->GetBaseCell();
  const auto judge = [&] {
    // The cell that the support lies on now, lay on before or leaves from is no continuation;
    // accepting it would send the rib back onto itself.
    if (candidate == support->GetOldSuppCell() || candidate == base || candidate == support->GetSuppCell())
      return false;
    // Must come before the dimension test below, which dereferences base.
    if (!base) return false;
    VyrEdge* const track = VyrAs<VyrEdge>(contact->GetTrackCell());
    // The track matters just for a solution in confusion that leaves a face along an edge; other
    // combinations pass here.
    if (base->GetDimension() != 2 || !(support->GetSolType() & VyrTopRibSupport::kConfused) || !track) return true;
    // With confusedToo set, the faces beside the track are not looked at, so a repeated search can
    // accept faces that the first one refused.
    const bool facesBesideToo = !confusedToo && macroTool_->GetSideToKeep(supportIndex) != kAnySide;
    return LeavesTrack(track, candidate, contact->GetLinkCell(), macroTool_->GetSupportBody(supportIndex),
                       facesBesideToo, edgeAsLink);
  };
  const bool isValid = judge();
  if (GetTopRibDebug(17)) {
    VyrKroOutput::GetOut() << "VyrTopRib::IsValidAsNext : " << (base ? base->GetTag() : 0) << '\n'
                           << "VyrTopRib::IsValidAsNext : resu " << (isValid ? "OK" : "KO") << '\n';
  }
  return isValid;
}

bool VyrTopRib::IsNextRolling(int direction, VyrTopRibNuplet* nuplet, int support, VyrSupContact* contact,
                              VyrCell* candidate, bool goodSide, int& orientation) {
  return VyrTopRibIsNextRolling(this, direction, nuplet, support, contact, candidate, goodSide, orientation);
}

bool VyrTopRib::FindOtherCandidates(int direction, VyrTopRibPropagation propagation, int index) {
  VyrTopRibNuplet* const nuplet = GetNuplet(index);
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  double largestGap = 0;
  // Without a gap the search goes on only from that configuration level.
  if (!nuplet->GetGapMax(direction, largestGap) &&
      !VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_FindOtherCandidatesEvenIfNoGapFound)) {
    return false;
  }
  const int count = nuplet->GetDimension();
  bool found = false;
  // Through the ends of the link edge, when the rib leaves near enough to them.
  for (int i = 1; i <= count; ++i) {
    VyrSupContact contact;
    nuplet->GetSupContact(direction, VyrTopRibPropagationNormal, i, &contact);
    if (!(contact.GetContactType() & VyrSupContact::kOnLink) || contact.GetContactType() & kOnCutLink) continue;
    // A contact on a link without a cell ends the whole search, whereas a link that is not an edge
    // merely skips this support.
    if (!contact.GetLinkCell()) return false;
    VyrEdge* const edge = VyrAs<VyrEdge>(contact.GetLinkCell());
    if (!edge) continue;
    double onSupport = 0;
    nuplet->GetGapMax(direction, i, onSupport);
    // The reach is the larger of the overall gap and this support's own gap stretched by its
    // obliqueness: with 2 overall, 1.5 here and an obliqueness of 2, ends nearer than 3 are kept.
    const double farthest = std::max(largestGap, onSupport * contact.EvalObliqueness());
    for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      double gap = 0, baseGap = 0;
      if (!end || (!ComputeGap(configuration, contact.GetEndVertex(), edge, edge, end, edge, edge, gap, baseGap,
                               nullptr, nullptr, nullptr) &&
                   gap >= farthest)) {
        continue;
      }
      // The copy keeps its contact type, still on the link, but now links through a vertex, which
      // makes the candidate search walk around that vertex instead of crossing the edge.
      VyrSupContact atEnd(contact);
      atEnd.SetLinkCell(end);
      atEnd.SetEndVertex(end);
      VyrTopRibSupCand others;
      GetSupportCandidates(direction, propagation, nuplet, &atEnd, i, &others, false);
      VyrListPtrVyrTopRibSupport copies;
      // The supports are cloned because the set that found them is local to this pass.
      for (const VyrTopRibSupport* const other : others.GetSupportCandidatesList()) copies.Append(other->Clone());
      if (nuplet->GetSupCand(direction, i)->AddIfNew(copies, false)) found = true;
    }
  }
  if (found) return true;

  // Those of the next nuplet, when this one is a mere point between both.
  const int next = index + direction;
  if (next < 1 || next > GetSize()) return false;
  VyrTopRibNuplet* const beyond = GetNuplet(next);
  // It may be just as long as the gap.
  const double longest = largestGap + GetMacroTool()->GetCreationBody()->GetTolerance().GetResolution();
  // A neighbour that is longer than the gap, or that already agrees with this nuplet, has nothing
  // to lend.
  if (!beyond->IsDegenerate(longest, 0) || beyond->IsSolOk(*nuplet, true, VyrTopRibPropagationNormal)) return false;
  // This brings the neighbour's sets up to date before they are read support by support below.
  const VyrTopRibNupletCand* const candidates = GetSupportCandidates(direction, propagation, beyond, false);
  if (VyrIsMissing({candidates})) return false;
  for (int i = 1; i <= count; ++i) {
    VyrListPtrVyrTopRibSupport others = beyond->GetSupCand(direction, i)->GetSupportCandidatesList();
    if (others.Size() && nuplet->GetSupCand(direction, i)->AddIfNew(others, true)) found = true;
  }
  return found;
}

// ---- Questions about candidates

bool VyrTopRib::HasCandidate(int direction, VyrTopRibPropagation propagation, VyrTopRibNuplet* nuplet) {
  VyrTopRibNupletCand* const candidates = GetSupportCandidates(direction, propagation, nuplet, false);
  return !VyrIsMissing({candidates}) && candidates->HasCandidate();
}

bool VyrTopRib::HasCandidatesInGap(int direction, VyrTopRibPropagation propagation, int first, int second) {
  // At least one nuplet must lie between both: 3 and 5 in direction 1 give 2 and go on, 3 and 4
  // give 1 and stop. In direction -1 first is the higher index.
  if ((second - first) * direction < 2) return false;
  VyrTopRibNupletCand* const ends[] = {GetSupportCandidates(direction, propagation, GetNuplet(first), false),
                                       GetSupportCandidates(-direction, propagation, GetNuplet(second), false)};
  if (VyrIsMissing({ends[0], ends[1]})) return false;
  // True when neither end has a candidate towards the other; it has to be read before the loop
  // below empties both sets.
  const bool areEmpty = !ends[0]->HasCandidate() && !ends[1]->HasCandidate();
  for (VyrTopRibNupletCand* const end : ends) {
    for (int i = 1; i <= macroTool_->GetNbSupports(); ++i) end->ClearSupCand(i);
  }
  return areEmpty;
}

bool VyrTopRib::GetNextValidCandidate(VyrTopRibNupletCand* candidates, int nbSupports, VyrTopRibSupport**& supports) {
  supports = nullptr;
  // Combinations that IsCandidateValid refuses are passed over; without candidates the result is
  // false and supports stays null.
  while (candidates && candidates->GetNextCandidate(supports, true)) {
    if (IsCandidateValid(supports, nbSupports)) return true;
  }
  return false;
}

// ---- Questions about runs of nuplets

VyrCell* VyrTopRib::GetSingleSupportCell(int support, int from, int to) {
  // A bound outside the rib widens to the first or last nuplet, so 0 and 0 cover them all.
  if (from < 1 || from > GetSize()) from = 1;
  if (to < 1 || to > GetSize()) to = GetSize();
  VyrCell* common = nullptr;
  for (int i = from; i <= to; ++i) {
    const VyrTopRibSupport* const own = GetNuplet(i)->GetSupp(support);
    VyrCell* const old = own->GetOldSuppCell();
    // The former cell takes precedence, so a support that has since moved is still compared by the
    // cell it came from.
    VyrCell* const cell = old ? old : own->GetSuppCell();
    if (!cell || (i > from && cell != common)) return nullptr;
    common = cell;
  }
  return common;
}

VyrTopRibGeoNuplet* VyrTopRib::SameGeometry(int index, int& last, int step) {
  last = index;
  VyrTopRibGeoNuplet* const solution = GetNuplet(index)->ReadGeoNuplet();
  // Solutions are compared by pointer. From index 4 with step 1, when 4, 5 and 6 share one, last
  // becomes 6. A step of 0 or no solution leaves last at index, and the test on step also keeps
  // the loop from running forever.
  while (solution && step && last + step >= 1 && last + step <= GetSize() &&
         GetNuplet(last + step)->ReadGeoNuplet() == solution) {
    last += step;
  }
  return solution;
}

VyrTopRibSupport* VyrTopRib::SameSupport(int step, int index, int support, int& last, bool withinRib) {
  last = index;
  const int low = withinRib ? startOfRib_ : 1, high = withinRib ? endOfRib_ : GetSize();
  const VyrTopRibSupport* const reference = GetNuplet(index)->GetSupp(support);
  VyrTopRibSupport* read = GetNuplet(index)->GetSupp(support);
  while (step && last + step >= low && last + step <= high) {
    read = GetNuplet(last + step)->GetSupp(support);
    // Another cell still counts as the same support when it shares the loop extension of the
    // reference.
    const bool isExtension = reference->HasLoopExtension() && read->GetLoopExtension() == reference->GetLoopExtension();
    // The support returned here is the first that differs, one step beyond last. When the limits
    // stop the walk instead, the support at last is returned, so a caller must compare cells to
    // tell both cases apart.
    if (read->GetSuppCell() != reference->GetSuppCell() && !isExtension) return read;
    last += step;
  }
  return read;
}
