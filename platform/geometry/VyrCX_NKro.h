#pragma once
#include <string>

#include "VyrForward.h"

// Debug saver: writes objects to a file in words, without freezing or changing them.
class VyrCX_NKro {
public:
  static constexpr const char kFileExtension[] = ".kro";

  // Null unless debugging is on and asks for that name, which is the normal case. The object stays the saver's own.
  static VyrCX_NKro* GetDebug(const char* name, const char* second = "", int unused = 0);

  // The objects and all that they rest on, at the end of a file.
  static void Write(const VyrListPtrVyrGeometry& objects, const char* path, const char* title = "");
  // Nulls are passed over. File names are made from fixed names only.
  void Save(const VyrListPtrVyrGeometry& objects, const char* name = "", void* unused1 = nullptr, int unused2 = 1);
  void SaveObjects(const VyrListPtrVyrGeometry& objects, const char* name = "") { Save(objects, name); }

private:
  explicit VyrCX_NKro(const std::string& name) : name_(name) {}
  std::string name_;
};
