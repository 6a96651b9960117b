#include "VyrOffsetSurface.h"

#include <cmath>

#include "VyrErrors.h"
#include "VyrMathBox.h"
#include "VyrMathTransformation.h"
#include "VyrMathTransformation2D.h"
#include "VyrSurfaceJets.h"
#include "VyrTolerance.h"

VyrOffsetSurface::VyrOffsetSurface(VyrGeoFactory* factory, VyrSurface* reference, double offset)
    : VyrSurface(factory), reference_(reference), offset_(offset) {
  AddUse(reference);
  SetDomain(reference->GetMaxLimits());
  SetLimits(reference->GetLimits());
}

void VyrOffsetSurface::EvalAt(double u, double v, int order, VyrSurDerivatives& result) const {
  VyrSurDerivatives normal;
  reference_->EvalAt(u, v, order + 1, result);
  if (!VyrEvalNormalField(order, result, normal)) {
    // At a pole the point follows the limit normal; its derivatives are those of a place just beside it.
    VyrMathVector limit;
    if (!reference_->EvalNormal({u, v}, limit)) throw VyrKroInputError("SurfaceInNoNormal");
    const VyrMathVector point = result(0, 0) + limit * offset_;
    const VyrSurParam middle = GetMaxLimits().GetParam(0.5, 0.5);
    const double step = GetTolerance().GetThreshold();
    reference_->EvalAt(std::lerp(u, middle.GetU(), step), std::lerp(v, middle.GetV(), step), order + 1, result);
    if (!VyrEvalNormalField(order, result, normal)) throw VyrKroInputError("SurfaceInNoNormal");
    for (int n = 0; n <= order; ++n) {
      for (int j = 0; j <= n; ++j) result(n - j, j) += normal(n - j, j) * offset_;
    }
    result(0, 0) = point;
    return;
  }
  for (int n = 0; n <= order; ++n) {
    for (int j = 0; j <= n; ++j) result(n - j, j) += normal(n - j, j) * offset_;
  }
}

void VyrOffsetSurface::GetBreaks(int direction, double low, double high, std::vector<double>& breaks) const {
  reference_->GetBreaks(direction, low, high, breaks);
}

void VyrOffsetSurface::GetChildren(VyrListPtrVyrGeometry& children, int) const { children.Append(reference_); }

VyrSurLimits VyrOffsetSurface::Grow(const VyrSurLimits& wanted) {
  reference_->Extend(wanted);
  VyrSurLimits reached = reference_->GetMaxLimits();
  reached.SetToIntersection(wanted);
  return reached;
}

void VyrOffsetSurface::AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const {
  VyrMathBox reference;
  if (!reference_->GetBoundingBox(reference, &piece)) return;
  reference.Inflate(std::abs(offset_));
  box.AddInside(reference);
}

bool VyrOffsetSurface::IsSameShape(const VyrSurface& surface, const VyrMathTransformation& move,
                                   VyrMathTransformation2D* paramMap) const {
  if (surface.GetTypeId() != GetTypeId() || !move.IsSimilitude()) return false;
  const auto& other = static_cast<const VyrOffsetSurface&>(surface);
  VyrMathTransformation2D map;
  if (!reference_->IsSameSurface(other.reference_, &move, &map)) return false;
  // The other normal may point the other way.
  const VyrSurParam middle = GetDefaultParam();
  const VyrMathPoint2D image = map * VyrMathPoint2D(middle.GetU(), middle.GetV());
  const VyrMathPoint moved = move * EvalPoint(middle), its = other.EvalPoint({image.GetX(), image.GetY()});
  if (!(moved.DistanceTo(its) <= GetTolerance().GetLengthTolerance())) return false;
  if (paramMap) *paramMap = map;
  return true;
}
