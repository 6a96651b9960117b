#pragma once
#include "VyrForward.h"

// The edges that end at a vertex, each once: those within a body or domain, or all.
VyrListPtrVyrEdge VyrEdgesAt(const VyrVertex& vertex, const VyrTopology* within = nullptr);
