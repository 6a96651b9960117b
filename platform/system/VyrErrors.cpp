/*
 * Makes common errors: one function throws, two return an error for the caller to throw, and one
 * clones an error with its own class.
 */
#include "VyrErrors.h"

void VyrThrowNotImplemented(std::source_location place) {
  VyrTopOpIntError error(14, "TopOpIntNotImplemented", "VyrQuillon", place);
  // The default `place` is evaluated at the call, so the parameter names the calling function.
  error.SetNLSParameters(1, place.function_name());
  throw error;
}

std::unique_ptr<VyrError> VyrTopOpErrorConverter(const VyrError& error) {
  return error.Clone();
}

VyrTopOpInError VyrqmoCreateInvalidInternalDataError(std::source_location place) {
  return VyrTopOpInError("InvalidInternalData", "VyrQuillon", place);
}

VyrTopOpIntError VyrqmoCreateInternalOperatorError(std::source_location place) {
  return VyrTopOpIntError("InternalOperatorError", "VyrQuillon", place);
}
