#pragma once
#include "VyrForward.h"
#include "VyrScratch.h"

struct VyrG1Parallel;
struct VyrParallelRun;
class VyrWireTopOp;

// Which wires of a raw parallel hold the images of its guide's start and end: writes their positions. True when all
// free ends are explained; else the body gets the places on the guide from which the others come.

// The codes tell the ends that were found by their place alone (VyrExtremityOnBorder), and the list gets the wires of
// ends that nothing explains, where each wire has two.
bool NewSearchEquivExt(VyrParallelRun& run, VyrG1Parallel& parallel, VyrBody* support, VyrWireTopOp& wireOperator,
                       VyrScratch<VyrBody>& origins, VyrRawCollint& invalidWires);
// For older models.
bool SearchEquivExt(VyrParallelRun& run, VyrG1Parallel& parallel, VyrBody* support, VyrWireTopOp& wireOperator,
                    VyrScratch<VyrBody>& origins);
