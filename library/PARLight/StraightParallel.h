#pragma once
#include "VyrConnectSolution.h"
#include "VyrRef.h"

class VyrFace;
class VyrWire;

// The parallel of one straight edge on a plane shell, where it stays inside the face beneath the edge: a line, which is
// known without ribs.
struct StraightParallel {
  VyrWire* guide = nullptr;
  VyrFace* face = nullptr;
  VyrRef<VyrConnectSolution> line = nullptr;  // null where ribs have to tell
};
