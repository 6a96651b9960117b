/*
 * Checks curves that are drawn in the parameter plane of a surface and followed in space. The
 * fixture lays the same four kinds of curve on six kinds of surface and adds a circle on a plane,
 * and the broad tests run over all of these, comparing evaluation with differences, boxes, inverse
 * search and plain space curves. Narrower tests then go to poles, borders and seams, where
 * rounding or a vanishing derivative matters. The last ones carry curves over to another surface
 * or move them together with their own.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "VyrCircle.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTorus.h"
#include "VyrTransfoManager.h"

namespace {

class PCurves : public FactoryTest {
protected:
  VyrPlane* MakePlane() { return Keep(factory_->CreatePlane(VyrMathPlane({1, 2, 3}, {1, 2, 0}, {0, 1, 1}))); }
  // Knots and poles must fit: in U the multiplicities add up to 10, which at degree 3 needs 10 - 3
  // - 1 = 6 poles, and in V 9 give 5. The inner loop runs over U, the order in which the poles are
  // handed over.
  VyrNurbsSurface* MakeWavySurface() {
    std::vector<VyrMathPoint> poles;
    for (int j = 0; j < 5; ++j) {
      for (int i = 0; i < 6; ++i) poles.emplace_back(i * 4, j * 5, 3 * std::sin(i * 2.0 + j));
    }
    return Keep(factory_->CreateNurbsSurface(3, {0, 7, 13, 20}, {4, 1, 1, 4}, 3, {0, 9, 20}, {4, 1, 4}, poles));
  }
  std::vector<VyrSurface*> MakeSurfaces() {
    const VyrMathAxis axis({1, 2, 3}, {1, 0, 1}, {0, 1, 0}, {-1, 0, 1});
    return {MakePlane(),
            Keep(factory_->CreateCylinder(axis, 6, 0, Vyr2PI, -20, 20)),
            Keep(factory_->CreateCone(axis, 12, 0.4, 0, Vyr2PI, -10, 20)),
            Keep(factory_->CreateSphere(axis, 12)),
            Keep(factory_->CreateTorus(axis, 20, 7, 0, Vyr2PI, -VyrPI, VyrPI)),
            MakeWavySurface()};
  }
  // Constant U, constant V, slanted, and a free curve, inside the limits of every surface above.
  VyrListPtrVyrPCurve MakeCurvesOn(VyrSurface* surface) {
    return {Keep(factory_->CreatePLine(surface, {5, 3}, {5, 11})),
            Keep(factory_->CreatePLine(surface, {15, 4}, {3, 4})),
            Keep(factory_->CreatePLine(surface, {3, 4}, {14, 8})),
            Keep(factory_->CreatePNurbsCurve(surface, 3, {0, 6, 12}, {4, 1, 4},
                                             {{3, 3}, {5, 9}, {9, 1}, {12, 5}, {14, 8}}))};
  }
  VyrListPtrVyrPCurve MakeAll() {
    VyrListPtrVyrPCurve all;
    for (VyrSurface* surface : MakeSurfaces()) all.Append(MakeCurvesOn(surface));
    all.Append(Keep(factory_->CreatePCircle(MakePlane(), {4, 5}, 3, -2, 1)));
    return all;
  }
};

std::string Name(const VyrPCurve* curve) {
  return std::string(curve->GetTypeName()) + " on " + curve->GetSurface()->GetTypeName();
}

}  // namespace

// Central differences are off by about the square of the step, 1e-8, well below the tolerances. At
// the ratios 0 and 1 one neighbour lies 1e-4 beyond the limits, so the curves must evaluate a
// little past their ends. The ratio 0.5 is left out; it would hit the inner knot of the free
// curve, where the third derivative may jump.
TEST_F(PCurves, DerivativesAgreeWithDifferencesInSpaceAndInTheParameterPlane) {
  for (const VyrPCurve* curve : MakeAll()) {
    for (const double ratio : {0.0, 0.3, 0.72, 1.0}) {
      VyrCrvParam at;
      at.SetParam(ratio, curve->GetLimits());
      const double t = at.GetParam(), step = 1e-4;
      VyrCrvEvalLocal here, before, after;
      curve->EvalAt(t, 3, here);
      curve->EvalAt(t - step, 2, before);
      curve->EvalAt(t + step, 2, after);
      EXPECT_LT(((after.point - before.point) / (2 * step) - here.d1).Norm(), 1e-6) << Name(curve) << " " << t;
      EXPECT_LT(((after.d1 - before.d1) / (2 * step) - here.d2).Norm(), 1e-6) << Name(curve) << " " << t;
      EXPECT_LT(((after.d2 - before.d2) / (2 * step) - here.d3).Norm(), 1e-5) << Name(curve) << " " << t;
      VyrPCrvEvalLocal flat, flatBefore, flatAfter;
      curve->EvalUVAt(t, 3, flat);
      curve->EvalUVAt(t - step, 2, flatBefore);
      curve->EvalUVAt(t + step, 2, flatAfter);
      EXPECT_LT(((flatAfter.uv - flatBefore.uv) * (0.5 / step) - flat.d1).Norm(), 1e-6) << Name(curve);
      EXPECT_LT(((flatAfter.d1 - flatBefore.d1) * (0.5 / step) - flat.d2).Norm(), 1e-6) << Name(curve);
      EXPECT_LT(((flatAfter.d2 - flatBefore.d2) * (0.5 / step) - flat.d3).Norm(), 1e-6) << Name(curve);
    }
  }
}

TEST_F(PCurves, BoxesHoldThePieceInSpaceAndInTheParameterPlane) {
  for (const VyrPCurve* curve : MakeAll()) {
    VyrCrvParam low, high, at, found;
    low.SetParam(0.15, curve->GetLimits());
    high.SetParam(0.8, curve->GetLimits());
    const VyrCrvLimits piece(low, high);
    VyrMathBox box;
    ASSERT_TRUE(curve->GetBoundingBox(box, &piece));
    const VyrSurLimits flatBox = curve->GetParamBox(&piece);
    for (int i = 0; i <= 50; ++i) {
      at.SetParam(i / 50.0, piece);
      const VyrSurParam uv = curve->EvalSurParam(at);
      EXPECT_TRUE(box.IsContaining(curve->EvalPoint(at), 1e-12)) << Name(curve) << " " << at;
      EXPECT_TRUE(flatBox.IsContaining(uv, 1e-12)) << Name(curve) << " " << at;
      // The inverse search has to find exactly one parameter and the one that was put in, so none
      // of these curves may cross itself.
      ASSERT_EQ(curve->GetParamAt(uv, found), 1) << Name(curve) << " " << at;
      EXPECT_NEAR(found.GetParam(), at.GetParam(), 1e-9);
    }
    // None of the curves comes near U = -8, so nothing may be found there.
    EXPECT_EQ(curve->GetParamAt({-8, 1}, found), 0);
  }
}

TEST_F(PCurves, ShowLinesAndCirclesWithTheirOwnParameters) {
  int shapes = 0;
  for (const VyrPCurve* curve : MakeAll()) {
    // GetMathCurve gives null for a curve that is neither line nor circle in space, and otherwise
    // an object that the caller must delete.
    const std::unique_ptr<VyrMathCurve> shape(curve->GetMathCurve());
    if (!shape) continue;
    ++shapes;
    VyrCrvEvalLocal start;
    curve->EvalAt(0, 1, start);
    for (const double ratio : {0.0, 0.4, 1.0}) {
      VyrCrvParam at;
      at.SetParam(ratio, curve->GetLimits());
      const auto* line = dynamic_cast<const VyrMathLine*>(shape.get());
      const auto* circle = dynamic_cast<const VyrMathCircle*>(shape.get());
      // A line takes the parameter of the curve as it is, a circle takes an angle, which is the
      // distance travelled divided by the radius. On the cylinder of radius 6 the curve at
      // constant V has speed 1, so parameter 6 gives the angle 1.
      const VyrMathPoint point =
          line ? line->Eval(at.GetParam()) : circle->Eval(at.GetParam() * start.d1.Norm() / circle->GetRadius());
      EXPECT_LT(point.DistanceTo(curve->EvalPoint(at)), 1e-9) << Name(curve);
    }
  }
  // Three lines and a circle on planes, and both iso-parametric lines of the four canonical surfaces.
  EXPECT_EQ(shapes, 4 + 8);
}

// At the pole a whole line of constant V shrinks to one point, so moving along it has speed 0,
// while a line running into the pole arrives with speed 1.
TEST_F(PCurves, StandStillAlongAPoleAndRunIntoIt) {
  VyrSphere* sphere = Keep(factory_->CreateSphere(VyrMathAxis(), 12));
  const double pole = VyrPIBY2 * 12;
  const VyrPLine *along = Keep(factory_->CreatePLine(sphere, {0, pole}, {30, pole})),
                 *into = Keep(factory_->CreatePLine(sphere, {7, 0}, {7, pole}));
  EXPECT_EQ(along->EvalFirstDerivative(VyrCrvParam(10, along)).Norm(), 0);
  EXPECT_LT(along->EvalPoint(VyrCrvParam(10, along)).DistanceTo({0, 0, 12}), 1e-12);
  EXPECT_NEAR(into->EvalFirstDerivative(into->GetLimits().GetHigh()).Norm(), 1, 1e-12);
  EXPECT_EQ(into->EvalSurParam(into->GetLimits().GetHigh()).GetV(), pole);
}

TEST_F(PCurves, ReachOnToTheBorderOfTheSurface) {
  VyrCylinder* cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(), 5, 0, VyrPI, -10, 10));
  VyrPLine* line = Keep(factory_->CreatePLine(cylinder, {3, 2}, {3, 4}));
  // The parameter is the length from the start at V = 2, so the borders at -10 and 10 lie at -12
  // and 8. Extend to 9 reports failure but still reaches 8, and parameter 2 keeps its place at V =
  // 4.
  EXPECT_EQ(line->GetMaxLimits().GetLow().GetParam(), -12);
  EXPECT_EQ(line->GetMaxLimits().GetHigh().GetParam(), 8);
  EXPECT_FALSE(line->Extend({VyrCrvParam(0, line), VyrCrvParam(9, line)}));
  EXPECT_EQ(line->GetLimits().GetHigh().GetParam(), 8);
  EXPECT_EQ(line->EvalSurParam(VyrCrvParam(2, line)).GetV(), 4);

  const double border = cylinder->GetLimits().GetHigh().GetU();
  // The line gains one rounding step in U over its length and so touches the border in U at
  // parameter 2. That must not stop it: the limit that counts is V = 10, at 8.
  const VyrPLine* along = Keep(factory_->CreatePLine(cylinder, {std::nextafter(border, 0), 2}, {border, 4}));
  EXPECT_NEAR(along->GetMaxLimits().GetHigh().GetParam(), 8, 1e-12);
}

// Weighting the last pole and dividing by its weight again can round the seam to a neighbouring
// number, and EXPECT_EQ allows none of that. The radius, which changes the seam and the last
// weight alike, tries many such pairs.
TEST_F(PCurves, EndExactlyOnASeam) {
  for (double radius = 1; radius < 3; radius += 0.1) {
    VyrCylinder* cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(), radius, 0, Vyr2PI, -10, 10));
    const double seam = cylinder->GetLimits().GetHigh().GetU();
    const VyrRawColldouble weights{1, 0.8, radius};
    const VyrPCurve* curve =
        Keep(factory_->CreatePNurbsCurve(cylinder, 2, {0, 1}, {3, 3}, {{1, 0}, {2, 3}, {seam, 1}}, &weights));
    EXPECT_EQ(curve->EvalSurParam(curve->GetLimits().GetHigh()).GetU(), seam) << radius;
  }
}

TEST_F(PCurves, HaveImagesOnTheirOwnSideOfASeamAndNoneBeyondTheTarget) {
  const auto makeCylinder = [&](double end) {
    return Keep(factory_->CreateCylinder(VyrMathAxis(), 5, 0, end, -10, 10));
  };
  VyrCylinder *source = makeCylinder(Vyr2PI), *narrow = makeCylinder(1);
  VyrPCurve* image = nullptr;
  VyrCrvParam q1, q2;
  // U = 0 and U = 5 * Vyr2PI are the same line in space, so only the curve itself tells which side
  // of the seam its image belongs on.
  for (const double side : {0.0, 5 * Vyr2PI}) {
    const VyrPLine* seam = Keep(factory_->CreatePLine(source, {side, 0}, {side, 4}));
    ASSERT_EQ(seam->GetImageOn(makeCylinder(Vyr2PI), {0, seam}, {4, seam}, image, q1, q2), 0);
    EXPECT_EQ(Keep(image)->EvalSurParam(q1).GetU(), side);
  }
  // The narrow cylinder ends at U = 5 and cannot hold a curve that runs to 20. The attempt must
  // leave the target alive and no new object behind round.
  const VyrPLine* round = Keep(factory_->CreatePLine(source, {0, 0}, {20, 0}));
  EXPECT_NE(round->GetImageOn(narrow, {0, round}, {20, round}, image, q1, q2), 0);
  EXPECT_FALSE(narrow->IsDeleted());
  EXPECT_EQ(factory_->Next(round), nullptr);
}

// turned lies in the same plane as plane but with another origin and, since its two directions
// cross to -5 in Z, the opposite normal. other is parallel at height 1 and can hold no image.
TEST_F(PCurves, HaveImagesOnSurfacesInTheSamePlace) {
  VyrPlane *plane = Keep(factory_->CreatePlane(VyrMathPlane())),
           *turned = Keep(factory_->CreatePlane(VyrMathPlane({5, 5, 0}, {1, 2, 0}, {2, -1, 0}))),
           *other = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 1})));
  VyrListPtrVyrPCurve curves = MakeCurvesOn(plane);
  curves.Append(Keep(factory_->CreatePCircle(plane, {4, 5}, 3, -2, 1)));
  for (VyrPCurve* curve : curves) {
    VyrPCurve* image = nullptr;
    VyrCrvParam p1, p2, q1, q2;
    // The points are given against the direction of the curve; q1 must still belong to p1 and q2
    // to p2.
    p1.SetParam(0.9, curve->GetLimits());
    p2.SetParam(0.2, curve->GetLimits());
    EXPECT_NE(curve->GetImageOn(other, p1, p2, image, q1, q2), 0);
    EXPECT_EQ(image, nullptr);
    ASSERT_EQ(curve->GetImageOn(turned, p1, p2, image, q1, q2), 0) << Name(curve);
    EXPECT_EQ(Keep(image)->GetSurface(), turned);
    EXPECT_EQ(image->GetTypeId(), curve->GetTypeId());
    EXPECT_LT(image->EvalPoint(q1).DistanceTo(curve->EvalPoint(p1)), 1e-9) << Name(curve);
    EXPECT_LT(image->EvalPoint(q2).DistanceTo(curve->EvalPoint(p2)), 1e-9) << Name(curve);
  }
}

TEST_F(PCurves, MoveWithTheirSurfaces) {
  const VyrMathTransformation turn(0.7, VyrMathLine({1, 1, 0}, VyrMathDirection(1, 2, 3)));
  const VyrMathTransformation mirror(VyrMath3x3Matrix({-1, 0, 0}, {0, 1, 0}, {0, 0, 1}), {4, 0, 0});
  const VyrMathTransformation scale(VyrMath3x3Matrix({3, 0, 0}, {0, 3, 0}, {0, 0, 3}), {0, 1, 0});
  for (const VyrMathTransformation& motion : {VyrMathTransformation(), turn, mirror, scale}) {
    for (VyrPCurve* curve : MakeAll()) {
      VyrTransfoManager manager(motion, factory_);
      // Only the curve is added, yet the image must rest on a surface of its own, even under the
      // motion that changes nothing.
      manager.Add(curve);
      ASSERT_EQ(manager.Run(), 0);
      const auto* image = static_cast<VyrPCurve*>(Keep(manager.ReadImage(curve)));
      ASSERT_NE(image, nullptr);
      EXPECT_NE(image->GetSurface(), curve->GetSurface());
      for (const double ratio : {0.0, 0.3, 1.0}) {
        VyrCrvParam from, to;
        // Points are matched by ratio, not by parameter, because scaling by 3 can stretch the
        // limits of the image.
        from.SetParam(ratio, curve->GetLimits());
        to.SetParam(ratio, image->GetLimits());
        EXPECT_LT((motion * curve->EvalPoint(from)).DistanceTo(image->EvalPoint(to)), 1e-9) << Name(curve);
      }
    }
  }
}
