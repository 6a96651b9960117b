/*
 * Works on tables of partial derivatives at one place: VyrDivide divides a vector function by a
 * number function, and VyrEvalNormalField finds the unit normal of a surface with its derivatives.
 * Both go up order by order, as each result needs the lower ones. The normal field reads surface
 * derivatives one order above its own, so its order can be at most 3.
 */
#include "VyrSurfaceJets.h"

#include <cmath>

#include "VyrTolerance.h"

namespace {

constexpr double kBinomials[5][5] = {{1}, {1, 1}, {1, 2, 1}, {1, 3, 3, 1}, {1, 4, 6, 4, 1}};

// Calls term(a, b, factor) for the terms of the product rule at (i, j): factor * f(a, b) * g(i - a, j - b).
template <class Term>
void ForEachTerm(int i, int j, Term term) {
  for (int b = 0; b <= j; ++b) {
    for (int a = 0; a <= i; ++a) term(a, b, kBinomials[i][a] * kBinomials[j][b]);
  }
}

template <class Place>
void ForEachOrder(int order, Place place) {
  for (int n = 0; n <= order; ++n) {
    for (int j = 0; j <= n; ++j) place(n - j, j);
  }
}

// An order that the compiler knows leaves no loops: rational surfaces are divided at each place.
template <int kOrder>
void Divide(VyrSurDerivatives& numerator, const VyrNumberDerivatives& denominator) {
  const double inverse = 1 / denominator(0, 0);
#pragma GCC unroll 5
  for (int n = 0; n <= kOrder; ++n) {
#pragma GCC unroll 5
    for (int j = 0; j <= n; ++j) {
      // The quotient replaces the numerator in place, so the lower entries read below are already
      // divided. Values 6 and 2 with first derivatives 5 and 1 give 3, then (5 - 1 * 3) / 2 = 1.
      const int i = n - j;
      VyrMathVector rest = numerator(i, j);
#pragma GCC unroll 5
      for (int b = 0; b <= j; ++b) {
#pragma GCC unroll 5
        // Leaves out a = b = 0, the term with the unknown itself.
        for (int a = b == 0 ? 1 : 0; a <= i; ++a) {
          rest -= numerator(i - a, j - b) * (kBinomials[i][a] * kBinomials[j][b] * denominator(a, b));
        }
      }
      numerator(i, j) = rest * inverse;
    }
  }
}

}  // namespace

void VyrDivide(int order, VyrSurDerivatives& numerator, const VyrNumberDerivatives& denominator) {
  static constexpr decltype(&Divide<0>) kDivide[] = {&Divide<0>, &Divide<1>, &Divide<2>, &Divide<3>, &Divide<4>};
  // The order must be from 0 to 4, and denominator(0, 0) must not be zero.
  kDivide[order](numerator, denominator);
}

bool VyrEvalNormalField(int order, const VyrSurDerivatives& surface, VyrSurDerivatives& normal) {
  const double longest = std::max(surface(1, 0).SquareNorm(), surface(0, 1).SquareNorm());
  VyrNumberDerivatives length;
  bool isRegular = true;
  ForEachOrder(order, [&](int i, int j) {
    VyrMathVector product;
    ForEachTerm(i, j, [&](int a, int b, double factor) {
      product += (surface(a + 1, b) ^ surface(i - a, j - b + 1)) * factor;
    });
    normal(i, j) = product;
    if (i + j == 0) {
      const double small = VyrGetDefaultTolerance().GetSmallLength();
      isRegular = product.SquareNorm() > small * small * longest;
      length(0, 0) = product.Norm();
      return;
    }
    // From the product rule for length * length = normal * normal.
    double square = 0;
    ForEachTerm(i, j, [&](int a, int b, double factor) {
      square += factor * (normal(a, b) * normal(i - a, j - b));
      // The first and last terms hold the unknown length(i, j), each times length(0, 0), hence the
      // division by twice that. A normal (3, 4, 0) with derivative (1, 0, 0) gives 6 / (2 * 5) =
      // 0.6.
      if (a + b > 0 && a + b < i + j) square -= factor * length(a, b) * length(i - a, j - b);
    });
    length(i, j) = square / (2 * length(0, 0));
  });
  // Where the normal vanishes, the lengths are of no use and `normal` keeps the undivided
  // products.
  if (isRegular) VyrDivide(order, normal, length);
  return isRegular;
}
