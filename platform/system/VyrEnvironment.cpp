/*
 * Reads environment variables as text or numbers and turns some of them into debug switches. The
 * numeric readers share one strict parser, which falls back to the caller's default. The trace
 * getters ask VyrKroDebugAvailable first and then hand out a static object or null.
 */
#include "VyrEnvironment.h"

#include <charconv>
#include <cstdlib>
#include <cstring>
#include <iostream>
#include <sstream>

#include "VyrKroActivateDebug.h"
#include "VyrTrace.h"

const char* VyrGetEnv(const char* name) {
  return name ? std::getenv(name) : nullptr;
}

namespace {
// The whole text must be a number, but for blanks around it.
template <class Number>
Number NumberIn(const char* text, Number unset) {
  if (!text) return unset;
  // from_chars accepts neither a blank nor a plus in front, so both are skipped here: " +7 " gives
  // 7.
  const char* end = text + std::strlen(text);
  while (text != end && (*text == ' ' || *text == '+')) ++text;
  while (text != end && end[-1] == ' ') --end;
  Number number = unset;
  const auto [rest, error] = std::from_chars(text, end, number);
  // Text left over, as in "7a", or a number too large for the type gives `unset`, never a part of
  // the number.
  return error == std::errc() && rest == end ? number : unset;
}

bool ListHolds(const char* list, int number) {
  // Compares whole fields as numbers: "1,9,10" holds 10 but not 0.
  std::istringstream fields(list);
  for (std::string field; std::getline(fields, field, ',');) {
    if (NumberIn(field.c_str(), -1) == number) return true;
  }
  return false;
}
}  // namespace

int VyrMathDebug::_integerGetEnv(const char* name, int unset) {
  return NumberIn(VyrGetEnv(name), unset);
}
double VyrMathDebug::_realGetEnv(const char* name, double unset) {
  return NumberIn(VyrGetEnv(name), unset);
}
const char* VyrMathDebug::_stringGetEnv(const char* name) {
  return VyrGetEnv(name);
}

int VyrDebugUtilitiesForFastUpdate::Is_Kro_Topo_FastRun_Traces() {
  return VyrKroDebugAvailable() ? VyrMathDebug::_integerGetEnv("Is_Kro_Topo_FastRun_Traces") : 0;
}

VyrKroActivateDebug* GetTopRibDebug(int channel) {
  if (!VyrKroDebugAvailable()) return nullptr;
  static VyrKroActivateDebug debug("TopRib");
  const char* channels = VyrGetEnv("TopRibDebug");
  return channels && ListHolds(channels, channel) ? &debug : nullptr;
}

VyrTrace* GetQMOTraceOuput(int level, int) {
  if (!VyrKroDebugAvailable()) return nullptr;
  static VyrTrace trace("QMOTrace", "", 1);
  // Unset reads as -1, which keeps levels from 0 up silent. With QMOTrace at 2, levels 0 to 2 get
  // the trace.
  return VyrMathDebug::_integerGetEnv("QMOTrace", -1) >= level ? &trace : nullptr;
}

void QMOTraceLevelN(int level, int operatorName, const char* text, const double* value, bool newLine) {
  if (!GetQMOTraceOuput(level, operatorName)) return;
  std::cout << (text ? text : "");
  if (value) std::cout << *value;
  if (newLine) std::cout << "\n";
}

int GetMultiProcEnv() {
  // Not tied to VyrKroDebugAvailable, so the variable counts in normal use too.
  return VyrMathDebug::_integerGetEnv("MultiProcEnv");
}
