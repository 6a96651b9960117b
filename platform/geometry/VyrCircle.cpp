/*
 * Evaluates, searches and boxes an arc whose parameter is a length along the circle, so angles are
 * had by dividing by the radius. The limits low_ and high_ bound the piece in use, and range_
 * answers how far it may reach. Boxes are built from the ends of a piece and the coordinate
 * extremes between them.
 */
#include "VyrCircle.h"

#include "VyrGrownShapes.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrTolerance.h"

VyrCircle::VyrCircle(VyrGeoFactory* factory, const VyrMathCircle& circle, double start, double end)
    : VyrCurve(factory),
      circle_(circle),
      range_(start * circle.GetRadius(), end * circle.GetRadius(), Vyr2PI * circle.GetRadius()) {
  low_ = start * circle.GetRadius();
  high_ = end * circle.GetRadius();
}

void VyrCircle::EvalAt(double t, int order, VyrCrvEvalLocal& result) const {
  const double radius = circle_.GetRadius(), cosine = std::cos(t / radius), sine = std::sin(t / radius);
  const VyrMathPlane& plane = circle_.GetPlane();
  const VyrMathVector outwards = plane.GetFirstDirection() * cosine + plane.GetSecondDirection() * sine;
  const VyrMathVector along = plane.GetSecondDirection() * cosine - plane.GetFirstDirection() * sine;
  result.point = circle_.GetCenter() + outwards * radius;
  // With length as the parameter this is a unit vector at any radius; each further order brings in
  // another 1 / radius.
  if (order > 0) result.d1 = along;
  if (order > 1) result.d2 = outwards * (-1 / radius);
  if (order > 2) result.d3 = along * (-1 / (radius * radius));
}

int VyrCircle::GetParam(const VyrMathPoint& point, VyrCrvParam& param) const {
  const double radius = circle_.GetRadius(), turn = Vyr2PI * radius, resolution = GetTolerance().GetResolution();
  double u = 0, v = 0;
  circle_.GetPlane().Project(point, u, v);
  const double foot = std::atan2(v, u) * radius;
  // The turn that lies in the range, or nearest to it.
  double t = foot + turn * std::ceil((low_ - foot) / turn);
  // Past the end, the nearer end wins. With radius 1, limits 0 to 3.14 and foot -1, t is first
  // 5.28: that is 2.14 past the end but -1 is only 1 before the start, so t becomes -1 and is then
  // clamped to 0.
  if (t > high_ && t - high_ > low_ - (t - turn)) t -= turn;
  t = std::clamp(t, low_, high_);
  // Rejects points off the plane or the radius as well as those beyond the clamped ends; written
  // with a negation so that NaN fails too.
  if (!(circle_.Eval(t / radius).DistanceTo(point) <= resolution)) return 0;
  param = VyrCrvParam(t, this);
  return 1;
}

VyrMathCurve* VyrCircle::GetMathCurve(VyrCrvLimits* limits, int* sameOrientation) const {
  if (limits && limits->GetState() != 0) *limits = GetLimits();
  if (sameOrientation) *sameOrientation = 1;
  return new VyrMathCircle(circle_);
}

void VyrCircle::GetMaxRange(double& low, double& high) const {
  range_.Get(low, high);
}

void VyrCircle::Grow(double& low, double& high) {
  VyrGrownShapes::Keep(*this, range_);
  range_.Grow(low_, high_, low, high);
}

void VyrCircle::AddPieceTo(VyrMathBox& box, double low, double high) const {
  VyrAddArcTo(box, circle_, low / circle_.GetRadius(), high / circle_.GetRadius());
}

void VyrAddArcTo(VyrMathBox& box, const VyrMathCircle& circle, double start, double end) {
  box.AddInside(circle.Eval(start));
  box.AddInside(circle.Eval(end));
  double u[3], v[3];
  circle.GetPlane().GetFirstDirection().GetCoord(u);
  circle.GetPlane().GetSecondDirection().GetCoord(v);
  // Each coordinate has its two extremes half a turn apart.
  for (int axis = 0; axis < 3; ++axis) {
    // Angle at which u * cos + v * sin is greatest; the least value lies half a turn on.
    const double extreme = std::atan2(v[axis], u[axis]);
    const double first = extreme + VyrPI * std::ceil((start - extreme) / VyrPI);
    for (const double angle : {first, first + VyrPI}) {
      // For an arc from 1 to 2 and a coordinate that peaks at 1.57, first is 1.57 and is added,
      // while 4.71 lies past the end.
      if (angle <= end) box.AddInside(circle.Eval(angle));
    }
  }
}
