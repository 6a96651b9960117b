#pragma once
#include "VyrForward.h"
#include "VyrGeometry.h"
#include "VyrRef.h"

// Made before a working wire leaves a body, run after it: makes sure that no link to a removed cell is left.
class VyrReverseTopology {
public:
  // The caller deletes it.
  static VyrReverseTopology* Create(VyrBody* body);
  void Run();

private:
  explicit VyrReverseTopology(VyrBody* body);
  VyrRef<VyrGeometry> body_;
};
