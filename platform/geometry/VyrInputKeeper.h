#pragma once
#include <functional>
#include <vector>

#include "VyrGeometry.h"
#include "VyrRef.h"

// Keeps removed objects readable that operators still name, so that a run can tell its host of them. Only an operator
// knows what it will take before its first run: each is asked before removed objects are freed.
class VyrInputKeeper {
public:
  using Objects = std::vector<VyrRef<VyrGeometry>>;

  // `find` answers the removed objects that the operator names and does not hold itself.
  static void Enter(const void* op, std::function<Objects()> find);
  static void Leave(const void* op) noexcept;
  static void AskAll();
  static std::size_t CountOperators();
};
