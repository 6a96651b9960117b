#pragma once
#include <source_location>

#include "VyrErrors.h"
#include "VyrForward.h"
#include "VyrHybSelectionMode.h"

// Parts of a junction, where one guide and its parallel end and the next ones start. Side 0 is the end of the first,
// side 1 the start of the second.

// Of a wire or a lone vertex. A closed wire ends where it starts; null without either.
VyrVertex* GetJunctionVertex(const VyrBody* piece, int side);
// The last edge of the first wire, or the first edge of the second; null without a wire.
VyrEdge* GetJunctionEdge(const VyrBody* wire, int side, short* orientation = nullptr);
// Where that edge ends there: in the gap of a joined edge the guides share their vertex and still end apart.
VyrMathPoint GetJunctionPlace(const VyrBody* wire, int side);
// How far apart the edges end in a vertex, beyond the resolution.
double GetJump(const VyrVertex& vertex);
// A new body of that very vertex.
VyrBody* MakeVertexBody(VyrGeoFactory* factory, VyrVertex* vertex);
// A new body with a vertex at a place.
VyrBody* MakeBodyAt(VyrGeoFactory* factory, const VyrMathPoint& point, VyrTopData* topData);
// What is left of a wire that is cut at a place. The next junction may carry it on: it is not frozen.
VyrBody* CutPiece(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, VyrBody* place, VyrHybSelectionMode kept);
// Throws the error, located on the bodies: they go with it.
[[noreturn]] void ThrowLocated(VyrTopOpInError error, const VyrListPtrVyrBody& shown);
// The same on copies of the bodies.
[[noreturn]] void ThrowLocated(VyrGeoFactory* factory, VyrTopOpInError error, const VyrListPtrVyrBody& bodies);
// Reason of error 46 where corners are round.
inline constexpr const char* kNoArcReason =
    "no arc leads round a corner: the shell ends there, or turns back on itself";
// Error 46, located on both pieces.
[[noreturn]] void ThrowCannotExtrapolate(VyrGeoFactory* factory, VyrBody* const* pieces, const char* reason,
                                         std::source_location place = std::source_location::current());
// The place on a wire at a length from its start.
VyrMathPoint EvalAlongWire(const VyrWire& wire, double length);
