/*
 * Computes the poles of small polynomial surfaces from a height formula and turns each surface
 * into a sheet with MakeSurfaceBody. Poles on a border depend only on where that border lies,
 * which is why neighbouring pieces meet.
 */
#include "WavySheets.h"

#include <cmath>

#include "TestBodies.h"
#include "VyrGeoFactory.h"
#include "VyrNurbsSurface.h"

VyrListPtrVyrBody MakeWavySheets(VyrGeoFactory& factory, int n, double side, double gap) {
  const auto getPole = [](double x, double y) { return VyrMathPoint(x, y, 2 * std::sin(x / 25) * std::cos(y / 30)); };
  VyrListPtrVyrBody sheets;
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      const double x = i * (side + gap), y = j * (side + gap);
      std::vector<VyrMathPoint> poles;
      // Four by four poles, x running fastest: k = 7 stands at x + side, y + side / 3. Without a
      // gap the next patch computes the same border poles, up to rounding.
      for (int k = 0; k < 16; ++k) poles.push_back(getPole(x + k % 4 * side / 3, y + k / 4 * side / 3));
      VyrNurbsSurface* const patch = factory.CreateNurbsSurface(3, {0, side}, {4, 4}, 3, {0, side}, {4, 4}, poles);
      sheets.Append(MakeSurfaceBody(factory, patch));
    }
  }
  return sheets;
}

VyrBody* MakePartOfDome(VyrGeoFactory& factory, double length, double width, const VyrMathPoint& from,
                        const VyrMathPoint& to) {
  // The poles of its polynomial.
  const auto getHeight = [](double slope, double size, double a, double b) {
    // With a = b this is the height itself, slope * a * (1 - a / size), zero at 0 and at size;
    // with both ends of a range it gives the middle pole.
    return slope * (0.5 * (a + b) - a * b / size);
  };
  const double x[] = {from.GetX(), to.GetX()}, y[] = {from.GetY(), to.GetY()};
  std::vector<VyrMathPoint> poles;
  for (const auto& [c, d] : {std::pair(y[0], y[0]), {y[0], y[1]}, {y[1], y[1]}}) {
    for (const auto& [a, b] : {std::pair(x[0], x[0]), {x[0], x[1]}, {x[1], x[1]}}) {
      poles.emplace_back(0.5 * (a + b), 0.5 * (c + d),
                         getHeight(0.16165, length, a, b) + getHeight(0.15557, width, c, d));
    }
  }
  return MakeSurfaceBody(factory, factory.CreateNurbsSurface(2, {0, 1}, {3, 3}, 2, {0, 1}, {3, 3}, poles));
}
