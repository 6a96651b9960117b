#pragma once
#include "VyrBoxTree.h"
#include "VyrHashTable.h"
#include "VyrTopData.h"

// Cells, and whether another one comes as near to any of them as the distance.
class VyrFastRunObstacles {
public:
  VyrFastRunObstacles(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrListPtrVyrCell& cells,
                      double distance);
  bool AreMetBy(VyrCell* cell);

private:
  VyrGeoFactory* factory_;
  VyrTopData data_;
  VyrListPtrVyrCell cells_;
  double distance_;
  VyrBoxTree tree_;
};
