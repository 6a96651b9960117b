#pragma once
#include <source_location>

#include "VyrErrors.h"

// Errors of healings and of the flexible operators on top of them. Each bears the place that asked for it; what() shows
// the reason where there is one.

[[noreturn]] inline void ThrowInvalidInput(std::source_location place = std::source_location::current()) {
  throw VyrTopOpIntError("TopOpIntInvalidInput", "VyrQuillon", place);
}
[[noreturn]] inline void ThrowBadTopology(const char* reason = nullptr,
                                          std::source_location place = std::source_location::current()) {
  VyrTopOpIntError error("TopOpIntBadTopology", "VyrQuillon", place);
  if (reason) error.SetNLSParameters(1, reason);
  throw error;
}
inline void Refuse(bool isWrong, std::source_location place = std::source_location::current()) {
  if (isWrong) ThrowInvalidInput(place);
}
inline void Require(bool holds, std::source_location place = std::source_location::current()) {
  if (!holds) ThrowInvalidInput(place);
}
