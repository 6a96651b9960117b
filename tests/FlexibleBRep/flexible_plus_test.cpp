/*
 * Drives VyrTopFlexiblePlus over small bodies whose volume, area or edge length after a move can
 * be worked out by hand, and compares. A test mostly builds a body, freezes it with MakeFrozen,
 * gets an operator from MakeOperator, gives it moves, surfaces or curves for cells that CellAt
 * finds by a point, and calls Run before GetResult. FindFaults then looks at the topology and a
 * measure shows whether the neighbours have followed. Input that must not work has to end in a
 * VyrError, whose text or diagnoses some tests read. The level is shared through the fixture and
 * no test sets it back, so loops over levels start with 0, which leaves it as it is.
 */
#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "FlexiblePlusTest.h"
#include "PatchBody.h"
#include "Replays.h"
#include "StoppedRuns.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrAs.h"
#include "VyrCircle.h"
#include "VyrCone.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrCylinder.h"
#include "VyrHybTrim.h"
#include "VyrKroDebug.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroProgressBar.h"
#include "VyrLine.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrRevolBasic.h"
#include "VyrSurface.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexiblePlus.h"

namespace {

TEST_F(FlexiblePlusTest, LeavesItsResultOpenOnDemand) {
  VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  // The first list holds the lid alone, the second every face, so that the whole box is shifted.
  // Elements of an initializer list are const; taking them by value gives a list that can be
  // passed on as a mutable one.
  for (VyrListPtrVyrFace faces : {VyrListPtrVyrFace{CellAt<VyrFace>(box, {5, 10, 30})}, CellsOf<VyrFace>(box)}) {
    for (const bool isOpen : {false, true}) {
      const auto flexible = MakeOperator(box);
      flexible->SetFacesTransfo(faces, Shift({0, 0, 5}));
      // The wish has to be known before Run, which otherwise hands out a frozen body.
      if (isOpen) flexible->SetFreezeOff();
      flexible->Run();
      EXPECT_EQ(Keep(flexible->GetResult())->IsFrozen(), !isOpen);
    }
  }
}

// The neighbours of a moved face follow, and the caller's journal tells where it has gone. Planes may end with their
// faces.
TEST_F(FlexiblePlusTest, MovesFaceOfBox) {
  for (const bool isBounded : {false, true}) {
    VyrBody* const box = MakeBox(*factory_, {0, 0, 0}, 10, 20, 30);
    for (VyrFace* const face : CellsOf<VyrFace>(box)) {
      VyrSurLimits limits;
      face->GetParamLimits(limits);
      // With limits cut down to the face, a side plane ends at z = 30, while the moved lid asks
      // for wall up to z = 35. The limits are set while the box is still open, ahead of
      // MakeFrozen.
      if (isBounded) face->GetSurface()->SetLimits(limits);
    }
    MakeFrozen(box);
    VyrFace* const top = CellAt<VyrFace>(box, {5, 10, 30});
    const auto flexible = MakeOperator(box);
    VyrListPtrVyrFace faces{top};
    flexible->SetFacesTransfo(faces, Shift({0, 0, 5}));
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    // The lid goes from z = 30 to z = 35, so the volume is 10 * 20 * 35 = 7000.
    EXPECT_NEAR(MeasureVolume(result), 7000, 1e-3);
    for (const VyrEdge* const edge : CellsOf<VyrEdge>(result)) {
      // An edge that has grown by 5 must not run past the end of the curve it lies on, even if
      // that curve already served the shorter edge of the box.
      EXPECT_TRUE(edge->GetCurve()->GetLimits().IsContaining(edge->GetLimits())) << "it may share curves with the box";
    }
    // One face of six has moved: something was flexed, but the body was not moved as a whole.
    EXPECT_TRUE(flexible->GetFlexDone());
    EXPECT_FALSE(flexible->GetFullMoveDone());
    VyrListPtrVyrGeometry lasts;
    // The journal leads from the old lid to what became of it. Exactly one face may come out, the
    // one at z = 35. These lists count from 1.
    journal_->FindLasts(top, lasts);
    ASSERT_EQ(lasts.Size(), 1);
    EXPECT_EQ(lasts[1], CellAt<VyrFace>(result, {5, 10, 35}));
  }
}

// The round face of a pin from another system may close on itself.
TEST_F(FlexiblePlusTest, TellsWhichFaceToPartAtASeam) {
  PatchBody parts(*factory_);
  // One patch takes in the full turn from 0 to Vyr2PI, so the round face meets itself along a line
  // instead of meeting a second half.
  parts.AddPatches(factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, 0, 10), 1, 1);
  for (const short up : {1, -1}) {
    // The second direction of the plane flips with the lid: (1, 0, 0) x (0, up, 0) = (0, 0, up).
    // The normal thus points up at z = 10 and down at z = 0, out of the pin in both cases.
    VyrPlane* const lid =
        factory_->CreatePlane(VyrMathPlane({0, 0, up > 0 ? 10.0 : 0.0}, {1, 0, 0}, {0, double(up), 0}));
    parts.AddFace(lid, {{{factory_->CreatePCircle(lid, {0, 0, lid}, 5, 0, Vyr2PI)}}});
  }
  VyrBody* const pin = MakeFrozen(parts.MakeSolid());
  const auto flexible = MakeOperator(pin);
  VyrListPtrVyrFace faces{CellAt<VyrFace>(pin, {0, 0, 10})};
  flexible->SetFacesTransfo(faces, Shift({0, 0, 5}));
  try {
    flexible->Run();
    // Reached if the run accepts the pin. FAIL notes the failure and leaves the test without
    // throwing, so the handler below does not see it.
    FAIL();
  } catch (const VyrError& error) {
    // The kind of error is not enough here: the text has to tell the user what to do with the
    // face.
    EXPECT_NE(std::string(error.what()).find("part that face"), std::string::npos) << error.what();
  }
}

// All faces are turned over then; the body goes on looking the way it did, with a volume or without.
TEST_F(FlexiblePlusTest, MovesALidPastTheFloor) {
  // The volume before is measured instead of written down, here 10 * 10 * 10 = 1000, and serves
  // both rounds as the yardstick.
  const double before = MeasureVolume(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  for (const bool isSolid : {true, false}) {
    VyrBody* const solid = MakeBox(*factory_, {0, 0, 0}, 10, 10, 10);
    // The second round takes the same six faces as free shells, without a volume that would say
    // which side is inside.
    VyrBody* const box = MakeFrozen(isSolid ? solid : MakeFreeShells(solid));
    const auto flexible = MakeOperator(box);
    VyrListPtrVyrFace faces{CellAt<VyrFace>(box, {5, 5, 10})};
    // The lid goes from z = 10 to z = -20, below the floor at z = 0. The box then spans 20 in
    // height, which is twice the volume it had.
    flexible->SetFacesTransfo(faces, Shift({0, 0, -30}));
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), 2 * before, 1e-3) << isSolid;
  }
}

// The edge between the two is moved along itself, also by more than its length, and has to reach its old ends all the
// same.
TEST_F(FlexiblePlusTest, MovesNeighboursTogether) {
  for (const double along : {5, 50, -50}) {
    VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
    VyrListPtrVyrFace faces{CellAt<VyrFace>(box, {5, 10, 30}), CellAt<VyrFace>(box, {10, 10, 15})};
    const auto flexible = MakeOperator(box);
    // Only the part of the way across a face changes its plane: the lid goes from z = 30 to 31,
    // the wall from x = 10 to 12. The part along y slides both in themselves, so the volume is 12
    // * 20 * 31 = 7440 for each value of along, even for 50 on an edge that is 20 long.
    flexible->SetFacesTransfo(faces, Shift({2, along, 1}));
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), 12 * 20 * 31, 1e-3) << along;
  }
}

// Rims that move along themselves reach the walls that stay, or those that have a way of their own. One rim alone would
// leave its neighbours.
TEST_F(FlexiblePlusTest, MovesWallsOfAnOpenBox) {
  VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrBody* const tub = factory_->CreateBody();
  VyrShell* const shell = tub->CreateShell();
  for (VyrFace* const face : CellsOf<VyrFace>(box)) {
    short side = 0;
    // The side on which a face lies in the shell of the box is taken over, so that the faces of
    // the tub go on pointing the same way.
    ShellOf(box)->GetPosition(face, &side);
    // The lid at z = 30 is left out, which turns its four edges into free rims.
    if (face != CellAt<VyrFace>(box, {5, 10, 30})) shell->AddCell(face, side);
  }
  tub->AddDomain(shell);
  MakeFrozen(tub);
  // The first and last way have a part across both walls. The middle one has none across the wall
  // at x = 10, which then slides along itself, or gets a shift of zero when it is given alone.
  for (const VyrMathVector& out : {VyrMathVector(2, 3, 0), VyrMathVector(0, 3, 0), VyrMathVector(2, -3, 0)}) {
    VyrListPtrVyrFace first{CellAt<VyrFace>(tub, {10, 10, 15})}, second{CellAt<VyrFace>(tub, {5, 20, 15})};
    VyrListPtrVyrFace both{first[1], second[1]};
    for (const bool areTogether : {true, false}) {
      const auto flexible = MakeOperator(tub);
      if (areTogether) {
        flexible->SetFacesTransfo(both, Shift(out));
      } else {
        // Given apart, each wall gets just the part of the way that is across it. The outcome must
        // be the same as with the common way, whose other part does nothing to the plane.
        flexible->SetFacesTransfo(first, Shift({out.GetX(), 0, 0}));
        flexible->SetFacesTransfo(second, Shift({0, out.GetY(), 0}));
      }
      ASSERT_EQ(flexible->Run(), 0);
      VyrBody* const result = Keep(flexible->GetResult());
      EXPECT_EQ(FindFaults(result), "");
      const double length = 10 + out.GetX(), width = 20 + out.GetY();
      // The floor has length * width and the four walls, 30 high, have 2 * 30 * (length + width).
      // For the way (2, 3, 0) that is 12 * 23 + 60 * 35 = 2376.
      EXPECT_NEAR(MeasureArea(result), length * width + 60 * (length + width), 1e-3);
    }
  }
  const auto flexible = MakeOperator(tub);
  // The edge would rise to z = 31 in the plane of its own wall, while the rims beside it end at z
  // = 30.
  flexible->SetEdgeTransfo(CellAt<VyrEdge>(tub, {10, 10, 30}), Shift({0, 0, 1}), 0);
  EXPECT_THROW(flexible->Run(), VyrTopOpIntError);
}

// The lids of a step are in two pieces, and the edge between them goes on as the rim of the other step. Past the end of
// that rim it would run out and back: the error shows the corner with its edges.
TEST_F(FlexiblePlusTest, MovesTheSideOfAStepAlongTheRimOfAnother) {
  PatchBody profile(*factory_);
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  // The point (5, 0) lies in the middle of a straight side. It makes the stretch from 0 to 5 an
  // edge of its own, which the second polygon can share as a whole.
  profile.AddFace(floor, {profile.MakePolygon(floor, {{0, 0}, {5, 0}, {20, 0}, {20, 10}, {0, 10}})});
  profile.AddFace(floor, {profile.MakePolygon(floor, {{0, 0}, {0, -8}, {5, -8}, {5, 0}})});
  VyrPrismBasic push(factory_, &data_, Keep(profile.MakeShell()), {0, 0, 1}, 0, 5);
  push.SetSurfacicResult(0);
  push.Run();
  VyrBody* const block = MakeFrozen(push.GetResult());
  // Moves the given walls along x and returns the volume. A run that throws passes through to the
  // caller, which the expectation for the way of 18 needs.
  const auto move = [&](double by, const VyrListPtrVyrFace& walls) {
    VyrListPtrVyrFace faces = walls;
    const auto flexible = MakeOperator(block);
    flexible->SetFacesTransfo(faces, Shift({by, 0, 0}));
    flexible->Run();
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    return MeasureVolume(result);
  };
  VyrFace *const side = CellAt<VyrFace>(block, {5, -4, 2.5}), *const next = CellAt<VyrFace>(block, {20, 5, 2.5});
  // The big step keeps 20 * 10 = 200, the small one is 8 deep and 5 + by wide. By -2 gives 5 *
  // (200 + 24) = 1120, by 10 gives 5 * (200 + 120) = 1600.
  for (const double by : {-2, 10}) EXPECT_NEAR(move(by, {side}), 5 * (200 + 8 * (5 + by)), 1e-3);
  // The side would come to x = 5 + 18 = 23, past the end of the rim at x = 20.
  EXPECT_THROW(move(18, {side}), VyrTopOpIntError);
  const auto flexible = MakeOperator(block);
  VyrListPtrVyrFace alone{side};
  flexible->SetFacesTransfo(alone, Shift({18, 0, 0}));
  // Asks for bodies that show the fault. It has to be set before Run, as they are made when the
  // run fails.
  flexible->SetCreateErrorBody();
  try {
    flexible->Run();
    FAIL();
  } catch (const VyrError& error) {
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    error.GetDiagnosisList(diagnoses, 1);
    ASSERT_EQ(diagnoses.Size(), 1);
    VyrListPtrVyrBody located, others;
    diagnoses[1]->GetLocation(located, others);
    std::vector<int> dimensions;
    // Each located body stands for one cell, whose dimension is read: first the corner with 0,
    // then two edges with 1 each. Every body goes through Keep on the way.
    for (VyrBody* const body : located) dimensions.push_back(Keep(body)->GetDomain(1)->GetCell(1)->GetDimension());
    EXPECT_EQ(dimensions, (std::vector{0, 1, 1}));
  }
  // With the end wall moved along, the rim ends at x = 38 and there is room again: the big step
  // has 38 * 10 = 380 and the small one 23 * 8 = 184.
  EXPECT_NEAR(move(18, {side, next}), 5 * (380 + 8 * 23), 1e-3);
}

// It stands over the rim of a plate, so that its lower edges run straight on from the lid to its underside.
TEST_F(FlexiblePlusTest, SlidesABlockAlongARimInAnOlderModel) {
  // The shells of a plate, 40 x 20 x 10, and of a block that stands on it are trimmed against each
  // other. The block spans y from -5 to 5, so half of it hangs over the rim at y = 0.
  const std::unique_ptr<VyrHybTrim> join(VyrCreateTopTrimShell(
      factory_, &data_, Keep(MakeFreeShells(MakeBox(*factory_, VyrMathO, 40, 20, 10))),
      Keep(MakeFreeShells(MakeBox(*factory_, {10, -5, 10}, 8, 10, 6))), NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
  join->Run();
  VyrBody* const part = MakeFrozen(join->GetResult());
  // Set after the part is built and before the operator is made, so that the older level rules the
  // move but not the model it starts from.
  level_->SetLevel(7000);
  VyrListPtrVyrFace walls;
  // These are the middles of the four sides of the block at half its height: x = 10 and x = 18,
  // then y = -5 and y = 5. Its top is not given and has to follow.
  for (const VyrMathPoint& middle : {VyrMathPoint(10, 0, 13), {18, 0, 13}, {14, -5, 13}, {14, 5, 13}}) {
    walls.Append(CellAt<VyrFace>(part, middle));
  }
  const auto flexible = MakeOperator(part);
  // The two walls across x go to 13 and 21, the other two slide in their own planes. The block
  // keeps its 8 * 10 * 6 = 480 and the plate its 8000.
  flexible->SetFacesTransfo(walls, Shift({3, 0, 0}));
  ASSERT_EQ(flexible->Run(), 0);
  VyrBody* const result = Keep(flexible->GetResult());
  EXPECT_EQ(FindFaults(result), "");
  EXPECT_NEAR(MeasureVolume(result), 8000 + 480, 1e-3);
}

// A step whose upper side goes below the lower one: its side looks the other way then. The lids may have a hole.
TEST_F(FlexiblePlusTest, TurnsAStepRound) {
  for (const bool hasHole : {false, true}) {
    PatchBody profile(*factory_);
    VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO));
    std::vector<PatchBody::Loop> borders{
        profile.MakePolygon(floor, {{0, 0}, {20, 0}, {20, 10}, {10, 10}, {10, 8}, {0, 8}})};
    // The hole runs the other way round than the outline. It ends at y = 3, so the side that comes
    // down to y = 5 does not touch it.
    if (hasHole) borders.push_back(profile.MakePolygon(floor, {{15, 1}, {15, 3}, {17, 3}, {17, 1}}));
    profile.AddFace(floor, borders);
    VyrPrismBasic push(factory_, &data_, Keep(profile.MakeShell()), {0, 0, 1}, 0, 5);
    push.SetSurfacicResult(0);
    push.Run();
    VyrBody* const block = MakeFrozen(push.GetResult());
    VyrListPtrVyrFace upper{CellAt<VyrFace>(block, {15, 10, 2.5})};
    const auto flexible = MakeOperator(block);
    // The upper side goes from y = 10 to y = 5. The step at x = 10, which rose from 8 to 10, now
    // falls from 8 to 5.
    flexible->SetFacesTransfo(upper, Shift({0, -5, 0}));
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    // The left half has 10 * 8 = 80, the right one 10 * 5 = 50, and the hole takes 2 * 2 = 4.
    // Times the height of 5 that is 650, or 630 with the hole.
    EXPECT_NEAR(MeasureVolume(result), 5 * (80 + 50 - (hasHole ? 4 : 0)), 1e-3);
  }
}

// One side is in three pieces, of which the first only slides.
TEST_F(FlexiblePlusTest, MovesALidWithSidesThatSlide) {
  PatchBody profile(*factory_);
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  // The points (3, 0) and (6, 0) part the straight front into three walls in one plane.
  profile.AddFace(floor, {profile.MakePolygon(floor, {{0, 0}, {3, 0}, {6, 0}, {10, 0}, {10, 8}, {0, 8}})});
  VyrPrismBasic push(factory_, &data_, Keep(profile.MakeShell()), {0, 0, 1}, 0, 5);
  push.SetSurfacicResult(0);
  push.Run();
  VyrBody* const block = MakeFrozen(push.GetResult());
  VyrListPtrVyrFace faces;
  // The lid, the front piece from x = 0 to 3 and the wall at x = 10. The way is straight up, so
  // both walls slide in themselves, while the other two front pieces and the remaining walls are
  // not given at all.
  for (const VyrMathPoint& place : {VyrMathPoint(5, 4, 5), VyrMathPoint(1, 0, 2), VyrMathPoint(10, 4, 2)}) {
    faces.Append(CellAt<VyrFace>(block, place));
  }
  const auto flexible = MakeOperator(block);
  flexible->SetFacesTransfo(faces, Shift({0, 0, 2}));
  ASSERT_EQ(flexible->Run(), 0);
  VyrBody* const higher = Keep(flexible->GetResult());
  EXPECT_EQ(FindFaults(higher), "");
  // The height grows from 5 to 7 over a floor of 10 * 8 = 80, as if the lid had been given alone.
  EXPECT_NEAR(MeasureVolume(higher), 7 * 80, 1e-3);
}

// Its border to the other half stays, with a gap that a tolerance allows.
TEST_F(FlexiblePlusTest, MovesHalfALidALittle) {
  PatchBody profile(*factory_);
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  // The point (5, 8) parts the back into two walls in one plane, which share an upright edge at x
  // = 5.
  profile.AddFace(floor, {profile.MakePolygon(floor, {{0, 0}, {10, 0}, {10, 8}, {5, 8}, {0, 8}})});
  VyrPrismBasic push(factory_, &data_, Keep(profile.MakeShell()), {0, 0, 1}, 0, 20);
  push.SetSurfacicResult(0);
  push.Run();
  VyrBody* const block = MakeFrozen(push.GetResult());
  // Moves the left half of the back by 0.02 and pins the shared edge to the curve it already has.
  // The half then leaves its border by 0.02, and the tolerance decides whether that may be.
  const auto run = [&](double tolerance) {
    const auto flexible = MakeOperator(block);
    flexible->SetCRTLevel(100);
    VyrListPtrVyrFace half{CellAt<VyrFace>(block, {2.5, 8, 10})};
    flexible->SetFacesTransfo(half, Shift({0, 0.02, 0}));
    VyrEdge* const border = CellAt<VyrEdge>(block, {5, 8, 10});
    flexible->SetLaydownEdge(border, border->GetCurve(), border->GetLimits());
    flexible->SetGapCreationTol(tolerance);
    flexible->Run();
    return Keep(flexible->GetResult());
  };
  // 0.01 is less than the gap of 0.02 and is refused; 0.05 covers it. The accepted result has to
  // tell the gap it really has, not the tolerance.
  EXPECT_THROW(run(0.01), VyrTopOpIntError);
  VyrBody* const parted = run(0.05);
  EXPECT_EQ(FindFaults(parted), "");
  EXPECT_NEAR(CellAt<VyrEdge>(parted, {5, 8, 10})->GetCurve()->GetGap(), 0.02, 1e-6);
}

// Both halves lie on one plane. The edge between them goes up with both, or is the hinge of one.
TEST_F(FlexiblePlusTest, FoldsALidAlongAnEdgeThatIsGivenToo) {
  PatchBody parts(*factory_);
  VyrPlane* const lid = factory_->CreatePlane(VyrMathPlane({0, 0, 5}, {1, 0, 0}, {0, 1, 0}));
  // Two squares of 10 x 10 on one plane, from x = 0 to 10 and from x = 10 to 20, with a common
  // edge at x = 10.
  for (const double x : {0, 10}) {
    parts.AddFace(lid, {parts.MakePolygon(lid, {{x, 0}, {x + 10, 0}, {x + 10, 10}, {x, 10}})});
  }
  VyrPrismBasic push(factory_, &data_, Keep(parts.MakeShell()), {0, 0, -1}, 0, 5);
  push.SetSurfacicResult(0);
  push.Run();
  VyrBody* const block = MakeFrozen(push.GetResult());
  // Turns about a line along y at height 5. A positive slope lowers what lies beyond x and raises
  // what lies before it: turn(0, -0.2) lifts the edge at x = 10 by 10 * 0.2 = 2, and so does
  // turn(20, 0.2).
  const auto turn = [](double x, double slope) {
    return VyrMathTransformation(std::atan(slope), VyrMathLine({x, 0, 5}, VyrMathVector(0, 1, 0)));
  };
  // The turn at index i belongs to the square whose middle is at x = 5 + 10 * i, so a single turn
  // moves the left one. The edge between the squares is given its own way in addition, which has
  // to agree with what the squares do.
  const auto fold = [&](const std::vector<VyrMathTransformation>& halves, double up) {
    const auto flexible = MakeOperator(block);
    for (std::size_t i = 0; i < halves.size(); ++i) {
      VyrListPtrVyrFace half{CellAt<VyrFace>(block, {5 + 10.0 * i, 5, 5})};
      flexible->SetFacesTransfo(half, halves[i]);
    }
    flexible->SetEdgeTransfo(CellAt<VyrEdge>(block, {10, 5, 5}), Shift({0, 0, up}), 0);
    flexible->Run();
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    return MeasureVolume(result);
  };
  // A roof with its ridge 2 higher adds 20 * 2 / 2 * 10 = 200 to the 1000 of the block.
  EXPECT_NEAR(fold({turn(0, -0.2), turn(20, 0.2)}, 2), 1200, 1e-3);
  // The left square turns about the common edge, which stays. Its far side at x = 0 rises by 2 and
  // adds 10 * 2 / 2 * 10 = 100.
  EXPECT_NEAR(fold({turn(10, 0.2)}, 0), 1100, 1e-3);
  // The edge would have to go up by 2 with the left square, but the right one stays at height 5
  // and cannot hold it.
  EXPECT_THROW(fold({turn(0, -0.2)}, 2), VyrTopOpIntError);
}

// Each corner comes to lie a little beyond the other end of its short edge.
TEST_F(FlexiblePlusTest, MovesBothSidesOfAPlateByMoreThanItsThickness) {
  constexpr double kAngle = 0.02;
  for (const double way : {1.18, 1.25, 1.3}) {
    VyrBody* const plate = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 1, 20, 10));
    VyrListPtrVyrFace faces{CellAt<VyrFace>(plate, {0, 10, 5}), CellAt<VyrFace>(plate, {1, 10, 5})};
    const auto flexible = MakeOperator(plate);
    const VyrMathTransformation turn(kAngle, VyrMathLine({0, 10, 5}, VyrMathDirection(0, 0.6, 0.8)));
    // The right factor acts first: the walls are turned about an axis through the face at x = 0,
    // then shifted by more than the thickness of 1.
    flexible->SetFacesTransfo(faces, Shift({way, 0, 0}) * turn);
    ASSERT_EQ(flexible->Run(), 0) << way;
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    // The walls stay 1 apart, measured across them. Along x, which the turn has tilted by kAngle
    // against their normal, the distance is 1 / cos(kAngle), over the unchanged 20 * 10 of the
    // other four planes.
    EXPECT_NEAR(MeasureVolume(result), 200 / std::cos(kAngle), 1e-3) << way;
  }
}

// The wall ends with the post, and so do the lines on it.
TEST_F(FlexiblePlusTest, MovesBothLidsOfAPostByMoreThanItsHeight) {
  for (const double way : {3.0, 10.0, -10.0}) {
    VyrBody* const post = MakeFrozen(MakeCylinder(*factory_, VyrMathAxis(VyrMathO), 5, 2));
    VyrListPtrVyrFace lids{CellAt<VyrFace>(post, {0, 0, 0}), CellAt<VyrFace>(post, {0, 0, 2})};
    const auto flexible = MakeOperator(post);
    // Both lids go the same way, so the post keeps its height of 2, but even the shortest way of 3
    // takes each lid past the former place of the wall. The volume stays at 25 * 2 * VyrPI.
    flexible->SetFacesTransfo(lids, Shift({0, 0, way}));
    ASSERT_EQ(flexible->Run(), 0) << way;
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), 50 * VyrPI, 1e-3) << way;
  }
}

// A cut from corner to corner of the lid follows the walls that move away from its line.
TEST_F(FlexiblePlusTest, MovesWallsBesideACutLid) {
  PatchBody parts(*factory_);
  const auto add = [&](const std::vector<VyrMathPoint>& corners) {
    // The first three corners fix the plane and with it the side it faces. The lists below
    // therefore run around each face in the same sense as seen from outside.
    VyrPlane* const plane = factory_->CreatePlane(corners[0], corners[1], corners[2]);
    std::vector<VyrSurParam> params(corners.size());
    // PatchBody takes a polygon in parameters of its plane, so each corner is projected there
    // first.
    for (std::size_t i = 0; i < corners.size(); ++i) plane->GetParam(corners[i], params[i]);
    parts.AddFace(plane, {parts.MakePolygon(plane, params)});
  };
  const VyrMathPoint low[] = {{0, 0, 0}, {10, 0, 0}, {10, 20, 0}, {0, 20, 0}};
  const VyrMathPoint high[] = {{0, 0, 30}, {10, 0, 30}, {10, 20, 30}, {0, 20, 30}};
  for (int i = 0; i < 4; ++i) add({low[i], low[(i + 1) % 4], high[(i + 1) % 4], high[i]});
  // The floor is listed backwards, since it is looked at from below.
  add({low[0], low[3], low[2], low[1]});
  // The lid is two triangles that share the diagonal from (0, 0) to (10, 20). A moved wall takes
  // along the end of that diagonal which lies on it.
  add({high[0], high[1], high[2]});
  add({high[0], high[2], high[3]});
  VyrBody* const box = MakeFrozen(parts.MakeSolid());
  struct Wall {
    VyrMathPoint middle;
    VyrMathVector shift;
  };
  const Wall left{{0, 10, 15}, {-1, 0, 0}}, right{{10, 10, 15}, {2, 0, 0}}, back{{5, 20, 15}, {0, 3, 0}};
  // A way as small as 0.005 hardly turns the diagonal, but the corners still have to move.
  const Wall hardly{{0, 10, 15}, {-0.005, 0, 0}};
  const std::vector<Wall> moves[] = {{right}, {back}, {left, right}, {right, back}, {left, right, back}, {hardly}};
  // One volume for each entry of moves, in the same order. For the left wall by 1 and the right
  // one by 2, for instance, the length is 13 and the volume 13 * 20 * 30 = 7800.
  const double volumes[] = {12 * 20 * 30, 10 * 23 * 30, 13 * 20 * 30, 12 * 23 * 30, 13 * 23 * 30, 10.005 * 20 * 30};
  // The walls must stay a reference: the distance of its address from the start of moves is the
  // index into volumes.
  for (const auto& walls : moves) {
    SCOPED_TRACE(&walls - moves);
    const auto flexible = MakeOperator(box);
    for (const Wall& wall : walls) {
      VyrListPtrVyrFace faces{CellAt<VyrFace>(box, wall.middle)};
      flexible->SetFacesTransfo(faces, Shift(wall.shift));
    }
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), volumes[&walls - moves], 1e-3);
  }
}

// The spline faces above and below grow with the walls, from their border on.
TEST_F(FlexiblePlusTest, MovesWallsBeyondSplineFaces) {
  for (const VyrMathVector& out : {VyrMathVector(1, 0, 0), VyrMathVector(0, -1, 0)}) {
    for (const double way : {0.02, 1.0, 5.0}) {
      VyrPrismBasic push(factory_, &data_, Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_))), {0, 0, 1}, 0,
                         20);
      push.SetSurfacicResult(0);
      push.Run();
      VyrBody* const slab = Keep(push.GetResult());
      const auto flexible = MakeOperator(slab);
      // From the middle of the slab, 50 along the way leads to the wall that is to move: (100, 50,
      // 10) for the first way, (50, 0, 10) for the second.
      VyrListPtrVyrFace faces{CellAt<VyrFace>(slab, VyrMathPoint(50, 50, 10) + out * 50)};
      flexible->SetFacesTransfo(faces, Shift(out * way));
      ASSERT_EQ(flexible->Run(), 0) << way;
      VyrBody* const result = Keep(flexible->GetResult());
      EXPECT_EQ(FindFaults(result), "");
      // Top and bottom are the same wave 20 apart, so the waves cancel and the volume is area
      // times 20. A way of 1 gives 101 * 100 * 20 = 202000.
      EXPECT_NEAR(MeasureVolume(result), (100 + way) * 100 * 20, 0.1);
    }
  }
}

// The curves between the lid and the walls grow on the way, with the p-curves by which the faces know them.
TEST_F(FlexiblePlusTest, MovesOppositeWallsBesideASplineLid) {
  VyrPrismBasic push(factory_, &data_, Keep(MakeSheet(*factory_, VyrMathO, {100, 0, 0}, {0, 60, 0})), {0, 0, 1}, -30,
                     0);
  push.SetSurfacicResult(0);
  push.Run();
  VyrBody* const box = Keep(push.GetResult());
  // The box is made with a flat lid first. This other operator then gives the lid the wavy
  // surface, and the walls grow to meet it.
  const std::unique_ptr<VyrTopFlexibleBRep> wave(VyrCreateFlexibleBRepOperator(factory_, &data_, box));
  wave->SetNewSurface(CellAt<VyrFace>(box, {50, 30, 0}), Keep(MakeWavySurface(*factory_)));
  wave->Run();
  VyrBody* const wavy = Keep(wave->GetResult());
  for (const double way : {-2.5, 2.5, -8.0}) {
    const auto flexible = MakeOperator(wavy);
    VyrListPtrVyrFace left{CellAt<VyrFace>(wavy, {0, 30, -15})}, right{CellAt<VyrFace>(wavy, {100, 30, -15})};
    // Both walls go outwards for a positive way and inwards for a negative one, so the length
    // changes by twice the way: 2.5 gives 105 * 60 * 30 = 189000.
    flexible->SetFacesTransfo(left, Shift({-way, 0, 0}));
    flexible->SetFacesTransfo(right, Shift({way, 0, 0}));
    ASSERT_EQ(flexible->Run(), 0) << way;
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), (100 + 2 * way) * 60 * 30, 0.1);
    // The body is the input of the next round too, so a run must leave it as sound as it was.
    EXPECT_EQ(FindFaults(wavy), "");
  }
}

// The floor is cut into four faces. Pushed out, it meets the walls beyond their borders.
TEST_F(FlexiblePlusTest, MovesASplineFloorOfSeveralFaces) {
  VyrPrismBasic push(factory_, &data_, Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_), 2, 2)), {0, 0, 1}, 0,
                     40);
  push.SetSurfacicResult(0);
  push.Run();
  VyrBody* const slab = Keep(push.GetResult());
  for (const double way : {3.0, -3.0}) {
    VyrListPtrVyrFace floor;
    // The middles of the four floor faces. All of them move as one set, or the edges between them
    // would be torn.
    for (const double x : {25, 75}) {
      for (const double y : {25, 75}) floor.Append(CellAt<VyrFace>(slab, {x, y, 0}));
    }
    const auto flexible = MakeOperator(slab);
    flexible->SetFacesTransfo(floor, Shift({0, 0, way}));
    ASSERT_EQ(flexible->Run(), 0) << way;
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    // A positive way pushes the floor into the slab and leaves 37 of its height of 40, a negative
    // one makes 43 of it.
    EXPECT_NEAR(MeasureVolume(result), 10000 * (40 - way), 0.1);
  }
}

// Lines and arcs between the other faces go on until they meet the lid.
TEST_F(FlexiblePlusTest, MovesLidsFar) {
  // Takes the base class by rvalue reference, so that a prism and a revolution can both be given
  // as temporaries; each lives until the call has returned its result.
  const auto sweep = [&](VyrSweepBasic&& operation) {
    operation.SetSurfacicResult(0);
    operation.Run();
    return Keep(operation.GetResult());
  };
  PatchBody rounded(*factory_), half(*factory_);
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const auto line = [](VyrPlane* plane, double x1, double y1, double x2, double y2) {
    return PatchBody::Side{plane->GetFactory()->CreatePLine(plane, {x1, y1, plane}, {x2, y2, plane})};
  };
  // A quarter of a circle with radius 20 about (x, y), from the angle start on. Each corner begins
  // where the straight side before it ends.
  const auto corner = [&](double x, double y, double start) {
    return PatchBody::Side{factory_->CreatePCircle(floor, {x, y, floor}, 20, start, start + VyrPIBY2)};
  };
  rounded.AddFace(floor, {{line(floor, 20, 0, 380, 0), corner(380, 20, -VyrPIBY2), line(floor, 400, 20, 400, 180),
                           corner(380, 180, 0), line(floor, 380, 200, 20, 200), corner(20, 180, VyrPIBY2),
                           line(floor, 0, 180, 0, 20), corner(20, 20, VyrPI)}});
  VyrBody* const plate = sweep(VyrPrismBasic(factory_, &data_, Keep(rounded.MakeShell()), {0, 0, 1}, 0, 100));
  // Half a ball on a disc.
  VyrPlane* const upright = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 0, 1}));
  // The profile lies in the plane of x and z: a rectangle 300 wide and 200 high, and on it a
  // quarter circle of radius 100 about (0, 200). Its last side runs down the axis of revolution.
  half.AddFace(upright, {{line(upright, 0, 0, 300, 0),
                          line(upright, 300, 0, 300, 200),
                          line(upright, 300, 200, 100, 200),
                          {factory_->CreatePCircle(upright, {0, 200, upright}, 100, 0, VyrPIBY2)},
                          line(upright, 0, 300, 0, 0)}});
  VyrBody* const boss = sweep(VyrRevolBasic(factory_, &data_, Keep(half.MakeShell()), VyrMathAxis(), 0, Vyr2PI, 0));
  // Turns the lid about the middle of the plate. The slope of 0.2 over 200 to either side lifts
  // one end by 40 and lowers the other by 40, so the mean height stays 100.
  const VyrMathTransformation tilt(std::atan(0.2), VyrMathLine({200, 0, 100}, VyrMathDirection(0, 1, 0)));
  const struct {
    const char* what;
    VyrBody* solid;
    VyrMathPoint lid;
    VyrMathTransformation move;
    // For the plate, four rounded corners take (4 - VyrPI) * 20 * 20 from 400 * 200. For the boss,
    // the rim comes down from 200 to 160 and the ball goes on below its equator: a disc of 9e4 *
    // 160, half a ball of 2e6 / 3, and between them a slice 40 high with 1e4 * 40 - 40^3 / 3, each
    // times VyrPI.
    double volume;
  } cases[] = {{"tilted plate", plate, {200, 100, 100}, tilt, (80000 - (4 - VyrPI) * 400) * 100},
               {"rim of a disc below half a ball",
                boss,
                {0, 0, 200},
                Shift({0, 0, -40}),
                VyrPI * (9e4 * 160 + 2e6 / 3 + 4e5 - 64000.0 / 3)}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.what);
    const auto flexible = MakeOperator(it.solid);
    VyrListPtrVyrFace lid{CellAt<VyrFace>(it.solid, it.lid)};
    flexible->SetFacesTransfo(lid, it.move);
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    // The volumes run into the millions, so the tolerance is taken relative to them.
    EXPECT_NEAR(MeasureVolume(result), it.volume, 1e-6 * it.volume);
  }
}

// Borders that touch and move alike become one chain however they are given; the vertex between them follows.
TEST_F(FlexiblePlusTest, GathersEdgesThatMoveAlike) {
  const VyrMathTransformation out = Shift({0, 2, 0});
  // The same two borders are given as one set, or one by one with the same way. Both must lead to
  // the same chain.
  const std::function<void(VyrTopFlexiblePlus&, VyrListPtrVyrEdge&)> ways[] = {
      [&](VyrTopFlexiblePlus& flexible, VyrListPtrVyrEdge& edges) { flexible.SetEdgesTransfo(edges, out); },
      [&](VyrTopFlexiblePlus& flexible, VyrListPtrVyrEdge& edges) {
        for (VyrEdge* const edge : edges) flexible.SetEdgeTransfo(edge, out, 0);
      }};
  // Once a level is set it stays, so the round that leaves it alone has to come first.
  for (const int level : {0, 21000}) {  // the newest first
    if (level) level_->SetLevel(level);
    for (const auto& give : ways) {
      VyrBody* const strip = MakeFrozen(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 0, 5}}));
      VyrListPtrVyrEdge edges{CellAt<VyrEdge>(strip, {5, 8, 0}), CellAt<VyrEdge>(strip, {10, 8, 2.5})};
      // Just the outer ends of the chain are given. The vertex at (10, 8, 0), where the two
      // borders touch, has to find its place by itself.
      VyrListPtrVyrVertex ends{CellAt<VyrVertex>(strip, {0, 8, 0}), CellAt<VyrVertex>(strip, {10, 8, 5})};
      const auto flexible = MakeOperator(strip);
      give(*flexible, edges);
      flexible->SetVerticesTransfo(ends, out);
      ASSERT_EQ(flexible->Run(), 0);
      VyrBody* const result = Keep(flexible->GetResult());
      EXPECT_EQ(FindFaults(result), "");
      // The strip is 10 + 5 = 15 long and grows from 8 to 10 in width.
      EXPECT_NEAR(MeasureArea(result), 150, 1e-4);
    }
  }
}

// Edges of one set that do not touch move on their own.
TEST_F(FlexiblePlusTest, SplitsSetThatFallsApart) {
  VyrBody* const sheet = MakeFrozen(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 8, 0}));
  // The right and the left border have no vertex in common, so the set is two chains. Both shift
  // by 2 and the sheet stays 10 * 8 = 80.
  VyrListPtrVyrEdge edges{CellAt<VyrEdge>(sheet, {10, 4, 0}), CellAt<VyrEdge>(sheet, {0, 4, 0})};
  VyrListPtrVyrVertex corners = CellsOf<VyrVertex>(sheet);
  const auto flexible = MakeOperator(sheet);
  flexible->SetEdgesTransfo(edges, Shift({2, 0, 0}));
  flexible->SetVerticesTransfo(corners, Shift({2, 0, 0}));
  ASSERT_EQ(flexible->Run(), 0);
  VyrBody* const result = Keep(flexible->GetResult());
  EXPECT_EQ(FindFaults(result), "");
  EXPECT_NEAR(MeasureArea(result), 80, 1e-4);
  EXPECT_TRUE(CellAt<VyrEdge>(result, {12, 4, 0}));
}

// Both borders at the corner (10, 8) get a way along x. The right one moves across itself and the
// sheet grows; the back one only slides in its own line. Its other end has to stay on the left
// border at x = 0, hence 12 * 8 = 96 and not the 80 of a sheet that is merely shifted.
TEST_F(FlexiblePlusTest, MovesNeighbouringBordersAlongOneOfThem) {
  VyrBody* const sheet = MakeFrozen(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 8, 0}));
  VyrListPtrVyrEdge edges{CellAt<VyrEdge>(sheet, {10, 4, 0}), CellAt<VyrEdge>(sheet, {5, 8, 0})};
  const auto flexible = MakeOperator(sheet);
  flexible->SetEdgesTransfo(edges, Shift({2, 0, 0}));
  flexible->Run();
  VyrBody* const result = Keep(flexible->GetResult());
  EXPECT_EQ(FindFaults(result), "");
  EXPECT_NEAR(MeasureArea(result), 96, 1e-4);
}

// Between slants its neighbours go farther than it does, or it grows by more than its way.
TEST_F(FlexiblePlusTest, MovesABorderFarOutBetweenSlants) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const auto move = [&](double slope, double by, int nbVertices) {
    // The border at x = 10 runs from -side to side, and its neighbours go on at the given slope:
    // at x they are 100 + slope * x from the middle.
    const double side = 100 + 10 * slope;
    PatchBody parts(*factory_);
    parts.AddFace(plane, {parts.MakePolygon(plane, {{0, -100}, {10, -side}, {10, side}, {0, 100}})});
    VyrBody* const sheet = parts.MakeShell();
    DivideEdge(sheet, CellAt<VyrEdge>(sheet, {10, 0, 0}), nbVertices);
    VyrListPtrVyrEdge border;
    // Dividing leaves several edges at x = 10. Those whose middle lies there are gathered and
    // moved together, whatever their number.
    for (VyrEdge* const edge : CellsOf<VyrEdge>(MakeFrozen(sheet))) {
      if (edge->GetRepresentativePoint().GetX() > 10 - 1e-6) border.Append(edge);
    }
    const auto flexible = MakeOperator(sheet);
    flexible->SetEdgesTransfo(border, Shift({by, 0, 0}));
    flexible->Run();
    return MeasureArea(Keep(flexible->GetResult()));
  };
  // The border comes to x = 50. With slope -1 it is 2 * 50 long there, with a mean of 150 over 50;
  // with slope 2 it is 2 * 200 long, with a mean of 300 over 50.
  EXPECT_NEAR(move(-1, 40, 0), 7500, 1e-3);
  EXPECT_NEAR(move(2, 40, 0), 15000, 1e-3);
  // A vertex that splits it lies 45 from its middle.
  EXPECT_NEAR(move(-1, 40, 2), 7500, 1e-3);
  // At x = 70 the border would reach only 30 from its middle, less than the 45 at which the
  // splitting vertex lies.
  EXPECT_THROW(move(-1, 60, 2), VyrTopOpIntError);
}

// The vertex that splits it goes along with its ends, or by itself.
TEST_F(FlexiblePlusTest, SlidesABorderAlongItself) {
  VyrBody* const sheet = MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 8, 0});
  DivideEdge(sheet, CellAt<VyrEdge>(sheet, {5, 0, 0}), 1);
  MakeFrozen(sheet);
  // Shifts the vertices at the given places of the front border, and asks for each at its new
  // place. The area stays 10 * 8 = 80: a sheet whose front is shifted as a whole is a
  // parallelogram of the same height.
  const auto slide = [&](double by, const std::vector<double>& places) {
    VyrListPtrVyrVertex vertices;
    for (const double x : places) vertices.Append(CellAt<VyrVertex>(sheet, {x, 0, 0}));
    const auto flexible = MakeOperator(sheet);
    flexible->SetVerticesTransfo(vertices, Shift({by, 0, 0}));
    flexible->Run();
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureArea(result), 80, 1e-6);
    for (const double x : places) {
      EXPECT_LT(CellAt<VyrVertex>(result, {x + by, 0, 0})->GetMathPoint().DistanceTo({x + by, 0, 0}), 1e-6) << x;
    }
  };
  slide(6, {0, 5, 10});
  slide(2, {5});
  // The vertex would come to x = 12, past the end of the border at x = 10.
  EXPECT_THROW(slide(7, {5}), VyrTopOpIntError);
}

// On round borders, too, and where flat faces meet smoothly; there also away from it. It passes the next one in no
// model.
TEST_F(FlexiblePlusTest, SlidesAVertexAlongItsBorder) {
  VyrBody* const holed = MakeFrozen(MakeHoledSheet(*factory_, 20, 20, 4));
  VyrBody* const strip = MakeFrozen(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}));
  const VyrMathLine axis({10, 10, 0}, VyrMathVector(0, 0, 1));
  // The vertex itself is asked for its place, so that the turned point can be compared to within
  // 1e-6.
  const VyrMathPoint onHole = CellAt<VyrVertex>(holed, {14, 10, 0})->GetMathPoint();
  const double area = 400 - 16 * VyrPI;
  const struct {
    VyrBody* sheet;
    VyrMathPoint place;
    VyrMathTransformation motion;
    // Two flat faces of 10 x 8 make 160. When the vertex between them also leaves the border by 2,
    // a triangle over the whole length of 20 adds 20 * 2 / 2 = 20. A way of 12 would take it to x
    // = 22, past the end at 20.
    double area;  // 0: refused
  } cases[] = {{holed, onHole, VyrMathTransformation(1, axis), area},
               {holed, onHole, VyrMathTransformation(-2, axis), area},
               {strip, {10, 0, 0}, Shift({-4, 0, 0}), 160},
               {strip, {10, 0, 0}, Shift({-4, -2, 0}), 180},
               {strip, {10, 0, 0}, Shift({12, 0, 0}), 0}};
  for (const int level : {0, 21000}) {  // the newest first
    if (level) level_->SetLevel(level);
    for (const auto& one : cases) {
      const auto flexible = MakeOperator(one.sheet);
      VyrListPtrVyrVertex vertices{CellAt<VyrVertex>(one.sheet, one.place)};
      flexible->SetVerticesTransfo(vertices, one.motion);
      if (!one.area) {
        EXPECT_THROW(flexible->Run(), VyrTopOpIntError) << level;
        continue;
      }
      flexible->Run();
      VyrBody* const result = Keep(flexible->GetResult());
      EXPECT_EQ(FindFaults(result), "");
      EXPECT_NEAR(MeasureArea(result), one.area, 1e-4);
      const VyrMathPoint place = one.motion * one.place;
      // The distance decides, since CellAt may give a vertex that is merely near the point.
      EXPECT_LT(CellAt<VyrVertex>(result, place)->GetMathPoint().DistanceTo(place), 1e-6);
    }
  }
}

// What moves on a free border takes along all that it meets there. Alone it would stay: older models leave it, and so
// does a mode that says that it may. Borders turned about their own axis are in place with their vertices where they
// are.
TEST_F(FlexiblePlusTest, MovesBordersWithWhatTheyMeet) {
  // The bend has 15 * 8 = 120, the channel 20 * 8 = 160, and the tube, in two halves, 2 * VyrPI *
  // 5 * 10 = 100 * VyrPI.
  VyrBody* const bend = MakeFrozen(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 0, 5}}));
  VyrBody* const channel = MakeFrozen(MakeStrip(*factory_, {{0, 0, 5}, {0, 0, 0}, {10, 0, 0}, {10, 0, 5}}));
  VyrBody* const tube =
      MakeFrozen(MakeSurfaceBody(*factory_, factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, 0, 10), 2));
  const VyrMathTransformation out = Shift({1, 0, 0}), down = Shift({0, 0, -1}), on = Shift({0, 2, 0}),
                              both = Shift({1, 2, 0}), turn(0.3, VyrMathLine(VyrMathO, VyrMathVector(0, 0, 1)));
  struct Move {
    VyrMathPoint at;
    VyrMathTransformation by;
  };
  using Moves = std::vector<Move>;
  // The same places and ways are put together in different measure: floorBorder names one of two
  // borders that meet in a vertex, bothBorders names the two, each with the way that its face
  // leaves it.
  const Moves wall{{{10, 4, 2.5}, out}}, floorBorder{{{5, 8, 0}, on}},
      bothBorders{{{5, 8, 0}, on}, {{10, 8, 2.5}, both}}, line{{{-5, 0, 5}, turn}},
      rim{{{0, 2.5, 10}, turn}, {{0, -2.5, 10}, turn}}, endsOfLine{{{-5, 0, 0}, turn}, {{-5, 0, 10}, turn}};
  // The outcome says whether the given vertices arrive at their goal, stay behind, or make the
  // newest model refuse the run.
  enum Outcome { kMoves, kStays, kRefused };
  const struct {
    VyrBody* sheet;
    Moves faces, edges, vertices;
    int mode;
    Outcome outcome;
    // In the first case the wall goes out by 1 but the border stays, which gives (11 + 5) * 8 =
    // 128. In the second the borders go along by 2, which gives 16 * 10 = 160. The channel gains 1
    // at both walls: 22 * 8 = 176.
    double area;  // of what is refused: in older models
  } cases[] = {{bend, wall, floorBorder, {}, 0, kRefused, 128},
               {bend, wall, bothBorders, {{{0, 8, 0}, on}, {{10, 8, 0}, both}, {{10, 8, 5}, both}}, 0, kMoves, 160},
               {bend, wall, {}, {{{10, 8, 5}, both}}, 0, kRefused, 128},
               {channel, {{{5, 4, 0}, down}}, {{{5, 8, 0}, Shift({0, 2, -1})}}, {}, 0, kRefused, 176},
               {bend, wall, floorBorder, {}, 1, kStays, 128},
               {tube, {}, rim, endsOfLine, 0, kStays, 100 * VyrPI},
               {tube, {}, line, endsOfLine, 0, kMoves, 100 * VyrPI}};
  for (const int level : {0, 31110}) {  // the newest first
    if (level) level_->SetLevel(level);
    for (const auto& one : cases) {
      SCOPED_TRACE(testing::Message() << "level " << level << ", case " << &one - cases);
      const auto flexible = MakeOperator(one.sheet);
      for (const Move& move : one.faces) {
        VyrListPtrVyrFace faces{CellAt<VyrFace>(one.sheet, move.at)};
        flexible->SetFacesTransfo(faces, move.by);
      }
      for (const Move& move : one.edges) {
        flexible->SetEdgeTransfo(CellAt<VyrEdge>(one.sheet, move.at), move.by, one.mode);
      }
      for (const Move& move : one.vertices) {
        VyrListPtrVyrVertex vertices{CellAt<VyrVertex>(one.sheet, move.at)};
        const VyrRawCollint modes{one.mode};
        flexible->SetVerticesTransfo(vertices, move.by, &modes);
      }
      // What the newest model refuses is run at the older level all the same; the area must then
      // be that of a sheet whose borders have stayed.
      if (one.outcome == kRefused && !level) {
        EXPECT_THROW(flexible->Run(), VyrTopOpIntError);
        continue;
      }
      flexible->Run();
      VyrBody* const result = Keep(flexible->GetResult());
      EXPECT_EQ(FindFaults(result), "");
      EXPECT_NEAR(MeasureArea(result), one.area, 1e-3);
      for (const Move& move : one.vertices) {
        const VyrMathPoint place = move.by * move.at;
        // In cases that stay no vertex lies at the goal, and CellAt gives another one. Its
        // distance tells the two outcomes apart.
        const bool isReached = CellAt<VyrVertex>(result, place)->GetMathPoint().DistanceTo(place) < 1e-3;
        EXPECT_EQ(isReached, one.outcome == kMoves);
      }
    }
  }
}

// The vertex that splits the edge between them goes along, but not past the lid.
TEST_F(FlexiblePlusTest, SlidesWallsAlongThemselves) {
  VyrBody* const box = MakeBox(*factory_, {0, 0, 0}, 10, 20, 30);
  // The upright edge between the two walls gets a vertex at half its height, z = 15.
  DivideEdge(box, CellAt<VyrEdge>(box, {10, 0, 15}), 1);
  MakeFrozen(box);
  VyrListPtrVyrFace walls{CellAt<VyrFace>(box, {10, 10, 15}), CellAt<VyrFace>(box, {5, 0, 15})};
  // Sliding leaves both planes where they are, so the edges keep their total length of 4 * (10 +
  // 20 + 30) = 240. The splitting vertex goes to z = 29 for a way of 14; for 16 it would have to
  // pass the lid at z = 30.
  const auto slide = [&](double by) {
    const auto flexible = MakeOperator(box);
    flexible->SetFacesTransfo(walls, Shift({0, 0, by}));
    flexible->Run();
    return MeasureLength(Keep(flexible->GetResult()));
  };
  EXPECT_NEAR(slide(14), 240, 1e-6);
  EXPECT_THROW(slide(16), VyrTopOpIntError);
}

// In a free wire given ends and moved edges take their neighbours along.
TEST_F(FlexiblePlusTest, MovesCellsOfWires) {
  const VyrMathPoint corners[] = {{0, 0, 0}, {10, 0, 0}, {10, 8, 0}, {4, 12, 0}};
  VyrBody* const wire = MakeFrozen(MakePolyline(*factory_, {corners[0], corners[1], corners[2], corners[3]}));
  const auto corner = [&](int i) { return CellAt<VyrVertex>(wire, corners[i]); };
  struct Case {
    const char* name;
    std::function<void(VyrTopFlexiblePlus&)> give;
    double length;
  };
  // The length of the last edge, from (10, 8) to (4, 12), which two of the cases leave alone.
  const double end = std::hypot(6, 4);
  const Case cases[] = {
      {"end drawn out",
       [&](auto& flexible) {
         flexible.SetVertexPoint(corner(0), {-3, 0, 0}, 0);
       },
       13 + 8 + end},
      {"corner",
       [&](auto& flexible) {
         flexible.SetVertexPoint(corner(1), {12, 0, 0}, 0);
       },
       12 + std::hypot(2, 8) + end},
      {"edge with its ends",
       [&](auto& flexible) {
         VyrListPtrVyrEdge edges{CellAt<VyrEdge>(wire, {10, 4, 0})};
         VyrListPtrVyrVertex ends{corner(1), corner(2)};
         flexible.SetEdgesTransfo(edges, Shift({2, 0, 0}));
         flexible.SetVerticesTransfo(ends, Shift({2, 0, 0}));
       },
       12 + 8 + std::hypot(8, 4)},
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(test.name);
    const auto flexible = MakeOperator(wire);
    test.give(*flexible);
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureLength(result), test.length, 1e-6);
  }
  for (const bool tellsNoLevel : {false, true}) {
    const auto crossing = MakeOperator(wire);
    if (tellsNoLevel) crossing->SetCRTLevel(-1);
    // From (5, 20) to (10, 0) the first edge would cut the last one at (7.6, 9.6). That must be
    // refused with a level of -1 as well.
    crossing->SetVertexPoint(corner(0), {5, 20, 0}, 0);
    EXPECT_THROW(crossing->Run(), VyrTopOpIntError) << tellsNoLevel;
  }
}

// Walls between floor and lid follow when both are given with one border, whether or not the corners are given too, and
// also beyond their former height. A surface whose sense would turn the lid over is refused.
TEST_F(FlexiblePlusTest, ReachesGivenCurves) {
  // Makes a box up to height and a second one from low to high, whose surfaces and curves serve as
  // the wanted ones. Floor and lid get a new surface and one border each, at x = 0; the other
  // borders have to be found.
  const auto move = [&](double height, double low, double high, short senseOfLid, bool givesCorners) {
    VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, height));
    VyrBody* const wanted = Keep(MakeBox(*factory_, {0, 0, low}, 10, 20, high - low));
    const auto flexible = MakeOperator(box);
    flexible->SetCRTLevel(100);
    for (const bool isLid : {false, true}) {
      // Before finds the face or edge in the box, after its counterpart in the wanted body.
      const double before = isLid ? height : 0, after = isLid ? high : low;
      VyrSurface* const surface = CellAt<VyrFace>(wanted, {5, 10, after})->GetSurface();
      const VyrSurLimits limits = surface->GetLimits();
      flexible->SetFaceSurface(CellAt<VyrFace>(box, {5, 10, before}), surface, &limits, isLid ? senseOfLid : -1);
      const VyrEdge* const rim = CellAt<VyrEdge>(wanted, {0, 10, after});
      flexible->SetLaydownEdge(CellAt<VyrEdge>(box, {0, 10, before}), rim->GetCurve(), rim->GetLimits());
    }
    for (VyrVertex* const corner : CellsOf<VyrVertex>(box)) {
      const VyrMathPoint at = corner->GetMathPoint();
      if (givesCorners) flexible->SetVertexPoint(corner, {at.GetX(), at.GetY(), at.GetZ() > 0 ? high : low}, 0);
    }
    flexible->Run();
    return Keep(flexible->GetResult());
  };
  for (const bool givesCorners : {false, true}) {
    VyrBody* const raised = move(30, 0, 35, -1, givesCorners);
    EXPECT_EQ(FindFaults(raised), "");
    // The volume alone would miss spare edges, so the length is checked too: 4 * (10 + 20 + 35) =
    // 260.
    EXPECT_NEAR(MeasureVolume(raised), 7000, 1e-3);
    EXPECT_NEAR(MeasureLength(raised), 4 * (10 + 20 + 35), 1e-3);
  }
  // The floor goes to 4, above the old lid at 2, so the walls lie wholly outside their former
  // height: 10 * 20 * 3 = 600.
  EXPECT_NEAR(MeasureVolume(move(2, 4, 7, -1, true)), 600, 1e-3);
  EXPECT_THROW(move(30, 0, 35, 1, false), VyrTopOpIntError);
}

// The edges between the walls go on to it, however far that is.
TEST_F(FlexiblePlusTest, LaysTheRimOfAMovedLidDown) {
  VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrListPtrVyrFace lid{CellAt<VyrFace>(box, {5, 10, 30})};
  const auto make = [&](double up) {
    std::unique_ptr<VyrTopFlexiblePlus> flexible = MakeOperator(box);
    flexible->SetFacesTransfo(lid, Shift({0, 0, up}));
    // Every edge of the lid is to be laid down where the moved lid meets its walls. No curves are
    // given for them.
    for (VyrEdge* const rim : CellsOf<VyrEdge>(lid[1])) flexible->SetLayTrBrdrEdge(rim);
    return flexible;
  };
  for (const double up : {5, 40}) {
    // A way of 40 is more than the height of 30, so the upright edges more than double.
    const auto flexible = make(up);
    flexible->SetCRTLevel(100);
    ASSERT_EQ(flexible->Run(), 0);
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), 200 * (30 + up), 1e-3);
  }
  try {
    // The same input without a level has to fail, and the text must name the call that is lacking.
    make(5)->Run();
    FAIL();
  } catch (const VyrError& error) {
    EXPECT_NE(std::string(error.what()).find("SetCRTLevel"), std::string::npos) << error.what();
  }
}

// Halves of a round surface meet on its seam, on a cone in the apex too, also where the surface has grown and moved.
TEST_F(FlexiblePlusTest, HalvesOfRoundFacesFollowNewSurfaces) {
  for (const auto& make : {MakeCylinder, MakeCone}) {
    VyrBody* const solid = MakeFrozen(make(*factory_, VyrMathAxis(), 5, 10));
    // Wider by 1, higher by 2 and on another axis, so that none of the old curves fits the new
    // surfaces.
    VyrBody* const wanted = MakeFrozen(make(*factory_, VyrMathAxis(VyrMathPoint(0.5, 0.2, 0)), 6, 12));
    const auto flexible = MakeOperator(solid);
    flexible->SetCRTLevel(100);
    flexible->SetCheckResultMode(0);
    // Cells are paired by their index. That holds as both bodies come from the same maker, which
    // builds their cells in the same order.
    const VyrListPtrVyrFace faces = CellsOf<VyrFace>(solid), newFaces = CellsOf<VyrFace>(wanted);
    for (int i = 1; i <= faces.Size(); ++i) {
      VyrSurface* const surface = newFaces[i]->GetSurface();
      const VyrSurLimits limits = surface->GetLimits();
      flexible->SetFaceSurface(faces[i], surface, &limits, -1);
    }
    const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(solid), newEdges = CellsOf<VyrEdge>(wanted);
    for (int i = 1; i <= edges.Size(); ++i) {
      flexible->SetLaydownEdge(edges[i], newEdges[i]->GetCurve(), newEdges[i]->GetLimits());
    }
    flexible->Run();
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), MeasureVolume(wanted), 1e-3);
  }
}

// The lid takes new rims whose ends say where the corners go: the edges between the walls reach them.
TEST_F(FlexiblePlusTest, WallsReachGivenRims) {
  // Corners 0 to 3 run round the box: (0, 0), (10, 0), (10, 20), (0, 20), at the given height.
  const auto getCorner = [](int i, double height) {
    return VyrMathPoint(i == 1 || i == 2 ? 10 : 0, i < 2 ? 0 : 20, height);
  };
  // The planes of walls and floor are made once and shared by all bodies that make builds. The
  // given rims therefore lie on the very walls that the box has; the lid alone gets a plane of its
  // own for each height.
  std::vector<VyrPlane*> walls;
  for (int i = 0; i < 4; ++i) {
    walls.push_back(factory_->CreatePlane(getCorner(i, 0), getCorner((i + 1) % 4, 0), getCorner((i + 1) % 4, 1)));
  }
  VyrPlane* const floor = factory_->CreatePlane(getCorner(0, 0), getCorner(3, 0), getCorner(2, 0));
  const auto make = [&](double height) {
    PatchBody parts(*factory_);
    const auto add = [&](VyrPlane* plane, const std::vector<VyrMathPoint>& corners) {
      std::vector<VyrSurParam> params(corners.size());
      for (std::size_t i = 0; i < corners.size(); ++i) plane->GetParam(corners[i], params[i]);
      parts.AddFace(plane, {parts.MakePolygon(plane, params)});
    };
    for (int i = 0; i < 4; ++i) {
      const int next = (i + 1) % 4;
      add(walls[i], {getCorner(i, 0), getCorner(next, 0), getCorner(next, height), getCorner(i, height)});
    }
    add(floor, {getCorner(0, 0), getCorner(3, 0), getCorner(2, 0), getCorner(1, 0)});
    const std::vector<VyrMathPoint> rim{getCorner(0, height), getCorner(1, height), getCorner(2, height),
                                        getCorner(3, height)};
    add(factory_->CreatePlane(rim[0], rim[1], rim[2]), rim);
    return MakeFrozen(parts.MakeSolid());
  };
  VyrBody* const box = make(30);
  // Slightly up, well up, and down, so that the upright edges have to grow as well as shrink.
  for (const double height : {30.005, 32.0, 25.0}) {
    VyrBody* const wanted = make(height);
    const auto flexible = MakeOperator(box);
    flexible->SetCRTLevel(100);
    flexible->SetCheckResultMode(0);
    VyrSurface* const lid = CellAt<VyrFace>(wanted, {5, 10, height})->GetSurface();
    const VyrSurLimits limits = lid->GetLimits();
    flexible->SetFaceSurface(CellAt<VyrFace>(box, {5, 10, 30}), lid, &limits, -1);
    for (const VyrMathPoint& middle :
         {VyrMathPoint(5, 0, 0), VyrMathPoint(10, 10, 0), VyrMathPoint(5, 20, 0), VyrMathPoint(0, 10, 0)}) {
      const VyrEdge* const rim = CellAt<VyrEdge>(wanted, middle + VyrMathVector(0, 0, height));
      VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
      rim->GetEndPoints(start, end);
      // Unlike a laid down edge, which gets limits, this one gets the end points on its curve;
      // these say where the corners are.
      flexible->SetResCurve(CellAt<VyrEdge>(box, middle + VyrMathVector(0, 0, 30)), rim->GetCurve(), start, end);
    }
    flexible->Run();
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), 200 * height, 1e-6);
    // Floor and lid have 60 of edges each, whatever the height; the four upright edges add 4 *
    // height.
    EXPECT_NEAR(MeasureLength(result), 120 + 4 * height, 1e-6);
  }
}

// A shorter way would not help where the side of a new surface is wrong, or the curves of its edges.
TEST_F(FlexiblePlusTest, TellsWhatIsWrongWithANewSurface) {
  const struct {
    short orientation;
    double radius;  // of the given curves
    double turn;    // of the arcs of one half
    const char* reason;
  } cases[] = {{-1, 6, 0, nullptr},
               {1, 6, 0, "the other orientation"},
               {-1, 6, VyrPI, "its own part"},
               {-1, 5, 0, "a given curve does not lie"}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.reason ? it.reason : "all is well");
    VyrBody* const pin = MakeFrozen(MakeCylinder(*factory_, VyrMathAxis(), 5, 10));
    VyrCylinder* const wide = Keep(factory_->CreateCylinder(VyrMathAxis(), 6, 0, Vyr2PI, 0, 10));
    const VyrSurLimits whole = wide->GetLimits();
    const auto flexible = MakeOperator(pin);
    flexible->SetCRTLevel(100);
    for (VyrFace* const face : CellsOf<VyrFace>(pin)) {
      // The lids keep their planes. Just the two round faces get the wider cylinder.
      if (VyrAs<VyrCylinder>(face->GetSurface())) flexible->SetFaceSurface(face, wide, &whole, it.orientation);
    }
    for (VyrEdge* const edge : CellsOf<VyrEdge>(pin)) {
      const VyrMathPoint middle = edge->GetRepresentativePoint();
      double angle = std::atan2(middle.GetY(), middle.GetX());
      VyrCurve* curve = nullptr;
      // An edge whose middle is well between the lids is a line of the wall; otherwise it is an
      // arc at z = 0 or z = 10.
      if (middle.GetZ() > 1 && middle.GetZ() < 9) {
        const double x = it.radius * std::cos(angle), y = it.radius * std::sin(angle);
        curve = factory_->CreateLine(VyrMathPoint(x, y, 0), VyrMathPoint(x, y, 10));
      } else {
        // The middle of an arc tells which half it belongs to, so the turn hits the half with
        // positive angles and leaves the other.
        if (angle > 0) angle += it.turn;
        curve =
            factory_->CreateCircle(VyrMathPlane({0, 0, middle.GetZ()}), it.radius, angle - VyrPIBY2, angle + VyrPIBY2);
      }
      flexible->SetLaydownEdge(edge, Keep(curve), curve->GetLimits());
    }
    try {
      flexible->Run();
      // The widened pin has 6 * 6 * 10 = 360 times VyrPI.
      EXPECT_NEAR(MeasureVolume(Keep(flexible->GetResult())), 360 * VyrPI, 0.1);
      EXPECT_EQ(it.reason, nullptr) << "is not refused";
    } catch (const VyrError& error) {
      // In the case without a reason any error is a failure: its text is searched for a word that
      // it is not expected to hold, and is then shown.
      EXPECT_NE(std::string(error.what()).find(it.reason ? it.reason : "none"), std::string::npos) << error.what();
    }
  }
}

// A replayed operator has every input at its place again, and goes on as the recorded one did.
TEST_F(FlexiblePlusTest, IsReplayedFromItsRecord) {
  VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  const auto getInputs = [](VyrKroOperator& flexible) {
    std::ostringstream text;
    VyrKroOutput out(text);
    flexible.Dump(out);
    // Compares the inputs alone, from the part on, without what the dump says before it. Were that
    // heading lacking, find would give npos and substr would throw.
    return text.str().substr(text.str().find("- Part"));
  };
  const auto replay = [&](VyrTopFlexiblePlus& flexible) {
    return ReloadFromRecord(factory_, [&] {
      // An error of the run is swallowed here, since the record of what was given is wanted even
      // if the run is refused.
      try {
        flexible.Run();
        Keep(flexible.GetResult());
      } catch (const VyrError&) {
      }
    });
  };
  const auto moved = MakeOperator(box);
  VyrListPtrVyrFace sides{CellAt<VyrFace>(box, {10, 10, 15}), CellAt<VyrFace>(box, {0, 10, 15})};
  VyrListPtrVyrFace top{CellAt<VyrFace>(box, {5, 10, 30})};
  moved->SetFacesTransfo(sides, Shift({2, 0, 0}));
  moved->SetFacesTransfo(top, Shift({0, 0, 5}));
  const auto again = replay(*moved);
  ASSERT_TRUE(again);
  ASSERT_EQ(again->Run(), 0);
  VyrBody* const result = Keep(dynamic_cast<VyrTopFlexiblePlus&>(*again).GetResult());
  // Both side walls go along x by 2, the lid up by 5: 10 * 20 * 35 = 7000. The wall at x = 12
  // shows that the sets have not been mixed up.
  EXPECT_NEAR(MeasureVolume(result), 7000, 1e-3);
  EXPECT_TRUE(CellAt<VyrFace>(result, {12, 10, 15}));

  const auto full = MakeOperator(box);
  const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(box);
  const VyrListPtrVyrVertex vertices = CellsOf<VyrVertex>(box);
  const VyrSurLimits limits = sides[1]->GetSurface()->GetLimits();
  VyrListPtrVyrEdge pair{edges[1], edges[2]};
  VyrListPtrVyrVertex corners{vertices[1], vertices[2]};
  // One call for each kind of input, not meant to make sense together. What counts is that each
  // comes back with its cells in the same places, null pointers and modes included.
  full->SetFacesTransfo(top, Shift({0, 0, 5}));
  full->SetFaceSurface(sides[1], sides[1]->GetSurface(), &limits, -1);
  full->SetEdgesTransfo(pair, Shift({1, 0, 0}));
  full->SetCanoTgtEdge(edges[3]);
  full->SetVerticesTransfo(corners, Shift({0, 1, 0}));
  full->SetVertexPoint(vertices[3], {1, 2, 3}, 1);
  full->SetLayTrBrdrEdge(edges[4]);
  full->VanishFace(sides[2]);
  full->VanishEdge(edges[5]);
  full->ChangeAdjFace(edges[6], sides[1], sides[2]);
  full->InflateEdge(edges[7], sides[1], -1, edges[8], sides[2], edges[9], top[1]);
  full->InflateVertex(vertices[4], edges[10], sides[1], nullptr, nullptr);
  full->SetMeanDimension();
  const auto same = replay(*full);
  ASSERT_TRUE(same);
  EXPECT_EQ(getInputs(*same), getInputs(*full));
}

// Only who records a run is told that a step within it cannot be recorded.
TEST_F(FlexiblePlusTest, TellsNothingOfRecords) {
  VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  const auto flexible = MakeOperator(box);
  VyrListPtrVyrFace faces{CellAt<VyrFace>(box, {5, 10, 30})};
  flexible->SetFacesTransfo(faces, Shift({0, 0, 1}));
  std::ostringstream text;
  // The output goes to a local text during the run. The former stream is put back before the text
  // is looked at, as the text does not outlive the test.
  std::ostream* const before = VyrKroOutput::GetOut().ChangeOstream(&text);
  flexible->Run();
  VyrKroOutput::GetOut().ChangeOstream(before);
  Keep(flexible->GetResult());
  EXPECT_EQ(text.str().find("KroReplay"), std::string::npos) << text.str();
}

// What does not fit is noted when it is given; the run then refuses to start and tells why.
TEST_F(FlexiblePlusTest, RefusesInputsThatDoNotFit) {
  VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrFace* const top = CellAt<VyrFace>(box, {5, 10, 30});
  VyrEdge* const rim = CellAt<VyrEdge>(box, {0, 10, 30});
  VyrVertex* const corner = CellAt<VyrVertex>(box, {0, 0, 30});
  const VyrMathTransformation up = Shift({0, 0, 1});
  struct Case {
    const char* name;
    std::function<void(VyrTopFlexiblePlus&)> give;
  };
  const Case cases[] = {
      {"face in two sets",
       [&](auto& flexible) {
         VyrListPtrVyrFace faces{top};
         // The lid already belongs to the set that each round gives first, so a second one clashes
         // even with the same way.
         flexible.SetFacesTransfo(faces, up);
       }},
      {"edge twice in a set",
       [&](auto& flexible) {
         VyrListPtrVyrEdge edges{rim, rim};
         flexible.SetEdgesTransfo(edges, up);
       }},
      {"edge moved and tangent",
       [&](auto& flexible) { flexible.SetEdgeTransfo(rim, up, 0), flexible.SetCanoTgtEdge(rim); }},
      {"vertex moved to a point",
       [&](auto& flexible) {
         VyrListPtrVyrVertex corners{corner};
         flexible.SetVerticesTransfo(corners, up), flexible.SetVertexPoint(corner, {}, 0);
       }},
      {"unknown mode", [&](auto& flexible) { flexible.SetVertexPoint(corner, {}, 2); }},
      {"endless way",
       [&](auto& flexible) {
         flexible.SetVertexPoint(corner, {HUGE_VAL, 0, 0}, 0);
       }},
      {"too few modes",
       [&](auto& flexible) {
         VyrListPtrVyrEdge edges{rim};
         const VyrRawCollint none;
         flexible.SetEdgesTransfo(edges, up, &none);
       }},
      {"unknown check", [&](auto& flexible) { flexible.SetCheckResultMode(3); }},
      {"unfolding that is not allowed", [&](auto& flexible) { flexible.ChangeAdjFace(rim, top, top); }},
      {"edge off its faces",
       [&](auto& flexible) {
         // The edge at x = 10 would leave the wall there, which stays; the lid, which moves up,
         // does not touch its middle.
         flexible.SetEdgeTransfo(CellAt<VyrEdge>(box, {10, 0, 15}), Shift({1, 0, 0}), 0);
       }},
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(test.name);
    const auto flexible = MakeOperator(box);
    VyrListPtrVyrFace faces{top};
    flexible->SetFacesTransfo(faces, up);
    // Each case comes on top of an input that is fine by itself. The giving must not throw, since
    // it happens outside the try block.
    test.give(*flexible);
    try {
      flexible->Run();
      ADD_FAILURE();
    } catch (const VyrTopOpIntError& error) {
      EXPECT_TRUE(error.GetNLSParameter(1)) << "no reason";
    }
  }
}

// They are still the caller's when nothing has come of them, and go with a result that he removes.
TEST_F(FlexiblePlusTest, NewSurfacesStayWhenTheRunIsRefused) {
  VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrSurface* const surface = Keep(factory_->CreatePlane({0, 0, 35}, {1, 0, 35}, {0, 1, 35}));
  // Remembered so that the surface can be looked up later. The pointer alone could not show
  // whether the object still exists.
  const unsigned int tag = surface->GetTag();
  const VyrSurLimits limits = surface->GetLimits();
  // Both runs get the same surface, the second without the first having taken it away.
  for (const bool hasLevel : {false, true}) {
    const auto flexible = MakeOperator(box);
    flexible->SetFaceSurface(CellAt<VyrFace>(box, {5, 10, 30}), surface, &limits, 1);
    if (hasLevel) flexible->SetCRTLevel(100);
    EXPECT_THROW(flexible->Run(), VyrTopOpIntError) << hasLevel;
  }
  EXPECT_TRUE(factory_->FindObjectFromTag(tag));
}

// Wherever the host stops it, by its answer or an error of its own, nothing of it is left.
TEST_F(FlexiblePlusTest, CanBeStoppedAtAnyStep) {
  VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrListPtrVyrFace lid{CellAt<VyrFace>(box, {5, 10, 30})};
  // A stopped operator is not used again; each run gets a fresh one with the same input.
  const auto make = [&] {
    std::unique_ptr<VyrTopFlexiblePlus> flexible = MakeOperator(box);
    flexible->SetFacesTransfo(lid, Shift({0, 0, 3}));
    return flexible;
  };
  // The number that comes back must be above 100, so that the test cannot pass after a handful of
  // stops.
  EXPECT_GT(RunWithStops(factory_, make), 100);
}

// It hears the steps of the healing, and those of no check behind it.
TEST_F(FlexiblePlusTest, AHostHearsHowFarAMoveHasCome) {
  VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrListPtrVyrFace lid{CellAt<VyrFace>(box, {5, 10, 30})};
  const std::unique_ptr<VyrTopFlexiblePlus> flexible = MakeOperator(box);
  flexible->SetFacesTransfo(lid, Shift({0, 0, 3}));
  flexible->SetCheckResultMode(2);
  // The callback is a plain function pointer, so its lambda cannot capture a local list. A static
  // one can be reached without that. The answer 0 after the comma lets the run go on.
  static std::vector<int> told;
  flexible->EnableInterrupt([](int step, int) -> unsigned char { return told.push_back(step), 0; });
  flexible->Run();
  Keep(flexible->GetResult());
  // Steps may repeat but not go back; more than 10 different ones must come, the last being 100.
  EXPECT_TRUE(std::ranges::is_sorted(told));
  EXPECT_GT(std::set(told.begin(), told.end()).size(), 10);
  EXPECT_EQ(told.back(), 100);
}

// A lid that stands upright closes no box, nor does it in the second pass.
TEST_F(FlexiblePlusTest, LeavesOnlyTheBodiesThatItsErrorShows) {
  VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  const auto flexible = MakeOperator(box);
  VyrListPtrVyrFace lid{CellAt<VyrFace>(box, {5, 10, 30})};
  // A quarter turn about a line through the middle of the lid puts its plane at x = 5, parallel to
  // two of the walls and far from closing the box on top.
  flexible->SetFacesTransfo(lid, VyrMathTransformation(VyrPIBY2, VyrMathLine({5, 10, 30}, VyrMathVector(0, 1, 0))));
  flexible->SetCreateErrorBody();
  static std::vector<int> told;
  flexible->EnableInterrupt([](int step, int) -> unsigned char { return told.push_back(step), 0; });
  try {
    flexible->Run();
    FAIL();
  } catch (const VyrError& error) {
    EXPECT_TRUE(error.GetNLSParameter(1)) << "no reason";
    EXPECT_TRUE(std::ranges::is_sorted(told)) << "the second pass goes on from the first one";
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    error.GetDiagnosisList(diagnoses, 1);
    ASSERT_EQ(diagnoses.Size(), 1);
    VyrListPtrVyrBody shown;
    diagnoses[1]->GetBodiesMade(shown);
    // The one body that the diagnosis names is taken over here with Keep.
    EXPECT_EQ(shown.Size(), 1);
    for (VyrBody* const body : shown) Keep(body);
  }
}

// The host stops the run while it checks the result, which is there already; or the check finds a fault. Both are
// handed out on demand.
TEST_F(FlexiblePlusTest, HandsOutResultsThatWereNotAccepted) {
  VyrPrismBasic push(factory_, &data_, Keep(MakeHoledSheet(*factory_, 40, 20, 4)), {0, 0, 1}, 0, 10);
  push.SetSurfacicResult(0);
  push.Run();
  VyrBody* const plate = MakeFrozen(push.GetResult());
  VyrListPtrVyrFace hole;
  for (VyrFace* const face : CellsOf<VyrFace>(plate)) {
    if (VyrAs<VyrCylinder>(face->GetBasicSurface())) hole.Append(face);
  }
  // Answers no as soon as half of the work is told, which stops the run.
  VyrKroProgressBar stopped([](double done) { return done < 50; });
  for (const bool isStopped : {true, false}) {
    const auto flexible = MakeOperator(plate);
    // A way of 3 keeps the hole inside the plate and its volume as it was; a way of 18 gives a
    // body with faults.
    flexible->SetFacesTransfo(hole, Shift({isStopped ? 3.0 : 18.0, 0, 0}));
    isStopped ? flexible->RequireExtensible()->SetParentProgressBar(&stopped) : flexible->SetAATICR();
    EXPECT_THROW(flexible->Run(), VyrError);
    // After a failed run the ordinary way yields nothing. Each failure has its own call, which
    // also hands out a journal.
    EXPECT_FALSE(flexible->GetResult());
    VyrKroJournalList* journal = nullptr;
    VyrBody* const body =
        Keep(isStopped ? flexible->GetInterruptedResult(journal) : flexible->GetRejectedResult(journal));
    // Takes over the reference to the journal, so that it is released at the end of the round.
    const auto held = VyrRef<VyrKroJournalList>::Adopt(journal);
    EXPECT_EQ(FindFaults(body).empty(), isStopped);
    if (isStopped) {
      EXPECT_NEAR(MeasureVolume(body), MeasureVolume(plate), 1e-3);
    }
    VyrListPtrVyrGeometry lasts;
    // The journal that comes with the body must lead from the old hole to one face, and that face
    // must belong to this body and not to the plate.
    held->FindLasts(hole[1], lasts);
    ASSERT_EQ(lasts.Size(), 1);
    EXPECT_TRUE(static_cast<VyrFace*>(lasts[1])->IsIn(body));
  }
}

// Debugging colours the cells after what was given for them, and tries each vanishing face with the faces around it.
TEST_F(FlexiblePlusTest, ShowsAndTriesInputsBehindSwitches) {
  VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrFace* const top = CellAt<VyrFace>(box, {5, 10, 30});
  VyrEdge* const rim = CellAt<VyrEdge>(box, {0, 10, 30});
  const auto isColored = [](VyrCell* cell, int red, int green, int blue) {
    int color[3] = {};
    VyrKroDebug::GetColor(cell, color[0], color[1], color[2]);
    return color[0] == red && color[1] == green && color[2] == blue;
  };
  // Runs in a process of its own under EXPECT_EXIT, so the environment variables and the exit do
  // not reach the other tests.
  const auto look = [&] {
    setenv("VyrDevelopmentStage", "TRUE", 1);
    setenv("FlexPlus_DbgLocCRT", "Yes", 1);
    auto flexible = MakeOperator(box);
    flexible->VanishFace(top);
    flexible->SetEdgeTransfo(rim, Shift({1, 0, 0}), 0);
    std::ostringstream text;
    VyrKroOutput out(text);
    flexible->Dump(out);
    // A second dump has to leave the colours as the first one set them.
    flexible->Dump(out);
    const bool isShown =
        isColored(top, 15, 15, 0) && isColored(rim, 15, 0, 10) && isColored(CellAt<VyrFace>(box, {5, 10, 0}), 9, 9, 9);
    flexible->SetCRTLevel(100);
    const bool isTried = flexible->Run() == 0;
    flexible.reset();
    // The top and the sides stay as a body.
    int nbFaces = 0;
    // Starts behind the box, so it counts the faces of bodies made later. The lid and the four
    // walls around it make 5.
    for (VyrGeometry* object = factory_->Next(box); object; object = factory_->Next(object)) {
      if (auto* const body = VyrAs<VyrBody>(object)) nbFaces += CellsOf<VyrFace>(body).Size();
    }
    // The verdict leaves the process as its exit code, 0 if all three checks hold. Destructors and
    // exit handlers are passed over.
    std::_Exit(isShown && isTried && nbFaces == 5 ? 0 : 1);
  };
  EXPECT_EXIT(look(), testing::ExitedWithCode(0), "");
}

}  // namespace
