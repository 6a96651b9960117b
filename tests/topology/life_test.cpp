// Bodies that share cells, are frozen, or are gone; and what they refuse.
#include <gtest/gtest.h>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrCartesianPoint.h"
#include "VyrCylinder.h"
#include "VyrDomainBorders.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFaceLocator.h"
#include "VyrKroContainer.h"
#include "VyrKroRunScope.h"
#include "VyrLoop.h"
#include "VyrLump.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSurface.h"

namespace {
const VyrMathAxis kAxis;
using Life = FactoryTest;

// The four numbers stand in the order in which CountCells fills them, so two results can be
// compared as a whole.
std::vector<int> Count(const VyrBody* body) {
  std::vector<int> counts(4);
  body->CountCells(counts[0], counts[1], counts[2], counts[3]);
  return counts;
}
}  // namespace

TEST_F(Life, ADomainInTwoBodiesOutlivesEitherOfThem) {
  // Both orders are tried: the first round removes the body that made the cylinder, the second the
  // one that only took its domain. What stays must not depend on which of them created the cells.
  for (const bool firstGoes : {true, false}) {
    VyrBody* const maker = MakeCylinder(*factory_, kAxis, 20, 50);
    VyrBody* const taker = factory_->CreateBody();
    taker->AddDomain(maker->GetDomain(1));
    VyrBody *const gone = firstGoes ? maker : taker, *const left = firstGoes ? taker : maker;
    const std::vector<int> before = Count(left);
    VyrFace* const face = VyrCellsOf<VyrFace>(left)[1];
    // While two bodies hold the face, a change made for one would show in the other, so it is
    // refused. Once the other body is gone, the same question has to be answered with yes.
    EXPECT_FALSE(face->CanBeChangedIn(left));
    factory_->Remove(gone);
    EXPECT_EQ(Count(left), before);
    // Radius 20 and height 50 give 20 * 20 * 50 * pi, which is 20000 pi.
    EXPECT_NEAR(MeasureVolume(left), 20000 * VyrPI, 1e-2);
    EXPECT_EQ(face->GetBody(), left);
    EXPECT_TRUE(face->CanBeChangedIn(left));
    factory_->Remove(left);
    // With the last holder gone nothing uses the cells any more, so the face has to go as well.
    // The sharing must not leave a count behind that keeps it alive.
    EXPECT_TRUE(face->IsDeleted());
  }
}

// As after a long history, of which every second result goes.
TEST_F(Life, ACellInManyBodiesKnowsEachOfThem) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 3, 4, 5));
  VyrFace *const face = VyrCellsOf<VyrFace>(box)[1], *const other = VyrCellsOf<VyrFace>(box)[2];
  VyrListPtrVyrBody bodies;
  // Every third body holds the face turned over: 3 gives -1, 4 and 5 give 1. An answer taken from
  // the wrong body therefore shows in the side that Owns reports.
  const auto getSense = [](int i) { return static_cast<short>(i % 3 ? 1 : -1); };
  // One face comes to stand in forty shells, each in a body of its own, besides the shell of the
  // box that made it.
  for (int i = 1; i <= 40; ++i) {
    VyrBody* const body = factory_->CreateBody();
    VyrShell* const shell = body->CreateShell();
    shell->AddCell(face, getSense(i));
    body->AddDomain(shell);
    bodies.Append(body);
  }
  // The first pass asks all forty bodies, the second only 1, 3, 5 up to 39, as those with even
  // numbers have been removed in between.
  for (const int step : {1, 2}) {
    for (int i = 1; i <= bodies.Size(); i += step) {
      short side = 0;
      EXPECT_EQ(face->IsIn(bodies[i]), true);
      EXPECT_EQ(bodies[i]->Owns(face, &side), 1);
      EXPECT_EQ(side, getSense(i));
      EXPECT_EQ(bodies[i]->GetDomain(1)->GetPosition(face), 1);
      EXPECT_FALSE(other->IsIn(bodies[i]));
    }
    // The test for step 1 lets this happen after the first pass only. The list still holds the
    // pointers to the removed bodies, so later loops have to step over them.
    for (int i = 2; step == 1 && i <= bodies.Size(); i += 2) factory_->Remove(bodies[i]);
  }
  // The other twenty go too, and the face must still know the box, the one body that is left to
  // it.
  for (int i = 1; i <= bodies.Size(); i += 2) factory_->Remove(bodies[i]);
  EXPECT_TRUE(face->IsIn(box));
}

TEST_F(Life, WhatIsRemovedWhileInUseGoesWholeWithItsLastUser) {
  VyrBody* const maker = MakeBox(*factory_, {0, 0, 0}, 3, 4, 5);
  VyrBody* const taker = factory_->CreateBody();
  VyrDomain* const domain = maker->GetDomain(1);
  taker->AddDomain(domain);
  factory_->Remove(maker);
  // The domain is removed by name although the taker still holds it. It has to stay until that
  // body goes, which the volume of 3 * 4 * 5 = 60 proves.
  factory_->Remove(domain);
  EXPECT_NEAR(MeasureVolume(taker), 60, 1e-6);
  factory_->Remove(taker, 0);
  // Asking for the object after null starts at the beginning, so null as the answer means that the
  // factory is empty: neither the domain nor one of its cells has stayed behind.
  EXPECT_EQ(factory_->Next(nullptr), nullptr);
}

// Operators read cells whose body has gone until the next run is over.
TEST_F(Life, ARemovedBodyIsReadThroughOneMoreRun) {
  VyrBody* const body = MakeBox(*factory_, {1, 2, 3}, 3, 4, 5);
  VyrEdge* const edge = VyrCellsOf<VyrEdge>(body)[1];
  const std::vector<int> counts = Count(body);
  // The shell is looked up when the lambda is made, while the body is still there, and kept by
  // value. Each address from emplace_back is used up within its own call, before the next one can
  // move the vector's memory.
  const auto readSides = [&, shell = ShellOf(body)] {
    std::vector<short> sides;
    for (const VyrFace* face : VyrCellsOf<VyrFace>(body)) {
      shell->Owns(face, &sides.emplace_back(0));
      face->GetDomain(1)->Owns(edge, &sides.emplace_back(0));
    }
    shell->Owns(edge, &sides.emplace_back(0));
    return sides;
  };
  // The sides are read once before the removal, so that the same walk through shell, faces and
  // loops can be compared with it afterwards.
  const std::vector<short> sides = readSides();
  factory_->Remove(body);
  // This is the one more run. The removal came before it, so the cells stay readable until this
  // scope closes, though they already count as deleted.
  const VyrKroRunScope run;
  // A new box is made while the old one is still being read. If its cells took over the memory of
  // the old ones, the counts, lengths and sides below would differ.
  VyrBody* const other = Keep(MakeBox(*factory_, {0, 0, 0}, 1, 1, 1));
  EXPECT_TRUE(body->IsDeleted() && edge->IsDeleted());
  EXPECT_EQ(edge->GetFactory(), nullptr);
  EXPECT_EQ(Count(body), counts);
  // Twelve edges, four of each length: 4 * (3 + 4 + 5) = 48. The area below is 2 * (12 + 15 + 20)
  // = 94.
  EXPECT_NEAR(MeasureLength(body), 48, 1e-6);
  EXPECT_NEAR(MeasureArea(body), 94, 1e-6);
  EXPECT_EQ(body->Owns(edge), 1);
  EXPECT_EQ(readSides(), sides);
  EXPECT_EQ(other->Owns(edge), 0);
  // A second removal of the body, and of an edge that went with it, must pass quietly.
  factory_->Remove(body);
  factory_->Remove(edge);
}

TEST_F(Life, AFrozenBodyKeepsItsCellsAndStillTakesDomains) {
  VyrBody* const body = Keep(MakeHoledSheet(*factory_, 100, 60, 10));
  VyrBody* const other = Keep(MakeSheet(*factory_, {0, 0, 0}, {9, 0, 0}, {0, 8, 0}));
  body->Freeze();
  VyrFace* const face = VyrCellsOf<VyrFace>(body)[1];
  VyrFace* const foreign = VyrCellsOf<VyrFace>(other)[1];
  VyrEdge* const edge = VyrCellsOf<VyrEdge>(body)[1];
  VyrVertex *const start = edge->GetStartVertex(), *const end = edge->GetEndVertex();
  VyrDomain *const shell = body->GetDomain(1), *const loop = face->GetDomain(1);
  // Each edit goes at a different level, from the shell through the loop and face to the edge.
  // They are only stored here and run one by one below, so each must find the body as it was.
  const std::pair<const char*, std::function<void()>> edits[] = {
      {"a face more", [&] { shell->AddCell(foreign); }},
      {"a face less", [&] { shell->RemoveCell(face); }},
      {"turned over", [&] { shell->Reverse(); }},
      {"a copy for its face", [&] { face->SmartDuplicate(body, shell); }},
      {"an open loop", [&] { loop->RemoveCell(1); }},
      {"a filled hole", [&] { face->RemoveDomain(face->GetDomain(2)); }},
      {"another vertex", [&] { edge->AddBoundingCell(end, 1); }},
      {"a free end", [&] { edge->RemoveBoundingCell(start); }},
      {"another curve", [&] { edge->SetCurve(VyrCellsOf<VyrEdge>(other)[1]->GetCurve(), 1); }},
  };
  const double area = MeasureArea(body);
  for (const auto& [what, edit] : edits) {
    EXPECT_THROW(edit(), VyrError) << what;
    // The area is compared after each refusal, so an edit that did half of its work before it
    // threw is found, and its name is printed.
    EXPECT_NEAR(MeasureArea(body), area, 1e-9) << what;
  }
  // This call reports its refusal by its return value and not by an exception, so it cannot stand
  // in the table above.
  EXPECT_FALSE(face->SetSurface(foreign->GetSurface(), 1));
  EXPECT_EQ(edge->GetStartVertex(), start);

  // Freezing holds the cells fast, not the list of domains: the sheet of 9 by 8 adds 72 to the
  // area, and taking it out again brings the old area back.
  body->AddDomain(other->GetDomain(1));
  EXPECT_NEAR(MeasureArea(body), area + 72, 1e-6);
  body->RemoveDomain(other->GetDomain(1));
  EXPECT_NEAR(MeasureArea(body), area, 1e-9);
  // A new edge may end at its vertices.
  VyrEdge* const track = Keep(other->CreateEdge(edge->GetCurve()));
  // Only the new edge is written to in the sense that matters here; the vertex keeps its place in
  // the frozen body and merely learns of one more edge that starts at it.
  track->AddBoundingCell(start, 1);
  EXPECT_EQ(start->GetSide(track), 1);
}

TEST_F(Life, LoopsFreezeClosedAndInOrder) {
  VyrBody* const body = Keep(MakeSheet(*factory_, {0, 0, 0}, {9, 0, 0}, {0, 8, 0}));
  VyrLoop* const loop = VyrCellsOf<VyrFace>(body)[1]->GetDomain(1);
  VyrCell *const first = loop->GetCell(1), *const second = loop->GetCell(2);
  // The link has to be fetched while the edge is still in the loop, because it is handed back when
  // the edge is put in again.
  VyrGeometry* const link = second->GetLink(VyrCellsOf<VyrFace>(body)[1]);
  loop->RemoveCell(second);
  body->Completed(0);  // between two edits
  // Three of four edges leave the loop open, so freezing throws. Neither the body nor the loop may
  // be left frozen by the attempt, or the repair that follows would be refused.
  EXPECT_THROW(body->Freeze(), VyrSubdInternalError);
  ASSERT_FALSE(body->IsFrozen() || loop->IsFrozen());
  // Position 0 names no place in the loop; it is the freezing that has to bring the edges into
  // order.
  loop->AddCell(second, 2, 0, link);
  body->Freeze();
  // Positions count from 1 and go round: if the first edge stands at 1 the second must be at 2,
  // and after 4 comes 1 again.
  EXPECT_EQ(loop->GetPosition(second), loop->GetPosition(first) % 4 + 1);
  EXPECT_NEAR(MeasureArea(body), 72, 1e-9);
}

TEST_F(Life, AFaceKnowsTheCellsThatTookThePlaceOfOthers) {
  VyrBody* const body = Keep(MakeSheet(*factory_, {0, 0, 0}, {9, 0, 0}, {0, 8, 0}));
  VyrFace* const face = VyrCellsOf<VyrFace>(body)[1];
  VyrLoop* const loop = face->GetDomain(1);
  // The face is searched once before the exchange. The same search at the end must give the new
  // edge and not an answer remembered from here.
  VyrEdge* const old = Keep(VyrLocateInFace(face, {4, 0}).edge);
  VyrEdge* const twin = body->CreateEdge(old->GetCurve());
  for (const short side : {1, -1}) {
    // The twin takes the same vertices, with their points on the old edge's curve, so it fits into
    // the gap exactly.
    VyrVertex* const vertex = side == 1 ? old->GetStartVertex() : old->GetEndVertex();
    twin->AddBoundingCell(vertex, side, vertex->GetLink(old));
  }
  // The twin goes in before the old edge leaves, since both the position and the p-curve are read
  // from the old edge while it is still in the loop.
  loop->AddCell(twin, 1, loop->GetPosition(old), old->GetLink(face));
  loop->RemoveCell(old);
  EXPECT_EQ(VyrLocateInFace(face, {4, 0}).edge, twin);
}

// As when a simplified cut has joined a neighbour to the same wall in another body.
TEST_F(Life, AFrozenFaceStaysRightWhenItsSurfaceGrowsUntilItCloses) {
  // The first parameter is measured as a length along the circle, so a full turn is about 62.8.
  // The surface begins with nine tenths of that, about 56.5.
  constexpr double kRadius = 10, kTurn = Vyr2PI * kRadius;
  VyrCylinder* const surface = Keep(factory_->CreateCylinder(kAxis, kRadius, 0, 0.9 * Vyr2PI, 0, 20));
  PatchBody parts(*factory_);
  parts.AddPatches(surface, 1, 1, 1);
  VyrBody* const body = Keep(parts.MakeShell());
  body->Freeze();
  const VyrFace* const face = VyrCellsOf<VyrFace>(body)[1];
  EXPECT_EQ(VyrLocateInFace(face, {kTurn / 2, 10}).position, -1);
  // Position -1 means inside and 1 outside. At 1.5 turns, about 94.2, the open surface has
  // nothing, so the point is outside.
  EXPECT_EQ(VyrLocateInFace(face, {1.5 * kTurn, 10}).position, 1);
  // With a full turn the surface closes, and 94.2 becomes the same place as 31.4, which lies
  // inside the face. The frozen face itself is not touched, so it must not rely on what it knew of
  // the surface before.
  surface->Extend({{0, 0, surface}, {kTurn, 20, surface}});
  EXPECT_EQ(VyrLocateInFace(face, {1.5 * kTurn, 10}).position, -1);
}

TEST_F(Life, WhatCannotBeIsRefusedAndChangesNothing) {
  VyrGeoFactory* const elsewhere = VyrCreateKroContainer();
  VyrBody* const foreign = MakeSheet(*elsewhere, {0, 0, 0}, {9, 0, 0}, {0, 8, 0});
  VyrBody* const body = Keep(MakeBox(*factory_, {0, 0, 0}, 3, 4, 5));
  VyrFace* const face = VyrCellsOf<VyrFace>(body)[1];
  VyrEdge* const edge = VyrCellsOf<VyrEdge>(body)[1];
  VyrDomain* const shell = ShellOf(body);
  const double nan = std::nan("");
  // The corners 0, 1 and 2 lie at height 0, corner 3 lies at height 1, and corner 4 has no number
  // for its x. Index 7 is past the end.
  const std::vector<VyrMathPoint> corners{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 1}, {nan, 0, 0}};
  VyrEdge* const foreignEdge = VyrCellsOf<VyrEdge>(foreign)[1];
  VyrPointOnEdgeCurve* const foreignPoint = foreignEdge->GetStartVertex()->GetPointOnEdge(foreignEdge);
  VyrVertex *const start = edge->GetStartVertex(), *const end = edge->GetEndVertex();
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrBody* const receiver = Keep(factory_->CreateBody());
  // The requests are stored and run in the loop below. Those with foreign objects use ones that
  // are sound in their own factory, so only the mixing can be the reason for the refusal.
  const std::pair<const char*, std::function<void()>> refused[] = {
      {"a new vertex at a point of another factory", [&] { body->CreateVertex(foreignPoint); }},
      {"a new edge on a curve of another factory", [&] { body->CreateEdge(foreignEdge->GetCurve()); }},
      {"a new face on a surface of another factory",
       [&] { body->CreateFace(VyrCellsOf<VyrFace>(foreign)[1]->GetSurface()); }},
      {"an end at a point of another factory", [&] { edge->AddBoundingCell(end, 1, foreignPoint); }},
      {"a curve with an end of another factory",
       [&] { edge->SetCurve(VyrCellsOf<VyrEdge>(body)[2]->GetCurve(), 1, foreignPoint); }},
      {"a support of another factory", [&] { edge->GetLyingLinks().Add({.support = foreignEdge}); }},
      {"a second original of another factory",
       [&] {
         // The first original is from the right factory and only the added one is not. Whether
         // adding or running throws is left open.
         VyrSmartBodyDuplicator duplicator(factory_, nullptr, body, receiver);
         duplicator.AddInitialBody(foreign);
         duplicator.Run();
       }},
      {"a vertex of a removed body",
       [&] {
         VyrBody* const gone = factory_->CreateBody();
         factory_->Remove(gone);
         gone->CreateVertex();
       }},
      {"a curve as a surface", [&] { face->SetGeometry(curve); }},
      {"a curve as the end of an edge", [&] { edge->AddBoundingCell(start, 1, curve); }},
      {"a point as a p-curve", [&] { face->GetDomain(1)->AddCell(edge, 1, 0, start->GetPoint()); }},
      {"a domain of another factory", [&] { body->AddDomain(foreign->GetDomain(1)); }},
      {"a face of another factory", [&] { shell->AddCell(VyrCellsOf<VyrFace>(foreign)[1]); }},
      {"a surface of another factory", [&] { face->SetSurface(VyrCellsOf<VyrFace>(foreign)[1]->GetSurface(), 1); }},
      {"a vertex of another factory", [&] { edge->AddBoundingCell(VyrCellsOf<VyrVertex>(foreign)[1], 1); }},
      {"an edge in a shell", [&] { shell->AddCell(edge); }},
      {"a shell in a face", [&] { face->AddDomain(shell); }},
      {"a cell of dimension 4", [&] { body->CreateCell(4); }},
      {"a domain of dimension -1", [&] { body->CreateDomain(-1); }},
      {"a corner that is not there",
       [&] {
         factory_->CreatePolyBody(corners, {{0, 1, 7}});
       }},
      {"a polygon out of plane",
       [&] {
         factory_->CreatePolyBody(corners, {{0, 1, 2, 3}});
       }},
      {"a corner that is no number",
       [&] {
         factory_->CreatePolyBody(corners, {{0, 1, 4}});
       }},
      {"a line to no number",
       [&] {
         factory_->CreatePolyBody(corners, {{0, 4}}, 1);
       }},
      {"a vertex at no number", [&] { factory_->CreatePolyBody(corners, {{4}}, 0); }},
  };
  for (const auto& [what, request] : refused) {
    const FactoryGuard guard(factory_);
    // Beside the exception, the box must keep its volume of 60, and the edge that many of the
    // requests try to change must keep its start and its curve.
    EXPECT_THROW(request(), VyrError) << what;
    EXPECT_NEAR(MeasureVolume(body), 60, 1e-6) << what;
    EXPECT_TRUE(edge->GetStartVertex() == start && edge->GetCurve() == curve) << what;
  }
  const FactoryGuard guard(factory_);
  // From here on the requests are empty or pointless and not wrong: null cells and domains, or a
  // position that the shell does not have. They must do nothing and must not throw.
  body->AddDomain(nullptr);
  shell->AddCell(nullptr);
  // The cast picks the overload for cells, as RemoveCell also takes a position.
  shell->RemoveCell(static_cast<VyrCell*>(nullptr));
  shell->RemoveCell(99);
  body->RemoveDomain(nullptr);
  VyrListPtrVyrCell border;
  VyrTopDomainBoundingCells(nullptr, border, 1);
  EXPECT_EQ(border.Size(), 0);
  // Taking out a domain that was never in the body is quiet, even from another factory, whereas
  // adding the same domain is refused in the table above.
  body->RemoveDomain(foreign->GetDomain(1));
  EXPECT_EQ(body->CreateSmartDuplicator(foreign, nullptr), nullptr);
  EXPECT_EQ(body->Owns(VyrCellsOf<VyrFace>(foreign)[1]), 0);
  EXPECT_NEAR(MeasureVolume(body), 60, 1e-6);
  // The other factory is closed last, because its body and cells are used up to this point.
  VyrCloseKroContainer(elsewhere);
}
