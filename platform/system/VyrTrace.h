#pragma once
#include <string>

// Named trace, off by default and cheap to ask. On with a mode other than 0, after Activate, or when debugging is
// available and the environment variable of the trace's name is set.
class VyrTrace {
public:
  // The output is "STDOUT" or "STDERR".
  explicit VyrTrace(const char* name, const char* comment = "", int mode = 0, const char* output = "STDOUT",
                    int = 1024);

  bool IsActive() const;
  void Activate() { isOn_ = true; }
  // One line with the name in front, when active.
  void Print(const char* text, const void* object = nullptr) const;

private:
  std::string name_;
  bool isOn_, isError_;
};
