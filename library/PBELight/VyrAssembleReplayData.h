#pragma once
#include "VyrExtHybAssemble.h"

// What a replayed join remembers of its record: the version, the kind of join that wrote it, and the counters of the
// run that was recorded.
struct AssembleReplayData {
  short version;
  StitchingType type;
  int nbDiscardedCells = 0;
  int nbDisassembledEdges = 0;
  bool isRead = false;
};
