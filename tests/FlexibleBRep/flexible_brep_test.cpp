/*
 * Replaces surfaces, borders and vertices of solids and sheets, and compares what the operator
 * builds with volumes and areas worked out by hand or taken from a body built in the wanted shape.
 * A test makes a body, creates an operator on it, gives new surfaces and hints for edges, and runs
 * it through the fixture, which keeps the result and has it checked. The hints matter where
 * surfaces touch smoothly, as their intersection is then ill defined. Later tests cover refusals,
 * the cells named for them, rejected results, ownership and replay from a record.
 */
#include <gtest/gtest.h>

#include <numbers>
#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "PatchBody.h"
#include "Replays.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrAs.h"
#include "VyrCheckerBody.h"
#include "VyrCone.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHybTrim.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrMath3x3Matrix.h"
#include "VyrMathPlane.h"
#include "VyrMathTransformation.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrRevolBasic.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexibleBRepImp.h"
#include "VyrTransfoManager.h"

namespace {

// Solids whose faces get new surfaces. The input stays as it was, and every result passes the body checker.
class FlexibleBRepTest : public CellsTest {
protected:
  std::unique_ptr<VyrTopFlexibleBRep> MakeOperator(VyrBody* body) {
    return std::unique_ptr<VyrTopFlexibleBRep>(VyrCreateFlexibleBRepOperator(factory_, &data_, body));
  }

  // Errors of the operator pass through to the caller. A null result is returned as null, which
  // tests of rejected bodies rely on, so whoever expects a body must check for it before
  // measuring.
  VyrBody* Run(VyrTopFlexibleBRep& flexible) {
    flexible.Run();
    VyrBody* const body = Keep(flexible.GetResult());
    if (!body) return nullptr;
    const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data_, body, nullptr));
    checker->SetExhaustiveCheck(1);
    checker->Run();
    EXPECT_TRUE(checker->GetLogicalResult());
    return body;
  }

  VyrSurface* MakePlane(const VyrMathPoint& origin, const VyrMathVector& u, const VyrMathVector& v) {
    return factory_->CreatePlane(origin, origin + u, origin + v);
  }

  // Of flat faces, each by its corners as they are seen from outside against the clock.
  using Faces = std::vector<std::vector<int>>;
  VyrBody* MakePolyhedron(const std::vector<VyrMathPoint>& corners, const Faces& faces) {
    PatchBody parts(*factory_);
    for (const std::vector<int>& face : faces) {
      // The first three corners span the plane, so they must not lie on one line. Their order also
      // gives the direction of its normal, which is why faces are listed by their look from
      // outside.
      VyrPlane* const plane = factory_->CreatePlane(corners[face[0]], corners[face[1]], corners[face[2]]);
      std::vector<VyrSurParam> places(face.size());
      // The polygon is drawn in the parameters of the plane, so each corner is converted first.
      for (std::size_t i = 0; i < face.size(); ++i) plane->GetParam(corners[face[i]], places[i]);
      parts.AddFace(plane, {parts.MakePolygon(plane, places)});
    }
    return parts.MakeSolid();
  }

  VyrRef<VyrKroJournalList> journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
};

// Of a surface whose normal looks out of the solid: those of its shell look into it.
constexpr short kOutwards = -1;

// One solid with the lid to move and the result to expect. The lid is found by a point on it;
// origin, u and v span its new plane. For the tilted box the plane is z = 30 + 0.1x, so the mean
// height is 30.5 and the volume 10 * 20 * 30.5 = 6100.
struct NewLid {
  const char* name;
  std::function<VyrBody*(VyrGeoFactory&)> make;
  VyrMathPoint lid, origin;
  VyrMathVector u, v;
  double volume, area;
  int nbKept;  // faces that stay the same cells: none beside a surface that must be larger, for that is a copy then
  short level = -1;
};

// Volume 6000, lid at z = 30. Many tests find faces and edges of this box by points on them, so a
// change of its size breaks them.
VyrBody* MakeTestBox(VyrGeoFactory& factory) {
  return MakeBox(factory, {0, 0, 0}, 10, 20, 30);
}
// Radius 5 and height 10. Its side has two halves, so a ruling is 10 long and half a rim 5 * pi =
// 15.7, which lets tests tell them apart by length.
VyrBody* MakeTestCylinder(VyrGeoFactory& factory) {
  return MakeCylinder(factory, VyrMathAxis(), 5, 10);
}

class NewLidTest : public FlexibleBRepTest, public testing::WithParamInterface<NewLid> {};

TEST_P(NewLidTest, TakesNeighboursAlong) {
  const NewLid& it = GetParam();
  VyrBody* const solid = Keep(it.make(*factory_));
  // Measured before the run, to show afterwards that the input was not changed.
  const double volume = MeasureVolume(solid);
  data_.SetJournal(journal_.get());
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
  VyrFace* const lid = CellAt<VyrFace>(solid, it.lid);
  flexible->SetNewSurface(lid, MakePlane(it.origin, it.u, it.v));
  // Round borders are followed where the new surface is one like the old.
  flexible->GetImplementation()->SetIsoParametricLevel(it.level);
  flexible->SetCheckResultMode(2);
  VyrBody* const changed = Run(*flexible);
  ASSERT_TRUE(changed);
  EXPECT_NEAR(MeasureVolume(changed), it.volume, 1e-5 * it.volume);
  EXPECT_NEAR(MeasureArea(changed), it.area, 1e-5 * it.area);
  EXPECT_NEAR(MeasureVolume(solid), volume, 1e-9 * volume);
  int nbKept = 0;
  // Counts faces of the input that are shared with the result. Of the box only the bottom is: the
  // walls change their borders with the lid.
  for (const VyrFace* const face : CellsOf<VyrFace>(solid)) nbKept += face->IsIn(changed);
  EXPECT_EQ(nbKept, it.nbKept);
  VyrListPtrVyrGeometry lasts;
  journal_->FindLasts(lid, lasts);
  // The journal must lead from the old lid to exactly one face, and the operator must report that
  // same face as its new one.
  ASSERT_EQ(lasts.Size(), 1);
  VyrListPtrVyrFace newFaces, faces;
  flexible->GetFlexibleFaces(newFaces, faces);
  EXPECT_EQ(newFaces, VyrListPtrVyrFace{static_cast<VyrFace*>(lasts[1])});
}

INSTANTIATE_TEST_SUITE_P(
    Solids, NewLidTest,
    testing::Values(NewLid{"BoxRaised", MakeTestBox, {5, 10, 30}, {0, 0, 32}, {1, 0, 0}, {0, 1, 0}, 6400, 2320, 1},
                    NewLid{"BoxTilted",
                           MakeTestBox,
                           {5, 10, 30},
                           {0, 0, 30},
                           {1, 0, 0.1},
                           {0, 1, 0},
                           6100,
                           200 + 600 + 620 + 610 + 200 * std::hypot(1, 0.1),
                           1},
                    NewLid{"CylinderRaised",
                           MakeTestCylinder,
                           {0, 0, 10},
                           {0, 0, 12},
                           {1, 0, 0},
                           {0, 1, 0},
                           300 * std::numbers::pi,
                           std::numbers::pi*(50 + 120),
                           0,
                           1},
                    NewLid{"CylinderTilted",
                           MakeTestCylinder,
                           {0, 0, 10},
                           {0, 0, 12},
                           {1, 0, 0.5},
                           {0, 1, 0},
                           300 * std::numbers::pi,
                           std::numbers::pi*(25 + 120 + 25 * std::hypot(1, 0.5)),
                           0,
                           1}),
    [](const auto& test) { return test.param.name; });

// A vertex that only splits an edge in two goes along with it, or goes.
TEST_F(FlexibleBRepTest, RaisesALidWhoseRimIsSplit) {
  VyrBody* const solid = Keep(MakeTestBox(*factory_));
  // Two additional vertices split the front rim, so the box has 10 instead of 8. The new lid is z
  // = 34.5 - 0.5x with a mean height of 32, which gives 6400 whether or not the edge is
  // simplified.
  DivideEdge(solid, CellAt<VyrEdge>(solid, {5, 0, 30}), 2);
  for (const bool simplifies : {false, true}) {
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
    flexible->SetNewSurface(CellAt<VyrFace>(solid, {5, 10, 30}), MakePlane({0, 0, 34.5}, {1, 0, -0.5}, {0, 1, 0}));
    flexible->SetSimplifEdgeMode(simplifies);
    VyrBody* const raised = Run(*flexible);
    EXPECT_NEAR(MeasureVolume(raised), 6400, 1e-6);
    EXPECT_EQ(raised->GetNbCells(0), simplifies ? 8 : 10);
  }
  // Not past the new end of the edge, nor does it stay behind where only the wall beside it moves.
  for (const bool raises : {true, false}) {
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
    VyrFace* const lid = CellAt<VyrFace>(solid, {5, 10, 30});
    if (raises) flexible->SetNewSurface(lid, Keep(MakePlane({0, 0, 32}, {1, 0, 0}, {0, 1, 0})));
    // The wall at x = 10 goes to x = 4, which shortens the split rim to 4. A split vertex beyond
    // that has no place on the new edge, with the lid raised or not, so both runs are refused.
    flexible->SetNewSurface(CellAt<VyrFace>(solid, {10, 10, 15}), Keep(MakePlane({4, 0, 0}, {0, 1, 0}, {0, 0, 1})));
    EXPECT_THROW(flexible->Run(), VyrError) << raises;
  }
}

// The edges beside it end on its new curve, before or far behind their former ends.
TEST_F(FlexibleBRepTest, MovesABorderByItself) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  // A trapezoid of height 8 whose right border runs from (low, 0) to (high, 8). Its area is 4 *
  // (low + high): 80 for 8 and 12, and 320 for 40 and 40.
  const auto make = [&](double low, double high) {
    PatchBody parts(*factory_);
    parts.AddFace(plane, {parts.MakePolygon(plane, {{0, 0}, {low, 0}, {high, 8}, {0, 8}})});
    return Keep(parts.MakeShell());
  };
  VyrBody* const sheet = make(10, 10);
  for (const auto& [low, high] : {std::pair(8.0, 12.0), {40.0, 40.0}}) {
    // The new border is taken from a second sheet that already has the wanted shape. For 8 and 12
    // one neighbour becomes shorter and the other longer; for 40 both are carried far beyond their
    // curves' former ends.
    VyrEdge* const border = CellAt<VyrEdge>(make(low, high), {(low + high) / 2, 4, 0});
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(sheet);
    VyrEdge* const moved = CellAt<VyrEdge>(sheet, {10, 4, 0});
    flexible->SetEdgeMoveOnly(moved);
    // No end points are given with the curve, so the operator has to find where the neighbours
    // meet it.
    flexible->SetResCurve(moved, border->GetCurve(), nullptr, nullptr);
    EXPECT_NEAR(MeasureArea(Run(*flexible)), 4 * (low + high), 1e-6);
  }
}

// The curves that its borders get come from another sheet.
TEST_F(FlexibleBRepTest, LaysASheetOnANewSurface) {
  const VyrMathVector x(10, 0, 0), y(0, 8, 0);
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, x, y));
  VyrBody* const above = Keep(MakeSheet(*factory_, {0, 0, 1}, x, y));
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(sheet);
  flexible->SetNewSurface(CellsOf<VyrFace>(sheet)[1], CellsOf<VyrFace>(above)[1]->GetSurface());
  const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(sheet), targets = CellsOf<VyrEdge>(above);
  // Both sheets are made by the same function with the same sides, so edges of equal index match.
  // Lists count from 1. Each border gets curve and limits of its counterpart one unit higher,
  // which leaves the area at 10 * 8 = 80.
  for (int i = 1; i <= edges.Size(); ++i) {
    flexible->SetLaydownEdge(edges[i], targets[i]->GetCurve(), targets[i]->GetLimits());
  }
  VyrBody* const result = Run(*flexible);
  EXPECT_TRUE(CellAt<VyrFace>(result, {5, 4, 1}));
  EXPECT_NEAR(MeasureArea(result), 80, 1e-6);
}

// All roofs of a house get one plane. Those that stand apart are refused when they have several faces.
TEST_F(FlexibleBRepTest, MergesFacesThatGetOneSurface) {
  // Each profile is pushed by 5 and its roofs replaced by the plane y = height. The height is
  // chosen so that the volume stays: the first outline has an area of 80 + 10 = 90, as has a
  // rectangle of 10 by 9, and both give 450.
  const struct {
    std::vector<VyrSurParam> outline;
    double height;
    // In the last outline a slot from x = 3 to 7 goes down to y = 4, so the roofs on its two sides
    // have no common border. They can't become one face, and the run throws.
    double volume;  // 0 where the roofs stand apart
    bool isSketch = false;
  } houses[] = {{{{0, 0}, {10, 0}, {10, 8}, {5, 10}, {0, 8}}, 9, 450},
                {{{0, 0}, {10, 0}, {10, 8}, {5, 10}, {0, 8}}, 9, 450, true},
                {{{0, 0}, {10, 0}, {10, 8}, {8, 9}, {6, 8}, {4, 9}, {2, 8}, {0, 9}}, 9.5, 475},
                {{{0, 0}, {10, 0}, {10, 8}, {8, 9}, {7, 8}, {7, 4}, {3, 4}, {3, 8}, {2, 9}, {0, 8}}, 9.5, 0}};
  for (const auto& [outline, height, volume, isSketch] : houses) {
    PatchBody profile(*factory_);
    VyrPlane* const ground = factory_->CreatePlane(VyrMathPlane(VyrMathO));
    profile.AddFace(ground, {profile.MakePolygon(ground, outline)});
    VyrPrismBasic push(factory_, &data_, Keep(profile.MakeShell()), {0, 0, 1}, 0, 5);
    push.SetSurfacicResult(0);
    push.Run();
    VyrBody* const house = Keep(push.GetResult());
    VyrSurface* const flat = Keep(MakePlane({0, height, 0}, {0, 0, 1}, {1, 0, 0}));
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(house);
    if (isSketch) flexible->Set3DSketcherMode();
    for (VyrFace* const face : CellsOf<VyrFace>(house)) {
      VyrMathBox extent;
      face->GetBoundingBox(extent);
      // Picks the roofs by the middle of their extent. The walls have theirs at 4 or 6, and the
      // two ends of the pushed body at about half its height, so none of them gets the plane.
      if (extent.GetCenter().GetY() > 8) flexible->SetNewSurface(face, flat);
    }
    if (volume == 0) {
      EXPECT_THROW(flexible->Run(), VyrTopOpIntError);
      continue;
    }
    VyrBody* const box = Run(*flexible);
    EXPECT_NEAR(MeasureVolume(box), volume, 1e-6);
    // All roofs have become one face: a plain box is left, with 6 faces.
    EXPECT_EQ(box->GetNbCells(2), 6);
  }
}

// Its neighbours are told in a journal of their own, and its corners in none.
TEST_F(FlexibleBRepTest, FollowsEdgesWhereABorderIsReplaced) {
  VyrBody* const solid = Keep(MakeTestBox(*factory_));
  solid->Completed(1);
  VyrEdge* const rim = CellAt<VyrEdge>(solid, {5, 0, 30});
  // An empty body that the operator is to fill. It is later expected to be the result itself and
  // not a copy.
  VyrBody* const working = Keep(factory_->CreateBody());
  const auto followed = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  data_.SetJournal(journal_.get());
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
  VyrTopFlexibleBRepImp& options = *flexible->GetImplementation();
  options.SetFreezeOff();
  options.SetWorkingBody(working);
  options.SetEdgeMoveOnly(rim);
  // The rim gets the curve that it has already, so the shape stays at 6000 and only the
  // replacement of cells and its journals are under test.
  options.SetResCurve(rim, rim->GetCurve(), nullptr, nullptr);
  options.SetReplaceFrontier();
  options.SetFollowEdgesJournal(followed.get());
  flexible->Run();
  EXPECT_EQ(flexible->GetResult(), working);
  EXPECT_EQ(FindFaults(working), "");
  EXPECT_NEAR(MeasureVolume(working), 6000, 1e-6);
  // True where the journal leads from an old cell to exactly one that stands in the working body.
  // Several followers, or one outside of it, count as not told.
  const auto tells = [&](const VyrKroJournalList& journal, VyrCell* cell) {
    VyrListPtrVyrGeometry lasts;
    journal.FindLasts(cell, lasts);
    return lasts.Size() == 1 && static_cast<VyrCell*>(lasts[1])->IsIn(working);
  };
  EXPECT_TRUE(tells(*followed, rim) && tells(*journal_, rim));
  // An upright edge that ends at the rim. It was not given by the caller, yet its follower must be
  // found in the separate journal.
  EXPECT_TRUE(tells(*followed, CellAt<VyrEdge>(solid, {0, 0, 15})));
  EXPECT_FALSE(tells(*followed, rim->GetStartVertex()) || tells(*journal_, rim->GetStartVertex()));
}

// A lid that no wall meets: the vertices around it are what stands in the way.
TEST_F(FlexibleBRepTest, ReplacesASurfaceUnderItsFaces) {
  VyrBody* const solid = Keep(MakeTestBox(*factory_));
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
  // The surface is named instead of the face. The operator has to find the faces on it, here the
  // lid alone, and move them to z = 32.
  flexible->ReplaceSurface(CellAt<VyrFace>(solid, {5, 10, 30})->GetSurface(),
                           MakePlane({0, 0, 32}, {1, 0, 0}, {0, 1, 0}));
  VyrBody* const changed = Run(*flexible);
  ASSERT_TRUE(changed);
  EXPECT_NEAR(MeasureVolume(changed), 6400, 1e-3);
  EXPECT_NEAR(MeasureArea(changed), 2320, 1e-3);
  VyrEdge* rim = nullptr;
  // Asks for the follower of an old edge. The rim at z = 30 must lead to the one at z = 32 in the
  // result.
  flexible->GetModifiedEdge(CellAt<VyrEdge>(solid, {0, 10, 30}), rim);
  EXPECT_EQ(rim, CellAt<VyrEdge>(changed, {0, 10, 32}));
}

// Both halves of the side lie on one cylinder, and so on the new one.
TEST_F(FlexibleBRepTest, MakesCylinderThicker) {
  VyrBody* const solid = Keep(MakeTestCylinder(*factory_));
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
  // Longer than the solid at both ends, so that bottom and lid cut it without it being extended.
  VyrSurface* const side = factory_->CreateCylinder(VyrMathAxis(), 6, 0, 2 * VyrPI, -20, 20);
  // One surface is given to both halves, and its orientation is given with it, so the operator
  // need not work it out.
  const short sense = 1;
  for (VyrFace* const face : CellsOf<VyrFace>(solid)) {
    if (VyrAs<VyrCylinder>(face->GetSurface())) flexible->SetNewSurface(face, side, nullptr, &sense);
  }
  for (VyrEdge* const edge : CellsOf<VyrEdge>(solid)) {
    // Picks the two rulings by their length of 10. The halves lie smoothly on one cylinder there,
    // so intersecting them gives no curve, and the operator must be told to take the common
    // tangent line.
    if (std::abs(edge->GetLength() - 10) < 1e-6) flexible->SetCanonicalTangentEdge(edge);
  }
  flexible->GetImplementation()->SetIsoParametricLevel(1);
  VyrBody* const thicker = Run(*flexible);
  ASSERT_TRUE(thicker);
  EXPECT_NEAR(MeasureVolume(thicker), 360 * std::numbers::pi, 1e-2);
  EXPECT_NEAR(MeasureArea(thicker), (72 + 120) * std::numbers::pi, 1e-2);
}

// The new side has its seam elsewhere, nobody says which way it looks, and the lid above it changes, too.
TEST_F(FlexibleBRepTest, ChangesSideAndLidTogether) {
  VyrBody* const solid = Keep(MakeTestCylinder(*factory_));
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
  // Turns the seam of the new cylinder by 2.5 radians, away from the rulings of the old one. The
  // new rulings can't be expected at a border of its parameters.
  const VyrMathVector u(std::cos(2.5), std::sin(2.5), 0), v(-std::sin(2.5), std::cos(2.5), 0);
  VyrSurface* const side = factory_->CreateCylinder(VyrMathAxis({}, u, v, {0, 0, 1}), 6, 0, 2 * VyrPI, 0, 10);
  for (VyrFace* const face : CellsOf<VyrFace>(solid)) {
    if (VyrAs<VyrCylinder>(face->GetSurface())) flexible->SetNewSurface(face, side);
  }
  // The plane is z = 12 + 0.3x, whose height on the axis is 12. The volume is therefore 36 * pi *
  // 12, as for a level lid. At the radius 6 it climbs to 13.8, so the side has to be extended
  // beyond its end at 10.
  flexible->SetNewSurface(CellAt<VyrFace>(solid, {0, 0, 10}), MakePlane({0, 0, 12}, {1, 0.2, 0.3}, {0, 1, 0}));
  for (VyrEdge* const edge : CellsOf<VyrEdge>(solid)) {
    if (std::abs(edge->GetLength() - 10) < 1e-6) flexible->SetCanonicalTangentEdge(edge);
  }
  flexible->GetImplementation()->SetIsoParametricLevel(1);
  VyrBody* const changed = Run(*flexible);
  ASSERT_TRUE(changed);
  EXPECT_NEAR(MeasureVolume(changed), 36 * 12 * std::numbers::pi, 1e-2);
}

// An extrusion gives each half of a round wall a cylinder of its own, whose ends tell no seam.
TEST_F(FlexibleBRepTest, ChangesRadiiOfExtrusions) {
  // The hole of the plate and the disc have the same circle, radius 5 about (20, 10). Pushed by
  // 10, one has the round wall looking inwards and the other outwards, so both orientations of the
  // side are tried.
  VyrBody* const plate = Keep(MakeHoledSheet(*factory_, 40, 20, 5));
  PatchBody parts(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({20, 10, 0}, {1, 0, 0}, {0, 1, 0}));
  const VyrSurParam middle(0, 0, plane);
  // Two half circles, so that the push makes two halves of the side, as it does for the hole.
  parts.AddFace(plane, {{{factory_->CreatePCircle(plane, middle, 5, 0, VyrPI)},
                         {factory_->CreatePCircle(plane, middle, 5, VyrPI, 2 * VyrPI)}}});
  VyrBody* const disc = Keep(parts.MakeShell());
  for (VyrBody* const profile : {plate, disc}) {
    VyrPrismBasic push(factory_, &data_, profile, {0, 0, 1}, 0, 10);
    push.SetSurfacicResult(0);
    push.Run();
    VyrBody* const solid = Keep(push.GetResult());
    // Places the seam of the new cylinder on a ruling, a quarter turn off it, and at an odd angle.
    for (const double turn : {0.0, VyrPIBY2, 2.5}) {
      const VyrMathVector u(std::cos(turn), std::sin(turn), 0), v(-std::sin(turn), std::cos(turn), 0);
      const VyrMathAxis axis({20, 10, 0}, u, v, {0, 0, 1});
      VyrSurface* const side = Keep(factory_->CreateCylinder(axis, 6, 0, 2 * VyrPI, -20, 20));
      const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
      for (VyrFace* const face : CellsOf<VyrFace>(solid)) {
        if (VyrAs<VyrCylinder>(face->GetSurface())) flexible->SetNewSurface(face, side);
      }
      // The rulings stand at the ends of the half circles, 5 to the left and right of the centre
      // at x = 20.
      for (const double x : {15, 25}) flexible->SetCanonicalTangentEdge(CellAt<VyrEdge>(solid, {x, 10, 5}));
      VyrBody* const changed = Run(*flexible);
      ASSERT_TRUE(changed);
      const double round = 360 * std::numbers::pi;
      // The hole grows to radius 6, so 36 * pi * 10 is missing from 40 * 20 * 10 = 8000, or is the
      // whole volume for the disc.
      EXPECT_NEAR(MeasureVolume(changed), profile == plate ? 8000 - round : round, 1e-2) << turn;
    }
  }
}

// Its rims get curves that run the other way than before; the edges do not.
TEST_F(FlexibleBRepTest, MovesAWallThatABoreCutsBesideAnother) {
  constexpr double kRadius = 5.7, kHeight = 20;
  VyrBody* plate = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 40, 60, kHeight)));
  // The bore at x = 35 reaches to 40.7 and so breaks through the wall at x = 40, leaving that wall
  // in parts. The bore at x = 15 stays inside.
  for (const double x : {15, 35}) {
    const VyrMathAxis axis({x, 25, -5}, {0, 1, 0}, {-1, 0, 0}, {0, 0, 1});
    VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, axis, kRadius, 40)));
    // The pin is longer than the plate at both ends, so that it cuts right through and no face of
    // it falls together with top or bottom.
    const std::unique_ptr<VyrHybTrim> cut(
        VyrCreateTopTrimShell(factory_, &data_, plate, pin, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    cut->Run();
    plate = Keep(cut->GetResult());
  }
  for (const double by : {0.3, -0.3}) {
    const auto flexible = MakeOperator(plate);
    for (VyrFace* const face : CellsOf<VyrFace>(plate)) {
      // Takes every part of the broken wall by its position. They must all get the new plane, as
      // they lie on one surface.
      if (std::abs(face->GetRepresentativePoint().GetX() - 40) > 1e-6) continue;
      flexible->SetNewSurface(face, MakePlane({40 + by, 0, 0}, {0, 1, 0}, {0, 0, 1}));
    }
    // Distance of the wall from the axis of the cut bore: 5.3 or 4.7, both less than the radius
    // 5.7, so the bore stays open. The area taken is one full circle and one without the segment
    // beyond the wall, r * r * acos(to / r) - to * sqrt(r * r - to * to).
    const double to = 5 + by;
    const double bores = kRadius * kRadius * (2 * std::numbers::pi - std::acos(to / kRadius)) +
                         to * std::sqrt(kRadius * kRadius - to * to);
    EXPECT_NEAR(std::abs(MeasureVolume(Run(*flexible))), ((40 + by) * 60 - bores) * kHeight, 0.01) << by;
  }
}

// One half of its wall is cut in two by the gallery, whichever comes first. The halves have one cylinder, or one each.
TEST_F(FlexibleBRepTest, WidensABoreBesideTheAxisOfAGallery) {
  // Cuts the tool out of the part and gives back the part that is left. Tools are handed over to
  // the fixture here, so the caller need not keep them.
  const auto drill = [&](VyrBody* part, VyrBody* tool) {
    const std::unique_ptr<VyrHybTrim> cut(
        VyrCreateTopTrimShell(factory_, &data_, part, Keep(tool), NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    cut->Run();
    return Keep(cut->GetResult());
  };
  const auto makeTool = [&](const VyrMathPoint& foot, double radius, bool isPushed) {
    // A cylinder made in one piece has both halves of its wall on one surface. The pushed disc
    // below gets a cylinder for each half, and the operator must cope with both.
    if (!isPushed) return MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(foot), radius, 70));
    PatchBody parts(*factory_);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(foot));
    parts.AddFace(plane, {{{factory_->CreatePCircle(plane, {0, 0, plane}, radius, 0, VyrPI)},
                           {factory_->CreatePCircle(plane, {0, 0, plane}, radius, VyrPI, 2 * VyrPI)}}});
    VyrPrismBasic push(factory_, &data_, Keep(parts.MakeShell()), {0, 0, 1}, 0, 70);
    push.SetSurfacicResult(0);
    push.Run();
    return push.GetResult();
  };
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 60, 60)));
  VyrBody* const part = drill(
      block,
      MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis({-5, 30, 30}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), 5.7, 70)));
  // The gallery runs along x at y = 30 with radius 5.7. The first bore spans y from 22.8 to 31.6
  // and crosses the gallery's axis, the second 30.5 to 36.7 and the third 23.3 to 29.5, one on
  // each side of it.
  for (const auto& [y, radius] : {std::pair(27.2, 4.4), std::pair(33.6, 3.1), std::pair(26.4, 3.1)}) {
    for (const bool isPushed : {false, true}) {
      const VyrMathPoint foot(30, y, -5);
      VyrBody* const drilled = drill(part, makeTool(foot, radius, isPushed));
      VyrSurface* const wide = Keep(factory_->CreateCylinder(VyrMathAxis(foot), radius + 0.2, 0, 2 * VyrPI, 0, 70));
      const auto flexible = MakeOperator(drilled);
      VyrListPtrVyrFace walls;
      for (VyrFace* const face : CellsOf<VyrFace>(drilled)) {
        const VyrCylinder* const wall = VyrAs<VyrCylinder>(face->GetSurface());
        // Finds the wall of the bore by its radius. The gallery has 5.7, which none of the bores
        // has, so it is left as it is.
        if (!wall || std::abs(wall->GetRadius() - radius) > 1e-6) continue;
        flexible->SetNewSurface(face, wide);
        walls.Append(face);
      }
      for (VyrEdge* const edge : CellsOf<VyrEdge>(drilled)) {
        const auto isBeside = [&](const VyrFace* wall) { return CellsOf<VyrEdge>(wall).Locate(edge) != 0; };
        // An edge that bounds two faces of the wall is a ruling between the halves. The gallery
        // may cut a ruling or a half in parts, so edges are picked by their neighbours and not by
        // length or place. Edges towards the gallery or the ends bound only one wall face and get
        // no hint.
        if (std::ranges::count_if(walls, isBeside) == 2) flexible->SetCanonicalTangentEdge(edge);
      }
      VyrBody* const changed = Run(*flexible);
      ASSERT_TRUE(changed);
      // The common volume of two crossing cylinders has no handy formula, so a body drilled with
      // the larger radius at once serves as the measure.
      const double wanted = MeasureVolume(drill(part, makeTool(foot, radius + 0.2, isPushed)));
      EXPECT_NEAR(MeasureVolume(changed), wanted, 0.01) << y << " " << isPushed;
    }
  }
}

// No border of the bore meets one of the gallery beside it. A pocket above has its floor lowered in the same way.
TEST_F(FlexibleBRepTest, RefusesToPassTheWallOfAGallery) {
  VyrBody* part = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 60, 60)));
  // The gallery's wall comes as near as y = 25 to the bore at y = 18, which leaves 7 from the
  // axis. The pocket has its floor at z = 40, and the gallery below it reaches up to z = 35.
  const VyrMathAxis gallery({-5, 30, 30}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), bore({30, 18, -5});
  for (VyrBody* const tool : {MakeCylinder(*factory_, gallery, 5, 70), MakeCylinder(*factory_, bore, 4, 70),
                              MakeBox(*factory_, {10, 27, 40}, 10, 6, 30)}) {
    const std::unique_ptr<VyrHybTrim> cut(VyrCreateTopTrimShell(factory_, &data_, part, Keep(MakeFreeShells(tool)),
                                                                NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    cut->Run();
    part = Keep(cut->GetResult());
  }
  // Measured once with all three cuts, so that each case below only needs the difference.
  const double volume = MeasureVolume(part);
  for (const double radius : {6.5, 7.5}) {
    const auto flexible = MakeOperator(part);
    VyrSurface* const wide = Keep(factory_->CreateCylinder(bore, radius, 0, 2 * VyrPI, 0, 70));
    // The two halves of the bore's wall, found at its radius 4 in front of and behind the axis.
    // The rulings between them lie at x = 26 and 34.
    for (const double y : {14, 22}) flexible->SetNewSurface(CellAt<VyrFace>(part, {30, y, 30}), wide);
    for (const double x : {26, 34}) flexible->SetCanonicalTangentEdge(CellAt<VyrEdge>(part, {x, 18, 30}));
    // At 7.5 the bore would break into the gallery. Their borders don't meet, so no edge fails and
    // the operator has to notice the crossing of the faces themselves. At 6.5 the volume shrinks
    // by pi * (42.25 - 16) * 60.
    if (radius > 7) {
      EXPECT_THROW(flexible->Run(), VyrTopOpIntError);
    } else {
      EXPECT_NEAR(MeasureVolume(Run(*flexible)), volume - VyrPI * (radius * radius - 16) * 60, 0.01);
    }
  }
  for (const double depth : {36.0, 34.5, 32.0}) {
    const auto flexible = MakeOperator(part);
    VyrSurface* const floor = Keep(MakePlane({0, 0, depth}, {1, 0, 0}, {0, 1, 0}));
    flexible->SetNewSurface(CellAt<VyrFace>(part, {15, 30, 40}), floor);
    // The same for the pocket: a floor at 36 stays above the gallery and takes away 10 * 6 * 4 =
    // 240, while 34.5 and 32 would open it.
    if (depth < 35) {
      EXPECT_THROW(flexible->Run(), VyrTopOpIntError);
    } else {
      EXPECT_NEAR(MeasureVolume(Run(*flexible)), volume - 60 * (40 - depth), 0.01);
    }
  }
}

// Each half has an offset surface of its own.
TEST_F(FlexibleBRepTest, WidensAHoleByOffsets) {
  VyrPrismBasic push(factory_, &data_, Keep(MakeHoledSheet(*factory_, 40, 20, 5)), {0, 0, 1}, 0, 10);
  push.SetSurfacicResult(0);
  push.Run();
  VyrBody* const plate = Keep(push.GetResult());
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(plate);
  for (VyrFace* const face : CellsOf<VyrFace>(plate)) {
    VyrSurface* const wall = face->GetSurface();
    // An offset by 1 turns the radius 5 into 6. The surfaces of the halves are separate objects,
    // even if they describe one cylinder, so the operator can't tell by identity that they belong
    // together.
    if (VyrAs<VyrCylinder>(wall)) flexible->SetNewSurface(face, Keep(factory_->CreateOffsetSurface(wall, 1)));
  }
  for (const double x : {15, 25}) flexible->SetCanonicalTangentEdge(CellAt<VyrEdge>(plate, {x, 10, 5}));
  VyrBody* const changed = Run(*flexible);
  ASSERT_TRUE(changed);
  // The plate of 8000 loses a hole of radius 6 and depth 10.
  EXPECT_NEAR(MeasureVolume(changed), 8000 - 360 * std::numbers::pi, 1e-2);
}

// Flat and round walls that touch each other, in a bar that stands askew: rounding tells their common lines apart.
TEST_F(FlexibleBRepTest, OffsetsABarWithRoundSidesWhereverItStands) {
  constexpr double kRadius = 5, kWidth = 20, kLength = 10;
  for (int i = 1; i <= 4; ++i) {
    // Each round tilts the section plane differently, so that coordinates are no round numbers and
    // smooth joints are met only up to rounding.
    const VyrMathPlane place({0, 0, 0}, {1, 0.3 * i, 0.7}, {0.2 * i, 1, -0.4});
    VyrPlane* const plane = factory_->CreatePlane(place);
    const VyrSurParam left(0, 0, plane), right(kWidth, 0, plane);
    const auto line = [&](double from, double to, double v) {
      return PatchBody::Side{factory_->CreatePLine(plane, {from, v, plane}, {to, v, plane})};
    };
    PatchBody parts(*factory_);
    // A slot shape: two straight sides of 20 joined by half circles of radius 5. Straight and
    // round sides touch without a corner, so the common lines can't be had by intersection.
    parts.AddFace(plane, {{line(0, kWidth, -kRadius),
                           {factory_->CreatePCircle(plane, right, kRadius, -VyrPIBY2, VyrPIBY2)},
                           line(kWidth, 0, kRadius),
                           {factory_->CreatePCircle(plane, left, kRadius, VyrPIBY2, 3 * VyrPIBY2)}}});
    VyrPrismBasic push(factory_, &data_, Keep(parts.MakeShell()), place.GetNormal(), 0, kLength);
    push.SetSurfacicResult(0);
    push.Run();
    VyrBody* const bar = Keep(push.GetResult());
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(bar);
    for (VyrFace* const face : CellsOf<VyrFace>(bar)) {
      VyrSurface* const wall = face->GetSurface();
      VyrSurParam at;
      VyrMathVector normal;
      face->GetInnerParam(at);
      // A point in the middle of the bar, against which the normals are compared.
      const VyrMathPoint inside = place.Eval(kWidth / 2, 0) + place.GetNormal() * (kLength / 2);
      wall->EvalNormal(at, normal);
      // The two ends are perpendicular to the direction of the push and keep their planes. Side
      // walls have normals across it, with a product near 0.
      if (std::abs(normal * place.GetNormal()) > 0.5) continue;
      // The normal of a surface may look in or out. The sign makes a positive offset outwards in
      // either case, so that each wall moves away from the middle by 1.
      const double outwards = normal * (wall->EvalPoint(at) - inside) > 0 ? 1 : -1;
      flexible->SetNewSurface(face, Keep(factory_->CreateOffsetSurface(wall, outwards)));
    }
    for (VyrEdge* const edge : CellsOf<VyrEdge>(bar)) {
      // The edges along the bar are 10 long. The straight edges of the ends have 20 and the arcs
      // 15.7, so only the joints between flat and round sides get the hint.
      if (std::abs(edge->GetLength() - kLength) < 1e-6) flexible->SetCanonicalTangentEdge(edge);
    }
    VyrBody* const changed = Run(*flexible);
    ASSERT_TRUE(changed);
    const double radius = kRadius + 1;
    // Offsetting the slot by 1 gives radius 6 and the same straight length: 2 * 20 * 6 for the
    // middle and 36 * pi for the two half circles, times the length 10.
    EXPECT_NEAR(MeasureVolume(changed), (2 * kWidth + VyrPI * radius) * radius * kLength, 1e-2);
  }
}

// The flat ends cut the new cone beyond the old ends of its surface.
TEST_F(FlexibleBRepTest, OffsetsAPartOfACone) {
  PatchBody half(*factory_);
  VyrPlane* const upright = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 0, 1}));
  // Half a section with the axis as its left side: radius 12 at the foot and 8 at height 3. It is
  // turned by 3 radians, so the solid also has two flat faces through the axis.
  half.AddFace(upright, {half.MakePolygon(upright, {{0, 0}, {12, 0}, {8, 3}, {0, 3}})});
  VyrRevolBasic turn(factory_, &data_, Keep(half.MakeShell()), VyrMathAxis(), 0, 3, 0);
  turn.SetSurfacicResult(0);
  turn.Run();
  VyrBody* const solid = Keep(turn.GetResult());
  for (const double inwards : {0.5, -0.5}) {
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
    for (VyrFace* const face : CellsOf<VyrFace>(solid)) {
      VyrSurface* const side = face->GetSurface();
      VyrMathVector normal;
      if (!VyrAs<VyrCone>(side)) continue;
      side->EvalNormal(side->GetDefaultParam(), normal);
      // The side rises towards the axis, so a normal that points upwards looks out of the solid.
      // The sign turns the offset so that positive values go inwards.
      const double sense = normal.GetZ() > 0 ? -1 : 1;
      flexible->SetNewSurface(face, Keep(factory_->CreateOffsetSurface(side, sense * inwards)));
    }
    VyrBody* const changed = Run(*flexible);
    ASSERT_TRUE(changed);
    const double shift = inwards * 5 / 3, low = 12 - shift, high = 8 - shift;  // the side falls 3 on 4
    // A cone's frustum of height 3 over an angle of 3 radians has the volume 3 / 2 * 3 / 3 * (R *
    // R + R * r + r * r). For 0.5 inwards the radii become 12 - 0.833 and 8 - 0.833.
    EXPECT_NEAR(MeasureVolume(changed), 1.5 * (low * low + low * high + high * high), 1e-3);
  }
}

// The rounds of a block touch its lid and its walls, and meet in mitres, which begin where they touch each other, too.
TEST_F(FlexibleBRepTest, RaisesALidWithMitredRounds) {
  constexpr double kRadius = 2, kWidth = 10;
  // A bar of width 10 whose upper long edges are rounded with radius 2. It begins 10 before the
  // origin and ends 20 behind it, so it overlaps the crossing bar on both sides.
  const auto makeBar = [&](double height, const VyrMathVector& across, const VyrMathDirection& along) {
    const VyrMathVector upwards(0, 0, 1);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, across, upwards));
    const auto line = [&](double u0, double v0, double u1, double v1) {
      return PatchBody::Side{factory_->CreatePLine(plane, {u0, v0, plane}, {u1, v1, plane})};
    };
    const auto round = [&](double u, double start) {
      return PatchBody::Side{
          factory_->CreatePCircle(plane, {u, height - kRadius, plane}, kRadius, start, start + VyrPIBY2)};
    };
    PatchBody profile(*factory_);
    profile.AddFace(plane, {{line(0, 0, kWidth, 0), line(kWidth, 0, kWidth, height - kRadius),
                             round(kWidth - kRadius, 0), line(kWidth - kRadius, height, kRadius, height),
                             round(kRadius, VyrPIBY2), line(0, height - kRadius, 0, 0)}});
    VyrPrismBasic push(factory_, &data_, Keep(profile.MakeShell()), along, -kWidth, 2 * kWidth);
    push.SetSurfacicResult(0);
    push.Run();
    return Keep(MakeFreeShells(Keep(push.GetResult())));
  };
  const auto makeBlock = [&](double height) {
    // The common part of two such bars at right angles has all four upper edges rounded, and
    // neighbouring rounds meet in mitres at the corners.
    const std::unique_ptr<VyrHybTrim> common(
        VyrCreateTopTrimShell(factory_, &data_, makeBar(height, {1, 0, 0}, {0, 1, 0}),
                              makeBar(height, {0, 1, 0}, {1, 0, 0}), POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    common->Run();
    return Keep(common->GetResult());
  };
  // The same block one unit higher supplies both the new surfaces and the area to compare.
  VyrBody *const block = makeBlock(8), *const wanted = makeBlock(9);
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(block);
  for (VyrFace* const face : CellsOf<VyrFace>(block)) {
    VyrMathBox box;
    face->GetBoundingBox(box);
    // Skips bottom and walls, which have their middle at 0 and 3. The rounds reach from 6 to 8 and
    // have theirs at 7, the lid at 8.
    if (box.GetCenter().GetZ() < 6) continue;
    VyrSurface* const surface = CellAt<VyrFace>(wanted, box.GetCenter() + VyrMathVector(0, 0, 1))->GetSurface();
    // The limits of the surface are handed over with it, so the operator is told which part of it
    // may be used.
    const VyrSurLimits limits = surface->GetLimits();
    flexible->SetNewSurface(face, surface, &limits);
  }
  for (VyrEdge* const edge : CellsOf<VyrEdge>(block)) {
    const double start = edge->GetStartVertex()->GetMathPoint().GetZ();
    const double end = edge->GetEndVertex()->GetMathPoint().GetZ();
    // Level edges above z = 5 are the joints of the rounds with the lid and the walls, where
    // surfaces touch. Mitres climb from 6 to 8 and are left out, since the rounds really cross
    // there.
    if (std::min(start, end) > 5 && std::abs(end - start) < 1) flexible->SetCanonicalTangentEdge(edge);
  }
  VyrBody* const raised = Run(*flexible);
  ASSERT_TRUE(raised);
  // Up to z = 7 the section is 10 by 10. Above it the side at height t is 6 + 2 * sqrt(4 - t * t),
  // whose square summed over t from 0 to 2 gives 72 + 24 * pi + 64 / 3.
  EXPECT_NEAR(MeasureVolume(raised), 100 * 7 + 72 + 24 * VyrPI + 64 / 3.0, 1e-2);
  EXPECT_NEAR(MeasureArea(raised), MeasureArea(wanted), 1e-2);
}

// Lid and walls are cut where they meet. The parts of the lid become one, whatever was given for the edges between
// them.
TEST_F(FlexibleBRepTest, RaisesALidThatIsCutLikeItsWalls) {
  PatchBody parts(*factory_);
  const VyrMathVector along(0, 1, 0);
  const VyrMathPoint section[] = {{0, 0, 0}, {10, 0, 0}, {10, 0, 30}, {0, 0, 30}};
  // Walks round the section of the box and makes two faces on each plane, one for each half of the
  // depth 20. The first direction of each plane runs along the depth, the second along the
  // section, so the normals look outwards.
  for (int i = 0; i < 4; ++i) {
    const VyrMathPoint &from = section[i], &to = section[(i + 1) % 4];
    VyrPlane* const plane = factory_->CreatePlane(from, from + along, to);
    const double wide = from.DistanceTo(to);
    for (const double y : {0, 10}) {
      parts.AddFace(plane, {parts.MakePolygon(plane, {{y, 0}, {y + 10, 0}, {y + 10, wide}, {y, wide}})});
    }
  }
  VyrPlane* const front = factory_->CreatePlane(section[0], section[1], section[3]);
  VyrPlane* const back =
      factory_->CreatePlane(section[0] + along * 20, section[3] + along * 20, section[1] + along * 20);
  parts.AddFace(front, {parts.MakePolygon(front, {{0, 0}, {10, 0}, {10, 30}, {0, 30}})});
  parts.AddFace(back, {parts.MakePolygon(back, {{0, 0}, {30, 0}, {30, 10}, {0, 10}})});
  VyrBody* const box = Keep(parts.MakeSolid());
  for (const bool givesCurve : {false, true}) {
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(box);
    VyrSurface* const plane = MakePlane({0, 0, 32}, {1, 0, 0}, {0, 1, 0});
    for (VyrFace* const face : CellsOf<VyrFace>(box)) {
      VyrMathBox extent;
      face->GetBoundingBox(extent);
      // Only the two halves of the lid have their middle at z = 30. They get the same plane
      // object.
      if (extent.GetCenter().GetZ() > 29) flexible->SetNewSurface(face, plane);
    }
    VyrEdge* const between = CellAt<VyrEdge>(box, {5, 10, 30});
    // The curve given here still lies at z = 30, away from the new plane. As the parts become one
    // face this edge disappears, so the curve must not hinder the run.
    if (givesCurve) flexible->SetLaydownEdge(between, between->GetCurve(), between->GetLimits());
    VyrBody* const raised = Run(*flexible);
    ASSERT_TRUE(raised);
    EXPECT_NEAR(MeasureVolume(raised), 6400, 1e-3);
  }
}

// The cuts of a lid end at its corners, or at one place of its rim.
TEST_F(FlexibleBRepTest, RaisesALidThatIsCutFromItsCorners) {
  // Faces are listed with bottom and walls first. The lid's parts follow from the sixth on: two
  // triangles with a cut from corner to corner, or three that meet at the additional corner 8 in
  // the middle of a rim.
  const Faces cutAcross{{0, 3, 2, 1}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}, {4, 5, 6}, {4, 6, 7}};
  const Faces cutInAFan{{0, 3, 2, 1}, {0, 1, 5, 4}, {1, 2, 6, 8, 5}, {2, 3, 7, 6},
                        {3, 0, 4, 7}, {4, 5, 8},    {4, 8, 7},       {8, 6, 7}};
  const std::vector<VyrMathPoint> corners{{0, 0, 0},  {10, 0, 0},  {10, 20, 0}, {0, 20, 0}, {0, 0, 8},
                                          {10, 0, 8}, {10, 20, 8}, {0, 20, 8},  {10, 10, 8}};
  for (const Faces& faces : {cutAcross, cutInAFan}) {
    VyrBody* const box = Keep(MakePolyhedron(corners, faces));
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(box);
    VyrSurface* const lid = MakePlane({0, 0, 9}, {1, 0, 0}, {0, 1, 0});
    // Cells come in the order in which the faces were added, so the parts of the lid can be
    // addressed by index. All get one plane, and the box of 10 by 20 grows from 8 to 9, which is
    // 1800.
    for (int i = 6; i <= CellsOf<VyrFace>(box).Size(); ++i) flexible->SetNewSurface(CellsOf<VyrFace>(box)[i], lid);
    VyrBody* const raised = Run(*flexible);
    ASSERT_TRUE(raised);
    EXPECT_NEAR(MeasureVolume(raised), 1800, 1e-3);
  }
}

// The side of the step stands on the line where a round wall meets the front. All three go on past the raised ledge,
// with their former corner.
TEST_F(FlexibleBRepTest, RaisesALedgeBetweenWallsThatShareALine) {
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const auto line = [&](double x0, double y0, double x1, double y1) {
    return PatchBody::Side{factory_->CreatePLine(floor, {x0, y0, floor}, {x1, y1, floor})};
  };
  // With centre (0, 8) and radius 10 the arc meets y = 0 at x = 6 and -6, as 6 * 6 + 8 * 8 = 100.
  // Its half angle is therefore asin(0.6).
  const double turn = std::asin(0.6);
  PatchBody outline(*factory_);
  outline.AddFace(floor, {{{factory_->CreatePCircle(floor, {0, 8, floor}, 10, -VyrPIBY2 - turn, -VyrPIBY2 + turn)},
                           line(6, 0, 14, 0),
                           line(14, 0, 14, 10),
                           line(14, 10, -6, 10),
                           line(-6, 10, -6, 0)}});
  VyrPrismBasic push(factory_, &data_, Keep(outline.MakeShell()), {0, 0, 1}, 0, 20);
  push.SetSurfacicResult(0);
  push.Run();
  // Takes away what lies beyond x = 6 above z = 10. The side of the step at x = 6 thus stands on
  // the very line where the arc ends and the front begins.
  const std::unique_ptr<VyrHybTrim> cut(VyrCreateTopTrimShell(
      factory_, &data_, Keep(MakeFreeShells(Keep(push.GetResult()))),
      Keep(MakeFreeShells(MakeBox(*factory_, {6, -20, 10}, 40, 40, 40))), NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  cut->Run();
  VyrBody* const part = Keep(cut->GetResult());
  for (const bool isOldModel : {false, true}) {
    // The level is not set back, so the old model has to be the second case.
    if (isOldModel) level_->SetLevel(20700);
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(part);
    flexible->SetNewSurface(CellAt<VyrFace>(part, {10, 5, 10}), MakePlane({0, 0, 13}, {1, 0, 0}, {0, 1, 0}));
    // The ledge is 8 wide and 10 deep, and it rises by 3, so 240 is added.
    EXPECT_NEAR(MeasureVolume(Run(*flexible)), MeasureVolume(part) + 3 * 80, 1e-3) << isOldModel;
  }
}

// Two cuts that end in one place of the rim are given their curves, and each part of the lid its own plane.
TEST_F(FlexibleBRepTest, RaisesThePartsOfALidWithTheirCuts) {
  // The sixth to eighth faces form the lid. Its cuts run from corner 8 in the middle of one rim to
  // corners 9 and 10 on the opposite one.
  const Faces faces{{0, 3, 2, 1},        {0, 1, 5, 4}, {1, 2, 6, 8, 5}, {2, 3, 7, 6},
                    {3, 0, 4, 9, 10, 7}, {4, 5, 8, 9}, {9, 8, 10},      {10, 8, 6, 7}};
  const auto make = [&](double z) {
    return Keep(MakePolyhedron({{0, 0, 0},
                                {10, 0, 0},
                                {10, 20, 0},
                                {0, 20, 0},
                                {0, 0, z},
                                {10, 0, z},
                                {10, 20, z},
                                {0, 20, z},
                                {10, 10, z},
                                {0, 5, z},
                                {0, 15, z}},
                               faces));
  };
  VyrBody *const box = make(8), *const wanted = make(9);
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(box);
  for (int i = 6; i <= 8; ++i) {
    // The surfaces come from a box that is one higher. They are three plane objects, though all
    // lie at z = 9, so the parts must stay separate, unlike those that are given one common plane.
    flexible->SetNewSurface(CellsOf<VyrFace>(box)[i], CellsOf<VyrFace>(wanted)[i]->GetSurface());
  }
  for (const double y : {7.5, 12.5}) {
    // The middles of the cuts are at y = 7.5 and 12.5, between y = 10 on one side and 5 or 15 on
    // the other. Both boxes have the same corners in x and y, so the matching edge is found there
    // one unit higher.
    flexible->SetResCurve(CellAt<VyrEdge>(box, {5, y, 8}), CellAt<VyrEdge>(wanted, {5, y, 9})->GetCurve(), nullptr,
                          nullptr);
  }
  VyrBody* const raised = Run(*flexible);
  EXPECT_NEAR(MeasureVolume(raised), 1800, 1e-3);
  // As many faces as before: nothing was merged.
  EXPECT_EQ(raised->GetNbCells(2), 8);
}

// The border between the halves of a lid stays where it is, with a gap that a tolerance allows.
TEST_F(FlexibleBRepTest, PartsTheHalvesOfALid) {
  VyrBody* const box = Keep(MakePolyhedron(
      {{0, 0, 0},
       {10, 0, 0},
       {10, 20, 0},
       {0, 20, 0},
       {0, 0, 8},
       {10, 0, 8},
       {10, 20, 8},
       {0, 20, 8},
       {0, 10, 8},
       {10, 10, 8}},
      {{0, 3, 2, 1}, {0, 1, 5, 4}, {1, 2, 6, 9, 5}, {2, 3, 7, 6}, {3, 0, 4, 8, 7}, {4, 5, 9, 8}, {8, 9, 6, 7}}));
  // Heights added to the two halves of the lid. In the first case only one half moves, by 0.02; in
  // the second they part by 0.006 each way, which makes a gap of 0.012. Both are below the
  // tolerance of 0.05.
  for (const auto& [low, high] : {std::pair(0.0, 0.02), {-0.006, 0.006}}) {
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(box);
    flexible->SetNewSurface(CellsOf<VyrFace>(box)[7], MakePlane({0, 0, 8 + high}, {1, 0, 0}, {0, 1, 0}));
    if (low < 0) {
      flexible->SetNewSurface(CellsOf<VyrFace>(box)[6], MakePlane({0, 0, 8 + low}, {1, 0, 0}, {0, 1, 0}));
    }
    flexible->LaydownAllSmoothBorderEdges(false);
    flexible->SetGapCreationTolerance(0.05);
    VyrBody* const parted = Run(*flexible);
    // Each half has an area of 10 * 10, so the volume changes by 100 for each unit of height. The
    // edge between them must report the full distance of the halves as its gap.
    EXPECT_NEAR(MeasureVolume(parted), 1600 + 100 * (low + high), 1e-6);
    EXPECT_NEAR(CellAt<VyrEdge>(parted, {5, 10, 8})->GetCurve()->GetGap(), high - low, 1e-6);
  }
}

// Four faces meet there, and the surface of free form ends below it.
TEST_F(FlexibleBRepTest, CarriesANewSideOnToTheApex) {
  VyrBody* const pyramid = Keep(MakePolyhedron({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {5, 5, 8}},
                                               {{0, 3, 2, 1}, {0, 1, 4}, {1, 2, 4}, {2, 3, 4}, {3, 0, 4}}));
  // The plane of the new side: y = -2 at the foot and 5 at z = 8, so it still goes through the
  // apex (5, 5, 8).
  const auto at = [](double x, double z) { return VyrMathPoint(x, 7 * z / 8 - 2, z); };
  for (const bool isOldModel : {false, true}) {
    if (isOldModel) level_->SetLevel(20700);
    // A flat surface in free form that reaches only from z = 0 to 7, one short of the apex. The
    // operator has to extend it before the side can be closed.
    VyrSurface* const side = Keep(factory_->CreateNurbsSurface(1, {-3, 13}, {2, 2}, 1, {0, 7}, {2, 2},
                                                               {at(-3, 0), at(-3, 7), at(13, 0), at(13, 7)}));
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(pyramid);
    flexible->SetNewSurface(CellAt<VyrFace>(pyramid, {5, 2.5, 4}), side);
    // The foot grows from 10 by 10 to 10 by 12, as the neighbours are carried on to y = -2. 120 *
    // 8 / 3 = 320.
    EXPECT_NEAR(MeasureVolume(Run(*flexible)), 320, 1e-3) << isOldModel;
  }
}

// All faces of a block are cut in halves, also the round between its lid and a wall. No edge that stays ends at the
// border between lid and round.
TEST_F(FlexibleBRepTest, RaisesALidWithARoundThatIsCutInHalves) {
  const VyrMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const auto makeRound = [&](double height) {
    // Axis at x = 8 against the y direction, with a quarter turn from x to z. Because the axis
    // runs backwards, the block's depth from 0 to 20 has the parameters 0 to -20. The surface
    // itself is much longer than the block.
    return Keep(factory_->CreateCylinder(VyrMathAxis({8, 0, height}, x, z, -y), 2, 0, VyrPIBY2, -100, 100));
  };
  PatchBody parts(*factory_);
  VyrSurface* const round = makeRound(6);
  const VyrMathPoint sides[][2] = {
      {{0, 0, 0}, {10, 0, 0}}, {{10, 0, 0}, {10, 0, 6}}, {{8, 0, 8}, {0, 0, 8}}, {{0, 0, 8}, {0, 0, 0}}};
  for (const auto& [from, to] : sides) {
    VyrPlane* const plane = factory_->CreatePlane(from, from + y, to);
    const double wide = from.DistanceTo(to);
    for (const double at : {0, 10}) {
      parts.AddFace(plane, {parts.MakePolygon(plane, {{at, 0}, {at + 10, 0}, {at + 10, wide}, {at, wide}})});
    }
  }
  // Its parameters are lengths in both directions.
  for (const double at : {-20, -10}) {
    // A quarter of a circle of radius 2 is pi long, hence the width of the polygon.
    parts.AddFace(round, {parts.MakePolygon(round, {{0, at}, {VyrPI, at}, {VyrPI, at + 10}, {0, at + 10}})});
  }
  const auto addEnd = [&](VyrPlane* plane, double width, double height) {
    const auto line = [&](double u0, double v0, double u1, double v1) {
      return PatchBody::Side{factory_->CreatePLine(plane, {u0, v0, plane}, {u1, v1, plane})};
    };
    const PatchBody::Side arc{factory_->CreatePCircle(plane, {width - 2, height - 2, plane}, 2, 0, VyrPIBY2)};
    parts.AddFace(plane, {{line(0, 0, width, 0), line(width, 0, width, height - 2), arc,
                           line(width - 2, height, 0, height), line(0, height, 0, 0)}});
  };
  addEnd(factory_->CreatePlane(VyrMathO, VyrMathO + x, VyrMathO + z), 10, 8);
  // The directions are exchanged compared with the front, so that the normal looks out at the
  // back. The section is mirrored likewise, with width 8 and height 10.
  addEnd(factory_->CreatePlane(VyrMathO + y * 20, VyrMathO + y * 20 + z, VyrMathO + y * 20 + x), 8, 10);
  VyrBody* const block = Keep(parts.MakeSolid());
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(block);
  VyrSurface *const raisedRound = makeRound(7), *const raisedLid = Keep(MakePlane({0, 0, 9}, x, y));
  for (VyrFace* const face : CellsOf<VyrFace>(block)) {
    VyrMathBox box;
    face->GetBoundingBox(box);
    if (box.GetCenter().GetZ() < 6) continue;
    // Both halves of the round share one surface object, so comparing pointers is enough to tell
    // them from the halves of the lid.
    VyrSurface* const surface = face->GetSurface() == round ? raisedRound : raisedLid;
    const VyrSurLimits limits = surface->GetLimits();
    flexible->SetNewSurface(face, surface, &limits);
  }
  for (const VyrMathPoint& middle : {VyrMathPoint(10, 5, 6), VyrMathPoint(8, 5, 8)}) {
    // The round touches the wall at (10, 6) and the lid at (8, 8) in x and z. Each joint is cut in
    // two at y = 10, so four edges need the hint.
    for (const double along : {0, 10}) flexible->SetCanonicalTangentEdge(CellAt<VyrEdge>(block, middle + y * along));
  }
  VyrBody* const raised = Run(*flexible);
  ASSERT_TRUE(raised);
  // The raised block is 10 by 20 by 9, which is 1800. The round takes a square of side 2 less a
  // quarter circle, 4 - pi, along the length 20.
  EXPECT_NEAR(MeasureVolume(raised), 1800 - 20 * (4 - VyrPI), 1e-3);
}

// Two neighbouring sides of a pyramid lean over its apex, which stays. Only with a CRT level does it tell where the
// edge between them ends, once those beside them have their curves.
TEST_F(FlexibleBRepTest, LeansSidesOfAPyramidOverItsApex) {
  const VyrMathPoint apex(0, 0, 10);
  // A pyramid with its foot from (-10, -10) to (x, y) and its apex fixed. Moving x or y leans one
  // side, and the volume is (10 + x) * (10 + y) * 10 / 3: 1666.7 for 15 and 10.
  const auto makePyramid = [&](double x, double y) {
    const VyrMathPoint corners[] = {{-10, -10, 0}, {x, -10, 0}, {x, y, 0}, {-10, y, 0}};
    PatchBody parts(*factory_);
    const auto addFace = [&](const std::vector<VyrMathPoint>& border) {
      VyrPlane* const plane = Keep(factory_->CreatePlane(border[0], border[1], border[2]));
      std::vector<VyrSurParam> places(border.size());
      for (std::size_t i = 0; i < border.size(); ++i) plane->GetParam(border[i], places[i]);
      parts.AddFace(plane, {parts.MakePolygon(plane, places)});
    };
    addFace({corners[3], corners[2], corners[1], corners[0]});
    for (int i = 0; i < 4; ++i) addFace({corners[i], corners[(i + 1) % 4], apex});
    return Keep(parts.MakeSolid());
  };
  VyrBody* const pyramid = makePyramid(10, 10);
  const struct {
    double x, y;
    // Edges that are given curve and limits from the wanted pyramid; the others have to be
    // computed from the new sides.
    std::vector<VyrMathPoint> laidDown;  // middles of edges
    int crt;
  } cases[] = {
      {15, 10, {}, 0},
      {15, 10, {{5, -5, 5}}, 0},
      {15, 12, {}, 0},
      {15, 12, {{5, -5, 5}, {-5, 5, 5}}, 100},
  };
  for (const auto& [x, y, laidDown, crt] : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &x - &cases[0].x);
    VyrBody* const wanted = makePyramid(x, y);
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(pyramid);
    flexible->SetNewSurface(CellAt<VyrFace>(pyramid, {5, 0, 5}), CellAt<VyrFace>(wanted, {x / 2, 0, 5})->GetSurface());
    // With y = 10 the wanted side is the old one, so only one new surface is given. For 12 a
    // second, neighbouring side changes too.
    if (y != 10) {
      flexible->SetNewSurface(CellAt<VyrFace>(pyramid, {0, 5, 5}),
                              CellAt<VyrFace>(wanted, {0, y / 2, 5})->GetSurface());
    }
    for (const VyrMathPoint& middle : laidDown) {
      const VyrEdge* const edge =
          CellAt<VyrEdge>(wanted, {middle.GetX() > 0 ? x / 2 : -5, middle.GetY() > 0 ? y / 2 : -5, 5});
      flexible->SetLaydownEdge(CellAt<VyrEdge>(pyramid, middle), edge->GetCurve(), edge->GetLimits());
    }
    if (crt != 0) flexible->GetImplementation()->SetCRT(crt);
    VyrBody* const changed = Run(*flexible);
    ASSERT_TRUE(changed);
    EXPECT_NEAR(MeasureVolume(changed), (10 + x) * (10 + y) * 10 / 3, 1e-3);
  }
}

// The upper border of a spline wall dips between its ends: the raised rim leaves the surface there, and comes back.
TEST_F(FlexibleBRepTest, RaisesALidOverTheBorderOfASplineWall) {
  std::vector<VyrMathPoint> poles;
  for (const bool isAbove : {false, true}) {
    for (const double side : {-1, 0, 1}) {
      // The middle poles pull the wall out to the front by a parabola, and its upper border down.
      // That border is at 10.5 in the middle and about 11.8 above the ends of the box. Upper and
      // lower poles agree in x and y, so the wall stands upright.
      poles.push_back({20 + 25 * side, side == 0 ? -3.0 : 0.0, !isAbove ? -5 : side == 0 ? 8.5 : 12.5});
    }
  }
  VyrSurface* const wall = Keep(factory_->CreateNurbsSurface(2, {0, 50}, {3, 3}, 1, {0, 15}, {2, 2}, poles));
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 40, 20, 9));
  const std::unique_ptr<VyrTopFlexibleBRep> bulging = MakeOperator(box);
  bulging->SetNewSurface(CellAt<VyrFace>(box, {20, 0, 4}), wall);
  // The box is only 9 high, below the dip of 10.5, so this first run needs nothing beyond the
  // wall's border.
  VyrBody* const part = Run(*bulging);
  ASSERT_TRUE(part);
  const std::unique_ptr<VyrTopFlexibleBRep> raising = MakeOperator(part);
  // The lid at z = 11 lies above the border in the middle and below it near the ends, so the new
  // rim runs partly off the surface.
  raising->SetNewSurface(CellAt<VyrFace>(part, {20, 10, 9}), Keep(MakePlane({0, 0, 11}, {1, 0, 0}, {0, 1, 0})));
  VyrBody* const raised = Run(*raising);
  ASSERT_TRUE(raised);
  // The bulge adds the area of a parabola 6 * t * (1 - t) over a length of 50, taken from t = 0.1
  // to 0.9: 300 * 0.15733 = 47.2.
  EXPECT_NEAR(MeasureVolume(raised), (40 * 20 + 47.2) * 11, 1e-3);
}

// Lid and front of a block each run smoothly into a round, and both borders end in one corner. Where the rounds begin
// is said by the limits of the new surfaces.
TEST_F(FlexibleBRepTest, MovesALidAndAFrontWhoseRoundsBeginInOneCorner) {
  constexpr double kRadius = 10, kLong = 20;
  const auto makeBar = [&](double height, const VyrMathVector& upwards, const VyrMathDirection& along) {
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, upwards));
    const auto line = [&](double u0, double v0, double u1, double v1) {
      return PatchBody::Side{factory_->CreatePLine(plane, {u0, v0, plane}, {u1, v1, plane})};
    };
    // The round covers only 60 degrees: it starts smoothly at the flat part at 10 and meets the
    // upright side at an angle, 5 below the top. The bar is therefore 10 + 8.66 wide.
    const double wide = kRadius * (1 + std::sqrt(0.75)), low = height - kRadius / 2;
    const PatchBody::Side round{
        factory_->CreatePCircle(plane, {kRadius, height - kRadius, plane}, kRadius, VyrPI / 6, VyrPIBY2)};
    PatchBody profile(*factory_);
    profile.AddFace(plane, {{line(0, 0, wide, 0), line(wide, 0, wide, low), round, line(kRadius, height, 0, height),
                             line(0, height, 0, 0)}});
    VyrPrismBasic push(factory_, &data_, Keep(profile.MakeShell()), along, -kLong, 2 * kLong);
    push.SetSurfacicResult(0);
    push.Run();
    return Keep(MakeFreeShells(Keep(push.GetResult())));
  };
  const auto makeBlock = [&](double size) {
    // Two bars that look the same from above and from the front are intersected. Lid and front get
    // equal rounds, and both joints begin at the corner with x = 10.
    const std::unique_ptr<VyrHybTrim> common(
        VyrCreateTopTrimShell(factory_, &data_, makeBar(size, {0, 0, 1}, {0, 1, 0}),
                              makeBar(size, {0, 1, 0}, {0, 0, 1}), POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    common->Run();
    return Keep(common->GetResult());
  };
  // Grown by 1 in both directions, so that lid and front move in the same run.
  VyrBody *const block = makeBlock(15), *const wanted = makeBlock(16);
  using Give = void (VyrTopFlexibleBRep::*)(VyrEdge*);
  const Give isIsoparametric = &VyrTopFlexibleBRep::SetIsoParametricCurve;
  const Give isTangent = &VyrTopFlexibleBRep::SetCanonicalTangentEdge;
  // The joint of the lid and that of the front are each described either as an isoparametric curve
  // or as a tangent line. Three pairings are run, since the two meet in one corner and influence
  // each other.
  for (const auto& [ofLid, ofFront] :
       {std::pair(isIsoparametric, isIsoparametric), {isIsoparametric, isTangent}, {isTangent, isIsoparametric}}) {
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(block);
    // The middle of the round at x = 15 lies 10 * (1 - sqrt(0.75)) = 1.34 below the flat part.
    const double middle = kRadius * 1.5, drop = kRadius * (1 - std::sqrt(0.75));
    for (const VyrMathPoint& place : {VyrMathPoint(5, 5, 0), VyrMathPoint(middle, 5, -drop)}) {
      for (const bool isLid : {true, false}) {
        // Finds the same face in either block. For the lid the size is the height, for the front
        // the depth, so y and z change places.
        const auto getFace = [&](VyrBody* body, double size) {
          const double high = size + place.GetZ();
          return CellAt<VyrFace>(body,
                                 isLid ? VyrMathPoint(place.GetX(), 5, high) : VyrMathPoint(place.GetX(), high, 5));
        };
        VyrFace* const image = getFace(wanted, 16);
        VyrSurLimits limits;
        // Takes the limits of the wanted face and not of its surface, as they say where the round
        // begins.
        image->GetParamLimits(limits);
        flexible->SetNewSurface(getFace(block, 15), image->GetSurface(), &limits);
      }
    }
    (flexible.get()->*ofLid)(CellAt<VyrEdge>(block, {kRadius, 7.5, 15}));
    (flexible.get()->*ofFront)(CellAt<VyrEdge>(block, {kRadius, 15, 7.5}));
    VyrBody* const moved = Run(*flexible);
    ASSERT_TRUE(moved);
    EXPECT_NEAR(MeasureVolume(moved), MeasureVolume(wanted), 1e-2);
    EXPECT_NEAR(MeasureArea(moved), MeasureArea(wanted), 1e-2);
  }
}

// A round solid takes the surfaces of its moved copy, and nobody says which way they look. The copy gives the curves of
// its rims, too; what is said about the rulings between the halves of the side must not lead to the other half of a
// rim.
TEST_F(FlexibleBRepTest, KeepsGivenHalvesOfRims) {
  using Give = std::function<void(VyrTopFlexibleBRep&, VyrEdge*)>;
  // Three ways to describe the rulings, run for both solids. The expected result is the same for
  // each.
  const Give ways[] = {
      [](auto& flexible, VyrEdge* ruling) { flexible.SetIsoParametricCurve(ruling); },
      [](auto& flexible, VyrEdge* ruling) { flexible.SetCanonicalTangentEdge(ruling); },
      [](auto& flexible, VyrEdge* ruling) { flexible.GetImplementation()->SetCanonicalTangentEdgeFixed(ruling); }};
  for (const bool isCone : {false, true}) {
    for (const Give& giveRuling : ways) {
      SCOPED_TRACE(testing::Message() << (isCone ? "cone, way " : "cylinder, way ") << &giveRuling - ways);
      VyrBody* const solid = Keep(isCone ? MakeCone(*factory_, VyrMathAxis(), 5, 10) : MakeTestCylinder(*factory_));
      const double angle = &giveRuling == ways ? 2.5 : 0.7;  // tangent edges tell their way by their direction
      const VyrMath3x3Matrix turn({std::cos(angle), std::sin(angle), 0}, {-std::sin(angle), std::cos(angle), 0},
                                  {0, 0, 1});
      // The copy is turned about the axis and shifted, so its surfaces and curves differ from the
      // old ones while sizes agree. The mover also tells for each cell of the solid which one of
      // the copy belongs to it.
      VyrTransfoManager mover(VyrMathTransformation(turn, {3, 2, 1}), factory_);
      mover.Add(solid);
      mover.Run();
      VyrBody* const copy = Keep(static_cast<VyrBody*>(mover.ReadImage(solid)));
      const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
      for (VyrFace* const face : CellsOf<VyrFace>(solid)) {
        const auto* const image = static_cast<VyrFace*>(mover.ReadImage(face));
        VyrSurLimits limits;
        image->GetParamLimits(limits);
        flexible->SetNewSurface(face, image->GetSurface(), &limits);
      }
      for (VyrEdge* const edge : CellsOf<VyrEdge>(solid)) {
        auto* const image = static_cast<VyrEdge*>(mover.ReadImage(edge));
        // The ends of a ruling differ in height, those of half a rim don't. The exact comparison
        // relies on both ends of a rim having the identical z.
        if (edge->GetStartVertex()->GetMathPoint().GetZ() != edge->GetEndVertex()->GetMathPoint().GetZ()) {
          giveRuling(*flexible, edge);
        } else {
          // The end points are given as well. A curve alone fits both halves of a rim, and only
          // its ends say which half is meant.
          flexible->SetResCurve(edge, image->GetCurve(), image->GetStartVertex()->GetPointOnEdge(image),
                                image->GetEndVertex()->GetPointOnEdge(image));
        }
      }
      VyrBody* const changed = Run(*flexible);
      ASSERT_TRUE(changed);
      // The result has to coincide in size with the copy, so a half that changed places with the
      // other would show in volume or area.
      EXPECT_NEAR(MeasureVolume(changed), MeasureVolume(copy), 1e-3);
      EXPECT_NEAR(MeasureArea(changed), MeasureArea(copy), 1e-3);
    }
  }
}

// The rim would have to lie on the raised lid and on the side as it was. Only a tolerance for new gaps allows that.
TEST_F(FlexibleBRepTest, RefusesARimThatCannotKeepItsParameters) {
  VyrBody* const solid = Keep(MakeTestCylinder(*factory_));
  VyrSurface* const lid = Keep(MakePlane({0, 0, 10.003}, {1, 0, 0}, {0, 1, 0}));
  VyrSurLimits limits;
  // The limits enclose exactly the circle of radius 5, with the plane's parameters equal to x and
  // y.
  limits.SetExtremities(-5, -5, 5, 5, lid);
  const auto run = [&](double tolerance) {
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
    flexible->SetNewSurface(CellAt<VyrFace>(solid, {0, 0, 10}), lid, &limits);
    flexible->SetIsoParametricCurve(CellAt<VyrEdge>(solid, {0, 2.5, 10}));
    flexible->SetGapCreationTolerance(tolerance);
    return Run(*flexible);
  };
  // The lid is 0.003 above the old height. Tolerances of 0 and 0.002 are too small for that gap,
  // and 0.01 is enough; the edge then reports the 0.003.
  for (const double tolerance : {0.0, 0.002}) EXPECT_THROW(run(tolerance), VyrTopOpIntError);
  VyrBody* const open = run(0.01);
  EXPECT_NEAR(CellAt<VyrEdge>(open, {0, 2.5, 10})->GetCurve()->GetGap(), 0.003, 1e-6);
}

// An open strip of a floor and a wall. Where both get new planes the curves of their borders tell the ends of the fold;
// where the floor gets its own plane anew its borders lie there.
TEST_F(FlexibleBRepTest, GivesFacesOfAnOpenStripNewPlanes) {
  // A floor from x = 0 to x at height z, with a wall at its end up to 5. The sheet is 8 wide, so
  // its area is 8 * 15 for the old strip and 8 * (12 + 6) for the wanted one.
  const auto make = [&](double x, double z) { return Keep(MakeStrip(*factory_, {{0, 0, z}, {x, 0, z}, {x, 0, 5}})); };
  VyrBody* const strip = make(10, 0);
  for (const bool isOnlyFloor : {false, true}) {
    VyrBody* const wanted = isOnlyFloor ? make(10, 0) : make(12, -1);
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(strip);
    const VyrListPtrVyrFace faces = CellsOf<VyrFace>(strip), newFaces = CellsOf<VyrFace>(wanted);
    flexible->SetNewSurface(faces[1], newFaces[1]->GetSurface());
    if (!isOnlyFloor) flexible->SetNewSurface(faces[2], newFaces[2]->GetSurface());
    const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(strip), newEdges = CellsOf<VyrEdge>(wanted);
    for (int i = 1; i <= edges.Size(); ++i) {
      // The fold belongs to both faces and gets no curve: the operator has to find it, and its
      // ends must follow from the borders that are given.
      if (edges[i]->IsBounding(faces[1]) && edges[i]->IsBounding(faces[2])) continue;
      if (!isOnlyFloor) {
        flexible->SetResCurve(edges[i], newEdges[i]->GetCurve(), nullptr, nullptr);
      } else if (edges[i]->IsBounding(faces[1])) {
        // Borders of the floor are laid down with curve and limits. Those of the wall are not
        // mentioned in this case, as the wall does not change.
        flexible->SetLaydownEdge(edges[i], newEdges[i]->GetCurve(), newEdges[i]->GetLimits());
      }
    }
    EXPECT_NEAR(MeasureArea(Run(*flexible)), isOnlyFloor ? 8 * 15 : 8 * 18, 1e-6);
  }
}

TEST_F(FlexibleBRepTest, NamesCellsThatStandInTheWay) {
  VyrBody* const solid = Keep(MakeTestBox(*factory_));
  VyrFace* const lid = CellAt<VyrFace>(solid, {5, 10, 30});
  // The plane x = 4 is parallel to the walls at x = 0 and 10 and never meets them, so two of the
  // rims can't be computed.
  VyrSurface* const upright = Keep(MakePlane({4, 0, 0}, {0, 1, 0}, {0, 0, 1}));
  for (const short level : {1, 2, 3}) {  // stops at the first, at the end of a step, of the run
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
    flexible->SetNewSurface(lid, upright);
    flexible->SetErrorDiagnosisLevel(level);
    EXPECT_THROW(flexible->Run(), VyrTopOpIntError);
    EXPECT_FALSE(flexible->GetResult());
    VyrListPtrVyrCell cells;
    flexible->GetUncomputedCells(cells);
    EXPECT_GT(cells.Size(), 0);
    // The cells named are borders of the lid, so a caller can show where the new surface fails. No
    // result exists, and the input is still whole.
    for (const VyrCell* const cell : cells) EXPECT_TRUE(cell->IsIn(lid));
  }
  EXPECT_NEAR(MeasureVolume(solid), 6000, 1e-6);
}

TEST_F(FlexibleBRepTest, MakesConeWideAndLow) {
  VyrBody* const solid = Keep(MakeCone(*factory_, VyrMathAxis(), 5, 8));
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
  const VyrMathAxis down({0, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 0, -1});
  // The axis looks down from the foot, where the radius is 9, so the surface narrows upwards to
  // its apex at z = 5. The length along the side runs from -hypot(9, 5) at the apex to 0 at the
  // foot.
  VyrSurface* const side = factory_->CreateCone(down, 9, std::atan(9 / 5.0), 0, 2 * VyrPI, -std::hypot(9, 5), 0);
  for (VyrFace* const face : CellsOf<VyrFace>(solid)) {
    if (!VyrAs<VyrPlane>(face->GetSurface())) flexible->SetNewSurface(face, side);
  }
  for (VyrEdge* const edge : CellsOf<VyrEdge>(solid)) {
    // Rulings of the old cone are hypot(5, 8) = 9.43 long and half its rim 15.7, so the length
    // tells them apart.
    if (std::abs(edge->GetLength() - std::hypot(5, 8)) < 1e-6) flexible->SetCanonicalTangentEdge(edge);
  }
  flexible->GetImplementation()->SetIsoParametricLevel(1);
  VyrBody* const changed = Run(*flexible);
  ASSERT_TRUE(changed);
  // Radius 9 and height 5, while the old cone had 5 and 8.
  EXPECT_NEAR(MeasureVolume(changed), 81 * 5 * std::numbers::pi / 3, 1e-2);
}

// Every edge and vertex can be computed, but the solid would be inside out, or its raised lid looks the wrong way.
TEST_F(FlexibleBRepTest, NamesFacesWhoseResultsAreRejected) {
  VyrBody* const solid = Keep(MakeTestBox(*factory_));
  VyrFace* const lid = CellAt<VyrFace>(solid, {5, 10, 30});
  VyrSurface* const below = Keep(MakePlane({0, 0, -5}, {1, 0, 0}, {0, 1, 0}));
  VyrSurface* const above = Keep(MakePlane({0, 0, 35}, {1, 0, 0}, {0, 1, 0}));
  const short inwards = 1;
  // Each case has its own reason in the text of the error: a lid below the bottom turns the solid
  // inside out, and the wrong orientation contradicts the side on which the material lies.
  const struct {
    VyrSurface* surface;
    const short* orientation;
    const char* reason;
  } cases[] = {{below, nullptr, "turn over"}, {above, &inwards, "the other orientation"}};
  for (const auto& [surface, orientation, reason] : cases) {
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
    flexible->SetNewSurface(lid, surface, nullptr, orientation);
    flexible->SetCheckResultMode(2);
    try {
      flexible->Run();
      ADD_FAILURE();
    } catch (const VyrTopOpIntError& error) {
      EXPECT_NE(std::string(error.what()).find(reason), std::string::npos) << error.what();
    }
    VyrListPtrVyrCell cells;
    flexible->GetUncomputedCells(cells);
    // Although the geometry could be computed, the lid must be named, so that the caller knows
    // which face to look at.
    EXPECT_TRUE(cells.Locate(lid));
  }

  // The surface is still there. A caller who asks for it gets the rejected body instead of an error.
  data_.SetJournal(journal_.get());
  const std::unique_ptr<VyrTopFlexibleBRep> keeping = MakeOperator(solid);
  keeping->SetNewSurface(lid, below);
  keeping->SetCheckResultMode(2);
  keeping->SetAccessCheckedResult();
  // The ordinary result stays empty even when the rejected body may be asked for, so a caller who
  // ignores the check gets nothing.
  EXPECT_FALSE(Run(*keeping));
  VyrKroJournalList* journal = nullptr;
  VyrBody* const rejected = Keep(keeping->GetCheckedResult(journal));
  // The journal is handed out as a plain pointer, and the test takes over its reference here, so
  // that it is released at the end.
  const auto held = VyrRef<VyrKroJournalList>::Adopt(journal);
  // The lid at -5 lies under the bottom at 0, which gives 10 * 20 * -5.
  EXPECT_NEAR(MeasureVolume(rejected), -1000, 1e-3);
  VyrListPtrVyrGeometry lasts;
  held->FindLasts(lid, lasts);
  ASSERT_EQ(lasts.Size(), 1);
  EXPECT_TRUE(static_cast<VyrFace*>(lasts[1])->IsIn(rejected));
}

// A gap creation tolerance of 0 asks for nothing, and leaves that check on.
TEST_F(FlexibleBRepTest, RefusesToTurnASolidOver) {
  VyrBody* const solid = Keep(MakeTestBox(*factory_));
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
  flexible->SetNewSurface(CellAt<VyrFace>(solid, {5, 10, 30}), Keep(MakePlane({0, 0, -5}, {1, 0, 0}, {0, 1, 0})));
  // No check mode is set here, so the refusal comes from what the operator does by default.
  flexible->SetGapCreationTolerance(0);
  EXPECT_THROW(flexible->Run(), VyrTopOpIntError);
}

// Also when the operator has gone with a copy of the body, or with a result that nobody has taken.
TEST_F(FlexibleBRepTest, LeavesTheCallerHisSurfaces) {
  VyrBody* const solid = Keep(MakeTestBox(*factory_));
  VyrFace* const lid = CellAt<VyrFace>(solid, {5, 10, 30});
  VyrSurface* const upright = Keep(MakePlane({3, 0, 0}, {0, 1, 0}, {0, 0, 1}));
  VyrSurface* const below = Keep(MakePlane({0, 0, -5}, {1, 0, 0}, {0, 1, 0}));
  // Tags are remembered because a pointer to a surface that had been deleted could not be looked
  // at. The container is asked by tag at the end.
  const unsigned int tags[] = {upright->GetTag(), below->GetTag()};
  std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
  flexible->ReplaceSurface(lid->GetSurface(), upright);
  flexible->SetTargetPoint(CellAt<VyrVertex>(solid, {0, 0, 30}), {3, 0, 30});
  flexible->SetErrorDiagnosisLevel(1);
  // This operator fails in the middle of its work and is replaced by the next one, which destroys
  // it together with what it had made.
  EXPECT_THROW(flexible->Run(), VyrTopOpIntError);
  flexible = MakeOperator(solid);
  flexible->SetNewSurface(lid, below);
  flexible->SetCheckResultMode(2);
  flexible->SetAccessCheckedResult();
  EXPECT_FALSE(Run(*flexible));
  // The checked result was never fetched, so the operator has to clean it up itself without taking
  // the given surface along.
  flexible.reset();
  for (const unsigned int tag : tags) EXPECT_TRUE(factory_->FindObjectFromTag(tag));
}

TEST_F(FlexibleBRepTest, RefusesInputsThatDoNotFit) {
  VyrBody* const solid = Keep(MakeTestBox(*factory_));
  VyrSurface* const plane = Keep(MakePlane({0, 0, 32}, {1, 0, 0}, {0, 1, 0}));
  VyrFace* const lid = CellAt<VyrFace>(solid, {5, 10, 30});
  VyrVertex* const corner = CellAt<VyrVertex>(solid, {0, 0, 30});
  const std::function<void(VyrTopFlexibleBRep&)> inputs[] = {
      [&](auto& flexible) {
        // Only a target for a vertex: no surface is given that would carry it there.
        flexible.SetTargetPoint(corner, {0, 0, 32});
      },
      [&](auto& flexible) { flexible.SetNewSurface(lid, plane), flexible.SetCheckResultMode(4); },
      [&](auto& flexible) {
        flexible.SetNewSurface(lid, plane);
        // The curve of the old rim at z = 30 does not lie on the new plane at z = 32.
        flexible.SetResCurve(CellsOf<VyrEdge>(lid)[1], CellsOf<VyrEdge>(lid)[1]->GetCurve(), nullptr, nullptr);
      },
      [&](auto& flexible) { flexible.SetNewSurface(lid, plane), flexible.SetNewSurface(lid, plane); },
      [&](auto& flexible) { flexible.SetNewSurface(lid, plane), flexible.SetAccessCheckedResult(); },
      [&](auto& flexible) { flexible.SetNewSurface(lid, plane), flexible.GetImplementation()->SetReplaceFrontier(); },
      [&](auto& flexible) {
        // One surface is to be replaced by two different ones.
        flexible.ReplaceSurface(lid->GetSurface(), plane);
        flexible.ReplaceSurface(lid->GetSurface(), CellAt<VyrFace>(solid, {5, 10, 0})->GetSurface());
      }};
  for (const auto& give : inputs) {
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(solid);
    try {
      give(*flexible);
      // An input may be refused when it is given or only by the run, so both stand in the same
      // block.
      flexible->Run();
      ADD_FAILURE() << "input " << &give - inputs;
    } catch (const VyrTopOpIntError& error) {
      EXPECT_STREQ(error.GetMsgId(), "TopOpIntInvalidInput");
      // The message must carry a reason as its parameter, not just the general text for invalid
      // input.
      EXPECT_TRUE(error.GetNLSParameter(1)) << "no reason for input " << &give - inputs;
    }
  }
}

// A replayed operator has every input at its place again, and goes on as the recorded one did.
TEST_F(FlexibleBRepTest, IsReplayedFromItsRecord) {
  VyrBody* const solid = Keep(MakeTestBox(*factory_));
  VyrFace* const lid = CellAt<VyrFace>(solid, {5, 10, 30});
  const auto replay = [&](VyrTopFlexibleBRep& flexible) {
    // The run may fail, for the record is made in any case and is what counts here. The loaded
    // operator is then compared with the recorded one.
    return ReloadFromRecord(factory_, [&] {
      try {
        Run(flexible);
      } catch (const VyrError&) {
      }
    });
  };
  const auto getInputs = [](VyrKroOperator& flexible) {
    std::ostringstream text;
    VyrKroOutput out(text);
    flexible.Dump(out);
    // Cuts off the head of the dump and keeps the inputs. If the marker were missing, substr would
    // throw and the test would fail rather than compare empty texts.
    return text.str().substr(text.str().find("- Part"));
  };

  const std::unique_ptr<VyrTopFlexibleBRep> raised = MakeOperator(solid);
  raised->SetNewSurface(lid, MakePlane({0, 0, 32}, {1, 0, 0}, {0, 1, 0}), nullptr, &kOutwards);
  // The target agrees with the new plane: the corner goes from z = 30 to 32.
  raised->SetTargetPoint(CellAt<VyrVertex>(solid, {0, 0, 30}), {0, 0, 32});
  raised->SetCheckResultMode(1);
  EXPECT_NE(getInputs(*raised).find("- Old Faces : " + std::to_string(lid->GetTag()) + "(-)  \n"), std::string::npos);
  const auto again = replay(*raised);
  ASSERT_TRUE(again);
  // The cast to a reference throws if the record gave back an operator of another class.
  VyrBody* const result = Run(dynamic_cast<VyrTopFlexibleBRep&>(*again));
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureVolume(result), 6400, 1e-3);

  // Of all kinds, whether or not they go together.
  const std::unique_ptr<VyrTopFlexibleBRep> full = MakeOperator(solid);
  VyrTopFlexibleBRepImp& inner = *full->GetImplementation();
  const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(solid);
  const VyrListPtrVyrVertex vertices = CellsOf<VyrVertex>(solid);
  const VyrListPtrVyrFace faces = CellsOf<VyrFace>(solid);
  const VyrSurLimits domain = lid->GetSurface()->GetLimits();
  const VyrCrvLimits limits = edges[2]->GetLimits();
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  edges[1]->GetEndPoints(start, end);
  full->SetNewSurface(lid, lid->GetSurface(), &domain, &kOutwards);
  full->ReplaceSurface(faces[1]->GetSurface(), faces[2]->GetSurface());
  // The curve is given here with its end points and in the next call with limits and a sense, so
  // both forms go through the record.
  full->SetResCurve(edges[1], edges[1]->GetCurve(), start, end);
  full->SetResCurve(edges[2], edges[2]->GetCurve(), &limits, -1);
  full->SetCanonicalTangentEdge(edges[3]);
  full->SetIsoParametricCurve(edges[4]);
  full->SetEdgeMoveOnly(edges[5]);
  full->SetLaydownEdge(edges[2], edges[2]->GetCurve(), limits);
  full->SetTargetPoint(vertices[1], {1, 2, 3});
  inner.SetTransfoPoint(vertices[2], {4, 5, 6});
  const VyrMathTransformation up(VyrMath3x3Matrix(), {0, 0, 1});
  inner.SetBorderPoint(vertices[3], {7, 8, 9}, 1, &up);
  inner.SetWorkingBody(Keep(factory_->CreateBody()));
  full->SetGapCreationTolerance(0.002);
  full->LaydownAllSmoothBorderEdges(true);
  full->SetSimplifFaceMode(true);
  full->SetErrorDiagnosisLevel(1);
  inner.SetReplaceFrontier();
  const auto same = replay(*full);
  ASSERT_TRUE(same);
  // Tags stand for the cells in the dump, so equal texts mean that the loaded operator refers to
  // the same objects, and that no kind of input was lost or exchanged.
  EXPECT_EQ(getInputs(*same), getInputs(*full));
}

}  // namespace
