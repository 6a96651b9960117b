#pragma once
#include "VyrFace.h"
#include "VyrFaceTree.h"

// The faces of a shell that the parallel of a wire can reach: where many short wires are offset on a large shell, none
// of them needs to look at all of it. The shell must stay as it is.
class NearFaces {
public:
  // The parallels lie no farther than that from their wires.
  NearFaces(VyrBody* support, double reach);
  VyrListPtrVyrFace Find(const VyrTopology* wire) const;
  // One shell in a new body, the caller's. Null when the whole shell does as well, or when the near faces hang together
  // by others only.
  VyrBody* MakeShell(const VyrBody* wire) const;

private:
  VyrBody* support_;
  double reach_;
  VyrListPtrVyrFace faces_;
  std::shared_ptr<const VyrFaceTree> tree_;
};
