/*
 * Entry points for growing a face selection, as an operator and as plain functions, next to two
 * forms of manifold tracking. The operator's constructor hands its data to the base class; the
 * other functions end in VyrThrowNotImplemented before they read an argument. Output lists
 * therefore stay as the caller passed them, and the outcome arrives as an exception, not as a
 * returned long.
 */
#include "VyrGMMorphantSelectFaceBasicOpe.h"

#include "VyrErrors.h"

// Only the data goes on to the base class, between two null pointers; the body, the faces and the
// mode are not stored here.
VyrGMMorphantSelectFaceBasicOpe::VyrGMMorphantSelectFaceBasicOpe(VyrTopData* data, VyrBody*, const VyrListPtrVyrFace&,
                                                                 VyrGMMorphantSelectFacePropagateMode)
    : VyrAdvancedOperator(nullptr, data, nullptr) {}

int VyrGMMorphantSelectFaceBasicOpe::RunOperator() {
  VyrThrowNotImplemented();
}

// This overload and the next differ only in the last pointer, constant cells here and a writable
// face list there, so a bare nullptr in that place is ambiguous and needs a cast.
VyrGMMorphantSelectFaceBasicOpe* VyrCreateLiveSelectFaceBasicOpe(VyrTopData*, VyrBody*, const VyrListPtrVyrFace&,
                                                                 VyrGMMorphantSelectFacePropagateMode,
                                                                 const VyrListPtrVyrCell*) {
  VyrThrowNotImplemented();
}

VyrGMMorphantSelectFaceBasicOpe* VyrCreateLiveSelectFaceBasicOpe(VyrTopData*, VyrBody*, const VyrListPtrVyrFace&,
                                                                 VyrGMMorphantSelectFacePropagateMode,
                                                                 VyrListPtrVyrFace*) {
  VyrThrowNotImplemented();
}

long VyrGMMorphantSelectFacesBasic(VyrBody*, const VyrListPtrVyrFace&, VyrGMMorphantSelectFacePropagateMode,
                                   VyrListPtrVyrFace&, VyrListPtrVyrFace&, unsigned char, VyrSoftwareConfiguration*) {
  VyrThrowNotImplemented();
}

// Takes the second face list by pointer where the overload above takes a reference; the extra
// trailing argument also sets the two apart.
long VyrGMMorphantSelectFacesBasic(VyrBody*, const VyrListPtrVyrFace&, VyrGMMorphantSelectFacePropagateMode,
                                   VyrListPtrVyrFace&, VyrListPtrVyrFace*, unsigned char, VyrSoftwareConfiguration*,
                                   unsigned char) {
  VyrThrowNotImplemented();
}

long VyrGMMorphantSelectFacesWithAnglePropagationBasic(VyrBody*, const VyrListPtrVyrFace&, double, VyrListPtrVyrFace&,
                                                       VyrSoftwareConfiguration*, unsigned char, VyrListPtrVyrFace*) {
  VyrThrowNotImplemented();
}

long VyrGMMorphantManifoldTracker(const VyrListPtrVyrBody&, const VyrListPtrVyrBody&, const VyrKroJournalList&,
                                  const VyrRawCollVyrULONG32&, VyrSoftwareConfiguration&, VyrKroJournalList&) {
  VyrThrowNotImplemented();
}

long VyrGMMorphantManifoldTracker(const VyrListPtrVyrBody&, const VyrListPtrVyrBody&, const VyrKroJournalList&,
                                  const VyrListPtrVyrManifold&, VyrSoftwareConfiguration&, VyrKroJournalList&) {
  VyrThrowNotImplemented();
}

long VyrCreateUXDRepOpe(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrBody*, VyrCell*, VyrMathPoint*,
                        VyrListPtrVyrManifold&, VyrBody*, VyrListPtrVyrManifold&, VyrListPtrVyrManifoldParameter&,
                        VyrListPtrVyrBody&, VyrListPtrVyrBody&) {
  VyrThrowNotImplemented();
}
