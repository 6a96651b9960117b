// The protocol that all hybrid operators share. Levels differ in when the result is finished and where its journal
// goes.
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrExtHybOperatorImp.h"
#include "VyrHybOperatorImp.h"
#include "VyrTopCheckJournal.h"

namespace {

// Makes a sheet above the given one and reports its face as made from the other's.
class Lift : public VyrExtHybOperatorImp {
public:
  Lift(VyrGeoFactory* factory, VyrTopData* data, VyrBody* sheet, bool fails)
      : VyrExtHybOperatorImp(factory, data), sheet_(sheet), fails_(fails) {}

  const VyrString* GetOperatorId() override {
    static const VyrString id = "Lift";
    return &id;
  }
  void SetInputsToReportChecker() override { GetReportChecker()->AddInputBody(sheet_, 33); }
  int Run() override { return 0; }
  int RunOperator() override {
    SetTargetBody(MakeSheet(*GetFactory(), {0, 0, 10}, {5, 0, 0}, {0, 5, 0}), 1);
    if (fails_) throw VyrTopOpIntError("TopOpIntBadGeometry");
    HybOpeReport(21, CellsOf<VyrFace>(sheet_)[1], CellsOf<VyrFace>(GetTargetBody())[1], nullptr, nullptr);
    SetRunDone(1);
    if (GetKroLevel(GetSoftwareConfiguration(), "") >= VyrKroVersionLevel_HybOperator_GetResultGetSlim) {
      FinalTreatmentOnTargetBody();
      DeclareTargetBodyAsResult();
    }
    return 0;
  }

private:
  VyrBody* sheet_;
  bool fails_;
};

struct Front : VyrHybOperatorImp {
  Front(VyrGeoFactory* factory, VyrTopData* data, VyrExtTopOperator* extension)
      : VyrHybOperatorImp(factory, data, extension) {}
};

std::string KeyOf(const std::function<void()>& call) {
  try {
    call();
  } catch (const VyrError& error) {
    return error.GetMsgId();
  }
  return "";
}

constexpr short kLevels[] = {VyrNewestKroLevel, VyrKroVersionLevel_HybOperator_GetResultGetSlim - 1,
                             VyrKroVersionLevel_TopOperator_UseLocalJournalInMasterJournal - 1};

class OperatorFrame : public CellsTest {
protected:
  std::unique_ptr<Front> Make(bool fails) {
    journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrTopData data(level_, journal_.get());
    return std::make_unique<Front>(factory_, &data, new Lift(factory_, &data, sheet_, fails));
  }
  int CountReports() const {
    VyrListPtrVyrKroJournal reports;
    return journal_->SearchReportsAbout(CellsOf<VyrFace>(sheet_)[1], reports);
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
    op->SetTolerance(1e-9);
    EXPECT_EQ(op->GetTolerance(), factory_->GetResolution());
    EXPECT_EQ(KeyOf([&] { op->GetResult(); }), "TopOpIntHybOpInvalidGetResultManagement_ERR_7552");
    EXPECT_EQ(op->Run(), 0);
    const std::function<void()> options[] = {[&] { op->SetTolerance(1); }, [&] { op->SetFreezeMode(0); },
                                             [&] { op->SetCheckReport(0); }};
    for (const auto& set : options) EXPECT_EQ(KeyOf(set), "TopOpIntHybOpInvalidRunManagement_ERR_7551");

    VyrBody* const result = Keep(op->GetResult());
    ASSERT_TRUE(result);
    EXPECT_TRUE(result->IsFrozen());
    VyrListPtrVyrGeometry images;
    journal_->FindLasts(CellsOf<VyrFace>(sheet_)[1], images);
    EXPECT_EQ(images, VyrListPtrVyrGeometry{CellsOf<VyrFace>(result)[1]});
    const int reports = CountReports();
    EXPECT_EQ(op->GetResult(), result);
    EXPECT_EQ(CountReports(), reports) << "the journal was handed over once";
  }
}

// The test's factory is searched for what is left.
TEST_F(OperatorFrame, AFailedRunLeavesNothing) {
  for (const short level : kLevels) {
    SCOPED_TRACE(level);
    level_->SetLevel(level);
    const std::unique_ptr<Front> op = Make(true);
    EXPECT_EQ(KeyOf([&] { op->Run(); }), "TopOpIntBadGeometry");
    EXPECT_EQ(KeyOf([&] { op->GetResult(); }), "TopOpIntHybOpInvalidGetResultManagement_ERR_7552");
    EXPECT_EQ(CountReports(), 0);
    EXPECT_FALSE(sheet_->IsDeleted());
  }
}
