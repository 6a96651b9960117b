#pragma once
#include "VyrTopWire.h"

// A wire maker with more options.
class VyrTopWireExtr : public VyrTopWire {
public:
  VYR_META_CLASS(VyrTopWireExtr, VyrTopWire)
  virtual void SetResultInTargetBody(VyrBody* target) = 0;
  // Where a closed curve gets its second vertex; in its middle by default.
  virtual void GetSemiClosureParam(VyrCrvParam& param) = 0;
  virtual void SetSemiClosureParam(const VyrCrvParam& param) = 0;

protected:
  using VyrTopWire::VyrTopWire;
};
