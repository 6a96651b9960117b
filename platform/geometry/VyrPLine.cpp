/*
 * Evaluates a straight line in the parameter plane of a surface, finds how far it can be
 * prolonged, and gives its exact shape in space where there is one. Place and speed follow from
 * start_, end_ and length_ alone, so growing the line changes no stored data and parameters below
 * 0 or above length_ are as valid as those between. Its widest range is recomputed from the
 * surface limits on each request. A shape in space exists on a plane or along a constant U or V.
 */
#include "VyrPLine.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

#include "VyrAs.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation2D.h"
#include "VyrPlane.h"
#include "VyrTolerance.h"

namespace {

// Cuts a range of the line start + ratio * step to where one coordinate stays between two bounds.
void CutRange(double start, double step, double lowBound, double highBound, double& low, double& high) {
  // A falling coordinate swaps the two ratios, hence the minimum and maximum. With start 2, step
  // -0.5 and bounds 0 and 10 they are 4 and -16, so the range is cut to -16 to 4. The step must
  // not be zero.
  const double a = (lowBound - start) / step, b = (highBound - start) / step;
  low = std::max(low, std::min(a, b));
  high = std::min(high, std::max(a, b));
}

// The edge between two halves that were joined over a gap may lean over the seam of its surface, which goes on behind
// that.
bool RunsAlongSeam(const VyrSurface& surface, int direction, double lean, const std::array<double, 2>& ends,
                   const std::array<double, 2>& bounds) {
  constexpr double kWidestGap = 20, kSteepest = 0.01;  // in resolutions; against the seam
  const double period = surface.GetPeriod(direction), precision = surface.GetTolerance().GetRelativePrecision();
  // Only a surface that spans its whole period has a seam at its bounds, and only a nearly
  // parallel line can run along it. Both ends must then lie near the same bound.
  if (period == 0 || bounds[1] - bounds[0] < (1 - precision) * period || std::abs(lean) > kSteepest) return false;
  const double room = kWidestGap * surface.GetTolerance().GetResolution();
  return std::ranges::any_of(
      bounds, [&](double seam) { return std::abs(ends[0] - seam) < room && std::abs(ends[1] - seam) < room; });
}

}  // namespace

// The two places must differ, because length_ is the divisor in every evaluation.
VyrPLine::VyrPLine(VyrGeoFactory* factory, VyrSurface* surface, const VyrSurParam& start, const VyrSurParam& end)
    : VyrPCurve(factory, surface),
      start_(start.GetU(), start.GetV()),
      end_(end.GetU(), end.GetV()),
      length_(start.DistanceTo(end)) {
  high_ = length_;
}

void VyrPLine::EvalUVAt(double t, int order, VyrPCrvEvalLocal& result) const {
  const double ratio = t / length_;
  // At ratio 0 and 1 std::lerp returns the given ends exactly, so an end on a seam stays on it.
  result.uv = {std::lerp(start_.GetX(), end_.GetX(), ratio), std::lerp(start_.GetY(), end_.GetY(), ratio)};
  if (order > 0) {
    result.d1 = {(end_.GetX() - start_.GetX()) / length_, (end_.GetY() - start_.GetY()) / length_};
  }
  if (order > 1) result.d2 = {};
  if (order > 2) result.d3 = {};
}

void VyrPLine::GetMaxRange(double& low, double& high) const {
  double lowU, lowV, highU, highV;
  GetSurface()->GetLimits().GetExtremities(lowU, lowV, highU, highV);
  // The range starts practically endless, and each direction then cuts it. For a constant U, V
  // running from 0 to 2 over length 2 and V limits -1 and 5, the result is -1 to 5.
  high = 2 * GetTolerance().GetInfinite();
  low = -high;
  // A line along a border does not leave over it, whatever rounding has made of its direction.
  const double precision = GetTolerance().GetRelativePrecision();
  const auto cut = [&](int direction, double from, double to, double lowBound, double highBound) {
    // A coordinate that does not change sets no limit, and its step would be a divisor near zero.
    if (std::abs(to - from) <= precision * (1 + std::abs(from))) return;
    if (RunsAlongSeam(*GetSurface(), direction, (to - from) / length_, {from, to}, {lowBound, highBound})) return;
    CutRange(from, (to - from) / length_, lowBound, highBound, low, high);
  };
  cut(1, start_.GetX(), end_.GetX(), lowU, highU);
  cut(2, start_.GetY(), end_.GetY(), lowV, highV);
}

void VyrPLine::Grow(double& low, double& high) {
  double widestLow, widestHigh;
  GetMaxRange(widestLow, widestHigh);
  // The wish is only trimmed to what the surface allows; the line itself needs no new shape.
  low = std::max(low, widestLow);
  high = std::min(high, widestHigh);
}

VyrSurLimits VyrPLine::GetPieceBox(double low, double high) const {
  // The ends span the whole rectangle, as both coordinates run evenly between them.
  VyrPCrvEvalLocal a, b;
  EvalUVAt(low, 0, a);
  EvalUVAt(high, 0, b);
  return {{a.uv.GetX(), a.uv.GetY(), GetSurface()}, {b.uv.GetX(), b.uv.GetY(), GetSurface()}};
}

bool VyrPLine::IsStraight() const {
  // The basic surface is asked because the plane may lie beneath another surface.
  return VyrAs<VyrPlane>(GetSurface()->GetBasicSurface()) != nullptr;
}

// The surface knows the shape of its iso-parametric lines; place and speed come from the curve, so that parameters
// agree.
VyrMathCurve* VyrPLine::GetMathCurve(VyrCrvLimits* limits, int* sameOrientation) const {
  const VyrIsoParameter kind = GetIsoParameter();
  // Elsewhere a slanting line has no simple shape in space. The early returns leave limits and
  // sameOrientation as they were.
  if (kind == VyrIsoNone && !IsStraight()) return nullptr;
  VyrCrvEvalLocal start;
  // Parameter 0 is the anchor even when the present limits begin elsewhere, so the shape does not
  // depend on how the line is trimmed.
  EvalAt(0, 1, start);
  std::unique_ptr<VyrMathCurve> shape;
  if (IsStraight()) {
    shape = std::make_unique<VyrMathLine>(start.point, start.d1);
  } else {
    const std::unique_ptr<VyrMathCurve> iso(GetSurface()->CreateIsoCurve(GetStart(), kind));
    if (!iso) return nullptr;
    shape.reset(PlaceShape(*iso, start.point, start.d1));
  }
  if (limits && limits->GetState() != 0) *limits = GetLimits();
  if (sameOrientation) *sameOrientation = 1;
  return shape.release();
}

VyrPCurve* VyrPLine::CreateMapped(VyrGeoFactory* factory, VyrSurface* target, const VyrMathTransformation2D& map,
                                  double& paramScale) const {
  const VyrMathPoint2D start = map * start_, end = map * end_;
  const VyrSurParam from(start.GetX(), start.GetY(), target), to(end.GetX(), end.GetY(), target);
  // An affine map keeps lines straight, so no map is refused here. If U doubles, a line from (0,
  // 0) to (3, 0) grows from length 3 to 6; the scale is 2 and parameter 1.5 becomes 3.
  paramScale = from.DistanceTo(to) / length_;
  return new VyrPLine(factory, target, from, to);
}
