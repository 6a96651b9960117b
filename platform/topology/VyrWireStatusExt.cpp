/*
 * Answers questions about the edges, vertices, length and box of one wire, which it points to but
 * never deletes. The calls for the first and last vertex, point, parameter and tangent pass index
 * 0 or the number of cells to the indexed calls, so the rules for vertex i sit in one place.
 * Vertex i lies between edge i and edge i + 1, and that decides which edge a parameter or tangent
 * is taken from.
 */
#include "VyrWireStatusExt.h"

#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrMathBox.h"
#include "VyrMathVector.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {
// Where edge i starts (1) or ends (-1) along the wire, on the edge's curve.
VyrCrvParam GetParamAtEnd(const VyrWire& wire, int i, short end) {
  short sense = 1;
  const auto* const edge = static_cast<const VyrEdge*>(wire.GetCell(i, &sense));
  if (!edge || !edge->GetCurve()) return {};
  VyrCrvParam start, stop;
  edge->GetEndParams(start, stop);
  // An edge that runs against the wire swaps its ends: with sense -1 the wire's start (1) gives -1
  // and so the stop parameter, and its end (-1) gives 1 and so the start.
  return sense * end == 1 ? start : stop;
}
}  // namespace

VyrWireStatusExt::VyrWireStatusExt(VyrWire* wire) : wire_(wire) {
  // Checked once here, since the methods use wire_ without a test of their own.
  if (!wire) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
}

VyrEdge* VyrWireStatusExt::GetFirstEdge(short* orientation) const {
  return static_cast<VyrEdge*>(wire_->GetCell(1, orientation));
}
VyrEdge* VyrWireStatusExt::GetLastEdge(short* orientation) const {
  return static_cast<VyrEdge*>(wire_->GetCell(wire_->GetNbCells(), orientation));
}

VyrVertex* VyrWireStatusExt::GetFirstVertex() const {
  return GetVertex(0);
}
VyrVertex* VyrWireStatusExt::GetVertex(int i) const {
  return wire_->GetVertex(i);
}
VyrVertex* VyrWireStatusExt::GetLastVertex() const {
  return GetVertex(wire_->GetNbCells());
}

VyrMathPoint VyrWireStatusExt::GetFirstCoord() const {
  return GetVertexCoord(0);
}
VyrMathPoint VyrWireStatusExt::GetVertexCoord(int i) const {
  const VyrVertex* const vertex = GetVertex(i);
  if (!vertex) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  return vertex->GetMathPoint();
}
VyrMathPoint VyrWireStatusExt::GetLastCoord() const {
  return GetVertexCoord(wire_->GetNbCells());
}

VyrCrvParam VyrWireStatusExt::GetFirstParamOnEdgeCurve() const {
  return GetVertexParamOnEdgeCurve(0);
}
VyrCrvParam VyrWireStatusExt::GetLastParamOnEdgeCurve() const {
  return GetVertexParamOnEdgeCurve(wire_->GetNbCells());
}
VyrCrvParam VyrWireStatusExt::GetVertexParamOnEdgeCurve(int i, VyrCrvParam* after) const {
  if (after) *after = GetParamAtEnd(*wire_, i + 1, 1);
  // Vertex 0 has no edge before it, so the start of edge 1 is taken. Vertex 3 gives the end of
  // edge 3, and `after` the start of edge 4.
  return i == 0 ? GetParamAtEnd(*wire_, 1, 1) : GetParamAtEnd(*wire_, i, -1);
}

VyrMathVector VyrWireStatusExt::GetFirstTangent() const {
  return GetTangent(0);
}
VyrMathVector VyrWireStatusExt::GetLastTangent() const {
  return GetTangent(wire_->GetNbCells());
}
VyrMathVector VyrWireStatusExt::GetTangent(int i, VyrMathVector* after) const {
  if (after) *after = wire_->GetTangentAtEnd(i + 1, 1);
  return i == 0 ? wire_->GetTangentAtEnd(1, 1) : wire_->GetTangentAtEnd(i, -1);
}

double VyrWireStatusExt::GetLength() const {
  double length = 0;
  // Edges count from 1, so the last index is the number of cells itself.
  for (int i = 1; i <= wire_->GetNbCells(); ++i) length += static_cast<VyrEdge*>(wire_->GetCell(i))->GetLength();
  return length;
}

VyrMathBox VyrWireStatusExt::GetBoundingBox() const {
  VyrMathBox box;
  wire_->GetBoundingBox(box);
  return box;
}
VyrMathBox VyrWireStatusExt::GetBoundingBox(int i) const {
  VyrMathBox box;
  if (const VyrCell* const edge = wire_->GetCell(i)) edge->GetBoundingBox(box);
  return box;
}

double VyrWireStatusExt::GetMaxDimension() const {
  const VyrMathBox box = GetBoundingBox();
  // An empty box has no sides to compare, so it counts as 0.
  if (box.IsEmpty()) return 0;
  const VyrMathVector size = box.GetSize();
  return std::max({size.GetX(), size.GetY(), size.GetZ()});
}
