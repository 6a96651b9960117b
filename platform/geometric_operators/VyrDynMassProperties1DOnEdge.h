#pragma once
#include "VyrForward.h"

// Length object of an edge, copyable.
class VyrDynMassProperties1DOnEdge {
public:
  virtual ~VyrDynMassProperties1DOnEdge() = default;
  virtual double GetLengthFromParams(const VyrCrvParam& from, const VyrCrvParam& to) = 0;
  virtual double GetLength() = 0;
};

// Asks the creator that the library exports under a name of its own; null when there is none. The caller's.
VyrDynMassProperties1DOnEdge* VyrDynCreateMassProperties1DOnEdge(VyrTopData* data, VyrEdge* edge);
