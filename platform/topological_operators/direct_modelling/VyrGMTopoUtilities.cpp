/*
 * Answers questions of neighbourhood between faces, edges and vertices, and puts the edges of a
 * chain in order. Going down, the borders of a cell are read from its ends or loops; going up, the
 * bounded cells are asked for within a body. Results are added to the caller's containers, except
 * in FastEdgeOrdering, which replaces the contents of its table with the same edges in sequence.
 */
#include "VyrGMTopoUtilities.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrLoop.h"
#include "VyrStatus.h"
#include "VyrVertex.h"

namespace {

// Border cells one dimension below, as often as the cell uses them: a seam edge twice.
VyrListPtrVyrCell GetUsedBorders(const VyrCell* cell) {
  VyrListPtrVyrCell borders;
  if (cell->GetDimension() == 1) {
    const auto* const edge = static_cast<const VyrEdge*>(cell);
    for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      // A missing end is skipped, while a closed edge whose ends are one vertex lists it twice.
      // Cells of dimension 0 or 3 give an empty list.
      if (end) borders.Append(end);
    }
  } else if (cell->GetDimension() == 2) {
    for (int i = 1; const VyrLoop* const loop = static_cast<const VyrFace*>(cell)->GetDomain(i); ++i) {
      for (int k = 1; k <= loop->GetNbCells(); ++k) borders.Append(loop->GetCell(k));
    }
  }
  return borders;
}

// T must be the type one dimension above the border, since the cast is unchecked: faces for an
// edge, edges for a vertex.
template <class T>
void AppendBounded(const VyrCell* border, VyrBody* body, VyrListPtr<T>& bounded) {
  VyrListPtrVyrCell cells;
  border->GetBoundedCells(body, cells);
  for (VyrCell* const cell : cells) bounded.AppendIfAbsent(static_cast<T*>(cell));
}

}  // namespace

void VyrGMTopoUtilities::GetBorders(VyrCellHashTable& cells, VyrCellHashTable& out) {
  VyrCellHashTable all;
  // Counts uses by place in all: the table counts from 1 and this vector from 0, hence the shift
  // by one. A counter is added only when Insert reports a new border, which keeps the two in step.
  std::vector<int> uses;
  for (const VyrCell* const cell : cells) {
    if (!cell) continue;
    for (VyrCell* const border : GetUsedBorders(cell)) {
      if (all.Insert(border)) uses.push_back(0);
      ++uses[all.Locate(border) - 1];
    }
  }
  for (int i = 1; i <= all.Size(); ++i) {
    // A border used once lies on the outside. Two four-sided faces with a common edge make eight
    // uses; the common edge has two, and the other six edges remain. A seam counts twice within
    // its own face and drops out as well.
    if (uses[i - 1] == 1) out.Insert(all.Get(i));
  }
}

void VyrGMTopoUtilities::GetBoundaryCells(VyrCell* cell, VyrListPtrVyrCell& cells) {
  if (VyrIsMissing({cell})) return;
  cells.Append(GetUsedBorders(cell));
  // Makes a seam edge appear once. It works on the whole list, so duplicates the caller had in it
  // go too.
  cells.RemoveDuplicates();
}

void VyrGMTopoUtilities::GetBoundaryCells(VyrFace* face, VyrListPtrVyrEdge& edges) {
  if (VyrIsMissing({face})) return;
  for (VyrCell* const border : GetUsedBorders(face)) {
    // A loop may also hold cells that are not edges; these are left out before the cast.
    if (border->GetDimension() == 1) edges.Append(static_cast<VyrEdge*>(border));
  }
  edges.RemoveDuplicates();
}

void VyrGMTopoUtilities::GetEdges(VyrCellHashTable& cells, VyrCellHashTable& out) {
  for (const VyrCell* const cell : cells) {
    VyrListPtrVyrCell edges;
    if (cell) cell->GetAllCells(edges, 1);
    out.Insert(edges);
  }
}

void VyrGMTopoUtilities::GetBoundedCells(VyrEdge* edge, VyrBody* body, VyrListPtrVyrFace& faces) {
  if (VyrIsMissing({edge})) return;
  AppendBounded(edge, body, faces);
}

void VyrGMTopoUtilities::GetBoundedCells(VyrVertex* vertex, VyrBody* body, VyrListPtrVyrEdge& edges) {
  if (VyrIsMissing({vertex})) return;
  AppendBounded(vertex, body, edges);
}

void VyrGMTopoUtilities::GetAdjacentFaces(VyrSoftwareConfiguration*, VyrVertex* vertex, VyrBody* body,
                                          VyrListPtrVyrFace& faces) {
  VyrListPtrVyrEdge edges;
  GetBoundedCells(vertex, body, edges);
  // Two edges at the vertex often bound the same face, which is appended only once. A null vertex
  // leaves edges empty, so nothing is added.
  for (const VyrEdge* const edge : edges) AppendBounded(edge, body, faces);
}

int VyrGMTopoUtilities::FastEdgeOrdering(VyrEdgeHashTable& edges, VyrEdge* start) {
  if (!start || !edges.Contains(start)) return E_FAIL;
  // The edges of the table at each vertex. A closed edge names its vertex twice but is listed
  // there once.
  std::unordered_map<const VyrVertex*, VyrListPtrVyrEdge> around;
  for (VyrCell* const cell : edges) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    for (const VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) around[end].AppendIfAbsent(edge);
  }
  // Away from an edge through one of its ends, to the end of the chain or once round.
  const auto follow = [&](VyrEdge* edge, const VyrVertex* through) {
    VyrListPtrVyrEdge chain{edge};
    // The walk goes on only where exactly two edges meet. It stops at a free end, which has one,
    // and at a branch, which has three or more.
    while (around[through].Size() == 2) {
      VyrEdge* const next = around[through][around[through][1] == edge ? 2 : 1];
      // Back at the first edge: the chain is closed and has been followed once round.
      if (next == chain[1]) break;
      chain.Append(next);
      through = next->GetStartVertex() == through ? next->GetEndVertex() : next->GetStartVertex();
      edge = next;
    }
    return chain;
  };
  VyrListPtrVyrEdge chain = follow(start, start->GetEndVertex());
  const VyrListPtrVyrEdge before = follow(start, start->GetStartVertex());
  // Nothing follows the start beyond its end vertex, so the walk through the other end already
  // gives the order, beginning with the start.
  if (chain.Size() == 1) {
    chain = before;
  } else if (chain.Size() < edges.Size()) {  // open: what lies before the start comes first
    VyrListPtrVyrEdge whole;
    // Runs backwards and leaves out before[1], which is the start and already heads chain. For A,
    // B, C, D with start B, before is B, A and chain is B, C, D; together they give A, B, C, D.
    for (int i = before.Size(); i > 1; --i) whole.Append(before[i]);
    whole.Append(chain);
    chain = whole;
  }
  // Branches or separate pieces leave edges out of the chain. The call then fails before the table
  // is emptied, so the caller keeps the old contents.
  if (chain.Size() != edges.Size()) return E_FAIL;
  edges.RemoveAll();
  edges.Insert(chain);
  return 0;
}
