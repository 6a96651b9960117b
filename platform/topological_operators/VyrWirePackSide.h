#pragma once
#include "VyrForward.h"

class VyrCutOperands;

// Where a chain of edges of a cut wire lies: 0 where a cutting edge runs along it. Otherwise it is judged at the
// cutting vertices at its ends: against a shell -1 where its oriented normal points; against a wire -1 to its left,
// with the oriented normal of a common shell up, or in space the normal of the plane of both tangents, turned so that
// its first coordinate is positive; against bare vertices 1 before the first one and -1 after it. Where the ends
// don't tell it, closed shells still have an inside, and on a closed wire what cuts it elsewhere, too, tells more than
// what cuts it only once. 10 when there is no answer or the ends disagree. Edges count from 1 and may run on round a
// closed wire.
short VyrFindWirePackSide(const VyrWire* wire, int first, int last, const VyrCutOperands& operands);
