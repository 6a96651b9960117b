#pragma once
#include "VyrForward.h"

// Services for operations on persistent bodies. A runner makes its result persistent; where it can't give one it
// answers null, and the error of the operator is dropped. Missing data throw.
class VyrTopLightUtil {
public:
  // ---- Runners
  // Joins shells or wires. Without a tolerance the join takes its own; a volume mode other than 0 makes volumes of
  // closed shells.
  static VyrPersistentBody* CallAssembleShell(const VyrListPtrVyrPersistentBody& bodies,
                                              VyrqmoPersistentContext& context, unsigned char simplifies,
                                              const double* tolerance, unsigned char volumeCreation,
                                              unsigned char allowsNonManifold);

  // ---- Bodies
  // Answers how many cells were new.
  static int AddToHashTable(const VyrListPtrVyrCell& cells, VyrCellHashTable& table);
  // One body with the domains of all; a single body is its own answer.
  static VyrPersistentBody* CreatePersistentBodyByMergingPersistentBodyList(const VyrListPtrVyrPersistentBody& bodies,
                                                                            VyrqmoPersistentContext& context,
                                                                            unsigned char merge,
                                                                            const VyrPGMDRepBehavior* behavior);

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
