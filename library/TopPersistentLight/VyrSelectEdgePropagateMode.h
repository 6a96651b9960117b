#pragma once

// How a selection of edges grows: along a chain through its vertices, or across faces to the edges of a row.
enum VyrSelectEdgePropagateMode : int { CSE_CHAIN_EDGE = 0, CSE_FILLET_LIKE_EDGE = 1 };
