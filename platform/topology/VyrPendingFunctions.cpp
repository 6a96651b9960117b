// Free functions whose turn has not come.
#include "VyrDomainBorders.h"
#include "VyrErrors.h"
#include "VyrFaceLocator.h"
#include "VyrLyingLinks.h"
#include "VyrTopJournalScanner.h"
#include "VyrTopResultNotes.h"

// No return follows the call, here or in the functions below. Those with a result therefore depend
// on VyrThrowNotImplemented never coming back: reaching the end of such a body and using its value
// would be undefined behaviour. A caller gets no null or false that it could take for an answer.
bool IsEdgeDegenerate(VyrSoftwareConfiguration*, const VyrEdge*, double, double*) {
  VyrThrowNotImplemented();
}
VyrSpatialHashTable<VyrVertex>* CreateAndFillSpatialTableFromVertexList(const VyrListPtrVyrVertex&, double) {
  VyrThrowNotImplemented();
}
bool BodyCheckDomainDimension(const VyrBody*, int, int, int, int) {
  VyrThrowNotImplemented();
}
VyrTopJournalScanner* CreateTopJournalScanner(int, int, int, int, int, VyrAdaptiveHashTable*, VyrAdaptiveHashTable*,
                                              VyrAdaptiveHashTable*, VyrAdaptiveHashTable*, VyrAdaptiveHashTable*,
                                              VyrAdaptiveHashTable*) {
  VyrThrowNotImplemented();
}
// Functions without a result leave the same way, so a caller cannot go on as if the work were
// done.
void SuppressDeleteInJournal(VyrKroJournalList*, VyrKroJournalList*) {
  VyrThrowNotImplemented();
}
VyrTopOperator* VyrCreateSharpnessJournalInfoBuilder(VyrTopData*, VyrBody*, int, int, int, double) {
  VyrThrowNotImplemented();
}
void CreateVoBForNonManifoldWarning(VyrExtTopOperator*, const VyrListPtrVyrBody&) {
  VyrThrowNotImplemented();
}
void VyrBodyPutName(VyrBody*, const char*) {
  VyrThrowNotImplemented();
}
const char* VyrBodyGetName(const VyrBody*) {
  VyrThrowNotImplemented();
}
VyrGeometry* ToKernelObject(VyrKroVirtual*) {
  VyrThrowNotImplemented();
}
