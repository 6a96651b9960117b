/*
 * Computes surfaces that arise by turning a meridian about an axis. The meridian is a radius and a
 * height over V, and EvalMeridian, FindFoot, GetMeridianRange and IsSameMeridian answer for it,
 * while the code here adds the turn. U is the angle times uScale_. V is an angle times vScale_
 * where that is positive, and otherwise does not come round. Parameters found from a point or from
 * another surface pass through PutIntoLimits, which picks the right whole turn.
 */
#include "VyrCanonicalSurface.h"

#include <cmath>

#include "VyrMathBox.h"
#include "VyrMathCircle.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrMathTransformation2D.h"
#include "VyrNearestTurn.h"
#include "VyrTolerance.h"
#include "VyrWave.h"

VyrCanonicalSurface::VyrCanonicalSurface(VyrGeoFactory* factory, const VyrMathAxis& axis, double uScale, double vScale,
                                         const VyrSurLimits& domain)
    : VyrSurface(factory), axis_(axis), uScale_(uScale), vScale_(vScale) {
  SetDomain(domain);
}

void VyrCanonicalSurface::EvalAt(double u, double v, int order, VyrSurDerivatives& result) const {
  const double angle = u / uScale_, cosine = std::cos(angle), sine = std::sin(angle);
  const VyrMathVector first = axis_.GetFirstDirection(), second = GetSideways();
  // Away from the axis and along the parallel circle; each derivative in the angle is a quarter turn.
  const VyrMathVector outwards = first * cosine + second * sine, along = second * cosine - first * sine;
  Meridian meridian;
  EvalMeridian(v, meridian);
  for (int j = 0; j <= order; ++j) {
    double radius = meridian.radius[j];
    result(0, j) = outwards * radius + axis_.GetThirdDirection() * meridian.height[j];
    for (int i = 1; i + j <= order; ++i) {
      // Every step in U divides by uScale_, and every second one also changes the sign. Radius 2
      // with uScale_ 2 gives 1 along the circle for the first derivative and -0.5 outwards for the
      // second. The height does not depend on U and appears only in the pure V derivatives.
      radius /= i % 2 ? uScale_ : -uScale_;
      result(i, j) = (i % 2 ? along : outwards) * radius;
    }
  }
  // Only the point takes the origin; derivatives are free of it.
  result(0, 0) += axis_.GetOrigin() - VyrMathO;
}

double VyrCanonicalSurface::GetPeriod(int direction) const {
  double low[2], high[2];
  GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  // Zero where the limits leave part of the turn open, or where V is no angle. The relative
  // precision lets limits that fall short by rounding still count as closed.
  const double turn = Vyr2PI * (direction == 1 ? uScale_ : vScale_), extent = high[direction - 1] - low[direction - 1];
  return turn > 0 && extent >= turn * (1 - VyrGetDefaultTolerance().GetRelativePrecision()) ? turn : 0;
}

int VyrCanonicalSurface::GetParam(const VyrMathPoint& point, VyrSurParam& param) const {
  const VyrTolerance& set = GetTolerance();
  const VyrMathVector local = axis_.ToFrame(point);
  // Distance from the axis and height along it are enough to find V, since the surface looks the
  // same from every angle.
  const double radius = std::hypot(local.GetX(), local.GetY());
  double v = 0;
  const Foot foot = FindFoot(radius, local.GetZ(), v);
  if (foot == Foot::kNone) return 0;

  // On the axis any U will do, but it has to lie in the limits.
  double u = GetMaxLimits().GetLow().GetU();
  if (radius > set.GetSmallLength()) u = std::atan2(hand_ * local.GetY(), local.GetX()) * uScale_;
  // The tolerance is a length at the foot.
  Meridian meridian;
  EvalMeridian(v, meridian);
  // Length on the surface for a step of one in U. With radius 10, uScale_ 1 and a tolerance of
  // 0.001 the tolerance in U is 0.0001. The small length keeps the division finite on the axis.
  const double size = std::max(std::abs(meridian.radius[0]), set.GetSmallLength()) / uScale_;
  bool isOnSeamU = false, isOnSeamV = false;
  u = PutIntoLimits(1, u, set.GetLengthTolerance() / size, isOnSeamU);
  if (vScale_ > 0) v = PutIntoLimits(2, v, set.GetLengthTolerance(), isOnSeamV);
  param = VyrSurParam(u, v, this);
  // 0 stands for no foot, 1 for a plain one, 2 for one on a seam and 3 for a pole, which goes
  // before a seam.
  return foot == Foot::kPole ? 3 : isOnSeamU || isOnSeamV ? 2 : 1;
}

// An angle that the surface does not go round comes as near to its limits as whole turns allow.
double VyrCanonicalSurface::PutIntoLimits(int direction, double t, double tolerance, bool& isOnSeam) const {
  if (GetPeriod(direction) > 0) {
    isOnSeam = FitToPeriod(direction, t, tolerance);
    return t;
  }
  // With limits 0 to 1 and a scale of 1, an angle of 6 becomes about -0.28, which is nearer to the
  // middle 0.5. The result may thus still lie outside the limits, and isOnSeam keeps the value of
  // the caller.
  const VyrSurParam middle = GetMaxLimits().GetParam(0.5, 0.5);
  return VyrGetNearestTurn(t, direction == 1 ? middle.GetU() : middle.GetV(),
                           Vyr2PI * (direction == 1 ? uScale_ : vScale_));
}

VyrMathCurve* VyrCanonicalSurface::CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const {
  const double small = GetTolerance().GetSmallLength();
  VyrSurDerivatives d;
  if (kind == VyrIsoV) {
    Meridian meridian;
    EvalMeridian(at.GetV(), meridian);
    const VyrMathPoint centre = axis_.FromFrame(0, 0, meridian.height[0]);
    // At a pole the parallel circle shrinks to a point, so there is no curve to give.
    if (!(meridian.radius[0] > small)) return nullptr;
    return new VyrMathCircle(centre, axis_.GetFirstDirection(), GetSideways(), meridian.radius[0]);
  }
  if (kind != VyrIsoU) return nullptr;
  // The start at V = 0 makes the parameter of the curve agree with V. The meridian has to be a
  // line or a circle run through at unit speed, for only then is the length of the second
  // derivative its curvature.
  EvalAt(at.GetU(), 0, 2, d);
  const double curvature = d(0, 2).Norm();
  if (curvature == 0) return new VyrMathLine(d.GetPoint(), VyrMathDirection(d(0, 1)));
  // For radius 5 the second derivative has length 0.2, and divided by 0.04 it reaches the centre 5
  // away.
  return new VyrMathCircle(d.GetPoint() + d(0, 2) / (curvature * curvature), -d(0, 2), d(0, 1), 1 / curvature);
}

VyrCanonicalSurface* VyrCanonicalSurface::CreateOver(const VyrSurLimits& domain) const {
  VyrCanonicalSurface* const made = CreateScaled(GetFactory(), axis_, 1, domain);
  // The constructor does not take the hand, and without it the copy could run round the axis the
  // other way.
  made->hand_ = hand_;
  return made;
}

void VyrCanonicalSurface::GetReachV(double& low, double& high) const {
  // No bound but the infinite length; Grow holds a V that is no angle to this reach.
  high = GetTolerance().GetInfinite();
  low = -high;
}

VyrSurLimits VyrCanonicalSurface::Grow(const VyrSurLimits& wanted) {
  double lowU, lowV, highU, highV, low[2], high[2];
  GetMaxLimits().GetExtremities(lowU, lowV, highU, highV);
  wanted.GetExtremities(low[0], low[1], high[0], high[1]);
  // An angle is held to one whole turn, or the same point would get two parameters.
  VyrCutToTurn(lowU, highU, Vyr2PI * uScale_, low[0], high[0]);
  if (vScale_ > 0) {
    VyrCutToTurn(lowV, highV, Vyr2PI * vScale_, low[1], high[1]);
  } else {
    double reachLow, reachHigh;
    GetReachV(reachLow, reachHigh);
    low[1] = std::max(low[1], reachLow);
    high[1] = std::min(high[1], reachHigh);
  }
  VyrSurLimits reached;
  reached.SetExtremities(low[0], low[1], high[0], high[1], this);
  return reached;
}

// Each coordinate is radius * wave(u) + height * constant, so for every v it is extreme where the wave is.
void VyrCanonicalSurface::AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const {
  double lowU, lowV, highU, highV, first[3], second[3], third[3], origin[3], low[3], high[3];
  piece.GetExtremities(lowU, lowV, highU, highV);
  axis_.GetOrigin().GetCoord(origin);
  axis_.GetFirstDirection().GetCoord(first);
  GetSideways().GetCoord(second);
  axis_.GetThirdDirection().GetCoord(third);
  for (int k = 0; k < 3; ++k) {
    double wave[2], least[2], greatest[2];
    // The widest V wanted from a surface that does not close that way is cut to what its meridian
    // allows.
    VyrGetWaveRange(first[k], second[k], lowU / uScale_, highU / uScale_, wave[0], wave[1]);
    // For a fixed V the coordinate is linear in the wave, so the two ends of the wave enclose all
    // between them. A cylinder of radius 2 about Z has a wave from -1 to 1 in X over a full turn,
    // which gives X from -2 to 2.
    for (int i : {0, 1}) GetMeridianRange(wave[i], third[k], lowV, highV, least[i], greatest[i]);
    low[k] = origin[k] + std::min(least[0], least[1]);
    high[k] = origin[k] + std::max(greatest[0], greatest[1]);
  }
  box.AddInside(VyrMathPoint(low[0], low[1], low[2]));
  box.AddInside(VyrMathPoint(high[0], high[1], high[2]));
}

bool VyrCanonicalSurface::IsSameShape(const VyrSurface& surface, const VyrMathTransformation& move,
                                      VyrMathTransformation2D* paramMap) const {
  // An uneven scale would turn circles into ellipses. Equal types also make the cast below valid.
  if (surface.GetTypeId() != GetTypeId() || !move.IsSimilitude()) return false;
  const auto& other = static_cast<const VyrCanonicalSurface&>(surface);
  const VyrTolerance& set = GetTolerance();
  const VyrMathVector first = move * axis_.GetFirstDirection(), second = move * GetSideways();
  const VyrMathVector third = move * axis_.GetThirdDirection();
  const VyrMathAxis& frame = other.axis_;
  const VyrMathVector origin = frame.ToFrame(move * axis_.GetOrigin());
  // The axis direction has unit length, so the length of its image is the scale of the move. The
  // sign of the height tells whether the two axes point opposite ways.
  const double scale = third.Norm(), height = third * frame.GetThirdDirection();
  // The axes have to agree over the whole height of the surface.
  const double slope = (third ^ frame.GetThirdDirection()).Norm() / scale;
  VyrMathBox box;
  GetBoundingBox(box);
  // The slope is the sine of the angle between the axes, and times the reach it becomes a
  // distance: 1e-6 over 1000 is 0.001. The tests are written as negated comparisons so that a
  // value that is not a number also fails.
  const double reach = std::max({box.GetSize().Norm() * scale, std::abs(origin.GetZ()), 1.0});
  if (!(slope * reach <= set.GetLengthTolerance())) return false;
  if (!(std::hypot(origin.GetX(), origin.GetY()) <= set.GetLengthTolerance())) return false;

  // What the meridians need to be compared: the scale, the sense along the axis and the shift
  // along it.
  const AxisFit fit{scale, height > 0 ? 1.0 : -1.0, origin.GetZ()};
  double factorV = 1, offsetV = 0;
  if (!IsSameMeridian(other, fit, factorV, offsetV)) return false;
  if (!paramMap) return true;

  const VyrMathVector otherFirst = frame.GetFirstDirection(), otherSecond = other.GetSideways();
  // Angle, in the frame of the other surface, at which U = 0 of this one arrives.
  const double turn = std::atan2(first * otherSecond, first * otherFirst);
  // Minus one where the two surfaces run round the axis in opposite senses after the move.
  const double sense = (first ^ second) * (otherFirst ^ otherSecond) > 0 ? 1 : -1;
  // One radian is uScale_ here and other.uScale_ there, so scales 2 and 4 give a factor of 2.
  const double factorU = sense * other.uScale_ / uScale_;
  // The middle of this surface goes into the limits of the other one.
  const VyrSurParam middle = GetMaxLimits().GetParam(0.5, 0.5);
  const double u = factorU * middle.GetU() + turn * other.uScale_, v = factorV * middle.GetV() + offsetV;
  bool unused = false;
  // The whole map shifts by the jump of the middle, so it stays linear. A middle that lands at 7
  // with limits 0 to 6.28 moves everything back by one turn.
  const double jumpU = other.PutIntoLimits(1, u, 0, unused) - u;
  const double jumpV = vScale_ > 0 ? other.PutIntoLimits(2, v, 0, unused) - v : 0;
  const double matrix[4] = {factorU, 0, 0, factorV};
  *paramMap = VyrMathTransformation2D(matrix, {turn * other.uScale_ + jumpU, offsetV + jumpV});
  return true;
}
