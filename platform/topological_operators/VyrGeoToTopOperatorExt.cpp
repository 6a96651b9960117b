/*
 * Constructs the extension without keeping its arguments and answers the calls defined here with
 * the not-implemented error. Tolerance, journal and result body can therefore be neither set nor
 * read through these definitions, and linking a front operator to its extension ends in the same
 * error.
 */
#include "VyrGeoToTopOperatorExt.h"

#include "VyrErrors.h"

VyrGeoToTopOperatorExt::VyrGeoToTopOperatorExt(VyrGeoFactory*, VyrTopData*, VyrBody*) : VyrExtTopOperator(nullptr) {}

// As in the other constructor, the base gets a null pointer, and body, freeze mode and journal are
// ignored.
VyrGeoToTopOperatorExt::VyrGeoToTopOperatorExt(VyrGeoFactory*, VyrBody*, VyrBodyFreezeMode, VyrKroJournalList*)
    : VyrExtTopOperator(nullptr) {}

void VyrGeoToTopOperatorExt::AssociateOperatorAndExtensible(VyrTopOperator*, VyrExtTopOperator*) {
  VyrThrowNotImplemented();
}

double VyrGeoToTopOperatorExt::GetTolerance() const {
  VyrThrowNotImplemented();
}

void VyrGeoToTopOperatorExt::SetTolerance(double) {
  VyrThrowNotImplemented();
}

VyrKroJournalList* VyrGeoToTopOperatorExt::GetReport() {
  VyrThrowNotImplemented();
}

void VyrGeoToTopOperatorExt::Report(VyrKroJournal::Type, const VyrGeometry*, const VyrGeometry*, VyrKroJournalInfo*) {
  VyrThrowNotImplemented();
}

void VyrGeoToTopOperatorExt::SetUseGeometriesInJournalItems(int) {
  VyrThrowNotImplemented();
}

void VyrGeoToTopOperatorExt::SetLog(int) {
  VyrThrowNotImplemented();
}

void VyrGeoToTopOperatorExt::FillResultBody() {
  VyrThrowNotImplemented();
}

void VyrGeoToTopOperatorExt::RequireDefinitionOfInputAndOutputObjects() {
  VyrThrowNotImplemented();
}

void VyrGeoToTopOperatorExt::WriteInputExt(VyrKroStream&) {
  VyrThrowNotImplemented();
}
