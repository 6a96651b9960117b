/*
 * Builds one edge for each settled curve part and collects them into a wire, checking on the way
 * that ends meet. Edges and parts share their indices, which is how GetSource leads a cell back to
 * its curve.
 */
#include "VyrWireMaker.h"

#include "VyrBody.h"
#include "VyrCurve.h"
#include "VyrEdge.h"
#include "VyrVertex.h"
#include "VyrWire.h"

VyrWire* VyrWireMaker::MakeWire(std::vector<VyrCurvePart> parts) {
  VyrSettleCurveParts(parts, tolerance_, cut_);
  parts_ = std::move(parts);
  if (parts_.empty()) throw VyrTopOpInError("TopOpInNull");
  const bool isClosed = AreNear(parts_.back().GetEnd(true), parts_.front().GetEnd(false));
  if (mustClose_ && !isClosed) throw VyrTopOpInError("TopOpInWireNotClosed");
  VyrVertex* const first = into_->CreateVertex();
  VyrVertex* start = first;
  for (std::size_t i = 0; i < parts_.size(); ++i) {
    const bool isLast = i + 1 == parts_.size();
    if (!isLast && !AreNear(parts_[i].GetEnd(true), parts_[i + 1].GetEnd(false))) {
      throw VyrTopOpInError("TopOpInEdgesDoNotChain");
    }
    // When closed, the last edge returns to the first vertex: three parts then need three
    // vertices, an open chain four.
    VyrVertex* const end = isLast && isClosed ? first : into_->CreateVertex();
    edges_.push_back(VyrMakeEdge(into_, parts_[i], start, end));
    start = end;
  }
  VyrWire* const wire = into_->CreateWire();
  for (VyrEdge* const edge : edges_) wire->AddCell(edge);
  return wire;
}

VyrCurve* VyrWireMaker::GetSource(const VyrCell* cell) const {
  for (std::size_t i = 0; i < edges_.size(); ++i) {
    // A vertex shared by two edges yields the curve of the earlier one.
    if (cell == edges_[i] || cell->IsBounding(edges_[i])) return parts_[i].curve;
  }
  return nullptr;
}
