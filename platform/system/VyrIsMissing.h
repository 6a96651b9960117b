#pragma once
#include <initializer_list>

#include "VyrKronull.h"

// True when one of the objects is null, which is reported for the caller's place. The first line of an operation that
// needs its inputs:
//
//   if (VyrIsMissing({shell, body})) return 0;
inline bool VyrIsMissing(std::initializer_list<const void*> needed,
                         std::source_location place = std::source_location::current()) {
  for (const void* const object : needed) {
    if (object) continue;
    VyrKronull(place);
    return true;
  }
  return false;
}
