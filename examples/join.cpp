// The six sides of a box, each a sheet of its own, become one solid.
// Prints: 1 volume, 6 faces, 12 edges, 8 vertices
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonJoin.h"

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  // Limits on a plane are lengths along its two directions, so the norms give the size: x and y
  // make a sheet of 50 by 40.
  const auto makeSide = [&](const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
    VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(corner, u, v));
    const VyrSurLimits limits({0, 0, plane}, {u.Norm(), v.Norm(), plane});
    return VyrCreateSkin(factory, &data, plane, &limits);
  };
  const VyrMathVector x(50, 0, 0), y(0, 40, 0), z(0, 0, 30);
  const VyrMathPoint near(0, 0, 0), far(50, 40, 30);
  // Three sides start at one corner and three at the opposite one, with all directions turned
  // back, so that they meet edge to edge.
  VyrListPtrVyrBody sides{makeSide(near, x, y),  makeSide(near, y, z),  makeSide(near, z, x),
                          makeSide(far, -x, -y), makeSide(far, -y, -z), makeSide(far, -z, -x)};

  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory, &data, &sides));
  join->SetTolerance(0.01);
  // Asks for a volume where the sheets close. The 6 * 4 = 24 edges fall together in pairs, which
  // leaves 12, and the 24 corners in threes, which leaves 8.
  join->SetVolumeCreationMode(1);
  join->Run();
  const VyrBody* const box = join->GetResult();
  std::cout << box->GetNbCells(3) << " volume, " << box->GetNbCells(2) << " faces, " << box->GetNbCells(1) << " edges, "
            << box->GetNbCells(0) << " vertices\n";
  VyrCloseKroContainer(factory);
}
