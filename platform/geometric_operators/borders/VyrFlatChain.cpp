#include "VyrFlatChain.h"

#include <algorithm>
#include <cmath>

#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

// A chord stands for its part of the curve when the curve leaves it by less than this share of its length, and turns
// less than this sine away from it.
constexpr double kFlatness = 0.02;
constexpr double kLargestSine = 0.2;
// A curve that bends both ways between two places may leave the chord on either side of its middle, and a way may meet
// it three times: it is divided until it hardly turns.
constexpr double kStraight = 5e-5;
constexpr int kDeepest = 24;
// Share of a turn round a pole within which two pieces leave it the same way.
constexpr double kSameWay = 0.01;

// Where a flat part of a piece turns back in a direction; its start when it does not.
VyrMathPoint2D FindTurn(const VyrFlatChain::Piece& piece, double from, double to, int direction) {
  constexpr int kHalvings = 24;
  VyrMathPoint2D at;
  const auto getSlope = [&](double t) {
    VyrMathVector2D derivative;
    at = piece.Eval(t, &derivative);
    return direction == 0 ? derivative.GetX() : derivative.GetY();
  };
  const double atEnd = getSlope(to);
  if (getSlope(from) * atEnd >= 0) return at;
  for (int i = 0; i < kHalvings; ++i) {
    const double middle = 0.5 * (from + to);
    (getSlope(middle) * atEnd > 0 ? to : from) = middle;
  }
  return at;
}

// Places so close to each other are lost in rounding: parts between them would bend and turn for ever.
bool AreOnePlace(const VyrMathPoint2D& start, const VyrMathPoint2D& middle, const VyrMathPoint2D& end, double small) {
  return (middle - start).Norm() <= small && (end - start).Norm() <= small;
}

}  // namespace

VyrMathPoint2D VyrFlatChain::Piece::Eval(double t, VyrMathVector2D* derivative) const {
  if (!curve) {
    const VyrMathVector2D way(from, to);
    if (derivative) *derivative = way;
    return shift + way * t;
  }
  VyrPCrvEvalLocal local;
  curve->EvalUVAt(t, derivative ? 1 : 0, local);
  if (derivative) *derivative = local.d1;
  return local.uv + shift;
}

VyrMathBox VyrFlatChain::Chord::GetBox() const {
  VyrMathBox box({start.GetX(), start.GetY(), 0}, {end.GetX(), end.GetY(), 0});
  box.Inflate(room);
  return box;
}

VyrFlatChain::VyrFlatChain(const VyrSurface* surface, short side, std::vector<Piece> pieces, const VyrFlatChain* like)
    : surface_(surface),
      side_(side),
      period_{surface->GetPeriod(1), surface->GetPeriod(2)},
      pieces_(std::move(pieces)),
      sectors_(pieces_.size()) {
  constexpr int kMostMisses = 8;  // a chain that has little in common with the other one is not worth a search
  Unroll();
  chords_.reserve(pieces_.size());
  const int count = static_cast<int>(pieces_.size());
  for (int i = 0, expected = 0, misses = 0; i < count; ++i) {
    const bool isKnown = like && misses < kMostMisses && TakeFrom(*like, i, expected);
    if (!isKnown) FlattenWhole(i), ++misses;
    if (i + 1 < count) Bridge(i, i + 1);
  }
  if (count > 0 && !IsRound()) Bridge(count - 1, 0);
  if (!IsRound()) area_ = MeasureArea();
  AddPointedSides();
  chords_.shrink_to_fit();
  double longest = 0;
  for (const Chord& chord : chords_) {
    box_.AddInside(chord.GetBox());
    const double length = chord.isBridge || !pieces_[chord.piece].curve ? 0 : (chord.end - chord.start).SquareNorm();
    if (length <= longest) continue;
    longest = length;
    longestChord_ = static_cast<int>(&chord - chords_.data());
  }
}

bool VyrFlatChain::IsOf(const std::vector<Piece>& pieces) const {
  const std::size_t count = pieces.size();
  if (pieces_.size() < count || (pieces_.size() > count && pieces_[count].curve)) return false;
  return std::equal(pieces.begin(), pieces.end(), pieces_.begin(),
                    [](const Piece& a, const Piece& b) { return a.IsSame(b); });
}

bool VyrFlatChain::TakeFrom(const VyrFlatChain& like, int number, int& expected) {
  const Piece& piece = pieces_[number];
  const int count = static_cast<int>(like.pieces_.size());
  int same = expected;
  if (same >= count || !like.pieces_[same].IsSame(piece)) {
    same = static_cast<int>(std::ranges::find_if(like.pieces_, [&](const Piece& one) { return one.IsSame(piece); }) -
                            like.pieces_.begin());
    if (same == count) return false;
  }
  expected = same + 1;
  const VyrMathVector2D shift = piece.shift - like.pieces_[same].shift;
  auto known = std::ranges::lower_bound(like.chords_, same, {}, [](const Chord& chord) { return int{chord.piece}; });
  for (; known != like.chords_.end() && known->piece == same && !known->isBridge; ++known) {
    Chord chord = *known;
    chord.piece = number;
    chord.start = chord.start + shift, chord.end = chord.end + shift;
    chords_.push_back(chord);
  }
  sectors_[number] = like.sectors_[same];
  return true;
}

void VyrFlatChain::FlattenWhole(int number) {
  const Piece& piece = pieces_[number];
  const int firstChord = static_cast<int>(chords_.size());
  std::vector<double> stops{piece.from};
  piece.curve->GetBreaks(std::min(piece.from, piece.to), std::max(piece.from, piece.to), stops);
  if (piece.from > piece.to) std::reverse(stops.begin() + 1, stops.end());
  stops.push_back(piece.to);
  for (std::size_t k = 1; k < stops.size(); ++k) {
    Flatten(number, stops[k - 1], EvalPlace(number, stops[k - 1]), stops[k], EvalPlace(number, stops[k]), 0);
  }
  sectors_[number] = MeasureSector(number, firstChord);
}

void VyrFlatChain::AddPointedSides() {
  const int count = static_cast<int>(pieces_.size());
  const VyrMathVector2D turns(turns_[0] * period_[0], turns_[1] * period_[1]);
  for (int i = 0; i < count; ++i) {
    const bool isLast = i + 1 == count;
    const Piece next = pieces_[isLast ? 0 : i + 1];
    const VyrMathPoint2D from = pieces_[i].Eval(pieces_[i].to),
                         to = next.Eval(next.from) + (isLast ? turns : VyrMathVector2D());
    const double gap[2] = {std::abs(to.GetX() - from.GetX()), std::abs(to.GetY() - from.GetY())};
    const int along = gap[0] > gap[1] ? 0 : 1;
    if (gap[along] < 10 * surface_->GetTolerance().GetResolution() || !PassesPoint(from, to, along)) continue;
    // A piece that stops beside the point may have come nearer to it before: the way leads round behind it.
    const int up = 1 - along;
    const auto [least, greatest] = std::minmax({GetCoordinate(from, up), GetCoordinate(to, up)});
    const double level = BeginsAtUpperEnd(next, up) ? greatest : least;
    const auto lift = [&](const VyrMathPoint2D& at) {
      return along == 0 ? VyrMathPoint2D(at.GetX(), level) : VyrMathPoint2D(level, at.GetY());
    };
    const VyrMathPoint2D way[] = {from, lift(from), lift(to), to};
    for (const int k : {1, 2, 3}) {
      if ((way[k] - way[k - 1]).Norm() <= surface_->GetTolerance().GetSmallLength()) continue;
      const VyrMathVector2D step = way[k] - way[k - 1];
      pieces_.push_back({nullptr, step.GetX(), step.GetY(), way[k - 1]});
      const int side = static_cast<int>(pieces_.size()) - 1;
      Flatten(side, 0, EvalPlace(side, 0), 1, EvalPlace(side, 1), 0);
    }
  }
}

// At a pole or apex, moving along the direction stays at one point. A piece may also stop beside it, within the
// resolution or, where edges were joined over a gap, no farther from it than from the other piece; that counts where
// the other one ends far round.
bool VyrFlatChain::PassesPoint(const VyrMathPoint2D& at, const VyrMathPoint2D& other, int direction) const {
  const double speed = GetSpeed(at, direction), period = period_[direction];
  if (speed < surface_->GetTolerance().GetThreshold()) return true;
  if (period <= 0 || std::abs(std::remainder(GetCoordinate(other - at, direction), period)) <= kSameWay * period) {
    return false;
  }
  const auto getPoint = [&](const VyrMathPoint2D& place) {
    return surface_->EvalPoint({place.GetX(), place.GetY(), surface_});
  };
  // The gap is as wide as the way to the point where the other piece ends there.
  constexpr double kRoom = 1.01;
  const double gap = kRoom * getPoint(at).DistanceTo(getPoint(other));
  return std::max(speed, GetSpeed(other, direction)) * period <
         Vyr2PI * std::max(gap, surface_->GetTolerance().GetResolution());
}

double VyrFlatChain::GetSpeed(const VyrMathPoint2D& at, int direction) const {
  VyrMathVector du, dv;
  surface_->EvalFirstDerivatives({at.GetX(), at.GetY(), surface_}, du, dv);
  return (direction == 0 ? du : dv).Norm();
}

double VyrFlatChain::GetRadius(const Piece& piece, double at, int round) const {
  return GetSpeed(piece.Eval(at), round) * period_[round] / Vyr2PI;
}

// Of a piece that begins at a pointed side, or beside it: there its circles grow smaller towards the point, which the
// piece may first come nearer to. A torus without a hole goes on beyond that side, so the way on which a piece leaves
// it tells more than the limits of the surface.
bool VyrFlatChain::BeginsAtUpperEnd(const Piece& piece, int direction) const {
  constexpr double kFirstStep = 1.0 / 16;
  const VyrMathPoint2D at = piece.Eval(piece.from);
  const double resolution = surface_->GetTolerance().GetResolution(),
               radius = GetRadius(piece, piece.from, 1 - direction);
  if (radius > resolution) {
    const double step = 0.5 * radius / GetSpeed(at, direction);
    const VyrMathVector2D up = direction == 0 ? VyrMathVector2D(step, 0) : VyrMathVector2D(0, step);
    return GetSpeed(at + up, 1 - direction) < GetSpeed(at - up, 1 - direction);
  }
  const double start = GetCoordinate(at, direction);
  const double rise = GetCoordinate(piece.Eval(std::lerp(piece.from, piece.to, kFirstStep)), direction) - start;
  if (std::abs(rise) > resolution) return rise < 0;
  double low[2], high[2];
  surface_->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  return std::abs(start - high[direction]) < std::abs(start - low[direction]);
}

double VyrFlatChain::GetRoomAtPole(int arriving, int leaving, int round) const {
  return std::max(GetRadius(pieces_[arriving], pieces_[arriving].to, round),
                  GetRadius(pieces_[leaving], pieces_[leaving].from, round));
}

double VyrFlatChain::MeasureTurns(const VyrMathPoint2D& end, const VyrMathPoint2D& start, int direction) const {
  constexpr double kSameTie = 1e-6;  // half a turn is the same way round each time
  const double period = period_[direction];
  return period > 0 ? std::floor(GetCoordinate(end - start, direction) / period + 0.5 + kSameTie) : 0;
}

std::optional<VyrFlatChain::Passage> VyrFlatChain::FindPassage(int before, int next, int round) const {
  constexpr double kClear = 10;
  const int count = static_cast<int>(pieces_.size());
  const double room = GetRoomAtPole(before, next, round);
  Passage passage{pieces_[before], pieces_[next], room};
  int numbers[2] = {before, next};
  // Whether the run goes on beyond its first or last piece (0, 1).
  enum class Way { kEnds, kGoesOn, kPassesNearer };
  const auto look = [&](int side) {
    const Piece& piece = side == 0 ? passage.arriving : passage.leaving;
    const int other = (numbers[side] + (side == 0 ? count - 1 : 1)) % count;
    const int first = side == 0 ? other : numbers[side], second = side == 0 ? numbers[side] : other;
    const bool passes =
        PassesPoint(pieces_[second].Eval(pieces_[second].from), pieces_[first].Eval(pieces_[first].to), round);
    const double there = passes ? GetRoomAtPole(first, second, round) : 0, beside = std::max(passage.beside, there);
    const double radius = std::max(GetRadius(piece, side == 0 ? piece.from : piece.to, round),
                                   GetRadius(piece, 0.5 * (piece.from + piece.to), round));
    if (radius > kClear * beside) return Way::kEnds;
    if (passes && (there < room || (there == room && first < before))) return Way::kPassesNearer;
    passage.beside = beside;
    return Way::kGoesOn;
  };
  for (int left = count - 2;; --left) {
    int side = 0;
    Way way = look(side);
    if (way == Way::kEnds) way = look(side = 1);
    if (way == Way::kPassesNearer) return std::nullopt;
    if (way == Way::kEnds || left <= 0) return passage;
    Piece& piece = side == 0 ? passage.arriving : passage.leaving;
    numbers[side] = (numbers[side] + (side == 0 ? count - 1 : 1)) % count;
    Piece beyond = pieces_[numbers[side]];
    double turns[2];
    for (const int k : {0, 1}) {
      turns[k] = period_[k] * (side == 0 ? -MeasureTurns(beyond.Eval(beyond.to), piece.Eval(piece.from), k)
                                         : MeasureTurns(piece.Eval(piece.to), beyond.Eval(beyond.from), k));
    }
    beyond.shift = beyond.shift + VyrMathVector2D(turns[0], turns[1]);
    piece = beyond;
  }
}

double VyrFlatChain::MeasureParting(const Passage& passage, int round) const {
  const auto& [arriving, leaving, beside] = passage;
  const auto getPlace = [](const Piece& piece, bool atEnd, double ratio) {
    return piece.Eval(std::lerp(piece.from, piece.to, atEnd ? 1 - ratio : ratio));
  };
  const auto getPoint = [&](const VyrMathPoint2D& at) { return surface_->EvalPoint({at.GetX(), at.GetY(), surface_}); };
  const VyrMathPoint2D end = getPlace(arriving, true, 0), start = getPlace(leaving, false, 0);
  const double pole = GetCoordinate(start, 1 - round);
  const auto getDepth = [&](const VyrMathPoint2D& at) { return std::abs(GetCoordinate(at, 1 - round) - pole); };
  const auto findAt = [&](const Piece& piece, bool atEnd, double depth) {
    double near = 0, far = 0.5;
    for (int turn = 0; turn < 30; ++turn) {
      const double ratio = 0.5 * (near + far);
      (getDepth(getPlace(piece, atEnd, ratio)) < depth ? near : far) = ratio;
    }
    return getPlace(piece, atEnd, far);
  };
  // Where one of them ends beside the pole, it may run as far aside for a while, and even across the other one.
  const double gap = getPoint(end).DistanceTo(getPoint(start));
  const double resolution = surface_->GetTolerance().GetResolution(), aside = std::max(resolution, 2 * gap);
  const double reach = std::min(getDepth(getPlace(arriving, true, 0.5)), getDepth(getPlace(leaving, false, 0.5)));
  for (double depth = 10 * resolution; depth <= reach; depth = depth < reach ? std::min(4 * depth, reach) : 2 * reach) {
    const VyrMathPoint2D from = findAt(arriving, true, depth), to = findAt(leaving, false, depth);
    if (getPoint(from).DistanceTo(getPoint(to)) <= aside) continue;
    return std::remainder(GetCoordinate(to - from, round), period_[round]);
  }
  return 0;
}

// A piece that ends beside the pole has turned round it there: farther off it tells on which way it comes.
double VyrFlatChain::MeasureWayBack(const Passage& passage, int round) const {
  constexpr double kFarther = 100;
  const auto& [arriving, leaving, beside] = passage;
  const auto getWay = [&](const Piece& piece, double end, double other) {
    double near = 0, far = beside > surface_->GetTolerance().GetSmallLength() ? 0.5 : 0;
    for (int turn = 0; turn < 30 && far > 0; ++turn) {
      const double ratio = 0.5 * (near + far);
      (GetRadius(piece, std::lerp(end, other, ratio), round) < kFarther * beside ? near : far) = ratio;
    }
    return GetCoordinate(piece.Eval(std::lerp(end, other, far)), round);
  };
  return getWay(arriving, arriving.to, arriving.from) - getWay(leaving, leaving.from, leaving.to);
}

void VyrFlatChain::Unroll() {
  if (pieces_.empty()) return;
  const int count = static_cast<int>(pieces_.size());
  const auto place = [&](int next, VyrMathVector2D& shift) {
    const int before = (next + count - 1) % count;
    const Piece& piece = pieces_[next];
    const VyrMathPoint2D from = pieces_[before].Eval(pieces_[before].to), start = piece.Eval(piece.from);
    double moved[2] = {0, 0};
    for (const int k : {0, 1}) {
      if (period_[k] <= 0) continue;
      double turns = MeasureTurns(from, start, k);
      const std::optional<Passage> passage = PassesPoint(start, from, k) ? FindPassage(before, next, k) : std::nullopt;
      if (passage) {
        const double gap = MeasureWayBack(*passage, k);
        // The chain goes along the pointed side with the region on its left: down at its upper end, up at its lower
        // end.
        const bool isUpper = BeginsAtUpperEnd(piece, 1 - k);
        const double forwards = side_ * (isUpper == (k == 0) ? -1 : 1);
        const double rest = std::fmod(forwards * -gap, period_[k]);
        const double tolerance = surface_->GetTolerance().GetResolution();
        double advance = rest < -tolerance ? rest + period_[k] : rest;
        // Along nothing, or once round the point: the two sides of a seam, or back along the same curve.
        if (std::min(std::abs(advance), std::abs(advance - period_[k])) < tolerance) {
          const bool turnsBack =
              passage->leaving.curve == passage->arriving.curve && passage->leaving.from == passage->arriving.to;
          advance = turnsBack || forwards * -gap > 0.5 * period_[k] ? period_[k] : 0;
        }
        // Pieces that meet tangentially tell it by the side to which they part.
        if (std::abs(std::remainder(advance, period_[k])) < kSameWay * period_[k]) {
          if (const double apart = MeasureParting(*passage, k)) advance = forwards * apart > 0 ? 0 : period_[k];
        }
        turns = std::round((gap + forwards * advance) / period_[k]);
      }
      moved[k] = turns * period_[k];
    }
    shift = {moved[0], moved[1]};
  };
  for (int i = 1; i < count; ++i) {
    place(i, pieces_[i].shift);
  }
  VyrMathVector2D whole;
  place(0, whole);
  for (const int k : {0, 1}) {
    if (period_[k] > 0) turns_[k] = static_cast<int>(std::lround(GetCoordinate(whole, k) / period_[k]));
  }
}

VyrFlatChain::Place VyrFlatChain::EvalPlace(int piece, double t) const {
  Place place;
  place.at = pieces_[piece].Eval(t, &place.tangent);
  return place;
}

void VyrFlatChain::Flatten(int piece, double from, const Place& start, double to, const Place& end, int depth) {
  const double middle = 0.5 * (from + to);
  const Place centre = EvalPlace(piece, middle);
  const VyrMathVector2D chord = (end.at - start.at) * (to > from ? 1.0 : -1.0);
  const double length = chord.Norm();
  const double sag = length > 0 ? std::abs(chord ^ (centre.at - start.at)) / length : (centre.at - start.at).Norm();
  bool isFlat = sag <= kFlatness * length;
  for (const Place* const place : {&start, &centre, &end}) {
    const VyrMathVector2D& tangent = place->tangent;
    isFlat = isFlat && std::abs(chord ^ tangent) <= kLargestSine * length * tangent.Norm() && chord * tangent >= 0;
  }
  const auto getSine = [&](const Place& place) {
    const double size = length * place.tangent.Norm();
    return size > 0 ? (chord ^ place.tangent) / size : 0.0;
  };
  const double atStart = getSine(start), atEnd = getSine(end);
  const double bendsBothWays = atStart * atEnd > 0 ? std::max(std::abs(atStart), std::abs(atEnd)) : 0;
  // Nor may it turn back on the way, as a bell does between ends that lean against each other.
  const auto turnsBack = [&] {
    double last = atStart;
    for (const double ratio : {0.25, 0.5, 0.75, 1.0}) {
      const double sine = ratio == 0.5 ? getSine(centre)
                          : ratio == 1 ? atEnd
                                       : getSine(EvalPlace(piece, std::lerp(from, to, ratio)));
      if ((sine - last) * (atEnd - atStart) < 0 && std::abs(sine - last) > kStraight) return true;
      last = sine;
    }
    return false;
  };
  isFlat = isFlat && bendsBothWays <= kStraight && !turnsBack();
  const bool isPoint = AreOnePlace(start.at, centre.at, end.at, surface_->GetTolerance().GetSmallLength());
  if (isFlat || isPoint || depth >= kDeepest) {
    chords_.push_back({piece, false, from, to, start.at, end.at, 2 * sag + (kNearEnd + bendsBothWays) * length});
    return;
  }
  Flatten(piece, from, start, middle, centre, depth + 1);
  Flatten(piece, middle, centre, to, end, depth + 1);
}

void VyrFlatChain::Bridge(int piece, int next) {
  VyrMathVector2D arriving, leaving;
  const VyrMathPoint2D start = pieces_[piece].Eval(pieces_[piece].to, &arriving),
                       end = pieces_[next].Eval(pieces_[next].from, &leaving);
  const double length = (end - start).Norm();
  if (length <= surface_->GetTolerance().GetSmallLength() || PassesPoint(start, end, 0) || PassesPoint(start, end, 1))
    return;
  // The pieces may have passed one another, so a way that comes as near as the gap is wide meets them in any order. At
  // a slant they have done so farther off.
  constexpr double kFarthest = 10;  // in gaps
  const VyrMathVector2D gap = end - start;
  const double sine = std::abs(arriving ^ leaving);
  const double way = std::max(std::abs(gap ^ leaving) * arriving.Norm(), std::abs(gap ^ arriving) * leaving.Norm());
  const double room = way < kFarthest * length * sine ? length + way / sine : length;
  chords_.push_back({piece, true, pieces_[piece].to, pieces_[piece].to, start, end, room});
}

// The integral of u dv - v du, measured from the start of the piece.
double VyrFlatChain::MeasureSector(int piece, int firstChord) const {
  if (pieces_[piece].curve->IsStraight()) return 0;
  constexpr double kExact = 1e-5, kRounding = 1e-14;  // of a chord, and of the places of its ends
  const VyrMathPoint2D origin = chords_[firstChord].start;
  double twice = 0;
  for (std::size_t k = firstChord; k < chords_.size(); ++k) {
    const Chord& chord = chords_[k];
    twice += (chord.start - origin) ^ (chord.end - chord.start);
    // Shorter chords are lost in the rounding of their ends.
    const double rounding = kRounding * (1 + std::hypot(chord.start.GetX(), chord.start.GetY()));
    const double exactness = std::max(kExact * (chord.end - chord.start).Norm(), rounding);
    twice += MeasureBow(piece, chord.from, chord.start, chord.to, chord.end, exactness);
  }
  return twice;
}

// Between a part of a piece and its chord, twice. Beside a pole the piece may hurry through the middle of it: what
// misses the way from start to end misses the area, too.
double VyrFlatChain::MeasureBow(int piece, double from, const VyrMathPoint2D& start, double to,
                                const VyrMathPoint2D& end, double exactness) const {
  static const double kAt[5] = {-0.9061798459386640, -0.5384693101056831, 0, 0.5384693101056831, 0.9061798459386640};
  static const double kWeight[5] = {0.2369268850561891, 0.4786286704993665, 0.5688888888888889, 0.4786286704993665,
                                    0.2369268850561891};
  const double half = 0.5 * (to - from), middle = 0.5 * (to + from);
  if (middle == from || middle == to) return 0;
  double twice = 0;
  VyrMathVector2D way;
  for (int i = 0; i < 5; ++i) {
    const Place place = EvalPlace(piece, middle + half * kAt[i]);
    twice += kWeight[i] * half * ((place.at - start) ^ place.tangent);
    way = way + place.tangent * (kWeight[i] * half);
  }
  if ((way - (end - start)).Norm() <= exactness) return twice;
  const VyrMathPoint2D between = EvalPlace(piece, middle).at;
  if (AreOnePlace(start, between, end, surface_->GetTolerance().GetSmallLength())) return 0;
  return ((between - start) ^ (end - between)) + MeasureBow(piece, from, start, middle, between, exactness) +
         MeasureBow(piece, middle, between, to, end, exactness);
}

// From the start of the chain.
double VyrFlatChain::MeasureArea() const {
  if (pieces_.empty()) return 0;
  const VyrMathPoint2D origin = pieces_[0].Eval(pieces_[0].from);
  double twice = 0;
  for (std::size_t i = 0; i < pieces_.size(); ++i) {
    const Piece& next = pieces_[i + 1 < pieces_.size() ? i + 1 : 0];
    const VyrMathPoint2D start = pieces_[i].Eval(pieces_[i].from), end = pieces_[i].Eval(pieces_[i].to);
    twice += sectors_[i] + ((start - origin) ^ (end - start));
    twice += (end - origin) ^ (next.Eval(next.from) - origin);
  }
  return 0.5 * side_ * twice;
}

const VyrMathBox& VyrFlatChain::GetExtent() const {
  if (extent_) return *extent_;
  VyrMathBox& box = extent_.emplace();
  const auto add = [&](const VyrMathPoint2D& at) { box.AddInside(VyrMathPoint(at.GetX(), at.GetY())); };
  for (const Chord& chord : chords_) {
    const Piece& piece = pieces_[chord.piece];
    add(chord.start);
    add(chord.end);
    if (chord.isBridge || !piece.curve || piece.curve->IsStraight()) continue;
    const double places[] = {chord.from, 0.5 * (chord.from + chord.to), chord.to};
    VyrMathVector2D tangents[3];
    for (const int i : {0, 2}) piece.Eval(places[i], &tangents[i]);
    add(piece.Eval(places[1], &tangents[1]));  // it may turn just there
    for (const int i : {0, 1}) {
      if (tangents[i].GetX() * tangents[i + 1].GetX() < 0) add(FindTurn(piece, places[i], places[i + 1], 0));
      if (tangents[i].GetY() * tangents[i + 1].GetY() < 0) add(FindTurn(piece, places[i], places[i + 1], 1));
    }
  }
  return box;
}

VyrMathPoint2D VyrFlatChain::FindFarthest(const VyrMathVector2D& ahead) const {
  VyrMathPoint2D farthest;
  double best = -VyrMathInfinite;
  const auto look = [&](const VyrMathPoint2D& at) {
    if (at * ahead <= best) return;
    best = at * ahead;
    farthest = at;
  };
  for (const Chord& chord : chords_) {
    if (std::max(chord.start * ahead, chord.end * ahead) + chord.room < best) continue;
    look(chord.start);
    look(chord.end);
    // Inside, where the curve turns back.
    double low = chord.from, high = chord.to;
    VyrMathVector2D tangent;
    pieces_[chord.piece].Eval(low, &tangent);
    const bool rises = tangent * ahead > 0;
    pieces_[chord.piece].Eval(high, &tangent);
    if ((tangent * ahead > 0) == rises) continue;
    for (int turn = 0; turn < 60; ++turn) {
      const double middle = 0.5 * (low + high);
      look(pieces_[chord.piece].Eval(middle, &tangent));
      ((tangent * ahead > 0) == rises ? low : high) = middle;
    }
  }
  return farthest;
}

const VyrBoxTree& VyrFlatChain::GetTree() const {
  if (tree_.GetBox().IsEmpty()) {
    std::vector<VyrMathBox> boxes((chords_.size() + kInOneBox - 1) / kInOneBox);
    for (std::size_t i = 0; i < chords_.size(); ++i) boxes[i / kInOneBox].AddInside(chords_[i].GetBox());
    tree_ = VyrBoxTree(boxes);
  }
  return tree_;
}

std::vector<int> VyrFlatChain::FindChordsNear(const VyrMathPoint2D& at, double reach) const {
  std::vector<int> near;
  const auto look = [&](std::size_t first, std::size_t last) {
    for (std::size_t i = first; i < std::min(last, chords_.size()); ++i) {
      if (!chords_[i].IsApartFrom(at, at, reach)) near.push_back(static_cast<int>(i));
    }
  };
  if (chords_.size() <= kFewChords) {
    look(0, chords_.size());
  } else {
    const VyrMathPoint place(at.GetX(), at.GetY(), 0);
    for (const int box : GetTree().Find({place, place}, reach)) look(box * kInOneBox, (box + 1) * kInOneBox);
  }
  return near;
}
