#pragma once
#include <cstddef>

#include "VyrKronull.h"

// The neutral answer of an operation that an object does not support, which is reported as a null pointer.
template <class T = std::nullptr_t>
T VyrRefuse(T answer = T(), std::source_location place = std::source_location::current()) {
  VyrKronull(place);
  return answer;
}
