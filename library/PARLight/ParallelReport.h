#pragma once
#include "VyrForward.h"

struct ParallelTask;
struct VyrG1Parallel;
struct VyrParallelRun;

// What the journal tells of a parallel, and of one that is missing.

// The journal of the run takes in what the ribs of a tangent piece have told, and learns what became of its ends.
void UpdateVerticesInReport(VyrParallelRun& run, VyrKroJournalList& ofRibs, const VyrG1Parallel& piece);
// Throws when a tangent piece without a parallel is too far from the border for that. Mappings are those of the piece.
void ManageNoSolution(const ParallelTask& task, VyrBody* guide, VyrLaw* const* mappings, VyrBody* boundary);

// Afterwards the edges of the result come from those of the wire and from the faces on which they lie.
void CompleteJournal(VyrParallelRun& run);
// Once all bodies of the way are removed: the journal leads to none of them and of their cells, whether a step has told
// it or not.
void CloseRemoved(VyrKroJournalList& journal);
// The last step: afterwards the journal leads from the inputs to the result, tells of the ends of its wires, and of
// nothing that was made on the way.
void MakeReport(VyrParallelRun& run);
