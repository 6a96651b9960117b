#pragma once
#include <source_location>

#include "VyrErrors.h"

// Throws unless the position, counted from 1, is one of so many.
inline void RequirePosition(int i, int count, std::source_location place = std::source_location::current()) {
  if (i < 1 || i > count) throw QuillonInternalError(QuillonFault::BadPosition, nullptr, "VyrQuillon", place);
}
