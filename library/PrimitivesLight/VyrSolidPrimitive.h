#pragma once
#include "VyrTopOperator.h"

// Base of the operators that make a simple solid. The result is a frozen body of the caller's.
class VyrSolidPrimitive : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrSolidPrimitive, VyrTopOperator)
  operator VyrBody*() { return GetResult(); }
  // What this operator reports; it goes into the caller's journal when the body stands. Null without a journal there.
  VyrKroJournalList* GetReport() const { return report_; }

protected:
  VyrSolidPrimitive(VyrGeoFactory* factory, VyrKroJournalList* journal);
  VyrSolidPrimitive(VyrGeoFactory* factory, VyrTopData* data);

private:
  VyrKroJournalList* const report_;
};
