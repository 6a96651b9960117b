/*
 * Supplies what is needed where two successive pieces meet: the vertex, edge and point on either
 * side, the bodies to build or cut there, and the errors to throw. Side 0 leads to the last cell
 * and side 1 to the first, and the edge's orientation then tells which of its parameters lies at
 * the junction. The error helpers all end in one function that attaches the bodies and throws;
 * those that take a factory copy the bodies first.
 */
#include "ParallelJunction.h"

#include <memory>

#include "PrimitiveFactories.h"
#include "SplitFactories.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCloneManager.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrHybSplit.h"
#include "VyrKroDiagnosis.h"
#include "VyrMassProperties1D.h"
#include "VyrMathBox.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

VyrVertex* GetJunctionVertex(const VyrBody* piece, int side) {
  VyrDomain* const domain = piece ? piece->GetDomain(1) : nullptr;
  // In a wire of 3 edges, side 0 gives vertex 3 and side 1 gives vertex 0.
  if (const auto* const wire = VyrAs<VyrWire>(domain)) return wire->GetVertex(side ? 0 : wire->GetNbCells());
  return domain ? VyrAs<VyrVertex>(domain->GetCell(1)) : nullptr;
}

VyrEdge* GetJunctionEdge(const VyrBody* wire, int side, short* orientation) {
  VyrDomain* const domain = wire ? wire->GetDomain(1) : nullptr;
  return domain ? VyrAs<VyrEdge>(domain->GetCell(side ? 1 : domain->GetNbCells(), orientation)) : nullptr;
}

VyrMathPoint GetJunctionPlace(const VyrBody* wire, int side) {
  short sense = 1;
  const VyrEdge* const edge = GetJunctionEdge(wire, side, &sense);
  // A piece without an edge must hold a vertex here.
  if (!edge) return GetJunctionVertex(wire, side)->GetMathPoint();
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  // For side 1 an edge with sense 1 gives its start and a reversed one its end; for side 0 it is
  // the other way round.
  return edge->GetCurve()->EvalPoint((side == 1) == (sense == 1) ? start : end);
}

double GetJump(const VyrVertex& vertex) {
  VyrMathBox places;
  vertex.GetPoint()->GetBoundingBox(places);
  VyrMathPoint low, high;
  places.GetExtremities(low, high);
  // The diagonal of the box around the vertex's points: corners (0, 0, 0) and (3, 4, 0) give a
  // jump of 5. A value up to the resolution counts as none.
  const double jump = low.DistanceTo(high);
  return jump > vertex.GetTolerance().GetResolution() ? jump : 0;
}

VyrBody* MakeVertexBody(VyrGeoFactory* factory, VyrVertex* vertex) {
  VyrBody* const body = factory->CreateBody();
  VyrVertexInVolume* const domain = body->CreateVertexDomain();
  domain->AddCell(vertex);
  body->AddDomain(domain, 3);
  return body;
}

VyrBody* MakeBodyAt(VyrGeoFactory* factory, const VyrMathPoint& point, VyrTopData* topData) {
  return VyrCreateVertex(factory, topData, factory->CreateCartesianPoint(point));
}

VyrBody* CutPiece(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, VyrBody* place,
                  VyrHybSelectionMode kept) {
  const std::unique_ptr<VyrHybSplit> split(VyrCreateTopSplitWire(factory, topData, wire, place, kept));
  // Null also when no split operator could be created, so callers must test the result.
  if (!split) return nullptr;
  split->SetFreezeMode(VyrBodyFreezeOff);
  split->Run();
  return split->GetResult();
}

void ThrowLocated(VyrTopOpInError error, const VyrListPtrVyrBody& shown) {
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(error.GetMsgId()));
  diagnosis->SetLocation(shown);
  error.AppendDiagnosis(diagnosis.get());
  throw error;
}

void ThrowLocated(VyrGeoFactory* factory, VyrTopOpInError error, const VyrListPtrVyrBody& bodies) {
  VyrCloneManager copier(factory);
  for (VyrBody* const body : bodies) copier.Add(body);
  copier.Run();
  VyrListPtrVyrBody shown;
  // A body that is listed twice is shown once. The copies are not removed here, because the error
  // refers to them.
  for (VyrBody* const body : bodies) shown.AppendIfAbsent(static_cast<VyrBody*>(copier.ReadImage(body)));
  ThrowLocated(std::move(error), shown);
}

void ThrowCannotExtrapolate(VyrGeoFactory* factory, VyrBody* const* pieces, const char* reason,
                            std::source_location place) {
  VyrListPtrVyrBody shown;
  for (const int side : {0, 1}) {
    // Either piece may be null; the error then shows the other alone.
    if (pieces[side]) shown.Append(pieces[side]);
  }
  VyrTopOpInError error(46, "TopOpInParallelExtrapolation", "VyrQuillon", place);
  error.SetNLSParameters(1, reason);
  ThrowLocated(factory, error, shown);
}

// Uses up whole edges until the rest fits into one. With edges of 3 and 4, a length of 5 leaves 2
// on the second; a length of 3 stays at the end of the first. A wire without cells gives a default
// point.
VyrMathPoint EvalAlongWire(const VyrWire& wire, double length) {
  const int count = wire.GetNbCells();
  for (int i = 1; i <= count; ++i) {
    short sense = 1;
    const auto* const edge = static_cast<const VyrEdge*>(wire.GetCell(i, &sense));
    const double own = edge->GetLength();
    if (length > own && i < count) {
      length -= own;
      continue;
    }
    VyrEdgeCurve* const curve = edge->GetCurve();
    VyrCrvParam start, end;
    edge->GetEndParams(start, end);
    const std::unique_ptr<VyrMassProperties1D> measure(VyrDynCreateMassProperties1D(curve));
    // The length is cut to that of the edge, so one beyond the wire's end gives the end. The sign
    // leads into the edge: a reversed edge with parameters 0 to 10 is measured from 10 with a
    // negative length.
    const double signedLength = std::min(length, own) * sense * (end.GetParam() < start.GetParam() ? -1 : 1);
    return curve->EvalPoint(measure->GetParamAtLength(sense == 1 ? start : end, signedLength));
  }
  return {};
}
