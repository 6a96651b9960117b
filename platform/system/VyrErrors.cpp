#include "VyrErrors.h"

void VyrThrowNotImplemented(std::source_location place) {
  VyrTopOpIntError error(14, "TopOpIntNotImplemented", "VyrQuillon", place);
  error.SetNLSParameters(1, place.function_name());
  throw error;
}
