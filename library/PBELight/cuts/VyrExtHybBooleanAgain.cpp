// A cut that was refused for features about the resolution apart runs again with other room between places.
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
// In resolutions, as they are tried. With less most features are two, with more they are one.
constexpr double kOtherRooms[] = {0.3, 0.6, 1.3};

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
  const bool isAgain = room_ != 1;
  if (isAgain || !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_HybOperator_GetResultGetSlim)) {
    return run();
  }
  const std::size_t known = GetRecord().warnings.size();
  try {
    return run();
  } catch (const VyrError& refusal) {
    if (IsOfInput(refusal)) throw;
    const short isDone = IsRunDone();
    const std::size_t told = GetRecord().warnings.size();
    for (const double room : kOtherRooms) {
      if (!RunInPlace(makeAnother, room)) continue;
      VyrRemoveLocated(refusal);
      DropWarnings(known, told);
      return 0;
    }
    SetRunDone(isDone);
    throw;
  }
}

bool VyrExtHybBoolean::RunInPlace(const Maker& makeAnother, double room) try {
  VyrTopOperator* front = nullptr;
  VyrExtHybBoolean* another = nullptr;
  VyrKroJournalList* journal = nullptr;
  const auto make = [&](VyrTopData& data) {
    VyrHostedRun::Ask();  // the refusal may be what has become of a stop
    std::unique_ptr<VyrTopOperator> made = makeAnother(data);
    front = made.get();
    another = static_cast<VyrExtHybBoolean*>(front->GetExtensible());
    another->room_ = room;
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
