/*
 * Builds surfaces of many kinds for tests that go through them all, and offers some of the splines
 * on their own. The closed splines are built from Ring, a circle whose poles and weights are
 * reused for each row or turned about an axis. Poles are listed row by row with u running fastest,
 * and in each direction the multiplicities must add up to the number of poles plus the degree plus
 * 1.
 */
#include "SurfaceSamples.h"

#include <array>
#include <cmath>

#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrFilletSurface.h"
#include "VyrGeoFactory.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTorus.h"

namespace {

const VyrMathAxis kTilted(VyrMathPoint(30, -20, 10), VyrMathVector(1, 2, 0.5), VyrMathVector(-2, 1, 0.3),
                          VyrMathVector(0.2, -0.1, 1));

// Rises from the plane z = 0 and stays away from the tilted axis.
VyrCurve* MakeProfile(VyrGeoFactory& factory) {
  // Cubic with one inner knot: 4 + 1 + 4 = 9 is five poles plus the degree 3 plus 1.
  return factory.CreateNurbsCurve(3, {0, 30, 60}, {4, 1, 4},
                                  {{50, 0, 0}, {62, 5, 10}, {50, 12, 25}, {70, 10, 40}, {60, 0, 55}});
}

}  // namespace

namespace {

// A full circle in the plane z = height round the point (x, 0), as a rational curve of four arcs.
struct Ring {
  VyrRawColldouble knots, weights;
  // Two arcs share the pole at their joint, hence the double inner knots.
  VyrRawCollint multiplicities{3, 2, 2, 2, 3};
  std::vector<VyrMathPoint> poles;

  Ring(double x, double radius, double height) {
    // Points of the circle alternate with corners of the square round it, and the first point
    // comes again at the end to close the curve.
    const double corners[9][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}};
    for (int i = 0; i < 9; ++i) {
      poles.push_back({x + radius * corners[i][0], radius * corners[i][1], height});
      // A quarter circle needs the cosine of 45 degrees as the weight of its middle pole, and
      // these are the odd entries.
      weights.Append(i % 2 ? VyrINVSQRT2 : 1);
    }
    // The knots are arc lengths: a radius of 20 gives about 0, 31.4, 62.8, 94.2 and 125.7.
    for (int i = 0; i < 5; ++i) knots.Append(VyrPIBY2 * radius * i);
  }
};

// Wider at the top, closed in u.
VyrSurface* MakeRationalTube(VyrGeoFactory& factory) {
  Ring low(0, 20, 0), high(5, 26, 50);
  // Two rows of nine poles, the lower ring first. Only the knots of the lower ring are used, so u
  // is a length at the bottom, while the upper ring is 26 / 20 = 1.3 times as long for the same
  // range.
  low.poles.insert(low.poles.end(), high.poles.begin(), high.poles.end());
  low.weights.Append(high.weights);
  return factory.CreateNurbsSurface(2, low.knots, low.multiplicities, 1, {0, 50}, {2, 2}, low.poles, &low.weights);
}

// Closed both ways.
VyrSurface* MakeRevolvedRing(VyrGeoFactory& factory) {
  const Ring ring(50, 8, 3);
  VyrCurve* profile = factory.CreateNurbsCurve(2, ring.knots, ring.multiplicities, ring.poles, &ring.weights);
  return factory.CreateRevolutionSurface(profile, VyrMathAxis(VyrMathO, {1, 0, 0}, {0, 0, -1}, {0, 1, 0.3}), 0, Vyr2PI);
}

}  // namespace

std::vector<SurfaceSample> MakeSurfaceSamples(VyrGeoFactory& factory) {
  // The torus takes its second range from -1 to turn - 1, which is a full turn that does not begin
  // at 0.
  const double turn = Vyr2PI;
  return {{"plane", factory.CreatePlane(VyrMathPlane(VyrMathPoint(1, 2, 3), VyrMathVector(1, 1, 2)))},
          {"cylinder", factory.CreateCylinder(kTilted, 12, 0, turn, -20, 50)},
          {"open cylinder", factory.CreateCylinder(kTilted, 12, 3, 5, -20, 50)},
          {"cone", factory.CreateCone(kTilted, 15, 0.4, 0, turn, -20, 50)},
          {"sphere", factory.CreateSphere(kTilted, 25)},
          {"torus", factory.CreateTorus(kTilted, 40, 11, 0, turn, -1, turn - 1)},
          {"nurbs", MakeWavySurface(factory)},
          {"rational nurbs", MakeRationalOctant(factory, 30)},
          {"closed nurbs", MakeRationalTube(factory)},
          {"revolution of a closed curve", MakeRevolvedRing(factory)},
          {"offset", factory.CreateOffsetSurface(MakeWavySurface(factory), 3)},
          {"offset of a revolution",
           factory.CreateOffsetSurface(
               factory.CreateRevolutionSurface(factory.CreateLine(VyrMathPoint(20, 0, 0), VyrMathPoint(22, 15, 30)),
                                               VyrMathAxis(), 0, 2),
               2)},
          {"extrusion", factory.CreateExtrusionSurface(MakeProfile(factory), VyrMathVector(0.2, 1, 0.1), -10, 40)},
          {"revolution", factory.CreateRevolutionSurface(MakeProfile(factory), kTilted, 0, turn)},
          {"open revolution", factory.CreateRevolutionSurface(MakeProfile(factory), kTilted, 0.5, 2)},
          {"fillet", factory.CreateFilletSurface(factory.CreateCylinder(kTilted, 12, 3, 5, -20, 50), {})}};
}

VyrNurbsSurface* MakeWavySurface(VyrGeoFactory& factory, int spans, double size, double height) {
  VyrRawColldouble knots;
  VyrRawCollint multiplicities;
  for (int i = 0; i <= spans; ++i) {
    knots.Append(size * i / spans);
    multiplicities.Append(i == 0 || i == spans ? 4 : 1);
  }
  // Poles at the means of three knots reproduce u and v exactly.
  const int count = spans + 3;
  const auto place = [&](int i) {
    double sum = 0;
    // The clamp stands for the repeated knots at the ends. Four spans over a size of 40 put the
    // poles at 0, 3.33, 10, 20, 30, 36.67 and 40.
    for (int k = i - 2; k <= i; ++k) sum += std::min(std::max(k, 0), spans);
    return size * sum / (3 * spans);
  };
  std::vector<VyrMathPoint> poles;
  for (int j = 0; j < count; ++j) {
    for (int i = 0; i < count; ++i) {
      const double u = place(i), v = place(j);
      // One full wave along u and half a wave along v. These are heights of poles, so the surface
      // itself stays within them.
      poles.push_back({u, v, height * std::sin(Vyr2PI * u / size) * std::cos(VyrPI * v / size)});
    }
  }
  return factory.CreateNurbsSurface(3, knots, multiplicities, 3, knots, multiplicities, poles);
}

VyrNurbsSurface* MakeTurnedSpline(VyrGeoFactory& factory, const VyrMathAxis& axis,
                                  const std::vector<std::pair<double, double>>& meridian) {
  // Two pairs of radius and height make a straight side of degree 1. A longer meridian is a chain
  // of quadratic arcs in which the odd entries are middle poles, so it needs an odd number of
  // pairs.
  const bool isStraight = meridian.size() == 2;
  // With radius 1 the knots in u run from 0 to 2 pi, whatever the radii of the meridian are.
  const Ring ring(0, 1, 0);
  VyrRawColldouble knots, weights;
  VyrRawCollint multiplicities;
  std::vector<VyrMathPoint> poles;
  for (std::size_t j = 0; j < meridian.size(); ++j) {
    for (std::size_t i = 0; i < ring.poles.size(); ++i) {
      // A radius of 0 draws the whole row together into one point on the axis.
      const VyrMathPoint place = VyrMathO + (ring.poles[i] - VyrMathO) * meridian[j].first;
      poles.push_back(axis.FromFrame(place.GetX(), place.GetY(), meridian[j].second));
      // The weights of both directions multiply, so a pole that is a middle one both ways gets
      // 0.5. The list of weights counts from 1, the poles from 0.
      weights.Append(ring.weights[static_cast<int>(i) + 1] * (!isStraight && j % 2 ? VyrINVSQRT2 : 1));
    }
    // A middle pole has no knot of its own. Five pairs give the knots 0, 20, 40 with the
    // multiplicities 3, 2, 3.
    if (!isStraight && j % 2) continue;
    const bool isEnd = j == 0 || j + 1 == meridian.size();
    knots.Append(10.0 * static_cast<double>(j));
    multiplicities.Append(isStraight ? 2 : isEnd ? 3 : 2);
  }
  return factory.CreateNurbsSurface(2, ring.knots, ring.multiplicities, isStraight ? 1 : 2, knots, multiplicities,
                                    poles, &weights);
}

VyrNurbsSurface* MakeRationalOctant(VyrGeoFactory& factory, double radius) {
  const double r = radius, s = VyrINVSQRT2;
  const VyrRawColldouble knots{0, VyrPIBY2 * r}, weights{1, s, 1, s, 0.5, s, 1, s, 1};
  const VyrRawCollint multiplicities{3, 3};
  // The last row is the same point three times, so this side of the patch has no length.
  const std::vector<VyrMathPoint> poles{{r, 0, 0}, {r, r, 0}, {0, r, 0}, {r, 0, r}, {r, r, r},
                                        {0, r, r}, {0, 0, r}, {0, 0, r}, {0, 0, r}};
  return factory.CreateNurbsSurface(2, knots, multiplicities, 2, knots, multiplicities, poles, &weights);
}

VyrNurbsSurface* MakeBonnetPanel(VyrGeoFactory& factory, double length, double width, const VyrMathPoint& from,
                                 const VyrMathPoint& to) {
  const auto getHeights = [](double a, double b, double whole) {
    // The outer values lie on the parabola 0.12 * t * (1 - t / whole), and the middle one is the
    // pole that reproduces it between a and b. From 0 to 100 of 100 they are 0, 6, 0, which gives
    // the height 3 halfway. Panels with the same length, width and base height are therefore
    // pieces of one surface and meet without a gap.
    return std::array{0.12 * a * (1 - a / whole), 0.06 * (a + b - 2 * a * b / whole), 0.12 * b * (1 - b / whole)};
  };
  const auto alongX = getHeights(from.GetX(), to.GetX(), length), alongY = getHeights(from.GetY(), to.GetY(), width);
  std::vector<VyrMathPoint> poles;
  for (const int j : {0, 1, 2}) {
    for (const int i : {0, 1, 2}) {
      poles.emplace_back(std::lerp(from.GetX(), to.GetX(), i / 2.0), std::lerp(from.GetY(), to.GetY(), j / 2.0),
                         from.GetZ() + alongX[i] + alongY[j]);
    }
  }
  return factory.CreateNurbsSurface(2, {0, 1}, {3, 3}, 2, {0, 1}, {3, 3}, poles);
}
