#pragma once
#include <source_location>

#include "VyrErrors.h"

// Errors of healings and of the flexible operators on top of them. Each bears the place that asked for it.

[[noreturn]] inline void ThrowInvalidInput(std::source_location place = std::source_location::current()) {
  throw VyrTopOpIntError("TopOpIntInvalidInput", "VyrQuillon", place);
}
[[noreturn]] inline void ThrowBadTopology(std::source_location place = std::source_location::current()) {
  throw VyrTopOpIntError("TopOpIntBadTopology", "VyrQuillon", place);
}
inline void Refuse(bool isWrong, std::source_location place = std::source_location::current()) {
  if (isWrong) ThrowInvalidInput(place);
}
inline void Require(bool holds, std::source_location place = std::source_location::current()) {
  if (!holds) ThrowInvalidInput(place);
}
