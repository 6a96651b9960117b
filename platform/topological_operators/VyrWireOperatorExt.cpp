/*
 * Offers several ways to construct the operator, which differ in what they hand to the base class:
 * factory, body, freeze mode and journal in one group, factory and data in the other. Counts,
 * curves, limits, orientations and vertices are unnamed parameters and go no further than the
 * constructor. The other methods end in VyrThrowNotImplemented, so callers get an exception from
 * them and neither a wire nor a status.
 */
#include "VyrWireOperatorExt.h"

#include "VyrErrors.h"

VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, int, VyrCurve**, short*, VyrBody* body,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, int, VyrCurve**, VyrBody* body, VyrBodyFreezeMode mode,
                                       VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, int, VyrCurve**, VyrCrvLimits*, short*, VyrBody* body,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

// The order of the pointers picks the overload: the body precedes the curve here, and follows it
// in the two single-curve forms below.
VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, VyrBody* body, VyrCurve*, short, VyrBodyFreezeMode mode,
                                       VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, VyrBody* body, VyrVertex*, VyrCurve*,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, VyrCurve*, const VyrCrvLimits&, short, VyrBody* body,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, VyrCurve*, VyrBody* body, VyrBodyFreezeMode mode,
                                       VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

// This form takes no body, so the base gets null for it.
VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, VyrTopData* data, int, VyrCurve**, VyrCrvLimits*, short*)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {}

// Here the base gets the caller's body together with the data.
VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrVertex*, VyrCurve*)
    : VyrGeoToTopOperatorExt(factory, data, body) {}

VyrWire* VyrWireOperatorExt::GetWire() const {
  VyrThrowNotImplemented();
}

void VyrWireOperatorExt::ForceWireClosure() {
  VyrThrowNotImplemented();
}

void VyrWireOperatorExt::MakeWireInfinite() {
  VyrThrowNotImplemented();
}

// The argument keeps the value the caller gave it, as the exception comes before any assignment.
void VyrWireOperatorExt::GetSemiClosureParam(VyrCrvParam&) {
  VyrThrowNotImplemented();
}

void VyrWireOperatorExt::SetSemiClosureParam(const VyrCrvParam&) {
  VyrThrowNotImplemented();
}

void VyrWireOperatorExt::SetResultInTargetBody(VyrBody*) {
  VyrThrowNotImplemented();
}

void VyrWireOperatorExt::StoneAgeCode(VyrBody*) {
  VyrThrowNotImplemented();
}

int VyrWireOperatorExt::RunOperator() {
  VyrThrowNotImplemented();
}
