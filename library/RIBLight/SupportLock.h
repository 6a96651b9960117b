#pragma once
#include <memory>

#include "VyrKroFormol.h"
#include "VyrRibForward.h"

// Keeps the geometry of supports readable until it is released.
class SupportLock {
public:
  void Lock(VyrGeometry* geometry);
  void Release() { formol_.reset(); }

private:
  std::unique_ptr<VyrKroFormol> formol_;
};
