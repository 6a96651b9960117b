/*
 * Orders vertices by where they lie on the wires of a body and returns their positions, each with
 * its index in the input. Each vertex first gets a wire, an edge and, if it can be had, a value
 * that grows as the wire runs; a stable sort over these then does the rest, so equal places keep
 * the order of the input.
 */
#include "SortVerticesAlongWire.h"

#include <algorithm>
#include <optional>
#include <tuple>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrIsMissing.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

struct Place {
  VyrVertexAlongWire position;
  std::optional<double> along;  // grows as the wire runs
};

Place FindPlace(VyrVertex* vertex, int index, VyrBody* body) {
  VyrListPtrVyrCell cells;
  vertex->GetLyingOnCells(body, cells);
  cells.Append(vertex);
  for (int w = 1; w <= body->GetNbDomains(); ++w) {
    const auto* const wire = VyrAs<VyrWire>(body->GetDomain(w));
    if (!wire) continue;
    const auto* const end = VyrAs<VyrVertex>(cells[1]);
    const int count = wire->GetNbCells();
    // A vertex of the wire is placed on the edge that starts there: of 4 edges, vertex 2 takes
    // edge 3. Vertex 4 has no edge after it and stays on edge 4, at its far end.
    const int position = end ? std::min(wire->GetVertexPosition(end) + 1, count) : wire->GetPosition(cells[1]);
    if (position < 1) continue;
    Place place{{index, w, position}, {}};
    short sense = 1;
    const auto* const edge = static_cast<VyrEdge*>(wire->GetCell(position, &sense));
    const bool isLast = end && wire->GetVertexPosition(end) == count;
    VyrCrvParam at;
    if ((end ? end : vertex)->GetParamOnEdge(edge, at, end ? (isLast ? -1 : 1) * sense : 2))
      place.along = at.GetParam() * sense * edge->GetGeometryOrientation();
    return place;
  }
  return {{index, 0, 0}, {}};
}

}  // namespace

int SortVerticesAlongWire(VyrVertex* const* vertices, int count, VyrBody* body, int direction,
                          std::vector<VyrVertexAlongWire>& sorted) {
  sorted.clear();
  // The list is already empty at this point, so the caller gets no old positions along with the
  // 99.
  if (VyrIsMissing({body})) return 99;
  std::vector<Place> places;
  for (int i = 0; i < count; ++i) places.push_back(FindPlace(vertices[i], i, body));
  const int sense = direction >= 1 ? 1 : -1;
  // A vertex without a place on its edge comes before the others along the wire.
  const auto getKey = [sense](const Place& place) {
    // Wires with higher numbers come first, whatever the direction, and vertices found on no wire
    // (wire 0) come last. The direction turns only the order within a wire: edges 1, 2, 3 become
    // 3, 2, 1.
    return std::tuple(-place.position.wire, sense * place.position.edge, sense * place.along.has_value(),
                      sense * place.along.value_or(0));
  };
  std::stable_sort(places.begin(), places.end(), [&](const Place& a, const Place& b) { return getKey(a) < getKey(b); });
  for (const Place& place : places) sorted.push_back(place.position);
  return 0;
}
