#pragma once
#include <vector>

#include "VyrForward.h"

struct VyrG1Parallel;
struct VyrParallelRun;

// The gap at a corner of the wire, between the raw parallels of two tangent pieces, and what fills it.
struct CornerGap {
  VyrG1Parallel &from, &to;
  // Their wires that end there, alone in a body each. They may be cut, led on or replaced.
  std::vector<VyrBody*>& pieces;
  // Pieces that both end on the border, or between which another one has no parallel, need not meet.
  bool mayStayOpen;

  // ---- Afterwards
  // Leads on from the first piece, and up to the second one; the caller's, null where nothing is missing.
  VyrBody* fillings[2] = {nullptr, nullptr};
  // The distance changes there: the pieces need not meet.
  bool hasJump = false;
  // The pieces themselves lead to one another, and so far apart they may end all the same; 0 where they may not.
  bool areConnected = false;
  double reach = 0;

  bool IsFilled() const { return fillings[0] || fillings[1]; }
  bool AreApart(const VyrParallelRun& run) const;
};

// Tries one way after the other. Throws when none fits, unless the corner may stay open.
void FillCorner(VyrParallelRun& run, CornerGap& corner);
