/*
 * Sweeps profiles along centers that the subclasses supply themselves: a given wire with corners,
 * a stack of separate heights, and a line whose start reuses the profile. Each subclass overrides
 * SweepCnt, through which the base class obtains its center, and sets what else the run needs
 * there or in the constructor. The tests then compare cells, areas and volumes with values worked
 * out by hand, and check which journal the reports reach and which paths are refused.
 */
#include "SweepTest.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrPGMExtruder.h"

namespace {

// Moves the profile along a wire of lines without turning it.
class PathSweep : public VyrSweepBasic {
public:
  PathSweep(VyrGeoFactory* factory, VyrTopData* data, VyrBody* profile, VyrBody* path)
      : VyrSweepBasic(factory, data, profile, path, VyrSweepInternalAlongBody),
        extruder_(VyrPGMCreateExtruderByLine(factory, VyrMathO, nullptr)) {
    // This waits for the constructor body because the definition needs the extruder, which is
    // built only after the base class.
    definition_ = std::make_unique<VyrSweepGeo2Def>(extruder_.get());
  }
  PathSweep(VyrGeoFactory* factory, VyrBody* profile, VyrBody* path, VyrKroJournalList* journal)
      : VyrSweepBasic(factory, profile, path, journal, VyrSweepInternalAlongBody),
        extruder_(VyrPGMCreateExtruderByLine(factory, VyrMathO, nullptr)) {
    definition_ = std::make_unique<VyrSweepGeo2Def>(extruder_.get());
  }

protected:
  VyrBody* SweepCnt(VyrGeoFactory*) override { return center_; }
  // A vertex with fewer than two path edges is an end and counts as smooth; one between two edges
  // is treated as a corner.
  bool IsCenterVertexC1(const VyrVertex* vertex) const override { return vertex->GetNbBoundedCells(center_) < 2; }

private:
  std::unique_ptr<VyrPGMExtruder> extruder_;
};

}  // namespace

using Path = SweepTest;

TEST_F(Path, HasCorners) {
  const auto path = [&](const std::vector<VyrMathPoint>& points) { return Keep(MakePolyline(*factory_, points)); };
  VyrBody* const bend = path({{0, 0, 0}, {0, 0, 5}, {0, 4, 8}});
  // The same path run backwards: the edges of the bend are added in opposite order and sense, so
  // both wires share their cells.
  VyrBody* const against = Keep(factory_->CreateBody());
  VyrWire* const wire = against->CreateWire();
  for (const int i : {2, 1}) wire->AddCell(VyrCellsOf<VyrEdge>(bend)[i], -1);
  against->AddDomain(wire);
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {4, 0, 0}, {0, 3, 0}));
  VyrBody* const line = path({{0, 0, 0}, {4, 0, 0}});
  for (VyrBody* const center : {bend, against}) {
    PathSweep solid(factory_, &data_, sheet, center), wall(factory_, &data_, line, center);
    // Both legs are 5 long, the second rising 3 and moving 4 along y. The sides of length 4 sweep
    // 20 on each leg, the sides of length 3 sweep 15 and then only 9, as they lean along the path.
    // The volume is base times height, 12 * 8, since the profile is not turned.
    Check({"", nullptr, {12, 20, 10}, 2 * (12 + 15 + 9) + 4 * (5 + 5) * 2, 12 * 8}, Run(solid));
    Check({"", nullptr, {6, 7, 2}, 4 * (5 + 5)}, Run(wall));
  }
  VyrKroJournalList journal(level_);
  PathSweep reported(factory_, line, bend, &journal);
  // The constructor that takes a journal must give the same wall as the one that takes the data.
  Check({"", nullptr, {6, 7, 2}, 4 * (5 + 5)}, Run(reported));
  VyrListPtrVyrKroJournal reports;
  journal.SearchReportsAbout(VyrCell::kTypeId, reports);
  EXPECT_GT(reports.Size(), 0);
  for (VyrBody* const profile : {sheet, line}) {
    // The second leg goes down again from 5 to 2, so the profile would run back through what it
    // has swept.
    PathSweep back(factory_, &data_, profile, path({{0, 0, 0}, {0, 0, 5}, {1, 0, 2}}));
    back.SetSurfacicResult(0);
    EXPECT_THROW(back.Run(), VyrTopOpInError);
  }
}

namespace {

// A prism over several heights, each from its first to its last one.
class StackedPrism : public VyrPrismBasic {
public:
  // One height range; the flag is passed on to AddSection and leaves out the two end faces.
  struct Storey {
    double from, to;
    bool leavesCapsOut;
  };
  // The range from 0 to 1 only satisfies the base class; the heights in use come from the storeys.
  StackedPrism(VyrGeoFactory* factory, VyrTopData* data, VyrBody* profile, std::vector<Storey> storeys)
      : VyrPrismBasic(factory, data, profile, {0, 0, 1}, 0, 1), storeys_(std::move(storeys)) {}
  // Nothing of the result comes into the caller's journal.
  VyrKroJournalList* ReportApart() {
    // The preparation journal becomes the current one, so this has to be called before the run.
    // The returned report is read afterwards.
    SetCurrentJournal(GetPreparationJournal());
    return GetPreparationJournal()->GetReport();
  }

protected:
  // Adds a section for each storey and returns the last center, so the list must not be empty.
  VyrBody* SweepCnt(VyrGeoFactory* factory) override {
    VyrBody* center = nullptr;
    for (const Storey& it : storeys_) {
      center = MakePolyline(*factory, {{0, 0, it.from}, {0, 0, it.to}});
      AddSection(center, it.leavesCapsOut);
    }
    return center;
  }

private:
  std::vector<Storey> storeys_;
};

// A prism that stands on its profile.
class StandingPrism : public VyrPrismBasic {
public:
  using VyrPrismBasic::VyrPrismBasic;

protected:
  VyrBody* SweepCnt(VyrGeoFactory* factory) override {
    VyrBody* const center = VyrPrismBasic::SweepCnt(factory);
    // Marking the start of the center makes the profile itself serve as the result there, in place
    // of a copy.
    SetReusedCenterCell(static_cast<VyrEdge*>(center->GetDomain(1)->GetCell(1))->GetStartVertex());
    return center;
  }
};

}  // namespace

TEST_F(Path, MayComeInSections) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {4, 0, 0}, {0, 3, 0}));
  VyrKroJournalList journal(level_);
  StackedPrism stack(factory_, &data_, sheet, {{0, 5, false}, {5, 7, true}, {10, 11, false}});
  stack.SetJournal(&journal);
  const VyrKroJournalList* const apart = stack.ReportApart();
  VyrBody* const body = Run(stack);
  EXPECT_EQ(body->GetNbDomains(), 3);
  // The middle storey has no caps, so the faces are 6 + 4 + 6 = 16 and only four caps of 12 count.
  // Vertices are 3 * 8, as storeys that touch at 5 do not share them.
  Check({"", nullptr, {24, 36, 16}, 4 * 12 + 14 * (5 + 2 + 1)}, body);
  EXPECT_THROW(stack.GetBrepCell(VyrCellsOf<VyrFace>(body)[1]), VyrTopOpIntError);  // the run is over
  for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
    VyrListPtrVyrKroJournal reports;
    EXPECT_EQ(journal.SearchReportsAbout(face, reports), 0);
    EXPECT_EQ(apart->SearchReportsAbout(face, reports), 1);
  }
}

TEST_F(Path, MayLeaveTheProfileWhereItIs) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {4, 0, 0}, {0, 3, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {4, 0, 0}}));
  // The profiles are frozen first, and the sweep has to build on them all the same.
  for (VyrBody* const profile : {sheet, line}) profile->Freeze();
  StandingPrism box(factory_, &data_, sheet, {0, 0, 1}, 0, 5), wall(factory_, &data_, line, {0, 0, 1}, 0, 5);
  VyrBody* const solid = Run(box);
  Check({"", nullptr, {8, 12, 6}, 2 * 12 + 14 * 5, 60}, solid);
  // The face of the sheet itself, not a copy, is the bottom of the solid.
  EXPECT_TRUE(VyrCellsOf<VyrFace>(sheet)[1]->IsIn(solid));
  VyrBody* const face = Run(wall);
  Check({"", nullptr, {4, 4, 1}, 20}, face);
  EXPECT_TRUE(VyrCellsOf<VyrEdge>(line)[1]->IsIn(face));
  EXPECT_EQ(FindFaults(line), "");
  // Starting at 1, the center no longer begins on the profile, which therefore cannot be reused.
  StandingPrism away(factory_, &data_, sheet, {0, 0, 1}, 1, 5);
  away.SetSurfacicResult(0);
  EXPECT_THROW(away.Run(), VyrTopOpIntError);
}
