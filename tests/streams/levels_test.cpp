/*
 * Checks the level constants that gate behaviour, and the functions that look up a level. The
 * first test compares the constants with one another in ladders whose values have to rise
 * strictly. The second asks for levels with and without a configuration, and the third lets an
 * environment variable take the place of a feature's level. That third test changes the
 * environment of the whole process and has to restore it at its end.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "VyrKroVersionLevels.h"
#include "VyrRef.h"
#include "VyrSoftwareConfiguration.h"

// Pastes the name onto the common prefix, so that a name without a constant fails to compile.
#define LEVEL(name) VyrKroVersionLevel_##name

// Changes that build on one another stand one above the other; and a change that came early in one line of fixes, from
// one fix to another, is in the main line above that range.
TEST(Levels, KeepTheOrderOfTheChanges) {
  // The values are shorts, and the braces refuse a constant that does not fit into one, so a level
  // above 32767 would stop the build here.
  const std::vector<std::vector<short>> ladders = {
      {LEVEL(SplitWire_StopAtClosureWithKeepRemove_IR277946), LEVEL(Split_KeepMultiplePacks3),
       LEVEL(Split_KeepMultiplePacks4)},
      {LEVEL(Rib_Relim_ActivateNonCompulsoryPropag), LEVEL(Rib_Relim_DeactivateComplFaceCheck)},
      {LEVEL(Fillet_RibbonsReorderDeadlock), LEVEL(Fillet_DeadlockAssessmentWithLimit)},
      {LEVEL(Parallel_OtherFacesInitFix), LEVEL(Parallel_WrongGeoSolDetection)},
      {LEVEL(GetBoundingWires_Stability), LEVEL(GetBoundingWires_StabilityLevel2)},
      {LEVEL(TopHeal_R22SP4), LEVEL(FlexPlus_R25SP1)},
      {LEVEL(Assemble_OneShot), LEVEL(Join_ReduceFailures), LEVEL(Join_TrackOrientationProblems)},
      {LEVEL(Join_WarningOnSharedCells), LEVEL(TopAssemble_GoodbyeOldJoin)},
      {LEVEL(TrimShell_FaceOrder), LEVEL(FaceOrder_BestLevelForBooleans)},
      {LEVEL(AllKro_DeploySoftwareConfigurationV1), LEVEL(AllKro_DeploySoftwareConfigurationV2),
       LEVEL(AllKro_DeploySoftwareConfigurationV3), LEVEL(AllKro_DeploySoftwareConfigurationV4),
       LEVEL(AllKro_DeploySoftwareConfigurationV7)},
      {LEVEL(KroR20SP4HF2), LEVEL(KroR20SP4HF10), LEVEL(DistanceBodyBody_SolutionSkipImproved)},
      {LEVEL(KroR214FD00HF6), LEVEL(KroR214FD00HF10), LEVEL(DistBB_SkipOrthoCheckForInterior)},
      {LEVEL(KroR23SP2HF1), LEVEL(KroR23SP2HF10), LEVEL(ParallelRelimitation_FixMergeVertices)},
      {LEVEL(KroR24SP2HF1), LEVEL(KroR24SP2HF10), LEVEL(KroR24SP5HF1), LEVEL(KroR24SP6HF15),
       LEVEL(DistanceBodyBody_VoxelSizeFix)},
      {LEVEL(KroR25SP4HF3), LEVEL(KroR25SP4HF10), LEVEL(DistBB_NormalBasedVolumeNewFix)},
      {LEVEL(KroR25SP4HF5), LEVEL(KroR25SP4HF10), LEVEL(KroR25SP6HF1), LEVEL(KroR25SP6HF10), LEVEL(KroR26SP4HF1),
       LEVEL(KroR26SP6HF10), LEVEL(LoopTerminateOnCandidateSupportEquivalence)},
      {LEVEL(KroR25SP4HF8), LEVEL(KroR25SP4HF10), LEVEL(KroR26SP3HF5), LEVEL(KroR26SP3HF10),
       LEVEL(DistBB_UseNewInitsAlgo), LEVEL(DistBB_UseVyrKroTessBody)},
      {LEVEL(KroR419FD07HF11), LEVEL(KroR419FD07HF20), LEVEL(Distance_BB_InitTolerance)},
      {LEVEL(KroR420FD05HF8), LEVEL(KroR420FD05HF20), LEVEL(EuclideanParallel_CleaningErrorJournalUpdate)},
      {LEVEL(KroZwr31SP5HF3), LEVEL(KroR423FD10HF15), LEVEL(ParallelGraphCheckMergeForMultiWire)},
      {7086, 7999, LEVEL(Join_NewNonManifoldWarning), VyrNewestKroLevel},
  };
  for (const std::vector<short>& ladder : ladders) {
    // Starts at 1 because each step is compared with the one before it: a ladder of four values
    // gives three comparisons, and one with a single value would check nothing.
    for (size_t i = 1; i < ladder.size(); ++i) {
      // The difference of pointers gives the place of the ladder in the table, counted from 0.
      // This needs the loop variable to be a reference; a copy would lie outside the vector.
      EXPECT_LT(ladder[i - 1], ladder[i]) << "ladder " << &ladder - ladders.data() << ", step " << i;
    }
  }
}

TEST(Levels, ComeFromTheConfigurationOrAreTheNewest) {
  // Held for the whole test, because the calls below get the raw pointer.
  const VyrRef<VyrSoftwareConfiguration> old =
      VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration(7999));
  // A null configuration is allowed, and leads to the level of GetHqtKroLevel.
  EXPECT_EQ(GetKroLevel(nullptr, ""), GetHqtKroLevel());
  EXPECT_EQ(GetKroLevel(old.get(), "Dump"), 7999);
  EXPECT_EQ(VyrFatEdgeFixed(old.get()), 0);
  EXPECT_EQ(VyrFatEdgeFixed(nullptr), 1);
}

TEST(Levels, OfFeaturesCanBeReplacedFromOutside) {
  // This name has a constant in the ladders above, yet the answer here is negative, so callers
  // have to be ready for that.
  EXPECT_EQ(Get_BOO_Versionning_KroLevel("TrimShell_FaceOrder"), -2);
  EXPECT_GT(Get_BOO_Versionning_KroLevel("Projection_MostContinuous"), VyrNewestKroLevel);
  // The variable bears the name of the feature itself. As the next call sees it, the answer to the
  // call above cannot have been kept.
  setenv("Projection_MostContinuous", "8000", 1);
  EXPECT_EQ(Get_BOO_Versionning_KroLevel("Projection_MostContinuous"), 8000);
  // Later tests in the same process would otherwise get 8000 too.
  unsetenv("Projection_MostContinuous");
}
