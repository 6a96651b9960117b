#include "BodyMeasures.h"
#include "CutTest.h"
#include "Cutting.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "PrimitiveFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrErrors.h"
#include "VyrFaceTree.h"
#include "VyrHybTrim.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrTopSkin.h"

namespace {

// Bodies that touch or pass each other within the resolution.
using GrazingTrims = CutTest;

// Half of the box that the three vectors span, right-handed.
Maker Wedge(const VyrMathPoint& corner, const VyrMathVector& first, const VyrMathVector& second,
            const VyrMathVector& height) {
  return Shells([=](VyrGeoFactory& factory) {
    PatchBody parts(factory);
    const auto addFace = [&](const std::vector<VyrMathPoint>& points) {
      VyrPlane* const plane =
          factory.CreatePlane(VyrMathPlane(points[0], points[1] - points[0], points[2] - points[0]));
      std::vector<VyrSurParam> places(points.size());
      for (std::size_t i = 0; i < points.size(); ++i) plane->GetParam(points[i], places[i]);
      parts.AddFace(plane, {parts.MakePolygon(plane, places)});
    };
    const VyrMathPoint corners[] = {corner, corner + first, corner + second};
    addFace({corners[0], corners[2], corners[1]});
    addFace({corners[0] + height, corners[1] + height, corners[2] + height});
    for (const int i : {0, 1, 2}) {
      const VyrMathPoint &from = corners[i], &to = corners[(i + 1) % 3];
      addFace({from, to, to + height, from + height});
    }
    return parts.MakeSolid();
  });
}

}  // namespace

// An edge of the box dips into the rim of the cone and runs beside its side: nothing can be cut.
TEST_F(GrazingTrims, RefuseSmallBodiesThatOnlyGraze) {
  VyrMathVector up(0.67343, -0.31384, -0.66933), side = up ^ VyrMathVector(0.73535, 0.19148, 0.65008);
  up.Normalize(), side.Normalize();
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 0.14211, 0.08921, 0.13993)));
  VyrBody* const cone = Keep(
      MakeFreeShells(MakeCone(*factory_, AxisAt({-0.03694, -0.03102, 0.08356}, side ^ up, side), 0.05326, 0.09755)));
  EXPECT_EQ(GetErrorOf([&] { Trim(box, cone, 1, 1); }), "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550");
}

// Edges of a box that dip into a cone, or pass it by, by less than the resolution, which is a hundredth of the bodies.
TEST_F(GrazingTrims, KeepVolumesOfSmallBodies) {
  const struct {
    const char* name;
    double x, y, z, radius, height;
    VyrMathPoint base;
    VyrMathVector first, up;
  } cases[] = {{"an edge and a corner pass by",
                0.05775,
                0.10611,
                0.09267,
                0.06074,
                0.08073,
                {0.03445, -0.04362, 0.00229},
                {0.71815, 0.58398, 0.37844},
                {-0.24375, 0.72048, -0.64923}},
               {"an edge dips in",
                0.06605,
                0.09941,
                0.06843,
                0.0335,
                0.10642,
                {0.02176, 0.06666, 0.03758},
                {0.90102, -0.04536, 0.43139},
                {0.02962, 0.99863, 0.04315}},
               {"short edges along a corner",
                0.07108,
                0.12102,
                0.09981,
                0.03308,
                0.06702,
                {0.0535, 0.08897, 0.01529},
                {-0.39865, -0.78227, 0.47869},
                {0.03895, -0.53593, -0.84337}}};
  for (const auto& it : cases) {
    VyrMathVector up = it.up, side = it.up ^ it.first;
    up.Normalize(), side.Normalize();
    VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, it.x, it.y, it.z)));
    VyrBody* const cone =
        Keep(MakeFreeShells(MakeCone(*factory_, AxisAt(it.base, side ^ up, side), it.radius, it.height)));
    const double whole = it.x * it.y * it.z, other = kPi * it.radius * it.radius * it.height / 3;
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(it.name + std::string(isSwapped ? ", exchanged" : ""));
      const auto measure = [&](int sideOfBox, int sideOfCone) {
        const VyrBody* const result =
            isSwapped ? Trim(cone, box, sideOfCone, sideOfBox) : Trim(box, cone, sideOfBox, sideOfCone);
        return result ? std::abs(MeasureVolume(result)) : 0;
      };
      const double common = measure(-1, -1);
      EXPECT_LT(common, 0.9 * other);
      EXPECT_NEAR(measure(1, 1), whole + other - common, 0.01 * other);
      EXPECT_NEAR(measure(1, -1), whole - common, 0.01 * other);
      EXPECT_NEAR(measure(-1, 1), other - common, 0.01 * other);
    }
  }
}

// The rod stands out of a side of the box by less than the resolution, so that edges beside the sliver contradict each
// other.
TEST_F(GrazingTrims, KeepVolumesWhereARodTouchesASide) {
  VyrBody* const rod = Keep(Cylinder(AxisAt({0, 2.5, 0}, kX, kY), 5, 12)(*factory_));
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0.0003, -2.4991, -5}, 7.5, 2.5, 7.5)));
  const double whole = 300 * kPi, other = 140.625;
  const double common = 2.5 * (12.5 * (kPi / 2 - std::asin(0.5)) - 1.25 * std::sqrt(18.75));
  for (const auto& [side1, side2, volume] :
       {std::tuple(1, 1, whole + other - common), {-1, -1, common}, {1, -1, whole - common}, {-1, 1, other - common}}) {
    EXPECT_NEAR(std::abs(MeasureVolume(Trim(rod, box, side1, side2))), volume, 0.03);
  }
}

// The rod lies on the base of the cone, two resolutions deep, from its own end to beyond the rim: all that they have in
// common is one edge at which four faces meet.
TEST_F(GrazingTrims, UniteARodWithTheBaseOnWhichItLies) {
  VyrBody* const cone =
      Keep(MakeFreeShells(MakeCone(*factory_, AxisAt({0, -253.126, 84.376}, -kY, -kZ), 421.875, 210.9375)));
  VyrBody* const rod = Keep(Cylinder(AxisAt({-84.373, 0, 0}, -kZ, -kX), 84.375, 168.75)(*factory_));
  for (const int rods : {1, 2}) {
    if (rods == 2) {
      VyrBody* const second = Keep(Cylinder(AxisAt({-84.373, -675.002, 0}, -kZ, -kX), 84.375, 168.75)(*factory_));
      rod->AddDomain(second->GetDomain(1));
    }
    const double all = MeasureVolume(cone) + MeasureVolume(rod);
    EXPECT_NEAR(MeasureVolume(Trim(cone, rod, 1, 1)), all, 1) << rods;
    EXPECT_NEAR(MeasureVolume(Trim(rod, cone, 1, 1)), all, 1) << rods;
  }
}

// The seams of both balls lie two resolutions apart, so that the border of what they have in common has two edges as
// short as that.
TEST_F(GrazingTrims, PutBackWhatTheyTookBetweenSeamsThatNearlyMeet) {
  const auto makeBall = [&](double y, double z) {
    return Keep(MakeFreeShells(MakeSphere(*factory_, AxisAt({0, y, z}, kZ, -kY), 187.125)));
  };
  VyrBody *const lower = makeBall(0.0021117, -187.124748), *const upper = makeBall(0, 0);
  VyrBody* const lens = Trim(upper, lower, -1, -1);
  VyrBody* const rest = Trim(upper, lens, 1, -1);
  EXPECT_NEAR(MeasureArea(Trim(rest, lens, 1, 1)), MeasureArea(upper), 1);
}

// An edge of the box lies on the rod, and the side of the box leaves it with the rod's own tangent.
TEST_F(GrazingTrims, KeepVolumesWhereAnEdgeTouchesARod) {
  VyrBody* const rod = Keep(Cylinder(AxisAt({0, 0, 0}, kX, kY), 5, 4)(*factory_));
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {5, 0, -2}, 3, 4, 8)));
  for (const bool isSwapped : {false, true}) {
    EXPECT_NEAR(MeasureVolume(Trim(isSwapped ? box : rod, isSwapped ? rod : box, 1, 1)), 100 * kPi + 96, 1e-3);
  }
}

// A side of the box dips into the rod by half a resolution, between two lines that end on the rest of the section.
TEST_F(GrazingTrims, FollowBothSidesOfAShallowDip) {
  VyrBody* const rod =
      Keep(Cylinder(AxisAt({0, 0, 0}, VyrMathDirection(1, 1, 0), VyrMathDirection(-1, 1, 0)), 7.5, 6)(*factory_));
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {4, -5, -1}, 3.4995, 10, 4)));
  const double whole = 337.5 * kPi, other = 139.98;
  const double common = 3 * (5 * std::sqrt(31.25) + 56.25 * std::asin(5 / 7.5) - 40);
  for (const auto& [side1, side2, volume] :
       {std::tuple(1, 1, whole + other - common), {-1, -1, common}, {1, -1, whole - common}, {-1, 1, other - common}}) {
    EXPECT_NEAR(std::abs(MeasureVolume(Trim(rod, box, side1, side2))), volume, 1e-3);
  }
}

// An edge of the box dips into the rod, so that both sides leave it too near to the edge to cut anything off. The rim
// of the cone runs beside an edge of the ring and looks out of it for a little.
TEST_F(GrazingTrims, StayClosedWhereEdgesGraze) {
  const Maker cone = Shells([](VyrGeoFactory& f) { return MakeCone(f, kAxis, 1.25, 2.5); });
  const Maker ring = Shells([](VyrGeoFactory& f) { return MakeTorus(f, AxisAt({4.9995, 0, 0}, -kY, -kX), 5, 1.25); });
  const Maker box = Shells([](VyrGeoFactory& f) { return MakeBox(f, {0, 0, 0}, 5, 6, 4); });
  const Maker rod = Cylinder(AxisAt({-4.999, 2.5, -3.75}, -kX, kZ), 6.25, 1.25);
  for (const auto& [makeFirst, makeSecond] : {std::pair(box, rod), {cone, ring}}) {
    VyrBody *const first = Keep(makeFirst(*factory_)), *const second = Keep(makeSecond(*factory_));
    for (const auto& [side1, side2] : {std::pair(1, 1), {1, -1}, {-1, 1}}) {
      VyrListPtrVyrDomain shells;
      Trim(first, second, side1, side2)->GetAllDomains(shells, 2, 2);
      for (const VyrDomain* const shell : shells) {
        EXPECT_EQ(VyrFaceTree::GetFreeBorder(static_cast<const VyrShell&>(*shell)).Size(), 0);
      }
    }
  }
}

// The ball is cut out so deep that an edge of the hollow leads away just beneath the top of the box, where the cut
// passes over it.
TEST_F(GrazingTrims, CutAHollowBesideACornerOfItsRim) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {-6, -6, -12}, 12, 12, 12)));
  const VyrMathAxis axis = AxisAt({0, 0, -4.9}, VyrMathDirection(8, 5, 0), VyrMathDirection(-5, 8, 0));
  VyrBody* const hollow = Trim(box, Keep(MakeFreeShells(MakeSphere(*factory_, axis, 5))), 1, -1);
  VyrBody* const other = Keep(MakeFreeShells(MakeBox(*factory_, {-7, 0.5295, -13}, 14, 8, 14)));
  EXPECT_NEAR(MeasureVolume(Trim(hollow, other, -1, -1)), 567.410, 0.01);
  EXPECT_NEAR(MeasureVolume(Trim(hollow, other, 1, -1)), 637.147, 0.01);
}

// Both tops share a strip that is hardly wider than the resolution.
TEST_F(GrazingTrims, KeepANarrowStripOfBothSurfaces) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 7.5, 2.5, 3.75)));
  VyrBody* const other = Keep(MakeFreeShells(MakeBox(*factory_, {7.4989, -1.5625, -1.25}, 6.25, 3.75, 5)));
  EXPECT_NEAR(MeasureArea(Trim(box, other, 1, 1)),
              112.5 + 146.875 - 2 * 2.1875 * 3.75 - 0.0011 * (2 * 3.75 + 2 * 2.1875), 1e-6);
}

// The pole lies above the bottom of the box by one resolution, a seam runs from there through the bottom.
TEST_F(GrazingTrims, MakeNoShortEdgeBesideAPole) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {-2.5, 0, 0}, 2.5, 6.25, 3.75)));
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, AxisAt({-1.25, 0, 0.001}, -kZ, -kX), 6.25)));
  const double common = MeasureVolume(Trim(box, ball, -1, -1));
  EXPECT_NEAR(MeasureVolume(Trim(box, ball, 1, -1)), 58.59375 - common, 1e-4);
}

// The cut passes a pole by half a resolution, with a hole on its other side.
TEST_F(GrazingTrims, CutASmallSphereBesideItsPole) {
  VyrMathVector x(-0.68789, -0.58165, -0.43415), z = x ^ VyrMathVector(0.27698, 0.34252, -0.89776);
  x.Normalize(), z.Normalize();
  const double radius = 0.06521, major = 0.06408, minor = 0.02845;
  VyrBody* const ball = Keep(Sphere({0, 0, 0}, radius)(*factory_));
  VyrBody* const ring =
      Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt({-0.02504, 0.02225, -0.00236}, x, z ^ x), major, minor)));
  const double both = 4 * kPi / 3 * radius * radius * radius + 2 * kPi * kPi * major * minor * minor;
  EXPECT_NEAR(MeasureVolume(Trim(ball, ring, 1, 1)) + MeasureVolume(Trim(ball, ring, -1, -1)), both, 0.01 * both);
}

// An edge of the result ends farther out than the curve that its last face still needs.
TEST_F(GrazingTrims, KeepTheCurvesThatEdgesReachFor) {
  const VyrMathVector height = kZ * 0.14603;
  const std::vector<VyrMathPoint> base{{0.07115, 0.01677, 0}, {0.02619, 0.04491, 0},   {-0.03617, 0.08103, 0},
                                       {-0.03983, 0.0102, 0}, {-0.03068, -0.05068, 0}, {0.03724, -0.03948, 0}};
  PatchBody parts(*factory_);
  const auto addFace = [&](const VyrMathVector& u, const VyrMathVector& v, const std::vector<VyrMathPoint>& border) {
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(border[0], u, v));
    std::vector<VyrSurParam> places(border.size());
    for (std::size_t i = 0; i < border.size(); ++i) plane->GetParam(border[i], places[i]);
    parts.AddFace(plane, {parts.MakePolygon(plane, places)});
  };
  std::vector<VyrMathPoint> top;
  for (const VyrMathPoint& corner : base) top.push_back(corner + height);
  addFace(kX, kY, top);
  addFace(kY, kX, {base.rbegin(), base.rend()});
  for (std::size_t i = 0; i < top.size(); ++i) {
    const VyrMathPoint &from = base[i], &to = base[(i + 1) % base.size()];
    VyrMathVector along = to - from;
    along.Normalize();
    addFace(along, kZ, {from, to, to + height, from + height});
  }
  VyrBody* const prism = Keep(MakeFreeShells(parts.MakeSolid()));
  VyrMathVector up(0.9189, 0.39323, -0.03145), side = up ^ VyrMathVector(-0.39317, 0.91943, 0.00846);
  up.Normalize(), side.Normalize();
  const double radius = 0.06988, length = 0.06727;
  VyrBody* const rod = Keep(Cylinder(AxisAt({0.0575, -0.00403, 0.08854}, side ^ up, side), radius, length)(*factory_));
  const double whole = kPi * radius * radius * length;
  EXPECT_NEAR(std::abs(MeasureVolume(Trim(rod, prism, -1, -1))) + std::abs(MeasureVolume(Trim(rod, prism, 1, -1))),
              whole, 0.02 * whole);
  EXPECT_TRUE(Trim(rod, prism, -1, 1));
}

// Where two bodies that are one by now touch each other in a line, or their edge touches the end of the third one.
TEST_F(GrazingTrims, AddUpWhereAThirdBodyComesToATouch) {
  const auto makeRod = [](const VyrMathPoint& end, const VyrMathVector& x, const VyrMathVector& y, double radius,
                          double height) { return Cylinder(AxisAt(end, x, y), radius, height); };
  const struct {
    const char* name;
    Maker bodies[3];
  } cases[] = {{"an edge on a slope",
                {Shells([](VyrGeoFactory& factory) {
                   return MakeBox(factory, {10, 10, 30}, 30, 20, 20);
                 }),
                 Wedge({0, 0, 10}, {0, 30, 0}, {0, 0, 30}, {20, 0, 0}), makeRod({10, 30, 30}, -kZ, kY, 20, 10)}},
               {"a rod on the end of another one",
                {makeRod({30, 30, 0}, kY, kZ, 20, 10), makeRod({30, 0, 20}, kZ, kX, 10, 30),
                 makeRod({30, 30, 10}, kY, kZ, 20, 10)}},
               {"a section that touches the end of a rod",
                {makeRod({10, 20, 10}, kY, kZ, 10, 30), makeRod({0, 0, 0}, kZ, kX, 20, 40),
                 makeRod({0, 10, 0}, kY, kZ, 20, 20)}}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const first = Trim(Keep(it.bodies[0](*factory_)), Keep(it.bodies[1](*factory_)), 1, 1);
    VyrBody* const third = Keep(it.bodies[2](*factory_));
    const double all = MeasureVolume(first) + MeasureVolume(third);
    EXPECT_NEAR(MeasureVolume(Trim(first, third, 1, 1)) + MeasureVolume(Trim(first, third, -1, -1)), all, 1e-6 * all);
  }
}

// The section comes to an edge of the upright rod in one point, with no room between them there.
TEST_F(GrazingTrims, StayApartWhereASectionTouchesAnEdge) {
  VyrBody* const lying = Keep(Cylinder(AxisAt({10, 0, 20}, kZ, kX), 20, 10)(*factory_));
  VyrBody* const upright = Keep(Cylinder(AxisAt({30, 0, 0}, -kY, kX), 10, 40)(*factory_));
  EXPECT_NEAR(MeasureVolume(Trim(lying, upright, 1, 1)) + MeasureVolume(Trim(lying, upright, -1, -1)), 8000 * kPi,
              0.01);
}

// The wall of the rod runs out on two edges of the box: what they have in common there is no longer than the rod.
TEST_F(GrazingTrims, EndWhereTheToolEnds) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, -10, 5}, 5, 15, 5)));
  VyrBody* const rod = Keep(Cylinder(AxisAt({0, 0, 10}, -kX, kZ), 5, 2.5)(*factory_));
  EXPECT_NEAR(MeasureVolume(Trim(box, rod, 1, -1)), 375 - 15.625 * kPi, 1e-3);
}

TEST_F(GrazingTrims, CutABallOutOfTheRodThatItTouchesAllRound) {
  VyrBody* const rod = Keep(Cylinder(AxisAt({0, 0, -5}, kX, kY), 5, 10)(*factory_));
  VyrBody* const ball = Keep(Sphere({0, 0, 0}, 5)(*factory_));
  EXPECT_NEAR(MeasureVolume(Trim(rod, ball, -1, -1)), 500 * kPi / 3, 1e-3);
  EXPECT_NEAR(MeasureVolume(Trim(rod, ball, 1, -1)), 250 * kPi / 3, 1e-3);
}

// They touch in a circle of the tube, which runs through both poles of the ball.
TEST_F(GrazingTrims, PutABallIntoTheRingThatItFits) {
  VyrMathVector axis(-2, -3, 1), x = VyrMathVector(1, 2, 0.3) ^ axis;
  axis.Normalize(), x.Normalize();
  const VyrMathVector y = axis ^ x;
  VyrBody* const ring = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt({0, 0, 0}, x, y), 10, 5)));
  const VyrMathPoint centre = VyrMathPoint(0, 0, 0) + x * 6 + y * 8;
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, AxisAt(centre, x, y), 5)));
  EXPECT_NEAR(MeasureVolume(Trim(ball, ring, -1, -1)), 500 * kPi / 3, 1e-3);
  EXPECT_NEAR(MeasureVolume(Trim(ring, ball, 1, -1)), 500 * kPi * kPi - 500 * kPi / 3, 1e-3);
}

// The middle of each of its faces is on the rim of the pocket, of which a groove has left two arcs.
TEST_F(GrazingTrims, LeaveABallInThePocketThatItFits) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {-15, -15, -14}, 30, 30, 14)));
  VyrBody* const grooved = Trim(block, Keep(Cylinder(AxisAt({-16, 0, 0}, kY, kZ), 3, 32)(*factory_)), 1, -1);
  VyrBody* const body = Trim(grooved, Keep(Cylinder(AxisAt({0, 0, -7}, kX, kY), 5, 8)(*factory_)), 1, -1);
  VyrBody* const ball = Keep(Sphere({0, 0, 0}, 5)(*factory_));
  EXPECT_NEAR(MeasureVolume(Trim(body, ball, 1, -1)), MeasureVolume(body), 1e-3);
  EXPECT_NEAR(MeasureVolume(Trim(body, ball, 1, 1)), MeasureVolume(body) + 500 * kPi / 3, 1e-3);
}

// The ball should touch the groove in one circle, and dips out of it by less than the resolution.
TEST_F(GrazingTrims, EndAGrooveInABallAHairsBreadthBesideItsMiddle) {
  VyrBody* const plate = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 40, 30, 10)));
  for (const VyrMathVector& aside : {VyrMathVector(-3.45e-5, 0, -1.11e-5), VyrMathVector(0, 3e-4, 1e-4)}) {
    VyrBody* const ball = Keep(Sphere(VyrMathPoint(12, 15, 10) + aside, 2.5)(*factory_));
    VyrBody* const groove = Keep(Cylinder(AxisAt({12, 15, 10}, kY, kZ), 2.5, 40)(*factory_));
    EXPECT_NEAR(MeasureVolume(Trim(Trim(plate, ball, 1, -1), groove, 1, -1)),
                12000 - kPi * 3.125 * 28 - kPi * 15.625 / 3, 0.01);
  }
}

// The pin leaves a ring free at the bottom of its bore, all of it within the resolution of its border.
TEST_F(GrazingTrims, PartABlockAtTheNarrowLedgeBesideAPinInItsBore) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {-15, -15, -5}, 30, 30, 15)));
  const auto makePin = [&](double radius) { return Keep(Cylinder(AxisAt({0, 0, 0}, kX, kY), radius, 20)(*factory_)); };
  VyrBody* const whole = Trim(Trim(block, makePin(10), 1, -1), makePin(9.9985), 1, 1);
  VyrBody* const level = Keep(MakeSheet(*factory_, {-20, -20, 0}, kX * 40, kY * 40));
  VyrBody* const half = Trim(whole, level, 1, -1);
  EXPECT_EQ(FindFaults(half), "");
  EXPECT_NEAR(MeasureVolume(half), 4500, 0.01);
}

// Both spheres cross in a circle all round, and are nowhere farther from each other than the resolution.
TEST_F(GrazingTrims, PutABallBackAHairsBreadthBesideItsPlace) {
  const VyrMathPoint middle(15, 15, 5);
  VyrBody* const plate = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 30, 30, 10)));
  const auto makeBall = [&](const VyrMathVector& aside) {
    return Keep(MakeFreeShells(
        MakeSphere(*factory_, AxisAt(middle + aside, kX * std::cos(1.15677) + kY * std::sin(1.15677), kZ), 6.5)));
  };
  VyrBody* const ball = makeBall({});
  VyrBody* const filled = Trim(Trim(plate, ball, 1, -1), makeBall({1.4e-5, 1.9e-5, 2.9e-5}), 1, 1);
  EXPECT_EQ(FindFaults(filled), "");
  EXPECT_NEAR(MeasureVolume(filled), MeasureVolume(Trim(plate, ball, 1, 1)), 0.01);
}

// Both walls of the groove are all but in those of the ring: only their rims tell which of them stay.
TEST_F(GrazingTrims, LeaveAGrooveAsItIsWhereItsRingLiesAHairsBreadthAside) {
  VyrBody* const plate = Keep(MakeFreeShells(MakeBox(*factory_, {-15, -15, -5}, 30, 30, 5)));
  const auto makeHalfRing = [&](const VyrMathVector& aside) {
    VyrBody* const ring = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt(VyrMathPoint() + aside, kX, kY), 10, 2)));
    return Trim(plate, ring, -1, -1);
  };
  VyrBody* const groove = Trim(plate, makeHalfRing({}), 1, -1);
  EXPECT_NEAR(MeasureVolume(Trim(groove, makeHalfRing({0, -2.4e-4, 0}), 1, -1)), MeasureVolume(groove), 0.01);
}

// The ball is as wide as the plate is high, and reaches out of it on one side.
TEST_F(GrazingTrims, PutABallThatTouchesBothFacesOfItsPlateBackAHairsBreadthBesideItsPlace) {
  const double radius = 7, half = 2;
  VyrBody* const plate = Keep(MakeFreeShells(MakeBox(*factory_, {-20, -half, -radius}, 40, 2 * half, 2 * radius)));
  const auto makeBall = [&](const VyrMathVector& aside) {
    return Keep(MakeFreeShells(MakeSphere(*factory_, AxisAt(VyrMathPoint() + aside, kX, kY), radius)));
  };
  VyrBody* const pocket = Trim(plate, makeBall({}), 1, -1);
  const double common = 2 * kPi * (radius * radius * half - half * half * half / 3);
  for (const VyrMathVector& aside : {VyrMathVector(0, 0, -9e-5), VyrMathVector(1e-4, 0, 4e-4)}) {
    SCOPED_TRACE(aside.GetZ());
    VyrBody* const whole = Trim(pocket, makeBall(aside), 1, 1);
    EXPECT_EQ(FindFaults(whole), "");
    EXPECT_NEAR(MeasureVolume(whole), 40 * 2 * half * 2 * radius - common + 4 * kPi / 3 * radius * radius * radius,
                0.3);
  }
}

// The sections leave edges of the first body with their tangent, and stay within the resolution of them for a while.
TEST_F(GrazingTrims, PutBackWhatLeavesTheirEdgesSlowly) {
  const auto makeRing = [](const VyrMathAxis& axis, double size) {
    return Shells([=](VyrGeoFactory& factory) { return MakeTorus(factory, axis, 10 * size, 5 * size); });
  };
  const struct {
    const char* name;
    Maker body, tool, other = {};  // part of the body
  } cases[] = {{"a rod beside the inner circle of a ring", makeRing(AxisAt({5, 0, 0}, kY, kZ), 1),
                Cylinder(AxisAt({5, 5, 5}, kY, kZ), 5, 20)},
               {"a rod that touches the rim of another one", Cylinder(AxisAt({0, 0, -10}, kX, kY), 10, 10),
                Cylinder(AxisAt({0, 10, 0}, kY, kZ), 10, 5)},
               {"a wedge whose edge touches a ring", makeRing(AxisAt({-5, -15, -5}, kZ, kX), 1),
                Wedge({-10, -15, -0.5}, {0, -5, 0}, {10, 0, 0}, {0, 0, 10.5})},
               {"a wedge whose edge touches a large ring", makeRing(AxisAt({0, 0, -50}, kY, kZ), 5),
                Wedge({25, 50, -50}, {0, 100, 0}, {-50, 0, 0}, {0, 0, 50})},
               {"a section of a ball that goes on into a rod", Sphere({0, 0, 10}, 10),
                Cylinder(AxisAt({10, 10, 10}, kX, kY), 10, 30), Cylinder(AxisAt({0, -10, 10}, kZ, kX), 10, 10)}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody *body = Keep(it.body(*factory_)), *const tool = Keep(it.tool(*factory_));
    if (it.other) body = Trim(body, Keep(it.other(*factory_)), 1, 1);
    VyrBody *const common = Trim(body, tool, -1, -1), *const rest = Trim(body, tool, 1, -1);
    const double whole = MeasureVolume(body);
    EXPECT_NEAR(MeasureVolume(common) + MeasureVolume(rest), whole, 1e-6 * whole);
    EXPECT_NEAR(MeasureVolume(Trim(rest, common, 1, 1)), whole, 1e-6 * whole);
  }
}

// Sections run into a place where the surfaces touch, and end there.
TEST_F(GrazingTrims, AddUpWhereSectionsEndInATouch) {
  const auto makeRing = [](const VyrMathAxis& axis) {
    return Shells([=](VyrGeoFactory& factory) { return MakeTorus(factory, axis, 10, 5); });
  };
  const auto makeCone = [](const VyrMathAxis& axis) {
    return Shells([=](VyrGeoFactory& factory) { return MakeCone(factory, axis, 10, 10); });
  };
  const struct {
    const char* name;
    Maker body, hole, tool;
  } cases[] = {
      {"cones that share a ruling", makeCone(AxisAt({0, 0, 0}, kZ, kX)), {}, makeCone(AxisAt({0, 0, 0}, kX, kY))},
      {"a rod that fits a ring", makeRing(kAxis), {}, Cylinder(AxisAt({10, 0, 0}, -kZ, -kX), 5, 5)},
      {"a ring in a hole that ends on the wall of its rod", Cylinder(AxisAt({0, 10, 5}, kY, kZ), 10, 10),
       Cylinder(AxisAt({10, 15, 10}, kZ, kX), 5, 5), makeRing(AxisAt({10, 20, 10}, kZ, kX))}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* body = Keep(it.body(*factory_));
    if (it.hole) body = Trim(body, Keep(it.hole(*factory_)), 1, -1);
    VyrBody* const tool = Keep(it.tool(*factory_));
    const double all = MeasureVolume(body) + MeasureVolume(tool);
    VyrBody* const common = Trim(body, tool, -1, -1);
    ASSERT_TRUE(common);
    EXPECT_NEAR(MeasureVolume(Trim(body, tool, 1, 1)) + MeasureVolume(common), all, 1e-6 * all);
  }
}

// The walls touch inside and outside the ring, where four sections meet on edges of both: a hair's breadth decides in
// which of the faces around.
TEST_F(GrazingTrims, AddUpWhereARodStandsInARingOfItsWidth) {
  VyrBody* const ring = Keep(MakeFreeShells(MakeTorus(*factory_, kAxis, 8, 3)));
  const VyrMathVector out = (kX + kY) * std::sqrt(0.5);
  const VyrMathPoint from = VyrMathPoint(0, 0, -9) + out * 8 + VyrMathVector(-3e-5, 2e-5, -4e-5);
  VyrBody* const rod = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(from, out, kZ ^ out, kZ), 3, 18)));
  EXPECT_NEAR(MeasureVolume(Trim(ring, rod, 1, 1)) + MeasureVolume(Trim(ring, rod, -1, -1)),
              MeasureVolume(ring) + MeasureVolume(rod), 0.01);
}

// Edges that dip into the wall cross it beside the circle of the touch, up to hundreds of resolutions away.
TEST_F(GrazingTrims, TakeInWhatTouchesTheirWallAllRoundAHairsBreadthAside) {
  const double top = 10 + 3 * std::sqrt(2.);
  const struct {
    const char* name;
    VyrBody *body, *inside;
  } cases[] = {{"a ring in a cone", MakeCone(*factory_, AxisAt({0, 0, -5}, kX, kY), top + 5, top + 5),
                MakeTorus(*factory_, AxisAt({-2e-4, 0, 0}, kX, kY), 10, 3)},
               {"a ball in a rod", MakeCylinder(*factory_, AxisAt({0, 0, -11}, kX, kY), 2, 22),
                MakeSphere(*factory_, AxisAt({-3.7e-4, 0, 4.2e-4}, kX, kY), 2)},
               {"a large ball in a rod", MakeCylinder(*factory_, AxisAt({0, 0, -100}, kX, kY), 60, 200),
                MakeSphere(*factory_, AxisAt({-3.7e-4, 0, 4.2e-4}, kX, kY), 60)}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody *const body = Keep(MakeFreeShells(it.body)), *const inside = Keep(MakeFreeShells(it.inside));
    const double volume = MeasureVolume(body);
    EXPECT_NEAR(MeasureVolume(Trim(body, inside, 1, 1)), volume, 1e-5 * volume);
  }
}

// The end of the rod should touch the wall of the cone in a line, and dips out of it: its rim crosses that on both
// sides.
TEST_F(GrazingTrims, AddUpWhereARodEndsOnTheWallOfACone) {
  VyrBody* const cone = Keep(MakeFreeShells(MakeCone(*factory_, AxisAt({0, 0, -9}, kX, kY), 4, 18)));
  VyrMathVector inwards(0, -9, -2), ruling(0, -2, 9);
  inwards.Normalize(), ruling.Normalize();
  const VyrMathAxis axis({-3e-5, 3 - 2.9e-4, -4.5 + 1.2e-4}, ruling, inwards ^ ruling, inwards);
  VyrBody* const rod = Keep(MakeFreeShells(MakeCylinder(*factory_, axis, 2, 12)));
  EXPECT_NEAR(MeasureVolume(Trim(cone, rod, 1, 1)) + MeasureVolume(Trim(cone, rod, -1, -1)),
              MeasureVolume(cone) + MeasureVolume(rod), 0.01);
}

// Between the top of the box, the ring and the rod a sliver is left, no thicker than two resolutions: the section of
// ring and rod runs beside an edge there.
TEST_F(GrazingTrims, LeaveASliverBesideARing) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {-5, -5, -5}, 5, 10, 5)));
  VyrBody* const ring = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt({0, -5, 5}, kY, kZ), 10, 5)));
  VyrBody* const both = Trim(box, ring, 1, 1);
  VyrBody* const rod = Keep(Cylinder(AxisAt({-5, -15, -5}, kX, -kZ), 5, 20)(*factory_));
  EXPECT_NEAR(MeasureVolume(Trim(both, rod, 1, -1)) + MeasureVolume(Trim(both, rod, -1, -1)), MeasureVolume(both),
              1e-3);
}

TEST_F(GrazingTrims, MakeNoEdgeWhereTheRimOfABaseTouchesASide) {
  for (const double size : {14, 60}) {
    VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 6 * size, 5 * size, 4 * size)));
    const VyrMathAxis axis = VyrMathAxis::FromNormal({6 * size, size, 0}, kY);
    VyrBody* const cone = Keep(MakeFreeShells(MakeCone(*factory_, axis, 4 * size, 4 * size)));
    EXPECT_EQ(Trim(box, cone, 1, -1)->GetNbCells(1), 18) << size;
  }
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 30, 30, 30)));
  VyrBody* const flat = Keep(MakeFreeShells(MakeCone(*factory_, AxisAt({15, 13, 5}, kX, kY), 15, 5)));
  EXPECT_EQ(Trim(box, flat, 1, -1)->GetNbCells(1), 19);
}

// Its rim leaves the wall of the other one so slowly that both seem to be one for a while.
TEST_F(GrazingTrims, DoNotCutRodsThatEndWhereTheyTouch) {
  VyrBody* const post = Keep(Cylinder(VyrMathAxis::FromNormal({20, 20, 0}, kZ), 15, 30)(*factory_));
  VyrBody* const longer = Keep(Cylinder(VyrMathAxis::FromNormal({5, 15, 10}, -kX), 5, 30)(*factory_));
  VyrBody* const wider = Keep(Cylinder(VyrMathAxis::FromNormal({0, 30, 10}, kX), 10, 5)(*factory_));
  constexpr char kApart[] = "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550";
  EXPECT_EQ(GetErrorOf([&] { Trim(post, longer, 1, 1); }), kApart);
  EXPECT_EQ(GetErrorOf([&] { Trim(post, wider, 1, -1); }), kApart);
}

// An edge that the first union has made leaves the rim of the rod slowly.
TEST_F(GrazingTrims, TakeARodInTwice) {
  VyrBody* const rod = Keep(Cylinder(AxisAt({-50, 25, 0}, kZ - kY, -kY - kZ), 25, 50)(*factory_));
  VyrBody* const both = Trim(rod, Keep(Cylinder(AxisAt({0, 50, -50}, kY, -kX), 50, 50)(*factory_)), 1, 1);
  EXPECT_NEAR(MeasureVolume(Trim(both, rod, 1, 1)), MeasureVolume(both), 0.1);
}

// What is left of a face or of a solid is thinner than the resolution there.
TEST_F(GrazingTrims, CutBesideACornerWithoutRoom) {
  const auto makeBlock = [](const VyrMathPoint& corner, double x, double y, double z) {
    return Shells([=](VyrGeoFactory& factory) { return MakeBox(factory, corner, x, y, z); });
  };
  const Maker disc = Cylinder(AxisAt({0, 0, -10}, kX, kY), 10, 10), block = makeBlock({0, 0, 0}, 10, 6, 20);
  const struct {
    const char* name;
    Maker body, other;
    int side;  // of the other one that goes with the body
    Maker tool;
  } cases[] = {
      {"between the rim of a rod and a block on it", disc, block, 1, makeBlock({5, 0.05, -5}, 10, 3, 10)},
      {"the same at a slant", disc, block, 1, Wedge({8, 4.72, -5}, {0, -9.2, 0}, {4, 0, 0}, {0, 0, 10})},
      {"where an edge comes out of a rod", Cylinder(AxisAt({0, 0, -10}, kX, kY), 20, 30),
       Wedge({20, 0, 5}, {-5, 0, -5}, {-5, 0, 5}, {0, 8, 0}), 1, makeBlock({0, 0.15, -20}, 30, 3, 40)},
      {"across a wall that a hole touches", makeBlock({0, 0, -10}, 20, 20, 30),
       Cylinder(AxisAt({-1, 5, 5}, kY, kZ), 5, 22), -1, Wedge({-5, -1, 0.05}, {0, 0, 10}, {10, 0, 0}, {0, 3, 0})},
      {"between a bore and a pin that hardly has room in it", makeBlock({-20, -20, -10}, 40, 40, 10),
       Cylinder(AxisAt({0, 0, -7}, kX, kY), 6, 12), -1, Cylinder(AxisAt({0.004, 0, -8}, kX, kY), 5.996, 9)}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const body = Trim(Keep(it.body(*factory_)), Keep(it.other(*factory_)), 1, it.side);
    VyrBody* const tool = Keep(it.tool(*factory_));
    const double whole = MeasureVolume(body);
    EXPECT_NEAR(MeasureVolume(Trim(body, tool, 1, -1)) + MeasureVolume(Trim(body, tool, -1, -1)), whole, 1e-3);
    EXPECT_NEAR(MeasureVolume(Trim(body, tool, 1, 1)) + MeasureVolume(Trim(body, tool, -1, -1)),
                whole + MeasureVolume(tool), 1e-3);
  }
}

// A hole comes to the sides of its plate, and a pocket ends above the highest line of a tunnel: what the cut has of one
// touches what it has of the other.
TEST_F(GrazingTrims, PartBodiesThatTouchThemselves) {
  VyrBody* const plate = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 50, 40, 30)));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-10, 20, -10}, {100, 0, 0}, {0, 0, 100}));
  for (const double aside : {0.0, 1e-6, 1e-5}) {
    const VyrMathAxis axis = AxisAt({25, 10, 15 + aside}, VyrMathDirection(1, 0, 1), VyrMathDirection(1, 0, -1));
    VyrBody* const holed = Trim(plate, Keep(Cylinder(axis, 15, 40)(*factory_)), 1, -1);
    EXPECT_NEAR(MeasureVolume(Trim(holed, sheet, 1, -1)), 30000 - 4500 * kPi, 0.1) << aside;
    EXPECT_NEAR(MeasureVolume(Trim(holed, sheet, -1, -1)), 30000 - 2250 * kPi, 0.1) << aside;
  }
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 40, 60)));
  VyrBody* const tunnel = Trim(block, Keep(Cylinder(AxisAt({-1, 20, 20}, kY, kZ), 10, 62)(*factory_)), 1, -1);
  VyrBody* const both = Trim(tunnel, Keep(Cylinder(AxisAt({30, -6, 36}, kX, -kZ), 6, 26)(*factory_)), 1, -1);
  const double half = 72000 - 3000 * kPi;
  EXPECT_NEAR(MeasureVolume(Trim(both, sheet, 1, -1)) + MeasureVolume(Trim(both, sheet, -1, -1)), 2 * half - 720 * kPi,
              1);
}

// It touches both walls of the corner: its rim runs over the pocket from one to the other.
TEST_F(GrazingTrims, UniteAHousingWithABossInItsCorner) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 40, 30, 20)));
  VyrBody* const housing = Trim(block, Keep(MakeFreeShells(MakeBox(*factory_, {2, 2, 2}, 36, 26, 18))), 1, -1);
  const VyrMathVector aside = kX * std::cos(kPi / 4) + kY * std::sin(kPi / 4);
  for (const VyrMathVector& seam : {kX, aside}) {
    VyrBody* const boss = Keep(Cylinder(AxisAt({7, 23, 2}, seam, kZ ^ seam), 5, 18)(*factory_));
    EXPECT_NEAR(MeasureVolume(Trim(housing, boss, 1, 1)), 24000 - 16848 + 450 * kPi, 1e-2);
  }
}

// Of a disc whose border begins at an angle: their sides have two faces.
class PushedPins : public CutTest {
protected:
  VyrBody* MakePin(const VyrMathPoint& at, const VyrMathVector& x, const VyrMathVector& up, double from, double radius,
                   double height) {
    VyrMathVector side = up ^ x;
    side.Normalize();
    const VyrMathVector first = side ^ up;
    const VyrMathVector u = first * std::cos(from) + side * std::sin(from);
    VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane(at, u, up ^ u)));
    VyrPCurve* circle = Keep(factory_->CreatePCircle(plane, {0, 0, plane}, radius, 0, Vyr2PI));
    const std::unique_ptr<VyrTopSkin> skin(VyrCreateTopSkin(factory_, NewData(), plane, 1, &circle, nullptr, nullptr));
    skin->Run();
    VyrPrismBasic prism(factory_, NewData(), Keep(skin->GetResult()), up, 0, height);
    prism.SetSurfacicResult(0);
    prism.Run();
    return Keep(prism.GetResult());
  }
};

// The seam of the tool starts on the wall of the bore, nearly along it, so that the section leaves the seam by rounding
// only.
TEST_F(PushedPins, FollowASeamToItsEnd) {
  VyrBody* const rod = MakePin({0, 0, 0}, kX, kZ, 0, 20, 40);
  VyrBody* const bore = MakePin({46.142135623730951, 14.142135623730947, 0}, kY, -kX, 1.8864715750517715, 15, 64);
  VyrBody* const body = Trim(rod, bore, 1, -1);
  VyrBody* const tool = MakePin({19.989698348822852, -0.64184104190135194, 2.5365334085053481}, kX,
                                {-0.0054293475314873404, -0.16909329927524117, -0.98558509441123154}, 0, 3, 18);
  const double whole = MeasureVolume(body);
  EXPECT_NEAR(MeasureVolume(Trim(body, tool, 1, -1)) + MeasureVolume(Trim(body, tool, -1, -1)), whole, 0.01);
}

// Their feet overlap by next to nothing where both edges round the foot of the first one meet.
TEST_F(PushedPins, StandBesideEachOther) {
  VyrBody* const plate = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 30, 30, 10)));
  const auto build = [&](double aside) {
    VyrBody* const low = Trim(plate, MakePin({15 - aside, 15, 10}, kX, kZ, 0, 2.4, 2), 1, 1);
    return Trim(low, MakePin({9.6, 15, 10}, kX, kZ, 0.34, 3, 8), 1, 1);
  };
  EXPECT_EQ(build(5e-6)->GetNbCells(2), build(0)->GetNbCells(2));
}

// The section passes their poles, and may run so near to a seam that what is between has no width.
TEST_F(GrazingTrims, UniteBallsOfOneSizeAHairsBreadthApart) {
  for (const VyrMathVector& aside : {VyrMathVector(-0.002, -0.005, 0), VyrMathVector(0, -0.004, 0)}) {
    SCOPED_TRACE(aside.GetX());
    const auto makeBall = [&](const VyrMathPoint& centre) {
      return Keep(MakeFreeShells(MakeSphere(*factory_, AxisAt(centre, kX, kY), 7)));
    };
    VyrBody *const ball = makeBall({0, 0, 0}), *const other = makeBall(VyrMathPoint() + aside);
    const double volume = 4 / 3.0 * kPi * 7 * 7 * 7, crescent = kPi * 7 * 7 * aside.Norm();
    EXPECT_NEAR(MeasureVolume(Trim(ball, other, 1, 1)), volume + crescent, crescent / 100);
    EXPECT_NEAR(MeasureVolume(Trim(ball, other, -1, -1)), volume - crescent, crescent / 100);
  }
}

// Cup and ball leave a gap that has no width where the plane crosses it: their corners there are two all the same.
TEST_F(GrazingTrims, PartABallThatSitsAskewInItsCup) {
  const auto makeBall = [&](const VyrMathPoint& centre) {
    return Keep(MakeFreeShells(MakeSphere(*factory_, AxisAt(centre, kX, kY), 4)));
  };
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {-20, -20, -10}, 40, 40, 10)));
  VyrBody* const both = Trim(Trim(block, makeBall({-0.003, 0, -0.001}), 1, -1), makeBall({0, 0, 0}), 1, 1);
  VyrBody* const low = Trim(both, Keep(MakeSheet(*factory_, {-60, -60, -0.003}, kX * 120, kY * 120)), 1, -1);
  VyrBody* const wall = Keep(MakeSheet(*factory_, {0, -60, -60}, kY * 120, kZ * 120));
  for (const int side : {-1, 1}) {
    EXPECT_NEAR(MeasureVolume(Trim(low, wall, side, -1)), 20 * 40 * 9.997, 0.5);
  }
}

// Which places are one must not depend on rounding: neither both halves of a seam beside a plane, nor a groove's seam
// beside that of its pin.
TEST_F(GrazingTrims, PartRoundBodiesThatStandOffByJustTheResolution) {
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, AxisAt({0, 0, 0}, kX, kY), 6)));
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, AxisAt({0, -0.001, -10}, kX, kY), 7, 20)));
  VyrBody* const groove = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt({0, 0, 0}, kX, kY), 6, 2)));
  const struct {
    const char* name;
    VyrBody* body;
    double aside;
  } cases[] = {{"a ball", ball, -0.001}, {"a grooved pin", Trim(pin, groove, 1, -1), 0}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const wall = Keep(MakeSheet(*factory_, {-60, it.aside, -60}, kX * 120, kZ * 120));
    for (const int side : {-1, 1}) {
      VyrBody* const half = Trim(it.body, wall, side, -1);
      EXPECT_EQ(FindFaults(half), "");
      EXPECT_NEAR(MeasureVolume(half), MeasureVolume(it.body) / 2, 0.5);
    }
  }
}

// Their walls leave a gap of the resolution at the joint, which is none.
TEST_F(GrazingTrims, PartPinsThatStandOnEachOtherALittleAside) {
  const VyrMathAxis frame =
      VyrMathAxis::FromNormal({-26.3779889327, -32.5603444129, 7}, {-0.845250457913, -0.150219264699, 0.512821446423});
  const VyrMathVector x = frame.GetFirstDirection(), y = frame.GetSecondDirection(), up = frame.GetThirdDirection();
  const auto makePin = [&](double aside, double foot, double radius, double height) {
    const VyrMathPoint place = frame.FromFrame(0, aside, foot);
    return Keep(MakeFreeShells(MakeCylinder(*factory_, AxisAt(place, -y, x), radius, height)));
  };
  VyrBody* const both = Trim(makePin(0.0036, 0.001, 6.9994, 3), makePin(-0.002, 3, 6.995, 4), 1, 1);
  VyrBody* const wall = Keep(MakeSheet(*factory_, frame.FromFrame(0.0017, -60, -60), y * 120, up * 120));
  for (const int side : {-1, 1}) {
    EXPECT_NEAR(MeasureVolume(Trim(both, wall, side, -1)), MeasureVolume(both) / 2, 0.5);
  }
}

// At the bottom the wall of the dowel passes the seam of its bore beside a corner.
TEST_F(GrazingTrims, UniteADowelThatLeansOnItsBoreBesideASeam) {
  const auto makePin = [&](const VyrMathPoint& foot, double radius) {
    return Keep(MakeFreeShells(MakeCylinder(*factory_, AxisAt(foot, -kY, kX), radius, 10)));
  };
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {-20, -20, -9.99570857744}, 40, 40, 10)));
  VyrBody* const plate = Trim(block, makePin({0, -0.003, -5}, 4), 1, -1);
  const double apart = MeasureVolume(plate) + kPi * 3.996 * 3.996 * 10;
  EXPECT_NEAR(MeasureVolume(Trim(plate, makePin({0.001198903888, 0.001, -5}, 3.996), 1, 1)), apart, 0.5);
}

// Their walls part by up to the resolution. The third block's edge passes the joint between them there and back.
TEST_F(GrazingTrims, UniteABlockWithTwoThatStandOnEachOtherALittleAskew) {
  VyrBody* const high = Keep(Box({-0.001, 9.9998, 10}, 10)(*factory_));
  const VyrMathTransformation askew(2e-5, VyrMathLine({-0.001, 9.9998, 10}, VyrMathDirection(kZ)));
  VyrBody* const both = Trim(Keep(Box({0, 10, 0}, 10)(*factory_)), Keep(MakeMoved(high, askew)), 1, 1);
  VyrBody* const base = Keep(MakeFreeShells(MakeBox(*factory_, {-0.0002, 0, 0}, 10, 20, 10)));
  EXPECT_NEAR(MeasureVolume(Trim(both, base, 1, 1)), 3000, 0.5);
}
