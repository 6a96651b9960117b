#pragma once
#include "VyrGeoToTopOperator.h"

// Makes a wire along curves that follow one another.
class VyrTopWire : public VyrGeoToTopOperator {
public:
  VYR_META_CLASS(VyrTopWire, VyrGeoToTopOperator)
  int Run() override = 0;
  // The run fails when the ends of the wire do not meet.
  virtual void ForceWireClosure() = 0;
  // Takes the curves as far as they go, whatever their limits.
  virtual void MakeWireInfinite() = 0;
  // Null before the run.
  virtual VyrWire* GetWire() const = 0;

protected:
  using VyrGeoToTopOperator::VyrGeoToTopOperator;
};
