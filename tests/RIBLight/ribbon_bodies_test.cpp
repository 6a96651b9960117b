// Edits, checks and questions on the bodies in which ribbons are built.
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "CommonSurface.h"
#include "PatchBody.h"
#include "RibTopology.h"
#include "RibValidity.h"
#include "TestBodies.h"
#include "TopologicalBasic.h"
#include "VyrBlendData.h"
#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrFilletSurface.h"
#include "VyrKroDiagnosis.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrTopologicalOperator.h"

using RibbonBodies = CellsTest;

// Small bodies are built, handed to one topology helper at a time and judged by cell counts,
// signed positions, shared pointers or thrown errors. CellAt picks a face or edge by a point,
// while lists from CellsOf are indexed from 1. Tests share nothing but what the fixture gives, yet
// the steps within one depend on each other, since later checks use the body as earlier calls left
// it.
TEST_F(RibbonBodies, TakeAFaceBackTheWayItStood) {
  VyrBody* const body = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  VyrShell* const shell = ShellOf(body);
  for (const short turned : {1, -1}) {
    short before = 0, after = 0;
    VyrFace* const face = static_cast<VyrFace*>(shell->GetCell(1, &before));
    shell->RemoveCell(face);
    // Only the faces still in the shell are turned, as this one has been taken out. Its neighbours
    // then call for the opposite sign, so a position of 1 before must become -1 after.
    if (turned == -1) shell->Reverse();
    EXPECT_TRUE(AddFaceIntoShellWithCorrectOri(face, shell, body));
    shell->GetPosition(face, &after);
    EXPECT_EQ(after, turned * before);
    short found = 0;
    EXPECT_EQ(GetGoodOrientation(face, body, shell, 1, found), after);
    EXPECT_EQ(found, after);
  }
  VyrBody* const other = Keep(MakeSheet(*factory_, {0, 0, 30}, {5, 0, 0}, {0, 5, 0}));
  // The sheet at height 30 shares no edge with the box, so no neighbour tells how it should lie.
  EXPECT_FALSE(AddFaceIntoShellWithCorrectOri(CellsOf<VyrFace>(other)[1], shell, body));
  short found = 0;
  EXPECT_EQ(GetGoodOrientation(CellsOf<VyrFace>(other)[1], body, shell, -1, found), 1);
  EXPECT_EQ(found, -1);
  EXPECT_THROW(GetGoodOrientation(shell->GetCell(1), body, shell, 0, found), QuillonInternalError);
}

TEST_F(RibbonBodies, LoseShellsAndFacesWithTheirEdges) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrShell* const shell = ShellOf(bend);
  VyrListPtrVyrEdge edges;
  GetShellEdges(shell, edges);
  // Four faces in a row have 5 edges across and 2 * 4 along their sides, 13 in all.
  EXPECT_EQ(edges.Size(), 13);
  VyrFace* const roof = CellAt<VyrFace>(bend, {10, 4, 15});
  VyrListPtrVyrEdge kept{CellAt<VyrEdge>(bend, {15, 4, 15})};
  // The face leaves the shell before it is cleaned up. Its two side edges and its free end go with
  // it, which turns 13 edges into 10.
  shell->RemoveCell(roof);
  CleanAndRemove(bend, level_, roof, &kept, nullptr, nullptr, false, false, nullptr);
  GetShellEdges(shell, edges);
  EXPECT_TRUE(roof->IsDeleted());
  EXPECT_EQ(edges.Size(), 10) << "the wall keeps the edge that it shared";

  VyrListPtrVyrDomain domains;
  shell->RemoveCell(Keep(CellAt<VyrFace>(bend, {14, 4, 1})));
  // With the rounded face gone, floor and wall no longer touch and become two domains; the old
  // shell is left empty.
  BuildDomains(bend, level_, shell, domains);
  EXPECT_EQ(domains.Size(), 2);
  EXPECT_EQ(shell->GetNbCells(), 0);
  CleanAndRemove(bend, shell);
  EXPECT_TRUE(shell->IsDeleted());
}

TEST_F(RibbonBodies, GetNewEdgesAndVertices) {
  VyrBody* const body = Keep(factory_->CreateBody());
  VyrCircle* const circle = factory_->CreateCircle(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}), 5, 0, VyrPI);
  const VyrCrvLimits limits = circle->GetLimits();
  VyrEdge* const edge = Keep(CreateEdgeFromGeometry(body, circle, limits.GetLow(), limits.GetHigh()));
  EXPECT_NEAR(edge->GetLength(), 5 * VyrPI, 1e-6);
  EXPECT_NEAR(edge->GetStartVertex()->GetMathPoint().GetX(), 5, 1e-6);
  // The half circle is 5 * pi, about 15.7, long and its ends are 10 apart. A minimum of 9 is met
  // by the chord already, 15 only by the arc, and 16 by neither.
  EXPECT_EQ(CheckCurveLength(level_, circle, limits.GetLow(), limits.GetHigh(), 9), 1);
  EXPECT_EQ(CheckCurveLength(level_, circle, limits.GetLow(), limits.GetHigh(), 15), 1);
  EXPECT_EQ(CheckCurveLength(level_, circle, limits.GetLow(), limits.GetHigh(), 16), -1);

  VyrEdge* copy = nullptr;
  VyrVertex *start = nullptr, *end = nullptr;
  CreateTrackAndVertices(body, edge, edge->GetStartVertex(), edge->GetEndVertex(), copy, start, end);
  Keep(copy);
  EXPECT_EQ(copy->GetCurve(), edge->GetCurve());
  EXPECT_EQ(copy->GetStartVertex(), start);
  EXPECT_NEAR(end->GetMathPoint().GetX(), -5, 1e-6);

  VyrListPtrVyrVertex vertices{start, end};
  EXPECT_EQ(Keep(CreateBodyFromVertices(factory_, vertices))->GetNbDomains(), 2);
}

TEST_F(RibbonBodies, KeepTheVerticesNearestToAnEnd) {
  const double resolution = factory_->GetResolution();
  VyrBody* const body = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  VyrEdge* const edge = CellsOf<VyrEdge>(body)[1];
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  VyrListPtrVyrVertex candidates;
  // These are fractions of an edge of length 10, so the second and third places lie only a quarter
  // of the resolution apart.
  for (const double place : {0.5, 0.2, 0.2 + resolution / 40, 0.7}) {
    VyrCrvParam at;
    at.SetParam(place, start, end);
    candidates.Append(Keep(TopologicalBasic::CreateVertexOnEdge(body, edge, at)));
  }
  int indices[4], count = 0;
  VyrVertex* kept[4];
  // Seen from the start of the edge, both candidates at 0.2 are equally near, so both are kept.
  // The array kept counts from 0, but the indices written are positions in the list, which count
  // from 1.
  KeepOnlyBestVertexOnEdge(body, level_, nullptr, edge, candidates, -1, kept, 0, 0, indices, &count, false);
  EXPECT_EQ(count, 2);
  EXPECT_EQ(kept[0], candidates[2]);
  EXPECT_EQ(indices[1], 3);
  // From the other end 0.7 would be nearest, but only positions 1 to 3 take part, so 0.5 wins.
  KeepOnlyBestVertexOnEdge(body, level_, nullptr, edge, candidates, 1, kept, 1, 3, nullptr, nullptr, false);
  EXPECT_EQ(kept[0], candidates[1]);

  VyrTopologicalOperator op(factory_, &data_, body);
  // The vertices are (0.5 - 0.2) * 10 = 3 apart. The refusal is tested first because a merge would
  // change the body.
  EXPECT_FALSE(MergeVerticesIfYouCan(&op, candidates[1], candidates[2], 1, 0));
  EXPECT_TRUE(MergeVerticesIfYouCan(&op, candidates[1], candidates[2], 3, 0));
}

TEST_F(RibbonBodies, ShowWhereTheirBordersCross) {
  const auto makeSheet = [&](const std::vector<VyrSurParam>& corners) {
    PatchBody patches(*factory_);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}));
    patches.AddFace(plane, {patches.MakePolygon(plane, corners)});
    return Keep(patches.MakeShell());
  };
  VyrBody* const sound = makeSheet({{0, 0}, {10, 0}, {10, 10}, {0, 10}});
  std::unique_ptr<VyrTopOpInError> error;
  EXPECT_TRUE(CheckShellValidity(level_, sound, ShellOf(sound), 0, &error));
  EXPECT_EQ(error, nullptr);

  // One of its edges makes a loop.
  PatchBody patches(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  PatchBody::Loop sides = patches.MakePolygon(plane, {{0, 0}, {10, 0}, {10, 10}, {0, 10}});
  factory_->Remove(sides[2].curve);
  // The two middle control points have changed sides, so this cubic runs left, back right and left
  // again, and crosses itself near (5, 12.8).
  sides[2].curve = factory_->CreatePNurbsCurve(plane, 3, {0, 1}, {4, 4},
                                               {{10, 10, plane}, {-15, 22, plane}, {25, 22, plane}, {0, 10, plane}});
  patches.AddFace(plane, {sides});
  VyrBody* const looped = Keep(patches.MakeShell());
  EXPECT_FALSE(CheckShellValidity(level_, looped, ShellOf(looped), 1, nullptr));

  // The corner at (5, -5) pulls two sides down through the bottom one, which they cross at x =
  // 6.67 and x = 3.33. These three edges are the faulty ones below, and the two upright sides are
  // the others.
  VyrBody* const notched = makeSheet({{0, 0}, {10, 0}, {10, 10}, {5, -5}, {0, 10}});
  EXPECT_FALSE(CheckFaceValidity(level_, notched, CellsOf<VyrFace>(notched)[1], 1, &error));
  ASSERT_NE(error, nullptr);
  VyrListPtr<VyrKroDiagnosis> diagnoses;
  error->GetDiagnosisList(diagnoses, 1);
  VyrListPtrVyrBody faulty, others;
  diagnoses[1]->GetLocation(faulty, others);
  EXPECT_EQ(Keep(faulty[1])->GetNbCells(1), 3);
  EXPECT_EQ(Keep(others[1])->GetNbCells(1), 2);
}

// The floor of the bend goes on smoothly as a quarter cylinder; the roof meets the wall at a right angle.
TEST_F(RibbonBodies, RollOnACommonSurface) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrSurface* const floor = CellAt<VyrFace>(bend, {5, 4, 0})->GetSurface();
  VyrSurface* const wall = CellAt<VyrFace>(bend, {15, 4, 10})->GetSurface();
  VyrSurface* const aside = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 50}, {1, 0, 0}, {0, 1, 0})));
  VyrSurface* const far = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 60}, {1, 0, 0}, {0, 1, 0})));
  const auto makeRibbon = [&](VyrGeometry* first, VyrGeometry* second) {
    VyrBlendData data;
    data.supports[0] = first, data.supports[1] = second;
    VyrSurface* const shape = factory_->CreateCylinder(VyrMathAxis(), 5, 0, 1, 0, 8);
    return CellsOf<VyrFace>(Keep(MakeSurfaceBody(*factory_, factory_->CreateFilletSurface(shape, data))))[1];
  };
  VyrFace* const onFloor = makeRibbon(floor, aside);
  // This ribbon rests on another one that itself rests on the floor. When its partner touches the
  // floor, the common surface is the ribbon in between, not the floor.
  VyrFace* const onRibbon = makeRibbon(onFloor->GetSurface(), far);
  VyrEdge* const corner = CellAt<VyrEdge>(bend, {15, 4, 15});
  const struct {
    const char* name;
    VyrFace *first, *second;
    VyrSurface* common;
  } cases[] = {
      {"one support", onFloor, makeRibbon(far, floor), floor},
      {"both supports", onFloor, makeRibbon(aside, floor), nullptr},
      {"none", onFloor, makeRibbon(far, wall), nullptr},
      {"a ribbon on a ribbon", onRibbon, makeRibbon(floor, wall), onFloor->GetSurface()},
      {"a smooth neighbour of a plain face", CellAt<VyrFace>(bend, {14, 4, 1}), onFloor, floor},
      {"a sharp neighbour of a plain face", CellAt<VyrFace>(bend, {10, 4, 15}), makeRibbon(wall, aside), nullptr},
  };
  for (const auto& pair : cases) {
    SCOPED_TRACE(pair.name);
    VyrFace* there[] = {pair.first, pair.second};
    // Both orders are asked, as the answer must not depend on which face comes first. Sharing both
    // supports gives null just like sharing none.
    VyrFace* back[] = {pair.second, pair.first};
    EXPECT_EQ(GetCommonSurface(there, nullptr, bend, level_, false), pair.common);
    EXPECT_EQ(GetCommonSurface(back, nullptr, bend, level_, false), pair.common);
  }
  // The first support is the curve of the edge between wall and roof. The wall borders that edge
  // and is found; the floor does not, so the second question yields null.
  VyrFace* rolling[] = {makeRibbon(corner->GetCurve(), aside), CellAt<VyrFace>(bend, {15, 4, 10})};
  EXPECT_EQ(GetCommonSurfaceWithRollingSupport(rolling, level_), wall);
  rolling[1] = CellAt<VyrFace>(bend, {5, 4, 0});
  EXPECT_EQ(GetCommonSurfaceWithRollingSupport(rolling, level_), nullptr);
}
