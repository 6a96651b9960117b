#pragma once
#include "VyrErrors.h"
#include "VyrWithReason.h"

// An input that does not fit a hybrid operator or what it needs, on exact and on polyhedral bodies. The reason is the
// parameter of the message: what() shows it.
template <class Error = VyrTopOpIntError>
Error VyrUnexpectedHybInput(const char* reason, std::source_location place = std::source_location::current()) {
  return VyrWithReason(Error("TopOpIntHybOpUnexpectedOperatorInput_ERR_7550", "VyrQuillon", place), reason);
}
