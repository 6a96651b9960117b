#include <cstdlib>
#include <memory>
#include <new>

#include "BodyMeasures.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrGeoFactory.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroContainer.h"
#include "VyrTopData.h"
#include "VyrTopParallel.h"

namespace {
// How many more allocations succeed; all when negative.
long allocationsLeft = -1;
}  // namespace

#ifndef __SANITIZE_ADDRESS__  // which has its own
[[gnu::noinline]] void* operator new(std::size_t size) {
  const bool fails = allocationsLeft == 0;
  if (allocationsLeft >= 0) --allocationsLeft;
  void* const memory = fails ? nullptr : std::malloc(size ? size : 1);
  if (!memory) throw std::bad_alloc();
  return memory;
}
[[gnu::noinline]] void operator delete(void* memory) noexcept {
  std::free(memory);
}
void operator delete(void* memory, std::size_t) noexcept {
  ::operator delete(memory);
}
#endif

namespace {

// Memory ends once, and is there again: also while something is cleaned up.
TEST(OutOfMemory, AParallelFailsAndTheNextOneRuns) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "memory does not end under the sanitizer";
#endif
  VyrGeoFactory& factory = *VyrCreateKroContainer();
  VyrTopData data;
  VyrBody* const sheet = MakeSheet(factory, {0, 0, 0}, {50, 0, 0}, {0, 50, 0});
  VyrBody* const wire = MakePolyline(factory, {{0, 20, 0}, {30, 20, 0}, {30, 50, 0}});
  const double places[] = {0, 1}, values[] = {5, 5};
  VyrLaw* const law = factory.CreateInterpolatedLaw(2, places, values);
  const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(&factory, &data, 1, law));
  int failures = 0;
  for (bool hasFailed = true; hasFailed; ++failures) {
    const std::unique_ptr<VyrTopParallel> parallel(VyrCreateTopParallel(&factory, &data, wire, sheet, tool.get()));
    allocationsLeft = failures;
    hasFailed = false;
    try {
      parallel->Run();
    } catch (const std::bad_alloc&) {
      hasFailed = true;
    }
    allocationsLeft = -1;
    if (hasFailed) continue;
    EXPECT_NEAR(MeasureLength(parallel->GetResult()), 50, 1e-3);
  }
  EXPECT_GT(failures, 50);
  for (const VyrGeometry* object = factory.Next(nullptr); object; object = factory.Next(object)) {
    EXPECT_EQ(factory.FindObjectFromTag(object->GetTag()), object);
  }
  VyrCloseKroContainer(&factory);
}

}  // namespace
