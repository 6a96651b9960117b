/*
 * Checks how closed borders in the parameter plane of a surface part inside from outside. The
 * fixture turns curves and corners into pieces; the tests add them to a VyrFlatBorder as chains
 * and ask for areas, turns, regions and single places. With the default sense the region lies to
 * the left of a chain, so an outline runs anticlockwise with positive area and a hole clockwise
 * with negative area. Many chains have gaps or crossings, or run into poles, where a side has no
 * curve. Parameters on the round surfaces are lengths: a turn at radius r measures 2 pi r.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "VyrCylinder.h"
#include "VyrFlatBorder.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrMathAxis.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTorus.h"

namespace {

class FlatBorders : public FactoryTest {
protected:
  // A piece is a curve with the parameters where it starts and stops. A negative sense swaps them,
  // so the same curve can bound an outline one way and a hole the other way.
  VyrFlatBorder::Piece Along(const VyrPCurve* curve, int sense = 1) {
    const double low = curve->GetLimits().GetLow().GetParam(), high = curve->GetLimits().GetHigh().GetParam();
    return sense > 0 ? VyrFlatBorder::Piece{curve, low, high} : VyrFlatBorder::Piece{curve, high, low};
  }
  VyrFlatBorder::Piece Line(VyrSurface* surface, double u0, double v0, double u1, double v1) {
    return Along(Keep(factory_->CreatePLine(surface, {u0, v0, surface}, {u1, v1, surface})));
  }
  // The last corner is joined to the first by the modulus, so corners must not repeat the first
  // one. Their order decides whether the chain is an outline or a hole.
  std::vector<VyrFlatBorder::Piece> Polygon(VyrSurface* surface, const std::vector<VyrMathPoint2D>& corners) {
    std::vector<VyrFlatBorder::Piece> pieces;
    for (std::size_t i = 0; i < corners.size(); ++i) {
      const VyrMathPoint2D &a = corners[i], &b = corners[(i + 1) % corners.size()];
      pieces.push_back(Line(surface, a.GetX(), a.GetY(), b.GetX(), b.GetY()));
    }
    return pieces;
  }
};

}  // namespace

TEST_F(FlatBorders, PlaceInASquareWithARoundHoleFromBothSides) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  VyrPCurve* const circle = Keep(factory_->CreatePCircle(plane, {5, 5, plane}, 2, 0, Vyr2PI));
  VyrFlatBorder border(plane);
  border.AddChain(Polygon(plane, {{0, 0}, {10, 0}, {10, 10}, {0, 10}}));
  border.AddChain({Along(circle, -1)});
  EXPECT_NEAR(border.GetChains()[0]->GetArea(), 100, 1e-9);
  // The circle of radius 2 runs backwards here, hence minus pi times 4.
  EXPECT_NEAR(border.GetChains()[1]->GetArea(), -4 * VyrPI, 1e-9);
  // With sense -1 the region lies on the other side of its chains. Both chains are reversed as
  // well, so the two borders must agree everywhere.
  VyrFlatBorder turned(plane, -1);
  turned.AddChain(Polygon(plane, {{0, 0}, {0, 10}, {10, 10}, {10, 0}}));
  turned.AddChain({Along(circle)});
  for (double u = -1.5; u < 12; u += 0.5) {
    for (double v = -1.5; v < 12; v += 0.5) {
      const double radius = std::hypot(u - 5, v - 5);
      // Places on the border itself are left out, as they belong to neither side.
      if (std::abs(radius - 2) < 1e-3 || u == 0 || u == 10 || v == 0 || v == 10) continue;
      const bool isInside = u > 0 && u < 10 && v > 0 && v < 10 && radius > 2;
      EXPECT_EQ(border.IsInside({u, v}), isInside) << u << " " << v;
      EXPECT_EQ(turned.IsInside({u, v}), isInside) << u << " " << v;
    }
  }
}

TEST_F(FlatBorders, KnownPiecesMeasureTheSame) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  const std::vector<VyrFlatBorder::Piece> square = Polygon(plane, {{0, 0}, {10, 0}, {10, 10}, {0, 10}});
  // A clockwise circle in two uneven pieces. Its parameter is a length up to 2 x 2 pi = 4 pi, so
  // the pieces run from 4 pi to 1 and from 1 to 0.
  const auto makeHalves = [&](double u, double v) {
    const VyrPCurve* const circle = Keep(factory_->CreatePCircle(plane, {u, v, plane}, 2, 0, Vyr2PI));
    return std::vector<VyrFlatBorder::Piece>{{circle, 4 * VyrPI, 1}, {circle, 1, 0}};
  };
  const std::vector<VyrFlatBorder::Piece> hole = makeHalves(3, 3), added = makeHalves(8.5, 7);
  VyrMathPoint2D low, high;
  VyrFlatBorder before(plane);
  before.AddChain(square);
  before.AddChain(hole);
  before.GetExtremities(low, high);
  // `after` gets the earlier border to draw on and `fresh` does not. Whatever is taken over must
  // not change a result.
  VyrFlatBorder fresh(plane), after(plane, 1, &before);
  for (VyrFlatBorder* const border : {&fresh, &after}) {
    // The known hole comes back with its pieces in the other order and ahead of the square, so
    // neither the place in a chain nor the place of the chain matches the earlier border.
    border->AddChain({hole[1], hole[0]});
    border->AddChain(added);
    border->AddChain(square);
    border->Close();
    border->GetExtremities(low, high);
    EXPECT_NEAR(low.GetX(), 0, 1e-9);
    // The added circle reaches 8.5 + 2 = 10.5, past the square, so the extremes have to take in
    // the new chain too.
    EXPECT_NEAR(high.GetX(), 10.5, 1e-6);
    EXPECT_NEAR(border->GetChains()[0]->GetArea(), -4 * VyrPI, 1e-9);
    EXPECT_NEAR(border->GetChains()[1]->GetArea(), -4 * VyrPI, 1e-9);
    EXPECT_NEAR(border->GetChains()[2]->GetArea(), 100, 1e-9);
  }
  for (double u = 0.3; u < 10; u += 0.7) {
    for (double v = 0.3; v < 10; v += 0.7) EXPECT_EQ(after.IsInside({u, v}), fresh.IsInside({u, v})) << u << " " << v;
  }
}

// A notch in an outline of arcs.
TEST_F(FlatBorders, TakeMostOfACutOutlineFromTheOneBefore) {
  constexpr int kArcs = 24;
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  const VyrPCurve* const circle = Keep(factory_->CreatePCircle(plane, {0, 0, plane}, 10, 0, Vyr2PI));
  const VyrCrvLimits limits = circle->GetLimits();
  const double turn = limits.GetHigh().GetParam() - limits.GetLow().GetParam();
  std::vector<VyrFlatBorder::Piece> outline;
  // The parameters count from 0, which relies on the circle's low limit being 0. Neighbouring arcs
  // work out their common end by the same formula and so meet exactly.
  for (int i = 0; i < kArcs; ++i) outline.push_back({circle, turn * i / kArcs, turn * (i + 1) / kArcs});
  VyrFlatBorder before(plane);
  before.AddChain(outline);

  const double angle = Vyr2PI / kArcs;  // the second arc gives way to its two radii
  const auto end = [&](int i) { return VyrMathPoint2D(10 * std::cos(i * angle), 10 * std::sin(i * angle)); };
  // The first radius replaces the arc and the second is put right behind it. The other 23 arcs
  // keep their curve and parameters but those after the notch move up by one place.
  outline[1] = Line(plane, end(1).GetX(), end(1).GetY(), 0, 0);
  outline.insert(outline.begin() + 2, Line(plane, 0, 0, end(2).GetX(), end(2).GetY()));
  VyrFlatBorder after(plane, 1, &before);
  // One sector of 24 is gone: 100 pi x 23 / 24, about 301.07.
  EXPECT_NEAR(after.AddChain(outline).GetArea(), 100 * VyrPI * (kArcs - 1) / kArcs, 1e-6);
  // Halfway between the ends of the lost arc at about 7.9 from the centre, well within the notch.
  EXPECT_FALSE(after.IsInside(end(1) * 0.4 + end(2) * 0.4));
  // Sectors 0 and 2 lie on either side of the notch, 12 lies across, and 23 closes the circle.
  for (const int i : {0, 2, 12, 23}) EXPECT_TRUE(after.IsInside(end(i) * 0.45 + end(i + 1) * 0.45)) << i;
}

// Teeth of 1 by 2 with gaps of 1 on a base with a square hole under each tooth.
TEST_F(FlatBorders, CombOfManyTeethAndHoles) {
  constexpr int kTeeth = 100;
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  std::vector<VyrMathPoint2D> corners{{0, 0}, {2 * kTeeth, 0}};
  // Runs from right to left, so that the outline stays anticlockwise. At u = 200 it adds the floor
  // of a gap from 200 to 199 and the top of a tooth from 199 to 198.
  for (double u = 2 * kTeeth; u > 0; u -= 2) {
    corners.insert(corners.end(), {{u, 1}, {u - 1, 1}, {u - 1, 3}, {u - 2, 3}});
  }
  VyrFlatBorder border(plane);
  border.AddChain(Polygon(plane, corners));
  for (double u = 0.25; u < 2 * kTeeth; u += 2) {
    border.AddChain(Polygon(plane, {{u, 0.25}, {u, 0.75}, {u + 0.5, 0.75}, {u + 0.5, 0.25}}));
  }
  // The rounds -1 and 100 probe beyond both ends of the comb, where nothing may be inside.
  for (int i = -1; i <= kTeeth; ++i) {
    const bool isBetween = i >= 0 && i < kTeeth;
    // At 2i + 0.4 the way up passes the base below the hole, the base above it and the tooth. The
    // next check takes the places beneath the comb, in the hole and above the tooth.
    for (const double v : {0.1, 0.9, 2.9}) EXPECT_EQ(border.IsInside({2 * i + 0.4, v}), isBetween) << i << " " << v;
    for (const double v : {-0.1, 0.5, 3.1}) EXPECT_FALSE(border.IsInside({2 * i + 0.4, v})) << i << " " << v;
    EXPECT_FALSE(border.IsInside({2 * i + 1.6, 1.1}));
  }
  EXPECT_TRUE(border.BoundsOneRegion());
  EXPECT_EQ(border.GroupRegions().size(), 1u);
  // An anticlockwise square within the first hole, which runs from 0.25 to 0.75, is an island and
  // so a region of its own.
  border.AddChain(Polygon(plane, {{0.3, 0.3}, {0.6, 0.3}, {0.6, 0.6}, {0.3, 0.6}}));
  EXPECT_FALSE(border.BoundsOneRegion());
  EXPECT_EQ(border.GroupRegions().size(), 2u);
}

// Joined sheets meet within a tolerance only.
TEST_F(FlatBorders, NothingGetsInThroughAGapBetweenPieces) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  VyrFlatBorder border(plane);
  // Two joints stand open by 0.01: at the lower right between v = 0 and 0.01, and at the upper
  // left between 10.01 and 10.
  border.AddChain({Line(plane, 0, 0, 10, 0), Line(plane, 10, 0.01, 10, 10), Line(plane, 10, 10, 0, 10.01),
                   Line(plane, 0, 10, 0, 0)});
  // These places lie level with the gap on the right, where a way straight to the left could slip
  // in without meeting a side.
  for (double v = -0.001; v < 0.012; v += 0.001) EXPECT_FALSE(border.IsInside({12, v})) << v;
  EXPECT_TRUE(border.IsInside({9.99, 0.005}));
  EXPECT_FALSE(border.IsInside({-3, 10.005}));
}

TEST_F(FlatBorders, PiecesThatPassOneAnotherEncloseNothingOutside) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  VyrFlatBorder border(plane);
  // The last two pieces cross at (0.01, 0) and run on a little beyond it. The tiny loop past the
  // crossing must not make places far to the lower left count as inside.
  border.AddChain({Line(plane, 10, 0, 10, 10), Line(plane, 10, 10, 0.01, 10), Line(plane, 0.01, 10, 0.01, -0.001),
                   Line(plane, -0.01, 0, 10, 0)});
  for (double u = -10.02; u < -9.98; u += 0.001) EXPECT_FALSE(border.IsInside({u, -5})) << u;
  EXPECT_TRUE(border.IsInside({0.02, 0.01}));
}

// They cross three gaps away from where they end.
// Two arcs leave a corner with one tangent. The gap there lets them pass one another for a while.
TEST_F(FlatBorders, ACuspIsNoWayIn) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  const auto makeArc = [&](double centre, double radius, double from, double to) {
    return Keep(factory_->CreatePCircle(plane, {0, centre, plane}, radius, from, to));
  };
  // The inner circle is lowered by the gap, so near the corner it runs beneath the outer one. They
  // cross where u squared / 20 = 0.0005, at about u = 0.1, which is also about where the short
  // first arc ends.
  constexpr double kGap = 5e-4, kBottom = -VyrPIBY2;
  VyrFlatBorder border(plane);
  border.AddChain({Along(makeArc(10, 10, kBottom, kBottom + 0.01)), Along(makeArc(10, 10, kBottom + 0.01, 0)),
                   Line(plane, 10, 10, 5, 5 - kGap), Along(makeArc(5 - kGap, 5, kBottom, 0), -1)});
  for (double u = 0.3; u < 9.5; u += 0.4) {
    for (double v = 0.1; v < 10; v += 0.4) {
      const double outer = std::hypot(u, v - 10), inner = std::hypot(u, v - 5), left = v - u;
      // The formulas leave out the shift of 5e-4, so places within 0.01 of a side are skipped.
      if (std::abs(outer - 10) < 0.01 || std::abs(inner - 5) < 0.01 || std::abs(left) < 0.01) continue;
      // The region lies within the large circle, outside the small one and below the diagonal that
      // joins their ends.
      EXPECT_EQ(border.IsInside({u, v}), outer < 10 && inner > 5 && left < 0) << u << " " << v;
    }
  }
}

TEST_F(FlatBorders, PiecesThatPassOneAnotherAtASlantEncloseNothingOutside) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  VyrFlatBorder border(plane);
  // The slanted piece follows v = (10 - u) / 3 and meets the level one at u = 9.94, before either
  // reaches its end at u = 10.
  border.AddChain({Line(plane, 8, 0.02, 10, 0.02), Line(plane, 10, 0, 8, 2.0 / 3)});
  for (double way = -0.2; way < 0.3; way += 0.01) {
    for (const double aside : {-0.005, 0.005}) {
      // Follows the slanted piece and its extension past the end, 0.005 below and above. At way =
      // -0.1 the lower place has v = 0.0283, still above 0.02 and thus inside; nearer to the tip
      // both are outside.
      const VyrMathPoint2D at(10 + way, -way / 3 + aside);
      const bool isInside = at.GetY() > 0.02 && aside < 0;
      EXPECT_EQ(border.IsInside(at), isInside) << at.GetX() << " " << at.GetY();
    }
  }
}

// The lower side swings over to the other side of its chord at the middle.
TEST_F(FlatBorders, ASideThatBendsBothWaysPartsTheRegionWhereItRuns) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  constexpr double kSwing = 0.6;
  VyrFlatBorder border(plane);
  std::vector<VyrFlatBorder::Piece> pieces = Polygon(plane, {{0, 0}, {10, 0}, {10, 10}, {0, 10}});
  // Evenly spaced poles make u = 10 t, so the height of the side can be written as a formula of u.
  // At t = 0.25 it is 0.169 above the chord, at t = 0.75 as much below.
  const std::vector<VyrSurParam> poles{{0, 0}, {10.0 / 3, kSwing}, {20.0 / 3, -kSwing}, {10, 0}};
  pieces[0] = Along(Keep(factory_->CreatePNurbsCurve(plane, 3, {0, 1}, {4, 4}, poles)));
  border.AddChain(pieces);
  for (double u = 0.25; u < 10; u += 0.25) {
    const double t = u / 10, v = 3 * kSwing * t * (1 - t) * (1 - 2 * t);
    EXPECT_TRUE(border.IsInside({u, v + 0.01})) << u;
    EXPECT_FALSE(border.IsInside({u, v - 0.01})) << u;
  }
}

// At its ends it leans the other way, and ways that run along it meet it three times.
TEST_F(FlatBorders, ASideLikeABellPartsTheRegionWhereItRuns) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  std::vector<VyrSurParam> poles;
  // The count of poles so far gives the next u, spaced so that u runs evenly from 0 to 80. The
  // heights of -0.1 make the curve dip at both ends before it rises.
  for (const double height : {0.0, -0.1, 1.0, 2.0, 1.0, -0.1, 0.0})
    poles.emplace_back(80.0 / 6 * static_cast<double>(poles.size()), height, plane);
  const VyrPCurve* const bell = Keep(factory_->CreatePNurbsCurve(plane, 6, {0, 80}, {7, 7}, poles));
  VyrFlatBorder border(plane);
  border.AddChain({Along(bell), Line(plane, 80, 0, 80, 3), Line(plane, 80, 3, 0, 3), Line(plane, 0, 3, 0, 0)});
  for (double at = 1; at < 80; at += 1) {
    const VyrSurParam side = bell->EvalSurParam({at, bell});
    // The crest is at about 1.08, so even 0.3 above the curve stays below the lid at v = 3.
    for (const double above : {-0.3, -0.05, -0.01, 0.01, 0.05, 0.3})
      EXPECT_EQ(border.IsInside({side.GetU(), side.GetV() + above}), above > 0) << side.GetU() << " " << above;
  }
}

// Parted ever finer, it would seem to bend in the rounding of its places.
TEST_F(FlatBorders, APieceWithHardlyAnyLengthIsOneChord) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  const std::vector<VyrSurParam> poles{{0, 0}, {1, 2}, {3, -2}, {4, 1}};
  const VyrPCurve* const curve = Keep(factory_->CreatePNurbsCurve(plane, 3, {0, 5}, {4, 4}, poles));
  // Doubles near 2 are about 4.4e-16 apart, so the shortest of these pieces spans only some twenty
  // steps of its parameter.
  for (const double length : {1e-12, 1e-13, 1e-14}) {
    VyrFlatBorder border(plane);
    border.AddChain({{curve, 2, 2 + length}});
    EXPECT_EQ(border.GetChains()[0]->GetChords().size(), 1u) << length;
  }
}

// A slit whose sides have passed one another beside its tip, by less than the resolution.
TEST_F(FlatBorders, ATipWhoseSidesCrossThrowsNoShadow) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  VyrFlatBorder border(plane);
  border.AddChain(Polygon(plane, {{0, 0}, {10, 0}, {10, 10}, {0, 10}}));
  // The upper side first dips below v = 5 by less than 1e-4 and comes up through it at about u =
  // 2.45. Up to there the slit is turned inside out.
  const std::vector<VyrSurParam> poles{{2, 5}, {4, 4.999}, {6, 4.999}, {8, 5.5}};
  border.AddChain({Along(Keep(factory_->CreatePNurbsCurve(plane, 3, {0, 1}, {4, 4}, poles))), Line(plane, 8, 5.5, 8, 5),
                   Line(plane, 8, 5, 2, 5)});
  // Covers the stretch from the tip to just past the crossing, at heights outside the slit. A way
  // that meets the sides there in the wrong order would find the places outside.
  for (double u = 2; u < 2.6; u += 0.05) {
    for (const double v : {3.0, 4.9, 5.1, 5.5, 7.0}) EXPECT_TRUE(border.IsInside({u, v})) << u << " " << v;
  }
  EXPECT_FALSE(border.IsInside({7.5, 5.2}));
}

// Its sides cross before they meet. On a surface that is closed both ways most places seemed to be inside.
TEST_F(FlatBorders, AHairThinLensHoldsNothingFarAway) {
  VyrTorus* const ring = Keep(factory_->CreateTorus(VyrMathAxis(), 7, 1.5, 0, Vyr2PI, 0, Vyr2PI));
  VyrFlatBorder border(ring);
  // The sides cross at about v = 7.97. Below that the loop runs anticlockwise, above it clockwise,
  // and the whole is about 0.001 wide.
  border.AddChain(Polygon(ring, {{11, 7.85},
                                 {11.00025, 7.9},
                                 {11.00025, 7.95},
                                 {10.9995, 8.015},
                                 {11, 8.033},
                                 {11.0005, 8.015},
                                 {10.99975, 7.95},
                                 {10.99975, 7.9}}));
  // The places step across most of the ring and on past the seam of the tube at 3 pi, without
  // hitting the lens.
  for (int i = 0; i < 40; ++i) EXPECT_FALSE(border.IsInside({1.03 * i, 7.95 + 0.07 * i})) << i;
}

TEST_F(FlatBorders, AHoleThatTouchesTheBorderIsInTheRegion) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  const auto makeBorder = [&](double angle, double reach) {
    VyrFlatBorder border(plane);
    border.AddChain({Along(Keep(factory_->CreatePCircle(plane, {0, 0, plane}, 10, 0, Vyr2PI)))});
    const VyrMathPoint2D tip(reach * std::cos(angle), reach * std::sin(angle));
    // A clockwise triangle from the tip through the centre. With reach 10 its tip lies on the
    // circle, with reach 9 it stays 1 away; the angle varies where the two touch.
    border.AddChain(Polygon(plane, {tip, {0, 0}, {-tip.GetY() / 2, tip.GetX() / 2}}));
    return border.BoundsOneRegion();
  };
  for (double angle = 0; angle < Vyr2PI; angle += VyrPI / 12) {
    EXPECT_TRUE(makeBorder(angle, 10)) << angle;
    EXPECT_TRUE(makeBorder(angle, 9)) << angle;
  }
}

// Ahead of the hole there is but a narrow tip of the region.
TEST_F(FlatBorders, AHoleBesideTheBorderIsOutOfTheRegion) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  VyrFlatBorder border(plane);
  border.AddChain(Polygon(plane, {{8.1, 2.8}, {3.9, 8.7}, {9.42, 2.25}, {3.7, 9.7}, {1.1, 1.7}}));
  // This hole lies just beneath the lower side of the outline, which is at v = 2.69 above the
  // corner at u = 7.4. Meeting the outline on the way is not enough to belong to it.
  border.AddChain(Polygon(plane, {{7.4, 2.03}, {5.8, 0.5}, {5.3, 2.1}}));
  EXPECT_FALSE(border.BoundsOneRegion());
}

TEST_F(FlatBorders, BandRoundACylinderHasTwoChainsThatTurn) {
  VyrCylinder* const cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(), 2, 0, Vyr2PI, -10, 10));
  const double turn = 2 * Vyr2PI;
  VyrFlatBorder border(cylinder);
  // A single piece that ends a whole turn from where it starts is closed on the cylinder. It runs
  // forwards, so the region lies above it.
  border.AddChain({Line(cylinder, 0, 1, turn, 1)});
  // In two pieces, and a whole turn away.
  border.AddChain({Line(cylinder, 2 * turn, 4, 1.5 * turn, 4), Line(cylinder, turn / 2, 4, 0, 4)});
  border.AddChain(
      Polygon(cylinder, {{turn - 1, 2}, {turn - 1, 3}, {turn + 1, 3}, {turn + 1, 2}}));  // a window on the seam
  // One border goes round forwards and the other backwards, and together they bound the band. The
  // window does not go round and keeps a plain area of minus 2 x 1.
  EXPECT_EQ(border.GetChains()[0]->GetTurns(0), 1);
  EXPECT_EQ(border.GetChains()[1]->GetTurns(0), -1);
  EXPECT_NEAR(border.GetChains()[2]->GetArea(), -2, 1e-9);
  EXPECT_EQ(border.GroupRegions().size(), 1u);
  for (double u = 0.15; u < turn; u += 0.3) {
    for (const double v : {0.5, 1.5, 2.5, 3.5, 4.5}) {
      // The window reaches 1 to either side of the seam, so it shows at both ends of the range of
      // u.
      const bool isInWindow = v == 2.5 && (u < 1 || u > turn - 1);
      EXPECT_EQ(border.IsInside({u, v}), v > 1 && v < 4 && !isInWindow) << u << " " << v;
    }
  }
}

TEST_F(FlatBorders, PolesAreSidesWithoutCurve) {
  const double r = 3, quarter = r * VyrPIBY2;
  VyrSphere* const sphere = Keep(factory_->CreateSphere(VyrMathAxis(), r));
  VyrFlatBorder octant(sphere), cap(sphere), whole(sphere), half(sphere);
  // The side along the pole from a quarter turn back to 0 is left out. On the surface it is a
  // point; in the parameter plane it has to be filled in for the area to come out.
  octant.AddChain(
      {Line(sphere, 0, 0, quarter, 0), Line(sphere, quarter, 0, quarter, quarter), Line(sphere, 0, quarter, 0, 0)});
  EXPECT_NEAR(octant.GetChains()[0]->GetArea(), quarter * quarter, 1e-9);
  EXPECT_TRUE(octant.IsInside({quarter / 2, quarter * 0.99}));
  EXPECT_FALSE(octant.IsInside({1.5 * quarter, quarter * 0.99}));
  // One parallel run forwards bounds the part up to the pole, with no second chain.
  cap.AddChain({Line(sphere, 0, 1, 4 * quarter, 1)});
  EXPECT_TRUE(cap.IsInside({1, 2}));
  EXPECT_FALSE(cap.IsInside({1, 0}));
  // The seam up and down again holds the whole sphere, half a turn further a half.
  whole.AddChain({Line(sphere, 4 * quarter, -quarter, 4 * quarter, quarter), Line(sphere, 0, quarter, 0, -quarter)});
  EXPECT_NEAR(whole.GetChains()[0]->GetArea(), 8 * quarter * quarter, 1e-9);
  for (double u = 0.1; u < 4 * quarter; u += 0.7) {
    for (double v = 0.1 - quarter; v < quarter; v += 0.7) EXPECT_TRUE(whole.IsInside({u, v})) << u << " " << v;
  }
  // Going up at one quarter and down at three leaves the region that holds the seam. It is two
  // quarters wide and two high, hence 4 quarter squared.
  half.AddChain(
      {Line(sphere, quarter, -quarter, quarter, quarter), Line(sphere, 3 * quarter, quarter, 3 * quarter, -quarter)});
  EXPECT_NEAR(half.GetChains()[0]->GetArea(), 4 * quarter * quarter, 1e-9);
  EXPECT_TRUE(half.IsInside({0.5, 0.3}));
  EXPECT_FALSE(half.IsInside({2 * quarter, 0.3}));
  // A hole in the middle finds the border across the pole.
  half.AddChain(Polygon(sphere, {{0, -1}, {-1, 0}, {0, 1}, {1, 0}}));
  EXPECT_EQ(half.GroupRegions().size(), 1u);
}

// A quarter of a ball. By itself, the hole leaves all of the rest. Level with the side of the quarter no way to that
// tells, and the next one may lead to the pole.
TEST_F(FlatBorders, AHoleMayBeginInAPole) {
  VyrSphere* const ball = Keep(factory_->CreateSphere(VyrMathAxis(), 10));
  const double half = 10 * VyrPI, pole = 5 * VyrPI;
  VyrFlatBorder border(ball);
  border.AddChain({Line(ball, half, -pole, half, 0), Line(ball, half, 0, 0, 0), Line(ball, 0, 0, 0, -pole)});
  // Both ends lie on the south pole at different u, so the hole's fourth side is the pole itself.
  border.AddChain({Line(ball, 10, -pole, 10, -5), Line(ball, 10, -5, 20, -5), Line(ball, 20, -5, 20, -pole)});
  for (double u = 1; u < 2 * half; u += 2) {
    for (const double v : {-15.0, -6.0, -1.0, 0.0, 5.0}) {
      // Here v = 0 is the upper side of the region; past the half turn it is plain outside and can
      // be checked.
      if (v == 0 && u < half) continue;
      EXPECT_EQ(border.IsInside({u, v}), u < half && v < 0 && (v > -5 || u < 10 || u > 20)) << u << " " << v;
    }
  }
}

// There it crosses most of the parameter plane within a few resolutions.
TEST_F(FlatBorders, ACurveBesideAPoleKeepsItsArea) {
  const double r = 140;
  VyrSphere* const half = Keep(factory_->CreateSphere(VyrMathAxis(), r, 0, Vyr2PI, 0, VyrPIBY2));
  for (double tilt = 0.03; tilt > 1e-4; tilt *= 0.7) {
    // The plane passes through the centre, so the crossing is half a great circle that stays r
    // times tilt from the pole: 4.2 at the first tilt and less at each further one.
    VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane({}, {std::cos(tilt), 0, std::sin(tilt)})));
    VyrIntersectionSurSurGen crossing(factory_, nullptr, half, plane);
    crossing.Run();
    crossing.BeginningCurve();
    ASSERT_TRUE(crossing.NextCurve());
    const VyrPCurve* const over = Keep(crossing.GetPCurve(1));
    double beneath = 0;
    // Sums the height of the great circle over half a turn, taken at the middle of steps of 1e-5.
    // Times the step and r squared, this is the area between it and the equator.
    for (double u = -VyrPIBY2 + 5e-6; u < VyrPIBY2; u += 1e-5) beneath += std::atan(std::cos(u) / std::tan(tilt));
    // The direction of the crossing is not taken for granted. The equator is run from a quarter to
    // three quarters of a turn, so the curve must lead back from the larger u.
    const bool runsBack = over->EvalSurParam(over->GetLimits().GetLow()).GetU() > r * VyrPI;
    VyrFlatBorder border(half);
    border.AddChain({Line(half, r * VyrPIBY2, 0, 3 * r * VyrPIBY2, 0), Along(over, runsBack ? 1 : -1)});
    EXPECT_NEAR(border.GetChains()[0]->GetArea(), beneath * 1e-5 * r * r, 1) << tilt;
  }
}

TEST_F(FlatBorders, PiecesThatStopBesideAPoleRunRoundIt) {
  // Three quarters of a sphere between two meridians, one of which was joined with a gap, or both. Rounding decides
  // whether the gap at the pole is a trifle less than the way to it.
  const double r = 300, quarter = r * VyrPIBY2, low = 0.3 * quarter, high = low + 3 * quarter;
  VyrSphere* const sphere = Keep(factory_->CreateSphere(VyrMathAxis::FromNormal({200, 100, 300}, {1, 2, 3}), r));
  for (int i = 0; i < 40; ++i) {
    // Two rounds share each distance from the pole, from 0.0011 to 0.0258. In even rounds one
    // meridian reaches the poles, in odd ones both stop short.
    const double stop = quarter - 0.0011 - 0.0013 * (i / 2), other = i % 2 ? stop : quarter;
    VyrFlatBorder wedge(sphere);
    wedge.AddChain({Line(sphere, high, -other, high, other), Line(sphere, low, stop, low, -stop)});
    const VyrFlatChain& chain = *wedge.GetChains()[0];
    // The way round one pole is undone at the other, so the chain must not turn. A jump taken the
    // wrong way there would bound the missing quarter or give a turn.
    EXPECT_EQ(chain.GetTurns(0), 0) << i;
    // Three quarters wide and two high; the tolerance leaves room for the strips that are cut off
    // beside the poles.
    EXPECT_NEAR(chain.GetArea(), 6 * quarter * quarter, 100) << i;
    for (const double v : {-0.9 * quarter, 0.0, 0.9 * quarter}) {
      EXPECT_TRUE(wedge.IsInside({low + quarter, v})) << i << " " << v;
      EXPECT_FALSE(wedge.IsInside({low + 3.5 * quarter, v})) << i << " " << v;
    }
  }
}

TEST_F(FlatBorders, APieceThatStartsBesideAPoleMayPassItNearerBy) {
  // An eighth between two meridians: its border leaves the pole the long way round.
  const double quarter = VyrPIBY2;
  VyrSphere* const sphere = Keep(factory_->CreateSphere(VyrMathAxis(), 1));
  VyrFlatBorder wedge(sphere);
  wedge.AddChain({Line(sphere, 4 * quarter, -quarter, 4 * quarter, quarter),
                  Line(sphere, 2 * quarter, quarter - 0.05, 3.5 * quarter, quarter - 0.02),
                  Line(sphere, 3.5 * quarter, quarter - 0.02, 3.5 * quarter, -quarter)});
  // Half a quarter wide and two high gives quarter squared. The strip between the slanted piece
  // and the pole adds about 0.08, which the tolerance of 0.1 has to cover.
  EXPECT_NEAR(wedge.GetChains()[0]->GetArea(), quarter * quarter, 0.1);
  EXPECT_TRUE(wedge.IsInside({3.7 * quarter, 0}));
  EXPECT_FALSE(wedge.IsInside({quarter, 0}));
}

TEST_F(FlatBorders, ChainsOfSeveralRegionsFindTheirOwn) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  VyrFlatBorder border(plane);
  VyrPCurve* const circle = Keep(factory_->CreatePCircle(plane, {5, 5, plane}, 3, 0, Vyr2PI));
  border.AddChain({Along(circle, -1)});                                       // 0: hole of the square
  border.AddChain(Polygon(plane, {{0, 0}, {10, 0}, {10, 10}, {0, 10}}));      // 1
  border.AddChain({Along(circle)});                                           // 2: disc in that hole
  border.AddChain(Polygon(plane, {{4, 4}, {4, 6}, {6, 6}, {6, 4}}));          // 3: hole of the disc
  border.AddChain(Polygon(plane, {{1, 1}, {1, 1.5}, {1.5, 1.5}, {1.5, 1}}));  // 4: second hole of the square
  // Holes that see each other before their border.
  border.AddChain(Polygon(plane, {{6.5, 5}, {6.5, 6.5}, {7, 6.5}, {7, 5}}));          // 5: second hole of the disc
  border.AddChain(Polygon(plane, {{10, 9}, {9.5, 8.8}, {9.5, 9.2}}));                 // 6: touches the square's side
  border.AddChain(Polygon(plane, {{8.5, 8.9}, {8.5, 9.1}, {8.8, 9.1}, {8.8, 8.9}}));  // 7
  // The outline leads its group and the holes follow in the order in which they were added, even
  // if a hole came before its outline.
  const std::vector<std::vector<int>> expected{{1, 0, 4, 6, 7}, {2, 3, 5}};
  EXPECT_EQ(border.GroupRegions(), expected);
}

// A hole in the corner of a quarter of a torus, and one at its tip: from either the next border is the other one's.
TEST_F(FlatBorders, HolesThatTouchEachOtherFindTheOuterChain) {
  VyrTorus* const torus = Keep(factory_->CreateTorus(VyrMathAxis(), 10, 5, 0, Vyr2PI, 0, Vyr2PI));
  const double half = 10 * VyrPI, side = 5 * VyrPI;
  const VyrMathPoint2D corner(2 * half, side);
  VyrFlatBorder border(torus);
  // The corner at (57.597, 7.8533) nearly coincides with one of the next hole, about 0.001 away.
  // The outline is added last, yet has to lead the group.
  border.AddChain(Polygon(torus, {{57.597, 7.8533}, {58.884, 7.0167}, {56.397, 5.236}}));
  border.AddChain(Polygon(torus, {corner, {57.5959, 7.854}, {53.5616, 9.5524}}));
  border.AddChain(Polygon(torus, {{half, 0}, {2 * half, 0}, corner, {half, side}}));
  const std::vector<std::vector<int>> expected{{2, 0, 1}};
  EXPECT_EQ(border.GroupRegions(), expected);
}

// From each of them the ways round the tube lead past the other one.
TEST_F(FlatBorders, HolesOnOppositeSidesOfAWholeRingBoundOneRegion) {
  VyrTorus* const torus = Keep(factory_->CreateTorus(VyrMathAxis(), 10, 5, 0, Vyr2PI, 0, Vyr2PI));
  VyrFlatBorder border(torus);
  // Two clockwise squares half a turn apart, with no outline. What they bound is the rest of the
  // torus.
  for (const double u : {10.0, 10 + 10 * VyrPI})
    border.AddChain(Polygon(torus, {{u, 10}, {u, 12}, {u + 2, 12}, {u + 2, 10}}));
  EXPECT_TRUE(border.BoundsOneRegion());
}

TEST_F(FlatBorders, TorusCutByTwoMeridiansAndBetweenTwoRings) {
  VyrTorus* const torus = Keep(factory_->CreateTorus(VyrMathAxis(), 5, 2, 0, Vyr2PI, 0, Vyr2PI));
  const double across = 2 * Vyr2PI, around = 5 * Vyr2PI;
  VyrFlatBorder border(torus);
  border.AddChain({Line(torus, 10, 0, 10, across)});
  border.AddChain({Line(torus, 10, across, 10, 0)});
  border.AddChain({Line(torus, 20, 0, 20, across)});
  border.AddChain({Line(torus, 20, across, 20, 0)});
  // A meridian run upwards has its region at smaller u, one run downwards at larger u. So 1 and 2
  // bound the part from 10 to 20, while 0 and 3 bound the rest across the seam.
  const std::vector<std::vector<int>> expected{{0, 3}, {1, 2}};
  EXPECT_EQ(border.GroupRegions(), expected);
  VyrFlatBorder rings(torus);
  // The ring at v = 1 runs forwards and the one at 3 backwards, so the region lies between them,
  // also right beside the seam.
  rings.AddChain({Line(torus, 0, 1, around, 1)});
  rings.AddChain({Line(torus, around, 3, 0, 3)});
  EXPECT_EQ(rings.GroupRegions().size(), 1u);
  EXPECT_TRUE(rings.IsInside({around - 0.1, 2}));
  EXPECT_FALSE(rings.IsInside({0.1, 0.5}));
}
