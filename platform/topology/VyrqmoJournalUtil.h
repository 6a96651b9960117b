#pragma once
#include "VyrForward.h"

class VyrqmoJournalUtil {
public:
  // Same geometry, border included. False when in doubt.
  static int AreGeometricalyEqual(VyrFace* a, VyrFace* b, VyrGeoFactory* factory,
                                  VyrSoftwareConfiguration* configuration);
  // Copies a journal and turns items of one type into another.
  static void ChangeJournalType1ToType2(VyrKroJournalList* from, int type1, int type2, VyrKroJournalList* into, int);
  // Result cells reported created or modified, each once, no unchanged ones.
  static void ResultCellListFromCreationOrModification(VyrKroJournalList* journal, VyrListPtrVyrCell& cells,
                                                       int dimension = -1);
};
