/*
 * Tests the lookups by name that connect separate parts: component makers, functions, environment
 * variables, paths and the node tree. Makers and functions are registered by an object in a block
 * and must be gone once the block ends. The environment tests set variables of the whole process
 * and remove them again.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "VyrEntryPoint.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFiles.h"
#include "VyrFillDictionary.h"
#include "VyrFrFNodeIterator.h"
#include "VyrICreateInstance.h"
#include "VyrIKroStreamable.h"
#include "VyrRef.h"

namespace {
// Counts the makers alive, so that a test can see whether Release destroyed one.
int livingMakers = 0;

class TestMaker : public VyrICreateInstance {
public:
  VYR_META_CLASS(TestMaker, VyrICreateInstance)
  TestMaker() { ++livingMakers; }
  ~TestMaker() override { --livingMakers; }
  int CreateInstance(void** out) override { return *out = new int(7), 0; }
  // The caller gets a void pointer and casts it to the interface, so the cast to the interface
  // must come first here; a void pointer can't be adjusted afterwards.
  static void* Make() { return static_cast<VyrICreateInstance*>(new TestMaker); }
};

int Twice(int value) {
  return 2 * value;
}
}  // namespace

TEST(Registry, MakesComponentsFromLoadToUnload) {
  // Starts as something other than null, so that the null below shows that the failed call cleared
  // it.
  void* out = &livingMakers;
  {
    const VyrFillDictionary entry("TestMaker", IID_VyrICreateInstance, TestMaker::Make);
    EXPECT_EQ(VyrCreateClassInstance("TestMaker", IID_VyrIKroStreamable, &out), E_NOINTERFACE);
    EXPECT_EQ(out, nullptr);
    ASSERT_EQ(VyrCreateClassInstance("TestMaker", IID_VyrICreateInstance, &out), S_OK);
    auto* maker = static_cast<VyrICreateInstance*>(out);
    EXPECT_STREQ(maker->IsA(), "TestMaker");
    EXPECT_TRUE(maker->IsAKindOf("VyrBaseUnknown"));
    // This gives back the only reference, so the maker must be destroyed at once.
    maker->Release();
    EXPECT_EQ(livingMakers, 0);
  }
  EXPECT_EQ(VyrCreateClassInstance("TestMaker", IID_VyrICreateInstance, &out), E_NOINTERFACE);
}

TEST(Registry, FindsFunctionsByNameAndType) {
  using Function = int(int);
  {
    const VyrEntryPoint entry("TestLibrary", "Twice", Twice);
    // A null library stands for any library.
    EXPECT_EQ(VyrGetFunctionAddress<Function>(nullptr, "Twice"), Twice);
    EXPECT_EQ(VyrGetFunctionAddress<Function>("TestLibrary", "Twice"), Twice);
    EXPECT_EQ(VyrGetFunctionAddress<Function>("Other", "Twice"), nullptr);
    // The type is part of the key: the same name asked for with another signature gives null, not
    // a pointer of the wrong type.
    EXPECT_EQ(VyrGetFunctionAddress<double(int)>(nullptr, "Twice"), nullptr);
  }
  EXPECT_EQ(VyrGetFunctionAddress<Function>(nullptr, "Twice"), nullptr);
}

TEST(Environment, ReadsNumbersOnlyFromWholeTexts) {
  const struct {
    const char* text;
    // Blanks around a number are allowed; a rest such as the x, an empty text or a number too
    // large for int gives the default 99.
    int number;
  } cases[] = {{"12", 12}, {"-3", -3}, {" 4 ", 4}, {"5x", 99}, {"", 99}, {"99999999999", 99}};
  for (const auto& [text, number] : cases) {
    setenv("QuillonTestNumber", text, 1);
    EXPECT_EQ(VyrMathDebug::_integerGetEnv("QuillonTestNumber", 99), number) << "'" << text << "'";
  }
  unsetenv("QuillonTestNumber");
  EXPECT_EQ(VyrMathDebug::_integerGetEnv("QuillonTestNumber", 99), 99);
}

TEST(Environment, OpensDebugChannelsOnlyWhileDebugging) {
  setenv("TopRibDebug", "1,9,10", 1);
  // The channel is listed but the development stage is not set yet; both are needed.
  EXPECT_EQ(GetTopRibDebug(9), nullptr);
  setenv("VyrDevelopmentStage", "TRUE", 1);
  EXPECT_NE(GetTopRibDebug(9), nullptr);
  EXPECT_EQ(GetTopRibDebug(2), nullptr);
  unsetenv("VyrDevelopmentStage");
  unsetenv("TopRibDebug");
}

TEST(Files, RefuseNamesThatLeaveTheDirectory) {
  EXPECT_EQ(VyrMakePath("/tmp", "a.txt"), "/tmp/a.txt");
  EXPECT_THROW(VyrMakePath("/tmp", "../a.txt"), VyrKroInputError);
}

TEST(Tree, IsCutIntoRunsAfterEachLeaf) {
  char nodes[6];
  VyrFrFNodeIterator tree;
  EXPECT_TRUE(tree.GetBranches().empty());
  for (int i : {0, 1, 2}) tree.AddNode(&nodes[i]);
  // Each added node hangs below the one before, so this goes from node 2 back to node 1, and 3
  // becomes a second branch there, with 4 below it.
  tree.GoToParent();
  tree.AddNode(&nodes[3]);
  tree.AddNode(&nodes[4]);
  tree.GoToRoot();
  tree.AddNode(&nodes[5]);
  std::vector<std::string> runs;
  for (const auto& branch : tree.GetBranches()) {
    runs.emplace_back();
    // The distance of a node from the start of the array is its number, written as a digit.
    for (void* node : branch) runs.back() += static_cast<char>('0' + (static_cast<char*>(node) - nodes));
  }
  EXPECT_EQ(runs, (std::vector<std::string>{"012", "34", "5"}));
}
