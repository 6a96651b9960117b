// The hole of a plate gets another radius. Its wall comes in halves: both take the new surface, and touch along the
// lines between them. The rims follow by themselves, also where other holes cross this one.
// Prints: radius 3, now 5
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonFlexible.h"
#include "QuillonSweep.h"

VyrListPtrVyrFace FindWalls(const VyrBody* plate) {
  VyrListPtrVyrFace walls;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(plate)) {
    if (VyrAs<VyrCylinder>(face->GetSurface())) walls.Append(face);
  }
  return walls;
}

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(VyrMathO));
  const VyrSurLimits limits({-20, -20, plane}, {20, 20, plane});
  const std::unique_ptr<VyrTopSkin> skin(VyrCreateTopSkin(factory, &data, plane, &limits));
  VyrPCurve* hole = factory->CreatePCircle(plane, {0, 0, plane}, 3, 0, Vyr2PI);
  skin->SetInternalLoop(1, &hole, nullptr, nullptr);
  skin->Run();
  VyrPrismBasic prism(factory, &data, skin->GetResult(), {0, 0, 1}, 0, 10);
  prism.SetSurfacicResult(0);
  prism.Run();

  VyrCylinder* const wide = factory->CreateCylinder(VyrMathAxis(VyrMathO), 5, 0, Vyr2PI, 0, 10);
  const std::unique_ptr<VyrTopFlexibleBRep> change(VyrCreateFlexibleBRepOperator(factory, &data, prism.GetResult()));
  change->SetCheckResultMode(2);
  const VyrListPtrVyrFace walls = FindWalls(prism.GetResult());
  for (VyrFace* const wall : walls) change->SetNewSurface(wall, wide);
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(walls[1])) {
    if (VyrCellsOf<VyrEdge>(walls[2]).Locate(edge)) change->SetCanonicalTangentEdge(edge);
  }
  change->Run();
  const auto getRadius = [](const VyrFace* wall) { return VyrAs<VyrCylinder>(wall->GetSurface())->GetRadius(); };
  std::cout << "radius " << getRadius(walls[1]) << ", now " << getRadius(FindWalls(change->GetResult())[1]) << "\n";
  VyrCloseKroContainer(factory);
}
