/*
 * Keeps a rectangle of the parameter plane as four plain numbers and combines it with others by
 * minima and maxima. A low above its high, or a NaN, makes it empty, so the operations on two
 * rectangles ask IsEmpty as well as comparing sides. The surface pointer is only carried along
 * into the parameters handed out.
 */
#include "VyrSurLimits.h"

#include <algorithm>
#include <cmath>

#include "VyrMathConstants.h"

VyrSurLimits::VyrSurLimits(const VyrSurParam& low, const VyrSurParam& high, int verification) {
  SetExtremities(low.GetU(), low.GetV(), high.GetU(), high.GetV(), low.GetReference());
  // Without the verification, reversed corners stay as they are and the rectangle counts as empty.
  if (verification != 1) return;
  if (lowU_ > highU_) std::swap(lowU_, highU_);
  if (lowV_ > highV_) std::swap(lowV_, highV_);
}

void VyrSurLimits::SetExtremities(double lowU, double lowV, double highU, double highV, const VyrSurface* surface) {
  lowU_ = lowU, lowV_ = lowV, highU_ = highU, highV_ = highV;
  if (surface) surface_ = surface;
}

VyrSurParam VyrSurLimits::GetParam(double ratioU, double ratioV) const {
  return {std::lerp(lowU_, highU_, ratioU), std::lerp(lowV_, highV_, ratioV), surface_};
}

int VyrSurLimits::GetState() const {
  if (IsEmpty()) return 1;
  const double farthest = std::max({-lowU_, -lowV_, highU_, highV_});
  return farthest >= VyrMathInfinite ? 2 : 0;
}

// Far apart, so that no margin makes it a rectangle again.
void VyrSurLimits::SetEmpty() {
  lowU_ = lowV_ = VyrMathInfinite;
  highU_ = highV_ = -VyrMathInfinite;
}

void VyrSurLimits::AddInside(const VyrSurLimits& other) {
  if (other.IsEmpty()) return;
  // The sides of an empty rectangle must not take part: low 5 and high 3 joined with [7, 8] would
  // give [5, 8].
  if (IsEmpty()) {
    *this = other;
    return;
  }
  lowU_ = std::min(lowU_, other.lowU_);
  lowV_ = std::min(lowV_, other.lowV_);
  highU_ = std::max(highU_, other.highU_);
  highV_ = std::max(highV_, other.highV_);
}

bool VyrSurLimits::SetToIntersection(const VyrSurLimits& other) {
  lowU_ = std::max(lowU_, other.lowU_);
  lowV_ = std::max(lowV_, other.lowV_);
  highU_ = std::min(highU_, other.highU_);
  highV_ = std::min(highV_, other.highV_);
  // std::max and std::min pass over a NaN in their second argument, so the other rectangle is
  // asked by itself.
  if (IsEmpty() || other.IsEmpty()) SetEmpty();
  return !IsEmpty();
}

bool VyrSurLimits::IsContaining(const VyrSurParam& param, double tolerance) const {
  return IsContaining(VyrSurLimits(param, param), tolerance);
}

bool VyrSurLimits::IsContaining(const VyrSurLimits& other, double tolerance) const {
  // With a tolerance of -1, [0, 10] contains [1, 9] but not [0, 9].
  return !IsEmpty() && !other.IsEmpty() && other.lowU_ >= lowU_ - tolerance && other.highU_ <= highU_ + tolerance &&
         other.lowV_ >= lowV_ - tolerance && other.highV_ <= highV_ + tolerance;
}

bool VyrSurLimits::IsIntersecting(const VyrSurLimits& other, double tolerance) const {
  return !IsEmpty() && !other.IsEmpty() && other.lowU_ <= highU_ + tolerance && other.highU_ >= lowU_ - tolerance &&
         other.lowV_ <= highV_ + tolerance && other.highV_ >= lowV_ - tolerance;
}
