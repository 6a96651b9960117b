#pragma once
#include "VyrForward.h"

// Wires of one body that lie on shells come to share a vertex wherever they cross, touch or end on each other or on
// themselves, so that they can part the shells together. Where two run along each other, one alone lies on the shells
// from then on.
// The body must not be frozen.
void VyrLetWiresMeet(VyrBody* wires, VyrBody* shells, VyrTopData* data);
