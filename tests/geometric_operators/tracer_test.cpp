#include "VyrTracer.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

class Circle : public VyrTracedEquations {
public:
  static constexpr double kRadius = 5;
  Circle() : VyrTracedEquations(2) {}
  bool EvalMotion(const double* x, double* values, double* derivatives, Motion& motion) const override {
    values[0] = x[0] * x[0] + x[1] * x[1] - kRadius * kRadius;
    derivatives[0] = 2 * x[0];
    derivatives[1] = 2 * x[1];
    motion.point = VyrMathPoint(x[0], x[1], 0);
    motion.d[0] = VyrMathVector(1, 0, 0);
    motion.d[1] = VyrMathVector(0, 1, 0);
    return true;
  }
};

// Beside both axes, which cross where it bends from the one to the other.
class Hyperbola : public VyrTracedEquations {
public:
  static constexpr double kBeside = 0.05;  // from the crossing
  Hyperbola() : VyrTracedEquations(2) {}
  bool EvalMotion(const double* x, double* values, double* derivatives, Motion& motion) const override {
    values[0] = x[0] * x[1] - kBeside * kBeside / 2;
    derivatives[0] = x[1];
    derivatives[1] = x[0];
    motion.point = VyrMathPoint(x[0], x[1], 0);
    motion.d[0] = VyrMathVector(1, 0, 0);
    motion.d[1] = VyrMathVector(0, 1, 0);
    return true;
  }
};

TEST(Tracer, EndsAtACrossingThatItWouldBendPast) {
  const Hyperbola hyperbola;
  VyrTraceNode stop;
  stop.tangent = VyrMathVector(1, 0, 0);
  stop.dx[0] = 1;
  for (const double step : {0.01, 0.1, 1.0}) {
    VyrTracer tracer(hyperbola, {{0, 3, 0, {}}, {0, 3, 0, {}}}, 0.001, step);
    tracer.AddStop(stop, Hyperbola::kBeside);
    VyrTraceNode start;
    start.x[0] = 2;
    start.x[1] = Hyperbola::kBeside * Hyperbola::kBeside / 4;
    const VyrMathVector way(-1, 0, 0);
    ASSERT_TRUE(tracer.SetTangent(start, &way));
    std::vector<VyrTraceNode> nodes;
    EXPECT_EQ(tracer.Trace(start, nodes), VyrTraceEnd::Stop) << step;
    EXPECT_EQ(nodes.back().point.DistanceTo(stop.point), 0) << step;
  }
}

// Between its nodes, whichever way they run, the curve is found in the cell through which it leads.
TEST(Tracer, StartsATrifleBesideABreak) {
  const Circle circle;
  for (const double low : {-4.0, -5e-7}) {
    const VyrTracer tracer(circle, {{low, 4, 0, {0}}, {0, 10, 0, {}}}, 0.001, 1);
    for (const double beside : {-1e-8, 1e-8}) {
      VyrTraceNode start;
      start.x[0] = beside;
      start.x[1] = Circle::kRadius;
      ASSERT_TRUE(tracer.SetTangent(start));
      std::vector<VyrTraceNode> nodes;
      EXPECT_FALSE(tracer.TraceBothWays(start, nodes));
      for (std::size_t i = 1; i < nodes.size(); ++i) {
        VyrTraceNode there, back;
        ASSERT_TRUE(tracer.FindBetween(nodes[i - 1], nodes[i], 0.5, there));
        ASSERT_TRUE(tracer.FindBetween(nodes[i], nodes[i - 1], 0.5, back));
        EXPECT_NEAR(there.point.DistanceTo(back.point), 0, 1e-6);
      }
    }
  }
}

// A curve that only touches a limit begins and ends there. What its tangents differ by is rounding, no corner to keep.
TEST(Tracer, LeavesOneNodeOfACurveInOnePlace) {
  std::vector<VyrTraceNode> nodes(2);
  nodes[0].tangent = VyrMathVector(1, 0, 0);
  nodes[1].tangent = VyrMathVector(1, 1e-6, 0);
  VyrJoinCrowded(nodes, 0.001);
  VyrDropEndCorners(nodes);
  EXPECT_EQ(nodes.size(), 1u);
}

// A curve is carried on beyond its ends as its last spans run: none may be so short that only rounding tells how.
TEST(Tracer, LeavesNoSpanOfRoundingAtAnEnd) {
  std::vector<VyrTraceNode> nodes;
  for (const double angle : {0.0, 5e-7, 0.1, 0.2, 0.2 + 5e-7}) {
    VyrTraceNode& node = nodes.emplace_back();
    node.x[0] = Circle::kRadius * std::cos(angle);
    node.x[1] = Circle::kRadius * std::sin(angle);
    node.dx[0] = -std::sin(angle);
    node.dx[1] = std::cos(angle);
    node.point = VyrMathPoint(node.x[0], node.x[1], 0);
    node.tangent = VyrMathVector(node.dx[0], node.dx[1], 0);
  }
  VyrJoinCrowded(nodes, 0.001);
  ASSERT_EQ(nodes.size(), 3u);
  EXPECT_DOUBLE_EQ(nodes.back().x[1], Circle::kRadius * std::sin(0.2 + 5e-7));
}

}  // namespace
