#pragma once
#include "VyrAdvancedExtTopOperator.h"

// Extension that runs on persistent bodies. Makes its own infrastructure and context when none is given.
class VyrPersistentExtTopOperator : public VyrAdvancedExtTopOperator {
public:
  VYR_META_CLASS(VyrPersistentExtTopOperator, VyrAdvancedExtTopOperator)
  VyrPersistentExtTopOperator(VyrGeoFactory* factory, VyrBody* body, VyrSoftwareConfiguration* configuration,
                              VyrPersistentCellInfra* infra, int flag, int);
  VyrPersistentExtTopOperator(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                              VyrPersistentCellInfra* infra, int);
  ~VyrPersistentExtTopOperator() override;

  // A status other than 0, or no persistent result, leaves the operator without result.
  virtual int RunPersistentOperator();
  int RunAdvancedOperator() override;

  VyrqmoPersistentContext* GetPersistentContext();
  VyrPersistentCellInfra* GetPersistentCellInfra();
  unsigned char GetByteSetting() const { return 0; }

  // Makes a persistent body and gives it back; 1 on success.
  int AppendInputBody(VyrBody* body, bool, VyrPersistentBody** made);
  int AppendInputPersistentBody(VyrPersistentBody* body, bool);
  VyrPersistentBody* GetInputPersistentBody(int from0, bool);
  void GetInputPersistentBodies(VyrListPtrVyrPersistentBody& bodies, bool withExtra);
  // The operator owns both from then on.
  void SetPersistentBodyResultAndLastJournalResult(VyrPersistentBody* body, VyrKroJournalList* journal, bool);
  VyrPersistentBody* GetPersistentBodyResult();

  // Number of chain elements, then each by its Write.
  void WriteMultiInputData(VyrKroStream& stream);
  int ReadMultiInputData(VyrKroStream& stream, VyrGeoFactory* factory, VyrPersistentOperator* front);
  virtual VyrqmoStreamableAlgoElt* CreateEmptyInputData();
};
