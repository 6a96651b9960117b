#include <map>

#include "BodyMeasures.h"
#include "CreateExtrapolParallelTool.h"
#include "GeodesicParallelTest.h"
#include "HybridFactories.h"
#include "PatchBody.h"
#include "PrimitiveFactories.h"
#include "Replays.h"
#include "SplitFactories.h"
#include "SurfaceSamples.h"
#include "VyrCylinder.h"
#include "VyrDomainsOf.h"
#include "VyrHybSplit.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"

namespace {

// Two plates with a fillet of 20 mm between them, as long along the way over them as across it.
class BentSheet {
public:
  explicit BentSheet(VyrGeoFactory& factory, double radius = kRadius)
      : ends_{{-kSize, 0}, {-radius, 0}, {0, kSize}},
        parts_(factory),
        surfaces_{factory.CreatePlane(VyrMathPlane({-radius * std::sin(1), 0, radius * (std::cos(1) - 1)},
                                                   {std::cos(1), 0, std::sin(1)}, {0, 1, 0})),
                  factory.CreateCylinder(VyrMathAxis({0, 0, -radius}, VyrMathVector(0, 0, 1), {1, 0, 0}, {0, 1, 0}),
                                         radius, -1, 0, 0, kSize),
                  factory.CreatePlane(VyrMathPlane(VyrMathO))} {}

  // With a window in some of them.
  VyrBody* Make(const std::map<int, std::vector<VyrSurParam>>& windows) {
    for (const int i : {0, 1, 2}) {
      const auto [from, to] = ends_[i];
      std::vector<PatchBody::Loop> loops{
          parts_.MakePolygon(surfaces_[i], {{from, 0}, {to, 0}, {to, kSize}, {from, kSize}})};
      if (windows.contains(i)) loops.push_back(parts_.MakePolygon(surfaces_[i], windows.at(i)));
      parts_.AddFace(surfaces_[i], loops);
    }
    return parts_.MakeShell();
  }
  // Over all three, there or back.
  VyrListPtrVyrCurve MakeLine(double across, short sense) const {
    return MakeLine({-sense * kSize, across}, {sense * kSize, across});
  }
  // Straight when the sheet is laid out flat.
  VyrListPtrVyrCurve MakeLine(const VyrSurParam& from, const VyrSurParam& to) const {
    VyrListPtrVyrCurve line;
    const bool isBack = to.GetU() < from.GetU();
    for (int k = 0; k < 3; ++k) {
      const int i = isBack ? 2 - k : k;
      const auto clip = [&](const VyrSurParam& end) {
        const double u = std::clamp(end.GetU(), ends_[i].first, ends_[i].second);
        return VyrSurParam(u, from.GetV() + (to.GetV() - from.GetV()) * (u - from.GetU()) / (to.GetU() - from.GetU()));
      };
      const VyrSurParam start = clip(from), end = clip(to);
      if (start.GetU() != end.GetU()) line.Append(surfaces_[i]->GetFactory()->CreatePLine(surfaces_[i], start, end));
    }
    return line;
  }

  static constexpr double kRadius = 20, kSize = 60;

private:
  // Of each part along the way, in its own measure.
  std::pair<double, double> ends_[3];
  PatchBody parts_;
  VyrSurface* surfaces_[3];
};

// Straight ways lead to it past windows and notches, not over them: on a flat sheet as on one that hardly bends, and on
// one face as on many.
TEST_F(GeodesicParallel, EndsBehindWindowsAndNotches) {
  constexpr double kSize = 40, kRadius = 2000;
  const auto makeShell = [&](VyrSurface* surface, bool isWhole, bool hasNotch) {
    const double from = 15, to = 25, low = hasNotch ? 0 : 15;
    PatchBody parts(*factory_);
    const auto add = [&](double x, double y, double toX, double toY) {
      if (y < toY) parts.AddFace(surface, {parts.MakePolygon(surface, {{x, y}, {toX, y}, {toX, toY}, {x, toY}})});
    };
    if (!isWhole) {
      add(0, 0, from, low), add(0, low, from, to), add(0, to, from, kSize);
      add(from, 0, to, low), add(from, to, to, kSize);
      add(to, 0, kSize, low), add(to, low, kSize, to), add(to, to, kSize, kSize);
    } else if (hasNotch) {
      parts.AddFace(
          surface,
          {parts.MakePolygon(
              surface, {{0, 0}, {from, 0}, {from, to}, {to, to}, {to, 0}, {kSize, 0}, {kSize, kSize}, {0, kSize}})});
    } else {
      parts.AddFace(surface, {parts.MakePolygon(surface, {{0, 0}, {kSize, 0}, {kSize, kSize}, {0, kSize}}),
                              parts.MakePolygon(surface, {{from, low}, {from, to}, {to, to}, {to, low}})});
    }
    return Keep(parts.MakeShell());
  };
  VyrSurface* const surfaces[] = {
      factory_->CreatePlane(VyrMathPlane(VyrMathO)),
      factory_->CreateCylinder(VyrMathAxis({0, 0, -kRadius}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0}), kRadius, 0, 0.05, 0,
                               kSize)};
  const struct {
    const char* what;
    bool hasNotch;
    std::vector<VyrMathPoint> wire;
    double distance;
    short side;
    int nbWires;
    double length;
  } cases[] = {
      {"past a window", false, {{2, 10, 0}, {38, 10, 0}}, 18, 1, 2, 26},
      {"over a notch", true, {{10, 2, 0}, {10, 38, 0}}, 18, -1, 1, 13},
      {"round a corner", false, {{12, 0, 0}, {12, 12, 0}, {0, 12, 0}}, 20, -1, 2, 24 + 40 * std::atan2(3, 13)}};
  for (const auto& one : cases) {
    for (VyrSurface* const surface : surfaces) {
      for (const bool isWhole : {true, false}) {
        SCOPED_TRACE(testing::Message() << one.what << (surface == surfaces[0] ? ", flat" : ", bent")
                                        << (isWhole ? "" : ", many faces"));
        VyrBody* const shell = makeShell(surface, isWhole, one.hasNotch);
        VyrBody* const guide = LayDown(Keep(MakePolyline(*factory_, one.wire)), shell, 0.5);
        const VyrBody* const result = Offset(guide, shell, one.distance, one.side, VyrExtrapolCorner);
        ASSERT_TRUE(result);
        EXPECT_EQ(result->GetNbDomains(), one.nbWires);
        EXPECT_NEAR(MeasureLength(result), one.length, 0.01);
      }
    }
  }
}

// Where the wire runs along the border no way leaves it: the line leads from border to border.
TEST_F(GeodesicParallel, OfAFieldAtTheBorderEndsBehindWindows) {
  constexpr double kSize = 100, kRadius = 200, kDistance = 15;
  using Places = std::vector<VyrSurParam>;
  const Places whole{{0, 0}, {kSize, 0}, {kSize, kSize}, {0, kSize}};
  const struct {
    const char* what;
    Places outline, field, windows[2];
    double length;
  } cases[] = {{"a field",
                whole,
                {{30, 0}, {70, 0}, {70, 40}, {30, 40}},
                {{{48, 45}, {48, 50}, {52, 50}, {52, 45}}, {{20, 18}, {20, 22}, {25, 22}, {25, 18}}},
                3 * 40 + kDistance * VyrPI - 4 - 4},
               {"a strip",
                whole,
                {{0, 0}, {kSize, 0}, {kSize, 50}, {0, 50}},
                {{{62, 55}, {62, 60}, {68, 60}, {68, 55}}, {{20, 55}, {20, 60}, {26, 60}, {26, 55}}},
                kSize - 6 - 6},
               {"an arm of the shell",
                {{50, 0}, {kSize, 0}, {kSize, kSize}, {0, kSize}, {0, 50}, {50, 50}},
                {{50, 0}, {kSize, 0}, {kSize, 50}, {50, 50}},
                {{{60, 55}, {60, 60}, {64, 60}, {64, 55}}, {{80, 55}, {80, 60}, {84, 60}, {84, 55}}},
                50 + kDistance * VyrPI / 2 - 4 - 4}};
  VyrSurface* const surfaces[] = {
      factory_->CreatePlane(VyrMathPlane(VyrMathO)),
      factory_->CreateCylinder(VyrMathAxis({0, 0, -kRadius}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0}), kRadius, 0,
                               kSize / kRadius, 0, kSize)};
  for (VyrSurface* const surface : surfaces) {
    for (const auto& one : cases) {
      SCOPED_TRACE(testing::Message() << one.what << (surface == surfaces[0] ? ", flat" : ", bent"));
      PatchBody parts(*factory_);
      parts.AddFace(surface, {parts.MakePolygon(surface, one.outline), parts.MakePolygon(surface, one.windows[0]),
                              parts.MakePolygon(surface, one.windows[1])});
      VyrListPtrVyrCurve sides;
      for (std::size_t i = 0; i < 4; ++i)
        sides.Append(factory_->CreatePLine(surface, one.field[i], one.field[(i + 1) % 4]));
      VyrBody* const guide = Keep(MakeWireBody(*factory_, sides));
      const VyrBody* const result = Offset(guide, Keep(parts.MakeShell()), kDistance, -1, VyrExtrapolCorner);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 3);
      EXPECT_NEAR(MeasureLength(result), one.length, 1e-2);
    }
  }
}

// The line falls right on the window's border, which rounding puts before or behind it.
TEST_F(GeodesicParallel, RunsRoundAWindow) {
  constexpr double kDistance = 4;
  for (int turn = 0; turn < 20; ++turn) {
    SCOPED_TRACE(turn);
    const VyrMathVector u(std::cos(turn), 0.6 * std::sin(turn), 0.8 * std::sin(turn)), v(0, 0.8, -0.6);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({1, turn / 3.0, 7}, u, v));
    const auto makeSquare = [](double half, short sense = 1) {
      return std::vector<VyrSurParam>{
          {-sense * half, -half}, {sense * half, -half}, {sense * half, half}, {-sense * half, half}};
    };
    PatchBody parts(*factory_);
    parts.AddFace(plane, {parts.MakePolygon(plane, makeSquare(20)), parts.MakePolygon(plane, makeSquare(5, -1))});
    const std::vector<VyrSurParam> guide = makeSquare(5 + kDistance);
    VyrListPtrVyrCurve sides;
    for (std::size_t i = 0; i < 4; ++i) sides.Append(factory_->CreatePLine(plane, guide[i], guide[(i + 1) % 4]));
    const VyrBody* const result = Offset(Keep(MakeWireBody(*factory_, sides)), Keep(parts.MakeShell()), kDistance, 1);
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), 40, 1e-3);
  }
}

// A wire that runs along a part of a window's border: over the window the arc about its next corner comes nearer to the
// place where it came upon that border, at a corner or in the middle of a side.
TEST_F(GeodesicParallel, EndsWhereTheWayRoundAWindowAtTheWireIsShorter) {
  constexpr double kSize = 100, kDistance = 25, kUp = 10, kApart = 30;
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  // Two circles cross: about the wire's corner, and with what the way up the window leaves about that of the window.
  const double between = std::hypot(kApart, kUp), rest = kDistance - kUp;
  const double along = (between * between + kDistance * kDistance - rest * rest) / (2 * between);
  const double turn = VyrPI / 2 - std::atan2(kUp, kApart) - std::acos(along / kDistance);
  std::vector<VyrMathPoint> wire{{0, 50, 0},  {40, 50, 0}, {40, 40, 0},   {60, 40, 0},
                                 {70, 40, 0}, {70, 50, 0}, {kSize, 50, 0}};
  for (const std::vector<VyrSurParam>& window : std::vector<std::vector<VyrSurParam>>{
           {{40, 50}, {40, 60}, {60, 60}, {60, 40}, {40, 40}}, {{40, 60}, {60, 60}, {60, 40}, {40, 40}}}) {
    PatchBody parts(*factory_);
    parts.AddFace(plane, {parts.MakePolygon(plane, {{0, 0}, {kSize, 0}, {kSize, kSize}, {0, kSize}}),
                          parts.MakePolygon(plane, window)});
    VyrBody* const shell = Keep(parts.MakeShell());
    for (const short side : {1, -1}) {
      const VyrBody* const result =
          Offset(Keep(MakePolyline(*factory_, wire)), shell, kDistance, side, VyrExtrapolCorner);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 2);
      EXPECT_NEAR(MeasureLength(result), 40 + 30 + turn * kDistance, 1e-2);
      std::ranges::reverse(wire);
    }
  }
}

// Beside a window that touches the wire: about a corner of the wire strings leave on both sides of it, or up to it, and
// about an end as far as it.
TEST_F(GeodesicParallel, GoesOnBesideAWindowThatTouchesTheWire) {
  constexpr double kSize = 100;
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const struct {
    const char* what;
    std::vector<std::vector<VyrSurParam>> windows;
    std::vector<VyrMathPoint> wire;
    double distance;
    int nbWires;
    double length;
  } cases[] = {{"within the turn",
                {{{50, 50}, {56, 48}, {52, 44}}, {{54, 70}, {54, 72}, {56, 72}, {56, 70}}},
                {{20, 50, 0}, {50, 50, 0}, {50, 80, 0}},
                10,
                3,
                30 + 28 + 2 * 10 * std::atan2(2, 6)},
               {"below the first side",
                {{{50, 50}, {52, 44}, {46, 44}}},
                {{20, 50, 0}, {50, 50, 0}, {50, 80, 0}},
                10,
                2,
                26 + 30 + 10 * std::atan2(6, 2)},
               {"at the end",
                {{{50, 50}, {50, 80}, {73, 80}, {73, 63.8}}, {{66, 20}, {66, 22}, {68, 22}, {68, 20}}},
                {{50, 50, 0}, {50, 80, 0}, {73, 80, 0}, {73, 63.8, 0}, {73, 10, 0}},
                12,
                3,
                46.6 - 2 * std::sqrt(12 * 12 - 11 * 11) - 2}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    PatchBody parts(*factory_);
    std::vector<PatchBody::Loop> loops{parts.MakePolygon(plane, {{0, 0}, {kSize, 0}, {kSize, kSize}, {0, kSize}})};
    for (const std::vector<VyrSurParam>& window : one.windows) loops.push_back(parts.MakePolygon(plane, window));
    parts.AddFace(plane, loops);
    VyrBody* const shell = Keep(parts.MakeShell());
    std::vector<VyrMathPoint> wire = one.wire;
    for (const short side : {-1, 1}) {
      const VyrBody* const result =
          Offset(Keep(MakePolyline(*factory_, wire)), shell, one.distance, side, VyrExtrapolCorner);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), one.nbWires);
      EXPECT_NEAR(MeasureLength(result), one.length, 1e-2);
      std::ranges::reverse(wire);
    }
  }
}

// A notch whose tip a wire touches with a corner that turns towards it: what lies behind the tip keeps its parallel.
TEST_F(GeodesicParallel, GoesOnBehindATipInTheHollowOfACorner) {
  constexpr double kRadius = 100, kHalf = 50, kHeight = 100;
  VyrCylinder* const surface = factory_->CreateCylinder(VyrMathAxis({0, 0, -kRadius}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0}),
                                                        kRadius, -kHalf / kRadius, kHalf / kRadius, 0, kHeight);
  PatchBody parts(*factory_);
  parts.AddFace(
      surface,
      {parts.MakePolygon(
          surface,
          {{-kHalf, 0}, {kHalf, 0}, {kHalf, kHeight}, {-2, kHeight}, {-5, 80}, {-8, kHeight}, {-kHalf, kHeight}})});
  VyrBody* const shell = Keep(parts.MakeShell());
  const VyrListPtrVyrCurve legs{factory_->CreatePLine(surface, {-10, 95}, {-5, 80}),
                                factory_->CreatePLine(surface, {-5, 80}, {30, 20})};
  const VyrBody* const result = Offset(Keep(MakeWireBody(*factory_, legs)), shell, 10, 1, VyrExtrapolCorner);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(result), std::hypot(35, 60), 1.1);  // less what the first leg's line would cut off
}

// The way square to the line would come over the window in front of the corner, the one from the corner does not.
TEST_F(GeodesicParallel, KeepsSharpTipsThatOnlyTheirCornerSees) {
  constexpr double kSize = 50, kRadius = 20, kLeg = 12, kDistance = 10, kTurn = 1.8;
  const auto place = [](double x, double y) {
    return VyrSurParam(25 + x * std::cos(kTurn) - y * std::sin(kTurn), 25 + x * std::sin(kTurn) + y * std::cos(kTurn));
  };
  VyrSurface* const surfaces[] = {factory_->CreatePlane(VyrMathPlane(VyrMathO)),
                                  factory_->CreateCylinder(VyrMathAxis(VyrMathO, {0, 0, 1}, {1, 0, 0}, {0, 1, 0}),
                                                           kRadius, 0, kSize / kRadius, 0, kSize)};
  for (VyrSurface* const surface : surfaces) {
    SCOPED_TRACE(surface == surfaces[0] ? "flat" : "bent");
    PatchBody parts(*factory_);
    parts.AddFace(surface, {parts.MakePolygon(surface, {{0, 0}, {kSize, 0}, {kSize, kSize}, {0, kSize}}),
                            parts.MakePolygon(surface, {place(1, -1), place(1, 1), place(3, 1), place(3, -1)})});
    VyrBody* const shell = Keep(parts.MakeShell());
    const VyrListPtrVyrCurve sides{factory_->CreatePLine(surface, place(-kLeg, 0), place(0, 0)),
                                   factory_->CreatePLine(surface, place(0, 0), place(0, kLeg))};
    const VyrBody* const result = Offset(Keep(MakeWireBody(*factory_, sides)), shell, kDistance, -1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 2);
    EXPECT_NEAR(MeasureLength(result), 2 * (kLeg + kDistance - 1), 0.01);
  }
}

// Behind a long window the ways round it are longer than the distance: what only a way over it would reach sooner
// stays.
TEST_F(GeodesicParallel, GoesOnWhereOnlyAWayOverAWindowIsShorter) {
  VyrSurface* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  struct Case {
    int nbFaces;
    double scale;
  };
  for (const auto& [nbFaces, scale] : {Case{1, 1}, Case{2, 1}, Case{1, 1000}}) {
    SCOPED_TRACE(std::to_string(nbFaces) + " faces, scale " + std::to_string(scale));
    const double size = 60 * scale, middle = nbFaces == 1 ? size : 40 * scale, left = 10 * scale, right = 12 * scale,
                 low = 5 * scale, high = 55 * scale;
    PatchBody parts(*factory_);
    parts.AddFace(plane, {parts.MakePolygon(plane, {{0, 0}, {middle, 0}, {middle, size}, {0, size}}),
                          parts.MakePolygon(plane, {{left, low}, {left, high}, {right, high}, {right, low}})});
    if (nbFaces > 1)
      parts.AddFace(plane, {parts.MakePolygon(plane, {{middle, 0}, {size, 0}, {size, size}, {middle, size}})});
    VyrBody* const shell = Keep(parts.MakeShell());
    VyrBody* const guide = Keep(
        MakePolyline(*factory_, {{5 * scale, 50 * scale, 0}, {5 * scale, 2 * scale, 0}, {50 * scale, 2 * scale, 0}}));
    const VyrBody* const result = Offset(guide, shell, 20 * scale, 1);
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), (50 - 12) * scale, 1e-2);
  }
}

// A window of two round holes that have run together: ways round it leave an arc before they come to its corners.
TEST_F(GeodesicParallel, PassesAKeyhole) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  constexpr double kRadius = 5, kOther = 13, kApart = 11, kSize = 100;
  const double middle = (kApart * kApart + kRadius * kRadius - kOther * kOther) / (2 * kApart);
  const double angle = std::acos(middle / kRadius), other = std::acos((kApart - middle) / kOther);
  const PatchBody::Loop window{
      {factory_->CreatePCircle(plane, {50 + kApart, 50}, kOther, VyrPI + other, 3 * VyrPI - other), -1},
      {factory_->CreatePCircle(plane, {50, 50}, kRadius, angle, Vyr2PI - angle), -1}};
  PatchBody parts(*factory_);
  parts.AddFace(plane, {parts.MakePolygon(plane, {{0, 0}, {kSize, 0}, {kSize, kSize}, {0, kSize}}), window});
  VyrBody* const shell = Keep(parts.MakeShell());
  const VyrBody* const result =
      Offset(Keep(MakePolyline(*factory_, {{80, 25, 0}, {40, 25, 0}})), shell, 40, -1, VyrExtrapolCorner);
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureLength(result), 40 - (kRadius + kApart + kOther), 1e-3);
}

// The sides of the window bend in the half pipe. Ways round them leave the parallel to a ring that ends there as it is:
// it grows evenly with its distance.
TEST_F(GeodesicParallel, OfARingThatEndsAtAWindowWithBentSides) {
  constexpr double kRadius = 40;
  const VyrMathAxis axis({0, 0, kRadius}, {-1, 0, 0}, {0, 0, 1}, {0, 1, 0});
  VyrBody* const pipe =
      Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(axis, kRadius, 0.42, VyrPI - 0.42, 0, 160)));
  VyrBody* const window =
      ProjectDown(Keep(MakePolyline(*factory_, {{-1.3, 92.5, 60}, {2.25, 87.25, 60}, {5.8, 92.5, 60}}, true)), pipe);
  const std::unique_ptr<VyrHybSplit> split(
      VyrCreateTopSplitShell(factory_, &data_, pipe, window, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  split->Run();
  VyrBody* const shell = Keep(split->GetResult());
  VyrBody* const ring = ProjectDown(Keep(MakeArcs(*factory_, VyrMathAxis({7.3, 78.2, 60}), 11.6, 0, Vyr2PI)), shell);
  double lengths[3];
  for (const int i : {0, 1, 2}) {
    VyrBody* const result = Offset(ring, shell, 8 * (i + 1), -1, VyrExtrapolCorner);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    lengths[i] = MeasureLength(result);
  }
  EXPECT_NEAR(lengths[2] - lengths[1], lengths[1] - lengths[0], 1e-2);
  EXPECT_NEAR(lengths[0] - MeasureLength(ring), lengths[1] - lengths[0], 4);  // the window takes a part of the ring
}

// What lies behind a window that only just reaches the parallel was lost.
TEST_F(GeodesicParallel, GoesOnBehindAWindow) {
  for (const double over : {0.02, 0.2, 2.0}) {
    BentSheet sheet(*factory_);
    const double low = 6 - over;
    VyrBody* const shell = Keep(sheet.Make({{2, {{20, low}, {10, low + 10}, {30, low + 10}}}}));
    for (const short side : {1, -1}) {
      const VyrBody* const result = Offset(Keep(MakeWireBody(*factory_, sheet.MakeLine(0, side))), shell, 6, side);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureLength(result), 2 * BentSheet::kSize + BentSheet::kRadius - 2 * over, 1e-2);
    }
  }
}

// The first edge lies so close to the border that its own parallel is beyond that. The way on to its tip comes back.
TEST_F(GeodesicParallel, KeepsTheTipOfAPieceBeyondTheBorder) {
  constexpr double kDistance = 9.6;
  const VyrMathPoint corners[] = {{57.3, 42.7, 0}, {53.8, 48.7, 0}, {48.4, 45.8, 0}, {53.5, 40, 0}};
  VyrMathVector along = corners[1] - corners[0];
  along.Normalize();
  const VyrMathPoint start = corners[0] + VyrMathVector(along.GetY(), -along.GetX(), 0) * kDistance;
  const double toSide = (BentSheet::kSize - start.GetX()) / along.GetX(),
               toTop = (BentSheet::kSize - start.GetY()) / along.GetY();
  BentSheet sheet(*factory_);
  VyrBody* const flat = MakeSheet(*factory_, {0, 0, 0}, {BentSheet::kSize, 0, 0}, {0, BentSheet::kSize, 0});
  for (VyrBody* const shell : {Keep(sheet.Make({})), Keep(flat)}) {
    VyrBody* const line = Keep(MakePolyline(*factory_, {std::begin(corners), std::end(corners)}));
    const VyrBody* const result = Offset(LayDown(line, shell, 0.001), shell, kDistance, -1);
    ASSERT_TRUE(result);
    ASSERT_EQ(result->GetNbDomains(), 2);
    const double lengths[] = {MeasureLength(result->GetDomain(1)), MeasureLength(result->GetDomain(2))};
    EXPECT_NEAR(std::min(lengths[0], lengths[1]), toTop - toSide, 1e-2);
  }
}

// Of the lines that meet in a corner of the inset one comes there from behind a window, where no way leads. The other
// one goes on for as much as the way round the window is longer than that over it.
TEST_F(GeodesicParallel, HasACornerBehindAWindow) {
  constexpr double kDistance = 15;
  const double inset = BentSheet::kSize - kDistance;
  for (const double aside : {-0.5, 0.0, 0.5}) {
    SCOPED_TRACE(aside);
    BentSheet sheet(*factory_);
    const double low = inset - 1 + aside, high = inset + 1 + aside;
    VyrBody* const shell = Keep(sheet.Make({{2, {{55, low}, {55, high}, {57, high}, {57, low}}}}));
    double length = 0;
    for (VyrDomain* const loop : VyrDomainsOf(GetBorder(shell))) {
      if (MeasureLength(loop) < BentSheet::kSize) continue;
      VyrBody* const guide = Keep(factory_->CreateBody());
      guide->AddDomain(loop, 3);
      for (const short side : {1, -1}) {
        if (const VyrBody* const result = Offset(guide, shell, kDistance, side)) length += MeasureLength(result);
      }
    }
    const double whole = 2 * (2 * BentSheet::kSize + BentSheet::kRadius + BentSheet::kSize - 4 * kDistance);
    const double further = 10 - std::sqrt(10 * 10 - std::pow(std::min(high - inset, inset - low), 2));
    EXPECT_NEAR(length, whole - (inset - low) + further, 1e-3);
  }
}

// No straight way leads from there to the corner of the first window that is nearest in space.
TEST_F(GeodesicParallel, GoesOnBehindASecondWindow) {
  constexpr double kHalf = 7, kDistance = 14, kTurn = 0.2;
  std::vector<VyrSurParam> window;
  for (const double at : {0.0, -0.5, -1.0, -1.5}) {
    window.emplace_back(10 + kHalf * std::cos(kTurn + at * VyrPI), 25 + kHalf * std::sin(kTurn + at * VyrPI));
  }
  BentSheet sheet(*factory_);
  VyrBody* const shell = Keep(sheet.Make({{1, {{-9, 29}, {-9, 33}, {-5, 33}, {-5, 29}}}, {2, window}}));
  VyrListPtrVyrCurve border;
  for (VyrEdge* const edge : CellsOf<VyrEdge>(shell)) {
    if (std::abs(edge->GetLength() - kHalf * std::sqrt(2)) < 1e-3) border.Append(edge->GetCurve());
  }
  VyrBody* const guide = Keep(MakeWireBody(*factory_, border));
  double length = 0;
  for (const short side : {1, -1}) {
    if (const VyrBody* const result = Offset(guide, shell, kDistance, side)) length += MeasureLength(result);
  }
  constexpr double kHidden = 6, kBeyondBorder = 3.8;  // the first one at most
  const double whole = 4 * (kHalf * std::sqrt(2) + 2 * kDistance);
  EXPECT_NEAR(length, whole - kBeyondBorder - kHidden / 2, kHidden / 2);
}

// Where the border of the shell cuts off one side, the corners that are left stay sharp. A tip may lie beyond it, too.
TEST_F(GeodesicParallel, OfAWindowBesideTheBorder) {
  const struct {
    const char* what;
    std::vector<VyrSurParam> window;
    double distance, length;  // on both sides
    std::map<int, std::vector<VyrSurParam>> others = {};
  } cases[] = {{"a side", {{-12, 4}, {-12, 8}, {-8, 8}, {-8, 4}}, 10, 24 + 2 * 18},
               {"a side, and another window the way to a tip",
                {{-12, 4}, {-12, 8}, {-8, 8}, {-8, 4}},
                14,
                32 + 2 * 22 - 2 * 2,
                {{2, {{4, 10}, {4, 12}, {8, 12}, {8, 14}, {4, 14}, {4, 16}, {10, 16}, {10, 10}}}}},
               {"a side and the tip opposite",
                {{-10, 38.5}, {-10 - std::sqrt(3), 41.5}, {-10 + std::sqrt(3), 41.5}},
                20,
                80 * std::sqrt(3)}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    BentSheet sheet(*factory_);
    auto windows = one.others;
    windows[1] = one.window;
    VyrBody* const shell = Keep(sheet.Make(windows));
    VyrListPtrVyrCurve border;
    for (VyrEdge* const edge : CellsOf<VyrEdge>(shell)) {
      const bool isBent = edge->GetStartVertex()->GetMathPoint().GetZ() < 0;
      if (edge->GetLength() < 5 && isBent) border.Append(edge->GetCurve());
    }
    VyrBody* const guide = Keep(MakeWireBody(*factory_, border));
    double length = 0;
    for (const short side : {1, -1}) {
      if (const VyrBody* const result = Offset(guide, shell, one.distance, side)) length += MeasureLength(result);
    }
    EXPECT_NEAR(length, one.length, 1e-2);
  }
}

// Round a window in a tight bend. The border cuts off a side shortly behind its tip.
TEST_F(GeodesicParallel, TurnsAtATipBehindABend) {
  constexpr double kDistance = 9.5, kAcross = 5.7, kSize = 0.05, kBend = 0.7;
  const double outer = kSize + kDistance / std::cos(VyrPI / 6);
  for (const double turn : {0.6, 0.65}) {
    SCOPED_TRACE(turn);
    std::vector<VyrSurParam> window;
    std::vector<VyrMathPoint> line;
    for (int i = 0; i < 6; ++i) {
      const double x = std::cos(turn - i * VyrPI / 3), y = std::sin(turn - i * VyrPI / 3);
      window.emplace_back(-kBend / 2 + kSize * x, kAcross + kSize * y);
      line.emplace_back(outer * x, kAcross + outer * y, 0);
    }
    double length = 0;
    for (int i = 0; i < 6; ++i) {
      const VyrMathPoint &from = line[i], &to = line[(i + 1) % 6];
      const double low = std::min(from.GetY(), to.GetY()), high = std::max(from.GetY(), to.GetY());
      length += from.DistanceTo(to) * std::clamp(high / (high - low), 0.0, 1.0);
    }
    BentSheet sheet(*factory_, kBend);
    VyrBody* const shell = Keep(sheet.Make({{1, window}}));
    VyrListPtrVyrCurve border;
    for (VyrEdge* const edge : CellsOf<VyrEdge>(shell)) {
      if (edge->GetLength() < 2 * kSize) border.Append(edge->GetCurve());
    }
    VyrBody* const guide = Keep(MakeWireBody(*factory_, border));
    double found = 0;
    for (const short side : {1, -1}) {
      if (const VyrBody* const result = Offset(guide, shell, kDistance, side)) found += MeasureLength(result);
    }
    EXPECT_NEAR(found, length, 1e-2);
  }
}

// The arc leaves the shell over the border, comes back, and is over a window shortly before its end.
TEST_F(GeodesicParallel, KeepsAnArcBetweenTheBorderAndAWindow) {
  constexpr double kDistance = 10, kShort = 0.01;
  const double turn = 8 * VyrPI / 9, cut = std::asin(0.6);
  const VyrMathPoint corner(20, 6, 0);
  const VyrMathVector ahead(-std::cos(turn - VyrPI / 2), std::sin(turn - VyrPI / 2), 0),
      aside(-ahead.GetY(), ahead.GetX(), 0);
  const VyrMathPoint end = corner + aside * kDistance - ahead * kShort;
  std::vector<VyrSurParam> window;
  for (const VyrMathPoint& place : {end - aside, end + aside, end + aside + ahead * 2, end - aside + ahead * 2}) {
    window.emplace_back(place.GetX(), place.GetY());
  }
  BentSheet sheet(*factory_);
  VyrBody* const shell = Keep(sheet.Make({{2, window}}));
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{20, 40, 0}, corner, corner + ahead * 10}));
  const VyrBody* const result = Offset(guide, shell, kDistance, 1, VyrExtrapolCorner);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 3);
  EXPECT_NEAR(MeasureLength(result), 34 + kDistance * (turn - (VyrPI - 2 * cut)) - kShort + 8 + kShort, 1e-2);
}

// What comes from the one leg of a narrow U lies beyond the other one, and nearer to that.
TEST_F(GeodesicParallel, LeavesNothingBeyondANarrowUOnABentSheet) {
  BentSheet sheet(*factory_);
  VyrBody* const shell = Keep(sheet.Make({}));
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{22, 60, 0}, {22, 48, 0}, {34, 48, 0}, {34, 60, 0}}));
  for (const int corners : {VyrExtrapolCorner, VyrExtrapolTangency}) EXPECT_FALSE(Offset(guide, shell, 20, 1, corners));
}

// Inside an angle the parallel of one side crosses the other one.
TEST_F(GeodesicParallel, LeavesNothingBeyondTheWire) {
  BentSheet sheet(*factory_, 1.8);
  VyrBody* const shell = Keep(sheet.Make({{2, {{16.9, 1}, {16.9, 50}, {58, 50}, {58, 1}}}}));
  VyrListPtrVyrCurve angle = sheet.MakeLine({6.76, 19.96}, {12.19, 6.87});
  angle.Append(sheet.MakeLine({12.19, 6.87}, {-5.2, 15.09}));
  VyrBody* const guide = Keep(MakeWireBody(*factory_, angle));
  for (const int corners : {VyrExtrapolTangency, VyrExtrapolCorner})
    EXPECT_FALSE(Offset(guide, shell, 11.41, -1, corners));
}

}  // namespace
