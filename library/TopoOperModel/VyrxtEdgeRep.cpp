/*
 * Holds an edge of the result, either one that exists already or one still to be built between two
 * points on an edge curve. A planned edge gets its cell only in CreateEdge, which has each end
 * supply its point and vertex, bounds the edge with them and reports it to the journal in place of
 * the edge it was cut from.
 */
#include "VyrxtEdgeRep.h"

#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrVertex.h"
#include "VyrxtContext.h"
#include "VyrxtEdgeCurveRep.h"
#include "VyrxtPoecRep.h"
#include "VyrxtVertexRep.h"

VyrxtEdgeRep::VyrxtEdgeRep(VyrxtContext* context, VyrEdge* edge, VyrxtVertexRep* start, VyrxtVertexRep* end,
                           short inWire)
    : VyrxtAlgoElt(context, context->GetEdgeReps()), edge_(edge), vertexReps_{start, end}, orientationInWire_(inWire) {
  for (VyrxtVertexRep* const vertex : vertexReps_) vertex->AddEdgeRep(this);
}

VyrxtEdgeRep::VyrxtEdgeRep(VyrxtContext* context, VyrxtEdgeCurveRep* curve, VyrxtPoecRep* start, VyrxtPoecRep* end,
                           short orientation, VyrEdge* replaced, short inWire)
    : VyrxtEdgeRep(context, nullptr, start->GetVertexRep(), end->GetVertexRep(), inWire) {
  poecReps_ = {start, end};
  curve_ = curve;
  curveOrientation_ = orientation;
  replacedEdge_ = replaced;
}

void VyrxtEdgeRep::CreateEdge() {
  if (edge_) return;
  edge_ = GetContext()->GetBody()->CreateEdge(curve_->GetEdgeCurve(), curveOrientation_);
  for (const int end : {0, 1}) {
    // RequirePoec also creates the vertex of this end, so it has to run before GetVertex below.
    VyrPointOnEdgeCurve* const point = poecReps_[end]->RequirePoec();
    edge_->AddBoundingCell(vertexReps_[end]->GetVertex(), end == 0 ? 1 : -1, point);
  }
  if (VyrKroJournalList* const journal = GetContext()->GetJournal()) {
    journal->ReportModification({replacedEdge_}, {edge_});
  }
}

short VyrxtEdgeRep::GetOrientationInBody(const VyrEdge* edge, const VyrBody* body) {
  short orientation = 0;
  for (const VyrDomain* const domain : VyrDomainsOf(body)) {
    // Domains of other dimensions are passed over; the first wire that holds the edge decides.
    if (domain->GetDimension() == 1 && domain->GetPosition(edge, &orientation)) return orientation;
  }
  throw VyrTopOpIntError(13, "TopOpIntShell");
}
