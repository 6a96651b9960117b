#pragma once
#include "VyrErrors.h"

// Errors of the hybrid operators, each class with a table that describes its numbers. An error made from a number alone
// takes its key from there.

// An operator was given something that it cannot use.
class VyrHybInputError : public VyrErrorClass<VyrHybInputError, VyrKroInputError> {
public:
  static constexpr const char* kName = "VyrHybInputError";
  using VyrErrorClass::VyrErrorClass;
  void GetErrorTable(int& count, const VyrErrDsc*& table) const override;
};

// A hybrid algorithm could not go on.
class VyrHybInternalError : public VyrErrorClass<VyrHybInternalError, VyrKroInternalError> {
public:
  static constexpr const char* kName = "VyrHybInternalError";
  using VyrErrorClass::VyrErrorClass;
  void GetErrorTable(int& count, const VyrErrDsc*& table) const override;
};

// An input that does not fit the hybrid operator or what it needs. The reason is the parameter of the message: what()
// shows it.
template <class Error = VyrTopOpIntError>
Error VyrUnexpectedHybInput(const char* reason, std::source_location place = std::source_location::current()) {
  Error error("TopOpIntHybOpUnexpectedOperatorInput_ERR_7550", "VyrQuillon", place);
  error.SetNLSParameters(1, reason);
  return error;
}
