/*
 * Passes the factory, the body or data, the mode and the journal on to the base class; GetEdge and
 * RunOperator throw the not-implemented error.
 */
#include "VyrEdgeOperatorExt.h"

#include "VyrErrors.h"

VyrEdgeOperatorExt::VyrEdgeOperatorExt(VyrGeoFactory* factory, VyrCurve*, VyrBody* body, VyrBodyFreezeMode mode,
                                       VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

// This form has no body to offer, so the base class gets null for it.
VyrEdgeOperatorExt::VyrEdgeOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrCurve*, const VyrCrvLimits&)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {}

VyrEdgeOperatorExt::VyrEdgeOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrCurve*, VyrBody* body)
    : VyrGeoToTopOperatorExt(factory, data, body) {}

VyrEdge* VyrEdgeOperatorExt::GetEdge() const {
  VyrThrowNotImplemented();
}

int VyrEdgeOperatorExt::RunOperator() {
  VyrThrowNotImplemented();
}
