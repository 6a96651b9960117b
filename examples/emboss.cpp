// The lid of a box is raised by 2 within 3 of its outline.
// Prints: 11 faces, 12 high, the field 24 long
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonCuts.h"
#include "QuillonParallel.h"
#include "QuillonPersistent.h"
#include "QuillonSweep.h"

// Measured along the axes of space, so z is the height however the body was made.
VyrMathVector GetSize(const VyrBody* body) {
  VyrMathBox box;
  body->GetBoundingBox(box);
  return box.GetSize();
}

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  // An operator has to run before it is asked for its result. The pointer deletes it on return,
  // and the body is used on without it.
  const auto run = [](auto* made) {
    const std::unique_ptr<VyrTopOperator> op(made);
    op->Run();
    return op->GetResult();
  };
  // The sweep starts in the plane of the profile: the field lies at z = 10, so its block goes from
  // 10 to 12.
  const auto push = [&](VyrBody* profile, double height) {
    VyrPrismBasic prism(factory, &data, profile, {0, 0, 1}, 0, height);
    prism.SetSurfacicResult(0);
    prism.Run();
    return prism.GetResult();
  };
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(VyrMathO));
  const VyrSurLimits limits({0, 0, plane}, {30, 20, plane});
  VyrBody* const box = push(VyrCreateSkin(factory, &data, plane, &limits), 10);

  VyrListPtrVyrCell top;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(box)) {
    // The box is 10 high and the middles of its walls lie lower, so the lid alone passes.
    if (face->GetRepresentativePoint().GetZ() > 9.99) top.Append(face);
  }
  VyrBody* const lid = run(VyrCreateExtractCellsOpe(factory, &data, box, top));
  VyrBody* const outline = run(VyrCreateTopBoundary(factory, &data, lid, nullptr, nullptr, NO_CONTINUITY));
  // The same 3 at both ends keeps the distance equal all along the outline: the field is 30 - 2 *
  // 3 = 24 long.
  const double places[] = {0, 1}, distances[] = {3, 3};
  VyrLaw* const law = factory->CreateInterpolatedLaw(2, places, distances);
  const std::unique_ptr<VyrDistanceTool> inwards(VyrCreateTopEuclidianDistanceTool(factory, &data, 1, law));
  VyrBody* const inner = run(VyrCreateTopParallel(factory, &data, outline, lid, inwards.get()));

  // The wire parts the lid; what lies to its left is the field.
  VyrBody* const field =
      run(VyrCreateTopSplitShell(factory, &data, lid, inner, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  // Of both bodies the part outside the other stays, which makes them one. The lid remains as a
  // frame, so the box has 6 faces and the block adds its top and 4 walls: 11.
  const VyrBody* const embossed =
      run(VyrCreateTopTrimShell(factory, &data, box, push(field, 2), NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
  std::cout << embossed->GetNbCells(2) << " faces, " << GetSize(embossed).GetZ() << " high, the field "
            << GetSize(field).GetX() << " long\n";
  VyrCloseKroContainer(factory);
}
