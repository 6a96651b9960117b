#include "VyrExtrapParTangencyTool.h"

#include "VyrErrors.h"

int VyrExtrapParTangencyTool::ComputeExtrapolationPar(VyrBody**, VyrLaw**, VyrLaw**, VyrBody**, VyrBody**,
                                                      VyrKroJournalList*, int*) {
  VyrThrowNotImplemented();
}
