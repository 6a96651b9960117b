/*
 * Keeps one number for the whole program that scoped objects set and put back, so nested scopes
 * unwind in turn.
 */
#include "VyrKroCheckBehavior.h"

#include <utility>

namespace {
int current = 0;
}

VyrKroCheckBehavior::VyrKroCheckBehavior(int definition) : former_(std::exchange(current, definition)) {}

VyrKroCheckBehavior::~VyrKroCheckBehavior() {
  current = former_;
}

int VyrKroCheckBehavior::GetDefinition() {
  return current;
}
