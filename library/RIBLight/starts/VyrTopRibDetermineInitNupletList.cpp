/*
 * Finds in each list of nuplets the first unbroken run that can start the rib and gives back its
 * first and last position. A list that closes on itself is first turned, its last nuplet going to
 * the front, so that a run cut by the ends of the list becomes whole. If that pass finds nothing,
 * or the caller asks for it, a second pass looks for runs of confused nuplets and marks them as
 * inside. It writes by list number over what the first pass appended, so firsts and lasts must
 * come in empty.
 */
#include "VyrTopRibDetermineInitNupletList.h"

#include <algorithm>
#include <memory>

#include "NupletTracks.h"
#include "VyrArrayOfNupletsLists.h"
#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrReverseTopology.h"
#include "VyrTopRibCheckContinuity.h"
#include "VyrTopRibConnectNuplet.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibNupletConnexion.h"
#include "VyrTopRibTool.h"
#include "VyrWire.h"

namespace {

// First and last position of a run, 0 for none.
struct Run {
  int first = 0, last = 0;
};

// Stops at the first nuplet that fails after one that passed, so later runs are not seen: with
// positions 2, 3 and 5 wanted, the answer is 2 and 3.
template <class Test>
Run FindFirstRun(const VyrListPtrVyrTopRibNuplet& list, Test isWanted) {
  Run run;
  for (int j = 1; j <= list.Size(); ++j) {
    if (isWanted(*list[j])) {
      if (!run.first) run.first = j;
      run.last = j;
    } else if (run.first) {
      break;
    }
  }
  return run;
}

Run FindInitialRun(const VyrListPtrVyrTopRibNuplet& list) {
  // FindFirstRun dereferences each entry, so a null one has to be caught before it.
  if (list.Locate(nullptr)) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  return FindFirstRun(list, [](const VyrTopRibNuplet& nuplet) {
    return (nuplet.GetSolType(0, nullptr) & VyrTopRibSupport::kInside) != 0;
  });
}

// A vertex or an edge against a face, where the track is confused with its support: the sense of such a nuplet is open.
bool HasOpenSense(const VyrTopRibNuplet& nuplet) {
  // The order of the supports counts: the face must be support 2. A vertex as support 1 counts at
  // each version level, an edge only from the one below on.
  if (nuplet.GetDimension() != 2 || !(nuplet.GetSolType(0, nullptr) & VyrTopRibSupport::kConfused)) return false;
  const int first = nuplet.GetSupp(1)->GetDimension();
  const bool isRecent =
      VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_DegenerateNupletOrientationFix);
  return nuplet.GetSupp(2)->GetDimension() == 2 && (first == 0 || (first == 1 && isRecent));
}

// The list comes back to its own start within one solution.
bool IsToClose(const VyrListPtrVyrTopRibNuplet& list) {
  VyrTopRibNuplet *const first = list[1], *const last = list[list.Size()];
  if (first->GetGeoNuplet() != last->GetGeoNuplet()) return false;
  if (!last->IsSolOk(*first, false, VyrTopRibPropagationNormal)) return false;
  VyrTopRibNupletConnexion* connexion = nullptr;
  const bool isContinuous = VyrTopRibCheckContinuity(nullptr, first, -1, last, 1, connexion, nullptr, false, nullptr);
  delete connexion;
  return isContinuous && !last->IsSingleTrack() && !HasOpenSense(*last);
}

// The wire that a cut leaves in the creation body.
class WorkingWire {
public:
  explicit WorkingWire(VyrBody* body) : body_(body) {}
  WorkingWire(const WorkingWire&) = delete;
  WorkingWire& operator=(const WorkingWire&) = delete;
  ~WorkingWire() {
    if (!wire) return;
    const std::unique_ptr<VyrReverseTopology> reverse(VyrReverseTopology::Create(body_));
    body_->RemoveDomain(wire, 1);
    reverse->Run();
  }
  VyrWire* wire = nullptr;

private:
  VyrBody* body_;
};

// The last nuplet gets tracks and a solution of its own, is joined to the first one and goes before it.
void Close(VyrListPtrVyrTopRibNuplet& list, int lastInitial) {
  const int size = list.Size();
  VyrTopRibNuplet* const last = list[size];
  bool isCut = false;
  for (int s = 1; s <= last->GetDimension(); ++s) {
    if (!last->IsTrackToSplit(-1, s)) continue;
    WorkingWire working(last->GetCreationBody());
    VyrCell *inner = nullptr, *outer = nullptr;
    if (!last->SplitTrackOnSupport(-1, s, inner, outer, working.wire, nullptr, nullptr, nullptr)) continue;
    UpdateTrack(list, size, s, inner, 1);
    if (outer) UpdateTrack(list, size - 1, s, outer, -1);
    last->SwapEndVertex(nullptr, s, -1);
    isCut = true;
  }
  if (isCut) {
    VyrTopRibGeoNuplet* const copy = last->GetTool()->CloneGeoNuplet(last->GetGeoNuplet());
    const bool onlyLast = VyrIsAtLevel(last->GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_NewNotches_Four);
    // For size 6 and a run that ends at 2, this switches 6, 5, 4 and 3, or 6 alone from the
    // version level on.
    for (int j = size; j > (onlyLast ? size - 1 : lastInitial); --j) list[j]->SwitchToNewGeoNuplet(copy);
  }
  int first = 1, end = size;
  VyrTopRibConnectNuplet(list, -1, first, list, 1, end, nullptr);
  list.RemovePosition(size);
  list.Insert(1, last);
}

}  // namespace

void VyrTopRibDetermineInitNupletList(int solutionType, VyrArrayOfNupletsLists* lists, VyrRawCollint* firsts,
                                      VyrRawCollint* lasts, bool useConfused) {
  const int count = lists->GetNbLists();
  bool hasInitial = false;
  for (int i = 1; i <= count; ++i) {
    VyrListPtrVyrTopRibNuplet& list = lists->GetList(i);
    Run run = FindInitialRun(list);
    for (int closings = list.Size() - 1; closings > 0; --closings) {
      if (run.first != 1 || run.last == list.Size() || !IsToClose(list)) break;
      Close(list, run.last);
      run = FindInitialRun(list);
    }
    firsts->Append(run.first);
    lasts->Append(run.last);
    hasInitial = hasInitial || run.first;
  }
  if (!useConfused && hasInitial) return;

  constexpr int kConfused = VyrTopRibSupport::kConfused, kOutside = VyrTopRibSupport::kOutside;
  const auto isConfused = [&](const VyrTopRibNuplet& nuplet) {
    const int type = nuplet.GetSolType(0, nullptr);
    // A nuplet that is both confused and outside passes only if solutionType asks for confused
    // ones.
    return type & kConfused && (solutionType & kConfused || !(type & kOutside));
  };
  for (int i = 1; i <= count; ++i) {
    const VyrListPtrVyrTopRibNuplet& list = lists->GetList(i);
    const Run run = FindFirstRun(list, isConfused);
    // Done even where the positions of the first pass are kept below; a first of 0 skips it.
    for (int j = run.first; j && j <= run.last; ++j) list[j]->UpdateConfusionSolTypes(VyrTopRibSupport::kInside);
    const bool keepsInitial = (*firsts)[i] || (*lasts)[i];
    // A kept run proves that the list has a nuplet, so list[1] can be read.
    if (keepsInitial && VyrIsAtLevel(list[1]->GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_OrderedNuplets)) {
      continue;
    }
    (*firsts)[i] = run.first;
    (*lasts)[i] = run.last;
  }
}
