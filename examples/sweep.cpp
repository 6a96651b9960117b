// A square is pushed along its normal, and turned about an axis beside it: the round walls of the ring come in halves.
// Prints: bar of 6 faces, ring of 6 faces
#include <iostream>

#include "QuillonConstruction.h"
#include "QuillonSweep.h"

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane({20, 0, 0}, {1, 0, 0}, {0, 0, 1}));
  const VyrSurLimits limits({0, 0, plane}, {5, 5, plane});
  VyrBody* const square = VyrCreateSkin(factory, &data, plane, &limits);

  VyrPrismBasic bar(factory, &data, square, {0, 1, 0}, 0, 30);
  bar.SetSurfacicResult(0);  // nothing is swept without it
  bar.Run();
  VyrRevolBasic ring(factory, &data, square, VyrMathAxis(VyrMathO), 0, Vyr2PI, 0);
  ring.SetSurfacicResult(0);
  ring.Run();
  std::cout << "bar of " << bar.GetResult()->GetNbCells(2) << " faces, ring of " << ring.GetResult()->GetNbCells(2)
            << " faces\n";
  VyrCloseKroContainer(factory);
}
