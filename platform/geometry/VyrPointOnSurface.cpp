/*
 * Places a point by a surface and its parameter there. Only that very surface gets an answer;
 * nothing is converted for others.
 */
#include "VyrPointOnSurface.h"

#include "VyrSurface.h"

VyrPointOnSurface::VyrPointOnSurface(VyrGeoFactory* factory, VyrSurface* surface, const VyrSurParam& at)
    : VyrPoint(factory), surface_(surface), param_(at.GetU(), at.GetV(), surface) {
  AddUse(surface_);
}

VyrMathPoint VyrPointOnSurface::GetMathPoint() const {
  return surface_->EvalPoint(param_);
}

bool VyrPointOnSurface::GetSurParamOn(const VyrSurface* surface, VyrSurParam& param) const {
  if (surface != surface_) return false;
  param = param_;
  return true;
}

void VyrPointOnSurface::GetChildren(VyrListPtrVyrGeometry& children, int) const {
  children.Append(surface_);
}
