/*
 * Loads and unloads the library with dlopen and dlclose and checks what it leaves behind in the
 * process and on disk. The helpers ask the class dictionary for an object and release it at once,
 * so asking has no lasting effect. The tests need the library to be out of memory when they begin,
 * because registration and the reading of the environment happen at load.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "VyrEntryPoint.h"
#include "VyrExtKroReplay.h"
#include "VyrFillDictionary.h"
#include "VyrICreateInstance.h"
#include "VyrIKroDomainBinder.h"
#include "VyrReplay.h"
#include "VyrString.h"

namespace {

bool HasBinder(const char* attribute) {
  void* binder = nullptr;
  const int status = VyrCreateClassInstance(attribute, IID_VyrIKroDomainBinder, &binder);
  // The release depends on the pointer and not on the status, so an object is given back even if
  // the status is unexpected.
  if (binder) static_cast<VyrIKroDomainBinder*>(binder)->Release();
  return status == S_OK;
}

bool HasReplayCreator() {
  void* creator = nullptr;
  const int status = VyrCreateClassInstance("VyrQuillonLightFactory", IID_VyrICreateInstance, &creator);
  if (creator) static_cast<VyrICreateInstance*>(creator)->Release();
  return status == S_OK;
}

}  // namespace

// What the library registers is there from load to unload, each time anew.
TEST(Loading, RegistersTheReplayFactoryAndTakesItBack) {
  // The second turn shows that unloading left nothing behind and that loading registers again.
  for (int turn = 0; turn < 2; ++turn) {
    ASSERT_FALSE(HasReplayCreator());
    void* library = dlopen(QUILLON_LIBRARY, RTLD_NOW | RTLD_LOCAL);
    ASSERT_NE(library, nullptr) << dlerror();
    EXPECT_TRUE(HasReplayCreator());
    for (const char* attribute : {"VyrTopOpSpecAttrSchmurz", "VyrObjectHasRepAttrSchmurz"}) {
      EXPECT_TRUE(HasBinder(attribute)) << attribute;
    }
    EXPECT_NE(VyrGetFunctionAddress<VyrLoadFunction>("VyrQuillonLight", "VyrLoadTopNewJoinShell"), nullptr);

    void* out = nullptr;
    ASSERT_EQ(VyrCreateClassInstance("VyrQuillonLightFactory", IID_VyrICreateInstance, &out), S_OK);
    auto* creator = static_cast<VyrICreateInstance*>(out);
    ASSERT_EQ(creator->CreateInstance(&out), 0);
    auto* factory = static_cast<VyrExtKroReplay*>(out);
    // Places count from 1: with the given entry at 1, 33 added ids fill 2 to 34.
    VyrListValVyrString ids{"first"};
    factory->ListOperatorIds(ids);
    EXPECT_EQ(ids.Size(), 34);
    EXPECT_EQ(ids[2], "TopHeal");
    EXPECT_EQ(ids[34], "VyrTopTopOperator");
    // Both objects must go before dlclose, since their code lives in the library.
    factory->Release();
    creator->Release();

    ASSERT_EQ(dlclose(library), 0);
    // RTLD_NOLOAD finds a library only if it is still resident, which the success of dlclose alone
    // does not rule out.
    ASSERT_EQ(dlopen(QUILLON_LIBRARY, RTLD_NOW | RTLD_NOLOAD), nullptr) << "the library is still there";
  }
  EXPECT_EQ(VyrGetFunctionAddress<VyrLoadFunction>("VyrQuillonLight", "VyrLoadTopNewJoinShell"), nullptr);
  EXPECT_FALSE(HasBinder("VyrTopOpSpecAttrSchmurz"));
}

// The environment is read at load, and only a plain file name is taken from it.
TEST(Loading, OpensTheComparisonFileInItsFolder) {
  const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "comparison", inner = folder / "in";
  // Files left by an earlier run would make the check for existence pass for nothing.
  std::filesystem::remove_all(folder);
  std::filesystem::create_directories(inner);
  setenv("DumpOldVsNewDistTraces", "", 1);
  setenv("DumpOldVsNewDistTraces_DumpPath", inner.c_str(), 1);
  // Joined to the inner folder, the second name would lead up to case.dump.csv in the outer one,
  // which must not appear.
  for (const char* name : {"case", "../case"}) {
    setenv("Yrk_LOG_NAME", name, 1);
    void* library = dlopen(QUILLON_LIBRARY, RTLD_NOW | RTLD_LOCAL);
    ASSERT_NE(library, nullptr) << dlerror();
    EXPECT_EQ(dlclose(library), 0);
  }
  EXPECT_TRUE(std::filesystem::exists(inner / "case.dump.csv"));
  EXPECT_FALSE(std::filesystem::exists(folder / "case.dump.csv"));
  for (const char* name : {"DumpOldVsNewDistTraces", "DumpOldVsNewDistTraces_DumpPath", "Yrk_LOG_NAME"}) unsetenv(name);
  std::filesystem::remove_all(folder);
}
