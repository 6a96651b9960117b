/*
 * Accepts the journal, result, name and streams without using them in the constructor body. Adding
 * an input and checking both end in VyrThrowNotImplemented, so neither hands back a code that a
 * caller could compare with 0.
 */
#include "VyrTopJuxCompliantJournalChecker.h"

#include "VyrErrors.h"

VyrTopJuxCompliantJournalChecker::VyrTopJuxCompliantJournalChecker(VyrKroJournalList*, VyrBody*,
                                                                   const VyrUnicodeString*, VyrKroOutput*,
                                                                   VyrKroOutput*, unsigned char, unsigned char) {}

VyrTopJuxCompliantJournalChecker::~VyrTopJuxCompliantJournalChecker() = default;

int VyrTopJuxCompliantJournalChecker::JuxAddInputBody(VyrBody*, JuxTopCheckForPartType) {
  VyrThrowNotImplemented();
}

int VyrTopJuxCompliantJournalChecker::JuxCheck() {
  VyrThrowNotImplemented();
}
