/*
 * Checks that an old operator result can be brought up to date after its input has changed,
 * without running the operator in full. Remove plays the operator: it splits a shell with tool
 * bodies, drops the faces inside them and logs what became of the cells. A context gets the
 * operator, the old and new runs and the highest scenario allowed, before CheckContextForFastRun
 * decides and ConstructPartialResult builds. The outcome is mostly compared with Remove applied to
 * the new input.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrContextForFastRunBoxSolutionExt.h"
#include "VyrEdgeManagerForFastRun.h"
#include "VyrKroJournalList.h"
#include "VyrLump.h"
#include "VyrMathAxis.h"
#include "VyrPartitionTableForFastRun.h"
#include "VyrTopCompatible.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrTopologiesSetForFastRun.h"
#include "VyrVolume.h"

namespace {

// Takes what the change does not reach.
class PlainContext : public VyrContextForFastRunBoxSolutionExt {
public:
  using VyrContextForFastRunBoxSolutionExt::CheckVolumicCase;
  // The border check goes first so that isNearOldBorder is set even if the run is then refused.
  // The other two are joined by a short circuit: once created faces are hit, the check of new
  // edges is skipped. The run also counts as impossible when invalidComponents_ holds something.
  VyrFastRunStatus CheckOfOperatorForFastRun() override {
    isNearOldBorder = CheckIntersectionWithExtLoopOfCreatedFaces() == 1;
    const bool isReached = CheckIntersectionWithCreatedFaces() || CheckNewEdgesPositionInModifiedFaces();
    return isReached || !invalidComponents_.IsEmpty() ? VyrFastRunImpossible : VyrFastRunPossible;
  }
  bool isNearOldBorder = false;
};

// Would run again where the change has reached what the old run had made.
class CompletingContext : public VyrContextForFastRunBoxSolutionExt {
public:
  int ComputeConnexComponentsToCheck() override {
    componentsToCheck_ = components_;
    return 0;
  }
  // Both return values are dropped and the run is accepted where PlainContext would refuse. The
  // calls stand apart so that neither is skipped by a short circuit.
  VyrFastRunStatus CheckOfOperatorForFastRun() override {
    CheckIntersectionWithCreatedFaces();
    CheckNewEdgesPositionInModifiedFaces();
    return VyrFastRunPossible;
  }
  int PrepareFastRunComplementaryRun() override { return 0; }
};

class FastRunUpdate : public CellsTest {
protected:
  using Place = std::function<bool(const VyrMathPoint&)>;
  // Part of space that is taken away, with a body whose faces bound it.
  struct Tool {
    VyrBody* body;
    // Points within 1e-6 of the tool's boundary count as outside, so a face lying on that boundary
    // is kept.
    Place isInside;
  };

  VyrBody* AsShell(VyrBody* solid) {
    VyrBody* const body = Keep(factory_->CreateBody());
    body->AddDomain(ShellOf(solid), 3);
    return body;
  }
  // Cuts the corner off a box of side 10 that lies beyond the line a x + b y = c.
  Tool MakeCorner(double a, double b, double c) {
    // For a = 1, b = -1, c = 7 the foot of the normal is (3.5, -3.5, -5). The cut runs from (7, 0)
    // to (10, 3) and removes the corner at (10, 0). The sheet reaches 30 times along to both sides
    // and from z = -5 to 15, well past the box, so the cut goes right through.
    const VyrMathVector normal(a, b, 0), along(-b, a, 0);
    const VyrMathPoint middle = VyrMathPoint(0, 0, -5) + normal * (c / normal.SquareNorm());
    return {Keep(MakeSheet(*factory_, middle - along * 30, along * 60, VyrMathVector(0, 0, 20))),
            [=](const VyrMathPoint& p) { return a * p.GetX() + b * p.GetY() > c + 1e-6; }};
  }
  Tool MakeBlock(const VyrMathPoint& corner, double x, double y, double z) {
    return {AsShell(Keep(MakeBox(*factory_, corner, x, y, z))), [=](const VyrMathPoint& p) {
              const VyrMathVector from = p - corner;
              return std::min({from.GetX(), from.GetY(), from.GetZ(), x - from.GetX(), y - from.GetY(),
                               z - from.GetZ()}) > 1e-6;
            }};
  }

  Tool MakeRod(const VyrMathPoint& foot, double radius) {
    return {AsShell(Keep(MakeCylinder(*factory_, VyrMathAxis::FromNormal(foot, {0, 0, 1}), radius, 12))),
            [=](const VyrMathPoint& p) {
              // Height is not looked at, so the rod must pass right through the box. With its foot
              // at z = -1 and a length of 12 it ends at z = 11.
              return std::hypot(p.GetX() - foot.GetX(), p.GetY() - foot.GetY()) < radius - 1e-6;
            }};
  }

  // What an operator that removes matter makes of a shell; untouched cells stay the same.
  VyrBody* Remove(VyrBody* from, const std::vector<Tool>& tools, VyrKroJournalList* journal = nullptr) {
    // The tools act one after the other, and the result of one is the input of the next. Without
    // tools the input itself is returned, which a caller uses to see that nothing has changed.
    VyrBody* now = from;
    std::vector<Place> places;
    for (const Tool& tool : tools) {
      const auto steps = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
      VyrTopData data(level_, steps.get());
      const std::unique_ptr<VyrTopCompatible> cut(VyrCreateCompatibleFull(factory_, &data, now, tool.body));
      cut->Run();
      VyrBody* const all = Keep(cut->GetResult());
      VyrListPtrVyrCell known, open;
      VyrRawCollint senses;
      for (VyrFace* face : CellsOf<VyrFace>(all)) {
        // After the split a face of the shell lies wholly inside or wholly outside the tool, so
        // one point of it is enough to decide.
        if (tool.isInside(face->GetRepresentativePoint())) continue;
        VyrListPtrVyrGeometry origins;
        steps->FindFirsts(face, origins);
        // A face without a recorded origin was not split and stands for itself.
        auto* const origin = static_cast<VyrFace*>(origins.Size() > 0 ? origins[1] : face);
        short sense = 0;
        // The direction comes from the shell that owned the origin. Faces not owned by it come
        // from the tool and close the cut, and those outside the box are surplus.
        if (now->Owns(origin, &sense) == 1) {
          known.Append(face);
          senses.Append(sense);
        } else if (IsInBox(face->GetRepresentativePoint())) {
          open.Append(face);
        }
      }
      // senses has entries for the faces of the old shell alone, so these must come first in
      // known. The tool faces follow, their direction left to the operator that builds the shell.
      known.Append(open);
      VyrBody* const result = Keep(factory_->CreateBody());
      VyrListPtrVyrDomain made;
      std::unique_ptr<VyrTopToolsCreateDomains>(VyrCreateTopCreateDomains(result, known, senses, made, &data))->Run();
      // Must run before now moves on, because it compares the shell before this tool with the
      // shell after it. With two tools the journal thus gets two linked steps.
      if (journal) Report(now, result, *steps, *journal);
      now = result;
    }
    return now;
  }
  VyrBody* AsSolid(VyrBody* shells) {
    VyrBody* const body = Keep(factory_->CreateBody());
    VyrListPtrVyrDomain domains;
    shells->GetAllDomains(domains, 2, 2);
    // Two closed shells give two lumps with one volume in each, so separate parts stay apart.
    for (VyrDomain* const shell : domains) {
      VyrVolume* const volume = body->CreateVolume();
      volume->AddDomain(shell, 1);
      VyrLump* const lump = body->CreateLump();
      lump->AddCell(volume);
      body->AddDomain(lump);
    }
    return body;
  }
  VyrBody* Gather(const VyrListPtrVyrDomain& domains) {
    VyrBody* const body = Keep(factory_->CreateBody());
    for (VyrDomain* const domain : domains) body->AddDomain(domain, 3);
    return body;
  }
  // Or in the one beside it.
  static bool IsInBox(const VyrMathPoint& p) {
    // The second box starts at x = 20, so x = 24 is read as 4 and one test serves both boxes. Here
    // the 1e-6 goes the other way than in the tools: points on the border count as inside.
    const double x = p.GetX() > 15 ? p.GetX() - 20 : p.GetX();
    return std::min({x, p.GetY(), p.GetZ(), 10 - x, 10 - p.GetY(), 10 - p.GetZ()}) > -1e-6;
  }
  static void Report(VyrBody* before, VyrBody* now, VyrKroJournalList& steps, VyrKroJournalList& journal) {
    VyrListPtrVyrCell cells;
    before->GetAllCells(cells);
    VyrKroHashTable explained;
    for (VyrCell* cell : cells) {
      if (cell->GetDimension() == 0 || cell->IsIn(now)) continue;
      VyrListPtrVyrGeometry images, left;
      steps.FindLasts(cell, images);
      for (VyrGeometry* image : images) {
        // Pieces that were dropped are filtered out, and a cell with none left is reported as
        // deleted.
        if (static_cast<VyrCell*>(image)->IsIn(now)) left.Append(image);
      }
      explained.Insert(left);
      left.Size() > 0 ? journal.ReportModification({cell}, left) : journal.ReportDeletion({cell});
    }
    for (VyrFace* face : CellsOf<VyrFace>(now)) {
      // What is neither a modified image nor an old face has come from the tool.
      if (explained.Contains(face) || face->IsIn(before)) continue;
      VyrListPtrVyrGeometry parents;  // the faces that it has cut
      for (VyrFace* origin : CellsOf<VyrFace>(before)) {
        VyrListPtrVyrGeometry images;
        steps.FindLasts(origin, images);
        // Images are taken from the raw split, so pieces dropped since still count as neighbours.
        // An old face becomes a parent once one of its pieces shares an edge with the new face.
        const auto isBeside = [&](VyrGeometry* image) {
          VyrListPtrVyrCell common;
          face->GetCommonCells(static_cast<VyrFace*>(image), common, 1);
          return common.Size() > 0;
        };
        if (std::any_of(images.begin(), images.end(), isBeside)) parents.Append(origin);
      }
      journal.ReportCreation(parents, face);
    }
  }

  // What the change left behind is there no more, or the journal tells what became of it.
  static void ExpectFates(VyrBody* input, VyrBody* result, const VyrKroJournalList& journal) {
    VyrListPtrVyrCell cells;
    input->GetAllCells(cells);
    for (VyrCell* cell : cells) {
      if (cell->GetDimension() != 1 && cell->GetDimension() != 2) continue;
      VyrListPtrVyrGeometry images;
      journal.FindLasts(cell, images);
      for (VyrGeometry* image : images) {
        EXPECT_TRUE(static_cast<VyrCell*>(image)->IsIn(result)) << cell->GetTypeName() << cell->GetTag();
      }
      // A cell that is still in the result must have an image as well, so a cell kept as it was
      // may not be passed over in silence.
      EXPECT_TRUE(images.Size() > 0 || !cell->IsIn(result));
    }
  }

  VyrBody* const box_ = AsShell(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
};

}  // namespace

TEST_F(FastRunUpdate, GivesWhatTheOperatorWouldGive) {
  const Tool corner = MakeCorner(1, -1, 7);
  // The corner x - y > 7 cuts the roof, the floor and the walls y = 0 and x = 10. A pocket in the
  // wall x = 0 leaves these alone and gives 1, whereas the corner y - x > 7 cuts roof and floor
  // again and gives 2. The deeper corner x - y > 6 takes away the very place of the old cut, so
  // the fast run is refused.
  const struct {
    const char* name;
    std::vector<Tool> operation, change;
    int scenario;  // -1: the operator runs in full
  } rows[] = {
      {"nothing changed", {corner}, {}, 0},
      {"a pocket in a face that was not cut", {corner}, {MakeBlock({-1, 4, 4}, 3, 2, 2)}, 1},
      {"the opposite corner", {corner}, {MakeCorner(-1, 1, 7)}, 2},
      {"the corner beside it", {corner}, {MakeCorner(-1, -1, -3)}, 2},
      {"a groove across the roof", {corner}, {MakeBlock({2, -1, 8}, 2, 12, 3)}, 2},
      {"two corners of an edge", {corner, MakeCorner(-1, -1, -3)}, {MakeCorner(1, 1, 16)}, 2},
      {"a corner and a hole", {corner, MakeBlock({6, 6, 7}, 2, 2, 4)}, {MakeCorner(-1, 1, 7)}, 2},
      {"a hole beside a groove", {corner, MakeBlock({6, 6, 7}, 2, 2, 4)}, {MakeBlock({2, -1, 8}, 2, 12, 3)}, 2},
      {"a corner and a hole in a face that stays",
       {corner, MakeBlock({-1, 4, 4}, 3, 2, 2)},
       {MakeRod({3, 0, -1}, 2)},
       2},
      {"a round corner", {MakeRod({10, 0, -1}, 3)}, {MakeRod({0, 0, -1}, 4)}, 2},
      {"the same corner, deeper", {corner}, {MakeCorner(1, -1, 6)}, -1},
  };
  for (const auto& row : rows) {
    for (const bool isSolid : {false, true}) {
      SCOPED_TRACE(std::string(row.name) + (isSolid ? ", solid" : ""));
      const auto finish = [&](VyrBody* shell) { return isSolid ? AsSolid(shell) : shell; };
      const auto oldJournal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
      VyrBody* const oldInput = finish(box_);
      // AsSolid builds on the same shell, so the journal written for the cells of the shell also
      // holds for the solid.
      VyrBody* const oldResult = finish(Remove(box_, row.operation, oldJournal.get()));
      VyrBody* const changed = Remove(box_, row.change);
      // AsSolid makes a new body per call. Reusing oldInput hands over the same object on both
      // sides when nothing has changed.
      VyrBody* const newInput = changed == box_ ? oldInput : finish(changed);
      PlainContext context;
      VyrTopOperator op(factory_, &data_);
      context.SetOperator(&op);
      context.SetRuns({oldInput}, {newInput}, {oldResult}, {oldJournal.get()});
      context.SetScenarioMaxFastRunnable(2);
      ASSERT_EQ(context.CheckContextForFastRun(), row.scenario >= 0 ? VyrFastRunPossible : VyrFastRunImpossible);
      if (row.scenario < 0) continue;
      EXPECT_EQ(context.GetScenarioType(), row.scenario);

      const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
      VyrBody* result = Keep(factory_->CreateBody());
      VyrKroJournalList* report = journal.get();
      context.ConstructPartialResult(result, report);
      // The reference is the full operation on the changed input. Its new cells are different
      // objects, so counts, areas and volumes are compared instead.
      VyrBody* const expected = Remove(changed, row.operation);
      EXPECT_EQ(FindFaults(result), "");
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_EQ(result->GetDimension(), isSolid ? 3 : 2);
      EXPECT_EQ(result->GetNbCells(2), expected->GetNbCells(2));
      EXPECT_EQ(result->GetNbCells(1), expected->GetNbCells(1));
      EXPECT_NEAR(MeasureArea(result), MeasureArea(expected), 1e-6);
      EXPECT_NEAR(MeasureVolume(result), MeasureVolume(expected), 1e-6);
      ExpectFates(newInput, result, *journal);
    }
  }
}

// The old run has cut each face of the first part. Only the second one has changed since.
TEST_F(FastRunUpdate, TakesOverAWholePart) {
  VyrBody* const second = AsShell(Keep(MakeBox(*factory_, {20, 0, 0}, 10, 10, 10)));
  VyrBody* const both = Gather({ShellOf(box_), ShellOf(second)});
  // The pocket goes 3 deep from the roof and takes 2 * 2 * 3 = 12. The two blocks below reach 3
  // into the first box along each axis and take 27 apiece.
  VyrBody* const pocketed = Remove(second, {MakeBlock({24, 4, 7}, 2, 2, 5)});
  const std::vector<Tool> corners{MakeBlock({-1, -1, -1}, 4, 4, 4), MakeBlock({7, 7, 7}, 4, 4, 4)};
  for (const bool isSolid : {false, true}) {
    SCOPED_TRACE(isSolid);
    const auto oldJournal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrBody* const cut = Remove(both, corners, oldJournal.get());
    VyrBody *const oldInput = isSolid ? AsSolid(both) : both, *const oldResult = isSolid ? AsSolid(cut) : cut;
    // The first part is the same object as in the old input, so the change is confined to the
    // second.
    VyrBody* const newInput = Gather({oldInput->GetDomain(1), (isSolid ? AsSolid(pocketed) : pocketed)->GetDomain(1)});
    PlainContext context;
    VyrTopOperator op(factory_, &data_);
    context.SetOperator(&op);
    context.SetRuns({oldInput}, {newInput}, {oldResult}, {oldJournal.get()});
    context.SetScenarioMaxFastRunnable(2);
    EXPECT_EQ(context.CheckVolumicCase(), isSolid);
    ASSERT_EQ(context.CheckContextForFastRun(), VyrFastRunPossible);
    VyrBody* result = Keep(factory_->CreateBody());
    VyrKroJournalList* journal = nullptr;
    context.ConstructPartialResult(result, journal);
    EXPECT_EQ(FindFaults(result), "");
    ASSERT_EQ(result->GetNbDomains(), 2);
    // The old cut of the first part is taken over as it is, not rebuilt.
    EXPECT_EQ(result->GetDomain(1), oldResult->GetDomain(1));
    EXPECT_NEAR(MeasureVolume(result), 2000 - 2 * 27 - 12, 1e-6);
  }
}

// The old run has cut the corners at both ends of a wall, and the opposite wall has lost one since.
TEST_F(FastRunUpdate, TellsWhatComesFromWhere) {
  struct OpenContext : PlainContext {
    using VyrContextForFastRunBoxSolutionExt::classification_;
    using VyrContextForFastRunBoxSolutionExt::edgeManager_;
  } context;
  const auto oldJournal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrBody* const oldResult = Remove(box_, {MakeCorner(1, -1, 7), MakeCorner(-1, -1, -3)}, oldJournal.get());
  VyrBody* const newInput = Remove(box_, {MakeCorner(1, 1, 16)});
  VyrTopOperator op(factory_, &data_);
  context.SetOperator(&op);
  context.SetRuns({box_}, {newInput}, {oldResult}, {oldJournal.get()});
  context.SetScenarioMaxFastRunnable(2);
  ASSERT_EQ(context.CheckContextForFastRun(), VyrFastRunPossible);
  // An edge between the corners belongs to both, half by half.
  const VyrEdgeManagerForFastRun& manager = *context.edgeManager_;
  // The roof edge at y = 0 now runs from x = 3 to 7 between both cuts, so it is split into two
  // pieces, one per corner.
  const VyrKroHashTable* const halves = manager.GetPieces(CellAt<VyrEdge>(oldResult, {5, 0, 10}));
  ASSERT_TRUE(halves);
  EXPECT_EQ(halves->Size(), 2);
  for (void* const half : *halves) {
    const VyrEdge* const facing = manager.GetInputPieceOfResultPiece(static_cast<VyrEdge*>(half));
    EXPECT_EQ(manager.GetOriginOfPiece(facing), CellAt<VyrEdge>(box_, {5, 0, 10}));
    // The map leads from result pieces to input pieces and not back.
    EXPECT_FALSE(manager.GetInputPieceOfResultPiece(facing));
  }

  VyrBody* result = Keep(factory_->CreateBody());
  VyrKroJournalList* journal = nullptr;
  context.ConstructPartialResult(result, journal);
  const VyrPartitionTableForFastRun& partitions = *context.classification_;
  const VyrTopologiesSetForFastRun faces(newInput->GetDomain(1), VyrKindShell);
  // The new input has seven faces. The old corners cut the roof, the floor and the walls y = 0, x
  // = 0 and x = 10, which makes five; left are the wall y = 10 and the new slanted face.
  EXPECT_EQ(faces.SelectByPartitionMask(partitions, VyrPartitionFromOldResult | VyrPartitionMixed).Size(), 5);
  const VyrTopologiesSetForFastRun others =
      faces.SelectByPartitions(partitions, VyrPartitionFromNewInput, VyrPartitionUnchanged);
  EXPECT_EQ(others.Size(), 2);
  VyrBody* const parts = Keep(factory_->CreateBody());
  for (VyrTopology* const shell : others.CreateDomainsInBody(parts, 3, &data_)) {
    parts->AddDomain(static_cast<VyrDomain*>(shell));
  }
  EXPECT_EQ(parts->GetNbDomains(), 1);
  // The wall has lost 4 of its 10 in width, so 6 * 10 = 60, and the slanted face measures 4 *
  // sqrt(2) by 10.
  EXPECT_NEAR(MeasureArea(parts), 60 + 40 * std::sqrt(2), 1e-6);
}

TEST_F(FastRunUpdate, TellsWhetherNewEdgesComeNearTheOldCut) {
  // Both changes cut the roof and the floor, but just the second one also cuts the wall y = 0,
  // which the old corner had cut.
  const Tool corner = MakeCorner(1, -1, 7);
  const struct {
    const char* name;
    Tool change;
    bool isNear;
  } rows[] = {{"the opposite corner", MakeCorner(-1, 1, 7), false},
              {"the corner beside it", MakeCorner(-1, -1, -3), true}};
  for (const auto& row : rows) {
    const auto oldJournal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrBody* const oldResult = Remove(box_, {corner}, oldJournal.get());
    PlainContext context;
    VyrTopOperator op(factory_, &data_);
    context.SetOperator(&op);
    context.SetRuns({box_}, {Remove(box_, {row.change})}, {oldResult}, {oldJournal.get()});
    context.SetScenarioMaxFastRunnable(2);
    context.CheckContextForFastRun();
    EXPECT_EQ(context.isNearOldBorder, row.isNear) << row.name;
  }
}

TEST_F(FastRunUpdate, LeavesOutWhatTheChangeReaches) {
  // The pocket opens on the wall x = 10 between y = 1 and 2. The old slanted face x = 7 + y passes
  // through it, at x = 8 for y = 1 and x = 9 for y = 2, so the change reaches that cut.
  const Tool reached = MakeCorner(1, -1, 7), pocket = MakeBlock({8, 1, 4}, 3, 1, 2);
  VyrBody* const newInput = Remove(box_, {pocket});
  for (const Tool& other : {MakeCorner(-1, 1, 7), MakeCorner(-1, -1, -3)}) {  // the second one cuts the same edges
    const auto oldJournal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrBody* const oldResult = Remove(box_, {reached, other}, oldJournal.get());
    CompletingContext context;
    VyrTopOperator op(factory_, &data_);
    context.SetOperator(&op);
    context.SetRuns({box_}, {newInput}, {oldResult}, {oldJournal.get()});
    context.SetScenarioMaxFastRunnable(3);
    ASSERT_EQ(context.CheckContextForFastRun(), VyrFastRunPossible);
    EXPECT_EQ(context.GetScenarioType(), 3);
    VyrBody* result = Keep(factory_->CreateBody());
    VyrKroJournalList* journal = nullptr;
    context.ConstructPartialResult(result, journal);
    EXPECT_EQ(FindFaults(result), "");
    // CompletingContext prepares no second run, so the reached corner is missing and the result
    // matches the new input with the other corner alone cut.
    EXPECT_NEAR(MeasureArea(result), MeasureArea(Remove(newInput, {other})), 1e-6);
    // The partial result is handed out once; a second request leaves the body empty.
    VyrBody* again = Keep(factory_->CreateBody());
    context.ConstructPartialResult(again, journal);
    EXPECT_EQ(again->GetNbDomains(), 0);
  }
}

TEST_F(FastRunUpdate, IsRefusedWhereTheOldRunDoesNotTellEnough) {
  const Tool corner = MakeCorner(1, -1, 7), other = MakeCorner(1, -1, 5);
  const auto oldJournal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrBody* const oldResult = Remove(box_, {corner}, oldJournal.get());
  VyrBody* const changed = Remove(box_, {MakeBlock({-1, 4, 4}, 3, 2, 2)});
  // The operator has two inputs, the box and the tool. The pocketed box can be followed once
  // scenario 1 is allowed, while a changed tool or a list of another length is refused.
  const struct {
    const char* name;
    VyrListPtrVyrBody newInputs;
    int most;
    VyrFastRunStatus status;
  } rows[] = {
      {"the same", {box_, corner.body}, 0, VyrFastRunPossible},
      {"no scenario is allowed", {changed, corner.body}, 0, VyrFastRunImpossible},
      {"the body", {changed, corner.body}, 1, VyrFastRunPossible},
      {"the tool", {box_, other.body}, 2, VyrFastRunImpossible},
      {"both", {changed, other.body}, 2, VyrFastRunImpossible},
      {"another number", {changed}, 2, VyrFastRunImpossible},
  };
  for (const auto& row : rows) {
    PlainContext context;
    VyrTopOperator op(factory_, &data_);
    context.SetOperator(&op);
    context.SetRuns({box_, corner.body}, row.newInputs, {oldResult}, {oldJournal.get()});
    context.SetScenarioMaxFastRunnable(row.most);
    EXPECT_EQ(context.CheckContextForFastRun(), row.status) << row.name;
  }
}

TEST_F(FastRunUpdate, AVoidGoesIntoTheVolumeAroundIt) {
  // The box starts at x and is centred on the x axis, so the hole from 24 to 26 sits in the middle
  // of the box from 20 to 30.
  const auto make = [&](double x, double side) {
    return ShellOf(Keep(MakeBox(*factory_, {x, -side / 2, -side / 2}, side, side, side)));
  };
  VyrBody* const body = Keep(factory_->CreateBody());
  VyrShell *const first = make(0, 10), *const second = make(20, 10), *const hole = make(24, 2);
  VyrTopologiesSetForFastRun shells(VyrKindVolume);
  // The hole goes in first and with the opposite direction, so its place in the right volume
  // cannot come from the order of insertion.
  shells.Insert(hole, -1);
  shells.Insert(first, 1);
  shells.Insert(second, 1);
  const VyrListPtrVyrTopology volumes = shells.CreateDomainsInBody(body, 1, &data_);
  ASSERT_EQ(volumes.Size(), 2);
  EXPECT_EQ(volumes[1]->GetNbDomains(), 1);
  EXPECT_EQ(volumes[2]->GetDomain(2), hole);

  VyrTopologiesSetForFastRun cells(VyrKindLump);
  for (VyrTopology* volume : volumes) cells.Insert(volume, 1);
  for (VyrTopology* lump : cells.CreateDomainsInBody(body, 1, &data_)) body->AddDomain(static_cast<VyrDomain*>(lump));
  EXPECT_EQ(body->GetNbCells(3), 2);
}
