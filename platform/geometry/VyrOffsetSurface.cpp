/*
 * Evaluates a surface whose points lie at a signed distance along the normal of a reference
 * surface, in the same parameters. Evaluation asks the reference for one derivative order more
 * than wanted, then adds the scaled derivatives of its normal field. Where that field does not
 * exist, a second path takes the reference's limit normal and borrows the derivatives from a
 * nearby parameter. Breaks, growth, boxes and comparison are also derived from the reference,
 * which is entered as used and listed as a child.
 */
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

namespace {

// Moves derivatives of the reference surface, known up to order + 1. False where it has no normal.
bool Move(double offset, int order, VyrSurDerivatives& result) {
  // Returns before adding anything, so on failure EvalPole still finds the reference's point and
  // first derivatives in the result.
  VyrSurDerivatives normal;
  if (!VyrEvalNormalField(order, result, normal)) return false;
  for (int n = 0; n <= order; ++n) {
    for (int j = 0; j <= n; ++j) result(n - j, j) += normal(n - j, j) * offset;
  }
  return true;
}

}  // namespace

VyrSurParam VyrOffsetSurface::GetPlaceBeside(double u, double v) const {
  const VyrSurParam middle = GetMaxLimits().GetParam(0.5, 0.5);
  const double step = GetTolerance().GetAngularTolerance();
  return {std::lerp(u, middle.GetU(), step), std::lerp(v, middle.GetV(), step)};
}

// That of the reference surface, turned over where the offset reaches past its centre of curvature.
bool VyrOffsetSurface::EvalNormal(const VyrSurParam& at, VyrMathVector& normal) const {
  VyrMathVector reference, du, dv;
  if (!reference_->EvalNormal(at, reference)) return false;
  // Taken beside the place, since at a pole one derivative vanishes and the product has no
  // direction. On a cylinder of radius 5 with outward normal, offset -8 scales the product by 1 -
  // 8/5 = -0.6 and the normal turns; on a sphere both directions reverse, 0.36, and it stays.
  EvalFirstDerivatives(GetPlaceBeside(at.GetU(), at.GetV()), du, dv);
  normal = (du ^ dv) * reference < 0 ? -reference : reference;
  return true;
}

const VyrSurface* VyrOffsetSurface::GetOrigin(const VyrSurface* surface, double& offset) {
  offset = 0;
  while (surface->IsATypeOf(kTypeId)) {
    const auto* const moved = static_cast<const VyrOffsetSurface*>(surface);
    offset += moved->offset_;
    surface = moved->reference_;
  }
  return surface;
}

void VyrOffsetSurface::EvalAt(double u, double v, int order, VyrSurDerivatives& result) const {
  if (order >= VyrSurDerivatives::kMaxOrder) throw VyrKroInputError("SurfaceInOrderOfDerivative");
  // The normal is built from first derivatives, so its own derivatives need one order more. Each
  // offset stacked on another uses up one more order.
  reference_->EvalAt(u, v, order + 1, result);
  if (!Move(offset_, order, result)) EvalPole(u, v, order, result);
}

// The point follows the limit normal of the reference surface, and stays where it is along the side that is the pole.
// The other derivatives are those of a place just beside it.
void VyrOffsetSurface::EvalPole(double u, double v, int order, VyrSurDerivatives& result) const {
  VyrMathVector normal;
  if (!reference_->EvalNormal({u, v}, normal)) throw VyrKroInputError("SurfaceInNoNormal");
  const VyrMathVector point = result(0, 0) + normal * offset_;
  // The shorter first derivative marks the side that shrinks to the pole. It must be read now, as
  // must the point, because the evaluation beside overwrites the result.
  const bool isAlongU = result(1, 0).SquareNorm() < result(0, 1).SquareNorm();
  if (order > 0) {
    const VyrSurParam beside = GetPlaceBeside(u, v);
    reference_->EvalAt(beside.GetU(), beside.GetV(), order + 1, result);
    if (!Move(offset_, order, result)) throw VyrKroInputError("SurfaceInNoNormal");
  }
  for (int i = 1; i <= order; ++i) (isAlongU ? result(i, 0) : result(0, i)) = VyrMathVector();
  result(0, 0) = point;
}

void VyrOffsetSurface::GetBreaks(int direction, double low, double high, std::vector<double>& breaks) const {
  reference_->GetBreaks(direction, low, high, breaks);
}

void VyrOffsetSurface::GetChildren(VyrListPtrVyrGeometry& children, int) const {
  children.Append(reference_);
}

VyrSurLimits VyrOffsetSurface::Grow(const VyrSurLimits& wanted) {
  reference_->Extend(wanted);
  VyrSurLimits reached = reference_->GetMaxLimits();
  // The reference may stop short or reach farther: wanted 0 to 10 with a reference from -5 to 8
  // gives 0 to 8.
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
  // The offsets are not compared directly, since scaling and an opposite normal change them; one
  // mapped point decides.
  const VyrMathPoint2D image = map * VyrMathPoint2D(middle.GetU(), middle.GetV());
  const VyrMathPoint moved = move * EvalPoint(middle), its = other.EvalPoint({image.GetX(), image.GetY()});
  if (!(moved.DistanceTo(its) <= GetTolerance().GetLengthTolerance())) return false;
  if (paramMap) *paramMap = map;
  return true;
}
