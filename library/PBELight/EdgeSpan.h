#pragma once
#include "VyrAssocTable.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrTolerance.h"

// An edge as its curve runs through it: the end with the lower parameter first.
struct EdgeSpan {
  explicit EdgeSpan(const VyrEdge* edge) : vertices{edge->GetStartVertex(), edge->GetEndVertex()} {
    edge->GetEndParams(params[0], params[1]);
    if (params[1] < params[0]) std::swap(params[0], params[1]), std::swap(vertices[0], vertices[1]);
  }
  // For edges on one curve.
  bool IsHolding(const EdgeSpan& other) const {
    const double room = VyrGetDefaultTolerance().GetParametricTolerance();
    return VyrCrvLimits(params[0], params[1]).IsContaining(VyrCrvLimits(other.params[0], other.params[1]), room);
  }
  bool IsNestedWith(const EdgeSpan& other) const { return IsHolding(other) || other.IsHolding(*this); }
  bool IsSharingEndWith(const EdgeSpan& other) const {
    return params[0] == other.params[0] || params[1] == other.params[1];
  }

  VyrVertex* vertices[2];
  VyrCrvParam params[2];
};

// The edges by the curves that they lie on.
inline VyrDrawerCollector SortByCurve(const VyrListPtrVyrCell& edges) {
  VyrDrawerCollector sorted;
  for (VyrCell* edge : edges) {
    if (VyrEdgeCurve* const curve = static_cast<VyrEdge*>(edge)->GetCurve()) sorted[curve].Insert(edge);
  }
  return sorted;
}
