// The least distance of a box and a ball, and where it is reached.
// Prints: 12, from x = 10 to x = 22
#include <iostream>
#include <memory>

#include "QuillonAnalysis.h"
#include "QuillonConstruction.h"
#include "QuillonSweep.h"

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(VyrMathO));
  const VyrSurLimits limits({0, 0, plane}, {10, 10, plane});
  VyrPrismBasic prism(factory, &data, VyrCreateSkin(factory, &data, plane, &limits), {0, 0, 1}, 0, 10);
  prism.SetSurfacicResult(0);
  prism.Run();
  VyrSolidSphere ball(factory, &data, {30, 5, 5}, 8);

  const std::unique_ptr<VyrDistanceMinBodyBody> distance(
      VyrCreateDistanceMinTopo(factory, &data, prism.GetResult(), ball.GetResult(), VyrSkillAdvanced));
  distance->SetPointComputationMode(1);  // without it both points may be null
  distance->Run();
  VyrPoint *onBox = nullptr, *onBall = nullptr;
  distance->GetPoints(onBox, onBall);
  std::cout << distance->GetDistance() << ", from x = " << onBox->GetMathPoint().GetX()
            << " to x = " << onBall->GetMathPoint().GetX() << "\n";
  VyrCloseKroContainer(factory);
}
