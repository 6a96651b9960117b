#pragma once
#include <typeindex>

// Offers a function by name from load to unload; a static object.
class VyrEntryPoint {
public:
  template <class F>
  VyrEntryPoint(const char* library, const char* name, F* function)
      : VyrEntryPoint(library, name, typeid(F), reinterpret_cast<void (*)()>(function)) {}
  ~VyrEntryPoint();
  VyrEntryPoint(const VyrEntryPoint&) = delete;
  VyrEntryPoint& operator=(const VyrEntryPoint&) = delete;

  // Null when nothing of this name and type is registered; a null library means any.
  static void (*Find(const char* library, const char* name, std::type_index type))();

private:
  VyrEntryPoint(const char* library, const char* name, std::type_index type, void (*function)());
};

// A function that was offered by name, null without any report when there is none of this type: a normal answer. No
// file is ever loaded because of a name.
template <class F>
F* VyrGetFunctionAddress(const char* library, const char* name) {
  return reinterpret_cast<F*>(VyrEntryPoint::Find(library, name, typeid(F)));
}
