// The straightest way from the floor up a wall: unrolled it goes 8 along and 6 aside.
// Prints: 10 long, over 2 faces
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonGeodesic.h"
#include "QuillonJoin.h"

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrPlane* const floor = factory->CreatePlane(VyrMathPlane(VyrMathO));
  // The first direction of the wall is z and the second is y, so its limits give a square that
  // stands on the edge of the floor at x = 10.
  VyrPlane* const wall = factory->CreatePlane(VyrMathPlane({10, 0, 0}, {0, 0, 1}, {0, 1, 0}));
  const VyrSurLimits onFloor({0, 0, floor}, {10, 10, floor}), onWall({0, 0, wall}, {10, 10, wall});
  VyrListPtrVyrBody sheets{VyrCreateSkin(factory, &data, floor, &onFloor),
                           VyrCreateSkin(factory, &data, wall, &onWall)};
  // The way has to cross from one sheet to the other, so they must be one shell first.
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory, &data, &sheets));
  join->Run();

  VyrBody* const start = VyrCreateVertex(factory, &data, factory->CreateCartesianPoint({6, 2, 0}));
  // From x = 6 it is 4 to the wall and 4 up, so 8 along; from y = 2 to 8 it is 6 aside. The root
  // of 64 + 36 is 10.
  VyrBody* const end = VyrCreateVertex(factory, &data, factory->CreateCartesianPoint({10, 8, 4}));
  const std::unique_ptr<VyrTopGeodesicPtPt> geodesic(
      VyrCreateTopGeodesicPtPt(factory, &data, start, end, join->GetResult()));
  geodesic->Run();
  double length = 0;
  const VyrListPtr<VyrEdge> edges = VyrCellsOf<VyrEdge>(geodesic->GetResult());
  for (const VyrEdge* const edge : edges) length += edge->GetLength();
  std::cout << length << " long, over " << edges.Size() << " faces\n";
  VyrCloseKroContainer(factory);
}
