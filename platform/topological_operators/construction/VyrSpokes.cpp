/*
 * Sorts edges that leave one vertex of a surface by their angle round the normal, anticlockwise as
 * seen from its tip. Adding an edge end makes a spoke with an origin, a length and a first
 * direction. Sorting brings the origins together, picks the normals and a zero direction, and
 * orders by angle; on request, spokes of nearly equal direction are then told apart by the way
 * their curves go on. The order holds the numbers that Add returned. The distance clear_ is set at
 * the start of sorting, and the later comparisons rely on it.
 */
#include "VyrSpokes.h"

#include <numeric>

#include "VyrCone.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {
// Directions that differ by less are told apart by the way the edges go on: where edges touch, their vertex may stand a
// little off the place.
constexpr double kSameDirection = 0.05;
// Of a distance, where only the direction counts.
constexpr double kRoomForDirection = 1e-3;
// Normals beside a vertex that differ by more are those of two sides.
constexpr double kCrease = 0.01;
}  // namespace

// The ratio runs from 0 at the vertex to 1 at the far end, whichever way the curve runs: with
// start 5 and end 2, a ratio of 0.5 gives parameter 3.5.
VyrMathPoint VyrSpokes::Spoke::EvalPoint(double ratio) const {
  return curve->EvalPoint({std::lerp(start, end, ratio), curve});
}

// The chosen end is 0 or 1, and 1 - end is the far one. The second place on the surface lies a
// hundredth of the edge away from the chosen end, hence 0.99 for end 1.
int VyrSpokes::Add(const VyrEdgeOnSurface& edge, int end) {
  return Add({edge.pcurve, edge.GetParam(end), edge.GetParam(1 - end), edge.edge->GetCurve()->GetGap(),
              edge.EvalUV(end), edge.EvalUV(end ? 0.99 : 0.01)});
}

// With no pcurve at hand, the two places on the surface are found from points of the curve in
// space.
int VyrSpokes::Add(const VyrEdge* edge, int end) {
  VyrCrvParam ends[2];
  edge->GetEndParams(ends[0], ends[1]);
  Spoke spoke{edge->GetCurve(), ends[end].GetParam(), ends[1 - end].GetParam(), edge->GetCurve()->GetGap(), {}, {}};
  const auto locate = [&](double ratio) {
    VyrSurParam at;
    surface_->GetParam(spoke.EvalPoint(ratio), at);
    return VyrMathPoint2D(at.GetU(), at.GetV());
  };
  spoke.at = locate(0);
  spoke.beside = locate(0.01);
  return Add(spoke);
}

int VyrSpokes::Add(Spoke spoke) {
  const VyrMathPoint at = spoke.origin = spoke.EvalPoint(0);
  // The middle counts too, because a closed edge comes back to its start: a full circle of radius
  // 1 gives max(2, 0) = 2, where the far end alone would give 0.
  spoke.length = std::max((spoke.EvalPoint(0.5) - at).Norm(), (spoke.EvalPoint(1) - at).Norm());
  // What lies within the resolution of the vertex has no direction: an edge may turn there, as beside a pole.
  const double clear = std::min(10 * surface_->GetTolerance().GetResolution(), spoke.length / 2);
  // Half the length is the limit for short edges: one that is 8 resolutions long is probed at 4,
  // not at 10.
  spoke.direction = EvalAtDistance(spoke, clear, kRoomForDirection * clear) - at;
  spoke.direction.Normalize();
  spokes_.push_back(spoke);
  return Size() - 1;
}

// Needs at least one spoke. Where the surface has a normal at the vertex, that of the first
// spoke's place serves for the whole sort.
VyrMathVector VyrSpokes::FindNormal() const {
  const VyrMathPoint2D& at = spokes_[0].at;
  VyrMathVector normal;
  if (surface_->EvalNormal({at.GetX(), at.GetY(), surface_}, normal)) return normal;
  // At an apex the edges leave round an axis.
  for (const Spoke& spoke : spokes_) {
    VyrMathVector there;
    const VyrSurParam beside(spoke.beside.GetX(), spoke.beside.GetY(), surface_);
    if (surface_->EvalNormal(beside, there)) normal = normal + there;
  }
  // The sum of normals leans to one side if the edges are spread unevenly, so on a cone it decides
  // just the sign of the axis.
  if (const auto* const cone = dynamic_cast<const VyrCone*>(surface_->GetBasicSurface())) {
    const VyrMathVector axis = cone->GetAxis().GetThirdDirection();
    normal = normal * axis < 0 ? -axis : axis;
  }
  normal.Normalize();
  return normal;
}

// Replaces the entries of normals for spokes that start on another side of a crease, and returns
// the direction along the first crease met. A zero vector means there is none, which is also the
// answer at an apex, where the vertex has no normal to compare with.
VyrMathVector VyrSpokes::FindCrease(std::vector<VyrMathVector>& normals) const {
  constexpr double kBeside = 1e-4;
  VyrMathVector crease, there;
  const VyrMathPoint2D& vertex = spokes_[0].at;
  if (!surface_->EvalNormal({vertex.GetX(), vertex.GetY(), surface_}, there)) return crease;
  for (int i = 0; i < Size(); ++i) {
    const VyrMathPoint2D &at = spokes_[i].at, &beside = spokes_[i].beside;
    // The step is a ten-thousandth of the way to the place beside, close enough to the vertex that
    // ordinary curvature hardly turns the normal.
    const VyrSurParam near(std::lerp(at.GetX(), beside.GetX(), kBeside), std::lerp(at.GetY(), beside.GetY(), kBeside),
                           surface_);
    if (!surface_->EvalNormal(near, there) || (there ^ normals[i]).Norm() < kCrease) continue;
    // The cross product is perpendicular to both normals, so it lies in the tangent planes of both
    // sides.
    if (crease.Norm() == 0) crease = there ^ normals[i];
    normals[i] = there;
  }
  crease.Normalize();
  return crease;
}

// Edges that were joined with a gap start at slightly different points, which would spoil their
// angles. Beyond a spread of two resolutions they get the mean start, and their directions are
// taken anew from there. clear_ is set in either case.
void VyrSpokes::LetStartTogether() {
  VyrMathVector middle;
  double spread = 0;
  for (const Spoke& spoke : spokes_) {
    middle = middle + (spoke.origin - VyrMathO) / Size();
    for (const Spoke& other : spokes_) spread = std::max(spread, spoke.origin.DistanceTo(other.origin));
  }
  const double resolution = surface_->GetTolerance().GetResolution();
  // Directions are probed no nearer than the starts lie apart: a spread of 30 resolutions gives
  // 30, a spread of 3 gives 10.
  clear_ = std::max(spread, 10 * resolution);
  if (spread <= 2 * resolution) return;
  for (Spoke& spoke : spokes_) {
    spoke.origin = VyrMathO + middle;
    spoke.direction = EvalAtDistance(spoke, clear_, kRoomForDirection * clear_) - spoke.origin;
    spoke.direction.Normalize();
  }
}

std::vector<int> VyrSpokes::Sort(bool byCurvature) {
  std::vector<int> order(spokes_.size());
  std::iota(order.begin(), order.end(), 0);
  // This also keeps an empty set away from the steps below, which read the first spoke.
  if (Size() < 2) return order;
  LetStartTogether();
  const VyrMathVector normal = FindNormal();
  std::vector<VyrMathVector> normals(spokes_.size(), normal);
  VyrMathVector first = FindCrease(normals);
  // Without a crease, angles count from the first spoke, laid into the tangent plane. With one
  // they count from the crease, which both sides have in common, so their angles can be compared.
  if (first.Norm() == 0) first = spokes_[0].direction - normal * (normal * spokes_[0].direction);
  first.Normalize();
  std::vector<double> angles;
  for (int i = 0; i < Size(); ++i) {
    const VyrMathVector& direction = spokes_[i].direction;
    // With normal z and first x, the cross product is y, so a spoke along y gets atan2(1, 0), a
    // quarter turn to the left.
    angles.push_back(std::atan2(direction * (normals[i] ^ first), direction * first));
  }
  std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return angles[a] < angles[b]; });
  if (!byCurvature) return order;

  // Begin after the widest gap, so that no bundle of equal directions is cut in two.
  const auto gapBefore = [&](std::size_t i) {
    // The gap before the first one goes round the back. Angles -3, 0 and 3 have gaps 0.28, 3 and
    // 3; the order then begins at 0 and becomes 0, 3, -3, with the two close ones side by side.
    return i ? angles[order[i]] - angles[order[i - 1]] : angles[order[0]] + Vyr2PI - angles[order.back()];
  };
  std::size_t widest = 0;
  for (std::size_t i = 1; i < order.size(); ++i) widest = gapBefore(i) > gapBefore(widest) ? i : widest;
  std::rotate(order.begin(), order.begin() + widest, order.end());
  for (std::size_t i = 1; i < order.size(); ++i) {
    // An insertion sort among neighbours: a spoke moves forward past those of the same direction
    // that lie to its left, and stops at the first other one.
    for (std::size_t k = i; k > 0; --k) {
      const Spoke &spoke = spokes_[order[k]], &before = spokes_[order[k - 1]];
      // The remainder takes out the full turn: from 3 to -3 it gives 0.28, not -6.
      const double turn = std::remainder(angles[order[k]] - angles[order[k - 1]], Vyr2PI);
      if (std::abs(turn) > GetSameDirection(spoke, before) || !CurvesLeft(spoke, before, normals[order[k]])) break;
      std::swap(order[k], order[k - 1]);
    }
  }
  return order;
}

// The distance of the starts counts just beyond two resolutions, the same limit at which the
// origins are brought together.
double VyrSpokes::GetGapBetween(const Spoke& a, const Spoke& b) const {
  const double apart = a.EvalPoint(0).DistanceTo(b.EvalPoint(0));
  const bool isAtJoint = apart > 2 * surface_->GetTolerance().GetResolution();
  return std::max({a.gap, b.gap, isAtJoint ? apart : 0});
}

double VyrSpokes::GetSameDirection(const Spoke& a, const Spoke& b) const {
  const double gap = GetGapBetween(a, b);
  // A gap seen from the distance clear_ shifts a direction by about their quotient, so that is the
  // angle allowed: a gap of 0.02 at 0.1 gives 0.2. The clamp keeps it between the usual limit and
  // 1 radian.
  return gap > surface_->GetTolerance().GetResolution() ? std::clamp(gap / clear_, kSameDirection, 1.0)
                                                        : kSameDirection;
}

// Finds where the spoke is the given distance from its origin, measured straight and not along the
// curve. Where it does not get that far, the far end is returned.
VyrMathPoint VyrSpokes::EvalAtDistance(const Spoke& spoke, double distance, double room) const {
  if (spoke.curve && spoke.curve->IsStraight()) {
    const VyrMathPoint start = spoke.EvalPoint(0);
    VyrMathVector way = spoke.EvalPoint(1) - start;
    const double length = way.Norm();
    way.Normalize();
    const VyrMathVector aside = start - spoke.origin;
    // Meets the line with a sphere round the origin, which may lie beside the start. With the
    // start 3 off to the side and a distance of 5, before is 0 and away is 25 - 9 = 16, so the
    // point lies 4 along the edge.
    const double before = aside * way, away = distance * distance - aside * aside + before * before;
    return start + way * std::clamp(std::sqrt(std::max(away, 0.0)) - before, 0.0, length);
  }
  const auto reachesIt = [&](double ratio) { return (spoke.EvalPoint(ratio) - spoke.origin).Norm() >= distance; };
  // The far bound counts as reaching the distance without a test, so it stays at 1 on a curve that
  // never does.
  double near = 0, far = 1;
  // Most edges run evenly enough for a guess from both sides.
  const double guess = distance / std::max(spoke.length, distance);
  // For a tenth of the length these are the ratios 0.05 and 0.2, which mostly enclose the answer
  // and save halving steps.
  for (const double ratio : {0.5 * guess, 2 * guess}) {
    if (ratio <= near || ratio >= far) continue;
    (reachesIt(ratio) ? far : near) = ratio;
  }
  while ((far - near) * spoke.length > room) {
    const double ratio = 0.5 * (near + far);
    (reachesIt(ratio) ? far : near) = ratio;
  }
  return spoke.EvalPoint(far);
}

double VyrSpokes::MeasureAside(const Spoke& spoke, const VyrMathPoint& place, const VyrMathVector& normal) const {
  // The nearest point is sought within the edge alone. The bounds are put in order because a spoke
  // may run against its curve.
  const double foot =
      VyrFindNearest(*spoke.curve, place, std::min(spoke.start, spoke.end), std::max(spoke.start, spoke.end));
  const VyrCrvParam at(foot, spoke.curve);
  VyrMathVector along = spoke.curve->EvalFirstDerivative(at), there = normal;
  if (along.Normalize() == 0) along = spoke.direction;
  if (spoke.end < spoke.start) along = -along;
  // The surface may have turned, too.
  VyrSurParam beside;
  if (!surface_->GetParam(place, beside) || !surface_->EvalNormal(beside, there)) there = normal;
  // Positive where the spoke passes to the left of the place, seen along the spoke with the normal
  // up.
  return (spoke.curve->EvalPoint(at) - place) * (there ^ along);
}

// True when b lies to the left of a. The first distance at which they are clearly apart decides,
// since they may cross farther out. If they never are, the widest offset seen decides, and none at
// all gives false, which leaves the order as it was.
bool VyrSpokes::CurvesLeft(const Spoke& a, const Spoke& b, const VyrMathVector& normal) const {
  const double resolution = surface_->GetTolerance().GetResolution();
  // They may change sides unseen as long as they are within the resolution, or the gap of a joined edge, and may meet
  // again at their far ends.
  const double unseen = resolution + GetGapBetween(a, b);
  const double reach = std::min(a.length, b.length);
  const double room = 0.01 * resolution;
  double aside = 0;
  const auto isClearAt = [&](double distance) {
    const double there = MeasureAside(b, EvalAtDistance(a, distance, room), normal);
    if (std::abs(there) > std::abs(aside)) aside = there;
    return std::abs(aside) > unseen;
  };
  // With clear_ 1 and a reach of 100 the distances are 1, 4, 16, then 50 and at last 100.
  for (double distance = clear_; distance < reach / 2; distance *= 4) {
    if (isClearAt(distance)) return aside > 0;
  }
  if (!isClearAt(reach / 2)) isClearAt(reach);
  return aside > 0;
}
