/*
 * Joins wires whose ends lie within a tolerance and checks the chains that come out: their number,
 * edges, vertices, sense and journal. MakeJoin hands the wires, the configuration and the journal
 * to an operator; a test then calls Run and takes the result. The tolerance is 0.05 throughout, so
 * gaps of 0.02 close and one of 0.1 stays. A lower level in the configuration brings in the
 * behaviour of older models.
 */
#include <gtest/gtest.h>

#include <memory>

#include "FactoryGuard.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrCreateTopAssemble.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrMathAxis.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrTopData.h"
#include "VyrWire.h"

namespace {

class WireJoin : public FactoryTest {
protected:
  // Takes configuration_ and journal_ as they are at the call, so a test that changes either does
  // so before it makes the join.
  std::unique_ptr<VyrHybAssemble> MakeJoin(VyrListPtrVyrBody wires, double tolerance) {
    VyrTopData data(configuration_.get(), journal_.get());
    std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data, &wires));
    join->SetTolerance(tolerance);
    return join;
  }
  VyrBody* MakeSegment(const VyrMathPoint& from, const VyrMathPoint& to) {
    return Keep(MakePolyline(*factory_, {from, to}));
  }

  VyrRef<VyrSoftwareConfiguration> configuration_ =
      VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration());
  // Has to come after configuration_: members are initialised in the order of their declaration,
  // and this one needs the pointer.
  VyrRef<VyrKroJournalList> journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_.get()));
};

TEST_F(WireJoin, SegmentsChainInAnyOrderAndSense) {
  // The sides of a square, some turned round, with gaps at the corners.
  const auto join = MakeJoin({MakeSegment({0, 0, 0}, {10, 0, 0}), MakeSegment({0, 10, 0}, {10, 10.02, 0}),
                              MakeSegment({10, 0.02, 0}, {10, 10, 0}), MakeSegment({0, 10, 0}, {0, 0, 0.02})},
                             0.05);
  // From the first segment the chain goes on with the third, then backwards along the second and
  // down the fourth, across gaps of 0.02 at three corners.
  join->Run();
  const VyrBody* const joined = Keep(join->GetResult());
  ASSERT_TRUE(joined);
  ASSERT_EQ(joined->GetNbDomains(), 1);
  EXPECT_EQ(joined->GetNbCells(1), 4);
  EXPECT_EQ(joined->GetNbCells(0), 4);
  const VyrDomain* const wire = joined->GetDomain(1);
  EXPECT_TRUE(wire->IsClosed());
  short sense = 0;
  wire->GetCell(1, &sense);
  EXPECT_EQ(sense, 1) << "the first segment keeps its sense";
}

// A host takes the result, goes on with it and asks for the journal only then.
TEST_F(WireJoin, TheJournalTellsOfTheResultAsTheRunLeftIt) {
  // Without a journal during the run, the operator has to fill one afterwards from what it has
  // kept.
  journal_ = nullptr;
  const VyrListPtrVyrBody segments{MakeSegment({0, 0, 0}, {10, 0, 0}), MakeSegment({10, 0.02, 0}, {20, 0, 0})};
  const auto countImages = [&](bool isChangedBefore) {
    const auto join = MakeJoin(segments, 0.05);
    join->Run();
    VyrBody* const joined = Keep(join->GetResult());
    // The wire leaves the result before the journal is asked for; the number of images must not
    // depend on that.
    if (isChangedBefore) joined->RemoveDomain(joined->GetDomain(1), 1);
    VyrKroJournalList journal(configuration_.get());
    join->GetResult(&journal);
    journal.Tass();
    int count = 0;
    // Next gives the first entry for null, and null after the last.
    for (VyrKroJournal* entry = nullptr; (entry = journal.Next(entry));) {
      VyrListPtrVyrGeometry images;
      entry->GetItem()->GetLastObjs(images);
      count += images.Size();
    }
    return count;
  };
  const int count = countImages(false);
  EXPECT_GT(count, 0);
  EXPECT_EQ(countImages(true), count);
}

// Both halves of a wire hold what lies on the body that has cut it.
TEST_F(WireJoin, WhatTwoWiresHaveInCommonIsThereOnce) {
  VyrBody* const second = Keep(MakePolyline(*factory_, {{30, 5, 0}, {20, 0, 0}, {10, 0.01, 0}}));
  const auto join = MakeJoin({Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}})), second}, 0.05);
  join->Run();
  const VyrBody* const joined = Keep(join->GetResult(journal_.get()));
  ASSERT_EQ(joined->GetNbDomains(), 1);
  // The edge from x = 10 to x = 20 is in both wires, in opposite directions and 0.01 apart at one
  // end, so 2 + 2 edges become 3.
  EXPECT_EQ(joined->GetNbCells(1), 3);
  VyrListPtrVyrGeometry images;
  // The second edge of the second wire is the doubled one; its single image must be an edge of the
  // result.
  journal_->FindLasts(second->GetDomain(1)->GetCell(2), images);
  ASSERT_EQ(images.Size(), 1);
  EXPECT_TRUE(static_cast<VyrCell*>(images[1])->IsIn(joined));
}

TEST_F(WireJoin, GapsAboveTheToleranceStay) {
  const auto join = MakeJoin({MakeSegment({0, 0, 0}, {10, 0, 0}), MakeSegment({10.1, 0, 0}, {20, 0, 0})}, 0.05);
  join->Run();
  EXPECT_EQ(Keep(join->GetResult())->GetNbDomains(), 2);
}

// Three edges at a vertex are no wire. Older models have one for each branch.
TEST_F(WireJoin, BranchesDoNotChain) {
  // The third segment ends 0.02 above the origin, near enough to meet the other two there.
  const VyrListPtrVyrBody star{MakeSegment({0, 0, 0}, {10, 0, 0}), MakeSegment({0, 0, 0}, {0, 10, 0}),
                               MakeSegment({0, 0, 10}, {0, 0, 0.02})};
  EXPECT_THROW(MakeJoin(star, 0.05)->Run(), VyrTopOpInError);
  configuration_->SetLevel(7999);
  const auto join = MakeJoin(star, 0.05);
  join->Run();
  EXPECT_EQ(Keep(join->GetResult())->GetNbDomains(), 3);
}

TEST_F(WireJoin, OlderModelsChainToo) {
  configuration_->SetLevel(7999);
  // A flat loop: out along the x axis in two pieces, the second drawn backwards, and home in one.
  const auto join = MakeJoin({MakeSegment({0, 0, 0}, {10, 0, 0}), MakeSegment({20, 0, 0}, {10, 0.02, 0}),
                              MakeSegment({20, 0, 0.02}, {0, 0, 0.02})},
                             0.05);
  join->Run();
  const VyrBody* const joined = Keep(join->GetResult());
  ASSERT_EQ(joined->GetNbDomains(), 1);
  EXPECT_TRUE(joined->GetDomain(1)->IsClosed());
  EXPECT_EQ(joined->GetNbCells(0), 3);
}

TEST_F(WireJoin, SharpTurnsAreRefusedWhenAnglesCount) {
  for (const bool isSharp : {false, true}) {
    // After a segment along x, going on to {20, 1, 0} turns by about 6 degrees and going back to
    // {0, 1, 0} by about 174; the limit is 90.
    const VyrMathPoint end = isSharp ? VyrMathPoint(0, 1, 0) : VyrMathPoint(20, 1, 0);
    const auto join = MakeJoin({MakeSegment({0, 0, 0}, {10, 0, 0}), MakeSegment({10, 0, 0}, end)}, 0.05);
    join->SetAngleMode(1);
    join->SetAngleValue(90);
    if (!isSharp) {
      join->Run();
      EXPECT_EQ(Keep(join->GetResult())->GetNbDomains(), 1);
      continue;
    }
    try {
      join->Run();
      // Without this line a run that throws nothing would pass.
      ADD_FAILURE() << "the wires were joined";
    } catch (const VyrTopOpInError& error) {
      EXPECT_STREQ(error.GetMsgId(), "TopOpIntHybOpInvalidAngleBetweenEdges_ERR_7559");
      VyrListPtrVyrKroDiagnosis diagnoses;
      error.GetDiagnosisList(diagnoses, 1);
      ASSERT_EQ(diagnoses.Size(), 1);
      VyrListPtrVyrBody edges, vertices;
      diagnoses[1]->GetLocation(edges, vertices);
      // The diagnosis shows the two edges in one body and two vertices in another.
      EXPECT_EQ(Keep(edges[1])->GetNbCells(1), 2);
      EXPECT_EQ(Keep(vertices[1])->GetNbCells(0), 2);
    }
  }
}

// Straight exact wires may come along, curved ones not.
TEST_F(WireJoin, PolyhedralWiresChain) {
  // Both segments start at {10, 0, 0}, so one of them has to be turned round in the chain.
  VyrBody* const first = MakeSegment({10, 0, 0}, {0, 0, 0});
  first->MarkPolyhedral();
  const auto join = MakeJoin({first, MakeSegment({10, 0, 0}, {10, 10, 0})}, 0.05);
  join->Run();
  const VyrBody* const joined = Keep(join->GetResult());
  ASSERT_TRUE(joined);
  EXPECT_TRUE(joined->IsPolyhedral());
  ASSERT_EQ(joined->GetNbDomains(), 1);
  EXPECT_EQ(joined->GetNbCells(0), 3);
  VyrBody* const arc = Keep(MakeArcs(*factory_, VyrMathAxis(), 10, 0, 1));
  EXPECT_THROW(MakeJoin({first, arc}, 0.05)->Run(), VyrError);
}

}  // namespace
