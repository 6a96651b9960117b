#include "VyrxtEdgeCurveRep.h"

#include <algorithm>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrVertex.h"
#include "VyrxtContext.h"
#include "VyrxtEdgeRep.h"
#include "VyrxtPoecRep.h"
#include "VyrxtVertexRep.h"

namespace {

// The edge of the body between two of its vertices, which may be one and the same.
VyrEdge* FindEdgeBetween(const VyrVertex* a, const VyrVertex* b, const VyrBody* body) {
  VyrListPtrVyrCell edges;
  a->GetBoundedCells(body, edges);
  for (VyrCell* const edge : edges) {
    if (b->IsBounding(edge)) return static_cast<VyrEdge*>(edge);
  }
  return nullptr;
}

// Whether an edge leads along its curve from one of its vertices to the other.
bool RunsUp(const VyrEdge& edge, const VyrVertex* from, const VyrVertex* to) {
  VyrCrvParam start, end;
  return from->GetParamOnEdge(&edge, start) && to->GetParamOnEdge(&edge, end) && start < end;
}

}  // namespace

VyrxtEdgeCurveRep::VyrxtEdgeCurveRep(VyrxtContext* context, VyrEdgeCurve* curve)
    : VyrxtAlgoElt(context, context->GetEdgeCurveReps()), curve_(curve) {
  context->SetRep(curve, this);
}

void VyrxtEdgeCurveRep::CreateEdgeReps() {
  std::vector<VyrxtPoecRep*> stops = poecReps_;
  std::stable_sort(stops.begin(), stops.end(),
                   [](const VyrxtPoecRep* a, const VyrxtPoecRep* b) { return VyrxtPoecRep::CompareParams(a, b) < 0; });
  const auto areOne = [](const VyrxtPoecRep* a, const VyrxtPoecRep* b) { return a->GetParam() == b->GetParam(); };
  // An end that has come round to the other one closes the curve.
  const bool isClosed = closureMode_ >= 2 && std::adjacent_find(stops.begin(), stops.end(), [&](auto* a, auto* b) {
                                               return areOne(a, b) && a->GetInputVertex() != b->GetInputVertex();
                                             }) != stops.end();
  for (std::size_t i = 1; i < stops.size(); ++i) {
    VyrxtPoecRep *const low = stops[i - 1], *const high = stops[i];
    if (closureMode_ >= 1 && areOne(low, high)) continue;
    // An edge between two vertices that stay is there already.
    if (low->GetVertexRep()->GetVertex() && high->GetVertexRep()->GetVertex()) continue;
    const VyrVertex *const from = low->GetInputVertex(), *const to = high->GetInputVertex();
    VyrEdge* const origin = FindEdgeBetween(from, to, GetContext()->GetBody());
    if (!origin && !extrapolOnBothExtremities_) return;
    if (origin && (from == to || isClosed || RunsUp(*origin, from, to))) CutEdge(low, high, origin);
  }
}

void VyrxtEdgeCurveRep::CutEdge(VyrxtPoecRep* low, VyrxtPoecRep* high, VyrEdge* origin) {
  short orientation = 1;
  origin->GetCurve(&orientation);
  short inWire = VyrxtEdgeRep::GetOrientationInBody(origin, GetContext()->GetBody());
  if (GetContext()->GetVersion() < 2) inWire *= std::exchange(orientation, 1);
  new VyrxtEdgeRep(GetContext(), this, orientation == 1 ? low : high, orientation == 1 ? high : low, orientation,
                   origin, inWire);
}
