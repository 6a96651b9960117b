// Operations whose turn has not come.
#include "VyrErrors.h"
#include "VyrKroTouchedGarbageCollector.h"
#include "VyrReverseTopology.h"
#include "VyrSimplifyManager.h"
#include "VyrTopResultNotes.h"

void VyrKroTouchedGarbageCollector::Run() {
  VyrThrowNotImplemented();
}

VyrReverseTopology* VyrReverseTopology::Create(VyrBody*) {
  VyrThrowNotImplemented();
}

void VyrReverseTopology::Run() {
  VyrThrowNotImplemented();
}

void VyrSimplifyManager::SetResultStatus(int, int) {
  VyrThrowNotImplemented();
}

void VyrSimplifyManager::WriteReport(VyrKroJournalList*, int, int) {
  VyrThrowNotImplemented();
}

VyrTopOperator* VyrCreateSharpnessJournalInfoBuilder(VyrTopData*, VyrBody*, int, int, int, double) {
  VyrThrowNotImplemented();
}
