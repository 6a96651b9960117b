/*
 * Builds and raises errors, and tells an optional hook, found by name at run time, the line and
 * file. The two functions that take a key pass the error to the hook, then to the caller's
 * thrower, and raise it themselves if both return.
 */
#include "ThicknessErrors.h"

#include <atomic>
#include <cstdlib>
#include <string>

#include "VyrEntryPoint.h"
#include "VyrErrors.h"

namespace {
using Thrower = void (*)(void*);

// The error is thrown also when hook and thrower come back.
template <class Error>
[[noreturn]] void Throw(int line, const char* file, unsigned int id, const std::string& key, Thrower thrower) {
  // A local object: hook and thrower get its address, which is valid only until this function is
  // left.
  Error error(static_cast<int>(id), key.c_str(), "VyrQuillon");
  Vyrhkbftier(line, file, thrower, &error);
  if (thrower) thrower(&error);
  error.Raise();
}
}  // namespace

void VyrErrThrower(void* error) {
  if (!error) throw VyrTopOpIntError(13, "TopOpIntShell", "VyrQuillon");
  static_cast<VyrError*>(error)->Setup().Raise();
  std::abort();  // the compiler does not know that a virtual function throws
}

void VyrThrowForNullPointerThickness(int line, const char* file) {
  // Throws a copy; the heap object goes with its unique_ptr.
  throw VyrTopOpIntError(*VyrhkbftierShellInternalError(line, file));
}

void Vyrhkbftier(int line, const char* file, void (*thrower)(void*), void* error) {
  // What is missing once is not looked for again.
  static std::atomic<bool> isMissing = false;
  if (isMissing) return;
  // Looked up again on each call as long as it is found; only a failure is remembered.
  auto* const hook = VyrGetFunctionAddress<void(int, const char*, Thrower, void*)>("VyrQuillon", "VyrhkbftierInternal");
  if (hook) {
    hook(line, file, thrower, error);
  } else {
    isMissing = true;
  }
}

std::unique_ptr<VyrTopOpIntError> VyrhkbftierShellInternalError(int line, const char* file) {
  // No error exists yet, so the hook gets the place alone.
  Vyrhkbftier(line, file, nullptr, nullptr);
  return std::make_unique<VyrTopOpIntError>(13, "TopOpIntShell", "VyrQuillon");
}

void VyrhkbftierThrowErr(int line, const char* file, unsigned int id, const char* key, void (*thrower)(void*)) {
  // With key "Shell" the error gets the key "TopOpIntShell"; a null key leaves "TopOpInt".
  Throw<VyrTopOpIntError>(line, file, id, std::string("TopOpInt") + (key ? key : ""), thrower);
}

void VyrhkbftierThrowInputErr(int line, const char* file, unsigned int id, const char* key, void (*thrower)(void*)) {
  Throw<VyrTopOpInError>(line, file, id, std::string("TopOpIn") + (key ? key : ""), thrower);
}
