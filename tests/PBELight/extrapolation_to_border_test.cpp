/*
 * Runs the operator that prolongs a wire on a shell until it reaches the border, and checks
 * length, journal, replay and refusals. The wire is either laid down beforehand by Lay or handed
 * to the operator as it is. Where nothing is prolonged the input wire itself comes back, which
 * decides whether a result has to be kept separately.
 */
#include <sstream>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridTest.h"
#include "PrimitiveFactories.h"
#include "Replays.h"
#include "TestBodies.h"
#include "VyrExtrapolWireToShellBoundary.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrPlane.h"
#include "VyrReportedCells.h"
#include "VyrTopLayDownWiresOnShell.h"

namespace {

class ExtrapolationToBorder : public HybridTest {
protected:
  VyrBody* Lay(VyrBody* shell, VyrBody* line) {
    VyrTopLayDownWiresOnShell lay(factory_, nullptr, nullptr, Keep(line), shell);
    lay.Run();
    return Keep(lay.GetResult());
  }
};

TEST_F(ExtrapolationToBorder, LaysItsWireDownFirst) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const free = Keep(MakePolyline(*factory_, {{2, 2, 0}, {4, 2, 0}}));
  // The wire lies in the plane of the sheet, so a tolerance of zero must do as well. From x = 2 to
  // 4 it grows to x = 0 to 10, hence the length 10.
  for (const double tolerance : {0.01, 0.0}) {
    const std::unique_ptr<VyrExtrapolWireToShellBoundary> op(
        VyrCreateExtrapolWireToShellBoundary(factory_, &data_, free, sheet, DYN_TANGENT_DIRECTION));
    op->SetToleranceForLayDown(tolerance);
    op->Run();
    VyrBody* const result = Keep(op->GetResult());
    EXPECT_TRUE(op->GetExtrapolationDone());
    EXPECT_NEAR(MeasureLength(result), 10, 1e-6);
    EXPECT_EQ(result->IsLyingOn(sheet), 2);
  }
}

TEST_F(ExtrapolationToBorder, GivesOneWireFromBorderToBorder) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const grid = Keep(MakeGridShell(*factory_, 2));
  const double across = 30 + 2.5 * VyrPI;
  // An arc of radius 5 about the middle of a side goes on as a half circle, or straight on along its tangents.
  const VyrMathAxis middle({5, 0, 0});
  // The arc spans 60 to 120 degrees, and a new body is made per call because two cases use it.
  const auto makeArc = [&] { return MakeArcs(*factory_, middle, 5, VyrPI / 3, 2 * VyrPI / 3, 1); };
  // The arc measures 5 pi / 3, about 5.236. It ends at x = 2.5 and 7.5 with a slope of 30 degrees,
  // so 2.5 / cos 30 = 2.887 is left to the side at both ends, together 10 / sqrt(3) = 5.774.
  const double tangent = 5 * VyrPI / 3 + 10 / std::sqrt(3);
  const struct {
    const char* name;
    VyrBody* shell;
    VyrBody* wire;
    VyrDynExtrapolationMode mode;
    double length;
    bool isDone;
  } cases[] = {
      {"both ends", bend, MakePolyline(*factory_, {{6, 2, 0}, {2, 2, 0}}), DYN_TANGENT_DIRECTION, across, true},
      {"one end", bend, MakePolyline(*factory_, {{0, 2, 0}, {4, 2, 0}}), DYN_TANGENT_DIRECTION, across, true},
      {"almost there along an edge", grid, MakePolyline(*factory_, {{0.008, 10, 0}, {15, 10, 0}}),
       DYN_TANGENT_DIRECTION, 20, true},
      {"no end", sheet, MakePolyline(*factory_, {{0, 2, 0}, {10, 2, 0}}), DYN_TANGENT_DIRECTION, 10, false},
      {"not wanted", sheet, MakePolyline(*factory_, {{2, 2, 0}, {4, 2, 0}}), DYN_NO_EXTRAPOLATION, 2, false},
      {"in curvature", sheet, makeArc(), DYN_CURVATURE_EXTRAPOLATION, 5 * VyrPI, true},
      {"in tangency", sheet, makeArc(), DYN_TANGENT_DIRECTION, tangent, true},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const wire = Lay(it.shell, it.wire);
    // A journal of its own per case, since HasItems below must speak of this run alone.
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrTopData data(level_, journal.get());
    const std::unique_ptr<VyrExtrapolWireToShellBoundary> op(
        VyrCreateExtrapolWireToShellBoundary(factory_, &data, wire, it.shell, it.mode));
    // The lambda runs op itself, so its result can be read as soon as the record has been
    // reloaded.
    const auto replayed = ReloadFromRecord<VyrExtrapolWireToShellBoundary>(factory_, [&] { op->Run(); });
    ASSERT_TRUE(replayed);
    VyrBody* const result = op->GetResult();
    EXPECT_EQ(op->GetExtrapolationDone(), it.isDone);
    EXPECT_EQ(result == wire, !it.isDone);
    EXPECT_EQ(journal->HasItems(), it.isDone);
    // An unprolonged result is the wire that Lay has already kept.
    EXPECT_EQ(FindFaults(it.isDone ? Keep(result) : result), "");
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), it.length, 1e-3);
    // A wire from border to border parts the shell in two. "No end" reaches both borders from the
    // outset, so the mode rather than isDone tells when the shell stays whole.
    EXPECT_EQ(CutCopy(it.shell, result).GetPacks().size(), it.mode == DYN_NO_EXTRAPOLATION ? 1u : 2u);
    VyrListPtrVyrCell cells;
    if (it.isDone) VyrGetReportedCells(result, cells);
    for (VyrCell* const cell : cells) {
      VyrListPtrVyrGeometry origins;
      journal->FindFirsts(cell, origins, 1);
      const auto isOfWire = [&](VyrGeometry* origin) { return static_cast<VyrCell*>(origin)->IsIn(wire); };
      EXPECT_TRUE(std::any_of(origins.begin(), origins.end(), isOfWire)) << cell->GetTypeName();
    }

    replayed->Run();
    if (it.isDone) Keep(replayed->GetResult());
    EXPECT_TRUE(HasOutputOf(factory_, *op, *replayed));
  }
}

TEST_F(ExtrapolationToBorder, RefusesAWireThatRunsIntoItself) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  // The last leg heads down along x = 5 from (5, 5) and would meet the first leg at (5, 3) before
  // it got to the border.
  VyrBody* const hook = Lay(sheet, MakePolyline(*factory_, {{0, 3, 0}, {8, 3, 0}, {8, 8, 0}, {5, 8, 0}, {5, 5, 0}}));
  const std::unique_ptr<VyrExtrapolWireToShellBoundary> op(
      VyrCreateExtrapolWireToShellBoundary(factory_, &data_, hook, sheet, DYN_TANGENT_DIRECTION));
  EXPECT_EQ(GetErrorOf([&] { op->Run(); }), "TopOpInSmartProjectWithExtrapolationInfiniteSurface_ERR_6632");
}

// A closed wire has no end that could go on.
TEST_F(ExtrapolationToBorder, NeedsABorderForOpenWiresOnly) {
  VyrBody* const ring = Keep(MakePolyline(*factory_, {{2, 2, 0}, {6, 2, 0}, {6, 6, 0}}, true));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 2, 0}, {6, 2, 0}}));
  const auto makeBox = [&] { return MakeBox(*factory_, VyrMathO, 10, 10, 10); };
  const struct {
    const char* error;
    VyrBody* support;
  } cases[] = {
      {"TopOpInSmartProjectWithExtrapolationInfiniteSurface_ERR_6631",
       VyrCreateSkin(factory_, &data_, factory_->CreatePlane(VyrMathPlane(VyrMathO)), nullptr)},
      {"TopOpInBoundaryClosedBody", MakeFreeShells(makeBox())},
      {"TopOpIntHybOpUnexpectedOperatorInput_ERR_7550", makeBox()},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.error);
    Keep(it.support);
    // The checks after Run are reached with the closed ring. With the open line Run throws first,
    // and the error depends on the support: a plane without limits, a closed shell or a solid.
    const auto prolong = [&](VyrBody* wire) {
      const std::unique_ptr<VyrExtrapolWireToShellBoundary> op(
          VyrCreateExtrapolWireToShellBoundary(factory_, &data_, wire, it.support, DYN_TANGENT_DIRECTION));
      op->Run();
      EXPECT_FALSE(op->GetExtrapolationDone());
      EXPECT_EQ(op->GetResult(), wire);
    };
    prolong(ring);
    EXPECT_EQ(GetErrorOf([&] { prolong(line); }), it.error);
  }
}

}  // namespace
