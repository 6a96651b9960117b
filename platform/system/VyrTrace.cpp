/*
 * Writes named lines to one of the two standard streams, asking anew at each print whether the
 * trace is on.
 */
#include "VyrTrace.h"

#include <iostream>

#include "VyrEnvironment.h"

// Any output but "STDERR", null included, means standard output.
VyrTrace::VyrTrace(const char* name, const char*, int mode, const char* output, int)
    : name_(name ? name : ""), isOn_(mode != 0), isError_(output && std::string(output) == "STDERR") {}

bool VyrTrace::IsActive() const {
  return isOn_ || (VyrKroDebugAvailable() && VyrGetEnv(name_.c_str()));
}

void VyrTrace::Print(const char* text, const void* object) const {
  if (!IsActive()) return;
  std::ostream& stream = isError_ ? std::cerr : std::cout;
  stream << name_ << ": " << (text ? text : "");
  if (object) stream << " " << object;
  stream << "\n";
}
