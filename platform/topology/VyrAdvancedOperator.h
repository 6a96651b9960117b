#pragma once
#include "VyrTopOperator.h"

class VyrAdvancedExtTopOperator;

class VyrDRepOperator : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrDRepOperator, VyrTopOperator)
  using VyrTopOperator::VyrTopOperator;
};

// Front of operators that run in their implementation. A run may give no body at all.
class VyrAdvancedOperator : public VyrDRepOperator {
public:
  VYR_META_CLASS(VyrAdvancedOperator, VyrDRepOperator)
  VyrAdvancedOperator(VyrGeoFactory* factory, const VyrTopData* data, VyrAdvancedExtTopOperator* extension);
};
