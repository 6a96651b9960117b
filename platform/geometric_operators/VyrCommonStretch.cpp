/*
 * Grows a common stretch out of one seed pair by stepping along the curve and looking up the
 * nearest place of the other input each time. The constructor does all the walking, first towards
 * the low end and then towards the high one, and then picks the closest pair and decides between
 * point and stretch. Each step starts from the pair before it, which keeps the walk on one branch.
 * GetStretch and Covers only read what the walks left. Both inputs are held by reference and must
 * outlive the object.
 */
#include "VyrCommonStretch.h"

namespace {

// How many steps the whole curve takes at least.
constexpr int kLeastSteps = 16;

}  // namespace

VyrCommonStretch::VyrCommonStretch(const VyrGeoView& curve, const VyrGeoView& other, const VyrGeoPlace& seed,
                                   double tolerance, double resolution)
    : curve_(curve), other_(other), tolerance_(tolerance), resolution_(resolution) {
  // The walk down delivers falling parameters, so it is collected apart and reversed. From a seed
  // at 5, the pairs 4, 3 below and 6, 7 above become 3, 4, 5, 6, 7. Covers searches by halves and
  // needs this order.
  std::vector<VyrGeoPlace> before;
  low_ = Walk(seed, -1, before);
  pairs_.assign(before.rbegin(), before.rend());
  pairs_.push_back(seed);
  high_ = Walk(seed, 1, pairs_);

  closest_ = seed;
  for (const VyrGeoPlace& pair : pairs_) {
    // A pair must be closer by a thousandth of the tolerance to win, so that rounding along an
    // even stretch does not pull the closest place away from the seed.
    if (pair.distance < closest_.distance - 1e-3 * tolerance_) closest_ = pair;
  }
  const double lengthLow = closest_.onA.DistanceTo(low_.place.onA),
               lengthHigh = closest_.onA.DistanceTo(high_.place.onA);
  // With both ends cut the distance never had to rise, so only the size decides: at a resolution
  // of 0.001, chords of 0.004 and 0.005 still make a point.
  if (low_.cut && high_.cut) {
    isPoint_ = lengthLow + lengthHigh <= 10 * resolution_;
  } else {
    // An end where the inputs part must show a real rise of the distance; a cut end counts only if
    // it is no farther from the closest pair than the opposite end.
    isPoint_ = (low_.cut ? lengthLow <= lengthHigh : RisesTowards(low_)) &&
               (high_.cut ? lengthHigh <= lengthLow : RisesTowards(high_));
  }
}

// The nearest place of the other input to a point of the curve, followed from the last pair. Beyond: the other input
// stops before it.
VyrGeoPlace VyrCommonStretch::Follow(double t, const VyrGeoPlace& from, bool& beyond) const {
  VyrGeoPlace place = from;
  place.a[0] = t;
  place.onA = curve_.EvalPoint(place.a);
  place.distance = VyrFindNear(other_, place.onA, place.b, &beyond);
  place.onB = other_.EvalPoint(place.b);
  return place;
}

// Between two pairs that are so far apart the inputs cannot leave the tolerance by more than a part of it.
double VyrCommonStretch::GetStep(const VyrGeoPlace& from) const {
  // A step h strays from a straight line by about bend * h * h / 2, and solving for the tolerance
  // gives the root below: tolerance 0.01 and bend 2 allow 0.1. The other input's second
  // derivatives are first scaled to the curve's speed.
  VyrGeoJet jetA, jetB;
  curve_.Eval(from.a, 2, jetA);
  other_.Eval(from.b, 2, jetB);
  const double speed = jetA.d[0].SquareNorm();
  double bend = jetA.dd[0].Norm();
  for (int k = 0; k < other_.GetDimension(); ++k) {
    const double length = jetB.d[k].SquareNorm();
    if (length > 0) bend += jetB.dd[2 * k].Norm() * speed / length;
  }
  const double most = curve_.GetRange().Size(0) / kLeastSteps;
  // A tenth of the resolution, turned from a length into a parameter. The tiny addends keep a zero
  // speed or bend from dividing by zero.
  const double least = 0.1 * resolution_ / std::sqrt(speed + 1e-300);
  return std::min(std::max(std::sqrt(2 * tolerance_ / (bend + 1e-300)), least), most);
}

VyrCommonStretch::End VyrCommonStretch::Walk(const VyrGeoPlace& seed, int sense,
                                             std::vector<VyrGeoPlace>& pairs) const {
  const double limit = sense > 0 ? curve_.GetRange().high[0] : curve_.GetRange().low[0];
  VyrGeoPlace last = seed;
  // Multiplying by the sense lets one test serve both directions. A seed already on the limit
  // takes no step and comes back as a cut end.
  while ((limit - last.a[0]) * sense > 0) {
    double next = last.a[0] + sense * GetStep(last);
    // Landing exactly on the limit ends the loop and lets MoveOntoEnds compare for equality.
    if ((limit - next) * sense < 0) next = limit;
    bool beyond = false;
    const VyrGeoPlace place = Follow(next, last, beyond);
    if (place.distance <= tolerance_ && !beyond) {
      pairs.push_back(place);
      last = place;
      continue;
    }
    // Between the two they part, or the other input stops.
    double inside = last.a[0], outside = next;
    VyrGeoPlace end = last;
    bool cut = false;
    // Halves the gap between the last good parameter and the first bad one. The end is always a
    // pair that passed, and cut follows the latest failed try: true only if the other input
    // stopped while still within the tolerance.
    for (int turn = 0; turn < 60; ++turn) {
      const double middle = 0.5 * (inside + outside);
      if (std::abs(outside - inside) <= 1e-12 * (1 + std::abs(middle)) || middle == inside || middle == outside) break;
      bool stops = false;
      const VyrGeoPlace tried = Follow(middle, end, stops);
      if (tried.distance <= tolerance_ && !stops) {
        inside = middle;
        end = tried;
      } else {
        outside = middle;
        cut = stops && tried.distance <= tolerance_;
      }
    }
    pairs.push_back(end);
    return {end, cut};
  }
  return {last, true};
}

bool VyrCommonStretch::RisesTowards(const End& end) const {
  bool beyond = false;
  // A distance growing with the square of the way has a quarter of its rise at half way. Half of
  // that is asked for: from 0 to a tolerance of 0.008, at least 0.001.
  const VyrGeoPlace half = Follow(0.5 * (closest_.a[0] + end.place.a[0]), closest_, beyond);
  return half.distance - closest_.distance >= 0.125 * (tolerance_ - closest_.distance);
}

void VyrCommonStretch::MoveOntoEnds(End& end) const {
  // The curve's own ends first, then those of the other curve.
  for (double limit : {curve_.GetRange().low[0], curve_.GetRange().high[0]}) {
    if (end.place.a[0] == limit || curve_.EvalPoint(&limit).DistanceTo(end.place.onA) > resolution_) continue;
    // On a closed curve over 0 to 1, a place at 0.01 is also near the end at 1 in space, but the
    // middle at 0.505 lies far off and rules that end out.
    const double middle = 0.5 * (limit + end.place.a[0]);
    if (curve_.EvalPoint(&middle).DistanceTo(end.place.onA) > resolution_) continue;  // the other end of a closed curve
    bool beyond = false;
    end.place = Follow(limit, end.place, beyond);
  }
  if (other_.GetDimension() != 1) return;
  for (double limit : {other_.GetRange().low[0], other_.GetRange().high[0]}) {
    if (end.place.b[0] == limit || other_.EvalPoint(&limit).DistanceTo(end.place.onB) > resolution_) continue;
    const double middle = 0.5 * (limit + end.place.b[0]);
    if (other_.EvalPoint(&middle).DistanceTo(end.place.onB) > resolution_) continue;
    // Only the place on the other curve moves here, so the distance is measured anew instead of
    // being followed.
    end.place.b[0] = limit;
    end.place.onB = other_.EvalPoint(end.place.b);
    end.place.distance = end.place.onA.DistanceTo(end.place.onB);
  }
}

VyrGeoStretch VyrCommonStretch::GetStretch() const {
  // Works on copies, so Covers goes on judging by the ends as walked. Moving an end can raise its
  // distance, which is why both ends enter the maximum beside the pairs.
  End start = low_, end = high_;
  MoveOntoEnds(start);
  MoveOntoEnds(end);
  VyrGeoStretch stretch{start.place, end.place, std::max(start.place.distance, end.place.distance)};
  for (const VyrGeoPlace& pair : pairs_) stretch.distance = std::max(stretch.distance, pair.distance);
  return stretch;
}

bool VyrCommonStretch::Covers(double lowA, double highA, const double* lowB, const double* highB) const {
  // Nothing else is told apart from the stretch so close to its ends.
  const auto margin = [this](const VyrGeoPlace& at) {
    VyrGeoJet jet;
    curve_.Eval(at.a, 1, jet);
    return 0.25 * resolution_ / (jet.d[0].Norm() + 1e-300);
  };
  if (lowA < low_.place.a[0] - margin(low_.place) || highA > high_.place.a[0] + margin(high_.place)) return false;

  // The pairs around the range: the pieces are flat, so only one branch of the other input runs through it.
  auto first = std::lower_bound(pairs_.begin(), pairs_.end(), lowA,
                                [](const VyrGeoPlace& pair, double t) { return pair.a[0] < t; });
  auto last =
      std::upper_bound(first, pairs_.end(), highA, [](double t, const VyrGeoPlace& pair) { return t < pair.a[0]; });
  // Takes in one pair on either side of the range. Last is included in the loop below, so it must
  // not stay at end(); the list holds at least the seed, so stepping back is possible.
  if (first != pairs_.begin()) --first;
  if (last == pairs_.end()) --last;
  for (int k = 0; k < other_.GetDimension(); ++k) {
    double low = first->b[k], high = first->b[k];
    for (auto pair = first; pair <= last; ++pair) {
      low = std::min(low, pair->b[k]);
      high = std::max(high, pair->b[k]);
    }
    if (highB[k] < low - 2 * tolerance_ || lowB[k] > high + 2 * tolerance_) return false;
  }
  return true;
}
