#pragma once
#include <cmath>

// The place between two others where a function that has different signs there is zero: regula falsi that halves the
// weight of an end which stays.
template <class Function>
double FindZeroBetween(const Function& f, double a, double atA, double b, double atB) {
  for (int i = 0; i < 60 && std::abs(b - a) > 1e-14 * (1 + std::abs(a)); ++i) {
    const double c = (a * atB - b * atA) / (atB - atA), atC = f(c);
    if (atC == 0) return c;
    if ((atC < 0) == (atB < 0)) {
      atA /= 2;
    } else {
      a = b, atA = atB;
    }
    b = c, atB = atC;
  }
  return b;
}
