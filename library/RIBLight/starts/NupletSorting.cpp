/*
 * Groups nuplets, classed as in, out or unknown, into packages around the solutions they hold, and
 * uses the packages to order whole lists. SortInAndOutNuplets walks a range once and calls
 * CutInitIfNecessary wherever a package may end. SortNupletLists runs it on each list, moves lists
 * with several solutions to the back and can split them by package. The remaining functions
 * compute initial solutions, find those that a rib already holds and remove clones. Lists and
 * nuplets are numbered from 1, packages and reported list indices from 0.
 */
#include "NupletSorting.h"

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEnvironment.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrNurbsSurface.h"
#include "VyrRibMultiInitManager.h"
#include "VyrTopRib.h"
#include "VyrTopRibDetermineInitNupletList.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"

// Read once during static initialization, so a later change of the environment variable has no
// effect.
const int VyrFILTraceOn = VyrKroDebugAvailable() ? VyrMathDebug::_integerGetEnv("VyrFilTraces") : 0;

namespace {
using Packages = std::unique_ptr<VyrFilletPaquage[]>;

template <class... Text>
void TraceSorting(const Text&... text) {
  // The arguments are evaluated by the caller even when tracing is off, so they should stay cheap.
  if (VyrFILTraceOn) (VyrKroOutput::GetOut() << ... << text);
}

VyrTopRibNuplet* GetNuplet(const VyrRawCollPV& list, int i) {
  // The collection stores untyped pointers, so the cast holds only if each entry really is a
  // nuplet.
  return static_cast<VyrTopRibNuplet*>(list[i]);
}

bool IsOut(VyrTopRibNuplet& nuplet) {
  return nuplet.GetGlobalSolType() & VyrTopRibSupport::kOutside;
}
// With nonOutIsIn, whatever is not out counts as in, so the unknown branches of PackageBuilder are
// never reached.
bool IsIn(VyrTopRibNuplet& nuplet, bool nonOutIsIn) {
  return (nuplet.GetGlobalSolType() & VyrTopRibSupport::kInside) || (nonOutIsIn && !IsOut(nuplet));
}
bool IsOutOnSomeSupport(const VyrTopRibNuplet& nuplet) {
  for (int i = 1; i <= nuplet.GetDimension(); ++i) {
    if (nuplet.GetSolTypeOnSupport(i) & VyrTopRibSupport::kOutside) return true;
  }
  return false;
}

VyrFilletPaquage StartPackage(int index) {
  VyrFilletPaquage package;
  package.start = package.end = index;
  return package;
}

// Goes through the nuplets once, the last package growing until it is cut.
class PackageBuilder {
public:
  // The three counters refer to the caller's variables and are filled in while Run advances. One
  // array slot per nuplet is enough if the range lies within the list, because Begin opens one
  // package and each Extend cuts at most once.
  PackageBuilder(const VyrRawCollPV& list, int start, int end, int& lastPackage, int& inCount, int& lastInPackage,
                 VyrSoftwareConfiguration* configuration, bool nonOutIsIn, VyrTopRib* rib)
      : list_(list),
        start_(start),
        end_(end),
        last_(lastPackage),
        inCount_(inCount),
        lastInPackage_(lastInPackage),
        configuration_(configuration),
        nonOutIsIn_(nonOutIsIn),
        rib_(rib),
        packages_(std::make_unique<VyrFilletPaquage[]>(list.Size())) {}

  // Returns null at the first missing nuplet, and the counters then keep what had been reached. An
  // empty range gives an array with last_ at -1.
  Packages Run() {
    last_ = lastInPackage_ = -1;
    inCount_ = 0;
    for (int i = start_; i <= end_; ++i) {
      if (VyrIsMissing({GetNuplet(list_, i)})) return nullptr;
      if (i == start_) {
        Begin(i);
      } else {
        Extend(i);
      }
    }
    // Gives the array away, so a builder serves for one run only.
    return std::move(packages_);
  }

private:
  void Begin(int i) {
    VyrTopRibNuplet& nuplet = *GetNuplet(list_, i);
    packages_[++last_] = StartPackage(i);
    if (IsIn(nuplet, nonOutIsIn_)) {
      TakeFirstIn(i);
    } else if (IsOut(nuplet)) {
      TraceSorting(" out ");
    } else {
      TraceSorting(" unknown ");
      // A support of 0 means that none was found; a later unknown nuplet may still supply one.
      support_ = nuplet.GetSupportInOrConfused(nullptr);
      if (support_) packages_[last_].firstUnknownWithSupport = i;
    }
  }

  // The end moves before any cut, so the nuplet at a cut closes one package and opens the next.
  // For in, out, out, in without a rib, nuplet 2 cuts and nuplet 3 extends both packages: package
  // 0 covers 1 to 3, package 1 covers 2 to 4.
  void Extend(int i) {
    VyrTopRibNuplet& nuplet = *GetNuplet(list_, i);
    packages_[last_].end = i;
    if (IsOut(nuplet)) {
      TraceSorting(" out ");
      if (inFound_) return Cut(i, true);
      // Nuplets outside between two packages belong to both.
      if (last_ > 0 && !unknownSeen_) packages_[last_ - 1].end = i;
      return;
    }
    if (IsIn(nuplet, nonOutIsIn_)) {
      // Returns before the test below, so a package is not cut at its first in nuplet.
      if (!inFound_) return TakeFirstIn(i);
      TraceSorting(" in ");
      packages_[last_].lastIn = i;
      ++inCount_;
    } else {
      TraceSorting(" unknown ");
      TakeUnknown(nuplet, i);
    }
    // Being out on one support may end a package too, but not by force. An in nuplet has just
    // become lastIn, so CutInitIfNecessary leaves the package alone; only an unknown nuplet, with
    // a rib to ask, can lead to a cut here.
    if (inFound_ && IsOutOnSomeSupport(nuplet) &&
        VyrIsAtLevel(configuration_, VyrKroVersionLevel_FilletFaceFace_NonConnectedInit)) {
      Cut(i, false);
    }
  }

  // While inFound_ is set, the last package has a valid lastIn, from which MustCut starts.
  // inCount_ counts nuplets, not packages: in, in, out, in gives 3.
  void TakeFirstIn(int i) {
    TraceSorting(" in ");
    packages_[last_].firstIn = packages_[last_].lastIn = i;
    inFound_ = true;
    ++inCount_;
    lastInPackage_ = last_;
  }

  void TakeUnknown(VyrTopRibNuplet& nuplet, int i) {
    // Until the next cut, out nuplets no longer extend the previous package.
    unknownSeen_ = true;
    if (support_) {
      const int other = nuplet.GetSupportInOrConfused(nullptr);
      // Later differing nuplets overwrite this, so the last one remains.
      if (other && other != support_) packages_[last_].otherUnknown = i;
      return;
    }
    unsigned char isConfused = false;
    support_ = nuplet.GetSupportInOrConfused(&isConfused);
    if (!support_) return;
    packages_[last_].firstUnknownWithSupport = i;
    // A confused nuplet fills both fields at once.
    if (isConfused) packages_[last_].otherUnknown = i;
  }

  void Cut(int i, bool forceCut) {
    CutInitIfNecessary(packages_.get(), list_, start_, end_, i, last_, inFound_, unknownSeen_, support_, configuration_,
                       nonOutIsIn_, forceCut, rib_);
  }

  const VyrRawCollPV& list_;
  int start_, end_;
  int &last_, &inCount_, &lastInPackage_;
  VyrSoftwareConfiguration* configuration_;
  bool nonOutIsIn_;
  VyrTopRib* rib_;
  Packages packages_;
  unsigned char inFound_ = false, unknownSeen_ = false;
  int support_ = 0;  // on which an unknown nuplet is in or confused
};
}  // namespace

Packages SortInAndOutNuplets(const VyrListPtrVyrTopRibNuplet& list, int start, int end, int& lastPackage, int& inCount,
                             int& lastInPackage, VyrSoftwareConfiguration* configuration, bool nonOutIsIn,
                             VyrTopRib* rib) {
  // The temporary collection lives until this call ends. That is long enough, as the packages hold
  // positions and no reference to it.
  return SortInAndOutNuplets(VyrRawCollPV(list), start, end, lastPackage, inCount, lastInPackage, configuration,
                             nonOutIsIn, rib);
}

// Packages 0 to lastPackage of the result are filled. lastInPackage is the last one with an in
// nuplet, or -1 if there is none.
Packages SortInAndOutNuplets(const VyrRawCollPV& list, int start, int end, int& lastPackage, int& inCount,
                             int& lastInPackage, VyrSoftwareConfiguration* configuration, bool nonOutIsIn,
                             VyrTopRib* rib) {
  TraceSorting("VyrRibInit::SortListOfNuplets liste des nuplets\n");
  TraceSorting("VyrRibInit::SortListOfNuplets start ", start, "\n");
  TraceSorting("VyrRibInit::SortListOfNuplets end ", end, "\n");
  PackageBuilder builder(list, start, end, lastPackage, inCount, lastInPackage, configuration, nonOutIsIn, rib);
  Packages packages = builder.Run();
  if (packages) TraceSorting("NumberOfPaquages : ", lastPackage, ", NumberOfInPaquages : ", inCount, "\n\n");
  return packages;
}

namespace {
// Whether the rib could go on from a nuplet to something new.
bool CanGoOn(VyrTopRib& rib, int direction, VyrTopRibNuplet& nuplet, VyrSoftwareConfiguration* configuration) {
  VyrTopRibNupletCand* const candidates =
      rib.GetSupportCandidates(direction, VyrTopRibPropagationNormal, &nuplet, false);
  if (!candidates || !candidates->HasCandidate()) return false;
  // Below this level any candidate is enough. From it on, a nuplet for which IsSortOfBlendNuplet
  // holds must also have new candidates.
  return !VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_LongPropagation_Three) ||
         nuplet.HasNewCandidates(direction, VyrTopRibPropagationNormal) || !nuplet.IsSortOfBlendNuplet();
}

// Looks at the last in nuplet before index and the first one after it, and asks whether the rib
// could go on from the former in direction 1 or from the latter in direction -1. With lastIn 1,
// index 2, end 5 and nuplet 4 in, these are nuplets 1 and 4.
bool MustCut(const VyrRawCollPV& list, int lastIn, int index, int end, VyrSoftwareConfiguration* configuration,
             bool nonOutIsIn, VyrTopRib& rib) {
  VyrTopRibNuplet* const before = GetNuplet(list, lastIn);
  int next = index + 1;
  while (next <= end && !(GetNuplet(list, next) && IsIn(*GetNuplet(list, next), nonOutIsIn))) ++next;
  // Without a further in nuplet the search ends at end + 1, which must not be used as a position.
  const bool isNextFound = next <= end;
  const bool goesOn = (before && CanGoOn(rib, 1, *before, configuration)) ||
                      (isNextFound && CanGoOn(rib, -1, *GetNuplet(list, next), configuration));
  // From this level on, a cut needs another solution behind it. Below it, the lack of one is
  // itself a ground to cut, so a last package without a solution can arise.
  return VyrIsAtLevel(configuration, VyrKroVersionLevel_FilletFaceFace_NonConnectedInit) ? isNextFound && goesOn
                                                                                         : !isNextFound || goesOn;
}
}  // namespace

// forceCut decides only when there is no rib or no earlier in nuplet to ask about. Otherwise
// MustCut decides, and even an out nuplet may leave the package open.
void CutInitIfNecessary(VyrFilletPaquage* packages, const VyrRawCollPV& list, int, int end, int index, int& lastPackage,
                        unsigned char& inFound, unsigned char& unknownSeen, int& supportInOrConfused,
                        VyrSoftwareConfiguration* configuration, bool nonOutIsIn, bool forceCut, VyrTopRib* rib) {
  const int lastIn = packages[lastPackage].lastIn;
  const bool isDecided = !rib || lastIn < 0 || lastIn >= index;
  if (isDecided ? !forceCut : !MustCut(list, lastIn, index, end, configuration, nonOutIsIn, *rib)) return;
  inFound = unknownSeen = false;
  // Below this level the support found earlier stays, so unknown nuplets of the next package are
  // compared with it and do not fill firstUnknownWithSupport.
  if (configuration && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_NewInitialisationOfShiftedTracks)) {
    supportInOrConfused = 0;
  }
  packages[++lastPackage] = StartPackage(index);
  TraceSorting(" out ");
}

// ---- Lists

namespace {
// A rib made for the time of a question. Its nuplets stay those of the list.
class BorrowingRib {
public:
  BorrowingRib(VyrTopRibMacroTool* macroTool, const VyrListPtrVyrTopRibNuplet& list) : list_(list) {
    rib_.SetMacroTool(macroTool);
    rib_.SetList(list_, 1, list_.Size(), 1);
  }
  // This body runs before rib_ is destroyed, the last moment to take the nuplets out of it. They
  // live on in the caller's list, so their candidates are dropped here.
  ~BorrowingRib() {
    VyrListPtrVyrTopRibNuplet nuplets;
    rib_.ExtractNuplets(nuplets);
    for (VyrTopRibNuplet* const nuplet : nuplets) {
      if (nuplet) nuplet->DeleteNupletCand(2);
    }
  }
  VyrTopRib* Get() { return &rib_; }

private:
  // Declared before rib_, so it is built first and destroyed last.
  VyrListPtrVyrTopRibNuplet list_;
  VyrTopRib rib_;
};

class ListSorter {
public:
  ListSorter(VyrSoftwareConfiguration* configuration, VyrArrayOfNupletsLists& lists, VyrRawCollint& firstInits,
             VyrRawCollint& lastInits, VyrTopRibMacroTool* macroTool)
      : configuration_(configuration),
        lists_(lists),
        firstInits_(firstInits),
        lastInits_(lastInits),
        macroTool_(macroTool) {}

  // Lists before i are settled in front, those after bound at the back. With 2, 1 and 3 in
  // nuplets, lists 1 and 3 are swapped, then lists 1 and 2, which leaves 1, 3, 2. After a swap i
  // stays, because the list brought in has not been examined yet.
  void Run(bool split) {
    int bound = lists_.GetNbLists();
    for (int i = 1; i <= bound;) {
      VyrListPtrVyrTopRibNuplet& list = lists_.GetList(i);
      int lastPackage = -1, inCount = 0;
      const Packages packages = Sort(list, split, lastPackage, inCount);
      if (inCount <= 1) {
        ++i;
        continue;
      }
      // Lists with several solutions come last.
      if (i != bound) {
        std::swap(list, lists_.GetList(bound));
        std::swap(firstInits_[i], firstInits_[bound]);
        std::swap(lastInits_[i], lastInits_[bound]);
      }
      // The packages hold positions within the list, so they still fit after the swap. Lists
      // appended here lie beyond bound and are not visited.
      if (split) Split(packages.get(), lastPackage, bound);
      --bound;
    }
  }

private:
  // The rib affects where packages are cut but not inCount, so it is made only for splitting.
  Packages Sort(const VyrListPtrVyrTopRibNuplet& list, bool split, int& lastPackage, int& inCount) const {
    int lastInPackage = -1;
    std::unique_ptr<BorrowingRib> rib;
    if (split && macroTool_ && list.Size()) {
      // A null entry is refused before a rib is built on the list.
      if (list.Locate(nullptr)) VyrTopRibObject::ThrowInternalError();
      rib = std::make_unique<BorrowingRib>(macroTool_, list);
    }
    return SortInAndOutNuplets(list, 1, list.Size(), lastPackage, inCount, lastInPackage, configuration_, true,
                               rib ? rib->Get() : nullptr);
  }

  // One list for each package with a solution.
  void Split(const VyrFilletPaquage* packages, int lastPackage, int target) {
    if (!packages) return;
    // A copy, because the first Store overwrites the list at target while later packages are still
    // read.
    const VyrListPtrVyrTopRibNuplet whole = lists_.GetList(target);
    if (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_FilletFaceFace_NonConnectedInit)) {
      --lastPackage;
    }
    bool isFirst = true;
    for (int i = 0; i <= lastPackage; ++i) {
      // Positions start at 1, so 0 marks a package without a solution.
      if (!packages[i].firstIn || !packages[i].lastIn) continue;
      VyrListPtrVyrTopRibNuplet part;
      for (int k = packages[i].start; k <= packages[i].end; ++k) {
        VyrTopRibNuplet* const nuplet = whole[k];
        // Neighbouring packages can share nuplets, but each list needs its own. For packages 1 to
        // 3 and 2 to 4, the first list takes originals 1 to 3, the second clones of 2 and 3 and
        // the original 4.
        part.Append(placed_.AppendIfAbsent(nuplet) ? nuplet : nuplet->Clone());
      }
      if (!isFirst) {
        // The first part reuses the place of the whole list. Later ones go to the end, and the
        // position arrays must grow before Store writes to them.
        lists_.AppendSize(1);
        lists_.AddNextList();
        target = lists_.GetNbLists();
        firstInits_.Size(target);
        lastInits_.Size(target);
      }
      isFirst = false;
      Store(part, target);
    }
  }

  // The search for initial nuplets takes an array of lists, so the part is wrapped in an array of
  // one. The list is read back from there, so that a change made by the search is kept.
  void Store(const VyrListPtrVyrTopRibNuplet& part, int target) {
    VyrArrayOfNupletsLists single;
    single.AppendSize(1);
    single.AddNextList();
    single.GetLastList() = part;
    VyrRawCollint first, last;
    VyrTopRibDetermineInitNupletList(VyrTopRibSupport::kInside, &single, &first, &last, false);
    lists_.GetList(target) = single.GetLastList();
    firstInits_[target] = first[1];
    lastInits_[target] = last[1];
  }

  VyrSoftwareConfiguration* configuration_;
  VyrArrayOfNupletsLists& lists_;
  VyrRawCollint& firstInits_;
  VyrRawCollint& lastInits_;
  VyrTopRibMacroTool* macroTool_;
  // Kept across all lists, so that a nuplet is used once as itself and then only as a clone.
  VyrListPtrVyrTopRibNuplet placed_;
};
}  // namespace

// firstInits and lastInits need an entry for every list, as they are swapped along with the lists.
void SortNupletLists(VyrSoftwareConfiguration* configuration, VyrArrayOfNupletsLists& lists, VyrRawCollint& firstInits,
                     VyrRawCollint& lastInits, bool split, VyrTopRibMacroTool* macroTool) {
  ListSorter(configuration, lists, firstInits, lastInits, macroTool).Run(split);
}

// ---- Initial solutions that a rib holds already

namespace {
class RedundancyTest {
public:
  RedundancyTest(VyrTopRib& rib, VyrListPtrVyrTopRibNuplet* nuplets, bool checkContained, bool checkGeometry)
      : rib_(rib), nuplets_(nuplets), checksRange_(checkContained), checksGeometry_(checkGeometry) {}

  // Every nuplet that matters lies on the rib.
  bool Holds(const VyrListPtrVyrTopRibNuplet& list, int firstInit, int lastInit) {
    // An empty list passes, as does one whose nuplets are all missing or skipped.
    for (int i = 1; i <= list.Size(); ++i) {
      if (VyrIsMissing({list[i]})) continue;
      const bool isNurbs = checksGeometry_ && IsOnNurbs(*list[i]);
      if (IsSkipped(*list[i], i < firstInit || i > lastInit)) continue;
      // Once cleared, this stays off for later nuplets and lists, since one test object serves a
      // whole analysis.
      if (isNurbs && !IsAtLevel(VyrKroVersionLevel_ReflectLineKeepInitialUsefulNuplets)) checksRange_ = false;
      if (!IsOnRib(list[i])) {
        if (VyrKroActivateDebug* const debug = GetTopRibDebug(2)) {
          list[i]->ShowTrack(rib_.GetFactory(), debug, nullptr, &rib_);
        }
        return false;
      }
    }
    return true;
  }

private:
  bool IsAtLevel(int level) const { return VyrIsAtLevel(rib_.GetMacroTool()->GetSoftwareConfiguration(), level); }

  // Judges by support 1 alone, which has to exist.
  static bool IsOnNurbs(const VyrTopRibNuplet& nuplet) {
    const auto* const face = VyrAs<VyrFace>(nuplet.GetSupp(1)->GetSuppCell());
    return face && VyrAs<VyrNurbsSurface>(face->GetSurface());
  }

  bool IsSkipped(const VyrTopRibNuplet& nuplet, bool isNoInit) const {
    const int type = nuplet.GetSolType(0, nullptr);
    // With both positions at -1 every nuplet lies outside them, so only its type decides.
    if ((type & VyrTopRibSupport::kInside) || !isNoInit) return false;
    // Compares the whole type, not one bit, so a nuplet that is outside and something else can
    // still be tested.
    return !checksGeometry_ || type == VyrTopRibSupport::kOutside ||
           !IsAtLevel(VyrKroVersionLevel_ReflectLineUseConfusedNupletForRibbon);
  }

  bool IsOnRib(VyrTopRibNuplet* nuplet) const {
    if (!checksRange_) return rib_.Contains(nuplet, nuplets_, 0, 0, 0, nullptr, false);
    const auto isInRange = [&](int mode) {
      return rib_.Contains(nuplet, nuplets_, mode, rib_.GetStartOfRib(), rib_.GetEndOfRib(), nullptr, false);
    };
    // From this level on the nuplet must be found in both modes; below it, mode 0 is enough.
    return (!IsAtLevel(VyrKroVersionLevel_ReflectLine_Robustness) || isInRange(1)) && isInRange(0);
  }

  VyrTopRib& rib_;
  VyrListPtrVyrTopRibNuplet* nuplets_;
  bool checksRange_, checksGeometry_;
};
}  // namespace

void InitialSolutionAnalysis(VyrTopRib* rib, VyrArrayOfNupletsLists& lists, VyrRawCollint* firstInits,
                             VyrRawCollint* lastInits, VyrRawCollint& redundant, VyrListPtrVyrTopRibNuplet* nuplets,
                             bool checkContained, bool checkGeometry) {
  // RedundancyTest uses the macro tool without a check of its own.
  if (VyrIsMissing({rib}) || VyrIsMissing({rib->GetMacroTool()})) return;
  if (VyrKroActivateDebug* const debug = GetTopRibDebug(2)) rib->ShowTrack(rib->GetFactory(), debug, nullptr);
  RedundancyTest test(*rib, nuplets, checkContained, checkGeometry);
  for (int i = 1; i <= lists.GetNbLists(); ++i) {
    const bool hasInits = firstInits && lastInits;
    if (test.Holds(lists.GetList(i), hasInits ? (*firstInits)[i] : -1, hasInits ? (*lastInits)[i] : -1)) {
      // Only appends, so analysing several ribs into one collection can give duplicates, which the
      // caller has to remove.
      redundant.Append(i - 1);
    }
  }
}

bool CheckAndCleanMultipleInits(VyrRawCollPV& managers, bool checkFlag, bool keepManagers, bool useConfused) {
  bool isGood = true;
  for (void*& entry : managers) {
    auto* const manager = static_cast<VyrRibMultiInitManager*>(entry);
    if (!manager) continue;
    manager->UseConfusedNuplets(useConfused);
    // After the first failure the remaining managers are not checked.
    if (isGood) isGood = manager->CheckAndCleanInits(checkFlag, true);
    // Suppose the second of three fails and keepManagers is off. Without checkFlag the first is
    // already deleted and the others stay; with it all three are deleted.
    if (keepManagers || (!isGood && !checkFlag)) continue;
    delete manager;
    entry = nullptr;
  }
  return isGood;
}

// A reference from 0 up names the list whose clones go. A negative one compares all lists by tag:
// with tag 5 in list 1 and its partner 9 in list 2, list 2 is emptied.
void RemoveCloneInits(VyrArrayOfNupletsLists& lists, int reference, bool deleteNuplets, VyrRawCollint* removed) {
  VyrListPtrVyrTopRibNuplet originals, gone;
  if (reference >= 0) originals = lists.GetList(reference + 1);
  // Both of a pair point at each other; the clone is the later one. Lists whose partner is gone already stay.
  const auto isClone = [&](const VyrTopRibNuplet* nuplet) {
    const VyrTopRibNuplet* const partner = nuplet ? nuplet->GetCloneNuplet() : nullptr;
    if (!partner || gone.Locate(partner)) return false;
    return reference >= 0 ? originals.Locate(partner) > 0 : partner->GetTag() < nuplet->GetTag();
  };
  for (int i = 1; i <= lists.GetNbLists(); ++i) {
    VyrListPtrVyrTopRibNuplet& list = lists.GetList(i);
    if (i == reference + 1 || std::none_of(list.begin(), list.end(), isClone)) continue;
    // Filled before the deletion, so that partners within the same list are not touched
    // afterwards. Its pointers are later compared but not followed.
    gone.Append(list);
    for (VyrTopRibNuplet* const nuplet : list) {
      if (!deleteNuplets || !nuplet) continue;
      if (VyrTopRibNuplet* const partner = nuplet->GetCloneNuplet(); partner && !gone.Locate(partner)) {
        // A partner that stays must not point to a deleted nuplet.
        partner->SetCloneNuplet(nullptr);
      }
      delete nuplet;
    }
    // The emptied list keeps its place, so list numbers and position arrays still fit.
    list.RemoveAll();
    if (removed) removed->Append(i - 1);
  }
}

void CreateResultingNuplets(int direction, VyrTopRibTool* tool, VyrTopRibSupport** supports, int count,
                            VyrArrayOfNupletsLists& lists, VyrRawCollint& firstInits, VyrRawCollint& lastInits,
                            VyrTopRibGeoNuplet* geoNuplet, bool useConfused) {
  if (VyrIsMissing({tool})) return;
  // Serves only for the computation and is destroyed on return; the results go to lists.
  const std::unique_ptr<VyrTopRibNuplet> nuplet(tool->CreateNuplet(supports, count));
  if (!nuplet) return;
  nuplet->SetTool(tool);
  if (geoNuplet) nuplet->SetGeoNuplet(geoNuplet);
  nuplet->ComputeNuplets(direction, lists, nullptr);

  VyrTopRibMacroTool* const macroTool = tool->GetMacroTool();
  if (macroTool && VyrIsAtLevel(macroTool->GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_UseConfusedInit)) {
    // The macro tool can switch confused nuplets on, but not off.
    useConfused = useConfused || macroTool->UseConfusedInits();
  }
  VyrTopRibDetermineInitNupletList(nuplet->GetSolType(0, nullptr), &lists, &firstInits, &lastInits, useConfused);
}
