/*
 * Finds the edge and parameter where a vertex lies on a wire, and the normal of a shell at a
 * vertex. The place on a wire comes from topology alone, so a vertex that is not tied to the wire
 * yields a place without an edge. The normal comes from the face found at the vertex, or, when
 * none is found, from a face next to the nearest edge of the shell.
 */
#include "PlaceOnWire.h"

#include "NormalInShell.h"
#include "ParallelJunction.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrPCurve.h"
#include "VyrScratch.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrSurParam.h"
#include "VyrVertex.h"
#include "VyrWire.h"

VyrMathVector PlaceOnWire::GetTangent() const {
  // Needs an edge and a set parameter; the orientation turns the curve's tangent to the way the
  // wire runs.
  VyrMathVector tangent;
  edge->GetTangent(at, tangent);
  return tangent * orientation;
}

PlaceOnWire FindPlaceOnWire(VyrVertex* vertex, VyrBody* body) {
  const auto* const wire = VyrAs<VyrWire>(body->GetDomain(1));
  if (!wire) return {};
  VyrListPtrVyrCell cells;
  vertex->GetLyingOnCells(body, cells);
  cells.Append(vertex);  // of the wire itself
  for (VyrCell* const cell : cells) {
    PlaceOnWire place;
    auto* const end = VyrAs<VyrVertex>(cell);
    const int index = end ? wire->GetVertexPosition(end) : wire->GetPosition(cell);
    // A vertex of the wire is placed on the edge that ends there: vertex 3 belongs to edge 3.
    // Vertex 0 has no edge before it and takes edge 1.
    place.position = end && index == 0 ? 1 : index;
    place.edge = VyrAs<VyrEdge>(wire->GetCell(place.position, &place.orientation));
    if (!place.edge) continue;
    const VyrVertex* const own = end ? end : vertex;
    // The last argument picks the end of the edge: 1 at vertex 0 and -1 elsewhere, flipped when
    // the edge is reversed. A vertex inside an edge passes 2 instead.
    own->GetParamOnEdge(place.edge, place.at, end ? (index == 0 ? 1 : -1) * place.orientation : 2);
    return place;
  }
  return {};
}

namespace {

// Of a face beside the nearest edge, where it comes nearest.
VyrMathVector EvalNormalBesideGap(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell, VyrVertex* vertex) {
  const VyrScratch<VyrBody> point(factory, MakeVertexBody(factory, vertex));
  const std::unique_ptr<VyrDistanceMinBodyBody> measure(
      VyrCreateDistanceMinTopo(factory, topData, point.Get(), shell, VyrSkillAdvanced));
  if (!measure) return {};
  measure->Run();
  VyrCell *own = nullptr, *nearest = nullptr;
  measure->GetSupportCells(own, nearest);
  auto* const edge = VyrAs<VyrEdge>(nearest);
  VyrListPtrVyrCell faces;
  if (edge) edge->GetBoundedCells(shell, faces);
  // The nearest cell may be something other than an edge; the list then stays empty and a default
  // vector is returned.
  if (!faces.Size()) return {};
  auto* const face = static_cast<VyrFace*>(faces[1]);
  VyrPCurve* const border = edge->GetPCurve(face);
  if (!border) return {};
  // The nearest point is sought on the edge's curve in that face, which yields parameters on the
  // face's surface for the normal.
  VyrDistanceMinPtCrv foot(nullptr, nullptr, vertex->GetMathPoint(), border);
  foot.Run();
  return EvalNormalInShell(shell, face, border->EvalSurParam(foot.GetCurveParam()));
}

}  // namespace

VyrMathVector EvalShellNormal(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell, VyrVertex* vertex) {
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(shell);
  VyrSurParam onSurface;
  VyrCrvParam onEdge;
  VyrEdge* edge = nullptr;
  int found = 0;
  VyrSearchPointOnFaces(factory, topData, &faces, vertex, onSurface, found, onEdge, edge, nullptr);
  // The index counts from 1. Zero or a value past the list means that no face was found at the
  // vertex.
  if (found < 1 || found > faces.Size()) return EvalNormalBesideGap(factory, topData, shell, vertex);
  return EvalNormalInShell(shell, faces[found], onSurface);
}
