#pragma once
#include "VyrKroJournalList.h"

struct ParallelTask;
struct VyrG1Parallel;
struct VyrParallelRun;

// What the journal tells of a parallel, and of one that is missing.

// Ends the own journal that a raw parallel was made with: the outer one takes it in, and is that of the run again.
void UpdateVerticesInReport(VyrParallelRun& run, VyrRef<VyrKroJournalList>& outerJournal, const VyrG1Parallel& piece);
// Throws when a tangent piece without a parallel is too far from the border for that. Mappings are those of the piece.
void ManageNoSolution(const ParallelTask& task, VyrBody* guide, VyrLaw* const* mappings, VyrBody* boundary);

// Afterwards the edges of the result come from those of the wire and from the faces on which they lie.
void CompleteJournal(VyrParallelRun& run);
// The last step: afterwards the journal leads from the inputs to the result, tells of the ends of its wires, and of
// nothing that was made on the way.
void MakeReport(VyrParallelRun& run);
