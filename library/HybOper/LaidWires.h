#pragma once
#include "VyrForward.h"

// The wires of a body laid down on the shells of another one, in a new body, the caller's: one for one, in their order
// and sense. Null when one of them lies there already, and when all that lies there reaches from border to border; else
// throws where a wire runs farther beside the shells than the tolerance.
VyrBody* LayWiresDown(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wires, VyrBody* shells, double tolerance);
