/*
 * Searches the nuplets from which a rib can start. One FindInitialNuplet puts alternative
 * candidates in place of a support's own, the other goes through the strategies and senses,
 * FindInitialNupletHi goes through the combinations of candidates, and FindInitialNupletLow builds
 * the supports for one combination and has nuplets made from them. What is found piles up in
 * result, with the matching runs in firsts and lasts. MakeAndAddNupletWithInits does without this
 * search and starts from contacts that the caller gives. Both ways get their tool from the same
 * macro tool.
 */
#include <algorithm>
#include <array>
#include <memory>
#include <utility>
#include <vector>

#include "FaceBorders.h"
#include "NupletSorting.h"
#include "RibCodes.h"
#include "RibDebugDisplay.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCanonicalSurface.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroOutput.h"
#include "VyrLoopExtension.h"
#include "VyrPlane.h"
#include "VyrSurface.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrXParam.h"

namespace {

// FindInitialNupletHi keeps its candidates in arrays of this size, so a larger count has to be
// refused before they are filled.
constexpr int kMostSupports = 4;

// The arguments are worked out before the option is tested, so a Join in a call costs its time
// even with the trace off.
template <class... Items>
void TraceInits(const Items&... items) {
  if (VyrTopRibObject::GetTraceOption(9)) (VyrKroOutput::GetOut() << ... << items) << '\n';
}

template <class List>
std::string Join(const List& values) {
  std::string text;
  for (const int value : values) text += std::to_string(value) + ' ';
  return text;
}

// The lists of candidates hold cells or supports.
VyrRawCollPV GetCandidates(VyrTopRib::RibArgType kind, const void* list) {
  // The kind alone tells what the untyped pointer leads to, and the casts cannot notice a wrong
  // one.
  if (kind == VyrTopRib::kSupports) return *static_cast<const VyrRawCollPV*>(list);
  VyrRawCollPV candidates;
  for (VyrCell* const cell : *static_cast<const VyrListPtrVyrCell*>(list)) candidates.Append(cell);
  return candidates;
}

// Gives null for a null candidate and for a support without a cell, so FindInitialNupletHi and
// FindInitialNupletLow test the answer before they use it.
VyrCell* GetCell(VyrTopRib::RibArgType kind, void* candidate) {
  if (kind == VyrTopRib::kCells) return static_cast<VyrCell*>(candidate);
  const VyrTopRibSupport* const support = static_cast<VyrTopRibSupport*>(candidate);
  VyrCell* const cell = support ? support->GetSuppCell() : nullptr;
  VyrIsMissing({cell});
  return cell;
}

// Candidates taken together, one for each support, by their numbers from 1. Strategy 1 goes through those of the same
// position, 2 through all others. Linked supports take theirs from the same position.
class Combinations {
public:
  // Holds sizes by reference and linkedSupports by pointer, so both must outlive the object. No
  // size may be 0, since the numbers start at 1; FindInitialNupletHi turns empty lists away
  // before.
  Combinations(const std::vector<int>& sizes, int strategy, const int* linkedSupports)
      : sizes_(sizes), numbers_(sizes.size(), 1), strategy_(strategy), linkedSupports_(linkedSupports) {}

  // False after the last one.
  bool Next() {
    // The first call starts, each later one goes on. Only strategy 2 has combinations to skip: in
    // strategy 1 the numbers are equal, so links between supports hold by themselves.
    bool isThere = std::exchange(isStarted_, true) ? GoOn() : Start();
    while (isThere && strategy_ == 2 && IsSkipped()) isThere = GoOn();
    return isThere;
  }
  int operator[](int support) const { return numbers_[support]; }
  const std::vector<int>& Get() const { return numbers_; }

private:
  bool Start() {
    if (strategy_ == 1) return true;
    // All ones belong to strategy 1, so this one begins with the combination after it: sizes 3, 2
    // and 1 start at 1 2 1. If no size is above 1, there is nothing else to try.
    const auto last = std::find_if(sizes_.rbegin(), sizes_.rend(), [](int size) { return size > 1; });
    if (last == sizes_.rend()) return false;
    numbers_[sizes_.rend() - last - 1] = 2;
    return true;
  }
  bool GoOn() {
    if (strategy_ == 1) {
      // All numbers move together and the shortest list ends the walk: sizes 3 and 2 give 1 1 and
      // 2 2.
      for (std::size_t k = 0; k < sizes_.size(); ++k) {
        if (++numbers_[k] > sizes_[k]) return false;
      }
      return !sizes_.empty();
    }
    // The last number turns fastest.
    for (std::size_t k = sizes_.size(); k-- > 0; numbers_[k] = 1) {
      // A number past its size goes back to 1 in the loop's step, and the one to its left moves
      // up. Sizes 2 and 2 start at 1 2, go on to 2 1 and then to 2 2, which Next skips.
      if (++numbers_[k] <= sizes_[k]) return true;
    }
    return false;
  }
  bool IsSkipped() const {
    const int count = static_cast<int>(numbers_.size());
    // Equal numbers are the share of strategy 1; without this test the same candidates would be
    // tried twice.
    if (std::count(numbers_.begin(), numbers_.end(), numbers_[0]) == count) return true;
    for (int k = 0; linkedSupports_ && k < count; ++k) {
      // The links are indices from 0, and an entry of 0 or one past the count links nothing. With
      // a 2 at index 1, the second and the third support must have equal numbers.
      const int other = linkedSupports_[k];
      if (other > 0 && other < count && numbers_[other] != numbers_[k]) return true;
    }
    return false;
  }

  const std::vector<int>& sizes_;
  std::vector<int> numbers_;
  const int strategy_;
  const int* const linkedSupports_;
  bool isStarted_ = false;
};

void Reverse(VyrRawCollint& orientations, int support) {
  orientations[support] = -orientations[support];
}

// The macro tool knows how many ribs look for their start.
class InitSearchMark {
public:
  explicit InitSearchMark(VyrTopRibMacroTool& macroTool) : macroTool_(macroTool) {
    macroTool_.AddRefLookingForRibbonInit();
  }
  // Released by the destructor, so the macro tool's count also falls when a search throws.
  ~InitSearchMark() { macroTool_.ReleaseLookingForRibbonInit(); }
  InitSearchMark(const InitSearchMark&) = delete;
  InitSearchMark& operator=(const InitSearchMark&) = delete;

private:
  VyrTopRibMacroTool& macroTool_;
};

// If from holds neither kind of limits, the extension of the other support stays as it was.
void CopyExtension(const VyrTopRibSupport& from, VyrTopRibSupport& to) {
  if (const auto* const surface = std::get_if<VyrSurLimits>(&from.GetExtension())) to.SetExtension(*surface);
  if (const auto* const curve = std::get_if<VyrCrvLimits>(&from.GetExtension())) to.SetExtension(*curve);
}

using InitialSupports = std::vector<std::unique_ptr<VyrTopRibSupport>>;

// The pointers own nothing and are good only while supports lives.
std::vector<VyrTopRibSupport*> GetPointers(const InitialSupports& supports) {
  std::vector<VyrTopRibSupport*> pointers;
  for (const auto& support : supports) pointers.push_back(support.get());
  return pointers;
}

}  // namespace

// Calls itself once for each alternative, with that alternative as the support's own. If support 1
// has S of its own and the alternatives A and B, and the other supports have no alternatives, the
// search runs for A, for B and at last for S. A support with nothing of its own takes part only
// through its alternatives.
void VyrTopRib::FindInitialNuplet(const VyrRawCollPV& supports, const VyrRawCollPV& alternatives,
                                  const VyrRawCollint& orientations, const VyrRawCollPV& alternativeOrientations,
                                  VyrArrayOfNupletsLists& result, VyrRawCollint& firsts, VyrRawCollint& lasts,
                                  int tryReversed, RibArgType kind) {
  const int count = supports.Size();
  if (alternatives.Size() != count || orientations.Size() != count || alternativeOrientations.Size() != count ||
      (kind != kCells && kind != kSupports)) {
    throw QuillonInternalError(QuillonFault::Inconsistent);
  }
  bool allHaveOwn = true;
  for (int k = 1; k <= count; ++k) {
    if (!supports[k]) allHaveOwn = false;
    const auto* const senses = static_cast<const VyrRawCollint*>(alternativeOrientations[k]);
    if (!alternatives[k] || !senses) continue;
    const VyrRawCollPV others = GetCandidates(kind, alternatives[k]);
    // Senses pair with alternatives by position, so where the two lengths differ the alternatives
    // of this support are left out without an error.
    if (others.Size() != senses->Size()) continue;
    for (int j = 1; j <= others.Size(); ++j) {
      // chosen keeps only the address of one of these two, so they have to live through the call
      // below.
      VyrListPtrVyrCell cell;
      VyrRawCollPV support;
      if (kind == kCells) cell.Append(static_cast<VyrCell*>(others[j]));
      if (kind == kSupports) support.Append(others[j]);
      // Copies, so that the next alternative starts again from the caller's arrays.
      VyrRawCollPV chosen(supports), rest(alternatives), restOrientations(alternativeOrientations);
      VyrRawCollint chosenOrientations(orientations);
      chosen[k] = kind == kCells ? static_cast<void*>(&cell) : &support;
      chosenOrientations[k] = (*senses)[j];
      // With its alternatives gone, support k is not replaced again further down, and this is what
      // ends the recursion.
      rest[k] = restOrientations[k] = nullptr;
      FindInitialNuplet(chosen, rest, chosenOrientations, restOrientations, result, firsts, lasts, tryReversed, kind);
    }
  }
  // A null entry leaves a support with nothing of its own to search with, so only the calls above
  // could do something.
  if (!allHaveOwn) return;
  FindInitialNuplet(supports, orientations, nullptr, 0, result, firsts, lasts, tryReversed, kind, nullptr);
}

// Orientations whose number differs from that of the supports count as not given: the senses then
// start at 1 and up to four choices of them are tried. Given ones are tried as they are and, with
// tryReversed, also reversed. A given 0 is read as 1.
void VyrTopRib::FindInitialNuplet(const VyrRawCollPV& supports, const VyrRawCollint& orientations,
                                  VyrXParam* contactParameters, int extensionMode, VyrArrayOfNupletsLists& result,
                                  VyrRawCollint& firsts, VyrRawCollint& lasts, int tryReversed, RibArgType kind,
                                  int* linkedSupports) {
  const int count = supports.Size();
  if (count > kMostSupports) throw QuillonInternalError(QuillonFault::Inconsistent);
  const bool areGiven = orientations.Size() == count;
  VyrRawCollint senses, reversible;
  for (int k = 1; k <= count; ++k) {
    senses.Append(areGiven && orientations[k] ? orientations[k] : 1);
    // Only a sense of 1 or -1 can be turned round; reversible holds the numbers of those supports,
    // not their senses.
    if (senses[k] == 1 || senses[k] == -1) reversible.Append(k);
    TraceInits("VyrTopRib:FindInitialNuplet : Ori[ ", k, "] = ", senses[k]);
  }
  const int nbCombinations = !areGiven ? 4 : tryReversed ? 2 : 1;
  TraceInits("VyrTopRib:FindInitialNuplet : Nb combi a tester = ", nbCombinations);
  if (VyrIsMissing({macroTool_})) return;

  // Comes after the test for the macro tool, since it keeps a reference to it.
  const InitSearchMark mark(*macroTool_);
  const int nbEarlier = result.GetNbLists();
  try {
    // The senses carry over from strategy 1 to strategy 2. With two searches, strategy 2 meets the
    // reversed senses first and the given ones second.
    for (const int strategy : {1, 2}) {
      const auto search = [&](int number) {
        TraceInits("VyrTopRib:FindInitialNuplet : Combi numero ", number);
        FindInitialNupletHi(kind, supports, senses, contactParameters, extensionMode, result, firsts, lasts, strategy,
                            linkedSupports);
      };
      search(1);
      if (nbCombinations == 1) continue;
      // Each search works on from the senses that the one before left. From 1 and 1, search 2 has
      // -1 and -1, search 3 has 1 and -1, and search 4 has -1 and 1.
      for (const int support : reversible) Reverse(senses, support);
      search(2);
      if (nbCombinations == 2) continue;
      const bool reversesFirst = reversible.Size() >= 1 && macroTool_->IndividualSwitchOfSupportOriAllowed(1);
      if (reversesFirst) {
        Reverse(senses, reversible[1]);
        search(3);
      }
      if (reversible.Size() >= 2 && macroTool_->IndividualSwitchOfSupportOriAllowed(2)) {
        // Takes back the turn made for search 3, so that search 4 differs from search 2 in the
        // second support alone.
        if (reversesFirst) Reverse(senses, reversible[1]);
        Reverse(senses, reversible[2]);
        search(4);
      }
    }
  } catch (...) {
    // Nuplets of an earlier search may belong to a rib by now.
    for (int i = nbEarlier + 1; i <= result.GetNbLists(); ++i) {
      // Only lists that this call added lose their nuplets here. firsts and lasts are emptied
      // whole below, so a caller that catches the error finds no earlier entries there either.
      for (const VyrTopRibNuplet* const nuplet : result.GetList(i)) delete nuplet;
    }
    result.Clean(false, 0);
    firsts.RemoveAll();
    lasts.RemoveAll();
    throw;
  }
}

void VyrTopRib::FindInitialNupletHi(RibArgType kind, const VyrRawCollPV& supports, const VyrRawCollint& orientations,
                                    VyrXParam* contactParameters, int extensionMode, VyrArrayOfNupletsLists& result,
                                    VyrRawCollint& firsts, VyrRawCollint& lasts, int strategy, int* linkedSupports) {
  const int count = supports.Size();
  if (count > kMostSupports) throw QuillonInternalError(QuillonFault::Inconsistent);
  // With one support the numbers are always equal, so strategy 1 has already gone through all its
  // candidates.
  if (strategy != 1 && (strategy != 2 || count < 2)) return;

  // Candidates, each seen in the sense in which the support's domain holds it.
  std::array<VyrRawCollPV, kMostSupports> candidates;
  std::array<VyrRawCollint, kMostSupports> senses;
  std::vector<int> sizes;
  for (int k = 0; k < count; ++k) {
    macroTool_->GetSupportBody(k + 1);  // throws for a number that it does not know
    const bool hasDomain = macroTool_->GetSupportDomain(k + 1) != nullptr;
    if (VyrIsMissing({supports[k + 1]})) return;
    candidates[k] = GetCandidates(kind, supports[k + 1]);
    sizes.push_back(candidates[k].Size());
    for (void* const candidate : candidates[k]) {
      // An orientation of -1 on a cell that the domain holds with side -1 gives 1. Without a
      // domain, a cell or a side, the orientation stays as given.
      int sense = orientations[k + 1];
      VyrCell* const cell = hasDomain ? GetCell(kind, candidate) : nullptr;
      if (cell) {
        macroTool_->LockSupportsInFormol(cell);
        const int side = macroTool_->GetSideInOwningDomain(k + 1, cell);
        if (side != kNoSide) sense *= side;
      }
      senses[k].Append(sense);
    }
  }
  // One empty list leaves no combination at all, so the search ends with a warning and no error.
  if (std::count(sizes.begin(), sizes.end(), 0)) {
    VyrKroOutput::GetOut() << "VyrTopRib:FindInitialNupletHi : Warning : une liste de supports est vide\n";
    return;
  }
  TraceInits("VyrTopRib:FindInitialNupletHi : Strategie = ", strategy, " NbSupports = ", Join(sizes));

  Combinations combinations(sizes, strategy, linkedSupports);
  while (combinations.Next()) {
    VyrRawCollPV combination;
    VyrRawCollint combinedSenses;
    for (int k = 0; k < count; ++k) {
      // candidates and senses count the supports from 0, while the lists in them and the numbers
      // of a combination count from 1.
      combination.Append(candidates[k][combinations[k]]);
      combinedSenses.Append(senses[k][combinations[k]]);
    }
    TraceInits("VyrTopRib:FindInitialNupletHi :   combi  ", Join(combinations.Get()), " : orient ",
               Join(combinedSenses));
    // New for each combination, since FindInitialNupletLow throws on a result that already holds
    // lists.
    VyrArrayOfNupletsLists solutions;
    VyrRawCollint solutionFirsts, solutionLasts;
    FindInitialNupletLow(kind, combination, combinedSenses, contactParameters, extensionMode, solutions, solutionFirsts,
                         solutionLasts);
    const int nbSolutions = solutions.GetNbLists();
    TraceInits("VyrTopRib:FindInitialNupletHi :   nb sol= ", nbSolutions);
    if (!nbSolutions) continue;
    // Lists and runs are appended in the same step and order, so that entry i of firsts and lasts
    // stays with list i of result.
    result.AppendSize(nbSolutions);
    result.AppendNupletsLists(solutions, 1, nbSolutions, true);
    firsts.Append(solutionFirsts);
    lasts.Append(solutionLasts);
  }
}

// Works on supports of its own, built from the candidates and destroyed when the call ends, also
// by a throw. Finding nothing is no error: result then stays empty and the caller goes on to its
// next combination.
void VyrTopRib::FindInitialNupletLow(RibArgType kind, const VyrRawCollPV& candidates, const VyrRawCollint& orientations,
                                     VyrXParam* contactParameters, int extensionMode, VyrArrayOfNupletsLists& result,
                                     VyrRawCollint& firsts, VyrRawCollint& lasts) {
  const int count = candidates.Size();
  if (!result.IsEmpty() || orientations.Size() != count) throw QuillonInternalError(QuillonFault::Inconsistent);
  if (kind != kCells && kind != kSupports) throw QuillonInternalError(QuillonFault::BadState);
  InitialSupports supports;
  bool isPossible = true;
  for (int k = 1; k <= count; ++k) {
    supports.push_back(std::make_unique<VyrTopRibSupport>(nullptr, orientations[k], macroTool_->GetSupportType(k),
                                                          VyrTopRibSupport::kInside));
    VyrTopRibSupport& support = *supports.back();
    // A null cell is let through and gives a support without a cell. A null support is not, as its
    // extension is read below.
    if (kind == kSupports && !candidates[k]) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
    VyrCell* const cell = GetCell(kind, candidates[k]);
    support.SetSuppCell(cell);
    // A given support brings its own extension, so extensionMode counts only for cells: 1 goes to
    // the maximal limits, 2 to the reduced ones, and another value extends nothing.
    if (kind == kSupports) {
      const auto& given = *static_cast<VyrTopRibSupport*>(candidates[k]);
      support.SetLoopExtension(given.GetLoopExtension());
      CopyExtension(given, support);
    } else if (cell && extensionMode == 1) {
      support.ExtrapolUpToMaxLimits();
    } else if (cell && extensionMode == 2) {
      support.ExtendSurfaceOnReducedLimits();
    }
    if (!cell) continue;
    // Bumpers are computed for edges only, and the arrays have room for two.
    if (cell->GetDimension() == 1) {
      VyrCell* bumpers[2] = {};
      short sides[2] = {};
      int covered[2] = {}, nbCovered = 0;
      const int nbBumpers = ComputeBumpers(k, cell, bumpers, sides, covered);
      for (int i = 0; i < nbBumpers; ++i) {
        if (sides[i] == kNoSide) throw QuillonInternalError(QuillonFault::BadOrientation);
        support.AddBumper(bumpers[i], sides[i], &covered[i]);
        if (!covered[i]) continue;
        // The arrays count from 0, the bumpers of a support from 1.
        support.SetCoveredBumper(i + 1);
        ++nbCovered;
      }
      if (nbCovered > 1) isPossible = ChoseBestCoveredBumperForSupport(k, &support, candidates, kind);
    }
    TraceInits("VyrTopRib:FindInitialNupletLow :     support[", k, "] = ", cell->GetTag(), " Dimension ",
               cell->GetDimension());
  }
  if (!isPossible) return;

  std::vector<VyrTopRibSupport*> pointers = GetPointers(supports);
  VyrTopRibTool* const tool = macroTool_->GetTool(pointers.data(), count);
  if (VyrIsMissing({tool})) return;
  if (contactParameters) {
    // contactParameters needs one entry for each support, counted from 0, while the tool counts
    // supports from 1.
    for (int k = 1; k <= count; ++k) *tool->GetContactXParam(0, k) = contactParameters[k - 1];
    tool->SetTopQuality(0, true);
    tool->SetMathQuality(0, true);
  }
  // Supports whose boxes do not meet are given up here, before nuplets are made for them.
  if (!tool->DoBoxesIntersect(count, pointers.data())) return;
  CreateResultingNuplets(1, tool, pointers.data(), count, result, firsts, lasts, nullptr, PropagateConfusedInit());
}

// ---- Bumpers

int VyrTopRib::ComputeBumpers(int support, VyrCell* edge, VyrCell** bumpers, short* sides, int* covered) {
  covered[0] = covered[1] = 0;
  if (VyrIsMissing({macroTool_})) return 0;
  int orientations[2] = {};
  const int count = macroTool_->ComputeBumpers(support, edge, 0, bumpers, orientations, nullptr, nullptr);
  // The macro tool writes the sides as int and the callers keep them as short. Both entries are
  // copied whatever the count, so sides needs room for two.
  std::copy(orientations, orientations + 2, sides);
  return count;
}

// Succeeds only if the candidate faces point to one covered bumper and no other; the answer is
// false when none is next to them or when two different ones are.
bool VyrTopRib::ChoseBestCoveredBumperForSupport(int supportIndex, VyrTopRibSupport* support,
                                                 const VyrRawCollPV& candidates, RibArgType kind) {
  VyrBody* const body = GetCreationBody();
  if (VyrIsMissing({support, body})) return false;
  VyrDomain* const domain = macroTool_->GetSupportDomain(supportIndex);
  VyrListPtrVyrFace faces;
  // Candidates that are no faces, such as the edge itself, cannot be neighbours of a bumper and
  // are left out.
  for (void* const candidate : candidates) {
    if (VyrFace* const face = VyrAs<VyrFace>(GetCell(kind, candidate))) faces.Append(face);
  }
  // The rib lies over the bumper that is next to one of its faces.
  int chosen = 0;
  for (int i = 1; i <= support->GetNumberOfBumpers(); ++i) {
    VyrFace* const bumper = support->IsCoveredBumper(i) ? VyrAs<VyrFace>(support->GetBumper(i)) : nullptr;
    if (!bumper) continue;
    VyrListPtrVyrFace neighbours, common;
    GetAllAdjacentFaces(GetSoftwareConfiguration(), body, bumper, &neighbours, domain, 0, nullptr, nullptr, nullptr,
                        false, nullptr, nullptr);
    neighbours.Intersection(faces, common);
    if (!common.Size()) continue;
    // The same face standing twice among the bumpers is no conflict; only a second, different one
    // is.
    if (chosen && support->GetBumper(chosen) != bumper) return false;
    chosen = i;
  }
  if (chosen) support->SetCoveredBumper(chosen);
  return chosen != 0;
}

// A covered bumper that the support already knows is the answer at once. A support without a cell,
// with a cell that is no edge or without bumpers gives null.
VyrCell* VyrTopRib::GetCoveredBumper(VyrTopRibNuplet& nuplet, int support) {
  VyrTopRibSupport* const supp = nuplet.GetSupp(support);
  if (const int covered = supp->GetCoveredBumper()) return supp->GetBumper(covered);
  VyrCell* const cell = supp->GetSuppCell();
  if (!cell || cell->GetDimension() != 1 || !supp->GetNumberOfBumpers()) return nullptr;
  VyrCell* bumpers[2] = {};
  short sides[2] = {};
  int covered[2] = {};
  const int count = ComputeBumpers(support, cell, bumpers, sides, covered);
  VyrCell* found = nullptr;
  for (int i = 0; i < count; ++i) {
    if (!covered[i]) continue;
    if (found) return nullptr;
    found = bumpers[i];
  }
  for (int i = 1; found && i <= supp->GetNumberOfBumpers(); ++i) {
    // The bumper's number is looked up by its cell, so the support need not hold its bumpers in
    // the order of the array.
    if (supp->GetBumper(i) != found) continue;
    supp->SetCoveredBumper(i);
    break;
  }
  return found;
}

bool VyrTopRib::AllSupportsAreCanonic(const VyrRawCollPV& candidates, RibArgType kind) {
  return std::all_of(candidates.begin(), candidates.end(), [kind](void* candidate) {
    const VyrFace* const face = candidate ? VyrAs<VyrFace>(GetCell(kind, candidate)) : nullptr;
    const VyrSurface* const surface = face ? face->GetSurface() : nullptr;
    // A candidate without a surface, such as null or an edge, does not count against the answer,
    // and for no candidates at all it is true.
    return !surface || surface->IsATypeOf(VyrPlane::kTypeId) || surface->IsATypeOf(VyrCanonicalSurface::kTypeId);
  });
}

// ---- The direct way

bool VyrTopRib::MakeAndAddNupletWithInits(int direction, const int* supportTypes, const int* solutionTypes,
                                          const int* orientations, VyrFace** baseFaces,
                                          VyrLoopExtension** loopExtensions, const int* contactTypes,
                                          VyrVertex** endVertices, VyrCell** linkCells, VyrCell** trackCells, VyrCell*,
                                          bool startOnly) {
  if (VyrIsMissing({macroTool_})) return false;
  const int count = macroTool_->GetNbSupports();
  InitialSupports supports;
  auto contacts = std::make_unique<VyrSupContact[]>(count);
  // The arrays are read from 0 up to the number of supports that the macro tool gives, so each
  // needs that many entries.
  for (int i = 0; i < count; ++i) {
    supports.push_back(
        std::make_unique<VyrTopRibSupport>(baseFaces[i], orientations[i], supportTypes[i], solutionTypes[i]));
    if (loopExtensions[i]) supports[i]->SetLoopExtension(loopExtensions[i]);
    contacts[i].Set(endVertices[i], linkCells[i], trackCells[i], baseFaces[i], contactTypes[i], false);
  }
  if (GetTopRibDebug(6)) {
    for (int i = 0; i < count; ++i) {
      if (trackCells[i]) ShowGeometry(trackCells[i]->GetGeometry(), 0, 7, 7);
    }
    VyrKroActivateDebug::CheckPoint("Expected start of Rib");
  }
  std::vector<VyrTopRibSupport*> pointers = GetPointers(supports);
  VyrTopRibTool* const tool = macroTool_->GetTool(pointers.data(), count);
  if (VyrIsMissing({tool})) return false;
  // The contacts go over to the tool here, while the supports stay with this call and end with it.
  tool->SetInitContact(std::move(contacts));
  const std::unique_ptr<VyrTopRibNuplet> nuplet(tool->CreateNuplet(pointers.data(), count));
  if (VyrIsMissing({nuplet.get()})) return false;
  nuplet->SetTool(tool);
  try {
    // The nuplet is declared outside the try, so it still lives in the handler, which takes its
    // tracks away before the destructor runs.
    return MakeAndAddNuplets(direction, tool, pointers.data(), count, nullptr, nuplet.get(), false, nullptr, startOnly);
  } catch (...) {
    // The cells of its tracks may be the supports' own.
    for (int i = 1; i <= count; ++i) nuplet->SwapTrack(i, nullptr, nullptr, false);
    throw;
  }
}
