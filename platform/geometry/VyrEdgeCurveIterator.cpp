/*
 * Walks the curves of an edge curve by a position that counts from 1 and hands out those that pass
 * both filters.
 */
#include "VyrEdgeCurveIterator.h"

#include "VyrEdgeCurve.h"
#include "VyrPCurve.h"

void VyrEdgeCurveIterator::Set(VyrEdgeCurve* curve) {
  curve_ = curve;
  Reset();
}

bool VyrEdgeCurveIterator::Passes(const VyrCurve* curve) const {
  if (targetType_ && !curve->IsATypeOf(targetType_)) return false;
  const auto* pcurve = surface_ ? dynamic_cast<const VyrPCurve*>(curve) : nullptr;
  return !surface_ || (pcurve && pcurve->GetSurface() == surface_);
}

VyrCurve* VyrEdgeCurveIterator::Next(short* orientation) {
  // The position is the number of curves already looked at, rejected ones included, so a later
  // call never tests them again.
  while (curve_ && position_ < curve_->GetNbCurves()) {
    VyrCurve* const curve = curve_->GetCurve(++position_);
    if (!Passes(curve)) continue;
    if (orientation) *orientation = curve_->GetOrientation(curve);
    return curve;
  }
  return nullptr;
}

int VyrEdgeCurveIterator::GetNbCurves() const {
  int count = 0;
  // Counts with its own index, so a walk under way keeps its place.
  for (int i = 1; curve_ && i <= curve_->GetNbCurves(); ++i) count += Passes(curve_->GetCurve(i));
  return count;
}
