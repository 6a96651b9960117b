/*
 * Finds the places where two curves come within the tolerance of each other, and the stretches
 * along which they stay there. Solve first tries three direct ways, for straight lines, for arcs
 * that share an end and for arcs of one circle. Each returns true once the answer is settled, even
 * if that answer is no place at all, and false to pass the curves on. What remains goes to a
 * general search over the trees of both curves.
 */
#include "VyrIntersectionCrvCrv.h"

#include <cmath>
#include <optional>

#include "VyrCurve.h"
#include "VyrCurveLength.h"
#include "VyrMakeOperator.h"
#include "VyrMathConstants.h"

namespace {

// A line or an arc from end to end.
struct Arc {
  double params[2];
  VyrMathPoint ends[2];
  VyrMathVector ways[2];  // unit tangents at both ends, into the arc
  double length, turn;    // the turn is an angle, 0 for a line

  // Only for arcs: a line has a turn of 0, so callers check the turn first.
  double GetRadius() const { return length / turn; }
  VyrMathPoint GetCentre() const { return ends[0] + toCentre * GetRadius(); }
  // After a part of the turn.
  VyrMathPoint Eval(double angle) const {
    // Angle 0 gives the start, and growing angles follow the first tangent.
    return GetCentre() + (ways[0] * std::sin(angle) - toCentre * std::cos(angle)) * GetRadius();
  }
  // The angle on the way at which the circle passes a point, less than a whole turn; -1 for one that lies elsewhere.
  double FindTurnTo(const VyrMathPoint& point, double tolerance) const {
    const VyrMathVector out = point - GetCentre();
    double angle = std::atan2(out * ways[0], -(out * toCentre));
    if (angle < 0) angle += Vyr2PI;
    // The angle alone ignores distance from the circle and its plane, so the point is compared
    // with the one evaluated there.
    return Eval(angle).DistanceTo(point) <= tolerance ? angle : -1;
  }
  VyrMathVector toCentre;  // unit vector from the start of an arc
};

// Empty unless the curve runs at an even positive speed, on which the formulas for length and turn
// depend.
std::optional<Arc> GetArc(const VyrCurve& curve, const VyrCrvLimits& limits) {
  const double speed = VyrGetEvenSpeed(curve);
  if (!(speed > 0)) return std::nullopt;
  Arc arc;
  arc.params[0] = limits.GetLow().GetParam(), arc.params[1] = limits.GetHigh().GetParam();
  arc.length = speed * (arc.params[1] - arc.params[0]);
  for (const int k : {0, 1}) {
    VyrCrvEvalLocal at;
    curve.EvalAt(arc.params[k], 2, at);
    arc.ends[k] = at.point;
    // The tangent at the high end is reversed to point back into the arc.
    arc.ways[k] = at.d1 * ((k ? -1 : 1) / speed);
    const double bend = at.d2.Norm();
    // Curvature times length. A quarter circle of radius 10 with its angle as parameter has speed
    // 10, bend 10 and length 15.708, so the turn is 10 * 15.708 / 100 = 1.5708.
    arc.turn = bend * arc.length / (speed * speed);
    // At even speed the second derivative is square to the tangent and points to the centre.
    if (k == 0 && bend > 0) arc.toCentre = at.d2 / bend;
  }
  return arc;
}

}  // namespace

VyrIntersectionCrvCrv::VyrIntersectionCrvCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* c1, VyrCurve* c2)
    : VyrGeoSolutions(factory, configuration) {
  AddInput(c1);
  AddInput(c2);
}

void VyrIntersectionCrvCrv::SetReconvergence(int) {}

void VyrIntersectionCrvCrv::SetOther(VyrCurve* curve, const VyrCrvLimits& limits) {
  ReplaceInput(1, curve);
  SetLimits(limits, 2);
}

VyrCrvLimits VyrIntersectionCrvCrv::GetLimits(int input) const {
  // Limits set for this operator win over the curve's own.
  const VyrCrvLimits& given = inputs_[input].curveLimits;
  return given.GetState() == 0 ? given : inputs_[input].curve->GetLimits();
}

bool VyrIntersectionCrvCrv::SolveForLines() {
  // The two constants belong together: lines at a sine of 0.01 that are 100 units from their
  // nearest points have parted by one unit, here tolerance plus resolution. Lowering one without
  // the other could drop real places.
  constexpr double kSquaredSine = 1e-4, kRoom = 100;
  double params[2][2];
  VyrMathPoint starts[2];
  VyrMathVector ways[2];
  for (const int i : {0, 1}) {
    const VyrCurve& line = *inputs_[i].curve;
    if (!line.IsStraight()) return false;
    const VyrCrvLimits limits = GetLimits(i);
    params[i][0] = limits.GetLow().GetParam(), params[i][1] = limits.GetHigh().GetParam();
    starts[i] = line.EvalPoint({params[i][0], line.GetParamOwner()});
    ways[i] = line.EvalPoint({params[i][1], line.GetParamOwner()}) - starts[i];
  }
  const VyrMathVector between = starts[1] - starts[0];
  const double aa = ways[0].SquareNorm(), bb = ways[1].SquareNorm(), ab = ways[0] * ways[1];
  const double determinant = aa * bb - ab * ab;
  // The determinant is the squared sine times both squared lengths. Nearly parallel lines may
  // share a stretch, so they are left to the general search, as are lines of no length.
  if (!(determinant > kSquaredSine * aa * bb)) return false;
  // Positions of the nearest points as parts of each line, 0 at its low end and 1 at its high end.
  const double ratios[] = {((between * ways[0]) * bb - (between * ways[1]) * ab) / determinant,
                           ((between * ways[0]) * ab - (between * ways[1]) * aa) / determinant};
  const VyrMathPoint points[] = {starts[0] + ways[0] * ratios[0], starts[1] + ways[1] * ratios[1]};
  const double distance = points[0].DistanceTo(points[1]), room = kRoom * (tolerance_ + GetResolution());
  double beyond = -VyrMathInfinite;
  // The furthest that a nearest point lies past an end; zero or less when both are within their
  // lines.
  for (const int i : {0, 1}) beyond = std::max({beyond, -ratios[i] * ways[i].Norm(), (ratios[i] - 1) * ways[i].Norm()});
  if (beyond > room || distance > room) return true;
  // A near miss is undecided, since an end may still be within the tolerance of the other line.
  if (beyond > 0 || distance > std::max(tolerance_, GetResolution())) return false;
  AddPlaces({{{std::lerp(params[0][0], params[0][1], ratios[0])},
              {std::lerp(params[1][0], params[1][1], ratios[1])},
              points[0],
              points[1],
              distance}},
            0, 1);
  return true;
}

// They lie on two sides of a plane through the end when neither turns by more than half of the angle between them.
bool VyrIntersectionCrvCrv::SolveAtCommonEnd() {
  constexpr double kSame = 0.01, kLeastAngle = 0.01, kLeastLength = 100;
  const std::optional<Arc> first = GetArc(*inputs_[0].curve, GetLimits(0)),
                           second = first ? GetArc(*inputs_[1].curve, GetLimits(1)) : std::nullopt;
  // An empty second also stands for an empty first.
  if (!second || !(std::min(first->length, second->length) > kLeastLength * (tolerance_ + GetResolution())))
    return false;
  for (const int i : {0, 1}) {
    for (const int k : {0, 1}) {
      const double distance = first->ends[i].DistanceTo(second->ends[k]);
      if (distance > kSame * tolerance_) continue;
      // Unit vectors at an angle differ by twice the sine of half of it. Tangents at a right angle
      // differ by 1.414, which gives 0.785, so arcs may turn by up to 0.775. The limit of 1 keeps
      // rounding out of the arcsine.
      const double half = std::asin(std::min((first->ways[i] - second->ways[k]).Norm() / 2, 1.0));
      if (std::max(first->turn, second->turn) > half - kLeastAngle) return false;
      AddPlaces({{{first->params[i]}, {second->params[k]}, first->ends[i], second->ends[k], distance}}, 0, 1);
      return true;
    }
  }
  return false;
}

// They can only meet at their ends.
bool VyrIntersectionCrvCrv::SolveOnOneCircle() {
  const std::optional<Arc> arcs[] = {GetArc(*inputs_[0].curve, GetLimits(0)), GetArc(*inputs_[1].curve, GetLimits(1))};
  if (!arcs[0] || !arcs[1] || !(arcs[0]->turn > 0) || !(arcs[1]->turn > 0)) return false;
  const double room = std::max(tolerance_, GetResolution()), same = 0.01 * room;
  for (const int i : {0, 1}) {
    if (arcs[i]->length < 100 * room || arcs[i]->GetCentre().DistanceTo(arcs[1 - i]->GetCentre()) > same) return false;
    // Start, middle and end must lie on the other circle but not inside the other arc. The middle
    // is needed for two equal arcs, whose ends only meet ends. Two halves of a circle pass, and
    // give two places.
    for (const double at : {0.0, 0.5 * arcs[i]->turn, arcs[i]->turn}) {
      // The room as an angle on this arc, so that touching ends do not count as overlap.
      const double place = arcs[1 - i]->FindTurnTo(arcs[i]->Eval(at), same), margin = room / arcs[i]->GetRadius();
      if (place < 0 || (place > margin && place < arcs[1 - i]->turn - margin)) return false;
    }
  }
  std::vector<VyrGeoPlace> places;
  for (const int i : {0, 1}) {
    for (const int k : {0, 1}) {
      const double distance = arcs[0]->ends[i].DistanceTo(arcs[1]->ends[k]);
      if (distance <= room) {
        places.push_back({{arcs[0]->params[i]}, {arcs[1]->params[k]}, arcs[0]->ends[i], arcs[1]->ends[k], distance});
      }
    }
  }
  AddPlaces(places, 0, 1);
  return true;
}

void VyrIntersectionCrvCrv::Solve() {
  // Overlapping curves must fall through here, because only the general search reports stretches.
  if (SolveForLines() || SolveAtCommonEnd() || SolveOnOneCircle()) return;
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  VyrFindCommon(GetTree(0), GetTree(1), tolerance_, GetResolution(), places, stretches);
  AddPlaces(places, 0, 1);
  AddStretches(stretches, 0, 1);
}

VyrIntersectionCrvCrv* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* c1, VyrCurve* c2, VyrSkillValue skill) {
  return VyrMakeOperator<VyrIntersectionCrvCrv>(skill, {c1, c2}, factory, configuration, c1, c2);
}
