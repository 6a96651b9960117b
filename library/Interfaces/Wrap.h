#pragma once
#include <memory>

#include "VyrKroVirtualItf.h"

// The interface over a new operator, which it owns. Null without an operator.
template <class Adapter, class Operator>
Adapter* Wrap(Operator* made) {
  std::unique_ptr<Operator> held(made);
  Adapter* const adapter = made ? Adapter::Make(*made, VyrKroItfDeletesObject) : nullptr;
  held.release();
  return adapter;
}
