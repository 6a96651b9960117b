/*
 * Links solutions that meet at a common cut, then makes one list of nuplets out of each chain of
 * linked solutions. ManageConnexity writes the links in pairs, forwards on the solution found
 * first and back on the other, from indexes such as GetGeometryCuttingInfoFromConnect collects.
 * MergeC1CutNuplets2 drops the back links, merges the vertices at the remaining links and joins
 * the lists, in that order, because the last step reads the cuts that the vertex step has
 * recorded. The links stay on the solutions until DestroyGeoLinks clears them.
 */
#include "VyrTopRibC1Utilities.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "VyrArrayOfNupletsLists.h"
#include "VyrBody.h"
#include "VyrConnect.h"
#include "VyrConnectSolution.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroOutput.h"
#include "VyrMemVertMerger.h"
#include "VyrPoint.h"
#include "VyrTopData.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

constexpr double kGreatestGap = 0.1;  // between the ends at a cut, in millimetres

// How a link passes a cut. The one that was found first points forwards, the other one back.
enum LinkType { kSameSense = 0, kOppositeSense = 1, kBack = 2, kBackOpposite = 3 };

void ClearLinks(const VyrListPtrVyrTopRibGeoNuplet& solutions) {
  for (VyrTopRibGeoNuplet* solution : solutions) {
    solution->SetStartLink(nullptr, 0);
    solution->SetEndLink(nullptr, 0);
  }
}

// Start (0) and end (1) of a solution by number.
VyrTopRibGeoNuplet* GetLink(VyrTopRibGeoNuplet& solution, int end, int& type) {
  return end ? solution.GetEndLink(type) : solution.GetStartLink(type);
}

void SetLink(VyrTopRibGeoNuplet& solution, int end, VyrTopRibGeoNuplet* link, int type) {
  end ? solution.SetEndLink(link, type) : solution.SetStartLink(link, type);
}

// Where a piece of the solution meets a cut: an extremity along the rib, and the nuplet that lies there.
struct NupletAtMeeting {
  VyrTopRibNuplet* nuplet;
  // 1 or -1 in the same terms as the direction, so two ends can be compared without asking how
  // each solution is oriented.
  int side;
  bool atListEnd;
};

// Takes the solution of a whole piece from the first nuplet of its list, so each list must belong
// to one solution when the object is built.
class PieceMerger {
public:
  PieceMerger(VyrArrayOfNupletsLists& pieces, int direction);

  void ClearBackLinks();
  void MergeVertices();
  void Concatenate();

private:
  VyrTopRibNuplet& GetFirst(int i) const { return *pieces_.GetList(i)[1]; }
  int GetPieceOf(const VyrTopRibGeoNuplet* solution) const;
  // The end of the solution at which piece i meets the cut.
  NupletAtMeeting FindMeeting(int i, int end) const;
  void MergeAt(const NupletAtMeeting& kept, const NupletAtMeeting& merged, VyrMemVertMerger& merger) const;
  // Only the first piece may have neighbours on both sides.
  void RefuseTwoLinks(int i) const;

  struct Cut {
    bool ownAtEnd, otherAtEnd;
  };

  VyrArrayOfNupletsLists& pieces_;
  int direction_;
  // The solution of piece i stands at index i - 1. It is noted at construction because the first
  // nuplet of a list no longer tells this once Concatenate has moved nuplets.
  std::vector<VyrTopRibGeoNuplet*> solutions_;
  // One entry for each link that MergeVertices accepts, piece by piece and start before end.
  // Concatenate walks the links in the same order and takes the entries one by one.
  std::vector<Cut> cuts_;
  bool isParallel_ = false;
};

PieceMerger::PieceMerger(VyrArrayOfNupletsLists& pieces, int direction) : pieces_(pieces), direction_(direction) {
  for (int i = 1; i <= pieces.GetNbLists(); ++i) {
    if (!pieces.GetList(i)[1]) throw QuillonInternalError(QuillonFault::Inconsistent);
    solutions_.push_back(GetFirst(i).GetGeoNuplet());
    isParallel_ = isParallel_ || GetFirst(i).GetMacroTool()->GetAsParallelMacroTool();
  }
}

int PieceMerger::GetPieceOf(const VyrTopRibGeoNuplet* solution) const {
  const auto found = std::find(solutions_.begin(), solutions_.end(), solution);
  if (found == solutions_.end()) throw QuillonInternalError(QuillonFault::Inconsistent);
  return static_cast<int>(found - solutions_.begin()) + 1;
}

// Leaves a meeting with its forward link alone. The later steps visit both ends of every piece and
// would otherwise handle the same meeting twice.
void PieceMerger::ClearBackLinks() {
  // Read at the first call only, so a later change of the variable has no effect in the same
  // process.
  static const char* const fix = VyrGetEnvValue("ActivateFirstFix_HF_774793");
  static const bool toleratesClashes = fix && std::atoi(fix) != 0;
  // Kept over all solutions: a clash at the starts and one at the ends throw even when they come
  // from different pairs.
  bool clashes[2] = {false, false};
  for (VyrTopRibGeoNuplet* solution : solutions_) {
    for (int end = 0; end < 2; ++end) {
      int type = 0, otherType = 0;
      VyrTopRibGeoNuplet* const linked = GetLink(*solution, end, type);
      if (!linked || type < kBack) continue;
      SetLink(*solution, end, nullptr, 0);
      // Two solutions A and B can form a ring, with the end of A running into the start of B and
      // the end of B into the start of A. The start of B then points back while the start of A
      // points forwards, and both links at that end number are removed.
      if (!isParallel_ || type != kBack || GetLink(*linked, end, otherType) != solution || otherType != kSameSense) {
        continue;
      }
      // Both meet at both ends.
      SetLink(*linked, end, nullptr, 0);
      if (!toleratesClashes) clashes[end] = true;
    }
    if (clashes[0] && clashes[1]) throw QuillonInternalError(QuillonFault::Inconsistent);
  }
}

void PieceMerger::RefuseTwoLinks(int i) const {
  int type;
  if (!solutions_[i - 1]->GetStartLink(type) || !solutions_[i - 1]->GetEndLink(type)) return;
  VyrKroOutput::GetOut() << (i > 1 ? "vqzvqz : i>0 && stGNup && enGNup\n" : "vqzvqz : stGNup && enGNup\n");
  if (i > 1) throw QuillonInternalError(QuillonFault::Inconsistent);
}

NupletAtMeeting PieceMerger::FindMeeting(int i, int end) const {
  const short sense = solutions_[i - 1]->GetCommonTrackOrientation();
  // An undecided orientation, 2, is refused because no side follows from it. With direction 1,
  // sense -1 and end 1 the side is -1, so the meeting lies at the first nuplet of the list.
  if (sense != 1 && sense != -1) throw QuillonInternalError(QuillonFault::Inconsistent);
  const int side = end ? sense : -sense;
  const bool atListEnd = side == direction_;
  VyrListPtrVyrTopRibNuplet& list = pieces_.GetList(i);
  return {list[atListEnd ? list.Size() : 1], side, atListEnd};
}

void PieceMerger::MergeAt(const NupletAtMeeting& kept, const NupletAtMeeting& merged, VyrMemVertMerger& merger) const {
  VyrTopRibGeoNuplet& solution = *merged.nuplet->GetGeoNuplet();
  for (int s = 1; s <= kept.nuplet->GetDimension(); ++s) {
    VyrVertex* const vertex = kept.nuplet->GetEndVertex(kept.side, s);
    VyrVertex* const other = merged.nuplet->GetEndVertex(merged.side, s);
    if (VyrIsMissing({vertex, other}) || vertex == other) continue;
    if (vertex->GetPoint() && other->GetPoint() &&
        vertex->GetMathPoint().DistanceTo(other->GetMathPoint()) > kGreatestGap) {
      if (GetTopRibDebug(18)) VyrKroActivateDebug::CheckPoint("Pb C1CutNuplet");
      throw QuillonInternalError(QuillonFault::Inconsistent);
    }
    // Asked before the merge, which may change the other vertex. A track that is just the point of
    // that vertex has to follow to the kept one. Tracks count from 0 and supports from 1.
    const bool isPointTrack =
        other->GetPoint() && solution.GetTrack(s - 1) == other->GetPoint() &&
        VyrIsAtLevel(merged.nuplet->GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_Hermetisation);
    merger.Merge(vertex, other, true, 77);
    if (isPointTrack) solution.SetTrack(s - 1, vertex->GetPoint());
  }
}

void PieceMerger::MergeVertices() {
  VyrTopRibNuplet& first = GetFirst(1);
  VyrTopData data(first.GetSoftwareConfiguration());
  VyrTopologicalOperator op(first.GetFactory(), &data, first.GetCreationBody());
  VyrMemVertMerger merger(&op);
  for (int i = 1; i <= pieces_.GetNbLists(); ++i) {
    RefuseTwoLinks(i);
    VyrTopRibGeoNuplet& solution = *solutions_[i - 1];
    for (int end = 0; end < 2; ++end) {
      int type = 0;
      const VyrTopRibGeoNuplet* const linked = GetLink(solution, end, type);
      if (!linked) continue;
      const NupletAtMeeting own = FindMeeting(i, end);
      // In the same sense this end meets the opposite end of the neighbour, so end 1 meets end 0.
      // In the opposite sense both meet with the same end number.
      const NupletAtMeeting other = FindMeeting(GetPieceOf(linked), type == kSameSense ? 1 - end : end);
      // Two pieces on the same side of the cut cannot follow one another. The link goes and no cut
      // is recorded, which keeps cuts_ in step with the links that Concatenate finds.
      if (own.side == other.side) {
        VyrKroOutput::GetOut() << "vqzvqz : pb de nuplets tete-beche\n";
        SetLink(solution, end, nullptr, 0);
        continue;
      }
      cuts_.push_back({own.atListEnd, other.atListEnd});
      MergeAt(own, other, merger);
    }
  }
}

void PieceMerger::Concatenate() {
  // The piece whose list holds the nuplets of each one now.
  std::vector<int> holders(solutions_.size());
  // Example: piece 1 links to 2 and 2 to 3, each from the end of its list. The first link gathers
  // pieces 1 and 2 in list 2, and holders becomes 2, 2, 3. The second moves both into list 3, and
  // holders becomes 3, 3, 3. Lists 1 and 2 stay behind empty, so the numbers do not shift.
  for (size_t i = 0; i < holders.size(); ++i) holders[i] = static_cast<int>(i) + 1;
  auto cut = cuts_.begin();
  for (int i = 1; i <= pieces_.GetNbLists(); ++i) {
    for (int end = 0; end < 2; ++end) {
      int type = 0;
      const VyrTopRibGeoNuplet* const linked = GetLink(*solutions_[i - 1], end, type);
      if (!linked) continue;
      if (cut == cuts_.end()) throw QuillonInternalError(QuillonFault::Inconsistent);
      const bool ownFirst = (cut++)->ownAtEnd;
      const int from = holders[i - 1], to = holders[GetPieceOf(linked) - 1];
      if (from == to) continue;  // a ring
      VyrListPtrVyrTopRibNuplet &own = pieces_.GetList(from), &other = pieces_.GetList(to);
      VyrListPtrVyrTopRibNuplet joined = ownFirst ? own : other;
      joined.Append(ownFirst ? other : own);
      other = joined;
      own.RemoveAll();
      std::replace(holders.begin(), holders.end(), from, to);
    }
  }
}

}  // namespace

// Both collections grow by one entry for each solution and so stay in step. An index left at -1
// counts as no cut in ManageConnexity, which passes over values up to 0.
void GetGeometryCuttingInfoFromConnect(VyrConnect* connect, VyrRawCollVyrLONG32& startIndexes,
                                       VyrRawCollVyrLONG32& endIndexes) {
  if (VyrIsMissing({connect})) return;
  connect->BeginningSolution();
  while (connect->NextSolution()) {
    int start = -1, end = -1;
    connect->GetSolution()->GetCuttingIndexes(start, end);
    startIndexes.Append(start);
    endIndexes.Append(end);
  }
}

// Example: starts 5, 7 and ends 7, 9. Solution 1 finds its end index 7 among the starts, so its
// end links to solution 2 with kSameSense, and the start of solution 2 links back with kBack. With
// starts 5, 9 and ends 7, 7 the two ends link to each other with kOppositeSense and kBackOpposite.
// The index collections are used up on the way.
void ManageConnexity(VyrRawCollVyrLONG32& startIndexes, VyrRawCollVyrLONG32& endIndexes,
                     VyrListPtrVyrTopRibNuplet* nuplets) {
  if (VyrIsMissing({nuplets})) return;
  const int count = nuplets->Size();
  if (count < 2 || startIndexes.Size() != count || endIndexes.Size() != count) return;
  VyrListPtrVyrTopRibGeoNuplet solutions;
  for (const VyrTopRibNuplet* nuplet : *nuplets) {
    if (!nuplet) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
    solutions.Append(nuplet->GetGeoNuplet());
  }

  VyrRawCollVyrLONG32 handled;
  bool isAmbiguous = false;
  for (int i = 1; i <= count; ++i) {
    const int indexes[2] = {startIndexes[i], endIndexes[i]};
    if (indexes[0] <= 0 || indexes[1] <= 0) continue;
    if (indexes[0] == indexes[1]) return ClearLinks(solutions);
    // Blanking its own indexes first lets Locate find other solutions only. A solution with an
    // index of 0 or less does not get this far, but others can still find it.
    startIndexes[i] = endIndexes[i] = -1;
    for (int end = 0; end < 2; ++end) {
      if (!handled.AppendIfAbsent(indexes[end])) continue;
      const int atStart = startIndexes.Locate(indexes[end]), atEnd = endIndexes.Locate(indexes[end]);
      // Others both start and end at this index, so the neighbour is not unique. The loop goes on,
      // but all links are dropped after it.
      if (atStart && atEnd) isAmbiguous = true;
      if (!atStart == !atEnd) continue;
      // An end that meets a start runs on in the same sense.
      const int otherEnd = atEnd ? 1 : 0;
      const bool isOpposite = otherEnd == end;
      VyrTopRibGeoNuplet* const linked = solutions[atEnd ? atEnd : atStart];
      SetLink(*solutions[i], end, linked, isOpposite ? kOppositeSense : kSameSense);
      SetLink(*linked, otherEnd, solutions[i], isOpposite ? kBackOpposite : kBack);
    }
  }
  if (isAmbiguous) ClearLinks(solutions);
}

void MergeC1CutNuplets2(VyrArrayOfNupletsLists& pieces, int direction) {
  if (pieces.GetNbLists() == 0) return VyrKronull();
  PieceMerger merger(pieces, direction);
  merger.ClearBackLinks();
  merger.MergeVertices();
  merger.Concatenate();
}

void DestroyGeoLinks(VyrArrayOfNupletsLists& pieces) {
  if (pieces.GetNbLists() == 0) return VyrKronull();
  VyrListPtrVyrTopRibGeoNuplet solutions;
  for (int i = 1; i <= pieces.GetNbLists(); ++i) {
    for (const VyrTopRibNuplet* nuplet : pieces.GetList(i)) {
      if (nuplet) solutions.Append(nuplet->GetGeoNuplet());
    }
  }
  solutions.RemoveDuplicates();
  ClearLinks(solutions);
}
