#pragma once
#include "VyrString.h"

// The file in which old and new minimum distances are compared, for debugging. Open from load to unload when
// DumpOldVsNewDistTraces, its path and the test's name are set; lines are then appended to "<path>/<test>.dump.csv".
// A test name that would lead to another folder opens nothing.
class VyrDistanceComparisonFile {
public:
  static bool IsOpen();
  static void Append(const VyrString& line);
};
