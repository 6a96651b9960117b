/*
 * Holds one edge of a line together with the ways in which the line may go on from its end. The
 * constructor gathers them all: first those that TopoGeodesicChangeFace finds over the end cell,
 * then the edge's own end on its face as the last entry. GetEndData copies the list out.
 */
#include "VyrSketchResultCx2.h"

#include "SketchTrace.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrPCurve.h"

VyrSketchResultCx2::VyrSketchResultCx2(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrEdge* edge,
                                       VyrBody* body, VyrShell* shell, VyrFace* face, VyrCell* endCell, int endsInside,
                                       bool enhancement)
    : edge_(edge), endsInside_(endsInside) {
  // Without an end cell or a shell, the list holds the edge's own end alone.
  if (endCell && shell) {
    ends_ =
        TopoGeodesicChangeFace(factory, configuration, body, shell, face, edge, endCell, enhancement, false, nullptr);
  }
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  VyrGeodesicContinuation last;
  last.face = face;
  // An end without a tangent gives no direction to go on in, so no object comes into being.
  if (!edge->GetTangent(end, last.direction)) {
    throw VyrWembraInputError(VyrWembraInputError::InvalidInput, "VyrSketchResultCx2::VyrSketchResultCx2 calcul");
  }
  const VyrPCurve* const pcurve = edge->GetCurve()->GetPCurve(face ? face->GetSurface() : nullptr);
  if (pcurve) last.parameter = pcurve->EvalSurParam(edge->GetCurve()->ConvertParam(end, pcurve));
  ends_.push_back(last);
}

VyrSketchResultCx2::~VyrSketchResultCx2() {
  const SketchTraceScope trace("VyrSketchResultCx2::Destructeur");
}

int VyrSketchResultCx2::GetEndData(std::vector<VyrGeodesicContinuation>& ends, int& endsInside) const {
  ends = ends_;
  endsInside = endsInside_;
  return static_cast<int>(ends_.size());
}
