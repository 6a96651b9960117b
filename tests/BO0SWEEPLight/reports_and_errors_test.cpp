/*
 * Checks what a sweep tells its caller besides the shape: journal reports, error keys, the cells
 * at fault and the numbers of vertices. Journals are attached before the run and searched
 * afterwards, by cell or by type. For bad input the tests call SetSurfacicResult and Run
 * themselves, since the Run of the fixture expects success. The last tests cover repeated runs,
 * walls laid on given surfaces and the numbering along a wire.
 */
#include "SweepTest.h"
#include "VyrErrors.h"
#include "VyrKroJournalItem.h"
#include "VyrNurbsCurve.h"
#include "VyrReportedCells.h"
#include "VyrSphere.h"

using Sweep = SweepTest;

// Each face, free edge and free end of the result comes from one center cell and one profile cell, in that order.
TEST_F(Sweep, TheJournalNamesThePairBehindEveryCell) {
  const VyrMathVector x(1, 0, 0), z(0, 0, 1);
  VyrBody* const bend = Keep(MakePolyline(*factory_, {{0, 0, 0}, {4, 0, 3}, {8, 0, 0}}));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, x * 4, z * 3));
  // The gap to the axis is 0.0009, and the sweep must report as many cells as for the sheet that
  // touches it.
  VyrBody* const beside = Keep(MakeSheet(*factory_, {9e-4, 0, 0}, x * 4, z * 3));  // swept where it should stand
  VyrBody* const point = Keep(MakePointBody(*factory_, {4, 0, 0}));
  const struct {
    const char* what;
    std::unique_ptr<VyrSweepBasic> sweep;
    // Where the count is a sum, faces come first and free edges or ends second. The wall has 2
    // faces and 6 free edges: two below, two above and one at each side. The bowl has only 5,
    // because the end of the bend on the axis sweeps no edge.
    int mode, count;
  } cases[] = {
      {"wall", MakePrism(bend, 0, 5, {0, 1, 0}), 0, 2 + 6},
      {"box", MakePrism(sheet, 0, 5, {0, 1, 0}), 0, 6},
      {"open box", MakePrism(sheet, 0, 5, {0, 1, 0}), 3, 4 + 8},
      {"line", MakePrism(point, 0, 5), 0, 1 + 2},
      {"quarter of a bowl", MakeRevolution(bend, 0, VyrPIBY2), 0, 2 + 5},
      {"drum", MakeRevolution(sheet, 0, Vyr2PI), 0, 4},
      {"drum beside its axis", MakeRevolution(beside, 0, Vyr2PI), 0, 4},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.what);
    VyrKroJournalList journal(level_);
    it.sweep->SetJournal(&journal);
    VyrBody* const body = Run(*it.sweep, it.mode);
    VyrListPtrVyrCell cells;
    VyrGetReportedCells(body, cells);
    EXPECT_EQ(cells.Size(), it.count);
    for (VyrCell* const cell : cells) {
      VyrListPtrVyrKroJournal reports;
      ASSERT_EQ(journal.SearchReportsAbout(cell, reports), 1);
      VyrListPtrVyrGeometry parents;
      reports[1]->GetItem()->GetFirstObjs(parents);
      ASSERT_EQ(parents.Size(), 2);
      const auto *const center = static_cast<VyrCell*>(parents[1]), *const profile = static_cast<VyrCell*>(parents[2]);
      // Dimensions add up: an edge of the center and an edge of the profile make a face, a vertex
      // and an edge make an edge.
      EXPECT_EQ(center->GetDimension() + profile->GetDimension(), cell->GetDimension());
      EXPECT_TRUE(profile->IsIn(it.sweep->GetProfile()));
      // The center cell comes first in the report. Were the two swapped, this check and the one
      // above would fail.
      EXPECT_FALSE(center->IsIn(it.sweep->GetProfile()));
    }
  }
}

// It is swept in two pieces of a copy, of which the caller knows nothing.
TEST_F(Sweep, TheJournalLeavesAClosedEdgeWhereItStands) {
  // A single arc over the full turn, so the edge starts and ends in the same vertex, as the
  // assertion below makes sure.
  VyrBody* const ring = Keep(MakeArcs(*factory_, VyrMathAxis(), 4, 0, Vyr2PI, 1));
  auto* const edge = VyrCellsOf<VyrEdge>(ring)[1];
  ASSERT_EQ(edge->GetStartVertex(), edge->GetEndVertex());
  VyrKroJournalList journal(level_);
  const auto sweep = MakePrism(ring, 0, 5);
  sweep->SetJournal(&journal);
  VyrBody* const body = Run(*sweep);
  VyrListPtrVyrKroJournal items;
  journal.SearchReportsAbout(VyrCell::kTypeId, items);
  for (VyrKroJournal* const item : items) {
    VyrListPtrVyrGeometry gone;
    // Only deletions fill the list; for other items it stays empty and the check passes.
    if (item->GetType() == VyrKroJournal::Deletion) item->GetItem()->GetFirstObjs(gone);
    EXPECT_FALSE(gone.Locate(edge));
  }
  for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
    VyrListPtrVyrKroJournal reports;
    ASSERT_EQ(journal.SearchReportsAbout(face, reports), 1);
    VyrListPtrVyrGeometry parents;
    reports[1]->GetItem()->GetFirstObjs(parents);
    // Each face must name the edge of the caller as its profile parent, not one of the two pieces.
    EXPECT_EQ(parents[2], edge);
  }
}

// The path is made from nothing; numbers tell its two ends apart.
TEST_F(Sweep, TheJournalNumbersThePath) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{4, 0, 0}, {7, 0, 3}}));
  // Collects the numbers in the order of the journal and skips reports without any. The journal
  // lives only as long as the call, so a fresh sweep is passed each time.
  const auto getNumbers = [&](VyrSweepBasic& sweep) {
    VyrKroJournalList journal(level_);
    sweep.SetJournal(&journal);
    Run(sweep);
    VyrListPtrVyrKroJournal items;
    journal.SearchReportsAbout(VyrCell::kTypeId, items);
    std::vector<int> numbers;
    for (VyrKroJournal* const item : items) {
      if (const auto* info = item->GetItem()->GetAssociatedInfo()) numbers.push_back(info->GetNumber());
    }
    return numbers;
  };
  EXPECT_EQ(getNumbers(*MakePrism(wire, -5, 10)), (std::vector{1, 2, 0}));
  EXPECT_EQ(getNumbers(*MakeRevolution(wire, 0, 1)), (std::vector{1, 2, 0}));
  // A full turn has no two separate ends, so no 2 appears: 1 and 0 come twice each.
  EXPECT_EQ(getNumbers(*MakeRevolution(wire, 0, Vyr2PI)), (std::vector{1, 1, 0, 0}));
}

TEST_F(Sweep, WhatMakesNoSenseIsAnInputErrorAndLeavesNothing) {
  const double nan = std::nan("");
  const VyrMathVector x(1, 0, 0), z(0, 0, 1);
  const auto line = [&](const std::vector<VyrMathPoint>& points) { return Keep(MakePolyline(*factory_, points)); };
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {1, 0, 0}, x * 4, z * 3));
  // Runs from x = -1 to 3, with the axis inside it.
  VyrBody* const across = Keep(MakeSheet(*factory_, {-1, 0, 0}, x * 4, z * 3));
  // The cross product x ^ z points along -y, so this sheet lies in the plane z = 0, square to the
  // axis of revolution.
  VyrBody* const flat = Keep(MakeSheet(*factory_, {1, 0, 0}, x * 4, x ^ z));
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 1, 1, 1));
  VyrBody* const ring = Keep(MakeArcs(*factory_, VyrMathAxis(), 2, 0, Vyr2PI));
  // The same circle set up in the plane of z and x, which contains the axis.
  VyrBody* const upright = Keep(MakeArcs(*factory_, VyrMathAxis(VyrMathO, z, x, z ^ x), 2, 0, Vyr2PI));
  // The patch reaches from latitude -0.5 to 1 and so over the equator, where its normal turns from
  // downwards to upwards.
  VyrBody* const ball = Keep(MakeSurfaceBody(*factory_, factory_->CreateSphere(VyrMathAxis(), 5, 0, 3, -0.5, 1)));
  // With these poles x is 15 * t * (1 - t) * (1 - 2t): zero at both ends, which lie on the axis,
  // and again at t = 0.5, where the curve changes sides.
  VyrBody* const wave = Keep(MakeWireBody(
      *factory_, {factory_->CreateNurbsCurve(3, {0, 1}, {4, 4}, {{0, 0, 0}, {5, 0, 3}, {-5, 0, 6}, {0, 0, 9}})}));
  // Along (1, 0, 0.2) the normal has the component cos(lat) * cos(lon) + 0.2 * sin(lat). It is
  // positive at three corners, but at longitude 1.75 and latitude 0.35 it is about -0.10, so a
  // check that misses this corner would let the sheet through.
  VyrBody* const slice = Keep(MakeSurfaceBody(*factory_, factory_->CreateSphere(VyrMathAxis(), 5, 0, 1.75, 0.35, 1.4)));
  const struct {
    const char *what, *key;
    // The sweeps are built with the table, outside the try block, so constructors have to accept
    // even a null profile and leave the error to the run.
    std::unique_ptr<VyrSweepBasic> sweep;
  } cases[] = {
      {"no length", "TopOpInInvalidGeometry", MakePrism(sheet, 5, 5, {0, 1, 0})},
      {"length that is no number", "TopOpInInvalidGeometry", MakePrism(sheet, 0, nan, {0, 1, 0})},
      {"edge along the way", "TopOpInInvalidGeometry", MakePrism(line({{0, 0, 0}, {1, 0, 0}, {1, 0, 4}}), 0, 5)},
      {"sheet along the way", "TopOpInInvalidGeometry", MakePrism(sheet, 0, 5, {1, 0, 1})},
      {"ring in its own plane", "TopOpInInvalidGeometry", MakePrism(ring, 0, 5, {1, 0, 0})},
      {"ring whose halves sweep each other", "TopOpInInvalidGeometry", MakePrism(ring, 0, 5, {0, 1, 0})},
      {"wire that doubles back", "TopOpInInvalidGeometry", MakePrism(line({{0, 0, 0}, {4, 0, 0}, {1, 0, 1}}), 0, 5)},
      {"sheet that bends back", "TopOpInInvalidGeometry", MakePrism(ball, 0, 5)},
      {"sheet of which one corner bends back", "TopOpInInvalidGeometry", MakePrism(slice, 0, 5, {1, 0, 0.2})},
      {"solid", "TopOpInInvalidGeometry", MakePrism(box, 0, 5)},
      {"no profile", "TopOpInInvalidProfileBody", MakePrism(nullptr, 0, 5)},
      {"no turn", "TopOpInInvalidGeometry", MakeRevolution(sheet, 1, 1)},
      {"angle that is no number", "TopOpInInvalidGeometry", MakeRevolution(sheet, nan, 1)},
      {"sheet across the axis", "TopOpInAxisProfileIntersection", MakeRevolution(across, 0, 1)},
      {"edge across the axis", "TopOpInAxisProfileIntersection", MakeRevolution(line({{-1, 0, 0}, {1, 0, 1}}), 0, 1)},
      {"wave that crosses the axis halfway between its ends there", "TopOpInAxisProfileIntersection",
       MakeRevolution(wave, 0, 1)},
      {"sheet square to the axis", "TopOpInProfilePerpendicularToAxis", MakeRevolution(flat, 0, 1)},
      {"chord square to the axis", "TopOpInInvalidGeometry", MakeRevolution(line({{-3, 2, 0}, {3, 2, 0}}), 0, 1)},
      {"wire that turns back to the axis", "TopOpInInvalidGeometry",
       MakeRevolution(line({{1, 0, 0}, {4, 0, 0}, {2, 1, 0}}), 0, 1)},
      {"wire through the axis", "TopOpInInvalidGeometry",
       MakeRevolution(line({{-3, 0, 0}, {0, 0, 0}, {2, 0, 0}}), 0, Vyr2PI)},
      {"wire through the axis whose halves catch up with each other", "TopOpInInvalidGeometry",
       MakeRevolution(line({{-3, 0, 3}, {0, 0, 0}, {2, 0, 2}}), 0, 4)},
      {"wire that comes back from the axis", "TopOpInInvalidGeometry",
       MakeRevolution(line({{4, 0, 2}, {0, 0, 2}, {6, 0, 2}}), 0, Vyr2PI)},
      {"slanted wire that comes back from the axis", "TopOpInInvalidGeometry",
       MakeRevolution(line({{4, 0, 4}, {0, 0, 0}, {6, 0, 6}}), 0, Vyr2PI)},
      {"ring about its diameter", "TopOpInInvalidGeometry", MakeRevolution(upright, 0, Vyr2PI)},
      {"wire along the axis", "TopOpInInvalidProfileBody", MakeRevolution(line({{0, 0, 0}, {0, 0, 1}}), 0, 1)},
      {"wire that falls apart", "TopOpInInvalidProfileBody",
       MakeRevolution(line({{1, 0, 0}, {0, 0, 0}, {0, 0, 1}, {1, 0, 1}}), 0, 1)},
      {"solid on the axis", "TopOpInInvalidProfileBody", MakeRevolution(box, 0, 1)},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.what);
    // Without a mode the run would do nothing and no error would come from it.
    it.sweep->SetSurfacicResult(0);
    try {
      it.sweep->Run();
      it.sweep->GetResult();
      // Reached only if neither call throws. An exception of another type is not caught below and
      // fails the test as well.
      ADD_FAILURE() << "no error";
    } catch (const VyrTopOpInError& error) {
      EXPECT_STREQ(error.GetMsgId(), it.key);
      // Keys that begin with TopOpInInvalid are shared by several causes and must carry a
      // parameter. The other two, such as TopOpInAxisProfileIntersection, say enough by
      // themselves.
      const bool tellsAll = !std::string_view(it.key).starts_with("TopOpInInvalid");
      EXPECT_TRUE(tellsAll || error.GetNLSParameter(1)) << "the key stands for many errors and needs a reason";
    }
  }
}

TEST_F(Sweep, RunsOnceAndOnlyOnRequest) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 0}}));
  const auto sweep = MakePrism(wire, 0, 5);
  // No mode has been set yet, so the run reports success without building, and asking for the
  // result is an error.
  EXPECT_EQ(sweep->Run(), 0);
  EXPECT_THROW(sweep->GetResult(), VyrTopOpInError);
  VyrBody* const body = Run(*sweep);
  // Now that there is a result, a further run must leave it in place and return the same body.
  EXPECT_EQ(sweep->Run(), 0);
  EXPECT_EQ(sweep->GetResult(), body);
}

TEST_F(Sweep, AllEdgesThatCannotBeSweptAreKnown) {
  // Edges 1 and 3 run along z, the way of the prism, and cannot be swept; edge 2 lies across it
  // and can.
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {0, 0, 2}, {1, 0, 2}, {1, 0, 5}}));
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(wire);
  for (const bool triesAll : {false, true}) {
    VyrKroJournalList journal(level_);
    const auto sweep = MakePrism(wire, 0, 5);
    sweep->SetJournal(&journal);
    sweep->SetSurfacicResult(0);
    // With this the run goes on after the first bad edge and collects the others; it still ends in
    // the exception.
    if (triesAll) sweep->SetLoopOnC0Error();
    EXPECT_THROW(sweep->Run(), VyrTopOpInError);
    VyrListPtrVyrCell centers, profiles;
    sweep->GetAllExtrudedCellsInError(centers, profiles);
    EXPECT_EQ(profiles, triesAll ? VyrListPtrVyrCell({edges[1], edges[3]}) : VyrListPtrVyrCell({edges[1]}));
    // The single form gives the first pair of the lists, whichever way the run was made.
    VyrCell *center = nullptr, *profile = nullptr;
    sweep->GetExtrudedCellsInError(center, profile);
    EXPECT_EQ(center, centers[1]);
    EXPECT_EQ(profile, edges[1]);
    VyrListPtrVyrKroJournal reports;
    // A center cell of a failed run must not turn up in the journal of the caller.
    EXPECT_EQ(journal.SearchReportsAbout(centers[1], reports), 0);
  }
}

TEST_F(Sweep, FacesMayLieOnGivenSurfaces) {
  VyrBody* const floor = Keep(MakeSheet(*factory_, {-10, -10, 0}, {20, 0, 0}, {0, 20, 0}));
  const auto sweep = MakePrism(Keep(MakePolyline(*factory_, {{0, 0, 0}, {3, 0, 0}})), 0, 5, {0, 1, 0});
  sweep->SetBooleanForSurface(floor);
  VyrBody* const body = Run(*sweep);
  // The addresses are compared: the swept face has to use the surface object of the floor, not an
  // equal one of its own.
  EXPECT_EQ(VyrCellsOf<VyrFace>(body)[1]->GetSurface(), VyrCellsOf<VyrFace>(floor)[1]->GetSurface());
  Check({"", nullptr, {4, 4, 1}, 15}, body);
}

TEST_F(Sweep, VerticesAreNumberedAlongTheirWire) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, true));
  // The same square run the other way, so that numbers taken from the order of the edges in the
  // body would not fit the wire.
  VyrBody* const against = Keep(factory_->CreateBody());
  VyrWire* const reversed = against->CreateWire();
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(wire);
  for (int i = edges.Size(); i > 0; --i) reversed->AddCell(edges[i], -1);
  against->AddDomain(reversed);
  const VyrSweepSpec spec(against, 1, 1);
  // The wire is closed, so four edges have four vertices, numbered 0 to 3.
  ASSERT_EQ(spec.GetNbOfCell(0), 4);
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(spec.GetSpecCell(0, i)->GetCell(), reversed->GetVertex(i));
    // The way back from a vertex to its number has to agree with the way there.
    EXPECT_EQ(spec.GetSpecCell(reversed->GetVertex(i))->GetNum(), i);
  }
  // The number after the last one gives null and does not start again at 0; a vertex outside the
  // wire gives null too.
  EXPECT_EQ(spec.GetSpecCell(0, 4), nullptr);
  EXPECT_EQ(spec.GetSpecCell(Keep(against->CreateVertex())), nullptr);
}
