/*
 * Checks surface intersection against an independent count. ZeroLines samples one surface on a
 * grid, evaluates a signed function of the other surface at each point and follows the changes of
 * sign. The operation is then stepped with BeginningCurve and NextCurve, and Measure sums the
 * length of each curve and keeps the widest gap between its two sides. Number and total length
 * have to agree with the grid. The shapes come from seeded generators, so the order of the random
 * draws decides what is tested.
 */
#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <set>

#include "FactoryGuard.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrExtrusionSurface.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrRevolutionSurface.h"
#include "VyrSphere.h"
#include "VyrTorus.h"
#include "VyrTransfoManager.h"
#include "VyrUnitedSets.h"

namespace {

constexpr double kSize = 100;

// A height over [0, size]², with u and v the coordinates x and y.
VyrNurbsSurface* MakeHeights(VyrGeoFactory& factory, int spans, double roughness, std::mt19937& random) {
  VyrRawColldouble knots;
  VyrRawCollint multiplicities;
  // The end knots are fourfold so that a cubic reaches its outer poles. The multiplicities add up
  // to spans + 7, which is the spans + 3 poles of one direction plus the degree plus one.
  for (int i = 0; i <= spans; ++i) {
    knots.Append(kSize * i / spans);
    multiplicities.Append(i == 0 || i == spans ? 4 : 1);
  }
  // A pole belongs at the mean of three successive knots, clamped to the ends; this makes x equal
  // to u and y equal to v, which the callers rely on when they evaluate at (x, y). With two spans
  // the places are 0, 16.7, 50, 83.3 and 100. Evenly spaced poles would distort the parameters
  // there.
  const auto place = [&](int i) {
    double sum = 0;
    for (int k = i - 2; k <= i; ++k) sum += std::min(std::max(k, 0), spans);
    return kSize * sum / (3 * spans);
  };
  std::uniform_real_distribution<double> height(-roughness, roughness);
  std::vector<VyrMathPoint> poles;
  for (int j = 0; j < spans + 3; ++j) {
    for (int i = 0; i < spans + 3; ++i) poles.push_back({place(i), place(j), height(random)});
  }
  return factory.CreateNurbsSurface(3, knots, multiplicities, 3, knots, multiplicities, poles);
}

// Zero lines of a function on a surface, found on a fine grid: their number and length. Where the function has no value
// (VyrMathInfinite) they end.
struct ZeroLines {
  int count = 0;
  double length = 0;

  ZeroLines(const VyrSurface& surface, const std::function<double(const VyrMathPoint&)>& value, int cells) {
    const int side = cells + 1;
    double low[2], high[2];
    surface.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    std::vector<VyrMathPoint> points(side * side);
    std::vector<double> values(side * side);
    for (int j = 0; j < side; ++j) {
      for (int i = 0; i < side; ++i) {
        const VyrSurParam at(std::lerp(low[0], high[0], double(i) / cells),
                             std::lerp(low[1], high[1], double(j) / cells));
        points[j * side + i] = surface.EvalPoint(at);
        values[j * side + i] = value(points[j * side + i]);
      }
    }
    // In a direction with a period the last column of cells borders on the first one, so a line
    // that crosses the seam must be counted once and not twice.
    const bool isRound[2] = {surface.GetPeriod(1) > 0, surface.GetPeriod(2) > 0};
    // Cells that the lines run through hang together over the sides that they cross.
    VyrUnitedSets together(cells * cells);
    std::set<int> crossed;
    for (int j = 0; j < cells; ++j) {
      for (int i = 0; i < cells; ++i) {
        // The corners go round the cell, so side k runs from corner k to the next: 0 is the side
        // towards j - 1, 1 towards i + 1, 2 towards j + 1 and 3 towards i - 1. The neighbours
        // below depend on this order.
        const int corners[4] = {j * side + i, j * side + i + 1, (j + 1) * side + i + 1, (j + 1) * side + i};
        if (std::any_of(corners, corners + 4, [&](int corner) { return values[corner] >= VyrMathInfinite; })) continue;
        std::vector<VyrMathPoint> places;
        for (int k = 0; k < 4; ++k) {
          const int start = corners[k], end = corners[(k + 1) % 4];
          const double from = values[start], to = values[end];
          // Zero counts as positive. So a value of exactly zero gives no double crossing, and
          // where the signs differ the divisor of the next step can't be zero.
          if ((from < 0) == (to < 0)) continue;
          // Linear interpolation along the side: values of -1 and 3 put the crossing at -1 / -4, a
          // quarter of the way.
          places.push_back(points[start] + (points[end] - points[start]) * (from / (from - to)));
          int beside[2] = {i + (k == 1) - (k == 3), j + (k == 2) - (k == 0)};
          for (int n = 0; n < 2; ++n) {
            if (isRound[n]) beside[n] = (beside[n] + cells) % cells;
          }
          if (std::min(beside[0], beside[1]) < 0 || std::max(beside[0], beside[1]) >= cells) continue;
          together.Unite(j * cells + i, beside[1] * cells + beside[0]);
        }
        // Cells without a crossing stay out of the set. A neighbour that was united above but
        // skipped for an infinite corner therefore adds no line of its own.
        if (!places.empty()) crossed.insert(j * cells + i);
        // Going once round a cell, the sign changes an even number of times, so the crossings pair
        // up. With four of them the first two and the last two are joined, which may differ from
        // the true course within that one cell.
        for (std::size_t k = 0; k + 1 < places.size(); k += 2) length += places[k].DistanceTo(places[k + 1]);
      }
    }
    std::set<int> lines;
    for (const int cell : crossed) lines.insert(together.Find(cell));
    count = static_cast<int>(lines.size());
  }
};

// Length of a new curve on both surfaces, and how far its two sides are apart at most.
double Measure(VyrEdgeCurve& curve, const VyrSurface* a, const VyrSurface* b, double& gap) {
  constexpr int kSteps = 400;
  VyrPCurve *const onA = curve.GetPCurve(a), *const onB = curve.GetPCurve(b);
  VyrMathPoint last;
  double length = 0;
  for (int i = 0; i <= kSteps; ++i) {
    VyrCrvParam t;
    t.SetParam(double(i) / kSteps, curve.GetLimits());
    const VyrMathPoint at = onA->EvalPoint(curve.ConvertParam(t, onA));
    gap = std::max(gap, at.DistanceTo(onB->EvalPoint(curve.ConvertParam(t, onB))));
    if (i > 0) length += at.DistanceTo(last);
    last = at;
  }
  return length;
}

class RandomIntersection : public FactoryTest {};

TEST_F(RandomIntersection, EveryBranchOfRoughSurfacesIsFoundOnce) {
  constexpr int kPairs = 20;
  for (int seed = 0; seed < kPairs; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    VyrSurface* const a = Keep(MakeHeights(*factory_, 1 + seed % 7, 10, random));
    VyrSurface* const b = Keep(MakeHeights(*factory_, 1 + seed % 3, 3, random));
    // This works as both surfaces span the same square and a has x and y as its parameters: the
    // foot of a point of b is found without a projection.
    const auto getHeight = [a](const VyrMathPoint& p) {
      return p.GetZ() - a->EvalPoint(VyrSurParam(p.GetX(), p.GetY())).GetZ();
    };
    // The grid has cells of 0.4 by 0.4. Its lines are chords as well, hence the tolerance of half
    // a percent on the length.
    const ZeroLines expected(*b, getHeight, 250);
    VyrIntersectionSurSurGen operation(factory_, nullptr, a, b);
    double length = 0, gap = 0;
    operation.BeginningCurve();
    while (operation.NextCurve()) length += Measure(*Keep(operation.GetEdgeCurve()), a, b, gap);
    EXPECT_EQ(operation.GetNumberOfCurves(), expected.count);
    EXPECT_NEAR(length, expected.length, 0.005 * expected.length);
    EXPECT_LT(gap, factory_->GetResolution() / 10);
  }
}

// ---- Every kind of surface with every other one

enum Kind { kPlane, kCylinder, kCone, kSphere, kTorus, kExtrusion, kRevolution, kHeights, kKinds };

// A surface about a middle point, and a function that changes its sign there; it is infinite where the surface has no
// part that the point could lie beside.
struct Shape {
  VyrSurface* surface;
  VyrMathPoint middle;
  // It describes the surface as it was made. After a transformation it no longer fits, so the test
  // moves the small shape and asks the large one for its value.
  std::function<double(const VyrMathPoint&)> value;
};

// A random height over [-half, half] along one direction, with the place along it as its parameter.
VyrNurbsCurve* MakeProfile(VyrGeoFactory& factory, const VyrMathVector& along, const VyrMathVector& up, double half,
                           double mean, std::mt19937& random) {
  std::uniform_real_distribution<double> height(0.5 * mean, 1.5 * mean);
  std::vector<VyrMathPoint> poles;
  // These ratios are the means of three successive knots, which makes the parameter equal to the
  // place along the direction. As all heights lie between half and one and a half times the mean,
  // the curve stays clear of zero, and a surface turned from it doesn't reach its axis.
  for (const double ratio : {-1.0, -2.0 / 3, 0.0, 2.0 / 3, 1.0}) {
    poles.push_back(VyrMathO + (along * (ratio * half) + up * height(random)));
  }
  return factory.CreateNurbsCurve(3, {-half, 0, half}, {4, 1, 4}, poles);
}

Shape MakeShape(VyrGeoFactory& factory, Kind kind, double size, std::mt19937& random) {
  const VyrMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const VyrMathAxis axis;
  const double half = 3 * size, far = 8 * size;
  const auto turned = [](double low, double high, const std::function<double(double)>& radius) {
    // The copy matters: the function is called long after this scope has ended, and the copied
    // capture holds the radius function itself, not the reference.
    return [=](const VyrMathPoint& p) {
      const bool isBeside = p.GetZ() >= low && p.GetZ() <= high;
      return isBeside ? std::hypot(p.GetX(), p.GetY()) - radius(p.GetZ()) : VyrMathInfinite;
    };
  };
  switch (kind) {
    case kPlane:
      return {factory.CreatePlane(VyrMathPlane()), {}, [](const VyrMathPoint& p) { return p.GetZ(); }};
    case kCylinder:
      return {factory.CreateCylinder(axis, size, 0, Vyr2PI, -far, far), {}, turned(-far, far, [=](double) {
                return size;
              })};
    case kCone:  // at 45 degrees, from its tip
      // The limits are lengths along the ruling, so the factor of root two turns them into heights
      // from -size to far. The radius at a height is size + height, which is zero at the tip.
      return {factory.CreateCone(axis, size, VyrPIBY4, 0, Vyr2PI, -size * std::sqrt(2.0), far * std::sqrt(2.0)),
              {},
              turned(-size, far, [=](double height) { return size + height; })};
    case kSphere:
      return {factory.CreateSphere(axis, size), {}, [=](const VyrMathPoint& p) { return p.DistanceTo({}) - size; }};
    case kTorus:
      return {factory.CreateTorus(axis, size, size / 3, 0, Vyr2PI, 0, Vyr2PI), {}, [=](const VyrMathPoint& p) {
                return std::hypot(std::hypot(p.GetX(), p.GetY()) - size, p.GetZ()) - size / 3;
              }};
    case kExtrusion: {
      const VyrNurbsCurve* const profile = MakeProfile(factory, x, y, half, size, random);
      return {factory.CreateExtrusionSurface(const_cast<VyrNurbsCurve*>(profile), z, -half, half),
              {},
              [=](const VyrMathPoint& p) {
                if (std::max(std::abs(p.GetX()), std::abs(p.GetZ())) > half) return VyrMathInfinite;
                return p.GetY() - profile->EvalPoint({p.GetX(), profile}).GetY();
              }};
    }
    case kRevolution: {
      VyrNurbsCurve* const profile = MakeProfile(factory, z, x, half, size, random);
      return {factory.CreateRevolutionSurface(profile, axis, 0, Vyr2PI), {}, turned(-half, half, [=](double height) {
                return profile->EvalPoint({height, profile}).GetX();
              })};
    }
    default: {
      // Here size sets the roughness alone. The sheet is 100 wide even as the small shape, and so
      // its middle is (50, 50, 0) and not the origin.
      VyrSurface* const heights = MakeHeights(factory, 3, size, random);
      return {heights, {kSize / 2, kSize / 2, 0}, [=](const VyrMathPoint& p) {
                if (std::min(p.GetX(), p.GetY()) < 0 || std::max(p.GetX(), p.GetY()) > kSize) return VyrMathInfinite;
                return p.GetZ() - heights->EvalPoint(VyrSurParam(p.GetX(), p.GetY())).GetZ();
              }};
    }
  }
}

// The smaller surface of each pair lies anywhere across the larger one.
TEST_F(RandomIntersection, AllPairsOfKindsMeetWhereTheirShapesTell) {
  std::mt19937 random(5);
  std::uniform_real_distribution<double> unit(-1, 1);
  const auto makeVector = [&] { return VyrMathVector(unit(random), unit(random), unit(random)); };
  constexpr double kLarge = 20, kSmall = 6;
  for (int first = kPlane; first < kKinds; ++first) {
    // A plane comes up only as the first surface, which leaves out plane with plane: 35 pairs,
    // each run twice.
    for (int second = std::max(first, int(kCylinder)); second < kKinds; ++second) {
      for (int run = 0; run < 2; ++run) {
        SCOPED_TRACE(testing::Message() << first << " and " << second << ", " << run);
        const Shape large = MakeShape(*factory_, Kind(first), kLarge, random);
        const Shape small = MakeShape(*factory_, Kind(second), kSmall, random);
        const VyrMathTransformation turn(4 * unit(random), VyrMathLine(small.middle, makeVector()));
        // The turn keeps the small middle in place, then the shift carries it to within 20 of the
        // large middle in each coordinate.
        const VyrMathVector shift = large.middle - small.middle + makeVector() * kLarge;
        VyrTransfoManager manager({turn.GetMatrix(), turn.GetVector() + shift}, factory_);
        manager.Add(Keep(small.surface));
        manager.Run();
        auto* const moved = static_cast<VyrSurface*>(Keep(manager.ReadImage(small.surface)));

        const ZeroLines expected(*moved, large.value, 300);
        VyrIntersectionSurSurGen operation(factory_, nullptr, Keep(large.surface), moved);
        double length = 0, gap = 0;
        operation.BeginningCurve();
        while (operation.NextCurve()) length += Measure(*Keep(operation.GetEdgeCurve()), large.surface, moved, gap);
        EXPECT_EQ(operation.GetNumberOfCurves(), expected.count);
        // The fixed half unit is for short cuts, where the chords of the grid are coarse: an
        // expected length of 10 may be off by 0.6, one of 200 by 2.5.
        EXPECT_NEAR(length, expected.length, 0.01 * expected.length + 0.5);
        EXPECT_LT(gap, factory_->GetResolution() / 10);
      }
    }
  }
}

}  // namespace
