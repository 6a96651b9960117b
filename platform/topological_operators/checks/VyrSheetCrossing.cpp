/*
 * Finds a place where two faces on the same swept surface run through each other because the
 * surface passes itself. The search is done in two dimensions: the profile is reduced to chords
 * over the extent of each face, and chords of one face that come near chords of the other are
 * refined to a pair of profile parameters. Each pair stands for two lines on the surface that
 * coincide in space. These are trimmed by their faces and brought to a common measure, and an
 * overlap that is long enough gives the answer unless the caller knows its middle as shared.
 */
#include "VyrSheetCrossing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <tuple>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrExtrusionSurface.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTrimmer.h"
#include "VyrGeoFactory.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrMathSegment.h"
#include "VyrMathTransformation2D.h"
#include "VyrOffsetSurface.h"
#include "VyrPLine.h"
#include "VyrRevolutionSurface.h"
#include "VyrTolerance.h"

namespace {

// The profile of a swept surface, seen along the sweep: in the plane across an extrusion, or by distance from an axis
// and height on it. Where it passes itself there the surface does so too, all along a line of the other direction.
class SeenProfile {
public:
  struct Place {
    VyrMathPoint2D seen;
    double along = 0;  // what the other parameter adds to
  };

  // An offset is looked through just for the kind of sweep and its axis. Points are still
  // evaluated on the surface itself, so the profile seen includes the offset.
  explicit SeenProfile(const VyrSurface* surface) : surface_(surface->GetBasicSurface()) {
    double offset = 0;
    const VyrSurface* const origin = VyrOffsetSurface::GetOrigin(surface_, offset);
    if (origin->IsATypeOf(VyrExtrusionSurface::kTypeId)) {
      axis_ = VyrMathAxis::FromNormal(VyrMathO, static_cast<const VyrExtrusionSurface*>(origin)->GetDirection());
    } else if (origin->IsATypeOf(VyrRevolutionSurface::kTypeId)) {
      const auto* const turned = static_cast<const VyrRevolutionSurface*>(origin);
      axis_ = turned->GetAxis();
      scale_ = turned->GetScaleU();
      direction_ = 2;
    } else {
      direction_ = 0;
    }
  }

  bool IsKnown() const { return direction_ != 0; }
  int GetDirection() const { return direction_; }
  double GetPeriod() const { return surface_->GetPeriod(direction_); }
  double GetTurn() const { return direction_ == 2 ? Vyr2PI * scale_ : 0; }
  const VyrSurface* GetSurface() const { return surface_; }

  VyrSurParam GetParam(double t, double across) const {
    return direction_ == 1 ? VyrSurParam(t, across, surface_) : VyrSurParam(across, t, surface_);
  }

  // One point at zero of the other parameter stands for the whole line across the profile. Its
  // position along the sweep is kept, since two profile places seen as one may start their lines
  // at different heights or angles.
  Place Eval(double t) const {
    const VyrMathVector from = surface_->EvalPoint(GetParam(t, 0)) - axis_.GetOrigin();
    const double x = from * axis_.GetFirstDirection(), y = from * axis_.GetSecondDirection(),
                 z = from * axis_.GetThirdDirection();
    if (direction_ == 1) return {{x, y}, z};
    return {{std::hypot(x, y), z}, std::atan2(y, x) * scale_};
  }

  VyrMathVector2D EvalWay(double t, double step) const {
    return (Eval(t + step).seen - Eval(t - step).seen) * (0.5 / step);
  }

private:
  const VyrSurface* surface_;
  VyrMathAxis axis_;
  int direction_ = 1;  // of the profile; 0 when there is none
  double scale_ = 1;   // length of one radian
};

struct ProfileChord {
  double from, to;
  VyrMathPoint2D start, end;
};

// ProfileChords that stay with the profile within a tolerance.
class ProfileChords {
public:
  // Chords start and end at the breaks, so none spans a kink. With one break at 2 between 0 and 4,
  // the spans 0 to 2 and 2 to 4 give eight chords of 0.5 to begin with, which are then halved as
  // needed.
  ProfileChords(const SeenProfile& profile, double low, double high, double tolerance)
      : profile_(profile), tolerance_(tolerance) {
    constexpr int kParts = 4;  // of a span between two breaks
    std::vector<double> stops;
    profile.GetSurface()->GetBreaks(profile.GetDirection(), low, high, stops);
    stops.insert(stops.begin(), low);
    stops.push_back(high);
    for (std::size_t i = 0; i + 1 < stops.size(); ++i) {
      for (int k = 0; k < kParts; ++k) {
        const double from = std::lerp(stops[i], stops[i + 1], k / double(kParts));
        const double to = std::lerp(stops[i], stops[i + 1], (k + 1) / double(kParts));
        Add({from, to, profile.Eval(from).seen, profile.Eval(to).seen});
      }
    }
    // The boxes keep the order of the chords, because the indices that the tree returns are used
    // to look up the chords.
    std::vector<VyrMathBox> boxes;
    for (const ProfileChord& chord : list_) {
      VyrMathBox& box = boxes.emplace_back(VyrMathPoint(chord.start.GetX(), chord.start.GetY(), 0),
                                           VyrMathPoint(chord.start.GetX(), chord.start.GetY(), 0));
      box.AddInside(VyrMathPoint(chord.end.GetX(), chord.end.GetY(), 0));
    }
    tree_ = VyrBoxTree(boxes);
  }

  const ProfileChord& operator[](int i) const { return list_[i]; }
  const VyrBoxTree& GetTree() const { return tree_; }

private:
  // Tests the profile at 0.3 and 0.7 of the chord, as an S-shaped stretch can meet its chord right
  // at the middle. The first half is added before the second, which keeps the list in the order of
  // the parameter. The count of halvings ends the recursion where the tolerance is never reached.
  void Add(const ProfileChord& chord, int halvings = 16) {
    const auto isNear = [&](double ratio) {
      const VyrMathPoint2D point = profile_.Eval(std::lerp(chord.from, chord.to, ratio)).seen;
      return DistanceMinToSegment(point, chord.start, chord.end) < tolerance_;
    };
    if (halvings == 0 || std::ranges::all_of(std::array{0.3, 0.7}, isNear)) return list_.push_back(chord);
    const double middle = 0.5 * (chord.from + chord.to);
    const VyrMathPoint2D between = profile_.Eval(middle).seen;
    Add({chord.from, middle, chord.start, between}, halvings - 1);
    Add({middle, chord.to, between, chord.end}, halvings - 1);
  }

  const SeenProfile& profile_;
  double tolerance_;
  std::vector<ProfileChord> list_;
  VyrBoxTree tree_;
};

using Passing = std::pair<double, double>;  // parameters of the profile

// From two chords that come near each other to the place where the profile crosses itself there, or a place of the
// stretch on which it runs back on itself. Where it only touches itself there is none.
std::optional<Passing> FindPassing(const SeenProfile& profile, const ProfileChord& a, const ProfileChord& b,
                                   double resolution) {
  constexpr double kTangent = 1e-3, kExact = 0.1;
  const VyrMathVector2D ways[] = {a.end - a.start, b.end - b.start};
  const double sizes = ways[0].Norm() * ways[1].Norm(), sine = ways[0] ^ ways[1];
  const double steps[] = {1e-4 * (a.to - a.from), 1e-4 * (b.to - b.from)};
  double at[] = {0.5 * (a.from + a.to), 0.5 * (b.from + b.to)};
  // Written so that a chord without length and one with an undefined length are both refused,
  // before anything is divided by the sizes.
  if (!(sizes > 0)) return std::nullopt;
  if (std::abs(sine) > kTangent * sizes) {
    const VyrMathVector2D between = b.start - a.start;
    // Solves a.start + r0 * ways[0] = b.start + r1 * ways[1]. For a from (0, 0) to (2, 0) and b
    // from (1, -1) to (1, 1) the sine term is 4 and both products are 2, so both ratios are 0.5. A
    // little room beyond the ends keeps a crossing that falls on the joint of two chords.
    const double ratios[] = {(between ^ ways[1]) / sine, (between ^ ways[0]) / sine};
    constexpr double kRoom = 0.01;
    if (std::ranges::any_of(ratios, [](double ratio) { return ratio < -kRoom || ratio > 1 + kRoom; })) {
      return std::nullopt;
    }
    at[0] = std::lerp(a.from, a.to, ratios[0]), at[1] = std::lerp(b.from, b.to, ratios[1]);
    // Newton steps on both parameters at once, with the tangents in place of the chords. Tangents
    // that become nearly parallel mean a touch, and would make the division blow up.
    for (int turn = 0; turn < 4; ++turn) {
      const VyrMathVector2D apart = profile.Eval(at[1]).seen - profile.Eval(at[0]).seen;
      const VyrMathVector2D first = profile.EvalWay(at[0], steps[0]), second = profile.EvalWay(at[1], steps[1]);
      const double product = first ^ second;
      if (std::abs(product) <= kTangent * first.Norm() * second.Norm()) return std::nullopt;
      at[0] += (apart ^ second) / product, at[1] += (apart ^ first) / product;
    }
    const bool isFound = (profile.Eval(at[1]).seen - profile.Eval(at[0]).seen).Norm() < kExact * resolution;
    return isFound ? std::optional(Passing(at[0], at[1])) : std::nullopt;
  }
  double there = at[1];
  // Nearly parallel chords count if three places of the first all lie on the profile near the
  // second. Each search starts from the last place found. The middle comes last, so that it is the
  // one returned.
  for (const double ratio : {0.1, 0.9, 0.5}) {
    at[0] = std::lerp(a.from, a.to, ratio);
    const VyrMathPoint2D point = profile.Eval(at[0]).seen;
    for (int turn = 0; turn < 4; ++turn) {
      const VyrMathVector2D way = profile.EvalWay(there, steps[1]);
      there += (point - profile.Eval(there).seen) * way / way.SquareNorm();
    }
    // A tangent of zero length makes the distance undefined, and this form of the test refuses
    // that too.
    if (!((profile.Eval(there).seen - point).Norm() < kExact * resolution)) return std::nullopt;
  }
  return there > b.from && there < b.to ? std::optional(Passing(at[0], there)) : std::nullopt;
}

// ProfileChords that follow one another are no crossing.
bool FollowEachOther(const ProfileChord& a, const ProfileChord& b, double period) {
  const double middle = 0.5 * (b.from + b.to - a.from - a.to);
  const double apart = std::abs(period > 0 ? std::remainder(middle, period) : middle);
  return apart < 0.5 * (a.to - a.from + b.to - b.from) * (1 + 1e-9) + 1e-12;
}

struct Range {
  double low, high;
};

// What a line across the profile has inside a face.
std::vector<Range> FindInside(const VyrFace& face, const SeenProfile& profile, double t, const Range& range,
                              const VyrMathTransformation2D& map) {
  VyrSurface* const surface = face.GetSurface();
  // The profile and the range are in parameters of the first face's surface; the map leads to
  // those of this face, in which the line has to be made.
  const auto getParam = [&](double across) {
    const VyrSurParam at = profile.GetParam(t, across);
    const VyrMathPoint2D mapped = map * VyrMathPoint2D(at.GetU(), at.GetV());
    return VyrSurParam(mapped.GetX(), mapped.GetY(), surface);
  };
  const auto remove = [](VyrPLine* line) { line->GetFactory()->Remove(line); };
  const std::unique_ptr<VyrPLine, decltype(remove)> line(
      face.GetFactory()->CreatePLine(surface, getParam(range.low), getParam(range.high)), remove);
  const double length = line->GetLimits().GetHigh().GetParam();
  std::vector<Range> inside;
  for (const VyrFaceTrimmer::Piece& piece : VyrFaceTrimmer(&face).Trim(line.get(), 0, length)) {
    if (piece.position != -1) continue;
    // The trimmer measures along the line, so its places are scaled back: for a range of 10 to 30
    // and a length of 40, a piece from 10 to 20 becomes 15 to 20.
    inside.push_back({std::lerp(range.low, range.high, piece.start.at / length),
                      std::lerp(range.low, range.high, piece.end.at / length)});
  }
  return inside;
}

}  // namespace

std::optional<VyrMathPoint> VyrFindSheetCrossing(const VyrFace& a, const VyrFace& b,
                                                 const std::function<bool(const VyrMathPoint&)>& isShared) {
  const SeenProfile profile(a.GetSurface());
  VyrMathTransformation2D maps[2], back;
  if (!profile.IsKnown() || !a.GetSurface()->IsSameSurface(b.GetSurface(), nullptr, &maps[1]) ||
      !b.GetSurface()->IsSameSurface(a.GetSurface(), nullptr, &back)) {
    return std::nullopt;
  }
  const double resolution = a.GetTolerance().GetResolution();
  const VyrFace* const faces[] = {&a, &b};
  Range ranges[2], across[2];
  std::vector<ProfileChords> chords;
  for (const int k : {0, 1}) {
    double low[2], high[2];
    VyrFaceBorder::Get(faces[k])->GetParamLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    // The limits of the second face are brought into the parameters of the first, so that one
    // profile serves both. The map may reverse a direction, hence the new sorting of low and high.
    if (k == 1) {
      const VyrMathPoint2D first = back * VyrMathPoint2D(low[0], low[1]),
                           last = back * VyrMathPoint2D(high[0], high[1]);
      std::tie(low[0], high[0]) = std::minmax({first.GetX(), last.GetX()});
      std::tie(low[1], high[1]) = std::minmax({first.GetY(), last.GetY()});
    }
    const int own = profile.GetDirection() - 1;
    ranges[k] = {low[own], high[own]};
    across[k] = {low[1 - own], high[1 - own]};
    chords.emplace_back(profile, ranges[k].low, ranges[k].high, resolution);
  }
  for (const auto& [i, j] : chords[0].GetTree().FindPairs(chords[1].GetTree(), resolution)) {
    const ProfileChord &first = chords[0][i], &second = chords[1][j];
    if (FollowEachOther(first, second, profile.GetPeriod())) continue;
    const auto passing = FindPassing(profile, first, second, resolution);
    if (!passing) continue;
    const std::vector<Range> inside = FindInside(a, profile, passing->first, across[0], maps[0]);
    if (inside.empty()) continue;
    // Places on the two lines coincide where along plus across is equal. With 5 along the first
    // and 2 along the second the shift is 3, so a range of 4 to 8 in the second face is 1 to 5 in
    // the first.
    const double shift = profile.Eval(passing->first).along - profile.Eval(passing->second).along;
    const double turn = profile.GetTurn();
    for (const Range& other : FindInside(b, profile, passing->second, across[1], maps[1])) {
      for (const Range& own : inside) {
        // Angles are known up to whole turns, so around an axis the ranges are also compared some
        // turns apart. An extrusion has no turn and is compared once.
        for (const int turns : {-2, -1, 0, 1, 2}) {
          if (turns != 0 && turn == 0) continue;
          const double low = std::max(own.low, other.low - shift + turns * turn);
          const double high = std::min(own.high, other.high - shift + turns * turn);
          if (high - low < 4 * resolution) continue;
          const VyrMathPoint middle = a.GetSurface()->EvalPoint(profile.GetParam(passing->first, 0.5 * (low + high)));
          // A shared place doesn't end the search, as another overlap may still be a real
          // crossing.
          if (!isShared(middle)) return middle;
        }
      }
    }
  }
  return std::nullopt;
}
