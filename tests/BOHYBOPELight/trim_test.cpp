/*
 * Trims pairs of bodies (closed solids, open sheets, wires, and their polyhedral forms) and
 * compares the area, volume or length of the result with figures worked out by hand from the given
 * sizes. Bodies come from makers called with the factory, mostly go through Keep, and are then cut
 * either by the short Trim call or by an operator that a test sets up itself, runs, and asks for
 * its result, warning or error. With plain number sides, 1 keeps the part of a body outside a
 * closed partner and -1 the part inside, so 1,1 unites and -1,-1 gives what is common. Many cases
 * run again with the bodies exchanged, with faceted copies or at older model levels, and must give
 * the same figures.
 */
#include "BodyMeasures.h"
#include "CutTest.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "StoppedRuns.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCellsOf.h"
#include "VyrCreatePolyBody.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrExtHybTrim.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrHybIntersect.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrKroDiagnosis.h"
#include "VyrMathLine.h"
#include "VyrNurbsSurface.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrTessSettings.h"

namespace {

// Front owns an operator, for the tests that need to choose cells, set modes or read warnings
// between creation and the end of the run; the other tests call Trim with side numbers.
class Trims : public CutTest {
protected:
  using Front = std::unique_ptr<VyrHybTrim>;

  // One body with the domains of both.
  VyrBody* Unite(VyrBody* first, VyrBody* second) {
    // Takes domain 1 of the second body and no other, so that body should have a single domain. It
    // goes through Keep here while the first one does not: callers pass the second one bare, and
    // keep either the first or the returned body themselves.
    first->AddDomain(Keep(second)->GetDomain(1));
    return first;
  }
};

}  // namespace

// The volumes of the union, of what is common, and of both differences.
TEST_F(Trims, BuildUnionsCommonPartsAndDifferences) {
  // Boxes overlap in a cube of side 5: volume 125, and three faces of 25 make the 75 inside. The
  // cylinder has 2 * 3 * 20 * pi + 2 * 9 * pi = 138 pi of surface, 60 pi of it in the box.
  // Crossing cylinders of radius 3 share 16 * 27 / 3 = 144. The spheres, 6 apart, share two caps
  // of height 2, each with volume 52 pi / 3 and area 20 pi.
  const Maker box = Box({0, 0, 0}, 10);
  const struct {
    const char* name;
    Maker first, second;
    double volume1, volume2, common;
    double area1, area2;      // whole
    double area1In, area2In;  // inside the other one
  } cases[] = {
      {"boxes", box, Box({5, 5, 5}, 10), 1000, 1000, 125, 600, 600, 75, 75},
      {"a cylinder through a box", box, Cylinder(AxisAt({5, 5, -5}, kX, kY), 3, 20), 1000, 180 * kPi, 90 * kPi, 600,
       138 * kPi, 18 * kPi, 60 * kPi},
      {"crossing cylinders", Cylinder(AxisAt({0, 0, -10}, kX, kY), 3, 20), Cylinder(AxisAt({-10, 0, 0}, kY, kZ), 3, 20),
       180 * kPi, 180 * kPi, 144, 138 * kPi, 138 * kPi, 72, 72},
      {"spheres", Sphere({0, 0, 0}, 5), Sphere({0, 6, 0}, 5), 500 * kPi / 3, 500 * kPi / 3, 104 * kPi / 3, 100 * kPi,
       100 * kPi, 20 * kPi, 20 * kPi},
  };
  for (const auto& it : cases) {
    // When the bodies change places their sides change with them, so the same shape is asked for
    // and the expected figures need no change except in sign.
    for (const bool isSwapped : {false, true}) {
      for (const auto& [side1, side2] : {std::pair(1, 1), {-1, -1}, {1, -1}, {-1, 1}}) {
        SCOPED_TRACE(it.name + std::string(isSwapped ? ", exchanged " : " ") + std::to_string(side1) + "," +
                     std::to_string(side2));
        VyrBody *const first = Keep(it.first(*factory_)), *const second = Keep(it.second(*factory_));
        const VyrBody* const result = isSwapped ? Trim(second, first, side2, side1) : Trim(first, second, side1, side2);
        ASSERT_TRUE(result);
        // Each body gives either its outer or its inner surface, and the two add up. For the
        // boxes, sides 1,1 give 525 + 525 = 1050, and sides 1,-1 give 525 + 75 = 600.
        EXPECT_NEAR(MeasureArea(result),
                    (side1 > 0 ? it.area1 - it.area1In : it.area1In) + (side2 > 0 ? it.area2 - it.area2In : it.area2In),
                    1e-3);
        // Unlike signs mean a difference: with 1,-1 the second body is taken out of the first,
        // 1000 - 125 for the boxes, and with -1,1 the first is taken out of the second.
        const double volume = side1 > 0 && side2 > 0   ? it.volume1 + it.volume2 - it.common
                              : side1 < 0 && side2 < 0 ? it.common
                              : side1 > 0              ? it.volume1 - it.common
                                                       : it.volume2 - it.common;
        // The sense is that of the first shell.
        const bool isInsideOut = isSwapped ? side2 < 0 && side1 > 0 : side1 < 0 && side2 > 0;
        EXPECT_NEAR(MeasureVolume(result), isInsideOut ? -volume : volume, 1e-3);
      }
    }
  }
}

// Where outsides lie on each other the common region goes for both, so that bodies grow together; where one continues
// the other, it stays once.
TEST_F(Trims, WithCommonRegions) {
  const Maker box = Box({0, 0, 0}, 10);
  // A box of 5 standing on one of 10 hides 25 on both: 600 + 150 - 50 = 700. Boxes side by side
  // lose two faces: 1200 - 200 = 1000. The notch in a wall opens 25 and adds five faces of 25,
  // giving 700, while in a corner it removes as much as it adds, 600. Shifted by 5 the union is a
  // block of 15 by 10 by 10 with area 800, and the common part, 5 by 10 by 10, has 400.
  const struct {
    const char* name;
    Maker second;
    int side1, side2;
    bool withConfusion;
    double area, volume;
  } cases[] = {{"standing on it", Box({2, 2, 10}, 5), 1, 1, false, 700, 1125},
               {"standing on its corner", Box({0, 0, 10}, 5), 1, 1, false, 700, 1125},
               {"of the same size", Box({10, 0, 0}, 10), 1, 1, false, 1000, 2000},
               {"a notch in a wall", Box({2, 0, 2}, 5), 1, -1, false, 700, 875},
               {"a notch in a corner", Box({0, 0, 0}, 5), 1, -1, false, 600, 875},
               {"shifted along four faces", Box({5, 0, 0}, 10), 1, 1, true, 800, 1500},
               {"common part of both", Box({5, 0, 0}, 10), -1, -1, true, 400, 500},
               {"shifted, common regions unwanted", Box({5, 0, 0}, 10), 1, 1, false, 800, 1500},
               {"a box of itself", Box({0, 0, 0}, 10), -1, -1, false, 600, 1000}};
  for (const auto& it : cases) {
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(std::string(it.name) + (isSwapped ? ", exchanged" : ""));
      VyrBody *const first = Keep(box(*factory_)), *const second = Keep(it.second(*factory_));
      // The sides go along with their bodies, but withConfusion is one setting for the whole cut
      // and stays as it is.
      const VyrBody* const result = isSwapped ? Trim(second, first, it.side2, it.side1, it.withConfusion)
                                              : Trim(first, second, it.side1, it.side2, it.withConfusion);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureArea(result), it.area, 1e-6);
      // The size alone is compared, since the order of the bodies may turn the result inside out.
      EXPECT_NEAR(std::abs(MeasureVolume(result)), it.volume, 1e-6);
    }
  }
}

// Walls in line stay once, walls that stand on each other go, and a shell without contact goes by its place. It is all
// the same whether the caller wants common regions or not.
TEST_F(Trims, OfClosedBodiesAreClosed) {
  const auto makeBox = [&](const VyrMathPoint& corner, double x, double y, double z) {
    return Keep(MakeFreeShells(MakeBox(*factory_, corner, x, y, z)));
  };
  // The angle is two blocks that share a face of 10 by 10, 2000 + 1000 = 3000. The ribbed plate is
  // 20 * 20 * 5 + 16 * 4 * 3 = 2192. Both must come out whole, since they are the inputs of the
  // cases below.
  VyrBody* const angle = Trim(makeBox({0, 0, 0}, 20, 10, 10), makeBox({0, 0, 10}, 10, 10, 10), 1, 1, false);
  VyrBody* const ribbed = Trim(makeBox({0, 0, 0}, 20, 20, 5), makeBox({2, 8, 5}, 16, 4, 3), 1, 1, false);
  // The box on the foot sinks 5 into it, 10 * 10 * 5 = 500, and stands against the upright part.
  // The ribs cross in 4 * 4 * 3 = 48. The box of 6 by 6 reaches 5 into the big one, 180; the small
  // cube at x = 11 lies wholly within it and adds 1 to the common part, 181.
  const struct {
    const char* name;
    VyrBody *first, *second;
    double volume1, volume2, common;
  } cases[] = {{"a box on the foot of an angle", angle, makeBox({10, 0, 5}, 10, 10, 10), 3000, 1000, 500},
               {"a rib across another one", ribbed, makeBox({8, 2, 5}, 4, 16, 3), 2192, 192, 48},
               {"a further box apart", Unite(makeBox({0, 0, 0}, 10, 10, 10), Box({0, 0, 30}, 10)(*factory_)),
                makeBox({5, 2, 2}, 10, 6, 6), 2000, 360, 180},
               {"a further box inside", Unite(makeBox({0, 0, 0}, 10, 10, 10), Box({11, 4, 4}, 1)(*factory_)),
                makeBox({5, 2, 2}, 10, 6, 6), 1001, 360, 181}};
  // These bodies have flat faces only, so facets describe them exactly and the volumes can be held
  // to the same 1e-6 as for the exact bodies.
  const auto facet = [&](VyrBody* body) {
    return Keep(VyrCreatePolyBody(factory_, NewData(), body, VyrTessSettings(0.1, VyrMathInfinite, VyrPIBY4)));
  };
  for (const auto& it : cases) {
    for (const bool isPolyhedral : {false, true}) {
      VyrBody* const first = isPolyhedral ? facet(it.first) : it.first;
      VyrBody* const second = isPolyhedral ? facet(it.second) : it.second;
      for (const bool withConfusion : {true, false}) {
        SCOPED_TRACE(it.name + std::string(isPolyhedral ? ", polyhedral" : "") +
                     (withConfusion ? ", with" : ", without"));
        // Measures by size, because the side pairs with a -1 in front can give an inside-out body.
        const auto measure = [&](int side1, int side2) {
          return std::abs(MeasureVolume(Trim(first, second, side1, side2, withConfusion)));
        };
        EXPECT_NEAR(measure(1, 1), it.volume1 + it.volume2 - it.common, 1e-6);
        EXPECT_NEAR(measure(1, -1), it.volume1 - it.common, 1e-6);
        EXPECT_NEAR(measure(-1, 1), it.volume2 - it.common, 1e-6);
        EXPECT_NEAR(measure(-1, -1), it.common, 1e-6);
        // Here the sign counts: with the bodies exchanged, the second one comes first and keeps
        // its outside, so its difference must have a positive volume.
        EXPECT_NEAR(MeasureVolume(Trim(second, first, 1, -1, withConfusion)), it.volume2 - it.common, 1e-6);
      }
    }
  }
}

// A post with a foot up to the parting level and an arm that begins there. Each half keeps the walls that bound its
// matter, whether the caller wants common regions or not.
TEST_F(Trims, PartASolidOnTheLevelOfItsFaces) {
  const auto makeBox = [&](const VyrMathPoint& corner, double x, double y, double z) {
    return Keep(MakeFreeShells(MakeBox(*factory_, corner, x, y, z)));
  };
  // The foot is 10 * 10 * 40 + 1000 = 5000 and the arm adds 1000. Below z = 10 lie 2000, above it
  // 3000 of the post and the 1000 of the arm. The top of the foot and the underside of the arm
  // both lie in the level itself, so each must go to one half and not to the other.
  VyrBody* const foot = Trim(makeBox({0, 0, 0}, 10, 10, 40), makeBox({10, 0, 0}, 10, 10, 10), 1, 1);
  VyrBody* const exact = Trim(foot, makeBox({-10, 0, 10}, 10, 10, 10), 1, 1);
  const VyrTessSettings settings(0.1, VyrMathInfinite, VyrPIBY4);
  // For a sheet spanned by x and then y, side 1 of the other body is what lies below and -1 what
  // lies above. Exchanging the two spans exchanges the sides.
  VyrBody* const level = Keep(MakeSheet(*factory_, {-50, -50, 10}, {100, 0, 0}, {0, 100, 0}));
  for (VyrBody* const post : {exact, Keep(VyrCreatePolyBody(factory_, NewData(), exact, settings))}) {
    for (const bool withConfusion : {true, false}) {
      SCOPED_TRACE((post == exact ? "exact" : "polyhedral") + std::string(withConfusion ? ", with" : ", without"));
      for (const auto& [side, volume] : {std::pair(1, 2000), {-1, 4000}}) {
        // The level gives its inner piece in both orders, as the lid that closes the half. Side
        // and body stay together when the order changes.
        for (const VyrBody* const half :
             {Trim(post, level, side, -1, withConfusion), Trim(level, post, -1, side, withConfusion)}) {
          EXPECT_NEAR(std::abs(MeasureVolume(half)), volume, 1e-6);
          EXPECT_TRUE(static_cast<const VyrShell*>(half->GetDomain(1))->IsClosed());
        }
      }
      // The whole level with the lower half under it.
      EXPECT_NEAR(MeasureArea(Trim(post, level, 1, 1, withConfusion)), 10000 - 200 + 800, 1e-6);
    }
  }
}

// The line in which a boss touches the wall lies inside the face of the wall, and the section is divided there.
TEST_F(Trims, PartABossWithTheWallThatItTouches) {
  const auto makeBox = [&](const VyrMathPoint& corner, double x, double y, double z) {
    return Keep(MakeFreeShells(MakeBox(*factory_, corner, x, y, z)));
  };
  VyrBody* const angle = Trim(makeBox({0, 0, 0}, 100, 80, 2), makeBox({0, 0, 2}, 100, 2, 18), 1, 1);
  VyrBody* const level = Keep(MakeSheet(*factory_, {-50, -50, 10}, {200, 0, 0}, {0, 200, 0}));
  // The boss has radius 4 and its axis at y = 6, so it touches the wall at y = 2 in one line for
  // any x. Moving it along the wall changes where that line falls, but no volume.
  for (const double x : {6.5, 10.0, 20.0, 40.0}) {
    SCOPED_TRACE(x);
    VyrBody* const boss = Keep(Cylinder(AxisAt({x, 6, 2}, kX, kY), 4, 14)(*factory_));
    VyrBody* const part = Trim(angle, boss, 1, 1);
    // Below the level are the plate of 2 in thickness, 8 of the wall's height and 8 of the boss,
    // which begins at z = 2. Above it are the remaining 10 of the wall and 6 of the boss.
    EXPECT_NEAR(MeasureVolume(Trim(part, level, 1, -1)), 100 * 80 * 2 + 100 * 2 * 8 + 16 * kPi * 8, 1e-3);
    EXPECT_NEAR(MeasureVolume(Trim(part, level, -1, -1)), 100 * 2 * 10 + 16 * kPi * 6, 1e-3);
  }
}

// A cone starts from a whole section of the torus, at which four faces meet in one edge, and its tip stands out.
TEST_F(Trims, TurnFacesRightRoundASharedEdge) {
  VyrBody* const ring = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt({0, 5, 0}, kX, kY), 7.5, 2.5)));
  // The axis runs along y from the middle of the tube. The base of radius 2.5 is thus the section
  // of the torus at y = 5, and the tip at y = 12.5 is about 10.6 from the centre of the ring,
  // beyond its outer radius of 10.
  VyrBody* const cone = Keep(MakeFreeShells(MakeCone(*factory_, AxisAt({-7.5, 5, 0}, -kZ, -kX), 2.5, 7.5)));
  // The common part is measured rather than calculated. The test is that both results agree: the
  // difference must be the torus, 2 pi^2 * 7.5 * 2.5^2, less this volume.
  const double common = MeasureVolume(Trim(ring, cone, -1, -1));
  EXPECT_NEAR(MeasureVolume(Trim(ring, cone, 1, -1)), 2 * kPi * kPi * 7.5 * 2.5 * 2.5 - common, 1e-2);
}

// A ball lies a hair too high in its cup, so that both walls meet in one edge of the cut: the disc in the ball hangs
// together with nothing else there.
TEST_F(Trims, CloseAHalfWhoseWallsMeetInTheCut) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {-15, -15, -15}, 30, 30, 15)));
  VyrBody* const cup = Trim(block, Keep(Sphere({0, 0, 0}, 10)(*factory_)), 1, -1);
  // At the level of -0.2 the cup has the radius sqrt(100 - 0.2^2) and the ball, raised by 0.002,
  // sqrt(100 - 0.202^2). The two circles are about 0.00004 apart.
  VyrBody* const filled = Trim(cup, Keep(Sphere({0, 0, 0.002}, 10)(*factory_)), 1, 1);
  for (const bool looksUp : {true, false}) {
    SCOPED_TRACE(looksUp);
    const VyrMathVector x(100, 0, 0), y(0, 100, 0);
    // Exchanging the two spans turns the sheet over, and the side asked for below changes with it,
    // so both turns ask for the upper half.
    VyrBody* const level = Keep(MakeSheet(*factory_, {-50, -50, -0.2}, looksUp ? x : y, looksUp ? y : x));
    // Above the cut lie a filled slab of 30 by 30 by 0.2 and the upper half of the ball, 2000 pi /
    // 3. The tolerance of 1 absorbs the thin gap and the small lift of the ball.
    EXPECT_NEAR(MeasureVolume(Trim(filled, level, looksUp ? -1 : 1, -1)), 900 * 0.2 + 2000 * kPi / 3, 1);
  }
}

// A pin goes into a wall by a ten-thousandth, and a lid along both. The lid's edge passes that corner of the pin twice.
TEST_F(Trims, CloseALidThatPassesAPinInAWall) {
  // The pin has its axis at x = 7 and radius 3, so it would just touch the wall at x = 10. The
  // offset pushes it in by 0.00011 or 0.00015 and leaves its top a little below z = 6.
  const VyrMathVector pins[] = {{0.00011, -0.00017, -0.00027}, {0.00015, -0.00027, -0.00013}};
  const VyrMathVector lids[] = {{-1e-5, -6e-5, 9e-5}, {-2e-5, 16e-5, 3e-5}};
  for (const int i : {0, 1}) {
    SCOPED_TRACE(i);
    VyrBody* const wall = Keep(MakeFreeShells(MakeBox(*factory_, {10, 0, 0}, 2, 10, 10)));
    VyrBody* const pin = Keep(Cylinder(AxisAt(VyrMathPoint(7, 5, 0) + pins[i], kX, kY), 3, 6)(*factory_));
    // The lid ends 0.00001 or 0.00002 short of the wall and begins a few ten-thousandths above the
    // pin's top. In the first turn that gap is 0.00009 + 0.00027 = 0.00036.
    const VyrMathVector& off = lids[i];
    VyrBody* const lid =
        Keep(MakeFreeShells(MakeBox(*factory_, {2, off.GetY(), 6 + off.GetZ()}, 8 + off.GetX(), 10, 2)));
    VyrBody* const all = Trim(Trim(wall, pin, 1, 1), lid, 1, 1);
    EXPECT_EQ(FindFaults(all), "");
    // The sum ignores the tiny overlaps and gaps: wall 2 * 10 * 10, pin 9 pi * 6, lid 8 * 10 * 2.
    // They change far less than the tolerance of 0.1.
    EXPECT_NEAR(MeasureVolume(all), 200 + 54 * kPi + 160, 0.1);
  }
}

// What is left of the box takes its sense from the sheet that closes it, and its cavity does, too.
TEST_F(Trims, TurnACavityWithTheHalfRoundIt) {
  // The box of 4 reaches 2 into the corner of the block and takes a notch of 8. The box of 2 lies
  // wholly inside, from z = 6 to 8, and leaves a cavity of 8, above the level at z = 4.
  VyrBody* const tools = Unite(Keep(Box({8, 8, 8}, 4)(*factory_)), Box({4, 4, 6}, 2)(*factory_));
  VyrBody* const hollow = Trim(Keep(Box({0, 0, 0}, 10)(*factory_)), tools, 1, -1);
  VyrBody* const level = Keep(MakeSheet(*factory_, {-5, -5, 4}, {0, 20, 0}, {20, 0, 0}));
  const double volume = 600 - 8 - 8;
  EXPECT_NEAR(MeasureVolume(Trim(hollow, level, 1, -1)), volume, 1e-6);
  // The level now comes first and gives the sense of the result, so the half is inside out. The
  // cavity must turn along with the outer walls: if it kept its own sense, the size would be 592
  // and not 584.
  EXPECT_NEAR(MeasureVolume(Trim(level, hollow, -1, 1)), -volume, 1e-6);
}

// The post stands on the rim of the pit's floor, where the level parts both from the ground.
TEST_F(Trims, CloseAChosenHalfWhoseWallsMeetInTheCut) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {-10, -10, -5}, 20, 20, 15)));
  VyrBody* const pit = Trim(block, Keep(Cylinder(kAxis, 5, 12)(*factory_)), 1, -1);
  VyrBody* const part = Trim(pit, Keep(MakeFreeShells(MakeCone(*factory_, kAxis, 5, 8))), 1, 1);
  VyrBody* const level = Keep(MakeSheet(*factory_, {-50, -50, 0}, {0, 100, 0}, {100, 0, 0}));
  // The operator that takes chosen cells is told what to keep by vertices instead of side numbers.
  // They must be set before the run.
  const Front op(VyrCreateTopTrimShellWithKeepRemove(factory_, NewData(), part, level, NO_EXTRAPOLATION));
  // The first list removes, the second keeps. The outer part of the level goes. The upper block
  // and the cone need a vertex each, since above the cut they meet in the circle at z = 0 and
  // nowhere else.
  op->SetSelectedCells({CellAt<VyrVertex>(level, {-50, -50, 0})},
                       {CellAt<VyrVertex>(part, {10, 10, 10}), CellAt<VyrVertex>(part, {0, 0, 8})});
  // Above z = 0 are 20 * 20 * 10 of the block, less the pit of 25 pi * 10, plus the cone of 25 pi
  // * 8 / 3.
  EXPECT_NEAR(MeasureVolume(Run(*op, {part, level})), 4000 - 250 * kPi + 200 * kPi / 3, 1e-3);
}

// What closes the two halves of a box is the same piece of the sheet.
TEST_F(Trims, CloseABoxWithAFreeForm) {
  for (const int spans : {1, 4}) {
    double volume = 0;
    for (const int side : {-1, 1}) {
      VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {20, 20, -30}, 50, 40, 60)));
      VyrBody* const wave = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, spans), 2, 2));
      const VyrBody* const result = Trim(box, wave, side, -1);
      ASSERT_TRUE(result);
      // The volumes are added with their signs. If both halves are closed by the same piece of the
      // wave, whatever it adds to one it takes from the other, and 50 * 40 * 60 remains without
      // knowing the shape of the wave.
      volume += MeasureVolume(result);
    }
    EXPECT_NEAR(volume, 120000, 1e-2);
  }
}

// Both operands have two domains, and one rod passes through both boxes, so the pieces of one
// shell are bounded by sections with several others.
TEST_F(Trims, CutSeveralShellsAtOnce) {
  const auto makeBoxes = [&] { return Unite(Keep(Box({0, 0, 0}, 4)(*factory_)), Box({8, 0, 0}, 4)(*factory_)); };
  const auto makeRods = [&] {
    return Unite(Keep(Cylinder(AxisAt({-2, 2, 2}, kY, kZ), 1, 16)(*factory_)),
                 Cylinder(AxisAt({10, 2, -2}, kX, kY), 0.5, 3)(*factory_));
  };
  // The second rod ends inside the second box, below the first rod.
  const double common = 8 * kPi + kPi / 4;
  for (const bool isSwapped : {false, true}) {
    const auto trim = [&](int sideOfBoxes, int sideOfRods) {
      // Every cut gets bodies made anew, so one combination of sides cannot influence the next.
      VyrBody *const boxes = makeBoxes(), *const rods = makeRods();
      const VyrBody* const result =
          isSwapped ? Trim(rods, boxes, sideOfRods, sideOfBoxes) : Trim(boxes, rods, sideOfBoxes, sideOfRods);
      // No result counts as volume 0, so that a failed cut shows as a wrong number below instead
      // of a crash.
      return result ? std::abs(MeasureVolume(result)) : 0;
    };
    EXPECT_NEAR(trim(1, 1), 128 + 16 * kPi + 0.75 * kPi - common, 1e-4);
    EXPECT_NEAR(trim(1, -1), 128 - common, 1e-4);
    EXPECT_NEAR(trim(-1, -1), common, 1e-4);
  }
}

// What lies between the rings goes, the rest hangs together far from the cut or not at all.
TEST_F(Trims, CutARingOutOfALargeShell) {
  // The torus meets the sheet in circles of radius 21 and 9, and the ring between them is pi *
  // (441 - 81) = 360 pi, the same as 4 pi * 15 * 6. Half the surface of a torus is 2 pi^2 * R * r,
  // which is pi / 2 times that ring.
  constexpr double kMajor = 15, kMinor = 6, kRing = 4 * kPi * kMajor * kMinor, kHalfTorus = kPi / 2 * kRing;
  VyrBody* const sheet = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, 100, 0), 33, 33));
  VyrBody* const torus = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt({50, 50, 0}, kX, kY), kMajor, kMinor)));
  sheet->Freeze();
  const VyrBody* const result = Trim(sheet, torus, 1, -1);
  ASSERT_TRUE(result);
  // From the sheet of 100 by 100 the ring goes, while its inner disc and its outer part stay, and
  // the half of the torus on the chosen side takes the ring's place.
  EXPECT_NEAR(MeasureArea(result), 1e4 - kRing + kHalfTorus, 1e-2);
}

// Cuts that cannot succeed must raise the expected error and, where there is a section to see,
// hand over a body that shows it.
TEST_F(Trims, TellWhyTheyCannotCut) {
  const Maker sheet = [](VyrGeoFactory& f) { return MakeSheet(f, VyrMathO, {10, 0, 0}, {0, 10, 0}); };
  const auto wall = [](const VyrMathPoint& corner) {
    return [=](VyrGeoFactory& f) { return MakeSheet(f, corner, {0, 4, 0}, {0, 0, 4}); };
  };
  // The sheet lies at z = 0, so a wall from z = 1 upwards misses it. Spheres of radius 5 that are
  // 10 apart share one point. The wall from y = 8 to 12 enters the sheet for a length of 2 and
  // stands out beyond it. On the roof of the box the wall marks 4, from y = 3 to 7.
  const struct {
    const char* name;
    Maker first, second;
    VyrHybExtrapolationMode mode;
    const char* error;
    double shown;  // least length of the wires that show the place
  } cases[] = {{"misses", sheet, wall({5, 3, 1}), NO_EXTRAPOLATION, "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550", 0},
               {"misses, to be extended", sheet, wall({5, 3, 1}), TANGENT_DIRECTION,
                "TopOpIntHybOpInvalidSplitTrimInput_ERR_7560", 0},
               {"touches in a point", Sphere({0, 0, 0}, 5), Sphere({0, 0, 10}, 5), NO_EXTRAPOLATION,
                "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550", 0},
               {"parts neither", sheet, wall({5, 8, -1}), NO_EXTRAPOLATION, "TopOpInHybOpInvalidPosition_ERR_6605", 2},
               {"comes round to itself", Box({0, 0, 0}, 10), wall({5, 3, 8}), TANGENT_DIRECTION,
                "TopOpInExtrapolWireOnShellSelfIntersection_ERR_6051", 4}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody *const first = Keep(it.first(*factory_)), *const second = Keep(it.second(*factory_));
    const Front op(VyrCreateTopTrimShell(factory_, NewData(), first, second, POSITIVE_POSITIVE_SIDE, it.mode));
    const VyrBody* const shown = RunToError(*op, it.error);
    // Nothing shown counts as length 0. That satisfies the cases with a 0 and fails those that
    // expect the section.
    EXPECT_GE(shown ? MeasureLength(shown) : 0, it.shown - 1e-6);
  }
}

// A small wall on a sheet 10 by 10 cuts it as if it went on to the border.
TEST_F(Trims, GoOnToTheBorder) {
  for (const auto& [selection, area] : {std::pair(POSITIVE_POSITIVE_SIDE, 60 + 12),
                                        {NEGATIVE_POSITIVE_SIDE, 40 + 12},
                                        {NEGATIVE_NEGATIVE_SIDE, 40 + 4}}) {
    // The wall meets the sheet at x = 4 from y = 3 to 7. Carried on, this line parts the sheet
    // into 40 and 60. The wall itself goes from z = -1 to 3 and is parted into 4 below and 12
    // above.
    VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
    VyrBody* const wall = Keep(MakeSheet(*factory_, {4, 3, -1}, {0, 4, 0}, {0, 0, 4}));
    const Front op(VyrCreateTopTrimShell(factory_, NewData(), sheet, wall, selection, TANGENT_DIRECTION));
    const VyrBody* const result = Run(*op, {sheet, wall});
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureArea(result), area, 1e-6);
    EXPECT_EQ(result->GetNbDomains(), 1);
  }
}

// A shell with a hole or a notch also cuts what stands in the gap, along its surface there.
TEST_F(Trims, GoOnOverGaps) {
  using Corners = std::vector<VyrSurParam>;
  // A face is a list of loops in the coordinates of its plane, with the outer border first,
  // counterclockwise, and its holes after it, clockwise. Several faces make one shell.
  const auto patches = [](const std::vector<std::vector<Corners>>& faces) {
    return [=](VyrGeoFactory& f) {
      PatchBody parts(f);
      for (const std::vector<Corners>& borders : faces) {
        VyrPlane* const plane = f.CreatePlane(VyrMathPlane(VyrMathO, kX, kY));
        std::vector<PatchBody::Loop> loops;
        for (const Corners& corners : borders) loops.push_back(parts.MakePolygon(plane, corners));
        parts.AddFace(plane, loops);
      }
      return parts.MakeShell();
    };
  };
  // The wall stands at x = 5 and reaches 3 to either side of the sheet, so half its area lies on
  // each side: 8 * 6 = 48 is parted into 24 and 24.
  const auto wall = [](double start, double length) {
    return [=](VyrGeoFactory& f) { return MakeSheet(f, {5, start, -3}, {0, length, 0}, {0, 0, 6}); };
  };
  const Corners square{{0, 0}, {10, 0}, {10, 10}, {0, 10}};
  // Bent about the z-axis, and a plane through it that rises by 2 in 7.
  const Maker bent = [](VyrGeoFactory& f) {
    PatchBody parts(f);
    // The first coordinate of the loops is a length along the arc, not an angle: the half turn at
    // radius 5 ends at 5 pi. The hole lies between 6 and 10 along the arc, and between heights 4
    // and 6.
    VyrCylinder* const surface = f.CreateCylinder(kAxis, 5, 0, kPi, 0, 10);
    parts.AddFace(surface, {parts.MakePolygon(surface, {{0, 0}, {5 * kPi, 0}, {5 * kPi, 10}, {0, 10}}),
                            parts.MakePolygon(surface, {{6, 4}, {6, 6}, {10, 6}, {10, 4}})});
    return parts.MakeShell();
  };
  // Seen from above, the part of the slanted sheet within the bend is half a disc of radius 5 and,
  // where the bend is carried on straight to y = -1, a strip of 10 by 1. The slope stretches both
  // by sqrt(53) / 7, just as it does the whole sheet of 14 by 8.
  const double slope = std::hypot(7, 2) / 7, bentHalf = slope * (25 * kPi / 2 + 10);
  const struct {
    const char* name;
    Maker gapped, cut;
    double area, kept;  // of the second shell, and of its part outside
  } cases[] = {
      {"a round hole, a wall that is too short", [](VyrGeoFactory& f) { return MakeHoledSheet(f, 10, 10, 2); },
       wall(1, 8), 48, 24},
      {"the same, a wall that stands out", [](VyrGeoFactory& f) { return MakeHoledSheet(f, 10, 10, 2); }, wall(-1, 12),
       72, 36},
      {"two slots", patches({{square, {{1, 2}, {1, 3}, {9, 3}, {9, 2}}, {{1, 5}, {1, 6}, {9, 6}, {9, 5}}}}), wall(1, 8),
       48, 24},
      {"a notch", patches({{{{0, 0}, {10, 0}, {10, 4}, {3, 4}, {3, 6}, {10, 6}, {10, 10}, {0, 10}}}}), wall(1, 8), 48,
       24},
      {"a hole in two faces",
       patches({{{{0, 0}, {10, 0}, {10, 5}, {6, 5}, {6, 4}, {4, 4}, {4, 5}, {0, 5}}},
                {{{0, 5}, {4, 5}, {4, 6}, {6, 6}, {6, 5}, {10, 5}, {10, 10}, {0, 10}}}}),
       wall(1, 8), 48, 24},
      {"a pipe on the border of a hole", patches({{square, {{4, 4}, {4, 6}, {6, 6}, {6, 4}}}}),
       Cylinder(AxisAt({6, 5, -3}, kX, kY), 0.5, 6), 6.5 * kPi, 3.25 * kPi},
      {"a hole in a bent sheet", bent,
       [](VyrGeoFactory& f) {
         return MakeSheet(f, {-7, -1, 3}, {14, 0, 4}, {0, 8, 0});
       },
       112 * slope, 112 * slope - bentHalf},
  };
  for (const auto& it : cases) {
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(it.name + std::string(isSwapped ? ", exchanged" : ""));
      VyrBody *first = Keep(it.gapped(*factory_)), *second = Keep(it.cut(*factory_));
      // Measured before the exchange, while first is still the shell with the gap.
      const double gappedArea = MeasureArea(first);
      EXPECT_NEAR(MeasureArea(second), it.area, 1e-6);
      if (isSwapped) std::swap(first, second);
      // The two selections keep opposite parts of both bodies. Whatever the gap is like, their
      // areas must add up to the whole of both, with nothing lost or counted twice.
      double areas = 0;
      for (const VyrHybSelectionMode selection : {POSITIVE_POSITIVE_SIDE, NEGATIVE_NEGATIVE_SIDE}) {
        const Front op(VyrCreateTopTrimShell(factory_, NewData(), first, second, selection, TANGENT_DIRECTION));
        const VyrBody* const result = Run(*op, {first, second});
        ASSERT_TRUE(result);
        EXPECT_EQ(result->GetNbDomains(), 1);
        areas += MeasureArea(result);
      }
      EXPECT_NEAR(areas, gappedArea + it.area, 1e-4);
    }
    // The split returns pieces of the cut body alone, so here its kept part is compared by itself.
    // The sum above would also hold if both selections parted the body in the same wrong place.
    VyrBody *const gapped = Keep(it.gapped(*factory_)), *const cut = Keep(it.cut(*factory_));
    const std::unique_ptr<VyrHybSplit> op(
        VyrCreateTopSplitShell(factory_, NewData(), cut, gapped, POSITIVE_POSITIVE_SIDE, TANGENT_DIRECTION));
    const VyrBody* const result = Run(*op, {cut, gapped});
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureArea(result), it.kept, 1e-4) << it.name;
  }
}

// Either side of a shell that the cut does not part is the whole of it, which a warning shows.
TEST_F(Trims, KeepWhatTheyDoNotPart) {
  // A wall from y = 3 to 7 leaves the sheet of 100 whole and is itself parted, with 4 * 3 = 12
  // kept. A wall from y = -1 to 11 parts the sheet into halves of 50, but the section ends inside
  // the wall, which stays whole with 12 * 4 = 48.
  const struct {
    const char* name;
    double start, length, area, shown;
  } cases[] = {{"a wall that ends inside", 3, 4, 100 + 12, 100}, {"a wall that is too long", -1, 12, 50 + 48, 48}};
  for (const auto& it : cases) {
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(it.name + std::string(isSwapped ? ", exchanged" : ""));
      VyrBody* first = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
      VyrBody* second = Keep(MakeSheet(*factory_, {5, it.start, -1}, {0, it.length, 0}, {0, 0, 4}));
      if (isSwapped) std::swap(first, second);
      const Front op(
          VyrCreateTopTrimShell(factory_, NewData(), first, second, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
      op->SetWarningMode(701);
      EXPECT_NEAR(MeasureArea(Run(*op, {first, second})), it.area, 1e-6);
      // The test owns the warning. The body it shows is the operand that was not parted, whichever
      // place that one had in the call.
      const std::unique_ptr<VyrError> warning(op->GetWarning());
      ASSERT_TRUE(warning);
      EXPECT_NEAR(MeasureArea(GetShownBody(*warning)), it.shown, 1e-6);
    }
  }
}

// Two walls that look the same way leave a strip of the sheet between them without a side, and a third one stands
// apart.
TEST_F(Trims, KeepWhatHasNoSide) {
  const auto wall = [&](double x) { return Keep(MakeSheet(*factory_, {x, 0, -1}, {0, 10, 0}, {0, 0, 4})); };
  VyrBody *const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0})), *const walls = wall(5);
  // The walls become domains 2 and 3 of one body. The one at x = 20 is far from the sheet, which
  // ends at x = 10.
  for (const double x : {7, 20}) walls->AddDomain(wall(x)->GetDomain(1));
  const Front op(VyrCreateTopTrimShell(factory_, NewData(), sheet, walls, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  op->SetWarningMode(701);
  VyrBody* const result = Run(*op, {sheet, walls});
  // Left of x = 5 the sheet keeps 50. The strip from 5 to 7 is to be kept by the second wall and
  // dropped by the first, and stays with 20. Two walls keep 30 each above the sheet, and the third
  // one stays whole with 40.
  EXPECT_NEAR(MeasureArea(result), 50 + 20 + 2 * 30 + 40, 1e-6);
  const std::unique_ptr<VyrError> warning(op->GetWarning());
  ASSERT_TRUE(warning);
  EXPECT_NEAR(MeasureArea(GetShownBody(*warning)), 20 + 40, 1e-6);
  short sense = 0, before = 0;
  // The untouched wall is expected as the last domain of the result. It must keep the sense it had
  // in the input, although no section gives it one.
  result->GetDomain(result->GetNbDomains())->GetCell(1, &sense);
  walls->GetDomain(3)->GetCell(1, &before);
  EXPECT_EQ(sense, before);
}

// Each piece by a vertex that it holds.
TEST_F(Trims, KeepChosenPieces) {
  // The first box goes from 0 to 10 and the second from 5 to 15, so each has one corner inside the
  // other. Keeping or removing a vertex decides about the whole piece that holds it.
  const VyrMathPoint outer1{0, 0, 0}, inner1{10, 10, 10}, outer2{15, 15, 15}, inner2{5, 5, 5};
  const struct {
    const char* name;
    std::vector<VyrMathPoint> remove, keep;
    double volume;
    bool byLayDown = false;
  } cases[] = {{"both outsides kept", {}, {outer1, outer2}, 1875},
               {"both outsides removed", {outer1, outer2}, {}, 125},
               {"one kept, one removed", {outer2}, {outer1}, 875},
               {"by points on them", {}, {{2, 2, 0}, {7, 7, 5}}, 875, true}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody *const first = Keep(Box({0, 0, 0}, 10)(*factory_)), *const second = Keep(Box({5, 5, 5}, 10)(*factory_));
    const auto choose = [&](const std::vector<VyrMathPoint>& places) {
      VyrListPtrVyrCell cells;
      for (const VyrMathPoint& place : places) {
        // The corner itself tells which box to search: those near (0, 0, 0) or (10, 10, 10) are
        // looked up in the first, the others in the second.
        const bool isOfFirst = place.DistanceTo(outer1) < 1 || place.DistanceTo(inner1) < 1;
        // By position, the chosen vertex belongs to a point body of its own and to neither
        // operand. (2, 2, 0) lies on the floor of the first box, outside the second; (7, 7, 5)
        // lies on the floor of the second, inside the first. This gives the box with a notch.
        cells.Append(it.byLayDown ? CellsOf<VyrVertex>(Keep(MakePointBody(*factory_, place)))[1]
                                  : CellAt<VyrVertex>(isOfFirst ? first : second, place));
      }
      return cells;
    };
    const Front op(VyrCreateTopTrimShellWithKeepRemove(factory_, NewData(), first, second));
    op->SetSelectedCellsByLayDownMode(it.byLayDown);
    op->SetSelectedCells(choose(it.remove), choose(it.keep));
    const VyrBody* const result = Run(*op, {first, second});
    ASSERT_TRUE(result);
    EXPECT_NEAR(std::abs(MeasureVolume(result)), it.volume, 1e-6);
  }
}

// The caller keeps what makes a box with a notch, and a box inside, which becomes a cavity.
TEST_F(Trims, TurnAChosenCavityRound) {
  for (const bool isPolyhedral : {false, true}) {
    SCOPED_TRACE(isPolyhedral);
    const auto make = [&](const VyrMathPoint& at, double size) {
      VyrBody* const body = Keep(Box(at, size)(*factory_));
      return isPolyhedral ? Keep(VyrCreatePolyBody(factory_, &data_, body, {0.01, VyrMathInfinite, VyrPIBY4})) : body;
    };
    // The tool of 4 starts at -2 and so takes 2 * 2 * 2 out of the corner of the box. The tool of
    // 2 lies wholly inside.
    VyrBody *const box = make({0, 0, 0}, 10), *const tools = make({-2, -2, -2}, 4);
    tools->AddDomain(make({5, 5, 5}, 2)->GetDomain(1));
    const Front op(VyrCreateTopTrimShellWithKeepRemove(factory_, NewData(), box, tools, NO_EXTRAPOLATION));
    // Three pieces have to be named: the box by its far corner, the notch by the tool's corner
    // inside the box, and the inner box by one of its own corners, since no section joins it to
    // the rest.
    op->SetSelectedCells({}, {CellAt<VyrVertex>(box, {10, 10, 10}), CellAt<VyrVertex>(tools, {2, 2, 2}),
                              CellAt<VyrVertex>(tools, {5, 5, 5})});
    const VyrBody* const result = Run(*op, {box, tools});
    ASSERT_TRUE(result);
    // The sign counts: the inner box must point against the outer walls, or its 8 would be added
    // instead of taken away.
    EXPECT_NEAR(MeasureVolume(result), 1000 - 8 - 8, 1e-6);
  }
}

// The first body is cut as a copy, since its roof belongs to both; the caller knows the cells of the original.
TEST_F(Trims, FollowChosenCellsOfBodiesThatShareSome) {
  VyrBody* const box = Keep(Box({0, 0, 0}, 10)(*factory_));
  VyrBody* const level = Keep(MakeSheet(*factory_, {-20, -20, 4}, {40, 0, 0}, {0, 40, 0}));
  VyrShell* const roof = level->CreateShell();
  // The shell of the level gets the very face of the box, not another one in its place. This is
  // what makes the two operands share a cell.
  roof->AddCell(CellAt<VyrFace>(box, {5, 5, 10}));
  level->AddDomain(roof);
  const Front op(VyrCreateTopTrimShellWithKeepRemove(factory_, NewData(), box, level, NO_EXTRAPOLATION));
  op->SetSelectedCells({}, {CellAt<VyrVertex>(box, {0, 0, 0}), CellAt<VyrVertex>(level, {-20, -20, 4})});
  const VyrBody* const result = Run(*op, {box, level});
  ASSERT_TRUE(result);
  // Below z = 4 the box has its floor of 100 and four walls of 10 by 4, 260 in all. The level of
  // 40 by 40 loses the section of the box, 100.
  EXPECT_NEAR(MeasureArea(result), 260 + 1500, 1e-6);
}

// Facets must give the same figures as exact bodies, for solids, for regions in common, and for a
// wire that is cut by an exact one.
TEST_F(Trims, OfPolyhedralBodies) {
  const VyrTessSettings fine(0.01, VyrMathInfinite, VyrPIBY4);
  const auto makePoly = [&](VyrBody* exact) { return Keep(VyrCreatePolyBody(factory_, &data_, Keep(exact), fine)); };
  for (const auto& [side, volume] : {std::pair(1, 1875), {-1, 125}}) {
    VyrBody* const first = makePoly(Box({0, 0, 0}, 10)(*factory_));
    const VyrBody* const result = Trim(first, makePoly(Box({5, 5, 5}, 10)(*factory_)), side, side);
    ASSERT_TRUE(result && result->IsPolyhedral());
    EXPECT_NEAR(MeasureVolume(result), volume, 1e-6);
  }
  // What is common goes, so that bodies grow together, and one has a notch from the other.
  for (const auto& [side, corner, volume] : {std::tuple(1, 10, 1125), {-1, 0, 875}}) {
    VyrBody* const first = makePoly(Box({0, 0, 0}, 10)(*factory_));
    // The corner is an int in the tuple, and braces do not allow it to narrow to a double; the
    // product with 1.0 makes it one.
    const VyrBody* const result = Trim(first, makePoly(Box({0, 0, 1.0 * corner}, 5)(*factory_)), 1, side, false);
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureVolume(result), volume, 1e-6);
  }
  VyrBody* const line = makePoly(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  VyrBody* const cross = Keep(MakePolyline(*factory_, {{4, -2, 0}, {4, 5, 0}}));
  const Front op(VyrCreateTopTrimWire(factory_, NewData(), line, cross, POSITIVE_POSITIVE_SIDE));
  // The lines cross at (4, 0, 0). Of the first, 4 of 10 remain, and of the second the 5 with y
  // above 0.
  EXPECT_NEAR(MeasureLength(Run(*op, {line, cross})), 9, 1e-6);
}

// The level of the model picks how operators behave. Each one listed must give the same solid with
// a cavity and the same wire.
TEST_F(Trims, AreTheSameForOlderModels) {
  for (const short level : {short{7000}, short{8000}, short{8010}, short{8020}, short{8040}}) {
    SCOPED_TRACE(level);
    level_->SetLevel(level);
    VyrBody *const box = Keep(Box({0, 0, 0}, 10)(*factory_)), *const other = Keep(Box({5, 5, 5}, 10)(*factory_));
    other->AddDomain(Keep(Box({1, 1, 1}, 2)(*factory_))->GetDomain(1));  // becomes a cavity
    // For these two solids NEGATIVE_POSITIVE_SIDE keeps the outside of the first and the inside of
    // the second, as the sides 1,-1 do: 875, less the cavity of 8.
    const Front shells(
        VyrCreateTopTrimShell(factory_, NewData(), box, other, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    shells->Run();
    EXPECT_NEAR(MeasureVolume(Keep(shells->GetResult())), 875 - 8, 1e-6);
    VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
    VyrBody* const cross = Keep(MakePolyline(*factory_, {{4, -2, 0}, {4, 5, 0}}));
    const Front wires(VyrCreateTopTrimWire(factory_, NewData(), line, cross, POSITIVE_POSITIVE_SIDE));
    wires->Run();
    EXPECT_NEAR(MeasureLength(Keep(wires->GetResult())), 9, 1e-6);
  }
}

// A positioning wire tells its own sides: its left is inside the one box and outside the other.
TEST_F(Trims, GoByTheSidesOfAWire) {
  // As the wire tells the sides, the outside is negative for the first box and positive for the
  // second. NEGATIVE_POSITIVE_SIDE therefore unites them, POSITIVE_NEGATIVE_SIDE leaves the common
  // part, and equal signs leave a difference.
  for (const auto& [selection, volume] :
       {std::pair(POSITIVE_POSITIVE_SIDE, 875), {NEGATIVE_POSITIVE_SIDE, 1875}, {POSITIVE_NEGATIVE_SIDE, 125}}) {
    VyrBody *const first = Keep(Box({0, 0, 0}, 10)(*factory_)), *const second = Keep(Box({5, 5, 5}, 10)(*factory_));
    const std::unique_ptr<VyrHybIntersect> intersect(VyrCreateTopIntersect(factory_, NewData(), first, second));
    intersect->Run();
    VyrBody* const wire = Keep(intersect->GetResult());
    const Front op(VyrCreateTopTrimShellWithWirePositionning(factory_, NewData(), first, second, wire, selection));
    const VyrBody* const result = Run(*op, {first, second, wire});
    ASSERT_TRUE(result);
    EXPECT_NEAR(std::abs(MeasureVolume(result)), volume, 1e-6);
  }
}

// An operator above may have it already.
TEST_F(Trims, CutAlongAGivenSection) {
  VyrBody *const first = Keep(Box({0, 0, 0}, 10)(*factory_)), *const second = Keep(Box({5, 5, 5}, 10)(*factory_));
  const std::unique_ptr<VyrHybIntersect> intersect(VyrCreateTopIntersect(factory_, NewData(), first, second));
  intersect->Run();
  VyrBody* const section = Keep(intersect->GetResult());
  const Front op(VyrCreateTopTrim(factory_, NewData(), first, 1, second, 1, nullptr));
  // The section has to be handed over before the run. It replaces the search for one and says
  // nothing about sides, which still come from the numbers given at creation, as there is no wire.
  static_cast<VyrExtHybTrim*>(op->GetExtensible())->SetCuttingBody(section);
  EXPECT_NEAR(MeasureVolume(Run(*op, {first, second, section})), 1875, 1e-6);
}

// Drawn, it lies on neither sheet, as sections of polyhedral ones do. Its left is where x is less than 4, and above 0.
TEST_F(Trims, GoByTheSidesOfADrawnWire) {
  for (const bool isPolyhedral : {false, true}) {
    VyrBody* const level = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
    VyrBody* const wall = Keep(MakeSheet(*factory_, {4, 0, -3}, {0, 10, 0}, {0, 0, 10}));
    // The wire ends 2 before either border of the level, so it can give the direction of the cut
    // but not its full length.
    VyrBody* const wire = Keep(MakePolyline(*factory_, {{4, 2, 0}, {4, 8, 0}}));
    for (VyrBody* const body : {level, wall}) {
      // The bodies are only marked as polyhedral, and their geometry stays as made. The same areas
      // are therefore right in both turns.
      if (isPolyhedral) body->MarkPolyhedral();
    }
    // The wall goes from z = -3 to 7, with 70 above the level and 30 below it. The last case is
    // thus 40 of the level and 30 of the wall.
    for (const auto& [selection, area] : {std::pair(POSITIVE_POSITIVE_SIDE, 40 + 70),
                                          {NEGATIVE_POSITIVE_SIDE, 60 + 70},
                                          {POSITIVE_NEGATIVE_SIDE, 70}}) {
      SCOPED_TRACE(testing::Message() << isPolyhedral << selection);
      const Front op(VyrCreateTopTrimShellWithWirePositionning(factory_, NewData(), level, wall, wire, selection));
      EXPECT_NEAR(MeasureArea(Run(*op, {level, wall, wire})), area, 1e-6);
    }
  }
}

// Where their faces end in different places, only some pieces of a polyhedral section know both bodies.
TEST_F(Trims, GoByTheSidesOfAPolyhedralSection) {
  VyrBody* const level = Keep(MakeStrip(*factory_, {{0, 0, 0}, {3, 0, 0}, {6, 0, 0}, {10, 0, 0}}));
  // The turn by a right angle about this line takes a point (x, y, 0) to (x, 4, y - 3). The wall
  // stands at y = 4, and its faces meet at x = 5, while those of the level meet at x = 3 and 6.
  VyrBody* const wall = Keep(MakeMoved(Keep(MakeStrip(*factory_, {{0, 0, 0}, {5, 0, 0}, {10, 0, 0}})),
                                       VyrMathTransformation(kPi / 2, VyrMathLine({0, 3.5, 0.5}, kX))));
  for (VyrBody* const body : {level, wall}) body->MarkPolyhedral();
  const std::unique_ptr<VyrHybIntersect> intersect(VyrCreateTopIntersect(factory_, NewData(), level, wall));
  intersect->Run();
  VyrBody* const wire = Keep(intersect->GetResult());
  for (const auto& [selection, area] :
       {std::pair(POSITIVE_POSITIVE_SIDE, 40 + 50), {POSITIVE_NEGATIVE_SIDE, 40 + 30}}) {
    const Front op(VyrCreateTopTrimShellWithWirePositionning(factory_, NewData(), level, wall, wire, selection));
    EXPECT_NEAR(MeasureArea(Run(*op, {level, wall, wire})), area, 1e-6);
  }
}

// The wall ends before the border of the level. On the wall, only a part of the wire lies.
TEST_F(Trims, TakeAWireThatTheHostHasCarriedOn) {
  VyrBody* const level = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const wall = Keep(MakeSheet(*factory_, {4, 2, -3}, {0, 6, 0}, {0, 0, 10}));
  const std::unique_ptr<VyrHybIntersect> intersect(VyrCreateTopIntersect(factory_, NewData(), level, wall));
  intersect->Run();
  VyrBody* const section = Keep(intersect->GetResult());
  // The section runs from y = 2 to 8, as wide as the wall. The operator carries it on over the
  // level, so that the wire can part the level by itself.
  const std::unique_ptr<VyrExtrapolOpWireOnShell> extrapolation(
      VyrCreateExtrapolOpWireOnShell(factory_, NewData(), section, level));
  extrapolation->Run();
  VyrBody* const wire = Keep(extrapolation->GetResult());
  const Front op(VyrCreateTopTrim(factory_, NewData(), level, -1, wall, -1, wire));
  // The wall is 6 wide and reaches 7 above the level, 42. The level keeps 60, which shows that it
  // was parted along the whole line x = 4.
  EXPECT_NEAR(MeasureArea(Run(*op, {level, wall, wire})), 60 + 42, 1e-6);
}

// A sphere without borders beside the cut stays the very face, also in the answers after the run.
TEST_F(Trims, ShareWholeFacesWithTheirInputs) {
  VyrBody* const first = Keep(Box({0, 0, 0}, 10)(*factory_));
  VyrBody* const second = Keep(MakeSheet(*factory_, {5, 0, 0}, {0, 10, 0}, {0, 0, 10}));
  VyrShell* const shell = first->CreateShell();
  // The face is made straight on the sphere's surface and gets no edges or loops. It forms a
  // second domain of the first body, far from the sheet at x = 5.
  VyrFace* const sphere = first->CreateFace(CellsOf<VyrFace>(Keep(Sphere({-20, 0, 0}, 3)(*factory_)))[1]->GetSurface());
  shell->AddCell(sphere);
  first->AddDomain(shell);
  const Front op(VyrCreateTopTrimShell(factory_, NewData(), first, second, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  op->SetWarningMode(702);
  op->Run();
  EXPECT_TRUE(sphere->IsIn(Keep(op->GetResult())));
  VyrListPtrVyrCell doubtful;
  // The sphere was kept without a section to decide its side, so it must be reported as doubtful,
  // and as the input's own face rather than as a copy.
  EXPECT_EQ(op->GetAmbiguousCells(doubtful), 1);
  EXPECT_EQ(doubtful[1], sphere);
}

// The loops of most holes are not reached by the wall: each half has its own, and the plate keeps all.
TEST_F(Trims, PartAHoledPlateBetweenItsHolesAndThroughThem) {
  VyrBody* plate = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 30, 30, 5)));
  for (int i = 0; i < 9; ++i) {
    // The tools are cubes of 4 that begin at z = -1, so they sink pockets 3 deep into the plate of
    // 5 and do not go through. They start at 3, 13 and 23 in both directions.
    plate = Trim(plate, Keep(Box(VyrMathPoint(10 * (i % 3) + 3, 10 * (i / 3) + 3, -1), 4)(*factory_)), 1, -1);
  }
  const double size = 30, depth = 3, hole = 16 * depth;
  const auto measure = [](const VyrBody* body) { return std::abs(MeasureVolume(body)); };
  EXPECT_NEAR(measure(plate), 5 * size * size - 9 * hole, 1e-6);
  for (const double x : {9.0, 15.0}) {
    VyrBody* const wall = Keep(MakeSheet(*factory_, {x, -5, -5}, {0, 40, 0}, {0, 0, 20}));
    // At x = 9 the wall passes between two rows, with three pockets before it. At x = 15 it goes
    // through the middle of the second row, which spans 13 to 17, and half of its three pockets
    // count for each side.
    const double holesBefore = x < 10 ? 3 : 4.5;
    // For x = 9 the halves are 1350 - 144 = 1206 and 3150 - 288 = 2862, together the 4068 of the
    // plate.
    for (const auto& [side, volume] : {std::pair(1, 5 * size * x - holesBefore * hole),
                                       std::pair(-1, 5 * size * (size - x) - (9 - holesBefore) * hole)}) {
      VyrBody* const half = Trim(plate, wall, side, -1);
      EXPECT_NEAR(measure(half), volume, 1e-6) << x << ", " << side;
      EXPECT_EQ(FindFaults(half), "");
    }
  }
  // The plate has been an operand of four cuts by now. It must come out of them as sound as it
  // went in.
  EXPECT_EQ(FindFaults(plate), "");
}

// The tool holds the floor of its bore, too, turned round.
TEST_F(Trims, AreNotMisledByTheToolOfAFormerOne) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 20, 16, 10)));
  // The tool starts at z = 8.5 and the block ends at 10, so the bore is 1.5 deep and its floor
  // comes from the end face of the cylinder.
  VyrBody* const bored = Trim(block, Keep(Cylinder(AxisAt({7, 9, 8.5}, kX, kY), 4.25, 6)(*factory_)), 1, -1);
  EXPECT_NEAR(MeasureVolume(bored), 3200 - 1.5 * kPi * 4.25 * 4.25, 1e-6);
  EXPECT_NEAR(MeasureVolume(Trim(bored, Keep(Sphere({11, 9, 7.5}, 3.75)(*factory_)), 1, -1)), 2933.84, 0.01);
  // The line passes through the middle of the floor at z = 8.5, with 1.5 of it in the matter below
  // and 1 in the open bore above. Which part the split returns shows whether the floor faces the
  // right way.
  VyrBody* const line = Keep(MakePolyline(*factory_, {{7, 9, 7}, {7, 9, 9.5}}));
  const auto facet = [&](VyrBody* body) {
    return Keep(VyrCreatePolyBody(factory_, NewData(), body, VyrTessSettings(0.1, VyrMathInfinite, VyrPIBY4)));
  };
  // The slot has its floor at z = 8.5 as well, below the same line, so the lengths expected of the
  // bored block also hold for the faceted one.
  VyrBody* const slot = facet(Keep(MakeFreeShells(MakeBox(*factory_, {3, 5, 8.5}, 8, 8, 6))));
  VyrBody* const slotted = Trim(facet(block), slot, 1, -1);
  for (const auto& [wire, shell] : {std::pair(line, bored), {facet(line), slotted}}) {
    for (const auto& [side, length] : {std::pair(POSITIVE_POSITIVE_SIDE, 1.5), {NEGATIVE_POSITIVE_SIDE, 1.0}}) {
      const std::unique_ptr<VyrHybSplit> split(VyrCreateTopSplitWire(factory_, NewData(), wire, shell, side));
      EXPECT_NEAR(MeasureLength(Run(*split, {wire, shell})), length, 1e-6);
    }
  }
}

// The pocket lies on the tool that has cut it, and shares its surfaces; another body in the same place shares none.
TEST_F(Trims, FillAPocketAgain) {
  const auto make = [&](double at) { return Keep(MakeFreeShells(MakeBox(*factory_, {at, at, at}, 10, 10, 10))); };
  VyrBody *const block = make(0), *const tool = make(5), *const cut = Trim(block, tool, 1, -1);
  for (VyrBody* const filling : {tool, make(5)}) {
    // The cut block has 875 and the filling 1000, and they touch in the walls of the pocket
    // without overlapping. The walls must vanish from the sum.
    VyrBody* const filled = Trim(cut, filling, 1, 1);
    EXPECT_EQ(FindFaults(filled), "");
    EXPECT_NEAR(MeasureVolume(filled), 1875, 1e-6);
    EXPECT_NEAR(MeasureVolume(Trim(cut, filling, 1, -1)), 875, 1e-6);
  }
  // Edges that have got the curves of another body's end on these, too.
  VyrBody* const again = Trim(Trim(cut, block, 1, 1), cut, -1, -1);
  EXPECT_NEAR(MeasureVolume(again), 875, 1e-6);
  for (const VyrFace* const face : VyrCellsOf<VyrFace>(again)) {
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(face)) {
      VyrCrvParam at;
      // Every edge must lead from its start vertex to a parameter on the curve that it has on this
      // face, also where the edge carries curves from more than one body.
      EXPECT_TRUE(edge->GetStartVertex()->GetPointOnEdge(edge)->GetCrvParamOn(edge->GetPCurve(face), at));
    }
  }
}

// A bar that was cut in two is one body of two lumps.
TEST_F(Trims, GiveALumpBesideASheetToOneHalfOnly) {
  // The second box begins at x = 20, far from the sheet at x = 4, and no section tells its side.
  VyrBody* const exact = Keep(Unite(Box({0, 0, 0}, 10)(*factory_), Box({20, 0, 0}, 10)(*factory_)));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {4, -5, -5}, {0, 20, 0}, {0, 0, 20}));
  const VyrTessSettings settings(0.1, VyrMathInfinite, VyrPIBY4);
  for (VyrBody* const lumps : {exact, Keep(VyrCreatePolyBody(factory_, NewData(), exact, settings))}) {
    // One half is 4 * 10 * 10. The other has the remaining 600 and the whole second box. Together
    // they make 2000, so the box is neither lost nor counted twice.
    EXPECT_NEAR(MeasureVolume(Trim(lumps, sheet, 1, -1)), 400, 1e-6);
    EXPECT_NEAR(MeasureVolume(Trim(lumps, sheet, -1, -1)), 1600, 1e-6);
  }
}

// A pin touches the first block along a line, and the second one fills the corner between them, in older models, too.
TEST_F(Trims, FillACornerBesideWhatOnlyTouches) {
  const Maker filling = Shells([](VyrGeoFactory& f) { return MakeBox(f, {1, 2, 0}, 3, 1, 3); });
  for (const short level : {short{7990}, VyrNewestKroLevel}) {
    SCOPED_TRACE(level);
    level_->SetLevel(level);
    VyrBody* body = Keep(Box({2, 3, 2}, 1)(*factory_));
    // The order matters: the pin comes first and meets the small box only in the line y = 3, z =
    // 2. The filling then has to join bodies that so far hang together by that line alone.
    for (const Maker& make : {Cylinder(AxisAt({0, 3, 1}, kY, kZ), 1, 3), filling}) {
      body = Trim(body, Keep(make(*factory_)), 1, 1);
      ASSERT_TRUE(body);
    }
    // The small box has 1, the filling 3 * 1 * 3 = 9 and the pin 3 pi. Half of the pin lies in the
    // filling for a length of 2, which takes off pi.
    EXPECT_NEAR(MeasureVolume(body), 10 + 2 * kPi, 1e-6);
  }
}

// Two walls of the first box lie inside the second one.
TEST_F(Trims, TellTheFacesThatGoInOlderModelsToo) {
  VyrBody *const box = Keep(Box({0, 0, 0}, 10)(*factory_)), *const corner = Keep(Box({8, 8, -2}, 14)(*factory_));
  for (const short level : {short{7990}, VyrNewestKroLevel}) {
    SCOPED_TRACE(level);
    level_->SetLevel(level);
    const VyrBody* const result = Trim(box, corner, -1, 1);
    int gone = 0;
    for (VyrFace* const face : CellsOf<VyrFace>(box)) {
      VyrListPtrVyrGeometry images;
      journal_->FindLasts(face, images);
      // Whatever the journal names as the latest form of a face must really be in the result.
      for (const VyrGeometry* const image : images) EXPECT_TRUE(static_cast<const VyrCell*>(image)->IsIn(result));
      // A face lives on through its images or as itself. If neither is found, it is gone, and the
      // journal must hold a report about it.
      if (images.Size() || face->IsIn(result)) continue;
      VyrListPtrVyrKroJournal reports;
      EXPECT_TRUE(journal_->SearchReportsAbout(face, reports));
      ++gone;
    }
    // The walls at x = 0 and y = 0 lie wholly outside the corner box, which begins at 8, and so
    // leave nothing. The other four faces reach into it and keep a piece.
    EXPECT_EQ(gone, 2);
  }
}

// A body that shares its faces with the other one, round ones, too, is told from the copy that is cut.
TEST_F(Trims, GiveABodyBackFromOneThatSharesItsFaces) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  VyrBody* const bored = Trim(block, Keep(Cylinder(AxisAt({5, 5, -5}, kX, kY), 3, 20)(*factory_)), 1, -1);
  // The twin is a new body and shell around the same face cells, so the two operands are equal in
  // place and share their cells, too.
  VyrBody* const twin = Keep(factory_->CreateBody());
  VyrShell* const skin = twin->CreateShell();
  for (int i = 1; i <= bored->GetDomain(1)->GetNbCells(); ++i) {
    short sense = 1;
    VyrCell* const face = bored->GetDomain(1)->GetCell(i, &sense);
    // The sense is handed on with the face. Without it the twin could have faces that point the
    // other way than in the original.
    skin->AddCell(face, sense);
  }
  twin->AddDomain(skin);
  // A body united with itself and its common part with itself are both the body again: 1000 less
  // the bore of 9 pi * 10.
  for (const int side : {1, -1}) {
    VyrBody* const same = Trim(bored, twin, side, side);
    EXPECT_EQ(FindFaults(same), "");
    EXPECT_NEAR(MeasureVolume(same), 1000 - 90 * kPi, 1e-5);
  }
}

// The simplify mode must change the count of cells but not the shape, and an operator takes
// neither a new option nor a second run once it has run.
TEST_F(Trims, ObeyTheirOptions) {
  constexpr char kTooLate[] = "TopOpIntHybOpInvalidRunManagement_ERR_7551";
  for (const bool simplifies : {false, true}) {
    VyrBody *const first = Keep(Box({0, 0, 0}, 10)(*factory_)), *const second = Keep(Box({5, 0, 0}, 10)(*factory_));
    const Front op(VyrCreateTopTrim(factory_, NewData(), first, 1, second, 1, nullptr));
    op->SetSimplifyMode(simplifies);
    const VyrBody* const result = Run(*op, {first, second});
    EXPECT_NEAR(MeasureVolume(result), 1500, 1e-6);
    // The union is 15 long. Its four long sides are divided at x = 5 and x = 10, 4 * 3 + 2 ends =
    // 14 faces; simplified, each side is one face again.
    EXPECT_EQ(result->GetNbCells(2), simplifies ? 6 : 14);
    EXPECT_EQ(GetErrorOf([&] { op->Run(); }), kTooLate);
    EXPECT_EQ(GetErrorOf([&] { op->SetSimplifyMode(1); }), kTooLate);

    VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {6, 0, 0}}));
    VyrBody* const next = Keep(MakePolyline(*factory_, {{4, 0, 0}, {10, 0, 0}}));
    const Front wires(VyrCreateTopTrimWire(factory_, NewData(), line, next, POSITIVE_POSITIVE_SIDE));
    wires->SetSimplifyMode(simplifies);
    // The lines overlap from x = 4 to 6, which divides the result into three edges. Simplified,
    // two are expected, not one.
    EXPECT_EQ(Run(*wires, {line, next})->GetNbCells(1), simplifies ? 2 : 3);
  }
}

// Also while the bodies are parted, which takes longer than their section.
TEST_F(Trims, CanBeStoppedAllAlong) {
  VyrBody *const block = Keep(Box({0, 0, 0}, 10)(*factory_)), *const level = Keep(Level(5)(*factory_));
  VyrBody* const pins = Unite(Keep(Cylinder(AxisAt({3, 3, -1}, kX, kY), 1, 12)(*factory_)),
                              Cylinder(AxisAt({7, 7, -1}, kX, kY), 1, 12)(*factory_));
  // Each entry makes a new operator on every call, because an operator that was stopped is not run
  // again here. The bodies are shared by all runs.
  const std::function<VyrKroOperator*()> cases[] = {
      [&] { return VyrCreateTopTrimShell(factory_, &data_, block, pins, SelectionOf(1, -1), NO_EXTRAPOLATION); },
      [&] { return VyrCreateTopSplitShell(factory_, &data_, level, pins, SelectionOf(1), NO_EXTRAPOLATION); }};
  for (const auto& make : cases) {
    // The count must exceed 45, so that the chances to stop are spread over the work and not
    // confined to its beginning.
    EXPECT_GT(RunWithStops(factory_, [&] { return std::unique_ptr<VyrKroOperator>(make()); }), 45);
  }
  // After all the stopped runs the same bodies must still give the right result, the block less
  // two bores of pi * 10.
  EXPECT_NEAR(MeasureVolume(Trim(block, pins, 1, -1)), 1000 - 20 * kPi, 1e-5);
}

// Unfit bodies are refused when the operator is made: a body with itself, a solid with a wire, and
// wires with a selection that drops common regions. A null body gives no operator and raises no
// such error.
TEST_F(Trims, AreMadeForFittingBodiesOnly) {
  constexpr char kUnfit[] = "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550";
  VyrBody *const box = Keep(Box({0, 0, 0}, 10)(*factory_)), *const other = Keep(Box({5, 5, 5}, 10)(*factory_));
  VyrBody *const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {9, 0, 0}})), *const cross = Keep(MakePolyline(
                                                                                   *factory_, {{4, -2, 0}, {4, 5, 0}}));
  const auto getError = [&](const std::function<VyrHybTrim*()>& make) { return GetErrorOf([&] { make(); }); };
  EXPECT_EQ(getError([&] { return VyrCreateTopTrim(factory_, NewData(), box, box, nullptr); }), kUnfit);
  EXPECT_EQ(getError([&] { return VyrCreateTopTrim(factory_, NewData(), box, 1, line, 1, nullptr); }), kUnfit);
  EXPECT_EQ(getError([&] {
              return VyrCreateTopTrimWire(factory_, NewData(), line, cross, POSITIVE_POSITIVE_SIDE_NO_CONFUSION);
            }),
            kUnfit);
  EXPECT_FALSE(VyrCreateTopTrimWire(factory_, NewData(), line, nullptr, POSITIVE_POSITIVE_SIDE));
  for (const bool isFirst : {true, false}) {
    // This body is not put under Keep, because the test removes it from the factory itself while
    // the operator still refers to it.
    VyrBody* const gone = Box({5, 5, 5}, 10)(*factory_);
    const Front late(VyrCreateTopTrim(factory_, NewData(), isFirst ? gone : box, 1, isFirst ? box : gone, 1, nullptr));
    factory_->Remove(gone);
    // The loss shows in the run and not before, whether the first or the second body is gone. A
    // second try must give the same error again.
    for (int turn = 0; turn < 2; ++turn) EXPECT_EQ(GetErrorOf([&] { late->Run(); }), "TopOpIntInvalidInput");
  }
  // One doubled side drops what is common, and leaves the other side as it is.
  const Front op(VyrCreateTopTrim(factory_, NewData(), box, 2, other, -1, nullptr));
  // The 2 keeps the outside of the box as a 1 does, and -1 keeps the inside of the other: 1000 -
  // 125 = 875.
  EXPECT_NEAR(MeasureVolume(Run(*op, {box, other})), 875, 1e-6);
}
