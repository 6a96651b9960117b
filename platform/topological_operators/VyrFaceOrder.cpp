/*
 * Accepts the calls for ordering faces without doing any of the ordering: construction ignores the
 * configuration and succeeds, while each other member leaves through VyrThrowNotImplemented, so no
 * input, journal or output body is kept.
 */
#include "VyrFaceOrder.h"

#include "VyrErrors.h"

VyrFaceOrder::VyrFaceOrder(VyrSoftwareConfiguration*) {}

void VyrFaceOrder::AddInputBody(VyrBody*) {
  VyrThrowNotImplemented();
}

void VyrFaceOrder::Run_IndexingOfInputs() {
  VyrThrowNotImplemented();
}

void VyrFaceOrder::SetJournal(VyrKroJournalList*) {
  VyrThrowNotImplemented();
}

void VyrFaceOrder::SetOutputBody(VyrBody*) {
  VyrThrowNotImplemented();
}

void VyrFaceOrder::Run() {
  VyrThrowNotImplemented();
}

VyrShell* VyrFaceOrder::DuplicateShell(VyrShell*, VyrBody*) {
  VyrThrowNotImplemented();
}

VyrBody* VyrFaceOrder::DuplicateAllShells(VyrBody*) {
  VyrThrowNotImplemented();
}
