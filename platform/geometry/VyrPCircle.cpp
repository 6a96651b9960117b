/*
 * Evaluates an arc in the parameters of a plane, bounds it, and turns it into a circle in space. A
 * parameter divided by the radius is an angle, and first_ and second_ are the directions against
 * which that angle is read. A clockwise arc therefore differs only in second_ and still has rising
 * parameters. low_ and high_ hold the limits in use, while range_ answers how far they may go.
 */
#include "VyrPCircle.h"

#include <cmath>

#include "VyrCircle.h"
#include "VyrGrownShapes.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrMathTransformation2D.h"
#include "VyrPlane.h"
#include "VyrSurface.h"

// The sign of second_ lets a clockwise arc keep low_ below high_. From pi/2 to 0 with radius 2 the
// sign is -1, so low_ is -pi and high_ is 0; at -pi the angle is -pi/2, and the mirrored second_
// leads to the place at pi/2.
VyrPCircle::VyrPCircle(VyrGeoFactory* factory, VyrSurface* plane, const VyrSurParam& centre, double radius,
                       double start, double end)
    : VyrPCurve(factory, plane),
      centre_(centre.GetU(), centre.GetV()),
      radius_(radius),
      first_(1, 0),
      second_(0, start < end ? 1 : -1),
      range_(second_.GetY() * start * radius, second_.GetY() * end * radius, Vyr2PI * radius) {
  low_ = second_.GetY() * start * radius;
  high_ = second_.GetY() * end * radius;
}

void VyrPCircle::EvalUVAt(double t, int order, VyrPCrvEvalLocal& result) const {
  const double cosine = std::cos(t / radius_), sine = std::sin(t / radius_);
  const VyrMathVector2D outwards = first_ * cosine + second_ * sine, along = second_ * cosine - first_ * sine;
  result.uv = centre_ + outwards * radius_;
  // The parameter is arc length, so the first derivative is a unit vector and each further one
  // brings in a factor 1 / radius_.
  if (order > 0) result.d1 = along;
  if (order > 1) result.d2 = outwards * (-1 / radius_);
  if (order > 2) result.d3 = along * (-1 / (radius_ * radius_));
}

void VyrPCircle::GetMaxRange(double& low, double& high) const {
  range_.Get(low, high);
}

void VyrPCircle::Grow(double& low, double& high) {
  // The range is handed over before the next line changes it.
  VyrGrownShapes::Keep(*this, range_);
  range_.Grow(low_, high_, low, high);
}

VyrSurLimits VyrPCircle::GetPieceBox(double low, double high) const {
  VyrMathBox box;
  const VyrMathCircle flat({centre_.GetX(), centre_.GetY(), 0}, {first_.GetX(), first_.GetY(), 0},
                           {second_.GetX(), second_.GetY(), 0}, radius_);
  VyrAddArcTo(box, flat, low / radius_, high / radius_);
  VyrMathPoint lowest, highest;
  box.GetExtremities(lowest, highest);
  return {{lowest.GetX(), lowest.GetY(), GetSurface()}, {highest.GetX(), highest.GetY(), GetSurface()}};
}

VyrMathCurve* VyrPCircle::GetMathCurve(VyrCrvLimits* limits, int* sameOrientation) const {
  if (limits && limits->GetState() != 0) *limits = GetLimits();
  if (sameOrientation) *sameOrientation = 1;
  VyrSurDerivatives at;
  // On a plane the first derivatives at the centre are enough to carry both directions into space.
  GetSurface()->EvalAt(centre_.GetX(), centre_.GetY(), 1, at);
  return new VyrMathCircle(at.GetPoint(), at(1, 0) * first_.GetX() + at(0, 1) * first_.GetY(),
                           at(1, 0) * second_.GetX() + at(0, 1) * second_.GetY(), radius_);
}

void VyrPCircle::AddPieceTo(VyrMathBox& box, double low, double high) const {
  const std::unique_ptr<const VyrMathCurve> circle(GetMathCurve());
  VyrAddArcTo(box, static_cast<const VyrMathCircle&>(*circle), low / radius_, high / radius_);
}

VyrPCurve* VyrPCircle::CreateMapped(VyrGeoFactory* factory, VyrSurface* target, const VyrMathTransformation2D& map,
                                    double& paramScale) const {
  // A map that is no similitude would make an ellipse of the circle.
  if (!map.IsSimilitude() || !target->IsATypeOf(VyrPlane::kTypeId)) return nullptr;
  const VyrMathPoint2D centre = map * centre_;
  // Subtracting the mapped centre removes the translation, which must not act on directions.
  VyrMathVector2D first = map * (centre_ + first_) - centre, second = map * (centre_ + second_) - centre;
  paramScale = first.Normalize();
  second.Normalize();
  const double radius = radius_ * paramScale;
  // These angles rise, so the constructor sets second_ to (0, 1); the mapped directions replace it
  // below and keep the sense of turning. With scale 2, radius 3 and low_ 3, the angle 1 gives
  // radius 6 and a low_ of 6.
  auto* const image =
      new VyrPCircle(factory, target, {centre.GetX(), centre.GetY()}, radius, low_ / radius_, high_ / radius_);
  image->first_ = first;
  image->second_ = second;
  return image;
}
