#pragma once
#include "VyrTopOperator.h"

// Turns a raw wire into clean ones in the healed body: ends within the resolution become one vertex, edges shorter than
// the resolution go, and where the wire does not hold together it is cut. The ends of the raw wire keep their vertices,
// and cells that need no change are shared. The raw wire stays as it was.
class VyrHealerOperator : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrHealerOperator, VyrTopOperator)
  VyrHealerOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* healed);

  // The carrier holds the wire and nothing else.
  void WireHealer(VyrDomain* wire, VyrBody* carrier, VyrBody** healed);

private:
  VyrBody* healed_;
};
