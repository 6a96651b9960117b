/*
 * Gathers edges that stand for pieces of wires and turns them into domains of a body. Add makes
 * them from images on faces, trimmed to the face, and AddCopy from edges taken over as they are;
 * both record where on the source wire an edge starts and how far it is from it. Vertices are
 * shared through the nodes, so edges that end at one place are connected. FillBody comes last: it
 * settles given points, orders the edges, builds the domains and then clears what was gathered.
 */
#include "VyrWireSolutions.h"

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
#include "VyrTopToolsCreateDomains.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

namespace {

// The parameter on the source that belongs to one on the image.
double FindOnSource(const VyrWireSolutions::Track& track, double at) {
  // Without a map the image belongs to the edge's own curve, which can convert the parameter
  // itself.
  if (!track.map) {
    const VyrEdgeCurve* const curve = track.edge->GetCurve();
    return curve->ConvertParam({at, track.pcurve}, curve).GetParam();
  }
  // Each pair of the map holds the parameter on the source, then that on the image. The first
  // stretch whose end is not passed is interpolated: between (0, 0) and (10, 5) an image parameter
  // of 2 gives 4. Beyond the last pair the last stretch is extended.
  for (int i = 1; i < track.map->GetNumberOfPoints(); ++i) {
    const double *before = track.map->GetPoint(i - 1), *after = track.map->GetPoint(i);
    const double ratio = before[1] == after[1] ? 0 : (at - before[1]) / (after[1] - before[1]);
    if (ratio <= 1 || i + 1 == track.map->GetNumberOfPoints()) return std::lerp(before[0], after[0], ratio);
  }
  // Reached only when the map has fewer than two points.
  return 0;
}

double FindDistance(const VyrWireSolutions::Track& track, double from, double to) {
  // Without a map the image counts as lying on its source.
  if (!track.map) return 0;
  const VyrEdgeCurve* const curve = track.edge->GetCurve();
  double largest = 0;
  const auto look = [&](double onSource, double onImage) {
    largest = std::max(
        largest, curve->EvalPoint({onSource, curve}).DistanceTo(track.pcurve->EvalPoint({onImage, track.pcurve})));
  };
  // The distance is sampled, not computed exactly: at both ends and at the pairs of the map
  // strictly between them. The range may run backwards, hence the minimum and maximum below.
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
  // Trimming goes the way of the wire. If the edge is reversed in the wire but not on its curve
  // the product is -1, and the range runs from track.to back to track.from. FillBody relies on
  // this when it gives all edges the sense 1.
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
    // Created for the first piece that is kept, then shared by the further pieces of this track.
    if (!curve) curve = maker_->GetFactory()->CreateEdgeCurve({track.pcurve});
    const auto convert = [&](double at) { return curve->ConvertParam({at, track.pcurve}, curve).GetParam(); };
    VyrEdge* const edge =
        MakeEdge(curve, convert(part.start.at), convert(part.end.at), getPlace(part.start), getPlace(part.end));
    VyrLyingLink link;
    link.cell = edge;
    // A piece that runs along an edge lies on that edge; any other lies on the face, with the
    // parameter curve as its place there.
    link.support = part.along ? static_cast<VyrCell*>(part.along) : track.face;
    if (!part.along) link.place = track.pcurve;
    edge->GetLyingLinks().Add(link);
    const double distance = FindDistance(track, part.start.at, part.end.at);
    AddSolution(track.wire, track.edge, FindOnSource(track, part.start.at), edge, distance);
    edges.Append(edge);
    distances.Append(distance);
    // Adjoining pieces can end in the same vertex, which is to be listed once.
    for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) vertices.AppendIfAbsent(end);
  }
}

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
  // The copy runs the way of the wire: if that passes the edge backwards, the copy starts at the
  // second end and finishes at the first.
  const int first = inWire > 0 ? 0 : 1;
  VyrEdge* const copy =
      MakeEdge(edge->GetCurve(), ends[first].GetParam(), ends[1 - first].GetParam(), places[first], places[1 - first]);
  VyrCarryLinksToCopy(edge, copy, false);
  for (const int end : {0, 1}) {
    // For a reversed copy the start vertex takes its links from the end vertex of the original,
    // and the other way round.
    VyrVertex* const from = (end == 0) == (first == 0) ? edge->GetStartVertex() : edge->GetEndVertex();
    VyrCarryLinksToCopy(from, end == 0 ? copy->GetStartVertex() : copy->GetEndVertex(), false);
  }
  // With distance 0 no other solution can be nearer.
  AddSolution(wire, edge, ends[first].GetParam(), copy, 0);
  return copy;
}

VyrVertex* VyrWireSolutions::RequireVertex(const Place& place) {
  // The first request for a node makes its vertex and lays it on what the node's second side
  // names; later ones for the same node get that vertex back.
  VyrContactNode& node = nodes_[nodes_.Add(place.point, {}, place.side)];
  if (!node.vertex) {
    node.vertex = maker_->CreateVertex(maker_->GetFactory()->CreateMacroPoint());
    VyrLayVertexOn(node.vertex, node.sides[1], false);
  }
  return node.vertex;
}

VyrEdge* VyrWireSolutions::MakeEdge(VyrEdgeCurve* curve, double from, double to, const Place& start, const Place& end) {
  // The orientation follows from the parameters: from 7 to 2 the edge runs against its curve and
  // gets -1.
  VyrEdge* const edge = maker_->CreateEdge(curve, from < to ? 1 : -1);
  for (const int k : {0, 1}) {
    VyrPointOnEdgeCurve* const point =
        maker_->GetFactory()->CreatePointOnEdgeCurve(curve, curve, {k == 0 ? from : to, curve});
    edge->AddBoundingCell(RequireVertex(k == 0 ? start : end), k == 0 ? 1 : -1, point);
  }
  return edge;
}

void VyrWireSolutions::AddSolution(VyrWire* wire, VyrEdge* source, double onSource, VyrEdge* edge, double distance) {
  short inWire = 1, onCurve = 1;
  const int step = wire->GetPosition(source, &inWire);
  source->GetCurve(&onCurve);
  // The sign makes the value grow along the wire, whichever way its curve runs: on an edge passed
  // from 7 down to 2 the pieces that start at 7 and 4 get -7 and -4, and so sort in that order.
  solutions_.push_back({wire, step, onSource * inWire * onCurve, edge, distance});
}

void VyrWireSolutions::Settle(VyrVertex* vertex) {
  VyrContactNode& node = nodes_[nodes_.Add(vertex->GetMathPoint(), {}, {})];
  // The given vertex takes over from one already made at its point, and the node refers to it from
  // then on. Giving the same vertex twice changes nothing.
  if (node.vertex && node.vertex != vertex) {
    VyrTopologicalOperator(maker_->GetFactory(), nullptr).MergeVertices(vertex, node.vertex);
  }
  node.vertex = vertex;
}

void VyrWireSolutions::FillBody(VyrBody* into, const VyrListPtrVyrVertex& points, bool onlyNearest, bool dropsPoints) {
  for (VyrVertex* const point : points) points_.AppendIfAbsent(point);
  // Must precede the building of domains, so that the edges already end in the given vertices.
  for (VyrVertex* const point : points_) Settle(point);
  // Orders by the edge of the wire, then by the place along it; pieces that start at the same
  // place keep the order in which they were added.
  std::stable_sort(solutions_.begin(), solutions_.end(), [](const Solution& a, const Solution& b) {
    return std::pair(a.step, a.at) < std::pair(b.step, b.at);
  });
  std::vector<VyrWire*> wires;
  for (const Solution& solution : solutions_) {
    if (std::find(wires.begin(), wires.end(), solution.wire) == wires.end()) wires.push_back(solution.wire);
  }
  for (const VyrWire* const wire : wires) {
    VyrListPtrVyrCell edges;
    VyrRawCollint senses;
    for (const Solution& solution : solutions_) {
      if (solution.wire != wire) continue;
      edges.Append(solution.edge);
      // Edges were made in the direction of their wire, so none is reversed.
      senses.Append(1);
    }
    VyrListPtrVyrDomain made;
    const std::unique_ptr<VyrTopToolsCreateDomains> builder(
        VyrCreateTopCreateDomains(into, edges, senses, made, nullptr));
    builder->Run();
    if (!onlyNearest) continue;
    // A domain is as near as its nearest edge, not as its farthest or an average: with edges at 3
    // and 0.5 it counts as 0.5.
    const auto getDistance = [&](const VyrDomain* domain) {
      double nearest = VyrMathInfinite;
      for (const Solution& solution : solutions_) {
        if (solution.edge->IsIn(domain)) nearest = std::min(nearest, solution.distance);
      }
      return nearest;
    };
    // The choice is made for each wire separately, and on a tie the domain made first stays.
    VyrDomain* const nearest = *std::min_element(
        made.begin(), made.end(), [&](VyrDomain* a, VyrDomain* b) { return getDistance(a) < getDistance(b); });
    for (VyrDomain* const domain : made) {
      if (domain != nearest) into->RemoveDomain(domain, 1);
    }
  }
  for (VyrVertex* const point : points_) {
    VyrListPtrVyrCell edges;
    point->GetBoundedCells(into, edges);
    // A point that bounds an edge in the body is already part of it; a lone one needs a domain of
    // its own, unless such points are to be dropped.
    if (edges.Size() || dropsPoints) continue;
    VyrVertexInVolume* const domain = into->CreateVertexDomain();
    domain->AddCell(point);
    into->AddDomain(domain);
  }
  // The next filling starts afresh: with new nodes it does not pick up vertices from this one.
  solutions_.clear();
  points_.RemoveAll();
  nodes_ = VyrContactNodes(maker_->GetTolerance().GetResolution());
}
