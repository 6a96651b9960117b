/*
 * Finds the face on which a vertex lies, reduces an edge to one of its curves, and builds bodies
 * of a single point or a single line. The builders follow one pattern: geometry from the factory,
 * cells from the new body, then a domain that takes the cells and is added to the body. Splitting,
 * canonical geometry and the shell orientation test go to VyrThrowNotImplemented.
 */
#include "VyrTopSmallBodies.h"

#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrLine.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

void VyrNewTopoSearchPointOnFaces(VyrGeoFactory* factory, VyrTopData*, const VyrListPtrVyrFace* faces,
                                  VyrVertex* vertex, VyrSurParam& param, int& found, VyrCrvParam& edgeParameter,
                                  VyrEdge*& edge, double* tolerance) {
  // Both are reset before the null check, so they can be read after any return; the two parameters
  // are written only on a hit.
  found = 0;
  edge = nullptr;
  if (!faces || !vertex) return;
  const double reach = tolerance ? *tolerance : factory->GetResolution();
  const VyrMathPoint point = vertex->GetMathPoint();
  for (VyrFace* const face : *faces) {
    VyrSurParam at;
    if (!face || face->GetSurface()->GetParam(point, at) == 0) continue;
    // A parameter alone does not prove contact, so the point is evaluated back and measured. With
    // a tolerance of 0.01 a point 0.02 off the surface is passed over, one exactly 0.01 off still
    // counts.
    if (face->GetSurface()->EvalPoint(at).DistanceTo(point) > reach) continue;
    const VyrFacePlace place = VyrLocateInFace(face, at, reach);
    // Positive means outside; zero and negative places are accepted, and the first such face ends
    // the search.
    if (place.position > 0) continue;
    found = 1;
    param = {at.GetU(), at.GetV(), face->GetSurface()};
    edge = place.edge;
    if (edge) edgeParameter = place.onEdge;
    return;
  }
}

void VyrTopSplitEdge(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrEdge*, VyrSetOfCrvParams&, VyrBody*&) {
  VyrThrowNotImplemented();
}

void FilterAndReplaceGeometryOnEdge(VyrGeoFactory* factory, VyrSoftwareConfiguration*, VyrEdge* edge,
                                    VyrSurface* surface) {
  VyrEdgeCurve* const curve = edge ? edge->GetCurve() : nullptr;
  VyrPCurve* const kept = curve ? curve->GetPCurve(surface) : nullptr;
  // A null edge or a missing curve on this surface also ends here, with the edge unchanged. A lone
  // curve needs no reduction.
  if (!kept || curve->GetNbCurves() == 1) return;
  short orientation = 1;
  edge->GetCurve(&orientation);
  VyrCrvParam start, end;
  // Read while the edge still has its old curve, because the conversions below start from that
  // curve's parameters.
  edge->GetEndParams(start, end);
  const VyrCrvLimits limits = curve->ConvertLimits(curve->GetLimits(), kept);
  VyrEdgeCurve* const single = factory->CreateEdgeCurve({kept}, &limits);
  // The two senses multiply: an edge at -1 on a kept curve at -1 becomes 1 on the new curve, so
  // the edge keeps its direction.
  edge->SetCurve(single, orientation * curve->GetOrientation(kept),
                 factory->CreatePointOnEdgeCurve(single, kept, curve->ConvertParam(start, kept)),
                 factory->CreatePointOnEdgeCurve(single, kept, curve->ConvertParam(end, kept)));
}

VyrBody* VyrKroCreateTopPointXYZ(VyrGeoFactory* factory, VyrTopData*, double x, double y, double z) {
  if (!factory) return nullptr;
  VyrBody* const body = factory->CreateBody();
  VyrVertexInVolume* const domain = body->CreateVertexDomain();
  domain->AddCell(body->CreateVertex(factory->CreateCartesianPoint(VyrMathPoint(x, y, z))));
  body->AddDomain(domain);
  return body;
}

VyrBody* VyrKroCreateTopLineFromPoints(VyrGeoFactory* factory, VyrTopData*, VyrBody* from, VyrBody* to) {
  VyrListPtrVyrCell ends;
  for (const VyrBody* end : {from, to}) {
    if (end) end->GetAllCells(ends, 0);
  }
  // The count runs over both bodies together and must be exactly two. These checks come before
  // CreateBody, so a refusal leaves no body behind.
  if (!factory || ends.Size() != 2) return nullptr;
  const VyrMathPoint first = static_cast<VyrVertex*>(ends[1])->GetMathPoint();
  const VyrMathPoint last = static_cast<VyrVertex*>(ends[2])->GetMathPoint();
  if (!factory->AreDistinct(first, last)) return nullptr;
  VyrBody* const body = factory->CreateBody();
  VyrEdgeCurve* const curve = factory->CreateEdgeCurve({factory->CreateLine(first, last)});
  VyrEdge* const edge = body->CreateEdge(curve);
  const VyrCrvLimits limits = curve->GetLimits();
  // The edge gets new vertices at the limits of its curve, side 1 at the low end and -1 at the
  // high end; those of the input bodies serve only for their positions.
  edge->SetVertex(body->CreateVertex(), 1, factory->CreatePointOnEdgeCurve(curve, curve, limits.GetLow()));
  edge->SetVertex(body->CreateVertex(), -1, factory->CreatePointOnEdgeCurve(curve, curve, limits.GetHigh()));
  VyrWire* const wire = body->CreateWire();
  wire->AddCell(edge);
  body->AddDomain(wire);
  return body;
}

VyrGeometry* VyrCreateCanonicalGeometry(VyrTopData*, const VyrListPtrVyrCell&, unsigned int) {
  VyrThrowNotImplemented();
}

short VyrTopOriShellVsVolume(VyrGeoFactory*, VyrShell*, VyrSoftwareConfiguration*) {
  VyrThrowNotImplemented();
}
