#pragma once
#include <memory>

#include "VyrBody.h"
#include "VyrGeoFactory.h"

struct VyrBodyRemover {
  void operator()(VyrBody* body) const { body->GetFactory()->Remove(body); }
};
// A body that an operator makes for a moment: it leaves its factory with this owner.
using VyrBodyOwner = std::unique_ptr<VyrBody, VyrBodyRemover>;
