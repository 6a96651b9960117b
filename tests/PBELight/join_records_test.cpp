/*
 * Writes joins to records and reads them back, to check that a record holds the options of its
 * join and leads to an equal result. ReloadFromRecord runs a join through a callback and returns a
 * second operator made from what was recorded, which is compared by its dump first and by its
 * result after its own run. Other tests write a stream by hand, turn it round with Rewind and a
 * replay context, and pass it to the loader. There the order of the writes is the format: it must
 * be the order in which the loader reads.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "JoinTest.h"
#include "Replays.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrExtHybAssemble.h"
#include "VyrHybMergeFilterKinds.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"

// Declared here so that the tests can hand it streams of their own making. It returns null for a
// record it cannot read; otherwise the caller owns the operator.
VyrHybAssemble* VyrLoadTopNewJoinShell(VyrKroStream& stream, short major, short minor);

namespace {

class JoinRecords : public JoinTest {
protected:
  static VyrExtHybAssemble& GetExtension(VyrHybAssemble& join) {
    return static_cast<VyrExtHybAssemble&>(*join.RequireExtensible());
  }
  // Gives the options as text, so that two operators can be compared without a getter for each
  // option.
  static std::string Dump(VyrHybAssemble& join) {
    std::ostringstream text;
    VyrKroOutput out(text);
    join.Dump(out);
    return text.str();
  }
};

TEST_F(JoinRecords, HoldASearchForEdgesThatRunTogether) {
  const auto join = MakeJoin(KeepAll(MakeGridOfSheets(*factory_, 2, 10, 0.005)), 0.05, [](VyrHybAssemble& it) {
    auto& extension = static_cast<VyrExtHybAssemble&>(*it.GetExtensible());
    extension.SetCoincidenceDetection(1);
    extension.SetCoincidenceDetectionMergeFilter(new VyrHybCoincidenceMergeFilter(0.05, 0.02, 0.001, 1));
  });
  // Taken before the run, as the replayed join is also dumped before it runs.
  const std::string options = Dump(*join);
  const auto replayed = ReloadFromRecord<VyrHybAssemble>(factory_, [&] { join->Run(); });
  ASSERT_TRUE(replayed);
  EXPECT_EQ(Dump(*replayed), options);
  replayed->Run();
  const auto count = [](VyrHybAssemble& it) {
    return static_cast<VyrHybNewAssembleShell*>(it.GetExtensible())->GetCoincidentEdges().size();
  };
  // Four sheets in a square have 4 joints, and each counts once.
  EXPECT_EQ(count(*join), 4u);
  EXPECT_EQ(count(*replayed), 4u);
}

TEST_F(JoinRecords, ReplayToAnEqualResult) {
  const VyrListPtrVyrBody box = TakeApart(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30)));
  const VyrListPtrVyrBody sheets = KeepAll(MakeGridOfSheets(*factory_, 2, 10, 0.005));
  const VyrListPtrVyrBody wires =
      KeepAll({MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}), MakePolyline(*factory_, {{20, 0, 0}, {10.02, 0, 0}})});
  const struct {
    const char* name;
    VyrListPtrVyrBody bodies;
    Options setOptions;
    // Rows that do not name a level run at the newest one; the last row sets 8000.
    short level = VyrNewestKroLevel;
  } rows[] = {
      {"solid", box,
       [](VyrHybAssemble& join) {
         join.SetVolumeCreationMode(1);
         join.SetAngleMode(1);
         join.SetAngleValue(120);
         join.SetKeepSmallEdges(1);
         join.SetConvexitySplitter(0);
         join.SetFailsafeMode(1);
         join.SetWarningMode(701);
       }},
      {"part of a grid", sheets,
       [&](VyrHybAssemble& join) {
         // The cells must belong to the bodies of this row, which is why the sheets are made
         // before the table. The fourth sheet has no cell in either list.
         join.SetCellsToMerge({CellAt<VyrEdge>(sheets[1], {10, 5, 0}), CellAt<VyrEdge>(sheets[2], {10, 5, 0}),
                               CellAt<VyrEdge>(sheets[3], {10, 5, 0})});
         join.SetMatchingCells({CellAt<VyrVertex>(sheets[1], {10, 0, 0}), CellAt<VyrVertex>(sheets[2], {10, 0, 0}),
                                CellAt<VyrVertex>(sheets[3], {10, 0, 0})});
         join.SetSimplifyModeForNoChange(2);
         SetNonManifoldAllowed(&join, 0);
       }},
      {"wires", wires, [](VyrHybAssemble& join) { join.SetSimplifyMode(1); }},
      {"sheets of an older model", sheets, [](VyrHybAssemble& join) { join.SetKeepSmallEdges(1); }, 8000},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    // Has to come before MakeJoin, so that the join is made under the level of its row.
    configuration_->SetLevel(row.level);
    const std::unique_ptr<VyrHybAssemble> join = MakeJoin(row.bodies, 0.05, row.setOptions);
    const std::string options = Dump(*join);
    const auto replayed = ReloadFromRecord<VyrHybAssemble>(factory_, [&] { join->Run(); });
    ASSERT_TRUE(replayed);
    const VyrBody* const joined = Keep(join->GetResult());
    EXPECT_EQ(Dump(*replayed), options);
    EXPECT_EQ(replayed->GetWarningMode(), join->GetWarningMode());
    replayed->Run();
    const VyrBody* const again = Keep(replayed->GetResult());
    EXPECT_EQ(Count(again), Count(joined));
    // Compared without a tolerance: the replay must repeat the calculation exactly, not just come
    // near it.
    EXPECT_EQ(MeasureArea(again), MeasureArea(joined));
    EXPECT_EQ(MeasureLength(again), MeasureLength(joined));
    EXPECT_TRUE(HasOutputOf(factory_, *join, *replayed));
  }
}

TEST_F(JoinRecords, TellAnotherResultFromTheirOwn) {
  const std::unique_ptr<VyrHybAssemble> recorded = MakeJoin(KeepAll(MakeGridOfSheets(*factory_, 2, 10)), 0.05);
  // Holds a reference, so that the journal of the first join lives on when journal_ is replaced.
  const VyrRef<VyrKroJournalList> itsJournal = journal_;  // the next join gets a new one
  const std::unique_ptr<VyrHybAssemble> other = MakeJoin(KeepAll(MakeGridOfSheets(*factory_, 2, 11)), 0.05);
  for (VyrHybAssemble* join : {recorded.get(), other.get()}) {
    join->Run();
    Keep(join->GetResult());
  }
  VyrKroStream output;
  recorded->WriteOutput(output);
  VyrKroReplayContext context(factory_);
  output.Rewind(&context);
  std::ostringstream text;
  VyrKroOutput out(text);
  // The grids have the same number of sheets and differ in size, 10 against 11, so the difference
  // must be found in more than the number of cells.
  EXPECT_FALSE(other->ValidateOutput(output, out));
}

TEST_F(JoinRecords, OneThatIsCutOffIsRefused) {
  const std::unique_ptr<VyrHybAssemble> join = MakeJoin(KeepAll(MakeGridOfSheets(*factory_, 2)), 0.001);
  VyrKroStream stream;
  join->RequireExtensible()->RequireDefinitionOfInputAndOutputObjects();
  // Naming the base class calls its own WriteInput and no override, so only the common part is
  // written and the part of the join is left to the lines below.
  join->RequireExtensible()->VyrExtTopOperator::WriteInput(stream);
  long position = 0;
  short version = 0;
  stream.OpenWriteStreamHeader(position, version);
  // The header closes right after the version number, so the loader finds none of the options that
  // should follow.
  stream.WriteShort(23, "iVersion");
  stream.CloseWriteStreamHeader(position, version);
  VyrKroReplayContext context(factory_);
  stream.Rewind(&context);
  EXPECT_EQ(VyrLoadTopNewJoinShell(stream, 1, 5), nullptr);
}

// Version 8 had no options of the new join yet, a truth value for small edges, and the failsafe mode.
TEST_F(JoinRecords, OldOnesKeepWhatTheyHeld) {
  const VyrListPtrVyrBody sheets = KeepAll(MakeGridOfSheets(*factory_, 2));
  const std::unique_ptr<VyrHybAssemble> join = MakeJoin(sheets, 0.001);
  VyrKroStream stream;
  join->RequireExtensible()->RequireDefinitionOfInputAndOutputObjects();
  join->RequireExtensible()->VyrExtTopOperator::WriteInput(stream);
  long position = 0;
  short version = 0;
  stream.OpenWriteStreamHeader(position, version);
  stream.WriteShort(8, "iVersion");
  stream.WriteDouble(0.5, "ToleranceConfusion");
  // The values are mixed, so an option read one place too early or too late would show in the
  // getters below.
  for (const bool option : {false, true, true, true, false, true}) stream.WriteBoolean(option);
  stream.WriteDouble(30, "AngleValue");
  for (const bool option : {false, true, true, false}) stream.WriteBoolean(option);  // the third one: small edges
  // A count of 0 means that no cells follow, and the next value is read at once.
  stream.WriteLong(0, "NbCellsToMerge");
  for (const bool option : {false, true, false, true, false}) stream.WriteBoolean(option);
  stream.WriteLong(0, "NbListOfCellsToMatch");
  stream.WriteBoolean(false, "ReturnSeparateBodies");
  stream.WriteShort(1);
  stream.WriteBoolean(true, "FailsafeMode");
  stream.CloseWriteStreamHeader(position, version);

  VyrKroReplayContext context(factory_);
  stream.Rewind(&context);
  const std::unique_ptr<VyrHybAssemble> loaded(VyrLoadTopNewJoinShell(stream, 1, 5));
  ASSERT_TRUE(loaded);
  const VyrExtHybAssemble& options = GetExtension(*loaded);
  EXPECT_EQ(loaded->GetTolerance(), 0.5);
  EXPECT_EQ(loaded->GetAngleValue(), 30);
  // The record held true, and the mode that has taken its place reads it as 1.
  EXPECT_EQ(loaded->GetKeepSmallEdgesMode(), 1);
  EXPECT_EQ(loaded->GetFailsafeMode(), 1);
  EXPECT_EQ(options.GetVolumeCreationMode(), 1);
  EXPECT_EQ(options.GetNonManifoldAllowed_InternalValue(), 1);
  // Version 8 has no value for this option, so it stays at -1 and is not taken for a 0 that
  // somebody chose.
  EXPECT_EQ(options.GetUseEdgeCurveForMerge(), -1);
}

}  // namespace
