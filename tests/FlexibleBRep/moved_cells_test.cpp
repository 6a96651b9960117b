/*
 * Moves faces, edges and vertices of small bodies with one engine and compares the outcome with
 * volumes, areas and places worked out by hand. A test builds a body, freezes it, gives cells and
 * their transformations to a fresh engine and runs it. The run reports through a state value of
 * the fixture, also when it throws. Results go to the fixture, which keeps them, and are then
 * searched for faults or measured. The journal of the fixture leads from an old face to the one
 * that took its place.
 */
#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <numbers>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrAs.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrMathLine.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrTopFlexiblePlusLoc.h"

namespace {

// 40 x 20 x 10 with a round hole of radius 4 through it at (12, 10).
VyrBody* MakePlate(VyrGeoFactory& factory) {
  PatchBody parts(factory);
  for (const int side : {1, -1}) {
    // Both lids share one outline in parameters. The lower plane starts at y = 20 and runs
    // backwards, so that its normal points down and the same sense of turning suits both. The hole
    // lies half-way across, so (12, 10) names the same axis on either: 20 - 10 = 10.
    VyrPlane* const plane = factory.CreatePlane(
        VyrMathPlane({0, side > 0 ? 0.0 : 20.0, side > 0 ? 10.0 : 0.0}, {1, 0, 0}, {0, double(side), 0}));
    const VyrSurParam centre(12, 10, plane);
    // The arcs run from 2 pi down to 0, against the sense of the outer polygon, as the loop of a
    // hole must.
    parts.AddFace(plane, {parts.MakePolygon(plane, {{0, 0}, {40, 0}, {40, 20}, {0, 20}}),
                          {{factory.CreatePCircle(plane, centre, 4, Vyr2PI, VyrPI)},
                           {factory.CreatePCircle(plane, centre, 4, VyrPI, 0)}}});
  }
  // The first corner comes again at the end, so that four walls follow from neighbouring pairs. In
  // this order the direction along a wall crossed with z points out of the plate: (1, 0, 0) x (0,
  // 0, 1) is (0, -1, 0) for the wall at y = 0.
  const VyrMathPoint corners[] = {{0, 0, 0}, {40, 0, 0}, {40, 20, 0}, {0, 20, 0}, {0, 0, 0}};
  for (int i = 0; i < 4; ++i) {
    const VyrMathVector along = corners[i + 1] - corners[i];
    VyrPlane* const wall = factory.CreatePlane(VyrMathPlane(corners[i], along * (1 / along.Norm()), {0, 0, 1}));
    parts.AddFace(wall, {parts.MakePolygon(wall, {{0, 0}, {along.Norm(), 0}, {along.Norm(), 10}, {0, 10}})});
  }
  const VyrMathAxis axis({12, 10, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  // Two patches around and one along the height. They are turned over by the -1, since the matter
  // lies outside the cylinder.
  parts.AddPatches(factory.CreateCylinder(axis, 4, 0, Vyr2PI, 0, 10), 2, 1, -1);
  return parts.MakeSolid();
}

// Goes by the kind of surface and not by place, so it finds the hole before and after a move. The
// list counts from 1.
VyrListPtrVyrFace GetHoleFaces(const VyrBody* plate) {
  VyrListPtrVyrFace faces;
  for (VyrFace* const face : CellsOf<VyrFace>(plate)) {
    if (VyrAs<VyrCylinder>(face->GetBasicSurface())) faces.Append(face);
  }
  return faces;
}

VyrMathTransformation Shift(const VyrMathVector& by) {
  return {VyrMath3x3Matrix(), by};
}

class MovedCellsTest : public CellsTest {
protected:
  // Base class and members are complete before this body runs, so the data gets a journal that
  // exists, and gets it before an engine is made.
  MovedCellsTest() { data_.SetJournal(journal_.get()); }

  std::unique_ptr<VyrTopFlexiblePlusLoc> MakeEngine(VyrBody* body) {
    return std::make_unique<VyrTopFlexiblePlusLoc>(factory_, &data_, body);
  }
  // EXPECT_EQ and not ASSERT_EQ, which cannot be used in a function that returns a value. The
  // result is taken out of the engine and handed to the fixture, so it outlives the engine.
  VyrBody* Run(VyrTopFlexiblePlusLoc& engine) {
    EXPECT_EQ(engine.Run(state_), 0);
    VyrBody* result = nullptr;
    engine.TakeResultBody(result);
    return Keep(result);
  }
  VyrBody* MakeFrozen(VyrBody* body) {
    body->Completed(1);
    return Keep(body);
  }

  VyrRef<VyrKroJournalList> journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  // Run writes it through a reference even if it throws, so after a run it tells the outcome of
  // the latest engine, whichever that was.
  short state_ = VyrFlxLR_NotRun;
};

// The hole of the plate goes elsewhere: same volume, and its loops still turn inwards.
struct HoleMove {
  // Becomes a part of the test's name, for which GoogleTest wants letters, digits or underscores,
  // and no two alike.
  const char* name;
  VyrMathTransformation transfo;
  // Where the middle of the hole must come, half-way up. (12, 10, 5) shifted by (15, 2, 0) gives
  // (27, 12, 5), and half a turn about (20, 10) gives (28, 10, 5).
  VyrMathPoint middle;
  short invariantMode = 0;
};

class HoleMoveTest : public MovedCellsTest, public testing::WithParamInterface<HoleMove> {};

TEST_P(HoleMoveTest, TakesHoleAlong) {
  VyrBody* const plate = MakeFrozen(MakePlate(*factory_));
  ASSERT_EQ(FindFaults(plate), "");
  VyrListPtrVyrFace hole = GetHoleFaces(plate);
  ASSERT_EQ(hole.Size(), 2);
  const auto engine = MakeEngine(plate);
  engine->AddFaceSet(hole, GetParam().transfo, 0);
  engine->SetInvarFacesMode(GetParam().invariantMode);
  VyrBody* const result = Run(*engine);
  EXPECT_EQ(state_, VyrFlxLR_OK);
  EXPECT_EQ(FindFaults(result), "");
  // 40 x 20 x 10 less a cylinder with a base of 16 pi and a height of 10.
  EXPECT_NEAR(MeasureVolume(result), 8000 - 160 * std::numbers::pi, 1e-3);
  // Two halves of the hole, one on each side of its axis.
  VyrMathVector middle;
  for (const VyrFace* const face : GetHoleFaces(result)) {
    VyrMathBox half;
    face->GetBoundingBox(half);
    // The box of a half has its centre beside the axis, at y = 12 or y = 8 before the move. Half
    // of one and half of the other add up to the axis at y = 10.
    middle = middle + (half.GetCenter() - VyrMathO) * 0.5;
  }
  EXPECT_LT((VyrMathO + middle - GetParam().middle).Norm(), 1e-3);
  for (const VyrFace* const face : CellsOf<VyrFace>(result)) {
    if (face->GetNbDomains() == 2) {
      EXPECT_EQ(face->GetDomain(2)->GetLocation(), -1);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Moves, HoleMoveTest,
                         testing::Values(HoleMove{"Shift", Shift({15, 2, 0}), {27, 12, 5}},
                                         HoleMove{"WithItsPlanes", Shift({3, 0, 0}), {15, 10, 5}, 2},
                                         HoleMove{"HalfTurn",
                                                  VyrMathTransformation(VyrPI, VyrMathLine({20, 10, 0},
                                                                                           VyrMathDirection(0, 0, 1))),
                                                  {28, 10, 5}}),
                         [](const auto& test) { return test.param.name; });

TEST_F(MovedCellsTest, MovesHoleAndLidApart) {
  VyrBody* const plate = MakeFrozen(MakePlate(*factory_));
  VyrListPtrVyrFace hole = GetHoleFaces(plate), lid{CellAt<VyrFace>(plate, {20, 10, 10})};
  const auto engine = MakeEngine(plate);
  engine->AddFaceSet(hole, Shift({3, 0, 0}), 0);
  engine->AddFaceSet(lid, Shift({0, 0, 4}), 0);
  VyrBody* const result = Run(*engine);
  EXPECT_EQ(FindFaults(result), "");
  // The lid rises from 10 to 14, and the hole has to become as high although it only moves
  // sideways itself. The section stays 800 - 16 pi.
  EXPECT_NEAR(MeasureVolume(result), (800 - 16 * std::numbers::pi) * 14, 1e-3);
}

// It would cut the rim: the plate stays as it was, and nothing else is in the model but the rejected body, if wanted.
TEST_F(MovedCellsTest, RefusesHoleAcrossTheRim) {
  VyrBody* const plate = MakeFrozen(MakePlate(*factory_));
  // The axis would come to x = 2, and with a radius of 4 the hole would reach x = -2, beyond the
  // rim at 0. The plate is searched for faults after the throw, since the next call uses it again
  // with a new engine.
  const auto move = [&](short invariantMode, short checkMode) {
    VyrListPtrVyrFace hole = GetHoleFaces(plate);
    auto engine = MakeEngine(plate);
    engine->AddFaceSet(hole, Shift({-10, 0, 0}), 0);
    engine->SetInvarFacesMode(invariantMode);
    engine->SetCheckResultMode(checkMode);
    engine->SetAATICR();
    EXPECT_THROW(engine->Run(state_), VyrError);
    EXPECT_EQ(FindFaults(plate), "");
    return engine;
  };
  move(0, 2);
  EXPECT_EQ(state_, VyrFlxLR_KO_Flex);
  // The lid slides along in its plane; only its new border shows the fault.
  move(2, 1);
  EXPECT_EQ(state_, VyrFlxLR_KO_Check);
  // This engine has to be held, as the rejected body is taken from it. Those of the two calls
  // above are gone as soon as the call ends.
  const auto engine = move(2, 2);
  EXPECT_EQ(state_, VyrFlxLR_KO_Check);
  VyrKroJournalList* journal = nullptr;
  VyrBody* const rejected = Keep(engine->TakeRejectedResult(journal));
  // The journal comes back through a plain pointer, and from here on held owns that reference.
  // Asked about a face of the old plate, it must lead to one in the rejected body.
  const auto held = VyrRef<VyrKroJournalList>::Adopt(journal);
  EXPECT_NE(FindFaults(rejected), "");
  VyrListPtrVyrGeometry lasts;
  held->FindLasts(GetHoleFaces(plate)[1], lasts);
  ASSERT_EQ(lasts.Size(), 1);
  EXPECT_TRUE(static_cast<VyrFace*>(lasts[1])->IsIn(rejected));
}

// Nothing has to be healed when all faces move; the journal tells where each has gone.
TEST_F(MovedCellsTest, MovesWholeBody) {
  VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrListPtrVyrFace faces = CellsOf<VyrFace>(box);
  const auto engine = MakeEngine(box);
  engine->AddFaceSet(faces, Shift({100, 0, 0}), 0);
  VyrBody* const result = Run(*engine);
  EXPECT_TRUE(engine->GetFullMoveDone());
  EXPECT_FALSE(engine->GetFlexDone());
  EXPECT_NEAR(MeasureVolume(result), 6000, 1e-6);
  VyrListPtrVyrGeometry lasts;
  // The face at x = 0 goes to x = 100. Journal and result must name the same face object, not
  // merely an equal one.
  journal_->FindLasts(CellAt<VyrFace>(box, {0, 10, 15}), lasts);
  ASSERT_EQ(lasts.Size(), 1);
  EXPECT_EQ(lasts[1], CellAt<VyrFace>(result, {100, 10, 15}));
}

// A border of an open sheet is drawn out with its ends; what lies behind stays.
TEST_F(MovedCellsTest, DrawsOutFreeBorder) {
  VyrBody* const sheet = MakeFrozen(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 8, 0}));
  VyrEdge* const border = CellAt<VyrEdge>(sheet, {10, 4, 0});
  const auto engine = MakeEngine(sheet);
  engine->AddEdge(border, Shift({2, 0, 0}), 0);
  // The ends of the border get the same shift as the border itself. The sheet grows from 10 x 8 to
  // 12 x 8, which is 96.
  engine->AddVertexTransfo(border->GetStartVertex(), Shift({2, 0, 0}), 0);
  engine->AddVertexTransfo(border->GetEndVertex(), Shift({2, 0, 0}), 0);
  VyrBody* const result = Run(*engine);
  EXPECT_EQ(FindFaults(result), "");
  EXPECT_NEAR(MeasureArea(result), 96, 1e-4);
}

// The surface is no higher than the tube.
TEST_F(MovedCellsTest, DrawsOutTube) {
  VyrBody* const tube =
      MakeFrozen(MakeSurfaceBody(*factory_, factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, 0, 10), 2));
  // These are the centres of the boxes of the two half circles, not points on them: a half of
  // radius 5 reaches from y = 0 to 5.
  VyrListPtrVyrEdge rim{CellAt<VyrEdge>(tube, {0, 2.5, 10}), CellAt<VyrEdge>(tube, {0, -2.5, 10})};
  // The longer way goes ten times as far as the cylinder is high. The area is 2 pi x 5 x (10 +
  // way).
  for (const double way : {2.0, 100.0}) {
    const auto engine = MakeEngine(tube);
    engine->AddEdgeSet(rim, Shift({0, 0, way}), 0);
    VyrBody* const result = Run(*engine);
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureArea(result), 10 * (10 + way) * std::numbers::pi, 1e-3);
  }
}

// No face moves, but borders would cross one another.
TEST_F(MovedCellsTest, RefusesBordersThatCross) {
  VyrBody* const sheet = MakeFrozen(MakeHoledSheet(*factory_, 20, 10, 2));
  VyrVertex* const corner = CellAt<VyrVertex>(sheet, {20, 10, 0});
  const auto far = MakeEngine(sheet);
  // From (5, -3) the border to (0, 10) would cross the one along y = 0 near x = 3.8.
  far->AddNewPoint(corner, {5, -3, 0}, 0);
  EXPECT_THROW(far->Run(state_), VyrError);
  const auto overHole = MakeEngine(sheet);
  VyrEdge* const border = CellAt<VyrEdge>(sheet, {20, 5, 0});
  // The sheet would end at x = 5, while its hole reaches from x = 8 to 12.
  overHole->AddEdge(border, Shift({-15, 0, 0}), 0);
  overHole->AddVertexTransfo(border->GetStartVertex(), Shift({-15, 0, 0}), 0);
  overHole->AddVertexTransfo(border->GetEndVertex(), Shift({-15, 0, 0}), 0);
  EXPECT_THROW(overHole->Run(state_), VyrError);
  EXPECT_EQ(state_, VyrFlxLR_KO_Check);
}

// The rims of two faces move as one chain: the vertex between them needs no point of its own.
TEST_F(MovedCellsTest, DrawsOutChainOfBorders) {
  VyrBody* const strip = MakeFrozen(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 0, 5}}));
  VyrListPtrVyrEdge chain{CellAt<VyrEdge>(strip, {5, 8, 0}), CellAt<VyrEdge>(strip, {10, 8, 2.5})};
  const auto engine = MakeEngine(strip);
  engine->AddEdgeSet(chain, Shift({0, 2, 0}), 0);
  // These are the two outer ends of the chain. Both parts, 10 and 5 long, grow from 8 to 10 in
  // width, which gives 15 x 10 = 150.
  for (const VyrMathPoint& end : {VyrMathPoint(0, 8, 0), VyrMathPoint(10, 8, 5)}) {
    engine->AddVertexTransfo(CellAt<VyrVertex>(strip, end), Shift({0, 2, 0}), 0);
  }
  VyrBody* const result = Run(*engine);
  EXPECT_EQ(FindFaults(result), "");
  EXPECT_NEAR(MeasureArea(result), 150, 1e-4);
}

// Inputs that cannot go together are refused when they are given or when the run starts, and leave nothing behind.
TEST_F(MovedCellsTest, RefusesInputsThatDoNotFit) {
  using Engine = VyrTopFlexiblePlusLoc;
  VyrBody* const box = MakeFrozen(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrFace* const top = CellAt<VyrFace>(box, {5, 10, 30});
  VyrEdge* const rim = CellAt<VyrEdge>(box, {0, 10, 30});
  VyrVertex* const corner = CellAt<VyrVertex>(box, {0, 0, 30});
  const VyrMathTransformation up = Shift({0, 0, 1});
  const auto moveTop = [&](Engine& engine) {
    VyrListPtrVyrFace faces{top};
    engine.AddFaceSet(faces, up, 0);
  };
  struct Case {
    const char* name;
    std::function<void(Engine&)> give;
  };
  // The functions refer to the cells above and get their engine only when called, so that no case
  // sees the input of another.
  const Case cases[] = {
      {"nothing", [](Engine&) {}},
      {"face moved twice", [&](Engine& engine) { moveTop(engine), moveTop(engine); }},
      {"moved face with a new surface",
       [&](Engine& engine) {
         // Once the face is moved, even its own surface is refused as a new one.
         moveTop(engine);
         const VyrSurLimits limits = top->GetSurface()->GetLimits();
         engine.AddNewSurface(top, top->GetSurface(), &limits, 1);
       }},
      {"edge moved and tangent", [&](Engine& engine) { engine.AddEdge(rim, up, 0), engine.AddCanoTgtEdge(rim); }},
      {"vertex with two points",
       [&](Engine& engine) { engine.AddNewPoint(corner, {}, 0), engine.AddVertexTransfo(corner, up, 0); }},
      {"tangent edge without moved faces",
       [&](Engine& engine) {
         // The upright edge gives the engine something to move, which sets this case apart from
         // the one that gives nothing.
         engine.AddCanoTgtEdge(rim), engine.AddEdge(CellAt<VyrEdge>(box, {0, 0, 15}), up, 0);
       }},
      {"gap of more than 100 resolutions",
       [&](Engine& engine) { moveTop(engine), engine.SetGapCreationTol(101 * factory_->GetResolution()); }},
      {"edge vanishes alone",
       [&](Engine& engine) { moveTop(engine), engine.SetLevelCRT(100), engine.VanishEdge(rim); }},
      {"check of replaced curves", [&](Engine& engine) { engine.SetLevelCRT(100), engine.SetCheckResultMode(1); }},
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(test.name);
    const auto engine = MakeEngine(box);
    // The comma puts giving and running into one statement, so a refusal at either moment counts.
    EXPECT_THROW((test.give(*engine), engine->Run(state_)), VyrTopOpIntError);
  }
}

}  // namespace
