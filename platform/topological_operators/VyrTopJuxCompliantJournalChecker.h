#pragma once
#include "VyrString.h"
#include "VyrTopCheckJournal.h"

using JuxTopCheckForPartType = VyrTopCheckJournalType;

// Checks from outside that a journal explains every cell of a result by the declared inputs. What it does not explain
// is written, a line for each cell, to both streams; null ones stay silent.
class VyrTopJuxCompliantJournalChecker : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrTopJuxCompliantJournalChecker, VyrKroVirtual)
  // The name begins the lines and may be null.
  VyrTopJuxCompliantJournalChecker(VyrKroJournalList* journal, VyrBody* result, const VyrUnicodeString* name,
                                   VyrKroOutput* out, VyrKroOutput* secondOut, unsigned char, unsigned char);

  // 0 when it counts.
  int JuxAddInputBody(VyrBody* body, JuxTopCheckForPartType type);
  // 0 when all is explained, also without a result.
  int JuxCheck();

private:
  VyrTopData data_;
  VyrTopCheckJournal check_;
  VyrUnicodeString name_;
  VyrKroOutput* outs_[2];
};
