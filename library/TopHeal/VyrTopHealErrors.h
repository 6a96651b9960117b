#pragma once
#include <source_location>

#include "VyrErrors.h"

// Errors of healings and of the flexible operators on top of them. Each bears the place that asked for it; what() shows
// the reason where there is one.

[[noreturn]] inline void ThrowHealError(const char* key, const char* reason, std::source_location place) {
  VyrTopOpIntError error(key, "VyrQuillon", place);
  if (reason) error.SetNLSParameters(1, reason);
  throw error;
}
[[noreturn]] inline void ThrowInvalidInput(const char* reason = nullptr,
                                           std::source_location place = std::source_location::current()) {
  ThrowHealError("TopOpIntInvalidInput", reason, place);
}
[[noreturn]] inline void ThrowBadTopology(const char* reason = nullptr,
                                          std::source_location place = std::source_location::current()) {
  ThrowHealError("TopOpIntBadTopology", reason, place);
}
inline void Refuse(bool isWrong, const char* reason = nullptr,
                   std::source_location place = std::source_location::current()) {
  if (isWrong) ThrowInvalidInput(reason, place);
}
inline void Require(bool holds, const char* reason = nullptr,
                    std::source_location place = std::source_location::current()) {
  if (!holds) ThrowInvalidInput(reason, place);
}
