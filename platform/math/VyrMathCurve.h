#pragma once
#include "VyrIsATypeOf.h"

// Mathematical form of a curve, made by the curve on request and deleted by the caller.
class VyrMathCurve {
public:
  virtual ~VyrMathCurve() = default;
  virtual bool IsATypeOf(int typeId) const = 0;
  virtual const char* GetClassName() const = 0;
};
