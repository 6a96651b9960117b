/*
 * Makes an error that carries its caller's place, as the default argument is evaluated there.
 */
#pragma once
#include <source_location>

#include "VyrErrors.h"

// For the caller to throw.
inline VyrTopOpInError PartingCannotBeUsed(std::source_location place = std::source_location::current()) {
  return VyrTopOpInError("TopOpInPartingCannotBeUsed_ERR_6105", "VyrQuillon", place);
}
