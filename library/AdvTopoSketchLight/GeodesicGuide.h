#pragma once
#include "VyrForward.h"

// What a connect tool tells of the portion of a parallel that is being computed.
struct GeodesicGuide {
  // Throws with the asking operation's name when something is missing.
  GeodesicGuide(const VyrParallelConnectTool& connectTool, const char* operation);

  VyrBody* body = nullptr;
  VyrShell* shell = nullptr;
  VyrWire* wire = nullptr;
  VyrEdge* edge = nullptr;
  VyrFace* target = nullptr;   // on which the parallel is searched
  VyrFace* support = nullptr;  // that carries the edge; may be null
  short orientation = 1;       // of the edge in the wire
};
