#pragma once
#include <string>

#include "GUID.h"

// Entry of the class dictionary, a static object: from load to unload the component answers this interface through the
// maker, which returns a new object with one reference, already converted to the interface's type.
class VyrFillDictionary {
public:
  VyrFillDictionary(const char* component, const GUID& interface, void* (*maker)());
  ~VyrFillDictionary();
  VyrFillDictionary(const VyrFillDictionary&) = delete;
  VyrFillDictionary& operator=(const VyrFillDictionary&) = delete;

private:
  std::string component_;
  GUID interface_;
};

// A new object of the component seen through the interface, with one reference for the caller. E_NOINTERFACE and null
// for an unknown component or interface.
int VyrCreateClassInstance(const char* component, const GUID& interface, void** out);
