/*
 * Reads end points and end tangents from a wire, numbering vertices from 0 and edges from 1, so
 * three edges have vertices 0 to 3.
 */
#include "WireExtremities.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrIsMissing.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"
#include "VyrVertex.h"
#include "VyrWire.h"

void GetMathWireExtremity(VyrWire* wire, int which, VyrMathPoint& first, VyrMathPoint& second) {
  first = second = VyrMathPoint();
  if (VyrIsMissing({wire}) || !wire->GetNbCells()) return;
  const auto getPoint = [wire](int i) { return wire->GetVertex(i)->GetMathPoint(); };
  if (which == 1 || which == 3) first = getPoint(0);
  // The last point also goes into first; second is filled only when both ends are asked for.
  if (which == 2) first = getPoint(wire->GetNbCells());
  if (which == 3) second = getPoint(wire->GetNbCells());
}

// On failure edge is null and tangent keeps its old value, so test edge first.
void GetMathWireTangent(VyrBody* wire, int side, VyrMathVector& tangent, VyrEdge*& edge) {
  edge = nullptr;
  VyrDomain* const domain = wire ? wire->GetDomain(1) : nullptr;
  if (VyrIsMissing({domain}) || domain->GetDimension() != 1) return;
  const int position = side == 1 ? 1 : domain->GetNbCells();
  edge = static_cast<VyrEdge*>(domain->GetCell(position));
  tangent = static_cast<VyrWire*>(domain)->GetTangentAtEnd(position, side == 1 ? 1 : -1);
}
