/*
 * Turns tracks of a wire on faces into edges and puts these together as wires in a body. Add trims
 * a track to its face and AddCopy takes an edge over unchanged; both record a solution with its
 * place on the source wire. Edges that meet get the same vertex through nodes_, and Chain relies
 * on this to find what follows what. FillBody comes last: it merges given points with those
 * vertices, builds the wires and clears the state for the next use.
 */
#include "VyrWireSolutions.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrMathConstants.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

namespace {

// The parameter on the source that belongs to one on the image.
double FindOnSource(const VyrWireSolutions::Track& track, double at) {
  // Without a map the image shares the curve of the source and converting is enough. A map holds
  // pairs of source and image parameters, read linearly between neighbours: with (0, 0), (10, 4)
  // and (20, 5), an image parameter of 4.5 gives ratio 1.125 in the first span and 0.5 in the
  // second, hence 15. Outside the map the first or last span is prolonged.
  if (!track.map) {
    const VyrEdgeCurve* const curve = track.edge->GetCurve();
    return curve->ConvertParam({at, track.pcurve}, curve).GetParam();
  }
  for (int i = 1; i < track.map->GetNumberOfPoints(); ++i) {
    const double *before = track.map->GetPoint(i - 1), *after = track.map->GetPoint(i);
    const double ratio = before[1] == after[1] ? 0 : (at - before[1]) / (after[1] - before[1]);
    if (ratio <= 1 || i + 1 == track.map->GetNumberOfPoints()) return std::lerp(before[0], after[0], ratio);
  }
  return 0;
}

// The largest distance at both ends and at the map points strictly between them, so it is as fine
// as the map. The range may run backwards.
double FindDistance(const VyrWireSolutions::Track& track, double from, double to) {
  if (!track.map) return 0;
  const VyrEdgeCurve* const curve = track.edge->GetCurve();
  double largest = 0;
  const auto look = [&](double onSource, double onImage) {
    largest = std::max(
        largest, curve->EvalPoint({onSource, curve}).DistanceTo(track.pcurve->EvalPoint({onImage, track.pcurve})));
  };
  look(FindOnSource(track, from), from);
  look(FindOnSource(track, to), to);
  for (int i = 0; i < track.map->GetNumberOfPoints(); ++i) {
    const double* const pair = track.map->GetPoint(i);
    if (std::min(from, to) < pair[1] && pair[1] < std::max(from, to)) look(pair[0], pair[1]);
  }
  return largest;
}

}  // namespace

VyrWireSolutions::VyrWireSolutions(VyrBody* maker) : maker_(maker), nodes_(maker->GetTolerance().GetResolution()) {}

void VyrWireSolutions::Add(const Track& track, VyrListPtrVyrEdge& edges, VyrListPtrVyrVertex& vertices,
                           VyrRawColldouble& distances) {
  short inWire = 1, onCurve = 1;
  track.wire->GetPosition(track.edge, &inWire);
  track.edge->GetCurve(&onCurve);
  // The track is trimmed in the direction of the wire. If the edge runs backwards in the wire but
  // forwards on its curve, the product is -1 and the range goes from track.to to track.from.
  const bool isAlong = inWire * onCurve > 0;
  VyrSurface* const surface = track.face->GetSurface();
  VyrEdgeCurve* curve = track.map ? nullptr : track.edge->GetCurve();
  const auto getPlace = [&](const VyrFaceTrimmer::Stop& stop) {
    const VyrCrvParam at(stop.at, track.pcurve);
    VyrContactSide side;
    side.vertex = stop.place.vertex;
    side.edge = stop.place.edge;
    side.onEdge = stop.place.onEdge;
    side.face = track.face;
    side.onFace = track.pcurve->EvalSurParam(at);
    return Place{surface->EvalPoint(side.onFace), side};
  };
  for (const VyrFaceTrimmer::Piece& part :
       VyrFaceTrimmer(track.face)
           .Trim(track.pcurve, isAlong ? track.from : track.to, isAlong ? track.to : track.from)) {
    if (part.position == 1) continue;
    // Created for the first part that needs it and shared by the later parts of this track. With
    // nothing left after trimming, no curve is made.
    if (!curve) curve = maker_->GetFactory()->CreateEdgeCurve({track.pcurve});
    const auto convert = [&](double at) { return curve->ConvertParam({at, track.pcurve}, curve).GetParam(); };
    VyrEdge* const edge =
        MakeEdge(curve, convert(part.start.at), convert(part.end.at), getPlace(part.start), getPlace(part.end));
    VyrLyingLink link;
    link.cell = edge;
    link.support = part.along ? static_cast<VyrCell*>(part.along) : track.face;
    if (!part.along) link.place = track.pcurve;
    edge->GetLyingLinks().Add(link);
    const double distance = FindDistance(track, part.start.at, part.end.at);
    AddSolution(track.wire, track.edge, FindOnSource(track, part.start.at), FindOnSource(track, part.end.at), edge,
                distance);
    edges.Append(edge);
    // Edges and distances grow together, so equal positions in the two lists belong to each other.
    // Vertices are listed once, though neighbouring edges share them.
    distances.Append(distance);
    for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) vertices.AppendIfAbsent(end);
  }
}

// The copy runs in the direction of the wire. If the edge lies backwards in it, first is 1: the
// copy starts at the old end, and its start vertex takes over the links of the old end vertex.
VyrEdge* VyrWireSolutions::AddCopy(VyrEdge* edge, VyrWire* wire) {
  short inWire = 1;
  wire->GetPosition(edge, &inWire);
  VyrCrvParam ends[2];
  edge->GetEndParams(ends[0], ends[1]);
  Place places[2];
  for (const int end : {0, 1}) {
    VyrVertex* const vertex = end == 0 ? edge->GetStartVertex() : edge->GetEndVertex();
    places[end].point = vertex->GetMathPoint();
  }
  const int first = inWire > 0 ? 0 : 1;
  VyrEdge* const copy =
      MakeEdge(edge->GetCurve(), ends[first].GetParam(), ends[1 - first].GetParam(), places[first], places[1 - first]);
  VyrCarryLinksToCopy(edge, copy, false);
  for (const int end : {0, 1}) {
    VyrVertex* const from = (end == 0) == (first == 0) ? edge->GetStartVertex() : edge->GetEndVertex();
    VyrCarryLinksToCopy(from, end == 0 ? copy->GetStartVertex() : copy->GetEndVertex(), false);
  }
  AddSolution(wire, edge, ends[first].GetParam(), ends[1 - first].GetParam(), copy, 0);
  return copy;
}

// Makes one vertex for a node, however many edges ask for it. It is laid on what the node knows,
// which may be more than this place brings along.
VyrVertex* VyrWireSolutions::RequireVertex(const Place& place) {
  VyrContactNode& node = nodes_[nodes_.Add(place.point, {}, place.side)];
  if (!node.vertex) {
    node.vertex = maker_->CreateVertex(maker_->GetFactory()->CreateMacroPoint());
    VyrLayVertexOn(node.vertex, node.sides[1], false);
  }
  return node.vertex;
}

VyrEdge* VyrWireSolutions::MakeEdge(VyrEdgeCurve* curve, double from, double to, const Place& start, const Place& end) {
  // The sense on the curve follows from the parameters: from 2 to 7 gives 1, from 7 to 2 gives -1.
  // Equal parameters also give -1.
  VyrEdge* const edge = maker_->CreateEdge(curve, from < to ? 1 : -1);
  for (const int k : {0, 1}) {
    VyrPointOnEdgeCurve* const point =
        maker_->GetFactory()->CreatePointOnEdgeCurve(curve, curve, {k == 0 ? from : to, curve});
    edge->AddBoundingCell(RequireVertex(k == 0 ? start : end), k == 0 ? 1 : -1, point);
  }
  return edge;
}

void VyrWireSolutions::AddSolution(VyrWire* wire, VyrEdge* source, double from, double to, VyrEdge* edge,
                                   double distance) {
  short inWire = 1, onCurve = 1;
  const int step = wire->GetPosition(source, &inWire);
  const VyrEdgeCurve* const curve = source->GetCurve(&onCurve);
  // The sign makes the sort key grow along the wire. If the wire runs against the curve, parts
  // that start at 8 and at 3 get -8 and -3, so the one at 8 comes first.
  solutions_.push_back({wire, step, from * inWire * onCurve, curve->EvalPoint({from, curve}),
                        curve->EvalPoint({to, curve}), edge, distance});
}

// Follows common vertices from one solution to the next. The first round starts where no other
// solution ends, which gives the open chains. What the second round finds unused lies on closed
// ones, or was left over at a branch. The vertices are compared by address, so merging has to be
// finished before.
std::vector<std::vector<const VyrWireSolutions::Solution*>> VyrWireSolutions::Chain(
    const std::vector<const Solution*>& solutions) {
  std::unordered_map<const VyrVertex*, std::vector<const Solution*>> starting;
  std::unordered_set<const VyrVertex*> ends;
  for (const Solution* const solution : solutions) {
    starting[solution->edge->GetStartVertex()].push_back(solution);
    ends.insert(solution->edge->GetEndVertex());
  }
  std::unordered_set<const Solution*> used;
  // None where the chain closes.
  const auto findNext = [&](const Solution* from, const Solution* first) -> const Solution* {
    const Solution* best = nullptr;
    for (const Solution* const next : starting[from->edge->GetEndVertex()]) {
      // The first solution stays a candidate though it is used, because reaching it again closes
      // the chain. Where several start in one vertex, the one that starts nearest on the source
      // wire goes on.
      if (used.contains(next) && next != first) continue;
      if (!best || from->end.DistanceTo(next->start) < from->end.DistanceTo(best->start)) best = next;
    }
    return best == first ? nullptr : best;
  };
  std::vector<std::vector<const Solution*>> chains;
  // Open ones first, then what is left.
  for (const bool isOpen : {true, false}) {
    for (const Solution* const first : solutions) {
      if (used.contains(first) || (isOpen && ends.contains(first->edge->GetStartVertex()))) continue;
      std::vector<const Solution*>& chain = chains.emplace_back();
      for (const Solution* next = first; next; next = findNext(next, first)) {
        used.insert(next);
        chain.push_back(next);
      }
    }
  }
  return chains;
}

// Gives the place of a point to this vertex. One already made there for an edge, or settled for an
// earlier point, is merged with it, and the node holds the given vertex from then on.
void VyrWireSolutions::Settle(VyrVertex* vertex) {
  VyrContactNode& node = nodes_[nodes_.Add(vertex->GetMathPoint(), {}, {})];
  if (node.vertex && node.vertex != vertex) {
    VyrTopologicalOperator(maker_->GetFactory(), nullptr).MergeVertices(vertex, node.vertex);
  }
  node.vertex = vertex;
}

// Points are settled first, since merging changes the vertices by which Chain finds its way.
// Sorting comes before any address of a solution is taken, as it moves the elements.
void VyrWireSolutions::FillBody(VyrBody* into, const VyrListPtrVyrVertex& points, bool onlyNearest, bool dropsPoints) {
  for (VyrVertex* const point : points) points_.AppendIfAbsent(point);
  for (VyrVertex* const point : points_) Settle(point);
  // Of several in one place one is left.
  VyrListPtrVyrVertex left;
  for (VyrVertex* const point : points_) {
    if (!point->IsDeleted()) left.Append(point);
  }
  points_ = left;
  std::stable_sort(solutions_.begin(), solutions_.end(), [](const Solution& a, const Solution& b) {
    return std::pair(a.step, a.at) < std::pair(b.step, b.at);
  });
  std::vector<VyrWire*> wires;
  for (const Solution& solution : solutions_) {
    if (std::find(wires.begin(), wires.end(), solution.wire) == wires.end()) wires.push_back(solution.wire);
  }
  for (const VyrWire* const wire : wires) {
    std::vector<const Solution*> ofWire;
    for (const Solution& solution : solutions_) {
      if (solution.wire == wire) ofWire.push_back(&solution);
    }
    // A chain counts by its closest solution, not by its average or its largest distance. With
    // chains at 3 and 0.5 the second is kept if only the nearest is wanted, and this is decided
    // for each source wire by itself.
    const auto getDistance = [](const std::vector<const Solution*>& chain) {
      return (*std::ranges::min_element(chain, {}, &Solution::distance))->distance;
    };
    const std::vector<std::vector<const Solution*>> chains = Chain(ofWire);
    const auto nearest = std::ranges::min_element(chains, {}, getDistance);
    for (auto chain = chains.begin(); chain != chains.end(); ++chain) {
      VyrWire* const made = into->CreateWire();
      for (const Solution* const solution : *chain) made->AddCell(solution->edge);
      into->AddDomain(made);
      if (onlyNearest && chain != nearest) into->RemoveDomain(made, 1);
    }
  }
  // After the wires are made it can be seen which points an edge in the body uses. The others are
  // removed or get a domain of their own.
  for (VyrVertex* const point : points_) {
    VyrListPtrVyrCell edges;
    point->GetBoundedCells(into, edges);
    if (edges.Size()) continue;
    if (dropsPoints) {
      maker_->GetFactory()->Remove(point);
      continue;
    }
    VyrVertexInVolume* const domain = into->CreateVertexDomain();
    domain->AddCell(point);
    into->AddDomain(domain);
  }
  solutions_.clear();
  points_.RemoveAll();
  // Fresh nodes, so that the next filling does not meet vertices of this one.
  nodes_ = VyrContactNodes(maker_->GetTolerance().GetResolution());
}
