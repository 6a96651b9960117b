// A plate with two holes, from a plane and circles in its parameters.
// Prints: 1 face, borders 445.664 long
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(VyrMathO));
  const VyrSurLimits limits({0, 0, plane}, {100, 60, plane});
  const std::unique_ptr<VyrTopSkin> skin(VyrCreateTopSkin(factory, &data, plane, &limits));
  // In the parameters of the plane the holes have their centres at (20, 30) and (80, 30). With a
  // radius of 10 they stay clear of each other and of the border.
  for (const double x : {20., 80.}) {
    VyrPCurve* hole = factory->CreatePCircle(plane, {x, 30, plane}, 10, 0, Vyr2PI);
    skin->SetInternalLoop(1, &hole, nullptr, nullptr);
  }
  skin->Run();

  const VyrBody* const plate = skin->GetResult();
  double length = 0;
  // The outer border gives 2 * (100 + 60) = 320 and the two circles 2 * 2 * pi * 10 = 125.664,
  // together 445.664.
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(plate)) length += edge->GetLength();
  std::cout << plate->GetNbCells(2) << " face, borders " << length << " long\n";
  VyrCloseKroContainer(factory);
}
