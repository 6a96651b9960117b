/*
 * Turns chains of pieces into edges and vertices of the target body and records in images_ and
 * ends_ which source each one came from. MakeStrings leads: it hands the pieces to MakeEdges,
 * which asks RequireVertex for the vertices at both ends. The vertices are kept in nodes_, so
 * pieces that meet in a node share one vertex. Only after the chains have lost the pieces that
 * gave no edge can RemoveUnusedCurves tell which curves are still needed.
 */
#include "VyrWireImageMaker.h"

#include <unordered_set>
#include <utility>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

std::vector<VyrWireImages::String> VyrWireImageMaker::MakeStrings(std::vector<Chain>& chains) {
  std::vector<VyrWireImages::String> strings;
  for (Chain& chain : chains) {
    const bool isOpen = pieces_[chain.front()].nodes[0] != pieces_[chain.back()].nodes[1];
    VyrWireImages::String& string = strings.emplace_back();
    const int first = chain.front(), last = chain.back();
    // The predicate makes the edges as it goes and drops a piece that gave none. The numbers of
    // the first and last piece are copied beforehand, because the chain changes meanwhile.
    std::erase_if(chain, [&](int i) {
      const int count = string.edges.Size();
      MakeEdges(pieces_[i], isOpen && i == first, isOpen && i == last, string);
      return string.edges.Size() == count;
    });
    if (chain.empty()) strings.pop_back();
  }
  RemoveUnusedCurves(chains);
  for (const VyrWireImageParts::Point& point : parts_.points) {
    VyrVertex* const vertex = RequireVertex(point.node, 0);
    strings.emplace_back().point = vertex;
    images_.push_back(
        {vertex, wire_[point.step].edge, point.face, nodes_[point.node].sides[1].GetCell(), point.distance});
  }
  return strings;
}

void VyrWireImageMaker::MakeEdges(const Piece& piece, bool isFirst, bool isLast, VyrWireImages::String& string) {
  // An image that closes on itself, though its edge does not, is made of two.
  VyrVertex* ends[2];
  wire_[piece.step].edge->GetVertices(ends[0], ends[1]);
  if (piece.nodes[0] == piece.nodes[1] && ends[0] != ends[1]) {
    // With start 0, end 10, from 2 and to 4, the halves run 0 to 5 for 2 to 3, and 5 to 10 for 3
    // to 4.
    const double middle = 0.5 * (piece.start + piece.end), onSource = 0.5 * (piece.from + piece.to);
    VyrSurParam at;
    piece.face->GetSurface()->GetParam(piece.GetPoint(0.5), at);
    const int halfway = AddNode(piece.step, onSource, piece.face, VyrLocateInFace(piece.face, at), at);
    if (halfway == piece.nodes[0]) return;  // within the gap of one vertex
    Piece first = piece, second = piece;
    first.end = second.start = middle;
    first.to = second.from = onSource;
    first.nodes[1] = second.nodes[0] = halfway;
    // Each half has two different nodes, so neither is split again.
    MakeEdges(first, false, false, string);
    return MakeEdges(second, false, false, string);
  }

  VyrEdge* const edge = parts_.into->CreateEdge(piece.curve, piece.start < piece.end ? 1 : -1);
  for (const int end : {0, 1}) {
    VyrPointOnEdgeCurve* const point = parts_.into->GetFactory()->CreatePointOnEdgeCurve(
        piece.curve, piece.curve, {end == 0 ? piece.start : piece.end, piece.curve});
    // 1 marks the start of an open chain, 2 its end, and 0 a place within it or on a closed one.
    const int side = end == 0 ? (isFirst ? 1 : 0) : (isLast ? 2 : 0);
    edge->AddBoundingCell(RequireVertex(piece.nodes[end], side), end == 0 ? 1 : -1, point);
  }
  VyrLyingLink link;
  link.cell = edge;
  link.support = piece.along ? static_cast<VyrCell*>(piece.along) : piece.face;
  if (!piece.along) link.place = piece.pcurve;
  edge->GetLyingLinks().Add(link);
  // Faces that the support is or bounds are left out, as the link above already covers them.
  for (const VyrWayInFace& way : piece.others) {
    if (way.face != link.support && !link.support->IsBounding(way.face)) VyrLayEdgeIn(edge, way, false);
  }
  string.edges.Append(edge);
  images_.push_back({edge, wire_[piece.step].edge, piece.face, link.support, piece.distance});
}

// Makes the vertex on the first call for a node; later calls return the same one, and their side
// is ignored. The side is also recorded as 0 where the source has a vertex of its own.
VyrVertex* VyrWireImageMaker::RequireVertex(int number, int side) {
  VyrContactNode& node = nodes_[number];
  if (!node.vertex) {
    node.vertex = parts_.into->CreateVertex(parts_.into->GetFactory()->CreateMacroPoint());
    VyrLayVertexOn(node.vertex, node.sides[1], false);
    ends_.push_back({node.vertex, node.sides[0].GetCell(), node.sides[1].GetCell(), node.sides[0].vertex ? 0 : side});
  }
  // Where the shell touches itself a later wire may come by on the other side.
  for (const VyrContactSide& pass : std::exchange(node.passes, {})) VyrLayVertexOn(node.vertex, pass, false);
  return node.vertex;
}

// Compares curves by pointer. A drawing without a curve still has its pcurve removed.
void VyrWireImageMaker::RemoveUnusedCurves(const std::vector<Chain>& chains) {
  std::unordered_set<const VyrEdgeCurve*> used;
  for (const Chain& chain : chains) {
    for (const int i : chain) used.insert(pieces_[i].curve);
  }
  for (const VyrWireImageParts::Drawing& drawing : parts_.drawings) {
    if (used.contains(drawing.curve)) continue;
    if (drawing.curve) parts_.into->GetFactory()->Remove(drawing.curve);
    parts_.into->GetFactory()->Remove(drawing.pcurve);
  }
}
