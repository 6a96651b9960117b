// The hole of a plate gets another radius. Its wall comes in halves: both take the new surface, and each edge round
// them its own new line or arc.
// Prints: radius 3, now 5
#include <cmath>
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

  const double radius = 5;
  VyrCylinder* const wide = factory->CreateCylinder(VyrMathAxis(VyrMathO), radius, 0, Vyr2PI, 0, 10);
  const VyrSurLimits whole = wide->GetLimits();
  const std::unique_ptr<VyrTopFlexiblePlus> change(VyrCreateFlexiblePlusOperator(factory, &data, prism.GetResult()));
  change->SetCRTLevel(100);
  const VyrListPtrVyrFace walls = FindWalls(prism.GetResult());
  VyrListPtrVyrEdge edges;
  for (VyrFace* const wall : walls) {
    change->SetFaceSurface(wall, wide, &whole, 1);  // its normal looks away from the axis: into the matter
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(wall)) edges.AppendIfAbsent(edge);
  }
  for (VyrEdge* const edge : edges) {
    const VyrMathPoint middle = edge->GetRepresentativePoint();
    const double angle = std::atan2(middle.GetY(), middle.GetX());
    const double x = radius * std::cos(angle), y = radius * std::sin(angle);
    VyrCurve* curve = nullptr;
    if (middle.GetZ() > 1 && middle.GetZ() < 9) {  // between the halves
      curve = factory->CreateLine(VyrMathPoint(x, y, 0), VyrMathPoint(x, y, 10));
    } else {
      curve = factory->CreateCircle(VyrMathPlane({0, 0, middle.GetZ()}), radius, angle - VyrPIBY2, angle + VyrPIBY2);
    }
    change->SetLaydownEdge(edge, curve, curve->GetLimits());
  }
  change->Run();
  const auto getRadius = [](const VyrFace* wall) { return VyrAs<VyrCylinder>(wall->GetSurface())->GetRadius(); };
  std::cout << "radius " << getRadius(walls[1]) << ", now " << getRadius(FindWalls(change->GetResult())[1]) << "\n";
  VyrCloseKroContainer(factory);
}
