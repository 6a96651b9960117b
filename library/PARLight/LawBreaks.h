#pragma once
#include <vector>

#include "VyrCrvParam.h"

struct ParallelTask;

// No parallel is smooth where the distance law breaks: inside an edge the wire is cut there. New wires and mappings are
// the caller's.

// A copy of the given wire that is cut where the law jumps; null where it does not inside an edge. The journal, which
// may be null, leads to its edges.
VyrBody* SplitAtPointDiscontinuities(const ParallelTask& task, VyrKroJournalList* journal);

// A wire with a mapping for each edge, none where the distance is constant.
struct MappedWire {
  VyrBody* cut = nullptr;  // null where it stays as it is
  std::vector<VyrLaw*> mappings = {};
  std::vector<VyrCrvParam> places = {};  // of the cuts, on the curves of the edges
};
// The journal leads to the pieces of the edges.
MappedWire CutOnLawDiscontinuity(const ParallelTask& task, VyrBody* wire, VyrKroJournalList* journal);
