#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"
#include "VyrString.h"

// Kinds of declared inputs: cells that go into the result, and cells that are only consulted.
enum JuxTopCheckForPartType : int { JuxTopCheckForPartObject = 32, JuxTopCheckForPartBody = 33 };

// Tells whether a journal explains every cell of a result from the declared inputs. Null streams silence it.
class VyrTopJuxCompliantJournalChecker : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrTopJuxCompliantJournalChecker, VyrKroVirtual)
  VyrTopJuxCompliantJournalChecker(VyrKroJournalList* journal, VyrBody* result, const VyrUnicodeString* name,
                                   VyrKroOutput* report, VyrKroOutput* errors, unsigned char, unsigned char);
  ~VyrTopJuxCompliantJournalChecker() override;

  int JuxAddInputBody(VyrBody* body, JuxTopCheckForPartType type);
  // 0 when every result cell is explained.
  int JuxCheck();
};
