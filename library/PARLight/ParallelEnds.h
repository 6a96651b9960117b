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

// Those of the lines, by their positions, that start and end at the images of the open working wire's ends; -1 for
// several. What is 0 may change.
void FindImagesOfEnds(VyrParallelRun& run, const VyrBody* lines, int (&wires)[2]);
