/*
 * Answers whether debug switches count, from the environment at each question or, while held, from
 * one stored answer.
 */
#include "VyrDevelopmentStage.h"

#include <cstdlib>
#include <cstring>
#include <optional>

namespace {
constinit std::optional<bool> held;

bool ReadEnvironment() {
  const char* value = std::getenv("VyrDevelopmentStage");
  return value && std::strcmp(value, "TRUE") == 0;
}
}  // namespace

bool VyrDevelopmentStage(int) {
  return held ? *held : ReadEnvironment();
}

bool VyrKroDebugAvailable() {
  return VyrDevelopmentStage();
}

void VyrHoldDevelopmentStage() {
  // Holds are not counted: a second one reads afresh, and one release ends both.
  held = ReadEnvironment();
}
void VyrLetDevelopmentStageGo() {
  held.reset();
}
