/*
 * Drives distance, projection, extrapolation, selection and healing tools on sheets, lines and
 * boxes with simple measures. Each test passes an expected length, area or distance to Compare,
 * with a lambda that builds the bodies, has With make the tool in two ways and applies the same
 * steps to either. Several tools run more than once with changed inputs or limits, so the order of
 * setters and runs matters: the number returned belongs to the last run, while Tell records the
 * states before it.
 */
#include "HostRuns.h"
#include "QuillonAnalysis.h"
#include "QuillonExtrapolation.h"
#include "QuillonGeodesic.h"
#include "QuillonHealing.h"
#include "QuillonJoin.h"
#include "QuillonParallel.h"
#include "QuillonPersistent.h"
#include "QuillonProjection.h"
#include "TestBodies.h"
#include "VyrLayDownOperator.h"
#include "VyrMathConstants.h"
#include "VyrTopDistanceTool.h"

using DrivenToolsTest = HostRunsTest;

// From a floor to a sheet above it, then to a higher one that leans.
TEST_F(DrivenToolsTest, DistancesOfBodies) {
  Compare(5, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    VyrBody* const above = MakeSheet(f, {0, 0, 2}, {10, 0, 0}, {0, 6, 0});
    // The lowest corner of this sheet is (1, 1, 5), right above the floor's point (1, 1, 0), so
    // the least distance is 5. The sheet rises from there to z = 7, which makes the nearest pair
    // of points unique.
    VyrBody* const high = MakeSheet(f, {1, 1, 5}, {3, 0, 1}, {0, 3, 1});
    return run.With(BOTH(DistanceBodyBodyOp, &f, &run.data, floor, above), [&](auto& op) {
      op.Run();
      run.Tell("near", op.GetDistance());
      op.ReplaceBody(above, high);
      op.SetReferencePoint({1, 2, 3});
      VyrMathPoint reference, first, second;
      op.GetReferencePoint(reference);
      // The bodies are now 5 apart, so a limit of 1 leaves nothing to find; the upper bound of 100
      // set after this run lets the next one reach the high sheet.
      op.SetDistanceMax(1);
      op.Run();
      run.Tell("too far", op.GetDistance(), reference);
      op.SetDistanceUpperBound(100);
      op.SetDistanceType(VyrDistanceBodyBody::Minimum);
      op.SetDistanceMode(VyrDistanceBodyBody::General);
      run.Tell("far", op.Run());
      VyrPoint *start = nullptr, *end = nullptr;
      // One overload fills plain coordinates, the other hands out point objects. The latter belong
      // to the factory and are removed by hand once they have been told.
      op.GetPoints(first, second);
      op.GetPoints(start, end);
      VyrCell *cell1 = nullptr, *cell2 = nullptr;
      op.GetSupportCells(cell1, cell2);
      run.Tell("points", first, second, start, end, cell1, cell2);
      for (VyrPoint* const point : {start, end}) f.Remove(point);
      return op.GetDistance();
    });
  });
}

TEST_F(DrivenToolsTest, LeastDistances) {
  Compare(5, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    VyrBody* const above = MakeSheet(f, {0, 0, 2}, {10, 0, 0}, {0, 6, 0});
    VyrBody* const high = MakeSheet(f, {1, 1, 5}, {3, 0, 1}, {0, 3, 1});
    return run.With(BOTH(DistanceMinTopo, &f, &run.data, floor, above, VyrSkillAdvanced), [&](auto& op) {
      op.Run();
      run.Tell("near", op.GetDistance());
      // The same operator goes on with a new second body: the distance of 2 from the first run no
      // longer holds, and the new one is 5.
      op.ReplaceBody(above, high);
      op.SetDistanceMax(1);
      op.Run();
      run.Tell("too far", op.GetDistance(), op.GetPointComputationMode());
      // Both settings have to come before the last run: the limit must exceed 5 for a solution to
      // be found, and the points have to be asked for before GetPoints can give them. They are
      // dereferenced below, so that run must succeed.
      op.SetDistanceMax(100);
      op.SetPointComputationMode(true);
      run.Tell("far", op.Run(), op.GetPointComputationMode());
      VyrPoint *start = nullptr, *end = nullptr;
      op.GetPoints(start, end);
      VyrCell *cell1 = nullptr, *cell2 = nullptr;
      op.GetSupportCells(cell1, cell2);
      run.Tell("points", start, start->GetMathPoint(), end, end->GetMathPoint(), cell1, cell2);
      for (VyrPoint* const point : {start, end}) f.Remove(point);
      return op.GetDistance();
    });
  });
}

// A point inside a box, 1 below its lid, and one beside it.
TEST_F(DrivenToolsTest, DistancesOfPoints) {
  Compare(3, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const box = MakeBox(f, {0, 0, 0}, 10, 10, 10);
    return run.With(BOTH(DistancePointBody, box, &run.data), [&](auto& op) {
      const auto distance = [&] {
        // The two kinds of operator name this method differently. As op has a deduced type, the
        // branch that doesn't fit is dropped when the lambda is instantiated, and one body serves
        // both.
        if constexpr (requires { op.GetResultDistance(); }) {
          return op.GetResultDistance();
        } else {
          return op.GetDistance();
        }
      };
      const auto tell = [&] {
        VyrMathPoint point, result;
        op.GetPoint(point);
        if constexpr (requires { op.GetResultMathPoint(result); }) {
          op.GetResultMathPoint(result);
        } else {
          op.GetResultPoint(result);
        }
        VyrPoint* const made = op.GetResultPoint();
        // The start value is neither 0 nor 1, so it shows in what is told when the call leaves its
        // argument alone.
        unsigned char isNormal = 7;
        const int unknown = op.GetNormalProjectionInfo(isNormal);
        run.Tell("point", op.GetSignMode(), point, distance(), result, made, op.GetResultCell(), unknown, isNormal);
        // A run that finds nothing within its bound may have no point to give, so only one that
        // was made is removed.
        if (made) f.Remove(made);
      };
      // Five runs follow on one operator: three sign modes for the inner point, then two bounds
      // for the outer one.
      op.ActivateMultipleUse(true);
      op.EnableNormalProjectionInfo();
      op.SetPoint({5, 5, 9});
      for (const auto mode : {VyrDistanceSignModeSigned, VyrDistanceSignModeUnsigned, VyrDistanceSignModeZero}) {
        op.SetSignMode(mode);
        op.Run(), tell();
      }
      // The side of the box is at x = 10, so this point is 3 away: out of reach for the bound of
      // 1, within that of 9. The last sign mode of the loop still applies, and the final run gives
      // the 3 that is returned.
      op.SetPoint({13, 5, 5});
      op.SetDistanceUpperBound(1);
      op.Run(), tell();
      op.SetDistanceUpperBound(9);
      op.Run(), tell();
      return distance();
    });
  });
}

// A line on a bend goes on over its next face.
TEST_F(DrivenToolsTest, Extrapolations) {
  Compare(8, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    VyrBody* const line = MakePolyline(f, {{2, 1, 0}, {7, 1, 0}});
    return run.With(BOTH(ExtrapolOpWireOnShell, &f, &run.data, line, floor), [&](auto& op) {
      op.SetJournalFromEdges();
      op.SetNoSelfIntersectionCheck();
      op.SetUseExistingGeometry(1);
      // Only the end at x = 7 is named. It goes on to the border of the floor at x = 10 while the
      // start stays at x = 2, so the length grows from 5 to 8; with both ends extended it would be
      // 10.
      op.Append(CellAt<VyrVertex>(line, {7, 1, 0}), 0);
      op.SetFreezeMode(VyrBodyFreezeOff);
      run.Tell("freezes", op.GetFreezeMode());
      return run.Run(op);
    });
  });
}

TEST_F(DrivenToolsTest, LaidWires) {
  Compare(5, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    // The line floats 0.05 above the floor, within the tolerance of 0.1 set below. Its steps of 3
    // and 4 give a length of 5, which laying it down keeps.
    VyrBody* const line = MakePolyline(f, {{1, 1, 0.05}, {4, 5, 0.05}});
    // The constructor takes one argument more than the builder's method, so the two makers are
    // written out.
    return run.With([&] { return new VyrLayDownOperator(&f, &run.data, line, floor, 1); },
                    [&](Builder& builder) { return builder.VyrPGMCreateLayDownOperator(&f, &run.data, line, floor); },
                    [&](auto& op) {
                      const auto tellOptions = [&] {
                        run.Tell("options", op.GetTolerance(), op.GetSimplificationMode(), op.GetCheckReport(),
                                 op.GetSuppressFlattenDomainMode());
                      };
                      // Told once before any setter, for the defaults, and again after each one,
                      // so a setter that changes another option shows up.
                      tellOptions();
                      op.SetTolerance(0.1), tellOptions();
                      op.SetSimplificationMode(1), tellOptions();
                      op.SetCheckReport(1), tellOptions();
                      op.SetSuppressFlattenDomainMode(1), tellOptions();
                      op.SetRemoveArtefacts(1);
                      op.SetJournalType(VyrKroJournal::Creation);
                      op.ActivateOldJournal();
                      const double length = run.Run(op);
                      run.Tell("diagnostic", op.GetDiagnostic(), op.GetAnalysis());
                      return length;
                    });
  });
}

TEST_F(DrivenToolsTest, NearestImages) {
  Compare(5, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    // The floor gets a second sheet at z = 4, only 1 from the lines at z = 3, while the first is 3
    // away.
    floor->AddDomain(MakeSheet(f, {0, 0, 4}, {10, 0, 0}, {0, 6, 0})->GetDomain(1));
    VyrBody* const lines = MakePolyline(f, {{1, 1, 3}, {9, 1, 3}});
    lines->AddDomain(MakePolyline(f, {{1, 1, 3}, {4, 5, 3}})->GetDomain(1));
    return run.With(BOTH(TopEuclideanProjection, &f, &run.data, lines, floor, nullptr), [&](auto& op) {
      // Domains pick the second line and the lower sheet, although the other sheet is nearer. The
      // distance of 3 is within the maximum of 3.5, and the length of 5 tells this line from the
      // first, which has 8.
      op.SetDomainToProject(lines->GetDomain(2));
      op.SetDomainSupport(floor->GetDomain(1));
      op.SetBestSolWanted(1);
      op.SetMaxDistance(3.5);
      const double length = run.Run(op);
      VyrDomain* const image = run.result->GetDomain(1);
      run.Tell("image", op.GetMaxDistance(), op.GetDistance(image), op.GetLine(image));
      return length;
    });
  });
}

TEST_F(DrivenToolsTest, ExtractedAndSelectedCells) {
  Compare(500, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const box = MakeBox(f, {0, 0, 0}, 10, 10, 10);
    const VyrListPtrVyrCell lid{CellAt<VyrFace>(box, {5, 5, 10})};
    return run.With(BOTH(ExtractCellsOpe, &f, &run.data, box, lid), [&](auto& op) {
      // The complement of the lid is wanted: five of the six faces, 5 * 100 = 500.
      op.SetComplementaryMode(true);
      op.SetDomainsOrientationPriority({ShellOf(box)});
      const double area = run.Run(op);
      VyrListPtrVyrCell inverted;
      run.Tell("inverted", op.GetInvertedCells(inverted), inverted);
      return area;
    });
  });
  Compare(40, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const box = MakeBox(f, {0, 0, 0}, 10, 10, 10);
    // The two given edges lead along the lid to the corner (10, 10, 10). The guide goes down from
    // there and the stop follows at the bottom, so four edges of 10 make the expected 40, with the
    // stop counted in.
    const VyrListPtrVyrEdge first{CellAt<VyrEdge>(box, {5, 0, 10}), CellAt<VyrEdge>(box, {10, 5, 10})},
        guide{CellAt<VyrEdge>(box, {10, 10, 5})}, stop{CellAt<VyrEdge>(box, {10, 5, 0})};
    const VyrListPtrVyrEdge* const none = nullptr;
    return run.With(BOTH(SelectEdgeOpe, &run.data, box, first, CSE_CHAIN_EDGE, none, none), [&](auto& op) {
      op.SetGuideEdges(guide);
      op.SetStoppingEdges(stop);
      op.SetTangencyMaxAngle(0.1);
      op.Run();
      VyrListPtrVyrEdge selected;
      VyrCellHashTable table;
      op.GetSelectedResult(selected);
      op.GetSelectedResult(table);
      run.Tell("selected", selected, table.Size(), op.GetSelectedResult()->Size());
      return 10.0 * selected.Size();
    });
  });
}

// Two sheets with a gap of 0.02 between them.
TEST_F(DrivenToolsTest, HealedGaps) {
  // The sheets have 100 each, and closing the gap adds a strip of 0.02 * 10 = 0.2.
  Compare(200.2, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrListPtrVyrBody sheets{MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}),
                             MakeSheet(f, {10.02, 0, 0}, {0, 0, 10}, {0, 10, 0})};
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(&f, &run.data, &sheets));
    // The tolerance must exceed the gap of 0.02 for the sheets to be joined across it. The healing
    // triggers below are far smaller, 0.001, so the gap left in the joined body counts as one to
    // heal.
    join->SetTolerance(0.05);
    join->Run();
    VyrBody* const joined = join->GetResult();
    return run.With(BOTH(TopologicalHealing, &f, &run.data, joined, ShellOf(joined)), [&](auto& op) {
      op.AddScarEdge(CellAt<VyrEdge>(joined, {10, 5, 0}));
      op.AddScarVertex(CellAt<VyrVertex>(joined, {10, 0, 0}));
      op.AddFrozenEdge(CellAt<VyrEdge>(joined, {0, 5, 0}));
      op.SetEdgeGapTriggerValue(0.001);
      op.SetVertexGapTriggerValue(0.001);
      op.SetSurfaceExtrapolationLevel(1);
      return run.Run(op);
    });
  });
}
