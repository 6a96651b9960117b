#include "BodyMeasures.h"
#include "GeodesicParallelTest.h"
#include "PatchBody.h"
#include "Replays.h"
#include "SplitFactories.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrHybSplit.h"
#include "VyrMathConstants.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrSphere.h"
#include "VyrTopProjection.h"

namespace {

// 40 x 40, its top along x = 20.
VyrBody* MakeRoof(VyrGeoFactory& factory) {
  const VyrMathAxis axis({20, 0, -100}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0});
  return MakeSurfaceBody(factory, factory.CreateCylinder(axis, 100, -0.2, 0.2, 0, 40));
}

// There and back along one edge.
TEST_F(GeodesicParallel, OfAThickWireOnARoof) {
  VyrBody* const roof = Keep(MakeRoof(*factory_));
  const VyrBody* const line = Keep(MakePolyline(*factory_, {{20, 10, 0}, {20, 20, 0}}));
  VyrBody* const thick = Keep(factory_->CreateBody());
  VyrWire* const loop = thick->CreateWire();
  for (const short sense : {1, -1}) loop->AddCell(line->GetDomain(1)->GetCell(1), sense);
  thick->AddDomain(loop, 3);
  for (const auto& [kind, length] :
       {std::pair(VyrExtrapolThickWireCorner, 20 + 6 * VyrPI), std::pair(VyrExtrapolThickWireStraight, 32.0)}) {
    SCOPED_TRACE(kind);
    const VyrBody* const result = Offset(thick, roof, 3, 1, kind);
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), length, 1e-3);
  }
}

// The parallel of the first edge lies beyond the border, and that of the second one too near to the first.
TEST_F(GeodesicParallel, LeavesNothingBesideABorder) {
  VyrBody* const roof = Keep(MakeRoof(*factory_));
  VyrBody* const angle = LayDown(Keep(MakePolyline(*factory_, {{25, 22, 0}, {25, 12, 0}, {35, 8, 0}})), roof, 2);
  EXPECT_FALSE(Offset(angle, roof, 17, 1));
}

// The section of a cone comes nearer to its missing tip than the distance: on both sides of that lies a line.
TEST_F(GeodesicParallel, PassesTheMissingTipOfACone) {
  PatchBody parts(*factory_);
  parts.AddPatches(factory_->CreateCone(VyrMathAxis(), 15, 0.55, -1.8, 0.92, 5, 60), 2, 1);
  VyrBody* const cone = Keep(parts.MakeShell());
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-29, -100, -90.5}, {0, 200, 0}, {100, 0, 200}));
  const VyrBody* const result = Offset(Intersect(cone, sheet), cone, 9, -1);
  ASSERT_TRUE(result);
  ASSERT_EQ(result->GetNbDomains(), 2);
  EXPECT_NEAR(MeasureLength(result->GetDomain(1)), MeasureLength(result->GetDomain(2)), 0.3);
}

// The section of a ball in one face runs along its seam from pole to pole.
TEST_F(GeodesicParallel, FollowsTheSeamOfABall) {
  constexpr double kRadius = 30, kAngle = 0.4;
  PatchBody parts(*factory_);
  parts.AddPatches(factory_->CreateSphere(VyrMathAxis(), kRadius, 0, Vyr2PI, -VyrPI / 2, VyrPI / 2), 1, 1);
  VyrBody* const ball = Keep(parts.MakeShell());
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-40, 0, -40}, {80, 0, 0}, {0, 0, 80}));
  VyrBody* const guide = Intersect(ball, sheet);
  for (const short side : {1, -1}) {
    const VyrBody* const result = Offset(guide, ball, kRadius * kAngle, side);
    ASSERT_TRUE(result);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    EXPECT_NEAR(MeasureLength(result), Vyr2PI * kRadius * std::cos(kAngle), 1e-2);
  }
}

// Places hardly apart on the guide have theirs on both sides of a seam beside the pole, or lose them at an edge.
TEST_F(GeodesicParallel, OfGreatCirclesBesideEdges) {
  const struct {
    const char* what;
    double radius, aside, lean, turn, angle;
    int count;
    short side;
  } cases[] = {{"past the pole on the seam", 3, 8e-6, -7.5e-6, 0, 0.624, 3, 1},
               {"lost at an edge", 30, 0, 4.53657e-6, 2.528945, 1.01244632, 2, -1}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    PatchBody parts(*factory_);
    parts.AddPatches(factory_->CreateSphere(VyrMathAxis(), one.radius, 0, Vyr2PI, -VyrPI / 2, VyrPI / 2), 1, one.count);
    VyrBody* const ball = Keep(parts.MakeShell());
    const VyrMathVector out(std::cos(one.turn), std::sin(one.turn), 0), up(0, 0, 1);
    VyrMathVector normal = out * std::sin(1) + up * std::cos(1) + (up ^ out) * one.lean;
    normal.Normalize();
    const VyrMathAxis plane = VyrMathAxis::FromNormal(VyrMathO + normal * one.aside, normal);
    const VyrMathVector across = plane.GetFirstDirection() * (4 * one.radius),
                        along = plane.GetSecondDirection() * (4 * one.radius);
    VyrBody* const sheet = Keep(MakeSheet(*factory_, plane.GetOrigin() - (across + along) / 2, across, along));
    const VyrBody* const result =
        Offset(Intersect(ball, sheet), ball, one.radius * one.angle, one.side, VyrExtrapolCorner);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), Vyr2PI * one.radius * std::cos(one.angle), 1e-2);
  }
}

// Where the guide passes a pole the parameters of the face turn sharply. Lines that leaned a little there led the
// parallel forth and back, and edges that end beside the pole were taken for those of another face.
class SectionBesideAPole : public GeodesicParallel {
protected:
  struct Case {
    double radius;
    int around, along;  // faces
    double turn, aside, angle;
    std::vector<short> sides;
  };
  void Check(const Case& one) {
    SCOPED_TRACE(one.aside);
    PatchBody parts(*factory_);
    parts.AddPatches(factory_->CreateSphere(VyrMathAxis(), one.radius, 0, Vyr2PI, -VyrPI / 2, VyrPI / 2), one.around,
                     one.along);
    VyrBody* const ball = Keep(parts.MakeShell());
    const VyrMathVector out(std::cos(one.turn), std::sin(one.turn), 0), pole(0, 0, 1),
        along = (pole ^ out) * (4 * one.radius), up = (pole + out * (one.aside / one.radius)) * (4 * one.radius);
    VyrBody* const guide = Intersect(ball, Keep(MakeSheet(*factory_, VyrMathO - (along + up) / 2, along, up)));
    for (const short side : one.sides) {
      const VyrBody* const result = Offset(guide, ball, one.radius * one.angle, side);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_TRUE(result->GetDomain(1)->IsClosed());
      EXPECT_NEAR(MeasureLength(result), Vyr2PI * one.radius * std::cos(one.angle), 1e-2);
    }
  }
};

TEST_F(SectionBesideAPole, OfABallInTwoHalves) {
  Check({30, 1, 2, 0, 0.0012, 0.8, {1, -1}});
  Check({30, 1, 2, 0, 0.005, 0.8, {1, -1}});
  Check({30, 2, 1, 3.45363, 0.00886606, 0.579089, {1}});
}

TEST_F(SectionBesideAPole, OfABallInPatches) {
  Check({70.5184, 4, 3, 0.620931, 0.0015343, 0.220323, {1}});
  Check({30, 4, 2, 2.8247, 0.0031569, 1.15324, {-1}});
  Check({61.9933, 2, 2, 4.09926, 0.00787563, 0.327769, {-1}});
  Check({50.1228, 1, 3, 5.28035, 0.00655269, 1.04266, {1}});
}

// Strings from the guide pass the pole on either side. What lay between them in the parameters of the face counted as
// nearer to the guide, and nothing was left.
TEST_F(GeodesicParallel, OfAnArcBesideThePoleOfABall) {
  constexpr double kRadius = 3, kAngle = 0.9, kLean = 0.0025 / kRadius;
  PatchBody parts(*factory_);
  parts.AddPatches(factory_->CreateSphere(VyrMathAxis(), kRadius, 0, Vyr2PI, -VyrPI / 2, VyrPI / 2), 1, 2);
  VyrBody* const ball = Keep(parts.MakeShell());
  const struct { double turn, from, to; } cases[] = {{0.6335, -1.5246, 0.2479}, {5.531, -0.3349, 1.5442}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.turn);
    const VyrMathVector out(std::cos(one.turn), std::sin(one.turn), 0), up(0, 0, 1),
        normal = out * std::cos(kLean) - up * std::sin(kLean), top = out * std::sin(kLean) + up * std::cos(kLean);
    VyrBody* const guide =
        Keep(MakeArcs(*factory_, VyrMathAxis(VyrMathO, top, normal ^ top, normal), kRadius, one.from, one.to, 1));
    const VyrBody* const result = Offset(guide, ball, kRadius * kAngle, -1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), (one.to - one.from) * kRadius * std::cos(kAngle), 1e-2);
  }
}

// Laid out flat about its tip a cone has no special place there. In its parameters, which run together at the tip,
// strings beside it took ever more steps, and lines broke off or kept what is nearer to the other side of the section.
TEST_F(GeodesicParallel, OfASectionBesideTheTipOfACone) {
  const struct {
    double slant, half;
    int around, along;  // faces
    double turn, aside, distance;
    std::vector<short> sides;
  } cases[] = {{30, 0.861, 2, 2, 0, 0.006108, 3.637, {1, -1}},
               {30, 1.3604, 2, 2, 0, 0.006108, 3.637, {1, -1}},
               {30, 0.45518, 4, 1, 1.29885, 0.00231066, 1.89261, {-1}},
               {92.4237, 1.17317, 3, 1, 2.30142, 0.0010187, 79.1351, {-1}},
               {92.4237, 1.17317, 3, 1, 2.30142, 0, 79.1351, {-1}},
               {30, 1.38597, 1, 3, 0.256375, 0.00130848, 4.08705, {-1}},
               {30, 0.440422, 2, 3, 1.4332, 0.00152265, 10.2545, {1}}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.half);
    const double slant = one.slant, height = slant * std::cos(one.half);
    PatchBody parts(*factory_);
    parts.AddPatches(factory_->CreateCone(VyrMathAxis({0, 0, height}, {1, 0, 0}, {0, 1, 0}), slant * std::sin(one.half),
                                          one.half, 0, Vyr2PI, -slant, 0),
                     one.around, one.along);
    VyrBody* const cone = Keep(parts.MakeShell());
    const VyrMathVector out(std::cos(one.turn), std::sin(one.turn), 0), up(0, 0, 4 * slant), way = up ^ out;
    VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO + out * one.aside - (way + up) / 2, way, up));
    VyrBody* const guide = Intersect(cone, sheet);
    const double half = VyrPI * std::sin(one.half) / 2;  // of one side, laid out flat
    for (const short side : one.sides) {
      const VyrBody* const result = Offset(guide, cone, one.distance, side, VyrExtrapolCorner);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_NEAR(MeasureLength(result),
                  2 * (std::sqrt(slant * slant - one.distance * one.distance) - one.distance / std::tan(half)), 0.03);
    }
  }
}

// Three holes part one side of the line by little more than the resolution. Its pieces, which are not found in their
// order, counted as some that end amid the shell.
TEST_F(GeodesicParallel, TouchesTheHolesOfABentPlate) {
  constexpr double kRadius = 155, kWide = 272.4, kHigh = 102.2986, kInset = 1, kDistance = 0.4, kHole = 3,
                   kOver = 0.00102;
  VyrSurface* const surface = factory_->CreateCylinder(VyrMathAxis(VyrMathO), kRadius, 0, kWide / kRadius, 0, kHigh);
  VyrBody* plate = Keep(MakeSurfaceBody(*factory_, surface, 2));
  VyrBody* const guide = Offset(GetBorder(plate), plate, kInset, 1);
  const double turn = (kInset + kDistance - kOver) / kRadius + std::asin(kHole / kRadius);
  const VyrMathVector out(std::cos(turn), std::sin(turn), 0), up(0, 0, 1);
  for (const double z : {5.0, kHigh / 2, kHigh - 5}) {
    const VyrMathAxis axis(VyrMathO + up * z + out * (kRadius - 5), up ^ out, up, out);
    VyrBody* const pin = Keep(MakeFreeShells(Keep(MakeCylinder(*factory_, axis, kHole, 10))));
    const std::unique_ptr<VyrHybSplit> bore(
        VyrCreateTopSplitShell(factory_, &data_, plate, pin, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    bore->Run();
    plate = Keep(bore->GetResult());
  }
  const VyrBody* const result = Offset(guide, plate, kDistance, 1);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 3);
  EXPECT_NEAR(MeasureLength(result), 2 * (kWide + kHigh - 4 * (kInset + kDistance)) - 6 * std::sqrt(2 * kHole * kOver),
              2e-3);
}

// A pipe in one face: the guide turns on its seam, and the parallels of both lines run over it.
TEST_F(GeodesicParallel, CrossesTheSeamOfAFace) {
  constexpr double kAround = 10 * Vyr2PI, kRise = 3;
  VyrCylinder* const surface = factory_->CreateCylinder({}, 10, 0, Vyr2PI, 0, 20);
  VyrBody* const pipe = Keep(MakeSurfaceBody(*factory_, surface));
  for (const double end : {10 + kRise, 10 - kRise}) {
    VyrListPtrVyrCurve lines;
    lines.Append(factory_->CreatePLine(surface, {kAround - 5, 10 - kRise, surface}, {kAround, 10, surface}));
    lines.Append(factory_->CreatePLine(surface, {0, 10, surface}, {5, end, surface}));
    VyrBody* const guide = Keep(MakeWireBody(*factory_, lines));
    for (const short side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << end << " " << side);
      VyrBody* const result = Offset(guide, pipe, 2, side);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      const double turn = end < 10 ? side * 2 * std::atan2(kRise, 5) : 0;
      EXPECT_NEAR(MeasureLength(result), 2 * std::hypot(5, kRise) + 4 * std::tan(turn / 2), 1e-3);
    }
  }
}

// A ring drawn from above onto a half pipe ends at a window or at the foot of a boss. The foot bends away from strings
// along it and then, up the wall, towards them: behind it nearly all of the line was lost, and behind the window what
// leads round that.
TEST_F(GeodesicParallel, OfRingsThatEndAtObstaclesOnAPipe) {
  constexpr double kRadius = 25.6;
  const auto makeWindow = [&](double shift) {
    VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane({0, 0, -10}));
    PatchBody patch(*factory_);
    patch.AddFace(floor,
                  {patch.MakePolygon(floor, {{24.3 + shift, 82.5}, {27.85 + shift, 77.25}, {31.4 + shift, 82.5}})});
    VyrPrismBasic prism(factory_, &data_, Keep(patch.MakeShell()), {0, 0, 1}, 0, 60);
    prism.SetSurfacicResult(0);
    prism.Run();
    return Keep(prism.GetResult());
  };
  const auto makePin = [&](double x, double radius) {
    return Keep(MakeCylinder(*factory_, VyrMathAxis({x, 79.8, -10}), radius, 60));
  };
  const struct {
    const char* name;
    VyrBody* tool;
    bool isBoss;
    double distance, length;
  } cases[] = {
      {"window", makeWindow(1), false, 14.57, 120.444},
      {"window, near", makeWindow(0.5), false, 8, 117.657},
      {"boss", makePin(26, 3), true, 12, 126.291},
      {"wide boss", makePin(24, 4), true, 12, 129.779},
      {"boss amid the ring", makePin(28, 4), true, 14.57, 131.911},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const VyrMathAxis axis({kRadius, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 1, 0});
    VyrBody* shell =
        Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(axis, kRadius, 0.42, VyrPI - 0.42, 0, 98)));
    if (one.isBoss) {
      shell = Cut(shell, one.tool, NEGATIVE_POSITIVE_SIDE);
    } else {
      const std::unique_ptr<VyrHybSplit> opening(VyrCreateTopSplitShell(
          factory_, &data_, shell, Keep(MakeFreeShells(one.tool)), NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
      opening->Run();
      shell = Keep(opening->GetResult());
    }
    VyrMathDirection up(0, 0, 1);
    VyrBody* const ring = Keep(MakeArcs(*factory_, VyrMathAxis({32.9, 68.2, 60}), 11.6, 0, Vyr2PI));
    const std::unique_ptr<VyrHybProject> project(VyrCreateTopProject(factory_, &data_, ring, shell, &up));
    project->Run();
    const VyrBody* const result = Offset(Keep(project->GetResult()), shell, one.distance, -1);
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), one.length, 0.01);
  }
}

}  // namespace
