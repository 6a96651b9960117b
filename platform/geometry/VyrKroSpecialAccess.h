#pragma once
#include "VyrGeometry.h"

// Uses counted by hand: what has one stays in the model whoever asks for its removal. They are no references, which
// only keep an object readable.
class VyrKroSpecialAccess {
public:
  static void IncUseCount(VyrGeometry* object);
  // Removes nothing: the caller then asks the factory.
  static void DecUseCount(VyrGeometry* object);
  static int GetUseCount(const VyrGeometry* object) { return object ? object->uses_ : 0; }
};
