/*
 * Checks that a join which reuses an earlier run ends up with the same cells as a join from
 * scratch. The fixture joins two panels of wavy sheets once and keeps the result and its journal
 * as the old run. The tests then change an input or an option, hand the old and new inputs to the
 * fast run context before the join runs, and compare the outcome with a full join or with known
 * figures. A reason text tells why the old run could not be used; an empty one means that it was.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "JoinTest.h"
#include "TestBodies.h"
#include "VyrContextForFastRunExt.h"
#include "VyrMathAxis.h"
#include "VyrTopCompatible.h"
#include "VyrTopToolsCreateDomains.h"
#include "WavySheets.h"

namespace {

// Two panels of a wave, 3 by 6 faces each, meet with a gap.
class JoinFastRun : public JoinTest {
protected:
  // The gap is a fifth of the tolerance, so sheets that do not touch still join.
  static constexpr double kGap = 0.002, kTolerance = 0.01;

  // Picks sheets by the centre of their first face's box, strictly between the two x values, so a
  // small gap at the limit cannot put a sheet on the wrong side. For 0 to 30 that gives the 18
  // faces which the first test asserts.
  VyrBody* MakePanel(const VyrListPtrVyrBody& sheets, double from, double to) {
    VyrListPtrVyrBody own;
    for (VyrBody* sheet : sheets) {
      VyrMathBox box;
      CellsOf<VyrFace>(sheet)[1]->GetBoundingBox(box);
      if (box.GetCenter().GetX() > from && box.GetCenter().GetX() < to) own.Append(sheet);
    }
    return Join(own, kTolerance);
  }

  // Cuts a round hole; what it does not reach stays the same.
  VyrBody* Pierce(VyrBody* panel, double x, double y, double radius, bool keepsPiece = false) {
    // The rod runs from z -20 to 20 and so crosses the panel, which lies around z 0.
    VyrBody* const rod =
        Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({x, y, -20}, {0, 0, 1}), radius, 40)));
    // The cut writes to a journal of its own, so journal_ still belongs to the last join.
    const auto steps = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_.get()));
    VyrTopData data(configuration_.get(), steps.get());
    const std::unique_ptr<VyrTopCompatible> cut(VyrCreateCompatibleFull(factory_, &data, panel, rod));
    cut->Run();
    VyrListPtrVyrCell faces;
    VyrRawCollint senses;
    for (VyrFace* face : CellsOf<VyrFace>(Keep(cut->GetResult()))) {
      VyrListPtrVyrGeometry origins;
      // A face with no entry came through the cut unchanged and counts as its own origin.
      steps->FindFirsts(face, origins);
      short sense = 0;
      auto* const origin = static_cast<VyrFace*>(origins.Size() > 0 ? origins[1] : face);
      const VyrMathPoint inside = face->GetRepresentativePoint();
      const bool isPiece = std::hypot(inside.GetX() - x, inside.GetY() - y) < radius;
      // Faces that stem from the rod are dropped because the panel does not own their origin. Owns
      // also fills in the sense of the origin, which the piece inherits, so the rebuilt shell is
      // oriented like the panel.
      if (panel->Owns(origin, &sense) != 1 || (isPiece && !keepsPiece)) continue;
      faces.Append(face);
      senses.Append(sense);
    }
    return MakeShell(faces, senses);
  }
  // Rebuilds the panel from its other faces with their old senses. Edges between the lost face and
  // its neighbours thereby turn from inner into border edges.
  VyrBody* TakeAway(VyrBody* panel, const VyrMathPoint& place) {
    VyrListPtrVyrCell faces;
    VyrRawCollint senses;
    for (VyrFace* face : CellsOf<VyrFace>(panel)) {
      if (face == CellAt<VyrFace>(panel, place)) continue;
      short sense = 1;
      panel->Owns(face, &sense);
      faces.Append(face);
      senses.Append(sense);
    }
    return MakeShell(faces, senses);
  }
  // The two lists run in parallel: the sense at an index belongs to the face at that index, so
  // callers append to both together.
  VyrBody* MakeShell(const VyrListPtrVyrCell& faces, const VyrRawCollint& senses) {
    VyrBody* const body = Keep(factory_->CreateBody());
    VyrTopData data(configuration_.get());
    VyrListPtrVyrDomain made;
    std::unique_ptr<VyrTopToolsCreateDomains>(VyrCreateTopCreateDomains(body, faces, senses, made, &data))->Run();
    return body;
  }

  // Pairs cells by place, since the two results are separate bodies. Equal numbers, with no
  // partner met twice, make the pairing one to one; the number of bounded cells then shows whether
  // an edge is border or inner in both.
  template <class Cell>
  static void ExpectSameCells(VyrBody* body, VyrBody* expected) {
    ASSERT_EQ(CellsOf<Cell>(body).Size(), CellsOf<Cell>(expected).Size());
    VyrKroHashTable met;
    for (Cell* cell : CellsOf<Cell>(body)) {
      VyrMathBox box, other;
      cell->GetBoundingBox(box);
      Cell* const there = CellAt<Cell>(expected, box.GetCenter());
      there->GetBoundingBox(other);
      EXPECT_TRUE(met.Insert(there));
      EXPECT_LT(box.GetCenter().DistanceTo(other.GetCenter()), 1e-6);
      EXPECT_NEAR(box.GetSize().Norm(), other.GetSize().Norm(), 1e-6);
      EXPECT_EQ(cell->GetNbBoundedCells(body), there->GetNbBoundedCells(expected));
    }
  }
  // Compares the product of both senses, because a face may be turned against its surface and
  // turned again in the body: -1 and -1 orient the surface just as 1 and 1 do.
  static void ExpectSameSenses(VyrBody* body, VyrBody* expected) {
    for (VyrFace* face : CellsOf<VyrFace>(body)) {
      VyrMathBox box;
      face->GetBoundingBox(box);
      VyrFace* const there = CellAt<VyrFace>(expected, box.GetCenter());
      short side = 1, sense = 1, otherSide = 1, otherSense = 1;
      EXPECT_EQ(face->GetSurface(&side), there->GetSurface(&otherSide));
      body->Owns(face, &sense);
      expected->Owns(there, &otherSense);
      EXPECT_EQ(side * sense, otherSide * otherSense);
    }
  }

  int CountMergedEdges(VyrHybAssemble& join) {
    // There may be no body at all when nothing was merged, which counts as 0.
    VyrBody* const edges = join.GetAllMergedEdges();
    return edges ? Keep(edges)->GetNbCells(1) : 0;
  }

  struct Row {
    const char* name;
    VyrListPtrVyrBody inputs;
    // The expected reason, compared to the letter, spaces included. An empty text means that the
    // fast run must succeed.
    const char* refusal;
  };
  // Runs the full join first and then the fast one on the same inputs, and demands equal cells,
  // senses, merged edges and journal entries, also where the fast run is refused.
  void Compare(const Row& row) {
    SCOPED_TRACE(row.name);
    const std::unique_ptr<VyrHybAssemble> fullJoin = MakeJoin(row.inputs, kTolerance);
    VyrBody* const expected = RunJoin(*fullJoin, row.inputs);
    // Holds on to the journal of the full run before the next join puts another into journal_.
    const VyrRef<VyrKroJournalList> expectedJournal = journal_;
    const std::unique_ptr<VyrHybAssemble> join = MakeJoin(row.inputs, kTolerance);
    VyrContextForFastRun* const front = join->GetContextForFastRun(1);
    VyrContextForFastRunExt* const context = front->GetExtensible();
    EXPECT_EQ(front, join->GetContextForFastRun(1));
    // Must come before the run, as the join consults the context while it works.
    context->SetRuns({left_, right_}, row.inputs, {oldResult_}, {oldJournal_.get()});
    VyrBody* const result = RunJoin(*join, row.inputs);
    EXPECT_EQ(context->GetReasonOfImpossibility(), row.refusal);
    EXPECT_EQ(context->GetStatus(), *row.refusal ? VyrFastRunImpossible : VyrFastRunPossible);
    ASSERT_TRUE(result && expected);
    EXPECT_EQ(Count(result), Count(expected));
    ExpectSameCells<VyrFace>(result, expected);
    ExpectSameCells<VyrEdge>(result, expected);
    ExpectSameCells<VyrVertex>(result, expected);
    ExpectSameSenses(result, expected);
    EXPECT_EQ(CountMergedEdges(*join), CountMergedEdges(*fullJoin));
    for (VyrBody* input : row.inputs) {
      VyrListPtrVyrCell cells;
      input->GetAllCells(cells);
      for (VyrCell* cell : cells) {
        VyrListPtrVyrGeometry images, others;
        // The images are different objects in the two results, so their numbers are compared.
        journal_->FindLasts(cell, images);
        expectedJournal->FindLasts(cell, others);
        EXPECT_EQ(images.Size(), others.Size());
      }
    }
  }

  const VyrListPtrVyrBody sheets_ = KeepAll(MakeWavySheets(*factory_, 6, 10, kGap));
  // The fields depend on their order: the panels need sheets_, the old result needs both panels,
  // and oldJournal_ must copy journal_ right after that join.
  VyrBody *const left_ = MakePanel(sheets_, 0, 30), *const right_ = MakePanel(sheets_, 30, 70);
  VyrBody* const oldResult_ = Join({left_, right_}, kTolerance);
  const VyrRef<VyrKroJournalList> oldJournal_ = journal_;
};

TEST_F(JoinFastRun, GivesWhatAFullRunGives) {
  ASSERT_EQ(Count(left_).faces, 18);
  // Holds the shell of the left panel and a sheet 100 above it, so the input is a new body whose
  // old faces are still there.
  VyrBody* const withSheet = Keep(factory_->CreateBody());
  for (const VyrBody* const body : {left_, Keep(MakeSheet(*factory_, {0, 0, 100}, {10, 0, 0}, {0, 10, 0}))}) {
    withSheet->AddDomain(body->GetDomain(1));
  }
  // The hole at (25, 25) reaches only to x 27, but its face has an edge on the seam at x 30, and
  // that is enough for a refusal.
  const Row rows[] = {
      {"nothing", {left_, right_}, ""},
      {"a sheet apart", {withSheet, right_}, ""},
      {"a hole in a face", {Pierce(left_, 15, 25, 2), right_}, ""},
      {"a hole where faces meet", {left_, Pierce(right_, 50, 30, 2)}, "A collision detected with one Appeared  edge."},
      {"a hole in a face that was joined", {Pierce(left_, 25, 25, 2), right_}, "One Face border has disapeared."},
  };
  for (const Row& row : rows) Compare(row);
}

TEST_F(JoinFastRun, AFullRunFollowsWhereABorderHasChanged) {
  // Half the gap shifts the sheets slightly and gives them new edges, so the old border cannot be
  // found again.
  VyrBody* const moved = MakePanel(KeepAll(MakeWavySheets(*factory_, 6, 10, kGap / 2)), 0, 30);
  VyrBody* const third = Keep(MakeSheet(*factory_, {0, 0, 100}, {10, 0, 0}, {0, 10, 0}));
  const Row rows[] = {
      {"a panel moved a little", {moved, right_}, "One edge border has disapeared."},
      {"a face less", {TakeAway(left_, {15, 25, 0}), right_}, "One inner edge became a border one."},
      {"another panel", {Pierce(left_, 30, 30, 2), right_}, "One edge border has disapeared."},
      {"a panel more", {left_, right_, third}, "Error"},
      {"a panel less", {left_}, "Error"},
  };
  for (const Row& row : rows) Compare(row);
}

TEST_F(JoinFastRun, OtherOptionsNeedAFullRun) {
  const VyrListPtrVyrBody panels{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                                 Keep(MakeSheet(*factory_, {10.02, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
  // The sheets are 0.02 apart: tolerance 0.01 leaves two shells, while 0.05 below makes one.
  // Reusing the old result would show as a wrong number of shells.
  VyrBody* const apart = Join(panels, 0.01);
  const VyrRef<VyrKroJournalList> journal = journal_;
  const std::unique_ptr<VyrHybAssemble> join = MakeJoin(panels, 0.05);
  VyrContextForFastRunExt* const context = join->GetContextForFastRun(1)->GetExtensible();
  context->SetRuns(panels, panels, {apart}, {journal.get()});
  EXPECT_EQ(Count(RunJoin(*join, panels)).shells, 1);
  EXPECT_EQ(context->GetReasonOfImpossibility(), "The old run is unknown or had other options.");
}

TEST_F(JoinFastRun, ClosedShellsBecomeVolumesAgain) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  VyrBody* const open = TakeAway(box, {5, 5, 10});
  VyrBody* const lid = Keep(MakeSheet(*factory_, {0, 0, 10}, {10, 0, 0}, {0, 10, 0}));
  const auto wantVolumes = [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); };
  VyrBody* const oldResult = Join({open, lid}, kTolerance, wantVolumes);
  const VyrRef<VyrKroJournalList> oldJournal = journal_;
  // The rod splits the bottom of the open box and the disc stays in place, so the shell is still
  // closed, with one face more and the same volume of 1000.
  const VyrListPtrVyrBody inputs = {Pierce(open, 5, 5, 2, true), lid};
  const std::unique_ptr<VyrHybAssemble> join = MakeJoin(inputs, kTolerance, wantVolumes);
  VyrContextForFastRunExt* const context = join->GetContextForFastRun(1)->GetExtensible();
  context->SetRuns({open, lid}, inputs, {oldResult}, {oldJournal.get()});
  VyrBody* const result = RunJoin(*join, inputs);
  EXPECT_EQ(context->GetReasonOfImpossibility(), "");
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetDimension(), 3);
  EXPECT_EQ(result->GetNbCells(2), oldResult->GetNbCells(2) + 1);
  EXPECT_NEAR(MeasureVolume(result), 1000, 1e-6);
}

// A wall on an inner edge of a panel, which solids would share with it.
TEST_F(JoinFastRun, WhatSolidsShareNeedsAFullRun) {
  VyrBody* const panel = Join(KeepAll(MakeGridOfSheets(*factory_, 3)), kTolerance);
  VyrBody* const far = Keep(MakeSheet(*factory_, {100, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const withWall = Keep(factory_->CreateBody());
  // The second input keeps the far sheet and gains a wall at x 10, on an edge that two faces of
  // the panel already share.
  for (const VyrBody* const body : {far, Keep(MakeSheet(*factory_, {10, 10, 0}, {0, 10, 0}, {0, 0, 10}))}) {
    withWall->AddDomain(body->GetDomain(1));
  }
  const auto wantVolumes = [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); };
  VyrBody* const oldResult = Join({panel, far}, kTolerance, wantVolumes);
  const VyrRef<VyrKroJournalList> oldJournal = journal_;
  const VyrListPtrVyrBody inputs{panel, withWall};
  const std::unique_ptr<VyrHybAssemble> join = MakeJoin(inputs, kTolerance, wantVolumes);
  join->GetContextForFastRun(1)->GetExtensible()->SetRuns({panel, far}, inputs, {oldResult}, {oldJournal.get()});
  const VyrBody* const result = RunJoin(*join, inputs);
  EXPECT_EQ(Count(result), Count(Join(inputs, kTolerance, wantVolumes)));
}

TEST_F(JoinFastRun, WiresAmongTheSheetsStay) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{5, 5, 1}, {5, 5, 6}, {9, 5, 6}}));
  // Old and new inputs stand in the same order, with only the first one replaced.
  const VyrListPtrVyrBody before{left_, wire, right_}, now{Pierce(left_, 15, 25, 2), wire, right_};
  VyrBody* const oldResult = Join(before, kTolerance);
  const VyrRef<VyrKroJournalList> oldJournal = journal_;
  const std::unique_ptr<VyrHybAssemble> join = MakeJoin(now, kTolerance);
  VyrContextForFastRunExt* const context = join->GetContextForFastRun(1)->GetExtensible();
  context->SetRuns(before, now, {oldResult}, {oldJournal.get()});
  VyrBody* const result = RunJoin(*join, now);
  EXPECT_EQ(context->GetReasonOfImpossibility(), "");
  EXPECT_EQ(Count(result), Count(Join(now, kTolerance)));
}

}  // namespace
