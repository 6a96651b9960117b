/*
 * Factory, data and extension go straight to VyrAdvancedOperator, and this class adds no field of
 * its own; asking for the implementation or for the result ends in VyrThrowNotImplemented.
 */
#include "VyrPersistentOperator.h"

#include "VyrErrors.h"
#include "VyrPersistentExtTopOperator.h"

VyrPersistentOperator::VyrPersistentOperator(VyrGeoFactory* factory, VyrTopData* data,
                                             VyrPersistentExtTopOperator* extension)
    : VyrAdvancedOperator(factory, data, extension) {}

VyrPersistentExtTopOperator* VyrPersistentOperator::GetPersistentOperatorImpl() {
  VyrThrowNotImplemented();
}

VyrBody* VyrPersistentOperator::GetResult(VyrKroJournalList*) {
  VyrThrowNotImplemented();
}
