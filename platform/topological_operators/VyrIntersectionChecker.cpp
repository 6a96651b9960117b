/*
 * Stores each finding, then lets the search end there unless a full or collecting check needs the
 * rest.
 */
#include "VyrIntersectionChecker.h"

bool VyrIntersectionChecker::Report(VyrCheckDiagnosis::Kind kind, VyrCell* first, VyrCell* second, const char* fault,
                                    VyrCheckDiagnosis::Contact contact) {
  diagnoses_.emplace_back(kind, first, second, fault, contact);
  return !full_ && !collects_;
}
