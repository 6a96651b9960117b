#include "PlaceOnWire.h"

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrSurParam.h"
#include "VyrVertex.h"
#include "VyrWire.h"

VyrMathVector PlaceOnWire::GetTangent() const {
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
    place.position = end && index == 0 ? 1 : index;
    place.edge = VyrAs<VyrEdge>(wire->GetCell(place.position, &place.orientation));
    if (!place.edge) continue;
    const VyrVertex* const own = end ? end : vertex;
    own->GetParamOnEdge(place.edge, place.at, end ? (index == 0 ? 1 : -1) * place.orientation : 2);
    return place;
  }
  return {};
}

VyrMathVector EvalShellNormal(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell, VyrVertex* vertex) {
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(shell);
  VyrSurParam onSurface;
  VyrCrvParam onEdge;
  VyrEdge* edge = nullptr;
  int found = 0;
  VyrSearchPointOnFaces(factory, topData, &faces, vertex, onSurface, found, onEdge, edge, nullptr);
  VyrMathVector normal;
  if (found < 1 || found > faces.Size() || !faces[found]->EvalNormal(onSurface, normal)) return {};
  short orientation = 1;
  shell->GetDomain(1)->GetPosition(faces[found], &orientation);
  return orientation < 0 ? -normal : normal;
}
