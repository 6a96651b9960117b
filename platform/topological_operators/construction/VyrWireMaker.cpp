/*
 * Chains curve parts into one wire, with a vertex wherever two edges meet, and remembers from
 * which curve each cell came. Parts must follow each other end to start, and their order is kept.
 */
#include "VyrWireMaker.h"

#include "VyrBody.h"
#include "VyrCurve.h"
#include "VyrEdge.h"
#include "VyrVertex.h"
#include "VyrWire.h"

VyrWire* VyrWireMaker::MakeWire(std::vector<VyrCurvePart> parts) {
  VyrSettleCurveParts(parts, tolerance_, cut_);
  if (parts.empty()) throw VyrTopOpInError("TopOpInNull");
  const bool isClosed = AreNear(parts.back().GetEnd(true), parts.front().GetEnd(false));
  if (mustClose_ && !isClosed) throw VyrTopOpInError("TopOpInWireNotClosed");
  VyrVertex* const first = into_->CreateVertex();
  VyrVertex* start = first;
  std::vector<VyrEdge*> edges;
  for (std::size_t i = 0; i < parts.size(); ++i) {
    const bool isLast = i + 1 == parts.size();
    if (!isLast && !AreNear(parts[i].GetEnd(true), parts[i + 1].GetEnd(false))) {
      throw VyrTopOpInError("TopOpInEdgesDoNotChain");
    }
    // A closed chain ends on its first vertex: three parts take three vertices when closed and
    // four when open.
    VyrVertex* const end = isLast && isClosed ? first : into_->CreateVertex();
    VyrEdge* const edge = VyrMakeEdge(into_, parts[i], start, end);
    edges.push_back(edge);
    for (const VyrCell* const cell :
         {static_cast<VyrCell*>(edge), static_cast<VyrCell*>(start), static_cast<VyrCell*>(end)}) {
      // An entry that exists is kept, so a vertex between two edges stays with the curve of the
      // earlier one.
      sources_.try_emplace(cell, parts[i].curve);
    }
    start = end;
  }
  // Last, since what fails before leaves cells that nobody uses, but no domain.
  VyrWire* const wire = into_->CreateWire();
  for (VyrEdge* const edge : edges) wire->AddCell(edge);
  return wire;
}

VyrCurve* VyrWireMaker::GetSource(const VyrCell* cell) const {
  const auto found = sources_.find(cell);
  return found == sources_.end() ? nullptr : found->second;
}
