#pragma once
#include <string>

// Place where a debugger may stop. Never changes a result.
class VyrKroActivateDebug {
public:
  explicit VyrKroActivateDebug(const char* name) : name_(name ? name : "") {}
  const char* GetName() const { return name_.c_str(); }

  // Writes the name to the error stream when the debug mode is on, else returns at once.
  static void CheckPoint(const char* name, const char* command = nullptr);
  static void BreakPoint(const char* name, const char* command = nullptr) { CheckPoint(name, command); }
  // For the whole process, 0 at the start.
  static int GetDebugMode();
  static void SetDebugMode(int mode);

private:
  std::string name_;
};
