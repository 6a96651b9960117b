#pragma once
#include "VyrErrors.h"
#include "VyrUnexpectedHybInput.h"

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
  static constexpr int kNoDuplicate = 0x20008;
  using VyrErrorClass::VyrErrorClass;
  void GetErrorTable(int& count, const VyrErrDsc*& table) const override;
};
