/*
 * Cuts the border of a region in the parameter plane of a surface into short chords and answers
 * questions from them: whether a place is inside, where a straight way first meets the border,
 * which chains bound one region. AddChain shifts pieces by whole periods until they join, flattens
 * them, then bridges gaps and closes pointed sides. A chord's room bounds how far the curve leaves
 * it, and Meet and MeasureTurn return to the curve where that leaves the answer open. IsInside and
 * LookOut both rest on FindFirst, which passes nearby chords to Meet. Boxes, tree and extents are
 * filled in by the first question that needs them.
 */
#include "VyrFlatBorder.h"

#include <algorithm>
#include <cmath>

#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

// A chord stands for its part of the curve when the curve leaves it by less than this share of its length, and turns
// less than this sine away from it.
constexpr double kFlatness = 0.02;
constexpr double kLargestSine = 0.2;
// At this depth a chord covers 1/2^24 of its stretch between two breaks and is taken even if it is
// not flat, so halving ends at a kink or a loop that stands still.
constexpr int kDeepest = 24;
// A way that meets a border at a smaller sine, or nearer to the end of a piece than this share of its chord, may have
// passed it by.
constexpr double kSmallestSine = 1e-4;
constexpr double kNearEnd = 1e-8;
// Share of a turn round a pole within which two pieces leave it the same way.
constexpr double kSameWay = 0.01;
// As many chords are looked at one by one as fast as in a tree, and as many neighbours share one of its boxes.
constexpr std::size_t kFewChords = 32;
constexpr std::size_t kInOneBox = 8;

// A piece without a curve is a straight step: from and to then hold its two components instead of
// parameters, shift holds its start, and t runs from 0 to 1. With a curve, t is the curve's own
// parameter. The derivative is for rising t, so callers have to turn it round for a piece that
// runs from a greater parameter to a smaller one.
VyrMathPoint2D EvalAt(const VyrFlatBorder::Piece& piece, double t, VyrMathVector2D* derivative = nullptr) {
  if (!piece.curve) {
    const VyrMathVector2D way(piece.from, piece.to);
    if (derivative) *derivative = way;
    return piece.shift + way * t;
  }
  VyrPCrvEvalLocal local;
  piece.curve->EvalUVAt(t, derivative ? 1 : 0, local);
  if (derivative) *derivative = local.d1;
  return local.uv + piece.shift;
}

double GetCoordinate(const VyrMathPoint2D& at, int direction) {
  return direction == 0 ? at.GetX() : at.GetY();
}

// Where a flat part of a piece turns back in a direction; its start when it does not.
VyrMathPoint2D FindTurn(const VyrFlatBorder::Piece& piece, double from, double to, int direction) {
  constexpr int kHalvings = 24;
  VyrMathPoint2D at;
  const auto getSlope = [&](double t) {
    VyrMathVector2D derivative;
    at = EvalAt(piece, t, &derivative);
    return direction == 0 ? derivative.GetX() : derivative.GetY();
  };
  // Each call of getSlope leaves its place in at. The end therefore comes before the start, so
  // that the start is what is returned when the slopes agree in sign or one of them is zero.
  const double atEnd = getSlope(to);
  if (getSlope(from) * atEnd >= 0) return at;
  // The end keeps the sign of atEnd and the start the other sign, so the turn stays between them.
  for (int i = 0; i < kHalvings; ++i) {
    const double middle = 0.5 * (from + to);
    (getSlope(middle) * atEnd > 0 ? to : from) = middle;
  }
  return at;
}

// Of a piece that begins at a pointed side. A torus without a hole goes on beyond that side, so the way on which the
// piece leaves it tells more than the limits of the surface.
bool BeginsAtUpperEnd(const VyrFlatBorder::Piece& piece, int direction, const VyrSurface& surface) {
  constexpr double kFirstStep = 1.0 / 16;
  // A piece that starts at 1.5 and stands at 1.3 after a sixteenth of its range goes down, so it
  // begins at the upper end. Only when it has moved by no more than the resolution does the nearer
  // limit decide.
  const double start = GetCoordinate(EvalAt(piece, piece.from), direction);
  const double rise = GetCoordinate(EvalAt(piece, std::lerp(piece.from, piece.to, kFirstStep)), direction) - start;
  if (std::abs(rise) > surface.GetTolerance().GetResolution()) return rise < 0;
  double low[2], high[2];
  surface.GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  return std::abs(start - high[direction]) < std::abs(start - low[direction]);
}

// The box is flat, at z = 0, as are the ways that are tested against it. The room of a chord goes
// in here so that the curve beside the chord is covered too.
VyrMathBox GetBoxOf(const VyrMathPoint2D& a, const VyrMathPoint2D& b, double room) {
  VyrMathBox box({a.GetX(), a.GetY(), 0}, {b.GetX(), b.GetY(), 0});
  box.Inflate(room);
  return box;
}

// What a cut adds mostly fits into it, and a border may keep it: moving all chords takes longer.
std::size_t GetSpareRoom(std::size_t chords) {
  // The constructor reserves this much and Close tolerates it, so the two have to agree. For 800
  // chords it is 100 + 32 = 132.
  return chords / 8 + kFewChords;
}

// For holes that can lie in one chain only its number, as the boxes of the chains tell, else -1. They tell nothing for
// regions side by side, or without an end.
std::vector<int> FindChainsAround(const std::vector<VyrFlatBorder::Chain>& chains, const std::vector<VyrMathBox>& boxes,
                                  double resolution) {
  const int count = static_cast<int>(chains.size());
  std::vector<int> around(count, -1);
  const auto largest = std::ranges::max_element(chains, {}, &VyrFlatBorder::Chain::area);
  VyrMathPoint low, high;
  if (largest == chains.end() || !boxes[largest - chains.begin()].GetExtremities(low, high)) return around;
  const int outermost = static_cast<int>(largest - chains.begin());
  // A box has to stay inside the outermost one by the resolution. A single chain that does not
  // makes the boxes worthless for all, and every entry is still -1 then. The range in z is endless
  // so that the flat boxes fit in.
  const VyrMathBox within({low.GetX() + resolution, low.GetY() + resolution, -VyrMathInfinite},
                          {high.GetX() - resolution, high.GetY() - resolution, VyrMathInfinite});
  std::vector<VyrMathBox> islands(count);
  for (int i = 0; i < count; ++i) {
    if (i == outermost) continue;
    if (!within.IsContaining(boxes[i])) return around;
    if (chains[i].area >= 0) islands[i] = boxes[i];
  }
  const VyrBoxTree tree(islands);
  for (int i = 0; i < count; ++i) {
    // A hole whose box meets no island can only lie in the outermost chain. With an outer box from
    // 0 to 10, an island from 5 to 8, a hole from 2 to 3 and another from 6 to 7, the first hole
    // gets the outer chain and the second stays -1, to be looked up by a way.
    if (chains[i].area < 0 && tree.Find(boxes[i], resolution).empty()) around[i] = outermost;
  }
  return around;
}

}  // namespace

// The known border is read by AddChain until Close lets go of it, so it has to live that long. For
// each curve only the first chord is noted, because TakeKnown walks on from there.
VyrFlatBorder::VyrFlatBorder(const VyrSurface* surface, short side, const VyrFlatBorder* known)
    : surface_(surface), side_(side), period_{surface->GetPeriod(1), surface->GetPeriod(2)}, known_(known) {
  if (!known) return;
  knownChords_.reserve(known->pieces_.size());
  chords_.reserve(known->chords_.size() + GetSpareRoom(known->chords_.size()));
  for (std::size_t i = 0; i < known->chords_.size(); ++i) {
    const Chord& chord = known->chords_[i];
    if (!chord.isBridge) knownChords_.try_emplace(known->pieces_[chord.piece].curve, static_cast<int>(i));
  }
}

// The order of steps matters. Unroll sets the shifts on which all places depend, flattening
// measures the sectors, and MeasureArea needs both. The chords of one chain lie together from
// firstChord to endChord, bridges and pointed sides included, so a chain has to be finished before
// the next one begins. Returns the number of the chain, counted from 0.
int VyrFlatBorder::AddChain(std::vector<Piece> pieces) {
  const int number = static_cast<int>(chains_.size());
  Chain chain;
  Unroll(pieces, chain);
  chain.first = static_cast<int>(pieces_.size());
  chain.end = chain.first + static_cast<int>(pieces.size());
  chain.firstChord = static_cast<int>(chords_.size());
  for (Piece& piece : pieces) piece.chain = number;
  pieces_.insert(pieces_.end(), pieces.begin(), pieces.end());
  if (chords_.empty()) chords_.reserve(pieces.size());
  measures_.resize(pieces_.size());
  for (int i = chain.first; i < chain.end; ++i) {
    if (!TakeKnown(i)) FlattenWhole(i);
    if (i + 1 < chain.end) Bridge(i, i + 1);
  }
  // A chain that goes round a closed direction ends whole periods away from its start. A bridge
  // back would run across the entire plane, and no area is enclosed, so both are left out.
  if (chain.first < chain.end && !chain.turns[0] && !chain.turns[1]) Bridge(chain.end - 1, chain.first);
  if (!chain.turns[0] && !chain.turns[1]) chain.area = MeasureArea(chain);
  // The new pieces stand behind chain.end, where loops over the pieces of the chain do not see
  // them. Since endChord is set only afterwards, their chords do belong to the chain.
  AddPointedSides(number, chain);
  chain.endChord = static_cast<int>(chords_.size());
  chains_.push_back(chain);
  return number;
}

// Copies the chords of a known piece with the same curve and exactly the same ends, moved by the
// difference of the two shifts. When it returns false the piece is flattened anew, so a miss costs
// time but changes no answer. Without a known border the map is empty and known_ is not touched.
bool VyrFlatBorder::TakeKnown(int number) {
  const Piece& piece = pieces_[number];
  const auto found = knownChords_.find(piece.curve);
  if (found == knownChords_.end()) return false;
  // Pieces of one curve mostly follow each other.
  const std::vector<Chord>& chords = known_->chords_;
  const auto isSame = [&](const Piece& other) { return other.from == piece.from && other.to == piece.to; };
  std::size_t i = found->second;
  // A bridge bears the number of the piece it starts from, so it has to be passed over separately.
  // The search gives up at the first chord of another curve.
  while (i < chords.size() && (chords[i].isBridge || !isSame(known_->pieces_[chords[i].piece]))) {
    if (known_->pieces_[chords[i].piece].curve != piece.curve) return false;
    ++i;
  }
  if (i == chords.size() || known_->pieces_[chords[i].piece].curve != piece.curve) return false;
  const int same = chords[i].piece;
  const VyrMathVector2D shift = piece.shift - known_->pieces_[same].shift;
  for (; i < chords.size() && chords[i].piece == same && !chords[i].isBridge; ++i) {
    Chord chord = chords[i];
    chord.piece = number;
    chord.start = chord.start + shift, chord.end = chord.end + shift;
    chords_.push_back(chord);
  }
  // The sector is measured from the start of the piece and stays the same when the piece is moved;
  // the extent has to move along.
  Measures& measures = measures_[number] = known_->measures_[same];
  measures.low = measures.low + shift, measures.high = measures.high + shift;
  return true;
}

void VyrFlatBorder::FlattenWhole(int number) {
  const Piece& piece = pieces_[number];
  const int firstChord = static_cast<int>(chords_.size());
  // Stretches between breaks are flattened one by one, so that no chord runs over a break. For a
  // piece from 5 to 1 with breaks at 2 and 4 the stops are 5, 2, 4 at first, then 5, 4, 2 after
  // the reversal, and finally 5, 4, 2, 1.
  std::vector<double> stops{piece.from};
  piece.curve->GetBreaks(std::min(piece.from, piece.to), std::max(piece.from, piece.to), stops);
  if (piece.from > piece.to) std::reverse(stops.begin() + 1, stops.end());
  stops.push_back(piece.to);
  for (std::size_t k = 1; k < stops.size(); ++k) {
    Flatten(number, stops[k - 1], EvalPlace(number, stops[k - 1]), stops[k], EvalPlace(number, stops[k]), 0);
  }
  // This has to come before other chords are added, as everything from firstChord to the end of
  // the list is taken for this piece.
  measures_[number].sector = MeasureSector(number, firstChord);
}

// Where a side of the plane is one point of the surface, neighbouring pieces end far from each
// other along it. The jump is closed by up to three straight pieces: to the level of the side,
// along it, and to the start of the next piece. From (1, 1.50) to (4, 1.52) at an upper end the
// level is 1.52, so the way goes over (1, 1.52) and the third step has no length and is dropped.
void VyrFlatBorder::AddPointedSides(int number, const Chain& chain) {
  for (int i = chain.first; i < chain.end; ++i) {
    const bool isLast = i + 1 == chain.end;
    const Piece& next = pieces_[isLast ? chain.first : i + 1];
    // Behind the last piece the chain goes on with its first one, which lies this far away when
    // the chain goes round.
    const VyrMathVector2D turns(chain.turns[0] * period_[0], chain.turns[1] * period_[1]);
    const VyrMathPoint2D from = EvalAt(pieces_[i], pieces_[i].to),
                         to = EvalAt(next, next.from) + (isLast ? turns : VyrMathVector2D());
    const double gap[2] = {std::abs(to.GetX() - from.GetX()), std::abs(to.GetY() - from.GetY())};
    const int along = gap[0] > gap[1] ? 0 : 1;
    if (gap[along] < 10 * surface_->GetTolerance().GetResolution() || !PassesPoint(from, to, along)) continue;
    // A piece that stops beside the point may have come nearer to it before: the way leads round behind it.
    const int up = 1 - along;
    const auto [least, greatest] = std::minmax({GetCoordinate(from, up), GetCoordinate(to, up)});
    const double level = BeginsAtUpperEnd(next, up, *surface_) ? greatest : least;
    const auto lift = [&](const VyrMathPoint2D& at) {
      return along == 0 ? VyrMathPoint2D(at.GetX(), level) : VyrMathPoint2D(level, at.GetY());
    };
    const VyrMathPoint2D way[] = {from, lift(from), lift(to), to};
    for (const int k : {1, 2, 3}) {
      if ((way[k] - way[k - 1]).Norm() <= surface_->GetTolerance().GetSmallLength()) continue;
      const VyrMathVector2D step = way[k] - way[k - 1];
      // The step goes into from and to and its start into shift, as EvalAt expects of a piece
      // without a curve. The list may move in memory here, so references into it are taken anew
      // for each pair. Measures have to grow along, being found by the number of the piece.
      pieces_.push_back({nullptr, step.GetX(), step.GetY(), way[k - 1], number});
      measures_.emplace_back();
      const int side = static_cast<int>(pieces_.size()) - 1;
      Flatten(side, 0, EvalPlace(side, 0), 1, EvalPlace(side, 1), 0);
    }
  }
}

// At a pole or apex, moving along the direction stays at one point. A piece may also stop beside it, within the
// resolution or, where edges were joined over a gap, no farther from it than from the other piece; that counts where
// the other one ends far round.
bool VyrFlatBorder::PassesPoint(const VyrMathPoint2D& at, const VyrMathPoint2D& other, int direction) const {
  const auto getSpeed = [&](const VyrMathPoint2D& place) {
    VyrMathVector du, dv;
    surface_->EvalFirstDerivatives({place.GetX(), place.GetY(), surface_}, du, dv);
    return (direction == 0 ? du : dv).Norm();
  };
  const double speed = getSpeed(at), period = period_[direction];
  if (speed < surface_->GetTolerance().GetThreshold()) return true;
  if (period <= 0 || std::abs(std::remainder(GetCoordinate(other - at, direction), period)) <= kSameWay * period) {
    return false;
  }
  const auto getPoint = [&](const VyrMathPoint2D& place) {
    return surface_->EvalPoint({place.GetX(), place.GetY(), surface_});
  };
  const double gap = getPoint(at).DistanceTo(getPoint(other));
  // Speed times period is the length of one round, and divided by a full turn it is the radius. A
  // speed of 0.001 with a period of one full turn gives a radius of 0.001, which a gap of 0.002
  // covers, so the place counts as the point.
  return std::max(speed, getSpeed(other)) * period < Vyr2PI * std::max(gap, surface_->GetTolerance().GetResolution());
}

// Compares two pieces at equal depth, the distance from the pole's coordinate, beginning at ten
// resolutions and going on fourfold. Where they first stand more than the resolution apart on the
// surface, the signed step from the arriving to the leaving one is returned, at most half a
// period. Zero means that no depth within both halves told them apart.
double VyrFlatBorder::MeasureParting(const Piece& arriving, const Piece& leaving, int round) const {
  const auto getPlace = [](const Piece& piece, bool atEnd, double ratio) {
    return EvalAt(piece, std::lerp(piece.from, piece.to, atEnd ? 1 - ratio : ratio));
  };
  const double pole = GetCoordinate(getPlace(leaving, false, 0), 1 - round);
  const auto getDepth = [&](const VyrMathPoint2D& at) { return std::abs(GetCoordinate(at, 1 - round) - pole); };
  const auto findAt = [&](const Piece& piece, bool atEnd, double depth) {
    // Halving relies on the depth growing from the pole to the middle of the piece. The limit
    // named reach below keeps the depth within what both pieces get to.
    double near = 0, far = 0.5;
    for (int turn = 0; turn < 30; ++turn) {
      const double ratio = 0.5 * (near + far);
      (getDepth(getPlace(piece, atEnd, ratio)) < depth ? near : far) = ratio;
    }
    return getPlace(piece, atEnd, far);
  };
  const auto getPoint = [&](const VyrMathPoint2D& at) { return surface_->EvalPoint({at.GetX(), at.GetY(), surface_}); };
  const double resolution = surface_->GetTolerance().GetResolution();
  const double reach = std::min(getDepth(getPlace(arriving, true, 0.5)), getDepth(getPlace(leaving, false, 0.5)));
  for (double depth = 10 * resolution; depth <= reach; depth *= 4) {
    const VyrMathPoint2D from = findAt(arriving, true, depth), to = findAt(leaving, false, depth);
    if (getPoint(from).DistanceTo(getPoint(to)) <= resolution) continue;
    return std::remainder(GetCoordinate(to - from, round), period_[round]);
  }
  return 0;
}

// Picks for each piece the whole periods that bring its start to the end of the one before. The
// first piece stays where it is, and the shifts carry on along the chain because each end is
// evaluated with its shift already set. A shift is replaced, not added to, so pieces after the
// first have to arrive without one.
void VyrFlatBorder::Unroll(std::vector<Piece>& pieces, Chain& chain) const {
  if (pieces.empty()) return;
  const int count = static_cast<int>(pieces.size());
  const auto place = [&](const VyrMathPoint2D& from, const Piece& piece, const Piece& last, VyrMathVector2D& shift) {
    const VyrMathPoint2D start = EvalAt(piece, piece.from);
    double moved[2] = {0, 0};
    for (const int k : {0, 1}) {
      if (period_[k] <= 0) continue;
      const double gap = GetCoordinate(from, k) - GetCoordinate(start, k);
      // Away from a pointed side the nearest image is the right one. With a period of 6, an end at
      // 5.9 and a start at 0, the ratio is 0.98, and the start moves by 6.
      double turns = std::round(gap / period_[k]);
      if (PassesPoint(start, from, k)) {
        // The chain goes along the pointed side with the region on its left: down at its upper end, up at its lower
        // end.
        const bool isUpper = BeginsAtUpperEnd(piece, 1 - k, *surface_);
        const double forwards = side_ * (isUpper == (k == 0) ? -1 : 1);
        // The advance is how far the way goes forwards round the point. With period 6, an end at
        // 5, a start at 1 and forwards 1, rest is -4, the advance 2 and turns (4 + 2) / 6 = 1, so
        // the start moves to 7. With forwards -1 the advance is 4, turns is 0, and the start stays
        // at 1.
        const double rest = std::fmod(forwards * -gap, period_[k]);
        const double tolerance = surface_->GetTolerance().GetResolution();
        double advance = rest < -tolerance ? rest + period_[k] : rest;
        // Along nothing, or once round the point: the two sides of a seam, or back along the same curve.
        if (std::min(std::abs(advance), std::abs(advance - period_[k])) < tolerance) {
          const bool turnsBack = piece.curve == last.curve && piece.from == last.to;
          advance = turnsBack || forwards * -gap > 0.5 * period_[k] ? period_[k] : 0;
        }
        // Pieces that meet tangentially tell it by the side to which they part.
        if (std::abs(std::remainder(advance, period_[k])) < kSameWay * period_[k]) {
          // If the leaving piece parts forwards, nothing lies between the two; if it parts
          // backwards, the whole round does. A result of zero keeps the choice made above.
          if (const double apart = MeasureParting(last, piece, k)) advance = forwards * apart > 0 ? 0 : period_[k];
        }
        turns = std::round((gap + forwards * advance) / period_[k]);
      }
      moved[k] = turns * period_[k];
    }
    shift = {moved[0], moved[1]};
  };
  for (int i = 1; i < count; ++i) {
    place(EvalAt(pieces[i - 1], pieces[i - 1].to), pieces[i], pieces[i - 1], pieces[i].shift);
  }
  // The first piece is placed once more, behind the last, but only to learn the shift it would
  // need. With period 6, a chain from 0 to 6 needs 6 and has one turn, while one that returns to
  // its start needs 0.
  VyrMathVector2D whole;
  place(EvalAt(pieces.back(), pieces.back().to), pieces[0], pieces.back(), whole);
  for (const int k : {0, 1}) {
    if (period_[k] > 0) chain.turns[k] = static_cast<int>(std::lround(GetCoordinate(whole, k) / period_[k]));
  }
}

VyrFlatBorder::Place VyrFlatBorder::EvalPlace(int piece, double t) const {
  Place place;
  place.at = EvalAt(pieces_[piece], t, &place.tangent);
  return place;
}

void VyrFlatBorder::Flatten(int piece, double from, const Place& start, double to, const Place& end, int depth) {
  const double middle = 0.5 * (from + to);
  const Place centre = EvalPlace(piece, middle);
  // Tangents point towards rising t, so the chord is turned to match them on a piece that runs
  // down.
  const VyrMathVector2D chord = (end.at - start.at) * (to > from ? 1.0 : -1.0);
  const double length = chord.Norm();
  // When both ends fall together there is no chord to measure from. The distance to the middle
  // then shows whether a loop has to be halved.
  const double sag = length > 0 ? std::abs(chord ^ (centre.at - start.at)) / length : (centre.at - start.at).Norm();
  bool isFlat = sag <= kFlatness * length;
  for (const Place* const place : {&start, &centre, &end}) {
    const VyrMathVector2D& tangent = place->tangent;
    // The last test refuses a curve that runs back against its chord, which a small sine alone
    // would let pass. A tangent of zero length passes both tests.
    isFlat = isFlat && std::abs(chord ^ tangent) <= kLargestSine * length * tangent.Norm() && chord * tangent >= 0;
  }
  if (isFlat || depth >= kDeepest) {
    // The sag is known in the middle only, so twice its size is allowed for the rest. A length of
    // 1 with a sag of 0.01 gives a room of 0.02000001. Searches skip chords by this room, so too
    // small a value would make them miss crossings.
    chords_.push_back({piece, false, from, to, start.at, end.at, 2 * sag + kNearEnd * length});
    return;
  }
  Flatten(piece, from, start, middle, centre, depth + 1);
  Flatten(piece, middle, centre, to, end, depth + 1);
}

void VyrFlatBorder::Bridge(int piece, int next) {
  VyrMathVector2D arriving, leaving;
  const VyrMathPoint2D start = EvalAt(pieces_[piece], pieces_[piece].to, &arriving),
                       end = EvalAt(pieces_[next], pieces_[next].from, &leaving);
  const double length = (end - start).Norm();
  if (length <= surface_->GetTolerance().GetSmallLength() || PassesPoint(start, end, 0) || PassesPoint(start, end, 1))
    return;
  // The pieces may have passed one another, so a way that comes as near as the gap is wide meets them in any order. At
  // a slant they have done so farther off.
  constexpr double kFarthest = 10;  // in gaps
  const VyrMathVector2D gap = end - start;
  const double sine = std::abs(arriving ^ leaving);
  const double way = std::max(std::abs(gap ^ leaving) * arriving.Norm(), std::abs(gap ^ arriving) * leaving.Norm());
  // The quotient way / sine is the distance from the gap to where the two tangents cross. If it is
  // 4 gaps, the room becomes 5 gaps; from 10 gaps on, or with parallel tangents, it stays at one
  // gap. Comparing products first avoids dividing by a sine of zero.
  const double room = way < kFarthest * length * sine ? length + way / sine : length;
  // A bridge has no stretch of curve: its from and to are the same parameter, and code that halves
  // chords has to leave it alone.
  chords_.push_back({piece, true, pieces_[piece].to, pieces_[piece].to, start, end, room});
}

// The integral of u dv - v du, measured from the start of the piece.
double VyrFlatBorder::MeasureSector(int piece, int firstChord) const {
  static const double kAt[5] = {-0.9061798459386640, -0.5384693101056831, 0, 0.5384693101056831, 0.9061798459386640};
  static const double kWeight[5] = {0.2369268850561891, 0.4786286704993665, 0.5688888888888889, 0.4786286704993665,
                                    0.2369268850561891};
  // Seen from its own start, a straight piece sweeps no area.
  if (pieces_[piece].curve->IsStraight()) return 0;
  const VyrMathPoint2D origin = chords_[firstChord].start;
  double twice = 0;
  for (std::size_t k = firstChord; k < chords_.size(); ++k) {
    // On a piece that runs down half is negative, which makes up for the tangent pointing to
    // rising t. The weights add up to 2, the width of the range from -1 to 1 in which the places
    // are given.
    const double half = 0.5 * (chords_[k].to - chords_[k].from), middle = 0.5 * (chords_[k].from + chords_[k].to);
    for (int i = 0; i < 5; ++i) {
      const Place place = EvalPlace(piece, middle + half * kAt[i]);
      twice += kWeight[i] * half * ((place.at - origin) ^ place.tangent);
    }
  }
  return twice;
}

// From the start of the chain.
double VyrFlatBorder::MeasureArea(const Chain& chain) const {
  const VyrMathPoint2D origin = EvalAt(pieces_[chain.first], pieces_[chain.first].from);
  double twice = 0;
  for (int i = chain.first; i < chain.end; ++i) {
    const Piece& next = pieces_[i + 1 < chain.end ? i + 1 : chain.first];
    const VyrMathPoint2D start = EvalAt(pieces_[i], pieces_[i].from), end = EvalAt(pieces_[i], pieces_[i].to);
    // The second term moves the origin of the sector from the start of the piece to that of the
    // chain. The line after it adds the straight step over the gap to the next piece.
    twice += measures_[i].sector + ((start - origin) ^ (end - start));
    twice += (end - origin) ^ (EvalAt(next, next.from) - origin);
  }
  // A unit square run through anticlockwise gives twice = 2, thus an area of 1 for side 1 and of
  // -1 for side -1. A negative area marks a hole wherever chains are grouped.
  return 0.5 * side_ * twice;
}

// Measures the curves themselves, without the room of their chords: ends of chords, and places
// where a tangent component changes its sign within one half of a chord. Extents are kept by
// piece, so that a second call, or a border that takes the piece over, need not search again.
// Without chords, low and high stay untouched.
void VyrFlatBorder::GetExtremities(VyrMathPoint2D& low, VyrMathPoint2D& high) const {
  VyrMathBox whole;
  std::vector<VyrMathBox> boxes(pieces_.size());
  for (const Chord& chord : chords_) {
    const Piece& piece = pieces_[chord.piece];
    if (measures_[chord.piece].hasExtent && !chord.isBridge) continue;
    // A bridge depends on the neighbour of a piece, so it must not get into the extent kept for
    // that piece and is added each time.
    VyrMathBox& box = chord.isBridge ? whole : boxes[chord.piece];
    const auto add = [&](const VyrMathPoint2D& at) { box.AddInside(VyrMathPoint(at.GetX(), at.GetY())); };
    add(chord.start);
    add(chord.end);
    if (chord.isBridge || !piece.curve || piece.curve->IsStraight()) continue;
    const double places[] = {chord.from, 0.5 * (chord.from + chord.to), chord.to};
    VyrMathVector2D tangents[3];
    for (const int i : {0, 1, 2}) EvalAt(piece, places[i], &tangents[i]);
    for (const int i : {0, 1}) {
      if (tangents[i].GetX() * tangents[i + 1].GetX() < 0) add(FindTurn(piece, places[i], places[i + 1], 0));
      if (tangents[i].GetY() * tangents[i + 1].GetY() < 0) add(FindTurn(piece, places[i], places[i + 1], 1));
    }
  }
  VyrMathPoint first, second;
  for (std::size_t i = 0; i < pieces_.size(); ++i) {
    Measures& measures = measures_[i];
    if (!measures.hasExtent && boxes[i].GetExtremities(first, second)) {
      measures = {measures.sector, true, {first.GetX(), first.GetY()}, {second.GetX(), second.GetY()}};
    }
    if (!measures.hasExtent) continue;
    whole.AddInside(VyrMathPoint(measures.low.GetX(), measures.low.GetY()));
    whole.AddInside(VyrMathPoint(measures.high.GetX(), measures.high.GetY()));
  }
  if (!whole.GetExtremities(first, second)) return;
  low.SetCoord(first.GetX(), first.GetY());
  high.SetCoord(second.GetX(), second.GetY());
}

// To be called after the last AddChain that should profit from the known border, which need not
// live on afterwards. Chains added later are flattened in full.
void VyrFlatBorder::Close() {
  pieces_.shrink_to_fit();
  measures_.shrink_to_fit();
  chains_.shrink_to_fit();
  if (chords_.capacity() - chords_.size() > GetSpareRoom(chords_.size())) chords_.shrink_to_fit();
  known_ = nullptr;
  knownChords_ = {};
}

VyrMathBox VyrFlatBorder::GetBox() const {
  if (chords_.size() > kFewChords) return GetTree().GetBox();
  VyrMathBox box;
  for (const Chord& chord : chords_) box.AddInside(GetBoxOf(chord.start, chord.end, chord.room));
  return box;
}

// Box i stands for the chords from 8 i to 8 i + 7, the last one for what remains, so 17 chords
// make 3 boxes. VisitChords and FindNearChords count back in the same way. Only the number of
// chords tells whether the tree is still valid, so a chord must not be changed in place once the
// tree is built.
const VyrBoxTree& VyrFlatBorder::GetTree() const {
  if (chordsInTree_ != chords_.size()) {
    std::vector<VyrMathBox> boxes((chords_.size() + kInOneBox - 1) / kInOneBox);
    for (std::size_t i = 0; i < chords_.size(); ++i) {
      const Chord& chord = chords_[i];
      boxes[i / kInOneBox].AddInside(GetBoxOf(chord.start, chord.end, chord.room));
    }
    tree_ = VyrBoxTree::InOrder(boxes);
    chordsInTree_ = chords_.size();
  }
  return tree_;
}

// Valid as long as the number of chains is the same. Pieces of pointed sides carry the number of
// their chain and so count in its box.
const std::vector<VyrMathBox>& VyrFlatBorder::GetChainBoxes() const {
  if (chainBoxes_.size() != chains_.size()) {
    chainBoxes_.assign(chains_.size(), {});
    for (const Chord& chord : chords_) {
      chainBoxes_[pieces_[chord.piece].chain].AddInside(GetBoxOf(chord.start, chord.end, chord.room));
    }
  }
  return chainBoxes_;
}

// ---- Straight ways

template <class Visit>
void VyrFlatBorder::VisitChords(const VyrMathPoint2D& from, const VyrMathPoint2D& to, Visit visit) const {
  // Chords come in the order in which they are stored or found, not by their distance along the
  // way, so the visitor has to keep the nearest hit itself. A visited chord may still miss the
  // way.
  const VyrMathPoint start(from.GetX(), from.GetY(), 0), end(to.GetX(), to.GetY(), 0);
  const auto isNear = [&](const VyrMathBox& box) { return box.IsIntersecting(start, end); };
  const auto areApart = [](double a, double b, double room, double c, double d) {
    return std::max(a, b) + room < std::min(c, d) || std::min(a, b) - room > std::max(c, d);
  };
  const auto look = [&](std::size_t first, std::size_t last) {
    for (std::size_t i = first; i < std::min(last, chords_.size()); ++i) {
      const Chord& chord = chords_[i];
      if (areApart(chord.start.GetX(), chord.end.GetX(), chord.room, from.GetX(), to.GetX()) ||
          areApart(chord.start.GetY(), chord.end.GetY(), chord.room, from.GetY(), to.GetY()))
        continue;
      if (isNear(GetBoxOf(chord.start, chord.end, chord.room))) visit(chord);
    }
  };
  if (chords_.size() <= kFewChords) return look(0, chords_.size());
  GetTree().Walk(isNear, [&](int box) { look(box * kInOneBox, (box + 1) * kInOneBox); });
}

// The way of a hit is a share of the stretch between the two places, and a negative piece means
// that nothing was met. One hit is carried through all chords and images, so whatever begins
// beyond the best so far is dropped early. The chain numbered except is passed over; -1 excludes
// none.
VyrFlatBorder::Hit VyrFlatBorder::FindFirst(const VyrMathPoint2D& from, const VyrMathPoint2D& to, bool leaving,
                                            int except) const {
  Hit best;
  const auto meet = [&](const VyrMathPoint2D& start, const VyrMathPoint2D& end) {
    VisitChords(start, end, [&](const Chord& chord) {
      if (pieces_[chord.piece].chain == except) return;
      Meet(chord, (chord.end - chord.start).Norm(), start, end, leaving, best);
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
    const double a = GetCoordinate(from, k), b = GetCoordinate(to, k);
    // These are the moves for which the way can overlap the border at all. With period 6, a border
    // from 0 to 6 and a way from 13 to 14, both bounds come out as -2, so only the way from 1 to 2
    // is tried.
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

void VyrFlatBorder::Meet(const Chord& chord, double whole, const VyrMathPoint2D& from, const VyrMathPoint2D& to,
                         bool leaving, Hit& best) const {
  const VyrMathVector2D way = to - from;
  const double length = way.Norm();
  // Height is the signed distance from the line of the way, along the share of the way at which a
  // place stands. A chord is dropped if the line passes outside its room, or if it lies behind the
  // start, beyond the end or beyond the best hit.
  const auto height = [&](const VyrMathPoint2D& at) { return (way ^ (at - from)) / length; };
  const auto along = [&](const VyrMathPoint2D& at) { return way * (at - from) / (length * length); };
  const double h0 = height(chord.start), h1 = height(chord.end);
  if (std::min(h0, h1) > chord.room || std::max(h0, h1) < -chord.room) return;
  const double room = chord.room / length;
  const double nearest = std::min(along(chord.start), along(chord.end)) - room;
  if (std::max(along(chord.start), along(chord.end)) + room < 0 || nearest > std::min(best.way, 1.0)) return;

  const auto hit = [&](double met, const VyrMathVector2D& tangent) {
    // At a seam the border is met twice in one place, with the region on both sides.
    const bool isSeam =
        best.piece >= 0 && std::abs(met - best.way) * length < surface_->GetTolerance().GetSmallLength();
    if (met < 0 || met > 1 || (met >= best.way && !isSeam)) return;
    // With side 1, a tangent of (0, 1) and a way of (1, 0), the sine is -1: the region lies at
    // smaller x, and the way comes from inside.
    const double sine = (tangent ^ way) / (tangent.Norm() * length);
    // The region lies to the left of the tangent; a way that turns right there leaves it.
    const bool fromInside = side_ * sine < 0;
    if ((leaving || isSeam) && !fromInside) return;
    best.way = met;
    best.piece = chord.piece;
    best.fromInside = fromInside;
    // Doubt keeps the earliest share at which the way may have touched or missed a border
    // unnoticed, so that it can be compared with the hit.
    if (std::abs(sine) <= kSmallestSine) best.doubt = std::min(best.doubt, met);
  };
  const Piece& piece = pieces_[chord.piece];
  // The limit is taken from the chord as it was first visited and handed down unchanged. If it
  // shrank with each half, the recursion would lose its end.
  const double smallest = kNearEnd * whole;
  if (chord.isBridge) {
    // Nobody knows where the border really runs within a bridge, so it raises doubt even if the
    // way crosses it. The crossing still counts: heights of 1 and -3 put it at a quarter of the
    // bridge.
    best.doubt = std::min(best.doubt, nearest);
    if (h0 * h1 < 0) {
      hit(along(chord.start + (chord.end - chord.start) * (h0 / (h0 - h1))), chord.end - chord.start);
    }
    return;
  }
  if (h0 * h1 >= 0 || std::min(std::abs(h0), std::abs(h1)) <= smallest) {
    // A touch, or a crossing at an end: look closer until only a point is left, or a stretch that runs along the way.
    const bool runsAlong = std::max(std::abs(h0), std::abs(h1)) + chord.room <= 4 * smallest;
    const double middle = 0.5 * (chord.from + chord.to);
    const bool isPoint = (chord.end - chord.start).Norm() <= smallest || middle == chord.from || middle == chord.to;
    if (runsAlong || isPoint) {
      best.doubt = std::min(best.doubt, nearest);
      return;
    }
    const VyrMathPoint2D centre = EvalAt(piece, middle);
    // Halving a smooth curve brings its sag to about a quarter; 0.3 leaves something to spare. A
    // room of 0.04 becomes about 0.012, and it does not fall below the smallest height that is
    // told apart.
    const double less = std::max(0.3 * (chord.room - smallest), 0.0) + smallest;
    Meet({chord.piece, false, chord.from, middle, chord.start, centre, less}, whole, from, to, leaving, best);
    Meet({chord.piece, false, middle, chord.to, centre, chord.end, less}, whole, from, to, leaving, best);
    return;
  }
  // Between the ends the height changes its sign once: close in on it.
  double low = chord.from, high = chord.to, at = low + (high - low) * h0 / (h0 - h1);
  VyrMathPoint2D place;
  VyrMathVector2D tangent;
  // Newton's steps, held between two places on either side of the way. A step that leaves this
  // range, or a slope of zero, is replaced by the middle, so the search cannot run off. Place and
  // tangent are those of the last parameter evaluated.
  for (int turn = 0; turn < 60; ++turn) {
    place = EvalAt(piece, at, &tangent);
    const double h = height(place), slope = (way ^ tangent) / length;
    ((h > 0) == (h0 > 0) ? low : high) = at;
    const double next = slope != 0 ? at - h / slope : low;
    const bool isBetween = (next - low) * (next - high) < 0;
    const double step = (isBetween ? next : 0.5 * (low + high)) - at;
    if (std::abs(step) <= 1e-14 * (std::abs(at) + std::abs(high - low))) break;
    at += step;
  }
  // The tangent has to follow the way of the piece, since the side of the region is told from it.
  hit(along(place), chord.to < chord.from ? -tangent : tangent);
}

std::vector<int> VyrFlatBorder::FindNearChords(const VyrMathPoint2D& at) const {
  constexpr std::size_t kEnough = 8;
  const VyrMathPoint middle = GetTree().GetBox().GetCenter();
  const auto getImage = [&](int k, double centre) {
    const double own = GetCoordinate(at, k);
    return period_[k] > 0 ? own + std::round((centre - own) / period_[k]) * period_[k] : own;
  };
  // On closed directions the place is moved by whole periods to the image nearest to the middle of
  // the border, as the tree holds the border only once.
  const VyrMathPoint image(getImage(0, middle.GetX()), getImage(1, middle.GetY()), 0);
  const double size = GetTree().GetBox().GetSize().Norm();
  std::vector<std::pair<double, int>> near;  // by the squared distances of their middles
  double reach = std::max(size / 1024, surface_->GetTolerance().GetResolution());
  // A wider search finds the earlier chords again, so the list starts afresh each time. The bound
  // on reach ends the loop where there are fewer chords than wanted.
  for (; near.size() < kEnough && reach < VyrMathInfinite; reach *= 2) {
    near.clear();
    for (const int box : GetTree().Find({image, image}, reach)) {
      const int first = box * static_cast<int>(kInOneBox), end = first + static_cast<int>(kInOneBox);
      for (int i = first; i < std::min(end, static_cast<int>(chords_.size())); ++i) {
        const VyrMathPoint2D centre = chords_[i].start + (chords_[i].end - chords_[i].start) * 0.5;
        near.emplace_back(image.SquareDistanceTo({centre.GetX(), centre.GetY(), 0}), i);
      }
    }
  }
  std::sort(near.begin(), near.end());
  std::vector<int> chords;
  for (const auto& [squareDistance, chord] : near) chords.push_back(chord);
  return chords;
}

// The signed angle under which the border is seen from the place, along one chord. As long as the
// place is farther away than the room, the curve turns by the same angle as its chord. Nearer, the
// halves are added up; their room shrinks faster than their length, so this comes to an end.
double VyrFlatBorder::MeasureTurn(const Chord& chord, const VyrMathPoint2D& at) const {
  const VyrMathVector2D start = chord.start - at, end = chord.end - at, way = chord.end - chord.start;
  const double length = way.Norm(), smallest = kNearEnd * length;
  const bool isFar = std::abs(way ^ start) > chord.room * length || start * way > chord.room * length ||
                     end * way < -chord.room * length;
  if (chord.isBridge || isFar || chord.room <= 2 * smallest) return std::atan2(start ^ end, start * end);
  const double middle = 0.5 * (chord.from + chord.to), less = 0.3 * chord.room;
  const VyrMathPoint2D centre = EvalAt(pieces_[chord.piece], middle);
  return MeasureTurn({chord.piece, false, chord.from, middle, chord.start, centre, less}, at) +
         MeasureTurn({chord.piece, false, middle, chord.to, centre, chord.end, less}, at);
}

bool VyrFlatBorder::IsRunRound(const VyrMathPoint2D& at) const {
  double turn = 0;
  // Most chains are holes elsewhere.
  const std::vector<VyrMathBox>& boxes = GetChainBoxes();
  for (std::size_t i = 0; i < chains_.size(); ++i) {
    if (!boxes[i].IsContaining(VyrMathPoint(at.GetX(), at.GetY(), 0))) continue;
    for (int k = chains_[i].firstChord; k < chains_[i].endChord; ++k) turn += MeasureTurn(chords_[k], at);
  }
  const bool hasOuter = std::ranges::any_of(chains_, [](const Chain& chain) { return chain.area > 0; });
  // With an outer chain a place needs one turn left over: 1 inside it, 1 - 1 = 0 in one of its
  // holes. Without one the region is everything outside the holes, so 0 is inside and -1 is not.
  return std::lround(side_ * turn / Vyr2PI) > (hasOuter ? 0 : -1);
}

bool VyrFlatBorder::IsInside(const VyrMathPoint2D& at) const {
  if (chords_.empty()) return true;
  // Targets spread over the border, but near ones on a long border, whose ways meet little of it. Where no answer is
  // clear, pieces may have passed one another: then it counts how often the border runs round the place.
  constexpr int kLong = 256;
  const int all = static_cast<int>(chords_.size());
  const std::vector<int> near = all > kLong ? FindNearChords(at) : std::vector<int>();
  const int count = near.empty() ? all : static_cast<int>(near.size());
  Hit doubtful;
  // Up to 256 chords the step of 7919, a prime, reaches each chord once before one is repeated.
  // Near chords are taken in order of their distance instead.
  for (int attempt = 0; attempt < std::min(4 * count, 64); ++attempt) {
    const Chord& target = chords_[near.empty() ? static_cast<long>(attempt) * 7919 % count : near[attempt % count]];
    if (target.isBridge) continue;
    // The division is between whole numbers: the first pass aims at the middle of each chord, the
    // second at about 0.87 of it, the third at about 0.41. A new pass thus tries other ways
    // instead of repeating doubtful ones.
    const double ratio = 0.5 + 0.37 * std::sin(1.7 * (attempt / count));
    VyrMathPoint2D to = EvalAt(pieces_[target.piece], target.from + ratio * (target.to - target.from));
    double shift[2] = {0, 0};
    for (const int k : {0, 1}) {
      if (period_[k] > 0) shift[k] = std::round(GetCoordinate(at - to, k) / period_[k]) * period_[k];
    }
    to = to + VyrMathVector2D(shift[0], shift[1]);
    // The way goes on a thousandth beyond its target, so that the crossing there does not fall on
    // its very end.
    const Hit hit = FindFirst(at, at + (to - at) * (1 + 1e-3), false, -1);
    if (hit.piece < 0) continue;
    if (hit.IsClear()) return hit.fromInside;
    if (doubtful.piece < 0) doubtful = hit;
  }
  // Counting turns needs chains that close in the plane, so with a closed direction the first
  // doubtful hit has to do.
  return period_[0] > 0 || period_[1] > 0 ? doubtful.fromInside : IsRunRound(at);
}

// ---- Regions

VyrMathPoint2D VyrFlatBorder::FindFarthest(int chain, const VyrMathVector2D& ahead) const {
  VyrMathPoint2D farthest;
  double best = -VyrMathInfinite;
  const auto look = [&](const VyrMathPoint2D& at) {
    if (at * ahead <= best) return;
    best = at * ahead;
    farthest = at;
  };
  for (int i = chains_[chain].firstChord; i < chains_[chain].endChord; ++i) {
    const Chord& chord = chords_[i];
    // Even with its room this chord cannot reach beyond the best so far.
    if (std::max(chord.start * ahead, chord.end * ahead) + chord.room < best) continue;
    look(chord.start);
    look(chord.end);
    // Inside, where the curve turns back.
    double low = chord.from, high = chord.to;
    VyrMathVector2D tangent;
    // The curve turns back inside only if the tangents at both ends disagree. Bridges drop out
    // here, since both of their parameters are the same.
    EvalAt(pieces_[chord.piece], low, &tangent);
    const bool rises = tangent * ahead > 0;
    EvalAt(pieces_[chord.piece], high, &tangent);
    if ((tangent * ahead > 0) == rises) continue;
    for (int turn = 0; turn < 60; ++turn) {
      const double middle = 0.5 * (low + high);
      look(EvalAt(pieces_[chord.piece], middle, &tangent));
      ((tangent * ahead > 0) == rises ? low : high) = middle;
    }
  }
  return farthest;
}

VyrFlatBorder::Hit VyrFlatBorder::LookOut(int number, bool leaving) const {
  // From the farthest place of a chain in one direction there is nothing of the chain ahead. When its region lies
  // there, the first border at which a way leaves it belongs to the same region. Round a closed direction the region
  // lies to the left of the chain, else the direction is one that is not closed.
  const Chain& chain = chains_[number];
  const VyrMathVector2D turns(chain.turns[0] * period_[0], chain.turns[1] * period_[1]);
  VyrMathVector2D ahead = period_[0] > 0 ? VyrMathVector2D(0, 1) : VyrMathVector2D(1, 0);
  if (turns.SquareNorm() > 0) {
    // The turns rotated to the left, or to the right for the other side: turns of (6, 0) with side
    // 1 give (0, 1).
    ahead = VyrMathVector2D(-turns.GetY(), turns.GetX()) * (side_ / turns.Norm());
  } else if (chain.area >= 0) {
    // A chain that encloses its region has none of it outside, so there is nothing to look for.
    return {};
  }
  const double reach = 2 * GetBox().GetSize().Norm() + period_[0] + period_[1];
  Hit hit;
  // Slightly different directions are tried until a hit is clear, as one of them may run along a
  // border or through a corner. The farthest place has to be found anew for each, and the small
  // step beyond it gets the way off the chain.
  for (const double tilt : {0.0123, -0.0271, 0.0417, -0.0733, 0.1129, -0.1871}) {
    const VyrMathVector2D way = ahead + VyrMathVector2D(-ahead.GetY(), ahead.GetX()) * tilt;
    const VyrMathPoint2D start = FindFarthest(number, way) + way * (0.1 * surface_->GetTolerance().GetResolution());
    // Most ways end nearby, and long ones pass many borders.
    for (double part = 1.0 / 1024; part <= 1; part *= 4) {
      hit = FindFirst(start, start + way * (reach * part), leaving, number);
      if (hit.piece >= 0) break;
    }
    if (hit.piece >= 0 && hit.IsClear()) break;
  }
  // This may be an unclear hit or none, which callers have to tell apart.
  return hit;
}

bool VyrFlatBorder::BoundsOneRegion() const {
  for (int i = 0; i < static_cast<int>(chains_.size()); ++i) {
    const Hit hit = LookOut(i, false);
    // A clear first meeting from outside means that the place ahead of the chain is not in the
    // region, though the chain itself says so. Such chains do not fit together.
    if (hit.piece >= 0 && hit.IsClear() && !hit.fromInside) return false;
  }
  // A border without chains has no region and gives false.
  return GroupRegions().size() == 1;
}

// Starts with each chain as a set of its own and joins it with the chain that its way out of the
// region meets. The sets left at the end are the regions, numbered in the order of their first
// chains.
std::vector<std::vector<int>> VyrFlatBorder::GroupRegions() const {
  const int count = static_cast<int>(chains_.size());
  std::vector<int> leader(count);
  for (int i = 0; i < count; ++i) leader[i] = i;
  const auto lead = [&](int i) {
    while (leader[i] != i) i = leader[i] = leader[leader[i]];
    return i;
  };
  std::vector<int> around(count, -1);
  // The boxes know nothing of images a period away, so this shortcut is kept to surfaces without
  // closed directions. Chains left at -1 are looked up one by one.
  if (count > 2 && period_[0] <= 0 && period_[1] <= 0) {
    around = FindChainsAround(chains_, GetChainBoxes(), surface_->GetTolerance().GetResolution());
  }
  std::vector<bool> isHole(count, false);
  for (int i = 0; i < count; ++i) {
    isHole[i] = !chains_[i].turns[0] && !chains_[i].turns[1] && chains_[i].area < 0;
    const Hit hit = around[i] < 0 ? LookOut(i, true) : Hit();
    const int next = hit.piece >= 0 ? pieces_[hit.piece].chain : around[i];
    // An unclear hit is used as well. A chain that meets nothing stays the leader of its set
    // unless another one joins it.
    if (next >= 0) leader[lead(i)] = lead(next);
  }
  std::vector<std::vector<int>> regions;
  std::vector<int> region(count, -1);
  for (int i = 0; i < count; ++i) {
    int& number = region[lead(i)];
    if (number < 0) {
      number = static_cast<int>(regions.size());
      regions.emplace_back();
    }
    regions[number].push_back(i);
  }
  for (std::vector<int>& chains : regions) {
    // Callers find the chains that are not holes first in each region, with the order of numbers
    // kept within both groups.
    std::stable_partition(chains.begin(), chains.end(), [&](int i) { return !isHole[i]; });
  }
  return regions;
}
