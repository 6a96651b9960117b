#pragma once
#include <memory>
#include <source_location>

#include "VyrErrors.h"

[[noreturn]] inline void ThrowSketchError(const char* key,
                                          std::source_location place = std::source_location::current()) {
  throw VyrWembraInputError(VyrWembraInputError::InvalidInput, key, nullptr, place);
}

// Throws what an operation has handed back; nothing without an error.
inline void RaiseSketchError(const std::unique_ptr<VyrWembraInputError>& error) {
  if (error) error->Raise();
}
