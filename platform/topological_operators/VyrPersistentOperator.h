#pragma once
#include "VyrAdvancedOperator.h"

// Front of the operators on persistent bodies. Its result is the plain body of the persistent one.
class VyrPersistentOperator : public VyrAdvancedOperator {
public:
  VYR_META_CLASS(VyrPersistentOperator, VyrAdvancedOperator)
  VyrPersistentOperator(VyrGeoFactory* factory, VyrTopData* data, VyrPersistentExtTopOperator* extension);

  VyrPersistentExtTopOperator* GetPersistentOperatorImpl();
  using VyrAdvancedOperator::GetResult;
  VyrBody* GetResult(VyrKroJournalList* journal) override;
};
