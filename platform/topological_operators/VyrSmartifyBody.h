#pragma once
#include "VyrString.h"
#include "VyrTopOperator.h"

// Makes a result share the unchanged cells of its inputs: they come back in the place of their copies.
class VyrSmartifyBody : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrSmartifyBody, VyrTopOperator)
  VyrSmartifyBody(VyrGeoFactory* factory, VyrTopData* data, VyrBody* result, VyrBody* model,
                  VyrKroJournalList* resultJournal, VyrKroJournalList* modelJournal);

  // May replace the body, also a frozen one, and then removes the old one itself.
  static void SmartifyAfterOperationAndUpdateJournal(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                     VyrBody*& result, VyrKroJournalList* journal,
                                                     const VyrListPtrVyrBody& inputs, void* = nullptr,
                                                     bool cellTracker = false, void* = nullptr, void* = nullptr);
  virtual int Operation1();
  virtual int Operation2(unsigned char);
  virtual int Operation3();
  virtual int Operation4(int, void*);
  int RunOperator() override;
  unsigned char CheckAfterRun(VyrListValVyrUnicodeString& first, VyrListValVyrUnicodeString& second);
};

VyrSmartifyBody* VyrCreateSmartifyBodyUsingJournals(VyrGeoFactory* factory, VyrTopData* data, VyrBody* result,
                                                    VyrBody* model, VyrKroJournalList* resultJournal,
                                                    VyrKroJournalList* modelJournal);
