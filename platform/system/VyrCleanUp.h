#pragma once
#include <new>

// For destructors, which may not throw: where memory ends meanwhile, what is not cleaned up yet stays.
template <class Action>
void VyrCleanUp(Action action) {
  try {
    action();
  } catch (const std::bad_alloc&) {
  }
}
