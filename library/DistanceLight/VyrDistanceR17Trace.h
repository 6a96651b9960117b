#pragma once
#include "VyrDistanceComputationData.h"
#include "VyrKroOutput.h"
#include "VyrTimer.h"

// What the search on meshes writes of its steps. It measures from its making on.
class VyrDistanceR17Trace {
public:
  // Swallows everything unless traces are asked for.
  static VyrKroOutput& GetOut() {
    static VyrKroOutput* const silent = new VyrKroOutput(nullptr);
    return VyrDistanceComputationData::IsOutputEnabled(1) ? VyrKroOutput::GetOut() : *silent;
  }
  static void PrintTitle(const char* step) {
    GetOut() << ">>>>>>>>>>> VyrDistanceMinBodyBodyR17Driver::" << step << "() <<<<<<<<<<\n";
  }
  void PrintTimes(const char* step) const {
    GetOut() << "  CPU CPU CPU > " << step << " is iCPU : " << timer_.GetCPUTime() / 1000.0
             << " s \t, Elapsed : " << timer_.GetElapsedTime() / 1000.0 << " s \n";
  }

private:
  VyrTimer timer_;
};
