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
