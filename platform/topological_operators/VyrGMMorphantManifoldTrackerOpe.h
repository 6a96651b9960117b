#pragma once
#include "VyrTopOperator.h"

// Only wrapped by an interface; it has no operation of its own.
class VyrGMMorphantManifoldTrackerOpe : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrGMMorphantManifoldTrackerOpe, VyrTopOperator)
  using VyrTopOperator::VyrTopOperator;
};
