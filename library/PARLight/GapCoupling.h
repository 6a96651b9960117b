#pragma once
#include <array>
#include <memory>

#include "VyrCouplingParallel.h"

// The way of a parallel along an edge of the shell whose curves lie apart: it arrives on one of them, and goes on from
// the other one. Owns nothing of what it is given.
struct GapCoupling {
  // The guide with the place that was reached on it, and the edge's curve on the face there, with the place wanted.
  struct Side {
    VyrEdge* guide;
    VyrPointOnEdgeCurve* onGuide;
    VyrPCurve* edge;
    VyrPointOnEdgeCurve* onEdge;
  };

  VyrEdge& rolling;
  std::array<Side, 2> sides;
  VyrFace& support;  // under the guide
  VyrParallelConnectTool& tool;
  // The parallel begins here: of several places the one beside the guide's point counts.
  bool isStart = false;
  // Where given, it stays between these places of the edge, and ends at one of them when nothing ends it before.
  std::array<VyrPointOnEdgeCurve*, 2> between{};

  // Null when there is no such way.
  std::unique_ptr<VyrCouplingParallel> Run() const;
};
