/*
 * Moves round walls, and flat ones beside them, and checks that the neighbours go on to the right
 * meeting places. The bodies are sewn from hand-made faces, pushed or turned from profiles,
 * trimmed, or joined from sheets that stand slightly apart. An operator gets a body and its
 * shifts, runs, and gives a result that is kept by the fixture and then searched for faults or
 * measured, against a formula or against a body built anew in the moved place. Other moves have to
 * be refused, some with a certain reason. Where several operators share a body, each starts from
 * its old state, so moves do not add up.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "FlexiblePlusTest.h"
#include "HybridFactories.h"
#include "JoinedSheets.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "PrimitiveFactories.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrAs.h"
#include "VyrCircle.h"
#include "VyrCone.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrCylinder.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrRevolBasic.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexiblePlus.h"
#include "VyrTopHealOperator.h"
#include "VyrTorus.h"
#include "WavySheets.h"

namespace {

// The operator lives only as long as this function, and its result is handed out without being
// kept. The caller has to pass it to Keep.
VyrBody* MakeHealed(VyrGeoFactory* factory, VyrTopData& data, VyrBody* body) {
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory, &data, body));
  healing->SetGlobalHealing(1);
  healing->Run();
  return healing->GetResult();
}

// The arcs beside the flat may run over the seam of the shaft, which its other edges keep to.
TEST_F(FlexiblePlusTest, MovesAFlatOfAShaftWhereverTheSeamIs) {
  constexpr double kRadius = 13, kLength = 48, kFlat = 8;
  // The whole shaft less what the flat takes away, a segment of the circle over the length of the
  // flat. At a depth of 9 the segment is 169 x acos(9 / 13) - 9 x sqrt(88), about 51.8, so about
  // 414 are gone from the shaft.
  const auto getVolume = [=](double depth) {
    const double segment =
        kRadius * kRadius * std::acos(depth / kRadius) - depth * std::sqrt(kRadius * kRadius - depth * depth);
    return VyrPI * kRadius * kRadius * kLength - segment * kFlat;
  };
  // The flat takes the angles from about 2.34 to 3.95, which is pi less and plus acos(9 / 13). The
  // cylinder starts at the given angle, so 2.8 and 3.6 lie behind the flat and 0.3 and 1.5 beside
  // it.
  for (const double seam : {0.3, 1.5, 2.8, 3.6}) {
    const VyrMathVector u(std::cos(seam), std::sin(seam), 0), v(-std::sin(seam), std::cos(seam), 0);
    VyrBody* const shaft =
        Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(VyrMathO, u, v, {0, 0, 1}), kRadius, kLength)));
    // The box reaches from x = -40 to -9 and from z = 40 past the end at 48, so it leaves a flat 9
    // from the axis over the last 8 of the length.
    VyrBody* const cutter = Keep(MakeFreeShells(MakeBox(*factory_, {-40, -30, kLength - kFlat}, 31, 60, 30)));
    // With these sides the second body is cut out of the first. NEGATIVE_NEGATIVE_SIDE, used
    // further down, joins two bodies instead.
    const std::unique_ptr<VyrHybTrim> cut(
        VyrCreateTopTrimShell(factory_, &data_, shaft, cutter, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    cut->Run();
    VyrBody* const part = Keep(cut->GetResult());
    // Positive is away from the axis. As the flat looks towards -x, the shift has the opposite
    // sign, and the depth becomes 9.5 or 8.5.
    for (const double out : {0.5, -0.5}) {
      const auto flexible = MakeOperator(part);
      VyrListPtrVyrFace flat{CellAt<VyrFace>(part, {-9, 0, kLength - kFlat / 2})};
      flexible->SetFacesTransfo(flat, Shift({-out, 0, 0}));
      ASSERT_EQ(flexible->Run(), 0) << seam;
      VyrBody* const result = Keep(flexible->GetResult());
      EXPECT_EQ(FindFaults(result), "");
      EXPECT_NEAR(MeasureVolume(result), getVolume(9 + out), 0.1);
    }
  }
}

// A lid of two sheets that stand 0.02 apart, in its plane or as a step. Each of them meets the walls by itself.
TEST_F(FlexiblePlusTest, MovesWallsBesideAGap) {
  for (const VyrMathVector& gap : {VyrMathVector(0.02, 0, 0), VyrMathVector(0, 0, 0.02)}) {
    const VyrMathVector x(100, 0, 0), y(0, 60, 0), z(0, 0, 10);
    // The second half of the lid carries the gap. The order of the two directions of a sheet sets
    // its normal, and here the normals point out of the box: y x x looks down for the floor, x x y
    // looks up for the lid.
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 10}, x / 2, y)),
                             Keep(MakeSheet(*factory_, VyrMathPoint(50, 0, 10) + gap, x / 2, y)),
                             Keep(MakeSheet(*factory_, {0, 0, 0}, y, x)),
                             Keep(MakeSheet(*factory_, {0, 0, 0}, x, z)),
                             Keep(MakeSheet(*factory_, {0, 60, 0}, z, x)),
                             Keep(MakeSheet(*factory_, {0, 0, 0}, z, y)),
                             Keep(MakeSheet(*factory_, {100, 0, 0}, y, z))};
    VyrBody* const box = Keep(JoinSheets(sheets, 0.1));
    VyrListPtrVyrFace faces;
    for (VyrFace* const face : CellsOf<VyrFace>(box)) {
      VyrMathBox extent;
      face->GetBoundingBox(extent);
      // The walls have their centre at z = 5 and the floor at 0, while both halves of the lid lie
      // at 10 or just above. So the whole box but its lid goes down.
      if (extent.GetCenter().GetZ() < 9) faces.Append(face);
    }
    // The gap stays open, and beside a step the walls are higher by as much.
    const double area = 2 * (6000 + 1500 + 900) - 60 * gap.GetX() + 160 * gap.GetZ();
    for (const bool mayGrow : {false, true}) {
      const auto flexible = MakeOperator(box);
      flexible->SetFacesTransfo(faces, Shift({0, 0, -5}));
      // Letting new gaps come about must not change the outcome, so both runs are held against the
      // same area.
      if (mayGrow) flexible->SetGapCreationTol(0.05);
      ASSERT_EQ(flexible->Run(), 0);
      // The box is 15 high now: two lids of 6000, two walls of 1500 and two of 900 make 16800. A
      // gap along x takes 60 x 0.02 = 1.2 from the lid. A step lifts the walls around the second
      // half, 50 + 60 + 50 long, and adds 160 x 0.02 = 3.2.
      EXPECT_NEAR(MeasureArea(Keep(flexible->GetResult())), area, 0.01);
    }
  }
}

// The free-form halves of a wall stand farther apart than a corner may lie from either: each goes on by itself, also
// where gaps may come about.
TEST_F(FlexiblePlusTest, MovesAFloorUnderAStep) {
  constexpr double kStep = 0.04;
  const VyrMathVector x(100, 0, 0), y(0, 60, 0), z(0, 0, 10);
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, y, x)), Keep(MakeSheet(*factory_, {0, 0, 10}, x, y)),
                           Keep(MakeSheet(*factory_, {0, 60, 0}, z, x)), Keep(MakeSheet(*factory_, {0, 0, 0}, z, y)),
                           Keep(MakeSheet(*factory_, {100, 0, 0}, y, z))};
  // The front wall comes in two halves of 50 each, the second one 0.04 farther back. They are
  // flat, but made as free-form surfaces of degree 1, so nothing tells the operator that they are
  // planes.
  for (const VyrMathPoint& from : {VyrMathPoint(0, 0, 0), VyrMathPoint(50, kStep, 0)}) {
    const std::vector<VyrMathPoint> poles{from, from + x / 2, from + z, from + x / 2 + z};
    sheets.Append(
        Keep(MakeSurfaceBody(*factory_, factory_->CreateNurbsSurface(1, {0, 50}, {2, 2}, 1, {0, 10}, {2, 2}, poles))));
  }
  // Joining bridges the step, as 0.04 is below the 0.1 allowed, and healing follows. The area is
  // measured afterwards, so that the comparison below starts from the healed body.
  VyrBody* const box = Keep(MakeHealed(factory_, data_, Keep(JoinSheets(sheets, 0.1))));
  const double area = MeasureArea(box);
  for (const double allowed : {0.0, 0.1}) {
    const auto flexible = MakeOperator(box);
    VyrListPtrVyrFace floor{CellAt<VyrFace>(box, {50, 30, 0})};
    flexible->SetFacesTransfo(floor, Shift({0, 0, -5}));
    // Without this call the operator keeps its own setting, which the first round tries.
    if (allowed > 0) flexible->SetGapCreationTol(allowed);
    ASSERT_EQ(flexible->Run(), 0) << allowed;
    // Walls around a floor of 100 x 60 are 320 long and grow by 5, which adds 1600. The allowance
    // of 2.5 is the strip of the step, 50 x 0.04 = 2, and a little more.
    EXPECT_NEAR(MeasureArea(Keep(flexible->GetResult())), area + 320 * 5, 50 * kStep + 0.5);
  }
}

// Healing leaves smooth edges as they are: both halves of the wall go on apart, and lean over their seams.
TEST_F(FlexiblePlusTest, MovesTheFootOfRoundPartsWhoseHalvesStandApart) {
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), 5, 10)));
  VyrBody* const cone = Keep(MakeFreeShells(MakeCone(*factory_, VyrMathAxis(), 10, 10)));
  // The pin grows from 10 to 11 in height. The cone is as wide at its foot as it is high, so with
  // the foot 1 lower both become 11, and the volume is pi x 121 x 11 / 3.
  const double longer = VyrPI * 25 * 11, wider = VyrPI * 121 * 11 / 3;
  const struct {
    VyrBody* part;
    double volume;
    std::vector<VyrMathVector> shifts;
  } cases[] = {
      {pin, longer, {{-0.0003, -0.0016, 0}, {-0.0024, 0.0022, 0}, {}, {}}},
      {pin, longer, {{}, {0.002, 0, 0}, {0, 0.0015, 0}, {0, -0.0015, 0}}},
      {cone, wider, {{0, -0.002, 0}, {0.002, 0.001, 0}, {}}},
  };
  for (const auto& [part, volume, shifts] : cases) {
    VyrBody* const healed = Keep(MakeHealed(factory_, data_, Keep(JoinShiftedFaces(part, shifts))));
    const auto flexible = MakeOperator(healed);
    VyrListPtrVyrFace foot{CellAt<VyrFace>(healed, VyrMathO)};
    flexible->SetFacesTransfo(foot, Shift({0, 0, -1}));
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    // Compared by size alone, so the sense in which the joined faces turn does not matter.
    EXPECT_NEAR(std::abs(MeasureVolume(result)), volume, 1);
  }
}

// Either half of the rim leads from one end of the edge to the other, also where the model is older. The line beside a
// piece of the rim crosses all of it twice.
TEST_F(FlexiblePlusTest, MovesLidsOfRoundPartsInOlderModels) {
  PatchBody profile(*factory_);
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  // The profile is half a disc: an arc from (5, 0) over (0, 5) to (-5, 0), closed by the line
  // through the centre.
  profile.AddFace(floor, {{{factory_->CreatePCircle(floor, {0, 0, floor}, 5, 0, VyrPI)},
                           {factory_->CreatePLine(floor, {-5, 0, floor}, {5, 0, floor})}}});
  VyrPrismBasic push(factory_, &data_, Keep(profile.MakeShell()), {0, 0, 1}, 0, 10);
  // With 0 the push gives a filled body instead of its walls alone, and its volume can be
  // measured. The other pushed and turned profiles in these tests are made in the same way.
  push.SetSurfacicResult(0);
  push.Run();
  VyrBody* const half = Keep(MakeMoved(Keep(push.GetResult()), VyrMathTransformation()));
  // The upper arc becomes two edges, so each of them is a piece of the rim with the line beside
  // it, while the lower arc stays whole.
  DivideEdge(half, CellAt<VyrEdge>(half, {0, 5, 10}), 1);
  // Set after the half cylinder was built but before the cylinder and the cone below, and in force
  // for the three moves.
  level_->SetLevel(7000);
  const struct {
    VyrBody* part;
    double height;  // of the lid
    // Cylinder and half cylinder grow from 10 to 11. For the cone the face at height 0 goes up by
    // 1, which leaves a cone 9 wide and 9 high: pi x 81 x 9 / 3.
    double volume;
  } cases[] = {{Keep(MakeCylinder(*factory_, VyrMathAxis(), 5, 10)), 10, VyrPI * 25 * 11},
               {half, 10, VyrPI * 25 * 11 / 2},
               {Keep(MakeCone(*factory_, VyrMathAxis(), 10, 10)), 0, VyrPI * 81 * 3}};
  for (const auto& [part, height, volume] : cases) {
    const auto flexible = MakeOperator(part);
    // The point lies a little beside the centre, so it also falls into the lid of the half, which
    // covers only y from 0 to 5.
    VyrListPtrVyrFace lid{CellAt<VyrFace>(part, {0, 1, height})};
    flexible->SetFacesTransfo(lid, Shift({0, 0, 1}));
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), volume, 1e-3);
  }
}

// The surface of each half ends with it. The lid crosses it in two lines, which become one when it has grown.
TEST_F(FlexiblePlusTest, MovesTheLidOverABoreWhoseHalvesStandApart) {
  VyrPrismBasic push(factory_, &data_, Keep(MakeHoledSheet(*factory_, 40, 20, 4)), {0, 0, 1}, 0, 10);
  push.SetSurfacicResult(0);
  push.Run();
  VyrBody* const plate = Keep(push.GetResult());
  std::vector<VyrMathVector> shifts;
  for (const VyrFace* const face : CellsOf<VyrFace>(plate)) {
    VyrMathBox extent;
    face->GetBoundingBox(extent);
    const bool isHalf = VyrAs<VyrCylinder>(face->GetBasicSurface());
    // A half of the bore has the centre of its box 2 beside the axis, so it goes out by 0.002, and
    // the two stand 0.004 farther apart. The other faces get a zero shift, as the list needs one
    // entry for each face.
    shifts.push_back(isHalf ? (extent.GetCenter() - VyrMathPoint(20, 10, 5)) * 0.001 : VyrMathVector());
  }
  VyrBody* const joined = Keep(JoinShiftedFaces(plate, shifts));
  const auto flexible = MakeOperator(joined);
  VyrListPtrVyrFace lid{CellAt<VyrFace>(joined, {20, 10, 10})};
  flexible->SetFacesTransfo(lid, Shift({0, 0, 2}));
  ASSERT_EQ(flexible->Run(), 0);
  VyrBody* const result = Keep(flexible->GetResult());
  EXPECT_EQ(FindFaults(result), "");
  // The plate is 12 high after the move, with a section of 40 x 20 less 16 pi. The allowance of 1
  // covers the shifted halves.
  EXPECT_NEAR(std::abs(MeasureVolume(result)), 12 * (800 - 16 * VyrPI), 1);
}

// Makes bars with one rounded edge along z. The profile is drawn in the plane z = 0 and pushed,
// and the edge can be shifted a little against the faces it touches before all is joined and
// healed again, as if the body came from elsewhere. Which MakeBar is meant follows from the third
// argument: a number is the height of a wall over the round edge, three numbers in braces are the
// shift of the edge.
class RoundEdgeTest : public FlexiblePlusTest {
protected:
  // A bar along z, from x = 0 to 10, with a wall over its round edge.
  VyrBody* MakeBar(double radius, double length, double wall = 0) {
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
    const auto line = [&](double x0, double y0, double x1, double y1) {
      return PatchBody::Side{factory_->CreatePLine(plane, {x0, y0, plane}, {x1, y1, plane})};
    };
    // The outline runs counterclockwise from the end of the arc at (radius, 0). Without a wall the
    // top lies at the height of the radius, so the line along it already ends at (0, radius),
    // where the arc begins; a fourth line would have no length.
    const double top = radius + wall;
    std::vector<PatchBody::Side> sides{line(radius, 0, 10, 0), line(10, 0, 10, top), line(10, top, 0, top)};
    if (wall > 0) sides.push_back(line(0, top, 0, radius));
    // A quarter circle about (radius, radius) from pi to 3/2 pi, thus from (0, radius) down to
    // (radius, 0), where it runs smoothly into the floor.
    sides.push_back({factory_->CreatePCircle(plane, {radius, radius, plane}, radius, VyrPI, VyrPI + VyrPIBY2)});
    PatchBody profile(*factory_);
    profile.AddFace(plane, {sides});
    VyrPrismBasic push(factory_, &data_, Keep(profile.MakeShell()), VyrMathDirection(0, 0, 1), 0, length);
    push.SetSurfacicResult(0);
    push.Run();
    return Keep(MakeFreeShells(Keep(push.GetResult())));
  }
  // Its edge stands aside.
  VyrBody* MakeBar(double radius, double length, const VyrMathVector& aside) {
    VyrBody* const bar = MakeBar(radius, length);
    std::vector<VyrMathVector> shifts;
    for (VyrFace* const face : CellsOf<VyrFace>(bar)) {
      // The bar has one cylinder, its round edge. The other faces keep their place, so the shift
      // opens small gaps on both sides of the edge.
      shifts.push_back(VyrAs<VyrCylinder>(face->GetSurface()) ? aside : VyrMathVector());
    }
    // The distance for joining must be larger than the shift, or the edge would not be sewn to its
    // neighbours. The largest shift used here is 0.02 in x and y, about 0.028.
    return Keep(MakeHealed(factory_, data_, Keep(JoinShiftedFaces(bar, shifts, 0.05))));
  }
};

// The round one ends just before or behind its lowest line, as it was joined; either way the floor goes up along it.
TEST_F(RoundEdgeTest, MovesAFloorAlongIt) {
  constexpr double kRadius = 2, kLength = 20, kUp = 1;
  // Turned one way the shift drives the round edge over the floor, turned the other way it draws
  // it back from it.
  for (const double aside : {-0.006, 0.006}) {
    VyrBody* const healed = MakeBar(kRadius, kLength, {aside, 0.001, 0});
    const auto flexible = MakeOperator(healed);
    VyrListPtrVyrFace floor{CellAt<VyrFace>(healed, {7, 0, kLength / 2})};
    flexible->SetFacesTransfo(floor, Shift({0, kUp, 0}));
    ASSERT_EQ(flexible->Run(), 0) << aside;
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    // With the floor at 1 there is 1 left below the top, and the circle is met sqrt(4 - 1), about
    // 1.73, beside its axis.
    const double high = kRadius - kUp, wide = std::sqrt(kRadius * kRadius - high * high);
    // The area between the axis of the round edge and the circle, from the floor to the top: a
    // triangle and a sector, (1.73 + 4 x asin(0.5)) / 2, about 1.91. With the straight part of 8 x
    // 1 and a length of 20 this gives about 198.
    const double round = (high * wide + kRadius * kRadius * std::asin(high / kRadius)) / 2;
    EXPECT_NEAR(std::abs(MeasureVolume(result)), kLength * ((10 - kRadius) * high + round), 1) << aside;
  }
}

// The floor would meet it far beside the line between them, or nowhere.
TEST_F(RoundEdgeTest, MovesTheEndOfTheBar) {
  constexpr double kLength = 20, kMore = 5;
  const struct {
    double radius;
    // Shifts in both directions at a radius of 2 and 0.3: for the small one 0.02 is a good part of
    // the radius, and so the circle and the floor may miss each other clearly.
    VyrMathVector aside;
  } cases[] = {{2, {0.02, 0.02, 0}}, {0.3, {-0.02, -0.02, 0}}, {0.3, {-0.02, 0, 0}}};
  for (const auto& [radius, aside] : cases) {
    SCOPED_TRACE(std::to_string(radius) + " " + std::to_string(aside.GetX()) + " " + std::to_string(aside.GetY()));
    VyrBody* const bar = MakeBar(radius, kLength, aside);
    const auto flexible = MakeOperator(bar);
    VyrListPtrVyrFace end{CellAt<VyrFace>(bar, {5, radius / 2, kLength})};
    flexible->SetFacesTransfo(end, Shift({0, 0, kMore}));
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    // The section stays as it is, so the volume grows with the length, from 20 to 25. Measuring
    // the bar itself takes in what the shift has changed.
    EXPECT_NEAR(MeasureVolume(result), MeasureVolume(bar) * (1 + kMore / kLength), 0.1);
  }
}

// The curves of their common arc part beyond it.
TEST_F(RoundEdgeTest, MovesWhereItMeetsAnother) {
  constexpr double kRadius = 0.3, kSize = 10;
  VyrBody* const along = MakeBar(kRadius, kSize, 5);
  const VyrMathTransformation turn(-VyrPIBY2, VyrMathLine(VyrMathO, VyrMathDirection(0, 1, 0)));
  // The turn takes z to -x and x to z, and the shift brings the bar back to x from 0 to 10. Its
  // round edge, along z before, now lies along x, and both edges run into the corner at the
  // origin.
  VyrBody* const across = Keep(MakeMoved(Keep(MakeMoved(along, turn)), Shift({kSize, 0, 0})));
  const auto trim = [&](VyrBody* first, VyrBody* second, VyrHybSelectionMode sides) {
    const std::unique_ptr<VyrHybTrim> cut(
        VyrCreateTopTrimShell(factory_, &data_, first, second, sides, NO_EXTRAPOLATION));
    cut->SetSimplifyMode(1);
    cut->Run();
    return Keep(cut->GetResult());
  };
  // A sheet in the plane x = z, large enough to pass through both bars. Trimmed against it, they
  // meet in a mitre.
  VyrBody* const mitre = Keep(MakeSheet(*factory_, {-5, -5, -5}, {30, 0, 30}, {0, 20, 0}));
  // The sides differ for the two bars because each has to keep the half on its own side of the
  // mitre. The outer trim then joins the two halves into one block.
  VyrBody* const plate = trim(trim(along, mitre, POSITIVE_POSITIVE_SIDE), trim(across, mitre, NEGATIVE_POSITIVE_SIDE),
                              NEGATIVE_NEGATIVE_SIDE);
  // The middle of a quarter circle of radius 0.3 lies 0.3 x (1 - 0.707), about 0.088, from either
  // wall. This picks the round faces at points that lie on them.
  const double middle = kRadius * (1 - std::sqrt(0.5));
  VyrFace* const edge = CellAt<VyrFace>(plate, {middle, middle, 5});
  VyrFace* const other = CellAt<VyrFace>(plate, {5, middle, middle});
  const struct {
    VyrListPtrVyrFace faces;
    VyrMathVector way;
    // Limit for the gap of the curves in the result. It is 3 when one round edge leaves with its
    // wall and the other stays, and 0.001 when both go down with the floor.
    double widest;
  } cases[] = {{{edge, CellAt<VyrFace>(plate, {0, 3, 5})}, {-1, 0, 0}, 10 * kRadius},
               {{edge, other, CellAt<VyrFace>(plate, {5, 0, 5})}, {0, -1, 0}, 0.001}};
  for (const auto& [faces, way, widest] : cases) {
    const auto flexible = MakeOperator(plate);
    // The list from the cases is const here, so the operator gets a copy.
    VyrListPtrVyrFace moved = faces;
    flexible->SetFacesTransfo(moved, Shift(way));
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    for (const VyrEdge* const each : CellsOf<VyrEdge>(result)) EXPECT_LT(each->GetCurve()->GetGap(), widest);
  }
}

// At the seam of the wall its rim and that of the foot end side by side, one of them on the seam.
TEST_F(FlexiblePlusTest, MovesAFlatOfABarWhoseWallStandsAside) {
  constexpr double kRadius = 10, kLength = 40;
  // The first direction is -x, so the cylinder starts opposite the flat.
  const VyrMathAxis axis(VyrMathO, {-1, 0, 0}, {0, -1, 0}, {0, 0, 1});
  VyrBody* bar = Keep(MakeFreeShells(MakeCylinder(*factory_, axis, kRadius, 2 * kLength)));
  // The first box takes away what lies beyond x = 6 over the full length, and the second one all
  // above z = 40. The result of one round is the body of the next.
  for (const VyrMathPoint& corner : {VyrMathPoint(6, -50, -10), VyrMathPoint(-50, -50, kLength)}) {
    VyrBody* const cutter = Keep(MakeFreeShells(MakeBox(*factory_, corner, 100, 100, 100)));
    const std::unique_ptr<VyrHybTrim> cut(
        VyrCreateTopTrimShell(factory_, &data_, bar, cutter, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    cut->Run();
    bar = Keep(cut->GetResult());
  }
  std::vector<VyrMathVector> shifts;
  for (VyrFace* const face : CellsOf<VyrFace>(bar)) {
    // The round faces go aside by 0.003 and the flat ones stay, with one entry for each face in
    // the order of the list.
    shifts.emplace_back(0, VyrAs<VyrCylinder>(face->GetSurface()) ? 0.003 : 0, 0);
  }
  VyrBody* const joined = Keep(JoinShiftedFaces(bar, shifts));
  joined->Completed(1);
  const auto flexible = MakeOperator(joined);
  VyrListPtrVyrFace flat{CellAt<VyrFace>(joined, {6, 0, kLength / 2})};
  flexible->SetFacesTransfo(flat, Shift({0.5, 0, 0}));
  ASSERT_EQ(flexible->Run(), 0);
  VyrBody* const result = Keep(flexible->GetResult());
  EXPECT_EQ(FindFaults(result), "");
  const double at = 6.5, half = std::acos(at / kRadius);
  // The sector that the flat leaves and the two triangles between it and the axis. At 6.5 the half
  // angle is about 0.863, and the area about 227.8 + 49.4 = 277.2.
  const double area = kRadius * kRadius * (VyrPI - half) + at * kRadius * std::sin(half);
  // The shift of 0.003 over the full width of 20 and the length of 40 makes 2.4, which is what the
  // volume may be off.
  EXPECT_NEAR(std::abs(MeasureVolume(result)), area * kLength, 0.003 * 2 * kRadius * kLength);
}

// Two open walls, one of them a part of a cylinder that ends with its face. Its rim meets the other wall twice, now
// before its end and now behind.
TEST_F(FlexiblePlusTest, MovesOpenWallsAlongARoundRim) {
  constexpr double kRadius = 5, kHeight = 10;
  // At this angle the circle about (13, 4) is at (13 - 3, 4 - 4), the end of the flat wall at (10,
  // 0). From there it runs to angle 0, at (18, 4), and its surface reaches no farther than that.
  const double start = std::atan2(-4, -3);
  PatchBody parts(*factory_);
  VyrPlane* const front = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 0, 1}));
  parts.AddFace(front, {parts.MakePolygon(front, {{0, 0}, {10, 0}, {10, kHeight}, {0, kHeight}})});
  parts.AddPatches(factory_->CreateCylinder(VyrMathAxis({13, 4, 0}), kRadius, start, 0, 0, kHeight), 1, 1);
  VyrBody* const walls = MakeFrozen(parts.MakeShell());
  // The middle of the arc, half-way up, so that the point lies on the round face.
  const VyrMathPoint middle(13 + kRadius * std::cos(start / 2), 4 + kRadius * std::sin(start / 2), kHeight / 2);
  VyrListPtrVyrFace flat{CellAt<VyrFace>(walls, {5, 0, 5})}, round{CellAt<VyrFace>(walls, middle)};
  for (const double by : {0.0, -0.5, 0.7}) {
    for (const VyrMathVector& way :
         {VyrMathVector(), VyrMathVector(1, 0, 0), VyrMathVector(-2, 0.4, 0), VyrMathVector(0, -0.6, 0)}) {
      // With neither wall moved there would be nothing to run. Below, a wall without a shift is
      // not given at all, so there are runs with one wall and runs with both.
      if (by == 0 && way.Norm() == 0) continue;
      SCOPED_TRACE(std::to_string(by) + " " + std::to_string(way.GetX()));
      const auto flexible = MakeOperator(walls);
      if (by != 0) flexible->SetFacesTransfo(flat, Shift({0, by, 0}));
      if (way.Norm() > 0) flexible->SetFacesTransfo(round, Shift(way));
      ASSERT_EQ(flexible->Run(), 0);
      VyrBody* const result = Keep(flexible->GetResult());
      EXPECT_EQ(FindFaults(result), "");
      // The flat wall meets the circle below its centre, 4 + way - by under it. Without a move
      // this is asin(0.8), about 0.927; with the flat at 0.7 it is asin(0.66), about 0.721.
      const double turn = std::asin((4 + way.GetY() - by) / kRadius);
      // The flat part ends at the left of the two places where the line meets the circle, and the
      // arc goes on from there to angle 0. Without a move that is 13 - 3 = 10 and 5 x 2.214; with
      // the flat at 0.7 it ends near 9.24, before its old end.
      const double length = 13 + way.GetX() - kRadius * std::cos(turn) + kRadius * (VyrPI - turn);
      EXPECT_NEAR(MeasureArea(result), length * kHeight, 1e-3);
    }
  }
}

// The front stands 0.03 before the sides. A steep lid meets them farther apart than they end in the body.
TEST_F(FlexiblePlusTest, MovesASteepLidThatEndsOnGaps) {
  // The lid climbs 17 over 10, so across the 0.03 in front it rises by 0.051, a little more than
  // the 0.05 allowed for joining.
  const VyrMathVector x(40, 0, 0), y(0, 10, 17), z(0, 0, 20);
  VyrListPtrVyrBody sheets{
      Keep(MakeSheet(*factory_, {0, -0.03, 0}, x, z)), Keep(MakeSheet(*factory_, {0, 10, 17}, z, x)),
      Keep(MakeSheet(*factory_, {0, 0, 0}, z, y)),     Keep(MakeSheet(*factory_, {40, 0, 0}, y, z)),
      Keep(MakeSheet(*factory_, {0, 0, 0}, y, x)),     Keep(MakeSheet(*factory_, {0, 0, 20}, x, y))};
  VyrBody* const body = Keep(JoinSheets(sheets, 0.05));
  const auto flexible = MakeOperator(body);
  // The middle of the lid: half of 40, half of 10, and 20 + 17 / 2 = 28.5.
  VyrListPtrVyrFace lid{CellAt<VyrFace>(body, {20, 5, 28.5})};
  flexible->SetFacesTransfo(lid, Shift({0, 0, 5}));
  ASSERT_EQ(flexible->Run(), 0);
  VyrBody* const result = Keep(flexible->GetResult());
  EXPECT_EQ(FindFaults(result), "");
  // Floor and lid are parallel, so the volume is their ground of 40 x 10 times the distance along
  // z, which grows from 20 to 25. The strip before the sides, 0.03 x 40 x 25 = 30, is left open by
  // the allowance.
  EXPECT_NEAR(std::abs(MeasureVolume(result)), 40 * 10 * 25, 0.03 * 40 * 25);
}

// Its foot lies beyond the end of the old side then.
TEST_F(FlexiblePlusTest, MovesTheTipOfATurnedPart) {
  const double foot = 10, rim = 9.5, height = 6, top = 12;
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 0, 1}));
  PatchBody outline(*factory_);
  // Half a section, with its first and last corner on the axis: a side that leans in from 10 to
  // 9.5 over a height of 6, and above it a flat cone up to 12.
  outline.AddFace(plane, {outline.MakePolygon(plane, {{0, 0}, {foot, 0}, {rim, height}, {0, top}})});
  VyrRevolBasic turn(factory_, &data_, Keep(outline.MakeShell()), VyrMathAxis(), 0, Vyr2PI, 0);
  turn.SetSurfacicResult(0);
  turn.Run();
  VyrBody* const part = MakeFrozen(turn.GetResult());
  for (const double up : {-1.0, 1.0}) {
    VyrListPtrVyrFace tip;
    for (VyrFace* const face : CellsOf<VyrFace>(part)) {
      VyrMathBox box;
      face->GetBoundingBox(box);
      // The upper cone has its centre at z = 9, the lower side at 3 and the foot at 0. So this
      // picks the tip, in however many faces it comes.
      if (box.GetCenter().GetZ() > height) tip.Append(face);
    }
    const auto flexible = MakeOperator(part);
    flexible->SetFacesTransfo(tip, Shift({0, 0, up}));
    ASSERT_EQ(flexible->Run(), 0) << up;
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    // Where the two sides of the outline meet now.
    const double in = (foot - rim) / height, slope = (top - height) / rim;
    // The lower side is r = foot - in x z and the tip z = top + up - slope x r; putting one into
    // the other gives this. With the tip raised by 1 they meet at z = 7.06 and r = 9.41, above the
    // old rim at 6, and lowered by 1 at z = 4.94 and r = 9.59.
    const double z = (top + up - slope * foot) / (1 - slope * in), r = foot - in * z;
    // A cut cone from the foot to the new rim, and a full cone on top of it.
    const double volume = VyrPI / 3 * (z * (foot * foot + foot * r + r * r) + (top + up - z) * r * r);
    EXPECT_NEAR(MeasureVolume(result), volume, 0.01) << up;
  }
}

// Both poles lie on its rim. No face can hold them both inside.
TEST_F(FlexiblePlusTest, MovesTheFlatOfHalfABall) {
  const double radius = 10;
  // The third direction is x, so the poles are at (-10, 0, 0) and (10, 0, 0). The cut at z = 0
  // goes through both of them.
  VyrBody* const whole =
      Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(VyrMathO, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), radius)));
  VyrBody* const cutter = Keep(MakeFreeShells(MakeBox(*factory_, {-20, -20, 0}, 40, 40, 40)));
  const std::unique_ptr<VyrHybTrim> cut(
      VyrCreateTopTrimShell(factory_, &data_, whole, cutter, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  cut->Run();
  VyrBody* const ball = Keep(cut->GetResult());
  // Run is not checked in here, since one of the calls is meant to throw. The exception passes
  // through to the caller.
  const auto move = [&](double by) {
    const auto flexible = MakeOperator(ball);
    VyrListPtrVyrFace faces{CellAt<VyrFace>(ball, {0, 0, 0})};
    flexible->SetFacesTransfo(faces, Shift({0, 0, by}));
    flexible->Run();
    return Keep(flexible->GetResult());
  };
  VyrBody* const cap = move(-1);
  EXPECT_EQ(FindFaults(cap), "");
  // Going down by 1 leaves a cap 9 high: pi x 9^2 x (3 x 10 - 9) / 3. Going up, the face would
  // have to take in both poles, and this is refused.
  EXPECT_NEAR(MeasureVolume(cap), VyrPI * 81 * (3 * radius - 9) / 3, 0.01);
  EXPECT_THROW(move(1), VyrTopOpIntError);
}

// The surface of the round wall ends with the face. Where the rims of both lids stand outside it, each end of the flat
// comes as near to either end of a rim.
TEST_F(FlexiblePlusTest, MovesTheFlatOfARoundBar) {
  const double radius = 10, height = 20, depth = 6, angle = std::acos(depth / radius);
  const double half = radius * std::sin(angle);
  for (const double gap : {0.0, 0.03}) {
    // The cylinder is made only as long as its face, from acos(0.6) round to 2 pi less that. When
    // the flat goes inwards or outwards, the surface has to be cut or has to go on.
    VyrListPtrVyrBody sheets{Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(VyrMathAxis(), radius, angle,
                                                                                      Vyr2PI - angle, 0, height))),
                             Keep(MakeSheet(*factory_, {depth, -half, 0}, {0, 2 * half, 0}, {0, 0, height}))};
    for (const double z : {0.0, height}) {
      VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, z}));
      PatchBody lid(*factory_);
      // The lids may be wider than the wall by the gap, but end at the same flat. So their corners
      // lie farther out: at a radius of 10.03 they are at y = 8.037 instead of 8.
      const double rim = radius + gap, end = std::acos(depth / rim), y = rim * std::sin(end);
      lid.AddFace(plane, {{{factory_->CreatePCircle(plane, {0, 0, plane}, rim, end, Vyr2PI - end)},
                           {factory_->CreatePLine(plane, {depth, -y, plane}, {depth, y, plane})}}});
      sheets.Append(Keep(lid.MakeShell()));
    }
    VyrBody* const bar = Keep(JoinSheets(sheets, 0.1));
    for (const double by : {0.5, -0.5}) {
      const auto flexible = MakeOperator(bar);
      VyrListPtrVyrFace flat{CellAt<VyrFace>(bar, {depth, 0, height / 2})};
      flexible->SetFacesTransfo(flat, Shift({by, 0, 0}));
      ASSERT_EQ(flexible->Run(), 0) << by;
      VyrBody* const result = Keep(flexible->GetResult());
      EXPECT_EQ(FindFaults(result), "");
      const double cut = std::acos((depth + by) / radius);
      const double area = radius * radius * (VyrPI - cut + std::sin(cut) * std::cos(cut));
      // With a gap the measured volume may differ by a ring 0.03 wide around the wall, about 37.7.
      // Without one, 0.001 is allowed.
      EXPECT_NEAR(std::abs(MeasureVolume(result)), area * height, 1e-3 + gap * Vyr2PI * radius * height) << by;
    }
  }
}

// A pin stands out of the wall that moves, so that the arcs on it grow past the place where their circle begins. The
// floor of a pocket is left in pieces by the two cuts that made it, along lines or along arcs.
TEST_F(FlexiblePlusTest, MovesWallsOfFeaturesThatRunIntoEachOther) {
  const auto trim = [&](VyrBody* first, VyrBody* second, VyrHybSelectionMode sides) {
    // The second body is kept in here, while the first must be kept by the caller, as one body may
    // be the first of several trims.
    const std::unique_ptr<VyrHybTrim> cut(
        VyrCreateTopTrimShell(factory_, &data_, first, Keep(second), sides, NO_EXTRAPOLATION));
    cut->Run();
    return Keep(cut->GetResult());
  };
  const auto makeBlock = [&](const VyrMathPoint& corner, double x, double y, double z) {
    return MakeFreeShells(MakeBox(*factory_, corner, x, y, z));
  };
  const double radius = 5.7, inside = 5, way = 0.3;
  // The segment that a line at the given distance from the axis cuts from the circle. For the
  // radius of 5.7 it is about 2.59 at 5 and 1.13 at 5.3.
  const auto getSegment = [&](double depth) {
    return radius * radius * std::acos(depth / radius) - depth * std::sqrt(radius * radius - depth * depth);
  };
  // The axis stands 5 inside the wall at x = 100, so the pin sticks out by 0.7. It starts at z =
  // 10 and rises above the block, which ends at 20.
  VyrBody* const pin =
      MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis({95, 25, 10}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), radius, 20));
  // The first cut of the pocket, open towards y = 0: x from 62.5 to 77.5, y up to 15, and 10 deep.
  VyrBody* const pocket =
      trim(Keep(makeBlock({0, 0, 0}, 100, 60, 20)), makeBlock({62.5, -5, 10}, 15, 20, 30), NEGATIVE_POSITIVE_SIDE);
  const struct {
    VyrBody* part;
    std::vector<VyrMathPoint> walls;
    VyrMathVector way;
    // By how much the volume must change. In the first case the wall gains 0.3 x 60 x 20 = 360,
    // less what the pin filled already over the 10 that they share, which leaves about 345.4. In
    // the second, the two cuts overlap over a width of 7.5, and as the moved one draws back by
    // 0.3, 10 x 7.5 x 0.3 = 22.5 more is cut away. In the third, the bore leaves the other cut in
    // the same way, by the difference of two segments, about 14.6.
    double more;
  } cases[] = {
      {trim(Keep(makeBlock({0, 0, 0}, 100, 60, 20)), pin, NEGATIVE_NEGATIVE_SIDE),
       {{100, 50, 10}},
       {way, 0, 0},
       way * 60 * 20 - 10 * (getSegment(inside) - getSegment(inside + way))},
      {trim(pocket, makeBlock({60, 10, 10}, 10, 10, 30), NEGATIVE_POSITIVE_SIDE),
       {{60, 15, 15}, {61, 10, 15}, {65, 20, 15}, {70, 18, 15}},
       {0, way, 0},
       -10 * 7.5 * way},
      {trim(trim(Keep(makeBlock({0, 0, 0}, 100, 60, 20)),
                 MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({75, 40, 10}, {0, 0, 1}), radius, 30)),
                 NEGATIVE_POSITIVE_SIDE),
            makeBlock({70, 40 + inside, 10}, 20, 10, 30), NEGATIVE_POSITIVE_SIDE),
       {{75 + radius * std::sqrt(0.5), 40 - radius * std::sqrt(0.5), 15},
        {75 - radius * std::sqrt(0.5), 40 - radius * std::sqrt(0.5), 15}},
       {0, -way, 0},
       -10 * (getSegment(inside) - getSegment(inside + way))},
  };
  for (const auto& [part, walls, shift, more] : cases) {
    // All cuts are done by then, and the operator gets the completed body.
    part->Completed(1);
    VyrListPtrVyrFace faces;
    for (const VyrMathPoint& wall : walls) faces.Append(CellAt<VyrFace>(part, wall));
    const auto flexible = MakeOperator(part);
    flexible->SetFacesTransfo(faces, Shift(shift));
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result) - MeasureVolume(part), more, 0.01);
  }
}

// The rim of its floor is one arc, which ends before the walls beside it or passes them as the bore moves.
TEST_F(FlexiblePlusTest, MovesBlindBoresOverACornerAndOverASide) {
  // Keeps the part and the tool but not the result, so that a caller can cut again and keep the
  // last one.
  const auto cut = [&](VyrBody* part, VyrBody* tool) {
    const std::unique_ptr<VyrHybTrim> trim(VyrCreateTopTrimShell(
        factory_, &data_, Keep(part), Keep(MakeFreeShells(tool)), NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    // The two halves of a bore are to become one face, which is why one point on the wall and one
    // on the floor name the whole bore below.
    trim->SetSimplifyMode(1);
    trim->Run();
    return trim->GetResult();
  };
  const auto make = [&](const VyrMathPoint& foot) {
    VyrBody* const pocket =
        cut(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 40, 20)), MakeBox(*factory_, {10, 20, -5}, 20, 15, 30));
    return Keep(cut(pocket, MakeCylinder(*factory_, VyrMathAxis(foot), 4, 30)));
  };
  // The pocket has a corner at (30, 20), and the first bore, 4 wide around (28, 21), covers it.
  // The second, around (59, 10), breaks through the side at x = 60.
  for (const VyrMathPoint& foot : {VyrMathPoint(28, 21, 8), VyrMathPoint(59, 10, 8)}) {
    VyrBody* const part = make(foot);
    VyrListPtrVyrFace bore{CellAt<VyrFace>(part, foot + VyrMathVector(0, -4, 6)),
                           CellAt<VyrFace>(part, foot + VyrMathVector(0, -3, 0))};
    // Four directions, one in each quarter of the circle, with a way of 1. So the bore goes
    // towards the walls beside it and away from them.
    for (const double turn : {0.5, 2.0, 3.6, 5.2}) {
      const VyrMathVector by(std::cos(turn), std::sin(turn), 0);
      const auto move = MakeOperator(part);
      move->SetFacesTransfo(bore, Shift(by));
      ASSERT_EQ(move->Run(), 0) << turn;
      // No formula is needed, since the same part made with the bore in its new place gives the
      // volume to expect.
      EXPECT_NEAR(MeasureVolume(Keep(move->GetResult())), MeasureVolume(make(foot + by)), 0.01) << turn;
    }
  }
}

// The end of its rim moves beyond the axis of the gallery, where the wall turns to the other side.
TEST_F(FlexiblePlusTest, MovesABlindBoreOverTheAxisOfAGallery) {
  const auto make = [&](const VyrMathPoint& foot) {
    VyrBody* part = MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 60, 60));
    // The gallery runs along x through the whole block, with a radius of 3.2 around y = 34.1 and z
    // = 27.15. Its top, at z = 30.35, lies just above the floor of the bore at 30, so the two run
    // into each other.
    const VyrMathAxis gallery({-10, 34.1, 27.15}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0});
    for (VyrBody* const tool :
         {MakeCylinder(*factory_, VyrMathAxis(foot), 3.3, 80), MakeCylinder(*factory_, gallery, 3.2, 80)}) {
      const std::unique_ptr<VyrHybTrim> trim(VyrCreateTopTrimShell(
          factory_, &data_, Keep(part), Keep(MakeFreeShells(tool)), NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
      trim->SetSimplifyMode(1);
      trim->Run();
      part = trim->GetResult();
    }
    return Keep(part);
  };
  const VyrMathPoint foot(30, 30, 30);
  // In y the bore ends at 33.3 at first, before the axis of the gallery at 34.1. After the move it
  // ends at 35, behind it.
  const VyrMathVector by(0.75, 1.7, 0);
  VyrBody* const part = make(foot);
  VyrListPtrVyrFace bore;
  for (const VyrMathVector& at : {VyrMathVector(0, -3.3, 16), VyrMathVector(0, 3.3, 16), VyrMathVector(0, -2, 0)}) {
    // Two points on opposite sides of the wall may belong to one face. It goes into the list once,
    // for otherwise the same face would be moved twice.
    bore.AppendIfAbsent(CellAt<VyrFace>(part, foot + at));
  }
  const auto move = MakeOperator(part);
  move->SetFacesTransfo(bore, Shift(by));
  ASSERT_EQ(move->Run(), 0);
  EXPECT_NEAR(MeasureVolume(Keep(move->GetResult())), MeasureVolume(make(foot + by)), 0.01);
}

// Its rim ends on the line between the halves of the gallery, beside whose axis it stands.
TEST_F(FlexiblePlusTest, ChangesAGalleryAndABoreThatEndsOnItsAxis) {
  const auto drill = [&](VyrBody* part, const VyrMathAxis& axis, double radius, double length) {
    VyrBody* const tool = Keep(MakeFreeShells(MakeCylinder(*factory_, axis, radius, length)));
    const std::unique_ptr<VyrHybTrim> cut(
        VyrCreateTopTrimShell(factory_, &data_, part, tool, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    cut->Run();
    return Keep(cut->GetResult());
  };
  const auto getAxis = [](const VyrMathVector& by) {
    // The gallery begins with the direction y, so its halves meet in lines at y = 35 and y = 25,
    // both at z = 30, the height at which the bore ends.
    return VyrMathAxis(VyrMathPoint(-5, 30, 30) + by, {0, 1, 0}, {0, 0, 1}, {1, 0, 0});
  };
  // The axis stands 2 beside that of the gallery. The line at y = 35 is 3 away from it and the one
  // at y = 25 is 7 away, so a bore with a radius between 3 and 7 reaches the first line alone.
  const VyrMathAxis upright({30, 32, 30});
  const auto make = [&](const VyrMathVector& by, double radius, double port) {
    VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 60, 60)));
    return drill(drill(block, getAxis(by), radius, 70), upright, port, 40);
  };
  const auto check = [&](VyrBody* result, VyrBody* wanted) {
    // The result is kept before anything else is asked, so both measurements work on a body that
    // the fixture holds.
    EXPECT_EQ(FindFaults(Keep(result)), "");
    EXPECT_NEAR(MeasureVolume(result), MeasureVolume(wanted), 0.01);
  };
  // The last radius reaches both lines, the others one. The changes by 0.3 and -0.5 further down
  // leave each on its side of 3 and 7.
  for (const double port : {5.0, 4.0, 6.2, 7.6}) {
    VyrBody* const part = make({}, 5, port);
    part->Completed(1);
    VyrListPtrVyrFace gallery, bore;
    for (VyrFace* const face : CellsOf<VyrFace>(part)) {
      const VyrCylinder* const wall = VyrAs<VyrCylinder>(face->GetSurface());
      // An axis along x belongs to the gallery and an upright one to the bore. The choice names
      // the list to which the face is added.
      if (wall) (std::abs(wall->GetAxis().GetThirdDirection().GetX()) > 0.5 ? gallery : bore).Append(face);
    }
    // Gives the walls a wider or narrower cylinder about the same axis instead of a shift. One
    // surface serves for both halves.
    const auto widen = [&](const VyrListPtrVyrFace& walls, const VyrMathAxis& axis, double radius) {
      const std::unique_ptr<VyrTopFlexibleBRep> change(VyrCreateFlexibleBRepOperator(factory_, &data_, part));
      VyrSurface* const wide = Keep(factory_->CreateCylinder(axis, radius, 0, 2 * VyrPI, 0, 70));
      for (VyrFace* const wall : walls) change->SetNewSurface(wall, wide);
      for (VyrEdge* const edge : CellsOf<VyrEdge>(part)) {
        const auto isBeside = [&](const VyrFace* wall) { return CellsOf<VyrEdge>(wall).Locate(edge) != 0; };
        // An edge that belongs to two of the walls is the line between the halves. It has no
        // corner to be found by crossing surfaces, as both sides get the same one, so it is named
        // as a tangent edge.
        if (std::ranges::count_if(walls, isBeside) == 2) change->SetCanonicalTangentEdge(edge);
      }
      EXPECT_EQ(change->Run(), 0);
      return change->GetResult();
    };
    for (const double by : {0.3, -0.5}) {
      // Along the bore, too: then the line lies elsewhere on the gallery.
      for (const VyrMathVector& way : {VyrMathVector(0, by, 0), VyrMathVector(0, 0, by), VyrMathVector(0, by, by)}) {
        // The gallery alone moves, so the comparison body shifts its axis and leaves the bore
        // where it was.
        const auto move = MakeOperator(part);
        move->SetFacesTransfo(gallery, Shift(way));
        ASSERT_EQ(move->Run(), 0) << by;
        check(move->GetResult(), make(way, 5, port));
      }
      check(widen(gallery, getAxis({}), 5 + by), make({}, 5 + by, port));
      check(widen(bore, upright, port + by), make({}, 5, port + by));
    }
    // A place that the host gives an end of the line holds.
    const VyrListPtrVyrVertex corners = CellsOf<VyrVertex>(part);
    // The line between the halves ends at (60, 35, 30) on the outer side of the block, and this
    // looks for that corner.
    const auto end = std::ranges::find_if(corners, [](auto* at) {
      return at->GetMathPoint().DistanceTo({60, 35, 30}) < 0.01;
    });
    const auto held = MakeOperator(part);
    held->SetFacesTransfo(gallery, Shift({0, 0, 0.3}));
    // The corner is held at z = 30.3, where the shift of the gallery alone would bring it. The
    // foot of the bore stays at 30, and the line has to leave its old place on the gallery for it,
    // so the two do not go together.
    held->SetVertexPoint(*end, (*end)->GetMathPoint() + VyrMathVector(0, 0, 0.3), 0);
    EXPECT_THROW(held->Run(), VyrError);
    // From 7 on it reaches the other line, too.
    EXPECT_THROW(widen(bore, upright, port > 7 ? 6.8 : 7.2), VyrError);
  }
}

// Where the drill has cut the halves of the gallery, one edge lies on a part of another one's curve.
TEST_F(FlexiblePlusTest, MovesAGalleryIntoWhichADrillHasGone) {
  const auto cut = [&](VyrBody* part, VyrBody* tool) {
    const std::unique_ptr<VyrHybTrim> trim(
        VyrCreateTopTrimShell(factory_, &data_, part, Keep(tool), NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    trim->SetSimplifyMode(1);
    trim->Run();
    return Keep(trim->GetResult());
  };
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({30, 32.6, 60}, {1, 0, 0}, {0, 0, -1}));
  PatchBody outline(*factory_);
  // The drill in half a section, with v running down from the top of the block. It is 4.7 wide,
  // starts 5 above the block and goes straight down for 33, to z = 27, then comes to its point at
  // z = 24, below the gallery.
  outline.AddFace(plane, {outline.MakePolygon(plane, {{0, -5}, {4.7, -5}, {4.7, 33}, {0, 36}})});
  VyrBody* const half = Keep(outline.MakeShell());
  // Makes the gallery in its shifted place and then the same drill, so that it gives both the part
  // to be moved and the one to compare with.
  const auto make = [&](const VyrMathVector& by) {
    VyrBody* const gallery = MakeFreeShells(
        MakeCylinder(*factory_, VyrMathAxis(VyrMathPoint(-5, 30, 30) + by, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), 3.6, 70));
    VyrRevolBasic turn(factory_, &data_, half, VyrMathAxis({30, 32.6, 60}, {1, 0, 0}, {0, -1, 0}, {0, 0, -1}), 0,
                       Vyr2PI, 0);
    turn.SetSurfacicResult(0);
    turn.Run();
    return cut(cut(Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 60, 60))), gallery), turn.GetResult());
  };
  VyrBody* const part = make({});
  VyrListPtrVyrFace gallery;
  for (VyrFace* const face : CellsOf<VyrFace>(part)) {
    const VyrCylinder* const wall = VyrAs<VyrCylinder>(face->GetSurface());
    // The drill has a cylinder of its own, and the direction of the axis tells the two apart.
    if (wall && std::abs(wall->GetAxis().GetThirdDirection().GetX()) > 0.5) gallery.Append(face);
  }
  const VyrMathVector by(0, 0.06, 0.29);
  const auto move = MakeOperator(part);
  move->SetFacesTransfo(gallery, Shift(by));
  ASSERT_EQ(move->Run(), 0);
  VyrBody* const moved = Keep(move->GetResult());
  EXPECT_EQ(FindFaults(moved), "");
  EXPECT_NEAR(MeasureVolume(moved), MeasureVolume(make(by)), 0.01);
}

// The wall on its right passes the circle again half-way along the arc, and its true corner lies before the old start.
TEST_F(FlexiblePlusTest, MovesARoundWallAlongItsNeighbours) {
  const double radius = 10, height = 5;
  const VyrMathPoint2D right(13, -10), left(-10, -10);
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const auto at = [&](const VyrMathPoint2D& point) { return VyrSurParam(point.GetX(), point.GetY(), floor); };
  PatchBody outline(*factory_);
  // The wall on the right comes up from (13, -10) to the circle at (10, 0), and the one on the
  // left goes down from (0, 10) to (-10, -10). Neither touches the circle smoothly.
  outline.AddFace(floor, {{{factory_->CreatePLine(floor, at(right), at({radius, 0}))},
                           {factory_->CreatePCircle(floor, at({0, 0}), radius, 0, VyrPIBY2)},
                           {factory_->CreatePLine(floor, at({0, radius}), at(left))},
                           {factory_->CreatePLine(floor, at(left), at(right))}}});
  VyrPrismBasic push(factory_, &data_, Keep(outline.MakeShell()), VyrMathDirection(0, 0, 1), 0, height);
  push.SetSurfacicResult(0);
  push.Run();
  VyrBody* const part = MakeFrozen(push.GetResult());
  const auto flexible = MakeOperator(part);
  VyrListPtrVyrFace wall{CellAt<VyrFace>(part, {radius * std::sqrt(0.5), radius * std::sqrt(0.5), height / 2})};
  flexible->SetFacesTransfo(wall, Shift({0, 1, 0}));
  ASSERT_EQ(flexible->Run(), 0);
  VyrBody* const result = Keep(flexible->GetResult());
  EXPECT_EQ(FindFaults(result), "");
  // Where the walls pass the circle about (0, 1).
  const double t = (8 - std::sqrt(64 - 4.36)) / 2.18, s = (36 - std::sqrt(1296 + 380)) / 10;
  // The right wall is (10 - 0.3 t, t), and on the moved circle 1.09 t^2 - 8 t + 1 = 0. The smaller
  // root, 0.127, is the corner, while the other one, about 7.2, lies half-way along the arc. The
  // left wall is (-s, 10 - 2 s) with 5 s^2 - 36 s - 19 = 0, and s = -0.49 puts the corner above
  // the old end of that wall.
  const VyrMathPoint2D first(radius - 0.3 * t, t), last(-s, radius - 2 * s), centre(0, 1);
  const double turn = std::atan2((first - centre) ^ (last - centre), (first - centre) * (last - centre));
  // The area of the four corners, from the cross products of neighbours. The piece between the
  // chord and the arc is added below.
  const double straight = ((right ^ first) + (first ^ last) + (last ^ left) + (left ^ right)) / 2;
  const double area = straight + radius * radius * (turn - std::sin(turn)) / 2;
  EXPECT_NEAR(MeasureVolume(result), area * height, 1e-3);
}

// The rim lies on one half of the ball, or the seam of the ball crosses it: where the pin has its own, or between.
TEST_F(FlexiblePlusTest, MovesABallUnderAPin) {
  const VyrMathAxis upright, turned({0, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, 0, 1});
  const VyrMathAxis lying({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0});
  // In the first pair the poles of the ball lie on x, in the others on the axis of the pin. In the
  // last pair the pin starts a quarter turn away from the ball.
  for (const auto& [ballAxis, pinAxis] : {std::pair(lying, upright), {upright, upright}, {upright, turned}}) {
    VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, ballAxis, 5)));
    VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, pinAxis, 3, 20)));
    for (const bool isSplit : {false, true}) {
      const std::unique_ptr<VyrHybTrim> join(
          VyrCreateTopTrimShell(factory_, &data_, ball, pin, NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
      // The result stays open for changes, since its rim may be divided below. It is completed
      // after that.
      join->SetFreezeMode(0);
      join->Run();
      VyrBody* const knob = Keep(join->GetResult());
      // The rim is where a pin of radius 3 leaves a ball of radius 5, at z = sqrt(25 - 9) = 4. The
      // point is the centre of the box of one half circle.
      if (isSplit) DivideEdge(knob, CellAt<VyrEdge>(knob, {0, 1.5, 4}), 1);
      VyrListPtrVyrFace halves;
      for (VyrFace* const face : CellsOf<VyrFace>(knob)) {
        if (VyrAs<VyrSphere>(face->GetSurface())) halves.Append(face);
      }
      knob->Completed(1);
      const auto flexible = MakeOperator(knob);
      flexible->SetFacesTransfo(halves, Shift({0, 0, 1}));
      ASSERT_EQ(flexible->Run(), 0);
      // The end of the pin stays at 20 while the ball rises along it by 1. The ball keeps its
      // size, so what goes is a piece of the free pin: pi x 9 x 1.
      EXPECT_NEAR(MeasureVolume(Keep(flexible->GetResult())), MeasureVolume(knob) - 9 * VyrPI, 1e-3);
    }
  }
}

// Beyond the wall on its right the arc would run back to it, with the matter on its other side.
TEST_F(FlexiblePlusTest, RefusesARoundWallThatWouldTurnOver) {
  const double radius = 3, length = 10, middle = length - radius;
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const auto line = [&](double x0, double y0, double x1, double y1) {
    return PatchBody::Side{factory_->CreatePLine(plane, {x0, y0, plane}, {x1, y1, plane})};
  };
  PatchBody outline(*factory_);
  // A square of 10 with its upper right corner rounded, and the arc is smooth to both lines. The
  // round face is the one that is not flat.
  outline.AddFace(plane, {{line(0, 0, length, 0),
                           line(length, 0, length, middle),
                           {factory_->CreatePCircle(plane, {middle, middle, plane}, radius, 0, VyrPIBY2)},
                           line(middle, length, 0, length),
                           line(0, length, 0, 0)}});
  VyrPrismBasic push(factory_, &data_, Keep(outline.MakeShell()), VyrMathDirection(0, 0, 1), 0, 5);
  push.SetSurfacicResult(0);
  push.Run();
  VyrBody* const bar = MakeFrozen(push.GetResult());
  VyrListPtrVyrFace wall;
  for (VyrFace* const face : CellsOf<VyrFace>(bar)) {
    if (!face->IsFlat()) wall.Append(face);
  }
  for (const short check : {0, 1, 2}) {
    const auto flexible = MakeOperator(bar);
    // The centre of the arc goes from x = 7 to 11, beyond the wall at x = 10. The arc touches the
    // roof at x = 11, outside the bar, and could get to the wall only by turning back.
    flexible->SetFacesTransfo(wall, Shift({4, 0, 0}));
    // The refusal must not hang on the check of the result, so it is wanted in each of the modes
    // used here.
    flexible->SetCheckResultMode(check);
    EXPECT_THROW(flexible->Run(), VyrTopOpIntError) << check;
  }
}

// It passes the roof at a flat angle, and again much nearer to the former corner, where it would stand out above. Or it
// stands out already, and nearly smoothly so.
TEST_F(FlexiblePlusTest, MovesARoundWallAlongItsRoof) {
  const struct {
    double top;
    // The corner then lies on the far side of the highest point of the circle. At 9.99984 it is
    // about 0.057 beyond it, and the arc rises above the roof by 0.00016.
    bool standsOut;
  } cases[] = {{9.8, false}, {9.99984, true}};
  for (const auto& [top, standsOut] : cases) {
    const double radius = 10, bottom = 7.3, left = -10, height = 5;  // seen from the axis of the wall
    const VyrMathPoint2D corner((standsOut ? -1 : 1) * std::sqrt(radius * radius - top * top), top),
        foot(std::sqrt(radius * radius - bottom * bottom), bottom);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
    const auto at = [&](const VyrMathPoint2D& point) { return VyrSurParam(point.GetX(), point.GetY(), plane); };
    const double start = std::atan2(foot.GetY(), foot.GetX()), end = std::atan2(corner.GetY(), corner.GetX());
    PatchBody outline(*factory_);
    outline.AddFace(plane, {{{factory_->CreatePCircle(plane, at({0, 0}), radius, start, end)},
                             {factory_->CreatePLine(plane, at(corner), at({left, top}))},
                             {factory_->CreatePLine(plane, at({left, top}), at({left, bottom}))},
                             {factory_->CreatePLine(plane, at({left, bottom}), at(foot))}}});
    VyrPrismBasic push(factory_, &data_, Keep(outline.MakeShell()), VyrMathDirection(0, 0, 1), 0, height);
    push.SetSurfacicResult(0);
    push.Run();
    VyrBody* const part = MakeFrozen(push.GetResult());
    const double middle = (start + end) / 2, right = 4.25, up = 0.15;
    // Seen from the moved axis, the first roof is at 9.65 and crosses the circle about 2.62 to
    // either side, at x = 6.87 and 1.63. The old corner was at 1.99, so the nearer one of the two
    // is not the right one.
    const auto flexible = MakeOperator(part);
    VyrListPtrVyrFace wall{CellAt<VyrFace>(part, {radius * std::cos(middle), radius * std::sin(middle), height / 2})};
    flexible->SetFacesTransfo(wall, Shift({right, up, 0}));
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    // Between the axis and the circle, below a height.
    const auto getArea = [&](double y) {
      return (y * std::sqrt(radius * radius - y * y) + radius * radius * std::asin(y / radius)) / 2;
    };
    // The part of a quarter disc below the roof, and the rest of it above.
    const double below = getArea(top - up), above = getArea(radius) - below;
    // Left of the axis there is a rectangle from -10 to 4.25, as high as from the bottom to the
    // roof. Right of it comes the area under the circle between the two heights. Where the arc
    // stands out, the cap above the roof counts on both sides of the axis.
    const double area = below + (standsOut ? 2 * above : 0) - getArea(bottom - up) + (right - left) * (top - bottom);
    EXPECT_NEAR(MeasureVolume(result), area * height, 1e-4);
  }
}

// A cone beside a torus: its meridian crosses an arc that ends with the face, and crosses it again farther on.
TEST_F(FlexiblePlusTest, MovesAConeBesideARoundRim) {
  const VyrMathPoint2D centre(24, 4), inner(20, 10);
  // The steep start puts the outer corner at (28, 10), level with the inner one. The line of the
  // cone would touch the circle at the angle atan(0.4), so the flat start is just 0.02 away from
  // that.
  const double radius = std::sqrt(52), lean = 0.4, steep = std::atan2(6, 4), flat = std::atan(lean) + 0.02;
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 0, 1}));
  const auto at = [&](const VyrMathPoint2D& point) { return VyrSurParam(point.GetX(), point.GetY(), plane); };
  // In the second case the line passes the circle at a flat angle, and the corner goes much farther than the cone.
  const struct { double start, up; } cases[] = {{steep, 1}, {steep, -1}, {flat, -0.1}};
  for (const auto& [start, up] : cases) {
    const double end = VyrPI - steep;
    const VyrMathPoint2D outer = centre + VyrMathVector2D(std::cos(start), std::sin(start)) * radius;
    // Follows the line of the cone down to the floor, going out by 0.4 for each unit of height.
    // From (28, 10) it arrives at 32.
    const VyrMathPoint2D foot(outer.GetX() + lean * outer.GetY(), 0);
    PatchBody outline(*factory_);
    outline.AddFace(plane, {{{factory_->CreatePLine(plane, at({20, 0}), at(foot))},
                             {factory_->CreatePLine(plane, at(foot), at(outer))},
                             {factory_->CreatePCircle(plane, at(centre), radius, start, end)},
                             {factory_->CreatePLine(plane, at(inner), at({20, 0}))}}});
    VyrBody* const sheet = Keep(outline.MakeShell());
    // Once as a closed ring, and once as a part of it with two flat ends, which have to follow the
    // cone as well.
    for (const double angle : {Vyr2PI, 2.0}) {
      VyrRevolBasic turn(factory_, &data_, sheet, VyrMathAxis(), 0, angle, 0);
      turn.SetSurfacicResult(0);
      turn.Run();
      VyrBody* const ring = MakeFrozen(turn.GetResult());
      VyrListPtrVyrFace cone;
      for (VyrFace* const face : CellsOf<VyrFace>(ring)) {
        if (VyrAs<VyrCone>(face->GetSurface())) cone.Append(face);
      }
      const auto flexible = MakeOperator(ring);
      flexible->SetFacesTransfo(cone, Shift({0, 0, up}));
      ASSERT_EQ(flexible->Run(), 0) << angle << " " << up;
      VyrBody* const result = Keep(flexible->GetResult());
      EXPECT_EQ(FindFaults(result), "");
      // The upper place where the moved line passes the circle.
      const VyrMathVector2D way = (outer - foot) * (1 / (outer - foot).Norm()),
                            from = foot + VyrMathVector2D(0, up) - centre;
      // From the start of the line to the place where it comes closest to the centre. Half the
      // chord farther on it leaves the circle, and that is the upper corner.
      const double along = -(from * way);
      const double half = std::sqrt(radius * radius - (from + way * along).SquareNorm());
      // The foot stays on the floor at z = 0, so with the cone raised by up it moves out by 0.4
      // times as much.
      const VyrMathPoint2D corner = centre + from + way * (along + half), low(foot.GetX() + lean * up, 0);
      // Distance from the axis, summed over the triangles of the straight part and the segment of the circle.
      double moment = 0;
      const VyrMathPoint2D corners[] = {{20, 0}, low, corner, inner};
      for (const int i : {1, 2}) {
        // Two triangles that share the corner (20, 0). The area of each counts with the mean
        // distance of its corners from the axis.
        const double area = ((corners[i] - corners[0]) ^ (corners[i + 1] - corners[0])) / 2;
        moment += area * (corners[0].GetX() + corners[i].GetX() + corners[i + 1].GetX()) / 3;
      }
      const double first = std::atan2(corner.GetY() - centre.GetY(), corner.GetX() - centre.GetX());
      const double opened = end - first, area = radius * radius * (opened - std::sin(opened)) / 2;
      // How far the centre of gravity of a circular segment lies from the centre of its circle. It
      // goes along the middle of the arc from there.
      const double out = 2 * std::pow(radius * std::sin(opened / 2), 3) / (3 * area);
      moment += area * (centre.GetX() + out * std::cos((first + end) / 2));
      // A turned area sweeps its moment about the axis times the angle in radians, which holds for
      // the full ring and for the part.
      EXPECT_NEAR(MeasureVolume(result), moment * angle, 0.01) << angle << " " << up;
    }
  }
}

// Flat sides stay tangent to both ends, which move apart on half cylinders.
TEST_F(FlexiblePlusTest, MovesRoundEndsApart) {
  PatchBody parts(*factory_);
  for (const int side : {1, -1}) {
    // The same numbers serve for both long sides: with the sign turned, start and direction change
    // together, and the normal still points out, to y = -3 or y = 3.
    VyrPlane* const wall =
        factory_->CreatePlane(VyrMathPlane({-5.0 * side, -3.0 * side, 0}, {1.0 * side, 0, 0}, {0, 0, 1}));
    parts.AddFace(wall, {parts.MakePolygon(wall, {{0, 0}, {10, 0}, {10, 8}, {0, 8}})});
    // Starts at the long side and goes half a turn around the end, for the right one from (5, -3)
    // over (8, 0) to (5, 3).
    const VyrMathAxis axis({5.0 * side, 0, 0}, {0, -1.0 * side, 0}, {1.0 * side, 0, 0}, {0, 0, 1});
    parts.AddPatches(factory_->CreateCylinder(axis, 3, 0, VyrPI, 0, 8), 1, 1);
    VyrPlane* const lid =
        factory_->CreatePlane(VyrMathPlane({0, 0, side > 0 ? 8.0 : 0.0}, {1, 0, 0}, {0, 1.0 * side, 0}));
    const auto at = [&](double x, double y) { return VyrSurParam(x, y, lid); };
    parts.AddFace(lid, {{{factory_->CreatePLine(lid, at(-5, -3), at(5, -3))},
                         {factory_->CreatePCircle(lid, at(5, 0), 3, -VyrPI / 2, VyrPI / 2)},
                         {factory_->CreatePLine(lid, at(5, 3), at(-5, 3))},
                         {factory_->CreatePCircle(lid, at(-5, 0), 3, VyrPI / 2, 1.5 * VyrPI)}}});
  }
  VyrBody* const slab = MakeFrozen(parts.MakeSolid());
  ASSERT_EQ(FindFaults(slab), "");
  VyrListPtrVyrFace right{CellAt<VyrFace>(slab, {6.5, 0, 4})}, left{CellAt<VyrFace>(slab, {-6.5, 0, 4})};
  const auto flexible = MakeOperator(slab);
  flexible->SetFacesTransfo(right, Shift({2, 0, 0}));
  flexible->SetFacesTransfo(left, Shift({-1, 0, 0}));
  ASSERT_EQ(flexible->Run(), 0);
  VyrBody* const result = Keep(flexible->GetResult());
  EXPECT_EQ(FindFaults(result), "");
  // The ends move by 2 and by 1 apart, so the flat part grows from 10 to 13. The two half
  // cylinders make one full circle of 9 pi.
  EXPECT_NEAR(MeasureVolume(result), 8 * (13 * 6 + 9 * VyrPI), 1e-3);
  // A lid or a side that is moved with an end only slides on its plane.
  for (const VyrMathPoint& beside : {VyrMathPoint(0, 0, 8), VyrMathPoint(0, -3, 4)}) {
    // The list counts from 1, so this is the one round face on the right.
    VyrListPtrVyrFace faces{right[1], CellAt<VyrFace>(slab, beside)};
    const auto together = MakeOperator(slab);
    together->SetFacesTransfo(faces, Shift({2, 0, 0}));
    ASSERT_EQ(together->Run(), 0);
    VyrBody* const longer = Keep(together->GetResult());
    EXPECT_EQ(FindFaults(longer), "");
    EXPECT_NEAR(MeasureVolume(longer), 8 * (12 * 6 + 9 * VyrPI), 1e-3);
  }
  // The edges between them may be moved along, but not away from the sides.
  VyrListPtrVyrEdge seams{CellAt<VyrEdge>(slab, {5, 3, 4}), CellAt<VyrEdge>(slab, {5, -3, 4})};
  // The second way leaves the planes at y = 3 and y = -3 on which the edges lie, so the run is
  // refused, and there is no result to measure.
  for (const VyrMathVector& way : {VyrMathVector(2, 0, 0), VyrMathVector(2, 1, 0)}) {
    const auto along = MakeOperator(slab);
    along->SetFacesTransfo(right, Shift(way));
    along->SetEdgesTransfo(seams, Shift(way));
    if (way.GetY() > 0) {
      EXPECT_THROW(along->Run(), VyrError);
      continue;
    }
    ASSERT_EQ(along->Run(), 0);
    EXPECT_NEAR(MeasureVolume(Keep(along->GetResult())), 8 * (12 * 6 + 9 * VyrPI), 1e-3);
  }
}

// The upper rim is rounded, too: four smooth edges meet where each upright round begins. One as round as the corners
// ends in balls.
class CushionTest : public FlexiblePlusTest, public testing::WithParamInterface<double> {};

TEST_P(CushionTest, MovesBothEnds) {
  constexpr double kEnd = 10, kSide = 6, kCorner = 4, kHigh = 8;
  // The walls end where the rounding of the upper rim begins, at 7 for a rounding of 1 and at 4
  // for one of 4.
  const double round = GetParam(), wallHeight = kHigh - round;
  // An exact comparison will do, as the parameter is given as 4.0.
  const bool isBall = round == kCorner;
  const VyrMathVector ways[] = {{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}}, up(0, 0, 1);
  PatchBody parts(*factory_);
  // Draws the outline of a lid for any inset. With 0 it is the floor, with the radius of the
  // rounding it is the top, whose sides and corners draw in by as much.
  const auto addLid = [&](double height, double inset, short outward) {
    VyrPlane* const lid = factory_->CreatePlane(VyrMathPlane({0, 0, height}));
    const auto at = [&](const VyrMathVector& place) { return VyrSurParam(place.GetX(), place.GetY(), lid); };
    PatchBody::Loop outline;
    for (int i = 0; i < 4; ++i) {
      const VyrMathVector &out = ways[i], &along = ways[(i + 1) % 4];
      // Even numbers are the ends, 10 from the middle and 2 x 2 long between the corners, odd ones
      // the long sides, 6 from the middle and 2 x 6 long.
      const double depth = i % 2 ? kSide : kEnd, half = (i % 2 ? kEnd : kSide) - kCorner;
      const VyrMathVector middle = out * (depth - inset), centre = out * (depth - kCorner) + along * half;
      outline.push_back({factory_->CreatePLine(lid, at(middle - along * half), at(middle + along * half))});
      // The arc would have a radius of 0. The straight sides meet in a point then, where the ball
      // has its pole.
      if (inset == kCorner) continue;
      outline.push_back({factory_->CreatePCircle(lid, at(centre), kCorner - inset, i * VyrPIBY2, (i + 1) * VyrPIBY2)});
    }
    parts.AddFace(lid, {outline}, outward);
  };
  addLid(0, 0, -1);
  addLid(kHigh, round, 1);
  for (int i = 0; i < 4; ++i) {
    const VyrMathVector &out = ways[i], &along = ways[(i + 1) % 4];
    const double depth = i % 2 ? kSide : kEnd, half = (i % 2 ? kEnd : kSide) - kCorner;
    VyrPlane* const wall = factory_->CreatePlane(VyrMathPlane(VyrMathO + out * depth - along * half, along, up));
    parts.AddFace(wall, {parts.MakePolygon(wall, {{0, 0}, {2 * half, 0}, {2 * half, wallHeight}, {0, wallHeight}})});
    // The axis runs backwards along the side, as out x up points against along. So it starts at
    // the far corner, and the quarter turn goes from the wall up to the lid.
    const VyrMathAxis rim(VyrMathO + out * (depth - round) + along * half + up * wallHeight, out, up, -along);
    parts.AddPatches(factory_->CreateCylinder(rim, round, 0, VyrPIBY2, 0, 2 * half), 1, 1);
    const VyrMathPoint foot = VyrMathO + out * (depth - kCorner) + along * half;
    parts.AddPatches(factory_->CreateCylinder({foot, out, along, up}, kCorner, 0, VyrPIBY2, 0, wallHeight), 1, 1);
    const VyrMathAxis centre(foot + up * wallHeight, out, along, up);
    if (isBall) {
      VyrSurface* const ball = factory_->CreateSphere(centre, round, 0, Vyr2PI);
      // The parameters of the ball are lengths on it and not angles. A quarter turn at a radius of
      // 4 is 6.28.
      const double quarter = round * VyrPIBY2;
      parts.AddFace(ball, {parts.MakePolygon(ball, {{0, 0}, {quarter, 0}, {quarter, quarter}, {0, quarter}})});
    } else {
      // The ring radius is what is left of the corner after the rounding, here 3. For a rounding
      // as large as the corner it would be 0, which is why that case has a ball.
      parts.AddPatches(factory_->CreateTorus(centre, kCorner - round, round, 0, VyrPIBY2, 0, VyrPIBY2), 1, 1);
    }
  }
  VyrBody* const cushion = MakeFrozen(parts.MakeSolid());
  ASSERT_EQ(FindFaults(cushion), "");
  VyrListPtrVyrFace ends[2];
  for (VyrFace* const face : CellsOf<VyrFace>(cushion)) {
    VyrMathBox box;
    face->GetBoundingBox(box);
    const double middle = box.GetCenter().GetX();
    // Beyond 6 on either side lie the end wall, its corners and their roundings. The long sides,
    // their roundings and the lids have their centres in the middle and stay. A negative centre
    // gives the index 1, the left end.
    if (std::abs(middle) > kEnd - kCorner) ends[middle < 0].Append(face);
  }
  const auto flexible = MakeOperator(cushion);
  flexible->SetFacesTransfo(ends[0], Shift({30, 0, 0}));
  flexible->SetFacesTransfo(ends[1], Shift({-1, 0, 0}));
  ASSERT_EQ(GetErrorOf([&] { flexible->Run(); }), "");
  VyrBody* const result = Keep(flexible->GetResult());
  EXPECT_EQ(FindFaults(result), "");
  // The section across the long sides: 12 x 8 less the two upper corners that the rounding takes
  // away. The cushion becomes 30 + 1 longer, and the pieces at the ends do not change.
  const double section = 2 * kSide * kHigh - 2 * (1 - VyrPI / 4) * round * round;
  EXPECT_NEAR(MeasureVolume(result), MeasureVolume(cushion) + 31 * section, 1e-3);
}

INSTANTIATE_TEST_SUITE_P(Rims, CushionTest, testing::Values(1.0, 4.0));

// The long sides only slide on their planes, also beside many holes and when one is given with the end. By a rounding
// error they miss the round ones.
TEST_F(FlexiblePlusTest, MovesTheRoundedEndOfAPlateWithManyHoles) {
  constexpr double kHalf = 30, kRadius = 6.6, kStart = 70, kHigh = 10;
  constexpr int kHoles = 10;
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const auto at = [&](double x, double y) { return VyrSurParam(x, y, plane); };
  // The straight parts end at y = 23.4, and the right end is at x = 76.6.
  const double side = kHalf - kRadius, end = kStart + kRadius;
  PatchBody::Loop outline{{factory_->CreatePLine(plane, at(0, -kHalf), at(kStart, -kHalf))},
                          {factory_->CreatePCircle(plane, at(kStart, -side), kRadius, -VyrPIBY2, 0)},
                          {factory_->CreatePLine(plane, at(end, -side), at(end, side))},
                          {factory_->CreatePCircle(plane, at(kStart, side), kRadius, 0, VyrPIBY2)},
                          {factory_->CreatePLine(plane, at(kStart, kHalf), at(0, kHalf))},
                          {factory_->CreatePCircle(plane, at(0, side), kRadius, VyrPIBY2, VyrPI)},
                          {factory_->CreatePLine(plane, at(-kRadius, side), at(-kRadius, -side))},
                          {factory_->CreatePCircle(plane, at(0, -side), kRadius, VyrPI, 3 * VyrPIBY2)}};
  std::vector<PatchBody::Loop> loops{outline};
  for (int i = 1; i <= kHoles; ++i) {
    const auto makeHalf = [&](double start) {
      // Half circles against the sense of the outline, first from 2 pi to pi and then from pi to
      // 0.
      return PatchBody::Side{factory_->CreatePCircle(plane, at(6 * i, 0), 2, start, start - VyrPI)};
    };
    loops.push_back({makeHalf(Vyr2PI), makeHalf(VyrPI)});
  }
  PatchBody profile(*factory_);
  profile.AddFace(plane, loops);
  VyrPrismBasic push(factory_, &data_, Keep(profile.MakeShell()), {0, 0, 1}, 0, kHigh);
  push.SetSurfacicResult(0);
  push.Run();
  VyrBody* const plate = MakeFrozen(push.GetResult());
  // The middle of a rounded corner, at 45 degrees from its centre.
  const double inRound = kStart + kRadius * VyrINVSQRT2, aside = side + kRadius * VyrINVSQRT2;
  VyrListPtrVyrFace rounded{CellAt<VyrFace>(plate, {end, 0, 5}), CellAt<VyrFace>(plate, {inRound, aside, 5}),
                            CellAt<VyrFace>(plate, {inRound, -aside, 5})};
  VyrListPtrVyrFace withSide = rounded;
  withSide.Append(CellAt<VyrFace>(plate, {kStart / 2, kHalf, 5}));
  // A rectangle 60 wide that now reaches from -6.6 to 78.6, less what the four rounded corners
  // leave out and less ten holes of radius 2.
  const double area = 2 * kHalf * (end + 2 + kRadius) - (4 - VyrPI) * kRadius * kRadius - kHoles * 4 * VyrPI;
  for (VyrListPtrVyrFace faces : {rounded, withSide}) {
    const auto flexible = MakeOperator(plate);
    flexible->SetFacesTransfo(faces, Shift({2, 0, 0}));
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), area * kHigh, 1e-2);
  }
  // Over the last holes.
  const auto back = MakeOperator(plate);
  // The end comes to x = 56.6, but the last hole reaches from 58 to 62 and would be left outside.
  back->SetFacesTransfo(withSide, Shift({-20, 0, 0}));
  std::string reason;
  try {
    back->Run();
  } catch (const VyrError& error) {
    reason = error.what();
  }
  // If nothing is thrown, the reason stays empty and the search fails, so this also tests that the
  // move is refused.
  EXPECT_NE(reason.find("did not meet before"), std::string::npos) << reason;
}

// A round foot that runs out into a plate goes elsewhere with a turn of any angle.
TEST_F(FlexiblePlusTest, TurnsAFootThatJoinsItsPlateSmoothly) {
  VyrPlane* const plate = factory_->CreatePlane(VyrMathPoint(0, 0, 0), VyrMathPoint(1, 0, 0), VyrMathPoint(0, 1, 0));
  const VyrSurParam centre(0, 0, plate);
  const auto makeHalf = [&](double radius, double start, double end) {
    return PatchBody::Side{factory_->CreatePCircle(plate, centre, radius, start, end)};
  };
  PatchBody parts(*factory_);
  // A disc of radius 20 with a hole of radius 6 where the foot begins.
  parts.AddFace(plate, {{makeHalf(20, 0, VyrPI), makeHalf(20, VyrPI, Vyr2PI)},
                        {makeHalf(6, Vyr2PI, VyrPI), makeHalf(6, VyrPI, 0)}});
  const VyrMathAxis axis(VyrMathPoint(0, 0, 1));
  // A quarter of a ring's section, from (5, 1) down to (6, 0) in radius and height. There it lies
  // flat, so it runs smoothly into the plate.
  parts.AddPatches(factory_->CreateTorus(axis, 6, 1, 0, Vyr2PI, VyrPI, 1.5 * VyrPI), 2, 1, -1);
  VyrBody* const shell = MakeFrozen(parts.MakeShell());
  ASSERT_EQ(FindFaults(shell), "");
  for (const double angle : {1.0, VyrPI}) {
    VyrListPtrVyrFace foot{CellAt<VyrFace>(shell, {0, 3, 0.5}), CellAt<VyrFace>(shell, {0, -3, 0.5})};
    const auto flexible = MakeOperator(shell);
    // The axis of the turn stands 4 beside the foot. Half a turn brings the foot to x = 8, and its
    // rim reaches 14, still within the plate.
    const VyrMathTransformation turn(angle, VyrMathLine({4, 0, 0}, VyrMathDirection(0, 0, 1)));
    flexible->SetFacesTransfo(foot, turn);
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureArea(result), MeasureArea(shell), 1e-3);
    for (const VyrVertex* const vertex : CellsOf<VyrVertex>(foot[1])) {
      // CellAt gives a vertex of the result near the wanted place, and the distance shows whether
      // it has really come there.
      const VyrMathPoint place = turn * vertex->GetMathPoint();
      EXPECT_LT(CellAt<VyrVertex>(result, place)->GetMathPoint().DistanceTo(place), 1e-3);
    }
  }
}

// Four smooth parts of a flange below a round lid lean inwards: when they go down the surface of the lid has to grow.
TEST_F(FlexiblePlusTest, MovesAFlangeDownFromItsLid) {
  PatchBody parts(*factory_);
  VyrSurface* const sheet = factory_->CreateNurbsSurface(1, {-5, 5}, {2, 2}, 1, {-5, 5}, {2, 2},
                                                         {{-5, -5, 0}, {5, -5, 0}, {-5, 5, 0}, {5, 5, 0}});
  const VyrRawColldouble weights{1, VyrINVSQRT2, 1};
  PatchBody::Loop rim;
  for (const auto& [x, y] : {std::pair(5, 0), {0, 5}, {-5, 0}, {0, -5}}) {
    // One quarter of the circle as a curve of degree 2. The middle pole is the corner of the
    // square around it, for example (5, 5) between (5, 0) and (0, 5), and the weight of 1 /
    // sqrt(2) makes it a true arc.
    const VyrSurParam corners[] = {
        {1.0 * x, 1.0 * y, sheet}, {1.0 * x - y, 1.0 * y + x, sheet}, {-1.0 * y, 1.0 * x, sheet}};
    rim.push_back(
        {factory_->CreatePNurbsCurve(sheet, 2, {0, 1}, {3, 3}, {corners[0], corners[1], corners[2]}, &weights)});
  }
  parts.AddFace(sheet, {rim});
  VyrCurve* const section = factory_->CreateNurbsCurve(1, {0, 1}, {2, 2}, {{5, 0, 0}, {4, 0, -4}});
  VyrSurface* const wall = factory_->CreateRevolutionSurface(section, VyrMathAxis(), 0, Vyr2PI);
  parts.AddPatches(wall, 4, 1, -1);
  VyrBody* const shell = MakeFrozen(parts.MakeShell());
  ASSERT_EQ(FindFaults(shell), "");
  VyrListPtrVyrFace flange;
  for (VyrFace* const face : CellsOf<VyrFace>(shell)) {
    // The faces are known by the surface object they were made on.
    if (face->GetSurface() == wall) flange.Append(face);
  }
  ASSERT_EQ(flange.Size(), 4);
  const auto flexible = MakeOperator(shell);
  flexible->SetFacesTransfo(flange, Shift({0, 0, -1}));
  ASSERT_EQ(flexible->Run(), 0);
  VyrBody* const result = Keep(flexible->GetResult());
  EXPECT_EQ(FindFaults(result), "");
  // The flange leans in by 1 over 4, so 1 lower it would meet the lid at a radius of 5.25, beyond
  // the surface, which ends at 5. The lid is a disc of that radius. The flange now reaches from
  // 5.25 to 4 over a height of 5, which gives pi x 9.25 x hypot(1.25, 5).
  EXPECT_NEAR(MeasureArea(result), VyrPI * (5.25 * 5.25 + 9.25 * std::hypot(1.25, 5)), 1e-2);
}

// A dome of 100 x 60 with a hole, pushed down to a panel.
class HoledDomeTest : public FlexiblePlusTest {
protected:
  static constexpr double kRadius = 8, kThickness = 2;

  void MakePanel(VyrBody* dome, const VyrMathPoint& above) {
    // Owns the operator until the result is out, and keeps the result, so the steps below can be
    // written one after the other.
    const auto run = [this](auto* made) {
      const std::unique_ptr<VyrTopOperator> op(made);
      op->Run();
      return Keep(op->GetResult());
    };
    VyrTopData data(level_);
    VyrMathDirection down(0, 0, -1);
    VyrCurve* circle = factory_->CreateCircle(VyrMathPlane(above), kRadius);
    VyrBody* const ring = Keep(VyrCreateWire(factory_, &data, 1, &circle, nullptr, nullptr));
    // The circle floats above the dome and is projected straight down, so the hole is round when
    // seen from above, whatever the slope. The dome is then split along the curve, the part
    // outside is kept and pushed down by the thickness.
    VyrBody* const rim = run(VyrCreateTopProject(factory_, &data, ring, dome, &down));
    VyrBody* const open =
        run(VyrCreateTopSplitShell(factory_, &data, dome, rim, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    VyrPrismBasic push(factory_, &data, open, down, 0, kThickness);
    push.SetSurfacicResult(0);
    push.Run();
    TakePanel(Keep(push.GetResult()));
  }
  void TakePanel(VyrBody* panel) {
    panel_ = panel;
    // The faces of an earlier panel must not stay in the list, as a test may take several panels
    // in turn.
    walls_.RemoveAll();
    for (VyrFace* const face : CellsOf<VyrFace>(panel_)) {
      VyrMathBox extent;
      face->GetBoundingBox(extent);
      // Walls of the hole are at most 16 wide, while the outer walls of the panel and its upper
      // and lower faces go beyond 24 in at least one direction.
      if (extent.GetSize().GetX() < 3 * kRadius && extent.GetSize().GetY() < 3 * kRadius) walls_.Append(face);
    }
  }
  void MoveHole(const VyrMathVector& way) {
    const auto flexible = MakeOperator(panel_);
    flexible->SetFacesTransfo(walls_, Shift(way));
    // A failed assertion leaves this function alone, not the test that called it. An exception
    // from Run goes on to the caller, and the tests for refusals rely on that.
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    // The dome was pushed straight down, so the volume is the thickness times the area seen from
    // above: 100 x 60 less the hole. It does not change while the hole stays inside.
    EXPECT_NEAR(MeasureVolume(result), kThickness * (6000 - VyrPI * kRadius * kRadius), 0.5);
  }

  VyrBody* panel_ = nullptr;
  VyrListPtrVyrFace walls_;
};

// Near the top the rims rise over the former walls and sink below them, between corners that hardly do.
TEST_F(HoledDomeTest, MovesTheHoleNearTheTop) {
  VyrBody* const dome = Keep(MakePartOfDome(*factory_, 100, 60, {0, 0, 0}, {100, 60, 0}));
  for (const double aside : {-1.0, 0.0, 2.0}) {
    MakePanel(dome, {50, 30 + aside, 50});
    for (const VyrMathVector& way : {VyrMathVector(0, 1, 0), VyrMathVector(0, -3, 0), VyrMathVector(2, 1, 0)}) {
      MoveHole(way);
    }
  }
}

// One half of its wall lies 0.03 aside, as imports have it.
TEST_F(HoledDomeTest, MovesAHoleWhoseHalvesStandApart) {
  MakePanel(Keep(MakePartOfDome(*factory_, 100, 60, {0, 0, 0}, {100, 60, 0})), {50, 30, 50});
  std::vector<VyrMathVector> shifts;
  for (VyrFace* const face : CellsOf<VyrFace>(panel_)) shifts.emplace_back(face == walls_[1] ? 0.03 : 0.0, 0.0, 0.0);
  // The joined and healed body has faces of its own, so panel and walls must be taken anew.
  TakePanel(Keep(MakeHealed(factory_, data_, Keep(JoinShiftedFaces(panel_, shifts, 0.1)))));
  MoveHole({1, 2, 0});
}

// The walls are parted where the patches of the dome meet, and keep to that line.
TEST_F(HoledDomeTest, MovesTheHoleAlongASeamOnly) {
  VyrListPtrVyrBody patches{Keep(MakePartOfDome(*factory_, 100, 60, {0, 0, 0}, {50, 60, 0})),
                            Keep(MakePartOfDome(*factory_, 100, 60, {50, 0, 0}, {100, 60, 0}))};
  MakePanel(Keep(JoinSheets(patches, 0.01)), {50, 30, 50});
  // The patches meet at x = 50, right through the middle of the hole. A way along y keeps the
  // walls on that line, while 2 along x would take them off it.
  MoveHole({0, 2, 0});
  try {
    MoveHole({2, 0, 0});
    // FAIL returns from the test and throws nothing, so the handler below does not catch it.
    FAIL();
  } catch (const VyrError& error) {
    EXPECT_NE(std::string(error.what()).find("cut the hole through the finished body"), std::string::npos);
  }
}

// The seam would end on the next part of the wall, or on none.
TEST_F(HoledDomeTest, TellsThatADrilledHoleWouldLeaveASeam) {
  VyrListPtrVyrBody patches{Keep(MakePartOfDome(*factory_, 100, 60, {0, 0, 0}, {50, 60, 0})),
                            Keep(MakePartOfDome(*factory_, 100, 60, {50, 0, 0}, {100, 60, 0}))};
  VyrPrismBasic push(factory_, &data_, Keep(JoinSheets(patches, 0.01)), {0, 0, -1}, 0, kThickness);
  push.SetSurfacicResult(0);
  push.Run();
  VyrBody* const pin =
      Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({43, 30, -50}, {0, 0, 1}), kRadius, 100)));
  const std::unique_ptr<VyrHybTrim> drill(
      VyrCreateTopTrimShell(factory_, &data_, Keep(push.GetResult()), pin, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  drill->Run();
  TakePanel(MakeFrozen(drill->GetResult()));
  // The hole reaches from x = 35 to 51 and crosses the line between the patches at 50 near its
  // right end. With its axis at 46 it still crosses it, but at 40 it would end at 48 and no longer
  // touch the line.
  MoveHole({3, 2, 0});
  try {
    MoveHole({-3, 0, 0});
    FAIL();
  } catch (const VyrError& error) {
    EXPECT_NE(std::string(error.what()).find("between two patches"), std::string::npos) << error.what();
  }
}

// Where one of them stands a little higher, a border that runs back along itself does not meet itself.
TEST_F(FlexiblePlusTest, TellsThatAWallWouldPassThePatchesOfItsLid) {
  const VyrMathVector x(100, 0, 0), y(0, 60, 0), z(0, 0, 10);
  for (const double step : {0.0, 0.01}) {
    VyrListPtrVyrBody sheets{
        Keep(MakeSheet(*factory_, {0, 0, 10}, x / 2, y)), Keep(MakeSheet(*factory_, {50, 0, 10 + step}, x / 2, y)),
        Keep(MakeSheet(*factory_, {0, 0, 0}, y, x)),      Keep(MakeSheet(*factory_, {0, 0, 0}, x, z)),
        Keep(MakeSheet(*factory_, {0, 60, 0}, z, x)),     Keep(MakeSheet(*factory_, {0, 0, 0}, z, y)),
        Keep(MakeSheet(*factory_, {100, 0, 0}, y, z))};
    VyrBody* const box = MakeFrozen(JoinSheets(sheets, 0.1));
    const auto flexible = MakeOperator(box);
    VyrListPtrVyrFace end{CellAt<VyrFace>(box, {0, 30, 5})};
    // The wall would go from x = 0 past the line at x = 50 where the two halves of the lid meet,
    // so that the first half would have nothing left.
    flexible->SetFacesTransfo(end, Shift({60, 0, 0}));
    try {
      flexible->Run();
      // Unlike FAIL this goes on, so the second step is tried even if the first one fails.
      ADD_FAILURE() << "with a step of " << step;
    } catch (const VyrError& error) {
      EXPECT_NE(std::string(error.what()).find("between two patches"), std::string::npos) << error.what();
    }
  }
}

// Two edges between patches of a floor end in one vertex of the wall: moved, the wall would cut them apart.
TEST_F(FlexiblePlusTest, TellsWhyAWallCannotLeaveThePatchesOfItsFloor) {
  PatchBody parts(*factory_);
  // A flat square of 40 x 40 as a free-form surface, whose parameters are lengths from the origin.
  // Across is y for the floor and z for the wall.
  const auto makeSheet = [&](const VyrMathVector& across) {
    std::vector<VyrMathPoint> poles;
    for (const double v : {-20, 20}) {
      for (const double u : {-20, 20}) poles.push_back(VyrMathPoint(u, 0, 0) + across * v);
    }
    return factory_->CreateNurbsSurface(1, {-20, 20}, {2, 2}, 1, {-20, 20}, {2, 2}, poles);
  };
  // Three triangles that fill the strip from y = 0 to 10. The lines from (0, 0) to (-10, 10) and
  // to (10, 10) part them.
  const std::vector<std::vector<VyrSurParam>> patches{
      {{0, 0}, {-10, 10}, {-10, 0}}, {{0, 0}, {10, 10}, {-10, 10}}, {{10, 0}, {10, 10}, {0, 0}}};
  for (const std::vector<VyrSurParam>& corners : patches) {
    VyrSurface* const floor = makeSheet({0, 1, 0});
    parts.AddFace(floor, {parts.MakePolygon(floor, corners)});
  }
  VyrSurface* const wall = makeSheet({0, 0, 1});
  // The upper side has a corner of its own at (0, 0), where both lines of the floor arrive.
  parts.AddFace(wall, {parts.MakePolygon(wall, {{-10, -5}, {10, -5}, {10, 0}, {0, 0}, {-10, 0}})});
  VyrBody* const shell = MakeFrozen(parts.MakeShell());
  const auto flexible = MakeOperator(shell);
  VyrListPtrVyrFace moved{CellAt<VyrFace>(shell, {0, 0, -2.5})};
  // At y = -1 the lines, drawn on, would arrive at x = 1 and x = -1. They have crossed by then, so
  // the one corner has no place that suits both.
  flexible->SetFacesTransfo(moved, Shift({0, -1, 0}));
  try {
    flexible->Run();
    FAIL();
  } catch (const VyrError& error) {
    EXPECT_NE(std::string(error.what()).find("no place in common"), std::string::npos) << error.what();
  }
}

}  // namespace
