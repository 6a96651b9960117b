#include "VyrCommonStretch.h"

#include <algorithm>
#include <cmath>

#include "VyrNearestTurn.h"
#include "VyrSurSurEquations.h"

namespace {

// How many steps the whole curve takes at least.
constexpr int kLeastSteps = 16;
// Pairs of one that needs no way along it.
constexpr std::size_t kClearCrossing = 3;
// Of the tolerance: what stays just that far away does not leave it by rounding.
constexpr double kLeastParting = 1e-6;

// Whether a curve grazes the end of a surface, beside which it is: it neither comes from inside nor goes away there.
bool RunsAlongEnd(const VyrGeoView& curve, const VyrGeoView& surface, const VyrGeoPlace& place) {
  constexpr double kLargestSine = 0.1;
  VyrGeoJet jet, border;
  curve.Eval(place.a, 1, jet);
  surface.Eval(place.b, 1, border);
  for (const int k : {0, 1}) {
    const VyrMathVector &across = border.d[k], &along = border.d[1 - k];
    const bool isAtEnd = place.b[k] <= surface.GetRange().low[k] || place.b[k] >= surface.GetRange().high[k];
    if (!isAtEnd || along.SquareNorm() == 0) continue;
    const VyrMathVector outwards = across - along * (across * along / along.SquareNorm());
    if (std::abs(outwards * jet.d[0]) > kLargestSine * outwards.Norm() * jet.d[0].Norm()) return false;
  }
  return true;
}

}  // namespace

VyrCommonStretch::VyrCommonStretch(const VyrGeoView& curve, const VyrGeoView& other, const VyrGeoPlace& seed,
                                   double tolerance, double resolution, std::optional<double> shortest)
    : curve_(curve),
      other_(other),
      tolerance_(tolerance * (1 + kLeastParting)),
      resolution_(resolution),
      endsTogether_(!shortest) {
  if (shortest && TakeCrossing(seed)) return;
  std::vector<VyrGeoPlace> before;
  low_ = Walk(seed, -1, before);
  pairs_.reserve(before.size() + kLeastSteps + 2);
  pairs_.assign(before.rbegin(), before.rend());
  pairs_.push_back(seed);
  high_ = Walk(seed, 1, pairs_);
  if (curve_.IsWholeTurn(0) && high_.place.a[0] - low_.place.a[0] >= curve_.GetPeriod(0)) TakeWholeTurn();

  closest_ = seed;
  for (const VyrGeoPlace& pair : pairs_) {
    if (pair.distance < closest_.distance - 1e-3 * tolerance_) closest_ = pair;
  }
  if (!shortest) return;
  Judge(*shortest);
  // The seed may be an end of an input near which they cross.
  if (isPoint_ || closest_.distance < 0.01 * tolerance_) return;
  closest_ = FindClosest();
  pairs_.insert(std::upper_bound(pairs_.begin(), pairs_.end(), closest_.a[0],
                                 [](double t, const VyrGeoPlace& pair) { return t < pair.a[0]; }),
                closest_);
  Judge(*shortest);
}

// What crosses like straight lines parts where these do, and no way along it has to be followed.
bool VyrCommonStretch::TakeCrossing(const VyrGeoPlace& seed) {
  constexpr double kNothing = 1e-3, kStraight = 0.05;  // of the tolerance
  if (seed.distance > kNothing * tolerance_) return false;
  VyrGeoJet jet, other;
  curve_.Eval(seed.a, 1, jet);
  other_.Eval(seed.b, 1, other);
  VyrMathVector apart = jet.d[0];
  if (other_.GetDimension() == 2) {
    const VyrMathVector normal = other.d[0] ^ other.d[1];
    if (normal.SquareNorm() == 0) return false;
    apart = normal * (apart * normal / normal.SquareNorm());
  } else if (other.d[0].SquareNorm() > 0) {
    apart = apart - other.d[0] * (apart * other.d[0] / other.d[0].SquareNorm());
  }
  constexpr double kLeastSine = 0.1;
  if (other_.GetDimension() == 0 || apart.Norm() <= kLeastSine * jet.d[0].Norm()) return false;

  const double reach = tolerance_ / apart.Norm();
  const auto isNothing = [&](double step, const VyrGeoJet& there) {
    return std::abs(step) * there.d[0].Norm() <= kNothing * tolerance_;
  };
  const auto isInside = [](const VyrGeoView& view, const double* at) {
    for (int k = 0; k < view.GetDimension(); ++k) {
      if (at[k] <= view.GetRange().low[k] || at[k] >= view.GetRange().high[k]) return false;
    }
    return true;
  };
  End ends[2] = {{seed, true}, {seed, true}};  // where a curve ends in the seed, the way does
  for (const int end : {0, 1}) {
    VyrGeoPlace place = seed;
    place.a[0] += end == 0 ? -reach : reach;
    if (!isInside(curve_, place.a)) {
      const double last = std::clamp(place.a[0], curve_.GetRange().low[0], curve_.GetRange().high[0]);
      if (curve_.IsWholeTurn(0) || !isNothing(last - seed.a[0], jet)) return false;
      continue;
    }
    Foresee(place.a[0], seed, place.b);
    if (!isInside(other_, place.b)) {
      if (other_.GetDimension() != 1 || !isNothing(place.b[0] - seed.b[0], other)) return false;
      continue;
    }
    place.onA = curve_.EvalPoint(place.a);
    place.onB = other_.EvalPoint(place.b);
    place.distance = place.onA.DistanceTo(place.onB);
    if (std::abs(place.distance - tolerance_) > kStraight * tolerance_) return false;
    ends[end] = {place, false};
  }
  const VyrGeoPlace &low = ends[0].place, &high = ends[1].place;
  double corner = 0;
  if (VyrFindCorner(curve_, 0, low.a[0], high.a[0], corner)) return false;
  for (int k = 0; k < other_.GetDimension(); ++k) {
    const auto [from, to] = std::minmax(low.b[k], high.b[k]);
    if (VyrFindCorner(other_, k, from - 2 * tolerance_, to + 2 * tolerance_, corner)) return false;
  }
  pairs_ = {low, seed, high};
  closest_ = seed;
  low_ = ends[0];
  high_ = ends[1];
  return isPoint_ = true;
}

void VyrCommonStretch::Judge(double shortest) {
  double lengthLow = 0, lengthHigh = 0;
  for (std::size_t i = 1; i < pairs_.size(); ++i) {
    (pairs_[i].a[0] <= closest_.a[0] ? lengthLow : lengthHigh) += pairs_[i].onA.DistanceTo(pairs_[i - 1].onA);
  }
  const double length = lengthLow + lengthHigh;
  if (low_.cut && high_.cut) {
    isPoint_ = length <= shortest;
  } else {
    isPoint_ = ((low_.cut && lengthLow <= lengthHigh) || RisesTowards(low_)) &&
               ((high_.cut && lengthHigh <= lengthLow) || RisesTowards(high_));
  }
  // Ends that meet tangentially; both ends of the stretch would be moved onto theirs.
  isPoint_ = isPoint_ || length <= std::min(shortest, 2 * resolution_);
}

// Where a place of the other input arrives that runs beside the curve from the last pair on.
void VyrCommonStretch::Foresee(double t, const VyrGeoPlace& from, double* b) const {
  VyrGeoJet jet, other;
  curve_.Eval(from.a, 1, jet);
  other_.Eval(from.b, 1, other);
  const VyrMathVector way = jet.d[0] * (t - from.a[0]);
  double step[2] = {0, 0};
  if (other_.GetDimension() == 2) {
    VyrSolveInTangentPlane(other, way, step[0], step[1]);
  } else if (const double speed = other.d[0].SquareNorm(); speed > 0) {
    step[0] = way * other.d[0] / speed;
  }
  for (int k = 0; k < other_.GetDimension(); ++k) {
    b[k] = from.b[k] + step[k];
    if (!other_.IsWholeTurn(k)) b[k] = std::clamp(b[k], other_.GetRange().low[k], other_.GetRange().high[k]);
  }
}

// The nearest place of the other input to a point of the curve, followed from the last pair. Beyond: the other input
// stops before it.
VyrGeoPlace VyrCommonStretch::Follow(double t, const VyrGeoPlace& from, bool& beyond) const {
  VyrGeoPlace place = from;
  place.a[0] = t;
  place.onA = curve_.EvalPoint(place.a);
  place.distance = VyrFindNear(other_, place.onA, place.b, &beyond);
  // Round a sharp bend the way from the last pair may lead elsewhere, also to a place within the tolerance.
  if (place.distance > std::min(tolerance_, 2 * from.distance + resolution_) && from.distance <= tolerance_) {
    double ahead[2];
    Foresee(t, from, ahead);
    bool isBeyond = false;
    const double distance = VyrFindNear(other_, place.onA, ahead, &isBeyond);
    if (distance < place.distance) {
      std::copy(ahead, ahead + other_.GetDimension(), place.b);
      place.distance = distance;
      beyond = isBeyond;
    }
  }
  if (beyond && other_.GetDimension() == 2 && RunsAlongEnd(curve_, other_, place)) beyond = false;
  // Beside a corner the other input may lead on round it.
  for (int k = 0; k < other_.GetDimension(); ++k) {
    double at[2] = {from.b[0], from.b[1]};
    if (!VyrFindCorner(other_, k, at[k] - 2 * tolerance_, at[k] + 2 * tolerance_, at[k])) continue;
    bool isBeyond = false;
    const double distance = VyrFindNear(other_, place.onA, at, &isBeyond);
    if (distance >= place.distance) continue;
    std::copy(at, at + other_.GetDimension(), place.b);
    place.distance = distance;
    beyond = isBeyond;
  }
  place.onB = other_.EvalPoint(place.b);
  return place;
}

// Between two pairs that are so far apart the inputs cannot leave the tolerance by more than a part of it.
double VyrCommonStretch::GetStep(const VyrGeoPlace& from) const {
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
  const double least = 0.1 * resolution_ / std::sqrt(speed + 1e-300);
  return std::min(std::max(std::sqrt(2 * tolerance_ / (bend + 1e-300)), least), most);
}

// Where inputs that are within the tolerance at both ends of a step leave it in between, as a curve does that passes
// through a ball by little more.
std::optional<double> VyrCommonStretch::FindParting(const VyrGeoPlace& from, const VyrGeoPlace& to) const {
  constexpr double kNear = 0.7;  // of the tolerance: from less on no step can leave it
  constexpr int kTurns = 12;
  if (std::max(from.distance, to.distance) < kNear * tolerance_) return std::nullopt;
  double low = from.a[0], high = to.a[0];
  for (int turn = 0; turn < kTurns; ++turn) {
    const double at[2] = {low + (high - low) / 3, high - (high - low) / 3};
    double apart[2];
    for (const int i : {0, 1}) {
      bool beyond = false;
      apart[i] = Follow(at[i], from, beyond).distance;
      if (apart[i] > tolerance_) return at[i];
    }
    (apart[0] > apart[1] ? high : low) = at[apart[0] > apart[1] ? 1 : 0];
  }
  return std::nullopt;
}

VyrCommonStretch::End VyrCommonStretch::Walk(const VyrGeoPlace& seed, int sense,
                                             std::vector<VyrGeoPlace>& pairs) const {
  // On a closed curve the way goes on across the seam, at most once round.
  const double limit = curve_.IsWholeTurn(0) ? seed.a[0] + sense * curve_.GetPeriod(0)
                       : sense > 0           ? curve_.GetRange().high[0]
                                             : curve_.GetRange().low[0];
  VyrGeoPlace last = seed;
  while ((limit - last.a[0]) * sense > 0) {
    double next = last.a[0] + sense * GetStep(last);
    if ((limit - next) * sense < 0 || next == last.a[0]) next = limit;
    // No step leads round a corner.
    const double beside = last.a[0] + sense * 1e-12 * (1 + std::abs(last.a[0]));
    double corner = 0;
    if ((next - beside) * sense > 0 && VyrFindCorner(curve_, 0, beside, next, corner)) next = corner;
    bool beyond = false;
    VyrGeoPlace place = Follow(next, last, beyond);
    if (const auto parting = place.distance <= tolerance_ ? FindParting(last, place) : std::nullopt) {
      next = *parting;
      place = Follow(next, last, beyond);
    }
    if (place.distance <= tolerance_ && (!beyond || (endsTogether_ && next == limit))) {
      pairs.push_back(place);
      last = place;
      continue;
    }
    // Between the two they part, which needs no sharp place, or the other input stops.
    VyrGeoJet jet;
    curve_.Eval(last.a, 1, jet);
    const double nothing = 0.1 * resolution_ / (jet.d[0].Norm() + 1e-300);
    double inside = last.a[0], outside = next;
    VyrGeoPlace end = last;
    bool part = place.distance > tolerance_, cut = !part;
    for (int turn = 0; turn < 60; ++turn) {
      const double middle = 0.5 * (inside + outside);
      if (std::abs(outside - inside) <= (part ? nothing : 1e-12 * (1 + std::abs(middle))) || middle == inside ||
          middle == outside) {
        break;
      }
      bool stops = false;
      const VyrGeoPlace tried = Follow(middle, end, stops);
      if (tried.distance <= tolerance_ && !stops) {
        inside = middle;
        end = tried;
      } else {
        outside = middle;
        part = tried.distance > tolerance_;
        cut = !part;
      }
    }
    pairs.push_back(end);
    return {end, cut};
  }
  return {last, true};
}

bool VyrCommonStretch::RisesTowards(const End& end) const {
  bool beyond = false;
  const VyrGeoPlace half = Follow(0.5 * (closest_.a[0] + end.place.a[0]), closest_, beyond);
  return half.distance - closest_.distance >= 0.125 * (tolerance_ - closest_.distance);
}

// Both run together all the way round: the stretch begins where the curve does.
void VyrCommonStretch::TakeWholeTurn() {
  const double low = curve_.GetRange().low[0], high = curve_.GetRange().high[0];
  const auto nearest = std::lower_bound(pairs_.begin(), pairs_.end(), low,
                                        [](const VyrGeoPlace& pair, double t) { return pair.a[0] < t; });
  bool beyond = false;
  const VyrGeoPlace first = Follow(low, nearest == pairs_.end() ? pairs_.back() : *nearest, beyond);
  pairs_.clear();
  low_ = {first, true};
  high_ = Walk(first, 1, pairs_);
  pairs_.insert(pairs_.begin(), first);
  while (pairs_.size() > 1 && pairs_.back().a[0] >= high) pairs_.pop_back();
  high_ = {Follow(high, pairs_.back(), beyond), true};
  pairs_.push_back(high_.place);
}

namespace {

// The end of an input that can be reached from a place without leaving its surroundings.
bool FindEndNearby(const VyrGeoView& view, double at, const VyrMathPoint& point, double resolution, double& end) {
  if (view.IsWholeTurn(0)) return false;
  for (double limit : {view.GetRange().low[0], view.GetRange().high[0]}) {
    const double middle = 0.5 * (limit + at);
    if (view.EvalPoint(&limit).DistanceTo(point) > resolution ||
        view.EvalPoint(&middle).DistanceTo(point) > resolution) {
      continue;
    }
    end = limit;
    return true;
  }
  return false;
}

}  // namespace

// The other curve's end first, since the curve's own one counts for more.
void VyrCommonStretch::MoveOntoEnds(End& end) const {
  VyrGeoPlace& place = end.place;
  double limit = 0;
  if (other_.GetDimension() == 1 && FindEndNearby(other_, place.b[0], place.onB, resolution_, limit)) {
    place.b[0] = limit;
    place.onB = other_.EvalPoint(place.b);
    VyrFindNear(curve_, place.onB, place.a);
    place.onA = curve_.EvalPoint(place.a);
  }
  if (FindEndNearby(curve_, place.a[0], place.onA, resolution_, limit) && limit != place.a[0]) {
    place.a[0] = limit;
    place.onA = curve_.EvalPoint(place.a);
    VyrFindNear(other_, place.onA, place.b);
    if (other_.GetDimension() == 1) FindEndNearby(other_, place.b[0], place.onB, resolution_, place.b[0]);
    place.onB = other_.EvalPoint(place.b);
  }
  place.distance = place.onA.DistanceTo(place.onB);
}

// Parameters in closed directions are brought into the range; along a stretch they go on beyond it.
void VyrCommonStretch::Unwind(VyrGeoPlace& place, VyrGeoPlace* together) const {
  const auto turn = [](const VyrGeoView& view, int k, double& at, double* with) {
    if (!view.IsWholeTurn(k)) return;
    const double low = view.GetRange().low[k], period = view.GetPeriod(k);
    const double shift = -period * std::floor((at - low) / period + 1e-12);
    if (shift == 0) return;
    at = std::max(at + shift, low);
    if (with) *with += shift;
  };
  turn(curve_, 0, place.a[0], together ? &together->a[0] : nullptr);
  for (int k = 0; k < other_.GetDimension(); ++k) {
    turn(other_, k, place.b[k], together ? &together->b[k] : nullptr);
  }
}

VyrGeoPlace VyrCommonStretch::GetClosest() const {
  VyrGeoPlace place = closest_;
  Unwind(place, nullptr);
  return place;
}

std::vector<VyrGeoPlace> VyrCommonStretch::FindPlaces() const {
  constexpr double kCrossing = 0.01, kApart = 0.125;  // of the tolerance: at a crossing, and between two
  // What dips into a surface by less than the tolerance only touches it.
  const bool isTouch = closest_.distance > kCrossing * tolerance_ || other_.GetDimension() != 1;
  if (isTouch || pairs_.size() == kClearCrossing) return {GetClosest()};
  std::vector<VyrGeoPlace> places;
  const auto add = [&](VyrGeoPlace place) {
    Unwind(place, nullptr);
    places.push_back(place);
  };
  // At a flat angle a place near the crossing is as close as that.
  add(FindClosest());
  const auto addOnWay = [&](auto from, auto to) {
    double farthest = 0;  // since the last crossing
    for (auto pair = from; pair != to && pair + 1 != to; ++pair) {
      farthest = std::max(farthest, pair->distance);
      if (farthest < kApart * tolerance_ || pair == from || pair->distance > (pair - 1)->distance ||
          pair->distance > (pair + 1)->distance) {
        continue;
      }
      const VyrGeoPlace place = FindClosest(*pair);
      if (place.distance > kCrossing * tolerance_) continue;
      add(place);
      farthest = 0;
    }
  };
  const auto closest = std::ranges::lower_bound(pairs_, closest_.a[0], {}, [](const auto& pair) { return pair.a[0]; });
  addOnWay(closest, pairs_.end());
  addOnWay(std::make_reverse_iterator(closest), pairs_.rend());
  return places;
}

VyrGeoPlace VyrCommonStretch::FindClosest(const VyrGeoPlace& pair) const {
  constexpr double kGolden = 0.6180339887498949;
  const auto beside = [&](auto from, auto to) {
    const auto found = std::find_if(from, to, [&](const VyrGeoPlace& other) { return other.a[0] != pair.a[0]; });
    return found == to ? pair.a[0] : found->a[0];
  };
  const auto at = std::partition_point(pairs_.begin(), pairs_.end(),
                                       [&](const VyrGeoPlace& other) { return other.a[0] < pair.a[0]; });
  double low = beside(std::make_reverse_iterator(at), pairs_.rend()), high = beside(at, pairs_.end());
  bool beyond = false;
  const auto follow = [&](double ratio) { return Follow(std::lerp(low, high, ratio), pair, beyond); };
  VyrGeoPlace first = follow(1 - kGolden), second = follow(kGolden), best = pair;
  for (int turn = 0; turn < 60 && first.a[0] != second.a[0]; ++turn) {
    const bool isFirst = first.distance < second.distance;
    if ((isFirst ? first : second).distance < best.distance) best = isFirst ? first : second;
    (isFirst ? high : low) = (isFirst ? second : first).a[0];
    (isFirst ? second : first) = isFirst ? first : second;
    (isFirst ? first : second) = follow(isFirst ? 1 - kGolden : kGolden);
  }
  return best;
}

VyrGeoStretch VyrCommonStretch::GetStretch() const {
  End start = low_, end = high_;
  MoveOntoEnds(start);
  MoveOntoEnds(end);
  Unwind(start.place, &end.place);
  VyrGeoStretch stretch{start.place, end.place, GetClosest(), std::max(start.place.distance, end.place.distance)};
  const double shiftA = start.place.a[0] - low_.place.a[0];
  const double turnA = curve_.IsWholeTurn(0) ? curve_.GetPeriod(0) * std::round(shiftA / curve_.GetPeriod(0)) : 0;
  stretch.pairs.reserve(pairs_.size() + 2);
  stretch.pairs.push_back(start.place);
  for (VyrGeoPlace pair : pairs_) {
    pair.a[0] += turnA;
    if (pair.a[0] <= start.place.a[0] || pair.a[0] >= end.place.a[0]) continue;
    for (int k = 0; k < other_.GetDimension(); ++k) {
      if (!other_.IsWholeTurn(k)) continue;
      pair.b[k] = VyrGetNearestTurn(pair.b[k], stretch.pairs.back().b[k], other_.GetPeriod(k));
    }
    stretch.pairs.push_back(pair);
    stretch.distance = std::max(stretch.distance, pair.distance);
  }
  stretch.pairs.push_back(end.place);
  return stretch;
}

bool VyrCommonStretch::Covers(double lowA, double highA, const double* lowB, const double* highB) const {
  if (!curve_.IsWholeTurn(0)) return CoversTurn(lowA, highA, lowB, highB);
  const double period = curve_.GetPeriod(0);
  return CoversTurn(lowA, highA, lowB, highB) || CoversTurn(lowA - period, highA - period, lowB, highB) ||
         CoversTurn(lowA + period, highA + period, lowB, highB);
}

bool VyrCommonStretch::CoversTurn(double lowA, double highA, const double* lowB, const double* highB) const {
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
  if (first != pairs_.begin()) --first;
  if (last == pairs_.end()) --last;
  VyrGeoJet jet;
  other_.Eval(first->b, 1, jet);
  for (int k = 0; k < other_.GetDimension(); ++k) {
    double low = first->b[k], high = first->b[k];
    for (auto pair = first; pair <= last; ++pair) {
      low = std::min(low, pair->b[k]);
      high = std::max(high, pair->b[k]);
    }
    // Where a parameter does not move the point, as at a pole, all its values are one place.
    const double room = 2 * tolerance_ / (jet.d[k].Norm() + 1e-300), period = other_.GetPeriod(k);
    const auto meets = [&](double shift) { return highB[k] + shift >= low - room && lowB[k] + shift <= high + room; };
    if (!meets(0) && !(other_.IsWholeTurn(k) && (meets(period) || meets(-period)))) return false;
  }
  return true;
}
