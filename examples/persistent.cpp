// The walls of a box become a body of their own, which shares them with the box.
// Prints: 4 of 6 faces, the same ones
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonPersistent.h"
#include "QuillonSweep.h"

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(VyrMathO));
  const VyrSurLimits limits({0, 0, plane}, {20, 20, plane});
  VyrPrismBasic prism(factory, &data, VyrCreateSkin(factory, &data, plane, &limits), {0, 0, 1}, 0, 10);
  prism.SetSurfacicResult(0);
  prism.Run();
  VyrBody* const box = prism.GetResult();

  VyrListPtrVyrCell walls;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(box)) {
    const double z = face->GetRepresentativePoint().GetZ();
    if (z > 0.01 && z < 9.99) walls.Append(face);
  }
  const std::unique_ptr<VyrExtractCellsOpe> extraction(VyrCreateExtractCellsOpe(factory, &data, box, walls));
  extraction->Run();
  const VyrBody* const tube = extraction->GetResult();
  std::cout << tube->GetNbCells(2) << " of " << box->GetNbCells(2) << " faces, "
            << (VyrCellsOf<VyrFace>(tube).Locate(static_cast<VyrFace*>(walls[1])) ? "the same ones\n" : "copies\n");
  VyrCloseKroContainer(factory);
}
