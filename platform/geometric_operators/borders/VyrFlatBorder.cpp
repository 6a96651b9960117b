#include "VyrFlatBorder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>

#include "VyrMathConstants.h"
#include "VyrNearestTurn.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrUnitedSets.h"

namespace {

// A way that meets a border at a smaller sine may have passed it by.
constexpr double kSmallestSine = 1e-4;
// Along a way that meets a seam this flatly, its two sides lie so many times farther apart.
constexpr double kFlatSeam = 10;
// Share of its room that half a chord needs: all others bend one way, the most unevenly where they are straight at one
// end.
constexpr double kRoomOfHalf = 0.32;
// As many chains are looked at one by one as fast as in a tree.
constexpr std::size_t kFewChains = 8;

// For holes that can lie in one chain only its number, as the boxes of the chains tell, else -1. They tell nothing for
// regions side by side, or without an end.
std::vector<int> FindChainsAround(const VyrFlatBorder::Chains& chains, double resolution) {
  const int count = static_cast<int>(chains.size());
  std::vector<int> around(count, -1);
  const auto largest = std::ranges::max_element(chains, {}, [](const auto& chain) { return chain->GetArea(); });
  VyrMathPoint low, high;
  if (largest == chains.end() || !(*largest)->GetBox().GetExtremities(low, high)) return around;
  const int outermost = static_cast<int>(largest - chains.begin());
  const VyrMathBox within({low.GetX() + resolution, low.GetY() + resolution, -VyrMathInfinite},
                          {high.GetX() - resolution, high.GetY() - resolution, VyrMathInfinite});
  std::vector<VyrMathBox> islands(count);
  for (int i = 0; i < count; ++i) {
    if (i == outermost) continue;
    if (!within.IsContaining(chains[i]->GetBox())) return around;
    if (chains[i]->GetArea() >= 0) islands[i] = chains[i]->GetBox();
  }
  const VyrBoxTree tree(islands);
  for (int i = 0; i < count; ++i) {
    if (chains[i]->GetArea() < 0 && tree.Find(chains[i]->GetBox(), resolution).empty()) around[i] = outermost;
  }
  return around;
}

// The angle by which a chord, bent as its piece is, runs round a place.
double MeasureTurn(const VyrFlatChain::Piece& piece, const VyrFlatChain::Chord& chord, const VyrMathPoint2D& at) {
  const VyrMathVector2D start = chord.start - at, end = chord.end - at, way = chord.end - chord.start;
  const double length = way.Norm(), smallest = VyrFlatChain::kNearEnd * length;
  const bool isFar = std::abs(way ^ start) > chord.room * length || start * way > chord.room * length ||
                     end * way < -chord.room * length;
  if (chord.isBridge || isFar || chord.room <= 2 * smallest) return std::atan2(start ^ end, start * end);
  const double middle = 0.5 * (chord.from + chord.to), less = kRoomOfHalf * chord.room;
  const VyrMathPoint2D centre = piece.Eval(middle);
  // Halves of what has no length are no shorter.
  constexpr double kNoLength = 1e-9;
  if (length + (centre - chord.start).Norm() < kNoLength) return std::atan2(start ^ end, start * end);
  return MeasureTurn(piece, {chord.piece, false, chord.from, middle, chord.start, centre, less}, at) +
         MeasureTurn(piece, {chord.piece, false, middle, chord.to, centre, chord.end, less}, at);
}

}  // namespace

VyrFlatBorder::VyrFlatBorder(const VyrSurface* surface, short side, const VyrFlatBorder* known)
    : surface_(surface),
      side_(side),
      period_{surface->GetPeriod(1), surface->GetPeriod(2)},
      known_(known && known->side_ == side ? known : nullptr) {
  if (known_) chains_.reserve(known_->chains_.size() + 1);
}

void VyrFlatBorder::AddChain(std::shared_ptr<const VyrFlatChain> chain) {
  chordCount_ += static_cast<int>(chain->GetChords().size());
  hasOuter_ = hasOuter_ || chain->GetArea() > 0;
  chains_.push_back(std::move(chain));
}

bool VyrFlatBorder::IsUpToDate() const {
  return surface_->GetPeriod(1) == period_[0] && surface_->GetPeriod(2) == period_[1];
}

const VyrFlatChain& VyrFlatBorder::AddChain(std::vector<Piece> pieces) {
  const VyrFlatChain* like = nullptr;
  if (known_) {
    const Chains& chains = known_->chains_;
    const auto isSame = [&](const auto& chain) { return chain->IsOf(pieces); };
    auto same = chains.begin() + nextKnown_;
    if (same == chains.end() || !isSame(*same)) same = std::ranges::find_if(chains, isSame);
    if (same != chains.end()) {
      nextKnown_ = same + 1 - chains.begin();
      AddChain(*same);
      return *chains_.back();
    }
    // What is cut piece by piece is mostly the outline.
    constexpr std::size_t kFewPieces = 16;
    const auto longest = std::ranges::max_element(chains, {}, [](const auto& one) { return one->GetPieces().size(); });
    if (longest != chains.end() && pieces.size() > kFewPieces) like = longest->get();
  }
  AddChain(std::make_shared<const VyrFlatChain>(surface_, side_, std::move(pieces), like));
  return *chains_.back();
}

void VyrFlatBorder::GetExtremities(VyrMathPoint2D& low, VyrMathPoint2D& high) const {
  VyrMathBox whole;
  for (const auto& chain : chains_) whole.AddInside(chain->GetExtent());
  VyrMathPoint first, second;
  if (!whole.GetExtremities(first, second)) return;
  low.SetCoord(first.GetX(), first.GetY());
  high.SetCoord(second.GetX(), second.GetY());
}

void VyrFlatBorder::Close() {
  chains_.shrink_to_fit();
  known_ = nullptr;
}

VyrMathBox VyrFlatBorder::GetBox() const {
  if (chains_.size() > kFewChains) return GetTree().GetBox();
  VyrMathBox box;
  for (const auto& chain : chains_) box.AddInside(chain->GetBox());
  return box;
}

const VyrBoxTree& VyrFlatBorder::GetTree() const {
  if (chainsInTree_ != chains_.size()) {
    std::vector<VyrMathBox> boxes;
    for (const auto& chain : chains_) boxes.push_back(chain->GetBox());
    tree_ = VyrBoxTree(boxes);
    chainsInTree_ = chains_.size();
  }
  return tree_;
}

// ---- Straight ways

template <class Visit>
void VyrFlatBorder::VisitChains(const VyrMathPoint2D& from, const VyrMathPoint2D& to, Visit visit) const {
  if (chains_.size() <= kFewChains) {
    for (std::size_t i = 0; i < chains_.size(); ++i) visit(static_cast<int>(i));
    return;
  }
  const VyrMathPoint start(from.GetX(), from.GetY(), 0), end(to.GetX(), to.GetY(), 0);
  GetTree().Walk([&](const VyrMathBox& box) { return box.IsIntersecting(start, end); }, visit);
}

struct VyrFlatBorder::Way {
  Way(const VyrMathPoint2D& start, const VyrMathPoint2D& end, bool leavingOnly)
      : from(start), way(end - start), length(way.Norm()), isLeaving(leavingOnly) {}

  double GetHeight(const VyrMathPoint2D& at) const { return (way ^ (at - from)) / length; }
  double GetRatio(const VyrMathPoint2D& at) const { return way * (at - from) / (length * length); }

  const VyrMathPoint2D& from;
  const VyrMathVector2D way;
  const double length;
  const bool isLeaving;  // only where it leaves a region
};

VyrFlatBorder::Hit VyrFlatBorder::FindFirst(const VyrMathPoint2D& from, const VyrMathPoint2D& to, bool leaving,
                                            int except) const {
  Hit best;
  const auto meet = [&](const VyrMathPoint2D& start, const VyrMathPoint2D& end) {
    const Way way(start, end, leaving);
    if (way.length == 0) return;  // the place is on the border itself
    VisitChains(start, end, [&](int chain) {
      if (chain == except) return;
      chains_[chain]->VisitChords(
          start, end, [&](const Chord& chord) { Meet(way, chain, chord, (chord.end - chord.start).Norm(), best); });
    });
  };
  if (period_[0] <= 0 && period_[1] <= 0) {
    meet(from, to);
    return best;
  }
  // Instead of the images of the border, the way is moved by whole periods.
  VyrMathPoint low, high;
  if (!GetBox().GetExtremities(low, high)) return best;
  int first[2] = {0, 0}, last[2] = {0, 0};
  const double borderLow[2] = {low.GetX(), low.GetY()}, borderHigh[2] = {high.GetX(), high.GetY()};
  for (const int k : {0, 1}) {
    if (period_[k] <= 0) continue;
    const double a = VyrFlatChain::GetCoordinate(from, k), b = VyrFlatChain::GetCoordinate(to, k);
    first[k] = static_cast<int>(std::ceil((borderLow[k] - std::max(a, b)) / period_[k]));
    last[k] = static_cast<int>(std::floor((borderHigh[k] - std::min(a, b)) / period_[k]));
  }
  for (int i = first[0]; i <= last[0]; ++i) {
    for (int j = first[1]; j <= last[1]; ++j) {
      const VyrMathVector2D shift(i * period_[0], j * period_[1]);
      meet(from + shift, to + shift);
    }
  }
  return best;
}

void VyrFlatBorder::Meet(const Way& way, int chain, const Chord& chord, double whole, Hit& best) const {
  const double h0 = way.GetHeight(chord.start), h1 = way.GetHeight(chord.end);
  if (std::min(h0, h1) > chord.room || std::max(h0, h1) < -chord.room) return;
  const double room = chord.room / way.length, close = surface_->GetTolerance().GetResolution() / way.length;
  const auto [low, high] = std::minmax({way.GetRatio(chord.start), way.GetRatio(chord.end)});
  const double nearest = low - room;
  if (high + room < 0 || nearest > std::min(best.way + kFlatSeam * close, 1.0)) return;

  const Piece& piece = chains_[chain]->GetPieces()[chord.piece];
  if (chord.isBridge) {
    best.doubt = std::min(best.doubt, nearest);
    const VyrMathVector2D along = chord.end - chord.start;
    if (h0 * h1 < 0) {
      TakeHit(way, chain, piece.curve, way.GetRatio(chord.start + along * (h0 / (h0 - h1))), along, best);
    }
    return;
  }
  const double smallest = VyrFlatChain::kNearEnd * whole;
  const bool isTouch = h0 * h1 >= 0 || std::min(std::abs(h0), std::abs(h1)) <= smallest;
  if (!isTouch) {
    VyrMathVector2D tangent;
    const VyrMathPoint2D place = FindCrossing(way, piece, chord, h0, h1, tangent);
    return TakeHit(way, chain, piece.curve, way.GetRatio(place), chord.to < chord.from ? -tangent : tangent, best);
  }
  // A touch, or a crossing at an end: look closer until only a point is left, or a stretch that runs along the way.
  const bool runsAlong = std::max(std::abs(h0), std::abs(h1)) + chord.room <= 4 * smallest;
  const double middle = 0.5 * (chord.from + chord.to);
  const bool isPoint = (chord.end - chord.start).Norm() <= smallest || middle == chord.from || middle == chord.to;
  if (runsAlong || isPoint) {
    best.doubt = std::min(best.doubt, nearest);
    return;
  }
  const VyrMathPoint2D centre = piece.Eval(middle);
  const double less = std::max(kRoomOfHalf * (chord.room - smallest), 0.0) + smallest;
  Meet(way, chain, {chord.piece, false, chord.from, middle, chord.start, centre, less}, whole, best);
  Meet(way, chain, {chord.piece, false, middle, chord.to, centre, chord.end, less}, whole, best);
}

// Between the ends the height changes its sign once: closes in on it.
VyrMathPoint2D VyrFlatBorder::FindCrossing(const Way& way, const Piece& piece, const Chord& chord, double h0, double h1,
                                           VyrMathVector2D& tangent) {
  double low = chord.from, high = chord.to, at = low + (high - low) * h0 / (h0 - h1);
  VyrMathPoint2D place;
  for (int turn = 0; turn < 60; ++turn) {
    place = piece.Eval(at, &tangent);
    const double h = way.GetHeight(place), slope = (way.way ^ tangent) / way.length;
    const double smallestStep = 1e-14 * (std::abs(at) + std::abs(high - low));
    // On a straight piece the first place is the right one.
    if (std::abs(h) <= smallestStep * std::abs(slope)) break;
    ((h > 0) == (h0 > 0) ? low : high) = at;
    const double next = slope != 0 ? at - h / slope : low;
    const bool isBetween = (next - low) * (next - high) < 0;
    const double step = (isBetween ? next : 0.5 * (low + high)) - at;
    if (std::abs(step) <= smallestStep) break;
    at += step;
  }
  return place;
}

// At a seam the border is met twice in one place, with the region on both sides. A place where two borders touch, with
// the region between them, looks the same, but for those a whole turn apart: they are two sides of a seam, also where
// they overlap a little.
void VyrFlatBorder::TakeHit(const Way& way, int chain, const VyrPCurve* curve, double met,
                            const VyrMathVector2D& tangent, Hit& best) const {
  if (met < 0 || met > 1) return;
  const double resolution = surface_->GetTolerance().GetResolution();
  const double sine = (tangent ^ way.way) / (tangent.Norm() * way.length);
  const double apart = std::abs(met - best.way) * way.length;
  const bool isTurnApart = best.chain >= 0 && (best.from - way.from).Norm() > resolution;
  const bool isSeam = best.chain >= 0 && (isTurnApart ? apart * std::abs(sine) < resolution
                                                      : apart < surface_->GetTolerance().GetSmallLength());
  // Borders that run together so closely, as beside a cusp, may have passed one another. But what parts two regions is
  // the border of both, and tells clearly that one ends there.
  const bool areClose = std::abs(met - best.way) < resolution / way.length;
  if (best.chain >= 0 && best.curve != curve && !isTurnApart && areClose) {
    best.doubt = std::min({best.doubt, met, best.way});
  }
  if (met >= best.way && !isSeam) return;
  // The region lies to the left of the tangent; a way that turns right there leaves it.
  const bool fromInside = side_ * sine < 0;
  if ((way.isLeaving || isSeam) && !fromInside) return;
  best.way = met;
  best.from = way.from;
  best.chain = chain;
  best.curve = curve;
  best.fromInside = fromInside;
  if (std::abs(sine) <= kSmallestSine) best.doubt = std::min(best.doubt, met);
}

VyrFlatBorder::ChordPlace VyrFlatBorder::GetPlaceOf(int chord) const {
  ChordPlace place{0, chord};
  for (const auto& chain : chains_) {
    const int count = static_cast<int>(chain->GetChords().size());
    if (place.chord < count) break;
    place = {place.chain + 1, place.chord - count};
  }
  return place;
}

std::vector<VyrFlatBorder::ChordPlace> VyrFlatBorder::FindNearChords(const VyrMathPoint2D& at) const {
  constexpr std::size_t kEnough = 8;
  const VyrMathPoint middle = GetTree().GetBox().GetCenter();
  const auto getImage = [&](int k, double centre) {
    return VyrGetNearestTurn(VyrFlatChain::GetCoordinate(at, k), centre, period_[k]);
  };
  const VyrMathPoint image(getImage(0, middle.GetX()), getImage(1, middle.GetY()), 0);
  const double size = GetTree().GetBox().GetSize().Norm();
  if (const int hole = FindHoleBeside(image, size); hole >= 0) return SpreadOver(hole);
  std::vector<std::tuple<double, int, int>> near;  // by the squared distances of their middles
  double reach = std::max(size / 1024, surface_->GetTolerance().GetResolution());
  for (; near.size() < kEnough && reach < VyrMathInfinite; reach *= 2) {
    near.clear();
    for (const int chain : GetTree().Find({image, image}, reach)) {
      for (const int number : chains_[chain]->FindChordsNear({image.GetX(), image.GetY()}, reach)) {
        const Chord& chord = chains_[chain]->GetChords()[number];
        const VyrMathPoint2D centre = chord.start + (chord.end - chord.start) * 0.5;
        near.emplace_back(image.SquareDistanceTo({centre.GetX(), centre.GetY(), 0}), chain, number);
      }
    }
  }
  const auto end = near.begin() + std::min(near.size(), 2 * kEnough);
  std::partial_sort(near.begin(), end, near.end());
  near.erase(end, near.end());
  std::vector<ChordPlace> places;
  for (const auto& [squareDistance, chain, chord] : near) places.push_back({chain, chord});
  return places;
}

// Among many small ones any chord of one nearby will do. Else -1.
int VyrFlatBorder::FindHoleBeside(const VyrMathPoint& at, double size) const {
  constexpr std::size_t kMostChords = 128;
  if (chains_.size() <= kFewChains) return -1;
  const double reach = 0.5 * size / std::sqrt(static_cast<double>(chains_.size()));
  for (const int chain : GetTree().Find({at, at}, reach)) {
    if (chains_[chain]->GetChords().size() <= kMostChords && chains_[chain]->GetArea() < 0) return chain;
  }
  return -1;
}

std::vector<VyrFlatBorder::ChordPlace> VyrFlatBorder::SpreadOver(int chain) const {
  constexpr int kTargets = 16, kStep = 7;
  const int count = static_cast<int>(chains_[chain]->GetChords().size());
  std::vector<ChordPlace> places;
  places.reserve(kTargets);
  for (int i = 0; i < kTargets; ++i) places.push_back({chain, (chains_[chain]->GetLongestChord() + i * kStep) % count});
  return places;
}

bool VyrFlatBorder::IsRunRound(const VyrMathPoint2D& at) const {
  double turn = 0;
  // Most chains are holes elsewhere.
  for (const auto& chain : chains_) {
    if (!chain->GetBox().IsContaining(VyrMathPoint(at.GetX(), at.GetY(), 0))) continue;
    for (const Chord& chord : chain->GetChords()) turn += MeasureTurn(chain->GetPieces()[chord.piece], chord, at);
  }
  return std::lround(side_ * turn / Vyr2PI) > (hasOuter_ ? 0 : -1);
}

bool VyrFlatBorder::IsClearOfBox(const VyrMathPoint2D& at) const {
  VyrMathPoint low, high;
  if (!GetBox().GetExtremities(low, high)) return false;
  const double lowest[] = {low.GetX(), low.GetY()}, highest[] = {high.GetX(), high.GetY()};
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    const double room = period_[k] > 0 ? surface_->GetTolerance().GetResolution() : 0;
    double place = VyrFlatChain::GetCoordinate(at, k);
    if (period_[k] > 0) place -= std::floor((place - lowest[k] + room) / period_[k]) * period_[k];
    return place < lowest[k] - room || place > highest[k] + room;
  });
}

bool VyrFlatBorder::IsInside(const VyrMathPoint2D& at) const {
  if (chordCount_ == 0) return true;
  const bool isOpen = period_[0] <= 0 && period_[1] <= 0;
  if (hasOuter_ && IsClearOfBox(at)) return false;
  // Targets spread over the border, but near ones on a long border, whose ways meet little of it. Where no answer is
  // clear, pieces may have passed one another: then it counts how often the border runs round the place.
  constexpr int kLong = 256;
  const int all = chordCount_;
  const std::vector<ChordPlace> near = all > kLong ? FindNearChords(at) : std::vector<ChordPlace>();
  const int count = near.empty() ? all : static_cast<int>(near.size());
  Hit doubtful;
  const auto getTarget = [&](int attempt) {
    if (!near.empty()) return near[attempt % count];
    if (attempt == 0) return ChordPlace{0, chains_[0]->GetLongestChord()};
    return GetPlaceOf(static_cast<int>(attempt * 7919L % count));
  };
  for (int attempt = 0; attempt < std::min(4 * count, 64); ++attempt) {
    const auto [chain, number] = getTarget(attempt);
    const Chord& target = chains_[chain]->GetChords()[number];
    // Where several chains meet in a pole, each runs round it as if it were alone.
    const bool isAtPole = !chains_[chain]->GetPieces()[target.piece].curve;
    if (target.isBridge || (isAtPole && chains_.size() > 1)) continue;
    const double ratio = 0.5 + 0.37 * std::sin(1.7 * (attempt / count));
    VyrMathPoint2D to = chains_[chain]->GetPieces()[target.piece].Eval(target.from + ratio * (target.to - target.from));
    double shift[2] = {0, 0};
    for (const int k : {0, 1}) {
      if (period_[k] > 0) shift[k] = std::round(VyrFlatChain::GetCoordinate(at - to, k) / period_[k]) * period_[k];
    }
    to = to + VyrMathVector2D(shift[0], shift[1]);
    const Hit hit = FindFirst(at, at + (to - at) * (1 + 1e-3), false, -1);
    if (hit.chain < 0) continue;
    // At a seam the other side may be the doubtful one.
    const double close = isOpen ? 0 : surface_->GetTolerance().GetResolution() / (to - at).Norm();
    if (hit.way + close < hit.doubt) return hit.fromInside;
    if (doubtful.chain < 0) doubtful = hit;
  }
  return isOpen ? IsRunRound(at) : doubtful.fromInside;
}

// ---- Regions

std::vector<VyrFlatBorder::Hit> VyrFlatBorder::LookOut(int number, bool leaving, bool allRound) const {
  // From the farthest place of a chain in one direction there is nothing of the chain ahead. When its region lies
  // there, the first border at which a way leaves it belongs to the same region. Round a closed direction the region
  // lies to the left of the chain, else the direction is one that is not closed.
  const VyrFlatChain& chain = *chains_[number];
  const VyrMathVector2D turns(chain.GetTurns(0) * period_[0], chain.GetTurns(1) * period_[1]);
  VyrMathVector2D ahead = period_[0] > 0 ? VyrMathVector2D(0, 1) : VyrMathVector2D(1, 0);
  if (turns.SquareNorm() > 0) {
    ahead = VyrMathVector2D(-turns.GetY(), turns.GetX()) * (side_ / turns.Norm());
  } else if (chain.GetArea() >= 0) {
    return {};
  }
  // A hole may touch another chain at its farthest place, and does not do so all round. What lies in other directions
  // may have been led here itself: then all of them count.
  const VyrMathVector2D across(-ahead.GetY(), ahead.GetX()), ways[] = {ahead, -ahead, across, -across};
  const int count = chain.IsRound() ? 1 : period_[0] > 0 || period_[1] > 0 ? 2 : 4;
  std::vector<Hit> hits;
  Hit entered;  // a hole that lies beside its region may have nothing ahead
  bool isFree = false;
  for (int i = 0; i < count; ++i) {
    const Hit hit = LookFromFarthest(number, ways[i], false);
    if (hit.chain >= 0 && hit.IsClear()) {
      if (hit.fromInside) hits.push_back(hit);
      if (!hit.fromInside && entered.chain < 0) entered = hit;
    }
    if (i == 0 && !hits.empty() && !allRound) return hits;
    if (i == 0) isFree = hit.chain < 0;
  }
  if (hits.empty()) {
    hits.push_back(entered.chain >= 0 && !leaving ? entered : LookFromFarthest(number, ahead, leaving));
  }
  if (isFree) hits.front().end = ahead.GetX() + ahead.GetY() > 0 ? 1 : 0;
  return hits;
}

VyrFlatBorder::Hit VyrFlatBorder::LookFromFarthest(int number, const VyrMathVector2D& ahead, bool leaving) const {
  const double reach = 2 * GetBox().GetSize().Norm() + period_[0] + period_[1];
  Hit hit;
  for (const double tilt : {0.0123, -0.0271, 0.0417, -0.0733, 0.1129, -0.1871}) {
    const VyrMathVector2D way = ahead + VyrMathVector2D(-ahead.GetY(), ahead.GetX()) * tilt;
    const VyrMathPoint2D start =
        chains_[number]->FindFarthest(way) + way * (0.1 * surface_->GetTolerance().GetResolution());
    // Most ways end nearby, and long ones pass many borders.
    for (double part = 1.0 / 1024; part <= 1; part *= 4) {
      hit = FindFirst(start, start + way * (reach * part), leaving, number);
      if (hit.chain >= 0) break;
    }
    if (hit.chain >= 0 && hit.IsClear()) break;
  }
  return hit;
}

bool VyrFlatBorder::BoundsOneRegion() const {
  for (int i = 0; i < static_cast<int>(chains_.size()); ++i) {
    for (const Hit& hit : LookOut(i, false)) {
      if (hit.chain >= 0 && hit.IsClear() && !hit.fromInside) return false;
    }
  }
  return GroupRegions().size() == 1;
}

// Chains that bound one region together. Each but a region of holes alone has a rim.
class VyrFlatBorder::Regions {
public:
  template <class Chains>
  explicit Regions(const Chains& chains) : regions_(chains.size()) {
    for (const auto& chain : chains) isHole_.push_back(chain->IsHole());
    for (const bool isHole : isHole_) hasRim_.push_back(!isHole);
  }

  void Unite(int a, int b) {
    const bool hasRim = HasRim(a) || HasRim(b);
    regions_.Unite(a, b);
    hasRim_[regions_.Find(a)] = hasRim;
  }
  bool HasRim(int chain) const { return hasRim_[regions_.Find(chain)]; }

  // Holes last.
  std::vector<std::vector<int>> List() const {
    std::vector<std::vector<int>> regions;
    std::vector<int> region(regions_.Size(), -1);
    for (int i = 0; i < regions_.Size(); ++i) {
      int& number = region[regions_.Find(i)];
      if (number < 0) {
        number = static_cast<int>(regions.size());
        regions.emplace_back();
      }
      regions[number].push_back(i);
    }
    for (std::vector<int>& chains : regions) {
      std::stable_partition(chains.begin(), chains.end(), [&](int i) { return !isHole_[i]; });
    }
    return regions;
  }

private:
  VyrUnitedSets regions_;
  std::vector<bool> isHole_, hasRim_;  // the latter for the chain that tells the region
};

std::vector<std::vector<int>> VyrFlatBorder::GroupRegions() const {
  Regions regions(chains_);
  LinkOutwards(regions);
  // Holes that touch each other may have led to each other alone.
  const int count = static_cast<int>(chains_.size());
  for (int i = 0; i < count; ++i) {
    if (regions.HasRim(i)) continue;
    for (const Hit& hit : LookOut(i, true, true)) {
      if (hit.chain >= 0) regions.Unite(i, hit.chain);
    }
  }
  // On a whole ring, one region may have only holes: all that is around them.
  if (period_[0] > 0 && period_[1] > 0) {
    int open = -1;
    for (int i = 0; i < count; ++i) {
      if (regions.HasRim(i)) continue;
      if (open >= 0) regions.Unite(i, open);
      open = i;
    }
  }
  return regions.List();
}

void VyrFlatBorder::LinkOutwards(Regions& regions) const {
  const int count = static_cast<int>(chains_.size());
  std::vector<int> around(count, -1);
  if (count > 2 && period_[0] <= 0 && period_[1] <= 0) {
    around = FindChainsAround(chains_, surface_->GetTolerance().GetResolution());
  }
  // Round a closed direction, what lies behind the last borders on one side is one region: a pole or an end is there.
  const bool hasEnds = (period_[0] > 0) != (period_[1] > 0);
  int atEnd[2] = {-1, -1};
  for (int i = 0; i < count; ++i) {
    if (around[i] >= 0) {
      regions.Unite(i, around[i]);
      continue;
    }
    for (const Hit& hit : LookOut(i, true)) {
      if (hit.chain >= 0) regions.Unite(i, hit.chain);
      if (hit.end < 0 || !hasEnds) continue;
      if (atEnd[hit.end] >= 0) regions.Unite(i, atEnd[hit.end]);
      atEnd[hit.end] = i;
    }
  }
}
