/*
 * Gives the tests of parallels their common steps: joining and healing shells, cutting them,
 * taking borders, and laying wires on them. Each step sets up an operator, runs it and only then
 * fetches the result, which the fixture keeps. A typical test joins sheets, projects a wire down
 * or takes a border, and hands the operator made from it to the common run, which judges the
 * result.
 */
#pragma once
#include "CellsTest.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "JoinedSheets.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrExtractCellsOpe.h"
#include "VyrHybBoundary.h"
#include "VyrHybIntersect.h"
#include "VyrHybProject.h"
#include "VyrHybTrim.h"
#include "VyrKroJournalList.h"
#include "VyrMathDirection.h"
#include "VyrTopHealOperator.h"
#include "VyrTopParallel.h"

// Test of parallels, whose shells are joined of sheets and whose wires are drawn above them.
class ParallelsTest : public CellsTest {
protected:
  VyrBody* Join(const VyrListPtrVyrBody& sheets, double tolerance) { return Keep(JoinSheets(sheets, tolerance)); }
  VyrBody* Heal(VyrBody* shell) {
    const std::unique_ptr<VyrTopHealOperator> heal(VyrCreateTopHealOperator(factory_, &data_, shell));
    // Healing has to be switched on before the run.
    heal->SetGlobalHealing(1);
    heal->Run();
    return Keep(heal->GetResult());
  }
  // Four plates that meet in gaps at the origin; two of them lie higher.
  VyrBody* JoinPlates(double gap, double step) {
    VyrListPtrVyrBody sheets;
    for (const int i : {0, 1}) {
      for (const int k : {0, 1}) {
        // With a gap of 0.04 the plates reach from -40 to 0 and from 0.04 to 40.04 in both
        // directions. Those where i equals k stay at 0 and the other two are raised by step, so
        // neighbours always differ in height and diagonal ones agree.
        const VyrMathPoint corner(i ? gap : -40, k ? gap : -40, i == k ? 0 : step);
        sheets.Append(Keep(MakeSheet(*factory_, corner, {40, 0, 0}, {0, 40, 0})));
      }
    }
    return Join(sheets, 0.15);
  }
  // Of the parallel outside a convex polygon, with sharp corners.
  static double MeasureOutline(const std::vector<VyrMathPoint>& corners, double distance) {
    double length = 0;
    for (std::size_t i = 0, count = corners.size(); i < count; ++i) {
      // The indices wrap round, so the last side is followed by the first and the polygon needs no
      // repeated corner.
      const VyrMathVector along = corners[(i + 1) % count] - corners[i],
                          next = corners[(i + 2) % count] - corners[(i + 1) % count];
      // A sharp corner lengthens both sides that meet there by distance * tan(turn / 2). A square
      // of side 10 at distance 1 turns by 90 degrees, so each side gives 10 + 2 = 12 and the whole
      // 48.
      length += along.Norm() + 2 * distance * std::tan(along.GetAngleTo(next) / 2);
    }
    return length;
  }
  // The tool is turned into shells here, but the part is used as it is, so callers must convert a
  // solid part themselves.
  VyrBody* Cut(VyrBody* part, VyrBody* tool, VyrHybSelectionMode mode) {
    const std::unique_ptr<VyrHybTrim> trim(
        VyrCreateTopTrimShell(factory_, &data_, part, Keep(MakeFreeShells(tool)), mode, NO_EXTRAPOLATION));
    trim->Run();
    return Keep(trim->GetResult());
  }
  VyrBody* Intersect(VyrBody* first, VyrBody* second) {
    const std::unique_ptr<VyrHybIntersect> section(VyrCreateTopIntersect(factory_, &data_, first, second));
    section->Run();
    return Keep(section->GetResult());
  }
  // All of it, smooth or not.
  VyrBody* GetBorder(VyrBody* shell) {
    const std::unique_ptr<VyrHybBoundary> border(
        VyrCreateTopBoundary(factory_, &data_, shell, nullptr, nullptr, NO_CONTINUITY));
    border->Run();
    return Keep(border->GetResult());
  }
  // Of the face with that middle.
  VyrBody* GetBorder(VyrBody* part, const VyrMathPoint& middle) {
    // The part must have at least one face, or there is no element to dereference.
    const VyrListPtr<VyrFace> faces = CellsOf<VyrFace>(part);
    VyrFace* const face = *std::ranges::min_element(
        faces, {}, [&](const VyrFace* one) { return one->GetRepresentativePoint().DistanceTo(middle); });
    // The face becomes a body of its own, so edges it shared with neighbours belong to its border
    // as well.
    const std::unique_ptr<VyrExtractCellsOpe> extraction(
        VyrCreateExtractCellsOpe(factory_, &data_, part, VyrListPtrVyrCell{face}));
    extraction->Run();
    return GetBorder(Keep(extraction->GetResult()));
  }
  // The result is sound and lies on the shell; null where there is no line.
  VyrBody* Run(VyrTopParallel& parallel, VyrBody* shell, VyrKroJournalList* journal) {
    // A status other than 0 marks the test as failed but doesn't stop it, so the result is still
    // examined.
    EXPECT_EQ(parallel.Run(), 0);
    VyrBody* const result = parallel.GetResult(journal);
    if (!result) return nullptr;
    EXPECT_EQ(FindFaults(Keep(result)), "");
    EXPECT_EQ(result->IsLyingOn(shell), 2);
    return result;
  }
  // The direction is -z, so x and y stay: a corner drawn at (30, 20, 9) lands at x = 30, y = 20.
  VyrBody* ProjectDown(VyrBody* wire, VyrBody* shell) {
    VyrMathDirection down(0, 0, -1);
    const std::unique_ptr<VyrHybProject> project(VyrCreateTopProject(factory_, &data_, wire, shell, &down));
    project->Run();
    return Keep(project->GetResult());
  }
};
