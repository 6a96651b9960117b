#pragma once
#include <vector>

#include "VyrGeoView.h"
#include "VyrSurSurBranch.h"
#include "VyrTouchGrowth.h"

// The curve from a touch of two surfaces along which they are parallel across it, as far as they stay within the
// resolution.
class VyrContactValley {
public:
  // The tracer is that of the contact.
  VyrContactValley(const VyrGeoView& a, const VyrGeoView& b, const VyrTracer& tracer, double resolution)
      : a_(a), b_(b), tracer_(tracer), resolution_(resolution) {}

  // The touch may lie a little beside it, where the growth tells less. False where the surfaces tell no single way.
  bool Trace(const VyrTraceNode& touch, const VyrTouchGrowth& there);
  // Farther than by rounding.
  bool PenetratesAt(const VyrTraceNode& node) const;
  // Leaves out both ends along which the surfaces penetrate each other.
  void EndWherePenetrating();

  VyrSurSurBranch curve;
  VyrTouchGrowth growth;  // where it passes the touch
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
};
