/*
 * Builds and relays the pieces that tie images of a wire together along edges of the shell.
 * LeadAlong and LeadRound bridge two pieces that follow one another, EndAt takes a loose end on to
 * a corner, and LayAlong moves a piece onto an edge. They work through the shared nodes_, where
 * sides[1] holds the place on the shell, and pieces meet by naming the same node.
 */
#include "VyrWireImageWays.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "VyrContactNodes.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrVertex.h"

// The bridge uses the edge known at the end node of the piece. On one step it covers the wire
// between the two, say 0.4 to 0.6; on different steps it covers none, so from and to are both
// piece.to.
VyrWireImagePiece VyrWireImageWays::LeadAlong(Piece& piece, Piece& next) const {
  const VyrContactSide &from = nodes_[piece.nodes[1]].sides[1], &to = nodes_[next.nodes[0]].sides[1];
  wire_.PutInOrder(piece, next);
  const bool isOneStep = piece.step == next.step;
  VyrEdgeCurve* const curve = from.edge->GetCurve();
  return {piece.step,
          piece.to,
          isOneStep ? next.from : piece.to,
          piece.face,
          from.edge,
          curve->GetPCurve(piece.face->GetSurface()),
          curve,
          from.onEdge.GetParam(),
          to.onEdge.GetParam(),
          {piece.nodes[1], next.nodes[0]},
          std::max(piece.distance, next.distance)};
}

void VyrWireImageWays::LeadRound(VyrVertex& corner, Piece& piece, Piece& next, std::vector<Piece>& between) {
  wire_.PutInOrder(piece, next);
  const bool isOneStep = piece.step == next.step;
  const double middle = 0.5 * (piece.to + next.from);
  // From the end of the piece to the corner, from there to the start of the next one.
  int node = -1;
  // An end that is at the corner already gives its node, and its side needs no way. Otherwise node
  // stays -1 until the first way adds one, which the second then shares.
  for (const int end : {piece.nodes[1], next.nodes[0]}) {
    if (nodes_[end].sides[1].vertex == &corner) node = end;
  }
  for (const int end : {1, 0}) {
    Piece way = end == 1 ? piece : next;
    if (way.nodes[end] == node) continue;
    const VyrContactSide there = nodes_[way.nodes[end]].sides[1];
    const Step& step = wire_[way.step];
    VyrFacePlace place{0, &corner, there.edge, 0, {}};
    corner.GetParamOnEdge(there.edge, place.onEdge);
    way.along = there.edge;
    way.curve = there.edge->GetCurve();
    way.pcurve = way.curve->GetPCurve(way.face->GetSurface());
    // With one step ending at 0.4 and starting again at 0.6 the corner stands at 0.5. Across two
    // steps it stands where the first ends and the second starts.
    const double atCorner = isOneStep ? middle : end == 1 ? step.end : step.start;
    if (node < 0) {
      node = AddNode(way.step, atCorner, way.face, place,
                     way.pcurve->EvalSurParam(way.curve->ConvertParam(place.onEdge, way.pcurve)));
    }
    way.nodes[1 - end] = way.nodes[end], way.nodes[end] = node;
    way.start = there.onEdge.GetParam(), way.end = place.onEdge.GetParam();
    way.from = end == 1 ? piece.to : next.from, way.to = atCorner;
    // Both ways were measured towards the corner, but the second has to run away from it.
    if (end == 0) std::swap(way.start, way.end), std::swap(way.from, way.to);
    between.push_back(way);
  }
}

// The list of ways must not be the one that holds the piece: adding to it may move its elements,
// and the piece is read afterwards.
void VyrWireImageWays::EndAt(VyrVertex& corner, Piece& piece, int end, VyrEdge& joint, std::vector<Piece>& ways) {
  const VyrMathPoint place = corner.GetPointOnEdge(&joint)->GetMathPoint(), reached = piece.GetPoint(end);
  // Within the gap no way is needed, so the node just takes the corner.
  if (reached.DistanceTo(place) <= joint.GetCurve()->GetGap() + resolution_) {
    nodes_[piece.nodes[end]].sides[1].vertex = &corner;
    return;
  }
  Piece& way = ways.emplace_back(piece);
  way.along = &joint;
  way.curve = joint.GetCurve();
  way.face = faces_.GetFaceBeside(joint);
  way.pcurve = way.curve->GetPCurve(way.face->GetSurface());
  way.others.clear();
  // The way stands for no part of the wire.
  way.from = way.to = end == 0 ? piece.from : piece.to;
  way.start = VyrFindFootOn(joint, reached).GetParam();
  VyrFacePlace there{0, &corner, &joint, 0, {}};
  corner.GetParamOnEdge(&joint, there.onEdge);
  way.end = there.onEdge.GetParam();
  way.nodes[1 - end] = piece.nodes[end];
  way.nodes[end] = AddNode(way.step, way.to, way.face, there,
                           way.pcurve->EvalSurParam(way.curve->ConvertParam(there.onEdge, way.pcurve)), true);
  if (end == 0) std::swap(way.start, way.end);
}

// Returns false with the piece unchanged if both ends fall on one parameter; otherwise its nodes
// and its part of the wire stay as they were.
bool VyrWireImageWays::LayAlong(Piece& piece, VyrEdge& edge) const {
  double places[2];
  for (const int end : {0, 1}) {
    VyrCrvParam at = VyrFindFootOn(edge, piece.GetPoint(end));
    // A known corner overrules the foot.
    if (const VyrVertex* const corner = nodes_[piece.nodes[end]].sides[1].vertex) corner->GetParamOnEdge(&edge, at);
    places[end] = at.GetParam();
  }
  if (places[0] == places[1]) return false;
  piece.along = &edge;
  piece.curve = edge.GetCurve();
  piece.face = faces_.GetFaceBeside(edge);
  piece.pcurve = piece.curve->GetPCurve(piece.face->GetSurface());
  piece.others.clear();
  piece.start = places[0], piece.end = places[1];
  return true;
}

// Needs along, curve, pcurve, face, start and end to be set.
void VyrWireImageWays::EndOnEdge(Piece& piece) {
  VyrVertex* ends[2];
  piece.along->GetVertices(ends[0], ends[1]);
  // Where the wire itself ends it stays apart from all else in the gap, and comes last.
  const bool isOwn[] = {wire_.IsAtEnd(piece, 0), wire_.IsAtEnd(piece, 1)};
  for (const int end : {isOwn[0] ? 1 : 0, isOwn[0] ? 0 : 1}) {
    VyrFacePlace place;
    place.position = 0;
    place.edge = piece.along;
    place.onEdge = {end == 0 ? piece.start : piece.end, piece.curve};
    for (VyrVertex* const vertex : ends) {
      if (vertex && vertex->GetMathPoint().DistanceTo(piece.GetPoint(end)) < resolution_) place.vertex = vertex;
    }
    const VyrSurParam at = piece.pcurve->EvalSurParam(piece.curve->ConvertParam(place.onEdge, piece.pcurve));
    piece.nodes[end] = AddNode(piece.step, end == 0 ? piece.from : piece.to, piece.face, place, at, isOwn[end]);
  }
}
