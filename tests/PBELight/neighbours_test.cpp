/*
 * A search for neighbours among points divides space into a tree of parts and remembers for each
 * point the part it lies in. The tests walk the neighbours of a point, the parts of the tree and
 * the borders between parts. The places are chosen so that it is known beforehand where the splits
 * fall.
 */
#include <gtest/gtest.h>

#include <random>

#include "FactoryGuard.h"
#include "VyrCartesianPoint.h"
#include "VyrGeoFactory.h"
#include "VyrHybNeighbour.h"

namespace {

class NeighbourSearch : public FactoryTest {
protected:
  // The order of the places is kept but the list counts from one, so points[1] comes from
  // places[0].
  VyrListPtrVyrPoint MakePoints(const std::vector<VyrMathPoint>& places) {
    VyrListPtrVyrPoint points;
    for (const VyrMathPoint& place : places) points.Append(Keep(factory_->CreateCartesianPoint(place)));
    return points;
  }
};

TEST_F(NeighbourSearch, WidensUntilEveryPointIsFound) {
  std::mt19937 random(7);
  std::uniform_real_distribution<double> at(0, 100);
  std::vector<VyrMathPoint> places;
  for (int i = 0; i < 200; ++i) places.emplace_back(at(random), at(random), at(random));
  const VyrListPtrVyrPoint points = MakePoints(places);
  VyrHybSingleNeighb search(factory_, points);
  VyrListPtrVyrPoint found;
  // The last neighbour is handed back to get the next, and null starts and ends the walk. The 30
  // does not bound the answers: points of the cube may lie up to about 173 apart, yet the 199
  // others are expected. A point may turn up again, hence AppendIfAbsent.
  for (VyrPoint* next = nullptr; (next = search.NextNeighbour(points[1], next, 30));) found.AppendIfAbsent(next);
  EXPECT_EQ(found.Size(), 199);
  EXPECT_FALSE(search.NextNeighbour(points[2], nullptr, 0));

  // Walking the parts that are not split meets each point once.
  int count = 0;
  for (const VyrHybPart* part = search.GetRoot()->NextBasic(); part; part = part->NextBasic()) {
    count += part->GetListOfPoints().Size();
  }
  EXPECT_EQ(count, 200);
}

TEST_F(NeighbourSearch, SplitsBetweenPointsButNotWithinTheTolerance) {
  const double near = 0.2 * factory_->GetResolution();
  const VyrListPtrVyrPoint points = MakePoints({{0, 0, 0}, {near, 0, 0}, {10, 0, 0}, {10, 10, 10}, {5, 5, 5}});
  VyrHybSingleNeighb search(factory_, points);
  // The part is looked up from the point, under the key of this search.
  const auto getPart = [&](int i) { return VyrHybPart::GetStoredPart(points[i], search.GetKey()); };
  EXPECT_EQ(getPart(1), getPart(2)) << "one place";
  EXPECT_NE(getPart(1), getPart(3));
  // The fifth point lies on the planes of the first split.
  EXPECT_TRUE(VyrHybPart::GetNearBorderPart(points[5]));
  // The fourth point is a corner of the box round the points, far from the planes through its
  // middle.
  EXPECT_FALSE(VyrHybPart::GetNearBorderPart(points[4]));
  // The root is given in place of a missing neighbour, not null.
  EXPECT_EQ(getPart(1)->GetAdjacentPart(3), search.GetRoot()) << "nothing lies beyond the outside";
}

TEST_F(NeighbourSearch, RealNeighboursLieBeyondABorder) {
  const double near = 0.4 * factory_->GetResolution();
  // The split falls between the two points in the middle.
  const VyrListPtrVyrPoint points = MakePoints({{-10, 0, 0}, {-near, 0, 0}, {near, 0, 0}, {10, 0, 0}});
  VyrHybSingleNeighb search(factory_, points);
  VyrHybPart* const part = VyrHybPart::GetStoredPart(points[2], search.GetKey());
  EXPECT_NE(part, VyrHybPart::GetStoredPart(points[3], search.GetKey()));
  VyrListPtrVyrPoint found;
  // The search must look across the border of the part: the third point is 0.8 of the resolution
  // away but stored elsewhere. The fourth, about 10 away, must not be found.
  part->SeekRealNeighbours(*points[2], found);
  EXPECT_TRUE(found.Locate(points[3]));
  EXPECT_FALSE(found.Locate(points[4]));
}

}  // namespace
