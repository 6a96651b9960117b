// A circle above a sheet is projected down and parts its face; the shell stays one.
// Prints: 2 faces in 1 shell
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonCuts.h"
#include "QuillonProjection.h"

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(VyrMathO));
  const VyrSurLimits limits({0, 0, plane}, {10, 10, plane});
  VyrBody* const sheet = VyrCreateSkin(factory, &data, plane, &limits);
  // A full turn of radius 2 about (5, 5), so it stays between 3 and 7 and well within the sheet of
  // 10 by 10. It hangs 30 above it.
  VyrCurve* circle = factory->CreateCircle(VyrMathPlane({5, 5, 30}), 2, 0, Vyr2PI);
  VyrBody* const wire = VyrCreateWire(factory, &data, 1, &circle, nullptr, nullptr);

  VyrMathDirection down(0, 0, -1);
  const std::unique_ptr<VyrHybProject> project(VyrCreateTopProject(factory, &data, wire, sheet, &down));
  project->Run();
  // The cut takes the projected wire and not the circle itself, which does not touch the sheet.
  const std::unique_ptr<VyrHybDisconnect> imprint(
      VyrCreateTopDisconnectShell(factory, &data, sheet, project->GetResult()));
  imprint->Run();
  const VyrBody* const parted = imprint->GetResult();
  // The disc within the circle and the rest around it make 2 faces. They still hang together along
  // the circle, so there is one domain.
  std::cout << parted->GetNbCells(2) << " faces in " << parted->GetNbDomains() << " shell\n";
  VyrCloseKroContainer(factory);
}
