#pragma once
#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "VyrKroOperator.h"

class VyrGeoFactory;

// The operator that comes back from the record of the run; null, and a failure of the test, when there is none. The
// record itself is gone then.
std::unique_ptr<VyrKroOperator> ReloadFromRecord(VyrGeoFactory* factory, const std::function<void()>& run);

// The same as an operator of a kind.
template <class Operator>
std::unique_ptr<Operator> ReloadFromRecord(VyrGeoFactory* factory, const std::function<void()>& run) {
  std::unique_ptr<VyrKroOperator> loaded = ReloadFromRecord(factory, run);
  auto* const reloaded = dynamic_cast<Operator*>(loaded.get());
  EXPECT_TRUE(reloaded) << "an operator of another kind";
  if (reloaded) loaded.release();
  return std::unique_ptr<Operator>(reloaded);
}

// Both have run: the second one takes what the first one writes for its own output.
testing::AssertionResult HasOutputOf(VyrGeoFactory* factory, VyrKroOperator& recorded, VyrKroOperator& replayed,
                                     int version = 1);
