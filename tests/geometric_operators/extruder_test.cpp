/*
 * Sweeps profiles along a line and about an axis and compares the results with places worked out
 * apart from the extruder. Extrude wraps a single call; CheckSweep uses it to build the face, then
 * edges on its border, then corners, and hands the earlier results on as neighbours, so the order
 * of these calls matters. CheckEdge measures an edge against the face it borders. One more test
 * treats a vertex that has places on both sides of a gap.
 */
#include <gtest/gtest.h>

#include <memory>

#include "FactoryGuard.h"
#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
#include "VyrMathConstants.h"
#include "VyrMathTransformation.h"
#include "VyrNurbsCurve.h"
#include "VyrPCurve.h"
#include "VyrPGMExtruded.h"
#include "VyrPGMExtruder.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"

namespace {

const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// Sweeps one edge with its ends, as a sweep of bodies does: the face, its edges, its vertices.
class Extruder : public FactoryTest {
protected:
  // Wraps the low or high end of the curve in a macro point of one point, to serve as a vertex
  // where an edge could stand.
  VyrMacroPoint* EndOf(VyrCurve* curve, bool isHigh) {
    const VyrCrvLimits limits = curve->GetLimits();
    return Keep(
        factory_->CreateMacroPoint({factory_->CreatePointOnCurve(curve, isHigh ? limits.GetHigh() : limits.GetLow())}));
  }
  // The flags tell edges from vertices. An edge has to be a VyrCurve, as it is cast to read its
  // limits; a vertex goes in with null limits. The caller owns the result.
  std::unique_ptr<VyrPGMExtruded> Extrude(VyrPGMExtruder& extruder, VyrGeometry* profile, bool isEdge,
                                          VyrGeometry* center, bool isCenterEdge,
                                          VyrListPtr<VyrPGMExtruded> neighbours = {},
                                          VyrListPtrVyrGeometry shared = {}) {
    const VyrCrvLimits profileLimits = isEdge ? static_cast<VyrCurve*>(profile)->GetLimits() : VyrCrvLimits();
    const VyrCrvLimits centerLimits = isCenterEdge ? static_cast<VyrCurve*>(center)->GetLimits() : VyrCrvLimits();
    // Both lists need one entry per neighbour, so a caller may leave `shared` empty.
    shared.Size(neighbours.Size());
    VyrRawCollint orientations;
    orientations.Size(neighbours.Size());
    return std::unique_ptr<VyrPGMExtruded>(extruder.Extrude(profile, isEdge ? &profileLimits : nullptr, center,
                                                            isCenterEdge ? &centerLimits : nullptr, neighbours, shared,
                                                            orientations, 1));
  }

  // `move` tells where a profile point stands at a ratio of the way.
  using Move = std::function<VyrMathPoint(const VyrMathPoint&, double)>;
  // The face is checked at its middle first. Then one pass takes the low ends of profile and way
  // and another the high ends, so two of the four corners are built.
  void CheckSweep(VyrPGMExtruder& extruder, VyrCurve* profile, VyrCurve* center, int surfaceType, const Move& move) {
    const auto face = Extrude(extruder, profile, true, center, true);
    auto* const surface = dynamic_cast<VyrSurface*>(Keep(face->GetResult()));
    ASSERT_NE(surface, nullptr);
    EXPECT_TRUE(surface->IsATypeOf(surfaceType)) << surface->GetTypeName();
    VyrCrvParam middle;
    middle.SetParam(0.5, profile->GetLimits());
    const VyrMathPoint inner = move(profile->EvalPoint(middle), 0.5);
    // Small steps stand in for derivatives: 1e-4 times the profile's derivative here, 1e-5 of the
    // way below. Their lengths do not matter, as just the sign of the product is used.
    const VyrMathVector along =
        move(profile->EvalPoint(middle) + profile->EvalFirstDerivative(middle) * 1e-4, 0.5) - inner;
    const VyrMathVector onwards = move(profile->EvalPoint(middle), 0.5 + 1e-5) - inner;
    VyrSurParam at;
    VyrMathVector normal;
    EXPECT_NE(surface->GetParam(inner, at), 0);
    EXPECT_LT(surface->EvalPoint(at).DistanceTo(inner), 1e-6);
    ASSERT_TRUE(surface->EvalNormal(at, normal));
    // The cross product of profile and way gives the normal expected of the sweep. If the
    // surface's own normal points against it, the face must report a changed orientation.
    EXPECT_EQ(face->IsOrientationChanged(), normal * (along ^ onwards) < 0);

    for (const bool isHigh : {false, true}) {
      // The profile at one end of the way, and the way of one end of the profile.
      const auto copy = Extrude(extruder, profile, true, EndOf(center, isHigh), false, {face.get()});
      const auto track = Extrude(extruder, EndOf(profile, isHigh), false, center, true, {face.get()});
      const VyrCrvLimits limits = profile->GetLimits();
      CheckEdge(*copy, *face, [&](double ratio) {
        VyrCrvParam t;
        t.SetParam(ratio, limits);
        return move(profile->EvalPoint(t), isHigh ? 1 : 0);
      });
      CheckEdge(*track, *face, [&](double ratio) {
        return move(profile->EvalPoint(isHigh ? limits.GetHigh() : limits.GetLow()), ratio);
      });
      // The corner comes last because it needs both edges as neighbours. Its macro point must hold
      // two points, both at the moved end of the profile.
      const auto corner =
          Extrude(extruder, EndOf(profile, isHigh), false, EndOf(center, isHigh), false, {copy.get(), track.get()});
      const auto* const point = dynamic_cast<const VyrMacroPoint*>(Keep(corner->GetResult()));
      ASSERT_NE(point, nullptr);
      EXPECT_EQ(point->GetNbPoints(), 2);
      for (int i = 1; i <= 2; ++i) {
        EXPECT_LT(point->GetPoint(i)->GetMathPoint().DistanceTo(
                      move(profile->EvalPoint(isHigh ? limits.GetHigh() : limits.GetLow()), isHigh ? 1 : 0)),
                  1e-6);
      }
      EXPECT_TRUE(dynamic_cast<VyrPointOnEdgeCurve*>(corner->GetResult(nullptr, nullptr, copy.get(), nullptr)));
    }
  }
  // The edge must consist of a single curve, the very object that it gives as its result for
  // `face`. Ratios 0.3 and 0.8 do not mirror each other, so an edge that runs backwards or at
  // another pace would show.
  void CheckEdge(const VyrPGMExtruded& edge, VyrPGMExtruded& face, const std::function<VyrMathPoint(double)>& place) {
    auto* const curve = dynamic_cast<VyrEdgeCurve*>(Keep(edge.GetResult()));
    ASSERT_NE(curve, nullptr);
    EXPECT_EQ(curve->GetNbCurves(), 1);
    EXPECT_EQ(edge.GetResult(nullptr, nullptr, &face, nullptr), curve->GetCurve(1));
    for (const double ratio : {0.0, 0.3, 0.5, 0.8, 1.0}) {
      VyrCrvParam t;
      t.SetParam(ratio, curve->GetLimits());
      EXPECT_LT(curve->EvalPoint(t).DistanceTo(place(ratio)), 1e-6) << ratio;
    }
  }
};

TEST_F(Extruder, SweepsAlongALine) {
  VyrCurve* const center = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 2), VyrMathPoint(0, 0, 9)));
  // The way begins 2 above the origin given to the extruder, so the profile is shifted as well as
  // swept: at ratio 0.5 by 2 + 3.5 = 5.5.
  const auto move = [](const VyrMathPoint& p, double ratio) { return p + kZ * (2 + 7 * ratio); };
  struct {
    const char* what;
    VyrCurve* profile;
    int type;
  } const cases[] = {
      {"line", Keep(factory_->CreateLine(VyrMathPoint(1, 2, 3), VyrMathPoint(4, 5, 5))), 0x6090004},
      {"arc", Keep(factory_->CreateCircle(VyrMathPlane({1, 2, 3}, kZ), 5, 1, 3)), 0x6051005},
      {"arc seen from below", Keep(factory_->CreateCircle(VyrMathPlane({1, 2, 3}, -kZ), 5, 1, 3)), 0x6051005},
      {"slanted arc", Keep(factory_->CreateCircle(VyrMathPlane({1, 2, 3}, {0, 1, 1}), 5, 1, 3)), 0x60d0004},
      {"spline", Keep(factory_->CreateNurbsCurve(3, {0, 20}, {4, 4}, {{0, 0, 0}, {5, 6, 0}, {12, 6, 2}, {18, 0, 0}})),
       0x60d0004},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    const std::unique_ptr<VyrPGMExtruder> extruder(VyrPGMCreateExtruderByLine(factory_, VyrMathO, nullptr));
    CheckSweep(*extruder, Keep(factory_->CreateEdgeCurve({one.profile})), Keep(factory_->CreateEdgeCurve({center})),
               one.type, move);
  }
}

// At a gap a vertex has places on both sides, and the first one may lie nearer to the far end of a short edge.
TEST_F(Extruder, KnowsTheEndsOfAShortEdgeBesideAGap) {
  VyrCurve* const center = Keep(factory_->CreateLine(VyrMathO, VyrMathPoint(0, 0, 5)));
  VyrCurve* const line = Keep(factory_->CreateLine(VyrMathO, VyrMathPoint(0.002, 0, 0)));
  VyrEdgeCurve* const edge = Keep(factory_->CreateEdgeCurve({line}));
  VyrPoint* const end = Keep(factory_->CreatePointOnEdgeCurve(edge, edge, edge->GetLimits().GetLow()));
  // This place is 0.002 from the far end of the edge but 0.004 from the end that belongs to the
  // vertex. Going by the nearest end would pick the wrong one.
  VyrPoint* const beyondGap = Keep(factory_->CreateCartesianPoint({0.004, 0, 0}));
  VyrMacroPoint* const vertex = Keep(factory_->CreateMacroPoint({beyondGap, end}));
  const std::unique_ptr<VyrPGMExtruder> extruder(VyrPGMCreateExtruderByLine(factory_, VyrMathO, nullptr));
  const auto face = Extrude(*extruder, edge, true, center, true);
  Keep(face->GetResult());
  // `end` goes along with the face as the shared point, which tells the end of the edge without
  // measuring distances.
  const auto track = Extrude(*extruder, vertex, false, center, true, {face.get()}, {end});
  const auto lid = Extrude(*extruder, edge, true, EndOf(center, true), false, {face.get()});
  // The track comes without a shared point and the lid with one. Both points of the corner must
  // still stand at x = 0.
  const auto corner =
      Extrude(*extruder, vertex, false, EndOf(center, true), false, {track.get(), lid.get()}, {nullptr, end});
  CheckEdge(*track, *face, [](double ratio) { return VyrMathPoint(0, 0, 5 * ratio); });
  Keep(lid->GetResult());
  const auto* const point = static_cast<VyrMacroPoint*>(Keep(corner->GetResult()));
  for (int i = 1; i <= 2; ++i) EXPECT_LT(point->GetPoint(i)->GetMathPoint().DistanceTo({0, 0, 5}), 1e-6);
}

TEST_F(Extruder, TurnsAboutAnAxis) {
  const VyrMathAxis axis;
  VyrCurve* const center = Keep(factory_->CreateCircle(VyrMathPlane(), 10, 0.5, 2.5));
  // The way turns from 0.5 to 2.5 radians, so at its middle a point is turned by 1.5. The centre's
  // radius of 10 has no part in this.
  const auto move = [](const VyrMathPoint& p, double ratio) {
    return VyrMathTransformation(0.5 + 2 * ratio, VyrMathLine(VyrMathO, VyrMathDirection(0, 0, 1))) * p;
  };
  // The first two profiles keep the same distance from the axis but run in opposite senses, so the
  // check of the orientation meets both.
  struct {
    const char* what;
    VyrCurve* profile;
    int type;
  } const cases[] = {
      {"parallel line", Keep(factory_->CreateLine(VyrMathPoint(5, 0, 0), VyrMathPoint(5, 0, 7))), 0x6051005},
      {"line down", Keep(factory_->CreateLine(VyrMathPoint(0, 5, 7), VyrMathPoint(0, 5, 0))), 0x6051005},
      {"radial line", Keep(factory_->CreateLine(VyrMathPoint(5, 0, 1), VyrMathPoint(8, 0, 1))), 0x6090004},
      {"slanted line", Keep(factory_->CreateLine(VyrMathPoint(5, 0, 1), VyrMathPoint(8, 0, 3))), 0x6053005},
      {"skew line", Keep(factory_->CreateLine(VyrMathPoint(5, 0, 1), VyrMathPoint(5, 3, 3))), 0x60a0004},
      {"arc round the axis", Keep(factory_->CreateCircle(VyrMathPlane({}, kX, kZ), 5, -1, 1)), 0x6052005},
      {"arc beside the axis", Keep(factory_->CreateCircle(VyrMathPlane({10, 0, 0}, kX, kZ), 3, 1, 3)), 0x6054005},
      {"spline", Keep(factory_->CreateNurbsCurve(3, {0, 20}, {4, 4}, {{4, 0, 0}, {5, 0, 6}, {12, 1, 6}, {18, 0, 0}})),
       0x60a0004},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    const std::unique_ptr<VyrPGMExtruder> extruder(VyrPGMCreateExtruderByCircle(factory_, axis, nullptr));
    CheckSweep(*extruder, Keep(factory_->CreateEdgeCurve({one.profile})), Keep(factory_->CreateEdgeCurve({center})),
               one.type, move);
  }
}

}  // namespace
