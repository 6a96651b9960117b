/*
 * Moves a chain of parameter-space curves so that its ends land on two new places, keeping its
 * shape on the surface as far as one linear map of u and v can. The constructor takes the old ends
 * from the first and last curve, and SetTargetEnds stores the new ones. Run derives a single map
 * from the four ends and applies it to each curve, so that neighbours which met before still meet.
 * GetResult calls Run if no valid result is stored, then hands out the images with their limits.
 */
#include "VyrIPGMFrFSimilarCurve.h"

#include <cmath>

#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKronull.h"
#include "VyrMathAxis2D.h"
#include "VyrMathConstants.h"
#include "VyrMathTransformation2D.h"
#include "VyrNearestTurn.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrSurface.h"

namespace {

// How many times as far a step along v leads as one along u.
double GetStretch(const VyrSurface& surface, const VyrSurParam& start, const VyrSurParam& end) {
  VyrMathVector alongU, alongV;
  // Measured once, halfway between the two ends in u and v, so the whole chain shares one ratio
  // even where the surface stretches unevenly.
  surface.EvalFirstDerivatives({0.5 * (start.GetU() + end.GetU()), 0.5 * (start.GetV() + end.GetV()), &surface}, alongU,
                               alongV);
  const double u = alongU.Norm(), v = alongV.Norm();
  // Derivative lengths of 2 along u and 6 along v give 3. Where one is negligible beside the
  // other, or both are zero, 1 avoids a division by zero or an extreme ratio.
  return u > VyrMathh2 * v && v > VyrMathh2 * u ? v / u : 1;
}

// Turn, scale and shift in space that take the start to the new start and the end to the new end. A chain that comes
// back to its start can only be shifted.
VyrMathTransformation2D MakeSimilitude(const VyrSurParam& start, const VyrSurParam& end, const VyrSurParam& newStart,
                                       const VyrSurParam& newEnd, double stretch, double resolution) {
  const VyrMathPoint2D from(start.GetU(), start.GetV()), to(newStart.GetU(), newStart.GetV());
  const VyrMathVector2D chord = VyrMathPoint2D(end.GetU(), end.GetV()) - from;
  const VyrMathVector2D newChord = VyrMathPoint2D(newEnd.GetU(), newEnd.GetV()) - to;
  // Two closed chains have no chord to take a direction or a scale from, hence the unit matrix
  // with a pure shift.
  if (chord.Norm() <= resolution && newChord.Norm() <= resolution) {
    const double unit[4] = {1, 0, 0, 1};
    return {unit, to - from};
  }
  // With just one chord vanishing, the map would have to collapse the chain to a point or blow it
  // up from one.
  if (chord.Norm() <= resolution || newChord.Norm() <= resolution) {
    throw VyrGeoObIntError("GeoObShapeCannotBeKept_ERR_113");
  }
  // A quarter turn as seen on the surface, not in u and v. With stretch 2, the chord (1, 0)
  // becomes (0, 0.5), which is equally long in space because a step along v counts double. Without
  // the factors, the chain would be sheared when its chord turns.
  const auto turned = [stretch](const VyrMathVector2D& v) {
    return VyrMathVector2D(-v.GetY() * stretch, v.GetX() / stretch);
  };
  return {VyrMathAxis2D(from, chord, turned(chord)), VyrMathAxis2D(to, newChord, turned(newChord))};
}

VyrSurParam Map(const VyrMathTransformation2D& map, const VyrSurParam& param) {
  const VyrMathPoint2D moved = map * VyrMathPoint2D(param.GetU(), param.GetV());
  return {moved.GetX(), moved.GetY(), param.GetReference()};
}

VyrPCurve* MakeImage(VyrGeoFactory& factory, const VyrPCurve& curve, const VyrMathTransformation2D& map) {
  VyrSurface* const surface = curve.GetSurface();
  if (curve.IsATypeOf(VyrPLine::kTypeId)) {
    const VyrPLine& line = static_cast<const VyrPLine&>(curve);
    return factory.CreatePLine(surface, Map(map, line.GetStart()), Map(map, line.GetEnd()));
  }
  if (curve.IsATypeOf(VyrPCircle::kTypeId)) {
    const VyrPCircle& circle = static_cast<const VyrPCircle&>(curve);
    const VyrMathPoint2D centre = map * VyrMathPoint2D(circle.GetCentre().GetU(), circle.GetCentre().GetV());
    VyrPCrvEvalLocal start;
    const double low = curve.GetLimits().GetLow().GetParam(), high = curve.GetLimits().GetHigh().GetParam();
    curve.EvalUVAt(low, 1, start);
    const VyrMathVector2D arm = map * start.uv - centre;
    const VyrMathVector2D before = start.uv - VyrMathPoint2D(circle.GetCentre().GetU(), circle.GetCentre().GetV());
    // The parameter of a circle runs as length, so dividing by the radius gives the angle: limits
    // 0 to 3 on radius 2 make 1.5 radians. The sign comes from the cross product of arm and
    // tangent, positive for counterclockwise. The map never mirrors, so the same signed angle
    // holds for the image.
    const double turn = ((before ^ start.d1) > 0 ? 1 : -1) * (high - low) / circle.GetRadius();
    const double angle = std::atan2(arm.GetY(), arm.GetX());
    return factory.CreatePCircle(static_cast<VyrPlane*>(surface), {centre.GetX(), centre.GetY(), surface}, arm.Norm(),
                                 angle, angle + turn);
  }
  const VyrPNurbsCurve& spline = static_cast<const VyrPNurbsCurve&>(curve);
  VyrRawColldouble knots, weights;
  VyrRawCollint multiplicities;
  spline.GetBasis().GetKnots(knots, multiplicities);
  std::vector<VyrSurParam> poles;
  for (const VyrNurbsPole& pole : spline.GetPoles()) {
    // Poles are stored multiplied by their weight. They are divided first because the shift must
    // act on true positions; with weights and knots kept, the image is exact and its parameters
    // stay the same.
    poles.push_back(Map(map, {pole.x / pole.w, pole.y / pole.w, surface}));
    weights.Append(pole.w);
  }
  return factory.CreatePNurbsCurve(surface, spline.GetBasis().GetDegree(), knots, multiplicities, poles, &weights);
}

// In the turn of a closed surface in which it lies nearest to another place.
VyrSurParam GetNear(const VyrSurParam& param, const VyrSurParam& place, const VyrSurface& surface) {
  return {VyrGetNearestTurn(param.GetU(), place.GetU(), surface.GetPeriod(1)),
          VyrGetNearestTurn(param.GetV(), place.GetV(), surface.GetPeriod(2)), param.GetReference()};
}

}  // namespace

VyrIPGMFrFSimilarCurve::VyrIPGMFrFSimilarCurve(const VyrListPtr<VyrPCurve>& curves,
                                               const VyrListPtr<VyrCrvLimits>& limits,
                                               const VyrRawCollint& orientations, int)
    : VyrGeoOperator(curves[1]->GetFactory()), curves_(curves), orientations_(orientations) {
  // The lists count from 1, limits_ from 0. A null entry in limits stands for the full range of
  // its curve.
  for (int i = 1; i <= curves.Size(); ++i) limits_.push_back(limits[i] ? *limits[i] : curves[i]->GetLimits());
  const int last = curves.Size();
  // A negative orientation means the curve is run backwards, so the chain then starts at its high
  // limit and, for the last curve, ends at its low one.
  start_ = curves[1]->EvalSurParam(orientations[1] < 0 ? limits_.front().GetHigh() : limits_.front().GetLow());
  end_ = curves[last]->EvalSurParam(orientations[last] < 0 ? limits_.back().GetLow() : limits_.back().GetHigh());
  newStart_ = start_;
  newEnd_ = end_;
}

int VyrIPGMFrFSimilarCurve::Release() {
  // The count is kept in a local because the member is gone once the object has deleted itself.
  const int left = --references_;
  if (left == 0) delete this;
  return left;
}

void VyrIPGMFrFSimilarCurve::SetTargetEnds(const VyrSurParam& start, const VyrSurParam& end) {
  const VyrSurface& surface = *curves_[1]->GetSurface();
  // On a closed surface of period 10, a target at 9.5 for an old start at 0.2 becomes -0.5, so the
  // chain does not stretch around the whole surface.
  newStart_ = GetNear(start, start_, surface);
  newEnd_ = GetNear(end, end_, surface);
  done_ = false;
}

int VyrIPGMFrFSimilarCurve::Run() {
  results_.RemoveAll();
  resultLimits_.clear();
  const VyrMathTransformation2D map =
      MakeSimilitude(start_, end_, newStart_, newEnd_, GetStretch(*curves_[1]->GetSurface(), start_, end_),
                     GetFactory()->GetResolution());
  for (int i = 1; i <= curves_.Size(); ++i) {
    VyrPCurve* const made = MakeImage(*GetFactory(), *curves_[i], map);
    if (!made) throw VyrGeoObIntError("GeoObShapeCannotBeKept_ERR_113");
    // The parameters follow linearly.
    const VyrCrvLimits before = curves_[i]->GetLimits(), after = made->GetLimits();
    // Compares the full ranges, since the image is made from the whole curve and not from its
    // trimmed part. If 0 to 10 becomes 0 to 25, a limit at 4 moves to 10.
    const double scale = (after.GetHigh().GetParam() - after.GetLow().GetParam()) /
                         (before.GetHigh().GetParam() - before.GetLow().GetParam());
    const auto convert = [&](const VyrCrvParam& param) {
      return VyrCrvParam(after.GetLow().GetParam() + scale * (param.GetParam() - before.GetLow().GetParam()), made);
    };
    results_.Append(made);
    resultLimits_.emplace_back(convert(limits_[i - 1].GetLow()), convert(limits_[i - 1].GetHigh()));
  }
  // Set only after the last image, so a failure following SetTargetEnds leaves the flag false and
  // GetResult tries again.
  done_ = true;
  return 0;
}

void VyrIPGMFrFSimilarCurve::GetResult(VyrListPtr<VyrPCurve>& curves, VyrListPtr<VyrCrvLimits>& limits) {
  if (!done_) Run();
  curves.Append(results_);
  // Appends to what the lists already hold. Each call allocates new limits but passes on the same
  // curves.
  for (const VyrCrvLimits& range : resultLimits_) limits.Append(new VyrCrvLimits(range));
}

VyrIPGMFrFSimilarCurve* VyrPGMCreateFrFSimilarCurve(const VyrListPtr<VyrPCurve>& curves,
                                                    const VyrListPtr<VyrCrvLimits>& limits,
                                                    const VyrRawCollint& orientations, int option) {
  // Must come before the construction, which reads the factory from the first curve.
  if (curves.Size() == 0 || !curves[1]) return VyrKronull(), nullptr;
  return new VyrIPGMFrFSimilarCurve(curves, limits, orientations, option);
}
