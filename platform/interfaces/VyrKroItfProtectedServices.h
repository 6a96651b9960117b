#pragma once
#include "VyrKroVirtualItf.h"

// From interfaces to objects and back.
class VyrKroItfProtectedServices {
public:
  // The object behind an interface, whose owner does not change. Null when there is none.
  static VyrKroVirtual* GetHandledObject(VyrKroVirtualItf* itf);
  // Finds or makes an interface, with one reference for the caller. Destruction 1 hands the object to its interfaces,
  // 0 leaves it to its owner. On null the object is still the caller's.
  static VyrKroVirtualItf* QueryInterface(VyrKroVirtual* object, const GUID& iid, int destruction);
};
