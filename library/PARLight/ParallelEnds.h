#pragma once
#include "VyrForward.h"
#include "VyrScratch.h"

struct ParallelTask;
struct PlaceInMatter;
struct VyrG1Parallel;
struct VyrParallelRun;
class VyrWireTopOp;

// What the ends of parallels are, and whether they lie where they may (VyrExtremityCode).

// Of the raw parallel of one tangent piece: each is the image of an end of its guide, lies on the border, or meets
// another one. Forbidden: it is free, though the parallel has to go on to that of the next piece.
enum class FreeEnds { Explained, Unexplained, Forbidden };

// Writes the codes of a raw parallel of several wires. The place from which a forbidden end comes is left in the body.
FreeEnds ClassifyWireExtremities(const ParallelTask& task, VyrG1Parallel& parallel, bool isAlone,
                                 VyrWireTopOp* wireOperator, VyrScratch<VyrBody>& origin);
// Throws where free ends make the parallel useless; the error shows it and where they come from. Else all that can be
// images are.
void EnsureExtremityCoherence(const ParallelTask& task, VyrG1Parallel& parallel, bool isAlone, FreeEnds found,
                              VyrScratch<VyrBody>& origins);
// The ends of a parallel at a constant distance in space from an open wire lie there, or on the border.
bool CheckEuclParallelExtremities(const ParallelTask& task, VyrBody* wires, VyrBody* parallel);

// Whether a vertex lies in the band that the offset sweeps.
const PlaceInMatter& ComputeInMatterAtVertex(VyrParallelRun& run, VyrVertex* vertex);

// Arcs about the two ends of an open wire, between its parallels on both sides. Index 0 is the start; a positive entry
// in `skip` leaves that end out. All bodies are the caller's, null where there is none.
void BuildArcsAroundEnds(const ParallelTask& task, VyrBody* wires, VyrLaw** mappings, const int* skip, VyrBody** arcs,
                         VyrBody** vertexBodies);
// Cuts off what runs beyond the ends of the working wire and is nearer to them than the distance. True when there was
// something.
bool CornerOffsetAtExtremities(VyrParallelRun& run, VyrG1Parallel& parallel);

// The ends of an open parallel go on to the border of the shell.
void ExtrapolateUptoShell(const ParallelTask& task, VyrBody*& result, VyrKroJournalList* journal);
