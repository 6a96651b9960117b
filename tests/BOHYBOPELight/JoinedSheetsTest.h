/*
 * Builds panels of sheets joined over small gaps, and the wires, boxes and walls that are
 * projected onto them or cut them. Results are registered with Keep, and CheckHole splits a panel
 * by a cutter and compares the areas of both sides.
 */
#pragma once
#include <cmath>

#include "BodyMeasures.h"
#include "CutTest.h"
#include "Cutting.h"
#include "JoinedSheets.h"
#include "MovedBody.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrCreateTopProject.h"
#include "VyrHybProject.h"
#include "VyrMathLine.h"
#include "VyrNurbsSurface.h"

// Sheets that nearly meet, joined over their gaps.
class JoinedSheetsTest : public CutTest {
protected:
  // Not removed with the test.
  VyrBody* Join(const VyrListPtrVyrBody& sheets, double tolerance = 0.1) { return Keep(JoinSheets(sheets, tolerance)); }
  // Four sheets of 10 x 10 that nearly meet, joined.
  VyrBody* MakePanelWithGaps() {
    // The gap of 0.05 is within the default joining tolerance of 0.1.
    VyrListPtrVyrBody sheets = MakeGridOfSheets(*factory_, 2, 10, 0.05);
    for (VyrBody* const sheet : sheets) Keep(sheet);
    return Join(sheets);
  }
  // Two sheets of one bonnet, joined.
  VyrBody* MakeBonnetWithGap(double length, double width, double joint, double gap, double tolerance) {
    VyrListPtrVyrBody sheets;
    // Both panels are pieces of one surface of full length, so only the strip from joint to joint
    // + gap is missing between them.
    for (const auto& [low, high] : {std::pair(0.0, joint), {joint + gap, length}}) {
      VyrSurface* const surface = MakeBonnetPanel(*factory_, length, width, {low, 0, 0}, {high, width, 0});
      sheets.Append(Keep(MakeSurfaceBody(*factory_, surface)));
    }
    return Join(sheets, tolerance);
  }
  VyrBody* ProjectDown(VyrBody* wire, VyrBody* panel) {
    VyrMathDirection down(0, 0, -1);
    const std::unique_ptr<VyrHybProject> project(VyrCreateTopProject(factory_, NewData(), wire, panel, &down));
    project->Run();
    return Keep(project->GetResult());
  }
  VyrBody* MakeTurnedBox(const VyrMathPoint& corner, double turn, double length, double width) {
    VyrBody* const straight = Keep(MakeFreeShells(MakeBox(*factory_, corner, length, width, 10)));
    return Keep(MakeMoved(straight, VyrMathTransformation(turn, VyrMathLine(corner, VyrMathDirection(0, 0, 1)))));
  }
  VyrBody* MakeLeaningWall(const VyrMathPoint& middle, double turn, double lean) {
    // At turn 0 the wall runs along x and its upper edge leans towards y. The corner is set back
    // by half of either side, which puts the centre at middle.
    const VyrMathVector way(std::cos(turn), std::sin(turn), 0), up = kZ * std::cos(lean) + (kZ ^ way) * std::sin(lean);
    return Keep(MakeSheet(*factory_, middle - way * 200 - up * 50, way * 400, up * 100));
  }
  // Both parts together are the panel, whose gaps count to neither.
  void CheckHole(VyrBody* panel, VyrBody* cutter, double hole, double room) {
    // The sum is held to 0.003 whatever room each part is given, so an error in one part must be
    // made up by the other.
    double whole = 0;
    for (const auto& [side, area] : {std::pair(-1, hole), {1, MeasureArea(panel) - hole}}) {
      VyrBody* const result = SplitShell(panel, cutter, side);
      ASSERT_TRUE(result);
      EXPECT_EQ(FindFaults(result), "");
      EXPECT_NEAR(MeasureArea(result), area, room);
      whole += MeasureArea(result);
    }
    EXPECT_NEAR(whole, MeasureArea(panel), 0.003);
  }
};
