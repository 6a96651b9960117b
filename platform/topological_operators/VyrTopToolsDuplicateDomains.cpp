/*
 * Sets up the base operator with the data alone; the run and the creating function go to
 * VyrThrowNotImplemented.
 */
#include "VyrTopToolsDuplicateDomains.h"

#include "VyrErrors.h"

// The cast gives the null pointer a type, which settles the choice of base constructor.
VyrTopToolsDuplicateDomains::VyrTopToolsDuplicateDomains(VyrBody*, const VyrListPtrVyrDomain&, VyrTopData* data,
                                                         VyrBody*, int)
    : VyrTopOperator(static_cast<VyrGeoFactory*>(nullptr), data) {}

int VyrTopToolsDuplicateDomains::RunOperator() {
  VyrThrowNotImplemented();
}

VyrTopToolsDuplicateDomains* VyrCreateTopToolsDuplicateDomains(VyrBody*, short, short, const VyrListPtrVyrDomain&,
                                                               VyrTopData*, VyrBody*, int) {
  VyrThrowNotImplemented();
}
