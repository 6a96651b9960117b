#pragma once
#include "VyrForward.h"

// Continues a cell beyond one of its borders, on the same geometry at its largest limits: an edge beyond a vertex, a
// face beyond one of its loops (named by one of its edges or vertices). The new cell shares that border, is appended to
// the result, and joins the domain when that holds cells of its dimension. There is none where the geometry ends; an
// outer border of which only a part lies there is refused.
void GetComplementaryCell(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrCell* cell, VyrCell* border,
                          VyrListPtrVyrCell& result, VyrBody* targetBody, VyrDomain* domain);
