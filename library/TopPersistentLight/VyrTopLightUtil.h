#pragma once
#include "VyrForward.h"

// Services for operations on persistent bodies.
class VyrTopLightUtil {
public:
  // ---- Checking what an operation has made
  // 1 for a sound body, also when the user has stopped the check; 0 for an unsound one and after a failed check. A list
  // for invalid intersections asks for all of them and gets the cells that cross; it may be null. Missing data throw.

  // The whole body when the one that it was made from is known, else the cells that the journal reports.
  static unsigned char CallBodyChecker(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                                       VyrBody* previous, VyrKroJournalList* journal, VyrListPtrVyrCell* invalid);
  static unsigned char CallBodyChecker_DebugMode(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                 VyrBody* body);
  // These cells of the result.
  static unsigned char CheckResultWithAutoCheck(VyrPersistentBody* result, VyrPersistentBody* input,
                                                VyrqmoPersistentContext& context, VyrListPtrVyrCell& cells,
                                                VyrListPtrVyrCell* invalid);
  // The faces that have changed since the input, by their identities or by a journal. Faces that have kept their
  // geometry are left out, and all but those of `onlyFaces` when it is given. Mode 1 looks for all faults, mode 2
  // checks cylinders only.
  static unsigned char CheckResultWithAutoCheck(VyrPersistentBody* result, VyrPersistentBody* input,
                                                VyrqmoPersistentContext& context, VyrListPtrVyrCell* invalid, int mode,
                                                VyrListPtrVyrFace* onlyFaces);
  static unsigned char CheckResultWithAutoCheck(VyrPersistentBody* result, VyrPersistentBody* input,
                                                VyrKroJournalList* journal, VyrqmoPersistentContext& context,
                                                VyrListPtrVyrCell*& invalid, int mode, VyrListPtrVyrFace* onlyFaces);
};
