#pragma once
#include "VyrTopOperator.h"

// Whether two bodies of any dimension touch or overlap within the resolution. A body inside a solid clashes too.
class VyrTopClashOperator : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopClashOperator, VyrTopOperator)
  VyrTopClashOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* a, VyrBody* b);

  // Only the answer, no journal.
  virtual void SetQuickAnswer(bool on);
  // Contact counts; on by default.
  virtual void SetOption(bool on);
  virtual bool IsClashing();
  int RunOperator() override;
};

VyrTopClashOperator* VyrCreateTopClashOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* a, VyrBody* b);
