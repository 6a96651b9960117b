#include "RibMeeting.h"

#include <algorithm>
#include <cmath>

#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrMathVector.h"
#include "VyrSurParam.h"
#include "VyrSurface.h"
#include "VyrTopRib.h"
#include "VyrTopRibNuplet.h"
#include "VyrVertex.h"

namespace {

// The way along a rib from the meeting place to one side.
class Arm {
public:
  Arm(const PlaceOnRib& from, int side, const VyrMathPoint& place)
      : rib_(from.rib), nuplet_(from.nuplet), support_(from.support), side_(side), place_(place), track_(from.track) {
    SetTrack(from.face);
    if (!from.at.IsUnset()) at_ = from.at;
    point_ = origin_ = Evaluate(at_);
  }
  // Between the place and the track.
  double GetGap() const { return origin_.DistanceTo(place_); }
  const VyrMathPoint& GetOrigin() const { return origin_; }

  // Moves on until the distance from the place is reached; false when the rib ends before, in its farthest point.
  bool Reach(double distance) {
    while (!hasEnded_) {
      const double left = end_.GetParam() - at_.GetParam();
      const double speed = track_->GetCurve()->EvalFirstDerivative(at_).Norm();
      const double ratio = std::max(distance / 4 / std::max(speed * std::abs(left), 1e-300), 1e-3);
      if (left == 0 || ratio >= 1) {
        if (Evaluate(end_).DistanceTo(place_) >= distance) return MoveBetween(at_, end_, distance);
        // A closed rib comes back to the place.
        const VyrMathPoint end = Evaluate(end_);
        if (end.DistanceTo(place_) > point_.DistanceTo(place_)) point_ = end;
        hasEnded_ = !GoOn();
        continue;
      }
      VyrCrvParam next;
      next.SetParam(ratio, at_, end_);
      if (Evaluate(next).DistanceTo(place_) >= distance) return MoveBetween(at_, next, distance);
      at_ = next;
    }
    return false;
  }
  const VyrMathPoint& GetPoint() const { return point_; }
  VyrMathVector GetWay() const { return point_ - origin_; }
  // Of the support there, as the rib sees it.
  VyrMathVector GetNormal() const {
    VyrSurParam at;
    VyrMathVector normal;
    if (!face_ || !face_->GetSurface()->GetParam(point_, at) || !face_->GetSurface()->EvalNormal(at, normal)) return {};
    const int sense = rib_ ? rib_->GetNuplet(nuplet_)->GetSupp(support_)->GetOrientation() : 1;
    return normal * (face_->GetGeometryOrientation() * sense);
  }

private:
  VyrMathPoint Evaluate(const VyrCrvParam& at) const { return track_->GetCurve()->EvalPoint(at); }

  bool MoveBetween(VyrCrvParam nearer, VyrCrvParam farther, double distance) {
    for (int i = 0; i < 40; ++i) {
      VyrCrvParam middle;
      middle.SetParam(0.5, nearer, farther);
      (Evaluate(middle).DistanceTo(place_) < distance ? nearer : farther) = middle;
    }
    at_ = farther;
    point_ = Evaluate(farther);
    return true;
  }

  // From its beginning, as seen from the place.
  void SetTrack(VyrFace* face) {
    face_ = face;
    int sense = 1;
    if (rib_) rib_->GetNuplet(nuplet_)->GetTrack(support_, &sense);
    track_->GetEndParams(at_, end_);
    if (sense * side_ < 0) std::swap(at_, end_);
  }

  bool GoOn() {
    if (track_->GetStartVertex() && track_->GetStartVertex() == track_->GetEndVertex()) {
      SetTrack(face_);
      return ++nbTracks_ < 2;
    }
    while (rib_ && ++nbTracks_ <= rib_->GetSize()) {
      const int next = rib_->GetAdjacentNupletIndex(side_, nuplet_, true);
      if (!next) return false;
      nuplet_ = next;
      const VyrTopRibNuplet& nuplet = *rib_->GetNuplet(nuplet_);
      VyrEdge* const track = nuplet.IsTransition() ? nullptr : VyrAs<VyrEdge>(nuplet.GetTrack(support_));
      if (!track) continue;
      track_ = track;
      SetTrack(VyrAs<VyrFace>(nuplet.GetSupp(support_)->GetSuppCell()));
      return true;
    }
    return false;
  }

  const VyrTopRib* rib_;
  int nuplet_, support_, side_;
  VyrMathPoint place_, origin_, point_;
  VyrEdge* track_;
  VyrFace* face_ = nullptr;
  VyrCrvParam at_, end_;
  int nbTracks_ = 0;
  bool hasEnded_ = false;
};

// Seen against the normal, from the first direction round to the left.
double GetTurn(const VyrMathVector& normal, const VyrMathVector& from, const VyrMathVector& to) {
  const double angle = std::atan2((from ^ to) * normal, (from * to) - (from * normal) * (to * normal));
  return angle < 0 ? angle + Vyr2PI : angle;
}

// Two ribs, each with its arms to both sides of one place.
class RibsAtPlace {
public:
  RibsAtPlace(const VyrMathPoint& place, const PlaceOnRib& first, const PlaceOnRib& second)
      : arms_{Arm(first, -1, place), Arm(first, 1, place), Arm(second, -1, place), Arm(second, 1, place)},
        place_(place),
        resolution_(first.track->GetFactory()->GetResolution()) {}

  // A place between tracks that end at a joint may lie beside them.
  double GetLeastDistance() const { return 2 * std::max({resolution_, arms_[0].GetGap(), arms_[2].GetGap()}); }
  void Reach(double distance) {
    normal_ = {};
    for (int i = 0; i < 4; ++i) {
      goesOn_[i] = arms_[i].Reach(distance);
      normal_ += arms_[i].GetNormal();
    }
    normal_.Normalize();
  }
  bool IsPassing() const { return arms_[0].GetOrigin().DistanceTo(arms_[2].GetOrigin()) > 2 * resolution_; }
  bool HasEndThere() const {
    return std::any_of(std::begin(arms_), std::end(arms_),
                       [&](const Arm& arm) { return arm.GetWay().Norm() <= resolution_; });
  }
  // Of the second rib on which an arm of the first one lies, 1 or -1; 0 where they are not yet apart, but may still be.
  int FindSide(int arm) const {
    const VyrMathPoint& point = arms_[arm].GetPoint();
    // Twice: in the place itself they may be one resolution apart.
    const double gap = std::min(point.DistanceTo(arms_[2].GetPoint()), point.DistanceTo(arms_[3].GetPoint()));
    const bool isApart = gap > 2 * resolution_;
    if (!isApart && goesOn_[arm] && goesOn_[2] && goesOn_[3]) return 0;
    const VyrMathVector from = arms_[2].GetPoint() - place_;
    return GetTurn(normal_, from, point - place_) < GetTurn(normal_, from, arms_[3].GetPoint() - place_) ? 1 : -1;
  }
  // By how much a rib does not go straight on.
  double GetBend(int rib) const {
    return std::abs(GetTurn(normal_, arms_[2 * rib].GetWay(), arms_[2 * rib + 1].GetWay()) - VyrPI);
  }

private:
  Arm arms_[4];
  VyrMathPoint place_;
  double resolution_;
  VyrMathVector normal_;
  bool goesOn_[4] = {};
};

}  // namespace

bool RunTogether(const VyrEdge& stretch, const VyrEdge& first, const VyrEdge& second) {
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
  return gap < stretch.GetFactory()->GetResolution() / 20;
}

RibMeeting FindRibMeeting(const VyrMathPoint& place, const PlaceOnRib& first, const PlaceOnRib& second) {
  constexpr double kStep = 1.5, kStraight = 0.01;
  RibsAtPlace ribs(place, first, second);
  RibMeeting meeting{place, RibMeeting::kCrossing, ribs.GetLeastDistance()};
  ribs.Reach(meeting.reach);
  if (ribs.HasEndThere()) return meeting;
  int sides[] = {ribs.FindSide(0), ribs.FindSide(1)};
  const double bends[] = {ribs.GetBend(0), ribs.GetBend(1)};
  bool hasCorner = false;
  for (int step = 1; step == 1 || !sides[0] || !sides[1]; ++step) {
    ribs.Reach(meeting.reach *= kStep);
    for (const int i : {0, 1}) {
      if (!sides[i]) sides[i] = ribs.FindSide(i);
      // The bend of a smooth rib grows with the distance.
      const double bend = step == 1 ? ribs.GetBend(i) : 0;
      hasCorner = hasCorner || (bend > kStraight && bend < (1 + kStep) / 2 * bends[i]);
    }
  }
  if (sides[0] == sides[1] && !hasCorner)
    meeting.kind = ribs.IsPassing() ? RibMeeting::kPassing : RibMeeting::kTouching;
  return meeting;
}
