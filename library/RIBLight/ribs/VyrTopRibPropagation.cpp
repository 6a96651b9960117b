// A rib follows a solution over a shell: a section, the track of a rolling ball, a parallel. It is a chain of nuplets,
// and it grows here from its initial ones, step by step and in both directions, until it meets itself or an exit, or
// nothing leads on. In each step
// - the contacts of the last nuplet tell what it has reached, and so which cells come next (VyrTopRibCandidates.cpp);
// - their combinations are tried in turn: each is solved, and the solution is cut into nuplets by the borders of its
//   cells (nuplet_cuts/VyrTopRibNupletCompute.cpp);
// - the first that goes on from the rib is inserted and joined to it (RibInsertion.cpp, junctions/RibConnection.cpp).
// Words: a support is one of the shells that the solution touches, or the cell of it on which a nuplet lies; a track is
// the edge or vertex that the nuplet leaves there; a contact is an end of a track with the cells that meet there.
// Directions are 1, towards the end of the rib, and -1, towards its start.

#include <algorithm>
#include <memory>

#include "RibDebugDisplay.h"
#include "RibValidity.h"
#include "VyrAs.h"
#include "VyrBoxedBlendUtilities.h"
#include "VyrCurve.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsBetweenLevels.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrSurface.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibNupletConnexion.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

constexpr int kMostStepsWithoutGrowth = 16;
constexpr int kMostRepeatedEnds = 2048;  // beyond the length of the rib
constexpr int kLongestRun = 1024;
constexpr int kMostRepeats = 64;

[[noreturn]] void ThrowInfiniteLoop() {
  throw VyrTopOpInError("TopOpInRibbon_InternalErrorForInfiniteLoop_ERR_6135");
}

// From this level on the search for candidates ends at one that is equivalent to the support already left. Some
// service packs before it have the change as well.
bool EndsAtEquivalentCandidate(VyrSoftwareConfiguration* configuration) {
  return VyrIsAtLevel(configuration, VyrKroVersionLevel_LoopTerminateOnCandidateSupportEquivalence) ||
         VyrIsBetweenLevels(configuration, VyrKroVersionLevel_KroR25SP4HF5, VyrKroVersionLevel_KroR25SP4HF10) ||
         VyrIsBetweenLevels(configuration, VyrKroVersionLevel_KroR25SP6HF1, VyrKroVersionLevel_KroR25SP6HF10) ||
         VyrIsBetweenLevels(configuration, VyrKroVersionLevel_KroR26SP4HF1, VyrKroVersionLevel_KroR26SP6HF10);
}

// A coarse propagation has come far enough: the nuplet is out of its supports, or touches a cell beyond them.
bool EndsCoarsePropagation(VyrTopRibNuplet& nuplet, int direction, VyrSoftwareConfiguration* configuration) {
  const int count = nuplet.GetDimension();
  int nbOut = 0;
  bool isLinked = false;
  for (int i = 1; i <= count; ++i) {
    if (nuplet.GetSupp(i)->GetSolType() & VyrTopRibSupport::kOutside) ++nbOut;
    VyrSupContact contact;
    nuplet.GetSupContact(direction, VyrTopRibPropagationCoarse, i, &contact);
    if (contact.GetLinkCell()) isLinked = true;
  }
  return isLinked || nbOut == count ||
         (nbOut == 2 && count == 3 && VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_PropagCoarseForBSDraft) &&
          nuplet.CastInBothSidesDraftNuplet());
}

// Solution types of a nuplet against the parting, over some supports.
int GetPartingTypes(const VyrTopRibNuplet& nuplet, int nbSupports, const int* supports) {
  if (nbSupports < 1) return VyrTopRibSupport::kNoPartingType;
  int types = 0;
  for (int i = 0; i < nbSupports; ++i) {
    const int type = nuplet.GetTypeVsParting(supports ? supports[i] : i + 1);
    types |= type == VyrTopRibSupport::kNoPartingType ? VyrTopRibSupport::kInside : type;
  }
  return types;
}

// Solutions that were prepared ahead may run the other way: this one starts at the end of the nuplet before it, on
// most supports.
bool IsReversed(VyrTopRibNuplet& previous, VyrTopRibNuplet& first, int direction) {
  int nbReversed = 0, nbForward = 0;
  for (int i = 1; i <= previous.GetDimension(); ++i) {
    VyrMathPoint end, ends[2];
    VyrMathVector normal;
    if (!previous.EvalOnNuplet(direction, i, 1, end, normal, nullptr, nullptr) ||
        !first.EvalOnNuplet(-1, i, 1, ends[0], normal, nullptr, nullptr) ||
        !first.EvalOnNuplet(1, i, 1, ends[1], normal, nullptr, nullptr)) {
      continue;
    }
    ++(end.DistanceTo(ends[1]) <= end.DistanceTo(ends[0]) ? nbReversed : nbForward);
  }
  if (nbReversed == nbForward) {
    VyrKroOutput::GetOut() << (nbReversed ? "Ambiguous" : "Bad") << "  NupletFromSolNupletList\n";
  }
  return nbReversed > nbForward;
}

// As a topological operator tells positions on a face.
constexpr int kPlaceInside = -1, kPlaceOnBorder = 0;

// Whether the middles of all tracks on faces lie there: inside, or not farther out than a place on the border. With a
// direction places close to that end are asked instead.
bool LiesOnFaces(VyrTopRibNuplet& nuplet, int position, int direction = 0) {
  VyrTopologicalOperator& op = nuplet.GetMacroTool()->GetTopologicalOperator();
  const double resolution = nuplet.GetFactory()->GetResolution();
  for (int s = 1; s <= nuplet.GetDimension(); ++s) {
    auto* const face = VyrAs<VyrFace>(nuplet.GetSupp(s)->GetSuppCell());
    int sense = 1;
    const auto* const track = VyrAs<VyrEdge>(nuplet.GetTrack(s, &sense));
    if (!face && position == kPlaceOnBorder) continue;
    if (!face || !track) return false;
    VyrCrvParam place;
    VyrSurParam at;
    place.SetParam(0.5 + 0.45 * sense * direction, track->GetLimits());
    if (!face->GetSurface()->GetParam(track->GetCurve()->EvalPoint(place), at) ||
        op.CalculatePosition(face, at, nullptr, nullptr, &resolution) > position) {
      return false;
    }
  }
  return true;
}

// Nothing leads on from the pieces up to the index: the rib ends with the last one that runs inside, or goes on its own
// way right along a border; 0 for none. Pieces within the gap of a border count as lying on it, but their tracks may
// still run through the faces, or come back there. A rib that runs right along a border ends with its solution.
int IncludeInnerPieces(VyrTopRib& rib, int direction, int index) {
  int last = index;
  const int end = rib.GetEndNupletIndex(direction);
  const VyrTopRibNuplet& own = *rib.GetNuplet(end);
  const bool isNewest = VyrIsAtLevel(rib.GetSoftwareConfiguration(), VyrNewestKroLevel);
  const bool isAlongBorder = own.GetSolType(0, nullptr) & VyrTopRibSupport::kConfused;
  const auto belongs = [&](VyrTopRibNuplet& piece) {
    const bool goesOn = isNewest && piece.ReadGeoNuplet() == own.ReadGeoNuplet();
    return (goesOn && (isAlongBorder || LiesOnFaces(piece, kPlaceOnBorder))) || LiesOnFaces(piece, kPlaceInside) ||
           (goesOn && LiesOnFaces(piece, kPlaceInside, direction));
  };
  while (last * direction > end * direction && !belongs(*rib.GetNuplet(last))) last -= direction;
  if (last * direction <= end * direction) return 0;
  for (int i = end; i != last; i += direction) rib.GetNuplet(i + direction)->SetSolType(rib.GetNuplet(i));
  rib.SetEndOfRib(last, direction);
  return last;
}

bool IsEndOfExit(const VyrTopRibMacroTool& macroTool, const VyrVertex* vertex) {
  for (int i = 1; i <= macroTool.GetNbExitContact(); ++i) {
    const VyrSupContact* const contact = macroTool.GetExitContact(i);
    if (contact && vertex && contact->GetEndVertex() == vertex) return true;
  }
  return false;
}

}  // namespace

// One step from the end of a rib: solutions are computed on the next supports, combination after combination, until one
// of them goes on from the rib; its nuplets are inserted, and the other solutions are kept for the next step.
struct VyrTopRib::GrowthStep {
  GrowthStep(VyrTopRib& grownRib, int way, VyrTopRibPropagation mode, int endIndex)
      : rib(grownRib),
        direction(way),
        propagation(mode),
        end(endIndex),
        configuration(grownRib.GetSoftwareConfiguration()),
        endsAtEquivalent(EndsAtEquivalentCandidate(configuration)),
        debug(GetTopRibDebug(17)) {}
  ~GrowthStep() { Forget(); }

  // The index that the step which grew the rib gives, 0 for none; nothing when it had to give up.
  std::optional<int> Run() {
    unsigned char goOn = true, retryDone = false;
    while (goOn || retry) {
      endNuplet = rib.GetNuplet(end);
      candidates = rib.GetSupportCandidates(direction, propagation, endNuplet, false);
      if (VyrIsMissing({candidates})) return std::nullopt;
      if (debug) candidates->Show(debug, rib.GetCreationBody());
      if (!FindSolution()) return std::nullopt;
      const bool isRefused = solved && !result && !Insert();
      attempt.reset();
      Forget();
      if (isRefused) continue;
      if (!result && rib.macroTool_->GetDefaultTypeSol() != VyrTopRibSupport::kOnBorder) {
        rib.GetNewNupletsInsideRibbon(direction, endNuplet, end, result, retry, retryDone, goOn, false);
      } else {
        goOn = false;
      }
    }
    return result;
  }

private:
  // False when the whole step must end. Otherwise `solved` tells whether there is a result or a choice.
  bool FindSolution() {
    solved = false;
    unsigned char owned = false, unused = false;
    VyrArrayOfNupletsLists& kept = rib.GetLastSolNuplet(direction, owned, unused);
    bool found = NextCombination();
    while (!solved && (found || retry)) {
      lists = retry ? &kept : &solutions;
      if (!retry) {
        if (!MakeAttempt()) return false;
        if (result) return solved = true;
        ComputeSolutions();
      }
      if (!Choose(retry ? endNuplet : attempt.get())) return false;
      if (!solved) found = NextAfterFailure();
    }
    return true;
  }

  bool NextCombination() { return rib.GetNextValidCandidate(candidates, endNuplet->GetDimension(), supports); }

  // A nuplet without solution on the combination. Where the rib already holds its solution, the end moves there.
  bool MakeAttempt() {
    const int count = endNuplet->GetDimension();
    VyrTopRibTool* const tool = rib.macroTool_->GetTool(supports, count);
    if (attempt && attempt->GetTool() != tool) attempt.reset();
    if (VyrIsMissing({tool})) return false;
    tool->SetPrevNuplet(endNuplet);
    if (!attempt) {
      attempt.reset(tool->CreateNuplet(supports, count));
      if (VyrIsMissing({attempt.get()})) return false;
    } else {
      for (int i = 1; i <= count; ++i) {
        if (supports[i - 1]) attempt->SetSupport(i, *supports[i - 1]);
      }
    }
    attempt->SetTool(tool);
    const bool keepsMode =
        VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_PropagCoarseEnhancement_OutsideNeutralDraft);
    result = rib.AddSolIfFound(direction, end, attempt.get(), keepsMode ? propagation : VyrTopRibPropagationNormal);
    if (!result) {
      result = rib.ReUseLastGeoNupletForExtrapolation(direction, end, attempt.get(), VyrTopRibPropagationNormal);
    }
    return true;
  }

  void ComputeSolutions() {
    if (IsMultiFaceNotchActivated(configuration)) {
      for (int i = 1; i <= endNuplet->GetDimension(); ++i) {
        const bool isOut = rib.TrackIsBeingOutPropagated(direction, rib.GetEndNupletIndex(direction), i);
        attempt->GetTool()->SetInitContactIsOut(i, isOut);
      }
    }
    if (VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R20SP5)) rib.SetCandidateOwnerRib(attempt.get());
    Forget();
    precomputed = GetMultiProcEnv() == 2 && rib.TryUsePreComputedNupletsList(attempt.get(), supports, solutions) != 0;
    if (!precomputed) attempt->ComputeNuplets(direction, solutions, nullptr);
  }

  // The solution that goes on best from the rib. False when no list can be used.
  bool Choose(VyrTopRibNuplet* nuplet) {
    VyrRawCollint ribIndexes, positions, listIndexes;
    VyrListPtrVyrTopRibNupletConnexion connexions;
    if (!rib.GetBestNupletListForInsertion(direction, propagation, end, nuplet, *lists, ribIndexes, positions,
                                           listIndexes, connexions)) {
      if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_Relim_R23SP3))
        throw QuillonInternalError(QuillonFault::NoSolutionList);
      return false;
    }
    const int last = ribIndexes.Size();
    if (ribIndexes[last] > 0) {
      solved = true;
      connexion.reset(std::exchange(connexions[last], nullptr));
      ribIndex = ribIndexes[last];
      position = positions[last];
      listIndex = listIndexes[last] + 1;
    }
    for (const VyrTopRibNupletConnexion* const other : connexions) delete other;
    if (!solved) return true;

    VyrListPtrVyrTopRibNuplet& list = lists->GetList(listIndex);
    VyrTopRibNuplet* const first = list[position];
    if (VyrIsMissing({first})) return false;
    first->SetSolType(nuplet);
    if (precomputed && lists == &solutions && IsReversed(*endNuplet, *first, direction)) {
      list.Reverse();
      position = list.Locate(first);
    }
    return true;
  }

  bool NextAfterFailure() {
    retry = false;
    bool found = NextCombination();
    if (!endsAtEquivalent) Forget();
    if (!found && (rib.FindOtherCandidates(direction, propagation, end) ||
                   rib.FindMoreCandidates(direction, propagation, end, lists))) {
      if (debug) candidates->Show(debug, rib.GetCreationBody());
      found = NextCombination();
      if (endsAtEquivalent && found && lists->IsEmpty() && endNuplet->GetDimension() == 1) {
        found = !endNuplet->GetSupp(1)->IsEquivalentTo(supports[0], false);
      }
    }
    Forget();
    return found;
  }

  // False when the nuplet must not come into the rib; another combination is tried then.
  bool Insert() {
    VyrListPtrVyrTopRibNuplet& list = lists->GetList(listIndex);
    int last = rib.GetLastToAddInRib(position, list, direction, ribIndex, precomputed);
    const bool hasSeveral = last > position;
    VyrTopRibNuplet* const first = list[position];
    if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_ReflectLine_Junction) ||
        !rib.JunctionReached(first, rib.startOfRib_, rib.endOfRib_)) {
      if (!first->IsValidForInsertion(direction)) {
        rib.PropagateValidityStatus(-direction, *first, ribIndex);
        retry = false;
        return false;
      }
      const GivenConnexion given{rib, connexion.release()};
      result = rib.InsertAt(ribIndex, direction, given.connexion, list, position, last, false, nullptr);
    }
    if (hasSeveral) rib.CheckContinuityInListOfNuplet(direction, result);
    if (hasSeveral) PassTouchedBorders();
    KeepOtherSolutions(list);
    retry = false;
    return true;
  }

  // A track that only touches the border of its face goes on there, whatever else begins at that place. So does one
  // that has come in through a gap: pieces within it count as lying on the border.
  void PassTouchedBorders() {
    const auto isInside = [](const VyrTopRibNuplet& nuplet, int types) {
      for (int s = 1; s <= nuplet.GetDimension(); ++s) {
        const int type = nuplet.GetSolTypeOnSupport(s);
        if (!type || type & ~types) return false;
      }
      return true;
    };
    constexpr int kInside = VyrTopRibSupport::kInside;
    constexpr int kInGap = kInside | VyrTopRibSupport::kConfused | VyrTopRibSupport::kOnBorder;
    int last = rib.GetEndNupletIndex(direction);
    for (int i = last; i + direction >= 1 && i + direction <= rib.GetSize(); i += direction) {
      VyrTopRibNuplet &nuplet = *rib.GetNuplet(i), &next = *rib.GetNuplet(i + direction);
      if (!isInside(nuplet, kInGap) || !isInside(next, kInGap) || nuplet.ReadGeoNuplet() != next.ReadGeoNuplet() ||
          IsEndOfExit(*rib.macroTool_, nuplet.GetEndVertex(direction, 1)) || ReachesStart(nuplet)) {
        return;
      }
      if (!isInside(next, kInside) && !IsWhereSolutionBegins(nuplet)) continue;
      for (; last != i + direction; last += direction) {
        rib.GetNuplet(last + direction)->SetSolType(rib.GetNuplet(last));
        rib.SetEndOfRib(last + direction, direction);
      }
    }
  }

  // A closed solution goes on there; in a gap its beginning would else count as a place on the border.
  bool IsWhereSolutionBegins(VyrTopRibNuplet& nuplet) const {
    VyrTopRibGeoNuplet& solution = *nuplet.GetGeoNuplet();
    const auto* const curve = solution.GetTrackDimension(0) == 1 ? VyrAs<VyrCurve>(solution.GetTrack(0)) : nullptr;
    const VyrVertex* const vertex = nuplet.GetEndVertex(direction, 1);
    if (!curve || !vertex) return false;
    VyrCrvParam limits[2];
    solution.GetParamsForInclusionTest(0, limits[0], limits[1]);
    return std::all_of(std::begin(limits), std::end(limits), [&](const VyrCrvParam& limit) {
      return curve->EvalPoint(limit).DistanceTo(vertex->GetMathPoint()) < rib.GetFactory()->GetResolution();
    });
  }

  // The nuplet ends where the rib began, which may close there.
  bool ReachesStart(const VyrTopRibNuplet& nuplet) const {
    for (int s = 1; s <= nuplet.GetDimension(); ++s) {
      const VyrVertex *const own = nuplet.GetEndVertex(direction, s), *const start = rib.GetEndVertex(-direction, s);
      if (!own || !start ||
          own->GetMathPoint().DistanceTo(start->GetMathPoint()) >= rib.GetFactory()->GetResolution()) {
        return false;
      }
    }
    return true;
  }

  // What was inserted has left the list.
  void KeepOtherSolutions(VyrListPtrVyrTopRibNuplet& list) {
    for (const VyrTopRibNuplet* const nuplet : list) delete nuplet;
    list.RemoveAll();
    if (lists == &solutions) {
      rib.RemoveLastSolNuplet(direction);
      rib.SetLastSolNuplet(direction, solutions, true);
    }
    if (rib.GetNbLastSolNuplets(direction) <= 0) rib.RemoveLastSolNuplet(direction);
  }

  void Forget() {
    solutions.CleanNuplets(0, true);
    solutions.Clean(false, 0);
    connexion.reset();
  }

  // A connexion that is handed to an insertion: unless the rib has taken it, it goes.
  struct GivenConnexion {
    VyrTopRib& rib;
    mutable VyrTopRibNupletConnexion* connexion;
    ~GivenConnexion() {
      if (connexion && !rib.connexionList_.Locate(connexion)) delete connexion;
    }
  };

  VyrTopRib& rib;
  const int direction;
  const VyrTopRibPropagation propagation;
  int end;  // index of the nuplet from which the rib grows; inside the rib it walks towards the end
  VyrSoftwareConfiguration* const configuration;
  const bool endsAtEquivalent;
  VyrKroActivateDebug* const debug;

  VyrTopRibNuplet* endNuplet = nullptr;
  VyrTopRibNupletCand* candidates = nullptr;
  VyrTopRibSupport** supports = nullptr;  // the combination that is tried; the candidates' own
  std::unique_ptr<VyrTopRibNuplet> attempt;
  VyrArrayOfNupletsLists solutions;
  VyrArrayOfNupletsLists* lists = nullptr;  // these, or in a retry what the last step left
  bool precomputed = false;
  unsigned char retry = false;

  bool solved = false;
  int result = 0;
  // The choice: list[position] goes on from the rib at this index.
  int ribIndex = 0, position = 0, listIndex = 0;
  std::unique_ptr<VyrTopRibNupletConnexion> connexion;
};

bool VyrTopRib::ContinueRibbon(int direction, VyrTopRibPropagation propagation) {
  bool hasGrown = false, goOn = true;
  VyrTopRibNuplet *loopStart = nullptr, *loopEnd = nullptr;
  int brokenLoops = 0, loopRepeats = 0, nbWithoutGrowth = 0;
  int count = GetEffectiveNumberOfNuplets();
  while (goOn && HasToPropag(direction) && GetNewNuplets(direction, propagation)) {
    hasGrown = true;
    if (propagation == VyrTopRibPropagationCoarse) {
      goOn = !EndsCoarsePropagation(*GetEndNuplet(direction), direction, GetSoftwareConfiguration());
    } else {
      CheckInfiniteLoop(direction, loopStart, loopEnd, brokenLoops, loopRepeats);
    }
    const int newCount = GetEffectiveNumberOfNuplets();
    nbWithoutGrowth = newCount == count ? nbWithoutGrowth + 1 : 0;
    count = newCount;
    if (nbWithoutGrowth > kMostStepsWithoutGrowth) {
      VyrKroOutput::GetOut() << "VyrTopRib::ContinueRibbon, Severe Error, infinite Propagation detected.\n";
      throw QuillonInternalError(QuillonFault::BadState);
    }
  }
  if (GetCheckOption()) Check();
  return hasGrown;
}

bool VyrTopRib::StepOver(int direction, int count) {
  if (!GetNewNuplets(direction, VyrTopRibPropagationNormal)) return false;
  for (int i = 2; i <= count && GetNewNuplets(direction, VyrTopRibPropagationNormal);) ++i;
  return true;
}

int VyrTopRib::GetNewNuplets(int direction, VyrTopRibPropagation propagation) {
  int end = GetEndNupletIndex(direction);
  if (CheckIfEnded(direction, propagation, end, true, false)) {
    RemoveLastSolNuplet(direction);
    return 0;
  }
  if (propagation == VyrTopRibPropagationCoarse && ExtrapolWithExtraNuplets(direction, false)) {
    end = GetEndNupletIndex(direction);
  }
  if (TryAddConfusedNuplet() && AddConfusedNuplet(direction, propagation)) return GetEndNupletIndex(direction);

  const std::optional<int> grown = GrowthStep(*this, direction, propagation, end).Run();
  if (!grown) return 0;
  int result = *grown;
  if (!result) {
    RemoveLastSolNuplet(direction);
    if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_BlendRibbon_Hermetisation_3)) {
      result = AttemptSemiDegenNuplet(direction, GetEndNupletIndex(direction));
    }
  }
  if (VyrKroActivateDebug* const debug = GetTopRibDebug(17)) {
    for (int i = 1; i <= macroTool_->GetNbSupports(); ++i) ShowRibbon(*debug, *this, i, nullptr);
    const std::string text = result ? "NewNuplet= " + std::to_string(result) : "Pas de NewNuplet";
    VyrKroActivateDebug::CheckPoint(text.c_str());
    if (VyrTopRibNuplet* const nuplet = GetLastNupletInList(direction)) nuplet->CleanDebug();
  }
  return result;
}

int VyrTopRib::AddSolIfFound(int direction, int& index, VyrTopRibNuplet* candidate, VyrTopRibPropagation propagation) {
  int next = index + direction;
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R19SP1) &&
      (direction == 1 ? next > endOfRib_ + 1 : next < startOfRib_ - 1)) {
    return 0;
  }
  if (next < 1 || next > GetSize()) return 0;
  VyrTopRibNuplet* nuplet = GetNuplet(next);
  if (!nuplet->IsSolOk(*candidate, true, propagation)) {
    if (!CanConvertNupletOnLoopExtension(direction, candidate, nuplet, index)) return 0;
    if (!VyrComplementairesFixed(GetSoftwareConfiguration())) return 0;
    next = index + direction;
  }
  SetEndOfRib(next, direction);
  UpdateLocation(direction, next);
  return next;
}

void VyrTopRib::GetNewNupletsInsideRibbon(int direction, VyrTopRibNuplet*& end, int& index, int& result,
                                          unsigned char& retry, unsigned char& retryDone, unsigned char& goOn,
                                          bool force) {
  if (force) return IncludeNextNupletInRibbon(direction, end, index, result, true);
  int first = 0, last = 0;
  GetConfusedPart(direction, index, first, last);
  if (last * direction <= index * direction) {
    const int passed = index;
    IncludeNextNupletInRibbon(direction, end, index, result, false);
    if (!result && !retryDone && GetNbLastSolNupletLists(direction)) {
      retry = retryDone = true;
    } else {
      goOn = false;
      if (!result) result = IncludeInnerPieces(*this, direction, passed);
    }
    return;
  }
  VyrTopRibNuplet* const nuplet = GetNuplet(index);
  if (nuplet->IsSingleTrack() &&
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_ShortExportOnSynchronousStop) &&
      !IsEndOfExit(*macroTool_, nuplet->GetEndVertex(direction, 1)) &&
      IsEndOfExit(*macroTool_, GetNuplet(index + direction)->GetEndVertex(direction, 1))) {
    return IncludeNextNupletInRibbon(direction, end, index, result, true);
  }
  index += direction;
  // What only lies along the border would go on with any solution, also with one outside.
  GetNuplet(index)->SetSolType(GetEndNuplet(direction));
}

void VyrTopRib::IncludeNextNupletInRibbon(int direction, VyrTopRibNuplet*& end, int& index, int& result, bool force) {
  const int next = index + direction;
  if (next < 1 || next > GetSize() || macroTool_->GetDefaultTypeSol() == VyrTopRibSupport::kOnBorder) return;
  end = GetEndNuplet(direction, &index);
  if (!force && end->GetSolType(0, nullptr) & VyrTopRibSupport::kOnBorder) return;
  VyrTopRibNuplet* const nuplet = GetNuplet(next);
  if (!nuplet->IsSolOk(*end, false, VyrTopRibPropagationNormal)) return;
  TransferComplementData(direction, end, nuplet);
  SetEndOfRib(next, direction);
  UpdateLocation(direction, next);
  result = next;
}

int VyrTopRib::GetLastToAddInRib(int position, VyrListPtrVyrTopRibNuplet& list, int direction, int, bool) {
  VyrTopRibNuplet* const first = list[position];
  for (int i = position - 1; i >= 1; --i) {
    VyrTopRibNuplet* nuplet = std::exchange(list[i], nullptr);
    if (!nuplet || !first) continue;
    if (!nuplet->GetTrack(1)) {
      CleanPrevNuplet(nuplet);
      delete std::exchange(nuplet, nullptr);
    }
    first->SetExtraNuplet(-direction, nuplet);
  }
  return list.Size();
}

void VyrTopRib::CheckInfiniteLoop(int direction, VyrTopRibNuplet*& loopStart, VyrTopRibNuplet*& loopEnd,
                                  int& brokenLoops, int& repeats) {
  if (!startOfRib_ || !endOfRib_) return VyrKronull();
  int inner = 0;
  VyrTopRibNuplet* const end = GetLastNupletInList(direction, &inner);
  VyrTopRibNuplet*& watched = loopWatchNuplets_[direction == 1 ? 1 : 0];
  loopRepeatCount_ = watched && watched == end ? loopRepeatCount_ + 1 : 0;
  watched = end;
  if (loopRepeatCount_ > GetEffectiveNumberOfNuplets() + kMostRepeatedEnds) ThrowInfiniteLoop();

  // The run of identical nuplets at the end counts as one place.
  int run = 1;
  for (; nupletList_[inner - direction] && NupletsAreIdentical(inner, inner - direction); inner -= direction) {
    if (++run > kLongestRun) ThrowInfiniteLoop();
  }
  const auto isInRib = [this](int i) { return i >= startOfRib_ && i <= endOfRib_; };

  if (!loopStart) {
    int toSkip = brokenLoops;
    for (int i = inner - direction; isInRib(i); i -= direction) {
      if (!NupletsAreIdentical(inner, i) || toSkip-- > 0) continue;
      repeats = run;
      loopStart = nupletList_[i];
      loopEnd = nupletList_[inner];
      return;
    }
    return;
  }

  const int start = GetNupletIndex(loopStart), stop = GetNupletIndex(loopEnd), before = start - stop + inner;
  if (!isInRib(start) || !isInRib(stop) || !isInRib(inner) || !isInRib(before)) {
    loopStart = nullptr;
    brokenLoops = repeats = 0;
    return;
  }
  bool same = NupletsAreIdentical(inner, before);
  if (same && repeats >= kMostRepeats && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R19SP3)) {
    // A helix comes by the same supports at other places.
    const VyrTopRibNuplet *const old = GetNuplet(before), *const now = GetNuplet(inner);
    for (int i = 1; i <= std::min(old->GetDimension(), now->GetDimension()); ++i) {
      const VyrVertex *const a = old->GetEndVertex(-direction, i), *const b = now->GetEndVertex(-direction, i);
      if (a && b && a != b && a->GetMathPoint().DistanceTo(b->GetMathPoint()) >= GetFactory()->GetResolution()) {
        same = false;
      }
    }
  }
  if (same) {
    repeats += run;
  } else {
    loopStart = nullptr;
    repeats = 0;
    ++brokenLoops;
  }
  if (repeats <= kMostRepeats && brokenLoops <= kMostRepeats) return;
  if (macroTool_->GetPrevisu() == VyrTopOpPrevisualizationFinal) ThrowInfiniteLoop();
  UnsetDirection(-1);
  UnsetDirection(1);
  SetInfiniteLoopFlag(true);
}

// ---- Nuplets with an inner solution

bool VyrTopRib::IsLastIn(int index, int direction, int nbSupports, int* supports) {
  constexpr int kInside = VyrTopRibSupport::kInside, kOutside = VyrTopRibSupport::kOutside;
  if (!(GetNuplet(index)->GetSolType(nbSupports, supports) & kInside)) return false;
  const bool isAtEnd = index == GetEndNupletIndex(direction);
  if (isAtEnd && ribType_ != kClosed) return true;
  const VyrTopRibNuplet* const next = isAtEnd ? GetEndNuplet(-direction) : GetNuplet(index + direction);
  const int type = next->GetSolType(nbSupports, supports), partingTypes = GetPartingTypes(*next, nbSupports, supports);
  if (isAtEnd) return !(type & kInside) || partingTypes & kOutside;
  return (type | partingTypes) & kOutside;
}

int VyrTopRib::GetLastIn(int direction, int* support, VyrRawCollint* excluded, int* from, int* to) {
  const int first = from ? *from : 1, last = to ? *to : GetSize();
  const int step = direction == 1 ? -1 : 1;
  for (int i = direction == 1 ? last : first; i >= first && i <= last; i += step) {
    if (excluded && excluded->Locate(i)) continue;
    const VyrTopRibNuplet* const nuplet = GetNuplet(i);
    const int type = support ? nuplet->GetSolTypeOnSupport(*support) : nuplet->GetSolType(0, nullptr);
    if (type & VyrTopRibSupport::kInside) return i;
  }
  return 0;
}

int VyrTopRib::GetNextIn(int index, int support, int offset) {
  for (int i = index; i > startOfRib_ && i < endOfRib_; ++i) {
    if (GetNuplet(i + offset)->GetSolTypeOnSupport(support) & VyrTopRibSupport::kInside) return i + offset;
  }
  return 0;
}
