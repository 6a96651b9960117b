/*
 * Collects the free border of a shell into wires, all in one new body. The border edges are listed
 * with their direction, indexed by start vertex and sorted by x. Each wire begins at the foremost
 * unused start and is followed from end to start until it closes or no unused edge leaves. The
 * `isUsed` flags tie the two searches together, so that an edge goes into one wire only.
 */
#include "VyrGetBoundingWires.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <vector>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrMathPoint.h"
#include "VyrShell.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// An edge on the border, as it runs with the shell on its left.
struct BorderEdge {
  VyrEdge* edge;
  short sense;
  VyrVertex* start;
  VyrVertex* end;
  VyrMathPoint place;  // of the start
  bool isUsed = false;
};

std::vector<BorderEdge> FindBorder(const VyrShell& shell) {
  std::vector<BorderEdge> border;
  for (VyrCell* const cell : VyrFaceTree::GetFreeBorder(shell)) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(&shell, faces);
    short inShell = 1;
    shell.GetPosition(faces[1], &inShell);
    // The side in the face holds for the face's own orientation, so the sense of the face in the
    // shell is multiplied in: side -1 in a face of sense -1 gives 1, and the edge keeps its
    // direction.
    const short sense = edge->GetSideInFace(static_cast<VyrFace*>(faces[1])) * inShell;
    VyrVertex *start = edge->GetStartVertex(), *end = edge->GetEndVertex();
    if (sense != 1) std::swap(start, end);
    border.push_back({edge, sense, start, end, start->GetMathPoint()});
  }
  return border;
}

// By x, then y, then z, as far as they differ.
bool IsBefore(const VyrMathPoint& a, const VyrMathPoint& b, double tolerance) {
  for (const double difference : {a.GetX() - b.GetX(), a.GetY() - b.GetY(), a.GetZ() - b.GetZ()}) {
    // A difference within the tolerance passes the choice to the next coordinate: at 0.001,
    // (1.0005, 5, 0) comes before (1, 7, 0).
    if (std::abs(difference) > tolerance) return difference < 0;
  }
  return false;
}

// Of the edges from `next` on, which stand in the order of x; those before are used.
BorderEdge* FindFirst(const std::vector<BorderEdge*>& edges, std::size_t& next, double tolerance) {
  while (next < edges.size() && edges[next]->isUsed) ++next;
  if (next == edges.size()) return nullptr;
  BorderEdge* first = edges[next];
  // A start that wins by y or z lies within one tolerance in x of the first unused one, so the
  // search can stop there.
  const double farthest = first->place.GetX() + tolerance;
  for (std::size_t i = next + 1; i < edges.size() && edges[i]->place.GetX() <= farthest; ++i) {
    if (!edges[i]->isUsed && IsBefore(edges[i]->place, first->place, tolerance)) first = edges[i];
  }
  return first;
}

// The edges that leave each vertex, by its tag.
using Leaving = std::unordered_multimap<unsigned, BorderEdge*>;

BorderEdge* FindNext(const Leaving& leaving, const VyrVertex* vertex) {
  const auto [first, last] = leaving.equal_range(vertex->GetTag());
  const auto next = std::find_if(first, last, [](const auto& edge) { return !edge.second->isUsed; });
  return next == last ? nullptr : next->second;
}

}  // namespace

int VyrGetBoundingWires(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell, VyrBody*& result) {
  if (VyrIsMissing({shell, factory, topData, shell ? shell->GetDomain(1) : nullptr})) return 1;
  const auto* const faces = VyrAs<VyrShell>(shell->GetDomain(1));
  std::vector<BorderEdge> border = faces ? FindBorder(*faces) : std::vector<BorderEdge>();
  // No border is no error: the answer is 0 and `result` stays as it was passed in.
  if (border.empty()) return 0;
  // Both containers point into `border`, which must not grow from here on.
  Leaving leaving;
  std::vector<BorderEdge*> edges;
  for (BorderEdge& edge : border) {
    leaving.emplace(edge.start->GetTag(), &edge);
    edges.push_back(&edge);
  }
  std::ranges::stable_sort(edges, {}, [](const BorderEdge* edge) { return edge->place.GetX(); });
  std::size_t next = 0;
  result = factory->CreateBody();
  const double tolerance = factory->GetTolerance().GetLengthTolerance();
  while (BorderEdge* const first = FindFirst(edges, next, tolerance)) {
    VyrWire* const wire = result->CreateWire();
    // The edge is marked before the next one is sought, so it cannot follow itself. A single
    // closed edge ends at its own start and makes a whole wire.
    for (BorderEdge* edge = first; edge; edge = edge->end == first->start ? nullptr : FindNext(leaving, edge->end)) {
      wire->AddCell(edge->edge, edge->sense);
      edge->isUsed = true;
    }
    result->AddDomain(wire, 3);
  }
  return 0;
}
