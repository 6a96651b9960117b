#pragma once
#include "VyrEquations.h"
#include "VyrGeoView.h"

// The common point of three surfaces. The unknowns are u and v on each of them.
class VyrThreeSurfaces : public VyrEquations {
public:
  VyrThreeSurfaces(const VyrGeoView& a, const VyrGeoView& b, const VyrGeoView& c)
      : VyrEquations(6, 6), views_{&a, &b, &c} {}
  bool Eval(const double* x, double* values, double* derivatives) const override;

private:
  const VyrGeoView* views_[3];
};
