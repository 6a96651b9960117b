/*
 * Adapts a journal check to an interface that takes its input bodies one at a time and writes its
 * findings to one or two outputs. The constructor binds the journal and the result body,
 * JuxAddInputBody passes on the inputs, and JuxCheck runs the check and writes the unexplained
 * cells.
 */
#include "VyrTopJuxCompliantJournalChecker.h"

#include "VyrBody.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"

// check_ is given the address of data_, so data_ must stay declared before it in the class. A
// second output equal to the first becomes null, which keeps the findings from being written
// twice.
VyrTopJuxCompliantJournalChecker::VyrTopJuxCompliantJournalChecker(VyrKroJournalList* journal, VyrBody* result,
                                                                   const VyrUnicodeString* name, VyrKroOutput* out,
                                                                   VyrKroOutput* secondOut, unsigned char,
                                                                   unsigned char)
    : data_(journal ? journal->GetConfiguration() : nullptr, journal),
      check_(nullptr, result ? result->GetFactory() : nullptr, &data_, result),
      name_(name ? *name : VyrUnicodeString()),
      outs_{out, secondOut == out ? nullptr : secondOut} {}

int VyrTopJuxCompliantJournalChecker::JuxAddInputBody(VyrBody* body, JuxTopCheckForPartType type) {
  // A null body is answered with 1 and does not reach the check.
  if (VyrIsMissing({body})) return 1;
  check_.AddInputBody(body, type);
  return 0;
}

int VyrTopJuxCompliantJournalChecker::JuxCheck() {
  VyrListPtrVyrCell unexplained;
  const int answer = check_.Check(&unexplained);
  for (VyrKroOutput* const out : outs_) {
    if (out) VyrTopCheckJournal::Write(unexplained, name_, *out);
  }
  return answer;
}
