#pragma once
#include "VyrForward.h"

// The wires of a body in a new one, in the same order, so that their projections run on without breaks: edges of joined
// bodies have several curves with a gap between them, and get one. Only wires that lie apart from the support and end
// where no other one does are changed, and the journal tells of these alone. Null when there is none; else the caller
// removes the body.
VyrBody* VyrMakeContinuousWires(VyrBody* wires, VyrBody* support, VyrSoftwareConfiguration* configuration,
                                VyrKroJournalList& journal);
