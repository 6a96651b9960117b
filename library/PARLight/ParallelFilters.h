#pragma once
#include "VyrForward.h"

struct ParallelTask;
struct VyrG1Parallel;
struct VyrParallelRun;

// Tells wires of a parallel that must not reach the result: what lies in matter, crosses the wire or itself.

// A new body with those of the wires that lie out of matter.
VyrBody* SelectWiresOutOfMatter(VyrParallelRun& run, VyrBody* wires);
// Takes out wires of a raw parallel, by their positions. False, and nothing changes, when wires cross or none is left.
bool SuppressInvalidDomains(const ParallelTask& task, VyrBody*& wires, const VyrRawCollint& invalid,
                            VyrKroJournalList* journal);
// False also where that cannot be tested.
bool CrossesWorkingWire(const VyrParallelRun& run, VyrDomain* wire);
void ThrowIfLooped(const ParallelTask& task, VyrBody* wires);

// The first or the last parallel of an open wire whose end lies in matter; null for none.
const VyrG1Parallel* CasDeLaMarche(VyrParallelRun& run);
// For a constant distance in space: beyond the middle of some raw edge all is farther from the wire, and what was cut
// may not have vanished.
bool HasParallel(const VyrParallelRun& run);
// A place of what is left is nearer to the working wire in space than the distance. With round corners, on the
// parallel's side, pieces between are missing then, and the others have been joined.
bool ComesNear(VyrParallelRun& run, bool onAnySide);

// Edges at free ends that only fill a gap, with their vertices. They count as others until they get their mark back.
VyrListPtrVyrCell ListEndCellsOfOpenWires(const ParallelTask& task, const VyrBody* wires);
