#pragma once
#include "VyrLaw.h"

// Constant steps; a constant law is one value from minus to plus VyrMathInfinite.
class VyrPiecewiseConstantLaw : public VyrLaw {
public:
  VYR_META_CLASS(VyrPiecewiseConstantLaw, VyrLaw)
  // Two or more rising parameters; the value given with one holds up to the next, so the last one says nothing.
  VyrPiecewiseConstantLaw(VyrGeoFactory* factory, int count, const double* parameters, const double* values);
  static constexpr int kTypeId = 0x12000002;
  int GetTypeId() const override { return kTypeId; }
  VyrLaw* Copy(VyrGeoFactory* factory) const override;
  VyrLaw* CopyPart(VyrGeoFactory* factory, double from, double to) const override;

private:
  using VyrLaw::VyrLaw;
};
