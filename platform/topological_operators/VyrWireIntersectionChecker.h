#pragma once
#include "VyrIntersectionChecker.h"

// Finds crossings and overlaps of two wires, of one with itself, or of all wires of the body.
class VyrWireIntersectionChecker : public VyrIntersectionChecker {
public:
  VYR_META_CLASS(VyrWireIntersectionChecker, VyrIntersectionChecker)
  using VyrIntersectionChecker::VyrIntersectionChecker;

  // Without a second one, the first against itself.
  void SetWiresToCheck(VyrDomain* first, VyrDomain* second) {
    first_ = first;
    second_ = second;
  }
  int RunOperator() override;

private:
  void FindCrossings();

  VyrDomain* first_ = nullptr;
  VyrDomain* second_ = nullptr;
};

VyrWireIntersectionChecker* VyrCreateWireIntersectionChecker(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wires);

// Whether a wire of the body crosses itself, or any of them when none is named.
bool VyrHasCrossing(VyrBody* wires, VyrSoftwareConfiguration* configuration, VyrDomain* wire = nullptr);
