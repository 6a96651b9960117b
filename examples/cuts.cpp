// Two boxes that overlap in a corner: what both have, the first without the second, and both together.
// Prints: common 6 faces, drilled 9 faces, united 12 faces
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonCuts.h"
#include "QuillonSweep.h"

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  const auto makeBox = [&](const VyrMathPoint& corner) {
    VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(corner));
    const VyrSurLimits limits({0, 0, plane}, {20, 20, plane});
    VyrPrismBasic prism(factory, &data, VyrCreateSkin(factory, &data, plane, &limits), {0, 0, 1}, 0, 20);
    prism.SetSurfacicResult(0);
    prism.Run();
    return prism.GetResult();
  };
  VyrBody *const first = makeBox({0, 0, 0}), *const second = makeBox({10, 10, 10});
  const auto countFaces = [&](VyrHybSelectionMode sides) {
    const std::unique_ptr<VyrHybTrim> trim(
        VyrCreateTopTrimShell(factory, &data, first, second, sides, NO_EXTRAPOLATION));
    trim->Run();
    return trim->GetResult()->GetNbCells(2);
  };
  std::cout << "common " << countFaces(POSITIVE_POSITIVE_SIDE) << " faces, drilled "
            << countFaces(NEGATIVE_POSITIVE_SIDE) << " faces, united " << countFaces(NEGATIVE_NEGATIVE_SIDE)
            << " faces\n";
  VyrCloseKroContainer(factory);
}
