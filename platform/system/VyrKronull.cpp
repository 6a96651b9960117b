/*
 * Reports doubtful conditions to the error stream if VyrKroDebugAvailable() allows it; VyrKronull
 * counts in either case, and VyrFatalError throws instead.
 */
#include "VyrKronull.h"

#include <atomic>
#include <iostream>
#include <stdexcept>

#include "VyrDevelopmentStage.h"

namespace {
std::atomic<long> reports{0};

void Report(const char* what, const std::source_location& place) {
  if (!VyrKroDebugAvailable()) return;
  std::cerr << what << " in " << place.function_name() << " (" << place.file_name() << ":" << place.line() << ")\n";
}
}  // namespace

void VyrKronull(std::source_location place) {
  ++reports;
  Report("Missing object", place);
}

long VyrGetNbKronull() {
  return reports;
}

void vyrkroerror(std::source_location place) {
  Report("Doubtful value", place);
}

void vyrkroerrordebug(int& told, std::source_location place) {
  if (!told) Report("Doubtful value", place);
  // Set even when nothing was written, so the caller's flag lets through one attempt at most.
  told = 1;
}

void VyrFatalError(const char* text) {
  throw std::logic_error(text ? text : "");
}
