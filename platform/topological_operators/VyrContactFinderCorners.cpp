/*
 * Makes a contact node for a joined vertex of one operand at each face of the other operand that
 * passes through its gap. Edges whose gap exceeds the resolution supply the vertices; the gap is
 * then measured anew at each vertex, and the faces near it are tested one by one. A new corner
 * takes in the nodes already present around it, so nodes added later are not united here. The
 * results go into nodes_ and, by pairs of surfaces, into nodesOfSurfaces_.
 */
#include "VyrContactFinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

// Vertices that several sheets share within a gap. What crosses the sheets ends there at as many places.

namespace {

VyrListPtrVyrEdge GetEdgesAround(const VyrVertex& vertex) {
  VyrListPtrVyrCell cells;
  vertex.GetBoundedCells(nullptr, cells);
  VyrListPtrVyrEdge edges;
  for (VyrCell* const cell : cells) {
    if (cell->GetDimension() != 1) continue;
    auto* const edge = static_cast<VyrEdge*>(cell);
    if (edge->GetCurve()) edges.AppendIfAbsent(edge);
  }
  return edges;
}

// How far from the vertex the curves around end on their faces.
double MeasureGap(const VyrVertex& vertex, const VyrListPtrVyrEdge& around) {
  // Stays 0 when no edge around has a p-curve, and then no node is made for the vertex.
  double gap = 0;
  for (const VyrEdge* const edge : around) {
    VyrCrvParam at;
    if (!vertex.GetParamOnEdge(edge, at)) continue;
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(nullptr, faces);
    for (VyrCell* const face : faces) {
      const VyrPCurve* const pcurve = edge->GetPCurve(static_cast<VyrFace*>(face));
      if (!pcurve) continue;
      // The edge's curve and its p-curve may run by different parameters, so the one at the vertex
      // is converted first.
      const VyrMathPoint end = pcurve->EvalPoint(edge->GetCurve()->ConvertParam(at, pcurve));
      gap = std::max(gap, end.DistanceTo(vertex.GetMathPoint()));
    }
  }
  return gap;
}

}  // namespace

void VyrContactFinder::MakeNodesOfJoinedVertices() {
  for (const int k : {0, 1}) {
    VyrListPtrVyrVertex vertices;
    for (const VyrEdge* const edge : operands_[k].edges) {
      const double gap = edge->GetCurve() ? edge->GetCurve()->GetGap() : 0;
      if (gap <= resolution_) continue;
      VyrVertex* ends[2];
      edge->GetVertices(ends[0], ends[1]);
      for (VyrVertex* const end : ends) {
        if (!end) continue;
        const VyrMathPoint point = end->GetMathPoint();
        // A coarse choice: with a gap of 0.05 and a resolution of 0.01 the reach is 4 * 0.05 + 3 *
        // 0.01 = 0.23, while the later test allows 0.06 for the same gap.
        const bool isNear = !operands_[1 - k].faceTree.Find({point, point}, nodes_.GetReachAcross(gap)).empty();
        if (isNear) vertices.Append(end);
      }
    }
    // Several joined edges may end at one vertex, and each pass over it would add its corners
    // again.
    vertices.RemoveDuplicates();
    for (VyrVertex* const vertex : vertices) MakeNodesOfJoinedVertex(k, vertex);
  }
}

void VyrContactFinder::MakeNodesOfJoinedVertex(int number, VyrVertex* vertex) {
  const VyrListPtrVyrEdge around = GetEdgesAround(*vertex);
  const double gap = MeasureGap(*vertex, around);
  if (gap <= resolution_) return;
  VyrListPtrVyrFace own;
  for (const VyrEdge* const edge : around) own.Append(GetFacesBeside(number, edge));
  own.RemoveDuplicates();
  const VyrMathPoint point = vertex->GetMathPoint();
  const Operand& other = operands_[1 - number];
  for (const int i : other.faceTree.Find({point, point}, gap + resolution_)) {
    // The tree counts from 0, the list from 1.
    VyrFace* const face = other.faces[i + 1];
    VyrContactSide sides[2];
    sides[number].vertex = vertex;
    sides[1 - number] = MakeSide(face, point);
    const VyrMathPoint foot = face->GetSurface()->EvalPoint(sides[1 - number].onFace);
    // The tree compares boxes only, and that of a slanted face also holds points far from its
    // surface.
    if (foot.DistanceTo(point) > gap + resolution_) continue;
    if (VyrLocateInFace(face, sides[1 - number].onFace).position == 1) continue;
    const int node = AddCorner(point, sides, number, around, nodes_.GetReachAcross(gap));
    for (const VyrFace* const one : own) {
      const Surfaces surfaces(one->GetSurface(), face->GetSurface());
      // The surface of operand 0 comes first in the key, so the pair is swapped for a vertex of
      // operand 1.
      nodesOfSurfaces_[number == 0 ? surfaces : Surfaces(surfaces.second, surfaces.first)].push_back(node);
    }
  }
}

int VyrContactFinder::AddCorner(const VyrMathPoint& point, const VyrContactSide (&sides)[2], int number,
                                const VyrListPtrVyrEdge& around, double reach) {
  const VyrFace* const face = sides[1 - number].face;
  std::vector<int> near;
  for (int i = 0; i < nodes_.Size(); ++i) {
    // Nodes already united with another one are passed over, as their main node is looked at
    // itself. The search ends before the corner is added, so it cannot find itself.
    if (nodes_[i].main >= 0 || nodes_[i].point.DistanceTo(point) > reach) continue;
    const VyrContactSide &own = nodes_[i].sides[number], &there = nodes_[i].sides[1 - number];
    const bool isAround = own.vertex ? own.vertex == sides[number].vertex : own.edge && around.Locate(own.edge);
    if (isAround && (there.edge ? there.edge->IsBounding(face) : there.face == face)) near.push_back(i);
  }
  const int corner = nodes_.AddApart(point, sides[0], sides[1]);
  nodes_[corner].reach = reach;
  nodes_[corner].isCorner = true;
  nodes_[corner].isPlace = !near.empty();
  // The corner is given first and so stands for all of them.
  for (const int i : near) nodes_.Unite(corner, i);
  return corner;
}
