#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "FactoryGuard.h"
#include "VyrContactValley.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrExtrusionSurface.h"
#include "VyrGeoFactory.h"
#include "VyrGeoViews.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrPNurbsCurve.h"
#include "VyrSurSurSearch.h"

namespace {

constexpr double kResolution = 0.001;

// A surface given by its derivatives; their greatest lengths are taken from a grid.
class FormulaView : public VyrGeoView {
public:
  using Formula = std::function<void(double u, double v, VyrGeoJet& jet)>;
  FormulaView(const VyrGeoRange& range, Formula formula, double periodU = 0, double periodV = 0)
      : VyrGeoView(2), formula_(std::move(formula)) {
    range_ = range;
    period_[0] = periodU;
    period_[1] = periodV;
  }
  void Eval(const double* at, int, VyrGeoJet& jet) const override { formula_(at[0], at[1], jet); }
  VyrGeoBounds GetBounds(const VyrGeoRange& range) const override {
    constexpr int kSteps = 4;
    VyrGeoBounds most;
    for (int i = 0; i <= kSteps; ++i) {
      for (int j = 0; j <= kSteps; ++j) {
        VyrGeoJet jet, beside;
        const double u = std::lerp(range.low[0], range.high[0], double(i) / kSteps);
        const double v = std::lerp(range.low[1], range.high[1], double(j) / kSteps);
        formula_(u, v, jet);
        for (int k = 0; k < 2; ++k) most.d[k] = std::max(most.d[k], 1.3 * jet.d[k].Norm());
        for (int k = 0; k < 3; ++k) most.dd[k] = std::max(most.dd[k], 1.3 * jet.dd[k].Norm());
        constexpr double kStep = 1e-4;
        formula_(u + kStep, v, beside);
        for (int k = 0; k < 3; ++k) {
          most.ddd[k] = std::max(most.ddd[k], 1.3 * (beside.dd[k] - jet.dd[k]).Norm() / kStep);
        }
        formula_(u, v + kStep, beside);
        most.ddd[3] = std::max(most.ddd[3], 1.3 * (beside.dd[2] - jet.dd[2]).Norm() / kStep);
      }
    }
    return most;
  }

private:
  Formula formula_;
};

using View = std::shared_ptr<const VyrGeoView>;

View MakePlane(const VyrMathPoint& origin, const VyrMathVector& first, const VyrMathVector& second, double half) {
  return std::make_shared<FormulaView>(VyrGeoRange{{-half, -half}, {half, half}},
                                       [=](double u, double v, VyrGeoJet& jet) {
                                         jet = {origin + first * u + second * v, {first, second}, {}};
                                       });
}

// Turned about the z direction through a point: radius and height over v, with their derivatives.
View MakeTurned(const VyrMathPoint& origin, const VyrMathAxis& frame, double scale, double low, double high,
                double periodV, std::function<void(double v, double* radius, double* height)> meridian) {
  return std::make_shared<FormulaView>(
      VyrGeoRange{{0, low}, {Vyr2PI * scale, high}},
      [=](double u, double v, VyrGeoJet& jet) {
        double r[3], h[3];
        meridian(v, r, h);
        const double angle = u / scale;
        const VyrMathVector out =
            frame.GetFirstDirection() * std::cos(angle) + frame.GetSecondDirection() * std::sin(angle);
        const VyrMathVector along =
            frame.GetSecondDirection() * std::cos(angle) - frame.GetFirstDirection() * std::sin(angle);
        const VyrMathVector up = frame.GetThirdDirection();
        jet.point = origin + (out * r[0] + up * h[0]);
        jet.d[0] = along * (r[0] / scale);
        jet.d[1] = out * r[1] + up * h[1];
        jet.dd[0] = out * (-r[0] / (scale * scale));
        jet.dd[1] = along * (r[1] / scale);
        jet.dd[2] = out * r[2] + up * h[2];
      },
      Vyr2PI * scale, periodV);
}

View MakeCylinder(const VyrMathPoint& origin, const VyrMathVector& axis, double radius, double half) {
  return MakeTurned(origin, VyrMathAxis::FromNormal(origin, axis), radius, -half, half, 0,
                    [=](double v, double* r, double* h) {
                      r[0] = radius, r[1] = r[2] = 0;
                      h[0] = v, h[1] = 1, h[2] = 0;
                    });
}

View MakeTorus(const VyrMathPoint& origin, const VyrMathVector& axis, double major, double minor) {
  return MakeTurned(origin, VyrMathAxis::FromNormal(origin, axis), major, 0, Vyr2PI * minor, Vyr2PI * minor,
                    [=](double v, double* r, double* h) {
                      const double c = std::cos(v / minor), s = std::sin(v / minor);
                      r[0] = major + minor * c, r[1] = -s, r[2] = -c / minor;
                      h[0] = minor * s, h[1] = c, h[2] = -s / minor;
                    });
}

View MakeBowl(double bend, double half) {
  return std::make_shared<FormulaView>(VyrGeoRange{{-half, -half}, {half, half}},
                                       [=](double u, double v, VyrGeoJet& jet) {
                                         jet.point = {u, v, bend * (u * u + v * v)};
                                         jet.d[0] = {1, 0, 2 * bend * u}, jet.d[1] = {0, 1, 2 * bend * v};
                                         jet.dd[0] = jet.dd[2] = {0, 0, 2 * bend}, jet.dd[1] = {0, 0, 0};
                                       });
}

struct Found {
  int open = 0, closed = 0, touching = 0, contacts = 0;
  double length = 0, worst = 0;
};

Found Intersect(const View& a, const View& b) {
  VyrPieceTree treeA(a), treeB(b);
  VyrSurSurSearch search(treeA, treeB, kResolution);
  search.Run();
  EXPECT_FALSE(search.HasCommonArea());
  Found found;
  found.contacts = static_cast<int>(search.GetContacts().size());
  for (const VyrSurSurBranch& branch : search.GetBranches()) {
    ++(branch.touches ? found.touching : branch.closed ? found.closed : found.open);
    for (std::size_t i = 0; i < branch.nodes.size(); ++i) {
      const VyrTraceNode& node = branch.nodes[i];
      VyrGeoJet onA, onB;
      VyrEvalTurned(*a, node.x, 0, onA);
      VyrEvalTurned(*b, node.x + 2, 0, onB);
      found.worst = std::max({found.worst, onA.point.DistanceTo(onB.point), onA.point.DistanceTo(node.point)});
      if (i > 0) found.length += VyrGetSpanLength(branch.nodes[i - 1], node);
    }
  }
  return found;
}

struct Case {
  const char* name;
  View a, b;
  int open, closed, touching, contacts;
  double length;  // 0: not known
};

class BranchesOfSurfaces : public testing::TestWithParam<Case> {};

TEST_P(BranchesOfSurfaces, NumberAndLengthFollowFromTheShapes) {
  const Case& given = GetParam();
  const Found found = Intersect(given.a, given.b);
  EXPECT_EQ(found.open, given.open);
  EXPECT_EQ(found.closed, given.closed);
  EXPECT_EQ(found.touching, given.touching);
  EXPECT_EQ(found.contacts, given.contacts);
  EXPECT_LT(found.worst, kResolution / 10);
  if (given.length > 0) {
    EXPECT_NEAR(found.length, given.length, 0.001 * given.length);
  }
}

const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// The cylinder touches a tube of the torus all round, and crosses it in two curves that run through that circle.
TEST(Branches, RunIntoTheCurveOfContactThatTheyCross) {
  for (const double size : {1.0, 100.0}) {
    const View ring = MakeTorus({}, kZ, 10 * size, 5 * size), rod = MakeCylinder({10 * size, 0, 0}, kY, 5 * size, size);
    VyrPieceTree treeA(ring), treeB(rod);
    VyrSurSurSearch search(treeA, treeB, kResolution);
    search.Run();
    int ends = 0;
    for (const VyrSurSurBranch& branch : search.GetBranches()) {
      for (const double height : {5 * size, -5 * size}) {
        if (branch.touches) continue;
        const VyrMathPoint node(10 * size, 0, height);
        ends += std::min(branch.nodes.front().point.DistanceTo(node), branch.nodes.back().point.DistanceTo(node)) <
                kResolution / 10;
      }
    }
    EXPECT_EQ(ends, 4) << size;
  }
}

// A strip whose border was laid along a surface keeps to it but for a trifle, which moves the place where they touch
// into the strip: what crosses the border there comes to it all the same.
TEST(Branches, CrossABorderThatLiesOnTheOtherSurface) {
  constexpr double kBend = 1e-3, kGap = 5e-6;
  for (const double aside : {0.001, 0.008, 0.05}) {
    const auto strip =
        std::make_shared<FormulaView>(VyrGeoRange{{-20, 0}, {20, 10}}, [aside](double u, double v, VyrGeoJet& jet) {
          jet = {{u, v, kBend * u * (v - aside) - kGap}, {{1, 0, kBend * (v - aside)}, {0, 1, kBend * u}}, {}};
          jet.dd[1] = VyrMathVector(0, 0, kBend);
        });
    VyrPieceTree a(MakePlane({}, {1, 0, 0}, {0, 1, 0}, 50)), b(strip);
    VyrSurSurSearch search(a, b, kResolution);
    search.Run();
    const auto crosses = [](const VyrSurSurBranch& branch) {
      const auto [low, high] = std::minmax(branch.nodes.front().x[3], branch.nodes.back().x[3]);
      return low == 0 && high == 10;
    };
    EXPECT_EQ(std::ranges::count_if(search.GetBranches(), crosses), 1) << aside;
  }
}

// So slight a trough seems parallel to the plane a way beside its bottom, too: where the search looks at pieces that
// end there, it comes to such a place. Only the bottom tells that the trough is level along it.
TEST(Branches, AreTracedAlongAValleyFromBesideIt) {
  constexpr double kBend = 1e-5, kAside = 0.3, kHalf = 50;
  const View plane = MakePlane({}, kX, kY, kHalf);
  const auto trough = std::make_shared<FormulaView>(
      VyrGeoRange{{-kHalf, -kHalf}, {kHalf, kHalf}}, [](double u, double v, VyrGeoJet& jet) {
        const double bend = kBend * (1 + v / (2 * kHalf)), change = kBend / (2 * kHalf);
        jet = {{u, v, bend * u * u}, {{1, 0, 2 * bend * u}, {0, 1, change * u * u}}, {}};
        jet.dd[0] = VyrMathVector(0, 0, 2 * bend);
        jet.dd[1] = VyrMathVector(0, 0, 2 * change * u);
      });
  const VyrContactEquations contact(*plane, *trough, kResolution, 2 * kHalf);
  const VyrTracer tracer(contact, VyrGetAxes({plane.get(), trough.get()}), kResolution, kHalf / 10);
  VyrTraceNode at;
  at.x[0] = at.x[2] = kAside;
  at.point = {kAside, 0, 0};
  VyrTouchGrowth growth;
  ASSERT_TRUE(VyrGetTouchGrowth(*plane, *trough, at.x, growth));
  VyrContactValley valley(*plane, *trough, tracer, kResolution);
  ASSERT_TRUE(valley.Trace(at, growth));
  EXPECT_NEAR(VyrGetLength(valley.curve.nodes), 2 * kHalf, kResolution);
  EXPECT_NEAR(valley.curve.nodes.front().point.GetX(), 0, kResolution);
  EXPECT_NEAR(valley.growth.curvature[1], 0, 1e-6 * kBend);
}

// It all but crosses a level plane along two lines.
View MakeSaddle(const VyrGeoRange& range, double bend, double gap, double place = 0) {
  return std::make_shared<FormulaView>(range, [bend, gap, place](double u, double v, VyrGeoJet& jet) {
    jet = {{place + u, v, bend * u * (v - 2 * u) - gap}, {{1, 0, bend * (v - 4 * u)}, {0, 1, bend * u}}, {}};
    jet.dd[0] = VyrMathVector(0, 0, -4 * bend);
    jet.dd[1] = VyrMathVector(0, 0, bend);
  });
}

// All along the branch, from one side of the strip and back to it, the surfaces are nearly together.
TEST(Branches, BendPastANearTouchWithinANarrowStrip) {
  constexpr double kBend = 1e-4, kGap = 5e-5, kWide = 2.5;
  VyrPieceTree a(MakePlane({}, {1, 0, 0}, {0, 1, 0}, 150)), b(MakeSaddle({{-100, 0}, {100, kWide}}, kBend, kGap));
  VyrSurSurSearch search(a, b, kResolution);
  search.Run();
  ASSERT_EQ(search.GetBranches().size(), 1u);
  const std::vector<VyrTraceNode>& nodes = search.GetBranches().front().nodes;
  const auto [low, high] = std::minmax(nodes.front().x[2], nodes.back().x[2]);
  EXPECT_NEAR(low, 0.25, 1e-5);
  EXPECT_NEAR(high, 1, 1e-5);
}

// They are found there wherever that is, and however far they stay near each other.
TEST(Branches, BendPastANearTouchFarFromTheOrigin) {
  const struct {
    VyrGeoRange strip;
    double bend, gap;
  } cases[] = {{{{-5, 0}, {60, 3.5}}, 5.4e-5, -2.9e-4}, {{{-35, 0}, {35, 2}}, 3e-5, -3.6e-4}};
  for (const auto& [strip, bend, gap] : cases) {
    for (const double place : {0.0, 1000.0}) {
      VyrPieceTree a(MakePlane({place, 0, 0}, kX, kY, 150)), b(MakeSaddle(strip, bend, gap, place));
      VyrSurSurSearch search(a, b, kResolution);
      search.Run();
      EXPECT_EQ(search.GetBranches().size(), 2u) << bend << " at " << place;
    }
  }
}

// Just beyond the border of a strip no way leads to where both surfaces are: that does not make them one.
TEST(Branches, AreNoCommonAreaBesideABorder) {
  const View plane = MakePlane({}, kX, kY, 150), strip = MakeSaddle({{-44, 0}, {18, 6.5}}, 1.7e-5, -5.7e-5);
  VyrTraceNode at;
  at.x[0] = at.x[2] = 1.26;
  at.x[1] = at.x[3] = -0.09;
  constexpr double kSize = 62;
  EXPECT_FALSE(VyrCommonArea(*plane, *strip, kSize, kResolution).HoldsAround(at, kSize / 4));
}

// What all but crosses there is said to do so, and ends there: from right behind it, none runs past it along another.
TEST(Branches, CrossRightBesideABorder) {
  constexpr double kBend = 0.05, kGap = -1e-5, kBorder = 0.03, kWide = 20;
  VyrPieceTree a(MakePlane({}, {1, 0, 0}, {0, 1, 0}, 150)), b(MakeSaddle({{-30, -kBorder}, {30, kWide}}, kBend, kGap));
  VyrSurSurSearch search(a, b, kResolution);
  search.Run();
  double length = 0;
  for (const VyrSurSurBranch& branch : search.GetBranches()) length += VyrGetLength(branch.nodes);
  EXPECT_NEAR(length, (kWide + kBorder) * (1 + std::sqrt(1.25)), 0.02);
}

// A wall goes down sideways from a wavy line on a pipe. It touches the pipe on top, where the line passes there, and
// only there do its border and the line in which it leaves the pipe again cross.
TEST_F(FactoryTest, BranchesCrossWhereAWallTouchesAPipeAtItsBorder) {
  constexpr double kLength = 100;
  VyrCylinder* const pipe =
      Keep(factory_->CreateCylinder(VyrMathAxis(VyrMathO, kZ, kY, -kX), 30, -0.5, 0.5, -kLength, 0));
  for (const double wave : {0.3, 0.5}) {
    VyrPNurbsCurve* const line = Keep(factory_->CreatePNurbsCurve(
        pipe, 3, {0, kLength}, {4, 4}, {{wave, -kLength}, {-2 * wave, -67}, {2 * wave, -33}, {-wave, 0}}));
    VyrSurface* const wall = Keep(factory_->CreateExtrusionSurface(line, -kY, 0, 1));
    VyrPieceTree treeA(VyrMakeView(pipe)), treeB(VyrMakeView(wall));
    VyrSurSurSearch search(treeA, treeB, kResolution);
    search.Run();
    double length = 0;
    for (const VyrSurSurBranch& branch : search.GetBranches()) {
      length += VyrGetLength(branch.nodes);
      for (const VyrTraceNode& end : {branch.nodes.front(), branch.nodes.back()}) {
        if (std::abs(end.point.GetY()) > kResolution) continue;
        double aside = kLength;
        for (const double top : {17.1738, 50.0, 82.8262}) aside = std::min(aside, std::abs(end.point.GetX() - top));
        EXPECT_LT(aside, 0.01) << wave << " at " << end.point.GetX();
      }
    }
    // The border, and half as much again on the other side of the top.
    EXPECT_NEAR(length, 1.5 * kLength, 0.05) << wave;
  }
}

// The line is drawn a trifle inside the pipe. Beside the touch that alone would lead the branch far to and fro.
TEST_F(FactoryTest, BranchesRunStraightOutOfATouch) {
  constexpr double kLength = 100, kSteepest = 0.02;
  const VyrMathAxis axis(VyrMathO, kZ, kY, -kX);
  VyrCylinder *const pipe = Keep(factory_->CreateCylinder(axis, 30, -0.5, 0.5, -kLength, 0)),
                     *const inside = Keep(factory_->CreateCylinder(axis, 30 - 2e-6, -0.5, 0.5, -kLength, 0));
  VyrPNurbsCurve* const line =
      Keep(factory_->CreatePNurbsCurve(inside, 1, {0, kLength}, {2, 2}, {{0.5, -kLength}, {-0.5, 0}}));
  VyrSurface* const wall = Keep(factory_->CreateExtrusionSurface(line, -kY, 0, 2));
  VyrIntersectionSurSurGen crossing(factory_, nullptr, pipe, wall);
  crossing.Run();
  crossing.BeginningCurve();
  int count = 0;
  while (crossing.NextCurve()) {
    const VyrEdgeCurve* const curve = Keep(crossing.GetEdgeCurve());
    for (int i = 0; i <= 10000; ++i) {
      VyrCrvParam at;
      at.SetParam(i / 10000.0, curve->GetLimits());
      const VyrMathVector way = curve->EvalFirstDerivative(at);
      ASSERT_LT(std::abs(way.GetY()), kSteepest * way.Norm()) << curve->EvalPoint(at).GetX();
    }
    ++count;
  }
  EXPECT_GT(count, 0);
}

INSTANTIATE_TEST_SUITE_P(
    Pairs, BranchesOfSurfaces,
    testing::Values(
        Case{"square planes", MakePlane({}, kX, kY, 10), MakePlane({1, 2, 3}, kY, kZ, 8), 1, 0, 0, 0, 16},
        Case{"plane across cylinder", MakePlane({}, kX, kY, 20), MakeCylinder({}, kZ, 5, 10), 0, 1, 0, 0, Vyr2PI * 5},
        // The second branch runs through no more than a corner.
        Case{"cylinder across a square", MakePlane({25, 25, 0}, kX, kY, 25), MakeCylinder({42, 12, 0}, kZ, 43, 50), 2,
             0, 0, 0, 40.175},
        // It rises by no more than ten resolutions.
        Case{"plane under a small bowl", MakePlane({}, kX, kY, 0.1), MakeBowl(2, 0.05), 0, 0, 0, 1, 0},
        Case{"plane along cylinder", MakePlane({3, 0, 0}, kY, kZ, 20), MakeCylinder({}, kZ, 5, 10), 2, 0, 0, 0, 40},
        Case{"plane touching cylinder", MakePlane({5, 0, 0}, kY, kZ, 20), MakeCylinder({}, kZ, 5, 10), 0, 0, 1, 0, 20},
        Case{"crossing cylinders", MakeCylinder({}, kZ, 5, 10), MakeCylinder({}, kX, 3, 10), 0, 2, 0, 0, 0},
        Case{"equal crossing cylinders", MakeCylinder({}, kZ, 5, 10), MakeCylinder({}, kX, 5, 10), 4, 0, 0, 0, 0},
        Case{"plane through torus", MakePlane({}, kX, kZ, 20), MakeTorus({}, kZ, 10, 2), 0, 2, 0, 0, 2 * Vyr2PI * 2},
        Case{"plane cutting a small loop", MakePlane({11.99, 0, 0}, kY, kZ, 20), MakeTorus({}, kZ, 10, 2), 0, 1, 0, 0,
             0},
        Case{"plane touching torus", MakePlane({12, 0, 0}, kY, kZ, 20), MakeTorus({}, kZ, 10, 2), 0, 0, 0, 1, 0},
        Case{"plane touching torus on top", MakePlane({0, 0, 2}, kX, kY, 20), MakeTorus({}, kZ, 10, 2), 0, 0, 1, 0,
             Vyr2PI * 10},
        Case{"plane touching torus inside", MakePlane({8, 0, 0}, kY, kZ, 20), MakeTorus({}, kZ, 10, 2), 2, 0, 0, 0, 0}),
    [](const auto& one) {
      std::string name = one.param.name;
      std::replace(name.begin(), name.end(), ' ', '_');
      return name;
    });

}  // namespace
