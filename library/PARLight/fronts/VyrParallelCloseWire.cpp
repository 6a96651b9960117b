/*
 * Builds a new body with a closed loop from an open wire whose ends already meet within the
 * factory's resolution. One new vertex, joint, replaces both ends, so the first and last edges are
 * copied onto it while those between are taken over as they are. It answers 0 on success, 1 for
 * missing, empty or closed input and 2 for ends too far apart; closed stays null unless the answer
 * is 0.
 */
#include "VyrParallelCloseWire.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSubstitution.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"

int VyrParallelCloseWire(VyrGeoFactory* factory, VyrTopData* topData, VyrWire* wire, VyrBody*& closed) {
  closed = nullptr;
  const int count = wire ? wire->GetNbCells() : 0;
  if (VyrIsMissing({factory, wire}) || !count || wire->IsClosed()) return 1;
  const VyrVertex *const start = wire->GetVertex(0), *const end = wire->GetVertex(count);
  if (start->GetMathPoint().DistanceTo(end->GetMathPoint()) >= factory->GetResolution()) return 2;

  VyrUnfinishedBody body(factory);
  VyrVertex* const joint = body.Get()->CreateVertex(factory->CreateMacroPoint());
  VyrWire* const loop = body.Get()->CreateWire();
  // A copy of an edge from one vertex to another, as the wire runs; null keeps an end.
  const auto addCopy = [&](int position, VyrVertex* from, VyrVertex* to, VyrPointOnEdgeCurve* middle) {
    short sense = 1;
    auto* const edge = static_cast<VyrEdge*>(wire->GetCell(position, &sense));
    // Cells count from 1 and vertices from 0, so edge 3 runs from vertex 2 to vertex 3.
    VyrVertex* ends[2] = {from ? from : wire->GetVertex(position - 1), to ? to : wire->GetVertex(position)};
    VyrPointOnEdgeCurve* points[2] = {from == joint ? nullptr : middle, to == joint ? nullptr : middle};
    // Ends were gathered as the wire runs; an edge used against its own sense needs them in its
    // own order, each point staying with its vertex.
    if (sense == -1) std::swap(ends[0], ends[1]), std::swap(points[0], points[1]);
    loop->AddCell(VyrMakeEdgeOnSameCurve(body.Get(), edge, ends[0], points[0], ends[1], points[1]), sense);
  };
  // A single edge would need joint at both ends, so it is halved at a new middle vertex and copied
  // once for each half.
  if (count == 1) {
    auto* const edge = static_cast<VyrEdge*>(wire->GetCell(1));
    VyrCrvParam at;
    at.SetParam(0.5, edge->GetLimits());
    VyrPointOnEdgeCurve* const point = factory->CreatePointOnEdgeCurve(edge->GetCurve(), edge->GetCurve(), at);
    VyrVertex* const middle = body.Get()->CreateVertex(factory->CreateMacroPoint({point}));
    addCopy(1, joint, middle, point);
    addCopy(1, middle, joint, point);
  } else {
    addCopy(1, joint, nullptr, nullptr);
    for (int i = 2; i < count; ++i) {
      short sense = 1;
      VyrCell* const edge = wire->GetCell(i, &sense);
      loop->AddCell(edge, sense);
    }
    addCopy(count, nullptr, joint, nullptr);
  }
  body.Get()->AddDomain(loop, 3);
  body.Get()->Completed(0, "VyrParallelCloseWire()", topData);
  closed = body.Keep();
  return 0;
}
