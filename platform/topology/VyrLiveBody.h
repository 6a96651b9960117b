#pragma once
#include "VyrForward.h"

// Body for direct modelling; only callers that have one pass it.
class VyrLiveBody {
public:
  // Null: no face belongs to a manifold of its own.
  VyrCellManifold* GetManifold(VyrFace*) const { return nullptr; }
};
