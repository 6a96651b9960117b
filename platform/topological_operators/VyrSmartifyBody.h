#pragma once
#include "VyrForward.h"

// Makes a result share the unchanged cells of its inputs: they come back in the place of their copies.
class VyrSmartifyBody {
public:
  // May replace the body, also a frozen one, and then removes the old one itself.
  static void SmartifyAfterOperationAndUpdateJournal(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                     VyrBody*& result, VyrKroJournalList* journal,
                                                     const VyrListPtrVyrBody& inputs, void* = nullptr,
                                                     bool cellTracker = false, void* = nullptr, void* = nullptr);
};
