/*
 * Builds an operator on VyrTopOperator from the factory and data alone, while the static entry,
 * the run, its numbered operations and the check each end in VyrThrowNotImplemented. Creating the
 * operator thus succeeds, and the error comes with the first of these calls.
 */
#include "VyrSmartifyBody.h"

#include "VyrErrors.h"

VyrSmartifyBody::VyrSmartifyBody(VyrGeoFactory* factory, VyrTopData* data, VyrBody*, VyrBody*, VyrKroJournalList*,
                                 VyrKroJournalList*)
    : VyrTopOperator(factory, data) {}

// The result is a reference to the caller's pointer; it is not reassigned here, so it still names
// the same body after the error.
void VyrSmartifyBody::SmartifyAfterOperationAndUpdateJournal(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrBody*&,
                                                             VyrKroJournalList*, const VyrListPtrVyrBody&, void*, bool,
                                                             void*, void*) {
  VyrThrowNotImplemented();
}

int VyrSmartifyBody::Operation1() {
  VyrThrowNotImplemented();
}

int VyrSmartifyBody::Operation2(unsigned char) {
  VyrThrowNotImplemented();
}

int VyrSmartifyBody::Operation3() {
  VyrThrowNotImplemented();
}

int VyrSmartifyBody::Operation4(int, void*) {
  VyrThrowNotImplemented();
}

int VyrSmartifyBody::RunOperator() {
  VyrThrowNotImplemented();
}

unsigned char VyrSmartifyBody::CheckAfterRun(VyrListValVyrUnicodeString&, VyrListValVyrUnicodeString&) {
  VyrThrowNotImplemented();
}

// The caller gets a plain pointer from new and has to see to its release.
VyrSmartifyBody* VyrCreateSmartifyBodyUsingJournals(VyrGeoFactory* factory, VyrTopData* data, VyrBody* result,
                                                    VyrBody* model, VyrKroJournalList* resultJournal,
                                                    VyrKroJournalList* modelJournal) {
  return new VyrSmartifyBody(factory, data, result, model, resultJournal, modelJournal);
}
