/*
 * Keeps one stack of run numbers for the program. The first scope to open begins the outermost run
 * and the last to close ends it, while scopes between them just push and pop their number. A plain
 * copy of the top number answers GetCurrent without touching the stack.
 */
#include "VyrKroRunScope.h"

#include <vector>

#include "VyrDevelopmentStage.h"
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
constinit int current = 0;  // asked for each object that is made
}  // namespace

VyrKroRunScope::VyrKroRunScope() {
  Runs& runs = GetRuns();
  if (runs.open.empty()) {
    VyrObjectRegistry::BeginOutermostRun();
    VyrHoldDevelopmentStage();
  }
  runs.open.push_back(++runs.last);
  current = runs.last;
}

VyrKroRunScope::~VyrKroRunScope() {
  Runs& runs = GetRuns();
  // The outermost run ends before its number is popped, so it still counts as open during that
  // work.
  if (runs.open.size() == 1) {
    VyrObjectRegistry::EndOutermostRun();
    VyrLetDevelopmentStageGo();
  }
  runs.open.pop_back();
  current = runs.open.empty() ? 0 : runs.open.back();
}

int VyrKroRunScope::GetCurrent() {
  return current;
}

bool VyrKroRunScope::IsOpen(int run) {
  if (run == 0) return true;
  const Runs& runs = GetRuns();
  // Numbers are pushed in rising order and popped from the back, so the list stays sorted as the
  // search needs.
  return std::binary_search(runs.open.begin(), runs.open.end(), run);
}
