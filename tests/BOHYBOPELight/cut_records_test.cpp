/*
 * Records splits and trims and loads them again. The first two tests set up operators with various
 * options and leave the comparison of the replayed result to ExpectSameReplay. The last one writes
 * trim records by hand in three older layouts, loads each through the registered load function,
 * runs the loaded operator and checks the volume. Reading there depends on the order of the
 * written values, so each layout must be written exactly in sequence.
 */
#include "BodyMeasures.h"
#include "CutTest.h"
#include "HybridFactories.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrEntryPoint.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrReplay.h"

namespace {
class CutRecords : public CutTest {};
}  // namespace

TEST_F(CutRecords, ReplaySplitsToAnEqualResult) {
  VyrBody* const box = Keep(Box({0, 0, 0}, 10)(*factory_));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-5, -5, 4}, {20, 0, 0}, {0, 20, 0}));
  NewData();
  // Both wires lie on the sheet and cross at (5, 5, 4), which parts the line into lengths of 3 and
  // 7.
  VyrBody *const line = LayOn(sheet, {{2, 5, 4}, {12, 5, 4}}), *const cross = LayOn(sheet, {{5, 0, 4}, {5, 9, 4}});
  const std::unique_ptr<VyrHybSplit> shells(VyrCreateTopSplitShell(
      factory_, NewData(), box, sheet, POSITIVE_POSITIVE_SIDE_NO_CONFUSION, NO_EXTRAPOLATION, 0.01));
  // Options are set before the comparison, so that the record has to carry them along with the
  // input bodies.
  shells->SetLyingOnLinksKept(1);
  ExpectSameReplay(*shells, {box, sheet});

  const std::unique_ptr<VyrHybSplit> chosen(VyrCreateTopSplitWireWithKeepRemove(factory_, NewData(), line, cross));
  // The cells are the two ends of the line: the first list names the piece to keep, the second the
  // piece to remove.
  chosen->SetSelectedCells({CellAt<VyrVertex>(line, {2, 5, 4})}, {CellAt<VyrVertex>(line, {12, 5, 4})});
  chosen->SetThrowErrorForClosedWireWithSingleVertex(0);
  ExpectSameReplay(*chosen, {line, cross});

  const std::unique_ptr<VyrHybSplit> laid(VyrCreateTopSplitOnSupport(factory_, NewData(), line, 1, cross, sheet));
  laid->SetExtrapolMode(1);
  ExpectSameReplay(*laid, {line, cross, sheet});
}

TEST_F(CutRecords, ReplayTrimsToAnEqualResult) {
  VyrBody *const box = Keep(Box({0, 0, 0}, 10)(*factory_)), *const other = Keep(Box({5, 5, 5}, 10)(*factory_));
  const std::unique_ptr<VyrHybTrim> shells(
      VyrCreateTopTrimShell(factory_, NewData(), box, other, NEGATIVE_POSITIVE_SIDE_NO_CONFUSION, TANGENT_DIRECTION));
  shells->SetSimplifyMode(1);
  shells->SetTolerance(0.01);
  ExpectSameReplay(*shells, {box, other});

  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-5, -5, 4}, {20, 0, 0}, {0, 20, 0}));
  NewData();
  VyrBody *const line = LayOn(sheet, {{2, 5, 4}, {12, 5, 4}}), *const cross = LayOn(sheet, {{5, 0, 4}, {5, 9, 4}});
  const std::unique_ptr<VyrHybTrim> chosen(VyrCreateTopTrimWireWithKeepRemove(factory_, NewData(), line, cross));
  // Unlike the split above, a trim also selects on the second wire, here by its end at (5, 0, 4).
  chosen->SetSelectedCells({CellAt<VyrVertex>(line, {2, 5, 4})}, {CellAt<VyrVertex>(cross, {5, 0, 4})});
  ExpectSameReplay(*chosen, {line, cross});

  const std::unique_ptr<VyrHybTrim> laid(VyrCreateTopTrimOnSupport(factory_, NewData(), line, 1, cross, -1, sheet));
  ExpectSameReplay(*laid, {line, cross, sheet});
}

// Two boxes with a common part of 125, recorded in three older ways.
TEST_F(CutRecords, ReplayOlderTrims) {
  VyrBody *const first = Keep(Box({0, 0, 0}, 10)(*factory_)), *const second = Keep(Box({5, 5, 5}, 10)(*factory_));
  // The corners farthest from the common part. Each belongs to one box alone, so it tells clearly
  // which piece is meant.
  VyrCell *const outer1 = CellAt<VyrVertex>(first, {0, 0, 0}), *const outer2 = CellAt<VyrVertex>(second, {15, 15, 15});
  const struct {
    short version;
    std::function<void(VyrKroStream&)> write;
    // Both boxes together give 1000 + 1000 - 125 = 1875; the first without the second gives 1000 -
    // 125 = 875.
    double volume;
  } cases[] = {{6,
                [&](VyrKroStream& stream) {
                  stream.WriteShort(1, "FreezeMode");
                  stream.WriteDouble(0.01, "Tolerance");
                  for (int i = 0; i < 2; ++i) stream.WriteShort(0);
                  for (const int value : {0, 0, 1, 1}) stream.WriteLong(value);  // the last two: numbers of cells
                  // This layout names cells by their persistent tags, the older ones below by
                  // links. One cell is kept and one removed, so the second box is taken from the
                  // first: 875.
                  for (const VyrCell* const cell : {outer1, outer2}) stream.WriteUnsignedLong(cell->GetPersistentTag());
                  for (int i = 0; i < 2; ++i) stream.WriteLong(0);
                  stream.WriteShort(1, "ECSimplificationAuthorized");
                  for (const bool value : {true, false}) stream.WriteBoolean(value);
                  stream.WriteLong(1, "KeepRemoveActive");
                  stream.WriteBoolean(false, "WithUserCuttingBody");
                  for (const int value : {0, 1}) stream.WriteLong(value);
                  stream.WriteDouble(0.01, "TolTrim");
                  for (int i = 0; i < 3; ++i) stream.WriteShort(0);
                },
                875},
               {5,
                [&](VyrKroStream& stream) {
                  for (const short value : {0, 1, 1}) stream.WriteShort(value);  // by sides, and these
                  for (const bool value : {false, false, false, false}) stream.WriteBoolean(value);
                  stream.WriteDouble(0.01, "ToleranceConfusion");
                  for (const bool value : {true, false, true}) stream.WriteBoolean(value);
                  for (int i = 0; i < 2; ++i) stream.WriteLinkedObjects({});
                  stream.WriteShort(0, "SelectedCellsByLayDownMode");
                },
                1875},
               {2,
                [&](VyrKroStream& stream) {
                  for (const short value : {2, 0, 0}) stream.WriteShort(value);  // by cells
                  for (const bool value : {false, false, false}) stream.WriteBoolean(value);
                  stream.WriteDouble(0.01, "ToleranceConfusion");
                  for (const bool value : {true, false}) stream.WriteBoolean(value);
                  // The null link divides the list into the cells of the first body and those of
                  // the second. Both corners are kept here, which gives the union.
                  stream.WriteLinkedObjects({outer1, nullptr, outer2});
                  stream.WriteLinkedObjects({});
                },
                1875}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.version);
    // This operator is never run. It only supplies the common beginning of the record, so its
    // sides do not matter for the expected volume.
    const std::unique_ptr<VyrHybTrim> op(
        VyrCreateTopTrimShell(factory_, NewData(), first, second, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    VyrKroStream stream;
    op->RequireExtensible()->RequireDefinitionOfInputAndOutputObjects();
    // The qualified call bypasses the override and writes just the part of the base class. The
    // specific part follows by hand in the older layout.
    op->RequireExtensible()->VyrExtTopOperator::WriteInput(stream);
    long position = 0;
    short header = 0;
    // Position and header are filled in here and needed again when the header is closed, after
    // everything in between has been written.
    stream.OpenWriteStreamHeader(position, header);
    stream.WriteShort(it.version, "iVersion");
    stream.OpenFactoryForWrite(factory_);
    it.write(stream);
    stream.CloseFactoryForWrite(factory_);
    stream.CloseWriteStreamHeader(position, header);

    VyrKroReplayContext context(factory_);
    // The stream must go back to its start, with a context to resolve objects, before the load
    // function can read it.
    stream.Rewind(&context);
    VyrLoadFunction* const load = VyrGetFunctionAddress<VyrLoadFunction>(nullptr, "VyrLoadTrimShell");
    ASSERT_TRUE(load);
    const std::unique_ptr<VyrKroOperator> loaded(load(stream, 1, 2));
    ASSERT_TRUE(loaded);
    // Values left over would mean that the loader took the record for another layout, even if the
    // result happened to be right.
    EXPECT_EQ(stream.GetNbValuesLeft(), 0);
    auto& trim = dynamic_cast<VyrHybTrim&>(*loaded);
    EXPECT_EQ(trim.GetTolerance(), 0.01);
    trim.Run();
    EXPECT_NEAR(MeasureVolume(Keep(trim.GetResult())), it.volume, 1e-6);
  }
}
