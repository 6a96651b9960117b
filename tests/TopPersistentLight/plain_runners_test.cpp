/*
 * Tests the helpers that run a single operator on plain bodies and return a body, a distance or a
 * yes or no. Four sheets, built anew for each test, supply the cases: neighbours, a crossing and a
 * pair far apart. The tests compare measures, see that journals are filled, and then pin down what
 * each helper answers when its operator has nothing to give or fails.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "QuillonPersistent.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"

namespace {

class PlainRunnersTest : public CellsTest {
protected:
  VyrBody* Sound(VyrBody* body) {
    if (!body) throw std::runtime_error("no result");
    EXPECT_EQ(FindFaults(body), "");
    return Keep(body);
  }

  VyrPersistentCellInfra infra_{*factory_, level_};
  VyrqmoPersistentContext context_{factory_, level_, infra_};
  // The floor lies at z = 0 and next_ continues it from x = 10 to 15. The wall stands at x = 4 and
  // reaches past the floor on both sides, so it cuts right through. The last sheet hangs 30 above
  // and meets nothing.
  VyrBody* const floor_ = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const next_ = Keep(MakeSheet(*factory_, {10, 0, 0}, {5, 0, 0}, {0, 10, 0}));
  VyrBody* const wall_ = Keep(MakeSheet(*factory_, {4, -1, -5}, {0, 12, 0}, {0, 0, 10}));
  VyrBody* const far_ = Keep(MakeSheet(*factory_, {0, 0, 30}, {10, 0, 0}, {0, 10, 0}));
};

}  // namespace

TEST_F(PlainRunnersTest, OperatorsGiveTheirResultsAndJournals) {
  VyrKroJournalList journals[5];
  VyrBody* const both = Sound(VyrTopLightUtil::CallAssembleShell({floor_, next_}, context_, 0, 0, &journals[0]));
  // Two squares with 4 edges each share one after joining.
  EXPECT_EQ(CellsOf<VyrEdge>(both).Size(), 7);
  EXPECT_NEAR(MeasureLength(Sound(VyrTopLightUtil::CallHybBoundary(both, context_))), 50, 1e-6);
  EXPECT_NEAR(MeasureLength(Sound(VyrTopLightUtil::CallIntersect(both, wall_, &context_, infra_, &journals[1], 0))), 10,
              1e-6);
  const double rest = MeasureArea(Sound(VyrTopLightUtil::CallSplitShell(
      both, wall_, factory_, level_, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION, nullptr, &journals[2])));
  // The wall splits the 150 into 40 and 110. Both lie 35 away from 75, so the check holds
  // whichever side is kept.
  EXPECT_NEAR(std::abs(rest - 75), 35, 1e-6);
  VyrListPtrVyrFace faces{CellAt<VyrFace>(both, {5, 5, 0})};
  EXPECT_NEAR(MeasureArea(Sound(VyrTopLightUtil::CallRemoveFacesInShell(both, faces, factory_, level_, 1))), 50, 1e-6);
  // Seen from above the line spans 3 by 4, so its projection has length 5 whatever its heights.
  VyrBody* const line = Keep(MakePolyline(*factory_, {{1, 1, 7}, {4, 5, 8}}));
  EXPECT_NEAR(MeasureLength(
                  Sound(VyrTopLightUtil::CallHybProject(line, both, factory_, level_, nullptr, &journals[3], nullptr))),
              5, 1e-6);
  EXPECT_TRUE(VyrTopLightUtil::CallClashFound(floor_, wall_, context_, &journals[4]));
  for (const VyrKroJournalList& journal : journals) EXPECT_TRUE(journal.HasItems());
}

TEST_F(PlainRunnersTest, BodiesAreMeasuredAndCompared) {
  EXPECT_NEAR(VyrTopLightUtil::CallDistanceMin(floor_, far_, context_), 30, 1e-6);
  const VyrListPtrVyrCell corner{CellAt<VyrVertex>(floor_, {0, 0, 0})}, other{CellAt<VyrVertex>(next_, {15, 0, 0})};
  EXPECT_NEAR(VyrTopLightUtil::CallDistanceMin(corner, other, context_), 15, 1e-6);
  // With nothing to measure the answer is -1, which cannot be mistaken for a distance.
  EXPECT_EQ(VyrTopLightUtil::CallDistanceMin(corner, {}, context_), -1);

  EXPECT_FALSE(VyrTopLightUtil::CallClashFound(floor_, far_, context_, nullptr));
  EXPECT_TRUE(VyrTopLightUtil::CallClashFound(infra_.CreatePersistentBody(floor_), infra_.CreatePersistentBody(wall_),
                                              context_));
  EXPECT_TRUE(VyrTopLightUtil::CallIsIntersecting(factory_, level_, floor_, wall_));
  EXPECT_FALSE(VyrTopLightUtil::CallIsIntersecting(factory_, level_, floor_, far_));
}

TEST_F(PlainRunnersTest, FailuresLeaveNothing) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{20, 0, 5}, {20, 10, 5}}));
  const FactoryGuard guard(factory_);
  VyrListPtrVyrFace none;
  // Without faces to remove the body itself comes back, and the null factory and configuration do
  // no harm.
  EXPECT_EQ(VyrTopLightUtil::CallRemoveFacesInShell(floor_, none, nullptr, nullptr, 0), floor_);
  EXPECT_FALSE(VyrTopLightUtil::CallAssembleShell({floor_, wire}, context_, 0, 0, nullptr));
  EXPECT_FALSE(VyrTopLightUtil::CallSplitShell(floor_, far_, factory_, level_, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION,
                                               nullptr, nullptr));
  EXPECT_FALSE(VyrTopLightUtil::CallIntersect(floor_, far_, &context_, infra_, nullptr, 0));
  EXPECT_THROW(VyrTopLightUtil::CallIsIntersecting(nullptr, level_, floor_, far_), VyrTopOpInError);
  VyrqmoPersistentContext without(nullptr, level_, infra_);
  // These sheets do not touch, but without a factory the check cannot run, and the answer is then
  // a clash. CallIsIntersecting throws instead.
  EXPECT_TRUE(VyrTopLightUtil::CallClashFound(floor_, far_, without, nullptr));
}
