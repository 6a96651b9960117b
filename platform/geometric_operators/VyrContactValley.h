#pragma once
#include <vector>

#include "VyrGeoView.h"
#include "VyrSurSurBranch.h"
#include "VyrTouchGrowth.h"

// The curve from a touch of two surfaces along which they are parallel across it, as far as they stay within the
// resolution.
class VyrContactValley {
public:
  // The growth is that at the touch, the tracer that of the contact.
  VyrContactValley(const VyrGeoView& a, const VyrGeoView& b, const VyrTracer& tracer, double resolution,
                   const VyrTouchGrowth& growth)
      : a_(a), b_(b), tracer_(tracer), resolution_(resolution), growth_(growth) {}

  // False where the surfaces tell no single way.
  bool Trace(const VyrTraceNode& at);
  // Farther than by rounding.
  bool PenetratesAt(const VyrTraceNode& node) const;
  // Leaves out both ends along which the surfaces penetrate each other.
  void EndWherePenetrating();

  VyrSurSurBranch curve;
  // From the touch: how far it is to where they part (0 when they never do), and how far they are as good as one.
  double parting = 0, together = 0;
  bool penetrates = false, isLevel = false;

private:
  // Positive where it grows on both sides of the valley.
  double GetGap(const VyrTraceNode& node) const;
  std::vector<double> SampleGaps() const;
  void EndWherePenetrating(std::vector<VyrTraceNode>& nodes) const;

  const VyrGeoView &a_, &b_;
  const VyrTracer& tracer_;
  double resolution_;
  VyrTouchGrowth growth_;
};
