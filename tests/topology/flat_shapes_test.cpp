/*
 * Checks bodies made from points and triangles, whose cells wait with their curves, surfaces and
 * points until somebody asks for them. ExpectWholeShapes does the asking as well as the checking,
 * so the place where a test calls it decides when the shapes come into being. Around that call the
 * tests freeze, copy, remove or edit the body, and then look at whether the shapes fit the
 * vertices, are shared between copies and leave tags and factory as they were.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrKroContainer.h"
#include "VyrKroRunScope.h"
#include "VyrLoop.h"
#include "VyrMathBox.h"
#include "VyrObjectRegistry.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrRef.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrVertex.h"

namespace {
// A pyramid over a square of two triangles.
VyrBody* MakePyramid(VyrGeoFactory& factory) {
  // The first two triangles form the base in the plane z = 0, the other four meet at the last
  // point. Tests pick faces by this order counted from 1, so cell 3 has the points 0, 1, 4 and
  // cell 5 the points 2, 3, 4.
  return factory.CreatePolyBody({{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}, {1, 1.1, 1.7}},
                                {{0, 2, 1}, {0, 3, 2}, {0, 1, 4}, {1, 2, 4}, {2, 3, 4}, {3, 0, 4}});
}

VyrBody* MakeFullCopy(VyrBody* body) {
  // The copy is made in the factory of the original, so closing that factory ends both.
  VyrBody* const copy = body->GetFactory()->CreateBody();
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(body, nullptr));
  duplicator->SetFullDuplication(1);
  duplicator->Run();
  return copy;
}

// Each edge runs from vertex to vertex, and on both its faces.
void ExpectWholeShapes(const VyrBody& body) {
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(&body)) {
    VyrCrvParam start, end;
    edge->GetEndParams(start, end);
    EXPECT_LT(edge->GetCurve()->EvalPoint(start).DistanceTo(edge->GetStartVertex()->GetMathPoint()), 1e-12);
    EXPECT_LT(edge->GetCurve()->EvalPoint(end).DistanceTo(edge->GetEndVertex()->GetMathPoint()), 1e-12);
    EXPECT_TRUE(edge->Check());
  }
  for (const VyrFace* const face : VyrCellsOf<VyrFace>(&body)) {
    for (const VyrUse& use : face->GetDomain(1)->GetUses()) {
      const VyrPCurve* const pcurve = static_cast<const VyrEdge*>(use.held)->GetPCurve(face);
      // A failure here leaves only this helper; the calling test goes on.
      ASSERT_TRUE(pcurve);
      // Comparing the pointers asks for the very surface object of the face, not just for an equal
      // one.
      EXPECT_EQ(pcurve->GetSurface(), face->GetSurface());
    }
  }
}
}  // namespace

using FlatShapes = FactoryTest;

TEST_F(FlatShapes, ComeWhenTheyAreAskedForAsIfMadeWithTheBody) {
  VyrBody* const body = Keep(MakePyramid(*factory_));
  body->Freeze();
  // Tag and change are noted before the first shape is asked for, and the end of the test expects
  // both unmoved: making shapes late must not look like an edit of the frozen body.
  const unsigned int last = factory_->GetRegistry().GetLastTag();
  const unsigned long change = VyrGeometry::GetLastChange();
  std::vector<VyrMathPoint> places;
  for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(body)) places.push_back(vertex->GetMathPoint());

  const VyrKroRunScope run;
  ExpectWholeShapes(*body);
  std::size_t i = 0;
  for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(body)) {
    EXPECT_EQ(vertex->GetPoint()->GetMathPoint(), places[i++]);
    EXPECT_EQ(vertex->GetPoint()->GetNbPoints(), vertex->GetNbBoundedCells(body));
  }
  VyrListPtrVyrCell faces;
  body->GetAllCells(faces, 2);
  // Both base triangles lie in z = 0 and have to share a single plane object.
  EXPECT_EQ(faces[1]->GetGeometry(), faces[2]->GetGeometry());
  EXPECT_EQ(factory_->GetRegistry().GetLastTag(), last);
  EXPECT_EQ(VyrGeometry::GetLastChange(), change);
}

TEST_F(FlatShapes, OfRemovedCellsCanStillBeRead) {
  for (const auto& [isClosed, isCopy] : {std::pair(false, false), {true, false}, {false, true}, {true, true}}) {
    VyrGeoFactory* const factory = VyrCreateKroContainer();
    VyrBody* const original = MakePyramid(*factory);
    VyrBody* const body = isCopy ? MakeFullCopy(original) : original;
    // This reference keeps the body readable after its removal and, in half of the cases, after
    // its factory is closed.
    const VyrRef<VyrBody> held(body);
    const VyrFace* const face = static_cast<VyrFace*>(body->GetDomain(1)->GetCell(3));
    factory->Remove(original);
    // Without a copy both names mean the same body, so this removes it a second time.
    factory->Remove(body);
    if (isClosed) VyrCloseKroContainer(factory);
    // Each pass opens a run and ends it at once, so the shapes are read only after several runs
    // have gone by since the removal.
    for (int i = 0; i < 3; ++i) VyrKroRunScope run;
    for (const VyrUse& use : face->GetDomain(1)->GetUses()) {
      const auto& edge = static_cast<const VyrEdge&>(*use.held);
      EXPECT_LT(edge.GetCurve()->EvalPoint(edge.GetLimits().GetLow()).DistanceTo(edge.GetStartVertex()->GetMathPoint()),
                1e-12);
      EXPECT_TRUE(edge.GetCurve()->GetPCurve(face->GetSurface()));
    }
    // A closed factory can be neither searched nor closed again.
    if (isClosed) continue;
    // The search from the start finds nothing: shapes made for removed cells have not entered the
    // factory.
    EXPECT_FALSE(factory->Next(nullptr));
    VyrCloseKroContainer(factory);
  }
}

TEST_F(FlatShapes, OfSharedCellsOutliveTheBody) {
  VyrBody* const body = MakePyramid(*factory_);
  VyrBody* const other = Keep(factory_->CreateBody());
  VyrShell* const shell = other->CreateShell();
  other->AddDomain(shell);
  // The face now belongs to both bodies, and nobody has asked for its shapes when the first body
  // goes.
  shell->AddCell(body->GetDomain(1)->GetCell(4));
  factory_->Remove(body);
  ExpectWholeShapes(*other);
}

TEST_F(FlatShapes, AreSharedByCopiesWhoeverAsksFirst) {
  // The first to ask is in turn the original, its copy and the copy of that copy; whoever it is,
  // all three must end up with the same geometry objects.
  for (const int first : {0, 1, 2}) {
    VyrBody* const body = Keep(MakePyramid(*factory_));
    body->Freeze();
    VyrBody* const copy = Keep(MakeFullCopy(body));
    VyrBody* const bodies[] = {body, copy, Keep(MakeFullCopy(copy))};
    // Read after the copies are made, so that their own tags do not count.
    const unsigned int last = factory_->GetRegistry().GetLastTag();
    ExpectWholeShapes(*bodies[first]);
    for (const VyrBody* const other : bodies) {
      ExpectWholeShapes(*other);
      VyrListPtrVyrCell cells, same;
      body->GetAllCells(cells);
      other->GetAllCells(same);
      for (int i = 1; i <= cells.Size(); ++i) EXPECT_EQ(same[i]->GetGeometry(), cells[i]->GetGeometry());
    }
    EXPECT_EQ(factory_->GetRegistry().GetLastTag(), last);
  }
}

TEST_F(FlatShapes, OfACopyOutliveTheOriginal) {
  VyrBody* const body = MakePyramid(*factory_);
  // The result is dropped on purpose: the call gives one face its surface, so the copy is taken
  // from a body with some shapes made and others still waiting.
  static_cast<VyrFace*>(body->GetDomain(1)->GetCell(3))->GetSurface();
  VyrBody* const copy = Keep(MakeFullCopy(body));
  factory_->Remove(body);
  for (int i = 0; i < 3; ++i) VyrKroRunScope run;
  ExpectWholeShapes(*copy);
}

// What a removed copy still gets is no part of the model, whoever of the others has asked before.
TEST_F(FlatShapes, OfARemovedCopyLeaveNothingBehind) {
  for (const bool isAskedBefore : {false, true}) {
    VyrBody* const body = MakePyramid(*factory_);
    const VyrRef<VyrBody> removed(MakeFullCopy(body));
    VyrBody* const other = MakeFullCopy(body);
    if (isAskedBefore) ExpectWholeShapes(*body);
    factory_->Remove(removed.get());
    for (int i = 0; i < 3; ++i) VyrKroRunScope run;
    ExpectWholeShapes(*other);
    // The removed copy asks last here, when the remaining bodies have already had their turn.
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(removed.get())) EXPECT_TRUE(edge->GetCurve());
    factory_->Remove(body);
    factory_->Remove(other);
  }
}

TEST_F(FlatShapes, AreNotNeededForABox) {
  VyrBody* const body = Keep(MakePyramid(*factory_));
  VyrMathBox box;
  ASSERT_TRUE(body->GetBoundingBox(box));
  VyrListPtrVyrCell cells;
  body->GetAllCells(cells);
  // The box was computed from the body above, and still no cell has been given a shape, so the
  // corners alone must have been enough.
  for (const VyrCell* const cell : cells) EXPECT_TRUE(cell->AwaitsShape());
  VyrMathPoint low, high;
  box.GetExtremities(low, high);
  // Distances are not negative, so a small sum means that both corners fit. The top is at 1.7, the
  // height of the last point.
  EXPECT_LT(low.DistanceTo({0, 0, 0}) + high.DistanceTo({3, 3, 1.7}), 1e-12);
}

TEST_F(FlatShapes, LooseBoxesFollowABorderThatWasEdited) {
  VyrBody* const body = Keep(MakePyramid(*factory_));
  const auto getFace = [&](int i) { return static_cast<const VyrFace*>(body->GetDomain(1)->GetCell(i)); };
  VyrLoop* const border = getFace(3)->GetDomain(1);
  // Face 3 gives up its own border and takes the edges of face 5. Its points then reach from 1.1
  // to 3 in y, where the old ones went from 0 to 1.1, so a box kept from before the edit would
  // show.
  border->RemoveAllCells();
  for (const VyrUse& use : getFace(5)->GetDomain(1)->GetUses()) {
    border->AddCell(static_cast<VyrCell*>(use.held), use.sense);
  }
  VyrMathPoint ends[2][2];
  // A loose box may be larger than its face, so the two boxes are compared with each other and not
  // with fixed numbers.
  for (const int i : {0, 1}) ASSERT_TRUE(getFace(i == 0 ? 3 : 5)->GetLooseBox().GetExtremities(ends[i][0], ends[i][1]));
  EXPECT_EQ(ends[0][0], ends[1][0]);
  EXPECT_EQ(ends[0][1], ends[1][1]);
}

TEST_F(FlatShapes, LooseBoxesFollowAFurtherBorder) {
  VyrBody* const body = Keep(factory_->CreatePolyBody(
      {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {10, 0, 0}, {13, 0, 0}, {13, 3, 0}}, {{0, 1, 2}, {3, 4, 5}}));
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(body);
  VyrLoop* const border = body->CreateLoop();
  for (const VyrUse& use : faces[2]->GetDomain(1)->GetUses()) {
    border->AddCell(static_cast<VyrCell*>(use.held), use.sense);
  }
  // The first triangle ends at x = 3 and the added border begins at x = 10, so the box has to grow
  // to take it in.
  faces[1]->AddDomain(border, 1);
  EXPECT_TRUE(faces[1]->GetLooseBox().IsContaining(faces[2]->GetLooseBox(), 1e-9));
}

TEST_F(FlatShapes, EdgesTakeALinkInTheirPlace) {
  VyrBody* const body = Keep(MakePyramid(*factory_));
  auto* const face = static_cast<VyrFace*>(body->GetDomain(1)->GetCell(4));
  VyrListPtrVyrCell before, after;
  face->GetAllCells(before);
  for (VyrCell* const cell : before) {
    if (cell->GetDimension() != 1) continue;
    auto* const edge = static_cast<VyrEdge*>(cell);
    const short side = edge->GetSideInFace(face);
    // The edge is handed the same curve it already answers with, but now the use in the border
    // must hold it as a link. Side, order of the cells and number of bounded faces have to stay as
    // they were.
    edge->SetPCurve(face, edge->GetPCurve(face), side);
    EXPECT_EQ(face->GetDomain(1)->GetUsesOf(edge)[0]->GetLink(), edge->GetPCurve(face));
    EXPECT_EQ(edge->GetSideInFace(face), side);
    EXPECT_EQ(edge->GetNbBoundedCells(body), 2);
  }
  face->GetAllCells(after);
  EXPECT_EQ(after, before);
  ExpectWholeShapes(*body);
}
