/*
 * Keeps one trace for each entry of a fixed table and decides once, in the constructor, which of
 * them the environment turns on. After that the object only answers by index, and one instance
 * serves the whole process.
 */
#include "VyrDebugSweep.h"

#include <iterator>
#include <sstream>
#include <string>

#include "VyrDevelopmentStage.h"
#include "VyrEnvironment.h"

namespace {

// The order counts: the accessors of the class read traces_ by fixed index, so a new switch
// belongs at the end.
constexpr struct {
  const char *name, *comment;
} kSwitches[] = {
    {"StraSweep", "Trace in the main sweep code"},
    {"StraRelimit", "Trace for the relimiting code"},
    {"StraGraph", "Trace for graph processing"},
    {"StraTspc", "Trace for profile closure"},
    {"StraTspcsw", "Switch for profile closure"},
    {"StraForceOtherRelimit", "Switch the SweepRelimit algorithm to be used"},
    {"StraNaming", "Traces for Naming process"},
};
constexpr int kCount = std::size(kSwitches);
constexpr std::size_t kLongestList = 1024;

}  // namespace

VyrDebugSweep::VyrDebugSweep() {
  for (const auto& it : kSwitches) traces_.emplace_back(it.name, it.comment);
  const char* const text = VyrKroDebugAvailable() ? VyrMathDebug::_stringGetEnv("SweepTrace") : nullptr;
  const std::string list = text ? text : "";
  // A list of more than 1024 characters is ignored as a whole, not cut short.
  if (list.size() > kLongestList) return;
  std::istringstream tokens(list);
  for (std::string token; std::getline(tokens, token, ',');) {
    // Without "=" find gives npos and the whole token is the name. "StraNaming=0" thus still turns
    // StraNaming on, while a blank before a name keeps it from matching.
    const std::string name = token.substr(0, token.find('='));
    for (int i = 0; i < kCount; ++i) {
      if (name == kSwitches[i].name) traces_[i].Activate();
    }
  }
}

const char* VyrDebugSweep::GetName(int i) const {
  return i >= 0 && i < kCount ? kSwitches[i].name : "";
}

const char* VyrDebugSweep::GetComment(int i) const {
  return i >= 0 && i < kCount ? kSwitches[i].comment : "";
}

VyrDebugSweep* GetVyrDebugSweep() {
  static VyrDebugSweep switches;
  return &switches;
}
