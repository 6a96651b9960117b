#include "VyrKronull.h"

#include <atomic>
#include <iostream>

#include "VyrDevelopmentStage.h"

namespace {
std::atomic<long> reports{0};
}

void VyrKronull(std::source_location place) {
  ++reports;
  if (VyrKroDebugAvailable()) {
    std::cerr << "Missing object in " << place.function_name() << " (" << place.file_name() << ":" << place.line()
              << ")\n";
  }
}

long VyrGetNbKronull() { return reports; }
