#pragma once
#include <memory>
#include <utility>

#include "VyrKronull.h"
#include "VyrSkillValue.h"

// What all makers of geometric operators do: a missing input is reported and gives null, and with the basic skill the
// operator runs at once. Inputs are the pointers that must not be null.
template <class Operator, class... Arguments>
Operator* VyrMakeOperator(VyrSkillValue skill, std::initializer_list<const void*> inputs, Arguments&&... arguments) {
  for (const void* input : inputs) {
    if (input) continue;
    VyrKronull();
    return nullptr;
  }
  auto made = std::make_unique<Operator>(std::forward<Arguments>(arguments)...);
  if (skill == VyrSkillBasic) made->Run();
  return made.release();
}
