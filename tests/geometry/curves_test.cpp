/*
 * Tests lines, circles and splines as curves in space: evaluation, inversion from points, boxes,
 * growth beyond the limits, comparison and refusal of bad input. Several tests run over MakeAll,
 * which supplies a mix of shapes, one of them closed, and ask the same of them through VyrCurve.
 * Parameters carry the curve they belong to, and much of what is checked rests on that: a place
 * keeps its meaning when the curve grows, and is turned down by another curve.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "VyrCircle.h"
#include "VyrCurveFoot.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrLine.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrMathTransformation.h"
#include "VyrNurbsCurve.h"
#include "VyrSurParam.h"

namespace {

class Curves : public FactoryTest {
protected:
  // Two equal or unusable points give null, which Keep has to pass on, as the last test relies on
  // it.
  VyrLine* MakeLine(const VyrMathPoint& from, const VyrMathPoint& to) { return Keep(factory_->CreateLine(from, to)); }
  // The multiplicities add up to 11, and 11 - 3 - 1 = 7 poles. At the double knot 21 a cubic is
  // sure of its first derivative only, at 12 of its second as well.
  VyrNurbsCurve* MakeWave() {
    return Keep(factory_->CreateNurbsCurve(
        3, {0, 12, 21, 33}, {4, 1, 2, 4},
        {{0, 0, 0}, {4, 6, 1}, {9, -5, 2}, {14, 3, -2}, {18, 7, 0}, {22, 0, 4}, {30, 1, 1}}));
  }
  // The quarter of an ellipse with half axes 20 and 10.
  VyrNurbsCurve* MakeEllipse() {
    // The middle weight cos 45 makes the conic an exact ellipse. Halfway, x is (5 + 7.071) /
    // 0.8536 = 14.14, which is 20 / sqrt(2), and y is 7.07, or 10 / sqrt(2).
    const VyrRawColldouble weights{1, VyrINVSQRT2, 1};
    return Keep(factory_->CreateNurbsCurve(2, {0, 1}, {3, 3}, {{20, 0, 5}, {20, 10, 5}, {0, 10, 5}}, &weights));
  }
  VyrCircle* MakeArc() {
    // The two axes are perpendicular (-1 + 1 + 0 = 0), and the arc from 5 to 8 runs across the
    // full turn at 6.28.
    return Keep(
        factory_->CreateCircle(VyrMathPlane({1, 2, 3}, VyrMathVector(1, 1, 0), VyrMathVector(-1, 1, 1)), 7, 5.0, 8.0));
  }
  VyrListPtrVyrCurve MakeAll() {
    return {MakeLine({1, 2, 3}, {4, 6, 15}), MakeArc(), Keep(factory_->CreateCircle(VyrMathPlane(), 2)), MakeWave(),
            MakeEllipse()};
  }
};

}  // namespace

TEST_F(Curves, DerivativesAgreeWithDifferencesAlsoBeyondTheLimits) {
  for (const VyrCurve* curve : MakeAll()) {
    const double low = curve->GetLimits().GetLow().GetParam(), high = curve->GetLimits().GetHigh().GetParam();
    // The ratios keep clear of the inner knots of the wave, where higher derivatives may jump. At
    // 0 and 1 the differences reach across a limit, so the curve must go on smoothly there.
    for (const double ratio : {-0.03, 0.0, 0.21, 0.5, 0.83, 1.0, 1.04}) {
      const double t = std::lerp(low, high, ratio), step = 1e-4;
      VyrCrvEvalLocal at, before, after;
      curve->EvalAt(t, 3, at);
      curve->EvalAt(t - step, 2, before);
      curve->EvalAt(t + step, 2, after);
      // A central difference is off by about a sixth of step squared times the derivative two
      // orders up, here some 1e-9 times that derivative, which leaves room below 1e-6.
      EXPECT_LT(((after.point - before.point) / (2 * step) - at.d1).Norm(), 1e-6) << curve->GetTypeName() << " " << t;
      EXPECT_LT(((after.d1 - before.d1) / (2 * step) - at.d2).Norm(), 1e-6) << curve->GetTypeName() << " " << t;
      EXPECT_LT(((after.d2 - before.d2) / (2 * step) - at.d3).Norm(), 1e-6) << curve->GetTypeName() << " " << t;
    }
  }
}

TEST_F(Curves, ParametersAreNearLengthsAndComeBackFromPoints) {
  for (const VyrCurve* curve : MakeAll()) {
    const VyrCrvLimits limits = curve->GetLimits();
    double length = 0;
    for (int i = 0; i < 1000; ++i) {
      VyrCrvParam from, to, found;
      from.SetParam(i / 1000.0, limits);
      to.SetParam((i + 1) / 1000.0, limits);
      const VyrMathPoint point = curve->EvalPoint(from);
      length += point.DistanceTo(curve->EvalPoint(to));
      // All 1000 chords add to the length, but only ten places, at 0.05, 0.15 and so on, are
      // searched for. They avoid the ends, where the full circle has two answers.
      if (i % 100 != 50) continue;
      ASSERT_EQ(curve->GetParam(point, found), 1) << curve->GetTypeName() << " " << from;
      EXPECT_NEAR(found.GetParam(), from.GetParam(), 1e-9) << curve->GetTypeName();
      // A cross product with the tangent stands square to the curve, so the shifted point really
      // is 0.002 away from it and must count as lying off the curve.
      const VyrMathDirection aside(curve->EvalFirstDerivative(from) ^ VyrMathVector(1, 2, 3));
      EXPECT_EQ(curve->GetParam(point + aside * 0.002, found), 0) << curve->GetTypeName();
    }
    const double range = limits.GetHigh().GetParam() - limits.GetLow().GetParam();
    // The range may differ from the length by less than a factor of two either way. For the
    // quarter ellipse, about 24 long, a range left at its knots 0 to 1 would give log2(1 / 24),
    // about -4.6, and fail.
    EXPECT_LT(std::abs(std::log2(range / length)), 1) << curve->GetTypeName();
  }
}

// On short pieces far from the origin, too, and from points far beside them. What stands at an end is found there.
TEST_F(Curves, NearestPlacesOfLines) {
  // Square to the direction of the line (2 - 4 + 2 = 0), so moving aside does not change the
  // nearest place. The vector has length 3, which puts the far points 3000 away.
  const VyrMathVector aside(2, 2, 1);
  for (const VyrMathPoint& origin : {VyrMathPoint(1, 2, 3), VyrMathPoint(4e5, -3e5, 2e5)}) {
    const VyrLine* const line = Keep(factory_->CreateLine(origin, VyrMathDirection(1, -2, 2)));
    // With length 0 the stretch is one point, and that must be the answer for any ratio.
    for (const double length : {0.0, 0.01, 700.0}) {
      const double low = 5, high = low + length;
      for (const double ratio : {-0.5, 0.3, 0.9, 1.5}) {
        const VyrMathPoint place = line->EvalPoint({low + ratio * length, line});
        // Beyond an end the end itself is nearest: for length 700, ratio 0.3 gives 215 and ratio
        // 1.5 gives 705.
        const double nearest = low + std::clamp(ratio, 0.0, 1.0) * length;
        for (const double off : {0.0, 1000.0}) {
          EXPECT_NEAR(VyrFindNearest(*line, place + aside * off, low, high), nearest, 1e-9) << length << " " << ratio;
        }
      }
      for (const double end : {low, high}) {
        // Compared exactly, without the tolerance used above.
        EXPECT_EQ(VyrFindNearest(*line, line->EvalPoint({end, line}), low, high), end) << length;
      }
    }
  }
}

TEST_F(Curves, BoxesHoldThePieceAndAreTightOnCircles) {
  for (const VyrCurve* curve : MakeAll()) {
    VyrCrvParam low, high, at;
    low.SetParam(0.1, curve->GetLimits());
    high.SetParam(0.7, curve->GetLimits());
    // Given the wrong way round on purpose; the limits put their ends in order.
    const VyrCrvLimits piece(high, low);
    VyrMathBox box;
    ASSERT_TRUE(curve->GetBoundingBox(box, &piece));
    for (int i = 0; i <= 50; ++i) {
      at.SetParam(i / 50.0, piece);
      EXPECT_TRUE(box.IsContaining(curve->EvalPoint(at), 1e-12)) << curve->GetTypeName() << " " << at;
    }
  }
  VyrMathBox box;
  const VyrMathPlane plane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0));
  // The arc passes pi but not 0, so its lowest x is the full -2, while the highest x (0.14) and
  // the lowest y (-0.70) come from its two ends.
  ASSERT_TRUE(Keep(factory_->CreateCircle(plane, 2, 1.5, 3.5))->GetBoundingBox(box));
  VyrMathPoint low, high;
  box.GetExtremities(low, high);
  EXPECT_NEAR(low.GetX(), -2, 1e-12);
  EXPECT_NEAR(high.GetX(), 2 * std::cos(1.5), 1e-12);
  EXPECT_NEAR(low.GetY(), 2 * std::sin(3.5), 1e-12);
  const VyrCircle* circle = Keep(factory_->CreateCircle(plane, 2));
  // Doubles near 1e20 lie 16384 apart, so quarter turns cannot be counted off along such a range.
  // The box must still be that of the full circle, 4 high.
  const VyrCrvLimits manyTurns({0, circle}, {1e20, circle});
  ASSERT_TRUE(circle->GetBoundingBox(box, &manyTurns));
  EXPECT_NEAR(box.GetSize().GetY(), 4, 1e-12);
}

TEST_F(Curves, GrowInPlaceAndKeepOldPlaces) {
  for (VyrCurve* curve : MakeAll()) {
    // A full circle has nowhere to grow: Extend must answer false and leave the limits alone,
    // while the other curves take in both new ends.
    const bool isFull = curve->IsClosed();
    const VyrCrvLimits before = curve->GetLimits();
    VyrCrvParam middle, low, high;
    middle.SetParam(0.4, before);
    low.SetParam(-0.2, before);
    high.SetParam(1.3, before);
    // Taken before the growth, so that the old parameters can be shown to lead to the same points
    // afterwards.
    const VyrMathPoint place = curve->EvalPoint(middle), end = curve->EvalPoint(before.GetHigh());
    EXPECT_EQ(curve->Extend({low, high}), !isFull) << curve->GetTypeName();
    EXPECT_LT(place.DistanceTo(curve->EvalPoint(middle)), 1e-12) << curve->GetTypeName();
    EXPECT_LT(end.DistanceTo(curve->EvalPoint(before.GetHigh())), 1e-12) << curve->GetTypeName();
    EXPECT_EQ(curve->GetLimits().IsContaining(high), !isFull) << curve->GetTypeName();
    curve->SetLimits(before);
    EXPECT_EQ(curve->GetLimits().GetHigh().GetParam(), before.GetHigh().GetParam());
  }
}

// Also where their poles come to a halt at the end.
TEST_F(Curves, SplinesGoOnForwardWhenTheyGrow) {
  // Carried on as the same polynomial, the first curve would turn back about 4.5 beyond its end at
  // 10, since its poles slow down from steps of 8 to 1.4.
  for (const std::vector<VyrMathPoint>& poles :
       {std::vector<VyrMathPoint>{{0, 0, 0}, {8, 0, 0}, {10, 1, 0}}, {{0, 0, 0}, {6, 0, 0}, {9, 0, 0}, {10, 1, 0}}}) {
    for (const bool isTurned : {false, true}) {
      const int degree = static_cast<int>(poles.size()) - 1;
      SCOPED_TRACE(testing::Message() << "degree " << degree << (isTurned ? ", low end" : ", high end"));
      std::vector<VyrMathPoint> own = poles;
      // The same curve run backwards, so that the growth happens at the low end.
      if (isTurned) std::reverse(own.begin(), own.end());
      VyrNurbsCurve* const curve = factory_->CreateNurbsCurve(degree, {0, 10}, {degree + 1, degree + 1}, own);
      ASSERT_TRUE(curve->Extend({VyrCrvParam(isTurned ? -30 : 0, curve), VyrCrvParam(isTurned ? 10 : 40, curve)}));
      const VyrCrvParam end(isTurned ? 0 : 10, curve);
      const VyrMathVector onward = curve->EvalFirstDerivative(end) * (isTurned ? -1 : 1);
      double before = 0;
      for (double beyond = 2.5; beyond <= 30; beyond += 2.5) {
        const VyrCrvParam at(isTurned ? -beyond : 10 + beyond, curve);
        // The way made along the outward tangent at the old end. It has to increase with each step
        // of 2.5, up to 30 beyond, three times the range of the curve.
        const double way = (curve->EvalPoint(at) - curve->EvalPoint(end)) * onward;
        EXPECT_GT(way, before);
        before = way;
      }
      // Not handed to Keep, so removed by hand.
      factory_->Remove(curve);
    }
  }
}

TEST_F(Curves, KeepTheirCurvatureWhenTheyHardlyGrow) {
  // Additions this short make nearly empty spans, where a division by the span could spoil the
  // second derivative.
  for (const double more : {1e-13, 1.1e-6, 1e-5}) {
    VyrNurbsCurve* const wave = MakeWave();
    const VyrCrvLimits limits = wave->GetLimits();
    const VyrMathVector before = wave->EvalSecondDerivative(limits.GetHigh());
    EXPECT_TRUE(wave->Extend({{limits.GetLow().GetParam() - more, wave}, {limits.GetHigh().GetParam() + more, wave}}));
    EXPECT_LT((wave->EvalSecondDerivative(wave->GetLimits().GetHigh()) - before).Norm(), 1e-5) << more;
  }
}

// The weights of a quarter circle fall towards its ends.
TEST_F(Curves, RationalOnesGrowFarAndKeepTheirCurvature) {
  const VyrRawColldouble weights{1, VyrINVSQRT2, 1};
  VyrNurbsCurve* const arc =
      Keep(factory_->CreateNurbsCurve(2, {0, 1}, {3, 3}, {{10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, &weights));
  const VyrCrvLimits before = arc->GetLimits();
  VyrCrvParam low, high;
  // Five ranges further at both ends, eleven times the old range in all.
  low.SetParam(-5, before);
  high.SetParam(6, before);
  EXPECT_TRUE(arc->Extend({low, high}));
  EXPECT_TRUE(arc->GetLimits().IsContaining(high));
  for (const VyrCrvParam& end : {before.GetLow(), before.GetHigh()}) {
    // Looks at both sides of an old end, 1e-9 apart from it, so a jump in curvature where the new
    // part joins would show.
    const VyrMathVector below = arc->EvalSecondDerivative({end.GetParam() - 1e-9, arc});
    EXPECT_LT((arc->EvalSecondDerivative({end.GetParam() + 1e-9, arc}) - below).Norm(), 1e-8);
  }
}

// Rounding may make a turn seem longer than one.
TEST_F(Curves, AFullCircleStaysWhenItIsToReachWhatItHas) {
  for (int i = 1; i <= 100; ++i) {
    // Whether the rounded end minus the start comes out just above or below a full turn depends on
    // i, hence the hundred tries.
    VyrCircle* const circle = factory_->CreateCircle(VyrMathPlane(), 0.37 * i, 0.1 * i, 0.1 * i + Vyr2PI);
    const VyrCrvLimits before = circle->GetLimits();
    // Unlike a request for more, asking a full circle for the range it already has must succeed,
    // and must not shift the start.
    EXPECT_TRUE(circle->Extend(before)) << i;
    EXPECT_EQ(circle->GetLimits().GetLow().GetParam(), before.GetLow().GetParam()) << i;
    factory_->Remove(circle);
  }
}

TEST_F(Curves, AClosedCircleHasTwoParametersAtOnePoint) {
  const VyrCircle* circle = Keep(factory_->CreateCircle(VyrMathPlane(), 2, 1.0, 1.0 + Vyr2PI));
  const VyrCrvLimits limits = circle->GetLimits();
  EXPECT_TRUE(circle->IsClosed());
  EXPECT_FALSE(circle->IsEqualForCrvParam(limits.GetLow(), limits.GetHigh()));
  // Three answers are told apart: 0 for the same parameter, 1 for different parameters at one
  // point, 2 for different points.
  EXPECT_EQ(circle->CompareParams(limits.GetLow(), limits.GetHigh()), 1);
  EXPECT_EQ(circle->CompareParams(limits.GetLow(), limits.GetLow()), 0);
  VyrCrvParam middle;
  middle.SetParam(0.5, limits);
  EXPECT_EQ(circle->CompareParams(limits.GetLow(), middle), 2);
  VyrCrvParam found;
  EXPECT_EQ(circle->GetParam(circle->EvalPoint(limits.GetLow()), found), 1);
  // Either end is a right answer at the seam, though GetParam reports just one place.
  EXPECT_EQ(circle->CompareParams(limits.GetLow(), found) == 0 || circle->CompareParams(limits.GetHigh(), found) == 0,
            true);
}

TEST_F(Curves, AreRecognisedWhenMadeApartAndMoved) {
  const VyrMathLine axis({0, 0, 0}, VyrMathDirection(0, 0, 1));
  const VyrMathTransformation turn(0.3, axis), slide({}, {0, 0, 5});
  VyrLine* line = MakeLine({3, 0, 0}, {3, 0, 10});
  VyrLine* onAxis = MakeLine({0, 0, 0}, {0, 0, 10});
  VyrCircle* circle = Keep(factory_->CreateCircle(VyrMathPlane(), 4));
  VyrNurbsCurve *wave = MakeWave(), *sameWave = MakeWave();

  // A line may be moved along itself or, if it is the axis, turned; a circle may be turned about
  // its centre. The limits play no part, as the slid line covers another stretch.
  EXPECT_TRUE(line->IsInvariant(slide));
  EXPECT_FALSE(line->IsInvariant(turn));
  EXPECT_TRUE(onAxis->IsInvariant(turn));
  EXPECT_TRUE(circle->IsInvariant(turn));
  EXPECT_FALSE(circle->IsInvariant(slide));
  EXPECT_FALSE(wave->IsInvariant(turn));

  // Neither direction nor stretch matters: this one runs downwards from 30 to 20, outside the
  // limits of the first.
  EXPECT_TRUE(line->IsSameCurve(MakeLine({3, 0, 30}, {3, 0, 20})));
  EXPECT_FALSE(line->IsSameCurve(onAxis));
  EXPECT_TRUE(line->IsSameCurve(MakeLine(turn * VyrMathPoint(3, 0, 1), turn * VyrMathPoint(3, 0, 2)), &turn));
  // The second circle faces the other way and lies 5 higher, so it matches only with the slide and
  // without regard to its sense.
  EXPECT_TRUE(
      circle->IsSameCurve(Keep(factory_->CreateCircle(VyrMathPlane({0, 0, 5}, VyrMathVector(0, 0, -1)), 4)), &slide));
  // The two waves are separate objects with equal data, so the comparison cannot rest on identity.
  EXPECT_TRUE(wave->IsSameCurve(sameWave));
  EXPECT_FALSE(wave->IsSameCurve(sameWave, &slide));
  EXPECT_FALSE(wave->IsSameCurve(line));
}

TEST_F(Curves, LimitsAreOrderedAndCompared) {
  VyrLine *line = MakeLine({0, 0, 0}, {10, 0, 0}), *other = MakeLine({0, 0, 0}, {0, 10, 0});
  const auto at = [line](double t) { return VyrCrvParam(t, line); };
  VyrCrvLimits limits(at(8), at(2));
  EXPECT_EQ(limits.GetLow().GetParam(), 2);
  EXPECT_TRUE(limits.IsContaining(at(8.4), 0.5));
  EXPECT_FALSE(limits.IsContaining(at(8.4)));
  EXPECT_FALSE(limits.IsContaining(VyrCrvParam(5, other)));
  // A low end set above the high one pushes the high end along, from 8 to 9, so the order holds.
  limits.SetLow(at(9));
  EXPECT_EQ(limits.GetHigh().GetParam(), 9);

  struct Case {
    double low, high, common;
    bool isEmpty;
  };
  // Cut with 2 to 5, the first range leaves 3. The second touches at 5, which leaves length 0 but
  // is not empty. The third misses by 1 and gives -1, the gap as a negative length.
  for (const Case& c : {Case{1, 5, 3, false}, Case{5, 7, 0, false}, Case{6, 7, -1, true}}) {
    VyrCrvLimits range(at(2), at(5));
    EXPECT_DOUBLE_EQ(range.SetToIntersection({at(c.low), at(c.high)}), c.common);
    EXPECT_EQ(range.IsEmpty(), c.isEmpty);
  }
  // State 1 is that of limits holding nothing yet; the first parameter added makes them usable,
  // state 0. An end beyond VyrMathInfinite gives state 2.
  VyrCrvLimits grown;
  EXPECT_EQ(grown.GetState(), 1);
  grown.AddInside(at(4));
  EXPECT_EQ(grown.GetState(), 0);
  EXPECT_EQ(VyrCrvLimits(at(0), at(2 * VyrMathInfinite)).GetState(), 2);
}

TEST_F(Curves, RefuseWhatMakesNoSense) {
  VyrLine *line = MakeLine({0, 0, 0}, {10, 0, 0}), *other = MakeLine({0, 0, 0}, {0, 10, 0});
  VyrCircle* circle = Keep(factory_->CreateCircle(VyrMathPlane(), 1, 0, 1));
  const VyrCrvLimits before = circle->GetLimits();
  const double nan = std::nan("");
  EXPECT_THROW(line->EvalPoint(VyrCrvParam()), VyrError);
  EXPECT_THROW(line->EvalPoint(VyrCrvParam(nan, line)), VyrError);
  EXPECT_THROW(line->EvalPoint(VyrCrvParam(1, other)), VyrError);
  // On a circle of radius 1, a range of 7 is more than a full turn of 6.28.
  EXPECT_THROW(circle->SetLimits({VyrCrvParam(0, circle), VyrCrvParam(7, circle)}), VyrError);
  EXPECT_THROW(circle->SetLimits({}), VyrError);
  EXPECT_EQ(circle->GetLimits().GetHigh().GetParam(), before.GetHigh().GetParam());
  EXPECT_THROW(VyrCrvLimits(VyrCrvParam(1, line), VyrCrvParam(1, other)), VyrError);

  // The circle is the newest object at this point, so anything that the refused calls below left
  // in the factory would come after it.
  const VyrGeometry* last = circle;
  for (const double radius : {0.0, -1.0, nan, double(INFINITY)}) {
    EXPECT_EQ(factory_->CreateCircle(VyrMathPlane(), radius), nullptr) << radius;
  }
  // The angles are not put in order as limits are: an end before the start is refused.
  EXPECT_EQ(factory_->CreateCircle(VyrMathPlane(), 1, 2, 1), nullptr);
  EXPECT_EQ(factory_->CreateCircle(VyrMathPlane(), 1, 0, 7), nullptr);
  EXPECT_EQ(MakeLine({1, 1, 1}, {1, 1, 1}), nullptr);
  EXPECT_EQ(MakeLine({1, 1, 1}, {nan, 1, 1}), nullptr);
  EXPECT_EQ(factory_->CreatePLine(nullptr, {0, 0}, {1, 1}), nullptr);
  EXPECT_EQ(factory_->CreatePointOnCurve(nullptr, {}), nullptr);
  EXPECT_EQ(factory_->CreatePointOnCurve(line, VyrCrvParam(1, other)), nullptr);
  // Multiplicities of 3 and 4 call for 7 - 3 - 1 = 3 poles, and none are given. The next call
  // needs two and gets one.
  EXPECT_THROW(factory_->CreateNurbsCurve(3, {0, 1}, {3, 4}, {}), VyrError);
  EXPECT_THROW(factory_->CreateNurbsCurve(1, {0, 1}, {2, 2}, {{0, 0, 0}}), VyrError);
  EXPECT_EQ(factory_->Next(last), nullptr) << "a refused object stays in the factory";
}
