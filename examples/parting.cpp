// A post with a foot is parted by a sheet on the level where the foot ends, as a mould is.
// Prints: above 6 faces, closed, below 10 faces, closed
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonCuts.h"
#include "QuillonSweep.h"

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  // A level square whose corner of least x and y is the one given.
  const auto makeSheet = [&](const VyrMathPoint& corner, double size) {
    VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(corner));
    const VyrSurLimits limits({0, 0, plane}, {size, size, plane});
    return VyrCreateSkin(factory, &data, plane, &limits);
  };
  const auto makePost = [&](const VyrMathPoint& corner, double height) {
    VyrPrismBasic prism(factory, &data, makeSheet(corner, 10), {0, 0, 1}, 0, height);
    prism.SetSurfacicResult(0);
    prism.Run();
    return prism.GetResult();
  };
  // The first word of the mode picks the part of the first body by its side of the second, the
  // second word the reverse. Positive is inside a solid, or above the level sheet.
  const auto trim = [&](VyrBody* first, VyrBody* second, VyrHybSelectionMode sides) {
    const std::unique_ptr<VyrHybTrim> op(VyrCreateTopTrimShell(factory, &data, first, second, sides, NO_EXTRAPOLATION));
    op->Run();
    return op->GetResult();
  };
  // Each keeps what is outside the other, so post and foot become one part.
  VyrBody* const part = trim(makePost({0, 0, 0}, 40), makePost({10, 0, 0}, 10), NEGATIVE_NEGATIVE_SIDE);
  // It goes from -10 to 40 both ways and so sticks out of the part all round, to cut right
  // through.
  VyrBody* const parting = makeSheet({-10, -10, 10}, 50);
  // Both halves keep the piece of the sheet inside the part as their cap. Above: 4 walls, top and
  // cap. Below: floor and 3 walls of the post, floor, 3 walls and top of the foot, and the cap,
  // which makes 10.
  for (const VyrHybSelectionMode sides : {POSITIVE_POSITIVE_SIDE, NEGATIVE_POSITIVE_SIDE}) {
    const VyrBody* const half = trim(part, parting, sides);
    std::cout << (sides == POSITIVE_POSITIVE_SIDE ? "above " : ", below ") << half->GetNbCells(2) << " faces, "
              << (half->GetDomain(1)->IsClosed() ? "closed" : "open");
  }
  std::cout << "\n";
  VyrCloseKroContainer(factory);
}
