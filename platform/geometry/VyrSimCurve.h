#pragma once
#include "VyrEdgeCurve.h"

// Edge curve over one curve, or over several that run through the same places at the same time. It takes further curves
// at any time; edges and points on it keep it and their parameters.
class VyrSimCurve : public VyrEdgeCurve {
public:
  VYR_META_CLASS(VyrSimCurve, VyrEdgeCurve)
  // Range of each curve, and 1 or -1 for its sense against the first one.
  VyrSimCurve(VyrGeoFactory* factory, const VyrListPtrVyrCurve& curves, const std::vector<VyrCrvLimits>& limits,
              const std::vector<short>& orientations);
  // The same over the whole curves where their ends tell which places belong together; null for others.
  static VyrSimCurve* CreateFromEnds(VyrGeoFactory* factory, const VyrListPtrVyrCurve& curves);
  // Some of the curves of another edge curve, over the same range: its ends belong together here as they do there. Null
  // when one of the curves does not reach as far.
  static VyrSimCurve* CreateFromTied(const VyrEdgeCurve& other, const VyrListPtrVyrCurve& curves);
  static constexpr int kTypeId = 0x3430004;
  int GetTypeId() const override { return kTypeId; }

  // The curve's present limits answer to those of the edge curve, backwards with orientation -1. The gap is measured.
  void AddCurve(VyrCurve* curve, double gap = 0.0, short orientation = 1);

private:
  using VyrEdgeCurve::VyrEdgeCurve;
  VyrEdgeCurve* CreateEmpty(VyrGeoFactory* factory) const override;
};
