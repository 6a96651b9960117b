#pragma once
#include <memory>

#include "VyrForward.h"

class VyrSweepBasic;

// How a sweep moves its profile: the extruder along a line or about an axis, which makes all geometry. Without one the
// construction fails with an input error.
class VyrSweepGeo2Def {
public:
  // The extruder stays the caller's.
  explicit VyrSweepGeo2Def(VyrPGMExtruder* extruder);
  // For a prism or a revolution.
  VyrSweepGeo2Def(VyrSweepBasic* sweep, VyrGeoFactory* factory, VyrTopData* topData);
  ~VyrSweepGeo2Def();

  VyrPGMExtruder* GetExtruder() const { return extruder_; }

private:
  std::unique_ptr<VyrPGMExtruder> owned_;
  VyrPGMExtruder* extruder_;
};
