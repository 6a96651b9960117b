#pragma once
#include "VyrForward.h"

// What a sewing does, line by line on the output stream, while the debug channel of sewings is on.

constexpr int kSewingDebug = 3;
bool IsSewingTraced();
// With the tag of the object.
void TraceSewing(const char* text, const VyrTopology* object = nullptr);
// All that the journal, which may be null, holds by now.
void TraceJournal(VyrKroJournalList* journal);
// What cuts the faces of the domain.
void TraceCuttings(VyrTopologicalOperator& op, const VyrDomain& domain);
