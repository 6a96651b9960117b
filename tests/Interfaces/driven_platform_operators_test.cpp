/*
 * Drives topological operators on small boxes and sheets whose measures can be worked out by hand.
 * Each test gives Compare an expected number and a lambda that builds bodies in the run's factory,
 * passes two ways of making the operator to With and uses the operator through one generic lambda.
 * The number returned is an area, a sum of position codes or a count of clashes, and Tell adds the
 * details that such a number can't show. Options are set before the Run that has to heed them, and
 * results are read after it.
 */
#include "HostRuns.h"
#include "TestBodies.h"
#include "VyrRecomposeShells.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSmartifyBody.h"
#include "VyrSurface.h"
#include "VyrTopClashOperator.h"
#include "VyrTopPositionPtFaceOperator.h"
#include "VyrTopSewSkin.h"

using DrivenPlatformOperatorsTest = HostRunsTest;

// A box of 4 within one of 10, and one of 2 beside them, all as shells of one body.
TEST_F(DrivenPlatformOperatorsTest, RecomposedShells) {
  // Every call builds the three boxes afresh, so one choice of shells can't affect the next. Their
  // areas are 600, 96 and 24, so the expected sum shows which shells are left.
  const auto recompose = [&](double area, const auto& name) {
    Compare(area, [&](HostRun& run) {
      VyrGeoFactory& f = *run.factory;
      VyrBody* const boxes = MakeFreeShells(MakeBox(f, {0, 0, 0}, 10, 10, 10));
      // Domains count from 1 and these are added behind the first: the box of 4 becomes domain 2,
      // the box of 2 domain 3.
      boxes->AddDomain(MakeFreeShells(MakeBox(f, {3, 3, 3}, 4, 4, 4))->GetDomain(1));
      boxes->AddDomain(MakeFreeShells(MakeBox(f, {20, 0, 0}, 2, 2, 2))->GetDomain(1));
      return run.With(BOTH_OF(PlatformBuilder, RecomposeShells, &f, &run.data, boxes), [&](auto& op) {
        name(op, *boxes);
        VyrShell *first = nullptr, *second = nullptr;
        const int conflicts = op.GetConflictingShells(first, second);
        run.Tell("conflicts", conflicts, first, second);
        // A conflict between the lists skips the Run, and 0 stands for the area that was not made.
        return conflicts ? 0 : run.Run(op);
      });
    });
  };
  const auto shell = [](const VyrBody& boxes, int i) { return static_cast<VyrShell*>(boxes.GetDomain(i)); };
  recompose(600 + 24, [](auto& op, const VyrBody&) { op.RemoveInternalShells(); });
  recompose(96, [&](auto& op, const VyrBody& boxes) {
    VyrListPtrVyrShell inner{shell(boxes, 2)};
    op.SetShellsToKeep(inner);
  });
  recompose(600 + 24, [&](auto& op, const VyrBody& boxes) {
    VyrListPtrVyrShell inner{shell(boxes, 2)};
    op.SetShellsToRemove(inner);
  });
  // A face stands for its whole shell here: the point lies on the lid of the box of 2, and all six
  // faces of that box stay, 6 * 4 = 24.
  recompose(24, [&](auto& op, const VyrBody& boxes) {
    VyrListPtrVyrFace lid{CellAt<VyrFace>(&boxes, {21, 1, 2})};
    op.SetShellsToKeep(lid);
  });
  recompose(600 + 96, [&](auto& op, const VyrBody& boxes) {
    VyrListPtrVyrFace lid{CellAt<VyrFace>(&boxes, {21, 1, 2})};
    op.SetShellsToRemove(lid);
  });
  // Cells are kept by themselves, without the rest of their shell: one lid of 10 by 10 is left,
  // 100 and not 600.
  recompose(100, [&](auto& op, const VyrBody& boxes) {
    VyrListPtrVyrCell lid{CellAt<VyrFace>(&boxes, {5, 5, 10})};
    op.SetCellsToKeep(lid);
  });
  recompose(0, [&](auto& op, const VyrBody& boxes) {
    VyrListPtrVyrShell inner{shell(boxes, 2)};
    op.SetShellsToKeep(inner);
    op.SetShellsToRemove(inner);
  });
}

// In the middle of a face, on its border and beside it.
TEST_F(DrivenPlatformOperatorsTest, PlacesOnAFace) {
  Compare(-1 + 2 + 1, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrFace* const face = CellsOf<VyrFace>(MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}))[1];
    const VyrSurface* const plane = face->GetSurface();
    // The plane goes on beyond the face, so points outside the face have parameters too. The face
    // ends at x = 10: the second point is 0.05 past that border, within the tolerance of 0.1, and
    // the third is 2 past it.
    VyrSurParam places[3];
    const VyrMathPoint points[] = {{5, 5, 0}, {10.05, 5, 0}, {12, 5, 0}};
    for (const int i : {0, 1, 2}) plane->GetParam(points[i], places[i]);
    return run.With([&] { return VyrCreateTopPositionPtFaceOperator(&f, &run.data, 1, places, face); },
                    [&](PlatformBuilder& builder) {
                      return builder.VyrKroCreateTopPositionPtFaceOperator(&f, &run.data, 1, places, face);
                    },
                    [&](auto& op) {
                      op.SetPoints(3, places);
                      op.SetTolerance(0.1);
                      op.Run();
                      // Other codes could also add up to 2, so each position is told as well as
                      // summed.
                      double sum = 0;
                      for (int i = 0; i < op.GetNbPositions(); ++i) {
                        run.Tell("position", op.GetPositions()[i]);
                        sum += op.GetPositions()[i];
                      }
                      return sum;
                    });
  });
}

TEST_F(DrivenPlatformOperatorsTest, ClashesAndSeams) {
  Compare(1, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    // The boxes touch in the plane x = 10, for y from 5 to 10, and have no volume in common. The
    // expected 1 means that just one of the two runs below finds a clash.
    VyrBody* const box = MakeBox(f, {0, 0, 0}, 10, 10, 10);
    VyrBody* const next = MakeBox(f, {10, 5, 0}, 10, 10, 10);
    return run.With(BOTH_OF(PlatformBuilder, TopClashOperator, &f, &run.data, box, next), [&](auto& op) {
      double nbClashes = 0;
      for (const bool countsContact : {false, true}) {
        op.SetOption(countsContact);
        op.SetQuickAnswer(!countsContact);
        op.Run();
        run.Tell("clashes", op.IsClashing());
        nbClashes += op.IsClashing();
      }
      VyrKroOutput out(run.told);
      run.data.GetJournal()->Dump(out);
      return nbClashes;
    });
  });
  Compare(200, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    // The sheets meet along x = 10 without overlap, so the sewn skin has the area of both, 100 +
    // 100.
    VyrBody* const left = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 10, 0});
    VyrBody* const right = MakeSheet(f, {10, 0, 0}, {10, 0, 0}, {0, 10, 0});
    return run.With(BOTH_OF(PlatformBuilder, SewSkin, &f, &run.data, left, right), [&](auto& op) {
      op.SetTolerance(0.05);
      return run.Run(op);
    });
  });
}

// Two bodies like one box, each with a lid of its own: one gets the lid of the other.
TEST_F(DrivenPlatformOperatorsTest, SharedFaces) {
  Compare(600, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const box = MakeBox(f, {0, 0, 0}, 10, 10, 10);
    VyrCell* const lid = CellAt<VyrFace>(box, {5, 5, 10});
    VyrBody* copies[2];
    VyrRef<VyrKroJournalList> journals[2];
    // The lid is touched before its duplicator is made and reset after the run, so both passes
    // start from the same state. The journals live outside the loop because the operator below is
    // given both.
    for (const int i : {0, 1}) {
      journals[i] = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList());
      VyrTopData data(nullptr, journals[i].get());
      copies[i] = f.CreateBody();
      lid->Touch(box);
      std::unique_ptr<VyrSmartBodyDuplicator>(copies[i]->CreateSmartDuplicator(box, &data))->Run();
      lid->ResetTouched();
    }
    return run.With(BOTH_OF(PlatformBuilder, SmartifyBodyUsingJournals, &f, &run.data, copies[0], copies[1],
                            journals[0].get(), journals[1].get()),
                    [&](auto& op) {
                      // Six faces of 100 give 600 whichever lid the second copy has, so the face
                      // found at its top is told too.
                      const double area = run.Run(op);
                      VyrListValVyrUnicodeString faults, shared;
                      run.Tell("sound", op.CheckAfterRun(faults, shared));
                      run.Tell("faults", faults.Size(), shared.Size(), CellAt<VyrFace>(copies[1], {5, 5, 10}));
                      return area;
                    });
  });
}
