#pragma once
#include "VyrKroSpecialAccess.h"

// Keeps geometry in the model while what rests on it may be removed: an operator's inputs, when its run fails.
class VyrGeometryKeeper {
public:
  explicit VyrGeometryKeeper(const VyrListPtrVyrGeometry& kept) : kept_(kept) {
    for (VyrGeometry* const object : kept_) VyrKroSpecialAccess::IncUseCount(object);
  }
  ~VyrGeometryKeeper() {
    for (VyrGeometry* const object : kept_) VyrKroSpecialAccess::DecUseCount(object);
  }
  VyrGeometryKeeper(const VyrGeometryKeeper&) = delete;
  VyrGeometryKeeper& operator=(const VyrGeometryKeeper&) = delete;

private:
  const VyrListPtrVyrGeometry kept_;
};
