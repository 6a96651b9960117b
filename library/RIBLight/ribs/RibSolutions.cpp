/*
 * Turns the lists of nuplets that a computation yields into one choice, for the start of a rib and
 * for its continuation. At the start, MakeAndAddNuplets cuts each list down to its first usable
 * run, holds it as a Branch and lets it compete with the best so far; the winner is moved into the
 * rib and the rest is handed on. For the continuation, GetBestNupletListForInsertion collects
 * candidates in parallel tables and leaves the choice among several to SelectBestNupletList.
 * AttemptSemiDegenNuplet stands apart: it alters a neighbour already in the rib. Lists and nuplets
 * count from 1, and software levels switch many of the rules.
 */
#include <cmath>
#include <memory>

#include "NupletContacts.h"
#include "RibDebugDisplay.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFilletSurface.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKronull.h"
#include "VyrMathVector.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNupletConnexion.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// Which of several solutions a rib begins or goes on with.

namespace {

// Solutions that nobody has taken yet; what is left goes with them.
struct NewSolutions {
  // The destructor cleans whatever nuplets are still in the lists, on early returns and exceptions
  // too. A list whose nuplets now belong to the rib must therefore be emptied first.
  VyrArrayOfNupletsLists lists;
  ~NewSolutions() { lists.CleanNuplets(0, false); }
};

// Lists count from 1. A null first entry is an internal error here, not an empty list, so callers
// test Size() beforehand.
VyrTopRibNuplet& GetFirstNuplet(const VyrListPtrVyrTopRibNuplet& list) {
  if (!list[1]) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  return *list[1];
}

// Lists that begin in confusion go behind the others. The list that moves up is not looked at, nor is the last one.
void MoveConfusedToEnd(VyrArrayOfNupletsLists& lists) {
  // With lists A B C D and only A in confusion, the order becomes B C D A and end falls from 3 to
  // 2, so that A is not met again at the back.
  int end = lists.GetNbLists() - 1;
  for (int i = 1; i <= end; ++i) {
    if (lists.GetList(i).Size() == 0) continue;
    if (!(GetFirstNuplet(lists.GetList(i)).GetSolType(0, nullptr) & VyrTopRibSupport::kConfused)) continue;
    // A copy is needed, because the shift below overwrites position i before the list is put at
    // the back.
    const VyrListPtrVyrTopRibNuplet moved = lists.GetList(i);
    for (int k = i; k <= end; ++k) lists.GetList(k) = lists.GetList(k + 1);
    lists.GetList(end + 1) = moved;
    --end;
  }
}

// A solution with which the rib could begin.
struct Branch {
  // Counts from 1 in the lists, as do the two positions below, which bound the usable run within
  // that list.
  int list = 0;  // 0 none
  VyrTopRibNuplet* first = nullptr;
  VyrTopRibNuplet* last = nullptr;
  int firstPosition = 0, lastPosition = 0;
  double angle = 0;  // between the supports at the end, where one track serves both
};

// Both supports are evaluated at the end that lies in the given direction, and the angle is taken
// between their two normals. Nuplets with separate tracks or with another dimension than 2 give 0,
// the same value as parallel normals.
double GetAngleBetweenSupports(VyrTopRibNuplet& nuplet, int direction) {
  if (!nuplet.IsSingleTrack() || nuplet.GetDimension() != 2) return 0;
  VyrMathPoint point;
  VyrMathVector normals[2];
  for (int s = 1; s <= 2; ++s) nuplet.EvalOnNuplet(direction, s, 2, point, normals[s - 1], nullptr, nullptr);
  return normals[0].GetAngleTo(normals[1]);
}

// A contact passes through a vertex either by ending there or by having it as its link cell. A
// null vertex matches a contact that lacks one of the two.
bool IsThrough(const VyrSupContact& contact, const VyrVertex* vertex) {
  return contact.GetEndVertex() == vertex || contact.GetLinkCell() == vertex;
}

// Looks at the contacts on the side opposite to direction, where the nuplet starts. One support
// that misses its initial vertex is enough for false. The array must hold one contact for each
// dimension of the nuplet.
bool StartsAt(VyrTopRibNuplet& nuplet, int direction, const VyrSupContact* contacts) {
  for (int s = 1; s <= nuplet.GetDimension(); ++s) {
    const VyrSupContact start = GetContact(nuplet, -direction, s);
    if (IsThrough(start, contacts[s - 1].GetEndVertex())) continue;
    if (GetTopRibDebug(6)) {
      if (start.GetEndVertex()) ShowGeometry(start.GetEndVertex()->GetGeometry(), 0, 7, 7);
      VyrKroActivateDebug::CheckPoint("Actual start of Rib");
    }
    return false;
  }
  return true;
}

// Which of two solutions have arrived at an exit of the tool.
struct ReachedExits {
  bool byNew = false, byBest = false;
};

// With byEndVertex, ending at an exit's vertex is enough, and both solutions are examined. Without
// it, the new solution must have the vertex as end vertex and link cell at once, and byBest stays
// false, so the caller may not read it. The exit contacts are fetched for the new solution and
// serve for both.
ReachedExits FindReachedExits(VyrTopRibTool& tool, VyrTopRibNuplet& fresh, VyrTopRibNuplet& best, int direction,
                              bool byEndVertex) {
  ReachedExits reached;
  for (int exit = 1; exit <= tool.GetNbExitContact(); ++exit) {
    const std::vector<VyrSupContact> exits = GetToolContacts(fresh, tool, exit, direction);
    for (int s = 1; s <= fresh.GetDimension(); ++s) {
      const VyrVertex* const vertex = exits[s - 1].GetEndVertex();
      // An exit contact without a vertex must be skipped, or it would match contacts that have no
      // end vertex.
      if (!vertex) continue;
      const VyrSupContact contact = GetContact(fresh, direction, s);
      if (contact.GetEndVertex() == vertex && (byEndVertex || contact.GetLinkCell() == vertex)) reached.byNew = true;
      if (byEndVertex && GetContact(best, direction, s).GetEndVertex() == vertex) reached.byBest = true;
    }
  }
  return reached;
}

// kKeep holds on to the best solution so far. kTake prefers the new one provisionally, so that
// later criteria can still turn it down, while kReplace is final.
enum class Verdict { kKeep, kTake, kReplace };

Verdict CompareByExits(VyrTopRibTool& tool, const Branch& fresh, const Branch& best, int direction,
                       const VyrSoftwareConfiguration* configuration, double angleTolerance) {
  // Without exits there is nothing to compare, and the new solution stays open to the later
  // criteria.
  if (tool.GetNbExitContact() < 1) return Verdict::kTake;
  const bool isRecent = VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_Relim_SpecSurSurWithInits);
  const ReachedExits reached = FindReachedExits(tool, *fresh.last, *best.last, direction, isRecent);
  if (!isRecent) return reached.byNew ? Verdict::kTake : Verdict::kKeep;
  // An exit reached by just one of the two decides at once. If both have arrived, the new solution
  // wins for good only when it records a used exit, index 0 or more, and the best has -1;
  // otherwise kTake leaves the matter open.
  if (reached.byNew && !reached.byBest) return Verdict::kReplace;
  if (reached.byBest && !reached.byNew) return Verdict::kKeep;
  if (reached.byNew) {
    const bool onlyNewUsesIt = best.first->GetGeoNuplet()->GetIndexOfUsedExit() == -1 &&
                               fresh.first->GetGeoNuplet()->GetIndexOfUsedExit() >= 0;
    return onlyNewUsesIt ? Verdict::kReplace : Verdict::kTake;
  }
  const bool isFlatter = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R17SP2) &&
                         fresh.first->GetDimension() == 2 && best.angle - fresh.angle > angleTolerance;
  return isFlatter ? Verdict::kKeep : Verdict::kTake;
}

bool IsConfusedWith(VyrTopRibNuplet& nuplet, const VyrEdge* edge) {
  VyrCell* cell = nullptr;
  return nuplet.IsConfused(1, &cell) && cell == edge;
}

// The exits speak first, and only their provisional kTake is examined further. Of two such
// solutions, the one whose first nuplet is confused with the given edge loses. If both are
// confused with it, the best so far stays, since the new one is tested first.
Verdict Compare(VyrTopRibTool& tool, const Branch& fresh, const Branch& best, int direction, const VyrEdge* confused,
                const VyrSoftwareConfiguration* configuration, double angleTolerance) {
  const Verdict verdict = CompareByExits(tool, fresh, best, direction, configuration, angleTolerance);
  if (verdict != Verdict::kTake || !confused ||
      !VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_Relim_SpecSurSurWithInits)) {
    return verdict;
  }
  if (IsConfusedWith(*fresh.first, confused)) return Verdict::kKeep;
  return IsConfusedWith(*best.first, confused) ? Verdict::kReplace : Verdict::kTake;
}

// The two geometries on which a support's surface rolls; false for other surfaces.
bool GetRollingGeometries(const VyrTopRibSupport& support, VyrGeometry* geometries[2]) {
  const auto* const face = VyrAs<VyrFace>(support.GetSuppCell());
  const auto* const surface = face ? VyrAs<VyrFilletSurface>(face->GetSurface()) : nullptr;
  if (!surface) return false;
  for (int side = 0; side < 2; ++side) geometries[side] = surface->GetSupportGeometry(side);
  return true;
}

// Compares by identity, each of the two geometries of one support with both of the other. Null
// geometries are passed over, so two missing ones do not count as common.
bool RollOnCommonGeometry(const VyrTopRibSupport& support1, const VyrTopRibSupport& support2) {
  VyrGeometry *first[2], *second[2];
  if (!GetRollingGeometries(support1, first) || !GetRollingGeometries(support2, second)) return false;
  for (const VyrGeometry* geometry : first) {
    if (geometry && (geometry == second[0] || geometry == second[1])) return true;
  }
  return false;
}

// For an edge, one common end vertex is enough; for another cell, it must itself be an end vertex
// of the edge. Null ends are tested first, so that two edges without vertices do not appear to
// touch.
bool SharesVertex(const VyrEdge& edge, const VyrCell* cell) {
  VyrVertex *start, *end;
  edge.GetVertices(start, end);
  if (const auto* const other = VyrAs<const VyrEdge>(cell)) {
    VyrVertex *otherStart, *otherEnd;
    other->GetVertices(otherStart, otherEnd);
    return (start && (start == otherStart || start == otherEnd)) || (end && (end == otherStart || end == otherEnd));
  }
  return cell && (cell == start || cell == end);
}

// An edge on which the track ends away from the initial contact and that has nothing to do with the contacts.
bool LeavesFreeEdge(const VyrTopRibNuplet& nuplet, const VyrSupContact* contacts, int nbContacts) {
  const auto* const track = VyrAs<VyrEdge>(nuplet.GetTrack(1));
  if (!track) return false;
  VyrVertex *start, *end;
  track->GetVertices(start, end);
  const VyrVertex* const initial = contacts[0].GetEndVertex();
  // The far vertex is the end of the track opposite to the initial one. A track that does not
  // touch the initial vertex has no far vertex and counts as not leaving.
  const VyrVertex* const far = start == initial ? end : end == initial ? start : nullptr;
  if (!far) return false;
  VyrListPtrVyrCell cells;
  VyrTopologicalOperator::GetAllCellSupports(far, cells, 0);
  for (VyrCell* cell : cells) {
    const auto* const edge = VyrAs<VyrEdge>(cell);
    if (!edge) continue;
    bool isTied = false;
    for (int s = 0; s < nbContacts && !isTied; ++s) {
      const VyrCell* const link = contacts[s].GetLinkCell();
      // An edge is tied as soon as it is the link cell of one contact or touches such a cell. A
      // single untied edge at the far vertex makes the result true.
      isTied = link == edge || SharesVertex(*edge, link);
    }
    if (!isTied) return true;
  }
  return false;
}

// The candidates of a selection, by their position in its tables.
struct Candidates {
  VyrArrayOfNupletsLists& lists;
  const VyrRawCollint& listIndexes;
  const VyrRawCollint& positions;

  // listIndexes counts lists from 0 and is shifted by one here, whereas positions already counts
  // from 1. An entry of 0 with position 2 thus means the second nuplet of list 1.
  VyrTopRibNuplet* Get(int i) const { return lists.GetList(listIndexes[i] + 1)[positions[i]]; }
};

// The only candidate that meets a test.
struct OnlyOne {
  int found = 0;  // -1 for several
  // Candidates 1 and 3 meeting a test take found from 0 to 1 and then to -1. From there it cannot
  // become positive again, so a positive value names the single candidate.
  void Meet(int i) { found = found == 0 ? i : -1; }
};

template <class List>
void RepeatAsLast(List& list, int position) {
  // The value is copied before the list grows, so that Append does not receive a reference into
  // the list it changes.
  const auto value = list[position];
  list.Append(value);
}

}  // namespace

// Computes solutions from the given nuplet, or from one the tool makes, and starts the rib with
// the best of them. False means that no list held a usable start or that something needed was
// absent. With startOnly, solutions that do not start at the tool's initial contacts are dropped.
bool VyrTopRib::MakeAndAddNuplets(int direction, VyrTopRibTool* tool, VyrTopRibSupport** supports, int nbSupports,
                                  VyrTopRibGeoNuplet* solution, VyrTopRibNuplet* nuplet, bool reorder,
                                  VyrEdge* edgeOfConfusion, bool startOnly) {
  if (VyrIsMissing({tool})) return false;
  // Owns only a nuplet made here; one passed in stays with the caller.
  std::unique_ptr<VyrTopRibNuplet> made;
  if (!nuplet) {
    made.reset(tool->CreateNuplet(supports, nbSupports));
    nuplet = made.get();
    if (VyrIsMissing({nuplet})) return false;
    nuplet->SetTool(tool);
  }
  if (solution) nuplet->SetGeoNuplet(solution);
  const VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  if (VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R22SP1) && nuplet->GetAsRlmNuplet()) {
    SetDataForRlmRib(nuplet);
  }

  // Declared after made and so destroyed before it: the lists are cleaned while the nuplet they
  // were computed from still exists.
  NewSolutions solutions;
  VyrArrayOfNupletsLists& lists = solutions.lists;
  // From here on each exit of the method, by return or by exception, leaves the cleaning to
  // solutions.
  nuplet->ComputeNuplets(direction, lists, nullptr);
  if (lists.GetNbLists() == 0) return false;
  if (reorder) MoveConfusedToEnd(lists);

  const double angleTolerance = GetCreationBody()->GetTolerance().GetAngularTolerance();
  Branch best;
  for (int i = 1; i <= lists.GetNbLists(); ++i) {
    VyrListPtrVyrTopRibNuplet& list = lists.GetList(i);
    Branch branch;
    for (int k = 1; k <= list.Size(); ++k) {
      if (VyrIsMissing({list[k]})) return false;
      // Unusable nuplets at the front are skipped, but the first one after a usable nuplet ends
      // the run. If nuplets 2, 3 and 5 of five pass, the branch covers positions 2 to 3. The run
      // also ends when AddNextNupletInConfusion returns false.
      if (!list[k]->IsSolOk(*nuplet, false, VyrTopRibPropagationNormal)) {
        if (branch.first) break;
        continue;
      }
      list[k]->SetSolType(nuplet);
      if (!branch.first) branch.first = list[k], branch.firstPosition = k;
      branch.last = list[k], branch.lastPosition = k;
      if (!AddNextNupletInConfusion(nuplet, list)) break;
    }
    if (!branch.first) continue;
    branch.list = i;
    branch.angle = GetAngleBetweenSupports(*branch.first, direction);
    const VyrSupContact* const initialContacts = tool->GetInitContact();
    if (!initialContacts) throw QuillonInternalError(QuillonFault::BadState);
    // Debugging shows where the others start, too.
    const bool looksAtStart = startOnly || GetTopRibDebug(6);
    // With startOnly unset, StartsAt is called merely for what it displays, and its answer does
    // not drop the branch.
    if (looksAtStart && !StartsAt(*branch.first, direction, initialContacts) && startOnly) continue;
    // The first usable branch becomes the best without a comparison, so Compare can rely on both
    // branches having nuplets.
    if (!best.list) {
      best = branch;
      continue;
    }
    Verdict verdict = Compare(*tool, branch, best, direction, edgeOfConfusion, configuration, angleTolerance);
    if (verdict == Verdict::kTake && i == lists.GetNbLists() &&
        VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_Relim_SpecSurSurWithInits)) {
      const int score = SelectBestNuplet(best.first, branch.first, tool->GetInitContact());
      if (score != 1 && score != 2) throw QuillonInternalError(QuillonFault::Inconsistent);
      if (score == 2) verdict = Verdict::kKeep;
    }
    if (verdict != Verdict::kKeep) best = branch;
  }
  if (!best.list) return false;

  SetList(lists.GetList(best.list), best.firstPosition, best.lastPosition, direction);
  // Emptied only after SetList has been given the run, and before solutions is destroyed;
  // otherwise the destructor would clean nuplets that the rib now uses.
  lists.GetList(best.list).RemoveAll();
  SetLastSolNuplet(direction, lists, true);
  return true;
}

// Adds 1 when the second solution leaves a free edge and 2 when the first does. A result of 1 or 2
// is thus the number of the solution that leaves none, while 0 and 3 mean no decision. The
// question is asked only when the first two supports of the first solution roll on a common
// geometry; otherwise the result is 0.
int VyrTopRib::SelectBestNuplet(VyrTopRibNuplet* first, VyrTopRibNuplet* second, VyrSupContact* initialContacts) {
  if (VyrIsMissing({first, second})) return 1;
  if (!initialContacts) return 0;
  if (first->GetDimension() < 2 || !RollOnCommonGeometry(*first->GetSupp(1), *first->GetSupp(2))) return 0;
  const int nbContacts = first->GetDimension();
  return (LeavesFreeEdge(*second, initialContacts, nbContacts) ? 1 : 0) +
         (LeavesFreeEdge(*first, initialContacts, nbContacts) ? 2 : 0);
}

// Fills four tables that run in parallel, one entry for each list that can be inserted. When a
// choice among several was made, it is repeated as the last entry. True does not promise a
// candidate: if no list fits, the tables gain nothing and the result is still true.
bool VyrTopRib::GetBestNupletListForInsertion(int direction, VyrTopRibPropagation propagation, int endIndex,
                                              VyrTopRibNuplet* end, VyrArrayOfNupletsLists& lists,
                                              VyrRawCollint& locations, VyrRawCollint& positions,
                                              VyrRawCollint& listIndexes,
                                              VyrListPtrVyrTopRibNupletConnexion& connexions) {
  const VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  for (int i = 1; i <= lists.GetNbLists(); ++i) {
    VyrTopRibNuplet* previous = end;
    if (VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R17SP3) && end->IsSortOfBlendNuplet()) {
      previous = GetNuplet(endIndex);
    }
    int location = 0, position = 0;
    VyrTopRibNupletConnexion* connexion = nullptr;
    CheckNupletForInsertion(propagation, *previous, lists.GetList(i), endIndex, direction, location, position,
                            connexion);
    // Owns the connexion until it enters the table, so both skips below delete it.
    std::unique_ptr<VyrTopRibNupletConnexion> owned(connexion);
    if (location == 0) continue;
    if (VyrIsAtLevel(configuration, VyrKroVersionLevel_ReflectLine_Concatenation_Improvement) &&
        CheckConnectionOverInvertedNuplets(direction, propagation, end, endIndex, lists, i - 1, position)) {
      continue;
    }
    locations.Append(location);
    positions.Append(position);
    // Stored from 0, unlike positions; readers add 1 before they call GetList.
    listIndexes.Append(i - 1);
    connexions.Append(owned.release());
  }

  const int count = locations.Size();
  if (count > 1 && multiSolutionSelection_ &&
      (GetCheckOption() > 1 || VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_UnstableMultipleSolutions))) {
    const int chosen = SelectBestNupletList(direction, lists, count, listIndexes, positions, locations);
    if (!chosen) {
      // The table holds plain pointers, so they are deleted here before it is emptied.
      for (VyrTopRibNupletConnexion* connexion : connexions) delete connexion;
      VyrKroActivateDebug* const debug = GetTopRibDebug(1);
      for (int i = 1; debug && i <= count; ++i) {
        VyrTopRibNuplet* const candidate = lists.GetList(listIndexes[i] + 1)[positions[i]];
        if (candidate) candidate->ShowTrack(GetFactory(), debug, nullptr, nullptr);
        debug->CheckPoint("MultiSol");
      }
      unsigned char owned = 0, unused = 0;
      // The lists may be the very object the rib keeps as its last solutions. The addresses are
      // compared so that those are not cleaned from here.
      if (&lists != &GetLastSolNuplet(direction, owned, unused)) {
        lists.CleanNuplets(0, false);
        lists.Clean(true, 0);
      }
      locations.RemoveAll(), positions.RemoveAll(), listIndexes.RemoveAll(), connexions.RemoveAll();
      return false;
    }
    // The choice goes to the end of all four tables, which keeps them parallel. Locations 3 and -3
    // with candidate 1 chosen become 3, -3, 3.
    RepeatAsLast(locations, chosen);
    RepeatAsLast(positions, chosen);
    RepeatAsLast(listIndexes, chosen);
    RepeatAsLast(connexions, chosen);
    // The connexion now stands at the end. Clearing its old place leaves one entry that holds the
    // pointer, so it cannot be deleted twice.
    connexions[chosen] = nullptr;
  }

  // Where only the backward contacts of a nuplet inside a list pass through cells, the kind of rib may turn the list.
  const int last = locations.Size();
  if (VyrIsAtLevel(configuration, VyrKroVersionLevel_Corner_NupletRelimitedByGeometryFix) && lists.GetNbLists() == 1 &&
      last > 0 && locations[last] > 0 && positions[last] != 1) {
    VyrTopRibNuplet& nuplet = *lists.GetList(1)[positions[last]];
    const VyrCell* forward = nullptr;
    const VyrCell* backward = nullptr;
    for (int s = 1; s <= nuplet.GetDimension() && !forward; ++s) {
      forward = GetContact(nuplet, direction, s, propagation).GetLinkCell();
      backward = GetContact(nuplet, -direction, s, propagation).GetLinkCell();
    }
    if (!forward && backward && RearrangeNupletsInsideList(lists.GetList(1), direction, positions[last])) {
      // With a single list there is at most one candidate, so one entry replaces the whole table
      // and still matches the others.
      positions = {1};
      SetNeedToRearrange(true);
    }
  }
  return true;
}

// Returns the number of the chosen candidate, counted from 1, or 0 when nothing singles one out.
// Each criterion counts only if exactly one candidate meets it; one met by several or by none
// passes the decision on to the next.
int VyrTopRib::SelectBestNupletList(int direction, VyrArrayOfNupletsLists& lists, int nbCandidates,
                                    VyrRawCollint& listIndexes, VyrRawCollint& positions, VyrRawCollint& locations) {
  const VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const Candidates candidates{lists, listIndexes, positions};
  for (int i = 1; i <= nbCandidates; ++i) {
    if (candidates.Get(i)) continue;
    VyrKronull();
    return 0;
  }
  if (nbCandidates >= 2) {
    const VyrGeoFactory* const factory = GetFactory();
    if (VyrIsMissing({factory})) return 0;
    const double resolution = factory->GetResolution();
    OnlyOne marks[7];  // in the order of their weight
    for (int i = 1; i <= nbCandidates; ++i) {
      VyrTopRibNuplet* const candidate = candidates.Get(i);
      // A negative location is a criterion of its own in mark 0, so the sign is removed to get the
      // index of the rib's nuplet.
      VyrTopRibNuplet* const own = GetNuplet(std::abs(locations[i]));
      const auto meet = [&](int mark, const auto& test) {
        // Once two candidates have met a test it can no longer decide, and it is not run for the
        // others.
        if (marks[mark].found != -1 && test()) marks[mark].Meet(i);
      };
      meet(0, [&] { return locations[i] < 0; });
      meet(1, [&] { return CheckIfNupletReachedExit(candidate, direction) != 0; });
      meet(2, [&] { return !CheckReturnBack(own, direction, candidate); });
      meet(3, [&] { return !CheckIfNupletReturnedBack(own, direction, candidate); });
      meet(4, [&] { return !CheckIfNupletReturnedOnInitial(candidate); });
      meet(5, [&] { return !candidate->IsDegenerate(resolution, 0); });
      meet(6, [&] { return !CheckIfNupletWasIsotopologicallyInvalid(own, direction, candidate); });
    }
    // The order of marks is the order of precedence. If locations are 2, -3 and -4, mark 0 is met
    // twice and drops out; if only candidate 3 has reached an exit, mark 1 then returns 3.
    for (const OnlyOne& mark : marks) {
      if (mark.found > 0) return mark.found;
    }
  }

  if (nbCandidates == 2 && VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_Relim_SpecSurSurWithInits)) {
    VyrTopRibNuplet* const first = candidates.Get(1);
    const int score = SelectBestNuplet(first, candidates.Get(2), first->GetTool()->GetInitContact());
    // Scores 1 and 2 coincide with the candidate numbers because the candidates are passed in that
    // order. 0 and 3 leave the choice to the tests below.
    if (score == 1 || score == 2) return score;
  }
  OnlyOne starting;
  for (int i = 1; i <= nbCandidates; ++i) {
    if (CheckIfNupletStartsFromInit(candidates.Get(i), direction)) starting.Meet(i);
  }
  if (starting.found > 0) return starting.found;
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R18SP3)) return 0;
  OnlyOne between;
  for (int i = 1; i <= nbCandidates; ++i) {
    if (CheckIfNupletBetweenInitExit(candidates.Get(i))) between.Meet(i);
  }
  return between.found > 0 ? between.found : 0;
}

// Handles a neighbour that is narrow but not fully collapsed: its track on the outer support is
// replaced by a vertex. Returns the index of the altered neighbour, or 0 with the rib unchanged.
int VyrTopRib::AttemptSemiDegenNuplet(int direction, int index) {
  VyrTopRibNuplet& nuplet = *GetNuplet(index);
  if (!(nuplet.GetGlobalSolType() & VyrTopRibSupport::kInside)) return 0;
  int next = direction == 1 ? index + 1 : index - 1;
  // In a closed rib running from 1 to 5, direction -1 from index 1 gives 0, which wraps to 5. In
  // another rib, a nuplet beyond the rib's bounds may still be used as long as it is stored.
  if (direction == 1 ? next > endOfRib_ : next < startOfRib_) {
    if (ribType_ == kClosed) {
      next = direction == 1 ? startOfRib_ : endOfRib_;
    } else if (next < 1 || next > GetSize()) {
      return 0;
    }
  }

  // One support holds the solution, the other one lies outside it.
  VyrTopRibNuplet& neighbour = *GetNuplet(next);
  VyrTopRibTool& tool = *neighbour.GetTool();
  int inner = 0, outer = 0;
  for (int k = 1; k <= tool.GetNbRollingSupp(); ++k) {
    const int support = tool.GetPosRolling(k);
    const int type = neighbour.GetSupp(support)->GetSolType();
    if (type & VyrTopRibSupport::kInside) {
      inner = support;
    } else if (type & VyrTopRibSupport::kOutside) {
      outer = support;
    }
  }
  if (!inner || !outer) return 0;
  VyrCell* const link = nuplet.GetLinkCell(direction, outer);
  double gap = 0;
  const double resolution = GetFactory()->GetResolution();
  // The gap of the current nuplet serves as the tolerance for the neighbour's degeneracy. A gap
  // below the resolution leaves nothing to bridge.
  if (!link || !nuplet.GetGapMax(direction, gap) || gap < resolution || !neighbour.IsDegenerate(gap, 0)) return 0;
  VyrMathPoint onOuter, onInner;
  VyrMathVector normal;
  neighbour.EvalOnNuplet(direction, outer, 1, onOuter, normal, nullptr, nullptr);
  neighbour.EvalOnNuplet(direction, inner, 1, onInner, normal, nullptr, nullptr);
  // If the two sides already coincide at the far end, the neighbour is left as it is.
  if (onOuter.DistanceTo(onInner) < resolution) return 0;

  VyrVertex* const vertex = nuplet.GetEndVertex(direction, outer);
  neighbour.SwapTrack(outer, vertex, nullptr, false);
  neighbour.SetSolType(VyrTopRibSupport::kConfused | VyrTopRibSupport::kOnBorder, outer);
  // The outer track is now a single point, so both ends must get the same vertex and the same link
  // cell; changing one side only would leave the contacts contradicting the track.
  for (const int side : {-direction, direction}) {
    neighbour.SetContactType(side, VyrSupContact::kOnLink, outer);
    neighbour.SetLinkCell(side, link, outer);
    neighbour.SwapEndVertex(vertex, outer, side);
  }
  // Follows once track, type and contacts are all changed, so that the location is updated from
  // the final state.
  UpdateLocation(direction, next);
  return next;
}
