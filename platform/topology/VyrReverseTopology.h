#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrGeometry.h"
#include "VyrRef.h"

// Made before a working wire leaves a body, run after it: cells that nothing holds any more have no lying links then.
class VyrReverseTopology {
public:
  // The caller deletes it.
  static VyrReverseTopology* Create(VyrBody* body);
  void Run();

private:
  explicit VyrReverseTopology(VyrBody* body);
  std::vector<VyrRef<VyrGeometry>> cells_;
};
