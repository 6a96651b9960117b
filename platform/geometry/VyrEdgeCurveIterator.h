#pragma once
#include "VyrForward.h"

// Filtered walk over the curves of an edge curve, in their order: elementary curves, each once. One iterator serves
// many edge curves.
class VyrEdgeCurveIterator {
public:
  explicit VyrEdgeCurveIterator(VyrEdgeCurve* curve = nullptr, VyrSurface* surface = nullptr, int targetType = 0)
      : curve_(curve), surface_(surface), targetType_(targetType) {}

  // Starts at the beginning and keeps the filters.
  void Set(VyrEdgeCurve* curve);
  void Reset() { position_ = 0; }
  // Only curves of that kind; 0 for all.
  void SetTargetType(int typeId) { targetType_ = typeId; }

  // Null at the end. The orientation is 1 or -1 against the edge curve.
  VyrCurve* Next(short* orientation = nullptr);
  // Curves that pass the filters.
  int GetNbCurves() const;

private:
  bool Passes(const VyrCurve* curve) const;

  VyrEdgeCurve* curve_;
  VyrSurface* surface_;
  int targetType_;
  int position_ = 0;
};
