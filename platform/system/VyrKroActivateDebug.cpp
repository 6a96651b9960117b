/*
 * Holds one atomic debug mode for the process, which threads may set and read without a lock;
 * check points write only while it is nonzero.
 */
#include "VyrKroActivateDebug.h"

#include <atomic>
#include <iostream>

namespace {
std::atomic<int> debugMode{0};
}

int VyrKroActivateDebug::GetDebugMode() {
  return debugMode;
}
void VyrKroActivateDebug::SetDebugMode(int mode) {
  debugMode = mode;
}

void VyrKroActivateDebug::CheckPoint(const char* name, const char* command) {
  if (!debugMode) return;
  std::cerr << "Check point " << (name ? name : "");
  if (command) std::cerr << " " << command;
  std::cerr << "\n";
}
