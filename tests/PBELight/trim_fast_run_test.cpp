/*
 * Trims two shells against each other, once in full and once with the bodies and the journal of an
 * old run at hand, and demands the same result of both. Trim tells the context of the old run,
 * runs, and returns the body, the journal and the reason why a fast run was impossible; ExpectSame
 * then compares bodies and journals. Where the old run cannot serve, the reason is checked and the
 * result must still agree. The last test reads the files that a fast run writes when switches in
 * the environment ask for them.
 */
#include <filesystem>
#include <fstream>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridTest.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrContextForFastRunExt.h"
#include "VyrHybTrim.h"
#include "VyrNurbsSurface.h"
#include "VyrTopCompatible.h"
#include "VyrTopToolsCreateDomains.h"

namespace {

// A wavy sheet of 6 by 6 faces, 60 wide, with a wall through it at x = 25.
class TrimFastRun : public HybridTest {
protected:
  struct Outcome {
    VyrBody* body;
    // Shared ownership keeps the journal of an old run alive for the later fast runs that need it.
    VyrRef<VyrKroJournalList> journal;
    std::string refusal;
  };
  Outcome Trim(const VyrListPtrVyrBody& inputs, VyrHybSelectionMode selection, const VyrListPtrVyrBody* oldInputs,
               const Outcome* old) {
    const std::unique_ptr<VyrHybTrim> trim(
        VyrCreateTopTrimShell(factory_, NewData(), inputs[1], inputs[2], selection, NO_EXTRAPOLATION));
    VyrContextForFastRunExt* const context = trim->GetContextForFastRun(1)->GetExtensible();
    // The old run has to be known before Run: old inputs, new inputs, old result, old journal.
    // Without it the same operator makes a full run.
    if (old) context->SetRuns(*oldInputs, inputs, {old->body}, {old->journal.get()});
    VyrBody* const result = Run(*trim, inputs);
    EXPECT_EQ(context->GetStatus() == VyrFastRunPossible, context->GetReasonOfImpossibility().empty());
    return {result, journal_, context->GetReasonOfImpossibility()};
  }

  VyrBody* MakeWall(double x) { return Keep(MakeSheet(*factory_, {x, 0, -20}, {0, 60, 0}, {0, 0, 40})); }
  // Cuts a round hole; what it does not reach stays the same.
  VyrBody* Pierce(VyrBody* shell, double x, double y, double radius, double depth = 20) {
    // The rod reaches from -depth to depth, so a small depth pierces the bottom of a box that
    // stands on z = 0 and leaves its roof.
    VyrBody* const rod = Keep(
        MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({x, y, -depth}, {0, 0, 1}), radius, 2 * depth)));
    const std::unique_ptr<VyrTopCompatible> cut(VyrCreateCompatibleFull(factory_, &data_, shell, rod));
    cut->Run();
    // The comparison in TakeAway is strict; the small addition also takes faces whose point lies
    // on the rim itself.
    return TakeAway(Keep(cut->GetResult()), x, y, radius + 1e-6);
  }
  // The faces in a round place go.
  VyrBody* TakeAway(VyrBody* all, double x, double y, double radius) {
    VyrListPtrVyrCell faces;
    VyrRawCollint senses;
    for (VyrFace* face : CellsOf<VyrFace>(all)) {
      const VyrMathPoint at = face->GetRepresentativePoint();
      // Distance is taken in x and y alone; height does not count.
      if (std::hypot(at.GetX() - x, at.GetY() - y) < radius) continue;
      short sense = 1;
      // The sense goes along in a second list of the same order, so that the builder learns how
      // each face lay in the old shell. The faces themselves are passed on, not copies, so a face
      // of the first shell can be looked up in the changed one.
      all->Owns(face, &sense);
      faces.Append(face);
      senses.Append(sense);
    }
    VyrBody* const body = Keep(factory_->CreateBody());
    VyrListPtrVyrDomain made;
    std::unique_ptr<VyrTopToolsCreateDomains>(VyrCreateTopCreateDomains(body, faces, senses, made, &data_))->Run();
    return body;
  }

  // Cells of the result that are the cell or come from it.
  static int CountImages(const Outcome& outcome, VyrCell* cell) {
    VyrListPtrVyrGeometry images;
    outcome.journal->FindLasts(cell, images);
    // A cell may turn up in both lookups and then counts once. Images that are not in the result
    // do not count.
    outcome.journal->FindLasts(cell, images, 4);
    images.RemoveDuplicates();
    return std::ranges::count_if(
        images, [&](const VyrGeometry* image) { return static_cast<const VyrCell*>(image)->IsIn(outcome.body); });
  }
  static void ExpectSame(const Outcome& fast, const Outcome& full, const VyrListPtrVyrBody& inputs) {
    ASSERT_TRUE(fast.body && full.body);
    EXPECT_EQ(fast.body->GetNbDomains(), full.body->GetNbDomains());
    EXPECT_EQ(fast.body->GetNbCells(1), full.body->GetNbCells(1));
    EXPECT_EQ(fast.body->GetNbCells(0), full.body->GetNbCells(0));
    const VyrListPtrVyrFace faces = CellsOf<VyrFace>(fast.body), others = CellsOf<VyrFace>(full.body);
    ASSERT_EQ(faces.Size(), others.Size());
    for (int i = 1; i <= faces.Size(); ++i) {  // they come in one order
      VyrMathBox box, other;
      faces[i]->GetBoundingBox(box);
      others[i]->GetBoundingBox(other);
      EXPECT_LT(box.GetCenter().DistanceTo(other.GetCenter()), 1e-6);
      EXPECT_NEAR(box.GetSize().Norm(), other.GetSize().Norm(), 1e-6);
      short side = 1, sense = 1, otherSide = 1, otherSense = 1;
      EXPECT_EQ(faces[i]->GetSurface(&side), others[i]->GetSurface(&otherSide));
      fast.body->Owns(faces[i], &sense);
      full.body->Owns(others[i], &otherSense);
      // The product tells which way a face looks in the body: turned round and owned with the
      // opposite sense, -1 * -1, it is the same as 1 * 1.
      EXPECT_EQ(side * sense, otherSide * otherSense);
    }
    for (const VyrBody* input : inputs) {
      VyrListPtrVyrCell cells;
      input->GetAllCells(cells);
      for (VyrCell* cell : cells) {
        EXPECT_EQ(CountImages(fast, cell), CountImages(full, cell)) << cell->GetTypeName() << cell->GetTag();
      }
    }
  }

  // These initialisers run while the fixture is constructed, so the base class must have factory_
  // ready by then.
  VyrBody* const sheet_ = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, 60, 2), 6, 6));
  VyrBody* const wall_ = MakeWall(25);
};

}  // namespace

TEST_F(TrimFastRun, GivesWhatAFullRunGives) {
  // The faces are 10 wide, so the hole at {5, 35} lies inside one face and the one at {50, 30} on
  // the corner of four. The hole at {22, 35} ends at x = 23, short of the wall at 25, but the wall
  // cuts its face, and that is enough for a refusal.
  const struct {
    const char* name;
    VyrBody *sheet, *wall;
    const char* refusal;
  } rows[] = {
      {"nothing", sheet_, wall_, ""},
      {"a hole on one side", Pierce(sheet_, 5, 35, 2), wall_, ""},
      {"a hole on the other side, over four faces", Pierce(sheet_, 50, 30, 3), wall_, ""},
      {"a face less on one side", TakeAway(sheet_, 5, 35, 3), wall_, ""},
      {"a hole in a face that is cut", Pierce(sheet_, 22, 35, 1), wall_, "The change reaches the other shell."},
      {"another wall", sheet_, MakeWall(26), "The change reaches the other shell."},
  };
  for (const auto& [selection, isSwapped] : {std::pair(POSITIVE_POSITIVE_SIDE, false),
                                             {NEGATIVE_POSITIVE_SIDE, true},
                                             {POSITIVE_NEGATIVE_SIDE_NO_CONFUSION, true}}) {
    const auto arrange = [&](VyrBody* sheet, VyrBody* wall) {
      return isSwapped ? VyrListPtrVyrBody{wall, sheet} : VyrListPtrVyrBody{sheet, wall};
    };
    // One old run on the unchanged bodies serves the whole table. An empty refusal means that the
    // fast run was possible.
    const VyrListPtrVyrBody before = arrange(sheet_, wall_);
    const Outcome old = Trim(before, selection, nullptr, nullptr);
    for (const auto& row : rows) {
      SCOPED_TRACE(row.name + std::string(", selection ") + std::to_string(selection));
      const VyrListPtrVyrBody now = arrange(row.sheet, row.wall);
      const Outcome full = Trim(now, selection, nullptr, nullptr), fast = Trim(now, selection, &before, &old);
      EXPECT_EQ(fast.refusal, row.refusal);
      ExpectSame(fast, full, now);
    }
  }
}

TEST_F(TrimFastRun, AFullRunFollowsWhereTheOldOneCannotServe) {
  const VyrListPtrVyrBody before{sheet_, wall_}, exchanged{wall_, sheet_}, one{sheet_};
  const Outcome old = Trim(before, POSITIVE_POSITIVE_SIDE, nullptr, nullptr);
  // Goes with the journal of the real old run, so that the body alone is wrong.
  const Outcome unknown{Keep(MakeSheet(*factory_, {0, 0, 0}, {1, 0, 0}, {0, 1, 0})), old.journal, ""};
  const struct {
    const char* name;
    const VyrListPtrVyrBody& oldInputs;
    const Outcome& old;
    VyrHybSelectionMode selection;
    const char* refusal;
  } rows[] = {
      {"the shells exchanged", exchanged, old, POSITIVE_POSITIVE_SIDE, "The change reaches the other shell."},
      {"another side", before, old, NEGATIVE_POSITIVE_SIDE, "The old run is unknown or had other options."},
      {"a result of something else", before, unknown, POSITIVE_POSITIVE_SIDE,
       "The old run is unknown or had other options."},
      {"a shell less", one, old, POSITIVE_POSITIVE_SIDE, " ListOfOldInputBodies doesn't contain 2 bodies "},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    // The inputs stay the same in each row; what does not fit is the account of the old run or the
    // side asked for now.
    const Outcome full = Trim(before, row.selection, nullptr, nullptr);
    const Outcome fast = Trim(before, row.selection, &row.oldInputs, &row.old);
    EXPECT_EQ(fast.refusal, row.refusal);
    ExpectSame(fast, full, before);
  }
}

TEST_F(TrimFastRun, KeepsTheSensesOfSolidShells) {
  const auto makeBox = [&](double from) {
    return Keep(MakeFreeShells(MakeBox(*factory_, {from, from, from}, 10, 10, 10)));
  };
  VyrBody *const first = makeBox(0), *const second = makeBox(5);
  VyrBody *const pierced = Pierce(first, 3, 3, 1, 1), *const turned = Pierce(first, 3, 3, 1, 1);
  // The builder of shells chooses their side.
  VyrFace* const roof = CellAt<VyrFace>(first, {5, 5, 10});
  short sense = 1, otherSense = 1;
  first->Owns(roof, &sense);
  pierced->Owns(roof, &otherSense);
  // Both were built alike, so reversing one of them leaves pierced lying like first and turned
  // against it. With senses 1 and -1, for example, pierced is reversed to 1 and turned keeps -1.
  ShellOf(sense == otherSense ? turned : pierced)->Reverse();
  for (const int selection : {1, 2, 3, 4}) {
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(std::to_string(selection) + (isSwapped ? ", exchanged" : ""));
      const auto arrange = [&](VyrBody* changed) {
        return isSwapped ? VyrListPtrVyrBody{second, changed} : VyrListPtrVyrBody{changed, second};
      };
      const auto mode = static_cast<VyrHybSelectionMode>(selection);
      const VyrListPtrVyrBody before = arrange(first);
      const Outcome old = Trim(before, mode, nullptr, nullptr);
      for (VyrBody* const changed : {pierced, turned}) {
        const VyrListPtrVyrBody now = arrange(changed);
        const Outcome full = Trim(now, mode, nullptr, nullptr), fast = Trim(now, mode, &before, &old);
        // The hole at {3, 3} in the bottom is away from the second box, which begins at 5, so the
        // sense alone decides.
        EXPECT_EQ(fast.refusal, changed == pierced ? "" : "A shell was turned round.");
        ExpectSame(fast, full, now);
      }
    }
  }
}

TEST_F(TrimFastRun, WritesATestThatRepeatsIt) {
  const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "trim_fast_run";
  std::filesystem::remove_all(folder);
  std::filesystem::create_directories(folder);
  const VyrListPtrVyrBody before{sheet_, wall_}, now{Pierce(sheet_, 5, 35, 2), wall_};
  const Outcome old = Trim(before, NEGATIVE_POSITIVE_SIDE, nullptr, nullptr);
  const std::pair<const char*, const char*> switches[] = {
      {"TMPDIR", folder.c_str()}, {"VyrDevelopmentStage", "TRUE"}, {"FastRun_ReplayTest", "a \"hole\""}};
  // The old run is over by now, so the switches reach the fast one alone. The quotes in the name
  // test the escaping.
  for (const auto& [name, value] : switches) setenv(name, value, 1);
  const Outcome fast = Trim(now, NEGATIVE_POSITIVE_SIDE, &before, &old);
  for (const auto& [name, value] : switches) unsetenv(name);

  // A missing file reads as an empty string and so fails the comparison.
  const auto read = [&](const char* name) {
    std::ifstream file(folder / name);
    return std::string(std::istreambuf_iterator<char>(file), {});
  };
  std::string call = R"(KroTest_TrimShell_FastRun_3Run(Manager, "a \"hole\"", "TrimShell_a \"hole\".kro", )"
                     "NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION";
  // The tags come in the order old sheet, old wall, new sheet, new wall; the wall is the same body
  // twice.
  for (const VyrBody* const body : {sheet_, wall_, now[1], now[2]}) call += ", " + std::to_string(body->GetTag());
  call += ", FAST_RUN_POSSIBLE, " + std::to_string(old.body->GetTag()) + ", " + std::to_string(fast.body->GetTag()) +
          ", FALSE);\n";
  EXPECT_EQ(read("FastRun_CodeForYrk1.cpp"), call);
  EXPECT_EQ(read("FastRun_CodeForYrk2.cpp"), "group->AddYrk(\"a \\\"hole\\\"\", YrkRqlManager::OK);\n");
  // In the written code the quotes are escaped, in the name of the file they stand as they are.
  EXPECT_NE(read("TrimShell_a \"hole\".kro").find("VyrBody#" + std::to_string(fast.body->GetTag())), std::string::npos);
  std::filesystem::remove_all(folder);
}
