// Floor and wall were joined over a gap of 0.03; healing closes it.
// Prints: gap of 0.03, now 0
#include <iostream>
#include <memory>

#include "QuillonConstruction.h"
#include "QuillonHealing.h"
#include "QuillonJoin.h"

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrPlane* const floor = factory->CreatePlane(VyrMathPlane(VyrMathO));
  // The wall starts at z = 0.03 while the floor lies at 0: this is the gap.
  VyrPlane* const wall = factory->CreatePlane(VyrMathPlane({10, 0, 0.03}, {0, 0, 1}, {0, 1, 0}));
  const VyrSurLimits onFloor({0, 0, floor}, {10, 10, floor}), onWall({0, 0, wall}, {10, 10, wall});
  VyrListPtrVyrBody sheets{VyrCreateSkin(factory, &data, floor, &onFloor),
                           VyrCreateSkin(factory, &data, wall, &onWall)};
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory, &data, &sheets));
  // It must be wider than the gap of 0.03, or the two edges would not be taken for one.
  join->SetTolerance(0.1);
  join->Run();

  const std::unique_ptr<VyrTopHealOperator> heal(VyrCreateTopHealOperator(factory, &data, join->GetResult()));
  heal->SetGlobalHealing(1);
  heal->Run();
  unsigned char tellsAll = 0;
  VyrListPtrVyrEdge edges;
  VyrRawColldouble before, after;
  // To be asked after the run. Both lists go by the same index, which counts from 1, so the two
  // values printed belong to the same edge: its gap before and after healing.
  heal->GetRecomputedEdges(tellsAll, edges, nullptr, &before, &after);
  std::cout << "gap of " << before[1] << ", now " << after[1] << "\n";
  VyrCloseKroContainer(factory);
}
