/*
 * Answers questions about how wires and edges meet at vertices, and cuts a wire at one. The search
 * for a vertex to merge only names a pair: merging, and then cutting both wires, is left to the
 * caller. Cutting adds new wires to the body but leaves the old wire and the caller's list of
 * wires as they were. Chaining yields two parallel lists, edges and group numbers, which the
 * neighbour lookup needs unchanged. Positions count from 1, and 0 means not found.
 */
#include "WireUtilities.h"

#include <memory>
#include <unordered_map>

#include "AsWire.h"
#include "EvalAndDebug.h"
#include "TopoErrors.h"
#include "TopoUtilitiesForLight.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrMathBox.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

constexpr int kWireDebug = 12;

void StopForDebug(const char* name) {
  if (GetTopRibDebug(kWireDebug)) VyrKroActivateDebug::CheckPoint(name);
}

// The edges of one wire at one vertex, seen along the wire. At the end of an open wire only one is
// set, and the reference is null when neither is.
struct EdgesAt {
  VyrEdge* leaving = nullptr;
  VyrEdge* arriving = nullptr;

  VyrEdge* GetReference() const { return leaving ? leaving : arriving; }
};

// Compares a vertex with those of other wires. Recent levels take the vertex's own place and refuse doubled edges.
class VertexMatch {
public:
  VertexMatch(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrGeoFactory* factory, double tolerance)
      : configuration_(configuration),
        body_(body),
        factory_(factory),
        tolerance_(tolerance),
        isRecent_(VyrIsAtLevel(configuration, VyrKroVersionLevel_IncludeEndNuplet_ConfusionSurfaces)) {}

  EdgesAt GetEdges(VyrWire* wire, VyrVertex* vertex) const {
    EdgesAt at;
    GetEdgeFromWire(configuration_, body_, wire, vertex, at.leaving, at.arriving, factory_);
    return at;
  }

  // Older levels evaluate the vertex on the reference edge, so the place depends on which edge was
  // chosen. Recent levels ignore the edge and fail only when the vertex has no point.
  bool GetPlace(VyrVertex* vertex, VyrEdge* reference, VyrMathPoint& place) const {
    if (!isRecent_) {
      return EvalOnCell(configuration_, vertex, reference, reference, kEvalPoint, &place, nullptr, 1);
    }
    if (!vertex->GetPoint()) return false;
    place = vertex->GetMathPoint();
    return true;
  }

  bool AreToMerge(const EdgesAt& own, const VyrMathPoint& place, const EdgesAt& at, VyrVertex* candidate) const {
    VyrMathPoint there;
    if (!GetPlace(candidate, at.GetReference(), there) || place.DistanceTo(there) >= tolerance_) return false;
    // One confused pair still allows the merge. Two mean that the wires run over each other on
    // both sides of the vertex, and a merge there would join doubled edges.
    return !isRecent_ || CountConfused(own, at) < 2;
  }
  bool IsRecent() const { return isRecent_; }

private:
  int CountConfused(const EdgesAt& a, const EdgesAt& b) const {
    int count = 0;
    // The other wire may pass the vertex the opposite way, so leaving edges are compared with
    // arriving ones too. A null edge counts as not confused.
    for (VyrEdge* first : {a.leaving, a.arriving}) {
      for (VyrEdge* second : {b.leaving, b.arriving}) {
        count += AreReflectLineEdgesConfused(configuration_, first, second, tolerance_);
      }
    }
    return count;
  }

  VyrSoftwareConfiguration* configuration_;
  VyrBody* body_;
  VyrGeoFactory* factory_;
  double tolerance_;
  bool isRecent_;
};

// Takes out of `left` and returns the first edge that shares only this vertex with the end of the chain.
VyrEdge* TakeNext(VyrListPtrVyrEdge& left, VyrEdge* last, VyrVertex*& end) {
  for (VyrEdge* edge : left) {
    VyrVertex* other = nullptr;
    // Two edges can share both of their vertices, as the halves of a closed contour do, so either
    // shared vertex may be the chain's end.
    if (GetSharedVertex(last, edge, 0, &other) != end && other != end) continue;
    end = GetOtherVertex(edge, end);
    // This changes the list that the loop walks over, so the function has to return right after
    // it.
    left.Remove(edge);
    return edge;
  }
  return nullptr;
}

}  // namespace

void GetEdgeFromWire(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrWire* wire, VyrVertex* vertex,
                     VyrEdge*& leaving, VyrEdge*& arriving, VyrGeoFactory*) {
  // The results are not reset here or below. The caller must pass null pointers, since a slot that
  // is already filled counts as taken.
  if (VyrIsMissing({body, wire, vertex})) return;
  VyrListPtrVyrEdge edges;
  GetBorderEdgesOnVertex(configuration, vertex, body, edges, 0);
  for (VyrEdge* edge : edges) {
    short orientation = 1;
    if (!wire->GetPosition(edge, &orientation)) continue;
    // The side is relative to the edge and the orientation relative to the wire; their product is
    // the direction along the wire. Side 1 on an edge that the wire uses with orientation -1 gives
    // -1, so that edge arrives.
    const int way = vertex->GetSide(edge) * orientation;
    VyrEdge** place = way == 1 ? &leaving : way == -1 ? &arriving : nullptr;
    if (place && !*place) {
      *place = edge;
      continue;
    }
    // A second edge for the same slot, or one with neither direction, makes the answer ambiguous.
    // Older levels then give up both edges, later ones keep what was found so far.
    StopForDebug("GetEdgeFromWire");
    if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_Silhouette_ReflectLineRobustness_MW)) {
      leaving = arriving = nullptr;
    }
    return;
  }
}

unsigned char ShouldMergeVertexInWire(VyrSoftwareConfiguration* configuration, VyrBody* body,
                                      VyrListPtrVyrDomain& wires, VyrWire* wire, VyrVertex* vertex, double tolerance,
                                      VyrWire*& otherWire, VyrVertex*& otherVertex, VyrGeoFactory* factory) {
  otherWire = nullptr;
  otherVertex = nullptr;
  if (VyrIsMissing({wire, vertex})) return 0;
  // The wire must be in the list: the search below skips it by identity and takes the others as
  // candidates.
  if (!wires.Locate(wire)) throw BadInput();
  const VertexMatch match(configuration, body, factory, tolerance);
  const EdgesAt own = match.GetEdges(wire, vertex);
  if (VyrIsMissing({own.GetReference()})) return 0;
  VyrMathPoint place;
  if (!match.GetPlace(vertex, own.GetReference(), place)) {
    if (!match.IsRecent()) throw BadInput();
    VyrKronull();
    return 0;
  }
  VyrMathBox box;
  wire->GetBoundingBox(box);
  for (VyrDomain* domain : wires) {
    VyrWire* other = AsWire(domain);
    VyrMathBox otherBox;
    other->GetBoundingBox(otherBox);
    if (other == wire || !box.IsIntersecting(otherBox, tolerance)) continue;
    VyrListPtrVyrCell vertices;
    other->GetAllCells(vertices, 0);
    // A vertex that another wire already holds is joined there, so the search ends without a
    // result.
    if (vertices.Locate(vertex)) {
      otherWire = nullptr;
      otherVertex = nullptr;
      return 0;
    }
    for (VyrCell* cell : vertices) {
      auto* candidate = static_cast<VyrVertex*>(cell);
      const EdgesAt at = match.GetEdges(other, candidate);
      // A candidate without edges in its own wire cannot be placed. Recent levels pass over it,
      // older ones abandon the whole search.
      if (!at.GetReference()) {
        if (match.IsRecent()) continue;
        VyrKronull();
        otherWire = nullptr;
        otherVertex = nullptr;
        return 0;
      }
      if (!match.AreToMerge(own, place, at, candidate)) continue;
      // The loop goes on after a match, so the last matching vertex of this wire is the one
      // returned. Between wires, the first in the list with a match wins.
      otherWire = other;
      otherVertex = candidate;
    }
    if (otherWire) return 1;
  }
  return 0;
}

unsigned char SplitWireWithVertex(VyrBody* body, VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                  VyrWire* wire, VyrVertex* vertex, VyrListPtrVyrDomain& pieces) {
  if (VyrIsMissing({body, factory, configuration, wire, vertex})) return 0;
  if (!vertex->IsIn(wire)) return 0;
  // The edges are sorted into pieces first: nothing is made for a wire that is not cut.
  std::vector<std::vector<int>> groups;
  bool isCut = false;
  const int count = wire->GetNbCells();
  for (int i = 1; i <= count; ++i) {
    short orientation = 1;
    const auto* edge = static_cast<VyrEdge*>(wire->GetCell(i, &orientation));
    if (!edge) continue;
    // Begin and end follow the wire, not the edge, so a reversed edge swaps its vertices.
    const VyrVertex* begin = orientation == 1 ? edge->GetStartVertex() : edge->GetEndVertex();
    const VyrVertex* end = orientation == 1 ? edge->GetEndVertex() : edge->GetStartVertex();
    // Each edge that begins at the vertex opens a new piece. With four edges and the vertex
    // between the second and third, the groups are {1, 2} and {3, 4} and the result is 2.
    if (begin == vertex) {
      if (groups.empty()) return 0;  // the wire starts here
      isCut = true;
      groups.emplace_back();
    }
    if (groups.empty()) groups.emplace_back();
    const bool endsHere = end == vertex && i == count;
    // A wire that merely ends at the vertex is not cut. If it also passed the vertex earlier,
    // newer levels keep that cut, while older ones refuse to split at all.
    if (endsHere && !(isCut && VyrIsAtLevel(configuration, VyrKroVersionLevel_ReflectLine_Junction))) {
      return 0;
    }
    groups.back().push_back(i);
  }
  // The vertex is in the wire, yet no edge begins there and the wire does not end there: the
  // topology contradicts itself.
  if (!isCut) throw BadInput();
  for (const std::vector<int>& group : groups) {
    VyrWire* piece = body->CreateWire();
    for (const int i : group) {
      short orientation = 1;
      VyrCell* edge = wire->GetCell(i, &orientation);
      // The pieces use the same edges as the old wire, with the same order and orientation.
      piece->AddCell(edge, orientation);
    }
    body->AddDomain(piece, 3);
    pieces.Append(piece);
    StopForDebug("SplitWireWithVertex");
  }
  return static_cast<unsigned char>(groups.size());
}

void GetAllVerticesFromWires(VyrListPtrVyrDomain& wires, VyrListPtrVyrVertex& vertices, VyrListPtrVyrWire& owners,
                             VyrListPtrVyrVertex& shared) {
  std::unordered_map<const VyrVertex*, const VyrWire*> known;
  // Vertices listed on entry keep their owners. One without an owner gets null, so any wire that
  // holds it reports it as shared.
  for (int i = 1; i <= vertices.Size(); ++i) known.emplace(vertices[i], i <= owners.Size() ? owners[i] : nullptr);
  for (VyrDomain* domain : wires) {
    if (!domain) {
      VyrKronull();
      continue;
    }
    VyrWire* wire = AsWire(domain);
    VyrListPtrVyrCell own;
    wire->GetAllCells(own, 0);
    for (VyrCell* cell : own) {
      auto* vertex = static_cast<VyrVertex*>(cell);
      // An existing entry is not overwritten, so the first wire to hold a vertex stays its owner.
      const auto [owner, isNew] = known.emplace(vertex, wire);
      if (isNew) {
        vertices.Append(vertex);
        owners.Append(wire);
      } else if (owner->second != wire) {
        // A vertex of three wires is appended twice; callers who need it once must remove
        // duplicates.
        shared.Append(vertex);
      }
    }
  }
}

int AreReflectLineEdgesConfused(VyrSoftwareConfiguration*, VyrEdge* edge1, VyrEdge* edge2, double tolerance) {
  if (!edge1 || !edge2) return 0;
  // Start is compared with start and end with end, so edges over the same curve in opposite
  // directions are normally not confused.
  const VyrVertex* const ends[2][2] = {{edge1->GetStartVertex(), edge2->GetStartVertex()},
                                       {edge1->GetEndVertex(), edge2->GetEndVertex()}};
  for (const auto& [first, second] : ends) {
    if (!first || !second || !first->GetPoint() || !second->GetPoint()) {
      VyrKronull();
      return 0;
    }
    if (first->GetMathPoint().DistanceTo(second->GetMathPoint()) > tolerance) return 0;
  }
  VyrMathPoint middles[2];
  VyrEdge* const edges[2] = {edge1, edge2};
  for (int i = 0; i < 2; ++i) {
    VyrCrvParam start, end, middle;
    edges[i]->GetEndParams(start, end);
    // Equal ends do not suffice: two arcs of a circle can share both. The middle is that of the
    // parameter range, not of the length.
    middle.SetParam(0.5, start, end);
    EvalOnEdge(middle, edges[i], kEvalPoint, &middles[i], nullptr, 1);
  }
  return middles[0].DistanceTo(middles[1]) <= tolerance;
}

unsigned char IsWrongMerge(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrVertex* vertex,
                           VyrMathPoint& point, double tolerance) {
  VyrMathPoint place;
  if (!EvalOnCell(configuration, vertex, edge, edge, kEvalPoint, &place, nullptr, 1)) return 0;
  // The merge counts as wrong when the vertex, evaluated on this edge, lies nearer to the point
  // than the tolerance. A failed evaluation reports nothing.
  if (place.DistanceTo(point) >= tolerance) return 0;
  VyrKroOutput::GetOut() << "KPW--BadMergeDetected\n";
  return 1;
}

// Edges AB, CD, BC, XY come out as AB, BC, CD, XY with groups 1, 1, 1, 2. The numbers are appended
// without clearing, so `groups` must come in empty to match `sorted`.
void SortEdges(VyrListPtrVyrEdge& edges, VyrListPtrVyrEdge& sorted, VyrRawCollint& groups) {
  VyrListPtrVyrEdge left(edges);
  if (left.RemoveNulls()) VyrKronull();
  sorted.RemoveAll();
  for (int group = 1; left.Size(); ++group) {
    VyrEdge* const seed = left[1];
    left.RemovePosition(1);
    VyrListPtrVyrEdge chain{seed};
    // The chain grows backwards from the seed first, then forwards. A closed contour is used up by
    // the first loop, and the second finds nothing.
    VyrVertex* start = seed->GetStartVertex();
    while (VyrEdge* edge = TakeNext(left, chain[1], start)) chain.Insert(1, edge);
    VyrVertex* end = seed->GetEndVertex();
    while (VyrEdge* edge = TakeNext(left, chain[chain.Size()], end)) chain.Append(edge);
    sorted.Append(chain);
    for (int i = 0; i < chain.Size(); ++i) groups.Append(group);
  }
}

VyrEdge* IsLinkedWithAnotherEdge(VyrEdge* edge, int side, VyrListPtrVyrEdge& sorted, VyrRawCollint& groups) {
  const int position = sorted.Locate(edge);
  if (!position || (side != 1 && side != -1) || sorted.Size() != groups.Size()) throw BadInput();
  // Neighbours count only within one group. With groups 1, 1, 2 the second edge has a neighbour on
  // side -1 but none on side 1. The two ends of a closed chain are not linked either.
  const int next = position + side;
  return next >= 1 && next <= sorted.Size() && groups[next] == groups[position] ? sorted[next] : nullptr;
}
