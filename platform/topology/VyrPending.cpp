// Operations whose turn has not come.
#include "VyrErrors.h"
#include "VyrTopResultNotes.h"

VyrTopOperator* VyrCreateSharpnessJournalInfoBuilder(VyrTopData*, VyrBody*, int, int, int, double) {
  VyrThrowNotImplemented();
}
