#pragma once
#include "VyrIntersectionChecker.h"

// Finds faces of a shell that cross each other. Faces that only meet along their common edge are not reported.
class VyrShellIntersectionChecker : public VyrIntersectionChecker {
public:
  VYR_META_CLASS(VyrShellIntersectionChecker, VyrIntersectionChecker)
  using VyrIntersectionChecker::VyrIntersectionChecker;

  // Leaves out faces that share a border cell.
  void SetOnlyDisjointFaces(int on) { onlyDisjoint_ = on != 0; }
  int RunOperator() override;

private:
  void FindCrossings();

  bool onlyDisjoint_ = false;
};

VyrShellIntersectionChecker* VyrCreateShellIntersectionChecker(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);
