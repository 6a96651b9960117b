/*
 * Both constructors hand the base operator a new VyrExtTopParallel; they differ in taking a
 * journal or a VyrTopData.
 */
#include "VyrTopParallel.h"

#include "VyrExtTopParallel.h"

VyrTopParallel::VyrTopParallel(VyrGeoFactory* factory, VyrKroJournalList* journal)
    : VyrTopOperator(factory, journal, 1, new VyrExtTopParallel) {}

VyrTopParallel::VyrTopParallel(VyrGeoFactory* factory, VyrTopData* topData)
    : VyrTopOperator(factory, topData, 1, new VyrExtTopParallel) {}
