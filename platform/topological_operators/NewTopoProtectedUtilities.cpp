/*
 * Each function here consists of a single call to VyrThrowNotImplemented: no argument is read, no
 * list is filled and no body is made. The parameters have no names because nothing uses them,
 * which also keeps compilers from warning about them.
 */
#include "NewTopoProtectedUtilities.h"

#include "VyrErrors.h"

void NewTopoProtectedUtilities::CleanTemporaryBoolean(VyrBody*) {
  VyrThrowNotImplemented();
}

// There is no return statement, here or in the other functions with a result. They rest on the
// call never coming back, since running past the closing brace would be undefined behaviour.
int NewTopoProtectedUtilities::CheckResidualTouchedInFactory(VyrGeoFactory*) {
  VyrThrowNotImplemented();
}

void NewTopoProtectedUtilities::EliminateCuttingRedondancies(VyrVertex*) {
  VyrThrowNotImplemented();
}

void NewTopoProtectedUtilities::RetrieveContainersFromCuttingVertex(VyrVertex*, VyrListPtrVyrCell&) {
  VyrThrowNotImplemented();
}

bool NewTopoProtectedUtilities::BodyMapping(VyrBody*, VyrBody*, double, VyrKroOutput&, bool) {
  VyrThrowNotImplemented();
}

bool NewTopoProtectedUtilities::FacesHaveCommonBorderAndAreCoincident(VyrGeoFactory*, VyrSoftwareConfiguration*,
                                                                      VyrBody*, double) {
  VyrThrowNotImplemented();
}

VyrBody* NewTopoProtectedUtilities::CallCreateTopDomains(VyrGeoFactory*, VyrTopData*, const VyrListPtrVyrCell&) {
  VyrThrowNotImplemented();
}

VyrBody* NewTopoProtectedUtilities::CreateBodyFromTopologies(VyrGeoFactory*, VyrSoftwareConfiguration*,
                                                             const VyrListPtrVyrTopology&) {
  VyrThrowNotImplemented();
}

VyrBody* NewTopoProtectedUtilities::CreateBodyFromTopology(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrTopology*) {
  VyrThrowNotImplemented();
}

// The defaults for the journal, the type and the last number stand in the class declaration; C++
// does not allow them to be given again here.
VyrBody* NewTopoProtectedUtilities::DuplicateOnlyBody(VyrBody*, VyrSoftwareConfiguration*, VyrKroJournalList*, int,
                                                      int) {
  VyrThrowNotImplemented();
}

void NewTopoProtectedUtilities::CreateBodiesForError(const VyrListPtrVyrBody&, VyrGeoFactory*,
                                                     VyrSoftwareConfiguration*, VyrListPtrVyrBody&, VyrCellHashTable&,
                                                     VyrListPtrVyrBody&, VyrCellHashTable*, VyrListPtrVyrBody*) {
  VyrThrowNotImplemented();
}

void NewTopoProtectedUtilities::MergedCurvesSimplification(VyrBody*, const VyrListPtrVyrEdge&, VyrKroJournalList*,
                                                           VyrSoftwareConfiguration*) {
  VyrThrowNotImplemented();
}

// The four lists keep what the caller had in them; nothing is cleared or appended.
void NewTopoProtectedUtilities::DismantleLoop(VyrLoop*, VyrListPtrVyrEdge&, VyrListPtrVyrPCurve&,
                                              VyrRawColl<VyrCrvLimits>&, VyrRawCollint&) {
  VyrThrowNotImplemented();
}

void NewTopoProtectedUtilities::CreateOrdersFromCuttingBody(VyrSoftwareConfiguration*, VyrBody*, VyrBody*, VyrBody*,
                                                            VyrKroJournalList*, int) {
  VyrThrowNotImplemented();
}

void NewTopoProtectedUtilities::TransferWarning(VyrTopOperator*, VyrExtTopOperator*) {
  VyrThrowNotImplemented();
}

void NewTopoProtectedUtilities::HomeMadeDump(VyrBody*) {
  VyrThrowNotImplemented();
}
