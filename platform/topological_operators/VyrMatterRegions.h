#pragma once
#include <vector>

#include "VyrForward.h"

// One body from several that were cut by each other and share the edges at which they meet. What was matter in any of
// the originals falls into one volume for each region that the faces part. Faces that part no matter come along as
// shells, and so do wires and vertices. The bodies stay as they are; the result uses their very cells. The journal is
// told into which volumes each solid falls.
VyrBody* VyrMakeMatterRegions(const std::vector<VyrBody*>& bodies, const VyrListPtrVyrBody& originals,
                              VyrKroJournalList& journal);
