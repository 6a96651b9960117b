#pragma once
#include <utility>
#include <vector>

#include "VyrString.h"
#include "VyrTopOperator.h"

// Makes a result share the unchanged cells of its inputs: they come back in the place of their copies. As an operator
// it makes a new body like a result, which shares the faces of a model that both have from the same origin. The
// journals lead there, null when a body was not made from others.
class VyrSmartifyBody : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrSmartifyBody, VyrTopOperator)
  // May replace the body, also a frozen one, and then removes the old one itself.
  static void SmartifyAfterOperationAndUpdateJournal(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                     VyrBody*& result, VyrKroJournalList* journal,
                                                     const VyrListPtrVyrBody& inputs, void* = nullptr,
                                                     bool cellTracker = false, void* = nullptr, void* = nullptr);

  VyrSmartifyBody(VyrGeoFactory* factory, VyrTopData* data, VyrBody* result, VyrBody* model,
                  VyrKroJournalList* resultJournal, VyrKroJournalList* modelJournal);

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  // 1 when the new body is sound. Appends its faults, and a line for each face that it has from the model.
  unsigned char CheckAfterRun(VyrListValVyrUnicodeString& faults, VyrListValVyrUnicodeString& shared);

private:
  void FindShared();

  VyrBody *old_, *model_;
  VyrKroJournalList *oldJournal_, *modelJournal_;
  std::vector<std::pair<VyrFace*, VyrListPtrVyrFace>> shared_;  // the model's face in the place of the old one
};

VyrSmartifyBody* VyrCreateSmartifyBodyUsingJournals(VyrGeoFactory* factory, VyrTopData* data, VyrBody* result,
                                                    VyrBody* model, VyrKroJournalList* resultJournal,
                                                    VyrKroJournalList* modelJournal);
