/*
 * Runs an operator and checks its inputs, its result and its journal. NewData supplies the journal
 * that the operator writes to; Run measures the inputs before and after, keeps the result for
 * removal, has it checked for faults and passes it to CheckJournal. ExpectSameReplay wraps Run in
 * a recording, reloads the operator from it and compares the two.
 */
#include "HybridTest.h"
#include "Replays.h"

#include <sstream>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "VyrError.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalItem.h"
#include "VyrKroOutput.h"
#include "VyrReportedCells.h"
#include "VyrTopJournalTools.h"

// Call this before making each operator: CheckJournal reads journal_, and with an older journal it
// would judge the result by the records of another run.
VyrTopData* HybridTest::NewData() {
  journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  data_.SetJournal(journal_.get());
  return &data_;
}

VyrBody* HybridTest::Run(VyrTopOperator& op, const VyrListPtrVyrBody& inputs) {
  // Gives the counts of vertices, edges and faces and the length for each input in turn, so that
  // two calls can be compared value by value.
  const auto measure = [&] {
    std::vector<double> sizes;
    for (const VyrBody* body : inputs) {
      for (const int dimension : {0, 1, 2}) sizes.push_back(body->GetNbCells(dimension));
      sizes.push_back(MeasureLength(body));
    }
    return sizes;
  };
  const std::vector<double> before = measure();
  EXPECT_EQ(op.Run(), 0);
  EXPECT_EQ(measure(), before) << "an input has changed";
  VyrBody* const result = op.GetResult();
  if (!result) return nullptr;
  EXPECT_EQ(FindFaults(Keep(result)), "");
  CheckJournal(inputs, result);
  return result;
}

void HybridTest::CheckJournal(const VyrListPtrVyrBody& inputs, const VyrBody* result) {
  VyrListPtrVyrCell cells;
  result->GetAllCells(cells);
  const auto isOfInput = [&](const VyrGeometry* cell) {
    return std::any_of(inputs.begin(), inputs.end(),
                       [&](const VyrBody* input) { return static_cast<const VyrCell*>(cell)->IsIn(input); });
  };
  for (VyrCell* cell : cells) {
    SCOPED_TRACE(cell->GetTypeName() + std::string("#") + std::to_string(cell->GetTag()));
    VyrListPtrVyrGeometry origins;
    journal_->FindFirsts(cell, origins, 1);
    // A cell without origins still passes if it is itself a cell of an input, or if
    // VyrIsReportedCell does not hold for it.
    EXPECT_TRUE(origins.Size() > 0 || isOfInput(cell) || !VyrIsReportedCell(result, cell));
    for (const VyrGeometry* origin : origins) EXPECT_TRUE(isOfInput(origin)) << "comes from outside the inputs";
  }
  // Below this level the copies are not checked, while the origins above are checked at any level.
  if (!VyrIsAtLevel(data_.GetSoftwareConfiguration(), VyrKroVersionLevel_HybBoo_CorrectJournals)) return;
  VyrListPtr<VyrKroJournal> items;
  VyrTopJournalTools::GetAllItemsWithoutTass(journal_.get(), items);
  for (VyrKroJournal* const item : items) {
    if (item->GetType() != VyrKroJournal::CopyOfCutBody && item->GetType() != VyrKroJournal::CopyOfOtherBody) continue;
    VyrListPtrVyrGeometry copies;
    item->GetItem()->GetLastObjs(copies);
    for (const VyrGeometry* const copy : copies) EXPECT_FALSE(copy->IsDeleted()) << "a copy of an input is gone";
  }
}

void HybridTest::ExpectSameReplay(VyrHybOperatorImp& op, const VyrListPtrVyrBody& inputs) {
  // The result body is another one.
  const auto dump = [](VyrHybOperatorImp& dumped) {
    std::ostringstream text;
    VyrKroOutput out(text);
    dumped.Dump(out);
    std::string told = text.str();
    const std::string prefix = "Result = S->GetBodyFromTag(";
    // The text from just after "Result" through the closing bracket is erased, so "Result =
    // S->GetBodyFromTag(57)" becomes "Result" and the tag cannot make two dumps differ. The search
    // then goes on behind that word.
    for (size_t at = 0; (at = told.find(prefix, at)) != std::string::npos; at += 6) {
      told.erase(at + 6, told.find(')', at) - at - 5);
    }
    return told;
  };
  // Taken before the run, as the replayed operator is dumped before its own run too; the two texts
  // then show the same stage.
  const std::string options = dump(op);
  const auto replayed = ReloadFromRecord<VyrHybOperatorImp>(factory_, [&] { ASSERT_TRUE(Run(op, inputs)); });
  ASSERT_TRUE(replayed);
  EXPECT_EQ(dump(*replayed), options);
  replayed->Run();
  ASSERT_TRUE(Keep(replayed->GetResult()));
  EXPECT_TRUE(HasOutputOf(factory_, op, *replayed));
}
