/*
 * Asks whether two places or two curves coincide within a tolerance and, where curves do, ties
 * them into one edge curve. What a comparison should collect or leave out is set before
 * IsConfused, and the pairs and the gap are read after it. For curves the answer is 2 where they
 * cover each other wholly, 1 for a common part and 0 for none. The tests of edge curves go on from
 * there to orientations, limits and converted parameters.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "VyrCircle.h"
#include "VyrConfusionCrvCrv.h"
#include "VyrConfusionPtCrv.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurveComputation.h"
#include "VyrGeoFactory.h"
#include "VyrLine.h"
#include "VyrMathPlane.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrMergedCurve.h"
#include "VyrNurbsCurve.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrTryConfusionCrvCrv.h"

namespace {

constexpr double kR = 1e-3;

class Confusion : public FactoryTest {
protected:
  VyrCurve* MakeLine(const VyrMathPoint& a, const VyrMathPoint& b) { return Keep(factory_->CreateLine(a, b)); }

  VyrCircle* circle_ = Keep(factory_->CreateCircle(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}), 10));
};

TEST_F(Confusion, OfPlacesOnOneCurve) {
  // The places are compared along the curve: 3 and 3.0009 are one, 3 and 3.0011 are not. The ends
  // of the circle share a point in space, so a plain distance between points would take them for
  // one.
  const auto isOne = [&](double a, double b) {
    const std::unique_ptr<VyrConfusionPtCrv> confusion(
        VyrCreateConfusion(factory_, nullptr, {a, circle_}, {b, circle_}, circle_, kR));
    return confusion->IsConfused() == 1;
  };
  EXPECT_TRUE(isOne(3, 3 + 0.9 * kR));
  EXPECT_FALSE(isOne(3, 3 + 1.1 * kR));
  EXPECT_FALSE(isOne(0, 10 * Vyr2PI));  // the two ends of a closed curve
}

TEST_F(Confusion, OfCurvesTellsWholeFromPart) {
  // The circle again, as a p-curve on a plane and on the cylinder through it, and as a polynomial that follows an arc.
  VyrPlane* plane = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, -1, 0})));
  VyrCylinder* cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(), 10, 0, Vyr2PI, -5, 5));
  // Its plane has -y as second direction, so in space this circle runs against circle_ and rolled.
  // On the cylinder the first parameter is arc length, which makes the straight p-line below one
  // full turn.
  VyrCurve* flat = Keep(factory_->CreatePCircle(plane, {0, 0, plane}, 10, 0, Vyr2PI));
  VyrCurve* rolled = Keep(factory_->CreatePLine(cylinder, {0, 0, cylinder}, {10 * Vyr2PI, 0, cylinder}));
  VyrCurve* line = MakeLine({0, 0, 0}, {10, 0, 0});
  VyrCurve* shortLine = MakeLine({0, 0, 0}, {0.5 * kR, 0, 0});
  const struct {
    const char* name;
    VyrCurve *a, *b;
    int answer;
    bool degenerate;
  } cases[] = {{"same place, other sense", line, MakeLine({10, 0, 0}, {0, 0, 0}), 2, false},
               {"part", line, MakeLine({5, 0, 0}, {20, 0, 0}), 1, false},
               {"inside", MakeLine({5, 0, 0}, {6, 0, 0}), line, 1, false},
               {"crossing", line, MakeLine({5, -5, 0}, {5, 5, 0}), 0, false},
               {"touching ends", line, MakeLine({10, 0, 0}, {20, 0, 0}), 0, false},
               {"shorter than the tolerance", shortLine, MakeLine({0, 0, 0}, {0.5 * kR, 0, 0}), 2, true},
               {"the same, other sense", shortLine, MakeLine({0.5 * kR, 0, 0}, {0, 0, 0}), 2, true},
               {"p-curves of two surfaces", flat, rolled, 2, false},
               {"curve and p-curve", circle_, rolled, 2, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const VyrCrvLimits a = c.a->GetLimits(), b = c.b->GetLimits();
    const std::unique_ptr<VyrConfusionCrvCrv> confusion(
        VyrCreateConfusion(factory_, nullptr, c.a, c.b, kR, a.GetLow(), a.GetHigh(), b.GetLow(), b.GetHigh()));
    VyrMathSetOfPointsND pairs(2);
    confusion->SetPointSet(&pairs);
    EXPECT_EQ(confusion->IsConfused(), c.answer);
    EXPECT_EQ(confusion->IsConfusedDegenerate(), c.degenerate);
    // Two pairs at least are expected as soon as the curves have a length in common. Ends that
    // merely touch give the answer 0.
    EXPECT_EQ(pairs.GetNumberOfPoints() >= 2, c.answer > 0);
    EXPECT_NEAR(confusion->GetGap(), 0, 1e-9);
    for (int i = 0; i < pairs.GetNumberOfPoints(); ++i) {
      const double* pair = pairs.GetPoint(i);
      // A pair holds the parameter on c.a first, then the one on c.b.
      EXPECT_LE(c.a->EvalPoint({pair[0], c.a}).DistanceTo(c.b->EvalPoint({pair[1], c.b})), confusion->GetGap() + 1e-12);
    }
  }
}

TEST_F(Confusion, EndsNeedNotLieSquareToEachOther) {
  VyrCurve* line = MakeLine({0, 0, 0}, {0.12, 0, 0});
  // The second line overhangs the first by 0.01 at each end, or falls short by as much. Their ends
  // are then hypot(0.01, 0.05), about 0.051, apart, within the tolerance of 0.1, so the cover
  // still counts as whole.
  for (const double offset : {-0.01, 0.01}) {
    VyrCurve* other = MakeLine({0.12 - offset, 0.05, 0}, {offset, 0.05, 0});
    const VyrCrvLimits a = line->GetLimits(), b = other->GetLimits();
    const std::unique_ptr<VyrConfusionCrvCrv> confusion(
        VyrCreateConfusion(factory_, nullptr, line, other, 0.1, a.GetLow(), a.GetHigh(), b.GetLow(), b.GetHigh()));
    confusion->SetOnlyWhole();
    EXPECT_EQ(confusion->IsConfused(), 2) << offset;
  }
}

TEST_F(Confusion, ReachesTheEndsOfCurvesThatHardlyBelongTogether) {
  VyrCurve* curves[2] = {MakeLine({0, 0, 0}, {10, 0, 0}), MakeLine({3, 0.95 * kR, 0}, {20, 0.95 * kR, 0})};
  for (const int first : {0, 1}) {
    VyrCurve *const a = curves[first], *const b = curves[1 - first];
    const std::unique_ptr<VyrConfusionCrvCrv> confusion(
        VyrCreateConfusion(factory_, nullptr, a, b, kR, a->GetLimits().GetLow(), a->GetLimits().GetHigh(),
                           b->GetLimits().GetLow(), b->GetLimits().GetHigh()));
    VyrMathSetOfPointsND pairs(2);
    confusion->SetPointSet(&pairs);
    EXPECT_EQ(confusion->IsConfused(), 1);
    ASSERT_GE(pairs.GetNumberOfPoints(), 2);
    // The curves share x from 3 to 10. The index first picks the parameter on curves[0] in both
    // rounds: pair[0] when that curve is a, pair[1] when it is b. There the parameter equals x.
    EXPECT_NEAR(pairs.GetPoint(0)[first], 3, 1e-9);
    EXPECT_NEAR(pairs.GetPoint(pairs.GetNumberOfPoints() - 1)[first], 10, 1e-9);
  }
}

// Corners of a right angle and more, where each of the two curves leads on the other way.
TEST_F(Confusion, RunsOnRoundCorners) {
  std::vector<VyrMathPoint> places{{0, 0, 0}, {10, 0, 0}, {10, 7, 0}, {4, -1, 3}, {5, 8, 3}};
  // Holds places by reference, so the call after std::reverse makes the same polyline running
  // back.
  const auto make = [&] { return Keep(factory_->CreateNurbsCurve(1, {0, 1, 2, 3, 4}, {2, 1, 1, 1, 2}, places)); };
  VyrCurve* const there = make();
  std::reverse(places.begin(), places.end());
  VyrCurve* const back = make();
  for (const auto& [a, b] : {std::pair{there, back}, std::pair{back, there}}) {
    const VyrCrvLimits onA = a->GetLimits(), onB = b->GetLimits();
    const std::unique_ptr<VyrConfusionCrvCrv> confusion(
        VyrCreateConfusion(factory_, nullptr, a, b, kR, onA.GetLow(), onA.GetHigh(), onB.GetLow(), onB.GetHigh()));
    EXPECT_EQ(confusion->IsConfused(), 2);
  }
}

TEST_F(Confusion, TiesWholeCirclesWhereverTheyBegin) {
  for (const double start : {0.0, 0.4, 2.5, 5.9}) {
    for (const int way : {1, -1}) {
      SCOPED_TRACE(way * start);
      // y is x turned by a quarter to the left, or to the right when way is -1, which reverses the
      // sense of the circle without moving its start.
      const VyrMathVector x(std::cos(start), std::sin(start), 0), y(-x.GetY() * way, x.GetX() * way, 0);
      VyrCurve* const other = Keep(factory_->CreateCircle(VyrMathPlane({0, 0, 0}, x, y), 10));
      const std::unique_ptr<VyrEdgeCurveComputation> computation(
          VyrCreateEdgeCurveComputation(factory_, nullptr, circle_, other));
      VyrEdgeCurve* const tied = Keep(computation->GetEdgeCurve());
      ASSERT_NE(tied, nullptr);
      EXPECT_EQ(tied->GetOrientation(other), way);
      for (const double part : {0.0, 0.25, 0.9, 1.0}) {
        VyrCrvParam at;
        at.SetParam(part, tied->GetLimits());
        // The same point has to come out by way of the edge curve and by way of other. With a
        // start of 2.5, the seam of other falls inside the turn of circle_, and the conversion has
        // to carry across it.
        EXPECT_LT(tied->EvalPoint(at).DistanceTo(other->EvalPoint(tied->ConvertParam(at, other))), 1e-6);
      }
    }
  }
}

TEST_F(Confusion, GivesAnEdgeCurveOverTheCommonPart) {
  VyrCurve* line = MakeLine({0, 0, 0}, {10, 0, 0});
  VyrPlane* plane = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0})));
  VyrCurve* other = Keep(factory_->CreatePLine(plane, {20, 0.5 * kR, plane}, {4, 0.5 * kR, plane}));
  const std::unique_ptr<VyrTryConfusionCrvCrv> confusion(
      VyrCreateTryConfusionCrvCrv(factory_, nullptr, line, line->GetLimits(), other, other->GetLimits(), kR));
  ASSERT_EQ(confusion->GetNumberOfConfusions(), 1);
  VyrCrvParam low, high;
  confusion->GetConfusionLimits(line, low, high);
  EXPECT_NEAR(low.GetParam(), 4, 1e-9);
  EXPECT_EQ(high.GetParam(), 10);
  // other runs from x = 20 down to 4, so its parameter is 20 - x and the common part from x = 4 to
  // 10 lies from 10 to 16. Low stays below high although the sense is opposite.
  confusion->GetConfusionLimits(other, low, high);
  EXPECT_NEAR(low.GetParam(), 10, 1e-9);
  EXPECT_NEAR(high.GetParam(), 16, 1e-9);
  VyrEdgeCurve* merged = Keep(confusion->GetEdgeCurve());
  ASSERT_NE(merged, nullptr);
  EXPECT_EQ(merged->GetReferenceCurve(), line);
  EXPECT_EQ(merged->GetOrientation(other), -1);
  EXPECT_NEAR(merged->GetGap(), 0.5 * kR, 1e-9);
  const std::unique_ptr<VyrTryConfusionCrvCrv> again(
      VyrCreateTryConfusionCrvCrv(factory_, nullptr, merged, merged->GetLimits(), other, other->GetLimits(), kR));
  // other already belongs to merged, so the same edge curve comes back instead of a second one.
  EXPECT_EQ(again->GetEdgeCurve(), merged);
}

TEST_F(Confusion, TiesCurvesThatAreNearEnough) {
  VyrCurve* a = MakeLine({0, 0, 0}, {10, 0, 0});
  VyrCurve* b = MakeLine({10, 5 * kR, 0}, {0, 5 * kR, 0});
  const std::unique_ptr<VyrEdgeCurveComputation> computation(VyrCreateEdgeCurveComputation(factory_, nullptr, a, b));
  // The ends are paired as they lie in space: 0 on a is opposite 10 on b. The lines are 5 kR
  // apart, which yields nothing until the tolerance is raised to 10 kR on the same object.
  computation->SetLimits({0, a}, {10, a}, {10, b}, {0, b});
  EXPECT_EQ(computation->GetEdgeCurve(), nullptr);
  computation->SetTolerance(10 * kR);
  ASSERT_NE(Keep(computation->GetEdgeCurve()), nullptr);
  EXPECT_EQ(computation->GetEdgeCurve()->GetOrientation(b), -1);
}

}  // namespace
