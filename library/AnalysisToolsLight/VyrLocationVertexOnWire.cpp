#include "VyrLocationVertexOnWire.h"

#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

VyrLocationVertexOnWire::VyrLocationVertexOnWire(VyrGeoFactory* factory, VyrTopData* topData, const VyrBody* located,
                                                 VyrVertexInVolume* vertexDomain, const VyrBody* support, VyrWire* wire)
    : VyrLocationTopology(factory, topData, located, vertexDomain, support, wire, 0) {}

int VyrLocationVertexOnWire::RunOperator() {
  if (!StartRun()) return 0;
  VyrVertex* const vertex = GetLocatedVertex();
  result_ = FindKnownSupport(vertex);
  if (!result_ && vertex && vertex->GetPoint()) result_ = FindAt(vertex->GetMathPoint());
  return result_ != nullptr;
}

VyrCell* VyrLocationVertexOnWire::FindAt(const VyrMathPoint& point) const {
  const double resolution = support_->GetTolerance().GetResolution();
  VyrListPtrVyrCell cells;
  supportDomain_->GetAllCells(cells, 0);
  for (VyrCell* const end : cells) {
    if (static_cast<VyrVertex*>(end)->GetMathPoint().DistanceTo(point) <= resolution) return end;
  }
  for (int i = 1; i <= supportDomain_->GetNbCells(); ++i) {
    auto* const edge = static_cast<VyrEdge*>(supportDomain_->GetCell(i));
    VyrCrvParam at;
    if (!edge->GetCurve()->GetParam(point, at) || !edge->GetLimits().IsContaining(at)) continue;
    // Over a gap both edges end beside their vertex.
    VyrVertex* const end = VyrFindEndAt(*edge, point);
    return end ? static_cast<VyrCell*>(end) : edge;
  }
  return nullptr;
}
