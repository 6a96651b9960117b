/*
 * Checks the order in which edges stand around a common vertex, counter-clockwise and clockwise.
 * Edges are appended with a side, 1 if they start at the vertex and -1 if they end there, and the
 * sorted list gives their numbers in the order of appending, from 1.
 */
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrRadialSortOperator.h"

using RadialSort = CellsTest;

// Four segments and an arc that leaves along one of them and bends to its left.
TEST_F(RadialSort, EdgesStandAroundTheirVertex) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  const VyrMathPoint centre(1, 2, 0);
  const auto makeSegment = [&](double x, double y, bool arrives) {
    std::vector<VyrMathPoint> points{centre, centre + VyrMathVector(x, y, 0)};
    if (arrives) std::reverse(points.begin(), points.end());
    return VyrCellsOf<VyrEdge>(Keep(MakePolyline(*factory_, points)))[1];
  };
  const VyrMathAxis left({-4, 2, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  // It starts at (1, 2, 0) heading along +y, just like the first segment, so only its bend can
  // tell the two apart.
  VyrEdge* const arc = VyrCellsOf<VyrEdge>(Keep(MakeArcs(*factory_, left, 5, 0, 1, 1)))[1];
  const struct {
    VyrEdge* edge;
    int side;
  } ends[] = {{arc, 1},
              {makeSegment(0, 3, false), 1},
              {makeSegment(-1, -4, true), -1},
              {makeSegment(5, 0.1, true), -1},
              {makeSegment(-3, 0, false), 1}};
  for (const short sense : {1, -1}) {
    VyrRadialSortOperator sort(level_, plane);
    sort.SetCCW(sense);
    sort.SetCheckTangency();
    int index = 0;
    for (const auto& [edge, side] : ends) sort.AppendEdge(edge, side, index);
    EXPECT_EQ(index, 5);
    sort.Run();
    VyrRawCollint order;
    sort.GetList(order);
    ASSERT_EQ(order.Size(), 5);
    std::vector<int> cycle(order.begin(), order.end());
    // A cycle has no first entry, so it is turned until 4 leads. From there the directions are
    // about 1, 90, 90 with a left bend, 180 and 256 degrees, which gives 4, 2, 1, 5, 3.
    std::rotate(cycle.begin(), std::find(cycle.begin(), cycle.end(), 4), cycle.end());
    EXPECT_EQ(cycle, sense == 1 ? std::vector<int>({4, 2, 1, 5, 3}) : std::vector<int>({4, 3, 5, 1, 2}));
  }
}
