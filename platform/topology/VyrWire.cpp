/*
 * Reads a chain of edges as vertices numbered 0 to n, taken from the steps of the chain.
 * Closedness, extremities and the search for a vertex all rest on GetVertex, and a new start only
 * turns the order of the uses.
 */
#include "VyrWire.h"

#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrMathVector.h"
#include "VyrVertex.h"

VyrWire::VyrWire(VyrGeoFactory* factory) : VyrDomain(factory, 3) {}

bool VyrWire::IsClosed() const {
  const VyrVertex* const first = GetVertex(0);
  return first && first == GetVertex(GetNbCells());
}

VyrVertex* VyrWire::GetVertex(int i) const {
  if (i < 0 || i > GetNbCells()) return nullptr;
  const VyrTrailStep step = GetStep(i == 0 ? 1 : i);
  return const_cast<VyrVertex*>(i == 0 ? step.from : step.to);
}

int VyrWire::GetVertexPosition(const VyrVertex* vertex) const {
  for (int i = 0; vertex && i <= GetNbCells(); ++i) {
    if (GetVertex(i) == vertex) return i;
  }
  return -1;
}

void VyrWire::SetStartVertex(const VyrVertex* vertex) {
  const int position = GetVertexPosition(vertex);
  // At 0 the wire starts there already, and -1 means that the vertex is absent.
  if (position <= 0 || !IsClosed()) return;
  RequireOpen();
  std::vector<VyrUse*> order;
  for (VyrUse& use : GetUses()) order.push_back(&use);
  // Vertex i ends edge i, so edge i + 1 comes first: of four edges, position 1 gives 2, 3, 4, 1.
  std::rotate(order.begin(), order.begin() + position, order.end());
  SetOrder(order);
}

void VyrWire::GetExtremities(VyrVertex*& first, VyrVertex*& last, VyrMathVector* firstTangent,
                             VyrMathVector* lastTangent) const {
  const bool isClosed = IsClosed();
  first = isClosed ? nullptr : GetVertex(0);
  last = isClosed ? nullptr : GetVertex(GetNbCells());
  if (firstTangent) *firstTangent = GetTangentAtEnd(1, 1);
  if (lastTangent) *lastTangent = GetTangentAtEnd(GetNbCells(), -1);
}

VyrMathVector VyrWire::GetTangentAtEnd(int i, short end) const {
  short sense = 1;
  const auto* const edge = static_cast<const VyrEdge*>(GetCell(i, &sense));
  if (!edge || !edge->GetCurve()) return {};
  VyrCrvParam start, stop;
  edge->GetEndParams(start, stop);
  VyrMathVector tangent;
  // An edge of sense -1 is run backwards: the wire's start is then at the edge's stop, and the
  // tangent is reversed.
  return edge->GetTangent(sense * end == 1 ? start : stop, tangent) ? tangent * sense : VyrMathVector();
}
