// A cut that was refused for features about the resolution apart runs again in other ways.
#include <string_view>

#include "VyrExtHybBoolean.h"
#include "VyrHostedRun.h"
#include "VyrIsAtLevel.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroVersionLevels.h"
#include "VyrOperatorRecord.h"
#include "VyrRemoveLocated.h"
#include "VyrTopOperator.h"

namespace {
// Of bodies that do not fit the operator, or do not cut each other.
bool IsOfInput(const VyrError& refusal) {
  return std::string_view(refusal.GetMsgId()) == "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550";
}
}  // namespace

void VyrExtHybBoolean::TakeOptionsOf(const VyrExtHybBoolean& other) {
  VyrExtHybOperatorImp::TakeOptionsOf(other);
  options_ = other.options_;
}

int VyrExtHybBoolean::RunAgainWhenRefused(const std::function<int()>& run, const Maker& makeAnother) {
  // With less room most features are two, with more they are one. The second one moves the tool square to no usual
  // direction, and so little that faces which lie in each other still do.
  static const Attempt kOthers[] = {{0.3, {}, false}, {1, {0.217, 0.168, 0.217}, false}, {1.3, {}, false}};
  if (!attempt_.isFirst || !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_HybOperator_GetResultGetSlim)) {
    return run();
  }
  const std::size_t known = GetRecord().warnings.size();
  try {
    return run();
  } catch (const VyrError& refusal) {
    if (IsOfInput(refusal)) throw;
    const short isDone = IsRunDone();
    const std::size_t told = GetRecord().warnings.size();
    for (const Attempt& other : kOthers) {
      if (!RunInPlace(makeAnother, other)) continue;
      VyrRemoveLocated(refusal);
      DropWarnings(known, told);
      return 0;
    }
    SetRunDone(isDone);
    throw;
  }
}

bool VyrExtHybBoolean::RunInPlace(const Maker& makeAnother, const Attempt& attempt) try {
  VyrTopOperator* front = nullptr;
  VyrExtHybBoolean* another = nullptr;
  VyrKroJournalList* journal = nullptr;
  const auto make = [&](VyrTopData& data) {
    VyrHostedRun::Ask();  // the refusal may be what has become of a stop
    std::unique_ptr<VyrTopOperator> made = makeAnother(data);
    front = made.get();
    another = static_cast<VyrExtHybBoolean*>(front->GetExtensible());
    another->attempt_ = attempt;
    journal = data.GetJournal();
    return made;
  };
  const auto takeAnswers = [&] {
    front->GetResult(journal);
    separateCells_ = std::move(another->separateCells_);
    nbPacks_ = another->nbPacks_;
    tangentDesignCells_ = another->tangentDesignCells_;
  };
  return RunDelegate(make, true, takeAnswers) == 0;
} catch (const VyrError& error) {
  VyrRemoveLocated(error);
  return false;
}

void VyrExtHybBoolean::DropWarnings(std::size_t from, std::size_t to) {
  auto& warnings = GetRecord().warnings;
  const auto first = warnings.begin() + static_cast<std::ptrdiff_t>(from);
  const auto last = warnings.begin() + static_cast<std::ptrdiff_t>(to);
  for (auto next = first; next != last; ++next) VyrRemoveLocated(**next);
  warnings.erase(first, last);
}
