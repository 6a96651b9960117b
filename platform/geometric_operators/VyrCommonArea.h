#pragma once
#include <optional>

#include "VyrSurSurEquations.h"

// Tells whether two surfaces that lie within the resolution of each other at a place are one around it.
class VyrCommonArea {
public:
  // The size is that of the smaller surface.
  VyrCommonArea(const VyrGeoView& a, const VyrGeoView& b, double size, double resolution)
      : a_(a), b_(b), size_(size), resolution_(resolution), meeting_(a, b) {}

  // Across a good part of them.
  bool HoldsAt(const VyrTraceNode& at) const;
  bool HoldsAround(const VyrTraceNode& at, double radius) const;

private:
  // In resolutions: so far off surfaces that only touch or cross are apart.
  static constexpr double kTelling = 50;

  std::optional<double> MeasureBeside(const VyrTraceNode& at, double u, double v, double* x) const;
  bool IsTogetherAround(const VyrTraceNode& at, double radius) const;
  bool IsExactAround(const VyrTraceNode& at, double distance) const;
  bool IsClearOfLimits(const double* x) const;
  bool PartsFarther(const VyrTraceNode& at) const;
  bool MayPart(const VyrTraceNode& at, double radius) const;
  std::optional<bool> CompareAround(const VyrTraceNode& at, double distance) const;

  const VyrGeoView &a_, &b_;
  double size_, resolution_;
  VyrMeetingEquations meeting_;
};
