/*
 * Joins two squares of 10 by 10 that lie side by side in one plane, and prints how many faces and
 * edges the shell has. The container is opened before the join and closed after it, as all
 * geometry is made through its factory.
 */
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonJoin.h"

// Two squares that meet in an edge become one shell.
void JoinSquares(VyrGeoFactory* factory) {
  VyrTopData data;
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(VyrMathO));
  // Both reach x = 0, where they share an edge: 4 + 4 edges less the one in common leave 7.
  const VyrSurLimits left({-10, 0, plane}, {0, 10, plane}), right({0, 0, plane}, {10, 10, plane});
  VyrListPtrVyrBody sheets{VyrCreateSkin(factory, &data, plane, &left), VyrCreateSkin(factory, &data, plane, &right)};

  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory, &data, &sheets));
  join->SetTolerance(0.01);
  join->Run();
  const VyrBody* const shell = join->GetResult();  // the sheets are unchanged
  std::cout << shell->GetNbCells(2) << " faces and " << shell->GetNbCells(1) << " edges\n";
}

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  JoinSquares(factory);
  VyrCloseKroContainer(factory);
}
