#pragma once
#include <vector>

#include "VyrGeometry.h"
#include "VyrRef.h"

// Made before the cells of a body are cut or merged; running it removes what those steps have replaced, never what is
// still used or protected.
class VyrKroTouchedGarbageCollector {
public:
  explicit VyrKroTouchedGarbageCollector(VyrBody* body);
  void Run();

private:
  std::vector<VyrRef<VyrGeometry>> cells_;
};
