/*
 * Runs operators and checks what they hand out, record, replay, interrupt and clean up, mostly
 * with a small one that puts the domains of its input bodies into one new body. The tests hold a
 * wrapping operator, which lets the wrapped one declare its inputs and run; result and journal are
 * then fetched from the wrapper. A recorded run writes the inputs and an option number to a
 * stream, from which a registered loader builds the operator again. Other tests cover ribs linked
 * for deletion, the origin of copies, and the removal of unused cells.
 */
#include <gtest/gtest.h>

#include "BareCells.h"
#include "FactoryGuard.h"
#include "VyrEdge.h"
#include "VyrEntryPoint.h"
#include "VyrErrors.h"
#include "VyrExtKroReplay.h"
#include "VyrExtTopMultiResult.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalItem.h"
#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroRunScope.h"
#include "VyrKroStream.h"
#include "VyrReplay.h"
#include "VyrShell.h"
#include "VyrTopMultiResult.h"
#include "VyrTopRibObject.h"
#include "VyrVertex.h"

namespace {

struct Replay : VyrExtKroReplay {
  // This name has to be the one under which gatherLoader is registered below, as it leads the
  // replay to the loader. It is handed out as a copy on the heap.
  void GetLibraryName(char*& name) override { name = strdup("OperatorTest"); }
};

// Gathers the domains of its inputs in a new body and reports their faces as kept.
class Gather : public VyrExtTopOperator {
public:
  explicit Gather(const VyrListPtrVyrBody& bodies) : bodies_(bodies) { SetOperatorId("Gather"); }

  void RequireDefinitionOfInputAndOutputObjects() override {
    // Each body is declared under kind 33. The null object under 32 shows that an empty input may
    // be declared as well; it does not turn up among the bodies that are read back.
    for (VyrBody* body : bodies_) AddInputBody(body, 33);
    AddInputObject(nullptr, 32);
  }
  VyrExtKroReplay* IsRecordable(short& major, short& minor) override {
    // The loader accepts only this pair of numbers, so a change here needs the same change there.
    major = 1, minor = 2;
    return new Replay;
  }
  void WriteInput(VyrKroStream& stream) override {
    // The base writes its part first and the option follows. LoadGather has to read in just this
    // order.
    VyrExtTopOperator::WriteInput(stream);
    stream.WriteLong(7, "Option");
  }
  int RunOperator() override {
    ++runs;
    VyrBody* const result = GetFactory()->CreateBody();
    VyrListPtrVyrBody first, second;
    // The inputs are read back from the declared ones and not from bodies_. An operator made by
    // the loader has an empty bodies_ and gets its inputs through DefineInputAndOutputObjects, so
    // it would otherwise gather nothing.
    ReadInputBodies(first, second);
    for (VyrBody* body : first) {
      // The domains are added and not copied, so the result shares its cells with the inputs.
      for (int i = 1; i <= body->GetNbDomains(); ++i) result->AddDomain(body->GetDomain(i));
      VyrListPtrVyrCell faces;
      // Dimension 2 asks for the faces alone.
      body->GetAllCells(faces, 2);
      for (VyrCell* face : faces) {
        // Without a journal from the caller there is nobody to report to, and the run goes on
        // without one.
        if (VyrKroJournalList* journal = GetTopData()->GetJournal()) journal->ReportKeeping(face);
      }
    }
    SetResult(result);
    return 0;
  }

  int runs = 0;

private:
  VyrListPtrVyrBody bodies_;
};

VyrTopOperator* MakeGather(VyrGeoFactory* factory, const VyrTopData& data, const VyrListPtrVyrBody& bodies) {
  // The freeze mode is off here; the loader replaces it by the one that it finds in the record.
  return new VyrTopOperator(factory, &data, VyrBodyFreezeOff, new Gather(bodies));
}

VyrKroOperator* LoadGather(VyrKroStream& stream, short major, short minor) {
  // LoadInOutput fills these in. The factory stays null if the record cannot be read, which is the
  // sign of failure that is tested below.
  VyrGeoFactory* factory = nullptr;
  VyrTopData data;
  // It starts as on while MakeGather sets off, so the mode that the replay test expects can only
  // have come from the record.
  VyrBodyFreezeMode mode = VyrBodyFreezeOn;
  VyrListPtrVyrIKroObject first, second;
  VyrBody* result = nullptr;
  VyrTopOperator::LoadInOutput(stream, factory, data, mode, first, second, result);
  int option = 0;
  // The order counts: the option is read only after the factory and the version have been
  // accepted. A record with any other option than 7 is refused too.
  if (!factory || major != 1 || minor != 2 || !stream.ReadLong(option) || option != 7) return nullptr;
  VyrTopOperator* const op = MakeGather(factory, data, {});
  op->SetFreezeMode(mode);
  // The operator was made without bodies, so the objects from the record are given to it here,
  // before it can run.
  op->DefineInputAndOutputObjects(first, second, result);
  return op;
}
// Its construction registers the loader when the program starts, before a test can ask for a
// replay.
const VyrEntryPoint gatherLoader("OperatorTest", "VyrLoadGather", &LoadGather);

class OperatorTest : public FactoryTest {
protected:
  VyrBody* Square() {
    VyrBody* const body = Keep(factory_->CreateBody());
    VyrShell* const shell = body->CreateShell();
    shell->AddCell(BareCells(body).Face({1, 2, 3, 4}));
    body->AddDomain(shell);
    return body;
  }
  static int CountItems(const VyrKroJournalList& journal) {
    VyrListPtrVyrKroJournal reports;
    // The search returns how many reports it has found, here those about faces; the list that it
    // fills is not needed.
    return journal.SearchReportsAbout(VyrFace::kTypeId, reports);
  }

  // Both squares are made by member initializers, which run after the base class has provided the
  // factory.
  VyrBody* a_ = Square();
  VyrBody* b_ = Square();
};

TEST_F(OperatorTest, RunsAgainWithoutDeclaringTwice) {
  const std::unique_ptr<VyrTopOperator> op(MakeGather(factory_, VyrTopData(), {a_, b_}));
  // If the second run declared the inputs again, the result would have four domains and the input
  // list would be a, b, a, b.
  for (int run = 0; run < 2; ++run) {
    EXPECT_EQ(0, op->Run());
    EXPECT_EQ(2, Keep(op->GetResult())->GetNbDomains());
  }
  VyrListPtrVyrBody bodies;
  op->GetInputBodies(bodies);
  EXPECT_EQ((VyrListPtrVyrBody{a_, b_}), bodies);
  op->AddInputBody(a_, 32);  // known under another kind
  op->AddInputBody(a_, 33);
  VyrListPtrVyrBody first, second;
  op->ReadInputBodies(first, second);
  // A body counts once under each kind: the entry of a_ under 32 is new, the one under 33 is there
  // already. Two further calls therefore add only one entry.
  EXPECT_EQ((VyrListPtrVyrBody{a_, b_, a_}), first);
  EXPECT_EQ(0, second.Size());
}

TEST_F(OperatorTest, JournalsReachEachTakerOnce) {
  VyrKroJournalList first, second;
  {
    // The operator and its own journal end with this block, while the two other lists live on and
    // must hold reports that do not depend on it.
    VyrKroJournalList own;
    const std::unique_ptr<VyrTopOperator> op(MakeGather(factory_, VyrTopData(nullptr, &own), {a_, b_}));
    op->Run();
    // Each list asks twice. With one face in each square it must end with 2 reports and not 4, and
    // the operator's own journal must not be copied into itself.
    for (int i = 0; i < 2; ++i) {
      Keep(op->GetResult(&own));
      op->GetResult(&first);
      op->GetResult(&second);
    }
    EXPECT_EQ(2, CountItems(own));
  }
  EXPECT_EQ(2, CountItems(first));  // the operator's journal stood on the stack
  EXPECT_EQ(2, CountItems(second));
}

TEST_F(OperatorTest, ARecordGivesTheOperatorBack) {
  VyrKroStream stream;
  const std::unique_ptr<VyrTopOperator> op(MakeGather(factory_, VyrTopData(), {a_, b_}));
  // The stream takes the next run only, so the second run below must not add to the record.
  VyrKroOperator::SetRecordStream(&stream);
  op->Run();
  Keep(op->GetResult());
  op->Run();  // not recorded any more
  Keep(op->GetResult());

  // Without a context to find the objects in, the replay gives nothing back.
  EXPECT_EQ(nullptr, VyrReplayOperator(stream));
  VyrKroReplayContext context(factory_);
  // The record is read twice, each time after a rewind, as reading must not use it up.
  for (int replay = 0; replay < 2; ++replay) {
    stream.Rewind(&context);
    const std::unique_ptr<VyrKroOperator> loaded(VyrReplayOperator(stream));
    ASSERT_NE(nullptr, loaded);
    // Nothing may be left over: the loader has to read exactly as many values as WriteInput has
    // written.
    EXPECT_EQ(0, stream.GetNbValuesLeft());
    EXPECT_EQ(VyrBodyFreezeOff, loaded->IsTopological()->GetFreezeMode());
    loaded->Run();
    EXPECT_EQ(2, Keep(loaded->IsTopological()->GetResult())->GetNbDomains());
  }
}

TEST_F(OperatorTest, ARecordThatIsGoneIsNotWritten) {
  const std::unique_ptr<VyrTopOperator> op(MakeGather(factory_, VyrTopData(), {a_, b_}));
  // The stream is built in plain memory, so its bytes can still be looked at after its destructor
  // has run.
  alignas(VyrKroStream) std::byte memory[sizeof(VyrKroStream)];
  VyrKroStream* const stream = new (memory) VyrKroStream;
  VyrKroOperator::SetRecordStream(stream);
  // The destructor has to withdraw the stream from the operators. If it did not, the run below
  // would record into memory that holds no stream any more.
  stream->~VyrKroStream();
  std::ranges::fill(memory, std::byte{0x41});
  EXPECT_EQ(op->Run(), 0);
  Keep(op->GetResult());
  // Each byte must still have the value it was filled with, so nothing was written there.
  EXPECT_EQ(std::ranges::count(memory, std::byte{0x41}), sizeof(memory));
}

TEST_F(OperatorTest, DamagedRecordsAreRefused) {
  VyrKroReplayContext context(factory_);
  // Each entry writes what stands where the number of objects is expected: nothing, 3 with no
  // objects behind it, far too many, a negative number, or a value of another type.
  const std::function<void(VyrKroStream&)> damages[] = {
      [](VyrKroStream&) {},
      [](VyrKroStream& stream) { stream.WriteLong(3); },
      [](VyrKroStream& stream) { stream.WriteLong(2000000000); },  // more objects than the record can hold
      [](VyrKroStream& stream) { stream.WriteLong(-1); },
      [](VyrKroStream& stream) { stream.WriteDouble(1); },
  };
  for (const auto& damage : damages) {
    VyrKroStream stream;
    long position = 0;
    short version = 1;
    stream.OpenWriteStreamHeader(position, version);
    stream.WriteShort(32000);
    stream.WriteLong(1);
    stream.WriteUnsignedLong(0);
    damage(stream);
    stream.CloseWriteStreamHeader(position, version);
    stream.Rewind(&context);
    // It starts with a real factory, so null afterwards shows that the loading itself has cleared
    // it. LoadGather relies on that. The lists must be empty too, without half of the inputs.
    VyrGeoFactory* factory = factory_;
    VyrTopData data;
    VyrBodyFreezeMode mode = VyrBodyFreezeOn;
    VyrListPtrVyrIKroObject first, second;
    VyrBody* result = nullptr;
    VyrTopOperator::LoadInOutput(stream, factory, data, mode, first, second, result);
    EXPECT_EQ(nullptr, factory);
    EXPECT_EQ(0, first.Size() + second.Size());
  }
}

TEST_F(OperatorTest, TheInputsChooseTheWay) {
  const std::unique_ptr<VyrTopOperator> exact(MakeGather(factory_, VyrTopData(), {a_}));
  EXPECT_EQ(VyrTopInputExact, exact->GetExtensible()->GetInputsDefinitionType());
  // Only b_ is marked: a_ alone is exact, both together are mixed, and b_ alone is polyhedral.
  b_->MarkPolyhedral();
  const std::unique_ptr<VyrTopOperator> mixed(MakeGather(factory_, VyrTopData(), {a_, b_}));
  EXPECT_EQ(VyrTopInputMixed, mixed->GetExtensible()->GetInputsDefinitionType());
  const std::unique_ptr<VyrTopOperator> polyhedral(MakeGather(factory_, VyrTopData(), {b_}));
  EXPECT_EQ(VyrTopInputPolyhedral, polyhedral->GetExtensible()->GetInputsDefinitionType());
  // Gather brings only RunOperator, which does not serve polyhedral inputs, so the run throws and
  // leaves no result.
  EXPECT_THROW(polyhedral->Run(), VyrTopOpIntError);
  EXPECT_EQ(nullptr, polyhedral->GetResult());
}

TEST_F(OperatorTest, BothKindsOfLoopVisitEachResultOnce) {
  auto* const table = new VyrExtTopMultiResult;
  const VyrTopData data;
  VyrTopMultiResult op(1, factory_, &data, VyrBodyFreezeOff, table);
  EXPECT_EQ(nullptr, op.GetResult());
  auto* const journal = new VyrKroJournalList;
  journal->ReportKeeping(a_);
  // Bodies and journals go by position: the first journal belongs to a_, and b_ has none.
  table->SetResults({a_, b_}, {journal, nullptr});

  VyrListPtrVyrBody found;
  // The while loop moves before it reads and the do loop reads before it moves. So the first
  // NextResult after the beginning must stay on a_ unless a_ has been read already; otherwise one
  // loop would miss it or the other see it twice.
  op.BeginningResult();
  while (op.NextResult()) found.Append(op.GetResult());
  op.BeginningResult();
  do {
    found.Append(op.GetResult());
  } while (op.NextResult());
  EXPECT_EQ((VyrListPtrVyrBody{a_, b_, a_, b_}), found);
  // Past the last body there is no result until the loop begins again.
  EXPECT_EQ(nullptr, op.GetResult());

  op.BeginningResult();
  VyrKroJournalList taken;
  op.GetResult(&taken);
  VyrListPtrVyrKroJournal reports;
  EXPECT_EQ(1, taken.SearchReportsAbout(a_, reports));

  while (op.NextResult()) continue;
  // The position still stands past the end of the old table. A new single result must be found
  // without a call of BeginningResult.
  table->SetMonoResult(b_, nullptr);  // a further run
  EXPECT_EQ(b_, op.GetResult());
  EXPECT_EQ(b_, table->GetResult());
  table->DestroyMultiResultTables();
  EXPECT_EQ(nullptr, table->GetResult());
}

TEST_F(OperatorTest, ADelegateTakesTheModesAndGivesItsFindings) {
  VyrTopData data;
  const std::unique_ptr<VyrTopOperator> front(MakeGather(factory_, data, {}));
  const std::unique_ptr<VyrTopOperator> delegate(MakeGather(factory_, data, {a_}));
  front->SetWarningMode(VyrKroWarningOn);
  front->SetFailsafeMode(1);
  // Without a delegate the transfer reports 1, with one it reports 0.
  EXPECT_EQ(1, front->TransferGenericSettingsToDelegateBeforeRun(nullptr));
  EXPECT_EQ(0, front->TransferGenericSettingsToDelegateBeforeRun(delegate.get()));
  EXPECT_EQ(VyrKroWarningOn, delegate->GetExtensible()->GetWarningMode());
  EXPECT_TRUE(delegate->GetFailsafeMode());
  // The test runs the delegate itself: the modes go over before the run, result and warnings come
  // back after it.
  delegate->Run();
  const auto warning = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis("Doubtful"));
  delegate->GetExtensible()->AppendWarning(warning.get());
  VyrKroJournalList* journal = nullptr;
  EXPECT_EQ(0, front->TransferResultDataFromDelegateAfterRun(delegate.get(), journal));
  // The front gives out the same body as the delegate, not a copy.
  EXPECT_EQ(Keep(delegate->GetResult()), front->GetResult());
  const std::unique_ptr<VyrTopOpInError> warnings(front->GetWarning());
  ASSERT_NE(nullptr, warnings);
  EXPECT_FALSE(warnings->IsEmpty());
  // Warnings are handed over once. The first call took them from the front, and the transfer had
  // already taken them from the delegate.
  EXPECT_EQ(nullptr, front->GetWarning());
  EXPECT_EQ(nullptr, delegate->GetWarning());
}

TEST_F(OperatorTest, ARunIsInterruptedFromOutside) {
  struct Slow : VyrExtTopOperator {
    int RunOperator() override {
      for (int step = 0; step < 100; ++step) MustInterruptExecution(step);
      return 0;
    }
  };
  const VyrTopData data;
  VyrTopOperator op(factory_, &data, 1, new Slow);
  // With nobody to ask, all hundred steps pass and the run ends with 0.
  EXPECT_EQ(0, op.Run());
  op.EnableInterrupt([](int step, int) -> unsigned char { return step == 50; });
  try {
    op.Run();
    // Reaching this line means that step 50 did not stop the run.
    ADD_FAILURE();
  } catch (const VyrError& error) {
    EXPECT_STREQ("MathInteruptedOperator_ERR_110", error.GetMsgId());
  }
  // The exception has to close the run on its way out, or later operators would count as running
  // within it.
  EXPECT_EQ(0, VyrKroRunScope::GetCurrent());
}

// One that runs within another asks, too, but its steps would lead the host back.
TEST_F(OperatorTest, AHostIsToldTheStepsOfItsOwnRun) {
  struct Steps : VyrExtTopOperator {
    explicit Steps(VyrTopOperator* within) : within_(within) {}
    int RunOperator() override {
      for (const int step : {20, 80}) {
        MustInterruptExecution(step);
        if (within_) within_->Run();
      }
      return 0;
    }
    VyrTopOperator* const within_;
  };
  // It is static so that the callback can reach it without a capture.
  static std::vector<int> told;
  const VyrTopData data;
  VyrTopOperator within(factory_, &data, 1, new Steps(nullptr)), op(factory_, &data, 1, new Steps(&within));
  op.EnableInterrupt([](int step, int) -> unsigned char { return told.push_back(step), 0; });
  EXPECT_EQ(0, op.Run());
  // At step 20 the host hears 20, then the inner operator asks at its own 20 and 80 and the host
  // hears 20 both times. At step 80 the same gives three times 80, so the numbers never go back.
  EXPECT_EQ((std::vector{20, 20, 20, 80, 80, 80}), told);
}

TEST(RibObject, DeletesWhatIsLinkedToItUnlessThatWentBefore) {
  static int alive = 0;
  struct Counted : VyrTopRibObject {
    Counted() { ++alive; }
    ~Counted() override { --alive; }
  };
  {
    VyrTopRibObject owner;
    Counted *const early = new Counted, *const late = new Counted;
    // One object is linked twice and must still be deleted only once.
    for (Counted* object : {early, late, new Counted, late}) owner.LinkForDelete(object);
    late->LinkForDelete(new Counted);
    delete early;
    // Four were made: early, late, the unnamed one and the one linked to late. Early has gone by
    // itself, which leaves 3; the owner must not delete it again when the block ends.
    EXPECT_EQ(3, alive);
  }
  EXPECT_EQ(0, alive);
}

TEST(RibObject, RemembersTheFirstOfAChainOfCopies) {
  const VyrTopRibObject first;
  const VyrTopRibObject copy(first), copyOfCopy(copy);
  VyrTopRibObject assigned;
  assigned = copyOfCopy;
  for (const VyrTopRibObject* object : {&copy, &copyOfCopy, &std::as_const(assigned)}) {
    // Each copy names the very first object, not the one it was copied from. An object that is no
    // copy has the origin 0.
    EXPECT_EQ(object->GetOriginTag(), first.GetTag());
  }
  EXPECT_EQ(first.GetOriginTag(), 0u);
}

TEST_F(OperatorTest, CleaningTakesWhatTheRunHasMadeAndNobodyUses) {
  VyrVertex* const older = Keep(a_->CreateVertex());
  // The vertex is newer than a_ and in no domain, but no run has been opened here, so nothing is
  // taken.
  EXPECT_EQ(0, VyrTopOperator::CleanNewerUnused(a_));
  const VyrKroRunScope run;
  VyrBody* const marker = Keep(factory_->CreateBody());
  BareCells cells(marker);
  // This edge and its two vertices stand in no domain; they are the three that go.
  cells.Edge(1, 2);
  VyrFace* const used = cells.Face({3, 4, 5});
  VyrShell* const shell = marker->CreateShell();
  shell->AddCell(used);
  marker->AddDomain(shell);
  // The vertex is in no domain either, but the reference counts as a use and keeps it.
  const VyrRef<VyrGeometry> held(Keep(marker->CreateVertex()));
  EXPECT_EQ(3, VyrTopOperator::CleanNewerUnused(marker));
  VyrListPtrVyrCell left;
  marker->GetAllCells(left);
  // One face, three edges and three vertices are left in the domain of the marker.
  EXPECT_EQ(7, left.Size());
  EXPECT_FALSE(held->IsDeleted());
  EXPECT_EQ(older, factory_->FindObjectFromTag(older->GetTag()));
}

// A journal that speaks of the end of a cleaned edge does not keep it for ever.
TEST_F(OperatorTest, CleaningTakesWhatIsOnlySpokenOfWhenTheRunEnds) {
  VyrRef<VyrGeometry> spokenOf;
  {
    const VyrKroRunScope run;
    VyrBody* const marker = Keep(factory_->CreateBody());
    BareCells cells(marker);
    spokenOf = cells.Edge(1, 2)->GetStartVertex();
    // Only the edge and its other vertex go at once, as the start vertex is still referred to.
    EXPECT_EQ(2, VyrTopOperator::CleanNewerUnused(marker));
    EXPECT_FALSE(spokenOf->IsDeleted());
  }
  // The end of the run takes the vertex although the reference is still there. The object stays
  // readable through it, so it can be asked whether it is deleted.
  EXPECT_TRUE(spokenOf->IsDeleted());
}

}  // namespace
