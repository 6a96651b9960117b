/*
 * Sets up what the solid makers share: each constructor has the extensible create local top data,
 * and keeps its journal as the report.
 */
#include "VyrSolidPrimitive.h"

#include "VyrKronull.h"

VyrSolidPrimitive::VyrSolidPrimitive(VyrGeoFactory* factory, VyrKroJournalList* journal)
    : VyrTopOperator(factory, journal), report_(RequireExtensible()->CreateLocalTopData()->GetJournal()) {}

VyrSolidPrimitive::VyrSolidPrimitive(VyrGeoFactory* factory, VyrTopData* data)
    : VyrTopOperator(factory, data), report_(RequireExtensible()->CreateLocalTopData()->GetJournal()) {
  if (!data) VyrKronull();
}
