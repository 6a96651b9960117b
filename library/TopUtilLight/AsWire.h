#pragma once
#include "TopoErrors.h"
#include "VyrWire.h"

// Throws when the domain is no wire.
inline VyrWire* AsWire(VyrDomain* domain) {
  if (!domain || !domain->IsATypeOf(VyrWire::kTypeId)) throw BadInput();
  return static_cast<VyrWire*>(domain);
}
