/*
 * Finds the nearest places between two sets of elements. A first pass computes a few pairs whose
 * boxes promise a small distance, so that a tight bound is known early. The second pass runs each
 * element of the first set against the whole second set under that bound. Both use one kernel,
 * which passes over pairs it has already computed, and both stop at contact.
 */
#include "VyrDistanceMinBodyFDM.h"

#include "BodyFDM.h"
#include "VyrDistanceMinCellFDM.h"

VyrNearestPlaces VyrDistanceMinBodyFDM::Run(double bound) {
  VyrNearestPlaces best;
  for (const Candidate& pair : IdentifyClosestCells()) {
    if (kernel_.IsContact(best)) return best;
    best.Improve(
        kernel_.Run(*first_.GetElem(pair.first), *second_.GetElem(pair.second), kernel_.GetBoundAfter(best, bound)));
  }
  for (int i = 1; i <= first_.GetNbElems() && !kernel_.IsContact(best); ++i) {
    best.Improve(kernel_.ComputeOnElements(*first_.GetElem(i), second_, kernel_.GetBoundAfter(best, bound)));
  }
  return best;
}

std::vector<VyrDistanceMinBodyFDM::Candidate> VyrDistanceMinBodyFDM::IdentifyClosestCells() const {
  // With a setting of 10 and sets of 4 and 7 elements, 4 pairs are kept; a negative setting gives
  // none.
  const std::size_t wanted = std::max(0, std::min({maxNumberOfTests_, first_.GetNbElems(), second_.GetNbElems()}));
  std::vector<Candidate> closest;
  if (wanted == 0) return closest;
  for (int i = 1; i <= first_.GetNbElems(); ++i) {
    const VyrMathBox& box = first_.GetElem(i)->GetBox();
    if (box.IsEmpty()) continue;
    const VyrMathPoint centre = box.GetCenter();
    const auto isWanted = [&](const Candidate& pair) {
      // The list is kept sorted, so the last entry is the one a new pair has to beat once the list
      // is full.
      return closest.size() < wanted || pair.IsBefore(closest.back());
    };
    const auto mayHoldOne = [&](const VyrMathBox& group) {
      const double gap = box.SquareDistanceTo(group);
      // A group is judged by the best any box in it could offer: neither the gap nor the distance
      // from the centre can be smaller for a member than for the group, so no better pair is lost.
      return isWanted({gap > 0, gap > 0 ? gap : group.SquareDistanceTo(centre), i, 0});
    };
    second_.GetTree().Walk(mayHoldOne, [&](int j) {
      const VyrMathBox& other = second_.GetElem(j + 1)->GetBox();
      const double gap = box.SquareDistanceTo(other);
      // Overlapping boxes all have a gap of 0, so the distance between centres ranks them instead.
      const Candidate pair{gap > 0, gap > 0 ? gap : centre.SquareDistanceTo(other.GetCenter()), i, j + 1};
      if (!isWanted(pair)) return;
      if (closest.size() == wanted) closest.pop_back();
      closest.insert(std::upper_bound(closest.begin(), closest.end(), pair,
                                      [](const Candidate& a, const Candidate& b) { return a.IsBefore(b); }),
                     pair);
    });
  }
  return closest;
}
