/*
 * Turns a profile curve about an axis, with U as angle times uScale_ and V as the profile's own
 * parameter. Evaluation, iso curves and boxes share one split of a point: the part along the axis
 * stays, while the part across it moves on a circle. Points of the profile come from the swept
 * base class, and this code adds the turning. The shape comparison first matches the axes, then
 * finds the angle between the two profiles, and compares the profiles once that angle is undone.
 */
#include "VyrRevolutionSurface.h"

#include <cmath>

#include "VyrCurve.h"
#include "VyrMathBox.h"
#include "VyrMathCircle.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrMathTransformation2D.h"
#include "VyrTolerance.h"
#include "VyrWave.h"

VyrRevolutionSurface::VyrRevolutionSurface(VyrGeoFactory* factory, VyrCurve* profile, const VyrMathAxis& axis,
                                           double uScale, const VyrSurLimits& domain)
    : VyrSweptSurface(factory, profile, 2), axis_(axis), uScale_(uScale) {
  SetDomain(domain);
}

void VyrRevolutionSurface::EvalAt(double u, double v, int order, VyrSurDerivatives& result) const {
  const double cosine = std::cos(u / uScale_), sine = std::sin(u / uScale_);
  const VyrMathVector& axis = axis_.GetThirdDirection();
  const VyrMathVector origin = axis_.GetOrigin() - VyrMathO;
  VyrMathVector d[VyrSurDerivatives::kMaxOrder + 1];
  EvalProfile(v, order, d);
  // The axis passes through the origin of the frame, so the point is measured from there. Only
  // d[0] is a place; the higher entries are derivatives, which a shift leaves alone. For the same
  // reason the origin is added back to result(0, 0) alone.
  d[0] -= origin;
  for (int j = 0; j <= order; ++j) {
    // With uScale_ 2 and u = pi the angle is a quarter turn: a profile point (3, 0, 0) about the z
    // axis gives sideways (0, 3, 0) and lands there. Its first derivative in U is (-3, 0, 0) / 2 =
    // (-1.5, 0, 0).
    const VyrMathVector along = axis * (axis * d[j]), outwards = d[j] - along, sideways = axis ^ outwards;
    result(0, j) = along + outwards * cosine + sideways * sine;
    // Each derivative in the angle is a quarter turn of the part that turns.
    VyrMathVector turned = outwards * cosine + sideways * sine, next = sideways * cosine - outwards * sine;
    double scale = 1;
    for (int i = 1; i + j <= order; ++i) {
      // The chain rule brings one factor 1 / uScale_ for each derivation in U.
      scale /= uScale_;
      result(i, j) = next * scale;
      std::swap(turned, next);
      next = -next;
    }
  }
  result(0, 0) += origin;
}

double VyrRevolutionSurface::GetPeriod(int direction) const {
  if (direction != 1) return VyrSweptSurface::GetPeriod(direction);
  const double turn = Vyr2PI * uScale_, extent = GetMaxLimits().GetHigh().GetU() - GetMaxLimits().GetLow().GetU();
  // The surface closes only if its largest domain covers a full turn; the relative precision lets
  // a turn that lost its last digits still count.
  return extent >= turn * (1 - VyrGetDefaultTolerance().GetRelativePrecision()) ? turn : 0;
}

VyrMathCurve* VyrRevolutionSurface::CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const {
  if (kind != VyrIsoV) return nullptr;
  const VyrMathPoint start = EvalProfilePoint(at.GetV());
  const VyrMathPoint centre = VyrMathLine(axis_.GetOrigin(), axis_.GetThirdDirection()).Project(start);
  const VyrMathVector outwards = start - centre;
  // On the axis the circle shrinks to a point and has no direction to start from, so there is no
  // curve. The negated comparison also turns away a NaN.
  if (!(outwards.Norm() > GetTolerance().GetSmallLength())) return nullptr;
  return new VyrMathCircle(centre, outwards, axis_.GetThirdDirection() ^ outwards, outwards.Norm());
}

VyrSurLimits VyrRevolutionSurface::Grow(const VyrSurLimits& wanted) {
  double lowU, lowV, highU, highV, presentLowU, presentLowV, presentHighU, presentHighV;
  wanted.GetExtremities(lowU, lowV, highU, highV);
  GetMaxLimits().GetExtremities(presentLowU, presentLowV, presentHighU, presentHighV);
  VyrCutToTurn(presentLowU, presentHighU, Vyr2PI * uScale_, lowU, highU);
  // A profile that ends on the axis ends in a pole.
  const VyrMathLine axis(axis_.GetOrigin(), axis_.GetThirdDirection());
  const double resolution = GetTolerance().GetResolution();
  // A profile that ran on across the axis would fold the surface through its pole, so the wanted
  // end is replaced by the present one on that side.
  if (axis.DistanceTo(EvalProfilePoint(presentLowV)) <= resolution) lowV = presentLowV;
  if (axis.DistanceTo(EvalProfilePoint(presentHighV)) <= resolution) highV = presentHighV;
  GrowProfile(lowV, highV);
  VyrSurLimits reached;
  reached.SetExtremities(lowU, lowV, highU, highV, this);
  return reached;
}

// The corners of boxes around pieces of the profile, each turned along its arc.
void VyrRevolutionSurface::AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const {
  // A box around a short piece of the profile lies closer to it than one box around the whole, so
  // the turned corners overshoot less.
  constexpr int kPieces = 8;
  double lowU, lowV, highU, highV;
  piece.GetExtremities(lowU, lowV, highU, highV);
  for (int i = 0; i < kPieces; ++i) {
    VyrMathBox profile;
    AddProfileTo(profile, std::lerp(lowV, highV, double(i) / kPieces), std::lerp(lowV, highV, double(i + 1) / kPieces));
    VyrMathPoint corners[8];
    if (!profile.GetExtremities(corners)) continue;
    // A turn by a fixed angle is a linear map, so the turned piece stays within the hull of the
    // turned corners. Boxing the arc of each corner therefore covers the piece at every angle of
    // the range.
    for (const VyrMathPoint& corner : corners) {
      const VyrMathVector from = corner - axis_.GetOrigin(), axis = axis_.GetThirdDirection();
      const VyrMathPoint centre = axis_.GetOrigin() + axis * (from * axis);
      double outwards[3], sideways[3], middle[3], low[3], high[3];
      (corner - centre).GetCoord(outwards);
      (axis ^ from).GetCoord(sideways);
      centre.GetCoord(middle);
      for (int k = 0; k < 3; ++k) {
        // Coordinate k of the arc is middle + outwards * cos(t) + sideways * sin(t), so its
        // extremes over the angles bound the arc in that coordinate.
        VyrGetWaveRange(outwards[k], sideways[k], lowU / uScale_, highU / uScale_, low[k], high[k]);
      }
      box.AddInside(VyrMathPoint(middle[0] + low[0], middle[1] + low[1], middle[2] + low[2]));
      box.AddInside(VyrMathPoint(middle[0] + high[0], middle[1] + high[1], middle[2] + high[2]));
    }
  }
}

bool VyrRevolutionSurface::IsSameShape(const VyrSurface& surface, const VyrMathTransformation& move,
                                       VyrMathTransformation2D* paramMap) const {
  if (surface.GetTypeId() != GetTypeId() || !move.IsSimilitude()) return false;
  const auto& other = static_cast<const VyrRevolutionSurface&>(surface);
  const VyrMathLine axis(other.axis_.GetOrigin(), other.axis_.GetThirdDirection());
  const VyrMathVector third = move * axis_.GetThirdDirection();
  // The cross product is small for opposite axes too, which are accepted here; the sense is
  // settled below. Dividing out the length of `third` makes the test independent of the scale of
  // the move.
  if ((third ^ axis.GetDirection()).Norm() > GetTolerance().GetAngularEpsilon() * third.Norm()) return false;
  if (axis.DistanceTo(move * axis_.GetOrigin()) > GetTolerance().GetLengthTolerance()) return false;
  // A scaling may leave the profile's parameter as it is or stretch it along with the lengths, so
  // both factors are tried.
  for (const double factor : {1.0, third.Norm()}) {
    const double turn = GetTurnTo(other, move, factor);
    // Turning back by the angle between the profiles lays one on the other, so that they can be
    // compared as curves.
    if (!IsSameProfile(other, VyrMathTransformation(-turn, axis) * move, factor)) continue;
    if (!paramMap) return true;
    // A mirror turns the sense of rotation, unless it turns the axis too.
    const double sense = third * axis.GetDirection() * move.GetMatrix().Determinant() > 0 ? 1 : -1;
    // U becomes an angle by uScale_ and a length again by the other scale. A mirror in a plane
    // through the axis keeps the axis and has a negative determinant, hence sense -1; one across
    // the axis reverses both, hence 1.
    const double factorU = sense * other.uScale_ / uScale_;
    const double middle = factorU * GetMaxLimits().GetParam(0.5, 0).GetU() + turn * other.uScale_;
    const double whole = Vyr2PI * other.uScale_, target = other.GetMaxLimits().GetParam(0.5, 0).GetU();
    // The map is free by whole turns, and this picks the one that brings the middles of the
    // domains together. With whole 6.28, middle 7 and target 0.5 the quotient rounds to 1, so the
    // jump is -6.28 and the middle goes to 0.72.
    const double jump = -whole * std::round((middle - target) / whole);
    const double matrix[4] = {factorU, 0, 0, factor};
    *paramMap = VyrMathTransformation2D(matrix, {turn * other.uScale_ + jump, 0});
    return true;
  }
  return false;
}

// The profiles may stand at different angles.
double VyrRevolutionSurface::GetTurnTo(const VyrRevolutionSurface& other, const VyrMathTransformation& move,
                                       double factor) const {
  const VyrMathLine axis(other.axis_.GetOrigin(), other.axis_.GetThirdDirection());
  double turn = 0, farthest = 0;
  for (const double ratio : {0.1, 0.5, 0.9}) {
    const double t = GetMaxLimits().GetParam(0, ratio).GetV();
    const VyrMathPoint mine = move * EvalProfilePoint(t), its = other.EvalProfilePoint(factor * t);
    // The angle is best determined far from the axis, so the sample with the greatest distance
    // decides. Samples on the axis have no angle and are passed over; if all are there, the turn
    // stays 0.
    if (axis.DistanceTo(its) <= farthest) continue;
    farthest = axis.DistanceTo(its);
    turn = (its - axis.Project(its)).GetAngleTo(mine - axis.Project(mine), axis.GetDirection());
  }
  return turn;
}
