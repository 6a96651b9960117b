/*
 * Gives access to the contacts and definition curves of a fillet, and finds which of its
 * parameters, held constant, draws the rolling circle.
 */
#include "VyrFilletSurface.h"

#include <cstdlib>
#include <memory>

#include "VyrCloneManager.h"
#include "VyrMathCircle.h"
#include "VyrTolerance.h"

VyrPCurve* VyrFilletSurface::GetPCurveOnSupport(int side) const {
  return side == 0 || side == 1 ? data_.contacts[side] : nullptr;
}

void VyrFilletSurface::GetDefinitionCurves(int& count, VyrCurve**& curves) const {
  count = data_.curves.Size();
  curves = nullptr;
  if (!count) return;
  // Memory from std::malloc goes back through std::free, not delete[]. An empty list gives null
  // and no array.
  curves = static_cast<VyrCurve**>(std::malloc(count * sizeof(VyrCurve*)));
  std::copy(data_.curves.begin(), data_.curves.end(), curves);
}

// The only direction whose line is a circle of the fillet's radius.
VyrIsoParameter VyrFilletSurface::GetIsoParameter() const {
  VyrIsoParameter found = VyrIsoUnknown;
  for (const VyrIsoParameter kind : {VyrIsoU, VyrIsoV}) {
    const std::unique_ptr<VyrMathCurve> line(shape_->CreateIsoCurve(GetDefaultParam(), kind));
    if (!line || !line->IsATypeOf(VyrMathCircle::kTypeId)) continue;
    const double radius = static_cast<const VyrMathCircle&>(*line).GetRadius();
    if (std::abs(radius - data_.radius) > GetTolerance().GetLengthTolerance()) continue;
    // If both directions fit, as at the equator of a sphere of that radius, neither can be told to
    // be the rolling one.
    if (found != VyrIsoUnknown) return VyrIsoUnknown;
    found = kind;
  }
  return found;
}
