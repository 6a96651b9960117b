/*
 * Gathers the cells around a vertex whose edges are kept in no radial order, and ties edges to
 * their end vertices. CollectCells walks around the vertex in the body and sorts what it meets
 * into edges, faces and domains, while Link sets the two ends of an edge. Order merely checks that
 * Complete has left usable lists.
 */
#include "VyrTopHealUnorderedVertex.h"

#include <utility>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrKroOutput.h"
#include "VyrTopData.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealEdge.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"

VyrTopOpEdge* VyrTopHealUnorderedVertex::NextEdge(VyrTopOpFace** face, VyrTopOpEdge** following) {
  // With no order there is no face to turn across, so asking for one is an error.
  if (face || following) ThrowBadTopology();
  return VyrTopHealVertex::NextEdge();
}

VyrTopHealEdge* VyrTopHealUnorderedVertex::NextHealEdge(VyrTopHealFace** face, VyrTopHealEdge** following) {
  if (face || following) ThrowBadTopology();
  return VyrTopHealVertex::NextHealEdge();
}

void VyrTopHealUnorderedVertex::Order() {
  if (isOrdered_) return;
  Complete();
  // A wire vertex may have no faces, but an edge is needed in both cases.
  if (edges_.Size() == 0 || (faces_.Size() == 0 && !IsWire())) ThrowBadTopology();
  isOrdered_ = true;
}

void VyrTopHealUnorderedVertex::GetOpenStart(VyrEdge*&, VyrFace*&, bool&) {
  ThrowBadTopology();
}

void VyrTopHealUnorderedVertex::CompleteAsNeutral() {
  const VyrTopHealState state = std::exchange(stateForCreation_, VyrTopHealNtrl);
  Complete();
  stateForCreation_ = state;
}

void VyrTopHealUnorderedVertex::CollectCells(VyrListPtrVyrCell& edges, VyrListPtrVyrCell& faces,
                                             VyrListPtr<VyrDomain>& domains) {
  VyrTopData data(GetSoftwareConfiguration());
  radialIterator_.reset(GetVertex()->CreateRadialIterator(GetBody(), &data));
  if (!radialIterator_) ThrowBadTopology();
  VyrDomain* domain = nullptr;
  while (VyrCell* const cell = radialIterator_->Next(&domain)) {
    // Dimension 1 goes to edges and 2 to faces; a cell met twice is listed once.
    if (cell->GetDimension() != 1 && cell->GetDimension() != 2) ThrowBadTopology();
    (cell->GetDimension() == 1 ? edges : faces).AppendIfAbsent(cell);
    if (domain) domains.AppendIfAbsent(domain);
  }
}

void VyrTopHealUnorderedVertex::Link(VyrTopHealEdge* edge,
                                     const std::function<VyrTopHealVertex*(VyrVertex*)>& getOther) {
  VyrVertex *start = nullptr, *end = nullptr;
  edge->GetEdge()->GetVertices(start, end);
  // A closed edge cannot be tied, as its one vertex would have to fill both ends.
  if (start == end) {
    VyrKroOutput::GetOut() << "\nError - pb near Vertex " << GetVertex()->GetTag() << "\n";
    ThrowBadTopology();
  }
  const bool isStart = start == GetVertex();
  if (!isStart && end != GetVertex()) ThrowBadTopology();
  isStart ? edge->SetStartVertex(this, true) : edge->SetEndVertex(this, true);
  // A far end that is already set stays as it is, so getOther runs only when a vertex is wanted.
  if (isStart ? edge->HasEndVertex() : edge->HasStartVertex()) return;
  VyrTopHealVertex* const other = getOther(isStart ? end : start);
  isStart ? edge->SetEndVertex(other, true) : edge->SetStartVertex(other, true);
  if (!other->HasEdge(edge)) other->AddEdge(edge);
}
