#pragma once
#include <source_location>

#include "VyrErrors.h"
#include "VyrKronull.h"

// For the caller to throw.
inline VyrTopOpIntError BadTopology(std::source_location place = std::source_location::current()) {
  return VyrTopOpIntError(15, "TopOpIntBadTopology", "VyrQuillon", place);
}

inline QuillonInternalError BadInput(std::source_location place = std::source_location::current()) {
  return QuillonInternalError(QuillonFault::Inconsistent, nullptr, "VyrQuillon", place);
}

// Reports that something is missing; always false, as the answer of the caller.
inline bool Missing(std::source_location place = std::source_location::current()) {
  VyrKronull(place);
  return false;
}
