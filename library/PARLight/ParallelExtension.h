#pragma once
#include "VyrForward.h"

struct ParallelTask;

// The ends of an open parallel go on to the border of the shell.
void ExtrapolateUptoShell(const ParallelTask& task, VyrBody*& result, VyrKroJournalList* journal);
