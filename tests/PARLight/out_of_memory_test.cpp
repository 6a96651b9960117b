/*
 * Makes one chosen memory allocation fail and checks that the geometry code comes through it and
 * works again afterwards. The global operator new is replaced by one that counts down
 * allocationsLeft. Each test repeats the same work with a later failure each time until a round
 * gets through, and disarms the counter before it checks anything. Both build their own container
 * and close it at the end.
 */
#include <cstdlib>
#include <memory>
#include <new>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrEdgeCurve.h"
#include "VyrError.h"
#include "VyrGeoFactory.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroContainer.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrTopData.h"
#include "VyrTopParallel.h"

namespace {
// How many more allocations succeed; all when negative.
long allocationsLeft = -1;
}  // namespace

#ifndef __SANITIZE_ADDRESS__  // which has its own
// With a counter of 2, two allocations succeed, the third throws and the counter goes to -1, after
// which everything succeeds again. So a negative counter after an armed run means that the failure
// did occur.
[[gnu::noinline]] void* operator new(std::size_t size) {
  const bool fails = allocationsLeft == 0;
  if (allocationsLeft >= 0) --allocationsLeft;
  // malloc may answer null for a size of 0, which would look like the end of memory, so at least
  // one byte is asked for.
  void* const memory = fails ? nullptr : std::malloc(size ? size : 1);
  if (!memory) throw std::bad_alloc();
  return memory;
}
// Has to be replaced together with operator new, because the memory comes from malloc.
[[gnu::noinline]] void operator delete(void* memory) noexcept {
  std::free(memory);
}
// Compilers may call this form where the size is known, and it must end in the same free.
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
  const std::unique_ptr<VyrDistanceTool> tools[] = {
      std::unique_ptr<VyrDistanceTool>(VyrCreateTopEuclidianDistanceTool(&factory, &data, 1, law)),
      std::unique_ptr<VyrDistanceTool>(MakeTopGeodesicDistanceTool(&factory, &data, 1, law))};
  VyrBody* const bend = MakeBend(factory);
  VyrBody* const across = MakePolyline(factory, {{4, 1, 0}, {4, 7, 0}});
  const struct {
    VyrDistanceTool* tool;
    VyrBody *shell, *wire;
    double length;
    int step;
  } cases[] = {{tools[0].get(), sheet, wire, 50, 1}, {tools[1].get(), bend, across, 6, 7}};
  // On the sheet the wire has two legs of 30, and a distance of 5 towards the inside of its corner
  // shortens each to 25, so 50 in all. The bend moves its failure on by 7 allocations a round, not
  // by 1.
  for (const auto& it : cases) {
    int failures = 0;
    for (bool hasFailed = true; hasFailed; failures += it.step) {
      // Made anew in each round and before the counter is armed, so that only Run can meet the
      // failure.
      const std::unique_ptr<VyrTopParallel> parallel(VyrCreateTopParallel(&factory, &data, it.wire, it.shell, it.tool));
      allocationsLeft = failures;
      bool isWhole = true;
      try {
        parallel->Run();
      } catch (const std::bad_alloc&) {
        isWhole = false;
      } catch (const VyrError&) {  // of an inner step that gave up
        isWhole = false;
      }
      // Read before the counter is disarmed, and before the checks below, which may allocate
      // themselves.
      hasFailed = allocationsLeft < 0;
      allocationsLeft = -1;
      // A run may survive a failure inside, and then its result must be of full length. Without a
      // failure it has no excuse.
      EXPECT_TRUE(isWhole || hasFailed);
      if (isWhole) {
        EXPECT_NEAR(MeasureLength(parallel->GetResult()), it.length, 1e-3);
      }
    }
    // Shows that failures really reached deep into the run, and that the loop did not end in its
    // first rounds.
    EXPECT_GT(failures, 50);
  }
  // After all the broken runs the container must still be consistent: each object in it is found
  // by its own tag.
  for (const VyrGeometry* object = factory.Next(nullptr); object; object = factory.Next(object)) {
    EXPECT_EQ(factory.FindObjectFromTag(object->GetTag()), object);
  }
  VyrCloseKroContainer(&factory);
}

TEST(OutOfMemory, TheMembersOfACurveThatFailsStayFree) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "memory does not end under the sanitizer";
#endif
  VyrGeoFactory& factory = *VyrCreateKroContainer();
  VyrPlane* const floor = factory.CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  VyrPlane* const wall = factory.CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 0, 1}));
  // The two planes meet in the x axis, and both lines run along it from 0 to 9, so they can be
  // members of one edge curve.
  const VyrListPtrVyrCurve members{factory.CreatePLine(floor, {0, 0, floor}, {9, 0, floor}),
                                   factory.CreatePLine(wall, {0, 0, wall}, {9, 0, wall})};
  // The list counts from 1, the array of limits from 0.
  const VyrCrvLimits limits[] = {members[1]->GetLimits(), members[2]->GetLimits()};
  const VyrCurve* made = nullptr;
  int failures = 0;
  // Ends with the first round that makes a curve. The bound of 1000 keeps the test from running on
  // if none ever does.
  for (; !made && failures < 1000; ++failures) {
    allocationsLeft = failures;
    try {
      made = factory.CreateEdgeCurve(members, limits);
    } catch (const std::bad_alloc&) {
    }
    allocationsLeft = -1;
    // A creation that fails must not leave its members marked as used, or they would be taken for
    // parts of a curve that does not exist.
    for (const VyrCurve* const member : members) EXPECT_EQ(member->IsUsed(), made != nullptr) << failures;
  }
  EXPECT_GT(failures, 5);
  VyrCloseKroContainer(&factory);
}

}  // namespace
