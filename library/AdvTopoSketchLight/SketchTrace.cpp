/*
 * Prints the marks of operations with their object to one shared trace, built on first use.
 */
#include "SketchTrace.h"

#include <string>

const VyrTrace& GetSketchTrace() {
  static const VyrTrace trace("ATS_Trace", "", 0, "STDERR");
  return trace;
}

void SketchTraceScope::Print(const char* mark) const {
  const VyrTrace& trace = GetSketchTrace();
  if (trace.IsActive()) trace.Print((std::string(mark) + operation_).c_str(), object_);
}
