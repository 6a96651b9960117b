#include "GeodesicFan.h"

#include <algorithm>
#include <cmath>

#include "NormalInShell.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCone.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrTopData.h"
#include "VyrVertex.h"

namespace {

// The corners of a face at a place, one after another as its border runs: the face lies on the left of it.
class CornersOfFace {
public:
  CornersOfFace(const VyrFace* face, const VyrMathPoint& centre, double close)
      : border_(VyrFaceBorder::Get(face)), uses_(border_->GetUses()), centre_(centre), close_(close) {}

  struct Way {
    const VyrEdge* edge;
    bool isAlong;  // or against the edge
    VyrSurParam at;
    VyrMathVector out, bend;  // towards the centre of curvature, as long as that is near
  };
  // Calls with the way on along the border, and with the one back.
  template <class Take>
  void Visit(Take take) const {
    for (const int i : border_->FindUsesNear({centre_, centre_}, close_)) {
      const VyrBorderUse use = uses_[i];
      if (!IsBorder(use) || IsTiny(use)) continue;
      if (IsNear(use, use.end)) {
        int next = GetNext(i);
        while (next != i && IsTiny(uses_[next])) next = GetNext(next);
        const VyrBorderUse onward = uses_[next];
        if (IsBorder(onward)) take(MakeWay(onward, onward.start, 1), MakeWay(use, use.end, -1));
      } else if (!IsNear(use, use.start)) {
        const VyrCrvParam foot = use.edge->GetCurve()->ConvertParam(VyrFindFootOn(*use.edge, centre_), use.pcurve);
        if (IsNear(use, foot)) take(MakeWay(use, foot, 1), MakeWay(use, foot, -1));
      }
    }
  }

private:
  static bool IsBorder(const VyrBorderUse& use) { return use.edge && (use.side == 1 || use.side == -1); }
  bool IsNear(const VyrBorderUse& use, const VyrCrvParam& at) const {
    return use.pcurve->EvalPoint(at).DistanceTo(centre_) <= close_;
  }
  // Where gaps meet, faces may have edges that are shorter than these are wide.
  bool IsTiny(const VyrBorderUse& use) const {
    if (!IsBorder(use) || !IsNear(use, use.start) || !IsNear(use, use.end)) return false;
    VyrCrvParam middle;
    middle.SetParam(0.5, use.start, use.end);
    return IsNear(use, middle);
  }
  int GetNext(int i) const {
    const VyrLoop* const loop = uses_[i].loop;
    if (i + 1 < static_cast<int>(uses_.size()) && uses_[i + 1].loop == loop) return i + 1;
    while (i > 0 && uses_[i - 1].loop == loop) --i;
    return i;
  }
  static Way MakeWay(const VyrBorderUse& use, const VyrCrvParam& at, int sense) {
    VyrMathVector out = use.pcurve->EvalFirstDerivative(at) * (use.end < use.start ? -sense : sense);
    const double speed = out.Normalize();
    VyrMathVector bend = use.pcurve->EvalSecondDerivative(at);
    bend = speed > 0 ? (bend - out * (bend * out)) * (1 / (speed * speed)) : VyrMathVector();
    return {use.edge, use.side == sense, use.pcurve->EvalSurParam(at), out, bend};
  }

  std::shared_ptr<const VyrFaceBorder> border_;
  VyrFaceBorder::Uses uses_;
  VyrMathPoint centre_;
  double close_;
};

// Left about the axis. Borders that touch at the corner bound nothing there or a whole turn, as the one or the other
// lies to the left.
double MeasureTurn(const CornersOfFace::Way& from, const CornersOfFace::Way& to, const VyrMathVector& axis) {
  constexpr double kTouching = 1e-5, kSame = 1e-9;
  const double turn = from.out.GetAngleTo(to.out, axis), apart = (to.bend - from.bend) * (axis ^ from.out);
  if (std::min(turn, Vyr2PI - turn) > kTouching || std::abs(apart) < kSame) return turn;
  return apart > 0 ? 0 : Vyr2PI;
}

}  // namespace

GeodesicFan::Sector GeodesicFan::MakeAtTip(const VyrCone& cone, VyrFace* face, const VyrSurParam& at,
                                           const VyrMathVector& from, const VyrMathVector& to,
                                           const VyrMathVector& axis) {
  const VyrMathVector along = cone.GetAxis().GetThirdDirection(), up = axis * along < 0 ? -along : along;
  Sector sector{face, at, {}, {}, 0, {}, 0, up * (from * up), std::sin(cone.GetHalfAngle())};
  sector.first = from - sector.rise;
  sector.aside = up ^ sector.first;
  // A face goes some way round: where both borders leave the same way, all of it.
  constexpr double kTouching = 1e-5;
  const double turn = sector.first.GetAngleTo(to - sector.rise, up);
  sector.angle = sector.share * (turn < kTouching ? Vyr2PI : turn);
  return sector;
}

std::vector<GeodesicFan::Sector> GeodesicFan::FindSectors(VyrGeoFactory* factory, VyrBody* shell,
                                                          const VyrVertex* centre, const VyrMathVector& first,
                                                          int sense) {
  const VyrMathPoint middle = centre->GetMathPoint();
  const std::shared_ptr<const VyrFaceTree> tree = VyrFaceTree::Get(VyrCellsOf<VyrFace>(shell));
  // One inside a face may lie as near to its border as a gap is wide, and has all of the face about it all the same.
  VyrListPtrVyrCell carriers;
  const_cast<VyrVertex*>(centre)->GetLyingOnCells(shell, carriers);
  const bool isInFace = carriers.Size() == 1 && VyrAs<VyrFace>(carriers[1]);
  std::vector<Sector> sectors;
  VyrListPtrVyrFace near;
  // Where gaps meet, the corners of the faces lie farther apart than each gap is wide.
  for (const int i : tree->GetTree().Find({middle, middle}, factory->GetResolution() + 2 * tree->GetWidestGap())) {
    VyrFace* const face = tree->GetFace(i);
    near.Append(face);
    using Way = CornersOfFace::Way;
    const double close = factory->GetResolution() + (isInFace ? 0 : 2 * VyrFaceBorder::Get(face)->GetGap());
    const auto* const cone = VyrAs<VyrCone>(face->GetSurface());
    const bool isTip = cone && cone->GetApex().DistanceTo(middle) <= close;
    CornersOfFace(face, middle, close).Visit([&](const Way& onward, const Way& back) {
      // Along a ruling the normal stays the same up to the tip, which has none.
      const VyrSurParam beside = isTip ? VyrSurParam(onward.at.GetU(), 0, cone) : onward.at;
      VyrMathVector normal;
      if (!face->EvalNormal(beside, normal)) return;
      const VyrMathVector axis = EvalNormalInShell(shell, face, beside) * sense;
      const bool turnsLeft = axis * normal > 0;
      const Way &from = turnsLeft ? onward : back, &to = turnsLeft ? back : onward;
      Sector& sector = sectors.emplace_back(
          isTip ? MakeAtTip(*cone, face, from.at, from.out, to.out, axis)
                : Sector{face, from.at, from.out, axis ^ from.out, MeasureTurn(from, to, axis), {}});
      sector.borders[0] = {from.edge, from.isAlong};
      sector.borders[1] = {to.edge, to.isAlong};
    });
  }
  if (!sectors.empty()) return sectors;
  VyrTopData silent;
  for (const VyrPlaceOnFace& place : VyrSearchPlacesOnFaces(factory, &silent, near, const_cast<VyrVertex*>(centre))) {
    const VyrMathVector axis = EvalNormalInShell(shell, place.face, place.at) * sense;
    if (axis.Norm() == 0) continue;
    VyrMathVector ahead = first - axis * (first * axis);
    if (ahead.Normalize() == 0) ahead = VyrMathPlane(VyrMathO, axis).GetFirstDirection();
    return {{place.face, place.at, ahead, axis ^ ahead, Vyr2PI, {}}};
  }
  return {};
}

VyrMathVector GeodesicFan::Sector::GetDirection(double turn) const {
  return rise + first * std::cos(turn / share) + aside * std::sin(turn / share);
}

double GeodesicFan::Sector::FindAngle(const VyrMathVector& direction, double& miss) const {
  const double whole = Vyr2PI * share;
  double found = std::atan2(direction * aside, direction * first) * share;
  if (found < 0) found += whole;
  if (found > angle) found = found - angle < whole - found ? angle : 0;
  miss = direction.GetAngleTo(GetDirection(found));
  return found;
}

bool GeodesicFan::Sector::Holds(const VyrCell* cell) const {
  return cell == face || cell == borders[0].edge || cell == borders[1].edge;
}

GeodesicFan::GeodesicFan(VyrGeoFactory* factory, VyrBody* shell, const VyrVertex* centre, const VyrMathVector& first,
                         int sense, const VyrCell* on) {
  const std::vector<Sector> all = FindSectors(factory, shell, centre, first, sense);
  const Sector* next = nullptr;
  double from = 0, least = VyrMathInfinite;
  const bool isKnown = on && std::ranges::any_of(all, [&](const Sector& sector) { return sector.Holds(on); });
  for (const Sector& sector : all) {
    double miss = 0;
    const double angle = sector.FindAngle(first, miss);
    if (miss >= least || (isKnown && !sector.Holds(on))) continue;
    next = &sector;
    from = angle;
    least = miss;
  }
  for (const Sector& sector : all) whole_ += sector.angle;
  // The first sector comes again at the end, with what lies before the first direction.
  double reached = -from;
  while (next && reached < whole_) {
    sectors_.push_back(*next);
    sectors_.back().start = reached;
    reached += next->angle;
    const Sector* const before = next;
    next = nullptr;
    for (const Sector& sector : all) {
      if (sector.borders[0] == before->borders[1]) next = &sector;
    }
  }
}

double GeodesicFan::FindAngle(const VyrMathVector& direction, const VyrCell* on) const {
  constexpr double kClose = 1e-6, kFarthest = 0.1;
  double found = -1, least = kFarthest;
  const bool isKnown = on && std::ranges::any_of(sectors_, [&](const Sector& sector) { return sector.Holds(on); });
  for (const Sector& sector : sectors_) {
    if (isKnown && !sector.Holds(on)) continue;
    double miss = 0;
    const double angle = sector.start + sector.FindAngle(direction, miss);
    if (angle < 0 || angle > whole_ + kClose || miss > least + kClose) continue;
    found = angle;
    least = std::min(least, miss);
  }
  if (found < 0 || found > kClose) return found;
  return GetReach() < whole_ - kClose ? -1 : whole_;
}

std::vector<double> GeodesicFan::GetFolds() const {
  std::vector<double> folds;
  for (const Sector& sector : sectors_) folds.push_back(sector.start + sector.angle);
  return folds;
}

double GeodesicFan::GetReach() const {
  return sectors_.empty() ? 0 : std::min(sectors_.back().start + sectors_.back().angle, whole_);
}

GeodesicFan::Ray GeodesicFan::GetRay(double angle) const {
  for (const Sector& sector : sectors_) {
    // Added up as the reach is: that has a ray, too.
    if (angle > sector.start + sector.angle) continue;
    Ray ray{sector.face, sector.at, sector.GetDirection(angle - sector.start)};
    // At a tip the parameters tell on which ruling it starts, a hair beside the tip.
    if (const auto* const cone = sector.rise.Norm() > 0 ? VyrAs<VyrCone>(sector.face->GetSurface()) : nullptr) {
      constexpr double kBeside = 1e-9;
      VyrSurParam far;
      const double slant = cone->GetRadius() / std::sin(cone->GetHalfAngle());
      cone->GetParam(cone->GetApex() + ray.direction * slant, far);
      ray.at = VyrGetNearestTurn(*cone, {far.GetU(), kBeside - slant}, sector.at);
    }
    return ray;
  }
  return {};
}
