/*
 * Both constructors pass on to VyrAdvancedExtTopOperator what it needs, and the other members,
 * from the run to the inputs, the result and the stream, end in VyrThrowNotImplemented. None of
 * these touches its arguments first, so an output such as the made body or the list of inputs
 * stays as the caller left it.
 */
#include "VyrPersistentExtTopOperator.h"

#include "VyrErrors.h"

// Only the factory, the body and the configuration go to the base; the infrastructure and the two
// numbers are not used here.
VyrPersistentExtTopOperator::VyrPersistentExtTopOperator(VyrGeoFactory* factory, VyrBody* body,
                                                         VyrSoftwareConfiguration* configuration,
                                                         VyrPersistentCellInfra*, int, int)
    : VyrAdvancedExtTopOperator(factory, body, configuration) {}

// The base gets a null body, which is the difference from the constructor above.
VyrPersistentExtTopOperator::VyrPersistentExtTopOperator(VyrGeoFactory* factory,
                                                         VyrSoftwareConfiguration* configuration,
                                                         VyrPersistentCellInfra*, int)
    : VyrAdvancedExtTopOperator(factory, nullptr, configuration) {}

// Reverse order of declaration releases the journal and the context before an infrastructure of
// the operator's own. That one takes its persistent bodies with it, so a result made in it must
// not be used after the operator is gone.
VyrPersistentExtTopOperator::~VyrPersistentExtTopOperator() = default;

int VyrPersistentExtTopOperator::RunPersistentOperator() {
  VyrThrowNotImplemented();
}

int VyrPersistentExtTopOperator::RunAdvancedOperator() {
  VyrThrowNotImplemented();
}

VyrqmoPersistentContext* VyrPersistentExtTopOperator::GetPersistentContext() {
  VyrThrowNotImplemented();
}

VyrPersistentCellInfra* VyrPersistentExtTopOperator::GetPersistentCellInfra() {
  VyrThrowNotImplemented();
}

int VyrPersistentExtTopOperator::AppendInputBody(VyrBody*, bool, VyrPersistentBody**) {
  VyrThrowNotImplemented();
}

int VyrPersistentExtTopOperator::AppendInputPersistentBody(VyrPersistentBody*, bool) {
  VyrThrowNotImplemented();
}

VyrPersistentBody* VyrPersistentExtTopOperator::GetInputPersistentBody(int, bool) {
  VyrThrowNotImplemented();
}

void VyrPersistentExtTopOperator::GetInputPersistentBodies(VyrListPtrVyrPersistentBody&, bool) {
  VyrThrowNotImplemented();
}

void VyrPersistentExtTopOperator::SetPersistentBodyResultAndLastJournalResult(VyrPersistentBody*, VyrKroJournalList*,
                                                                              bool) {
  VyrThrowNotImplemented();
}

VyrPersistentBody* VyrPersistentExtTopOperator::GetPersistentBodyResult() {
  VyrThrowNotImplemented();
}

void VyrPersistentExtTopOperator::WriteMultiInputData(VyrKroStream&) {
  VyrThrowNotImplemented();
}

int VyrPersistentExtTopOperator::ReadMultiInputData(VyrKroStream&, VyrGeoFactory*, VyrPersistentOperator*) {
  VyrThrowNotImplemented();
}

VyrqmoStreamableAlgoElt* VyrPersistentExtTopOperator::CreateEmptyInputData() {
  VyrThrowNotImplemented();
}
