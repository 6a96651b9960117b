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
      for (int k = 0; k < 16; ++k) poles.push_back(getPole(x + k % 4 * side / 3, y + k / 4 * side / 3));
      VyrNurbsSurface* const patch = factory.CreateNurbsSurface(3, {0, side}, {4, 4}, 3, {0, side}, {4, 4}, poles);
      sheets.Append(MakeSurfaceBody(factory, patch));
    }
  }
  return sheets;
}
