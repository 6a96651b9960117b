/*
 * Turns each geometric solution of a nuplet into a list of nuplets that run from contact to
 * contact. ComputeNuplets finds the solutions, fixes their ends on contacts, creates the tracks
 * and has CutFromContacts cut them, together with what lies before the first contact where that is
 * needed. Links between solutions guide the last stage, in which JoinChains merges the lists of
 * linked solutions and adds the rests to the chains that come back to them. Solutions and Rest own
 * the additional nuplets that have not reached the caller's lists.
 */
#include <algorithm>
#include <memory>
#include <vector>

#include "NupletCuts.h"
#include "TrackParams.h"
#include "VyrArrayOfNupletsLists.h"
#include "VyrAs.h"
#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrTopRibC1Utilities.h"
#include "VyrTopRibConnectNuplet.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrVertex.h"

// From the geometric solutions of a nuplet to new nuplets, and the contacts at which these begin and end.

namespace {

using Contacts = std::vector<VyrSupContact>;

// Orientation 2 comes from ComputeConventionalOrientation when no track has a side that decides.
bool MayRunEitherWay(VyrTopRibGeoNuplet& geo) {
  return geo.GetCommonTrackOrientation() == 2 && geo.EnableCloning();
}

// Takes the solution out of its chain at the end that a contact has fixed.
void BreakLink(VyrTopRibGeoNuplet& geo, bool atEnd) {
  int backSide = 0;
  VyrTopRibGeoNuplet* const linked = atEnd ? geo.GetEndLink(backSide) : geo.GetStartLink(backSide);
  if (!linked) return;
  const auto clear = [](VyrTopRibGeoNuplet& solution, bool end) {
    end ? solution.SetEndLink(nullptr, 0) : solution.SetStartLink(nullptr, 0);
  };
  clear(geo, atEnd);
  // The link must go on both solutions, or the neighbour would still point here. An odd type joins
  // equal ends and an even one opposite ends: from an end, type 0 clears the start of the
  // neighbour and type 1 its end.
  clear(*linked, (backSide % 2 != 0) == atEnd);
}

// Both supports are one cell, and the contact lies at a vertex that it has already.
bool IsAtExistingVertex(const Contacts& contacts) {
  // Reads two contacts, so the caller has to make sure that the nuplet has two supports.
  const VyrSupContact &first = contacts[0], &second = contacts[1];
  return first.GetBaseCell() == second.GetBaseCell() && first.GetEndVertex() == first.GetLinkCell() &&
         second.GetEndVertex() == first.GetEndVertex();
}

// Nuplets with one solution each: the computed one, and others that belong to the run.
class Solutions {
public:
  Solutions(VyrTopRibNuplet& first, const VyrListPtrVyrTopRibNuplet& given) {
    // The first solution belongs to the nuplet that computes, which is not owned here. The given
    // list therefore counts from its second place for the others.
    if (given.Size() || first.ReadGeoNuplet()) nuplets_.push_back(&first);
    for (int k = 2; k <= given.Size(); ++k) {
      if (!given[k]) continue;  // a solution that was skipped keeps its place
      nuplets_.push_back(given[k]);
      others_.emplace_back(given[k]);
    }
  }
  const std::vector<VyrTopRibNuplet*>& GetAll() const { return nuplets_; }
  // Some may run either way.
  int CountWays() const {
    // An upper limit for the new lists: a solution that may be cloned counts twice, even if no
    // clone is made later.
    int ways = 0;
    for (const VyrTopRibNuplet* const nuplet : nuplets_) ways += nuplet->GetGeoNuplet()->EnableCloning() ? 2 : 1;
    return ways;
  }
  // It lives on in a list of results.
  void GiveAway(VyrTopRibNuplet* nuplet) {
    for (auto& other : others_) {
      if (other.get() == nuplet) (void)other.release();
    }
  }
  // Does nothing for the computing nuplet, which is not among others_, nor for one that was given
  // away. The pointer stays in nuplets_, so it must not be followed afterwards.
  void Delete(VyrTopRibNuplet* nuplet) {
    for (auto& other : others_) {
      if (other.get() == nuplet) other.reset();
    }
  }

private:
  std::vector<VyrTopRibNuplet*> nuplets_;
  std::vector<std::unique_ptr<VyrTopRibNuplet>> others_;
};

// Those that the nuplet has or computes. It begins and ends in the vertices of the contacts from which they come.
Solutions FindSolutions(VyrTopRibNuplet& nuplet, int direction) {
  // -1 stands for no contact used. Index 0 is the contact at the beginning, and positive ones are
  // exits.
  int usedInit = -1, usedExit = -1;
  VyrListPtrVyrTopRibNuplet given;
  if (VyrTopRibGeoNuplet* const known = nuplet.ReadGeoNuplet()) {
    const int exits = nuplet.GetTool()->GetNbExitContact();
    if (exits >= 0) usedInit = known->GetIndexOfUsedInit();
    if (exits == 1) usedExit = known->GetIndexOfUsedExit();
  } else {
    nuplet.ComputeSolutions(direction, given, usedInit, usedExit);
  }
  Solutions solutions(nuplet, given);
  const auto takeVertices = [&](int contact, int side) {
    Contacts contacts(nuplet.GetDimension());
    const bool found = nuplet.GetTool()->GetContacts(contact, direction, &nuplet, contacts.data());
    // When the tool finds no contacts, null is passed and the vertices on that side stay as they
    // are.
    nuplet.SetInitOrExitVertices(side, found ? contacts.data() : nullptr);
  };
  if (usedInit == 0) takeVertices(0, -direction);
  if (usedExit > 0) takeVertices(usedExit, direction);
  return solutions;
}

bool HaveSameSolTypes(const VyrTopRibNuplet& nuplet1, const VyrTopRibNuplet& nuplet2) {
  for (int s = 1; s <= nuplet1.GetDimension(); ++s) {
    if (nuplet1.GetSolTypeOnSupport(s) != nuplet2.GetSolTypeOnSupport(s)) return false;
  }
  return true;
}

// On every support the solution comes back to where it began.
bool IsClosedInSpace(VyrTopRibNuplet& nuplet) {
  VyrTopRibGeoNuplet& geo = *nuplet.GetGeoNuplet();
  const double resolution = nuplet.GetFactory()->GetResolution();
  for (int track = 0; track < nuplet.GetDimension(); ++track) {
    // Tracks that are no curves do not count, so a solution with points alone is taken as closed.
    const auto* const curve = geo.GetTrackDimension(track) == 1 ? VyrAs<VyrCurve>(geo.GetTrack(track)) : nullptr;
    if (!curve) continue;
    VyrCrvParam ends[2];
    geo.GetParamsForInclusionTest(track, ends[0], ends[1]);
    if (curve->EvalPoint(ends[0]).DistanceTo(curve->EvalPoint(ends[1])) >= resolution) return false;
  }
  return true;
}

// Ties the last nuplet of one list to the first of the other. The same list may be given twice,
// which closes it on itself.
void Connect(VyrListPtrVyrTopRibNuplet& before, VyrListPtrVyrTopRibNuplet& after, int direction) {
  int last = before.Size(), first = 1;
  VyrTopRibConnectNuplet(before, direction, last, after, -direction, first, nullptr);
}

// A whole closed solution begins anywhere. Where that parts a piece, its two parts become neighbours: what lies behind
// the last change of types comes first.
void JoinAcrossSeam(VyrListPtrVyrTopRibNuplet& list, int direction) {
  // Example: types A, B, A. The search stops at last = 2, the last nuplet that differs from number
  // 3. Since 1 and 3 are alike, the list is turned by 2 into 3, 1, 2, and the two parts of A lie
  // side by side. If all types are alike, last reaches 0 and nothing changes.
  const int count = list.Size();
  int last = count;
  while (last > 0 && HaveSameSolTypes(*list[last], *list[count])) --last;
  if (!last) return;
  // The seam already lies at a change of types, so no piece is parted and no turn is needed for
  // that.
  if (!HaveSameSolTypes(*list[1], *list[count])) last = count;

  // What lies along a border leads on both ways: a ring that would open at one of its ends opens outside instead.
  const auto isOf = [&](int i, int type) { return (list[i]->GetSolType(0, nullptr) & type) != 0; };
  const auto next = [&](int i) { return i % count + 1; };
  // Goes round once at most, looking for a nuplet that is followed by one outside. Without any,
  // the position found before is kept.
  if (isOf(last, VyrTopRibSupport::kOnBorder) || isOf(next(last), VyrTopRibSupport::kOnBorder)) {
    int before = last;
    while (!isOf(next(before), VyrTopRibSupport::kOutside) && next(before) != last) before = next(before);
    if (isOf(next(before), VyrTopRibSupport::kOutside)) last = before;
  }
  if (last == count) return;
  // Must come before the turn, because it ties the nuplets that are last and first now. Afterwards
  // these are neighbours inside the list.
  Connect(list, list, direction);
  std::rotate(list.begin(), list.begin() + last, list.end());
}

bool IsRing(const VyrListPtrVyrTopRibNuplet& list, int direction) {
  // The start vertex of the first nuplet must be the end vertex of the last on every support. A
  // single nuplet does not count as a ring.
  for (int s = 1; list.Size() > 1 && s <= list[1]->GetDimension(); ++s) {
    if (list[1]->GetEndVertex(-direction, s) != list[list.Size()]->GetEndVertex(direction, s)) return false;
  }
  return list.Size() > 1;
}

// What lies before the contact in which a nuplet begins. A chain that comes back to it ends with that.
struct Rest {
  const VyrTopRibGeoNuplet* before;  // the solution from which the chain comes
  // Owned here until AppendRest hands them to a list. A rest that finds no chain is deleted with
  // this object.
  std::vector<std::unique_ptr<VyrTopRibNuplet>> nuplets;
};

void AppendRest(Rest& rest, VyrArrayOfNupletsLists& lists, int firstList, int direction) {
  for (int i = firstList; i <= lists.GetNbLists(); ++i) {
    VyrListPtrVyrTopRibNuplet& list = lists.GetList(i);
    // The right chain ends in the solution from which the rest comes, and it starts at the vertex
    // where the rest ends. Empty lists are passed over, and the first match takes all nuplets.
    if (!list.Size() || list[list.Size()]->ReadGeoNuplet() != rest.before ||
        list[1]->GetEndVertex(-direction, 1) != rest.nuplets.back()->GetEndVertex(direction, 1)) {
      continue;
    }
    VyrListPtrVyrTopRibNuplet nuplets;
    for (auto& nuplet : rest.nuplets) nuplets.Append(nuplet.release());
    Connect(list, nuplets, direction);
    return list.Append(nuplets);
  }
}

// Solutions that go on in one another become one list each.
void JoinChains(VyrTopRibNuplet& nuplet, VyrArrayOfNupletsLists& lists, int nbOldLists, std::vector<Rest>& rests,
                int direction) {
  // Merging comes first, since only whole chains show whether they form a ring or lead back to a
  // rest.
  nuplet.MergeC1CutNuplets(nbOldLists, lists, direction);
  for (int i = nbOldLists + 1; i <= lists.GetNbLists(); ++i) {
    if (IsRing(lists.GetList(i), direction)) JoinAcrossSeam(lists.GetList(i), direction);
  }
  for (Rest& rest : rests) AppendRest(rest, lists, nbOldLists + 1, direction);
}

void CheckNuplets(VyrArrayOfNupletsLists& lists) {
  for (int i = 1; i <= lists.GetNbLists(); ++i) {
    for (VyrTopRibNuplet* const nuplet : lists.GetList(i)) {
      if (VyrIsMissing({nuplet})) VyrTopRibObject::ThrowInternalError();
      nuplet->Check();
    }
  }
}

}  // namespace

// Cuts this nuplet into the chain. When its start is fixed and the solution is closed or has a
// neighbour before it, the part before the start is cut as well. In a closed solution that part
// follows the end of the chain and is appended here; otherwise it is returned, for AppendRest to
// place once the chains are merged.
VyrListPtrVyrTopRibNuplet VyrTopRibNuplet::CutFromContacts(int direction, bool isLinked, bool isFreeAtStart,
                                                           bool isFreeAtEnd, VyrListPtrVyrTopRibNuplet& chain,
                                                           unsigned char* severalFaces) {
  const bool isClosed = isFreeAtEnd && IsClosedInSpace(*this);
  // Has to be made before the cut below, which takes the solution away from this nuplet when it
  // succeeds.
  const std::unique_ptr<VyrTopRibNuplet> rest(!isFreeAtStart && (isClosed || isLinked) ? CreateNupletBefore(direction)
                                                                                       : nullptr);
  CutAndSynchronize(direction, chain, severalFaces);
  VyrListPtrVyrTopRibNuplet before;
  if (rest) rest->CutAndSynchronize(direction, before, severalFaces);
  if (!isClosed) return before;
  if (rest) {
    Connect(chain, before, direction);
    chain.Append(before);
  } else if (isFreeAtStart && IsSingleTrack()) {
    JoinAcrossSeam(chain, direction);
  }
  return {};
}

void VyrTopRibNuplet::TurnEdgeSupports() {
  for (const auto& support : supports_) {
    if (support && support->HasSuppCell() && support->GetDimension() == 1) support->SwitchOrientation();
  }
}

void VyrTopRibNuplet::ComputeNuplets(int direction, VyrArrayOfNupletsLists& lists, unsigned char* severalFaces) {
  ThrowIfInterrupted();
  if (direction != 1 && direction != -1) throw QuillonInternalError(QuillonFault::BadDirection);
  LockSupportsInFormol();
  if (!ComputeInitAndExitData(direction)) return;

  Solutions solutions = FindSolutions(*this, direction);
  // New lists begin after this number, and lists that the caller brought along are not merged.
  const int firstNewList = lists.GetNbLists();
  if (const int room = solutions.CountWays()) lists.AppendSize(room);

  // Asked before the first solution gives this nuplet its tracks, whose ends would count.
  unsigned char missingInit = 0, missingExit = 0;
  CheckMissingInitExits(direction, missingInit, missingExit);
  std::unique_ptr<VyrError> firstError;
  std::vector<Rest> rests;
  for (VyrTopRibNuplet* const nuplet : solutions.GetAll()) {
    VyrTopRibGeoNuplet& geo = *nuplet->GetGeoNuplet();
    geo.SetCommonTrackOrientation(nuplet->ComputeConventionalOrientation());
    // With both ends known beforehand, a solution without a deciding side gets no inverted clone.
    if (!missingInit && !missingExit && MayRunEitherWay(geo)) geo.SetEnableCloning(false);
    const bool isCloned = MayRunEitherWay(geo);
    // This pass takes orientation 1, and the inverted clone made further down takes -1.
    if (isCloned) geo.SetCommonTrackOrientation(1);
    // Asked now because fixing a contact below may break the very link that leads to the
    // neighbour.
    const VyrTopRibGeoNuplet* const before = GetNeighbour(geo, -direction);
    nuplet->SetInitAndExitOnGeometry(direction);

    unsigned char isFreeAtStart = 0, isFreeAtEnd = 0;
    // Asked again: whatever is still missing after the contacts were included is a free end.
    nuplet->CheckMissingInitExits(direction, isFreeAtStart, isFreeAtEnd);
    if (geo.GetCommonTrackOrientation() != 2 && nuplet->CreateRawTracks(direction, solutions.GetAll().size() > 1)) {
      lists.AddNextList();
      VyrListPtrVyrTopRibNuplet& list = lists.GetLastList();
      try {
        const VyrListPtrVyrTopRibNuplet rest =
            nuplet->CutFromContacts(direction, before != nullptr, isFreeAtStart, isFreeAtEnd, list, severalFaces);
        if (rest.Size()) rests.push_back({before, {rest.begin(), rest.end()}});
      } catch (const VyrError& error) {
        // Only the first error is kept and the other solutions are still computed. A failed nuplet
        // other than this one goes into its result list, which owns it from then on.
        if (!firstError) firstError = error.Clone();
        if (nuplet != this) {
          list.Append(nuplet);
          solutions.GiveAway(nuplet);
        }
      }
      if (isCloned && !firstError) {
        lists.AddNextList();
        CreateInvertedCloneNuplets(list, lists.GetLastList());
      }
    } else {
      nuplet->DestroyTracks(true);
    }
    // The results are separate nuplets, so the one that carried the solution is no longer needed
    // unless it was given away.
    solutions.Delete(nuplet);
  }
  if (firstError) {
    if (!IsSortOfBlendNuplet()) lists.Clean(false, 0);
    firstError->Raise();
  }

  if (!lists.GetNbLists()) lists.Clean(false, 0);  // with unused room it would refuse the next solutions
  if (lists.GetNbLists() > 1) JoinChains(*this, lists, firstNewList, rests, direction);
  if (direction == -1) TurnEdgeSupports();
  if (GetCheckOption()) CheckNuplets(lists);
  InsertDegeneratesForFlatSolutions(*this, direction, lists);
  UpdateCuttingForPropagation(*this, direction, lists);
}

// Makes a nuplet on the same solution that ends in the vertices where this one starts. Null means
// that there is nothing before them, that a vertex is missing or that the tracks cannot be made.
std::unique_ptr<VyrTopRibNuplet> VyrTopRibNuplet::CreateNupletBefore(int direction) {
  std::unique_ptr<VyrTopRibNuplet> before(GetTool()->CreateEmptyNuplet());
  if (VyrIsMissing({before.get()})) return nullptr;
  before->DuplicateContents(this);
  before->SetGeoNuplet(geoNuplet_.get());
  bool hasExtent = false;
  for (int s = 1; s <= GetDimension(); ++s) {
    VyrVertex* const start = GetEndVertex(-direction, s);
    if (VyrIsMissing({start})) return nullptr;
    VyrCrvParam at;
    VyrCurve* curve = nullptr;
    // One support where the track begins farther from the start vertex than the resolution is
    // enough.
    hasExtent = hasExtent || (before->GetEndParam(-direction, s, at, &curve) && curve &&
                              curve->EvalPoint(at).DistanceTo(start->GetMathPoint()) > GetFactory()->GetResolution());
    before->AddEndVertex(direction, start, s);
  }
  if (!hasExtent) return nullptr;
  // A track that shrinks to a point there would change the solution that both share.
  std::vector<VyrRef<VyrGeometry>> tracks;
  // The references keep the old tracks alive, so that they can be put back if creating the new
  // ones replaces them by points.
  for (int s = 0; s < GetDimension(); ++s) tracks.emplace_back(geoNuplet_->GetTrack(s));
  const bool isMade = before->CreateRawTracks(direction, false);
  bool isPoint = false;
  for (int s = 0; s < GetDimension(); ++s) {
    if (geoNuplet_->GetTrackDimension(s) == tracks[s]->GetDimension()) continue;
    geoNuplet_->SetTrack(s, tracks[s].get());
    isPoint = true;
  }
  if (isMade && !isPoint) return before;
  before->DestroyTracks(true);
  return nullptr;
}

// The first track with side 1 or -1 decides, with its sign reversed: side 1 gives orientation -1.
// Without such a track the result is 2, undecided.
short VyrTopRibNuplet::ComputeConventionalOrientation() {
  VyrTopRibGeoNuplet& geo = *GetGeoNuplet();
  for (int track = 0; track < GetDimension(); ++track) {
    const int side = geo.GetSide(track);
    if (side == 1 || side == -1) return static_cast<short>(-side);
  }
  return 2;
}

// Each clone gets its own copy of the solution, turned round, and knows its original as the
// original knows it. If a copy cannot be made the loop stops, and clones holds fewer nuplets than
// the source.
void VyrTopRibNuplet::CreateInvertedCloneNuplets(const VyrListPtrVyrTopRibNuplet& nuplets,
                                                 VyrListPtrVyrTopRibNuplet& clones) {
  for (VyrTopRibNuplet* const nuplet : nuplets) {
    VyrTopRibGeoNuplet* const geo = nuplet->GetGeoNuplet();
    const VyrRef<VyrTopRibGeoNuplet> inverted(GetTool()->CloneGeoNuplet(geo));
    if (VyrIsMissing({inverted.get()})) return;
    inverted->SetCommonTrackOrientation(static_cast<short>(-geo->GetCommonTrackOrientation()));
    std::unique_ptr<VyrTopRibNuplet> clone(GetTool()->CloneNuplet(nuplet));
    if (VyrIsMissing({clone.get()})) return;
    clone->SwitchToNewGeoNuplet(inverted.get());
    clone->SetOrientation(-nuplet->GetOrientation());
    clone->SetCloneNuplet(nuplet);
    nuplet->SetCloneNuplet(clone.get());
    clones.Append(clone.release());
  }
}

// Works on a separate array, so the caller's lists are replaced only after a complete merge. The
// links are cleared on failure too, because they belong to the solutions and would outlast the
// array.
void VyrTopRibNuplet::MergeC1CutNuplets(int firstNewList, VyrArrayOfNupletsLists& lists, int direction) {
  const int count = lists.GetNbLists() - firstNewList;
  if (count < 0) throw QuillonInternalError(QuillonFault::Inconsistent);
  if (count == 0) return;
  VyrArrayOfNupletsLists pieces;
  pieces.AppendSize(count);
  pieces.AppendNupletsLists(lists, firstNewList + 1, count, false);
  try {
    MergeC1CutNuplets2(pieces, direction);
  } catch (...) {
    DestroyGeoLinks(pieces);
    throw;
  }
  DestroyGeoLinks(pieces);
  lists.ReplaceNupletsLists(firstNewList + 1, pieces);
}

// ---- Contacts of the tool

void VyrTopRibNuplet::CheckMissingInitExits(int direction, unsigned char& missingInit, unsigned char& missingExit) {
  // One support without a vertex is enough to count the whole side as missing.
  missingInit = missingExit = 0;
  for (int i = 1; i <= GetDimension(); ++i) {
    if (!GetEndVertex(-direction, i)) missingInit = 1;
    if (!GetEndVertex(direction, i)) missingExit = 1;
  }
}

// Expects one contact for each support and a side that has no vertices yet. A vertex that is
// already there throws.
void VyrTopRibNuplet::SetInitOrExitVertices(int side, VyrSupContact* contacts) {
  if (!contacts) return;
  for (int i = 1; i <= GetDimension(); ++i) {
    if (GetEndVertex(side, i)) throw QuillonInternalError(QuillonFault::BadNuplet);
    AddEndVertex(side, contacts[i - 1].GetEndVertex(), i);
    SetLinkCell(side, contacts[i - 1].GetLinkCell(), i);
    SetContactType(side, 0, i);
  }
}

void VyrTopRibNuplet::SetInitAndExitOnGeometry(int direction) {
  unsigned char missingInit = 0, missingExit = 0;
  CheckMissingInitExits(direction, missingInit, missingExit);
  if (!missingInit && !missingExit) return;

  VyrTopRibTool& tool = *GetTool();
  const double resolution = GetFactory()->GetResolution();
  const int exits = tool.GetNbExitContact();
  const bool skipsExistingVertex =
      GetDimension() == 2 && exits == 1 &&
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_SelfIntPtAtExistingVertex);
  int included = 0;
  // Contact 0 is the beginning and the others are exits. Once an exit has been included, later
  // ones are passed over because the flag is cleared.
  for (int j = 0; j <= exits; ++j) {
    Contacts contacts(GetDimension());
    if (!tool.GetContacts(j, direction, this, contacts.data())) continue;
    unsigned char isTopological = 0, isMathematical = 0, isSingular = 0, status = 0;
    tool.GetQuality(j, isTopological, isMathematical, isSingular, status);
    if (!isTopological || !status) continue;
    if (skipsExistingVertex && !isSingular && IsAtExistingVertex(contacts)) continue;

    unsigned char& isMissing = j == 0 ? missingInit : missingExit;
    if (!isMissing) continue;
    const int side = j == 0 ? -direction : direction;
    // A singular contact may lie ten times as far off as the resolution allows for others.
    if (!IncludeContact(side, j, contacts.data(), isSingular ? 10 * resolution : resolution)) continue;
    if (++included > 2) throw QuillonInternalError(QuillonFault::NoLink);
    VyrTopRibGeoNuplet& geo = *GetGeoNuplet();
    // The contact now ends the solution here, so the chain must not run on. With direction 1 and
    // orientation -1, an exit lies at the start of the solution, and its start link is broken.
    BreakLink(geo, geo.GetCommonTrackOrientation() == side);
    isMissing = 0;
  }
}
