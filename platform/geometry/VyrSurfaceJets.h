#pragma once
#include "VyrSurface.h"

// Derivatives of a number over the parameter plane, counted like those of a surface.
class VyrNumberDerivatives {
public:
  double& operator()(int i, int j) { return values_[(i + j) * (i + j + 1) / 2 + j]; }
  double operator()(int i, int j) const { return values_[(i + j) * (i + j + 1) / 2 + j]; }

private:
  double values_[(VyrSurDerivatives::kMaxOrder + 1) * (VyrSurDerivatives::kMaxOrder + 2) / 2];
};

// Derivatives of a quotient, in place of those of the numerator.
void VyrDivide(int order, VyrSurDerivatives& numerator, const VyrNumberDerivatives& denominator);

// Derivatives of the unit normal, from those of the surface up to order + 1. False where du x dv vanishes.
bool VyrEvalNormalField(int order, const VyrSurDerivatives& surface, VyrSurDerivatives& normal);
