/*
 * Construction hands the factory and the configuration to VyrGMBaseInfra and leaves the tables of
 * cells and bodies empty. Apart from that and the destructor, the members here end in
 * VyrThrowNotImplemented: the steps from persistent to plain, the operator runs, the making of
 * bodies and the journal. Their parameters are unnamed, so no input is read and no list, result or
 * journal is written before. Those with a return type have no return statement after that call, so
 * it must not come back.
 */
#include "VyrPersistentCellInfra.h"

#include "VyrErrors.h"

VyrPersistentCellInfra::VyrPersistentCellInfra(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration)
    : VyrGMBaseInfra(factory, configuration) {}

// Members go in reverse order of declaration: first the map from plain to persistent bodies, then
// the bodies, then the cells. Bodies are thus destroyed while the cells still exist, and
// exchanging the two vectors in the class would turn that round. The vectors own what they hold,
// so a pointer to a persistent cell or body kept elsewhere dangles afterwards.
VyrPersistentCellInfra::~VyrPersistentCellInfra() = default;

VyrBody* VyrPersistentCellInfra::GetBodyFromPersistentBody(const VyrPersistentBody*) {
  VyrThrowNotImplemented();
}

void VyrPersistentCellInfra::GetPersistentFaceRepresentation(VyrPersistentBody*, VyrPersistentFace*, VyrListPtrVyrFace&,
                                                             void*) {
  VyrThrowNotImplemented();
}

void VyrPersistentCellInfra::GetListOfPersistentFacesRepresentation(VyrPersistentBody*,
                                                                    const VyrListPtrVyrPersistentFace&,
                                                                    VyrListPtrVyrFace&) {
  VyrThrowNotImplemented();
}

void VyrPersistentCellInfra::GetListOfPersistentFacesInContainer(const VyrListPtrVyrFace&, VyrListPtrVyrPersistentFace&,
                                                                 VyrPersistentBody*) {
  VyrThrowNotImplemented();
}

void VyrPersistentCellInfra::GetListOfPersistentFacesRepresentationByModificationAncestors(
    VyrPersistentBody*, const VyrListPtrVyrPersistentFace&, VyrListPtrVyrFace&) {
  VyrThrowNotImplemented();
}

void VyrPersistentCellInfra::GetExpectedCellsForReporting(VyrPersistentBody*, VyrListPtrVyrCell&) {
  VyrThrowNotImplemented();
}

VyrPersistentBody* VyrPersistentCellInfra::RunTopOperator(VyrTopOperator*, const VyrListPtrVyrPersistentBody&,
                                                          VyrqmoPersistentContext&, VyrTopJournalSpy*, bool, bool,
                                                          bool) {
  VyrThrowNotImplemented();
}

// Differs from the overload above by the status it returns, by the result taken by reference as
// third argument, and by four flags instead of three. The flags alone are easy to miscount in a
// call; the result argument is what tells the two apart at a glance. The result pointer keeps the
// caller's value when the call throws.
int VyrPersistentCellInfra::RunTopOperator(VyrTopOperator*, const VyrListPtrVyrPersistentBody&, VyrPersistentBody*&,
                                           VyrqmoPersistentContext&, VyrTopJournalSpy*, bool, bool, bool, bool) {
  VyrThrowNotImplemented();
}

int VyrPersistentCellInfra::RunTopOperatorRethrowingError(VyrTopOperator*, const VyrListPtrVyrPersistentBody&,
                                                          VyrPersistentBody*&, VyrqmoPersistentContext&,
                                                          VyrTopJournalSpy*, bool, bool) {
  VyrThrowNotImplemented();
}

void VyrPersistentCellInfra::RunTopOperatorWithoutCreatePersistentBody(VyrTopOperator*, VyrBody*&,
                                                                       VyrqmoPersistentContext&, bool, bool) {
  VyrThrowNotImplemented();
}

void VyrPersistentCellInfra::RunSameInfraOperator(VyrPersistentOperator*, VyrPersistentBody*&, VyrqmoPersistentContext&,
                                                  bool) {
  VyrThrowNotImplemented();
}

VyrPersistentBody* VyrPersistentCellInfra::CreatePersistentBodyFromJournal(VyrBody*, const VyrListPtrVyrPersistentBody&,
                                                                           const VyrRawCollint&, VyrKroJournalList*,
                                                                           bool, bool, bool) {
  VyrThrowNotImplemented();
}

// The body comes fourth here, behind the journal, whereas CreatePersistentBodyFromJournal takes it
// first. A call changed from one to the other needs its arguments reordered.
VyrPersistentBody* VyrPersistentCellInfra::CreatePersistentBodyFromJournalReportingCreationOrders(
    const VyrListPtrVyrPersistentBody&, const VyrRawCollint&, VyrKroJournalList*, VyrBody*, bool) {
  VyrThrowNotImplemented();
}

VyrPersistentBody* VyrPersistentCellInfra::CreateNewPersistentBodyWithDomainList(const VyrListPtrVyrDomain&,
                                                                                 VyrListPtrVyrPersistentBody*,
                                                                                 VyrqmoPersistentContext&, bool, bool) {
  VyrThrowNotImplemented();
}

VyrPersistentBody* VyrPersistentCellInfra::CreateExtractPersistentBody(VyrPersistentBody*, const VyrListPtrVyrCell&,
                                                                       VyrRawCollint*, bool) {
  VyrThrowNotImplemented();
}

// Two lists of numbers of one type stand side by side, and two lists of persistent cells of one
// type stand around them and the table. The compiler cannot notice when either pair is exchanged,
// so check the order at the call.
VyrPersistentBody* VyrPersistentCellInfra::CreatePersistentBodyForFastExtract(
    VyrBody*, const VyrListPtrVyrPersistentBody&, const VyrListPtrVyrPersistentCell&, const VyrRawCollint&,
    const VyrRawCollint&, VyrKroHashTableWithAssoc&, const VyrListPtrVyrPersistentCell&, const VyrListPtrVyrCell&) {
  VyrThrowNotImplemented();
}

void VyrPersistentCellInfra::FillKroJournal(VyrPersistentBody*, VyrKroJournalList*, VyrListPtrVyrPersistentBody*, void*,
                                            bool) {
  VyrThrowNotImplemented();
}
