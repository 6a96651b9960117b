#pragma once
#include "VyrForward.h"

struct VyrG1Parallel;
struct VyrParallelRun;
class VyrWireTopOp;

// Takes the twisted edges, which run against the guide, out of a raw parallel: they are bridged, kept where they lie
// out of matter, or cut out. One at the image of an end stays, and the sign of the parallel's start or end tells of it.
void ComputeBodyWithoutTwist(VyrParallelRun& run, VyrG1Parallel& parallel, VyrWireTopOp& wireOperator);

// The start of the first edge or the end of the second one lies out of matter; extremity 1 or 2 asks for one of them
// only.
bool HasExtremityOutOfMatter(VyrParallelRun& run, VyrEdge* const (&edges)[2], const short (&orientations)[2],
                             int extremity);
