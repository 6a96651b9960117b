#include "VyrGMMorphantUtilities.h"

#include "VyrErrors.h"

int VyrGMMorphantUtilities::IsBorderEdge(VyrEdge*, VyrBody*) {
  VyrThrowNotImplemented();
}

void VyrGMMorphantUtilities::GetCommonVerticeFromEdges(const VyrListPtrVyrEdge&, VyrListPtrVyrVertex&) {
  VyrThrowNotImplemented();
}

void VyrGMMorphantUtilities::GetFaces(const VyrListPtrVyrCell&, VyrListPtrVyrFace&) {
  VyrThrowNotImplemented();
}

void VyrGMMorphantUtilities::GetCells(const VyrListPtrVyrFace&, VyrListPtrVyrCell&) {
  VyrThrowNotImplemented();
}

void VyrGMMorphantUtilities::GetPlaneLimits(VyrGeoFactory*, const VyrMathPlane&, const VyrMathBox&, VyrMathPoint&,
                                            VyrMathPoint&) {
  VyrThrowNotImplemented();
}

VyrBody* VyrGMMorphantUtilities::CreateNewBodyByMergingBodyList(const VyrListPtrVyrBody&, VyrSoftwareConfiguration*,
                                                                unsigned char, const VyrPGMDRepBehavior*) {
  VyrThrowNotImplemented();
}

void VyrGMMorphantUtilities::ChangeJournalInputBodyToCopyInput(VyrKroJournalList&, VyrPersistentBody*,
                                                               VyrPersistentCellInfra&) {
  VyrThrowNotImplemented();
}
