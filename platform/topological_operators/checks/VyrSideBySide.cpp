#include "VyrSideBySide.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "VyrCanonicalSurface.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrGeoViews.h"
#include "VyrMathConstants.h"
#include "VyrMathSegment.h"
#include "VyrPCurve.h"
#include "VyrPartingPlane.h"
#include "VyrPieceTree.h"
#include "VyrPlane.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {

constexpr double kLeastAngle = 0.05;

// Where a chord ends: at a vertex, or inside the edge that a cut across the face has met.
struct Joint {
  const VyrVertex* vertex = nullptr;
  const VyrEdge* edge = nullptr;
};

// A stretch of the border of a part, with the part on its left: of an edge, or of a cut across the face.
struct BorderChord {
  const VyrEdge* edge;  // none for a cut
  VyrPCurve* pcurve;    // none for a cut
  VyrMathVector2D shift;
  double from, to;
  VyrMathPoint2D params[2];
  VyrMathPoint ends[2];
  Joint joints[2];
  double bow = 0;   // how far it leaves the chord
  double room = 0;  // the same with the gap of the edge
  // Once they were asked for.
  mutable std::shared_ptr<const std::array<BorderChord, 2>> halves = nullptr;
};

// The border of what a face has over one piece of its surface; nothing where that lies beside the face.
using PartBorder = std::vector<BorderChord>;

// A face that is cut into parts along the lines of its surface.
class CutFace {
public:
  explicit CutFace(const VyrFace& face)
      : surface_(face.GetSurface()),
        nothing_(1e-3 * face.GetTolerance().GetResolution()),
        gap_(VyrFaceBorder::Get(&face)->GetGap()),
        tree_(VyrMakeView(surface_, &VyrFaceBorder::Get(&face)->GetParamLimits()), VyrPieceTree::kByTurn) {
    PartBorder& border = borders_[VyrPieceTree::kWhole];
    const auto ofFace = VyrFaceBorder::Get(&face);
    const VyrFaceBorder::Uses uses = ofFace->GetUses();
    std::size_t first = 0;
    for (std::size_t i = 0; i < uses.size(); ++i) {
      const VyrBorderUse use = uses[i];
      if (!use.edge || std::abs(use.side) != 1) isKnown_ = false;
      if (!isKnown_) return;
      BorderChord whole{use.edge, use.pcurve, use.shift, use.start.GetParam(), use.end.GetParam(), {}, {}, {}};
      const VyrVertex *const start = use.edge->GetStartVertex(), *const end = use.edge->GetEndVertex();
      whole.joints[0].vertex = use.side == -1 ? end : start;
      whole.joints[1].vertex = use.side == -1 ? start : end;
      for (const int k : {0, 1}) Place(whole, k);
      if (border.size() > first) {
        // A cut has to cross one of the two.
        whole.params[0] = border.back().params[1];
        whole.ends[0] = border.back().ends[1];
      }
      Measure(whole);
      Add(whole, 6, border);
      if (i + 1 < uses.size() && uses[i + 1].loop == use.loop) continue;
      // Joined edges may end apart, and by a good part of a face that is hardly wider; but by no turn.
      constexpr double kSame = 0.01, kLargePart = 0.5;
      const VyrMathVector2D open = border.back().params[1] - border[first].params[0];
      const VyrGeoRange& range = tree_[VyrPieceTree::kWhole].range;
      const bool isWithinGap = border.back().ends[1].DistanceTo(border[first].ends[0]) <=
                               std::max(2 * gap_, face.GetTolerance().GetResolution());
      const double part = isWithinGap ? kLargePart : kSame;
      isKnown_ = std::abs(open.GetX()) < part * range.Size(0) && std::abs(open.GetY()) < part * range.Size(1);
      border.back().params[1] = border[first].params[0];
      border.back().ends[1] = border[first].ends[0];
      first = border.size();
    }
  }

  // False where the face lies on both sides of a border, and where that does not close in the parameters.
  bool IsKnown() const { return isKnown_; }
  const VyrPiece& GetPiece(int piece) const { return tree_[piece]; }
  const PartBorder& GetBorder(int piece) const { return borders_.at(piece); }

  // Makes the borders of both halves. False when the piece can't be cut.
  bool Cut(int number) {
    if (!tree_.Split(number)) return false;
    const VyrPiece& piece = tree_[number];
    if (borders_.contains(piece.secondHalf)) return true;
    const PartBorder& whole = borders_.at(number);
    for (const int half : {piece.firstHalf, piece.secondHalf}) {
      if (!IsSliver(tree_[half].range, piece.range)) continue;
      const int rest = half == piece.firstHalf ? piece.secondHalf : piece.firstHalf;
      borders_.emplace(half, PartBorder());
      borders_.emplace(rest, whole);
      return true;
    }
    PartBorder halves[2];
    const VyrGeoRange& first = tree_[piece.firstHalf].range;
    const int direction = first.high[0] < piece.range.high[0] ? 0 : 1;
    const double line = first.high[direction];
    std::vector<Crossing> crossings;
    const auto isBeyond = [&](const VyrMathPoint2D& at) { return GetCoordinate(at, direction) > line; };
    for (const BorderChord& chord : whole) {
      const bool isStart = isBeyond(chord.params[0]), isEnd = isBeyond(chord.params[1]);
      if (isStart == isEnd) {
        halves[isStart].push_back(chord);
        continue;
      }
      const std::array<BorderChord, 2> both = CutAt(chord, FindCrossing(chord, direction, line, isStart));
      Crossing crossing{both[0].params[1], both[0].ends[1], {nullptr, chord.edge}, isEnd};
      for (const int k : {0, 1}) {
        if (both[k].ends[0].DistanceTo(both[k].ends[1]) > nothing_) {
          halves[k == 0 ? isStart : isEnd].push_back(both[k]);
        } else if (chord.joints[k].vertex || chord.joints[k].edge) {
          crossing.joint = chord.joints[k];  // the cut runs through it
        }
      }
      crossings.push_back(crossing);
    }
    if (crossings.size() % 2 == 1) return false;
    std::ranges::sort(crossings, {}, [&](const Crossing& it) { return GetCoordinate(it.at, 1 - direction); });
    for (std::size_t i = 1; i < crossings.size(); i += 2) {
      const Crossing &low = crossings[i - 1], &high = crossings[i];
      if (low.isIntoSecond == high.isIntoSecond) return false;
      BorderChord cut{nullptr, nullptr, {}, 0, 1, {low.at, high.at}, {low.point, high.point}, {low.joint, high.joint}};
      // Where the border goes on into the other half, the cut takes its place.
      for (const int half : {0, 1}) {
        BorderChord side = cut;
        if ((low.isIntoSecond ? 1 : 0) == half) {
          std::swap(side.params[0], side.params[1]);
          std::swap(side.ends[0], side.ends[1]);
          std::swap(side.joints[0], side.joints[1]);
        }
        Measure(side);
        Add(side, 6, halves[half]);
      }
    }
    borders_.emplace(piece.firstHalf, std::move(halves[0]));
    borders_.emplace(piece.secondHalf, std::move(halves[1]));
    return true;
  }

  const std::array<BorderChord, 2>& Halve(const BorderChord& chord) const {
    if (!chord.halves) {
      chord.halves = std::make_shared<std::array<BorderChord, 2>>(CutAt(chord, 0.5 * (chord.from + chord.to)));
    }
    return *chord.halves;
  }

private:
  struct Crossing {
    VyrMathPoint2D at;
    VyrMathPoint point;
    Joint joint;
    bool isIntoSecond;
  };

  static double GetCoordinate(const VyrMathPoint2D& at, int direction) {
    return direction == 0 ? at.GetX() : at.GetY();
  }

  // What a joined face has behind the end of its surface: a cut there would come between the face and its neighbour.
  bool IsSliver(const VyrGeoRange& half, const VyrGeoRange& whole) const {
    constexpr double kSmallPart = 0.1;
    const int direction = half.Size(0) < whole.Size(0) ? 0 : 1;
    if (half.Size(direction) > kSmallPart * whole.Size(direction)) return false;
    const auto at = [&](double along, double across) {
      return GetPoint(direction == 0 ? VyrMathPoint2D(along, across) : VyrMathPoint2D(across, along));
    };
    return std::ranges::all_of(std::array{0.0, 0.5, 1.0}, [&](double ratio) {
      const double across = std::lerp(half.low[1 - direction], half.high[1 - direction], ratio);
      return at(half.low[direction], across).DistanceTo(at(half.high[direction], across)) <= gap_;
    });
  }

  VyrMathPoint2D GetParams(const BorderChord& chord, double at) const {
    if (!chord.pcurve) {
      const double ratio = (at - chord.from) / (chord.to - chord.from);
      return chord.params[0] + (chord.params[1] - chord.params[0]) * ratio;
    }
    const VyrSurParam place = chord.pcurve->EvalSurParam({at, chord.pcurve});
    return VyrMathPoint2D(place.GetU(), place.GetV()) + chord.shift;
  }
  VyrMathPoint GetPoint(const VyrMathPoint2D& at) const {
    return surface_->EvalPoint(VyrSurParam(at.GetX(), at.GetY(), surface_));
  }
  void Place(BorderChord& chord, int end) const {
    chord.params[end] = GetParams(chord, end == 0 ? chord.from : chord.to);
    chord.ends[end] = GetPoint(chord.params[end]);
  }

  void Measure(BorderChord& chord) const {
    constexpr double kMargin = 1.5;
    chord.bow = 0;
    for (const double ratio : {0.25, 0.5, 0.75}) {
      const VyrMathPoint between = GetPoint(GetParams(chord, std::lerp(chord.from, chord.to, ratio)));
      chord.bow = std::max(chord.bow, kMargin * DistanceMinToSegment(between, chord.ends[0], chord.ends[1]));
    }
    chord.room = chord.bow + (chord.edge ? chord.edge->GetCurve()->GetGap() : 0);
  }

  void Add(const BorderChord& chord, int halvings, std::vector<BorderChord>& border) const {
    constexpr double kBow = 0.05;
    if (halvings == 0 || chord.bow < kBow * chord.ends[0].DistanceTo(chord.ends[1])) return border.push_back(chord);
    for (const BorderChord& half : Halve(chord)) Add(half, halvings - 1, border);
  }

  std::array<BorderChord, 2> CutAt(const BorderChord& whole, double at) const {
    BorderChord first = whole, second = whole;
    first.halves = second.halves = nullptr;
    first.params[1] = second.params[0] = GetParams(whole, at);
    first.ends[1] = second.ends[0] = GetPoint(first.params[1]);
    first.to = second.from = at;
    first.joints[1] = second.joints[0] = {};
    Measure(first);
    Measure(second);
    return {first, second};
  }

  double FindCrossing(const BorderChord& chord, int direction, double line, bool isFromBeyond) const {
    double from = chord.from, to = chord.to;
    for (int i = 0; i < 40; ++i) {
      const double middle = 0.5 * (from + to);
      const bool isBeyond = GetCoordinate(GetParams(chord, middle), direction) > line;
      (isBeyond == isFromBeyond ? from : to) = middle;
    }
    return from;
  }

  VyrSurface* surface_;
  double nothing_;  // a length
  double gap_;      // of the border
  VyrPieceTree tree_;
  std::unordered_map<int, PartBorder> borders_;  // of pieces
  bool isKnown_ = true;
};

// What is seen of a chord from far away.
struct SeenChord {
  VyrMathPoint2D start, end;

  SeenChord(const BorderChord& chord, const VyrMathVector (&axes)[2])
      : start(See(chord, 0, axes)), end(See(chord, 1, axes)) {}
  static VyrMathPoint2D See(const BorderChord& chord, int end, const VyrMathVector (&axes)[2]) {
    const VyrMathVector place = chord.ends[end] - VyrMathO;
    return {place * axes[0], place * axes[1]};
  }
  const VyrMathPoint2D& GetEnd(int at) const { return at == 0 ? start : end; }
  double GetLength() const { return (end - start).Norm(); }
  VyrMathVector2D LeaveFrom(int at) const { return at == 0 ? end - start : start - end; }
  // Whether the boxes around both show that they lie farther apart.
  bool IsFarFrom(const SeenChord& other, double room) const {
    const auto isFar = [room](double a, double b, double c, double d) {
      return std::min(a, b) - std::max(c, d) > room || std::min(c, d) - std::max(a, b) > room;
    };
    return isFar(start.GetX(), end.GetX(), other.start.GetX(), other.end.GetX()) ||
           isFar(start.GetY(), end.GetY(), other.start.GetY(), other.end.GetY());
  }
  double MeasureTo(const VyrMathPoint2D& point) const { return DistanceMinToSegment(point, start, end); }
  double MeasureTo(const SeenChord& other) const {
    const auto parts = [](const SeenChord& one, const SeenChord& two) {
      const VyrMathVector2D way = one.end - one.start;
      return (way ^ (two.start - one.start)) * (way ^ (two.end - one.start)) <= 0;
    };
    if (parts(*this, other) && parts(other, *this)) return 0;
    return std::min({MeasureTo(other.start), MeasureTo(other.end), other.MeasureTo(start), other.MeasureTo(end)});
  }
};

double GetSeenAngle(const VyrMathVector2D& a, const VyrMathVector2D& b) {
  return std::abs(std::atan2(a ^ b, a * b));
}

// Two parts, seen from far away.
class SideView {
public:
  SideView(const CutFace& first, int a, const CutFace& second, int b, const VyrMathVector& way, double resolution)
      : faces_{&first, &second}, borders_{&first.GetBorder(a), &second.GetBorder(b)}, resolution_(resolution) {
    const VyrMathVector across = std::abs(way.GetX()) < 0.6 ? VyrMathVector(1, 0, 0) : VyrMathVector(0, 1, 0);
    axes_[0] = way ^ across;
    axes_[0].Normalize();
    axes_[1] = way ^ axes_[0];
    for (const int k : {0, 1}) {
      for (const BorderChord& chord : *borders_[k]) seen_[k].emplace_back(chord, axes_);
    }
  }

  bool AreBesideEachOther() const {
    const std::vector<BorderChord>&own = *borders_[0], &other = *borders_[1];
    constexpr int kHalvings = 8;
    for (std::size_t i = 0; i < own.size(); ++i) {
      for (std::size_t j = 0; j < other.size(); ++j) {
        if (!AreApart(own[i], seen_[0][i], other[j], seen_[1][j], kHalvings)) return false;
      }
    }
    return LiesOutside(0) && LiesOutside(1);
  }

private:
  // They have nothing in common but a place where both of them end, or where one ends at the edge of the other.
  bool AreApart(const BorderChord& a, const SeenChord& seenA, const BorderChord& b, const SeenChord& seenB,
                int halvings) const {
    const double room = a.room + b.room + resolution_;
    if ((a.edge && a.edge == b.edge) || seenA.IsFarFrom(seenB, room) || seenA.MeasureTo(seenB) > room) return true;
    const double bend = 4 * a.bow / seenA.GetLength() + 4 * b.bow / seenB.GetLength() + kLeastAngle;
    int joints = 0;
    bool isWide = true;
    const auto addJoint = [&](double angle) {
      isWide = isWide && angle > bend;
      ++joints;
    };
    const auto addEndAt = [&](const BorderChord& one, const SeenChord& seen, const BorderChord& edge,
                              const SeenChord& seenEdge) {
      for (const int i : {0, 1}) {
        if (!one.joints[i].edge || one.joints[i].edge != edge.edge) continue;
        if (seenEdge.MeasureTo(seen.GetEnd(i)) > edge.room + resolution_) continue;
        const double angle = GetSeenAngle(seen.LeaveFrom(i), seenEdge.LeaveFrom(0));
        addJoint(std::min(angle, VyrPI - angle));
      }
    };
    addEndAt(a, seenA, b, seenB);
    addEndAt(b, seenB, a, seenA);
    for (const int i : {0, 1}) {
      for (const int j : {0, 1}) {
        const Joint &own = a.joints[i], &there = b.joints[j];
        const bool areOnOneEdge =
            own.edge && own.edge == there.edge &&
            (seenA.GetEnd(i) - seenB.GetEnd(j)).Norm() <= own.edge->GetCurve()->GetGap() + resolution_;
        if (areOnOneEdge || (own.vertex && own.vertex == there.vertex)) {
          addJoint(GetSeenAngle(seenA.LeaveFrom(i), seenB.LeaveFrom(j)));
        }
      }
    }
    if (joints == 1 && isWide) return true;
    if (joints > 0 && !isWide && bend < 2 * kLeastAngle) return false;
    // They cross.
    if (halvings == 0 || (joints == 0 && seenA.MeasureTo(seenB) == 0)) return false;
    if (seenA.GetLength() > seenB.GetLength()) {
      return std::ranges::all_of(faces_[0]->Halve(a), [&](const BorderChord& half) {
        return AreApart(half, SeenChord(half, axes_), b, seenB, halvings - 1);
      });
    }
    return std::ranges::all_of(faces_[1]->Halve(b), [&](const BorderChord& half) {
      return AreApart(a, seenA, half, SeenChord(half, axes_), halvings - 1);
    });
  }

  // Each stretch that only this part has lies outside the other one.
  bool LiesOutside(int k) const {
    const std::vector<BorderChord>&own = *borders_[k], &other = *borders_[1 - k];
    const auto isShared = [&](const BorderChord& chord) {
      return chord.edge && std::ranges::count(other, chord.edge, &BorderChord::edge);
    };
    bool hasOwn = false;
    for (std::size_t i = 0; i < own.size();) {
      std::size_t longest = i, next = i + 1;
      while (next < own.size() && own[next].edge == own[i].edge && own[next].from == own[next - 1].to) {
        if (seen_[k][next].GetLength() > seen_[k][longest].GetLength()) longest = next;
        ++next;
      }
      if (!isShared(own[i])) {
        hasOwn = true;
        const auto holds = Holds(1 - k, SeenChord(faces_[k]->Halve(own[longest])[0], axes_).end);
        if (!holds || *holds) return false;
      }
      i = next;
    }
    return hasOwn;
  }

  // Nothing where the border runs by the place.
  std::optional<bool> Holds(int k, const VyrMathPoint2D& place) const {
    int turns = 0;
    for (std::size_t i = 0; i < seen_[k].size(); ++i) {
      constexpr int kHalvings = 6;
      if (!AddTurns(k, (*borders_[k])[i], seen_[k][i], place, kHalvings, turns)) return std::nullopt;
    }
    return turns != 0;
  }
  bool AddTurns(int k, const BorderChord& chord, const SeenChord& seen, const VyrMathPoint2D& place, int halvings,
                int& turns) const {
    if (seen.MeasureTo(place) <= chord.room) {
      return halvings > 0 && std::ranges::all_of(faces_[k]->Halve(chord), [&](const BorderChord& half) {
               return AddTurns(k, half, SeenChord(half, axes_), place, halvings - 1, turns);
             });
    }
    const bool isAbove = seen.start.GetY() > place.GetY();
    if (isAbove == (seen.end.GetY() > place.GetY())) return true;
    const double product = (seen.end - seen.start) ^ (place - seen.start);
    if ((product > 0) == (seen.end.GetY() > seen.start.GetY())) turns += isAbove ? -1 : 1;
    return true;
  }

  const CutFace* faces_[2];
  const PartBorder* borders_[2];
  double resolution_;
  VyrMathVector axes_[2];
  std::vector<SeenChord> seen_[2];
};

// 1 when the normals of neighbours look to the same side of both, -1 when they look to different ones.
double FindCommonSense(const VyrFace& a, const VyrFace& b) {
  for (const auto border = VyrFaceBorder::Get(&a); const VyrBorderUse use : border->GetUses()) {
    const int sides = use.edge ? use.edge->GetSideInFace(&a) * use.edge->GetSideInFace(&b) : 0;
    if (std::abs(sides) == 1) return -sides * a.GetGeometryOrientation() * b.GetGeometryOrientation();
  }
  return 0;
}

// Over one piece of each surface.
struct PiecePair {
  int first, second;
};

// Whether a view shows that two parts of neighbours lie beside each other. `sense` tells whether the normals of both
// surfaces look to the same side, 0 when that is not known.
bool AreSeenApart(const CutFace& first, const CutFace& second, const PiecePair& pair, double sense, double margin) {
  constexpr double kWidest = 1.4;  // a little less than a right angle
  constexpr double kTilt = 0.3;
  const VyrPiece* const pieces[] = {&first.GetPiece(pair.first), &second.GetPiece(pair.second)};
  VyrMathVector normals[2];
  for (const int k : {0, 1}) {
    if (!pieces[k]->smooth) return false;
    normals[k] = pieces[k]->middle.d[0] ^ pieces[k]->middle.d[1];
    normals[k].Normalize();
  }
  const double common = sense != 0 ? sense : normals[0] * normals[1] < 0 ? -1 : 1;
  VyrMathVector way = normals[0] + normals[1] * common, aside = normals[0] ^ normals[1];
  if (way.Normalize() == 0) return false;
  aside.Normalize();
  const auto isApart = [&](double tilt) {
    VyrMathVector tilted = way + aside * tilt;
    tilted.Normalize();
    for (const int k : {0, 1}) {
      const double angle = normals[k].GetAngleTo(tilted);
      if (std::min(angle, VyrPI - angle) + pieces[k]->turn > kWidest) return false;
    }
    return SideView(first, pair.first, second, pair.second, tilted, margin).AreBesideEachOther();
  };
  // At the end of a step both may go on behind the same corner: one of them is seen past it from either side.
  return isApart(0) || (sense != 0 && (isApart(kTilt) || isApart(-kTilt)));
}

bool IsElementary(const VyrFace& face) {
  const VyrSurface* const surface = face.GetSurface()->GetBasicSurface();
  return surface->IsATypeOf(VyrPlane::kTypeId) || surface->IsATypeOf(VyrCanonicalSurface::kTypeId);
}

}  // namespace

struct VyrSideBySide::Faces {
  // Both together: what is known of others may go to make room.
  std::pair<CutFace&, CutFace&> Get(const VyrFace& a, const VyrFace& b) {
    constexpr std::size_t kMost = 1000;
    if (list.size() > kMost) list.clear();
    return {list.try_emplace(&a, a).first->second, list.try_emplace(&b, b).first->second};
  }

  std::unordered_map<const VyrFace*, CutFace> list;  // only looked up
  VyrPartingPlane plane;
};

VyrSideBySide::VyrSideBySide() : faces_(std::make_unique<Faces>()) {}
VyrSideBySide::~VyrSideBySide() = default;

bool VyrSideBySide::Shows(const VyrFace& a, const VyrFace& b,
                          const std::function<bool(const VyrMathPoint&)>& isShared) {
  if (faces_->plane.Parts(a, b)) return true;
  // Free-form surfaces that turn a lot have many parts, and take long to be crossed. Where they meet, only small ones
  // are left, and more don't help.
  const int mostPairs = IsElementary(a) && IsElementary(b) ? 500 : 5000;
  constexpr int kMostSmallPairs = 200;
  constexpr double kSmall = 10;             // resolutions
  constexpr std::size_t kLongBorder = 100;  // chords
  const auto [first, second] = faces_->Get(a, b);
  if (!first.IsKnown() || !second.IsKnown()) return false;
  const double resolution = a.GetTolerance().GetResolution(), margin = resolution / 10;
  const double sense = FindCommonSense(a, b);
  std::vector<PiecePair> open{{VyrPieceTree::kWhole, VyrPieceTree::kWhole}};
  int small = 0;
  for (int count = 0; !open.empty(); ++count) {
    const PiecePair pair = open.back();
    open.pop_back();
    const std::size_t lengths[] = {first.GetBorder(pair.first).size(), second.GetBorder(pair.second).size()};
    if (lengths[0] == 0 || lengths[1] == 0) continue;
    const VyrPiece &own = first.GetPiece(pair.first), &other = second.GetPiece(pair.second);
    if (VyrAreApart(own, other, margin)) continue;
    // Of a face with many holes only the part beside the other face counts.
    const bool isLong = std::max(lengths[0], lengths[1]) > kLongBorder;
    if (!isLong && AreSeenApart(first, second, pair, sense, margin)) continue;
    const VyrPiece& smaller = own.GetDiagonal() < other.GetDiagonal() ? own : other;
    if (smaller.GetDiagonal() < resolution / 2 && isShared(smaller.middle.point)) continue;
    if (smaller.GetDiagonal() < kSmall * resolution) ++small;
    constexpr double kMoreTurned = 0.3;
    const bool cutsFirst = isLong                                          ? lengths[0] > lengths[1]
                           : own.smooth != other.smooth                    ? other.smooth
                           : std::abs(own.turn - other.turn) > kMoreTurned ? own.turn > other.turn
                                                                           : &smaller == &other;
    const bool isHopeless = count > mostPairs || small > kMostSmallPairs;
    if (isHopeless || !(cutsFirst ? first.Cut(pair.first) : second.Cut(pair.second))) {
      if (isLong && AreSeenApart(first, second, pair, sense, margin)) continue;
      return false;
    }
    for (const int half : {(cutsFirst ? own : other).firstHalf, (cutsFirst ? own : other).secondHalf}) {
      open.push_back(cutsFirst ? PiecePair{half, pair.second} : PiecePair{pair.first, half});
    }
  }
  return true;
}
