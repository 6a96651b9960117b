#pragma once
#include "VyrGeoToTopOperator.h"

// Makes a vertex at a point.
class VyrTopVertex : public VyrGeoToTopOperator {
public:
  VYR_META_CLASS(VyrTopVertex, VyrGeoToTopOperator)
  int Run() override = 0;
  // Null before the run.
  virtual VyrVertex* GetVertex() const = 0;

protected:
  using VyrGeoToTopOperator::VyrGeoToTopOperator;
};
