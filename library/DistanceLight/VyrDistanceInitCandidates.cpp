/*
 * Keeps a list of limited length with the closest pairs of points, each pair lying on two cells.
 * InsertCandidate drops what is too far behind best_, the smallest squared distance taken so far,
 * and passes the rest to Offer, which appends it or overwrites a farther entry. The Pair class
 * tries its main list first and gives its extra list what a full main list has no place for. A
 * candidate lacking a cell is a probe: it is answered but not stored.
 */
#include "VyrDistanceInitCandidates.h"

#include <algorithm>
#include <cmath>

#include "VyrTolerance.h"

namespace {

bool HasSameCells(const VyrDistanceInitCandidate& a, const VyrDistanceInitCandidate& b) {
  return a.cells[0] == b.cells[0] && a.cells[1] == b.cells[1];
}

bool HasCells(const VyrDistanceInitCandidate& candidate) {
  return candidate.cells[0] && candidate.cells[1];
}

}  // namespace

VyrDistanceInitCandidates::VyrDistanceInitCandidates(int capacity) : capacity_(std::clamp(capacity, 0, kMaxCapacity)) {}

// The margin is a plain length, so it is added to the root of best_ and the sum squared again:
// with best_ 9 and margin 1 the limit is 16, and exactly 16 still passes.
bool VyrDistanceInitCandidates::IsTooFar(double squaredDistance, double margin) const {
  const double most = std::sqrt(best_) + margin;
  return squaredDistance > most * most;
}

bool VyrDistanceInitCandidates::HasCellsOf(const VyrDistanceInitCandidate& candidate) const {
  return HasCells(candidate) && std::any_of(candidates_.begin(), candidates_.end(),
                                            [&](const auto& other) { return HasSameCells(candidate, other); });
}

bool VyrDistanceInitCandidates::Offer(const VyrDistanceInitCandidate& candidate, bool sameCellsOnly) {
  const bool isProbe = !HasCells(candidate);
  if (Size() < capacity_) {
    if (isProbe) return true;
    candidates_.push_back(candidate);
    best_ = std::min(best_, candidate.squaredDistance);
    return true;
  }
  VyrDistanceInitCandidate* farthest = nullptr;
  for (VyrDistanceInitCandidate& other : candidates_) {
    if (sameCellsOnly && !HasSameCells(candidate, other)) continue;
    // Starting from the candidate's own distance leaves entries that are no farther in place. In a
    // full list of 4 and 9, an offer of 5 overwrites 9, while an offer of 9 finds nothing and is
    // refused.
    if (other.squaredDistance <= (farthest ? farthest->squaredDistance : candidate.squaredDistance)) continue;
    farthest = &other;
  }
  if (!farthest || isProbe) return farthest;
  *farthest = candidate;
  best_ = std::min(best_, candidate.squaredDistance);
  return true;
}

bool VyrDistanceInitCandidates::InsertCandidate(const VyrDistanceInitCandidate& candidate,
                                                const VyrTolerance& tolerance, double margin) {
  if (IsTooFar(candidate.squaredDistance, margin)) return false;
  // Once the list is full, a pair of cells already in it may overwrite only its own entries, so
  // many close points on one pair cannot push out the other pairs.
  const bool isKnownPair = Size() == capacity_ && HasCellsOf(candidate);
  const double least = tolerance.GetSquareResolution();
  const auto isSame = [&](const VyrDistanceInitCandidate& other) {
    return HasSameCells(candidate, other) && candidate.points[0].SquareDistanceTo(other.points[0]) <= least &&
           candidate.points[1].SquareDistanceTo(other.points[1]) <= least;
  };
  // Without this test a near copy of a close entry could overwrite a farther, distinct entry of
  // the same cells.
  if (isKnownPair && std::any_of(candidates_.begin(), candidates_.end(), isSame)) return false;
  return Offer(candidate, isKnownPair);
}

bool VyrDistanceInitCandidates::InsertExtraCandidate(const VyrDistanceInitCandidate& candidate,
                                                     const VyrTolerance& tolerance, double margin) {
  if (!HasCells(candidate)) return InsertCandidate(candidate, tolerance, margin);
  for (VyrDistanceInitCandidate& other : candidates_) {
    if (!HasSameCells(candidate, other)) continue;
    // The entry of the same cells is updated in place, so it needs no free room, and on equal
    // distance the older one stays.
    if (other.squaredDistance <= candidate.squaredDistance) return false;
    other = candidate;
    best_ = std::min(best_, candidate.squaredDistance);
    return true;
  }
  return Offer(candidate, false);
}

bool VyrDistanceInitCandidates::AppendCandidates(const VyrDistanceInitCandidates& source, int count) {
  // Checked before the loop, so either the first count entries are copied or none.
  if (source.Size() < count || Size() + count > capacity_) return false;
  for (int i = 0; i < count; ++i) {
    candidates_.push_back(source[i]);
    best_ = std::min(best_, source[i].squaredDistance);
  }
  return true;
}

void VyrDistanceInitCandidates::SortCandidates() {
  std::stable_sort(candidates_.begin(), candidates_.end(),
                   [](const auto& a, const auto& b) { return a.squaredDistance < b.squaredDistance; });
}

bool VyrDistanceInitCandidatesPair::InsertCandidateOrExtra(const VyrDistanceInitCandidate& candidate,
                                                           const VyrTolerance& tolerance, double margin) {
  if (main.InsertCandidate(candidate, tolerance, margin)) return true;
  // A pair of cells that main already holds is not repeated in extra.
  if (main.IsTooFar(candidate.squaredDistance, margin) || main.HasCellsOf(candidate)) return false;
  return extra.InsertExtraCandidate(candidate, tolerance, margin);
}

// On equal distance main wins. The pointer leads into one of the lists, so inserting or sorting
// again can change what it shows.
const VyrDistanceInitCandidate* VyrDistanceInitCandidatesPair::Sort() {
  main.SortCandidates();
  extra.SortCandidates();
  if (main.Size() == 0 && extra.Size() == 0) return nullptr;
  const bool isExtra = main.Size() == 0 || (extra.Size() > 0 && extra[0].squaredDistance < main[0].squaredDistance);
  return isExtra ? &extra[0] : &main[0];
}
