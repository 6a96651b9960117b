/*
 * Tries the helpers of the distance search one at a time: which algorithm a level selects, where a
 * box or parameter lies relative to a cell, the nearest foot on an edge or face, the likeness of
 * surfaces, and the trace switches. Small cells with round coordinates make each answer readable
 * from the numbers. The trace test needs a process of its own, because it changes environment
 * variables and depends on when they are read.
 */
#include <cstdlib>
#include <sstream>

#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrDistanceComputationData.h"
#include "VyrDistanceOffsetFacePairs.h"
#include "VyrDistanceTraceSwitch.h"
#include "VyrDistanceUtilities.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPoint.h"

namespace {

using Utilities = VyrDistanceUtilities;

class DistanceUtilities : public CellsTest {
protected:
  // The vertex belongs to its body, so the body goes through Keep to last beyond this call.
  VyrCell* PointAt(const VyrMathPoint& place) { return CellsOf<VyrVertex>(Keep(MakePointBody(*factory_, place)))[1]; }
};

}  // namespace

TEST_F(DistanceUtilities, OldModelsKeepTheirSearch) {
  // The three choices change at different levels: the scan by 8010, the inits by 21950 and the
  // tessellation by 21960. The largest angle changes together with the inits.
  const struct {
    short level;
    bool tessBody, newInits, newScan;
  } rows[] = {
      {7085, false, false, false}, {8010, false, false, true}, {21950, false, true, true}, {21960, true, true, true}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.level);
    level_->SetLevel(row.level);
    EXPECT_EQ(Utilities::DoUseKroTessBody(level_), row.tessBody);
    EXPECT_EQ(Utilities::DoUseNewInitsAlgo(level_), row.newInits);
    EXPECT_EQ(Utilities::DoUseNewTopoScan(level_), row.newScan);
    EXPECT_EQ(Utilities::GetTessMaxAngle(level_), row.newInits ? VyrPIBY4 : VyrPI / 8);
  }
}

TEST_F(DistanceUtilities, TellWhatLiesBesideTheInsideOfACell) {
  VyrFace* const plate = CellsOf<VyrFace>(Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})))[1];
  VyrFace* const pipe =
      CellAt<VyrFace>(Keep(MakeCylinder(*factory_, VyrMathAxis::FromNormal({0, 0, 0}, {0, 0, 1}), 5, 20)), {4, 4, 10});
  VyrBody* const across = Keep(MakePolyline(*factory_, {{9, 5, 3}, {30, 5, 3}}));
  // The prism has no end along the normal, so a height of 99 still counts as inside, while y = 11
  // is outside even in the plane of the plate. The edge from x = 9 to x = 30 is only partly over
  // the plate, and that is enough.
  EXPECT_EQ(Utilities::IsBoxInPlanarFacePrism(PointAt({5, 5, 99}), plate, 1e-5), true);
  EXPECT_EQ(Utilities::IsBoxInPlanarFacePrism(PointAt({5, 11, 0}), plate, 1e-5), false);
  EXPECT_EQ(Utilities::IsBoxInPlanarFacePrism(CellsOf<VyrEdge>(across)[1], plate, 1e-5), true);
  // No value means that the face is of the wrong kind for the question, which is different from
  // false.
  EXPECT_EQ(Utilities::IsBoxInPlanarFacePrism(PointAt({5, 5, 5}), pipe, 1e-5), std::nullopt);
  // The slab is bounded only along the axis, from 0 to 20. A point 99 from the axis is therefore
  // in it, and one on the axis at 21 is not.
  EXPECT_EQ(Utilities::IsBoxInCylinderSlab(PointAt({99, 0, 1}), pipe, 1e-5), true);
  EXPECT_EQ(Utilities::IsBoxInCylinderSlab(PointAt({0, 0, 21}), pipe, 1e-5), false);
  EXPECT_EQ(Utilities::IsBoxInCylinderSlab(PointAt({0, 0, 21}), plate, 1e-5), std::nullopt);
}

TEST_F(DistanceUtilities, TellWhereAParameterLiesOnAnEdge) {
  VyrEdge* const edge = CellsOf<VyrEdge>(Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}})))[1];
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  // The answers are 0 beyond the edge, 1 inside it, 2 at its start and 3 at its end. The ratio
  // 0.00005 is 0.0005 along an edge of length 10, near enough to count as the start.
  const struct {
    double ratio;
    int answer;
  } rows[] = {{0.5, 1}, {0, 2}, {0.00005, 2}, {1, 3}, {-0.2, 0}, {1.2, 0}};
  for (const auto& row : rows) {
    VyrCrvParam at = start;
    at.SetParam(row.ratio, start, end);
    // The end goes in before the start.
    EXPECT_EQ(Utilities::CheckCurveLength(at, edge->GetCurve(), end, start, level_, factory_), row.answer) << row.ratio;
  }
}

TEST_F(DistanceUtilities, TheBoxOfAnEdgeIsWhatItsFacesShare) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrMathBox own, shared;
  for (VyrEdge* const edge : CellsOf<VyrEdge>(box)) {
    edge->GetBoundingBox(own);
    Utilities::GetCellBoundingBox(edge, box, shared, true);
    EXPECT_TRUE(shared.IsContaining(own, 1e-9));
    // Two faces that meet in an edge have flat boxes sharing just that edge, so the diagonal is
    // its length of 10. A box of one face alone would give about 14.
    EXPECT_NEAR(shared.GetSize().Norm(), 10, 1e-3);
  }
}

TEST_F(DistanceUtilities, TakeTheNearestOfSeveralFeet) {
  VyrBody* const ring = Keep(MakeArcs(*factory_, VyrMathAxis::FromNormal({0, 0, 0}, {0, 0, 1}), 10, 0, VyrPI, 1));
  VyrPoint* const foot = Utilities::NearestProjectionOnEdge(CellsOf<VyrEdge>(ring)[1], {0, 3, 1}, level_, factory_);
  ASSERT_NE(foot, nullptr);
  // The nearest place on the half ring is (0, 10, 0), 7 away in the plane and 1 in height. The
  // ends of the ring are sqrt(110) away.
  EXPECT_NEAR(Keep(foot)->GetMathPoint().DistanceTo({0, 3, 1}), std::hypot(7, 1), 1e-6);
  VyrFace* const ball =
      CellAt<VyrFace>(Keep(MakeSphere(*factory_, VyrMathAxis::FromNormal({0, 0, 0}, {0, 0, 1}), 10)), {0, 9, 0});
  VyrPoint* const onBall = Utilities::NearestProjectionOnFace(ball, {0, 3, 4}, level_, factory_);
  ASSERT_NE(onBall, nullptr);
  // The point is 5 from the centre, so the near foot is twice as far out, at (0, 6, 8). The line
  // through the centre also meets the ball on the far side, at (0, -6, -8).
  EXPECT_NEAR(Keep(onBall)->GetMathPoint().DistanceTo({0, 6, 8}), 0, 1e-6);
}

// Read once for the process, so a new one runs this.
TEST_F(DistanceUtilities, TellSurfacesThatAreDrawnAlike) {
  const auto makeFace = [&](double top) {
    // Degree 1 with four poles gives a patch stretched between its corners, and only the height of
    // the last corner varies.
    VyrSurface* const surface = factory_->CreateNurbsSurface(1, {0, 1}, {2, 2}, 1, {0, 1}, {2, 2},
                                                             {{0, 0, 0}, {5, 0, 0}, {0, 5, 0}, {5, 5, top}});
    return CellsOf<VyrFace>(Keep(MakeSurfaceBody(*factory_, surface)))[1];
  };
  const VyrFace *const face = makeFace(1), *const plane = CellsOf<VyrFace>(Keep(MakeBox(*factory_, {}, 1, 1, 1)))[1];
  EXPECT_TRUE(AreSameNurbsSurfaces(face, makeFace(1), factory_));
  EXPECT_FALSE(AreSameNurbsSurfaces(face, makeFace(1.1), factory_));
  EXPECT_FALSE(AreSameNurbsSurfaces(face, plane, factory_));
}

TEST_F(DistanceUtilities, TracesAreWrittenForTheDetailsAndLabelsAskedFor) {
  using Data = VyrDistanceComputationData;
  // This style starts the program anew for the child, which therefore inherits no switch value
  // that an earlier test had read.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto trace = [] {
    EXPECT_FALSE(Data::IsOutputEnabled(1));
    setenv("VyrDevelopmentStage", "TRUE", 1);
    setenv("VyrDistBBOutputLevelOfDetail", "FullDetail", 1);
    setenv("VyrDistBBOutputLabelOfDetail", "CellPairs Mesh", 1);
    setenv("DistanceSwitchOfATest", "7", 1);
    std::ostringstream text;
    VyrKroOutput::GetOut().ChangeOstream(&text);
    // Both the depth and the label must fit: Inits was not asked for, an output without a label is
    // refused, and 4 is too deep even for Mesh.
    EXPECT_TRUE(Data::IsOutputEnabled(3, "CellPairs"));
    EXPECT_FALSE(Data::IsOutputEnabled(3, "Inits"));
    EXPECT_FALSE(Data::IsOutputEnabled(1));
    EXPECT_FALSE(Data::IsOutputEnabled(4, "Mesh"));
    VyrDistanceTraceSwitch debugSwitch("DistanceSwitchOfATest");
    // The switch was read when it was made, so the later 8 must not show. The text holds that one
    // line and nothing from the questions above.
    setenv("DistanceSwitchOfATest", "8", 1);
    EXPECT_EQ(debugSwitch.GetValue(), 7);
    EXPECT_EQ(text.str(), "DistanceSwitchOfATest=7\n");
    // Failed expectations in the child reach the parent only through this code. Leaving at once
    // also means that the redirected stream need not be put back.
    std::_Exit(HasFailure());
  };
  EXPECT_EXIT(trace(), testing::ExitedWithCode(0), "");
}
