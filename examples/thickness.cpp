// How thick is a tub behind the middle of each of its faces? A line goes from there straight into the matter, up to
// where it comes out again.
// Prints: walls of 2, floor of 3, rim of 30
#include <algorithm>
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonCuts.h"
#include "QuillonSweep.h"

VyrBody* MakeBox(VyrGeoFactory* factory, const VyrMathPoint& corner, double size, double height) {
  VyrTopData data;
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(corner));
  const VyrSurLimits limits({0, 0, plane}, {size, size, plane});
  VyrPrismBasic prism(factory, &data, VyrCreateSkin(factory, &data, plane, &limits), {0, 0, 1}, 0, height);
  prism.SetSurfacicResult(0);
  prism.Run();
  return prism.GetResult();
}

// Up to `farthest`.
double MeasureThickness(VyrGeoFactory* factory, VyrBody* solid, const VyrFace* face, double farthest) {
  short side = 1;  // with the matter inside the shell, the normal on its side looks into it
  solid->GetDomain(1)->Owns(face, &side);
  VyrSurParam middle;
  VyrMathVector normal;
  if (!face->GetInnerParam(middle) || !face->EvalNormal(middle, normal)) return farthest;
  const VyrMathPoint start = face->GetSurface()->EvalPoint(middle);
  VyrCurve* line = factory->CreateLine(start, start + normal * (side * farthest));
  VyrTopData data;
  VyrBody* const ray = VyrCreateWire(factory, &data, 1, &line, nullptr, nullptr);
  const std::unique_ptr<VyrHybIntersect> section(VyrCreateTopIntersect(factory, &data, ray, solid));
  section->Run();
  double thickness = farthest;
  for (const VyrVertex* const hit : VyrCellsOf<VyrVertex>(section->GetResult())) {
    const double distance = hit->GetMathPoint().DistanceTo(start);
    if (distance > factory->GetResolution()) thickness = std::min(thickness, distance);  // not the start itself
  }
  return thickness;
}

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  const std::unique_ptr<VyrHybTrim> hollow(VyrCreateTopTrimShell(factory, &data, MakeBox(factory, {0, 0, 0}, 40, 30),
                                                                 MakeBox(factory, {2, 2, 3}, 36, 40),
                                                                 NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  hollow->Run();
  VyrBody* const tub = hollow->GetResult();
  double walls = 0, floor = 0, rim = 0;
  for (const VyrFace* const face : VyrCellsOf<VyrFace>(tub)) {
    const double z = face->GetRepresentativePoint().GetZ();
    (z > 29.99 ? rim : z < 3.01 ? floor : walls) = MeasureThickness(factory, tub, face, 100);
  }
  std::cout << "walls of " << walls << ", floor of " << floor << ", rim of " << rim << "\n";
  VyrCloseKroContainer(factory);
}
