/*
 * Small separate tools around points, edges, wires and shells: finding the face a point lies on,
 * splitting an edge into a wire, reducing an edge to one p-curve, making bodies of one vertex or
 * one line, and telling which way a shell is oriented. They share no state, and apart from the
 * face search, which uses the helper for nearby faces, they do not call each other. Failure shows
 * in the outputs: a null body, a found position of 0, or an edge left as it was.
 */
#include "VyrTopSmallBodies.h"

#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrLine.h"
#include "VyrMathBox.h"
#include "VyrMatterLocator.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSetOfCrvParams.h"
#include "VyrShell.h"
#include "VyrSkinMaker.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

namespace {
// Positions of the faces in the list, from 1, that may come that near to the point. Long lists are mostly whole shells;
// one that is not frozen would need a new tree after each change.
std::vector<int> FindFacesNear(const VyrListPtrVyrFace& faces, const VyrMathPoint& point, double reach) {
  constexpr int kMany = 64;
  std::vector<int> near;
  // The order of the tests matters: an empty list stops at the first and a list with a null face
  // at the second, so faces[1] is read only when it exists.
  if (faces.Size() < kMany || faces.Locate(nullptr) || !faces[1]->IsFrozen()) {
    for (int i = 1; i <= faces.Size(); ++i) near.push_back(i);
  } else {
    near = VyrFaceTree::Get(faces)->GetTree().Find(VyrMathBox(point, point), reach);
    // The tree counts from 0, the list from 1.
    for (int& position : near) ++position;
  }
  return near;
}
}  // namespace

// Reports the first suitable face behind position after, and the edge too if the point lies on
// one. When none fits, found is 0, edge is null, and param and edgeParameter keep their old
// values.
void VyrNewTopoSearchPointOnFaces(VyrGeoFactory* factory, VyrTopData*, const VyrListPtrVyrFace* faces,
                                  VyrVertex* vertex, VyrSurParam& param, int& found, VyrCrvParam& edgeParameter,
                                  VyrEdge*& edge, double* tolerance, int after) {
  found = 0;
  edge = nullptr;
  if (!faces || !vertex) return;
  // The caller's tolerance goes before the factory's, and the vertex serves when there is neither.
  const double reach =
      tolerance ? *tolerance : (factory ? factory->GetTolerance() : vertex->GetTolerance()).GetResolution();
  const VyrMathPoint point = vertex->GetMathPoint();
  // The place on the surface may lie beside the border, as the point beside the surface.
  for (const int i : FindFacesNear(*faces, point, 2 * reach)) {
    // With a reach of 0.001 the foot may be 0.001 from the point and the border another 0.001 from
    // the foot, hence the search at 0.002.
    VyrFace* const face = (*faces)[i];
    VyrSurParam at;
    if (i <= after || !face || face->GetSurface()->GetParam(point, at) == 0) continue;
    // The surface goes on beyond the face, so this settles only the distance; the place within the
    // border is tested next.
    if (face->GetSurface()->EvalPoint(at).DistanceTo(point) > reach) continue;
    const VyrFacePlace place = VyrLocateInFace(face, at, reach);
    if (place.position > 0) continue;
    found = i;
    param = {at.GetU(), at.GetV(), face->GetSurface()};
    edge = place.edge;
    if (edge) edgeParameter = place.onEdge;
    return;
  }
}

// Makes a new wire of the pieces of one edge, running as the given wire does. Only the first
// domain of the wire is searched; if the edge is not in it, the result stays null.
void VyrTopSplitEdge(VyrGeoFactory* factory, VyrTopData*, VyrBody* wire, VyrEdge* edge, VyrSetOfCrvParams& places,
                     VyrBody*& result) {
  result = nullptr;
  VyrDomain* const domain = wire && edge ? wire->GetDomain(1) : nullptr;
  short sense = 1;
  if (!domain || !domain->GetPosition(edge, &sense)) return VyrKronull();
  short orientation = 1;
  VyrEdgeCurve* const curve = edge->GetCurve(&orientation);
  const VyrCrvLimits limits = edge->GetLimits();
  // Both limits are cuts as well, so n different cuts give n - 1 pieces. Limits 0 and 10 with
  // places 4, 4 and 12 leave 0, 4, 10 and so two pieces.
  std::vector<double> cuts{limits.GetLow().GetParam(), limits.GetHigh().GetParam()};
  for (int i = 0; i < places.GetNumberOfPoints(); ++i) {
    // The places may be given on another curve; comparing and sorting needs them all on the edge
    // curve.
    const VyrCrvParam at = curve->ConvertParam(places.GetPoint(i), curve);
    if (limits.IsContaining(at)) cuts.push_back(at.GetParam());
  }
  std::sort(cuts.begin(), cuts.end());
  // Equal cuts would give a piece without length. Only exactly equal values are dropped.
  cuts.erase(std::unique(cuts.begin(), cuts.end()), cuts.end());
  // Along the wire.
  if (orientation * sense == -1) std::reverse(cuts.begin(), cuts.end());
  result = factory->CreateBody();
  VyrWire* const pieces = result->CreateWire();
  // Neighbouring pieces share a vertex, but the first and last are separate even if the edge was
  // closed.
  VyrVertex* start = result->CreateVertex();
  for (std::size_t i = 1; i < cuts.size(); ++i) {
    VyrVertex* const end = result->CreateVertex();
    const VyrCurvePart part{curve, VyrCrvLimits({cuts[i - 1], curve}, {cuts[i], curve}), orientation};
    // The wire goes from start to end. With sense -1 the piece itself runs the other way, so its
    // vertices are exchanged and the sense restores the direction.
    pieces->AddCell(VyrMakeEdge(result, part, sense == 1 ? start : end, sense == 1 ? end : start), sense);
    start = end;
  }
  result->AddDomain(pieces);
}

// Leaves the edge with just its p-curve on the surface. Nothing happens if there is no such
// p-curve or if it is the only curve already.
void FilterAndReplaceGeometryOnEdge(VyrGeoFactory* factory, VyrSoftwareConfiguration*, VyrEdge* edge,
                                    VyrSurface* surface) {
  VyrEdgeCurve* const curve = edge ? edge->GetCurve() : nullptr;
  VyrPCurve* const kept = curve ? curve->GetPCurve(surface) : nullptr;
  if (!kept || curve->GetNbCurves() == 1) return;
  short orientation = 1;
  edge->GetCurve(&orientation);
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  // Limits and end parameters are converted while the old edge curve is still in place.
  const VyrCrvLimits limits = curve->ConvertLimits(curve->GetLimits(), kept);
  VyrEdgeCurve* const single = factory->CreateEdgeCurve({kept}, &limits);
  if (!single) return;  // the p-curve ends before the edge curve does
  // The p-curve may run against the old edge curve. If the edge did so too, -1 * -1 gives 1 and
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

// Joins two vertices by a line in a new body. The new edge gets vertices of its own; those of the
// inputs only lend their positions.
VyrBody* VyrKroCreateTopLineFromPoints(VyrGeoFactory* factory, VyrTopData*, VyrBody* from, VyrBody* to) {
  VyrListPtrVyrCell ends;
  for (const VyrBody* end : {from, to}) {
    if (end) end->GetAllCells(ends, 0);
  }
  // Both bodies are counted together, so one body with two vertices and a null one will do.
  if (!factory || ends.Size() != 2) return nullptr;
  const VyrMathPoint first = static_cast<VyrVertex*>(ends[1])->GetMathPoint();
  const VyrMathPoint last = static_cast<VyrVertex*>(ends[2])->GetMathPoint();
  // Points that the factory cannot tell apart would give a line without length.
  if (!factory->AreDistinct(first, last)) return nullptr;
  VyrBody* const body = factory->CreateBody();
  VyrEdgeCurve* const curve = factory->CreateEdgeCurve({factory->CreateLine(first, last)});
  VyrEdge* const edge = body->CreateEdge(curve);
  const VyrCrvLimits limits = curve->GetLimits();
  edge->SetVertex(body->CreateVertex(), 1, factory->CreatePointOnEdgeCurve(curve, curve, limits.GetLow()));
  edge->SetVertex(body->CreateVertex(), -1, factory->CreatePointOnEdgeCurve(curve, curve, limits.GetHigh()));
  VyrWire* const wire = body->CreateWire();
  wire->AddCell(edge);
  body->AddDomain(wire);
  return body;
}

// Answers 0 for no shell, 1 for an open one, which has no inside to compare with, and otherwise
// the side found from afar.
short VyrTopOriShellVsVolume(VyrGeoFactory*, VyrShell* shell, VyrSoftwareConfiguration*) {
  if (VyrIsMissing({shell})) return 0;
  if (!shell->IsClosed()) return 1;
  // An answer of 1 thus becomes -1 when the shell's location is -1.
  const int outside = VyrMatterLocator({shell}).LookFromAfar();
  // Round a cavity the matter lies outside.
  return static_cast<short>(shell->GetLocation() == -1 ? -outside : outside);
}
