/*
 * Ties curves that run along one edge, each with its own pace, direction or range, into one edge
 * curve, and checks that a parameter on one of them names the same place on the others. The
 * fixture supplies arcs, lines and surfaces whose geometry agrees while their parametrisations
 * differ. A typical test binds such curves with senses of 1 or -1, may extend, narrow, rebuild or
 * update the result, and hands it to ExpectOnePlace for sampled conversions between the curves.
 * Circles, lines and p-lines are measured by length here, so on radius 10 a parameter is ten times
 * the angle.
 */
#include <gtest/gtest.h>
#include <array>

#include "FactoryGuard.h"
#include "VyrCircle.h"
#include "VyrCloneManager.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurveIterator.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCurve.h"
#include "VyrKroContainer.h"
#include "VyrLine.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrMergedCurve.h"
#include "VyrNurbsCurve.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"

namespace {

class EdgeCurves : public FactoryTest {
protected:
  // A quarter of the circle of radius 10 in z = 0: by angle, and as a rational curve, whose speed changes on the way.
  VyrCircle* MakeArc() {
    // The range is given as angles, but the parameters of the arc are lengths: it runs from 0 to
    // about 15.708, which is why tests use values such as 4 or 15 on it.
    return Keep(factory_->CreateCircle(VyrMathPlane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0)), 10, 0,
                                       VyrPIBY2));
  }
  VyrNurbsCurve* MakeRationalArc(bool isBackwards = false) {
    // With the cosine of 45 degrees as middle weight the quadratic curve is an exact quarter
    // circle. At parameter 0.5 both coordinates are (2.5 + 3.536) / 0.854 = 7.07, the point at 45
    // degrees.
    const VyrRawColldouble weights{1, VyrINVSQRT2, 1};
    std::vector<VyrMathPoint> poles{{10, 0, 0}, {10, 10, 0}, {0, 10, 0}};
    // The weights read the same from both ends, so turning the poles round is enough to reverse
    // the curve.
    if (isBackwards) std::reverse(poles.begin(), poles.end());
    return Keep(factory_->CreateNurbsCurve(2, {0, 1}, {3, 3}, poles, &weights));
  }
  // The whole circle in equal rational arcs, which keep pace with the angle at their ends and middles only.
  VyrNurbsCurve* MakeRationalCircle(int arcs) {
    VyrRawColldouble knots, weights;
    VyrRawCollint multiplicities;
    std::vector<VyrMathPoint> poles;
    // Even steps are poles on the circle, odd ones the corners where the tangents of two
    // neighbouring even poles meet. Three arcs give 7 poles, the corners at distance 20 with
    // weight 0.5.
    for (int i = 0; i <= 2 * arcs; ++i) {
      // Needs at least three arcs: with two, the corner weight would be the cosine of 90 degrees,
      // and the pole is divided by it.
      const double angle = i * VyrPI / arcs, weight = i % 2 ? std::cos(VyrPI / arcs) : 1;
      poles.emplace_back(10 * std::cos(angle) / weight, 10 * std::sin(angle) / weight, 0);
      weights.Append(weight);
      // Knots stand only where arcs join. The multiplicities must add up to the number of poles
      // plus 3: for three arcs 3 + 2 + 2 + 3 = 10 for 7 poles.
      if (i % 2) continue;
      knots.Append(i);
      multiplicities.Append(i == 0 || i == 2 * arcs ? 3 : 2);
    }
    return Keep(factory_->CreateNurbsCurve(2, knots, multiplicities, poles, &weights));
  }
  // From 0 to 40 on the x axis, at an even pace but between 5 and 8.
  VyrNurbsCurve* MakeUnevenLine() {
    VyrRawColldouble knots;
    VyrRawCollint multiplicities;
    std::vector<VyrMathPoint> poles{{0, 0, 0}};
    for (int i = 0; i <= 40; ++i) {
      knots.Append(i);
      multiplicities.Append(i == 0 || i == 40 ? 3 : 1);
      // Poles at 0, 0.5, 1.5 and so on to 40 make x equal to the parameter. The pole that belongs
      // at 6.5 is moved to 6.8 and acts only between the knots 5 and 8. It weighs 0.75 at 6.5, so
      // x is 6.725 there. The poles still rise, so the curve never turns back.
      poles.emplace_back(i == 6 ? 6.8 : std::min(i + 0.5, 40.0), 0, 0);
    }
    return Keep(factory_->CreateNurbsCurve(2, knots, multiplicities, poles));
  }
  // The u of the surface is a length as well, so a quarter turn is VyrPIBY2 * 10. A start angle
  // other than 0 moves the seam away from the arcs that begin at angle 0.
  VyrCylinder* MakeCylinder(double startAngle = 0) {
    return Keep(factory_->CreateCylinder(VyrMathAxis(), 10, startAngle, startAngle + Vyr2PI, -20, 20));
  }
  VyrPlane* MakeFloor() {
    return Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0))));
  }

  // Every curve of the edge curve, with the edge curve itself, tells the same places in the same order.
  void ExpectOnePlace(const VyrEdgeCurve& edgeCurve, double tolerance) {
    // The edge curve is a partner like its members, since its own parameters must convert too.
    // GetCurve counts from 1.
    std::vector<const VyrCurve*> curves{&edgeCurve};
    for (int i = 1; i <= edgeCurve.GetNbCurves(); ++i) curves.push_back(edgeCurve.GetCurve(i));
    for (const VyrCurve* from : curves) {
      // The same range is expressed on each curve in turn, so the samples are evenly spaced on a
      // different curve each time and a change of pace is met from both sides.
      const VyrCrvLimits limits = edgeCurve.ConvertLimits(edgeCurve.GetLimits(), from);
      for (const VyrCurve* to : curves) {
        // The product tells whether the two curves run the same way, whichever way each runs
        // against the edge curve.
        const short sense = edgeCurve.GetOrientation(from) * edgeCurve.GetOrientation(to);
        const VyrCrvLimits target = edgeCurve.ConvertLimits(edgeCurve.GetLimits(), to);
        // Ends are compared exactly, without a tolerance: the low end must become the very limit
        // of the other curve, its high one if the two run against each other.
        EXPECT_EQ(edgeCurve.ConvertParam(limits.GetLow(), to).GetParam(),
                  (sense > 0 ? target.GetLow() : target.GetHigh()).GetParam());
        // Starts beyond the range on the side the parameters come from, so that the first sample
        // passes the order check: below for sense 1, above for sense -1.
        double last = sense * -VyrMathInfinite;
        for (int i = 0; i <= 40; ++i) {
          VyrCrvParam at;
          at.SetParam(i / 40.0, limits);
          const VyrCrvParam converted = edgeCurve.ConvertParam(at, to);
          ASSERT_FALSE(converted.IsUnset());
          // Three demands on each sample: both parameters give one point in space, converting back
          // returns the first parameter, and the converted ones move strictly in one direction.
          // The last would catch a mapping that folds or stands still even where the points are
          // close.
          EXPECT_LT(from->EvalPoint(at).DistanceTo(to->EvalPoint(converted)), tolerance) << at;
          EXPECT_NEAR(edgeCurve.ConvertParam(converted, from).GetParam(), at.GetParam(), 1e-10);
          EXPECT_GT(sense * (converted.GetParam() - last), 0);
          last = converted.GetParam();
        }
      }
    }
  }
};

constexpr double kFoot = 1e-5;  // a hundredth of the resolution

}  // namespace

TEST_F(EdgeCurves, TieCurvesOfAnySpeedAndSense) {
  VyrCircle* arc = MakeArc();
  // Runs from angle 90 degrees back to 0 at height 0, so it covers the arc at the same pace but in
  // the other direction: length 4 on the arc is 15.708 - 4 on the p-line.
  VyrPLine* onCylinder = Keep(factory_->CreatePLine(MakeCylinder(), {VyrPIBY2 * 10, 0}, {0, 0}));
  struct Case {
    VyrListPtrVyrCurve curves;
    VyrRawCollint senses;
    int kind;
  };
  for (const Case& c :
       {Case{{arc, MakeArc()}, {1, 1}, 1}, Case{{arc, onCylinder}, {1, -1}, 2},
        Case{{arc, MakeRationalArc()}, {1, 1}, 3}, Case{{MakeRationalArc(), onCylinder, arc}, {1, -1, 1}, 3},
        Case{{onCylinder, MakeRationalArc(true), arc}, {1, 1, -1}, 3}}) {
    const VyrSimCurve* edgeCurve = Keep(factory_->CreateSimCurve(c.curves, c.senses));
    ASSERT_NE(edgeCurve, nullptr);
    // Lists count from 1, so these are the first two curves of each case. The cases expect 1 for
    // the same pace and direction, 2 for the same pace reversed, and 3 once a rational arc takes
    // part, whatever the senses.
    EXPECT_EQ(edgeCurve->GetMappingKind(c.curves[1], c.curves[2]), c.kind);
    EXPECT_LT(edgeCurve->GetGap(), kFoot);
    EXPECT_TRUE(edgeCurve->CheckValidity());
    ExpectOnePlace(*edgeCurve, kFoot);
  }
}

TEST_F(EdgeCurves, TieAndMergeClosedCurves) {
  const VyrRawColldouble weights{1, VyrINVSQRT2, 1, VyrINVSQRT2, 1, VyrINVSQRT2, 1, VyrINVSQRT2, 1};
  std::vector<VyrMathPoint> poles{{10, 0, 0},    {10, 10, 0}, {0, 10, 0},   {-10, 10, 0}, {-10, 0, 0},
                                  {-10, -10, 0}, {0, -10, 0}, {10, -10, 0}, {10, 0, 0}};
  const VyrMathPlane plane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0));
  VyrCircle* circle = Keep(factory_->CreateCircle(plane, 10));
  // The second round works with the poles reversed at the end of the first, so the rational circle
  // then runs clockwise. It starts and ends at (10, 0, 0) in both rounds.
  for (const int sense : {1, -1}) {
    VyrNurbsCurve* rational = Keep(factory_->CreateNurbsCurve(2, {0, 1, 2, 3, 4}, {3, 2, 2, 2, 3}, poles, &weights));
    ExpectOnePlace(*Keep(factory_->CreateSimCurve({circle, rational}, {1, sense})), kFoot);
    const VyrMergedCurve* merged = Keep(factory_->CreateMergedCurve(rational, circle));
    // The merged curve takes its direction from the rational curve, the first argument, so it is
    // the circle that shows the sense.
    EXPECT_EQ(merged->GetOrientation(circle), sense);
    EXPECT_TRUE(merged->IsClosed());
    ExpectOnePlace(*merged, kFoot);
    std::reverse(poles.begin(), poles.end());
  }
  // A part merged with the whole circle keeps only the part: angles 1 to 4 on radius 10 become
  // parameters 10 to 40.
  const VyrMergedCurve* arc = Keep(factory_->CreateMergedCurve(factory_->CreateCircle(plane, 10, 1, 4), circle));
  EXPECT_NEAR(arc->GetLimits().GetLow().GetParam(), 10, 1e-9);
  EXPECT_NEAR(arc->GetLimits().GetHigh().GetParam(), 40, 1e-9);
}

// Of one circle pushed aside the place that belongs to the first end is found just before the last one.
TEST_F(EdgeCurves, TieClosedCurvesThatBeginAGapApart) {
  const VyrMathVector along(1, 0, 0), across(0, 1, 0), aside(0.001, 0.0011, 0);
  VyrCircle* const circle = Keep(factory_->CreateCircle(VyrMathPlane(VyrMathO, along, across), 10));
  for (const int sense : {1, -1}) {
    // The two moves put the foot of the start on either side of the other circle's own start. For
    // aside and sense 1 it lies 0.0011 before it, which on a closed circle of length 62.8319 is
    // the parameter 62.8308. Taking that value for the low end would tie the circles almost a
    // whole turn apart, and the gap would far exceed the length of the push, about 0.0015.
    for (const VyrMathVector& move : {aside, -aside}) {
      VyrCircle* const other = Keep(factory_->CreateCircle(VyrMathPlane(VyrMathO + move, along, across * sense), 10));
      EXPECT_LT(Keep(factory_->CreateSimCurve({circle, other}, {1, sense}))->GetGap(), 1.01 * aside.Norm());
    }
  }
}

TEST_F(EdgeCurves, FollowEveryChangeOfPace) {
  // The rational circle agrees with the angle at the ends and middles of its arcs, so a tie that
  // looked only there would take the pace for even. Several arc counts move these places about.
  for (const int arcs : {3, 5, 10, 20}) {
    VyrCircle* circle = Keep(factory_->CreateCircle(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}), 10));
    const VyrSimCurve* edgeCurve = Keep(factory_->CreateSimCurve({circle, MakeRationalCircle(arcs)}, {1, 1}));
    EXPECT_LT(edgeCurve->GetGap(), kFoot) << arcs;
    ExpectOnePlace(*edgeCurve, kFoot);
  }
  const auto makeLine = [&](double from, double to) {
    return Keep(factory_->CreateLine(VyrMathPoint(from, 0, 0), VyrMathPoint(to, 0, 0)));
  };
  // Outside 5 to 8 the two lines agree exactly, so only a look inside that short stretch finds the
  // shift of up to about 0.2.
  VyrSimCurve* uneven = Keep(factory_->CreateSimCurve({makeLine(0, 40), MakeUnevenLine()}, {1, 1}));
  ExpectOnePlace(*uneven, kFoot);
  // The uneven curve comes in through an edge curve here, and the merged curve runs against it
  // from 40 to 0.
  ExpectOnePlace(*Keep(factory_->CreateMergedCurve(makeLine(40, 0), uneven)), kFoot);
}

TEST_F(EdgeCurves, FollowACurveThatNearlyStandsStill) {
  VyrCurve* const line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(8.59, 0, 0)));
  // The curve starts with a speed of 3 * 0.107 / 3.63 = 0.09, while its average is 8.59 / 3.79 =
  // 2.27. Near the start a tiny step on the line is therefore a large step in its parameter, where
  // a coarse tie would drift or fold.
  VyrCurve* const uneven = Keep(factory_->CreateNurbsCurve(
      3, {0, 3.63, 3.79}, {4, 1, 4}, {{0, 0, 0}, {0.107, 0, 0}, {7.56, 0, 0}, {8.27, 0, 0}, {8.59, 0, 0}}));
  ExpectOnePlace(*Keep(factory_->CreateMergedCurve(line, uneven)), kFoot);
}

// Both ends lie within the resolution of either end.
TEST_F(EdgeCurves, TieCurvesShorterThanTheResolution) {
  const auto makeLine = [&](double y) {
    return Keep(factory_->CreateLine(VyrMathPoint(0, y, 0), VyrMathPoint(0.0008, y, 0)));
  };
  VyrLine *const line = makeLine(0), *const other = makeLine(0.0001);
  VyrMathSetOfPointsND pairs(2);
  for (const double at : {0.0, 0.0008}) pairs.AddPoint(std::array{at, at}.data());
  VyrMergedCurve* const merged =
      factory_->CreateMergedCurve(line, line->GetLimits(), other, other->GetLimits(), &pairs);
  ASSERT_NE(merged, nullptr);
  EXPECT_NEAR(Keep(merged)->GetLimits().GetHigh().GetParam(), 0.0008, 1e-9);
}

TEST_F(EdgeCurves, TakeACurveThatCoversOnlyAPart) {
  VyrLine* line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(30, 0, 0)));
  VyrPLine* part = Keep(factory_->CreatePLine(MakeFloor(), {22, 0}, {10, 0}));
  VyrSimCurve* edgeCurve = Keep(factory_->CreateSimCurve(line));
  // Tied with sense -1, the p-line runs from x = 22 down to 10 and so covers only the middle of
  // the line. The limits of the edge curve stay those of the line.
  edgeCurve->AddCurve(part, 0.0, -1);
  EXPECT_EQ(edgeCurve->GetLimits().GetHigh().GetParam(), 30);
  // The p-line starts at 22 and runs backwards, so x = 15 is 22 - 15 = 7 along it.
  EXPECT_NEAR(edgeCurve->ConvertParam(VyrCrvParam(15, line), part).GetParam(), 7, 1e-9);
  EXPECT_LT(edgeCurve->GetGap(), 1e-9);
}

TEST_F(EdgeCurves, KeepBothSidesOfASeam) {
  VyrCylinder* cylinder = MakeCylinder();
  double lowU, lowV, highU, highV;
  cylinder->GetLimits().GetExtremities(lowU, lowV, highU, highV);
  // One straight line in space, but two p-lines on opposite borders of the surface, running
  // against each other.
  VyrPLine *left = Keep(factory_->CreatePLine(cylinder, {lowU, -5}, {lowU, 15})),
           *right = Keep(factory_->CreatePLine(cylinder, {highU, 15}, {highU, -5}));
  VyrSimCurve* seam = Keep(factory_->CreateSimCurve({left, right}, {1, -1}));
  EXPECT_EQ(seam->GetPCurve(cylinder), left);
  // Passing the p-curve found last asks for the next one on the same surface, and null ends the
  // search. This is how a caller reaches both sides of the seam.
  EXPECT_EQ(seam->GetPCurve(cylinder, left), right);
  EXPECT_EQ(seam->GetPCurve(cylinder, right), nullptr);
  EXPECT_EQ(seam->GetPCurve(MakeFloor()), nullptr);
  ExpectOnePlace(*seam, 1e-9);
  // The low end of the seam is the far end of the right p-line, so it must give the upper u border
  // itself and not the equal place on the lower one.
  const VyrSurParam low = right->EvalSurParam(seam->ConvertParam(seam->GetLimits().GetLow(), right));
  EXPECT_EQ(low.GetU(), highU);
  EXPECT_EQ(low.GetV(), -5);
  // The caller owns the returned curve, hence the unique_ptr.
  const std::unique_ptr<VyrMathCurve> shape(seam->GetMathCurve());
  ASSERT_NE(shape, nullptr);
  EXPECT_STREQ(shape->GetClassName(), "VyrMathLine");
  EXPECT_EQ(left->GetIsoParameter(), VyrIsoU);
}

TEST_F(EdgeCurves, MergeOverTheCommonRangeAndKnowAllParameters) {
  // A line with its p-line on the floor, and a longer edge of a wall that runs the other way.
  VyrLine* line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(30, 0, 0)));
  VyrPlane* floor = MakeFloor();
  VyrPlane* wall = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 0, 1))));
  VyrSimCurve* first = Keep(factory_->CreateSimCurve({line, factory_->CreatePLine(floor, {0, 0}, {30, 0})}, {1, 1}));
  VyrSimCurve* second = Keep(factory_->CreateSimCurve(factory_->CreatePLine(wall, {42, 0}, {10, 0})));
  VyrMergedCurve* merged = Keep(factory_->CreateMergedCurve(first, second));
  ASSERT_NE(merged, nullptr);
  // Counts the line and the two p-lines. The two edge curves that brought them are not counted,
  // though they can still be asked about below.
  EXPECT_EQ(merged->GetNbCurves(), 3);
  EXPECT_EQ(merged->GetReferenceCurve(), line);
  EXPECT_NEAR(merged->GetLimits().GetLow().GetParam(), 10, 1e-9);
  EXPECT_NEAR(merged->GetLimits().GetHigh().GetParam(), 30, 1e-9);
  EXPECT_LT(merged->GetGap(), 1e-9);
  ExpectOnePlace(*merged, 1e-9);

  EXPECT_EQ(merged->GetOrientation(second), -1);
  EXPECT_EQ(merged->GetOtherCurve(line), second);
  EXPECT_EQ(second->GetContainingCurve(), merged);
  // Parameter 20 on the second edge curve is x = 42 - 20 = 22, and the merged parameter equals x.
  const VyrCrvParam onSecond(20, second), onMerged = merged->ConvertParam(onSecond, merged);
  EXPECT_NEAR(onMerged.GetParam(), 22, 1e-9);
  EXPECT_NEAR(merged->EvalPoint(onSecond).GetX(), 22, 1e-9);

  // The ranges 0 to 30 and 40 to 50 share nothing, so there is no curve to make and the factory
  // answers null.
  EXPECT_EQ(
      factory_->CreateMergedCurve(line, Keep(factory_->CreateLine(VyrMathPoint(40, 0, 0), VyrMathPoint(50, 0, 0)))),
      nullptr);
  // Removing the merged curve must release its parts, or the second one would still name a
  // container that is gone.
  factory_->Remove(merged);
  EXPECT_EQ(second->GetContainingCurve(), nullptr);
}

// The foot of the first line's start lies well inside the second one, which runs askew.
TEST_F(EdgeCurves, TieTheEndsThatPairsName) {
  VyrLine* first = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(0.004, 0, 0)));
  VyrLine* second = Keep(factory_->CreateLine(VyrMathPoint(0, -0.006, 0), VyrMathPoint(0.006, 0.002, 0)));
  VyrMathSetOfPointsND pairs(2);
  // The second line has length 0.01 and direction (0.6, 0.8). The foot of the first line's start
  // is at 0.006 * 0.8 = 0.0048 on it, the foot of the end at 0.0072. The pairs name 0 and 0.01
  // instead, and they must win.
  const double ends[2][2] = {{0, 0}, {0.004, 0.01}};
  for (const double* pair : ends) pairs.AddPoint(pair);
  const VyrMergedCurve* merged =
      Keep(factory_->CreateMergedCurve(first, first->GetLimits(), second, second->GetLimits(), &pairs));
  ASSERT_NE(merged, nullptr);
  for (const double* pair : ends) EXPECT_NEAR(merged->ConvertParam({pair[0], first}, second).GetParam(), pair[1], 1e-9);
}

TEST_F(EdgeCurves, KeepStoredPlacesWhenTheyAreRebuilt) {
  VyrCircle* arc = MakeArc();
  VyrNurbsCurve* rational = MakeRationalArc();
  VyrMergedCurve* merged = Keep(factory_->CreateMergedCurve(arc, rational));
  VyrPointOnEdgeCurve* point = Keep(factory_->CreatePointOnEdgeCurve(merged, arc, VyrCrvParam(4, arc)));
  const VyrCrvParam onArc(4, arc), onMerged(7, merged);
  const VyrPointOnCurve* const ownPoints[] = {Keep(factory_->CreatePointOnEdgeCurve(merged, merged, onMerged)),
                                              Keep(factory_->CreatePointOnCurve(merged, onMerged))};
  // Both places are taken before the rebuild, which drops the arc and turns the direction round.
  const VyrMathPoint placeOnArc = merged->EvalPoint(onArc), placeOnMerged = merged->EvalPoint(onMerged);

  VyrPLine* onCylinder = Keep(factory_->CreatePLine(MakeCylinder(), {VyrPIBY2 * 10, 0}, {0, 0}));
  // The new reference runs the other way and starts at length 15.708. Stored parameters have to be
  // moved to it: 4 on the arc becomes 11.708, and 7 on the merged curve becomes 8.708.
  merged->Rebuild(onCylinder, onCylinder->GetLimits(), rational, rational->GetLimits());
  EXPECT_EQ(merged->GetReferenceCurve(), onCylinder);
  EXPECT_FALSE(merged->IsContaining(arc));
  // A parameter on the dropped arc must still evaluate to its old place, although the arc is no
  // longer a member.
  EXPECT_LT(merged->EvalPoint(onArc).DistanceTo(placeOnArc), kFoot);
  EXPECT_LT(merged->EvalPoint(onMerged).DistanceTo(placeOnMerged), kFoot);
  EXPECT_NEAR(point->GetParam().GetParam(), VyrPIBY2 * 10 - 4, kFoot);
  EXPECT_TRUE(point->GetParam().IsOnCurve(merged));
  for (const VyrPointOnCurve* own : ownPoints) EXPECT_NEAR(own->GetParam().GetParam(), VyrPIBY2 * 10 - 7, kFoot);

  // A copy of the point stands on a copy of the merged curve, which does without the replaced one.
  VyrGeoFactory* const elsewhere = VyrCreateKroContainer();
  VyrCloneManager copies(elsewhere);
  copies.Add(point);
  copies.Run();
  EXPECT_LT(static_cast<VyrPoint*>(copies.ReadImage(point))->GetMathPoint().DistanceTo(placeOnArc), kFoot);
  // Walks everything that was copied to the other factory. A circle among it would mean the copy
  // had dragged the replaced arc along.
  for (const VyrGeometry* object = nullptr; (object = elsewhere->Next(object));) {
    EXPECT_FALSE(object->IsATypeOf(VyrCircle::kTypeId));
  }
  VyrCloseKroContainer(elsewhere);
}

TEST_F(EdgeCurves, GrowWithAllTheirCurves) {
  struct Case {
    VyrListPtrVyrCurve curves;
    VyrRawCollint senses;
  };
  // Starting at angle -1 puts the lower u border at -10, so the p-line can grow to u = -0.5
  // without leaving the surface.
  VyrCylinder* cylinder = MakeCylinder(-1);
  for (const Case& c : {Case{{MakeArc(), Keep(factory_->CreatePLine(cylinder, {VyrPIBY2 * 10, 0}, {0, 0}))}, {1, -1}},
                        Case{{MakeArc(), MakeRationalArc()}, {1, 1}}}) {
    VyrSimCurve* edgeCurve = Keep(factory_->CreateSimCurve(c.curves, c.senses));
    const VyrCrvParam middle(6, edgeCurve);
    // Taken before growing: conversions inside the old range must come out the same afterwards.
    const double before = edgeCurve->ConvertParam(middle, c.curves[2]).GetParam();
    EXPECT_TRUE(edgeCurve->Extend({VyrCrvParam(-0.5, edgeCurve), VyrCrvParam(17, edgeCurve)}));
    EXPECT_NEAR(edgeCurve->GetLimits().GetHigh().GetParam(), 17, 1e-6);
    EXPECT_DOUBLE_EQ(edgeCurve->ConvertParam(middle, c.curves[2]).GetParam(), before);
    ExpectOnePlace(*edgeCurve, 2e-2);  // the spline leaves the circle beyond its old ends
  }
}

// Across an unbounded plane a line is longer than the plane is wide.
TEST_F(EdgeCurves, TakeTheirWholeLengthAgain) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO)));
  const double far = 0.9 * factory_->GetTolerance().GetInfinite();
  // The diagonal measures 2 * 0.9 * 1.414 = 2.55 times the infinite length of the factory. Limits
  // that the curve itself has reported must be accepted again after it was cut to 0 to 10.
  VyrCurve* const line = Keep(factory_->CreatePLine(plane, {-far, -far}, {far, far}));
  VyrEdgeCurve* const curve = Keep(factory_->CreateEdgeCurve({line}));
  const VyrCrvLimits whole = curve->GetLimits();
  curve->SetLimits({{0, curve}, {10, curve}});
  EXPECT_NO_THROW(curve->SetLimits(whole));
}

TEST_F(EdgeCurves, StayTiedWhenTheirLimitsAreWidened) {
  VyrCircle* arc = MakeArc();
  VyrNurbsCurve* rational = MakeRationalArc(true);
  const VyrCrvLimits part({3, arc}, {6, arc});
  // Only 3 to 6 of the arc is merged, while the rational curve comes with its whole range. The
  // wider limits set next lie inside both curves, so the tie must also hold where the merge did
  // not look.
  VyrMergedCurve* merged = Keep(factory_->CreateMergedCurve(arc, part, rational, rational->GetLimits()));
  merged->SetLimits({{0.5, arc}, {15, arc}});
  ExpectOnePlace(*merged, kFoot);
}

TEST_F(EdgeCurves, TellTheGapOfCurvesThatPartAsTheyGrow) {
  VyrLine* line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(10, 0, 0)));
  VyrSimCurve* edgeCurve = Keep(
      factory_->CreateSimCurve({line, factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(10, 5e-4, 0))}, {1, 1}));
  const VyrCrvLimits before = edgeCurve->GetLimits();
  const double gap = edgeCurve->GetGap();
  EXPECT_TRUE(edgeCurve->Extend({{0, line}, {100, line}}));
  // The lines part by 5e-4 at length 10, hence by ten times that at 100. The gap now exceeds the
  // resolution of 0.001, yet the curve stays valid and reports it.
  EXPECT_NEAR(edgeCurve->GetGap(), 5e-3, 1e-9);
  EXPECT_TRUE(edgeCurve->CheckValidity());
  // Going back to the old limits must bring back the old gap exactly, so the larger value may not
  // stick.
  edgeCurve->SetLimits(before);
  EXPECT_EQ(edgeCurve->GetGap(), gap);
}

TEST_F(EdgeCurves, KeepWhatTheyHaveGrownWhenTheyAreUpdated) {
  VyrMergedCurve* merged = Keep(factory_->CreateMergedCurve(factory_->CreateSimCurve(MakeArc()),
                                                            factory_->CreateSimCurve(MakeRationalArc(true))));
  ASSERT_TRUE(merged->Extend({{-1, merged}, {17, merged}}));
  // The arc began as 0 to 15.708. An update must not fall back to that range after the curve was
  // extended.
  merged->Update();
  EXPECT_NEAR(merged->GetLimits().GetLow().GetParam(), -1, 1e-9);
  EXPECT_NEAR(merged->GetLimits().GetHigh().GetParam(), 17, 1e-9);
  ExpectOnePlace(*merged, kFoot);
}

TEST_F(EdgeCurves, FollowTheirCurvesWhenTheyAreUpdated) {
  VyrLine* line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(30, 0, 0)));
  VyrPLine* onFloor = Keep(factory_->CreatePLine(MakeFloor(), {30, 0}, {0, 0}));
  VyrSimCurve* first = Keep(factory_->CreateSimCurve(line));
  VyrMergedCurve* merged = Keep(factory_->CreateMergedCurve(first, onFloor));
  // Only the first curve grows. The merged range is what all the curves share, so its high end
  // stays at 30 after the update.
  first->Extend({VyrCrvParam(-5, line), VyrCrvParam(40, line)});
  merged->Update();
  EXPECT_EQ(merged->GetLimits().GetHigh().GetParam(), 30) << "the p-line ends there";
  // On this p-line x = 30 - parameter, so -10 reaches x = 40 while 30 leaves the other end at x =
  // 0. The common range becomes 0 to 40.
  onFloor->Extend({VyrCrvParam(-10, onFloor), VyrCrvParam(30, onFloor)});
  first->AddCurve(Keep(factory_->CreatePLine(MakeFloor(), {-5, 0}, {40, 0})));
  merged->Update();
  EXPECT_NEAR(merged->GetLimits().GetHigh().GetParam(), 40, 1e-9);
  EXPECT_NEAR(merged->GetLimits().GetLow().GetParam(), 0, 1e-9);
  EXPECT_EQ(merged->GetNbCurves(), 3);
  ExpectOnePlace(*merged, 1e-9);
}

TEST_F(EdgeCurves, TieTheTwoSidesOfAnIntersection) {
  VyrCylinder* cylinder = MakeCylinder();
  VyrPlane* floor = MakeFloor();
  const VyrRawColldouble weights{1, VyrINVSQRT2, 1};
  VyrPNurbsCurve* onFloor =
      Keep(factory_->CreatePNurbsCurve(floor, 2, {0, 1}, {3, 3}, {{0, 10}, {10, 10}, {10, 0}}, &weights));
  VyrPLine* onCylinder = Keep(factory_->CreatePLine(cylinder, {0, 0}, {VyrPIBY2 * 10, 0}));
  VyrMathSetOfPointsND pairs(2);
  for (const double ratio : {0.0, 0.5, 1.0}) {
    const VyrCrvLimits a = onFloor->GetLimits(), b = onCylinder->GetLimits();
    VyrCrvParam s, t;
    // The curve on the floor runs from angle 90 degrees to 0, the one on the cylinder from 0 to
    // 90, so a ratio on one belongs to 1 - ratio on the other. At 0.5 both stand at 45 degrees.
    s.SetParam(ratio, a);
    t.SetParam(1 - ratio, b);
    const double pair[] = {s.GetParam(), t.GetParam()};
    pairs.AddPoint(pair);
  }
  VyrIntersectionCurve* curve = Keep(factory_->CreateIntersectionCurve(onFloor, onFloor->GetLimits(), onCylinder,
                                                                       onCylinder->GetLimits(), pairs, 2e-4));
  // The gap is the value handed in, not one measured anew, though the two sides lie closer
  // together.
  EXPECT_EQ(curve->GetGap(), 2e-4);
  EXPECT_EQ(curve->GetOtherCurve(onFloor), onCylinder);
  ExpectOnePlace(*curve, kFoot);
  // An intersection curve refuses to grow: Extend answers false and the limits stay as they were.
  EXPECT_FALSE(curve->Extend({VyrCrvParam(-1, curve), VyrCrvParam(5, curve)}));
  EXPECT_EQ(curve->GetLimits().GetLow().GetParam(), 0);
}

TEST_F(EdgeCurves, AreWalkedByKindAndSurface) {
  VyrPlane* floor = MakeFloor();
  VyrLine* line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(30, 0, 0)));
  VyrPLine* onFloor = Keep(factory_->CreatePLine(floor, {30, 0}, {0, 0}));
  VyrSimCurve* edgeCurve = Keep(factory_->CreateSimCurve({line, onFloor}, {1, -1}));
  // Three ways to walk one edge curve: all its curves, those of one type on whatever surface, and
  // those on one surface.
  VyrEdgeCurveIterator all(edgeCurve), pcurves(edgeCurve, nullptr, 0x3700003), onSurface(edgeCurve, floor);
  short sense = 0;
  EXPECT_EQ(all.Next(), line);
  EXPECT_EQ(all.Next(&sense), onFloor);
  EXPECT_EQ(sense, -1);
  EXPECT_EQ(all.Next(), nullptr);
  EXPECT_EQ(pcurves.GetNbCurves(), 1);
  EXPECT_EQ(onSurface.Next(), onFloor);
  // Aimed at another edge curve, the iterator keeps its surface. The new one holds only a line in
  // space, so nothing is found.
  onSurface.Set(Keep(factory_->CreateSimCurve(line)));
  EXPECT_EQ(onSurface.Next(), nullptr);
  VyrCrvLimits limits;
  EXPECT_EQ(edgeCurve->GetUnderlyingCurve(limits), line);
}

TEST_F(EdgeCurves, RefuseForeignCurvesAndParameters) {
  VyrLine *line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(30, 0, 0))),
          *other = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(0, 30, 0)));
  VyrSimCurve* edgeCurve = Keep(factory_->CreateSimCurve(line));
  // Conversions and queries about a curve that is not a member answer with unset or 0, while
  // evaluating a point and adding null throw. The failed AddCurve must leave the edge curve with
  // its one member. The factory functions refuse bad input with null.
  EXPECT_TRUE(edgeCurve->ConvertParam(VyrCrvParam(1, other), edgeCurve).IsUnset());
  EXPECT_TRUE(edgeCurve->ConvertParam(VyrCrvParam(1, line), other).IsUnset());
  EXPECT_EQ(edgeCurve->GetOrientation(other), 0);
  EXPECT_EQ(edgeCurve->GetMappingKind(line, other), 0);
  EXPECT_THROW(edgeCurve->EvalPoint(VyrCrvParam(1, other)), VyrError);
  EXPECT_THROW(edgeCurve->AddCurve(nullptr), VyrError);
  EXPECT_EQ(edgeCurve->GetNbCurves(), 1);
  EXPECT_EQ(factory_->CreateSimCurve(nullptr), nullptr);
  // Limits carry the curve they are measured on, so those of the other line are refused even
  // though their numbers would fit.
  const VyrCrvLimits foreign = other->GetLimits();
  EXPECT_EQ(factory_->CreateSimCurve(line, &foreign), nullptr);
  EXPECT_EQ(factory_->CreateEdgeCurve({line, nullptr}), nullptr);
  EXPECT_EQ(factory_->CreatePointOnEdgeCurve(edgeCurve, other, VyrCrvParam(1, other)), nullptr);
}
