#include "VyrKroRunScope.h"

#include <vector>

#include "VyrObjectRegistry.h"

namespace {
struct Runs {
  std::vector<int> open;
  int last = 0;
};
Runs& GetRuns() {
  static Runs runs;
  return runs;
}
}  // namespace

VyrKroRunScope::VyrKroRunScope() {
  Runs& runs = GetRuns();
  if (runs.open.empty()) VyrObjectRegistry::BeginOutermostRun();
  runs.open.push_back(++runs.last);
}

VyrKroRunScope::~VyrKroRunScope() {
  Runs& runs = GetRuns();
  if (runs.open.size() == 1) VyrObjectRegistry::EndOutermostRun();
  runs.open.pop_back();
}

int VyrKroRunScope::GetCurrent() {
  const Runs& runs = GetRuns();
  return runs.open.empty() ? 0 : runs.open.back();
}

bool VyrKroRunScope::IsOpen(int run) {
  if (run == 0) return true;
  const Runs& runs = GetRuns();
  return std::binary_search(runs.open.begin(), runs.open.end(), run);
}
