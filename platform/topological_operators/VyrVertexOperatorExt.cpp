/*
 * Sets up the operator through its base class, from a body with freeze mode and journal or from
 * topological data; GetVertex and RunOperator end in VyrThrowNotImplemented.
 */
#include "VyrVertexOperatorExt.h"

#include "VyrErrors.h"

VyrVertexOperatorExt::VyrVertexOperatorExt(VyrGeoFactory* factory, VyrPoint*, VyrBody* body, VyrBodyFreezeMode mode,
                                           VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

// This form takes no journal and gives the base null as third argument.
VyrVertexOperatorExt::VyrVertexOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrPoint*)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {}

VyrVertex* VyrVertexOperatorExt::GetVertex() const {
  VyrThrowNotImplemented();
}

int VyrVertexOperatorExt::RunOperator() {
  VyrThrowNotImplemented();
}
