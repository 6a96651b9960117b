#pragma once
#include "VyrForward.h"

// A copy of the body whose shells are parted along the cells of the other body that lie on them. The cutting edges
// bound the pieces; both bodies stay as they are. Barriers and packs of the shells last until VyrForgetParting. Reports
// into the data's journal.
VyrBody* VyrMakePartedCopy(VyrBody* body, VyrBody* cutting, VyrTopData* data);
void VyrForgetParting(VyrBody* parted);
// Tells the journal that edges and vertices in which bodies meet come from the cells of these on which they lie. What
// it knows already stays as told.
void VyrReportMeeting(const VyrListPtrVyrCell& cells, const VyrListPtrVyrBody& bodies, VyrKroJournalList& journal);
