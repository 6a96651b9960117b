#pragma once
#include <cmath>

#include "VyrCurve.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrTolerance.h"

// What makers and setters of geometry ask of their input before they make or change anything.

// A number, and short of what stands for infinity.
inline bool VyrIsFinite(double value) {
  return std::abs(value) < VyrMathInfinite;
}
inline bool VyrIsFinite(const VyrMathVector& vector) {
  return VyrIsFinite(vector.GetX()) && VyrIsFinite(vector.GetY()) && VyrIsFinite(vector.GetZ());
}
inline bool VyrIsFinite(const VyrMathPoint& point) {
  return VyrIsFinite(point - VyrMathO);
}
inline bool VyrIsFinite(const VyrMathAxis& axis) {
  return VyrIsFinite(axis.GetOrigin()) && VyrIsFinite(axis.GetSecondDirection());  // made from the other two
}
inline bool VyrIsFinite(const VyrMathPlane& plane) {
  return VyrIsFinite(plane.GetOrigin()) && VyrIsFinite(plane.GetSecondDirection());
}

// A gap or a tolerance that may be 0.
inline bool VyrIsDistance(double value) {
  return value >= 0 && VyrIsFinite(value);
}

// Alive in that factory. Nothing may come to rest on another object: that one would be freed beneath it.
inline bool VyrIsIn(const VyrGeoFactory* factory, const VyrGeometry* object) {
  return object && object->GetFactory() == factory;
}

// The curve is defined at the parameter, or ends within the resolution of it. An edge curve is where its reference
// curve is.
inline bool VyrIsDefinedAt(const VyrCurve& given, const VyrCrvParam& at) {
  const VyrCurve& curve = *given.GetParamOwner();
  return curve.GetLimits().IsContaining(at) ||
         curve.GetMaxLimits().IsContaining(at, curve.GetTolerance().GetResolution());
}
