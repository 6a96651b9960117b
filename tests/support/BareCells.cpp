/*
 * Builds vertices, edges and faces without geometry in a given body, and reuses the vertices and
 * edges that it made before, so that neighbouring faces share them.
 */
#include "BareCells.h"

#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrLoop.h"
#include "VyrVertex.h"

VyrVertex* BareCells::Vertex(int number) {
  VyrVertex*& vertex = vertices_[number];
  if (!vertex) vertex = body_->CreateVertex();
  return vertex;
}

VyrEdge* BareCells::Edge(int from, int to) {
  // Looks for the turned pair first: after Edge(1, 2), Edge(2, 1) gives the same edge, which still
  // starts at 1.
  if (const auto turned = edges_.find({to, from}); turned != edges_.end()) return turned->second;
  VyrEdge*& edge = edges_[{from, to}];
  if (!edge) {
    edge = body_->CreateEdge();
    edge->AddBoundingCell(Vertex(from), 1);
    edge->AddBoundingCell(Vertex(to), -1);
  }
  return edge;
}

VyrFace* BareCells::Face(const std::vector<int>& corners) {
  VyrFace* const face = body_->CreateFace();
  VyrLoop* const loop = body_->CreateLoop();
  face->AddDomain(loop);
  for (std::size_t i = 0; i < corners.size(); ++i) {
    // The remainder leads from the last corner back to the first.
    const int from = corners[i], to = corners[(i + 1) % corners.size()];
    VyrEdge* const edge = Edge(from, to);
    loop->AddCell(edge, edge->GetStartVertex() == Vertex(from) ? 1 : -1);
  }
  return face;
}
