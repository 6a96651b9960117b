// The protocol that all hybrid operators share. Levels differ in when the result is finished and where its journal
// goes.
#include <filesystem>
#include <fstream>
#include <sstream>

#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrExtHybOperatorImp.h"
#include "VyrHybOperatorImp.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalItem.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrLine.h"
#include "VyrTopCheckJournal.h"

namespace {

// Differs from the 0 that Run and RunOperator return, so the code that comes back tells which way
// a run was sent.
constexpr int kPolyhedralRun = 7;

// Makes a sheet above the given one and reports its face as made from the other's.
class Lift : public VyrExtHybOperatorImp {
public:
  // With fails set, RunOperator throws halfway, after its sheet exists but before anything is
  // reported.
  Lift(VyrGeoFactory* factory, VyrTopData* data, VyrBody* sheet, bool fails)
      : VyrExtHybOperatorImp(factory, data), sheet_(sheet), fails_(fails) {}

  // Static, so the pointer stays valid after the return. The text comes back in the dump and in
  // the name Lift_GetResult, which is both an environment variable and a file, so those change
  // along with it.
  const VyrString* GetOperatorId() override {
    static const VyrString id = "Lift";
    return &id;
  }
  void SetInputsToReportChecker() override { GetReportChecker()->AddInputBody(sheet_, 33); }
  void RequireDefinitionOfInputAndOutputObjects() override { AddInputBody(sheet_, 33); }
  // Does nothing here. The work lies in RunOperator and RunPolyOperator, which Front reaches
  // through RunByInputs.
  int Run() override { return 0; }
  int RunPolyOperator() override { return kPolyhedralRun; }
  int RunOperator() override {
    // The target body is set before the throw below, so that a failed run has something half made
    // to clear away.
    SetTargetBody(MakeSheet(*GetFactory(), {0, 0, 10}, {5, 0, 0}, {0, 5, 0}), 1);
    if (fails_) throw VyrTopOpIntError("TopOpIntBadGeometry");
    // Face to face is the only item. The edges of the new sheet get none, which is what the check
    // for omitted cells has to find.
    HybOpeReport(21, VyrCellsOf<VyrFace>(sheet_)[1], VyrCellsOf<VyrFace>(GetTargetBody())[1], nullptr, nullptr);
    // Not reached after a throw, so a failed operator refuses GetResult with the same key as one
    // that has not run.
    SetRunDone(1);
    // At a level that passes this test the operator finishes and declares its own result. At an
    // older one it stops after SetRunDone, and GetResult must still hand out a frozen body.
    if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_HybOperator_GetResultGetSlim)) {
      FinalTreatmentOnTargetBody();
      DeclareTargetBodyAsResult();
    }
    return 0;
  }

private:
  VyrBody* sheet_;
  bool fails_;
};

// The host side of the pair: it holds the options and the protocol, and leaves the choice between
// the extension's runs to RunByInputs.
struct Front : VyrHybOperatorImp {
  Front(VyrGeoFactory* factory, VyrTopData* data, VyrExtTopOperator* extension)
      : VyrHybOperatorImp(factory, data, extension) {}
  int RunOperator() override { return RunByInputs(); }
};

// Gives the message key of the VyrError that the call throws, or an empty string if it throws
// nothing. Exceptions of other types pass through and fail the test.
std::string KeyOf(const std::function<void()>& call) {
  try {
    call();
  } catch (const VyrError& error) {
    return error.GetMsgId();
  }
  return "";
}

// The newest level, then the last one before each of two changes, hence the minus 1. The order
// matters: TellsAnotherJournalToo takes entries 1 and 2 as the older levels.
constexpr short kLevels[] = {VyrNewestKroLevel, VyrKroVersionLevel_HybOperator_GetResultGetSlim - 1,
                             VyrKroVersionLevel_TopOperator_UseLocalJournalInMasterJournal - 1};

class OperatorFrame : public CellsTest {
protected:
  // Each call puts a new journal in place of the former, so reports counted later belong to the
  // latest operator only. Set the level before calling this.
  std::unique_ptr<Front> Make(bool fails) {
    journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrTopData data(level_, journal_.get());
    return std::make_unique<Front>(factory_, &data, new Lift(factory_, &data, sheet_, fails));
  }
  // Counts what the journal says of the input face, not of the result. Needs a journal from Make,
  // as journal_ is null until then.
  int CountReports() const {
    VyrListPtrVyrKroJournal reports;
    return journal_->SearchReportsAbout(VyrCellsOf<VyrFace>(sheet_)[1], reports);
  }

  VyrBody* const sheet_ = Keep(MakeSheet(*factory_, {0, 0, 0}, {5, 0, 0}, {0, 5, 0}));
  VyrRef<VyrKroJournalList> journal_;
};

}  // namespace

TEST_F(OperatorFrame, TakesOptionsBeforeTheRunAndGivesTheResultAfterIt) {
  for (const short level : kLevels) {
    SCOPED_TRACE(level);
    level_->SetLevel(level);
    const std::unique_ptr<Front> op = Make(false);
    // A tolerance below the factory's resolution is not taken as it stands: 1e-9 reads back as the
    // resolution.
    op->SetTolerance(1e-9);
    EXPECT_EQ(op->GetTolerance(), factory_->GetResolution());
    EXPECT_EQ(KeyOf([&] { op->GetResult(); }), "TopOpIntHybOpInvalidGetResultManagement_ERR_7552");
    EXPECT_EQ(op->Run(), 0);
    // Once the run is over each of these setters must throw, even though the result has not been
    // fetched yet.
    const std::function<void()> options[] = {[&] { op->SetTolerance(1); }, [&] { op->SetFreezeMode(0); },
                                             [&] { op->SetCheckReport(0); }};
    for (const auto& set : options) EXPECT_EQ(KeyOf(set), "TopOpIntHybOpInvalidRunManagement_ERR_7551");

    VyrBody* const result = Keep(op->GetResult());
    ASSERT_TRUE(result);
    EXPECT_TRUE(result->IsFrozen());
    VyrListPtrVyrGeometry images;
    // Leads from the input face to its last image, which must be the face of the very body that
    // GetResult gave.
    journal_->FindLasts(VyrCellsOf<VyrFace>(sheet_)[1], images);
    EXPECT_EQ(images, VyrListPtrVyrGeometry{VyrCellsOf<VyrFace>(result)[1]});
    const int reports = CountReports();
    EXPECT_EQ(op->GetResult(), result);
    EXPECT_EQ(CountReports(), reports) << "the journal was handed over once";
  }
}

// The lifted border has no item. Only the environment asks for the check, and only the host for warnings.
TEST_F(OperatorFrame, WarnsOfCellsThatTheJournalLeavesOut) {
  level_->SetLevel(VyrKroVersionLevel_HybOperator_GetResultGetSlim - 1);
  // The variables stay set from before the operator is made until its result is fetched, and are
  // cleared before returning so that later tests don't see them. The warning is read after that,
  // and the unique_ptr deletes it.
  const auto isWarned = [&](const char* asks, short checks, VyrKroWarning mode) {
    setenv("VyrDevelopmentStage", "TRUE", 1);
    setenv("VyrHybReportCheck", asks, 1);
    const std::unique_ptr<Front> op = Make(false);
    op->SetCheckReport(checks);
    op->SetWarningMode(mode);
    op->Run();
    Keep(op->GetResult());
    for (const char* const name : {"VyrDevelopmentStage", "VyrHybReportCheck"}) unsetenv(name);
    return std::unique_ptr<VyrTopOpInError>(op->GetWarning()) != nullptr;
  };
  // All three conditions together give a warning. Each line below takes away just one of them: the
  // mode, the host's check, the environment's request.
  EXPECT_TRUE(isWarned("1", 1, VyrKroWarningOn));
  EXPECT_FALSE(isWarned("1", 1, VyrKroWarningOff));
  EXPECT_FALSE(isWarned("1", 0, VyrKroWarningOn));
  EXPECT_FALSE(isWarned("0", 1, VyrKroWarningOn));
}

// At older levels the host may name a journal of its own, which gets a copy of the report.
TEST_F(OperatorFrame, TellsAnotherJournalToo) {
  for (const short level : {kLevels[1], kLevels[2]}) {
    SCOPED_TRACE(level);
    level_->SetLevel(level);
    const auto other = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    std::unique_ptr<Front> op = Make(false);
    // The journal is named on the extension, not on the host. The cast holds because Make passes a
    // Lift.
    static_cast<VyrExtHybOperatorImp*>(op->GetExtensible())->SetUserReport(other.get());
    op->Run();
    VyrBody* const result = Keep(op->GetResult());
    // The operator goes before the journals are read, so both must hold their entries without it.
    // The result lives on through Keep.
    op.reset();
    for (const VyrKroJournalList* const journal : {journal_.get(), other.get()}) {
      VyrListPtrVyrGeometry images;
      journal->FindLasts(VyrCellsOf<VyrFace>(sheet_)[1], images);
      EXPECT_EQ(images, VyrListPtrVyrGeometry{VyrCellsOf<VyrFace>(result)[1]});
    }
  }
}

TEST_F(OperatorFrame, ShowsItsResultAndJournalToWhoFollowsIt) {
  level_->SetLevel(VyrKroVersionLevel_HybOperator_GetResultGetSlim - 1);
  std::ostringstream told;
  // The stream is a local of this test, so the former one has to be put back before the test ends.
  std::ostream* const former = VyrKroOutput::GetOut().ChangeOstream(&told);
  for (const char* const name : {"VyrHybLongDump", "VyrHybReportDump", "Lift_GetResult"}) setenv(name, "1", 1);
  setenv("VyrDevelopmentStage", "TRUE", 1);
  const std::filesystem::path saved = std::filesystem::temp_directory_path() / "Lift_GetResult.txt";
  // A file left by an earlier run would otherwise satisfy the last check.
  std::filesystem::remove(saved);
  const std::unique_ptr<Front> op = Make(false);
  op->Run();
  const VyrBody* const result = Keep(op->GetResult());
  for (const char* const name : {"VyrHybLongDump", "VyrHybReportDump", "Lift_GetResult", "VyrDevelopmentStage"}) {
    unsetenv(name);
  }
  VyrKroOutput::GetOut().ChangeOstream(former);
  const std::string face = std::to_string(VyrCellsOf<VyrFace>(result)[1]->GetTag());
  EXPECT_NE(told.str().find("Target Body au GetResult() de l'operateur : Lift\nBody " +
                            std::to_string(result->GetTag()) + "\n"),
            std::string::npos);
  EXPECT_NE(told.str().find("-> VyrFace#" + face), std::string::npos) << told.str();
  std::stringstream file;
  // If the file is missing or empty nothing is copied, and the search below fails on an empty
  // string.
  file << std::ifstream(saved).rdbuf();
  EXPECT_NE(file.str().find(face), std::string::npos);
  std::filesystem::remove(saved);
}

TEST_F(OperatorFrame, RunsByTheKindOfItsInputs) {
  VyrBody* const mesh = Keep(MakeGridShell(*factory_, 1));
  for (const bool isMesh : {false, true}) {
    Front op(factory_, &data_, new Lift(factory_, &data_, isMesh ? mesh : sheet_, false));
    EXPECT_EQ(op.Run(), isMesh ? kPolyhedralRun : 0);
    // The polyhedral run sets no target body and never calls SetRunDone, so a result is asked for
    // only after the other.
    if (!isMesh) Keep(op.GetResult());
  }
  // Without an extension the run does nothing and answers 0, and GetResult gives null instead of
  // throwing.
  Front empty(factory_, &data_, nullptr);
  EXPECT_EQ(empty.Run(), 0);
  EXPECT_EQ(empty.GetResult(), nullptr);
  EXPECT_EQ(empty.GetTolerance(), 0);
}

// What the algorithms write with their base's help: every cell of a domain and its border, or the border alone.
TEST_F(OperatorFrame, ReportsDomainsWithTheirBorders) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const open = Keep(MakePolyline(*factory_, {{0, 0, 0}, {5, 0, 0}, {5, 5, 0}}));
  VyrBody* const closed = Keep(MakePolyline(*factory_, {{0, 0, 0}, {5, 0, 0}, {5, 5, 0}}, true));
  // The open wire has 2 edges and 2 end vertices, so a full report has 4 entries and a border
  // report 2. Its middle vertex counts in neither. Closing it adds a third edge and leaves no
  // border.
  struct {
    const char* name;
    VyrBody* body;
    int cells, border;
  } const cases[] = {{"open wire", open, 2, 2}, {"closed wire", closed, 3, 0}, {"shell", bend, 4, 10}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VyrDomain* const domain = c.body->GetDomain(1);
    using Ext = VyrExtHybOperatorImp;
    using Reporting = void (Ext::*)(VyrDomain*, VyrBody*);
    const std::tuple<int, Reporting, Reporting> reportings[] = {
        {21, &Ext::ReportCreationOnDomain, &Ext::ReportCreationOnDomainBoundary},
        {26, &Ext::ReportDeletionOnDomain, &Ext::ReportDeletionOnDomainBoundary},
        {27, &Ext::ReportKeepOnDomain, &Ext::ReportKeepOnDomainBoundary}};
    for (const auto& [type, reportAll, reportBorder] : reportings) {
      for (const bool isBorderOnly : {false, true}) {
        // A new operator each time, so that its internal report starts empty and the count covers
        // one call.
        Lift op(factory_, &data_, sheet_, false);
        (op.*(isBorderOnly ? reportBorder : reportAll))(domain, nullptr);
        int count = 0, numbers = 0;
        VyrKroJournal* entry = nullptr;
        // Null asks for the first entry, and null comes back after the last.
        while ((entry = op.GetInternalReport()->Next(entry))) {
          EXPECT_EQ(entry->GetType(), type);
          ++count;
          // Entries without associated info add nothing, so the sum stays 0 unless some cell was
          // numbered.
          if (const VyrKroJournalInfo* info = entry->GetItem()->GetAssociatedInfo()) numbers += info->GetNumber();
        }
        EXPECT_EQ(count, c.border + (isBorderOnly ? 0 : c.cells));
        EXPECT_EQ(numbers, type == 21 && c.body == open ? 1 + 2 : 0) << "the ends of a new wire are numbered";
      }
    }
  }
  Lift op(factory_, &data_, sheet_, false);
  EXPECT_TRUE(op.IsCellToReport(CellAt<VyrEdge>(bend, {0, 4, 0}), bend));
  EXPECT_FALSE(op.IsCellToReport(CellAt<VyrEdge>(bend, {10, 4, 0}), bend)) << "it lies between two faces";
  // The same edge that was accepted above is refused when asked about with a body it does not
  // belong to.
  EXPECT_FALSE(op.IsCellToReport(CellAt<VyrEdge>(bend, {0, 4, 0}), open));
}

TEST_F(OperatorFrame, MakesEdgesAndMergesTheirEnds) {
  Lift op(factory_, &data_, sheet_, false);
  VyrBody* const body = op.GetWorkingBodyOp();
  VyrWire* const wire = body->CreateWire();
  body->AddDomain(wire);
  VyrEdge* edges[2];
  for (int i = 0; i < 2; ++i) {
    // The lines run from x = 0 to 5 and from 5 to 10, so the edges meet at x = 5, each with an end
    // of its own there.
    VyrLine* const line = factory_->CreateLine(VyrMathPoint(5 * i, 0, 0), VyrMathPoint(5 * i + 5, 0, 0));
    edges[i] = op.MakeIsolateEdge(body, line, nullptr);
    EXPECT_NEAR(edges[i]->GetLength(), 5, 1e-9);
    wire->AddCell(edges[i]);
  }
  VyrVertex* const joint = edges[0]->GetEndVertex();
  // This end lies at x = 10, 5 away from the nearest end of the first edge, so there is nothing to
  // merge with.
  EXPECT_EQ(op.TryToMergeVertices(edges[1]->GetEndVertex(), edges[0]), nullptr);
  // The vertex of the edge given second is the one that stays, and the other edge is changed to
  // use it.
  EXPECT_EQ(op.TryToMergeVertices(edges[1]->GetStartVertex(), edges[0]), joint);
  EXPECT_EQ(edges[1]->GetStartVertex(), joint);
}

// The test's factory is searched for what is left.
TEST_F(OperatorFrame, AFailedRunLeavesNothing) {
  for (const short level : kLevels) {
    SCOPED_TRACE(level);
    level_->SetLevel(level);
    const std::unique_ptr<Front> op = Make(true);
    EXPECT_EQ(KeyOf([&] { op->Run(); }), "TopOpIntBadGeometry");
    EXPECT_EQ(KeyOf([&] { op->GetResult(); }), "TopOpIntHybOpInvalidGetResultManagement_ERR_7552");
    // Nothing about the input face may reach the journal, and the input itself must outlive the
    // failure.
    EXPECT_EQ(CountReports(), 0);
    EXPECT_FALSE(sheet_->IsDeleted());
  }
}
