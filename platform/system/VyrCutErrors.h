#pragma once
#include "VyrErrors.h"

// Cuts that cannot be made, of exact and of polyhedral bodies. The reason is the parameter of the message: what() shows
// it.

inline constexpr char kVyrOpenSide[] = "the cut leaves open on which side a piece lies";

inline VyrTopOpInError VyrInvalidPosition(const char* reason,
                                          std::source_location place = std::source_location::current()) {
  VyrTopOpInError error("TopOpInHybOpInvalidPosition_ERR_6605", "VyrQuillon", place);
  error.SetNLSParameters(1, reason);
  return error;
}

inline VyrTopOpInError VyrCrossingWires(std::source_location place = std::source_location::current()) {
  VyrTopOpInError error("TopOpInSplitShellByMultiWires_ERR_6250", "VyrQuillon", place);
  error.SetNLSParameters(1, "cutting edges meet where they have no common vertex");
  return error;
}
