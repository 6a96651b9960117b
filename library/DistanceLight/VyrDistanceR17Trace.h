#pragma once
#include "VyrKroOutput.h"
#include "VyrTimer.h"

// What the search on meshes writes of its steps. It measures from its making on.
class VyrDistanceR17Trace {
public:
  static void PrintTitle(const char* step) {
    VyrKroOutput::GetOut() << ">>>>>>>>>>> VyrDistanceMinBodyBodyR17Driver::" << step << "() <<<<<<<<<<\n";
  }
  void PrintTimes(const char* step) const {
    VyrKroOutput::GetOut() << "  CPU CPU CPU > " << step << " is iCPU : " << timer_.GetCPUTime() / 1000.0
                           << " s \t, Elapsed : " << timer_.GetElapsedTime() / 1000.0 << " s \n";
  }

private:
  VyrTimer timer_;
};
