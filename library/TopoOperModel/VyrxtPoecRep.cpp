/*
 * Ties a parameter on an edge curve to a vertex, and puts off making the point and the vertex
 * until an edge asks for them.
 */
#include "VyrxtPoecRep.h"

#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrxtContext.h"
#include "VyrxtEdgeCurveRep.h"
#include "VyrxtVertexRep.h"

VyrxtPoecRep::VyrxtPoecRep(VyrxtContext* context, const VyrCrvParam& param, VyrPointOnEdgeCurve* poec,
                           VyrxtEdgeCurveRep* curve, VyrxtVertexRep* vertex, VyrVertex* inputVertex)
    : VyrxtAlgoElt(context, context->GetPoecReps()),
      param_(param),
      poec_(poec),
      curve_(curve),
      vertexRep_(vertex),
      inputVertex_(inputVertex) {
  if (poec) context->SetRep(poec, this);
  curve->AddPoecRep(this);
}

VyrPointOnEdgeCurve* VyrxtPoecRep::RequirePoec() {
  // Made once and kept, so edges that meet here share the same point.
  if (!poec_) {
    VyrEdgeCurve* const curve = curve_->GetEdgeCurve();
    poec_ = GetContext()->GetFactory()->CreatePointOnEdgeCurve(curve, curve, param_);
  }
  vertexRep_->CreateVertex();
  return poec_;
}

int VyrxtPoecRep::CompareParams(const VyrxtPoecRep* a, const VyrxtPoecRep* b) {
  // The second comparison gives 1 or 0: parameters 2 and 5 yield -1, 5 and 2 yield 1, equal ones
  // 0.
  return a->param_ < b->param_ ? -1 : a->param_ > b->param_;
}
