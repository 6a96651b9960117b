// The lid of a box that is 10 high is lifted by 5; the walls follow.
// Prints: 15 high, 6 faces
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonFlexible.h"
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

  VyrListPtrVyrFace lid;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(box)) {
    // The middles of the walls lie about halfway up and that of the floor at 0, so of the 10 high
    // box the lid alone passes.
    if (face->GetRepresentativePoint().GetZ() > 9.99) lid.Append(face);
  }
  const std::unique_ptr<VyrTopFlexiblePlus> move(VyrCreateFlexiblePlusOperator(factory, &data, box));
  // A shift by 5 along z without a turn. The walls grow with the lid instead of getting new faces
  // beside them: 10 + 5 = 15 high, and still 6 faces.
  move->SetFacesTransfo(lid, VyrMathTransformation({}, {0, 0, 5}));
  move->Run();
  const VyrBody* const lifted = move->GetResult();
  VyrMathBox space;
  lifted->GetBoundingBox(space);
  std::cout << space.GetSize().GetZ() << " high, " << lifted->GetNbCells(2) << " faces\n";
  VyrCloseKroContainer(factory);
}
