// A line of length 10 above a slope of 45 degrees, projected down on it.
// Prints: 14.1421 long
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonProjection.h"

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 1}, {0, 1, 0}));
  const VyrSurLimits limits({0, 0, plane}, {50, 30, plane});
  VyrBody* const slope = VyrCreateSkin(factory, &data, plane, &limits);
  VyrCurve* line = factory->CreateLine(VyrMathPoint(5, 10, 60), VyrMathPoint(15, 10, 60));
  VyrBody* const wire = VyrCreateWire(factory, &data, 1, &line, nullptr, nullptr);

  VyrMathDirection down(0, 0, -1);
  const std::unique_ptr<VyrHybProject> project(VyrCreateTopProject(factory, &data, wire, slope, &down));
  project->Run();
  // Null where the wire misses the shell.
  if (const VyrBody* const projected = project->GetResult()) {
    std::cout << VyrCellsOf<VyrEdge>(projected)[1]->GetLength() << " long\n";
  }
  VyrCloseKroContainer(factory);
}
