/*
 * Checks how points that hang on curves and surfaces report their position, and what becomes of
 * them when they are copied or moved. The fixture builds one edge curve from a line and two
 * p-lines, the last running against the others, so a parameter p on it stands for 30 - p on the
 * line. The tests put points on that curve, gather them in macro points and hand them to clone or
 * transformation managers. A manager is used in the order Add, Run, ReadImage, and what was added
 * beside the point decides which support its image gets.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "VyrCartesianPoint.h"
#include "VyrCloneManager.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
#include "VyrMathLine.h"
#include "VyrMergedCurve.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrSimCurve.h"
#include "VyrTransfoManager.h"

namespace {

// Two faces of a box that meet in an edge: its line, and a p-line on each, one of them backwards.
class Points : public FactoryTest {
protected:
  // Both planes take x as their U direction, so a place on the edge has the same U on floor and
  // wall.
  VyrPlane* floor = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0))));
  VyrPlane* wall = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 0, 1))));
  VyrLine* line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(30, 0, 0)));
  VyrPLine* onFloor = Keep(factory_->CreatePLine(floor, {0, 0}, {30, 0}));
  VyrPLine* onWall = Keep(factory_->CreatePLine(wall, {30, 0}, {0, 0}));
  // The orientations follow the order of the curves, and the -1 tells that onWall starts at x = 30
  // where the line ends.
  VyrSimCurve* edgeCurve = Keep(factory_->CreateSimCurve({line, onFloor, onWall}, {1, 1, -1}));
};

}  // namespace

TEST_F(Points, OnAnEdgeCurveAreReadOnEveryCurveAndSurface) {
  // The point is given as 18 on the backward p-line, which is 30 - 18 = 12 on the line and on
  // onFloor.
  VyrPointOnEdgeCurve* point = Keep(factory_->CreatePointOnEdgeCurve(edgeCurve, onWall, VyrCrvParam(18, onWall)));
  VyrCrvParam at;
  EXPECT_EQ(point->GetParam().GetParam(), 12);
  ASSERT_TRUE(point->GetCrvParamOn(onFloor, at));
  EXPECT_EQ(at.GetParam(), 12);
  ASSERT_TRUE(point->GetCrvParamOn(onWall, at));
  EXPECT_EQ(at.GetParam(), 18);
  // Curves are matched by identity: this p-line has the same ends on the same plane, but it is not
  // one of the edge curve's own.
  EXPECT_FALSE(point->GetCrvParamOn(Keep(factory_->CreatePLine(wall, {30, 0}, {0, 0})), at));
  VyrSurParam uv;
  ASSERT_TRUE(point->GetSurParamOn(wall, uv));
  EXPECT_EQ(uv.GetU(), 12);
  EXPECT_FALSE(point->GetSurParamOn(Keep(factory_->CreatePlane(VyrMathPlane())), uv));
  EXPECT_LT(point->GetMathPoint().DistanceTo({12, 0, 0}), 1e-12);

  // Adds a second pair beside the one on onWall. The floor then answers with this stored 12.0004
  // and not with the 12 that onWall would give.
  point->SetParam(onFloor, VyrCrvParam(12.0004, onFloor));
  EXPECT_EQ(point->GetNbPairs(), 2);
  ASSERT_TRUE(point->GetSurParamOn(floor, uv));
  EXPECT_EQ(uv.GetU(), 12.0004);
  // The parameter has to lie on the curve named beside it, otherwise the call throws.
  EXPECT_THROW(point->SetParam(onFloor, VyrCrvParam(12, Keep(factory_->CreatePLine(wall, {30, 0}, {0, 0})))), VyrError);

  // Replaces both earlier pairs, so the position now comes from the line alone.
  point->SetPairs({line}, {VyrCrvParam(20, line)}, edgeCurve);
  EXPECT_EQ(point->GetNbPairs(), 1);
  EXPECT_LT(point->GetMathPoint().DistanceTo({20, 0, 0}), 1e-12);
}

TEST_F(Points, OfAVertexAreFoundByWhatTheyLieOn) {
  VyrPointOnEdgeCurve* end = Keep(factory_->CreatePointOnEdgeCurve(edgeCurve, line, VyrCrvParam(30, line)));
  VyrPointOnCurve* alone = Keep(factory_->CreatePointOnCurve(line, VyrCrvParam(30, line)));
  VyrPointOnSurface* onSurface = Keep(factory_->CreatePointOnSurface(floor, {30, 0}));
  VyrMacroPoint* vertex = Keep(factory_->CreateMacroPoint());
  // A macro point takes its position from its points, so an empty one has none to give and throws.
  EXPECT_THROW(vertex->GetMathPoint(), VyrError);
  VyrMacroPoint* inner = Keep(factory_->CreateMacroPoint({end}));
  // The last entry repeats the first; the count of 3 below shows that a point already there is not
  // added again.
  for (VyrPoint* point : {static_cast<VyrPoint*>(alone), static_cast<VyrPoint*>(inner),
                          static_cast<VyrPoint*>(onSurface), static_cast<VyrPoint*>(alone)}) {
    vertex->AddPoint(point);
  }
  EXPECT_EQ(vertex->GetNbPoints(), 3);
  // The search goes into the nested macro point, and the point made on the edge curve comes before
  // alone, which was added earlier but lies merely on one of its curves. Passing the last answer
  // as second argument asks for the next one, until null ends the search.
  EXPECT_EQ(vertex->GetPointOn(edgeCurve), end);
  EXPECT_EQ(vertex->GetPointOn(edgeCurve, end), alone);
  EXPECT_EQ(vertex->GetPointOn(edgeCurve, alone), nullptr);
  EXPECT_EQ(vertex->GetPointOn(line), alone);
  // A point made on the surface itself is preferred to end, which reaches the floor through
  // onFloor. The wall has no such point, so there end is the answer.
  EXPECT_EQ(vertex->GetPointOn(floor), onSurface);
  EXPECT_EQ(vertex->GetPointOn(wall), end);
  // Removing a point takes it out of the vertex without deleting it, and the 1-based positions
  // behind it move up.
  vertex->RemovePoint(alone);
  EXPECT_EQ(vertex->GetPoint(1), inner);
  EXPECT_FALSE(alone->IsDeleted());
  factory_->Remove(vertex);
  EXPECT_TRUE(end->IsDeleted()) << "what only the vertex used goes with it";
}

TEST_F(Points, AreCopiedWithTheirCurvesOrMovedWithoutThem) {
  VyrPointOnEdgeCurve* end = Keep(factory_->CreatePointOnEdgeCurve(edgeCurve, onWall, VyrCrvParam(18, onWall)));
  VyrMacroPoint* vertex = Keep(factory_->CreateMacroPoint({end}));
  // Doubles lengths and lifts by 1 in z, so the vertex at (12, 0, 0) goes to (24, 0, 1).
  const VyrMathTransformation scale(VyrMath3x3Matrix({2, 0, 0}, {0, 2, 0}, {0, 0, 2}), {0, 0, 1});

  // The edge curve is not added, so the image has no curve to rest on and becomes a plain
  // Cartesian point.
  VyrTransfoManager alone(scale, factory_);
  alone.Add(vertex);
  alone.Run();
  auto* moved = dynamic_cast<VyrCartesianPoint*>(Keep(alone.ReadImage(vertex)));
  ASSERT_NE(moved, nullptr);
  EXPECT_LT(moved->GetMathPoint().DistanceTo({24, 0, 1}), 1e-12);

  // With the edge curve: the same pairs on the images, of which the shared ones are shared again.
  VyrTransfoManager together(scale, factory_);
  together.Add(vertex);
  together.Add(edgeCurve);
  together.Run();
  const auto* image = dynamic_cast<VyrMacroPoint*>(Keep(together.ReadImage(vertex)));
  auto* edgeImage = dynamic_cast<VyrSimCurve*>(together.ReadImage(edgeCurve));
  ASSERT_NE(image, nullptr);
  ASSERT_NE(edgeImage, nullptr);
  const auto* endImage = dynamic_cast<VyrPointOnEdgeCurve*>(image->GetPointOn(edgeImage));
  ASSERT_NE(endImage, nullptr);
  // The edge is now 60 long, and the backward p-line still gives the place as counted from the
  // line's start: 2 * 12 = 24.
  EXPECT_NEAR(endImage->GetParam().GetParam(), 24, 1e-12);
  EXPECT_LT(endImage->GetMathPoint().DistanceTo({24, 0, 1}), 1e-12);
  EXPECT_EQ(edgeImage->GetNbCurves(), 3);
  EXPECT_EQ(edgeImage->GetLimits().GetHigh().GetParam(), 60);
  EXPECT_EQ(edgeImage->GetOrientation(edgeImage->GetCurve(3)), -1);
  EXPECT_LT(edgeImage->GetGap(), 1e-12);
}

TEST_F(Points, AreCopiedOntoWhatTakesThePlaceOfTheirEdgeCurve) {
  VyrPointOnEdgeCurve* point = Keep(factory_->CreatePointOnEdgeCurve(edgeCurve, onWall, VyrCrvParam(18, onWall)));
  VyrSimCurve* imposed =
      Keep(factory_->CreateSimCurve(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(40, 0, 0))));
  // The imposed curve has no p-line on the wall, so the point's 18 on onWall must be turned into
  // 12 on its line. With onWall alone added, the image stays on the old edge curve.
  VyrCloneManager withOneCurve(factory_), replaced(factory_);
  VyrTransfoManager moved(VyrMathTransformation(), factory_);
  withOneCurve.Add(onWall);
  replaced.Add(edgeCurve, imposed);
  moved.Add(edgeCurve, imposed);
  const std::pair<VyrCloneManager*, VyrEdgeCurve*> cases[] = {
      {&withOneCurve, edgeCurve}, {&replaced, imposed}, {&moved, imposed}};
  for (const auto& [manager, on] : cases) {
    manager->Add(point);
    manager->Run();
    const auto* image = static_cast<VyrPointOnEdgeCurve*>(Keep(manager->ReadImage(point)));
    EXPECT_EQ(image->GetEdgeCurve(), on);
    EXPECT_FALSE(image->GetParam().IsUnset());
    EXPECT_EQ(image->GetParam().GetParam(), 12);
  }
  Keep(withOneCurve.ReadImage(onWall));
}

// Two edges that follow each other on one line.
TEST_F(Points, OfAVertexStayWithAnEdgeCurveThatIsNotCopied) {
  // Uses the same line object as edgeCurve, so the two points of the vertex share a curve but
  // belong to different edge curves.
  VyrSimCurve* next = Keep(factory_->CreateSimCurve(line));
  VyrPoint* onNext = Keep(factory_->CreatePointOnEdgeCurve(next, line, VyrCrvParam(12, line)));
  VyrMacroPoint* vertex = Keep(
      factory_->CreateMacroPoint({factory_->CreatePointOnEdgeCurve(edgeCurve, line, VyrCrvParam(12, line)), onNext}));
  // Taking the base class by rvalue reference lets a temporary of either manager be passed without
  // slicing it.
  const auto copy = [&](VyrCloneManager&& manager) {
    manager.Add(vertex);
    manager.Add(edgeCurve);
    manager.Run();
    Keep(manager.ReadImage(edgeCurve));
    return static_cast<VyrMacroPoint*>(Keep(manager.ReadImage(vertex)));
  };
  // The clone keeps the very point on the edge curve that was not added. A transformation, even
  // the identity, leaves that point out and one remains.
  EXPECT_EQ(copy(VyrCloneManager(factory_))->GetPointOn(next), onNext);
  EXPECT_EQ(copy(VyrTransfoManager(VyrMathTransformation(), factory_))->GetNbPoints(), 1);
}

TEST_F(Points, OnAReplacedCurveAreCopiedWithoutIt) {
  VyrMergedCurve* merged = Keep(factory_->CreateMergedCurve(line, onWall));
  VyrPointOnEdgeCurve* point = Keep(factory_->CreatePointOnEdgeCurve(merged, onWall, VyrCrvParam(18, onWall)));
  // Has to come after the point is made: it exchanges onWall for onFloor in the merged curve while
  // the point still holds its parameter on onWall.
  merged->Rebuild(line, line->GetLimits(), onFloor, onFloor->GetLimits());
  VyrGeoFactory* other = VyrCreateKroContainer();
  {
    // The inner scope ends the manager and the guard before the container they work on is closed.
    const FactoryGuard guard(other);
    VyrCloneManager manager(other);
    manager.Add(point);
    manager.Add(wall);  // only the replaced curve rests on it
    manager.Run();
    auto* image = static_cast<VyrPoint*>(manager.ReadImage(point));
    EXPECT_LT(image->GetMathPoint().DistanceTo({12, 0, 0}), 1e-9);
    EXPECT_FALSE(manager.ReadImage(wall)->IsDeleted());
    other->Remove(image);
    other->Remove(manager.ReadImage(wall));
  }
  VyrCloseKroContainer(other);
}
