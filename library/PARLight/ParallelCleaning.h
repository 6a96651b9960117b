#pragma once
#include "VyrForward.h"

struct ParallelTask;

// Simplifies parallels as the distance tool asks. Each wire is parted where it crosses itself, simplified, and put
// together again.

// True when a cleaned body has replaced the wires; theirs with a twisted end, by negative positions, stay as they are.
// Protected cells, which may be null, become their images.
bool CleanOutputWire(const ParallelTask& task, VyrBody*& wires, VyrKroJournalList* journal, int startWire, int endWire,
                     VyrListPtrVyrCell* protectedCells, bool in3D);

// The parts of a body's only wire, none of which crosses itself, as a new body; null when the wire does not.
VyrBody* SplitAtSelfIntersections(const ParallelTask& task, VyrBody* wire);

// Cells become what the journal tells of them in the body; all stay when one has no image.
void UpdateCellsThroughJournal(VyrBody* body, VyrKroJournalList* journal, VyrListPtrVyrCell& cells);

// Edges at free ends that only fill a gap, with their vertices: the cleaning leaves them as they are. They count as
// others until they get their mark back.
VyrListPtrVyrCell ListEndCellsOfOpenWires(const ParallelTask& task, const VyrBody* wires);
