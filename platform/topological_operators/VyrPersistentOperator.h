#pragma once
#include "VyrAdvancedOperator.h"

// Front of the operators on persistent bodies. The result that it hands over is the plain body of the persistent one.
class VyrPersistentOperator : public VyrAdvancedOperator {
public:
  VYR_META_CLASS(VyrPersistentOperator, VyrAdvancedOperator)
  VyrPersistentOperator(VyrGeoFactory* factory, const VyrTopData* data, VyrPersistentExtTopOperator* implementation);

  // Without a journal, that of the operator's data gets the report.
  VyrBody* GetResult() override { return GetResult(GetJournal()); }
  using VyrAdvancedOperator::GetResult;
  VyrPersistentExtTopOperator* GetPersistentOperatorImpl() const;
};
