// A slot is cut into a block, and later made wider. One journal of all steps leads from each face of the part back to
// the line of the sketch that it came from: so the host finds the same wall again.
// Prints: far wall at x = 30, now at x = 40
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonCuts.h"
#include "QuillonSweep.h"

double FindFarWall(VyrGeoFactory* factory, double width) {
  VyrTopData unnoted;  // the journal begins after the sketch, else it would lead on to what the sketch was made of
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(VyrMathO));
  const VyrSurLimits outline({0, 0, plane}, {60, 40, plane}), slot({10, 10, plane}, {10 + width, 30, plane});
  VyrBody* const sketch = VyrCreateSkin(factory, &unnoted, plane, &slot);
  VyrEdge* farLine = nullptr;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(sketch)) {
    VyrMathBox box;
    edge->GetBoundingBox(box);
    if (box.GetCenter().GetX() > 9.99 + width) farLine = edge;
  }

  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
  VyrTopData data(nullptr, journal.get());
  VyrPrismBasic block(factory, &data, VyrCreateSkin(factory, &unnoted, plane, &outline), {0, 0, 1}, 0, 20);
  VyrPrismBasic tool(factory, &data, sketch, {0, 0, 1}, 5, 30);
  for (VyrPrismBasic* const prism : {&block, &tool}) {
    prism->SetSurfacicResult(0);
    prism->Run();
  }
  const std::unique_ptr<VyrHybTrim> cut(VyrCreateTopTrimShell(factory, &data, block.GetResult(), tool.GetResult(),
                                                              NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  cut->Run();
  for (VyrFace* const face : VyrCellsOf<VyrFace>(cut->GetResult())) {
    VyrListPtrVyrGeometry origins;
    journal->FindFirsts(face, origins);
    if (origins.Locate(farLine)) return face->GetRepresentativePoint().GetX();
  }
  return 0;
}

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  std::cout << "far wall at x = " << FindFarWall(factory, 20);
  std::cout << ", now at x = " << FindFarWall(factory, 30) << "\n";
  VyrCloseKroContainer(factory);
}
