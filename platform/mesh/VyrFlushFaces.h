#pragma once
#include "VyrForward.h"
#include "VyrHashTable.h"

// Where many faces of two bodies lie in one plane, each of the one meets many of the other. So neighbours there become
// one face before the bodies meet.
class VyrFlushFaces {
public:
  // Regions at named cells stay as they are, so that these are found again in their place.
  VyrFlushFaces(VyrBody* first, VyrBody* second, const VyrListPtrVyrCell& named = {});

  // A copy of the first (0) or the second body (1) with such neighbours merged; the caller's. Null when there are none.
  VyrBody* MakeMergedCopy(int number, VyrTopData& data) const;

private:
  VyrBody* bodies_[2];
  VyrCellHashTable between_[2];  // edges between faces that become one
};
