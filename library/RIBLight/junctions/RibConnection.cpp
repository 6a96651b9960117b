/*
 * Finds the nuplet at or near one end of a rib that a candidate can be joined to, and hands back
 * the junction made on the way. AdvCheckContinuity takes one PartnerSearch through up to three
 * places in a fixed order: the confused part, the end nuplet with the one before it, and the
 * nuplet past the end whose edge can shrink to a point. A place is tested through CheckContinuity,
 * and the junction of a successful test moves into the caller's pointer. The other methods answer
 * narrower questions on a pair of nuplets, such as whether they share their end vertices already
 * or both have to propagate first.
 */
#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "NupletContacts.h"
#include "NupletContinuity.h"
#include "RibDebugDisplay.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrTopData.h"
#include "VyrTopRibCheckContinuity.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// With which nuplet of a rib another one connects, when it is not simply the last one.

namespace {

constexpr int kMerged = VyrSupContact::kOnLink;  // contact type of an end whose vertex was merged

// Supports are counted from 1 by the dimension of the first nuplet alone, so both nuplets are
// expected to have the same one.
bool HaveSameContactTypes(VyrTopRibNuplet& nuplet1, int side1, VyrTopRibNuplet& nuplet2, int side2) {
  for (int s = 1; s <= nuplet1.GetDimension(); ++s) {
    if (GetContact(nuplet1, side1, s).GetContactType() != GetContact(nuplet2, side2, s).GetContactType()) return false;
  }
  return true;
}

// Vertices are compared by address: two separate vertices at one place differ, while two missing
// ones count as the same.
bool HaveSameEndVertices(const VyrTopRibNuplet& nuplet1, int side1, const VyrTopRibNuplet& nuplet2, int side2) {
  for (int s = 1; s <= nuplet1.GetDimension(); ++s) {
    if (nuplet1.GetEndVertex(side1, s) != nuplet2.GetEndVertex(side2, s)) return false;
  }
  return true;
}

// An empty list gives 0, because max_element would answer its end there, which must not be read. A
// list of negative values gives 0 as well.
double GetLargest(const VyrRawColldouble& gaps) {
  return gaps.Size() ? std::max(0.0, *std::max_element(gaps.begin(), gaps.end())) : 0;
}

bool IsVertexTransition(VyrTopRibNuplet& nuplet) {
  return nuplet.IsTransition() && nuplet.AreAllTracksVertices();
}

// Whether the end was set from a contact of the tool, and not by the track.
bool HasOwnEndVertex(const VyrTopRibNuplet& nuplet, int side, int support) {
  unsigned char isBounding = 0;
  return nuplet.GetEndVertex(side, support, &isBounding) && !isBounding;
}

// Puts a point in the place of a track edge, and the edge back again at the end. The point has contacts of its own: it
// need not lie where the edge ended.
class TrialVertexTrack {
public:
  // The old solution type is read in the initialiser list, before the body overwrites it with
  // kInside.
  TrialVertexTrack(VyrTopRibNuplet& nuplet, int support, VyrEdge* edge, VyrVertex* vertex)
      : nuplet_(nuplet), support_(support), edge_(edge), solType_(nuplet.GetSolTypeOnSupport(support)) {
    // Taken before the swap, so that this object holds the edge during the time in which the
    // nuplet holds the point instead.
    VyrTopRibNuplet::AddReference(edge_);
    nuplet_.SwapTrack(support_, vertex, nullptr, false);
    nuplet_.SetSolType(VyrTopRibSupport::kInside, support_);
  }
  // A copy would put the edge back and release its reference a second time.
  TrialVertexTrack(const TrialVertexTrack&) = delete;
  TrialVertexTrack& operator=(const TrialVertexTrack&) = delete;
  ~TrialVertexTrack() {
    // The edge returns even after Accept, which keeps just the new solution type. The lasting
    // replacement is made by FindDegenerateNext once this object is gone.
    nuplet_.SwapTrack(support_, edge_, nullptr, false);
    if (!isAccepted_) nuplet_.SetSolType(solType_, support_);
    VyrTopRibNuplet::ReleaseReference(edge_, nuplet_.GetMacroTool(), false);
  }
  void Accept() { isAccepted_ = true; }

private:
  VyrTopRibNuplet& nuplet_;
  int support_;
  VyrEdge* edge_;
  int solType_;
  bool isAccepted_ = false;
};

using Supports = std::vector<std::unique_ptr<VyrTopRibSupport>>;

// A missing support equals nothing, not even another missing one. In coarse mode the same cell
// with the same orientation is enough where IsEqualTo says no.
bool IsSameSupport(const VyrTopRibSupport* support1, const VyrTopRibSupport* support2, bool coarse) {
  if (!support1 || !support2) return false;
  if (support1->IsEqualTo(support2)) return true;
  return coarse && support1->GetSuppCell() == support2->GetSuppCell() &&
         support1->GetOrientation() == support2->GetOrientation();
}

// Where a nuplet could go on; empty when one of the places is where the other nuplet stands.
std::vector<Supports> GetFurtherSupports(VyrTopRibNupletCand& candidates, const VyrTopRibNuplet& target, bool coarse,
                                         bool& reachesTarget) {
  std::vector<Supports> further;
  VyrTopRibSupport** combination = nullptr;
  // The walk moves the position inside the candidates, which is why the caller saves it before and
  // resets it afterwards.
  while (candidates.GetNextCandidate(combination, false)) {
    // Assumed for each new combination until one support differs. Without a single combination the
    // caller's value stays as it was.
    reachesTarget = true;
    Supports copies;
    for (int s = 1; s <= target.GetDimension(); ++s) {
      const VyrTopRibSupport* const support = combination[s - 1];
      if (!IsSameSupport(support, target.GetSupp(s), coarse)) reachesTarget = false;
      // Cloned because the lists are compared after the walk has moved on. A missing support keeps
      // its place as null, so that positions still match support numbers.
      copies.emplace_back(support ? support->Clone() : nullptr);
    }
    if (reachesTarget) return {};
    further.push_back(std::move(copies));
  }
  return further;
}

// Compares each combination of one side with each of the other, so 2 and 3 combinations take at
// most 6 comparisons. A match needs the same support at each position, and a null at any position
// prevents it.
bool HaveCommonSupports(const std::vector<Supports>& further1, const std::vector<Supports>& further2, bool coarse) {
  for (const Supports& supports1 : further1) {
    for (const Supports& supports2 : further2) {
      const auto isSame = [&](const auto& a, const auto& b) { return IsSameSupport(a.get(), b.get(), coarse); };
      if (std::equal(supports1.begin(), supports1.end(), supports2.begin(), supports2.end(), isSame)) return true;
    }
  }
  return false;
}

}  // namespace

// With which nuplet at an end of the rib a candidate connects: answers its index, 0 for none. The junction that was
// found takes the place of the given one.
class VyrTopRib::PartnerSearch {
public:
  PartnerSearch(VyrTopRib& rib, int index, int direction, VyrTopRibNuplet& candidate,
                VyrTopRibNupletConnexion*& connexion, VyrRawCollint* ignoredSupports, bool rollingOnly)
      : rib_(rib),
        configuration_(rib.GetSoftwareConfiguration()),
        index_(index),
        direction_(direction),
        own_(rib.GetNuplet(index)),
        candidate_(candidate),
        connexion_(connexion),
        ignoredSupports_(ignoredSupports),
        rollingOnly_(rollingOnly) {}

  int FindInConfusedPart() {
    // A candidate that already shares its end vertices with the end nuplet is left to FindAtEnd.
    if (HaveSameEndVertices(candidate_, -direction_, *own_, direction_)) return 0;
    int first, last, found = 0;
    rib_.GetConfusedPart(direction_, index_, first, last);
    // Multiplying by the direction lets one condition serve both ends: direction 1 with first 3
    // and last 5 visits 5, 4, 3, and direction -1 with first 5 and last 3 visits 3, 4, 5. The loop
    // does not stop at a hit, so the one nearest to first wins and its junction replaces the
    // earlier ones.
    for (int k = last; k * direction_ >= first * direction_; k -= direction_) {
      if (!Meets(rib_.GetNuplet(k), nullptr)) continue;
      made_.MoveTo(connexion_);
      found = k;
    }
    return found;
  }

  // The nuplet at the end, or the one before it where that is no more than a gap: the rib loses it.
  int FindAtEnd(VyrTopRibPropagation propagation) {
    // The gaps of the direct junction, one for each support, against which the two alternatives
    // below are weighed.
    VyrRawColldouble gaps;
    try {
      if (!Meets(own_, &gaps)) return 0;
    } catch (const VyrError& error) {
      // From this level on, an error that FilteredFlush accepts means no junction at the end.
      // Other errors go on to the caller.
      if (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_Zwr31SP1) || !FilteredFlush(error)) throw;
      return 0;
    }
    // Moved out before the next test, which reuses made_. If the nuplet before the end does not
    // fit, the caller keeps this direct junction.
    made_.MoveTo(connexion_);
    if (MayPassOverEnd() && MeetsBeforeEnd(gaps, propagation)) {
      made_.MoveTo(connexion_);
      // An index other than the one asked for tells AdvCheckContinuity that the end was passed
      // over, and it then returns at once.
      return index_ - direction_;
    }
    if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_ReflectLine_Concatenation_Improvement) &&
        rib_.CheckIfOppositeConnectionIsBetter(direction_, own_, &candidate_, gaps, nullptr, false)) {
      // A better connection the other way round makes this one worthless, so it is destroyed.
      // Answering 0 leaves the search open for the next place.
      delete connexion_;
      connexion_ = nullptr;
      return 0;
    }
    return index_;
  }

  // A track edge there gives way to its vertex.
  int FindDegenerateNext(bool force) {
    const int next = index_ + direction_;
    VyrTopRibMacroTool& macroTool = *rib_.macroTool_;
    // Nuplets count from 1 to the size of the rib. Two rolling supports are needed because one has
    // to have its own end vertex and the other has to lack it.
    if (next < 1 || next > rib_.GetSize() || macroTool.GetNbRollingSupp() != 2) return 0;
    // The loop sorts the two supports by that property. If both have an own vertex, missing stays
    // 0, and if neither has one, present stays 0; either way the search ends below.
    int present = 0, missing = 0;
    for (int k = 1; k <= 2; ++k) {
      const int support = macroTool.GetPosRolling(k);
      (HasOwnEndVertex(*own_, direction_, support) ? present : missing) = support;
    }
    VyrTopRibNuplet* const degenerate = rib_.GetNuplet(next);
    double gap = 0;
    // Below this level an unknown gap is accepted too, and the nuplet is then tested for
    // degeneracy with the 0 set above.
    const bool hasGap = degenerate->GetGapMax(direction_, gap) ||
                        !VyrIsAtLevel(configuration_, VyrKroVersionLevel_BlendRibbon_Hermetisation_3);
    auto* const edge = present ? VyrAs<VyrEdge>(degenerate->GetTrack(present)) : nullptr;
    if (!present || !missing || !hasGap || !edge || !degenerate->IsDegenerate(gap, 0)) return 0;
    // The nuplet before it may be the rest of that edge, which would go, too.
    if (own_->GetTrack(present) == edge && !own_->IsDegenerate(gap, 0)) return 0;
    {
      // The point tried is the vertex on the side that faces the end of the rib. The block around
      // it matters: the edge is back in its place before ReplaceEdgeByVertex runs, and also on the
      // early return.
      TrialVertexTrack trial(*degenerate, present, edge, degenerate->GetEndVertex(-direction_, present));
      const bool isContinuous = Meets(degenerate, nullptr);
      // A forced partner is accepted although the check failed. It brings no junction, since a
      // failed check leaves that pointer null.
      const bool isForced = !isContinuous && force &&
                            VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_Prop_AllowIfTwoDegeneratesFound);
      if (isForced) VyrKroOutput::GetOut() << "KPW_FixOfAdvCheckContinuityUsed\n";
      if (!isContinuous && !isForced) return 0;
      trial.Accept();
      made_.MoveTo(connexion_);
    }
    rib_.ReplaceEdgeByVertex(-direction_, next, present, false);
    return next;
  }

private:
  // Asked in the order of the rib.
  bool Meets(VyrTopRibNuplet* own, VyrRawColldouble* gaps) {
    // With direction 1 the candidate follows the rib's nuplet, with -1 it precedes it. Ordered
    // like this, side 1 of the first one meets side -1 of the second one in both cases.
    VyrTopRibNuplet* const first = direction_ == 1 ? own : &candidate_;
    VyrTopRibNuplet* const second = direction_ == 1 ? &candidate_ : own;
    return rib_.CheckContinuity(first, 1, second, -1, made_.Renew(), ignoredSupports_, rollingOnly_, gaps);
  }

  // Passing over the end needs a nuplet before it within the rib and a contact type that differs
  // on at least one support. From the later level on, it is also ruled out when either nuplet has
  // an entry from GetCandid.
  bool MayPassOverEnd() const {
    const int before = index_ - direction_;
    return before >= rib_.startOfRib_ && before <= rib_.endOfRib_ &&
           VyrIsAtLevel(configuration_, VyrKroVersionLevel_Ribbon_Edge_High_Incidence_Crossing) &&
           !HaveSameContactTypes(*own_, direction_, candidate_, -direction_) &&
           !(VyrIsAtLevel(configuration_, VyrKroVersionLevel_Parallel_MissingSolTask) &&
             (rib_.GetCandid(own_) || rib_.GetCandid(&candidate_)));
  }

  // Tests the candidate against the nuplet before the end, then decides whether that junction is
  // good enough to give up the end nuplet. The candidate is altered for the test and restored
  // before its contact types are compared.
  bool MeetsBeforeEnd(const VyrRawColldouble& gaps, VyrTopRibPropagation propagation) {
    VyrTopRibNuplet* const neighbour = rib_.GetNuplet(index_ - direction_);
    VyrRawCollint supports, types;
    VyrListPtrVyrCell links;
    // May give the candidate the link of the end nuplet for the time of the test. The three lists
    // record what has to be put back.
    rib_.BeforeCheckContinuity(direction_, supports, links, types, own_, neighbour, &candidate_, connexion_);
    rib_.UpdateCandidatesForCheckContinuity(neighbour, direction_, &candidate_, -direction_, propagation);
    VyrRawColldouble neighbourGaps;
    const bool meetsNeighbour = Meets(neighbour, &neighbourGaps);
    // Runs whether or not the test succeeded. An entry of 0 marks a support on which nothing was
    // changed.
    for (int s = 1; s <= supports.Size(); ++s) {
      if (!supports[s]) continue;
      candidate_.SetLinkCell(-direction_, links[s], s);
      candidate_.SetContactType(-direction_, types[s], s);
    }
    const double largest = GetLargest(neighbourGaps);
    double gap = 0;
    own_->GetGapMax(direction_, gap);
    const bool isAlike = HaveSameContactTypes(*neighbour, direction_, candidate_, -direction_);
    // Below this level meeting is enough. Otherwise the end must be a mere gap with matching
    // contacts, or the direct junction must leave more, or the new one must be small. With a
    // resolution of 0.001 a gap of 0.005 is small enough, while one of 0.05 needs one of the other
    // two reasons.
    return meetsNeighbour && (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_R16SP3) ||
                              (isAlike && own_->IsDegenerate(gap, 0)) || GetLargest(gaps) > largest ||
                              largest < 10 * rib_.GetFactory()->GetResolution());
  }

  VyrTopRib& rib_;
  const VyrSoftwareConfiguration* const configuration_;
  const int index_, direction_;
  VyrTopRibNuplet* const own_;
  VyrTopRibNuplet& candidate_;
  // Refers to the caller's own pointer, so moving or deleting a junction here takes effect there
  // at once.
  VyrTopRibNupletConnexion*& connexion_;
  VyrRawCollint* const ignoredSupports_;
  const bool rollingOnly_;
  // Holds the junction of the latest test until it is moved out; the next call of Meets renews it.
  VyrNewConnexion made_;
};

int VyrTopRib::AdvCheckContinuity(int index, int direction, int mode, VyrTopRibNuplet* candidate,
                                  VyrTopRibNupletConnexion*& connexion, VyrRawCollint* ignoredSupports,
                                  VyrTopRibPropagation propagation, bool rollingOnly, bool force) {
  // The given junction is destroyed first, so the caller must pass null or one that it owns. With
  // a missing candidate the pointer is left null.
  delete connexion;
  connexion = nullptr;
  if (VyrIsMissing({candidate})) return 0;
  PartnerSearch search(*this, index, direction, *candidate, connexion, ignoredSupports, rollingOnly);
  // The mode is a set of bits, one for each place to search. A later place is tried while found is
  // still 0.
  int found = mode & kConfusedPart ? search.FindInConfusedPart() : 0;
  if (mode & kNuplet && !found) {
    found = search.FindAtEnd(propagation);
    if (found && found != index) return found;
  }
  if (mode & kDegenerateNext && !found) found = search.FindDegenerateNext(force);
  // The check may take the junction away from two point transitions in a row. The index is
  // answered all the same, so callers can get a partner with a null junction.
  if (found && !CheckDegenNupletsSeries(found, 0, candidate, connexion)) {
    VyrKroOutput::GetOut() << "ZUD -> avant R12SP4, le fillet se serait arrete\n";
  }
  return found;
}

// Prepares the candidate for a test against the neighbour, where the end nuplet stopped at a link
// inside the face on which both it and the neighbour stand. Answers 1 if at least one support was
// changed.
int VyrTopRib::BeforeCheckContinuity(int direction, VyrRawCollint& supports, VyrListPtrVyrCell& linkCells,
                                     VyrRawCollint& contactTypes, VyrTopRibNuplet* nuplet, VyrTopRibNuplet* neighbour,
                                     VyrTopRibNuplet* candidate, VyrTopRibNupletConnexion* /*connexion*/) {
  if (VyrIsMissing({nuplet, neighbour, candidate})) return 0;
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const int mode = VyrIsAtLevel(configuration, VyrKroVersionLevel_BlendRibbon_Hermetisation_3) ? 1 : 0;
  VyrTopData data(configuration);
  VyrTopologicalOperator op(GetFactory(), &data, GetCreationBody());
  int hasMerged = 0;
  for (int s = 1; s <= candidate->GetDimension(); ++s) {
    // One entry is added for each support, changed or not, so that the three lists can be read by
    // support number.
    supports.Append(0);
    linkCells.Append(nullptr);
    contactTypes.Append(0);
    const VyrSupContact own = GetContact(*nuplet, direction, s), facing = GetContact(*candidate, -direction, s);
    // Of interest are supports where the end nuplet has a merged end and the candidate does not
    // yet.
    if (!(own.GetContactType() & kMerged) || facing.GetContactType() & kMerged) continue;
    const VyrSupContact before = GetContact(*neighbour, direction, s);
    const VyrCell* const base = before.GetBaseCell();
    if (!own.GetBaseCell() || !base || !facing.GetBaseCell()) {
      VyrKronull();
      continue;
    }
    // The end nuplet and its neighbour share one face, the candidate stands on another, and only
    // the end nuplet has a link between them. Both must still have different end vertices, or
    // there would be nothing to merge.
    const bool isSplit = !(before.GetContactType() & kMerged) && base == own.GetBaseCell() &&
                         base != facing.GetBaseCell() && VyrAs<const VyrFace>(base) &&
                         VyrAs<VyrFace>(facing.GetBaseCell()) && !facing.GetLinkCell() && own.GetLinkCell() &&
                         facing.GetEndVertex() != own.GetEndVertex();
    if (!isSplit) continue;
    VyrVertex* const vertex = op.MergeVertices(facing.GetEndVertex(), own.GetEndVertex(), mode);
    // The old link needs no saving: the candidate has none in this case, so the null already
    // appended is the value to put back.
    supports[supports.Size()] = s;
    contactTypes[contactTypes.Size()] = facing.GetContactType();
    candidate->SetLinkCell(-direction, own.GetLinkCell(), s);
    candidate->SetContactType(-direction, kMerged, s);
    hasMerged = 1;
    if (GetTraceOption(0)) {
      VyrKroOutput::GetOut() << "MergeVertices dans BeforeCheckContinuity\n";
      DumpFamily(vertex, VyrKroOutput::GetOut(), 1);
    }
  }
  return hasMerged;
}

// Tells whether a connection should be refused, either because an inverted nuplet from another
// list fits better between both, or because the candidate runs back over the rib's own nuplet.
bool VyrTopRib::CheckConnectionOverInvertedNuplets(int direction, VyrTopRibPropagation propagation,
                                                   VyrTopRibNuplet* reference, int index, VyrArrayOfNupletsLists& lists,
                                                   int list, int candidate) {
  const bool hasList = list >= 0 && list < lists.GetNbLists();
  // The list number counts from 0 here but from 1 in GetList, so list 0 is read as GetList(1).
  VyrTopRibNuplet* const nuplet = hasList ? lists.GetList(list + 1)[candidate] : nullptr;
  if (std::abs(direction) != 1 || !reference || !nuplet) {
    VyrKronull();
    return false;
  }
  VyrTopRibNuplet* const own = GetNuplet(index);

  bool departs = false;
  // With a single list there is no other one from which a nuplet could lie between.
  if (lists.GetNbLists() > 1) {
    for (int s = 1; s <= nuplet->GetDimension() && !departs; ++s) {
      const VyrSupContact ahead = GetContact(*own, direction, s), facing = GetContact(*nuplet, -direction, s);
      departs = ahead.GetLinkCell() != facing.GetLinkCell();
      if (departs && ahead.GetLinkCell() && facing.GetLinkCell()) {
        VyrKroOutput::GetOut() << "\nSpecial Connection found!\n";
      }
    }
  }
  VyrRawColldouble gaps;  // of the direct connection
  for (int i = 1; departs && i <= lists.GetNbLists(); ++i) {
    // The candidate's own list is left out.
    if (i == list + 1) continue;
    for (VyrTopRibNuplet* between : lists.GetList(i)) {
      if (!between || !between->IsSolOk(*reference, false, propagation)) continue;
      // The direct gaps are measured when the first usable nuplet turns up, and then kept for the
      // others. The answer of AreContinuous does not matter here.
      if (gaps.Size() == 0) {
        AreContinuous(*this, own, direction, nuplet, -direction, nullptr, false, &gaps);
      }
      // The nuplet between must beat the direct gaps at both of its ends. Equal sides are joined
      // in both calls, which is what makes it inverted.
      if (CheckBetterContinuity(own, direction, between, direction, gaps, nullptr, false) &&
          CheckBetterContinuity(nuplet, -direction, between, -direction, gaps, nullptr, false)) {
        return true;
      }
    }
  }

  // It starts where the rib's nuplet starts, and runs back over it.
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R17SP3)) return false;
  // One support is enough to say no: the candidate must start at the vertex where the rib's nuplet
  // starts, and that nuplet must not come back to this vertex at its other end.
  for (int s = 1; s <= nuplet->GetDimension(); ++s) {
    const VyrVertex* const start = own->GetEndVertex(-direction, s);
    if (nuplet->GetEndVertex(-direction, s) != start || own->GetEndVertex(direction, s) == start) return false;
  }
  return true;
}

// Refuses a junction between two transitions whose tracks are all points, and deletes it. A
// missing candidate or an index outside the rib counts as passed and leaves the junction alone.
bool VyrTopRib::CheckDegenNupletsSeries(int index, int /*unused*/, VyrTopRibNuplet* candidate,
                                        VyrTopRibNupletConnexion*& connexion) {
  if (!candidate || !IsVertexTransition(*candidate)) return true;
  if (index < 1 || index > GetSize() || !IsVertexTransition(*GetNuplet(index))) return true;
  delete connexion;
  connexion = nullptr;
  return false;
}

bool VyrTopRib::CheckIfAlreadyConnected(VyrTopRibNuplet* nuplet1, int side1, VyrTopRibNuplet* nuplet2, int side2) {
  if (VyrIsMissing({nuplet1, nuplet2})) return false;
  if (nuplet1->GetDimension() != nuplet2->GetDimension()) return false;
  for (int s = 1; s <= nuplet1->GetDimension(); ++s) {
    // A point track has the same vertex at both ends, so a shared vertex would prove no connection
    // there.
    if (nuplet1->IsVertexTrack(s) || nuplet2->IsVertexTrack(s)) return false;
    if (GetContact(*nuplet1, side1, s).GetEndVertex() != GetContact(*nuplet2, side2, s).GetEndVertex()) return false;
  }
  return true;
}

bool VyrTopRib::CheckIfNupletsNeedPropagationForConnection(VyrTopRibNuplet* nuplet1, int side1,
                                                           VyrTopRibNuplet* nuplet2, int side2,
                                                           VyrTopRibPropagation propagation) {
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_ParallelRibbonMaintenance_R21SP1)) return false;
  if (!macroTool_ || !macroTool_->KeepsDistanceInSpace() || !nuplet1 || !nuplet2) return false;
  try {
    // Thrown inside the try block, so the handler below decides whether a mismatch is answered
    // with false or passed on.
    if (nuplet1->GetDimension() != nuplet2->GetDimension()) throw QuillonInternalError(QuillonFault::Inconsistent);
    VyrTopRibNupletCand* const candidates1 = GetSupportCandidates(side1, propagation, nuplet1, false);
    VyrTopRibNupletCand* const candidates2 = GetSupportCandidates(side2, propagation, nuplet2, false);
    if (!candidates1 || !candidates2) return false;
    // Both walks below start from here and move on; ResetToPrevCandidate brings the saved
    // positions back.
    candidates1->SaveIndex();
    candidates2->SaveIndex();
    const bool isCoarse = propagation == VyrTopRibPropagationCoarse;
    bool reaches = false, isNeeded = false;
    const std::vector<Supports> further1 = GetFurtherSupports(*candidates1, *nuplet2, isCoarse, reaches);
    // If the first nuplet can step right onto the second one, no propagation is needed and the
    // other side is not walked. Otherwise both must be able to go on to one common combination of
    // supports.
    if (!reaches) {
      const std::vector<Supports> further2 = GetFurtherSupports(*candidates2, *nuplet1, isCoarse, reaches);
      isNeeded = !reaches && HaveCommonSupports(further1, further2, isCoarse);
    }
    for (VyrTopRibNupletCand* candidates : {candidates1, candidates2}) {
      candidates->ResetToPrevCandidate();
      // When propagation is not needed, the support candidates of both nuplets are cleared as
      // well.
      for (int s = 1; !isNeeded && s <= nuplet1->GetDimension(); ++s) candidates->ClearSupCand(s);
    }
    return isNeeded;
  } catch (const VyrError& error) {
    if (!FilteredFlush(error)) throw;
    return false;
  }
}
