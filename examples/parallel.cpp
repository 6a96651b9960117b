// A line along x at y = 10 on a sheet, and its parallel 3 to the left.
// Prints: at y = 13
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonParallel.h"

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(VyrMathO));
  const VyrSurLimits limits({0, 0, plane}, {20, 20, plane});
  VyrBody* const sheet = VyrCreateSkin(factory, &data, plane, &limits);
  VyrCurve* line = factory->CreateLine(VyrMathPoint(5, 10, 0), VyrMathPoint(15, 10, 0));
  VyrBody* const wire = VyrCreateWire(factory, &data, 1, &line, nullptr, nullptr);

  const double places[] = {0, 1}, distances[] = {3, 3};  // at the start and at the end of the wire
  VyrLaw* const law = factory->CreateInterpolatedLaw(2, places, distances);
  const std::unique_ptr<VyrDistanceTool> left(VyrCreateTopEuclidianDistanceTool(factory, &data, 1, law));
  const std::unique_ptr<VyrTopParallel> parallel(VyrCreateTopParallel(factory, &data, wire, sheet, left.get()));
  parallel->Run();
  VyrMathBox box;
  parallel->GetResult()->GetBoundingBox(box);
  std::cout << "at y = " << box.GetCenter().GetY() << "\n";
  VyrCloseKroContainer(factory);
}
