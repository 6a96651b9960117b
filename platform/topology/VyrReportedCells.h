#pragma once
#include <functional>

#include "VyrForward.h"

// Appends the cells that a complete journal of the body must name, each once, in body order: those of the highest
// dimension of each domain, and its free border. One rule for inputs and results.
void VyrGetReportedCells(const VyrBody* body, VyrListPtrVyrCell& cells);
void VyrVisitReportedCells(const VyrBody* body, const std::function<void(VyrCell*)>& visit);
// Asks for one cell whether it is among them.
bool VyrIsReportedCell(const VyrBody* body, const VyrCell* cell);
