/*
 * Appends lines to a debugging file that one static object opens at load and closes at unload.
 * When a switch is unset or the opening fails, its pointer stays null, IsOpen answers false and
 * Append drops the line.
 */
#include "VyrDistanceComparisonFile.h"

#include <cstdio>

#include "VyrErrors.h"
#include "VyrFiles.h"
#include "VyrLoadTimeSwitches.h"

namespace {

class File {
public:
  File() {
    const VyrLoadTimeSwitches& switches = VyrGetLoadTimeSwitches();
    if (!switches.dumpOldVsNewDistTraces || switches.dumpOldVsNewDistTracesPath.empty() || switches.logName.empty()) {
      return;
    }
    try {
      const VyrString path = VyrMakePath(switches.dumpOldVsNewDistTracesPath, switches.logName + ".dump.csv");
      // Mode "a" keeps the lines of earlier runs.
      if (VyrFOpen(path.c_str(), "a", file_) < 0) file_ = nullptr;
    } catch (const VyrError&) {
      file_ = nullptr;  // the test's name is no plain file name
    }
  }
  ~File() {
    if (file_) VyrFClose(file_);
  }
  // A copy would close the same file twice.
  File(const File&) = delete;
  File& operator=(const File&) = delete;

  std::FILE* Get() const { return file_; }

private:
  std::FILE* file_ = nullptr;
};

const File file;

}  // namespace

bool VyrDistanceComparisonFile::IsOpen() {
  return file.Get() != nullptr;
}

void VyrDistanceComparisonFile::Append(const VyrString& line) {
  if (file.Get()) VyrFPuts(line.c_str(), file.Get());
}
