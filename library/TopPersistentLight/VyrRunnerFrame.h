#pragma once
#include <memory>

#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrKroOperator.h"
#include "VyrPersistentCellInfra.h"
#include "VyrRemoveLocated.h"
#include "VyrTopData.h"
#include "VyrqmoPersistentContext.h"

// Throws the error of a call that makes no sense when one of the objects is null.
inline void VyrRequire(std::initializer_list<const void*> needed,
                       std::source_location place = std::source_location::current()) {
  for (const void* const object : needed) {
    if (!object) throw VyrqmoCreateInvalidInternalDataError(place);
  }
}

// What a runner needs around its operator: a journal and data of its own, a protected block, the copy of the journal
// for the caller. The operator goes with the frame.
//
//   VyrRunnerFrame frame(configuration);
//   return frame.Run([&] {
//     VyrHybProject* const project = frame.Own(VyrCreateTopProject(factory, frame.GetData(), body, support, nullptr));
//     …
//   }, journal);
class VyrRunnerFrame {
public:
  explicit VyrRunnerFrame(VyrSoftwareConfiguration* configuration)
      : journal_(configuration), data_(configuration, &journal_) {}

  VyrTopData* GetData() { return &data_; }
  VyrKroJournalList& GetJournal() { return journal_; }

  // An error of the system is at home here.
  template <class Operator>
  Operator* Own(Operator* op) {
    if (!op) throw VyrqmoCreateInvalidInternalDataError();
    operator_.reset(op);
    return op;
  }
  // The caller owns it from then on.
  void Release() { operator_.release(); }

  // The answer of the block, or the neutral one after an error of the system. Other errors reach the caller. The
  // journal is handed out in both cases.
  template <class Block, class Answer = std::invoke_result_t<Block>>
  Answer Run(const Block& block, VyrKroJournalList* journal = nullptr, std::type_identity_t<Answer> neutral = {}) {
    Answer answer = neutral;
    try {
      answer = block();
    } catch (const VyrError& error) {
      VyrRemoveLocated(error);
      hasFailed_ = true;
    }
    GiveJournal(journal);
    return answer;
  }
  bool HasFailed() const { return hasFailed_; }
  void GiveJournal(VyrKroJournalList* into) const {
    if (into) journal_.Duplicate(into, 1);
  }

private:
  VyrKroJournalList journal_;
  VyrTopData data_;
  bool hasFailed_ = false;
  std::unique_ptr<VyrKroOperator> operator_;
};
