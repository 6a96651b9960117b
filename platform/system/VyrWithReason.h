#pragma once

// The error with its reason, for keys that stand for many; what() shows it.
template <class Error>
Error VyrWithReason(Error error, const char* reason) {
  error.SetNLSParameters(1, reason);
  return error;
}
