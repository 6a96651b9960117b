#pragma once
#include "VyrTopOperator.h"

// Rebuilds raw wires as clean ones: gaps closed, tiny edges gone, cut where they do not hold together. End vertices are
// kept. Abstract by its destructor.
class VyrHealerOperator : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrHealerOperator, VyrTopOperator)
  VyrHealerOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* healed);
  ~VyrHealerOperator() override = 0;

  void WireHealer(VyrDomain* wire, VyrBody* carrier, VyrBody** healed);

private:
  VyrBody* body_;
};
