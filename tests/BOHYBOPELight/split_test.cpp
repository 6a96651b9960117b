/*
 * Cuts shells and wires with shells, planes and wires, and compares the area or length of what
 * stays with values worked out by hand. A case builds its bodies in the factory, sets options on
 * an operator, runs it once and measures the result. Side -1 asks for the part towards which the
 * normal of the cutter points, or left of a cutting wire, and side 1 for the other part. Most
 * expected values come in pairs that add up to the whole input, so a piece that is lost or counted
 * twice shows at once. Other cases look at error keys, at the bodies that a diagnosis shows, and
 * at the journal that links cells of the result to cells of the input.
 */
#include "BodyMeasures.h"
#include "CutTest.h"
#include "HybridFactories.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrAs.h"
#include "VyrCellsOf.h"
#include "VyrCreatePolyBody.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrHybAssemble.h"
#include "VyrHybIntersect.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrIntersectionCurve.h"
#include "VyrKroDiagnosis.h"
#include "VyrNurbsSurface.h"
#include "VyrOperatorRecord.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrTessSettings.h"
#include "VyrTopologicalOperator.h"
#include "VyrTorus.h"

namespace {

// Adds to the base fixture a shell split that has not run yet, so that a test can still set
// options on it, and a way to open a closed body.
class Splits : public CutTest {
protected:
  using Front = std::unique_ptr<VyrHybSplit>;

  // The caller owns the operator and must set its options before the run, since a setter throws
  // afterwards. Side is -1 or 1, which SelectionOf turns into the selection mode.
  Front MakeShellSplit(VyrBody* shell, VyrBody* splitting, int side, VyrHybExtrapolationMode mode = NO_EXTRAPOLATION) {
    return Front(VyrCreateTopSplitShell(factory_, NewData(), shell, splitting, SelectionOf(side), mode));
  }
  // The shell of a body without the face there.
  VyrBody* LeaveOut(VyrBody* body, const VyrMathPoint& place) {
    // The face is found by a point on it and later compared by address, so the place should lie
    // inside one face and not on an edge, where several meet.
    const VyrFace* const gone = CellAt<VyrFace>(body, place);
    VyrBody* const open = Keep(factory_->CreateBody());
    // The new shell holds the very faces of the first domain, not copies of them. Both bodies
    // therefore share cells, and the given one must live as long as the open one.
    VyrShell* const shell = open->CreateShell();
    for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
      short sense = 1;
      // Each face keeps the sense that it has in the old shell. Without that the open shell could
      // mix orientations, and the tests could no longer tell its sides apart.
      body->GetDomain(1)->GetPosition(face, &sense);
      if (face != gone) shell->AddCell(face, sense);
    }
    open->AddDomain(shell);
    return open;
  }
};

// Areas on the side to which the normal of the second body points, and on the other one.
struct SidesOfShell {
  // Goes into the trace together with the side, so that a failure in the loop names its case.
  const char* name;
  // Makers instead of bodies, so that each side of a case is cut from freshly built input that no
  // earlier run has touched.
  Maker first, second;
  // The first value is compared with the result for side -1, the second with that for side 1. In
  // the shell table a zero means that there must be no result body at all, not an empty one.
  double positive, negative;
};

}  // namespace

// In each row both areas add up to the surface of the first body. A closed cutter such as a box or
// a cylinder keeps for side -1 what lies inside it: the shifted box holds one corner of the other,
// with three squares of 25, which makes 75 against 525.
TEST_F(Splits, KeepTheSideOfAShell) {
  const Maker box = Box({0, 0, 0}, 10), shifted = Box({5, 5, 5}, 10);
  const Maker up = Cylinder(AxisAt({5, 5, -5}, kX, kY), 3, 20), across = Cylinder(AxisAt({-5, 5, 5}, kY, kZ), 3, 20);
  const Maker sphere = Shells([](VyrGeoFactory& f) { return MakeSphere(f, kAxis, 5); });
  const Maker cone = Shells([](VyrGeoFactory& f) { return MakeCone(f, kAxis, 6, 12); });
  const Maker torus = Shells([](VyrGeoFactory& f) { return MakeTorus(f, kAxis, 8, 2); });
  // One spline with a crease at each corner, also where it closes.
  const auto tube = [](int count) {
    // The poles are the four corners of a 20 by 10 rectangle at z -15 and 15, with the first
    // corner repeated to close the tube. The knots 0, 20, 30, 50, 60 are the lengths along the
    // outline, so with degree 1 each corner falls on a knot and makes a crease.
    return [count](VyrGeoFactory& f) {
      std::vector<VyrMathPoint> poles;
      for (const double z : {-15, 15}) {
        for (const auto& [x, y] : {std::pair{-10, -5}, {10, -5}, {10, 5}, {-10, 5}, {-10, -5}})
          poles.emplace_back(x, y, z);
      }
      return MakeSurfaceBody(
          f, f.CreateNurbsSurface(1, {0, 20, 30, 50, 60}, {2, 1, 1, 1, 2}, 1, {0, 30}, {2, 2}, poles), count);
    };
  };
  // This plane has the height 1 - 0.1x - 0.05y. The outline of the tube is symmetric about the
  // axis, so the mean height of the cut is 1, and with an outline of 60 there are 60 * 14 = 840
  // above it and 60 * 16 = 960 below.
  const Maker slope = [](VyrGeoFactory& f) { return MakeSheet(f, {-20, -20, 4}, {40, 0, -4}, {0, 40, -2}); };
  // The slant height of the cone with radius 6 and height 12, from 36 + 144. At z = 4 the radius
  // is 4 and two thirds of the slant are left above, which gives 4 * slant * 2 / 3 times pi.
  const double slant = std::sqrt(180);
  // Some areas by hand: a cylinder of radius 3 has 8 * 9 = 72 of its wall inside an equal one that
  // crosses it at a right angle. A sphere of radius 5 cut at 3 from its centre loses a cap of
  // height 2, with 2 * pi * 5 * 2 = 20 pi. Two such spheres 6 apart meet in that same circle.
  const SidesOfShell cases[] = {
      {"creased tube", tube(1), slope, 840, 960},
      {"creased tube in halves", tube(2), slope, 840, 960},
      {"creased tube in thirds", tube(3), slope, 840, 960},
      {"box by a box", box, shifted, 75, 525},
      {"box by a cylinder", box, up, 18 * kPi, 600 - 18 * kPi},
      {"cylinder by a box", up, box, 60 * kPi, 78 * kPi},
      {"crossing cylinders", up, across, 72, 138 * kPi - 72},
      {"box by a plane", box, Level(4), 340, 260},
      {"sphere by a plane", sphere, Level(3), 20 * kPi, 80 * kPi},
      {"sphere through its poles", sphere, Wall(0), 50 * kPi, 50 * kPi},
      {"sphere by a sphere", sphere, Shells([](VyrGeoFactory& f) {
         return MakeSphere(f, AxisAt({0, 6, 0}, kX, kY), 5);
       }),
       20 * kPi, 80 * kPi},
      {"cone by a plane", cone, Level(4), kPi * 4 * slant * 2 / 3, kPi * (36 + 10 * slant / 3)},
      {"torus by its equator", torus, Level(0), 32 * kPi * kPi, 32 * kPi * kPi},
      {"cylinder that touches a plane", up, Wall(8), 0, 138 * kPi},
  };
  // Both bodies are built anew for each side, so that the second run doesn't depend on what the
  // first one did.
  for (const SidesOfShell& it : cases) {
    for (const int side : {-1, 1}) {
      SCOPED_TRACE(std::string(it.name) + (side < 0 ? ", positive side" : ", negative side"));
      VyrBody *const first = Keep(it.first(*factory_)), *const second = Keep(it.second(*factory_));
      const VyrBody* const result = SplitShell(first, second, side);
      const double area = side < 0 ? it.positive : it.negative;
      // Stops here on a mismatch, so that a missing part is not taken for an area of zero by the
      // next line. The cylinder that only touches a plane must give null on one side and its full
      // 138 pi on the other.
      ASSERT_EQ(result != nullptr, area > 0);
      EXPECT_NEAR(result ? MeasureArea(result) : 0, area, 1e-3);
    }
  }
}

// Left depends on the direction of the wire and on the normal of the shell. On the box a ring that
// runs counterclockwise seen from above has its lower part on the left: at height 4 that is the
// bottom and four strips, 100 + 160 = 260.
TEST_F(Splits, KeepTheSideOfAWire) {
  const Maker box = Box({0, 0, 0}, 10);
  const Maker sheet = [](VyrGeoFactory& f) { return MakeSheet(f, VyrMathO, {10, 0, 0}, {0, 10, 0}); };
  const auto wire = [](const std::vector<VyrMathPoint>& points, bool isClosed = false) {
    return [=](VyrGeoFactory& f) { return MakePolyline(f, points, isClosed); };
  };
  // At height 4 the ring crosses the four side faces, while at height 10 it coincides with edges
  // of the box. There nothing is divided, and the top face of 100 is simply parted from the other
  // 500.
  const auto ring = [&](double z) { return wire({{0, 0, z}, {10, 0, z}, {10, 10, z}, {0, 10, z}}, true); };
  // Left of the wire, seen against the normal of the shell, and right of it.
  const SidesOfShell cases[] = {
      {"across a sheet", sheet, wire({{4, 0, 0}, {4, 10, 0}}), 40, 60},
      {"through corners", sheet, wire({{0, 0, 0}, {10, 10, 0}}), 50, 50},
      {"from an edge round a corner", sheet, wire({{0, 0, 0}, {4, 0, 0}, {4, 10, 0}}), 40, 60},
      {"round a box", box, ring(4), 260, 340},
      {"along the edges of a box", box, ring(10), 500, 100}};
  for (const SidesOfShell& it : cases) {
    for (const int side : {-1, 1}) {
      SCOPED_TRACE(std::string(it.name) + (side < 0 ? ", left" : ", right"));
      VyrBody *const first = Keep(it.first(*factory_)), *const second = Keep(it.second(*factory_));
      const VyrBody* const result = SplitShell(first, second, side);
      // Unlike in the table for shells, a wire leaves something on both sides in all of these
      // cases, so null is a failure here.
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureArea(result), side < 0 ? it.positive : it.negative, 1e-3);
    }
  }
}

// They stand beside each other, or one in the other as for a counterbore.
TEST_F(Splits, ByPinsThatOverlapCutByAll) {
  // The sheet measures 40 by 40, hence 1600 in all, and the line runs along its middle with length
  // 40. Both are cut by the same pins, so area and length test one arrangement in two ways.
  VyrBody* const sheet = Keep(Level(0)(*factory_));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{-20, 0, 0}, {20, 0, 0}}));
  // The pins act as their union. Two circles of radius 5 whose centres are 6 apart overlap in a
  // lens of 50 * acos(0.6) - 24, which is counted once. On the line they reach from -5 to 11,
  // which makes 16. In the other rows the large pin contains the small ones, so only its 25 pi and
  // 10 count.
  const struct {
    std::vector<std::pair<double, double>> pins;  // places and radii
    double area, length;
  } rows[] = {{{{0, 5}, {6, 5}}, 50 * kPi - 50 * std::acos(0.6) + 24, 16},
              {{{0, 5}, {0, 3}}, 25 * kPi, 10},
              {{{0, 5}, {-2, 1}, {2, 1}}, 25 * kPi, 10}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.length);
    VyrBody* const pins = Keep(factory_->CreateBody());
    for (const auto& [x, radius] : row.pins) {
      // Each pin starts 0.1 lower than the one before, at -5, -5.1 and -5.2. With the common
      // height of 9 both end faces are then in planes of their own, while the sheet at 0 still
      // crosses all of them.
      const double foot = -5 - 0.1 * pins->GetNbDomains();
      pins->AddDomain(Keep(Cylinder(AxisAt({x, 0, foot}, kX, kY), radius, 9)(*factory_))->GetDomain(1), 3);
    }
    EXPECT_NEAR(MeasureArea(SplitShell(sheet, pins, -1)), row.area, 1e-6);
    EXPECT_NEAR(MeasureArea(SplitShell(sheet, pins, 1)), 1600 - row.area, 1e-6);
    EXPECT_NEAR(MeasureLength(SplitWire(line, pins, -1)), row.length, 1e-6);
    EXPECT_NEAR(MeasureLength(SplitWire(line, pins, 1)), 40 - row.length, 1e-6);
  }
}

// Round a piece there may be other shells than those at its border.
TEST_F(Splits, ByARingInAPinCutByThePin) {
  // The tool has a pin of radius 12 and a ring that lies wholly inside it, between the radii 6 and
  // 8. The ring must change nothing, so the part inside is the full disc of 144 pi.
  VyrBody* const sheet = Keep(Level(0)(*factory_));
  VyrBody* const loop =
      Keep(MakePolyline(*factory_, {{-18, -0.5, 0}, {18, -0.5, 0}, {18, 0.5, 0}, {-18, 0.5, 0}}, true));
  VyrBody* const tool = Keep(Cylinder(AxisAt({0, 0, -5}, kX, kY), 12, 9)(*factory_));
  tool->AddDomain(Keep(MakeFreeShells(MakeTorus(*factory_, kAxis, 7, 1)))->GetDomain(1), 3);
  EXPECT_NEAR(MeasureArea(SplitShell(sheet, tool, -1)), 144 * kPi, 1e-6);
  EXPECT_NEAR(MeasureArea(SplitShell(sheet, tool, 1)), 1600 - 144 * kPi, 1e-6);
  // The long sides of the loop run at 0.5 from the axis, where half a chord of the pin is the root
  // of 144 - 0.25. Two chords make four such halves. The loop has a length of 36 + 36 + 1 + 1 =
  // 74.
  EXPECT_NEAR(MeasureLength(SplitWire(loop, tool, -1)), 4 * std::sqrt(143.75), 1e-6);
  EXPECT_NEAR(MeasureLength(SplitWire(loop, tool, 1)), 74 - 4 * std::sqrt(143.75), 1e-6);
}

// The hollow of one ends inside the wall of the other.
TEST_F(Splits, ByHollowSlotsThatCrossCutByBoth) {
  VyrBody* const sheet = Keep(Level(0)(*factory_));
  VyrBody* const loop =
      Keep(MakePolyline(*factory_, {{-18, -0.5, 0}, {18, -0.5, 0}, {18, 0.5, 0}, {-18, 0.5, 0}}, true));
  VyrBody* const tool = Keep(factory_->CreateBody());
  const struct {
    double x, y, size;
    int sense;
  } blocks[] = {{-12, 6, 16, 1}, {-10, 4, 12, -1}, {0, 2, 8, 1}, {1, 1, 2, -1}};
  // Each block reaches from -size to 0.9 * size in height, so the sheet at 0 crosses all four and
  // no two end faces share a plane. Seen from above, the first wall covers 16 * 12 - 12 * 8 = 96
  // and the second one 8 * 4 - 2 * 2 = 28.
  for (const auto& [x, y, size, sense] : blocks) {
    VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {x, -y, -size}, size, 2 * y, 1.9 * size)));
    VyrShell* const shell = tool->CreateShell();
    for (const VyrUse& use : block->GetDomain(1)->GetUses()) {
      // A sense of -1 turns each face of the inner block round, so that its shell bounds a hollow
      // instead of a solid. The sense of each use has to be multiplied in, or faces that the block
      // itself holds reversed would come out wrong.
      shell->AddCell(static_cast<VyrCell*>(use.held), sense * use.sense);
    }
    tool->AddDomain(shell, 3);
  }
  // The walls share 6: the strip of 2 by 4 where they cross, less the 1 by 2 that the second
  // hollow takes from it. So 96 + 28 - 6 = 118.
  EXPECT_NEAR(MeasureArea(SplitShell(sheet, tool, -1)), 118, 1e-6);
  EXPECT_NEAR(MeasureArea(SplitShell(sheet, tool, 1)), 1600 - 118, 1e-6);
  // Each long side of the loop is in a wall from -12 to -10, from 0 to 1 and from 2 to 8. That is
  // 9, and 18 for both.
  EXPECT_NEAR(MeasureLength(SplitWire(loop, tool, -1)), 18, 1e-6);
  EXPECT_NEAR(MeasureLength(SplitWire(loop, tool, 1)), 74 - 18, 1e-6);
}

// The wire ends inside the shell on both sides. On four faces it starts on an inner edge.
TEST_F(Splits, ProlongAWireOnFlatFaces) {
  // The shell measures 10 by 10 for either count. With two cells a side the inner edges are at 5,
  // just where the wire starts.
  for (const int count : {1, 2}) {
    for (const int side : {-1, 1}) {
      SCOPED_TRACE(std::to_string(count * count) + (side < 0 ? " faces, left" : " faces, right"));
      VyrBody* const shell = Keep(MakeGridShell(*factory_, count, 10.0 / count));
      VyrBody* const wire = Keep(MakePolyline(*factory_, {{5, 3, 0}, {7, 3, 0}}));
      // The wire only reaches from 5 to 7 at the height 3, so without TANGENT_DIRECTION it would
      // not part the shell. Prolonged straight on both sides it leaves 10 * 7 = 70 on its left and
      // 10 * 3 = 30 on its right.
      const VyrBody* const result = Run(*MakeShellSplit(shell, wire, side, TANGENT_DIRECTION), {shell, wire});
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureArea(result), side < 0 ? 70 : 30, 1e-6);
    }
  }
}

// The wire passes the common corner of the triangles by less than the resolution, and may run along an edge as near.
TEST_F(Splits, PartTrianglesBesideTheirCorner) {
  // Each row gives the directions of the edges from the common corner, the direction of the wire,
  // and its distance from that corner. In the first row edge and wire both point to 8 degrees, so
  // the wire stays 0.0008 beside that edge for its full length.
  const struct {
    std::vector<double> corners;  // in degrees
    double way, beside;
  } cases[] = {{{8, 98, 159, 186, 266, 339}, 8, 0.0008},
               {{30, 123, 180, 289}, 357, 0.0006},
               {{38, 91, 182, 239, 310}, 356, 0.0009},
               {{12, 98, 160, 220, 304}, 329, 0.0008}};
  const auto turn = [](double degrees) {
    return VyrMathVector(std::cos(degrees * kPi / 180), std::sin(degrees * kPi / 180), 0);
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.way);
    PatchBody triangles(*factory_);
    for (std::size_t i = 0; i < it.corners.size(); ++i) {
      // The index wraps round, so the last triangle ends at the first corner and the fan closes
      // about the origin.
      const VyrMathVector x = turn(it.corners[i]), next = turn(it.corners[(i + 1) % it.corners.size()]);
      // The first axis follows one edge of the triangle, and kZ ^ x keeps all normals equal to kZ.
      // Each triangle thus has its own parameters, and points on a shared edge have to be matched
      // in space.
      VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({}, x, kZ ^ x));
      std::vector<VyrSurParam> corners(3);
      plane->GetParam(VyrMathPoint(), corners[0]);
      plane->GetParam(VyrMathPoint() + x * 10, corners[1]);
      plane->GetParam(VyrMathPoint() + next * 10, corners[2]);
      triangles.AddFace(plane, {triangles.MakePolygon(plane, corners)});
    }
    VyrBody* const shell = Keep(triangles.MakeShell());
    // The wire is moved sideways, at a right angle to its way, and then reaches 20 to both sides.
    // That is twice the length of the edges, so it leaves the fan at both ends.
    const VyrMathPoint middle = VyrMathPoint() + turn(it.way + 90) * it.beside;
    VyrBody* const wire = LayOn(shell, {middle - turn(it.way) * 20, middle + turn(it.way) * 20});
    CheckParts(shell, wire, MeasureArea(shell), 0.02);
  }
}

// Each row must end in its error, and where the length is not zero the diagnosis has to show the
// wire that it means. The keys are compared as text, so renaming one breaks these tests.
TEST_F(Splits, TellWhyTheyCannotCut) {
  const Maker sheet = [](VyrGeoFactory& f) { return MakeSheet(f, VyrMathO, {10, 0, 0}, {0, 10, 0}); };
  const auto wire = [](const std::vector<VyrMathPoint>& points) {
    return [=](VyrGeoFactory& f) { return MakePolyline(f, points); };
  };
  constexpr char kMisses[] = "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550";
  constexpr char kNothing[] = "TopOpIntHybOpInvalidSplitTrimInput_ERR_7560";
  constexpr char kCrossing[] = "TopOpInSplitShellByMultiWires_ERR_6250";
  // Adds a second line at y = 5 to the one at x = 4. They are separate domains that cross in (4,
  // 5) without a common vertex there.
  const Maker cross = [&](VyrGeoFactory& f) {
    VyrBody* const lines = wire({{4, 0, 0}, {4, 10, 0}})(f);
    lines->AddDomain(Keep(wire({{0, 5, 0}, {10, 5, 0}})(f))->GetDomain(1));
    return lines;
  };
  constexpr char kTooShort[] = "TopOpInHybOpInvalidPosition_ERR_6605";
  // The same plane above the sheet gives two different errors: one without extrapolation and
  // another one when the cutter may be extended. The ball has its centre 2 above the sheet and the
  // radius 2, so the single point that they share counts as a miss.
  const struct {
    const char* name;
    Maker splitting;
    VyrHybExtrapolationMode mode;
    const char* error;
    double shown;  // length of the wire that shows the place
  } cases[] = {{"a shell that misses", Level(3), NO_EXTRAPOLATION, kMisses, 0},
               {"a shell that misses, to be extended", Level(3), TANGENT_DIRECTION, kNothing, 0},
               {"a wire that misses", wire({{4, 0, 3}, {4, 10, 3}}), NO_EXTRAPOLATION, kMisses, 0},
               {"a wire that ends inside", wire({{4, 0, 0}, {4, 7, 0}}), NO_EXTRAPOLATION, kTooShort, 7},
               {"a ball that touches in a point", Shells([](VyrGeoFactory& f) {
                  return MakeSphere(f, AxisAt({5, 5, 2}, kX, kY), 2);
                }),
                NO_EXTRAPOLATION, kMisses, 0},
               {"wires that cross each other", cross, NO_EXTRAPOLATION, kCrossing, 0}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody *const first = Keep(sheet(*factory_)), *const second = Keep(it.splitting(*factory_));
    // Side 1 is enough here, as the input is refused whichever part is asked for. Where the
    // diagnosis shows no body, the expected length is zero.
    const VyrBody* const shown = RunToError(*MakeShellSplit(first, second, 1, it.mode), it.error);
    EXPECT_NEAR(shown ? MeasureLength(shown) : 0, it.shown, 1e-6);
  }
}

// The section with a short wall ends inside the sheet, so that both its sides are the whole of it. A warning shows
// that: the sheet, or the section of polyhedral bodies.
TEST_F(Splits, KeepAShellThatTheyDoNotPart) {
  // The wall meets the sheet from y = 2 to y = 7 at x = 4, a section of length 5 that reaches no
  // border. Either side must therefore return all 100, and the warning tells the caller that
  // nothing was parted.
  for (const bool isPolyhedral : {false, true}) {
    for (const int side : {1, -1}) {
      VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
      VyrBody* const wall = Keep(MakeSheet(*factory_, {4, 2, -5}, {0, 5, 0}, {0, 0, 10}));
      if (isPolyhedral) sheet->MarkPolyhedral(), wall->MarkPolyhedral();
      const Front op = MakeShellSplit(sheet, wall, side);
      op->SetWarningMode(701);
      EXPECT_NEAR(MeasureArea(Run(*op, {sheet, wall})), 100, 1e-6);
      // The operator hands the warning over, and the test owns it from here on.
      const std::unique_ptr<VyrError> warning(op->GetWarning());
      ASSERT_TRUE(warning);
      const VyrBody* const shown = GetShownBody(*warning);
      // What is shown depends on the kind of body: for exact ones the whole sheet, measured as
      // 100, and for polyhedral ones the section, measured as a length of 5.
      EXPECT_NEAR(isPolyhedral ? MeasureLength(shown) : MeasureArea(shown), isPolyhedral ? 5 : 100, 1e-6);
    }
  }
}

// Each wall goes on by itself, which leads it across the other one, or along it.
TEST_F(Splits, RefuseWallsThatStopEachOther) {
  // The first wall meets the sheet at x = 5 from y = 2 to 8. The second one either starts at x =
  // 10 and, prolonged, runs back across that line, or lies on the same line from 8.5 to 9.5, so
  // that each wall prolonged runs into the other.
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {20, 0, 0}, {0, 10, 0}));
  for (const auto& [corner, way] :
       {std::pair(VyrMathPoint(10, 5, -5), VyrMathVector(5, 0, 0)), {{5, 8.5, -5}, {0, 1, 0}}}) {
    VyrBody* const walls = Keep(MakeSheet(*factory_, {5, 2, -5}, {0, 6, 0}, {0, 0, 10}));
    walls->AddDomain(Keep(MakeSheet(*factory_, corner, way, {0, 0, 10}))->GetDomain(1));
    const Front op(VyrCreateTopNewSplitShell(factory_, NewData(), sheet, walls, POSITIVE_POSITIVE_SIDE,
                                             TANGENT_DIRECTION, 0.001, 1));
    // The diagnosis must show both sections as they were before they were prolonged: 6 for the
    // first and the length of the second, so 11 in the one case and 7 in the other.
    EXPECT_NEAR(MeasureLength(RunToError(*op, "TopOpInHybOpInvalidPosition_ERR_6605")), 6 + way.Norm(), 1e-6);
  }
}

// A host may save its model before anything else runs.
TEST_F(Splits, LeaveNothingWhenWhatTheyGaveIsRemoved) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrBody *const wall = Keep(Wall(5)(*factory_)), *const crossing = Keep(Wall(5)(*factory_));
  // Gives the cutter a second wall at y = 5 that crosses the first one in the middle of the sheet,
  // which is refused as crossing wires.
  crossing->AddDomain(Keep(MakeSheet(*factory_, {-5, 5, -5}, {20, 0, 0}, {0, 0, 20}))->GetDomain(1));
  VyrBody* const shortLine = Keep(MakePolyline(*factory_, {{4, 0, 0}, {4, 7, 0}}));
  // Walks through all that the factory holds. The count is taken after the inputs are made, so
  // that any later difference comes from the operators.
  const auto count = [&] {
    int number = 0;
    for (const VyrGeometry* it = nullptr; (it = factory_->Next(it));) ++number;
    return number;
  };
  const int before = count();
  // Takes over the operator and runs it. Whatever the caller would receive, be it the result or
  // the bodies in the diagnoses of an error, is collected here and not handed to Keep, because it
  // has to be removed before the count.
  const auto expectNothingOf = [&](VyrHybOperatorImp* made, const std::string& error) {
    std::unique_ptr<VyrHybOperatorImp> op(made);
    VyrListPtrVyrBody given;
    std::string key;
    try {
      op->Run();
      given.Append(op->GetResult());
    } catch (const VyrError& thrown) {
      key = thrown.GetMsgId();
      VyrListPtr<VyrKroDiagnosis> diagnoses;
      thrown.GetDiagnosisList(diagnoses, 1);
      for (const VyrKroDiagnosis* const diagnosis : diagnoses) diagnosis->GetBodiesMade(given);
    }
    // The operator goes first, so that what it still holds itself is released. Then the bodies
    // given out are removed, and only after both steps must the number be the old one.
    op.reset();
    for (VyrBody* const body : given) factory_->Remove(body);
    EXPECT_EQ(key, error);
    EXPECT_EQ(count(), before) << error;
  };
  expectNothingOf(MakeShellSplit(sheet, wall, 1).release(), "");
  expectNothingOf(MakeShellSplit(sheet, crossing, 1).release(), "TopOpInSplitShellByMultiWires_ERR_6250");
  expectNothingOf(MakeShellSplit(sheet, shortLine, 1).release(), "TopOpInHybOpInvalidPosition_ERR_6605");
  // Trimming is checked as well, with and without extrapolation, since it makes further geometry
  // on its way to the result.
  for (const VyrHybExtrapolationMode mode : {NO_EXTRAPOLATION, TANGENT_DIRECTION}) {
    expectNothingOf(VyrCreateTopTrimShell(factory_, NewData(), sheet, wall, POSITIVE_POSITIVE_SIDE, mode), "");
  }
}

// A ring round a box, drawn or laid down there, does not lie on the sheet that cuts.
TEST_F(Splits, RefuseWiresThatTellNoSide) {
  // The sheet at height 4 reaches beyond the box on all sides, and the ring runs exactly along
  // their section. The place alone is thus right in both cases, yet a ring that is not tied to the
  // sheet gives no side.
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-5, -5, 4}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const drawn = Keep(MakePolyline(*factory_, {{0, 0, 4}, {10, 0, 4}, {10, 10, 4}, {0, 10, 4}}, true));
  // The projection must run first, because its result is the wire for the second operator. Laid
  // down on the box, the ring gives another error than the drawn one, and the diagnosis shows its
  // full length of 40.
  const std::unique_ptr<VyrHybProject> lay(VyrCreateTopPoseSur(factory_, NewData(), drawn, box));
  lay->Run();
  VyrBody* const laid = Keep(lay->GetResult());
  const Front alongLaid(VyrCreateTopSplit(factory_, NewData(), box, 1, sheet, laid));
  EXPECT_NEAR(MeasureLength(RunToError(*alongLaid, "TopOpInHybOpInvalidPosition_ERR_6605")), 40, 1e-6);
  const Front alongDrawn(VyrCreateTopSplit(factory_, NewData(), box, 1, sheet, drawn));
  EXPECT_EQ(GetErrorOf([&] { alongDrawn->Run(); }), "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550");
}

// The line is 0.03 above the sheet, which the tolerance of 0.1 allows. It runs at x = 4 in the
// direction of y, so side 1 keeps what is right of it: 6 * 6 = 36.
TEST_F(Splits, ReachLinesWithinTheirTolerance) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 6, 0}));
  VyrBody* const above = Keep(MakePolyline(*factory_, {{4, 0, 0.03}, {4, 6, 0.03}}));
  const Front op = MakeShellSplit(sheet, above, 1);
  op->SetTolerance(0.1);
  const VyrBody* const result = Run(*op, {sheet, above});
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureArea(result), 36, 1e-6);
}

// Lines at x = 2 and x = 7 part the sheet into strips of 20, 50 and 30. Keeping names the strips
// that stay and removing those that go, so removing the left one leaves 50 + 30 = 80. Where both
// are given, the middle strip goes too.
TEST_F(Splits, KeepChosenPieces) {
  const VyrMathPoint left{0, 5, 0}, right{10, 5, 0}, inner{5, 5, 0}, cut{5, 0, 0};
  const struct {
    const char* name;
    std::vector<VyrMathPoint> remove, keep;
    double area;
    bool byLayDown = false;
  } cases[] = {{"one kept", {}, {left}, 20},
               {"one removed", {left}, {}, 80},
               {"one kept, one removed", {right}, {left}, 20},
               {"the inner one, by a point on it", {}, {inner}, 50, true},
               {"by an edge that has become three", {}, {cut}, 0}};
  // The two lines run in opposite directions. The choice of pieces must not depend on that, as it
  // is made by cells and not by sides.
  VyrBody* const lines = Keep(MakePolyline(*factory_, {{2, 0, 0}, {2, 10, 0}}));
  lines->AddDomain(Keep(MakePolyline(*factory_, {{7, 10, 0}, {7, 0, 0}}))->GetDomain(1));
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
    const auto choose = [&](const std::vector<VyrMathPoint>& places) {
      VyrListPtrVyrCell cells;
      for (const VyrMathPoint& place : places) {
        // When laid down, the choice is a vertex of a body of its own that merely lies on the
        // piece. Otherwise it must be an edge of the sheet itself, found by a point on it.
        if (it.byLayDown) {
          cells.Append(CellsOf<VyrVertex>(Keep(MakePointBody(*factory_, place))));
        } else {
          cells.Append(CellAt<VyrEdge>(sheet, place));
        }
      }
      return cells;
    };
    const Front op(VyrCreateTopSplitShellWithKeepRemove(factory_, NewData(), sheet, lines));
    op->SetSelectedCellsByLayDownMode(it.byLayDown);
    op->SetSelectedCells(choose(it.remove), choose(it.keep));
    // Zero marks the case that fails: the lower edge is cut at 2 and 7, so its three parts belong
    // to three strips. The diagnosis shows the edge with its whole length of 10.
    if (it.area == 0) {
      EXPECT_NEAR(MeasureLength(RunToError(*op, "TopOpInHybOpInvalidKeepRemoveAmbiguous_ERR_6608")), 10, 1e-6);
      continue;
    }
    const VyrBody* const result = Run(*op, {sheet, lines});
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureArea(result), it.area, 1e-6);
    for (const VyrMathPoint& place : {left, right}) {
      VyrListPtrVyrGeometry lasts;
      journal_->FindLasts(CellAt<VyrEdge>(sheet, place), lasts);
      const bool isLeft = place.GetX() == 0;
      // Neither line touches the left or the right edge. Each must therefore lead to one edge if
      // its strip stays and to none if it goes: only the right one for 80, only the left one for
      // 20, and neither for the inner strip.
      const bool stays = it.area == 80 ? !isLeft : it.area == 20 && isLeft;
      ASSERT_EQ(lasts.Size(), stays);
      // Lists count from 1. The first condition keeps the access away from an empty list.
      EXPECT_TRUE(!stays || static_cast<VyrCell*>(lasts[1])->IsIn(result));
    }
  }
}

// The corner stands for both halves. Older models keep one of them and tell the other.
TEST_F(Splits, TakeNoCornerOnTheCutForAPiece) {
  // The wall runs along the diagonal of the sheet and so through the chosen corner, which then
  // belongs to both triangles of 50.
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const wall = Keep(MakeSheet(*factory_, {-5, -5, -5}, {20, 20, 0}, {0, 0, 10}));
  for (const short level : {VyrNewestKroLevel, short{7990}}) {
    SCOPED_TRACE(level);
    // The level has to be set before the operator is made. For the newest one the choice is an
    // error, while for 7990 the run succeeds and a warning shows the other triangle.
    level_->SetLevel(level);
    const Front op(VyrCreateTopSplitShellWithKeepRemove(factory_, NewData(), sheet, wall));
    op->SetWarningMode(VyrKroWarningOn);
    op->SetSelectedCells({}, {CellAt<VyrVertex>(sheet, VyrMathO)});
    if (level == VyrNewestKroLevel) {
      RunToError(*op, "TopOpInHybOpInvalidKeepRemoveInput_ERR_6606");
      continue;
    }
    EXPECT_NEAR(MeasureArea(Run(*op, {sheet, wall})), 50, 1e-6);
    const std::unique_ptr<VyrTopOpInError> warning(op->GetWarning());
    ASSERT_TRUE(warning);
    EXPECT_NEAR(MeasureArea(GetShownBody(*warning)), 50, 1e-6);
  }
}

// A whole plane that misses a piece still has a side for it, also where it touches that in the middle.
TEST_F(Splits, KeepAHalfSpace) {
  // The face is made from the plane alone, without a border, which is what makes it a whole plane.
  // The sense decides which half-space is the positive one.
  const auto makePlane = [&](double z, short sense = 1) {
    VyrBody* const plane = Keep(factory_->CreateBody());
    VyrShell* const shell = plane->CreateShell();
    shell->AddCell(plane->CreateFace(factory_->CreatePlane(VyrMathPlane({0, 0, z}, kX, kY))), sense);
    plane->AddDomain(shell);
    return plane;
  };
  // The ball reaches from 0 to 10 and has the area 100 pi, and the sheet of 100 lies at 12. At 5
  // the plane halves the ball, at 10 it touches the top and must not cut, and at 99 both pieces
  // are below, so that the positive side is null.
  const struct {
    const char* name;
    double z, positive, negative;
  } cases[] = {{"through both", 5, 50 * kPi + 100, 50 * kPi},
               {"touching the ball", 10, 100, 100 * kPi},
               {"between them", 11, 100, 100 * kPi},
               {"above", 99, 0, 100 * kPi + 100}};
  for (const auto& it : cases) {
    for (const int side : {-1, 1}) {
      SCOPED_TRACE(std::string(it.name) + (side < 0 ? ", positive side" : ", negative side"));
      VyrBody* const body = Keep(MakeFreeShells(MakeSphere(*factory_, AxisAt({0, 0, 5}, kX, kZ), 5)));
      VyrBody* const sheet = Keep(MakeSheet(*factory_, {20, 0, 12}, {10, 0, 0}, {0, 10, 0}));
      body->AddDomain(sheet->GetDomain(1));
      VyrBody* const plane = makePlane(it.z);
      const Front op = MakeShellSplit(body, plane, side);
      // In this mode a piece that the plane does not cut goes to the half-space that holds it.
      // Both pieces are in one body, so one run has to cut the one and place the other.
      op->SetKeepHalfSpaceMode(1);
      const VyrBody* const result = Run(*op, {body, plane});
      const double area = side < 0 ? it.positive : it.negative;
      ASSERT_EQ(result != nullptr, area > 0);
      EXPECT_NEAR(result ? MeasureArea(result) : 0, area, 1e-3);
    }
  }
  VyrBody *const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0})), *const wall =
                                                                                           Keep(Wall(4)(*factory_));
  for (const bool isPolyhedral : {false, true}) {
    VyrBody* const high = Keep(MakeSheet(*factory_, {0, 0, 5}, {10, 0, 0}, {0, 10, 0}));
    if (isPolyhedral) high->MarkPolyhedral();
    // Reversed, the plane has its normal pointing down, so the sheet above it now belongs to the
    // negative side. Side -1 gives nothing and side 1 the full 100, for polyhedral bodies too.
    VyrBody* const turned = makePlane(0, -1);
    for (const int side : {-1, 1}) {
      const Front op = MakeShellSplit(high, turned, side);
      op->SetKeepHalfSpaceMode(1);
      const VyrBody* const result = Run(*op, {high, turned});
      EXPECT_NEAR(result ? MeasureArea(result) : 0, side < 0 ? 0 : 100, 1e-6) << isPolyhedral << side;
    }
  }
  // This wall has a border, and a bounded face does not divide space into halves. The mode is
  // refused then, although the wall would cut the sheet.
  const Front op = MakeShellSplit(sheet, wall, 1);
  op->SetKeepHalfSpaceMode(1);
  EXPECT_EQ(GetErrorOf([&] { op->Run(); }), "TopOpInHybOpSplitHalfSpace_ERR_7565");
}

// Where two rings of a tenth of a millimetre meet, the cut follows an edge at more than the resolution from it.
TEST_F(Splits, FollowAnEdgeThatTheWireKnows) {
  // The given directions are only rounded to about seven digits. The second axis is formed as z ^
  // x, at right angles to both of them.
  const auto makeRing = [&](const VyrMathPoint& centre, const VyrMathVector& x, const VyrMathVector& z, double major,
                            double minor) {
    return Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt(centre, x, z ^ x), major, minor)));
  };
  VyrBody* const first = makeRing({-0.04920079, 0.03242742, -0.02609239}, {0.6744983, -0.3770206, -0.6347499},
                                  {0.5890881, 0.7930808, 0.1549131}, 0.05347502, 0.02270246);
  VyrBody* const second = makeRing({-0.004850129, -0.01748645, 0.005584922}, {-0.9952973, -0.003962652, 0.09678634},
                                   {-0.08181491, -0.5005499, -0.861833}, 0.05574251, 0.03610566);
  // The wire comes from the intersection of the same two rings, so it carries what that operator
  // found out about its course. The split is then made by the wire and not by the second ring.
  const std::unique_ptr<VyrHybIntersect> intersect(VyrCreateTopIntersect(factory_, NewData(), first, second));
  VyrBody* const wire = Run(*intersect, {first, second});
  ASSERT_TRUE(wire);
  const double whole = MeasureArea(first);
  // The exact parts are not known in advance, so only their sum is checked, to one percent of the
  // whole ring. A strip lost or doubled along the edge would show there.
  EXPECT_NEAR(MeasureArea(SplitShell(first, wire, -1)) + MeasureArea(SplitShell(first, wire, 1)), whole, 0.01 * whole);
}

// Both bodies are tessellated before the split, and the result has to be polyhedral as well. The
// allowed error of 3 for the ball comes from the coarse facets, which only approximate a sphere.
// Straight lines are met exactly, so the wire is checked to 1e-6.
TEST_F(Splits, OfPolyhedralBodies) {
  const VyrTessSettings coarse(0.1, VyrMathInfinite, VyrPIBY4);
  const auto makePoly = [&](VyrBody* exact) { return Keep(VyrCreatePolyBody(factory_, &data_, Keep(exact), coarse)); };
  for (const int side : {-1, 1}) {
    VyrBody* const ball = makePoly(MakeFreeShells(MakeSphere(*factory_, kAxis, 5)));
    const Front shells = MakeShellSplit(ball, makePoly(Level(3)(*factory_)), side);
    shells->Run();
    const VyrBody* const cap = Keep(shells->GetResult());
    ASSERT_TRUE(cap && cap->IsPolyhedral());
    EXPECT_NEAR(MeasureArea(cap), side < 0 ? 20 * kPi : 80 * kPi, 3);

    VyrBody* const line = makePoly(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
    VyrBody* const wall = makePoly(Wall(4)(*factory_));
    const Front wires(VyrCreateTopSplitWire(factory_, NewData(), line, wall, SelectionOf(side)));
    wires->Run();
    // The wall at x = 4 leaves the part from 4 to 10 on its positive side, thus 6, and 4 on the
    // other one.
    EXPECT_NEAR(MeasureLength(Keep(wires->GetResult())), side < 0 ? 6 : 4, 1e-6);
  }
}

// The cut runs along one edge before it crosses another one, less than two resolutions from their corner.
TEST_F(Splits, PassCloseByACorner) {
  // The first point is the common corner of four triangles and lies at 3.0009, only 0.0009 above
  // the level at 3 that cuts them.
  VyrBody* const fan = Keep(factory_->CreatePolyBody({{-3.22548820389, 2.36449751339, 3.00089609213},
                                                      {-3.02980729874, 2.65683416774, 2.95998309752},
                                                      {-3.2094841005, 2.63550074333, 2.78448337049},
                                                      {-3.5, 2.1, 3.2},
                                                      {-2.9, 2.4, 3.3}},
                                                     {{0, 1, 2}, {0, 2, 3}, {0, 3, 4}, {0, 4, 1}}));
  VyrBody* const level =
      Keep(factory_->CreatePolyBody({{-9, -9, 3}, {9, -9, 3}, {9, 9, 3}, {-9, 9, 3}}, {{0, 1, 2, 3}}));
  double area = 0;
  for (const int side : {-1, 1}) {
    const Front op = MakeShellSplit(fan, level, side);
    op->Run();
    area += MeasureArea(Keep(op->GetResult()));
  }
  // Both parts together must give the area of the fan again, whichever of them receives the
  // slivers at the corner.
  EXPECT_NEAR(area, MeasureArea(fan), 1e-4);
}

// A piece of the cut lies on the seam of the splitting torus with its ends, and beside it with its middle.
TEST_F(Splits, CrossASeamAtASmallAngle) {
  // The given directions are rounded, so they are not quite perpendicular. x is kept and
  // normalized, z is made perpendicular to both, and y is derived again from these two, which
  // gives a proper right-angled system.
  const auto makeAxis = [](const VyrMathPoint& origin, VyrMathVector x, const VyrMathVector& y) {
    x.Normalize();
    VyrMathVector z = x ^ y;
    z.Normalize();
    return VyrMathAxis(origin, x, z ^ x, z);
  };
  const VyrMathAxis ofBall = makeAxis({2.808, 2.958, 2.175}, {-0.633, 0.412, -0.655}, {0.767, 0.22, -0.603});
  const VyrMathAxis ofTorus = makeAxis({-0.736, 2.822, 2.621}, {0.039, 0.209, -0.977}, {0.605, 0.773, 0.19});
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, ofBall, 4.914)));
  VyrBody* const torus = Keep(MakeFreeShells(MakeTorus(*factory_, ofTorus, 4.094, 1.047)));
  // Compares only the sum of the two parts with the ball. If the piece of the cut beside the seam
  // were placed wrongly, one part would be missing or come twice.
  EXPECT_NEAR(MeasureArea(SplitShell(ball, torus, -1)) + MeasureArea(SplitShell(ball, torus, 1)), MeasureArea(ball),
              1e-3);
}

// Splits the same box and the same line at several older levels and expects equal measures. Below
// the sheet at 4 the box has 100 + 4 * 40 = 260, and above it the line keeps 6 of its 10.
TEST_F(Splits, AreTheSameForOlderModels) {
  for (const short level : {short{7000}, short{8000}, short{8010}, short{8040}}) {
    SCOPED_TRACE(level);
    level_->SetLevel(level);
    VyrBody *const box = Keep(Box({0, 0, 0}, 10)(*factory_)), *const sheet = Keep(Level(4)(*factory_));
    const Front shells = MakeShellSplit(box, sheet, 1);
    shells->Run();
    EXPECT_NEAR(MeasureArea(Keep(shells->GetResult())), 260, 1e-6);
    VyrBody* const line = Keep(MakePolyline(*factory_, {{5, 5, 0}, {5, 5, 10}}));
    const Front wires(VyrCreateTopSplitWire(factory_, NewData(), line, sheet, POSITIVE_POSITIVE_SIDE));
    wires->Run();
    EXPECT_NEAR(MeasureLength(Keep(wires->GetResult())), 6, 1e-6);
    // The flat bodies are marked only after the exact runs. The same cut is then repeated on them
    // as polyhedral bodies and must give the same area.
    for (VyrBody* const body : {box, sheet}) body->MarkPolyhedral();
    EXPECT_NEAR(MeasureArea(Run(*MakeShellSplit(box, sheet, 1), {box, sheet})), 260, 1e-6);
  }
}

// Checks one option after another: closed wires with one vertex, the single run of an operator,
// the treatment of common regions, and the joining of faces.
TEST_F(Splits, ObeyTheirOptions) {
  constexpr char kTooLate[] = "TopOpIntHybOpInvalidRunManagement_ERR_7551";
  // A ring that one vertex cuts is one piece, which is an error unless it is allowed.
  VyrBody* const ring = Keep(MakeArcs(*factory_, kAxis, 5, 0, 2 * kPi));
  // The line starts on the ring at (0, 5) and leads outwards, so it gives just one vertex and no
  // two pieces to choose from. If that is allowed, the ring comes back with its full length of 10
  // pi.
  VyrBody* const touching = Keep(MakePolyline(*factory_, {{0, 5, 0}, {0, 9, 0}}));
  for (const bool isError : {true, false}) {
    const Front op(VyrCreateTopSplitWire(factory_, NewData(), ring, touching, POSITIVE_POSITIVE_SIDE));
    op->SetThrowErrorForClosedWireWithSingleVertex(isError);
    if (isError) {
      RunToError(*op, "TopOpInHybOpInvalidPropagate_ERR_6603");
    } else {
      EXPECT_NEAR(MeasureLength(Run(*op, {ring, touching})), 10 * kPi, 1e-6);
    }
    // An operator runs once. After that another run and the setter throw the same error, even if
    // the first run itself ended in one.
    EXPECT_EQ(GetErrorOf([&] { op->Run(); }), kTooLate);
    EXPECT_EQ(GetErrorOf([&] { op->SetSimplifyMode(1); }), kTooLate);
  }
  // Pieces on both sides of a common region stay, and continue each other where the splitting body lay.
  const struct {
    VyrHybSelectionMode selection;
    double area;
  } cases[] = {{NEGATIVE_POSITIVE_SIDE, 600}, {NEGATIVE_POSITIVE_SIDE_NO_CONFUSION, 575}};
  for (const auto& it : cases) {
    for (const bool simplifies : {false, true}) {
      VyrBody *const box = Keep(Box({0, 0, 0}, 10)(*factory_)), *const other = Keep(Box({2, 2, 10}, 5)(*factory_));
      const Front op(VyrCreateTopSplitShell(factory_, NewData(), box, other, it.selection, NO_EXTRAPOLATION));
      op->SetSimplifyMode(simplifies);
      const VyrBody* const result = Run(*op, {box, other});
      EXPECT_NEAR(MeasureArea(result), it.area, 1e-6);
      // With the square kept, the top consists of the square and the frame round it, which makes 7
      // faces until simplifying joins them to 6. Without it the frame alone stays and there is
      // nothing to join.
      EXPECT_EQ(result->GetNbCells(2), it.area == 600 && !simplifies ? 7 : 6);
    }
  }
}

// The tube has radius 3 and its axis 3 above the sheet, so it touches that along the line x = 5.
// No area is inside, but the line still parts the sheet into two faces, which together keep all
// 100.
TEST_F(Splits, WarnWhereBodiesTouch) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const tube = Keep(Cylinder(AxisAt({5, -5, 3}, kZ, kX), 3, 20)(*factory_));
  EXPECT_EQ(SplitShell(sheet, tube, -1), nullptr);  // no part is inside
  for (const VyrKroWarning mode : {VyrKroWarningOff, VyrKroWarningUnset, VyrKroWarningOn}) {
    SCOPED_TRACE(mode);
    const Front op = MakeShellSplit(sheet, tube, 1);
    op->SetWarningMode(mode);
    const VyrBody* const result = Run(*op, {sheet, tube});
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbCells(2), 2);
    EXPECT_NEAR(MeasureArea(result), 100, 1e-6);
    EXPECT_TRUE(op->IsResultTangentDesign() || mode != VyrKroWarningOn);
    const std::unique_ptr<VyrTopOpInError> warnings(op->GetWarning());
    // Three levels of telling: switched off there is no warning, unset there is one without
    // bodies, and switched on it also has the bodies that show the place.
    ASSERT_EQ(warnings != nullptr, mode != VyrKroWarningOff);
    if (!warnings) continue;
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    warnings->GetDiagnosisList(diagnoses, 1);
    VyrListPtrVyrBody located, others;
    for (const VyrKroDiagnosis* const diagnosis : diagnoses) {
      EXPECT_STREQ(diagnosis->GetMsgId(), "TopOpInHybOpWarningTangentDesignCells_ERR_6611");
      diagnosis->GetLocation(located, others);
    }
    EXPECT_EQ(located.Size() > 0, mode == VyrKroWarningOn);
    // The bodies from the diagnosis stay in the factory after the warning is gone, so they are
    // handed over for clearing up.
    for (VyrBody* const body : located) Keep(body);
  }
}

// An edge of the cut lies where two surfaces meet. Unless the host forbids it, a simpler curve replaces that one.
TEST_F(Splits, LeaveTheirCurvesAsTheyAreOnRequest) {
  // The pin goes right through the saddle. Side 1 keeps the surface round the hole, whose border
  // is the cut in question.
  VyrBody* const saddle = Keep(MakeSaddle(*factory_, 20, 10));
  VyrBody* const pin = Keep(Cylinder(AxisAt({0, 0, -20}, kX, kY), 3, 40)(*factory_));
  double areas[2];
  for (const bool leavesThem : {false, true}) {
    const Front op = MakeShellSplit(saddle, pin, 1);
    if (leavesThem) DesactiveFatEdgeTreatment(op.get());
    const VyrBody* const result = Run(*op, {saddle, pin});
    ASSERT_TRUE(result);
    const auto isIntersection = [](const VyrEdge* edge) {
      return VyrAs<VyrIntersectionCurve>(edge->GetCurve()) != nullptr;
    };
    // Four edges still have an intersection curve if the treatment is off and none otherwise. The
    // areas of both runs are compared afterwards, since the simpler curve must not move the border
    // noticeably.
    EXPECT_EQ(std::ranges::count_if(CellsOf<VyrEdge>(result), isIntersection), leavesThem ? 4 : 0);
    areas[leavesThem] = MeasureArea(result);
  }
  EXPECT_NEAR(areas[0], areas[1], 1e-4);
}

// Far from the cut, too: a change of the result must never reach the input.
TEST_F(Splits, ShareNoCellWithTheirInput) {
  VyrBody *const box = Keep(Box({0, 0, 0}, 10)(*factory_)), *const wall = Keep(Wall(3)(*factory_));
  // Frozen input is not to be changed, so the split has to work without touching the box or the
  // wall.
  for (VyrBody* const body : {box, wall}) body->Freeze();
  const VyrBody* const result = SplitShell(box, wall, -1);
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureArea(result), 380, 1e-6);
  VyrListPtrVyrCell cells;
  result->GetAllCells(cells);
  // Looks at the cells of all dimensions, including faces, edges and vertices that the wall at x =
  // 3 doesn't reach.
  for (const VyrCell* const cell : cells) EXPECT_FALSE(cell->IsIn(box));
  // The journal must still lead from the input to these copies. The face at x = 0 is cut away and
  // has no image, the bottom has one piece left, and the far face was not cut but has one image as
  // well.
  for (const auto& [place, count] : {std::pair(VyrMathPoint(0, 5, 5), 0), {{5, 5, 0}, 1}, {{10, 5, 5}, 1}}) {
    VyrListPtrVyrGeometry images;
    journal_->FindLasts(CellAt<VyrFace>(box, place), images);
    EXPECT_EQ(images.Size(), count);
    for (const VyrGeometry* const image : images) EXPECT_TRUE(static_cast<const VyrCell*>(image)->IsIn(result));
  }
}

// Also those between faces that no cut has touched, and the pieces of others.
TEST_F(Splits, NameTheSeamsThatTheyKeep) {
  // The grid has three by three faces of side 10, and the wall at x = 4 leaves everything beyond
  // it.
  VyrBody *const shell = Keep(MakeGridShell(*factory_, 3)), *const wall = Keep(MakeSheet(*factory_, {4, -5, -5},
                                                                                         {0, 40, 0}, {0, 0, 10}));
  int seams = 0;
  for (VyrEdge* const edge : CellsOf<VyrEdge>(SplitShell(shell, wall, -1))) {
    VyrListPtrVyrGeometry origins;
    journal_->FindFirsts(edge, origins);
    // Counts an edge as a seam if the journal leads it back to just one cell, and that one bounds
    // two faces of the old shell. There are 3 + 3 across at x = 10 and 20, and 3 + 3 along at y =
    // 10 and 20, two of which are shortened by the cut.
    seams += origins.Size() == 1 && static_cast<VyrCell*>(origins[1])->GetNbBoundedCells(shell) == 2;
  }
  EXPECT_EQ(seams, 12);
}

// Through one journal from the sheets of a panel to what stays of it: every seam and every corner has a name.
TEST_F(Splits, LeadBackToTheSheetsOfAPanel) {
  // Both operators get the same data and so write into one journal. With separate data the names
  // would end at the panel and not lead on to the sheets.
  VyrTopData* const data = NewData();
  VyrListPtrVyrBody inputs = MakeGridOfSheets(*factory_, 3, 10, 0.02);
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, data, &inputs));
  // The sheets are laid out with gaps of 0.02, and the tolerance lets them join across these.
  join->SetTolerance(0.1);
  join->Run();
  VyrBody* const panel = Keep(join->GetResult());
  // The wall is added after the join has run, so it is no part of the panel. It is the tenth body,
  // found at index 10 because the list counts from 1, and cells of the cut may lead back to it.
  inputs.Append(MakeSheet(*factory_, {4, -5, -5}, {0, 40, 0}, {0, 0, 10}));
  const Front op(VyrCreateTopSplitShell(factory_, data, panel, inputs[10], POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  op->Run();
  VyrListPtrVyrCell cells;
  Keep(op->GetResult())->GetAllCells(cells);
  for (VyrCell* const cell : cells) {
    VyrListPtrVyrGeometry origins;
    data->GetJournal()->FindFirsts(cell, origins);
    const auto isOfInput = [&](VyrGeometry* origin) {
      return std::ranges::any_of(inputs, [&](VyrBody* body) { return static_cast<VyrCell*>(origin)->IsIn(body); });
    };
    // An empty list of origins has to fail on its own, because all_of is true for no elements.
    EXPECT_TRUE(origins.Size() && std::ranges::all_of(origins, isOfInput)) << cell->GetTypeName();
  }
  for (VyrBody* const body : inputs) Keep(body);
}

// Of two boxes the cut parts one. The other one lies on one side of the cutter, unless that ends beside it.
TEST_F(Splits, PlaceWhatTheCutDoesNotReach) {
  VyrBody* const block = Keep(Box({-20, -20, -20}, 25)(*factory_));
  // The cup is the block without what lies before x = -15. It is open there, so it no longer
  // encloses a space, though its other walls still cut the first box in the same way.
  VyrBody *const cup = SplitShell(block, Keep(Wall(-15)(*factory_)), -1), *const wall = Keep(Wall(5)(*factory_));
  // The first box has a corner inside the block, with 75 inside and 525 outside, or is halved by
  // the wall into 300 and 300. The second one of 600 is untouched. In the last row it hangs over
  // the end of the wall and goes to both sides, so the sum rises from 1200 to 1800.
  const struct {
    const char* name;
    VyrBody* cutter;
    VyrMathPoint corner;
    double positive, negative;
  } cases[] = {{"outside", block, {30, 0, 0}, 75, 525 + 600},
               {"behind an open one", cup, {30, -9, -9}, 75, 525 + 600},
               {"past its edge", cup, {30, 30, 0}, 75, 525 + 600},
               {"before a wall", wall, {30, 0, 0}, 300 + 600, 300},
               {"beyond its border", wall, {30, 15, 0}, 300 + 600, 300 + 600}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const boxes = Keep(Box({0, 0, 0}, 10)(*factory_));
    boxes->AddDomain(Keep(Box(it.corner, 10)(*factory_))->GetDomain(1));
    EXPECT_NEAR(MeasureArea(SplitShell(boxes, it.cutter, -1)), it.positive, 1e-6);
    EXPECT_NEAR(MeasureArea(SplitShell(boxes, it.cutter, 1)), it.negative, 1e-6);
  }

  const auto makeRing = [&](double x) {
    return Keep(MakePolyline(*factory_, {{x, 0, 2}, {x + 10, 0, 2}, {x + 10, 10, 2}, {x, 10, 2}}, true));
  };
  VyrBody* const rings = makeRing(0);
  rings->AddDomain(makeRing(30)->GetDomain(1));
  // The same rule for wires: of the first ring two pieces of 5 are inside the block and 30
  // outside. The second ring, which is not cut, adds its 40 to the outside, and beyond the wall at
  // 5 the first one keeps 5 + 5 + 10 = 20.
  EXPECT_NEAR(MeasureLength(SplitWire(rings, block, -1)), 10, 1e-6);
  EXPECT_NEAR(MeasureLength(SplitWire(rings, block, 1)), 30 + 40, 1e-6);
  EXPECT_NEAR(MeasureLength(SplitWire(rings, wall, -1)), 20 + 40, 1e-6);
}

// A sleeve with a waist goes through the hole of the cutter, which parts the other sheet only.
TEST_F(Splits, KeepASheetThatPassesThroughAHoleInBothHalves) {
  // The sleeve is the inner half of a torus, turned about the axis of the hole. Integrating over
  // that half gives 2 pi * 4 * (6 pi - 8). At its waist the radius is 6 - 4 = 2, which fits
  // through the hole of 3.
  constexpr double kMajor = 6, kMinor = 4, kSleeve = Vyr2PI * kMinor * (kPi * kMajor - 2 * kMinor);
  VyrBody *const cutter = Keep(MakeHoledSheet(*factory_, 40, 40, 3)), *const parts = Keep(MakeSheet(
                                                                          *factory_, {34, 20, -5}, kX * 2, kZ * 10));
  const VyrMathAxis axis = AxisAt({20, 20, 0}, kX, kY);
  VyrSurface* const inner = factory_->CreateTorus(axis, kMajor, kMinor, 0, Vyr2PI, kPi / 2, 1.5 * kPi);
  parts->AddDomain(Keep(MakeSurfaceBody(*factory_, inner, 2, 2))->GetDomain(1));
  // The small sheet of 2 by 10 is halved at height 0 and adds 10 to each side. The sleeve meets no
  // material and lies on neither side alone, so it is counted in full both times.
  for (const int side : {1, -1}) EXPECT_NEAR(MeasureArea(SplitShell(parts, cutter, side)), kSleeve + 10, 1e-3);
}

// It is cut from its lower side to the hole, and hangs together there.
TEST_F(Splits, KeepASheetThatIsCutBesideAHoleInBothHalves) {
  VyrBody* const cutter = Keep(MakeHoledSheet(*factory_, 40, 40, 3));
  // At height 0 this sheet reaches from x = 16 to 22, and the hole begins at 17. The cut thus goes
  // from the border at 16 only to 17 and ends there. The area is 12 * 15 - 6 * 12 = 108, and both
  // sides keep all of it.
  VyrBody* const part = Keep(MakeSheet(*factory_, {14, 20, 1}, kX * 12 - kZ * 6, kZ * 15 - kX * 12));
  for (const int side : {1, -1}) EXPECT_NEAR(MeasureArea(SplitShell(part, cutter, side)), 108, 1e-6);
}

// Half a rod without the other half of its wall: the cut comes to the rim just beside the border.
TEST_F(Splits, PartHalfAWallAlongItsDiagonal) {
  VyrBody* const rod = Keep(Cylinder(kAxis, 4, 10)(*factory_));
  VyrBody* const half = LeaveOut(rod, {0, 4, 5});
  for (const double hair : {0., 1e-5, -1e-5}) {
    // The plane rises by 1.25 per unit and passes through (0, 5). At x = -4 and x = 4, where the
    // open wall ends, it is at 0 and 10, so it meets the rims just at the corners. The hair moves
    // it by 1e-5 to either side of them.
    VyrBody* const sheet = Keep(MakeSheet(*factory_, {-8, -10, -5 + hair}, {0, 20, 0}, {16, 0, 20}));
    for (const int side : {-1, 1})
      EXPECT_NEAR(MeasureArea(SplitShell(half, sheet, side)), MeasureArea(half) / 2, 0.01) << hair;
  }
}

// Without its flat side the block ends in the cutter, and its round end dips through that beside its border.
TEST_F(Splits, KeepAShellThatEndsInTheCutter) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, -4, 0}, 6, 8, 10)));
  VyrBody* const block = Trim(box, Keep(Cylinder(kAxis, 4, 10)(*factory_)), 1, 1);
  // The point (3, 4, 5) is on the flat side at y = 4, which is taken away. What is left has its
  // free border at that height, where the cutter lies.
  VyrBody* const open = LeaveOut(block, {3, 4, 5});
  // Over its length of 40 the cutter leans by 6e-6, from just below y = 4 to just above it. For
  // the heights 0 to 10 of the block it stays within 2.5e-6 of the missing side.
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, 4 - 5e-6, -20}, {0, 6e-6, 40}, {40, 0, 0}));
  const VyrBody* const beyond = SplitShell(open, sheet, -1);
  // Beyond the cutter there may be nothing or a sliver, so null is accepted and counts as zero.
  // The other side has to keep nearly the whole shell.
  EXPECT_LT(beyond ? MeasureArea(beyond) : 0, 0.2);
  EXPECT_NEAR(MeasureArea(SplitShell(open, sheet, 1)), MeasureArea(open), 0.2);
}

// The border runs across the axes of a ball of which a cap lies beyond it.
TEST_F(Splits, LeaveOnBothSidesWhatHangsOverTheBorderOfTheCutter) {
  const double root = std::sqrt(0.5);
  const VyrMathVector up(0, root, root), across(0, root, -root);
  const VyrMathPoint middle(5, 5, 5);
  // The sheet stands at x = 5 and reaches 40 from its middle in both of its directions, which are
  // turned by 45 degrees. It halves the box, which gives 300 to each side.
  VyrBody* const sheet = Keep(MakeSheet(*factory_, middle - (up + across) * 40, across * 80, up * 80));
  // The ball is 10 or more in front of the sheet and ends at height + 5. With 34.5 that is 39.5,
  // still before the border at 40, so it belongs to one side. With 35.9 it is 40.9, so a cap hangs
  // over and both sides keep the whole ball.
  for (const double height : {34.5, 35.9}) {
    SCOPED_TRACE(height);
    VyrBody* const parts = Keep(Box({0, 0, 0}, 10)(*factory_));
    VyrBody* const ball =
        Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(middle + VyrMathVector(15, 0, 0) + up * height), 5)));
    parts->AddDomain(ball->GetDomain(1));
    const double whole = MeasureArea(ball), first = MeasureArea(SplitShell(parts, sheet, -1)) - 300,
                 second = MeasureArea(SplitShell(parts, sheet, 1)) - 300;
    // The smaller and the larger share are compared, so the test does not settle on which side of
    // the sheet the ball lies.
    EXPECT_NEAR(std::min(first, second), height + 5 > 40 ? whole : 0, 1e-6);
    EXPECT_NEAR(std::max(first, second), whole, 1e-6);
  }
}

// The cutter leaves the small ring at so flat an angle that the cut begins with a sharp bend.
TEST_F(Splits, GiveHalvesThatJoinAgain) {
  constexpr double kMajor = 0.031, kMinor = 0.014;
  VyrBody* const ring = Keep(MakeFreeShells(MakeTorus(*factory_, kAxis, kMajor, kMinor)));
  VyrCylinder* const pipe = factory_->CreateCylinder(AxisAt({0.012, 0, 0}, kX, kY), 0.032, 0, Vyr2PI, -0.2, 0.2);
  VyrBody* const cutter = Keep(MakeSurfaceBody(*factory_, pipe, 2, 1));
  // Both halves come from separate runs and are joined again. The borders that the two runs give
  // to the cut must fit, or the shell would stay open.
  VyrListPtrVyrBody halves{SplitShell(ring, cutter, -1), SplitShell(ring, cutter, 1)};
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data_, &halves));
  join->Run();
  VyrBody* const whole = Keep(join->GetResult());
  // Closedness shows gaps that the area could not. The area itself is that of the whole torus, 4 *
  // pi * pi * major * minor.
  EXPECT_TRUE(whole->GetDomain(1)->IsClosed());
  EXPECT_NEAR(MeasureArea(whole), Vyr2PI * kMajor * Vyr2PI * kMinor, 1e-6);
}

// The common part of a body with an earlier common part of the same body has surfaces of both inputs.
TEST_F(Splits, OfACommonPartTakenTwice) {
  // Trims both bodies against each other and keeps what they have in common. It is used twice
  // below, and the second time one input already stems from the other.
  const auto meet = [&](VyrBody* first, VyrBody* second) {
    return Run(*std::unique_ptr<VyrHybTrim>(
                   VyrCreateTopTrimShell(factory_, NewData(), first, second, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION)),
               {first, second});
  };
  VyrBody* const box = Keep(Box({0, 0, 0}, 10)(*factory_));
  // Common to both boxes is a column of 5 by 5 and height 10. Above the level at 6 are one end of
  // 25 and walls of 20 * 4, so 105, and below it 25 + 20 * 6 = 145.
  VyrBody* const common = meet(box, meet(box, Keep(Box({5, 5, -1}, 12)(*factory_))));
  VyrBody* const level = Keep(Level(6)(*factory_));
  EXPECT_NEAR(MeasureArea(SplitShell(common, level, -1)), 25 + 4 * 20, 1e-6);
  EXPECT_NEAR(MeasureArea(SplitShell(common, level, 1)), 25 + 6 * 20, 1e-6);
}

// The cutter, the choice or the neighbouring wire holds cells of the body that is cut. The split
// must neither confuse these with its own copies nor lose the link to them.
TEST_F(Splits, OfBodiesThatShareCells) {
  VyrBody* const box = Keep(Box({0, 0, 0}, 10)(*factory_));
  VyrBody* const other = Keep(Level(4)(*factory_));
  // The second shell of the cutter uses the top face of the box itself, the same object and not an
  // equal one. The upper part still has to keep that face: 100 + 6 * 40 = 340.
  VyrShell* const roof = other->CreateShell();
  roof->AddCell(CellAt<VyrFace>(box, {5, 5, 10}));
  other->AddDomain(roof);
  // The common face parts the box along its border.
  const VyrBody* const upper = SplitShell(box, other, -1);
  ASSERT_TRUE(upper);
  EXPECT_NEAR(MeasureArea(upper), 340, 1e-6);

  // The box is cut as a copy; the caller knows the cells of the original.
  for (const bool byLayDown : {false, true}) {
    const Front op(VyrCreateTopSplitShellWithKeepRemove(factory_, NewData(), box, other));
    op->SetSelectedCellsByLayDownMode(byLayDown);
    // The chosen bottom is a face of the original box. If it were not traced to the copy, no piece
    // would be found. The piece below the level at 4 measures 260.
    op->SetSelectedCells({}, {CellAt<VyrFace>(box, {5, 5, 0})});
    EXPECT_NEAR(MeasureArea(Run(*op, {box, other})), 260, 1e-6);
  }

  // Its own edges part a shell, too.
  VyrBody* const rim = Keep(factory_->CreateBody());
  VyrWire* const ring = rim->CreateWire();
  for (const VyrMathPoint& place : {VyrMathPoint(5, 0, 10), {10, 5, 10}, {5, 10, 10}, {0, 5, 10}}) {
    VyrEdge* const edge = CellAt<VyrEdge>(box, place);
    // Each edge is added with the side that it has in the top face, so that the four make one ring
    // with a single direction.
    ring->AddCell(edge, edge->GetSideInFace(CellAt<VyrFace>(box, {5, 5, 10})));
  }
  rim->AddDomain(ring);
  double areas[2];
  for (const int side : {-1, 1}) areas[side > 0] = MeasureArea(SplitShell(box, rim, side));
  // The ring parts the top of 100 from the remaining 500. Which of them is left depends on the
  // direction of the ring, so only the smaller and the larger one are compared.
  EXPECT_NEAR(std::min(areas[0], areas[1]), 100, 1e-6);
  EXPECT_NEAR(std::max(areas[0], areas[1]), 500, 1e-6);

  // Two wires that end in one vertex stay one.
  VyrBody* const lines = Keep(MakePolyline(*factory_, {{0, 0, 0}, {5, 0, 0}}));
  VyrBody* const next = Keep(MakePolyline(*factory_, {{5, 0, 0}, {5, 5, 0}}));
  // The vertices at (5, 0, 0) have to become one before the second wire is added. Equal places
  // alone would leave two wires that merely touch.
  VyrTopologicalOperator(factory_, &data_, next)
      .MergeVertices(CellAt<VyrVertex>(lines, {5, 0, 0}), CellAt<VyrVertex>(next, {5, 0, 0}));
  lines->AddDomain(next->GetDomain(1));
  VyrBody* const wall = Keep(Wall(2)(*factory_));
  const Front op(VyrCreateTopSplitWire(factory_, NewData(), lines, wall, POSITIVE_POSITIVE_SIDE));
  const VyrBody* const result = Run(*op, {lines, wall});
  ASSERT_TRUE(result);
  // The wall at x = 2 takes 2 from the first wire, which leaves 3 + 5 = 8. The shared vertex must
  // hold the pieces together in one domain.
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(result), 8, 1e-6);
}

// A plane leaned by less than the resolution over the whole face lies on it.
TEST_F(Splits, FacesOfVerySmallBodiesLieOnAPlaneThatLeans) {
  // The cutter has the height lean * x. Over a box of 0.2 the largest lean of 0.002 lifts it by
  // just 0.0004, so the bottom face still counts as lying on it.
  const double size = 0.2;
  const struct {
    const char* name;
    Maker make;
    double area, common;
  } rows[] = {{"box", Box({0, 0, 0}, size), 6 * size * size, size * size},
              {"pin", Cylinder(kAxis, size / 2, size), 1.5 * kPi * size * size, kPi * size * size / 4}};
  for (const auto& row : rows) {
    for (const double lean : {0.0, 0.0005, 0.002}) {
      SCOPED_TRACE(std::string(row.name) + " leaned by " + std::to_string(lean));
      VyrBody* const body = Keep(row.make(*factory_));
      VyrBody* const plane = Keep(MakeSheet(*factory_, {-1, -1, -lean}, {2, 0, 2 * lean}, {0, 2, 0}));
      double area = 0;
      // Both modes leave out what is common to body and plane. The two parts together thus lack
      // the bottom face: for the box 6 - 1 = 5 squares of 0.04 stay.
      for (const auto side : {POSITIVE_POSITIVE_SIDE_NO_CONFUSION, NEGATIVE_POSITIVE_SIDE_NO_CONFUSION}) {
        const Front op(VyrCreateTopSplitShell(factory_, NewData(), body, plane, side, NO_EXTRAPOLATION));
        op->Run();
        // One of the parts may be missing, because the whole body stands on one side of the plane.
        // It then adds nothing.
        if (VyrBody* const part = op->GetResult()) area += MeasureArea(Keep(part));
      }
      EXPECT_NEAR(area, row.area - row.common, 1e-4 * row.area);
    }
  }
}

// The free border of an open box is one inside the whole one, whose edges it shares.
TEST_F(Splits, AnOpenBoxMayShareItsCellsWithAWholeOne) {
  // Takes the top from a box of 10, so that 500 are left, whose cells the whole box still uses.
  VyrBody* const open = LeaveOut(Keep(MakeFreeShells(MakeBox(*factory_, VyrMathO, 10, 10, 10))), {5, 5, 10});
  VyrBody* const across = Keep(MakeFreeShells(MakeBox(*factory_, {5, -5, 5}, 20, 20, 20)));
  // The other box covers what lies beyond x = 5 and above z = 5. Of the open one that is 10 * 5 on
  // the far wall and 5 * 5 on each of two side walls, 100 together. The missing top must not come
  // back with them.
  for (const auto& [side, area] : {std::pair(-1, 100.0), {1, 400.0}}) {
    const VyrBody* const part = SplitShell(open, across, side);
    ASSERT_TRUE(part);
    EXPECT_NEAR(MeasureArea(part), area, 1e-6);
  }
}
