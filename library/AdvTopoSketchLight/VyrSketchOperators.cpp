/*
 * Both constructors hand the factory, with either a journal or a VyrTopData, on to the
 * VyrTopOperator base; the destructor just traces.
 */
#include "VyrSketchOperators.h"

#include "SketchTrace.h"

VyrSketchOperators::VyrSketchOperators(VyrGeoFactory* factory, VyrKroJournalList* journal)
    : VyrTopOperator(factory, journal) {}
VyrSketchOperators::VyrSketchOperators(VyrGeoFactory* factory, VyrTopData* topData)
    : VyrTopOperator(factory, topData) {}

VyrSketchOperators::~VyrSketchOperators() {
  const SketchTraceScope trace("VyrSketchOperators::Destructeur");
}
