#pragma once
#include "VyrTopOperator.h"

// Check operator with option records. It has no implementation here: each operation throws.
class VyrTopVoBOperator : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopVoBOperator, VyrTopOperator)
  VyrTopVoBOperator(VyrGeoFactory* factory, VyrTopData* data);

  virtual int Operation1(void*);
  virtual int Operation2(void*);
  virtual int Operation3(void*);
  virtual int Operation4();
  int RunOperator() override;
};

VyrTopVoBOperator* VyrCreateTopVoBOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                           const VyrKroVoBCheckOptions& options);
