// A short line is laid on a square sheet and carried on at both ends, up to the border.
// Prints: from 2.23607 to 11.1803
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonExtrapolation.h"
#include "QuillonProjection.h"

double MeasureLength(const VyrBody* wire) {
  double length = 0;
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(wire)) length += edge->GetLength();
  return length;
}

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(VyrMathO));
  const VyrSurLimits limits({0, 0, plane}, {10, 10, plane});
  VyrBody* const sheet = VyrCreateSkin(factory, &data, plane, &limits);
  VyrCurve* line = factory->CreateLine(VyrMathPoint(2, 2, 0), VyrMathPoint(4, 3, 0));
  VyrBody* const wire = VyrCreateWire(factory, &data, 1, &line, nullptr, nullptr);

  // Only a wire that was projected or laid down knows its faces.
  VyrMathDirection down(0, 0, -1);
  const std::unique_ptr<VyrHybProject> project(VyrCreateTopProject(factory, &data, wire, sheet, &down));
  project->Run();
  VyrBody* const onSheet = project->GetResult();
  const std::unique_ptr<VyrExtrapolOpWireOnShell> extrapolation(
      VyrCreateExtrapolOpWireOnShell(factory, &data, onSheet, sheet));
  extrapolation->Run();
  std::cout << "from " << MeasureLength(onSheet) << " to " << MeasureLength(extrapolation->GetResult()) << "\n";
  VyrCloseKroContainer(factory);
}
