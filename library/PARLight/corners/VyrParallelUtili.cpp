/*
 * Finds the point and tangent where a wire passes a vertex position, and hands a closing mark on
 * to the edges of a corner.
 */
#include "VyrParallelUtili.h"

#include <algorithm>

#include "ParallelJunction.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrIsMissing.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrVertex.h"
#include "VyrWire.h"

void ComputePoecAndTangent(VyrWire* wire, int position, int side, VyrPointOnEdgeCurve*& point, VyrMathVector& tangent) {
  point = nullptr;
  if (VyrIsMissing({wire})) return;
  const int count = wire->GetNbCells();
  // Positions count from 0 and edges from 1: side 0 takes the edge before the position, side 1 the
  // one after. On a closed wire of 4 edges, position 0 with side 0 gives edge 4.
  int at = side ? position + 1 : position;
  if (wire->IsClosed()) at = at < 1 ? count : at > count ? 1 : at;
  short sense = 1;
  auto* const edge = VyrAs<VyrEdge>(wire->GetCell(at, &sense));
  if (!edge) return;
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  edge->GetEndPoints(start, end);
  point = (side != 0) == (sense == 1) ? start : end;
  tangent = wire->GetTangentAtEnd(at, side ? 1 : -1);
}

void ReportBouchageCornerExtrap(VyrTopData* topData, VyrBody* corner, VyrBody** pieces) {
  for (const int side : {0, 1}) {
    const VyrEdge* const end = GetJunctionEdge(pieces[side], side);
    // One unmarked piece is enough to leave the corner unmarked.
    if (!end || !end->GetClosingMark()) return;
  }
  const auto* const wire = VyrAs<VyrWire>(corner ? corner->GetDomain(1) : nullptr);
  if (!wire) return;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(wire)) edge->SetClosingMark(topData);
}
