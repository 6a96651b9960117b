/*
 * Follows curves away from a place and judges how two of them meet there. A way walks from edge to
 * edge, over a curved passage where their ends leave a gap, until it is a given distance off.
 * VyrFindMeeting takes two ways of each curve to the same growing distances until it knows the
 * sides and the bends. Ways keep their position between calls, so the distances must not shrink. A
 * separate test tells whether two edges coincide along a third.
 */
#include "VyrWayMeeting.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgesAt.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrLyingLinks.h"
#include "VyrMathConstants.h"
#include "VyrSurParam.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

// ---- A gap

VyrMathPoint VyrStretch::EvalPoint(const VyrCrvParam& at) const {
  return curve ? curve->EvalPoint(edge->GetCurve()->ConvertParam(at, curve)) : edge->GetCurve()->EvalPoint(at);
}

VyrMathVector VyrStretch::GetNormal(const VyrMathPoint& point) const {
  VyrSurParam at;
  VyrMathVector normal;
  if (!face || !face->GetSurface()->GetParam(point, at) || !face->GetSurface()->EvalNormal(at, normal)) return {};
  return normal * (face->GetGeometryOrientation() * sense);
}

std::optional<VyrGapPassage> VyrGapPassage::Find(const VyrStretch& from, const VyrStretch& to) {
  VyrGapPassage gap;
  gap.from_ = from.EvalPoint(from.to);
  const VyrMathPoint end = to.EvalPoint(to.from);
  gap.over_ = end - gap.from_;
  if (gap.GetWidth() <= from.edge->GetFactory()->GetResolution()) return std::nullopt;
  // The sheets may lie at different heights there: only along them the way is bent.
  gap.normal_ = from.GetNormal(gap.from_);
  // A gap of (3, 0, 1) with the normal (0, 0, 1) leaves (3, 0, 0); without a face the normal is
  // null and the whole gap stays.
  const VyrMathVector along = gap.over_ - gap.normal_ * (gap.over_ * gap.normal_);
  const auto getBend = [&](const VyrStretch& stretch, const VyrCrvParam& at) -> VyrMathVector {
    VyrMathVector tangent = stretch.edge->GetCurve()->EvalFirstDerivative(at);
    if (stretch.to < stretch.from) tangent = -tangent;
    tangent.Normalize();
    // How far the tangent, drawn out to the gap's length, misses its far end. The limit of half
    // that length allows a turn of about 29 degrees.
    const VyrMathVector bend = tangent * along.Norm() - along;
    return bend.Norm() < along.Norm() / 2 ? bend : VyrMathVector();  // the gap may hide a corner
  };
  gap.bends_[0] = getBend(from, from.to);
  gap.bends_[1] = getBend(to, to.from);
  return gap;
}

VyrMathPoint VyrGapPassage::GetPoint(double ratio) const {
  const double rest = 1 - ratio;
  // A cubic with the slope over_ + bends_[0] at ratio 0 and over_ + bends_[1] at 1, so that it
  // sets out and arrives along the edges wherever a bend was kept.
  return from_ + over_ * ratio + bends_[0] * (ratio * rest * rest) - bends_[1] * (ratio * ratio * rest);
}

VyrGapPassage VyrGapPassage::GetReversed() const {
  VyrGapPassage reversed = *this;
  reversed.from_ = from_ + over_;
  reversed.over_ = -over_;
  for (const int end : {0, 1}) reversed.bends_[end] = -bends_[1 - end];
  return reversed;
}

// ---- A way

VyrWay::VyrWay(const VyrMathPoint& place, const VyrStretch& first, const VyrCrvParam& at, Next next)
    : place_(place), stretch_(first), at_(at), next_(std::move(next)) {
  point_ = origin_ = Evaluate(at);
}

VyrWay::VyrWay(const VyrMathPoint& place, const VyrGapPassage& gap, double ratio, const VyrStretch& first, Next next)
    : place_(place), stretch_(first), at_(first.from), gap_(gap), overGap_(ratio), next_(std::move(next)) {
  point_ = origin_ = gap.GetPoint(ratio);
}

namespace {
bool LiesOn(VyrCell& cell, const VyrFace* face) {
  if (!cell.HasLyingLinks()) return false;
  for (int i = 1; const VyrLyingLink* const link = cell.GetLyingLinks().GetLink(i); ++i) {
    if (link->support == face) return true;
  }
  return false;
}

// The edge that alone goes on from there on the face; a closed one is its own.
const VyrEdge* FindFollower(const VyrFace* face, const VyrEdge* edge, const VyrVertex* end) {
  if (!end || edge->GetStartVertex() == edge->GetEndVertex()) return end ? edge : nullptr;
  const VyrEdge* follower = nullptr;
  for (VyrEdge* const other : VyrEdgesAt(*end)) {
    if (other == edge || !LiesOn(*other, face)) continue;
    // Two candidates make the way ambiguous, so it ends here.
    if (follower) return nullptr;
    follower = other;
  }
  return follower;
}
}  // namespace

VyrWay VyrWay::Along(const VyrFace* face, const VyrEdge& edge, const VyrCrvParam& at, int side,
                     const VyrMathPoint& place) {
  // Limits how many edges may follow: a closed edge follows itself, and a ring smaller than the
  // distance asked for would lead round for ever.
  constexpr int kMost = 16;
  VyrCrvParam start, end;
  edge.GetEndParams(start, end);
  const VyrVertex* const last = side < 0 ? edge.GetStartVertex() : edge.GetEndVertex();
  const auto getNext = [=, at = &edge, vertex = last, left = kMost]() mutable -> std::optional<VyrStretch> {
    // After an empty answer this must not be asked again, as at is then null; hasEnded_ in Reach
    // sees to that.
    at = left-- > 0 ? FindFollower(face, at, vertex) : nullptr;
    if (!at) return std::nullopt;
    VyrStretch next{at, {}, {}, face};
    at->GetEndParams(next.from, next.to);
    // An edge entered at its end vertex is run backwards. On a closed edge the vertices can't
    // tell, so side decides.
    const bool isTurned = at->GetStartVertex() == at->GetEndVertex() ? side < 0 : at->GetEndVertex() == vertex;
    if (isTurned) std::swap(next.from, next.to);
    vertex = isTurned ? at->GetStartVertex() : at->GetEndVertex();
    return next;
  };
  if (side < 0) std::swap(start, end);
  return VyrWay(place, {&edge, start, end, face}, at, getNext);
}

VyrMathPoint VyrWay::Evaluate(const VyrCrvParam& at) const {
  return stretch_.EvalPoint(at);
}

// False means that the way ended first; point_ then keeps the farther of its last point and the
// stretch ends met since.
bool VyrWay::Reach(double distance) {
  constexpr double kLeast = 1e-3;  // of what is left of a stretch
  while (!hasEnded_) {
    if (gap_ && MoveOverGap(distance)) return true;
    gap_.reset();
    const double left = std::abs(stretch_.to.GetParam() - at_.GetParam());
    const double speed = stretch_.edge->GetCurve()->EvalFirstDerivative(at_).Norm();
    // The product estimates the length that is left. For distance 1 an estimate of 10 gives a step
    // ratio of 0.025, while 1000 would give 0.00025 and is raised to 0.001. A speed of zero counts
    // as short, so nothing is divided by it.
    const bool isShort = speed * left <= distance / 4;
    VyrCrvParam next = stretch_.to;
    if (!isShort) next.SetParam(std::max(distance / 4 / (speed * left), kLeast), at_, stretch_.to);
    const VyrMathPoint point = Evaluate(next);
    if (point.DistanceTo(place_) >= distance) return MoveBetween(at_, next, distance);
    at_ = next;
    if (!isShort) continue;
    // A closed way comes back to the place.
    if (point.DistanceTo(place_) > point_.DistanceTo(place_)) point_ = point;
    const std::optional<VyrStretch> following = next_ ? next_() : std::nullopt;
    hasEnded_ = !following;
    if (!following) break;
    // Must come before stretch_ is replaced: the gap lies between the old end and the new start.
    gap_ = VyrGapPassage::Find(stretch_, *following);
    overGap_ = 0;
    stretch_ = *following;
    at_ = stretch_.from;
  }
  return false;
}

bool VyrWay::MoveBetween(VyrCrvParam nearer, VyrCrvParam farther, double distance) {
  // The farther end stays at or beyond the distance throughout, which is why it is the one kept;
  // 40 halvings narrow the span about 1e12 times.
  for (int i = 0; i < 40; ++i) {
    VyrCrvParam middle;
    middle.SetParam(0.5, nearer, farther);
    (Evaluate(middle).DistanceTo(place_) < distance ? nearer : farther) = middle;
  }
  at_ = farther;
  point_ = Evaluate(farther);
  return true;
}

bool VyrWay::MoveOverGap(double distance) {
  // Where even the far end is too near, the whole gap is skipped and Reach goes on with the
  // stretch behind it.
  if (gap_->GetPoint(1).DistanceTo(place_) < distance) return false;
  double nearer = overGap_, farther = 1;
  for (int i = 0; i < 40; ++i) {
    const double middle = (nearer + farther) / 2;
    (gap_->GetPoint(middle).DistanceTo(place_) < distance ? nearer : farther) = middle;
  }
  overGap_ = farther;
  point_ = gap_->GetPoint(farther);
  return true;
}

// ---- Meetings

namespace {

// Seen against the normal, from the first direction round to the left.
double GetTurn(const VyrMathVector& normal, const VyrMathVector& from, const VyrMathVector& to) {
  // Takes the part along the normal out of both: with the normal z, (1, 0, 1) to (0, 1, 1) gives
  // atan2(1, 0), a quarter turn.
  const double angle = std::atan2((from ^ to) * normal, (from * to) - (from * normal) * (to * normal));
  return angle < 0 ? angle + Vyr2PI : angle;
}

class CurvesAtPlace {
public:
  CurvesAtPlace(const VyrMathPoint& place, const VyrWay (&first)[2], const VyrWay (&second)[2], double resolution)
      : ways_{first[0], first[1], second[0], second[1]}, place_(place), resolution_(resolution) {}

  // A place between edges that end at a joint may lie beside them.
  double GetLeastDistance() const {
    const auto getGap = [&](int way) { return ways_[way].GetOrigin().DistanceTo(place_); };
    // Twice the largest offset puts the origins of both curves well inside the first distance.
    return 2 * std::max({resolution_, getGap(0), getGap(2)});
  }
  // Must run before FindSide and GetBend, which use the normal_ and goesOn_ set here.
  void Reach(double distance) {
    normal_ = {};
    for (int i = 0; i < 4; ++i) {
      goesOn_[i] = ways_[i].Reach(distance);
      normal_ += ways_[i].GetNormal();
    }
    normal_.Normalize();
  }
  bool ArePassing() const { return ways_[0].GetOrigin().DistanceTo(ways_[2].GetOrigin()) > resolution_; }
  bool HasEndThere() const {
    return std::any_of(std::begin(ways_), std::end(ways_),
                       [&](const VyrWay& way) { return way.GetPoint().DistanceTo(way.GetOrigin()) <= resolution_; });
  }
  bool AreTogether(int way) const {
    const VyrMathPoint& point = ways_[way].GetPoint();
    // Twice: in the place itself they may be one resolution apart.
    return std::min(point.DistanceTo(ways_[2].GetPoint()), point.DistanceTo(ways_[3].GetPoint())) <= 2 * resolution_;
  }
  // Of the second curve on which a way of the first one lies, 1 or -1; 0 where they are not yet apart, but may still
  // be.
  int FindSide(int way) const {
    const VyrMathPoint& point = ways_[way].GetPoint();
    // Once one of these ways has ended, going farther may never part them, so a side is chosen
    // even while they lie together. Without this the loop in VyrFindMeeting might not end.
    if (AreTogether(way) && goesOn_[way] && goesOn_[2] && goesOn_[3]) return 0;
    const VyrMathVector from = ways_[2].GetPoint() - place_;
    // With the normal z and the second curve running from (-1, 0) to (1, 0), the point (0, -1)
    // comes after a quarter turn, before the half turn of way 3, and gives 1; (0, 1) gives -1.
    return GetTurn(normal_, from, point - place_) < GetTurn(normal_, from, ways_[3].GetPoint() - place_) ? 1 : -1;
  }
  // By how much a curve does not go straight on; nothing is known over a gap, where it runs straight.
  std::optional<double> GetBend(int curve) const {
    if (ways_[2 * curve].IsOverGap() || ways_[2 * curve + 1].IsOverGap()) return std::nullopt;
    const VyrWay &back = ways_[2 * curve], &on = ways_[2 * curve + 1];
    return std::abs(GetTurn(normal_, back.GetPoint() - back.GetOrigin(), on.GetPoint() - on.GetOrigin()) - VyrPI);
  }

private:
  VyrWay ways_[4];
  VyrMathPoint place_;
  double resolution_;
  VyrMathVector normal_;
  bool goesOn_[4] = {};
};

}  // namespace

VyrMeeting VyrFindMeeting(const VyrMathPoint& place, const VyrWay (&first)[2], const VyrWay (&second)[2],
                          double resolution) {
  constexpr double kStep = 1.5, kStraight = 0.01;
  CurvesAtPlace curves(place, first, second, resolution);
  VyrMeeting meeting{place, VyrMeeting::kCrossing, curves.GetLeastDistance()};
  curves.Reach(meeting.reach);
  if (curves.ArePassing()) {
    meeting.kind = VyrMeeting::kPassing;
    return meeting;
  }
  if (curves.HasEndThere()) return meeting;
  int sides[] = {curves.FindSide(0), curves.FindSide(1)};
  std::optional<double> bends[] = {curves.GetBend(0), curves.GetBend(1)};
  bool isKnown[2] = {}, hasCorner = false;
  const auto areApart = [&] { return sides[0] && sides[1]; };
  double reach = meeting.reach;
  // At least one step is needed, since a corner shows only when bends at two distances are
  // compared.
  for (int step = 1; step == 1 || !areApart() || !isKnown[0] || !isKnown[1]; ++step) {
    reach *= kStep;
    // After the first step, going farther merely to learn the bends does not widen the reach
    // handed back.
    if (step == 1 || !areApart()) meeting.reach = reach;
    curves.Reach(reach);
    for (const int i : {0, 1}) {
      if (!sides[i]) {
        sides[i] = curves.FindSide(i);
        // A side found while they still lie together comes from a way that ended, not from their
        // parting.
        meeting.endsTogether = meeting.endsTogether || (sides[i] && curves.AreTogether(i));
      }
      const std::optional<double> bend = curves.GetBend(i);
      // The bend of a smooth curve grows with the distance.
      if (!isKnown[i] && bend && bends[i]) {
        // With steps of 1.5 a smooth bend of 0.02 grows to about 0.03, above the limit of 0.025; a
        // corner of 0.5 stays near 0.5, below its limit of 0.625.
        hasCorner = hasCorner || (*bend > kStraight && *bend < (1 + kStep) / 2 * *bends[i]);
        isKnown[i] = true;
      }
      bends[i] = bend;
    }
  }
  // The first curve stays on one side of the second, both back and on. A corner in either curve
  // still leaves it a crossing.
  if (sides[0] == sides[1] && !hasCorner) meeting.kind = VyrMeeting::kTouching;
  return meeting;
}

bool VyrRunTogether(const VyrEdge& stretch, const VyrEdge& first, const VyrEdge& second) {
  const auto findFoot = [](const VyrEdge& edge, const VyrMathPoint& point) {
    VyrCrvParam at;
    return edge.GetCurve()->GetParam(point, at) ? edge.GetCurve()->EvalPoint(at) : point;
  };
  double gap = 0;
  for (const double ratio : {0.0, 0.25, 0.5, 0.75, 1.0}) {
    VyrCrvParam at;
    at.SetParam(ratio, stretch.GetLimits());
    const VyrMathPoint point = stretch.GetCurve()->EvalPoint(at);
    gap = std::max(gap, findFoot(first, point).DistanceTo(findFoot(second, point)));
  }
  // A joint close by may leave little of a stretch along which they only touch: its gap grows with the square of the
  // length.
  const double resolution = stretch.GetFactory()->GetResolution();
  // With a resolution of 0.001 a stretch of length 0.01 has a growth of 10, so its gap counts a
  // hundredfold; from a length of 0.1 on it counts as measured.
  const double growth = std::max(100 * resolution / stretch.GetLength(), 1.0);
  return gap * growth * growth < resolution / 20;
}
