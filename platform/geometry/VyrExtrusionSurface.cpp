/*
 * Evaluates a surface whose points are the profile at U plus V times a direction, and answers
 * searches, boxes and comparisons from that form. Since V enters only linearly, most questions
 * come down to the profile, which the base class evaluates, plus a height along the direction. The
 * box around the profile is cached and made anew after a change.
 */
#include "VyrExtrusionSurface.h"

#include "VyrCurve.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrMathTransformation2D.h"
#include "VyrSurfaceSearch.h"
#include "VyrTolerance.h"

VyrExtrusionSurface::VyrExtrusionSurface(VyrGeoFactory* factory, VyrCurve* profile, const VyrMathDirection& direction,
                                         const VyrSurLimits& domain)
    : VyrSweptSurface(factory, profile, 1), direction_(direction) {
  SetDomain(domain);
}

void VyrExtrusionSurface::EvalAt(double u, double v, int order, VyrSurDerivatives& result) const {
  VyrMathVector d[VyrSurDerivatives::kMaxOrder + 1];
  EvalProfile(u, order, d);
  // The reset leaves zeros for the mixed derivatives and for those of second and higher order in
  // V, which this form does not have.
  result = VyrSurDerivatives();
  for (int i = 0; i <= order; ++i) result(i, 0) = d[i];
  result(0, 0) += direction_ * v;
  if (order > 0) result(0, 1) = direction_;
}

const VyrMathBox& VyrExtrusionSurface::GetProfileBox() const {
  if (boxMadeAt_ != GetLastChange()) {
    double lowU, lowV, highU, highV;
    GetMaxLimits().GetExtremities(lowU, lowV, highU, highV);
    profileBox_.SetEmpty();
    AddProfileTo(profileBox_, lowU, highU);
    boxMadeAt_ = GetLastChange();
  }
  return profileBox_;
}

// The height of the point leaves only a short range of V, which may else be as long as the model.
int VyrExtrusionSurface::GetParam(const VyrMathPoint& point, VyrSurParam& param) const {
  double lowU, lowV, highU, highV;
  GetMaxLimits().GetExtremities(lowU, lowV, highU, highV);
  VyrMathPoint corners[8];
  if (!GetProfileBox().GetExtremities(corners)) return 0;
  // Both start at the opposite end of V, so the corners pull them apart. With V from 0 to 100,
  // corner heights from 0 to 4 and a point at height 30, the search runs from 26 to 30.
  double least = highV, greatest = lowV;
  for (const VyrMathPoint& corner : corners) {
    const double height = (point - corner) * direction_;
    least = std::min(least, height);
    greatest = std::max(greatest, height);
  }
  VyrSurLimits near;
  // A point beyond an end leaves a range of no length at that end: heights 126 to 130 both become
  // 100.
  near.SetExtremities(lowU, std::clamp(least, lowV, highV), highU, std::clamp(greatest, lowV, highV), this);
  return FindNearest(near, point, param);
}

VyrMathCurve* VyrExtrusionSurface::CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const {
  return kind == VyrIsoU ? new VyrMathLine(EvalProfilePoint(at.GetU()), direction_) : nullptr;
}

VyrSurLimits VyrExtrusionSurface::Grow(const VyrSurLimits& wanted) {
  double lowU, lowV, highU, highV;
  wanted.GetExtremities(lowU, lowV, highU, highV);
  GrowProfile(lowU, highU);
  const double infinite = GetTolerance().GetInfinite();
  VyrSurLimits reached;
  reached.SetExtremities(lowU, std::max(lowV, -infinite), highU, std::min(highV, infinite), this);
  return reached;
}

void VyrExtrusionSurface::AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const {
  double lowU, lowV, highU, highV;
  piece.GetExtremities(lowU, lowV, highU, highV);
  VyrMathBox profile;
  AddProfileTo(profile, lowU, highU);
  VyrMathPoint low, high;
  if (!profile.GetExtremities(low, high)) return;
  // The profile's box at both ends is enough, as the sweep between them is straight and a box is
  // convex.
  for (const double v : {lowV, highV}) box.AddInside(VyrMathBox(low + direction_ * v, high + direction_ * v));
}

bool VyrExtrusionSurface::IsSameShape(const VyrSurface& surface, const VyrMathTransformation& move,
                                      VyrMathTransformation2D* paramMap) const {
  if (surface.GetTypeId() != GetTypeId() || !move.IsSimilitude()) return false;
  const auto& other = static_cast<const VyrExtrusionSurface&>(surface);
  const VyrMathVector along = move * direction_;
  // Both sides grow with the scale of the move, so the test depends on the angle alone. Opposite
  // directions pass too.
  if ((along ^ other.direction_).Norm() > GetTolerance().GetAngularEpsilon() * along.Norm()) return false;
  const double middle = GetMaxLimits().GetParam(0.5, 0.5).GetU();
  // Under a scaling move the profile's parameter may stay, as an angle does, or grow with the
  // scale, as a length does; both are tried.
  for (const double factor : {1.0, along.Norm()}) {
    // The profiles may lie at different heights.
    const VyrMathVector gap = move * EvalProfilePoint(middle) - other.EvalProfilePoint(factor * middle);
    const double height = gap * other.direction_;
    const VyrMathTransformation down(VyrMath3x3Matrix(), other.direction_ * -height);
    if (!IsSameProfile(other, down * move, factor)) continue;
    // The V factor carries scale and sense: with scale 2, opposite directions and height 5, V = 3
    // here is 5 - 6 = -1 there.
    const double matrix[4] = {factor, 0, 0, along * other.direction_};
    if (paramMap) *paramMap = VyrMathTransformation2D(matrix, {0, height});
    return true;
  }
  return false;
}
