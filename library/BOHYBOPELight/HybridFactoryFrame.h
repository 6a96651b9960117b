#pragma once
#include "VyrForward.h"

// What the makers of hybrid operators have in common.

// Largest dimension among the domains, 0 without any.
int VyrGetHybridDimension(const VyrBody* body);
// That of the first domain, -1 without any.
int VyrGetFirstDimension(const VyrBody* body);
// Shows the bodies to the debug saver under the maker's name. Two that are one and the same are an error; null ones do
// not count.
void VyrCheckHybridInputs(const char* maker, const VyrListPtrVyrBody& bodies);
