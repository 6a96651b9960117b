#include <sys/resource.h>

#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrKroContainer.h"
#include "VyrKroRunScope.h"

namespace {

// Takes all memory that the process may still get, down to the smallest blocks.
class NoMemoryLeft {
public:
  NoMemoryLeft() {
    const rlimit none{1, RLIM_INFINITY};
    setrlimit(RLIMIT_AS, &none);
    for (std::size_t size = 1 << 20; size >= sizeof(void*); size /= 2) {
      while (void* const block = std::malloc(size)) last_ = new (block) void*(last_);
    }
  }
  ~NoMemoryLeft() {
    const rlimit all{RLIM_INFINITY, RLIM_INFINITY};
    setrlimit(RLIMIT_AS, &all);
    while (last_) std::free(std::exchange(last_, *static_cast<void**>(last_)));
  }

private:
  void* last_ = nullptr;
};

}  // namespace

// Destructors remove what a failed run has made: that must not end the process.
TEST(Removal, WaitsUntilThereIsMemory) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "the sanitizer ends the process itself";
#endif
  const auto remove = [] {
    VyrGeoFactory* const factory = VyrCreateKroContainer();
    VyrBody* const body = MakeGridShell(*factory, 30);
    {
      const NoMemoryLeft now;
      factory->Remove(body);
    }
    { const VyrKroRunScope run; }
    std::exit(factory->Next(nullptr) ? 1 : 0);
  };
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(remove(), testing::ExitedWithCode(0), "");
}
