/*
 * Checks which debugging switches of the sweep a freshly made VyrDebugSweep reads from the
 * environment, each state being written as one digit per switch.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "VyrDebugSweep.h"

TEST(SweepSwitches, FollowTheEnvironmentOnlyWhenDebuggingIsAvailable) {
  const auto read = [] {
    const VyrDebugSweep it;
    std::string active;
    for (const short on : {it.SweepActive(), it.RelimitActive(), it.GraphActive(), it.TspcActive(), it.TspcswActive(),
                           it.UseOtherRelimit(), it.NamingActive()}) {
      active += on ? '1' : '0';
    }
    return active;
  };
  setenv("SweepTrace", "StraGraph,StraNaming=2,StraTsp", 1);
  EXPECT_EQ(read(), "0000000");
  setenv("VyrDevelopmentStage", "TRUE", 1);
  EXPECT_EQ(read(), "0010001");
  // A list this long is ignored as a whole, StraGraph included, while the variable named after a
  // switch still counts.
  setenv("SweepTrace", ("StraGraph," + std::string(1024, 'x')).c_str(), 1);
  setenv("StraTspcsw", "", 1);
  EXPECT_EQ(read(), "0000100");
  for (const char* name : {"SweepTrace", "VyrDevelopmentStage", "StraTspcsw"}) unsetenv(name);
}
