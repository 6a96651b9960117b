/*
 * Checks cuts between bodies of triangles, with one another or with exact bodies, by comparing
 * volumes, areas and faults of the results. The fixture's makers build bodies exactly or through
 * VyrCreatePolyBody, Trim joins or subtracts two of them, and Try turns the run of an operator
 * into a text that two runs can be compared by. Most tests pick numbers that put corners, rims or
 * chords about a resolution apart, cut there, and measure what comes out against elementary
 * geometry. The last test runs one table of operators on exact bodies and on their triangles, and
 * wants equal answers.
 */
#include <sstream>
#include <tuple>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "HybridTest.h"
#include "PrimitiveFactories.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCreatePolyBody.h"
#include "VyrEntryPoint.h"
#include "VyrErrors.h"
#include "VyrHybIntersect.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrKroDiagnosis.h"
#include "VyrMathConstants.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrTessSettings.h"
#include "VyrTopSkin.h"

namespace {

const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// The makers capture their arguments by value and build nothing until they are called with a
// factory. So one maker can give several separate bodies, as the table at the end needs, where
// each entry is built once exactly and once as triangles.
class PolyhedralCuts : public HybridTest {
protected:
  using Maker = std::function<VyrBody*(VyrGeoFactory&)>;
  using Cut = std::function<VyrHybOperatorImp*(VyrBody*, VyrBody*)>;

  // A cube with its least corner at the given point. MakeFreeShells comes in between for the
  // solids here, while sheets, lines and points go without it.
  static Maker Box(const VyrMathPoint& corner, double size) {
    return [=](VyrGeoFactory& f) { return MakeFreeShells(MakeBox(f, corner, size, size, size)); };
  }
  static Maker Sheet(const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
    return [=](VyrGeoFactory& f) { return MakeSheet(f, corner, u, v); };
  }
  static Maker Line(const std::vector<VyrMathPoint>& points) {
    return [=](VyrGeoFactory& f) { return MakePolyline(f, points); };
  }
  static Maker Point(const VyrMathPoint& point) {
    return [=](VyrGeoFactory& f) { return MakePointBody(f, point); };
  }
  // The exact body is built in either case and goes through Keep as well, since the triangles are
  // made from it. The first setting, 0.1, is the sag, so a test that needs finer triangles calls
  // VyrCreatePolyBody itself.
  VyrBody* Make(const Maker& maker, bool isPolyhedral) {
    VyrBody* const exact = Keep(maker(*factory_));
    const VyrTessSettings settings(0.1, VyrMathInfinite, VyrPIBY4);
    return isPolyhedral ? Keep(VyrCreatePolyBody(factory_, &data_, exact, settings)) : exact;
  }
  // Fills the outline with a skin in the plane at this level and extrudes that along z, so the
  // prism reaches from level to level + height. With -1 and 1 its roof lies at z = 0. The corners
  // are taken in the order given, without a repeated first one.
  VyrBody* MakePrism(const std::vector<VyrMathPoint2D>& corners, double level, double height) {
    VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane({0, 0, level}, kX, kY));
    std::vector<VyrPCurve*> sides;
    for (std::size_t i = 0; i < corners.size(); ++i) {
      // The remainder closes the outline: of eight corners the last, at 7, is followed by (7 + 1)
      // % 8 = 0.
      const VyrMathPoint2D &from = corners[i], &to = corners[(i + 1) % corners.size()];
      sides.push_back(factory_->CreatePLine(floor, {from.GetX(), from.GetY(), floor}, {to.GetX(), to.GetY(), floor}));
    }
    const std::unique_ptr<VyrTopSkin> skin(
        VyrCreateTopSkin(factory_, &data_, floor, static_cast<int>(sides.size()), sides.data(), nullptr, nullptr));
    skin->Run();
    VyrPrismBasic prism(factory_, &data_, Keep(skin->GetResult()), kZ, 0, height);
    prism.SetSurfacicResult(0);
    prism.Run();
    return Keep(prism.GetResult());
  }
  // The side says what stays of each body. As the tests use it on solids, NEGATIVE_NEGATIVE_SIDE
  // unites them, NEGATIVE_POSITIVE_SIDE takes the second from the first, and
  // POSITIVE_POSITIVE_SIDE leaves what they have in common.
  VyrBody* Trim(VyrBody* first, VyrBody* second, VyrHybSelectionMode side) {
    const std::unique_ptr<VyrHybTrim> trim(
        VyrCreateTopTrimShell(factory_, NewData(), first, second, side, NO_EXTRAPOLATION));
    trim->Run();
    return Keep(trim->GetResult());
  }
  // The error, or how large the result is. The journal leads from no face of what was cut to anything else.
  std::string Try(const Cut& make, const VyrListPtrVyrBody& bodies, int nbCut) {
    // The lists count from 1, so these are the first two bodies passed in. The operator lives to
    // the end of the call, past the reading of its result.
    const std::unique_ptr<VyrHybOperatorImp> op(make(bodies[1], bodies[2]));
    try {
      // An error ends the call with its id as the answer. A case may therefore fail, as long as it
      // fails in the same way for exact bodies and for triangles.
      op->Run();
    } catch (const VyrError& error) {
      VyrListPtr<VyrKroDiagnosis> diagnoses;
      error.GetDiagnosisList(diagnoses, 1);
      VyrListPtrVyrBody located, others;
      // The bodies that show where the error lies come with the diagnoses, not through GetResult,
      // so they have to be collected here to go through Keep too.
      for (const VyrKroDiagnosis* const diagnosis : diagnoses) diagnosis->GetLocation(located, others);
      for (VyrBody* const body : located) Keep(body);
      return error.GetMsgId();
    }
    // An operator may end without an error and without a body. Nothing is measured then, but the
    // journal is still looked at.
    const VyrBody* const result = op->GetResult() ? Keep(op->GetResult()) : nullptr;
    VyrListPtrVyrCell cells;
    // The cells of a body's own dimension are its faces if it is a sheet or a box and its edges if
    // it is a line. With nbCut 1 the tool is left out, and with 0, as for projections, nothing is
    // looked up.
    for (int i = 1; i <= nbCut; ++i) bodies[i]->GetAllCells(cells, bodies[i]->GetDimension());
    for (VyrCell* const cell : cells) {
      VyrListPtrVyrGeometry lasts;
      journal_->FindLasts(cell, lasts);
      for (VyrGeometry* const last : lasts) {
        // A cell may be gone altogether, which leaves the list empty and passes. But what the
        // journal names as the last state of a cell has to be in the result, and without a result
        // there may be no such state.
        EXPECT_TRUE(result && static_cast<VyrCell*>(last)->IsIn(result)) << "lost without a word";
      }
    }
    std::ostringstream size;
    // Wires are measured by length, the others by area, solids too. The stream writes six
    // significant digits by default, so 94 and 94.0000001 give the same text and the noise of
    // rounding does not tell the two runs apart.
    if (result) size << (result->GetDimension() == 1 ? MeasureLength(result) : MeasureArea(result));
    return size.str();
  }
};

// Where two pipes of one radius meet, their triangles cut slivers off each other that have no inner place of their own.
TEST_F(PolyhedralCuts, UnitePipesOfOneRadius) {
  constexpr double kRadius = 29, kLength = 110;
  // For a unit direction along and a unit x square to it, along ^ x completes a right-handed frame
  // whose third axis is the direction of the pipe. The length is measured from start.
  const auto makePipe = [&](const VyrMathPoint& start, const VyrMathVector& x, const VyrMathVector& along,
                            double length) {
    return Make(
        [=](VyrGeoFactory& f) {
          return MakeFreeShells(MakeCylinder(f, VyrMathAxis(start, x, along ^ x, along), kRadius, length));
        },
        true);
  };
  constexpr double kTilt = VyrPI / 6, kAround = 5.926990817;
  // This has length 1 for whatever angles, as cos² + sin² is taken once around the z axis and once
  // for the tilt. The arm rises by 30 degrees and so stands at 60 degrees to the axis of the pipe.
  const VyrMathVector along(std::cos(kAround) * std::cos(kTilt), std::sin(kAround) * std::cos(kTilt), std::sin(kTilt));
  VyrMathVector aside = along ^ kX;
  // The cross product of two directions that are not square to each other is shorter than 1, and
  // the frame of the arm needs unit vectors.
  aside.Normalize();
  // The pipe reaches from z = -110 to 110 and the arm begins on its axis, in the middle. So one
  // end of the arm is buried in the pipe and the other one stands out.
  VyrBody *const pipe = makePipe({0, 0, -kLength}, kY, kZ, 2 * kLength), *const arm = makePipe({0, 0, 0}, aside ^ along,
                                                                                               along, kLength);
  double volume = 0;
  // What two bodies have in common and what they cover together add up to both volumes. This holds
  // for the triangles as they are, without a formula for round pipes and with no allowance for the
  // sag.
  for (const VyrHybSelectionMode side : {POSITIVE_POSITIVE_SIDE, NEGATIVE_NEGATIVE_SIDE}) {
    volume += MeasureVolume(Trim(pipe, arm, side));
  }
  const double whole = MeasureVolume(pipe) + MeasureVolume(arm);
  // The allowance goes with the size: both volumes come to about 870,000, so the sum may be off by
  // some 87.
  EXPECT_NEAR(volume, whole, 1e-4 * whole);
}

// The rim of the notch passes below the foot of the pin, beside a corner of both by little more than the resolution.
TEST_F(PolyhedralCuts, CutANotchBelowAPin) {
  // The axis is given by its foot alone. Both the pin that is added and the one that cuts the
  // notch are made of triangles.
  const auto makePin = [&](const VyrMathPoint& foot, double radius, double height) {
    return Make([=](VyrGeoFactory& f) { return MakeFreeShells(MakeCylinder(f, VyrMathAxis(foot), radius, height)); },
                true);
  };
  VyrBody* const plate = Make([](VyrGeoFactory& f) { return MakeFreeShells(MakeBox(f, {0, 0, 0}, 60, 40, 3)); }, true);
  // The pin stands on the roof of the plate at z = 3. Its centre is √(3.5² + 1²) = 3.64 from the
  // axis of the notch, and with its radius of 0.5 it covers distances from 3.14 to 4.14, so the
  // rim at 4 runs through below it. The notch ends at z = 3 as well and takes nothing off the pin.
  VyrBody* const body = Trim(plate, makePin({26.5, 1, 3}, 0.5, 5), NEGATIVE_NEGATIVE_SIDE);
  EXPECT_EQ(FindFaults(Trim(body, makePin({30, 0, 0}, 4, 3), NEGATIVE_POSITIVE_SIDE)), "");
}

// The rim of the pin ends a resolution beside the corner of a step and two above it: a short piece of the section lies
// below the end of the pin's side there.
TEST_F(PolyhedralCuts, UniteAPinWhoseRimEndsBesideACorner) {
  // Both blocks are cubes of 10 along the diagonal, from 0 to 10 and from 5 to 15. They share a
  // cube of 5, which leaves 2000 - 125 = 1875 for the step.
  const auto makeBlock = [&](double corner) {
    return Make(
        [=](VyrGeoFactory& f) {
          return MakeFreeShells(MakeBox(f, {corner, corner, corner}, 10, 10, 10));
        },
        false);
  };
  VyrBody* const step = Trim(makeBlock(0), makeBlock(5), NEGATIVE_NEGATIVE_SIDE);
  // The axis lies in the side y = 10 of the lower block, so half of the pin is buried. The rim
  // reaches x = 6.999 + 3 = 9.999 beside the corner at 10, and the end at z = 3.002 + 2 = 5.002
  // lies above the underside of the upper block at 5.
  VyrBody* const round = MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({6.999, 10, 3.002}, kZ), 3, 2));
  VyrBody* const pin =
      Keep(VyrCreatePolyBody(factory_, &data_, Keep(round), VyrTessSettings(0.02, VyrMathInfinite, VyrPI)));
  VyrBody* const whole = Trim(step, pin, NEGATIVE_NEGATIVE_SIDE);
  EXPECT_EQ(FindFaults(whole), "");
  // The end of the pin dips 0.002 into the upper block over about 12.6 of area. The 0.025 counted
  // twice there is within the allowance.
  EXPECT_NEAR(MeasureVolume(whole), 1875 + MeasureVolume(pin) / 2, 0.05);
}

// One crossing of the ledge's border with the wall is taken for that with the diagonal of the wall, which comes by
// there. From that on the wall has the corner at the origin on its edge.
TEST_F(PolyhedralCuts, ALedgeBesideAWallHasNoTip) {
  // Its roof lies at z = 0. The corner at the origin is 0.00105 away from the wall, whose side is
  // at y = -5 + 4.99895.
  VyrBody* const ledge = MakePrism({{-1, -0.5}, {1, -0.5}, {1, -0.04}, {0, 0}, {-0.15, 0.002}, {-0.5, -0.01}}, -1, 1);
  // Its sides are flat, so it is marked as it stands and keeps just these corners, without going
  // through VyrCreatePolyBody.
  ledge->MarkPolyhedral();
  // The side toward the ledge reaches from x = -4.99 to 5.01 and from z = -5 to 5. Its middle is
  // at x = 0.01, z = 0, so whichever diagonal parts it into triangles passes 0.01 beside the
  // corner of the ledge.
  VyrBody* const wall = Make(
      [](VyrGeoFactory& f) {
        return MakeFreeShells(MakeBox(f, {-4.99, -5, -5}, 10, 4.99895, 10));
      },
      true);
  // Either body may come first, as the order in which crossings are found and merged may depend on
  // it.
  for (const auto& [first, second] : {std::pair(ledge, wall), std::pair(wall, ledge)}) {
    const std::unique_ptr<VyrHybTrim> unite(
        VyrCreateTopTrimShell(factory_, NewData(), first, second, NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
    unite->Run();
    EXPECT_EQ(FindFaults(Keep(unite->GetResult())), "");
  }
}

// The chords of both walls begin on the line along which they touch, and meet in the same corners beside it, also where
// a seam has one. Elsewhere those of the side would cut the bore.
TEST_F(PolyhedralCuts, CopyABoreThatTouchesTheSideFromWithin) {
  constexpr double kRadius = 5, kSag = 0.05;
  // The turn moves the start of the round wall, and with it the seam, without changing the shape.
  // The height is 5 for both pins.
  const auto makePin = [&](double x, double from, double radius, double turn) {
    const VyrMathVector along(std::cos(turn), std::sin(turn), 0);
    return Keep(MakeFreeShells(MakeCylinder(*factory_, {{x, 0, from}, along, kZ ^ along, kZ}, radius, 5)));
  };
  // The bore stands at x = 5 - bore, so its wall reaches x = 5 and touches the side there: 3.5 +
  // 1.5 for the first one. The last pair has its seam 2.5 * 0.165 = 0.41 along the wall from that
  // line, where the others have it far off.
  for (const auto& [bore, turn] :
       {std::pair(1.5, 4.0), std::pair(3.0, 4.0), std::pair(4.5, 4.0), std::pair(2.5, 0.165)}) {
    SCOPED_TRACE(bore);
    // The bore begins at z = 2 and goes out through the roof at 5, so below it the pin stays whole
    // and the line of touch ends at its floor.
    VyrBody* const exact =
        Trim(makePin(0, 0, kRadius, 1), makePin(kRadius - bore, 2, bore, turn), NEGATIVE_POSITIVE_SIDE);
    VyrBody* const copy =
        Keep(VyrCreatePolyBody(factory_, &data_, exact, VyrTessSettings(kSag, VyrMathInfinite, VyrPIBY4)));
    EXPECT_EQ(FindFaults(copy), "");
    // Chords stay within the sag of the walls, so the volumes differ by no more than a layer of
    // that thickness over the whole area.
    EXPECT_NEAR(MeasureVolume(copy), MeasureVolume(exact), kSag * MeasureArea(exact));
  }
}

// Triangles of the one and the exact other stand for one surface.
class PinsInTheirHoles : public PolyhedralCuts {
protected:
  // The part in triangles is the block with the hole if isHolePolyhedral is set, else the pin. The
  // turn is that of the pin against the hole, low and high are its ends along z, and a cone takes
  // no heed of high.
  struct Fit {
    bool isCone, isHolePolyhedral;
    double radius, turn, sag, low, high;
  };
  void Check(const Fit& fit) {
    const auto& [isCone, isHolePolyhedral, radius, turn, sag, low, high] = fit;
    SCOPED_TRACE(std::to_string(isCone) + " " + std::to_string(radius) + " " + std::to_string(turn));
    // Cones have their tip at z = 60 wherever they begin, so that hole and pin lie on one surface.
    // With a radius of 6.5 at z = 0 the pin from 5 has 6.5 * 55 / 60 = 5.96 at its foot, and the
    // hole from -5 has 7.04.
    const auto makePart = [&](double from, double to, double turned) {
      const VyrMathVector x(std::cos(turned), std::sin(turned), 0);
      const VyrMathAxis axis({0, 0, from}, x, kZ ^ x, kZ);
      return Keep(MakeFreeShells(isCone ? MakeCone(*factory_, axis, radius * (1 - from / 60), 60 - from)
                                        : MakeCylinder(*factory_, axis, radius, to - from)));
    };
    VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {-12, -12, 0}, 24, 24, 20)));
    // The hole is made with a part that stands out on both sides of the block, which reaches from
    // 0 to 20, so no end of it falls together with a face. The turn of the pin puts its seam
    // beside that of the hole.
    VyrBody *hollow = Trim(block, makePart(-5, 25, 0), NEGATIVE_POSITIVE_SIDE), *pin = makePart(low, high, turn);
    // Measured while both parts are still exact. After the next lines one of them has triangles,
    // and the comparison would take their sag for granted.
    const double volume = MeasureVolume(hollow) + MeasureVolume(pin), area = MeasureArea(pin);
    // A reference to the chosen pointer, so that the trims below get the triangles in place of the
    // exact part without a branch of their own.
    VyrBody*& triangles = isHolePolyhedral ? hollow : pin;
    triangles = Keep(VyrCreatePolyBody(factory_, &data_, triangles, VyrTessSettings(sag, VyrMathInfinite, VyrPIBY4)));
    VyrBody* const both = Trim(hollow, pin, NEGATIVE_NEGATIVE_SIDE);
    // The parts share the wall of the pin at most, and there triangles and round wall are within
    // the sag of each other.
    EXPECT_NEAR(MeasureVolume(both), volume, sag * area);
    EXPECT_EQ(FindFaults(both), "");
    // Taking the pin away from a hole that it fills leaves at most slivers to cut, and these must
    // not spoil the hollow block either.
    EXPECT_EQ(FindFaults(Trim(hollow, pin, NEGATIVE_POSITIVE_SIDE)), "");
  }
};

// The first pin ends inside the hole on both sides. The second one is as long as the block is
// high, so that its ends lie in the roof and the floor.
TEST_F(PinsInTheirHoles, Cylinders) {
  Check({false, true, 5.5, 6, 0.02, 5, 15});
  Check({false, false, 6.5, 5, 0.02, 0, 20});
}

// Both pins begin inside the hole at z = 5 and stand out of the block with their tips. The first
// is itself in triangles, the second one stands in a hole of triangles.
TEST_F(PinsInTheirHoles, Cones) {
  Check({true, false, 6.5, 5, 0.02, 5, 60});
  Check({true, true, 2, 5, 0.02, 5, 60});
}

// A ball with its centre on the roof of a cube leaves a pocket of half its size. Put back with
// another turn it fills the pocket and stands out by the other half.
TEST_F(PinsInTheirHoles, Balls) {
  constexpr double kRadius = 0.3, kSize = 0.8;
  const auto makeBall = [&](double turn) {
    const VyrMathVector x(std::cos(turn), std::sin(turn), 0);
    return Keep(MakeFreeShells(MakeSphere(*factory_, {{kSize / 2, kSize / 2, kSize}, x, kZ ^ x, kZ}, kRadius)));
  };
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, VyrMathO, kSize, kSize, kSize)));
  VyrBody* const pocket = Keep(VyrCreatePolyBody(factory_, &data_, Trim(block, makeBall(0), NEGATIVE_POSITIVE_SIDE),
                                                 VyrTessSettings(2e-3, VyrMathInfinite, VyrPI)));
  VyrBody* const full = Trim(pocket, makeBall(1), NEGATIVE_NEGATIVE_SIDE);
  EXPECT_EQ(FindFaults(full), "");
  // The cube and half a ball: 0.512 + 2π / 3 * 0.027 = 0.5685.
  EXPECT_NEAR(MeasureVolume(full), std::pow(kSize, 3) + VyrPI * 2 / 3 * std::pow(kRadius, 3), 1e-3);
}

// A bore ends where the pin meets triangles of its wall. The mouths lie on these, not beside them on the round wall: a
// dowel would cross the slit between.
TEST_F(PinsInTheirHoles, TakeADowelThroughABore) {
  constexpr double kRadius = 3, kBore = 2, kHeight = 8;
  const auto makePin = [&](const VyrMathPoint& from, const VyrMathVector& x, const VyrMathVector& along, double radius,
                           double length) {
    return Keep(MakeFreeShells(MakeCylinder(*factory_, {from, x, along ^ x, along}, radius, length)));
  };
  // The direction at this angle from x toward y, used to give each round wall a seam in another
  // place.
  const auto turned = [](const VyrMathVector& x, const VyrMathVector& y, double by) {
    return x * std::cos(by) + y * std::sin(by);
  };
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {-5, -5, 0}, 10, 10, kHeight)));
  // Reaches from z = -1 to 9 and so passes both faces of the block.
  VyrBody* const hole = makePin({0, 0, -1}, kX, kZ, kRadius, kHeight + 2);
  VyrBody* const hollow = Keep(VyrCreatePolyBody(factory_, &data_, Trim(block, hole, NEGATIVE_POSITIVE_SIDE),
                                                 VyrTessSettings(0.003, VyrMathInfinite, VyrPIBY4)));
  const VyrMathPoint left(-5, 0, kHeight / 2);
  // The pin is exact and is as high as the block. It is bored across before it goes into its hole,
  // so after the next step the bore is a closed room between the walls of the hole.
  VyrBody* const pin = Trim(makePin(VyrMathO, turned(kX, kY, 3.4), kZ, kRadius, kHeight),
                            makePin(left, turned(kY, kZ, 2.6), kX, kBore, 10), NEGATIVE_POSITIVE_SIDE);
  VyrBody* const bored = Trim(hollow, pin, NEGATIVE_NEGATIVE_SIDE);
  // The dowel reaches from x = -4 to 4, a unit beyond the wall of radius 3 on both sides. It thus
  // fills the bore with both mouths and ends in the full block.
  VyrBody* const full =
      Trim(bored, makePin({-4, 0, kHeight / 2}, turned(kY, kZ, 1), kX, kBore, 8), NEGATIVE_NEGATIVE_SIDE);
  EXPECT_EQ(FindFaults(full), "");
  // With hole and bore filled again the plain block is left, 10 * 10 * 8 = 800.
  EXPECT_NEAR(MeasureVolume(full), 100 * kHeight, 0.1);
}

// Its corners lie a little beside those of a ring between two cylinders, one twice as wide as the other, and its ends
// are not flat.
class ScannedRings : public PolyhedralCuts {
protected:
  // Each step adds four points: inner below, inner above, outer below, outer above, numbered 4i to
  // 4i + 3. Neighbouring steps are joined by two triangles on each of the four walls.
  VyrBody* MakeRing(double radius, int count, double height) {
    constexpr double kOff = 5e-4;  // in each direction
    std::vector<VyrMathPoint> points;
    std::vector<std::vector<int>> faces;
    for (int i = 0; i < count; ++i) {
      for (const double away : {radius, 2 * radius}) {
        for (const double z : {0.0, height}) {
          const auto number = static_cast<double>(points.size());
          // The offsets follow from the number of the point, so that they look irregular but are
          // the same in each run. Each one is at most 5e-4 per direction, or 8.7e-4 in all.
          const VyrMathVector off(std::sin(3 * number), std::sin(5 * number), std::sin(7 * number));
          const double angle = Vyr2PI * i / count;
          points.push_back(VyrMathPoint(away * std::cos(angle), away * std::sin(angle), z) + off * kOff);
        }
      }
      // The last step is joined to the first: for six of them the points from 20 on are followed
      // by those from 0 on.
      const int own = 4 * i, next = 4 * ((i + 1) % count);
      // Floor, roof, inner wall and outer wall. The order within the pairs makes the triangles of
      // all four wind alike as seen from outside; a pair turned round would turn its wall over
      // against the others.
      for (const auto& [a, b] : {std::pair{2, 0}, {1, 3}, {0, 1}, {3, 2}}) {
        faces.push_back({own + a, next + a, next + b});
        faces.push_back({next + b, own + b, own + a});
      }
    }
    return Keep(factory_->CreatePolyBody(points, faces));
  }
  VyrBody* MakePin(double radius, double from, double to) {
    return Keep(MakeFreeShells(MakeCylinder(*factory_, {{0, 0, from}, kX, kY, kZ}, radius, to - from)));
  }
};

// The pin has the radius of the inner corners, so it cuts off what the chords leave inside the
// circle and just grazes the corners themselves. The same pin then fills the bore.
TEST_F(ScannedRings, AreBoredAgainAndFilled) {
  constexpr int kHeight = 2;
  for (const auto& [radius, count] :
       {std::pair{0.7, 6}, {1.0, 6}, {0.6, 8}, {1.3, 8}, {0.8, 15}, {1.0, 16}, {1.2, 18}}) {
    SCOPED_TRACE(radius);
    SCOPED_TRACE(count);
    VyrBody* const bored =
        Trim(MakeRing(radius, count, kHeight), MakePin(radius, -1, kHeight + 1), NEGATIVE_POSITIVE_SIDE);
    VyrBody* const full = Trim(bored, MakePin(radius, 0, kHeight), NEGATIVE_NEGATIVE_SIDE);
    EXPECT_EQ(FindFaults(full), "");
    // A prism over a regular outline with its corners at twice the radius. For 0.7 and six corners
    // that is 3 * sin 60° * 4 * 0.49 * 2 = 10.18.
    EXPECT_NEAR(MeasureVolume(full), count / 2.0 * std::sin(Vyr2PI / count) * 4 * radius * radius * kHeight, 0.05);
  }
}

// The bore across comes first, from x = -5 to 5 through both sides of the ring, whose outer
// corners are at most 4 away. The upright bore then meets the borders that it left in the inner
// wall.
TEST_F(ScannedRings, AreBoredAcrossAndFilled) {
  constexpr double kHeight = 3;
  for (const auto& [radius, count, across] : {std::tuple{1.0, 12, 1.2}, {1.4, 20, 0.75}, {2.0, 20, 1.2}}) {
    SCOPED_TRACE(radius);
    VyrBody* const bore = Keep(MakeFreeShells(MakeCylinder(*factory_, {{-5, 0, kHeight / 2}, kY, kZ, kX}, across, 10)));
    VyrBody* const crossed = Trim(MakeRing(radius, count, kHeight), bore, NEGATIVE_POSITIVE_SIDE);
    VyrBody* const bored = Trim(crossed, MakePin(radius, -1, kHeight + 1), NEGATIVE_POSITIVE_SIDE);
    VyrBody* const pin = MakePin(radius, 0, kHeight);
    // The pin is not bored across, so united with the ring it adds its whole volume, and taken
    // away it finds nothing but slivers to cut.
    VyrBody *const full = Trim(bored, pin, NEGATIVE_NEGATIVE_SIDE), *rest = Trim(bored, pin, NEGATIVE_POSITIVE_SIDE);
    EXPECT_EQ(FindFaults(full) + FindFaults(rest), "");
    EXPECT_NEAR(MeasureVolume(full), MeasureVolume(bored) + MeasureVolume(pin), 0.1);
    EXPECT_NEAR(MeasureVolume(rest), MeasureVolume(bored), 0.05);
  }
}

// Two plates on a pin, each with a hole of other corners, leave strips and tips without width beside it.
TEST_F(PolyhedralCuts, PartPlatesOnAPin) {
  struct Column {
    int sides;  // round without any
    double turn;
  };
  // Pin and holes have one radius and differ in the number and place of their corners. So each
  // hole is here a little too wide for the pin and there a little too narrow.
  struct Product {
    double radius;
    Column pin, holes[2];
  };
  for (const auto& [radius, pin, holes] :
       {Product{1.817315, {17, 0}, {{22, 0}, {11, 5.141724}}}, Product{1.541780, {0, 0}, {{18, 0}, {7, 1.252919}}},
        Product{0.463004, {23, 3.208941}, {{14, 5.277138}, {0, 0}}},
        Product{0.424241, {16, 4.925359}, {{22, 1.017067}, {0, 0}}}}) {
    SCOPED_TRACE(radius);
    // Without sides it is an exact cylinder, else a prism with its corners on the same circle,
    // given as triangles. Each one reaches from z = 0 to 5, past both plates.
    const auto makeColumn = [&, size = radius](const Column& column) {
      if (column.sides == 0) return Keep(MakeFreeShells(MakeCylinder(*factory_, {VyrMathO, kX, kY, kZ}, size, 5)));
      std::vector<VyrMathPoint2D> corners;
      for (int i = 0; i < column.sides; ++i) {
        const double angle = column.turn + Vyr2PI * i / column.sides;
        corners.emplace_back(size * std::cos(angle), size * std::sin(angle));
      }
      const VyrTessSettings settings(0.02, VyrMathInfinite, VyrPI);
      return Keep(VyrCreatePolyBody(factory_, &data_, MakePrism(corners, 0, 5), settings));
    };
    VyrBody* whole = makeColumn(pin);
    // The plates fill z from 1 to 2 and from 2 to 3, one on top of the other. The second one is
    // united with a body that already has the border of the first hole in the plane between them.
    for (const int level : {1, 2}) {
      VyrBody* const plate = Keep(MakeFreeShells(MakeBox(*factory_, {-3, -3, 1.0 * level}, 6, 6, 1)));
      whole = Trim(whole, Trim(plate, makeColumn(holes[level - 1]), NEGATIVE_POSITIVE_SIDE), NEGATIVE_NEGATIVE_SIDE);
      EXPECT_EQ(FindFaults(whole), "");
    }
    // Lies just where the plates touch and is wider than they are, so it has to part the body
    // along faces and edges that are already there.
    VyrBody* const between = Keep(MakeSheet(*factory_, {-5, -5, 2}, kX * 10, kY * 10));
    double sum = 0;
    for (const VyrHybSelectionMode side : {POSITIVE_POSITIVE_SIDE, NEGATIVE_POSITIVE_SIDE}) {
      VyrBody* const half = Trim(whole, between, side);
      EXPECT_EQ(FindFaults(half), "");
      // The absolute value makes the sum hold whichever way the faces of a half are turned.
      sum += std::abs(MeasureVolume(half));
    }
    EXPECT_NEAR(sum, std::abs(MeasureVolume(whole)), 0.1);
  }
}

// A bore just touches the edge of a dovetail. There both parts have a corner, each its own one, within the resolution
// of the round wall.
TEST_F(PinsInTheirHoles, TouchAnEdge) {
  constexpr double kHeight = 10, kRadius = 4;
  VyrBody* const whole = Keep(MakeFreeShells(MakeBox(*factory_, {-10, -8, 0}, 30, 16, kHeight)));
  // A neck from y = -3 to 3 at x = 10 widens to -4 and 4 at x = 15. Those outer edges are where
  // the bore of radius 4 about the x axis just touches.
  VyrBody* const tail =
      MakePrism({{-10, -8}, {10, -8}, {10, -3}, {15, -4}, {15, 4}, {10, 3}, {10, 8}, {-10, 8}}, 0, kHeight);
  // What the tail leaves of the block, as triangles, while the tail itself stays exact. So the two
  // meet along flat walls but have round bores of different kinds.
  VyrBody* const socket = Keep(VyrCreatePolyBody(factory_, &data_, Trim(whole, tail, NEGATIVE_POSITIVE_SIDE),
                                                 VyrTessSettings(0.05, VyrMathInfinite, VyrPIBY4)));
  // The two turns move the seam of the dowel's wall, and with it where this wall begins beside the
  // edges.
  for (const double turn : {0.9, 1.8}) {
    const VyrMathVector x = kY * std::cos(turn) + kZ * std::sin(turn);
    VyrBody* const dowel =
        Keep(MakeFreeShells(MakeCylinder(*factory_, {{0, 0, kHeight / 2}, x, kX ^ x, kX}, kRadius, 18)));
    // Both parts are bored before they are joined, so that the two halves of the bore have to fit
    // at the edge it touches.
    VyrBody* const both = Trim(Trim(tail, dowel, NEGATIVE_POSITIVE_SIDE), Trim(socket, dowel, NEGATIVE_POSITIVE_SIDE),
                               NEGATIVE_NEGATIVE_SIDE);
    EXPECT_EQ(FindFaults(both), "") << turn;
    // The block less a bore of length 18: 4800 - 904.8 = 3895.2. The allowance is mostly for the
    // chords in the socket.
    EXPECT_NEAR(MeasureVolume(both), 30 * 16 * kHeight - 18 * VyrPI * kRadius * kRadius, 1);
  }
}

// A pipe that comes through the wall of a wider one touches it at its bottom: the border of the wall passes there
// twice.
TEST_F(PolyhedralCuts, ABorderMayTouchItselfInAVertex) {
  // The axis runs along y at a height equal to the radius of 3, so the lowest line of the wall
  // lies at z = 0. The pipe below has its lowest line there too, with radius 2 at height 2, and
  // the two cross at (0, 2, 0).
  VyrBody* const wide = Make(
      [](VyrGeoFactory& f) {
        return MakeFreeShells(MakeCylinder(f, VyrMathAxis({0, 0, 3}, kZ, kX, kY), 3, 6));
      },
      false);
  VyrBody* const pipe = Make(
      [](VyrGeoFactory& f) {
        return MakeFreeShells(MakeCylinder(f, VyrMathAxis({-2, 2, 2}, kY, kZ, kX), 2, 4));
      },
      false);
  const std::unique_ptr<VyrHybTrim> unite(
      VyrCreateTopTrimShell(factory_, NewData(), wide, pipe, NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
  unite->Run();
  VyrBody* const exact = Keep(unite->GetResult());
  constexpr double kSag = 0.01;
  VyrBody* const triangles =
      Keep(VyrCreatePolyBody(factory_, &data_, exact, VyrTessSettings(kSag, VyrMathInfinite, VyrPIBY4)));
  EXPECT_NEAR(MeasureVolume(triangles), MeasureVolume(exact), kSag * MeasureArea(exact));
  // A shell that was torn open at the vertex where its border meets itself could still have about
  // the right volume.
  EXPECT_TRUE(triangles->GetDomain(1)->IsClosed());
}

}  // namespace

// Each case is a pair of makers and a function that makes the operator. Both kinds of bodies go
// through the same function, so a difference in the answers comes from the triangles alone.
TEST_F(PolyhedralCuts, GiveTheSameAsExactOnes) {
  // The inner function copies the mode, because it is called from the table long after this one
  // has returned.
  const auto split = [&](VyrHybExtrapolationMode mode) -> Cut {
    return [=, this](VyrBody* a, VyrBody* b) {
      return VyrCreateTopSplitShell(factory_, NewData(), a, b, POSITIVE_POSITIVE_SIDE, mode);
    };
  };
  const auto trim = [&](VyrHybExtrapolationMode mode) -> Cut {
    return [=, this](VyrBody* a, VyrBody* b) {
      return VyrCreateTopTrimShell(factory_, NewData(), a, b, NEGATIVE_NEGATIVE_SIDE, mode);
    };
  };
  // By corners of the first body and of the second one.
  const auto choose = [&](const std::vector<VyrMathPoint>& remove, const std::vector<VyrMathPoint>& keep) -> Cut {
    // The places are given as points, since the vertices themselves differ from run to run. Those
    // of both bodies are searched, and a place that both have gives two cells.
    return [=, this](VyrBody* a, VyrBody* b) {
      const auto find = [&](const std::vector<VyrMathPoint>& places) {
        VyrListPtrVyrCell cells;
        for (const VyrMathPoint& place : places) {
          for (VyrBody* const body : {a, b}) {
            for (VyrVertex* const vertex : CellsOf<VyrVertex>(body)) {
              if (vertex->GetMathPoint().DistanceTo(place) < 1e-6) cells.Append(vertex);
            }
          }
        }
        return cells;
      };
      VyrHybTrim* const op = VyrCreateTopTrimShellWithKeepRemove(factory_, NewData(), a, b, NO_EXTRAPOLATION);
      op->SetSelectedCells(find(remove), find(keep));
      return op;
    };
  };
  // Keeps the piece at (2, 5, 0), which for a sheet cut at x = 4 is the one on the left. The
  // vertex belongs to a body of its own and not to either operand, which is why the mode for
  // laying it down is set.
  const Cut atPoint = [&](VyrBody* a, VyrBody* b) {
    VyrHybSplit* const op = VyrCreateTopSplitShellWithKeepRemove(factory_, NewData(), a, b, NO_EXTRAPOLATION);
    op->SetSelectedCellsByLayDownMode(1);
    op->SetSelectedCells({}, {CellsOf<VyrVertex>(Keep(MakePointBody(*factory_, {2, 5, 0})))[1]});
    return op;
  };
  const Cut wires = [&](VyrBody* a, VyrBody* b) {
    return VyrCreateTopSplitWire(factory_, NewData(), a, b, POSITIVE_POSITIVE_SIDE);
  };
  const Cut trimWires = [&](VyrBody* a, VyrBody* b) {
    return VyrCreateTopTrimWire(factory_, NewData(), a, b, POSITIVE_POSITIVE_SIDE);
  };
  // Does without the second body and makes a plane at z = 10 instead, with a face that gets no
  // border. The roof of the box lies in that plane.
  const Cut above = [&](VyrBody* a, VyrBody*) {
    VyrBody* const plane = Keep(factory_->CreateBody());
    VyrShell* const shell = plane->CreateShell();
    shell->AddCell(plane->CreateFace(factory_->CreatePlane(VyrMathPlane({0, 0, 10}, kX, kY))));
    plane->AddDomain(shell);
    VyrHybSplit* const op =
        VyrCreateTopSplitShell(factory_, NewData(), a, plane, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION);
    op->SetKeepHalfSpaceMode(1);
    return op;
  };
  // The second body is laid down on the first one, the other way round than in the cuts. The point
  // of the case is 5 away, far beyond the tolerance.
  const Cut layDown = [&](VyrBody* a, VyrBody* b) {
    VyrHybProject* const op = VyrCreateTopPoseSur(factory_, NewData(), b, a);
    op->SetTolerance(0.1);
    return op;
  };
  // The wire runs where the wall at x = 4 crosses the sheet, so the line of the cut is handed
  // over.
  const Cut alongWire = [&](VyrBody* a, VyrBody* b) {
    VyrBody* const wire = Keep(MakePolyline(*factory_, {{4, 0, 0}, {4, 10, 0}}));
    return VyrCreateTopTrimShellWithWirePositionning(factory_, NewData(), a, b, wire, POSITIVE_POSITIVE_SIDE);
  };
  // The others only have to do with the first shell of the second body.
  const Cut firstDomain = [&](VyrBody* a, VyrBody* b) {
    VyrHybIntersect* const op = VyrCreateTopIntersect(factory_, NewData(), a, b);
    op->SetSecondDomainToIntersect(b->GetDomain(1));
    return op;
  };
  // The line lies above both layers and would have an image on each. With the faces of the first
  // shell alone one of length 6 is left.
  const Cut coveredFaces = [&](VyrBody* a, VyrBody* b) {
    VyrMathDirection down(0, 0, -1);
    VyrHybProject* const op = VyrCreateTopProject(factory_, NewData(), a, b, &down);
    op->SetCoveredFaces(CellsOf<VyrFace>(b->GetDomain(1)));
    return op;
  };
  // Two sheets, at z = 0 and z = -5, as two domains of one body. The lower one is copied over
  // since the body it was made in is removed again.
  const Maker layers = [](VyrGeoFactory& f) {
    VyrBody *const body = MakeSheet(f, {0, 0, 0}, kX * 10, kY * 10), *const lower =
                                                                         MakeSheet(f, {0, 0, -5}, kX * 10, kY * 10);
    body->AddDomain(CopyShell(body, lower->GetDomain(1)));
    f.Remove(lower);
    return body;
  };
  const Maker box = Box({0, 0, 0}, 10), line = Line({{0, 0, 0}, {10, 0, 0}}),
              sheet = Sheet({0, 0, 0}, kX * 10, kY * 10);
  // The last number is how many of the bodies are cut: both for a trim, the first for a split, and
  // none where an operator makes something new.
  const struct {
    const char* name;
    Maker first, second;
    Cut cut;
    int nbCut = 2;
  } cases[] = {
      {"a sheet by a box that stands on it", sheet, Box({3, 3, 0}, 4), split(TANGENT_DIRECTION), 1},
      {"a sheet by a short wall", sheet, Sheet({4, 2, -4}, kY * 5, kZ * 8), split(NO_EXTRAPOLATION), 1},
      {"the same carried on", sheet, Sheet({4, 2, -4}, kY * 5, kZ * 8), split(TANGENT_DIRECTION), 1},
      {"boxes in one line", box, Box({5, 0, 0}, 10), trim(TANGENT_DIRECTION)},
      {"boxes apart", box, Box({50, 0, 0}, 10), trim(NO_EXTRAPOLATION)},
      {"boxes that touch at a corner", box, Box({10, 10, 10}, 10), trim(NO_EXTRAPOLATION)},
      {"boxes that touch along an edge", box, Box({10, 10, 0}, 10), trim(NO_EXTRAPOLATION)},
      {"a sheet and a short wall, both cut", sheet, Sheet({4, 2, -4}, kY * 5, kZ * 8), trim(NO_EXTRAPOLATION)},
      {"a sheet and a wall apart", sheet, Sheet({40, 2, -4}, kY * 5, kZ * 8), split(TANGENT_DIRECTION), 1},
      {"a sheet by a short line", sheet, Line({{4, 2, 0}, {4, 8, 0}}), split(NO_EXTRAPOLATION), 1},
      {"lines apart", line, Line({{4, -5, 3}, {4, 5, 3}}), wires, 1},
      {"lines apart, both cut", line, Line({{4, -5, 3}, {4, 5, 3}}), trimWires},
      {"a corner of one box kept", box, Box({5, 5, 5}, 10), choose({}, {{0, 0, 0}})},
      {"the ends of a line of boxes removed", box, Box({5, 0, 0}, 10), choose({{0, 0, 0}, {15, 0, 0}}, {})},
      {"a box below a plane on its roof", box, sheet, above, 1},
      {"a point laid down from afar", sheet, Point({2, 2, 5}), layDown, 0},
      {"a piece kept at a point", sheet, Sheet({4, -5, -5}, kY * 20, kZ * 10), atPoint, 1},
      {"a sheet and a wall, cut along a given wire", sheet, Sheet({4, 0, -5}, kY * 10, kZ * 10), alongWire},
      {"a wall and one of two layers", Sheet({4, 0, -8}, kY * 10, kZ * 16), layers, firstDomain, 0},
      {"a line projected on one of two layers", Line({{4, 2, 9}, {4, 8, 9}}), layers, coveredFaces, 0},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    std::string answers[2];
    for (const bool isPolyhedral : {false, true}) {
      // The flag serves as the index too: 0 holds the answer for exact bodies, 1 that for
      // triangles. Both bodies are made anew each time.
      answers[isPolyhedral] = Try(it.cut, {Make(it.first, isPolyhedral), Make(it.second, isPolyhedral)}, it.nbCut);
    }
    EXPECT_EQ(answers[0], answers[1]);
  }
}
