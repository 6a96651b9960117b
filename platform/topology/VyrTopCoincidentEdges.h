#pragma once
#include "VyrForward.h"

// One record of a finder of coincident edges.
class VyrTopCoincidentEdges {
public:
  virtual ~VyrTopCoincidentEdges() = default;
  virtual VyrBody* GetWireBody() = 0;
  virtual int GetRelativeOrientation() = 0;
  // Appends the bodies of each side.
  virtual void GetBodies(VyrListPtrVyrBody& bodies) = 0;
};
